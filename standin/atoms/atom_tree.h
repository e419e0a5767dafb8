#pragma once

#include <optional>
#include <span>
#include <vector>

#include "host/types.h"

// The bytes of an atom container: 12 zero bytes, then the root atom. An atom is a big-endian u32
// size (this header included), u32 type, i32 id and u32 child count, then its children or its data.
// An Atom is the offset of its first byte, 0 the root.
//
// The bytes may come from a file, so every walk is held inside the atom around it, and an Atom is
// only taken for one when a walk from the root arrives at it.

struct AtomNode {
  u32 offset, size;
  FourCC type;
  i32 id;
  u32 childCount;

  u32 End() const { return offset + size; }
};

std::vector<u8> EmptyAtomTree();
std::optional<AtomNode> FindAtom(std::span<const u8> tree, Atom atom);
std::vector<AtomNode> ChildrenOf(std::span<const u8> tree, const AtomNode& parent);
std::span<const u8> AtomData(std::span<const u8> tree, const AtomNode& atom);

// These change the tree, and do nothing where the atom is not one or its children are damaged.
// The first answers where the first of the new atoms lies, or 0.
Atom InsertInAtom(std::vector<u8>* tree, Atom parent, std::span<const u8> atoms, u32 count);
bool RemoveAtom(std::vector<u8>* tree, Atom atom);
bool ReplaceAtomBody(std::vector<u8>* tree, Atom atom, std::span<const u8> body, u32 childCount);

// The bytes of one atom, to be inserted.
std::vector<u8> MakeAtom(FourCC type, i32 id, std::span<const u8> data);
