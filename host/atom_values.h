#pragma once

#include <initializer_list>
#include <optional>
#include <span>
#include <vector>

#include "host/atom_containers.h"
#include "host/owned_handle.h"
#include "support/byte_order.h"

// What settings keep in atoms: numbers, always big-endian, bytes, and whole containers.

// The first atom down a path of types from the root; 0 when one is missing.
inline Atom AtomAt(AtomContainer container, std::initializer_list<FourCC> path) {
  Atom atom = 0;
  for (const FourCC type : path)
    if (!(atom = HostAtomNthChildOfType(container, atom, type, 1))) return 0;
  return atom;
}

// ---- Numbers ----

template <std::integral Number>
Status AddNumberAtom(AtomContainer container, Atom parent, FourCC type, Number number) {
  u8 bytes[sizeof number];
  StoreBig(bytes, number);
  return HostAtomAddChild(container, parent, type, 1, 0, sizeof bytes, bytes);
}

// Reads the numbers that an atom begins with. They stay as they are unless all are there;
// kBadParameter without an atom.
template <std::integral... Numbers>
Status ReadNumberAtom(AtomContainer container, Atom atom, Numbers&... numbers) {
  u8 bytes[(sizeof numbers + ...)];
  if (!atom) return kBadParameter;
  if (const Status status = HostAtomReadDataInto(container, atom, 0, sizeof bytes, bytes))
    return status;
  const u8* next = bytes;
  ((numbers = LoadBig<Numbers>(next), next += sizeof numbers), ...);
  return kSuccess;
}

// For settings that need not be there: without the atom the number stays as it is.
template <std::integral Number>
Status ReadNumberIfThere(AtomContainer container, std::initializer_list<FourCC> path,
                         Number& number) {
  const Atom atom = AtomAt(container, path);
  return atom ? ReadNumberAtom(container, atom, number) : kSuccess;
}

// ---- Bytes ----

// All bytes of an atom where they lie, good until the container changes or moves.
inline std::optional<std::span<const u8>> AtomBytesInPlace(AtomContainer container, Atom atom) {
  u32 size = 0;
  void* data = nullptr;
  if (!atom || HostAtomDataPointer(container, atom, &size, &data) != kSuccess) return std::nullopt;
  return std::span(static_cast<const u8*>(data), size);
}

// A copy of them; none when they cannot be reached.
inline std::vector<u8> AtomBytes(AtomContainer container, Atom atom) {
  const auto bytes = AtomBytesInPlace(container, atom).value_or(std::span<const u8>());
  return {bytes.begin(), bytes.end()};
}

// ---- Containers ----

// A copy of a container or, for null, an empty one; none without memory.
inline OwnedHandle CopyOrNewContainer(AtomContainer container) {
  OwnedHandle made;
  if (container)
    HostAtomContainerDuplicate(container, 0, made.Out());
  else
    HostAtomContainerCreate(made.Out());
  return made;
}

// A new atom whose children are copies of the root atoms of another container.
inline Status AddAtomWithChildren(AtomContainer container, Atom parent, FourCC type, i32 id,
                                  AtomContainer children) {
  Atom added = 0;
  if (const Status status = HostAtomAddChild(container, parent, type, id, 0, 0, nullptr, &added))
    return status;
  return HostAtomInsertContainer(container, added, children);
}

// The reverse: a new container with copies of an atom's children as its root atoms; none after a
// failure.
inline Status CopyAtomChildren(AtomContainer container, Atom parent, OwnedHandle& copy) {
  copy.Reset();
  OwnedHandle made;
  if (const Status status = HostAtomContainerCreate(made.Out())) return status;
  for (Atom child = 0; HostAtomNextChild(container, parent, child, &child) == kSuccess && child;) {
    FourCC type = 0;
    i32 id = 0;
    Atom added = 0;
    if (const Status status = HostAtomGetTypeAndId(container, child, &type, &id)) return status;
    if (const Status status = HostAtomAddChild(made.Get(), 0, type, id, 0, 0, nullptr, &added))
      return status;
    if (const Status status = HostAtomReplace(made.Get(), added, container, child)) return status;
  }
  copy = std::move(made);
  return kSuccess;
}
