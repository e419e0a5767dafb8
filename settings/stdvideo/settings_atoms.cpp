#include "host/owned_handle.h"
#include "settings/atom_group.h"
#include "settings/record_types.h"
#include "settings/stdvideo/instance.h"
#include "support/byte_reader.h"

// The container is StdC's, with the settings for video only in a group of their own.
namespace stdvideo {
namespace {

constexpr FourCC kGroup = 'isiz';
constexpr FourCC kChildren[] = {'iwdt', 'ihgt', 'pwdt', 'phgt', 'clap',
                                'pasp', 'scam', 'dint', 'uenf'};

bool WrittenByOlderVersion(AtomContainer container) {
  constexpr u16 firstSoundRevision = 0x1C;
  u64 version = 0;
  const Status status = ReadNumberAtom(container, AtomAt(container, {'vide', 'vers'}), version);
  return status != kSuccess || static_cast<u16>(version >> 32) < firstSoundRevision;
}

// Older versions stored apertures and aspects in native order. Small numbers read the wrong way
// round are large, and have nothing in their low half.
bool LooksNative(std::span<const u8> stored) {
  bool large = false;
  ByteReader reader(stored);
  for (int i = 0; !reader.AtEnd(); ++i) {
    const u32 value = reader.Big<u32>();
    if (value & 0xFFFF) return false;
    large = large || (i < 4 && value != 0);
  }
  return large;
}

}  // namespace

ComponentResult SettingsToAtoms(Video* video, AtomContainer* container) {
  if (!container) return kBadParameter;
  *container = nullptr;
  if (EnsureSettings(video) == kOutOfMemory) return kOutOfMemory;
  OwnedHandle made;
  if (const auto result = CallStdCompressionGetSettingsAtoms(video->stdc, made.Out()))
    return result;
  settings::AtomGroupWriter atoms(made.Get(), kGroup);
  for (const FourCC type : kChildren) {
    const settings::RecordType& record = *settings::FindRecordType(type);
    std::vector<u8> data(record.size);
    if (CallStdCompressionGetInfo(video->stdc, type, data.data()) != 0) continue;
    settings::SwapFields(record, data);
    atoms.Add(type, data);
  }
  if (atoms.Result() == kSuccess) *container = made.Take();
  return atoms.Result();
}

ComponentResult SettingsFromAtoms(Video* video, AtomContainer container) {
  if (!container) return kBadParameter;
  if (EnsureSettings(video) == kOutOfMemory) return kOutOfMemory;
  const Atom group = HostAtomNthChildOfType(container, 0, kGroup, 1);
  for (const FourCC type : kChildren) {
    const Atom atom = group ? HostAtomNthChildOfType(container, group, type, 1) : 0;
    if (!atom) continue;
    const settings::RecordType& record = *settings::FindRecordType(type);
    std::vector<u8> data(record.size);
    if (const Status status = HostAtomReadDataInto(container, atom, 0, record.size, data.data()))
      return status;
    const bool native =
        (type == 'clap' || type == 'pasp') && LooksNative(data) && WrittenByOlderVersion(container);
    if (!native) settings::SwapFields(record, data);
    if (const auto result = CallStdCompressionSetInfo(video->stdc, type, data.data()))
      return result;
  }
  return CallStdCompressionSetSettingsAtoms(video->stdc, container);
}

}  // namespace stdvideo
