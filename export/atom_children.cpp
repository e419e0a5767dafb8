/*
 * Moves groups of atoms between containers: an atom's children become the roots of a new
 * container, and a container's roots can go back in below a newly added atom.
 */
#include "export/atom_children.h"

namespace exporting {

Status CopyAtomChildren(AtomContainer container, Atom parent, OwnedHandle& copy) {
  copy.Reset();
  OwnedHandle made;
  if (const Status status = HostAtomContainerCreate(made.Out())) return status;
  // The last child found is where the next search starts, and 0 both begins the walk and ends it.
  for (Atom child = 0; HostAtomQuery200(container, parent, child, &child) == kSuccess && child;) {
    FourCC type = 0;
    i32 id = 0;
    Atom added = 0;
    if (const Status status = HostAtomQuery232(container, child, &type, &id)) return status;
    if (const Status status = HostAtomAddChild(made.Get(), 0, type, id, 0, 0, nullptr, &added))
      return status;
    if (const Status status = HostAtomQuery21c(made.Get(), added, container, child)) return status;
  }
  // The caller's handle was emptied first, so an early return above leaves it without a half-made
  // copy.
  copy = std::move(made);
  return kSuccess;
}

Status AddAtomWithChildren(AtomContainer container, Atom parent, FourCC type, i32 id,
                           AtomContainer children) {
  Atom added = 0;
  if (const Status status = HostAtomAddChild(container, parent, type, id, 0, 0, nullptr, &added))
    return status;
  return HostAtomInsertContainer(container, added, children);
}

OwnedHandle CopyOrNewContainer(AtomContainer container) {
  OwnedHandle made;
  if (container)
    HostAtomQuery214(container, 0, made.Out());
  else
    HostAtomContainerCreate(made.Out());
  return made;
}

}  // namespace exporting
