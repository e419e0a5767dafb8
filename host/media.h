#pragma once

#include "host/movies.h"

#pragma pack(push, 2)
struct SampleReference {
  i64 dataOffset;
  u32 dataSize, duration, sampleCount;
  u16 flags;
};  // 22 bytes on every build; an array is passed
struct SampleReference32 {
  u32 dataOffset, dataSize, duration, sampleCount;
  u16 flags;
};                         // 18 bytes on every build
struct MediaHandlerInit {  // 88 bytes; argument of a media handler's selector 1281
  i16 reserved;            // 0
  Movie movie;             // 2
  Track track;             // 6
  Media media;             // 10
  u8 reserved2[30];        // 14
  Fixed width;             // 44
  Fixed height;            // 48
  Matrix matrix;           // 52
};
#pragma pack(pop)

// DataSize is the size of all samples of a reference together, duration that of one sample; flag 1
// = not a key frame.

// ---- Handler ----

// The media's handler component, for the CallMediaHandler calls; not to be closed. The registered
// 'mhlr' component with the media's type as subtype ('tmcd': this library's, started with selector
// 1281), else the host's 'mhlr' 'gnrc'.
HOST_ROUTINE(0x050001, HostMediaGetHandler, Instance(Media media));
// 'vide', 'soun', 'text', 'clcp', 'sbtl', 'tmcd'; no further arguments. Untouched on an error
// (HostMovieError).
HOST_ROUTINE(0x050002, HostMediaGetHandlerType, void(Media media, FourCC* type));

// ---- Facts ----

// Units per second.
HOST_ROUTINE(0x050003, HostMediaGetTimeScale, i32(Media media));
// Sum of the samples' durations.
HOST_ROUTINE(0x050004, HostMediaGetDuration, i32(Media media));
// The same in 64 bits.
HOST_ROUTINE(0x050005, HostWideResultQuery2044dValue, i64(Media media));
// Number of samples.
HOST_ROUTINE(0x050006, HostMediaGetSampleCount, i32(Media media));
// Number of key frames; equal to the sample count = all are.
HOST_ROUTINE(0x050007, HostMediaGetSyncSampleCount, i32(Media media));
// Playback flags, 0 at first.
HOST_ROUTINE(0x050008, HostMediaGetFlags, Status(Media media, u32* flags));
HOST_ROUTINE(0x050009, HostMediaSetFlags, Status(Media media, u32 flags, u32 mask));
// Must succeed for a media that never had one set; 0x100000.
HOST_ROUTINE(0x05000A, HostMediaGetPreferredChunkSize, Status(Media media, i32* size));
// Stores it; result not used.
HOST_ROUTINE(0x05000B, HostMediaSetPreferredChunkSize, Status(Media media, i32 size));
// 'trak' 'suff' (Bool8: samples may be passed through; 1 for 'vide' when all samples are key
// frames), 'audi' 'strf' (StreamFormatRecord of media other than 'soun' that carry sound; error).
HOST_ROUTINE(0x05000C, HostMediaGetProperty,
             Status(Media media, FourCC propertyClass, FourCC id, u32 size, void* value,
                    u32* sizeUsed));
// Takes a track or a media. 'audi' 'regt': 0 for 'soun', else -2195: no export records for this
// track.
HOST_ROUTINE(0x05000D, HostMediaPropertyInfo,
             Status(MovieObject object, FourCC propertyClass, FourCC id, FourCC* type, u32* size,
                    u32* flags));
// Called with 1, the answer is kept and never read; answers 0.
HOST_ROUTINE(0x05000E, HostTimecodeQuery19f, u32(Media media, i32 selector));

// Added: i16 HostMediaGetLanguage(Media media): language code, 0 by default.

// ---- Sample descriptions ----

// Resizes the handle and copies the description, in native byte order. HostMovieError -2039 when
// the media has none with that index.
HOST_ROUTINE(0x05000F, HostMediaGetSampleDescription,
             void(Media media, i32 index, Handle description));
// Replaces that description.
HOST_ROUTINE(0x050010, HostMediaDo1d0, Status(Media media, i32 index, Handle description));

// ---- Reading ----

// Reads the sample that holds the media time and, up to maxSamples, the following ones while
// description, duration, flags and bytes per sample stay the same. The (unlocked) data handle is
// resized to the bytes read, maxSize 0 = no limit; sampleTime is the first one's start, duration
// that of one sample; description 0 = not wanted, else resized.
HOST_ROUTINE(0x050011, HostMediaGetSample,
             Status(Media media, Handle data, i32 maxSize, u32* size, i32 time, i32* sampleTime,
                    i32* duration, Handle description, i32* descriptionIndex, i32 maxSamples,
                    i32* sampleCount, u16* flags));
// The same with 64-bit times into a fixed buffer.
HOST_ROUTINE(0x050012, HostWideResultQuery20459Value,
             Status(Media media, void* buffer, u32 bufferSize, u32* size, i64 time, i64* sampleTime,
                    i64* duration, i64* displayOffset, Handle description, i32* descriptionIndex,
                    i32 maxSamples, i32* sampleCount, u32* flags));
// The sample that holds the media time ().
HOST_ROUTINE(0x050013, HostMediaTimeToSample,
             Status(Media media, i32 time, i32* sampleNumber, i32* sampleTime, i32* duration));

// ---- Adding ----

// Allows adding sample data; opening twice is allowed.
HOST_ROUTINE(0x050014, HostMediaEditsOpen, Status(Media media));
// Ends that, also after a failure. Media 0 (a source that never gave a sample) must give its -50
// cleanly.
HOST_ROUTINE(0x050015, HostMediaEditsClose, Status(Media media));
// Copies the bytes into the media's own data and adds the samples.
HOST_ROUTINE(0x050016, HostMediaAddSampleData,
             Status(Media media, const void* data, u32 size, i32 duration, i32 displayOffset,
                    Handle description, u32 sampleCount, u32 flags, i32* sampleTime));
// Despite its name it copies too: size bytes from the offset in a memory handle.
HOST_ROUTINE(0x050017, HostMediaAddSampleReference,
             Status(Media media, Handle data, u32 offset, u32 size, i32 duration,
                    Handle description, u32 sampleCount, u16 flags, i32* sampleTime));
// Adds samples that already lie at that offset of the media's data reference ('ptr '); nothing is
// copied.
HOST_ROUTINE(0x050018, HostMediaAddSamples,
             Status(Media media, i32 dataOffset, u32 size, i32 duration, Handle description,
                    u32 sampleCount, u32 flags, i32* sampleTime));
// Adds samples that already lie in the file of the media's data reference.
HOST_ROUTINE(0x050019, HostMediaAddSampleReferences,
             Status(Media media, Handle description, u32 count, const SampleReference* references,
                    i32* sampleTime));
// Same as HostMediaAddSampleReferences.
HOST_ROUTINE(0x05001A, HostMediaDo2e8,
             Status(Media media, Handle description, u32 count, const SampleReference* references,
                    i32* sampleTime));
// The same with 18-byte records.
HOST_ROUTINE(0x05001B, HostMediaQuery1f7,
             Status(Media media, Handle description, u32 count, const SampleReference32* references,
                    i32* sampleTime));
// Adds that range of a sample table; the table can be released afterwards.
HOST_ROUTINE(0x05001C, HostMediaAddSampleTable,
             Status(Media media, SampleTable table, i64 first, i64 count, i64* sampleTime));
// Called once before the edits of a session-path track close; answers 0 and does nothing.
HOST_ROUTINE(0x05001D, HostExportDo51a, Status(Media media, u32 unused));

// Sample tables (host objects of the session path; sample numbers from 1).

// Empty table; the allocator has no effect.
HOST_ROUTINE(0x05001E, HostSampleTableNew,
             Status(KWAllocator allocator, i32 timeScale, u32 unused, SampleTable* table));
// Drops it; 0 is allowed.
HOST_ROUTINE(0x05001F, HostSampleTableRelease, void(SampleTable table));
// Copies the description; index from 1.
HOST_ROUTINE(0x050020, HostSampleTableAddDescription,
             Status(SampleTable table, Handle description, u32 unused, u32* index));
HOST_ROUTINE(0x050021, HostSampleTableAddReferences,
             Status(SampleTable table, i64 dataOffset, u32 size, i64 duration, i64 displayOffset,
                    i64 sampleCount, u32 flags, u32 descriptionIndex, i64* sampleNumber));
// Number of samples.
HOST_ROUTINE(0x050022, HostSampleTableCount, i64(SampleTable table));
// File offset of the sample.
HOST_ROUTINE(0x050023, HostSampleTableDataOffset, i64(SampleTable table, i64 sample));
// Its byte size.
HOST_ROUTINE(0x050024, HostSampleTableDataSize, u32(SampleTable table, i64 sample));
// Takes samples out; no further arguments. Only for the MPEG-4 end code, an option that nothing
// switches on.
HOST_ROUTINE(0x050025, HostSampleTableRemoveSamples,
             Status(SampleTable table, i64 first, i64 count));
