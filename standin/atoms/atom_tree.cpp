#include "standin/atoms/atom_tree.h"

#include <algorithm>

#include "support/byte_order.h"

namespace {

constexpr u32 kRootOffset = 12, kHeaderSize = 16;

std::optional<AtomNode> ReadNode(std::span<const u8> tree, u32 offset, u32 end) {
  if (offset > end || end - offset < kHeaderSize) return std::nullopt;
  const u8* header = &tree[offset];
  const AtomNode node{offset, LoadBig<u32>(header), LoadBig<u32>(header + 4),
                      LoadBig<i32>(header + 8), LoadBig<u32>(header + 12)};
  if (node.size < kHeaderSize || node.size > end - offset) return std::nullopt;
  return node;
}

// From the root down to the atom; empty when there is no such atom.
std::vector<AtomNode> PathTo(std::span<const u8> tree, Atom atom) {
  const u32 sought = atom == 0 ? kRootOffset : static_cast<u32>(atom);
  std::optional<AtomNode> node = ReadNode(tree, kRootOffset, static_cast<u32>(tree.size()));
  std::vector<AtomNode> path;
  while (node) {
    path.push_back(*node);
    if (node->offset == sought) return path;
    const std::vector<AtomNode> children = ChildrenOf(tree, *node);
    node.reset();
    for (const AtomNode& child : children)
      if (child.offset <= sought && sought < child.End()) node = child;
  }
  return {};
}

// Replaces bytes inside the atom at the end of the path and corrects the sizes around them.
void Splice(std::vector<u8>* tree, const std::vector<AtomNode>& path, u32 from, u32 to,
            std::span<const u8> bytes) {
  const u32 change = static_cast<u32>(bytes.size()) - (to - from);
  for (const AtomNode& node : path) StoreBig(&(*tree)[node.offset], node.size + change);
  const auto at = tree->erase(tree->begin() + from, tree->begin() + to);
  tree->insert(at, bytes.begin(), bytes.end());
}

void SetChildCount(std::vector<u8>* tree, const AtomNode& node, u32 count) {
  StoreBig(&(*tree)[node.offset + 12], count);
}

}  // namespace

std::vector<u8> EmptyAtomTree() {
  std::vector<u8> tree(kRootOffset);
  const std::vector<u8> root = MakeAtom('sean', 1, {});
  tree.insert(tree.end(), root.begin(), root.end());
  return tree;
}

std::optional<AtomNode> FindAtom(std::span<const u8> tree, Atom atom) {
  const std::vector<AtomNode> path = PathTo(tree, atom);
  return path.empty() ? std::nullopt : std::optional(path.back());
}

std::vector<AtomNode> ChildrenOf(std::span<const u8> tree, const AtomNode& parent) {
  std::vector<AtomNode> children;
  u32 offset = parent.offset + kHeaderSize;
  for (u32 i = 0; i < parent.childCount; ++i) {
    const std::optional<AtomNode> child = ReadNode(tree, offset, parent.End());
    if (!child) break;
    children.push_back(*child);
    offset = child->End();
  }
  return children;
}

std::span<const u8> AtomData(std::span<const u8> tree, const AtomNode& atom) {
  return atom.childCount > 0 ? std::span<const u8>()
                             : tree.subspan(atom.offset + kHeaderSize, atom.size - kHeaderSize);
}

Atom InsertInAtom(std::vector<u8>* tree, Atom parent, std::span<const u8> atoms, u32 count) {
  const std::vector<AtomNode> path = PathTo(*tree, parent);
  if (path.empty()) return 0;
  const AtomNode& node = path.back();
  const std::vector<AtomNode> children = ChildrenOf(*tree, node);
  if (children.size() != node.childCount) return 0;
  SetChildCount(tree, node, node.childCount + count);
  // A parent's first child takes the place of the data that it may have had.
  const u32 from = children.empty() ? node.offset + kHeaderSize : children.back().End();
  Splice(tree, path, from, node.End(), atoms);
  return static_cast<Atom>(from);
}

bool RemoveAtom(std::vector<u8>* tree, Atom atom) {
  std::vector<AtomNode> path = PathTo(*tree, atom);
  if (path.size() < 2) return false;
  const AtomNode node = path.back();
  path.pop_back();
  SetChildCount(tree, path.back(), path.back().childCount - 1);
  Splice(tree, path, node.offset, node.End(), {});
  return true;
}

bool ReplaceAtomBody(std::vector<u8>* tree, Atom atom, std::span<const u8> body, u32 childCount) {
  const std::vector<AtomNode> path = PathTo(*tree, atom);
  if (path.empty()) return false;
  SetChildCount(tree, path.back(), childCount);
  Splice(tree, path, path.back().offset + kHeaderSize, path.back().End(), body);
  return true;
}

std::vector<u8> MakeAtom(FourCC type, i32 id, std::span<const u8> data) {
  std::vector<u8> atom(kHeaderSize + data.size());
  StoreBig(&atom[0], static_cast<u32>(kHeaderSize + data.size()));
  StoreBig(&atom[4], type);
  StoreBig(&atom[8], id);
  std::ranges::copy(data, atom.begin() + kHeaderSize);
  return atom;
}
