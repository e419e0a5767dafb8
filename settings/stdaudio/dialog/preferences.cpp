/*
 * Keeps two switches of the dialog in the host's stored settings, as one-byte atoms below a common
 * parent, and reads two more from named preferences that it does not write. Storing changes the
 * container that was read and writes it back whole, so that other atoms in it stay.
 */
#include "settings/stdaudio/dialog/preferences.h"

#include "host/atom_values.h"
#include "host/owned.h"
#include "host/preferences.h"

namespace stdaudio {
namespace {

using Container = Owned<AtomContainer, HostAtomContainerRelease>;

constexpr FourCC kKey = 'sapa';  // also the type of the atom around the switches

// A switch that is absent or not exactly one byte long counts as off.
bool StoredSwitch(AtomContainer container, FourCC type) {
  const auto value = AtomBytesInPlace(container, AtomAt(container, {kKey, type}));
  return value && value->size() == 1 && value->front() != 0;
}

Status StoreSwitch(AtomContainer container, FourCC type, u8 value) {
  Atom root = HostAtomNthChildOfType(container, 0, kKey, 1);
  if (!root)
    if (const Status status = HostAtomAddChild(container, 0, kKey, 1, 0, 0, nullptr, &root))
      return status;
  // The old atom is removed first, or it would stay beside the new one under the same type.
  if (const Atom old = HostAtomNthChildOfType(container, root, type, 1))
    HostAtomRemove(container, old);
  return AddNumberAtom(container, root, type, value);
}

}  // namespace

DialogPreferences ReadDialogPreferences() {
  Container stored;
  HostStoredSettingsRead(kKey, stored.Out());
  return {{.showsAdvanced = StoredSwitch(stored.Get(), 'adva'),
           .showsHidden = NamedPreference("StdAudioShowHiddenSettings") != 0,
           .showsDuplicates = NamedPreference("StdAudioDontFilterSettings") != 0},
          StoredSwitch(stored.Get(), 'byps')};
}

void StoreDialogPreferences(const DialogPreferences& preferences) {
  Container stored;
  Status status = HostStoredSettingsRead(kKey, stored.Out());
  // If reading fails for another reason than memory, the switches go into a new, empty container.
  if (status && status != kOutOfMemory) status = HostAtomContainerCreate(stored.Out());
  if (!status) status = StoreSwitch(stored.Get(), 'byps', preferences.bypasses);
  if (!status) status = StoreSwitch(stored.Get(), 'adva', preferences.filter.showsAdvanced);
  if (!status) HostStoredSettingsWrite(kKey, stored.Get());
}

}  // namespace stdaudio
