#pragma once

#include "host/image_records.h"
#include "host/keelwork.h"
#include "host/routine.h"

using PixelBuffer = struct PixelBufferRecord*;  // reference-counted
using PixelBufferPool = struct PixelBufferPoolRecord*;
using PixelBufferReleaseProc = void (*)(void* refCon, const void* base);

// Attribute dictionaries hold "PixelFormatType", "Width", "Height" (KW numbers) and
// "UseHighQualityGammaCorrection".

// A buffer of the bytes of an uncompressed frame, copied when copy is 1. -8960 for a compressed
// description, -50 when size does not cover the picture. Without a buffer variable it only checks
// the description; data may then be 0.
HOST_ROUTINE(0x340001, HostPixelBufferNew,
             Status(KWAllocator allocator, ImageDescHandle description, const void* data, u32 size,
                    u32 copy, PixelBufferReleaseProc release, void* refCon, KWDictionary attributes,
                    PixelBuffer* buffer));
// A buffer around the caller's pixels. With its last reference it calls release, if given.
HOST_ROUTINE(0x340002, HostPixelBufferNewWithBytes,
             Status(KWAllocator allocator, u32 width, u32 height, u32 pixelFormat, void* base,
                    u32 rowBytes, PixelBufferReleaseProc release, void* refCon,
                    KWDictionary attributes, PixelBuffer* buffer));
// Adds a reference and answers the buffer; 0 gives 0.
HOST_ROUTINE(0x340003, HostPixelBufferRetain, PixelBuffer(PixelBuffer buffer));
// Drops a reference; 0 does nothing.
HOST_ROUTINE(0x340004, HostPixelBufferRelease, void(PixelBuffer buffer));
// The first pixel of a locked buffer.
HOST_ROUTINE(0x340005, HostPixelBufferBaseAddress, void*(PixelBuffer buffer));
// Keeps the pixels in place until HostPixelBufferUnlock.
HOST_ROUTINE(0x340006, HostPixelBufferLock, Status(PixelBuffer buffer));
// Lets the pixels move again.
HOST_ROUTINE(0x340007, HostPixelBufferUnlock, Status(PixelBuffer buffer));
// Bytes from row to row.
HOST_ROUTINE(0x340008, HostPixelBufferRowBytes, u32(PixelBuffer buffer));
// Number of rows.
HOST_ROUTINE(0x340009, HostPixelBufferHeight, u32(PixelBuffer buffer));
// A pool of buffers of one format and size; poolAttributes may be 0.
HOST_ROUTINE(0x34000A, HostPixelBufferPoolNew,
             Status(KWAllocator allocator, KWDictionary poolAttributes,
                    KWDictionary bufferAttributes, PixelBufferPool* pool));
// A buffer from the pool, released by the caller.
HOST_ROUTINE(0x34000B, HostPixelBufferPoolCreateBuffer,
             Status(KWAllocator allocator, PixelBufferPool pool, PixelBuffer* buffer));
// Drops the pool; 0 does nothing. Buffers in use live on.
HOST_ROUTINE(0x34000C, HostPixelBufferPoolRelease, void(PixelBufferPool pool));
