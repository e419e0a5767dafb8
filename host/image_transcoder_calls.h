#pragma once

#include "host/component_call.h"
#include "host/image_records.h"

// What the host asks of a transcoder, which turns compressed frames of one codec type into frames
// of another. Its component has the type 'imtc', the source's codec type as its subtype and the
// target's as its manufacturer.

// Makes the description of the converted frames, which belongs to the caller. data may be 0.
COMPONENT_CALL(1, CallImageTranscoderBegin,
               ComponentResult(Instance transcoder, ImageDescHandle source, ImageDescHandle* target,
                               const void* data, u32 size));
// Converts one frame into a new block, which goes back through the next call.
COMPONENT_CALL(2, CallImageTranscoderConvert,
               ComponentResult(Instance transcoder, const void* data, u32 size, void** converted,
                               u32* convertedSize));
// 0 allowed.
COMPONENT_CALL(3, CallImageTranscoderDisposeData,
               ComponentResult(Instance transcoder, void* converted));
COMPONENT_CALL(4, CallImageTranscoderEnd, ComponentResult(Instance transcoder));
