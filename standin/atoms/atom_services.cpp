/*
 * Serves the calls for atom containers, each of which is a handle holding a tree of atoms as flat
 * bytes. Calls that read find an atom in these bytes and go through its children. Calls that
 * change edit a copy and store it only if the edit succeeded, so a refused change leaves the
 * container as it was. An Atom is the offset of its node, with 0 for the root, so a change can
 * make numbers from before it invalid.
 */
#include <algorithm>
#include <cstring>

#include "host/atom_containers.h"
#include "standin/atoms/atom_tree.h"
#include "standin/memory/heap.h"
#include "standin/routine_table.h"

namespace {

std::vector<u8> Copy(std::span<const u8> bytes) { return {bytes.begin(), bytes.end()}; }

Status Store(AtomContainer container, const std::vector<u8>& tree) {
  // Resized before the contents are asked for, so that there is room for the whole tree. If that
  // fails, nothing has been copied.
  if (!heap.ResizeHandle(container, static_cast<u32>(tree.size()))) return heap.LastError();
  std::ranges::copy(tree, heap.Contents(container).begin());
  return kSuccess;
}

Status NewContainer(std::span<const u8> tree, AtomContainer* container) {
  *container = heap.NewHandle(tree.size(), false);
  // Without memory the container is null, and the heap's last error tells why.
  if (*container) std::ranges::copy(tree, heap.Contents(*container).begin());
  return heap.LastError();
}

std::vector<AtomNode> Children(AtomContainer container, Atom parent) {
  const std::span<const u8> tree = heap.Contents(container);
  const auto node = FindAtom(tree, parent);
  // A parent that is not found has no children, so counting gives 0 and searching finds nothing,
  // without an error of its own.
  return node ? ChildrenOf(tree, *node) : std::vector<AtomNode>();
}

Atom AddressOf(const AtomNode& node) { return static_cast<Atom>(node.offset); }

// Everything below an atom's header, with the number of its children; nothing where they are
// damaged.
struct Body {
  std::vector<u8> bytes;
  u32 childCount;
};
std::optional<Body> BodyOf(AtomContainer container, Atom atom) {
  const std::span<const u8> tree = heap.Contents(container);
  const auto node = FindAtom(tree, atom);
  // A number of children other than the header's is the sign of damage. Such a body is refused, or
  // the damage would be carried into another container.
  if (!node || ChildrenOf(tree, *node).size() != node->childCount) return std::nullopt;
  // The size of a node includes its header of 16 bytes, so an atom of 40 bytes has a body of 24.
  // The copy does not depend on the container any more.
  return Body{Copy(tree.subspan(node->offset + 16, node->size - 16)), node->childCount};
}

Status AddChild(AtomContainer container, Atom parent, FourCC type, i32 id, i32, u32 size,
                const void* data, Atom* atom) {
  // A copy, because the insertion can still be refused after this.
  std::vector<u8> tree = Copy(heap.Contents(container));
  const auto node = FindAtom(tree, parent);
  if (!node) return kBadParameter;
  // Two children may share a type or an id but not both, or a search by type and id would be
  // ambiguous.
  for (const AtomNode& child : ChildrenOf(tree, *node))
    if (child.type == type && child.id == id) return kAtomExists;
  const u8* bytes = static_cast<const u8*>(data);
  // Without data the atom is empty, whatever size was passed.
  const Atom added = InsertInAtom(&tree, parent, MakeAtom(type, id, {bytes, data ? size : 0}), 1);
  if (added == 0) return kBadParameter;
  if (const Status status = Store(container, tree)) return status;
  // Told only once the tree is stored, so after a failure the client's variable keeps its value.
  if (atom) *atom = added;
  return kSuccess;
}

}  // namespace

void ServeAtomContainers(RoutineTable& host) {
  host.Serve(HostAtomContainerCreate,
             [](AtomContainer* container) { return NewContainer(EmptyAtomTree(), container); });
  host.Serve(HostAtomContainerRelease,
             [](AtomContainer container) { heap.ReleaseHandle(container); });
  host.Serve(HostAtomContainerDuplicate,
             [](AtomContainer container, Atom, AtomContainer* copy) -> Status {
               *copy = nullptr;
               // Bytes without a readable root are not a container and are not copied.
               if (!FindAtom(heap.Contents(container), 0)) return kBadParameter;
               // Copied out first, so that making the new handle cannot disturb the bytes that are
               // read.
               return NewContainer(Copy(heap.Contents(container)), copy);
             });
  host.Serve(HostAtomInsertContainer,
             [](AtomContainer target, Atom parent, AtomContainer source) -> Status {
               // The source is copied before the target is touched, so a container can even be put
               // into itself.
               const auto roots = BodyOf(source, 0);
               std::vector<u8> tree = Copy(heap.Contents(target));
               // The children go in as one run of bytes, and their number is passed along for the
               // parent to count them.
               if (!roots || !InsertInAtom(&tree, parent, roots->bytes, roots->childCount))
                 return kBadParameter;
               return Store(target, tree);
             });

  host.Serve(HostAtomChildCount, [](AtomContainer container, Atom parent, FourCC type) {
    return static_cast<i32>(std::ranges::count(Children(container, parent), type, &AtomNode::type));
  });
  host.Serve(HostAtomNthChildOfType,
             [](AtomContainer container, Atom parent, FourCC type, i32 index, i32* id) {
               // Only children of the type count down the index, which starts from 1. With 'sptl',
               // 'tprl', 'sptl' and an index of 2, the third child is found; an index of 0 finds
               // none.
               for (const AtomNode& child : Children(container, parent))
                 if (child.type == type && --index == 0) {
                   if (id) *id = child.id;
                   return AddressOf(child);
                 }
               return Atom{0};
             });
  host.Serve(HostAtomChildWithId,
             [](AtomContainer container, Atom parent, FourCC type, i32 id, i32* index) {
               i32 position = 0;
               for (const AtomNode& child : Children(container, parent)) {
                 if (child.type != type) continue;
                 // Counted among the children of this type alone, so that HostAtomNthChildOfType
                 // finds the same atom by this position.
                 ++position;
                 if (child.id != id) continue;
                 if (index) *index = position;
                 return AddressOf(child);
               }
               return Atom{0};
             });
  host.Serve(HostAtomNextChild,
             [](AtomContainer container, Atom parent, Atom after, Atom* next) -> Status {
               *next = 0;
               if (!FindAtom(heap.Contents(container), parent)) return kBadParameter;
               // The next child is the first whose offset is larger, so 0 begins with the first
               // child, and the atom passed need not exist any more. After the last one the result
               // is 0 with success.
               for (const AtomNode& child : Children(container, parent))
                 if (AddressOf(child) > after) {
                   *next = AddressOf(child);
                   break;
                 }
               return kSuccess;
             });
  host.Serve(HostAtomGetTypeAndId,
             [](AtomContainer container, Atom atom, FourCC* type, i32* id) -> Status {
               const auto node = FindAtom(heap.Contents(container), atom);
               if (!node) return kBadParameter;
               // Either result can be left out by passing null.
               if (type) *type = node->type;
               if (id) *id = node->id;
               return kSuccess;
             });

  host.Serve(HostAtomReadDataInto,
             [](AtomContainer container, Atom atom, i32, u32 size, void* destination,
                u32* actualSize) -> Status {
               const std::span<const u8> tree = heap.Contents(container);
               const auto node = FindAtom(tree, atom);
               if (!node) return kBadParameter;
               const std::span<const u8> data = AtomData(tree, *node);
               // It is all or nothing: an atom shorter than the size asked for is refused and the
               // destination stays as it was.
               if (data.size() < size) return kBadParameter;
               // With a size of zero the destination may be null, which memcpy does not allow.
               if (size > 0) std::memcpy(destination, data.data(), size);
               // This is the length of all the data and not of the part copied, so a call with a
               // size of 0 can ask for it.
               if (actualSize) *actualSize = static_cast<u32>(data.size());
               return kSuccess;
             });
  host.Serve(HostAtomDataPointer,
             [](AtomContainer container, Atom atom, u32* size, void** data) -> Status {
               const std::span<u8> tree = heap.Contents(container);
               const auto node = FindAtom(tree, atom);
               if (!node) return kBadParameter;
               const std::span<const u8> found = AtomData(tree, *node);
               if (size) *size = static_cast<u32>(found.size());
               // Leads into the container itself, where the client may write as well, and holds
               // only until the container changes. The bytes come from a span that can be written
               // to, so the const taken off here was only added by AtomData's result.
               if (data) *data = const_cast<u8*>(found.data());
               return kSuccess;
             });

  host.Serve(HostAtomAddChild, AddChild);
  host.Serve(
      HostAtomReplace,
      [](AtomContainer target, Atom targetAtom, AtomContainer source, Atom sourceAtom) -> Status {
        // The body is copied before the target is edited, so both atoms may be in one container.
        // It has no header, and the type and id of the source atom are not passed on.
        const auto body = BodyOf(source, sourceAtom);
        std::vector<u8> tree = Copy(heap.Contents(target));
        if (!body || !ReplaceAtomBody(&tree, targetAtom, body->bytes, body->childCount))
          return kBadParameter;
        return Store(target, tree);
      });
  host.Serve(HostAtomRemove, [](AtomContainer container, Atom atom) -> Status {
    std::vector<u8> tree = Copy(heap.Contents(container));
    // An atom that is not found leaves the container unwritten.
    return RemoveAtom(&tree, atom) ? Store(container, tree) : Status{kBadParameter};
  });
}
