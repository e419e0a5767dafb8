#pragma once

#include <algorithm>
#include <optional>

#include "host/atom_values.h"
#include "host/handle_bytes.h"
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

// Replaces what the handle holds by a new container, which add(container) fills.
template <class Add>
Status FillSettings(Handle settings, const Add& add) {
  if (!settings) return kBadParameter;
  AtomContainer container = nullptr;
  if (const Status status = HostAtomContainerCreate(&container)) return status;
  const ScopeExit release([&] { HostAtomContainerRelease(container); });
  if (const Status status = add(container)) return status;
  if (const Status status = HostHandleResize(settings, HostHandleSize(container))) return status;
  std::ranges::copy(HandleBytes(container), HandleBytes(settings).begin());
  return kSuccess;
}

template <class... Values>
Status WriteSettingsContainer(Handle settings, SettingAtom<Values>... atoms) {
  return FillSettings(settings, [&](AtomContainer container) {
    Status status = kSuccess;
    (void)((status = AddNumberAtom(container, 0, atoms.type, atoms.value)) || ...);
    return status;
  });
}

// Also keeps the atoms of other types in the base container, which may be the same handle.
inline Status WriteSettingsAtoms(Handle settings, std::span<const SettingBytes> atoms,
                                 Handle base = nullptr) {
  return FillSettings(settings, [&](AtomContainer container) -> Status {
    if (const Status status = base ? HostAtomInsertContainer(container, 0, base) : kSuccess)
      return status;
    for (const auto& [type, bytes] : atoms) {
      if (const Atom old = AtomAt(container, {type})) HostAtomRemove(container, old);
      const auto size = static_cast<u32>(bytes.size());
      if (const Status status = HostAtomAddChild(container, 0, type, 1, 0, size, bytes.data()))
        return status;
    }
    return kSuccess;
  });
}

inline bool IsSettingsContainer(Handle settings) {
  constexpr std::size_t kRootType = 16;
  const std::span<const u8> bytes = HandleBytes(settings);
  return bytes.size() >= kRootType + 4 && LoadBig<FourCC>(&bytes[kRootType]) == 'sean';
}

// Nothing when the container lacks the atom or that is too short.
template <std::integral Value>
std::optional<Value> ReadSetting(Handle container, FourCC type) {
  Value value{};
  const Status status = ReadNumberAtom(container, AtomAt(container, {type}), value);
  return status == kSuccess ? std::optional(value) : std::nullopt;
}
