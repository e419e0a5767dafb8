#pragma once

#include "host/component_call.h"
#include "host/movies.h"

// Callee: the output component that targets a base video output, or the base itself. Selectors 1
// and 13 exist only in the output component. Selector 1 is sent with CallGraphicsExporterDoExport,
// selector 6 with CallDataHandlerCloseForWrite.

// Name 0 = the host's default name; sent by open.
COMPONENT_CALL(3, CallVideoOutputSetClientName, ComponentResult(Instance target, PString name));
// -2090 while begun, -50 for an unknown mode; the only way by which selector 11 changes the mode.
COMPONENT_CALL(7, CallVideoOutputSetDisplayMode, ComponentResult(Instance target, u32 mode));
// Pixel memory of the output; the caller releases the colour table (0 allowed) in every case, so
// preset it to 0.
COMPONENT_CALL(13, CallVideoOutputGetDisplayValues,
               ComponentResult(Instance target, void** baseAddress, i32* rowBytes,
                               ColourTable* colours));
// Codec number index (1 to 99) of the current mode; value 0 ends the list, an error ends the
// listing.
COMPONENT_CALL(17, CallVideoOutputGetIndexedCodec,
               ComponentResult(Instance target, i16 index, u32* value));
