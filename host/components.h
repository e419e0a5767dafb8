#pragma once

#include "host/keelwork.h"
#include "host/routine.h"
#include "host/types.h"

struct ComponentSpec {
  FourCC type, subtype, manufacturer;
  u32 flags, flagsMask;
};

// One parameter. Narrower integers lie in the low bytes, widened as they are declared; a Point is
// its 4 bytes, an f32 its bits (the handler takes a u32). Wider values and records go by pointer.
using ParamSlot = std::uintptr_t;

// A call on its way to a component: the parameters in the handler's order, of which only
// paramSize / 4 exist.
struct ComponentParamBlock {
  u8 flags;             // 0: always 0
  u8 paramSize;         // 1: 4 x the number of parameters, on every build
  i16 selector;         // 2
  ParamSlot params[9];  // 4
};

// What a component exports.
using ComponentDispatch = ComponentResult (*)(ComponentParamBlock* block, void* storage);

// The address of a plain function ComponentResult Handler(void* storage, p1, .. pn). The host calls
// it with exactly these parameters.
using ComponentHandler = void (*)();

// The numbers of Components and Instances never coincide. A Component number given to a call in
// place of an Instance runs it on an instance opened and closed for that one call.

// ---- Registry and instances ----

// The next match after previous (0 = from the start) in the order of registration, 0 at the end.
// Fields of 0 match anything; flags match when (component flags & mask) = (search flags & mask), so
// flags 0 with a mask means "these bits clear".
HOST_ROUTINE(0x010001, HostComponentNextMatch,
             Component(Component previous, const ComponentSpec* search));
// The description as it was registered; an instance has the subtype it was opened with. The name
// handle is resized to the length-prefixed name. A number that is no component gives -50: stored
// settings carry numbers of earlier runs.
HOST_ROUTINE(0x010002, HostComponentGetDescription,
             Status(Instance component, ComponentSpec* spec, MayOmit<Handle> name,
                    MayOmit<Handle> info, MayOmit<Handle> icon));
// Registers one more description for a dispatch function; 0 = refused. Callers pass 1 for global
// and at most a handle with a length-prefixed name.
HOST_ROUTINE(0x010003, HostComponentRegister,
             Component(const ComponentSpec* spec, ComponentDispatch dispatch, i16 global,
                       Handle name, Handle info, Handle icon));
// Registers the components that a resource file lists.
HOST_ROUTINE(0x010014, HostComponentRegisterResourceFile, Status(ResFile file));
// Opens an instance and sends it open (-1); 0 on failure. After a failed open the host still sends
// close (-2) with the storage that is registered then, so a handler that frees its record itself
// clears the storage first.
HOST_ROUTINE(0x010005, HostComponentOpenInstance, Instance(Component component));
// The same with the status of the open handler, -2004 for a component that does not exist. On
// failure the variable becomes 0.
HOST_ROUTINE(0x010006, HostComponentOpenInstanceOut,
             Status(Component component, Instance* instance));
// Opens the first component of that type and subtype, whoever made it; 0 when there is none or it
// fails.
HOST_ROUTINE(0x010007, HostComponentOpenDefault, Instance(FourCC type, FourCC subtype));
// The same with a status, -2004 for no match. The host itself provides 'imdc' 'base', 'mhlr' 'gnrc'
// and 'spit' 'MooV'.
HOST_ROUTINE(0x010008, HostComponentOpenDefaultOut,
             Status(FourCC type, FourCC subtype, Instance* instance));
// Sends close (-2) and ends the instance; 0 is accepted. A sound component closes its own source,
// so close only the last of a chain.
HOST_ROUTINE(0x010009, HostComponentCloseInstance, Status(Instance instance));

// ---- Storage ----

// From now on the first argument of every handler of this instance; 0 clears it. The host never
// reads the record.
HOST_ROUTINE(0x01000C, HostComponentSetStorage, void(Instance self, void* record));
// That record, 0 when there is none.
HOST_ROUTINE(0x01000D, HostComponentGetStorage, void*(Instance self));
// Sets the one word that all instances of a component share and that outlives them. It need not be
// an address.
HOST_ROUTINE(0x01000E, HostComponentSetRefValue, void(Instance self, void* value));
// That word, 0 until set.
HOST_ROUTINE(0x01000F, HostComponentGetRefValue, void*(Instance self));

// ---- Calls ----

// Enters the callee's dispatch function with the block and the callee's storage and returns its
// result unchanged; 0x80008001 for a callee that does not exist.
HOST_ROUTINE(0x010000, HostComponentInvoke,
             ComponentResult(Instance callee, ComponentParamBlock* block));
// Sends the unchanged block to another instance and returns its result unchanged; 0x80008002 for
// instance 0.
HOST_ROUTINE(0x010024, HostComponentDelegate,
             ComponentResult(ComponentParamBlock* block, Instance instance));
// Makes a KWArray with a KWDictionary for each of the component's properties, released with
// KWObjectRelease.
HOST_ROUTINE(0x010012, HostComponentPropertyListNew,
             Status(KWObject* list, Instance component, u32 zero1, u32 zero2));

// ---- Resources and published resources ----

// Answers for a component that publishes no such resource, with a handle that the host takes over.
// Status 0 without a handle leaves the component out.
using ResourceSupplier = Status (*)(Component component, FourCC type, i16 id, void* refCon,
                                    Handle* resource);

// Copy of a resource of the component's own file, released by the caller; -192 and 0 when it is
// missing. The current resource file stays.
HOST_ROUTINE(0x010013, HostComponentLoadResource,
             Status(Instance component, FourCC type, i16 id, Handle* resource));
// Copies an entry (from 1) of a string list of the component's own file into a 256-byte length-
// prefixed buffer; -192 and an empty text when it is missing.
HOST_ROUTINE(0x010015, HostComponentLoadIndexedString,
             Status(Instance component, u8* text, i16 listId, i16 index));
// Copy of a resource that the component publishes, released by the caller; -192 and 0 when it
// publishes none, which is normal. 'thui', 'ccop' and 'snfo' are big-endian.
HOST_ROUTINE(0x010016, HostComponentFetchPublicResource,
             Status(Component component, FourCC type, i16 id, Handle* resource));
// Lists a published resource of all matches in a new container, owned by the caller. Each has a
// root atom 'comp', whose id is the component, with a child of the given type and id 1 that holds
// the resource's bytes. The supplier may be 0; matches without bytes are not listed.
HOST_ROUTINE(0x010017, HostComponentListPublicResources,
             Status(FourCC type, i16 id, u32 zero, const ComponentSpec* search,
                    ResourceSupplier supplier, void* refCon, AtomContainer* container));
