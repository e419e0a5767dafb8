#pragma once

#include "host/routine.h"
#include "host/types.h"

// A tree of atoms, each with a type, an id, and children or data. The contents of the handle are
// the whole container, with the root atom's type 'sean' big-endian at bytes 16 to 19: copied into
// any other handle, they are a container again. The host checks every size in it, so they may come
// from a file.

// An Atom is valid until the container changes; only the one that was changed and its parents stay.
// 0 is the root where a parent is taken, and none as a result. Children keep their order.

// An Atom that is not one, or a missing container, gives -50 or 0.

// ---- Containers ----

// New empty container of the caller; 0 on failure.
HOST_ROUTINE(0x230001, HostAtomContainerCreate, Status(AtomContainer* container));
// Frees it with all atoms; 0 does nothing.
HOST_ROUTINE(0x230002, HostAtomContainerRelease, void(AtomContainer container));
// Copies all root atoms of the source with their subtrees to the end of the parent. Types and ids
// are kept, also where the parent has them already.
HOST_ROUTINE(0x230003, HostAtomInsertContainer,
             Status(AtomContainer target, Atom parent, AtomContainer source));
// A copy of the whole container, owned by the caller; atom is 0.
HOST_ROUTINE_GIVEN(0x230004, HostAtomContainerDuplicate, "HostAtomQuery214",
                   Status(AtomContainer container, Atom atom, AtomContainer* copy));

// ---- Finding ----

// Number of children of that type.
HOST_ROUTINE(0x230005, HostAtomChildCount, i32(AtomContainer container, Atom parent, FourCC type));
// The index-th child of the type, from 1, with its id; 0 when there is none.
HOST_ROUTINE(0x230006, HostAtomNthChildOfType,
             Atom(AtomContainer container, Atom parent, FourCC type, i32 index, MayOmit<i32*> id));
// The child of that type with that id, and its position among those of the type; 0 when there is
// none.
HOST_ROUTINE(0x230007, HostAtomChildWithId,
             Atom(AtomContainer container, Atom parent, FourCC type, i32 id, MayOmit<i32*> index));
// The next child of any type behind the given one (0 = the first). At the end next is 0 and the
// status 0.
HOST_ROUTINE_GIVEN(0x230008, HostAtomNextChild, "HostAtomQuery200",
                   Status(AtomContainer container, Atom parent, Atom after, Atom* next));
// Type and id of an atom.
HOST_ROUTINE_GIVEN(0x230009, HostAtomGetTypeAndId, "HostAtomQuery232",
                   Status(AtomContainer container, Atom atom, FourCC* type, i32* id));

// ---- Data ----

// Copies the first size bytes of the data. An atom that holds fewer is an error, and nothing is
// written.
HOST_ROUTINE(0x23000A, HostAtomReadDataInto,
             Status(AtomContainer container, Atom atom, i32 zero, u32 size, void* destination,
                    MayOmit<u32*> actualSize));
// Size and address of the data in place, good until the container changes. They may be written to.
HOST_ROUTINE(0x23000C, HostAtomDataPointer,
             Status(AtomContainer container, Atom atom, u32* size, void** data));

// ---- Changing ----

// Adds a child with a copy of the data as the last; index is 0. Size 0 and data 0 make a parent.
// -2105 when the type and id exist already under the parent.
HOST_ROUTINE(0x23000D, HostAtomAddChild,
             Status(AtomContainer container, Atom parent, FourCC type, i32 id, i32 index, u32 size,
                    const void* data, MayOmit<Atom*> atom));
// Replaces data and children of the target atom by a copy of the source atom's; type and id of the
// target stay.
HOST_ROUTINE_GIVEN(0x23000E, HostAtomReplace, "HostAtomQuery21c",
                   Status(AtomContainer target, Atom targetAtom, AtomContainer source,
                          Atom sourceAtom));
// Removes an atom with its children.
HOST_ROUTINE(0x23000F, HostAtomRemove, Status(AtomContainer container, Atom atom));
