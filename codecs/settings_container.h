#pragma once

#include <optional>

#include "host/atom_containers.h"
#include "host/handle_bytes.h"
#include "support/byte_order.h"
#include "support/scope_exit.h"

// A compressor's own settings as selectors 12 and 13 pass them: an atom container with a big-endian
// number for each setting under its root.

template <std::integral Value>
struct SettingAtom {
  FourCC type;
  Value value;
};

// Replaces what the handle holds.
template <class... Values>
Status WriteSettingsContainer(Handle settings, SettingAtom<Values>... atoms) {
  if (!settings) return kBadParameter;
  AtomContainer container = nullptr;
  if (const Status status = HostAtomContainerCreate(&container)) return status;
  const ScopeExit release([&] { HostAtomContainerRelease(container); });

  Status status = kSuccess;
  const auto add = [&](auto atom) {
    u8 bytes[sizeof atom.value];
    StoreBig(bytes, atom.value);
    if (!status) status = HostAtomAddChild(container, 0, atom.type, 1, 0, sizeof bytes, bytes);
  };
  (add(atoms), ...);
  if (!status) status = HostHandleResize(settings, 0);
  return status ? status : HostHandleAppendHandle(container, settings);
}

inline bool IsSettingsContainer(Handle settings) {
  constexpr std::size_t kRootType = 16;
  const std::span<const u8> bytes = HandleBytes(settings);
  return bytes.size() >= kRootType + 4 && LoadBig<FourCC>(&bytes[kRootType]) == 'sean';
}

// Nothing when the container lacks the atom or that is too short.
template <std::integral Value>
std::optional<Value> ReadSetting(Handle container, FourCC type) {
  const Atom atom = HostAtomNthChildOfType(container, 0, type, 1);
  u8 bytes[sizeof(Value)];
  if (atom == 0 || HostAtomReadDataInto(container, atom, 0, sizeof bytes, bytes) != kSuccess)
    return std::nullopt;
  return LoadBig<Value>(bytes);
}
