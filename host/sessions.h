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
using FrameReleaseProc = void (*)(void* refCon, u32 flags, void* sourceRefCon);
struct FrameReleaseRecord {
  enum Flag : u32 { kDoneWithBuffer = 2 };

  FrameReleaseProc proc;
  void* refCon;
};
using DecodedFrameProc = void (*)(void* refCon, Status status, u32 flags, PixelBuffer buffer,
                                  i64 displayTime, i64 displayDuration, u32 validTimes,
                                  void* sourceRefCon);
struct DecodedFrameCallback {
  enum Flag : u32 { kDoneWithSource = 2, kHasBuffer = 4 };

  DecodedFrameProc proc;
  void* refCon;
};

enum ValidTime : u32 {
  kValidDisplayTime = 1,
  kValidDisplayDuration = 2,
  kValidDecodeTime = 4,
  kValidDecodeDuration = 8,
  kValidDisplayOffset = 0x10,
};

// Callbacks run on the caller's thread, inside a call of the session; their records are copied.
// An unknown property class or id is -2195, a wrong size -2184.

// ---- Compression options ----

// New options, released by the caller.
HOST_ROUTINE(0x2C0001, HostCompressionOptionsNew,
             Status(KWAllocator allocator, CompressionOptions* options));
// Class 'icso': 'imco' Component, 'cost' Handle of codec settings (copied), 'imps' MultiPassStorage
// (retained), 'deep' i32 depth, 'qual' spatial quality, 'kyfr' key-frame rate, 'aver' data rate,
// 'psfr' u32, 'frco' i64 frame count, 'fran' Fixed frame rate, 'hard' n x 8 bytes {u32 data rate,
// f32 seconds}, 'ends' 2 bytes, 'scam' scaling mode, 'exsf' Fixed aperture scale, 'clap' 32 and
// 'pasp' 8 bytes in native order. 'exsf' also works after the session was made.
HOST_ROUTINE(0x2C0002, HostCompressionOptionsSetProperty,
             Status(CompressionOptions options, FourCC propertyClass, FourCC id, u32 size,
                    const void* value));
// Allows temporal compression.
HOST_ROUTINE_GIVEN(0x2C0003, HostCompressionOptionsAllowTemporal, "HostCompressionOptionsSetFlagA",
                   Status(CompressionOptions options, u8 on));
// Allows frames to be reordered.
HOST_ROUTINE_GIVEN(0x2C0004, HostCompressionOptionsAllowReordering,
                   "HostCompressionOptionsSetFlagB", Status(CompressionOptions options, u8 on));
// Has no effect; callers always set it.
HOST_ROUTINE_GIVEN(0x2C0005, HostCompressionOptionsSetUnusedFlag, "HostCompressionOptionsSetFlagC",
                   Status(CompressionOptions options, u8 on));
// Allows frames to be dropped that are like the one before, which then lasts longer.
HOST_ROUTINE_GIVEN(0x2C0006, HostCompressionOptionsAllowDropping, "HostCompressionOptionsSetFlagD",
                   Status(CompressionOptions options, u8 on));
// Drops a reference; 0 does nothing.
HOST_ROUTINE(0x2C0007, HostCompressionOptionsRelease, void(CompressionOptions options));
// Storage for what a codec keeps between passes, in that folder.
HOST_ROUTINE(0x2C0008, HostMultiPassStorageNew,
             Status(u32 reserved1, const TmpdRecord* folder, u32 reserved2, u32 reserved3,
                    MultiPassStorage* storage));
// Drops a reference; 0 does nothing.
HOST_ROUTINE(0x2C0009, HostMultiPassStorageRelease, void(MultiPassStorage storage));

// ---- Compression session ----

enum PassFlag : u32 { kPassDelivers = 1, kPassNeedsNoSource = 2, kPassCannotDeliverYet = 0x10 };

// Opens the compressor (option 'imco', else the first of the type) for frames of that size;
// sourceAttributes are 0.
HOST_ROUTINE(0x2C000A, HostCompressionSessionNew,
             Status(KWAllocator allocator, i32 width, i32 height, FourCC codecType, i32 timeScale,
                    CompressionOptions options, KWDictionary sourceAttributes,
                    const EncodedFrameCallback* callback, CompressionSession* session));
// Class 'icse': 'idsc' ImageDescHandle of the compressed frames, which stays the session's; 'batt'
// KWDictionary of attributes for source buffers, released by the caller. Class 'h264', which codecs
// may lack: 'rpct' Fixed share of the remaining progress that the pass takes.
HOST_ROUTINE(0x2C000B, HostCompressionSessionGetProperty,
             Status(CompressionSession session, FourCC propertyClass, FourCC id, u32 size,
                    void* value, u32* used));
// Takes a source frame and scales it to the session's size; in a pass without source frames the
// buffer is 0. Finished frames go to the callback in this or a later call. Release runs once, when
// the buffer is no longer needed, but not when the call fails. An error of the callback does not
// stop the session: the next HostCompressionSessionDeliverFramesValue answers it.
HOST_ROUTINE(0x2C000C, HostCompressionSessionEncodeFrameValue,
             Status(CompressionSession session, PixelBuffer buffer, i64 displayTime,
                    i64 displayDuration, u32 validTimes, FrameOptions options,
                    const FrameReleaseRecord* release, void* sourceRefCon));
// Same as HostCompressionSessionEncodeFrameValue.
HOST_ROUTINE(0x2C000D, HostCompressionSessionEncodeFrame,
             Status(CompressionSession session, PixelBuffer buffer, i64 displayTime,
                    i64 displayDuration, u32 validTimes, FrameOptions options,
                    const FrameReleaseRecord* release, void* sourceRefCon));
// Delivers frames to the callback: with completeAll 1 all that are pending, else those up to a
// time. Session 0 answers 0.
HOST_ROUTINE_GIVEN(0x2C000E, HostCompressionSessionDeliverFramesValue,
                   "HostCompressionSessionFrameTimesValue",
                   Status(CompressionSession session, u32 completeAll, u32 reserved1, u32 reserved2,
                          i64 until));
// Same as HostCompressionSessionDeliverFramesValue.
HOST_ROUTINE_GIVEN(0x2C000F, HostCompressionSessionDeliverFrames,
                   "HostCompressionSessionFrameTimes",
                   Status(CompressionSession session, u32 completeAll, u32 reserved1, u32 reserved2,
                          i64 until));
// Flags of the first pass.
HOST_ROUTINE(0x2C0010, HostCompressionSessionFirstPassFlags,
             Status(CompressionSession session, u32 reserved, u32* passFlags));
// Starts a pass; its encoded frames are delivered only with kPassDelivers. A session without passes
// always delivers.
HOST_ROUTINE(0x2C0011, HostCompressionSessionBeginPass,
             Status(CompressionSession session, u32 passFlags, u32 reserved));
// Ends the pass.
HOST_ROUTINE(0x2C0012, HostCompressionSessionEndPass, Status(CompressionSession session));
// Whether the codec has finished, or the flags of the pass that it wants next. Called until it has.
HOST_ROUTINE(0x2C0013, HostCompressionSessionPassQuery,
             Status(CompressionSession session, u32 reserved, Bool8* finished, u32* nextPassFlags));
// Drops pending frames and releases their buffers. No callback runs after it.
HOST_ROUTINE(0x2C0014, HostCompressionSessionInvalidate, void(CompressionSession session));
// Drops the session with its description; 0 does nothing.
HOST_ROUTINE(0x2C0015, HostCompressionSessionRelease, void(CompressionSession session));
// Options of one frame.
HOST_ROUTINE(0x2C0016, HostFrameOptionsNew,
             Status(KWAllocator allocator, CompressionSession session, FrameOptions* options));
// 'icfo' 'keyf', one byte: 1 = force a key frame.
HOST_ROUTINE(0x2C0017, HostFrameOptionsSetProperty,
             Status(FrameOptions options, FourCC propertyClass, FourCC id, u32 size,
                    const void* value));
// Frees the options; 0 does nothing.
HOST_ROUTINE(0x2C0018, HostFrameOptionsRelease, void(FrameOptions options));

// ---- Encoded frames ----

// They are valid in the callback, and longer when they are retained.

enum EncodedFrameType : u16 { kEncodedKey = 1, kEncodedPredicted = 2, kEncodedReordered = 3 };

// The compressed bytes.
HOST_ROUTINE(0x2C0019, HostEncodedFrameData, void*(EncodedFrame frame));
// Their number.
HOST_ROUTINE(0x2C001A, HostEncodedFrameSize, u32(EncodedFrame frame));
// The session's description, which stays the session's; its dataSize is not that of the frame.
HOST_ROUTINE(0x2C001B, HostEncodedFrameImageDesc,
             Status(EncodedFrame frame, ImageDescHandle* description));
// Its SampleFlag bits (movies.h).
HOST_ROUTINE(0x2C001C, HostEncodedFrameSampleFlags, u32(EncodedFrame frame));
// Its EncodedFrameType.
HOST_ROUTINE(0x2C001D, HostEncodedFrameType, u16(EncodedFrame frame));
// Its ValidTime bits.
HOST_ROUTINE(0x2C001E, HostEncodedFrameValidTimes, u32(EncodedFrame frame));
// Decode duration in the time scale of the session; 0 when the source frame had none.
HOST_ROUTINE_GIVEN(0x2C001F, HostEncodedFrameDecodeDuration, "HostEncodedFrameTime8Value",
                   i64(EncodedFrame frame));
// Display offset; 0 without reordering.
HOST_ROUTINE_GIVEN(0x2C0020, HostEncodedFrameDisplayOffset, "HostEncodedFrameTime16Value",
                   i64(EncodedFrame frame));
// Adds a reference and answers the frame.
HOST_ROUTINE_GIVEN(0x2C0021, HostEncodedFrameRetain, "HostEncodedFrameOwner",
                   EncodedFrame(EncodedFrame frame));
// Drops a reference; 0 does nothing.
HOST_ROUTINE(0x2C0022, HostEncodedFrameRelease, void(EncodedFrame frame));

// ---- Decompression session ----

enum FieldMode : u32 { kDecodeSingleField = 1, kDecodeDeinterlaced = 3 };

// New options.
HOST_ROUTINE(0x2C0023, HostDecompressionOptionsNew,
             Status(KWAllocator allocator, DecompressionOptions* options));
// Class 'idso', u32 values: 'acur' accuracy up to 1024, 'fiel' a FieldMode, 'apmd' aperture mode.
HOST_ROUTINE(0x2C0024, HostDecompressionOptionsSetProperty,
             Status(DecompressionOptions options, FourCC propertyClass, FourCC id, u32 size,
                    const void* value));
// Drops a reference; 0 does nothing.
HOST_ROUTINE(0x2C0025, HostDecompressionOptionsRelease, void(DecompressionOptions options));
// Opens the decompressor of the description. Buffers get the attributes; without them they have the
// picture's size and format 32.
HOST_ROUTINE(0x2C0026, HostDecompressionSessionNew,
             Status(KWAllocator allocator, ImageDescHandle description, KWDictionary attributes,
                    DecompressionOptions options, const DecodedFrameCallback* callback,
                    DecompressionSession* session));
// 'icds' 'cwer', one byte: 1 = a frame that fails to decode still reaches the callback, with status
// -1 and the buffer as far as it was drawn.
HOST_ROUTINE(0x2C0027, HostDecompressionSessionSetProperty,
             Status(DecompressionSession session, FourCC propertyClass, FourCC id, u32 size,
                    const void* value));
// Decodes a frame. The callback runs once, before the call returns, with the times of the record;
// it has not run when the answer is an error.
HOST_ROUTINE(0x2C0028, HostDecompressionSessionDecodeFrame,
             Status(DecompressionSession session, const void* data, u32 size, FrameOptions options,
                    const FrameTimeRecord* time, void* sourceRefCon));
// Delivers the decoded frames up to a time.
HOST_ROUTINE_GIVEN(0x2C0029, HostDecompressionSessionDeliverFrames,
                   "HostDecompressionSessionCallValue",
                   Status(DecompressionSession session, i64 time, i32 timeScale, u32 reserved));
// Delivers everything that is pending.
HOST_ROUTINE(0x2C002A, HostDecompressionSessionFlush, Status(DecompressionSession session));
// Drops the session; 0 does nothing. No callback runs after it.
HOST_ROUTINE(0x2C002B, HostDecompressionSessionRelease, void(DecompressionSession session));
