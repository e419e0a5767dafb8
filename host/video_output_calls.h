#pragma once

#include "host/component_call.h"
#include "host/movies.h"

constexpr Status kOutputNotBegun = -9402;

// To an output component that stands on a base video output, or to the base itself.

// The display modes as a new container, which only the output component has.
COMPONENT_CALL(1, CallVideoOutputGetDisplayModes,
               ComponentResult(Instance target, AtomContainer* modes));
// The name of the client that has exclusive use, in a 256-byte buffer; empty for none.
COMPONENT_CALL(2, CallVideoOutputGetHolderName, ComponentResult(Instance target, u8* name));
// Tells who uses the output; 0 = the host's default name.
COMPONENT_CALL(3, CallVideoOutputSetClientName, ComponentResult(Instance target, PString name));
// Begins exclusive use; -2090 while anyone has it, -50 without a display mode.
COMPONENT_CALL(5, CallVideoOutputBegin, ComponentResult(Instance target));
// Ends it.
COMPONENT_CALL(6, CallVideoOutputEnd, ComponentResult(Instance target));
// Changes the display mode; -2090 during exclusive use, -50 for an unknown mode.
COMPONENT_CALL(7, CallVideoOutputSetDisplayMode, ComponentResult(Instance target, u32 mode));
// The current mode as a new container, released by the caller.
COMPONENT_CALL(10, CallVideoOutputGetModeAtoms,
               ComponentResult(Instance target, AtomContainer* atoms));
// Changes to the mode of such a container.
COMPONENT_CALL(11, CallVideoOutputSetModeAtoms,
               ComponentResult(Instance target, AtomContainer atoms));
// An offscreen over the output's pixels, which lasts until the use ends; -9402 before it begins.
COMPONENT_CALL(12, CallVideoOutputGetOffscreen, ComponentResult(Instance target, Offscreen* world));
// The pixel memory of the output, which only the output component has. The caller releases the
// colour table, also after an error: preset it to 0.
COMPONENT_CALL(13, CallVideoOutputGetDisplayValues,
               ComponentResult(Instance target, void** baseAddress, i32* rowBytes,
                               ColourTable* colours));
// The index-th codec number of the current mode, from 1 to 99; 0 ends the list.
COMPONENT_CALL(17, CallVideoOutputGetIndexedCodec,
               ComponentResult(Instance target, i16 index, u32* value));
// A port that shows the same as the output; 0 = none.
COMPONENT_CALL(18, CallVideoOutputSetEchoPort, ComponentResult(Instance target, Port port));
// All those codec numbers in a new handle, 0 when there are none.
COMPONENT_CALL(19, CallVideoOutputListCodecs,
               ComponentResult(Instance target, void* unused1, void* unused2, Handle* codecs,
                               void* unused3, u32* zero));
// Lets the next call take effect again.
COMPONENT_CALL(20, CallVideoOutputForgetEchoChoice, ComponentResult(Instance target));
// Sets the echo port, unless one was set or ignore is not 0.
COMPONENT_CALL(21, CallVideoOutputSetDefaultEchoPort,
               ComponentResult(Instance target, Port port, i32 ignore));
