#pragma once

#include "host/routine.h"
#include "host/types.h"

// The contents of an AtomContainer are the whole container: at least 20 bytes, the root atom's type
// 'sean' big-endian at bytes 16 to 19. Copied into any other handle, the bytes are a container
// again; It checks every size and count in it: the bytes come from files.

// Atom: 0 = root (as parent) or none (as result). The atom's byte offset. Adding and removing shift
// the atoms behind the change, so keep only the atom being changed and its parents.

// Children keep the order in which they were written. Data are stored as given (the library writes
// big-endian).

// An Atom that is not one, or a missing container, gives -50 or 0.

// ---- Containers ----

// New empty container of the caller; 0 on failure.
HOST_ROUTINE(0x230001, HostAtomContainerCreate, Status(AtomContainer* container));
// Frees it with all atoms; 0 does nothing.
HOST_ROUTINE(0x230002, HostAtomContainerRelease, void(AtomContainer container));
// Copies all root atoms of the source with their subtrees to the end of the parent, types and ids
// kept; the source stays. No test for type and id that exist already.
HOST_ROUTINE(0x230003, HostAtomInsertContainer,
             Status(AtomContainer target, Atom parent, AtomContainer source));
// Copy of a whole container, owned by the caller; only atom 0 occurs.
HOST_ROUTINE(0x230004, HostAtomQuery214,
             Status(AtomContainer container, Atom atom, AtomContainer* copy));

// ---- Finding ----

// Number of children of that type.
HOST_ROUTINE(0x230005, HostAtomChildCount, i32(AtomContainer container, Atom parent, FourCC type));
// The index-th child of the type, from 1, and its id; 0 when there is none.
HOST_ROUTINE(0x230006, HostAtomNthChildOfType,
             Atom(AtomContainer container, Atom parent, FourCC type, i32 index, MayOmit<i32*> id));
// The child of that type with that ID, and its position; 0 when there is none.
HOST_ROUTINE(0x230007, HostAtomChildWithId,
             Atom(AtomContainer container, Atom parent, FourCC type, i32 id, MayOmit<i32*> index));
// Next child of any type behind after (0 = the first); at the end next is 0 and the status 0.
HOST_ROUTINE(0x230008, HostAtomQuery200,
             Status(AtomContainer container, Atom parent, Atom after, Atom* next));
// Type and id of an atom.
HOST_ROUTINE(0x230009, HostAtomQuery232,
             Status(AtomContainer container, Atom atom, FourCC* type, i32* id));

// ---- Data ----

// Copies the first size bytes of the data.
HOST_ROUTINE(0x23000A, HostAtomReadDataInto,
             Status(AtomContainer container, Atom atom, i32 zero, u32 size, void* destination,
                    MayOmit<u32*> actualSize));
// Resizes the handle to the data and copies them.
HOST_ROUTINE(0x23000B, HostAtomReadDataToHandle,
             Status(AtomContainer container, Atom atom, Handle destination));
// Size and address of the data in place; may be written to, good until the container changes.
// Callers test the size before they read.
HOST_ROUTINE(0x23000C, HostAtomDataPointer,
             Status(AtomContainer container, Atom atom, u32* size, void** data));

// ---- Changing ----

// Adds a child with a copy of the data; index 0 = as the last (no other value occurs), size 0 and
// data 0 make a parent. -2105 when type and id exist already under the parent.
HOST_ROUTINE(0x23000D, HostAtomAddChild,
             Status(AtomContainer container, Atom parent, FourCC type, i32 id, i32 index, u32 size,
                    const void* data, MayOmit<Atom*> atom));
// Replaces data and children of the target atom by a copy of the source atom's; type and id of the
// target stay.
HOST_ROUTINE(0x23000E, HostAtomQuery21c,
             Status(AtomContainer target, Atom targetAtom, AtomContainer source, Atom sourceAtom));
// Removes an atom with its children.
HOST_ROUTINE(0x23000F, HostAtomRemove, Status(AtomContainer container, Atom atom));
