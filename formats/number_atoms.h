#pragma once

#include "host/atom_containers.h"
#include "support/byte_order.h"

// Settings that an exporter keeps as big-endian numbers, each in an atom under the root of its
// container or under a group there.
namespace formats {

constexpr FourCC kNoGroup = 0;

template <std::integral Value>
Status AddNumberAtom(AtomContainer container, FourCC group, FourCC type, Value value) {
  Atom parent = 0;
  if (group != kNoGroup)
    if (const Status status = HostAtomAddChild(container, 0, group, 1, 0, 0, nullptr, &parent))
      return status;
  u8 bytes[sizeof value];
  StoreBig(bytes, value);
  return HostAtomAddChild(container, parent, type, 1, 0, sizeof bytes, bytes);
}

// Without the atom the value stays as it is.
template <std::integral Value>
Status ReadNumberAtom(AtomContainer container, FourCC group, FourCC type, Value& value) {
  const Atom parent = group != kNoGroup ? HostAtomNthChildOfType(container, 0, group, 1) : 0;
  const Atom atom = HostAtomNthChildOfType(container, parent, type, 1);
  if (!atom || (group != kNoGroup && !parent)) return kSuccess;
  u8 bytes[sizeof value];
  if (const Status status = HostAtomReadDataInto(container, atom, 0, sizeof bytes, bytes))
    return status;
  value = LoadBig<Value>(bytes);
  return kSuccess;
}

}  // namespace formats
