#pragma once

#include <algorithm>
#include <optional>

#include "host/atom_containers.h"
#include "host/handle_bytes.h"
#include "support/byte_order.h"
#include "support/scope_exit.h"

// A compressor's own settings as selectors 12 and 13 pass them: an atom container with a big-endian
// number or a block of bytes for each setting under its root.

template <std::integral Value>
struct SettingAtom {
  FourCC type;
  Value value;
};

struct SettingBytes {
  FourCC type;
  std::span<const u8> bytes;
};

// Replaces what the handle holds by the atoms, and by those of other types in the base container,
// which may be the same handle.
inline Status WriteSettingsAtoms(Handle settings, std::span<const SettingBytes> atoms,
                                 Handle base = nullptr) {
  if (!settings) return kBadParameter;
  AtomContainer container = nullptr;
  if (const Status status = HostAtomContainerCreate(&container)) return status;
  const ScopeExit release([&] { HostAtomContainerRelease(container); });
  if (const Status status = base ? HostAtomInsertContainer(container, 0, base) : kSuccess)
    return status;
  for (const auto& [type, bytes] : atoms) {
    if (const Atom old = HostAtomNthChildOfType(container, 0, type, 1))
      HostAtomRemove(container, old);
    const auto size = static_cast<u32>(bytes.size());
    if (const Status status = HostAtomAddChild(container, 0, type, 1, 0, size, bytes.data()))
      return status;
  }
  if (const Status status = HostHandleResize(settings, HostHandleSize(container))) return status;
  std::ranges::copy(HandleBytes(container), HandleBytes(settings).begin());
  return kSuccess;
}

// The same with numbers.
template <class... Values>
Status WriteSettingsContainer(Handle settings, SettingAtom<Values>... atoms) {
  u8 numbers[sizeof...(atoms)][sizeof(u64)];
  std::size_t next = 0;
  const auto store = [&](auto atom) {
    u8* const bytes = numbers[next++];
    StoreBig(bytes, atom.value);
    return SettingBytes{atom.type, {bytes, sizeof atom.value}};
  };
  const SettingBytes stored[] = {store(atoms)...};
  return WriteSettingsAtoms(settings, stored);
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

// Nothing when the container lacks the atom. Good until the container changes or moves.
inline std::optional<std::span<const u8>> ReadSettingBytes(Handle container, FourCC type) {
  const Atom atom = HostAtomNthChildOfType(container, 0, type, 1);
  u32 size = 0;
  void* data = nullptr;
  if (atom == 0 || HostAtomDataPointer(container, atom, &size, &data) != kSuccess)
    return std::nullopt;
  return std::span(static_cast<const u8*>(data), size);
}
