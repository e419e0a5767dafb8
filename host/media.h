#pragma once

#include "host/movies.h"

#pragma pack(push, 2)
// Samples that lie back to back: the size of all together, and the duration of one.
struct SampleReference {  // 22 bytes on every build
  i64 dataOffset;
  u32 dataSize, duration, sampleCount;
  u16 flags;
};
struct SampleReference32 {  // 18 bytes on every build
  u32 dataOffset, dataSize, duration, sampleCount;
  u16 flags;
};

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

// ---- Handler ----

// The component that handles the media, for the CallMediaHandler calls: the 'mhlr' component of its
// type, else the host's 'mhlr' 'gnrc'. It is not to be closed.
HOST_ROUTINE(0x050001, HostMediaGetHandler, Instance(Media media));
// The media's type ('vide', 'soun', 'text', 'clcp', 'sbtl', 'tmcd'); untouched on an error.
HOST_ROUTINE(0x050002, HostMediaGetHandlerType, void(Media media, FourCC* type));

// ---- Facts ----

enum PlaybackFlag : u32 { kPlaybackDeinterlaces = 0x4000000 };

// Units a second.
HOST_ROUTINE(0x050003, HostMediaGetTimeScale, i32(Media media));
// The sum of the durations of all samples.
HOST_ROUTINE(0x050004, HostMediaGetDuration, i32(Media media));
// The same in 64 bits.
HOST_ROUTINE_GIVEN(0x050005, HostMediaGetDuration64, "HostWideResultQuery2044dValue",
                   i64(Media media));
// Number of samples.
HOST_ROUTINE(0x050006, HostMediaGetSampleCount, i32(Media media));
// Number of key frames.
HOST_ROUTINE(0x050007, HostMediaGetSyncSampleCount, i32(Media media));
// The playback flags, 0 at first.
HOST_ROUTINE(0x050008, HostMediaGetFlags, Status(Media media, u32* flags));
// Replaces the flags under the mask.
HOST_ROUTINE(0x050009, HostMediaSetFlags, Status(Media media, u32 flags, u32 mask));
// Sets how many bytes of samples a file should hold back to back.
HOST_ROUTINE(0x05000B, HostMediaSetPreferredChunkSize, Status(Media media, i32 size));
// 'trak' 'suff' (Bool8): whether samples may be passed on as they are. 'audi' 'strf'
// (StreamFormatRecord): the sound in media other than 'soun', an error when there is none.
HOST_ROUTINE(0x05000C, HostMediaGetProperty,
             Status(Media media, FourCC propertyClass, FourCC id, u32 size, void* value,
                    u32* sizeUsed));
// Takes a track or a media. 'audi' 'regt': 0 for 'soun', else -2195.
HOST_ROUTINE_GIVEN(0x05000D, HostMovieObjectPropertyInfo, "HostMediaPropertyInfo",
                   Status(MovieObject object, FourCC propertyClass, FourCC id, FourCC* type,
                          u32* size, u32* flags));

// The language code of the media, 0 until set.
HOST_ROUTINE(0x050026, HostMediaGetLanguage, i16(Media media));

// ---- Sample descriptions ----

// Copies a sample description into the handle, in native byte order; HostMovieError is -2039 when
// there is none.
HOST_ROUTINE(0x05000F, HostMediaGetSampleDescription,
             void(Media media, i32 index, Handle description));
// Number of sample descriptions.
HOST_ROUTINE(0x050027, HostMediaGetSampleDescriptionCount, i32(Media media));
// Replaces a sample description.
HOST_ROUTINE_GIVEN(0x050010, HostMediaSetSampleDescription, "HostMediaDo1d0",
                   Status(Media media, i32 index, Handle description));

// ---- Reading ----

// Reads the sample at a media time, and those behind it, up to maxSamples, as long as description,
// duration, flags and size of the samples stay the same. The data handle gets their size; maxSize 0
// = no limit. sampleTime is the first one's, duration that of one sample; description may be 0.
HOST_ROUTINE(0x050011, HostMediaGetSample,
             Status(Media media, Handle data, i32 maxSize, u32* size, i32 time, i32* sampleTime,
                    i32* duration, Handle description, i32* descriptionIndex, i32 maxSamples,
                    i32* sampleCount, u16* flags));
// The same with 64-bit times into a fixed buffer; -50 when the samples do not fit.
HOST_ROUTINE_GIVEN(0x050012, HostMediaGetSample64, "HostWideResultQuery20459Value",
                   Status(Media media, void* buffer, u32 bufferSize, u32* size, i64 time,
                          i64* sampleTime, i64* duration, i64* displayOffset, Handle description,
                          i32* descriptionIndex, i32 maxSamples, i32* sampleCount, u32* flags));
// Number, time and duration of the sample at a media time.
HOST_ROUTINE(0x050013, HostMediaTimeToSample,
             Status(Media media, i32 time, i32* sampleNumber, i32* sampleTime, i32* duration));

// ---- Adding ----

// Samples go to the end of the media and count in its duration at once. Equal descriptions share
// one index; sampleTime becomes the time of the first sample. References may be added without
// HostMediaEditsOpen, data may not (-50). Sample i of a record of n samples in s bytes begins at
// byte s x i / n.

// Allows sample data to be added; may be called again.
HOST_ROUTINE(0x050014, HostMediaEditsOpen, Status(Media media));
// Ends that, also after a failure.
HOST_ROUTINE(0x050015, HostMediaEditsClose, Status(Media media));
// Copies the bytes into the media's own data and adds the samples.
HOST_ROUTINE(0x050016, HostMediaAddSampleData,
             Status(Media media, const void* data, u32 size, i32 duration, i32 displayOffset,
                    Handle description, u32 sampleCount, u32 flags, i32* sampleTime));
// Copies too: size bytes from the offset in the handle.
HOST_ROUTINE_GIVEN(0x050017, HostMediaAddSampleDataFromHandle, "HostMediaAddSampleReference",
                   Status(Media media, Handle data, u32 offset, u32 size, i32 duration,
                          Handle description, u32 sampleCount, u16 flags, i32* sampleTime));
// Adds samples that lie in the memory of the media's data reference already.
HOST_ROUTINE(0x050018, HostMediaAddSamples,
             Status(Media media, i32 dataOffset, u32 size, i32 duration, Handle description,
                    u32 sampleCount, u32 flags, i32* sampleTime));
// Adds samples that lie in the file of the media's data reference already.
HOST_ROUTINE(0x050019, HostMediaAddSampleReferences,
             Status(Media media, Handle description, u32 count, const SampleReference* references,
                    i32* sampleTime));
// Same as HostMediaAddSampleReferences.
HOST_ROUTINE_GIVEN(0x05001A, HostMediaAddSampleReferences64, "HostMediaDo2e8",
                   Status(Media media, Handle description, u32 count,
                          const SampleReference* references, i32* sampleTime));
// The same with 32-bit offsets.
HOST_ROUTINE_GIVEN(0x05001B, HostMediaAddSampleReferences32, "HostMediaQuery1f7",
                   Status(Media media, Handle description, u32 count,
                          const SampleReference32* references, i32* sampleTime));
// Adds that range of a sample table, which may be released afterwards.
HOST_ROUTINE(0x05001C, HostMediaAddSampleTable,
             Status(Media media, SampleTable table, i64 first, i64 count, i64* sampleTime));
// Called once before the edits close; answers 0.
HOST_ROUTINE_GIVEN(0x05001D, HostMediaEditsPrepareClose, "HostExportDo51a",
                   Status(Media media, u32 unused));

// ---- Sample tables ----

// Samples on their way into a media, numbered from 1.

// An empty table.
HOST_ROUTINE(0x05001E, HostSampleTableNew,
             Status(KWAllocator allocator, i32 timeScale, u32 unused, SampleTable* table));
// Drops the table; 0 does nothing.
HOST_ROUTINE(0x05001F, HostSampleTableRelease, void(SampleTable table));
// Adds a copy of a sample description; its index begins at 1.
HOST_ROUTINE(0x050020, HostSampleTableAddDescription,
             Status(SampleTable table, Handle description, u32 unused, u32* index));
// Adds samples that lie in a file and answers the number of the first. displayOffset is display
// time less decode time.
HOST_ROUTINE(0x050021, HostSampleTableAddReferences,
             Status(SampleTable table, i64 dataOffset, u32 size, i64 duration, i64 displayOffset,
                    i64 sampleCount, u32 flags, u32 descriptionIndex, i64* sampleNumber));
// Number of samples.
HOST_ROUTINE(0x050022, HostSampleTableCount, i64(SampleTable table));
// Where a sample lies in the file.
HOST_ROUTINE(0x050023, HostSampleTableDataOffset, i64(SampleTable table, i64 sample));
// The size of a sample.
HOST_ROUTINE(0x050024, HostSampleTableDataSize, u32(SampleTable table, i64 sample));
// Takes samples out.
HOST_ROUTINE(0x050025, HostSampleTableRemoveSamples,
             Status(SampleTable table, i64 first, i64 count));
