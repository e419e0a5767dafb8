#pragma once

#include "host/keelwork.h"
#include "host/routine.h"
#include "host/types.h"

struct ComponentSpec {
  FourCC type, subtype, manufacturer;
  u32 flags, flagsMask;
};  // 20 bytes
using ParamSlot =
    std::uintptr_t;  // one parameter: narrower integers in the low bytes (i16 and Bool8 widened as
                     // declared), a Point as its 4 bytes, an f32 as its bits (the handler takes a
                     // u32), pointers natively; i64 and records go by pointer
struct ComponentParamBlock {
  u8 flags;             // 0 always 0
  u8 paramSize;         // 1 4 x the number of parameters on every build
  i16 selector;         // 2
  ParamSlot params[9];  // 4 in the handler's order; only paramSize / 4 of them exist
};
using ComponentDispatch = ComponentResult (*)(ComponentParamBlock* block,
                                              void* storage);  // what a component exports
using ComponentHandler = void (*)();  // address of a plain function ComponentResult handler(void*
                                      // storage, p1.. pn), the same on every build
using ResourceSupplier = Status (*)(Component component, FourCC type, i16 id, void* refCon,
                                    Handle* resource);  // the middle three

// The numbers of Components and Instances never coincide. A Component number given to a call in
// place of an Instance runs it on an instance opened and closed for that one call.

// A template may wrap each handler in a function of the same signature (to turn an exception into a
// status), never in one of another signature.

// A ResourceSupplier makes a handle that the host takes over; status 0 and no handle = this
// component is left out.

// ---- Registry and instances ----

// Next match after previous (0 = from the start) in the order of registration, 0 at the end. Fields
// of 0 match anything; flags match when (component flags & mask) = (search flags & mask), so flags
// 0 with a mask means "these bits clear".
HOST_ROUTINE(0x010001, HostComponentNextMatch,
             Component(Component previous, const ComponentSpec* search));
// The record as registered, flagsMask included, for an instance that of the subtype it was opened
// with. A name handle is resized to the length-prefixed name. A number that is no component gives
// an error (-50), never a crash: stored settings carry numbers of earlier runs.
HOST_ROUTINE(0x010002, HostComponentGetDescription,
             Status(Instance component, ComponentSpec* spec, MayOmit<Handle> name,
                    MayOmit<Handle> info, MayOmit<Handle> icon));
// Registers one more description for a dispatcher; 0 = refused. Only (spec, dispatch, 1, 0, 0, 0)
// occurs; what the last four mean.
HOST_ROUTINE(0x010003, HostComponentRegister,
             Component(const ComponentSpec* spec, ComponentDispatch dispatch, i16 global,
                       Handle name, Handle info, Handle icon));
// Registers the components listed in a resource file; the result is ignored.
HOST_ROUTINE(0x010014, HostComponentRegisterResourceFile, Status(ResFile file));
// Opens an instance and sends open (-1); 0 on failure.
HOST_ROUTINE(0x010005, HostComponentOpenInstance, Instance(Component component));
// Same as HostComponentOpenInstance, with the open handler's error; on failure the variable becomes
// 0. Component 0 or unknown gives an error (-2004).
HOST_ROUTINE(0x010006, HostComponentOpenInstanceOut,
             Status(Component component, Instance* instance));
// Opens the first match of any manufacturer; 0 when there is none or it fails.
HOST_ROUTINE(0x010007, HostComponentOpenDefault, Instance(FourCC type, FourCC subtype));
// Same as HostComponentOpenDefault, with a status (-2004 for no match). The host must provide
// 'imdc' 'base', 'mhlr' 'gnrc' and 'spit' 'MooV'.
HOST_ROUTINE(0x010008, HostComponentOpenDefaultOut,
             Status(FourCC type, FourCC subtype, Instance* instance));
// Sends close (-2) and ends the instance; 0 is accepted. A sound component closes its own source,
// so close only the last of a chain.
HOST_ROUTINE(0x010009, HostComponentCloseInstance, Status(Instance instance));
// Open instances of that component, the caller included, also while its own open or close runs: 1 =
// free the shared tables.
HOST_ROUTINE(0x01000A, HostComponentInstanceCount, i32(Instance self));
// 0 = the component's shared data belong into the shared zone. The argument.
HOST_ROUTINE(0x01000B, HostComponentIsLocal, Bool8(Instance self));

// ---- Storage ----

// From now on the first argument of every handler of this instance; 0 clears it.
HOST_ROUTINE(0x01000C, HostComponentSetStorage, void(Instance self, void* record));
// That record, 0 when none.
HOST_ROUTINE(0x01000D, HostComponentGetStorage, void*(Instance self));
// Sets the one word that all instances of a component share and that outlives them; small numbers
// (1, 2) are stored too.
HOST_ROUTINE(0x01000E, HostComponentSetRefValue, void(Instance self, void* value));
// That word, 0 until set.
HOST_ROUTINE(0x01000F, HostComponentGetRefValue, void*(Instance self));

// ---- Calls ----

// Enters the callee's dispatch function with the block and the callee's storage and returns its
// result unchanged; -2095 before binding. 0 or an unknown number gives 0x80008001.
HOST_ROUTINE(0x010000, HostComponentInvoke,
             ComponentResult(Instance callee, ComponentParamBlock* block));
// Sends the unchanged block to another instance and returns its result unchanged; instance 0 gives
// 0x80008002.
HOST_ROUTINE(0x010024, HostComponentDelegate,
             ComponentResult(ComponentParamBlock* block, Instance instance));
// Object that lists the component's properties, released with KWObjectRelease. a KWArray of
// KWDictionary made from selector -11; an empty array will do.
HOST_ROUTINE(0x010012, HostComponentPropertyListNew,
             Status(KWObject* list, Instance component, u32 zero1, u32 zero2));

// ---- Resources and published resources ----

// Copy of a resource of the component's own file as a plain handle that the caller releases; the
// current resource file stays. -192 and 0 when missing.
HOST_ROUTINE(0x010013, HostComponentLoadResource,
             Status(Instance component, FourCC type, i16 id, Handle* resource));
// Entry (from 1) of a string list of the component's own file into a 256-byte length-prefixed
// buffer. -192 and an empty text when missing.
HOST_ROUTINE(0x010015, HostComponentLoadIndexedString,
             Status(Instance component, u8* text, i16 listId, i16 index));
// Copy of a resource that the component publishes, released by the caller; -192 and 0 when it
// publishes none, which is normal. 'thui', 'ccop' and 'snfo' are big-endian.
HOST_ROUTINE(0x010016, HostComponentFetchPublicResource,
             Status(Component component, FourCC type, i16 id, Handle* resource));
// New container, owned by the caller, with one root atom 'comp' (atom id = component) per match in
// registry order; its child of the given type and id 1 holds the resource's bytes unchanged
// ('cdci': native order). The supplier (0 allowed) answers for matches that publish none; those
// left without bytes are not listed.
HOST_ROUTINE(0x010017, HostComponentListPublicResources,
             Status(FourCC type, i16 id, u32 zero, const ComponentSpec* search,
                    ResourceSupplier supplier, void* refCon, AtomContainer* container));
