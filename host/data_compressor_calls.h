#pragma once

#include "host/component_call.h"

// What the host asks of a data compressor, which compresses buffers of bytes. Its component has the
// type 'dcmp' and the format of its streams as the subtype.

// Upper bound of the compressed size.
COMPONENT_CALL(2, CallDataCompressorGetMaxSize,
               ComponentResult(Instance compressor, u32 sourceSize, u32* maximum));
// extra = how many bytes longer than the source a buffer must be so that the stream, lying at its
// end, can be expanded in place; a compressor without such a bound answers 0. 'mlz ' answers -4
// when the stream would be longer than the source or the buffer.
COMPONENT_CALL(3, CallDataCompressorCompress,
               ComponentResult(Instance compressor, const void* source, u32 sourceSize,
                               void* destination, u32 destinationSize, u32* compressedSize,
                               u32* extra));
// One step of a stream. The six values are what is left to read and to write, and are moved on;
// finish = no more input will come; done = the stream is complete.
COMPONENT_CALL(7, CallDataCompressorCompressPartial,
               ComponentResult(Instance compressor, const u8** nextInput, u32* inputSize,
                               u32* inputTotal, u8** nextOutput, u32* outputSize, u32* outputTotal,
                               Bool8 finish, Bool8* done));
