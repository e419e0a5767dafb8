#pragma once

#include "host/component_call.h"
#include "host/movies.h"

// To an output component that stands on a base video output, or to the base itself. Selector 1,
// which answers the display modes, is sent with CallGraphicsExporterDoExport; selector 6, which
// ends exclusive use, with CallDataHandlerCloseForWrite.

// Tells who uses the output; 0 = the host's default name.
COMPONENT_CALL(3, CallVideoOutputSetClientName, ComponentResult(Instance target, PString name));
// Changes the display mode; -2090 during exclusive use, -50 for an unknown mode.
COMPONENT_CALL(7, CallVideoOutputSetDisplayMode, ComponentResult(Instance target, u32 mode));
// The pixel memory of the output, which only the output component has. The caller releases the
// colour table, also after an error: preset it to 0.
COMPONENT_CALL(13, CallVideoOutputGetDisplayValues,
               ComponentResult(Instance target, void** baseAddress, i32* rowBytes,
                               ColourTable* colours));
// The index-th codec number of the current mode, from 1 to 99; 0 ends the list.
COMPONENT_CALL(17, CallVideoOutputGetIndexedCodec,
               ComponentResult(Instance target, i16 index, u32* value));
