#pragma once

#include <cstdio>

#include "host/movies.h"
#include "host/sound.h"

// 0 = success. Codes outside 16 bits occur, so only HostAudioStatusToError makes it a Status.
using AudioStatus = i32;
using AudioConverter = struct AudioConverterRecord*;
using MovieAudioReader = struct MovieAudioReaderRecord*;

constexpr AudioStatus kCannotConvertAudio = -10850;

// The channels of a stream. A layout may be larger than its descriptions need.
struct ChannelDescription {  // 20 bytes on every build
  enum Label : u32 {
    kUnused = 0,
    kLeft = 1,
    kRight = 2,
    kCentre = 3,
    kLowFrequency = 4,
    kLeftSurround = 5,
    kRightSurround = 6,
    kDiscrete = 0x10000,  // with the number of the channel, from 0
    kUnknown = 0xFFFFFFFF,
  };

  u32 label, flags;
  f32 coordinates[3];
};
struct ChannelLayoutRecord {  // 32 bytes on every build
  // A tag is number << 16 | channels.
  enum Tag : u32 {
    kByDescriptions = 0,
    kByBitmap = 0x10000,
    kMono = 0x00640001,
    kStereo = 0x00650002,
    kDiscrete = 0x00930000,  // with the number of channels
  };

  u32 tag, bitmap, descriptionCount;
  ChannelDescription descriptions[1];  // 12: descriptionCount of them
};

struct SoundBuffer {  // 12 bytes
  u32 channels, byteSize;
  void* data;
};
struct SoundBufferList {  // 16 bytes
  u32 count;
  SoundBuffer buffers[1];  // count of them: one interleaved buffer, or one a channel
};
struct PacketDescription {  // 16 bytes on every build
  i64 startOffset;
  u32 variableFrames, byteSize;  // variableFrames 0 = as many as the format says
};
struct AudioRateRange {  // 16 bytes on every build
  f64 minimum, maximum;
};
struct FormatListSpecifier {  // 48 bytes
  StreamFormatRecord format;
  const void* cookie;
  u32 cookieSize;
};
#pragma pack(push, 4)
struct FormatListItem {  // 44 bytes on every build
  StreamFormatRecord format;
  u32 layoutTag;
};
#pragma pack(pop)
struct LayoutPairSpecifier {  // 8 bytes
  const ChannelLayoutRecord* input;
  const ChannelLayoutRecord* output;
};

// Gives a converter its input: packetCount is the number wanted, and becomes the number given, 0 at
// the end. The buffers arrive with their channels, and it sets byteSize and data; where packets
// vary it also sets *descriptions.
using AudioConverterInputProc = AudioStatus (*)(AudioConverter converter, u32* packetCount,
                                                SoundBufferList* data,
                                                PacketDescription** descriptions, void* refCon);

// ---- Converters ----

// Opens a converter between two formats; an output rate of 0.0 follows the input.
// kCannotConvertAudio for a pair that it does not convert.
HOST_ROUTINE(0x2E0001, HostAudioConverterOpen,
             AudioStatus(const StreamFormatRecord* from, const StreamFormatRecord* to,
                         AudioConverter* converter));
// Frees the converter; 0 does nothing.
HOST_ROUTINE(0x2E0002, HostAudioConverterClose, AudioStatus(AudioConverter converter));
// Drops the input that it holds; the next pull begins a new stream.
HOST_ROUTINE(0x2E0003, HostAudioConverterFlush, AudioStatus(AudioConverter converter));
// Fills the output with up to packetCount packets, and calls input as often as it needs. At the end
// of the input what is held comes out, then 0 packets. packetCount and each byteSize become what
// was delivered, with a description for each packet where packets vary. A status of input comes
// back unchanged.
HOST_ROUTINE(0x2E0004, HostAudioConverterPull,
             AudioStatus(AudioConverter converter, AudioConverterInputProc input, void* refCon,
                         u32* packetCount, SoundBufferList* output,
                         PacketDescription* descriptions));
// Size and settability of a property; a failure or size 0 = the converter has none such. Each out
// pointer may be 0.
HOST_ROUTINE(0x2E0005, HostAudioConverterDescribeProperty,
             AudioStatus(AudioConverter converter, FourCC id, u32* size, Bool8* writable));
// Size is the room, and becomes the number of bytes. 'acid', 'acod' StreamFormatRecord of input and
// output; 'ajsr' f64 output rate (0.0 = follows the input); 'aesr' AudioRateRange list; 'icl ',
// 'ocl ' layouts; 'chmp' i32 channel map; 'dmgc', 'cmgc' cookies; 'acps' KWArray of codec settings,
// released by the caller; 'gcsc' SoundConverter; 'brat', 'acbf' (kVariableBitRate), 'xops'
// (largest output packet), 'lmrc' u32.
constexpr u32 kVariableBitRate = 3;
HOST_ROUTINE(0x2E0006, HostAudioConverterReadProperty,
             AudioStatus(AudioConverter converter, FourCC id, u32* size, void* value));
// 'icl ', 'ocl ', 'dmgc', 'cmgc', 'acps', 'ajsr' as above; u32 'srcq' and 'cdqu' (qualities),
// 'ofmt' 1 (take over the legacy options). Linear PCM refuses 'acps' and 'cmgc'.
HOST_ROUTINE(0x2E0007, HostAudioConverterWriteProperty,
             AudioStatus(AudioConverter converter, FourCC id, u32 size, const void* value));
// The status, or -50 for one that does not fit.
HOST_ROUTINE(0x2E0008, HostAudioStatusToError, Status(AudioStatus status));

// ---- Properties of formats and layouts ----

// By id, with what it is asked about and what it answers; strings belong to the caller.
//   'acof'  nothing              u32 ids of the formats that can be encoded
//   'fvbr'  FourCC, or a format  u32, non-zero = variable bit rate
//   'fexf'  format               u32, non-zero = packets need descriptions
//   'fnam'  format               KWString, its name
//   'aesr'  FourCC               AudioRateRange list; {0, 0} = any rate
//   'aecl'  format               u32 layout tags that the encoder takes
//   'avnc'  format               u32 numbers of channels; 0xFFFFFFFF = any
//   'flst'  FormatListSpecifier  FormatListItem list
//   'fmti'  cookie or nothing    the format, completed from its id, rate and channels
//   'nchm'  layout               u32 number of channels
//   'cmpt'  layout               u32 tag; fails when only descriptions can say it
//   'lonm'  layout               KWString, its name
//   'mmap'  LayoutPairSpecifier  f32 levels, a row for each input channel
// A format is a StreamFormatRecord, a layout a ChannelLayoutRecord.

// The size of the answer; -2195 for a property that does not apply.
HOST_ROUTINE(0x2E0009, HostAudioFormatPropertySize,
             AudioStatus(FourCC id, u32 specifierSize, const void* specifier, u32* size));
// The answer; size is the room, and becomes the number of bytes.
HOST_ROUTINE(0x2E000A, HostAudioFormatReadProperty,
             AudioStatus(FourCC id, u32 specifierSize, const void* specifier, u32* size,
                         void* value));

// ---- Stream formats and channel layouts ----

// A layout of 0 is one that is not there.

// Makes it the canonical format: 'lpcm' with flags 0x29, native 32-bit floats in one buffer a
// channel.
HOST_ROUTINE(0x2E000B, HostFillCanonicalFormat,
             Status(StreamFormatRecord* format, f64 sampleRate, u32 channels));
// Whether it is the canonical format, at any rate.
HOST_ROUTINE(0x2E000C, HostFormatIsCanonical, Bool8(const StreamFormatRecord* format));
// Works out the packet fields of 'lpcm' from bits, channels and flags. Other formats stay as they
// are.
HOST_ROUTINE(0x2E000D, HostPcmFormatFillOut, void(StreamFormatRecord* format));
// Makes linear PCM interleaved and fills it out.
HOST_ROUTINE_GIVEN(0x2E000E, HostPcmFormatMakeInterleaved, "HostAudioFormatReset",
                   void(StreamFormatRecord* format));
// Turns a format into big-endian order, in place.
HOST_ROUTINE(0x2E0010, HostFormatSwapToBig, void(StreamFormatRecord* format));
// The reverse.
HOST_ROUTINE(0x2E0011, HostFormatSwapFromBig, void(StreamFormatRecord* format));
// Turns a layout into big-endian order, in place; -50 when size does not hold its descriptions.
HOST_ROUTINE(0x2E0012, HostLayoutSwapToBig, Status(void* layout, u32 size));
// The reverse.
HOST_ROUTINE(0x2E0013, HostLayoutSwapFromBig, Status(void* layout, u32 size));
// Whether two layouts have the same tag and, where the tag leaves it to them, the same bitmap and
// descriptions.
HOST_ROUTINE(0x2E0014, HostLayoutsEqual, Bool8(const void* a, u32 sizeA, const void* b, u32 sizeB));
// Number of channels; 0 without a layout.
HOST_ROUTINE(0x2E0015, HostChannelLayoutChannelCount, u32(const ChannelLayoutRecord* layout));
// Whether the channels are discrete.
HOST_ROUTINE_GIVEN(0x2E0016, HostChannelLayoutIsDiscrete, "HostChannelLayoutCheck",
                   Bool8(const ChannelLayoutRecord* layout));
// A new block, released with HostBlockRelease, with a description for each channel of the tag; 0
// for tag 0, which is no error.
HOST_ROUTINE(0x2E0017, HostChannelLayoutExpand,
             Status(const ChannelLayoutRecord* layout, ChannelLayoutRecord** expanded));
// The usual layout for the channels of a format, in a new block, released with HostBlockRelease; 0
// without channels.
HOST_ROUTINE_GIVEN(0x2E0018, HostChannelLayoutForFormat, "HostAudioQuery505",
                   Status(const StreamFormatRecord* format, u32* size,
                          ChannelLayoutRecord** layout));

// ---- Movie audio reader ----

enum MovieAudioReadFlag : u32 { kMovieAudioEnded = 1 };

// Reads the sound of a movie as one stream. Properties of class 'xmov': '1trk' Track, 'disc' Bool8
// discrete channels, 'time' TimeRecord where to begin. Of class 'xaud': 'asbd' StreamFormatRecord
// and 'clay' layout of what it delivers, 'qual' u32; read only: 'mssz' u32 largest sample size of
// the sources in bits, 'dura' TimeRecord from the beginning on. 'regm' and 'regt' are only stored.

// Opens a reader that mixes the enabled sound tracks; flags are 0. -2009 when there are none. Until
// it is set, the format is the canonical one, with the largest rate and number of channels of the
// tracks.
HOST_ROUTINE(0x2E0019, HostMovieAudioReaderOpen,
             Status(Movie movie, u32 flags, MovieAudioReader* reader));
// Frees the reader; 0 does nothing.
HOST_ROUTINE(0x2E001A, HostMovieAudioReaderClose, void(MovieAudioReader reader));
// Flag 8 = readable now; each out pointer may be 0.
HOST_ROUTINE(0x2E001B, HostMovieAudioReaderPropertyInfo,
             Status(MovieAudioReader reader, FourCC propertyClass, FourCC id, FourCC* type,
                    u32* size, u32* flags));
// Reads a property; sizeUsed may be 0.
HOST_ROUTINE(0x2E001C, HostMovieAudioReaderGetProperty,
             Status(MovieAudioReader reader, FourCC propertyClass, FourCC id, u32 size, void* value,
                    u32* sizeUsed));
// Sets a property. 'time' moves the reader there, 'asbd' takes any linear PCM format.
HOST_ROUTINE(0x2E001D, HostMovieAudioReaderSetProperty,
             Status(MovieAudioReader reader, FourCC propertyClass, FourCC id, u32 size,
                    const void* value));
// Reads the next frames: frames is the number wanted, and becomes the number read, as byteSize
// becomes the bytes. Flags may be 0.
HOST_ROUTINE(0x2E001E, HostMovieAudioReaderRead,
             Status(MovieAudioReader reader, u32* frames, SoundBufferList* data, u32* flags));

// ---- Debug texts ----

// Each prints the leading text, the label and the value as a line.

// Bytes in hexadecimal.
HOST_ROUTINE(0x2E001F, HostDebugPrintBytes,
             void(const void* bytes, FILE* stream, u32 count, CString leading, CString label));
// A 40-byte stream format.
HOST_ROUTINE(0x2E0020, HostDebugPrintFormat,
             void(const StreamFormatRecord* format, FILE* stream, CString leading, CString label));
// A channel layout.
HOST_ROUTINE(0x2E0021, HostDebugPrintLayout,
             void(const void* layout, FILE* stream, CString leading, CString label));
