#pragma once

#include "host/atom_containers.h"
#include "host/owned_handle.h"

namespace exporting {

// A new container with copies of an atom's children as its root atoms; none after a failure.
Status CopyAtomChildren(AtomContainer container, Atom parent, OwnedHandle& copy);

// The reverse: a new atom whose children are copies of the root atoms of another container.
Status AddAtomWithChildren(AtomContainer container, Atom parent, FourCC type, i32 id,
                           AtomContainer children);

// A copy of a container or, for null, an empty one; none without memory.
OwnedHandle CopyOrNewContainer(AtomContainer container);

}  // namespace exporting
