#pragma once

#include "host/files.h"
#include "host/image_records.h"
#include "host/pixel_buffers.h"
#include "host/routine.h"

using CompressionSession = struct CompressionSessionRecord*;
using DecompressionSession = struct DecompressionSessionRecord*;
using CompressionOptions = struct CompressionOptionsRecord*;
using DecompressionOptions = struct DecompressionOptionsRecord*;
using FrameOptions = struct FrameOptionsRecord*;
using EncodedFrame = struct EncodedFrameRecord*;
using MultiPassStorage = struct MultiPassStorageRecord*;

using EncodedFrameProc = Status (*)(void* refCon, CompressionSession session, Status status,
                                    EncodedFrame frame);
struct EncodedFrameCallback {
  EncodedFrameProc proc;
  void* refCon;
  void* reserved;
};
using FrameReleaseProc = void (*)(void* refCon, u32 flags,
                                  void* sourceRefCon);  // flags 2 = done with the pixel buffer
struct FrameReleaseRecord {
  FrameReleaseProc proc;
  void* refCon;
};
using DecodedFrameProc =
    void (*)(void* refCon, Status status, u32 flags, PixelBuffer buffer, i64 displayTime,
             i64 displayDuration, u32 validTimes,
             void* sourceRefCon);  // flags 2 = source data released, 4 = buffer present
struct DecodedFrameCallback {
  DecodedFrameProc proc;
  void* refCon;
};

// All callbacks run on the caller's thread, inside a session call. Valid-time bits: 1 display time,
// 2 display duration (3 = both, as source frames pass), 4 decode time, 8 decode duration, 0x10
// display offset. Callback records are copied. An unknown property class or id answers -2195, a
// wrong size -2184.

// ---- Compression options ----

// New options, owned by the caller; allocator 0 = default.
HOST_ROUTINE(0x2C0001, HostCompressionOptionsNew,
             Status(KWAllocator allocator, CompressionOptions* options));
// Class 'icso': 'imco' Component, 'cost' codec settings Handle (copied), 'imps' MultiPassStorage
// (retained), 'deep' i32 depth, 'qual' spatial quality, 'kyfr' key-frame rate, 'aver' data rate,
// 'psfr', 'frco' i64 frame count, 'fran' Fixed frame rate, 'hard' n x 8 bytes {u32 data rate, f32
// seconds}, 'ends' 2 bytes, 'scam' scaling mode, 'exsf' Fixed aperture scale, 'clap' 32 and 'pasp'
// 8 bytes in native order. 'exsf' also works after the session was made, which keeps using the
// options object.
HOST_ROUTINE(0x2C0002, HostCompressionOptionsSetProperty,
             Status(CompressionOptions options, FourCC propertyClass, FourCC id, u32 size,
                    const void* value));
// Temporal compression allowed (set when the temporal quality is not 0).
HOST_ROUTINE(0x2C0003, HostCompressionOptionsSetFlagA, Status(CompressionOptions options, u8 on));
// Frame reordering allowed.
HOST_ROUTINE(0x2C0004, HostCompressionOptionsSetFlagB, Status(CompressionOptions options, u8 on));
// Always set, after flag D; no effect.
HOST_ROUTINE(0x2C0005, HostCompressionOptionsSetFlagC, Status(CompressionOptions options, u8 on));
// Frames identical to the previous one may be dropped; the previous frame then lasts longer.
HOST_ROUTINE(0x2C0006, HostCompressionOptionsSetFlagD, Status(CompressionOptions options, u8 on));
// Drops a reference; 0 allowed.
HOST_ROUTINE(0x2C0007, HostCompressionOptionsRelease, void(CompressionOptions options));
// Multi-pass storage in that folder. Kept in memory, the folder is not touched.
HOST_ROUTINE(0x2C0008, HostMultiPassStorageNew,
             Status(u32 reserved1, const TmpdRecord* folder, u32 reserved2, u32 reserved3,
                    MultiPassStorage* storage));
// Drops a reference; 0 allowed.
HOST_ROUTINE(0x2C0009, HostMultiPassStorageRelease, void(MultiPassStorage storage));

// ---- Compression session ----

// Opens the compressor (option 'imco', else the first of the type) for encoded frames of that size;
// sourceAttributes 0.
HOST_ROUTINE(0x2C000A, HostCompressionSessionNew,
             Status(KWAllocator allocator, i32 width, i32 height, FourCC codecType, i32 timeScale,
                    CompressionOptions options, KWDictionary sourceAttributes,
                    const EncodedFrameCallback* callback, CompressionSession* session));
// 'icse' 'idsc' ImageDescHandle of the compressed frames (stays the session's); 'icse' 'batt'
// KWDictionary of wanted pixel-buffer attributes, released by the caller (format 32 with the
// session's width and height).
HOST_ROUTINE(0x2C000B, HostCompressionSessionGetProperty,
             Status(CompressionSession session, FourCC propertyClass, FourCC id, u32 size,
                    void* value, u32* used));
// Takes one source frame (buffer 0 = time only, in a pass without source frames) and scales it to
// the session's size by 'scam'. Finished frames go to the callback in this or a later call; release
// runs once when the buffer is no longer needed, not when the call fails. a callback error does not
// stop the session; the next HostCompressionSessionFrameTimesValue answers the first one.
HOST_ROUTINE(0x2C000C, HostCompressionSessionEncodeFrameValue,
             Status(CompressionSession session, PixelBuffer buffer, i64 displayTime,
                    i64 displayDuration, u32 validTimes, FrameOptions options,
                    const FrameReleaseRecord* release, void* sourceRefCon));
// Same as HostCompressionSessionEncodeFrameValue.
HOST_ROUTINE(0x2C000D, HostCompressionSessionEncodeFrame,
             Status(CompressionSession session, PixelBuffer buffer, i64 displayTime,
                    i64 displayDuration, u32 validTimes, FrameOptions options,
                    const FrameReleaseRecord* release, void* sourceRefCon));
// CompleteAll 1 delivers every pending frame to the callback before it returns, whatever until
// says; session 0 answers 0 (a pass that never got a frame).
HOST_ROUTINE(0x2C000E, HostCompressionSessionFrameTimesValue,
             Status(CompressionSession session, u32 completeAll, u32 reserved1, u32 reserved2,
                    i64 until));
// Same as HostCompressionSessionFrameTimesValue.
HOST_ROUTINE(0x2C000F, HostCompressionSessionFrameTimes,
             Status(CompressionSession session, u32 completeAll, u32 reserved1, u32 reserved2,
                    i64 until));
// Flags of the first pass of a multi-pass session: 1 output pass, 2 no source frames needed, 0x10
// an output pass may not begin now. 0.
HOST_ROUTINE(0x2C0010, HostCompressionSessionFirstPassFlags,
             Status(CompressionSession session, u32 reserved, u32* passFlags));
// Starts a pass; its encoded frames are delivered only with flag 1. A session without passes always
// delivers.
HOST_ROUTINE(0x2C0011, HostCompressionSessionBeginPass,
             Status(CompressionSession session, u32 passFlags, u32 reserved));
// Ends the pass.
HOST_ROUTINE(0x2C0012, HostCompressionSessionEndPass, Status(CompressionSession session));
// Called until finished is non-zero, so every call must make progress; flag 1 = the codec wants the
// output pass, which must come at pass 12 at the latest. Finished at once, flags 1 after the first
// pass.
HOST_ROUTINE(0x2C0013, HostCompressionSessionPassQuery,
             Status(CompressionSession session, u32 reserved, Bool8* finished, u32* nextPassFlags));
// No callback runs after it; pending frames are dropped and their buffers released.
HOST_ROUTINE(0x2C0014, HostCompressionSessionInvalidate, void(CompressionSession session));
// Drops the session with its description; 0 allowed.
HOST_ROUTINE(0x2C0015, HostCompressionSessionRelease, void(CompressionSession session));
// Options of one frame.
HOST_ROUTINE(0x2C0016, HostFrameOptionsNew,
             Status(KWAllocator allocator, CompressionSession session, FrameOptions* options));
// 'icfo' 'keyf', one byte, 1 = force a key frame.
HOST_ROUTINE(0x2C0017, HostFrameOptionsSetProperty,
             Status(FrameOptions options, FourCC propertyClass, FourCC id, u32 size,
                    const void* value));
// Frees them; 0 allowed.
HOST_ROUTINE(0x2C0018, HostFrameOptionsRelease, void(FrameOptions options));

// Encoded frames (reference-counted; valid in the callback, longer when retained).

// Compressed bytes.
HOST_ROUTINE(0x2C0019, HostEncodedFrameData, void*(EncodedFrame frame));
// Their number.
HOST_ROUTINE(0x2C001A, HostEncodedFrameSize, u32(EncodedFrame frame));
// The session's description, not owned by the caller; its dataSize is not that of the frame.
HOST_ROUTINE(0x2C001B, HostEncodedFrameImageDesc,
             Status(EncodedFrame frame, ImageDescHandle* description));
// Media sample flags, 1 = not a key frame.
HOST_ROUTINE(0x2C001C, HostEncodedFrameSampleFlags, u32(EncodedFrame frame));
// 1 = key frame; 2 = predicted, 3 = reordered.
HOST_ROUTINE(0x2C001D, HostEncodedFrameType, u16(EncodedFrame frame));
// Valid-time bits of the frame.
HOST_ROUTINE(0x2C001E, HostEncodedFrameValidTimes, u32(EncodedFrame frame));
// Decode duration (bit 8) in the session's time scale; always given, 0 when the source frame had no
// duration.
HOST_ROUTINE(0x2C001F, HostEncodedFrameTime8Value, i64(EncodedFrame frame));
// Display offset (bit 0x10), 0 without reordering.
HOST_ROUTINE(0x2C0020, HostEncodedFrameTime16Value, i64(EncodedFrame frame));
// Adds a reference and answers the frame; the name does not fit the use.
HOST_ROUTINE(0x2C0021, HostEncodedFrameOwner, EncodedFrame(EncodedFrame frame));
// Drops one reference; 0 allowed.
HOST_ROUTINE(0x2C0022, HostEncodedFrameRelease, void(EncodedFrame frame));

// ---- Decompression session ----

// New options.
HOST_ROUTINE(0x2C0023, HostDecompressionOptionsNew,
             Status(KWAllocator allocator, DecompressionOptions* options));
// Class 'idso', u32 values: 'acur' accuracy up to 1024, 'fiel' 1 single field or 3 deinterlace,
// 'apmd' aperture mode. Results are ignored.
HOST_ROUTINE(0x2C0024, HostDecompressionOptionsSetProperty,
             Status(DecompressionOptions options, FourCC propertyClass, FourCC id, u32 size,
                    const void* value));
// Drops a reference; 0 allowed.
HOST_ROUTINE(0x2C0025, HostDecompressionOptionsRelease, void(DecompressionOptions options));
// Opens the decompressor of the description; buffers get the attributes, the source's size without
// "Width" and "Height", and format 32 without "PixelFormatType" or with attributes 0.
HOST_ROUTINE(0x2C0026, HostDecompressionSessionNew,
             Status(KWAllocator allocator, ImageDescHandle description, KWDictionary attributes,
                    DecompressionOptions options, const DecodedFrameCallback* callback,
                    DecompressionSession* session));
// 'icds' 'cwer', one byte; 1 = a frame that fails to decode still reaches the callback, with status
// -1 and the buffer as far as it was drawn. The result is ignored.
HOST_ROUTINE(0x2C0027, HostDecompressionSessionSetProperty,
             Status(DecompressionSession session, FourCC propertyClass, FourCC id, u32 size,
                    const void* value));
// Decodes one frame. The callback runs once, before the call returns, with flags 2 and 4 and the
// times of the record (validTimes 3; all 0 for time 0); a call that answers an error has not called
// it, and the caller keeps the data.
HOST_ROUTINE(0x2C0028, HostDecompressionSessionDecodeFrame,
             Status(DecompressionSession session, const void* data, u32 size, FrameOptions options,
                    const FrameTimeRecord* time, void* sourceRefCon));
// Decoded frames up to that time are delivered; nothing left to do, 0.
HOST_ROUTINE(0x2C0029, HostDecompressionSessionCallValue,
             Status(DecompressionSession session, i64 time, i32 timeScale, u32 reserved));
// Delivers everything pending before it returns.
HOST_ROUTINE(0x2C002A, HostDecompressionSessionFlush, Status(DecompressionSession session));
// Drops the session; 0 allowed, no callback runs after it.
HOST_ROUTINE(0x2C002B, HostDecompressionSessionRelease, void(DecompressionSession session));
