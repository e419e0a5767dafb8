/*
 * Carries the settings to and from an atom container, as children of one 'soun' group with their
 * numbers in big-endian order. Writing hands the container over only when all atoms went in.
 * Reading changes a copy and assigns it at the very end, so a failed read leaves the instance as
 * it was.
 */
#include "host/owned_handle.h"
#include "settings/atom_group.h"
#include "settings/sound_compressors.h"
#include "settings/sound_formats.h"
#include "settings/stdsound1/instance.h"

namespace stdsound1 {
namespace {

constexpr FourCC kGroup = 'soun';
constexpr std::initializer_list<FourCC> kValues = {'ssct', 'ssrt', 'ssir', 'ssss', 'sscc'};

}  // namespace

ComponentResult SettingsToAtoms(Sound* sound, AtomContainer* container) {
  if (!container) return kBadParameter;
  *container = nullptr;
  OwnedHandle made;
  if (const Status status = HostAtomContainerCreate(made.Out())) return status;
  settings::AtomGroupWriter atoms(made.Get(), kGroup);
  for (const Value& value : StoredValues(sound->settings, kValues)) {
    if (value.size == 2)
      atoms.AddBig(value.type, static_cast<u16>(value.number));
    else
      atoms.AddBig(value.type, value.number);
  }
  if (sound->settings.codecSettings) atoms.Add('cdec', *sound->settings.codecSettings);
  atoms.AddVersion(kVersion);
  // Until Take, the container belongs to the local owner, which disposes of it when an atom could
  // not be added.
  if (atoms.Result() == kSuccess) *container = made.Take();
  return atoms.Result();
}

// Only what the container names is changed. But with a format it is whole: options and an input
// rate that it lacks were not set.
ComponentResult SettingsFromAtoms(Sound* sound, AtomContainer container) {
  const Atom group = HostAtomNthChildOfType(container, 0, kGroup, 1);
  if (!group) return 0;
  SoundSettings restored = sound->settings;
  if (HostAtomNthChildOfType(container, group, 'ssct', 1)) {
    restored.codecSettings.reset();
    restored.inputRate = 0;
  }
  // Stays 0 when the container names no format or one that is refused, so codec settings are never
  // compared with a format that was not taken over.
  FourCC acceptedFormat = 0;
  for (const FourCC type : kValues) {
    const Atom atom = HostAtomNthChildOfType(container, group, type, 1);
    if (!atom) continue;
    u8 bytes[4] = {};
    const u32 size = SizeOfValue(type);
    // Aligned to the end of the four bytes, so that one big-endian load serves both sizes: a
    // 2-byte 00 01 fills the last two and loads as 1.
    if (const Status status = HostAtomReadDataInto(container, atom, 0, size, bytes + 4 - size))
      return status;
    const u32 number = LoadBig<u32>(bytes);
    // A refused value is skipped without an error, and the remaining atoms still count.
    if (SetValue(restored, type, number, settings::HasSoundCompressor) == kSuccess &&
        type == 'ssct')
      acceptedFormat = number;
  }
  if (const Atom atom = HostAtomNthChildOfType(container, group, 'cdec', 1)) {
    auto& own = restored.codecSettings = AtomBytes(container, atom);
    if (!settings::CodecSettingsFit(*own, acceptedFormat)) own.reset();
  }
  sound->settings = std::move(restored);
  return 0;
}

}  // namespace stdsound1
