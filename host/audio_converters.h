#pragma once

#include <cstdio>

#include "host/movies.h"
#include "host/sound.h"

using AudioStatus = i32;  // 0 = success; codes outside 16 bits occur (a callback's 'huh1' comes
                          // back unchanged), so only HostAudioStatusToError narrows it
using AudioConverter = struct AudioConverterRecord*;
using MovieAudioReader = struct MovieAudioReaderRecord*;
struct ChannelDescription {
  u32 label, flags;
  f32 coordinates[3];
};  // 20 bytes on every build
struct ChannelLayoutRecord {
  u32 tag, bitmap, descriptionCount;
  ChannelDescription /*12*/ descriptions[1];
};  // 32 bytes on every build; descriptionCount of them exist
struct SoundBuffer {
  u32 channels, byteSize;
  void* data;
};  // 12 bytes
struct SoundBufferList {
  u32 count;
  SoundBuffer buffers[1];
};  // 16 bytes; count of them exist: one interleaved buffer, or one a channel
struct PacketDescription {
  i64 startOffset;
  u32 variableFrames, byteSize;
};  // 16 bytes on every build; variableFrames 0 = the format's frames a packet
struct AudioRateRange {
  f64 minimum, maximum;
};  // 16 bytes on every build
struct FormatListSpecifier {
  StreamFormatRecord format;
  const void* cookie;
  u32 cookieSize;
};  // 48 bytes
#pragma pack(push, 4)
struct FormatListItem {
  StreamFormatRecord format;
  u32 layoutTag;
};  // 44 bytes on every build
#pragma pack(pop)
struct LayoutPairSpecifier {
  const ChannelLayoutRecord* input;
  const ChannelLayoutRecord* output;
};  // 8 bytes
using AudioConverterInputProc = AudioStatus (*)(AudioConverter converter, u32* packetCount,
                                                SoundBufferList* data,
                                                PacketDescription** descriptions, void* refCon);

// FormatFlags: 1 float, 2 big-endian, 4 signed integer, 8 packed, 0x20 non-interleaved.

// Layout tag = number << 16 | channels; 0 given by descriptions, 0x10000 by bitmap, 0x00640001
// mono, 0x00650002 stereo, 0x00930000 | n discrete. Labels: 1 left, 2 right, 3 centre, 0x10000 | k
// discrete channel k from 0, 0xFFFFFFFF unknown. Blocks of 32 bytes with only a tag are usual: a
// size above 12 + 20 x count is valid.

// AudioConverterInputProc: packetCount in wanted, out given, 0 = end of the input; the buffers
// arrive with their channels, byteSize 0 and data 0, and it sets the last two; descriptions is
// never 0, *descriptions starts as 0.

// ---- Converters ----

// Output rate 0.0 = follow the input. It must open 'ima4', 'KOV3', 'KOV6', 'alac' and 'aac ' (1024
// frames a packet, variable) in both directions but may deliver silence; other pairs -10850.
HOST_ROUTINE(0x2E0001, HostAudioConverterOpen,
             AudioStatus(const StreamFormatRecord* from, const StreamFormatRecord* to,
                         AudioConverter* converter));
// Frees it; 0 is accepted.
HOST_ROUTINE(0x2E0002, HostAudioConverterClose, AudioStatus(AudioConverter converter));
// Drops held input and the end mark; the next pull starts a fresh stream.
HOST_ROUTINE(0x2E0003, HostAudioConverterFlush, AudioStatus(AudioConverter converter));
// Fills the output with up to packetCount packets, calling input as often as needed inside this
// call; after an answer of 0 packets the held rest comes out, then 0 packets. Updates packetCount,
// each byteSize and, when descriptions is not 0 and packets vary, one description a packet; a
// status of input is returned.
HOST_ROUTINE(0x2E0004, HostAudioConverterPull,
             AudioStatus(AudioConverter converter, AudioConverterInputProc input, void* refCon,
                         u32* packetCount, SoundBufferList* output,
                         PacketDescription* descriptions));
// A failure or size 0 = the converter has no such property; each out pointer may be 0.
HOST_ROUTINE(0x2E0005, HostAudioConverterDescribeProperty,
             AudioStatus(AudioConverter converter, FourCC id, u32* size, Bool8* writable));
// Size in room, out bytes. 'acid' and 'acod' StreamFormatRecord in force; 'ajsr' f64 output rate
// (0.0 = follows the input); 'aesr' AudioRateRange list; 'icl ', 'ocl ' layouts; 'chmp' i32 map;
// 'dmgc', 'cmgc' cookies; 'acps' KWArray of codec settings, owned by the caller; 'gcsc'
// SoundConverter; 'brat', 'acbf' (3 = variable rate), 'xops' (largest output packet), 'lmrc' u32.
HOST_ROUTINE(0x2E0006, HostAudioConverterReadProperty,
             AudioStatus(AudioConverter converter, FourCC id, u32* size, void* value));
// 'icl ', 'ocl ', 'dmgc', 'cmgc', 'acps' (a KWArray, retained or copied), 'ajsr', and u32 'srcq',
// 'cdqu' (qualities), 'ofmt' 1 (take over the legacy options). Linear PCM refuses 'acps' and
// 'cmgc'; a refused 'ajsr' makes StdAudio rebuild its chain.
HOST_ROUTINE(0x2E0007, HostAudioConverterWriteProperty,
             AudioStatus(AudioConverter converter, FourCC id, u32 size, const void* value));
// 0 and every value from -32768 to 32767 unchanged, any other -50.
HOST_ROUTINE(0x2E0008, HostAudioStatusToError, Status(AudioStatus status));

// ---- Global format properties (strings belong to the caller) ----

// | id | specifier | answer |.

// |---|---|---|.

// | 'acof' | none | u32 format ids that can be encoded; 'lpcm', 'ulaw', 'alaw', 'ima4', 'KOV3',
// 'KOV6', 'alac', 'aac ' |.

// | 'fvbr' | FourCC, or StreamFormatRecord by its size | u32, non-zero = variable bit rate; 'alac',
// 'aac ' |.

// | 'fexf' | StreamFormatRecord | u32, non-zero = packets need descriptions; the same two |.

// | 'fnam' | StreamFormatRecord (only the format id counts) | KWString, display name |.

// | 'aesr' | FourCC | AudioRateRange list; {8000, 48000} for 'aac ', {0.0, 0.0} = any for the
// others |.

// | 'aecl' | StreamFormatRecord | u32 layout tags of the encoder; fails for every format |.

// | 'avnc' | StreamFormatRecord | u32 channel counts, 0xFFFFFFFF = any; any for 'lpcm', else 1, 2
// |.

// | 'flst' | FormatListSpecifier | FormatListItem list; one item, the format completed as by
// 'fmti', tag 0 |.

// | 'fmti' | cookie or none | completes the StreamFormatRecord in value from its format id, rate
// and channels; frames and bytes a packet of one channel: 'ulaw', 'alaw' 1, 1; 'ima4' 64, 34;
// 'KOV3' 6, 2; 'KOV6' 6, 1; 'alac' 4096, 0; 'aac ' 1024, 0 (0 = variable); other ids fail |.

// | 'nchm' | layout | u32 channels |.

// | 'cmpt' | layout | u32 tag; fails when only descriptions can say it |.

// | 'lonm' | layout | KWString, name |.

// | 'mmap' | LayoutPairSpecifier | f32 levels, one row an input channel; 1.0 for equal labels, for
// every input to a mono output and for a mono input to left and right, else 0.0 |.

// Byte size of the answer; a property that does not apply fails with -2195.
HOST_ROUTINE(0x2E0009, HostAudioFormatPropertySize,
             AudioStatus(FourCC id, u32 specifierSize, const void* specifier, u32* size));
// The answer; size in room, out bytes.
HOST_ROUTINE(0x2E000A, HostAudioFormatReadProperty,
             AudioStatus(FourCC id, u32 specifierSize, const void* specifier, u32* size,
                         void* value));

// Stream formats and channel layouts (a layout argument of 0 = absent).

// 'lpcm', flags 0x29, 4 bytes a packet and a frame, 1 frame a packet, 32 bits; accepts 384000.0 and
// 128 channels.
HOST_ROUTINE(0x2E000B, HostFillCanonicalFormat,
             Status(StreamFormatRecord* format, f64 sampleRate, u32 channels));
// True for that form at any rate; with one channel flag 0x20 may be missing.
HOST_ROUTINE(0x2E000C, HostFormatIsCanonical, Bool8(const StreamFormatRecord* format));
// 'lpcm': bytesPerFrame = (bits + 7) / 8, times the channels unless flag 0x20 is set;
// bytesPerPacket the same; framesPerPacket 1. Other formats are left alone.
HOST_ROUTINE(0x2E000D, HostPcmFormatFillOut, void(StreamFormatRecord* format));
// 'lpcm': clears flag 0x20, then HostPcmFormatFillOut.
HOST_ROUTINE(0x2E000E, HostAudioFormatReset, void(StreamFormatRecord* format));
// Same as HostPcmFormatFillOut.
HOST_ROUTINE(0x2E000F, HostChannelLayoutRelease, void(StreamFormatRecord* format));
// 40 bytes (f64, eight u32) from native to big-endian in place.
HOST_ROUTINE(0x2E0010, HostFormatSwapToBig, void(StreamFormatRecord* format));
// The reverse.
HOST_ROUTINE(0x2E0011, HostFormatSwapFromBig, void(StreamFormatRecord* format));
// Native to big-endian in place; -50 when size is below 12 + 20 x descriptionCount.
HOST_ROUTINE(0x2E0012, HostLayoutSwapToBig, Status(void* layout, u32 size));
// The reverse, with the same check on the converted count.
HOST_ROUTINE(0x2E0013, HostLayoutSwapFromBig, Status(void* layout, u32 size));
// Same tag and, for tags 0 and 0x10000, same bitmap and descriptions; an absent one equals only an
// absent one.
HOST_ROUTINE(0x2E0014, HostLayoutsEqual, Bool8(const void* a, u32 sizeA, const void* b, u32 sizeB));
// Low 16 bits of the tag; tag 0 descriptionCount; tag 0x10000 the set bits of the bitmap; 0 for an
// absent layout.
HOST_ROUTINE(0x2E0015, HostChannelLayoutChannelCount, u32(const ChannelLayoutRecord* layout));
// True keeps StdAudio from writing the input layout to the output converter. True for discrete tags
// (0x0093nnnn), false otherwise and for an absent layout.
HOST_ROUTINE(0x2E0016, HostChannelLayoutCheck, Bool8(const ChannelLayoutRecord* layout));
// New block (released with HostBlockRelease) with one description a channel: mono 3; stereo 1, 2;
// discrete 0x10000 | k; other tags 1, 2, 3 and then discrete labels. A layout with tag 0 gives
// *expanded = 0 and result 0.
HOST_ROUTINE(0x2E0017, HostChannelLayoutExpand,
             Status(const ChannelLayoutRecord* layout, ChannelLayoutRecord** expanded));
// Default layout of a format in a new 32-byte block (released with HostBlockRelease): mono, stereo,
// else 0x00930000 | channels; 0 channels: size 0, layout 0, result 0.
HOST_ROUTINE(0x2E0018, HostAudioQuery505,
             Status(const StreamFormatRecord* format, u32* size, ChannelLayoutRecord** layout));

// Movie audio reader (properties: 'xmov' '1trk' Track, 'disc' Bool8 discrete channels, 'time'
// TimeRecord start; 'xaud' 'asbd' delivered StreamFormatRecord, 'clay' layout, 'qual' u32, 'mssz'
// u32 largest source sample size in bits (read only), 'regm' and 'regt' export records (only
// stored), 'dura' TimeRecord of the sound from the start time (read only)).

// Reader that mixes the movie's enabled sound tracks into one stream (flags 0); -2009 when there is
// none. Until set, 'asbd' is canonical float with the largest rate and channel count of the tracks.
HOST_ROUTINE(0x2E0019, HostMovieAudioReaderOpen,
             Status(Movie movie, u32 flags, MovieAudioReader* reader));
// On every path; 0 is accepted.
HOST_ROUTINE(0x2E001A, HostMovieAudioReaderClose, void(MovieAudioReader reader));
// Flag 8 = readable now; each out pointer may be 0.
HOST_ROUTINE(0x2E001B, HostMovieAudioReaderPropertyInfo,
             Status(MovieAudioReader reader, FourCC propertyClass, FourCC id, FourCC* type,
                    u32* size, u32* flags));
// SizeUsed may be 0.
HOST_ROUTINE(0x2E001C, HostMovieAudioReaderGetProperty,
             Status(MovieAudioReader reader, FourCC propertyClass, FourCC id, u32 size, void* value,
                    u32* sizeUsed));
// Setting 'time' moves the read position and clears the end; 'asbd' takes any linear PCM format.
HOST_ROUTINE(0x2E001D, HostMovieAudioReaderSetProperty,
             Status(MovieAudioReader reader, FourCC propertyClass, FourCC id, u32 size,
                    const void* value));
// Next frames in order; frames in wanted, out read, never beyond the buffers' byteSize, which comes
// back as the bytes read. Flag 1 = end of the sound; flags may be 0.
HOST_ROUTINE(0x2E001E, HostMovieAudioReaderRead,
             Status(MovieAudioReader reader, u32* frames, SoundBufferList* data, u32* flags));

// Debug texts (FILE* is always the standard error stream; each prints leading text, label, value
// and a line end).

// Bytes in hexadecimal.
HOST_ROUTINE(0x2E001F, HostDebugPrintBytes,
             void(const void* bytes, FILE* stream, u32 count, CString leading, CString label));
// A 40-byte stream format.
HOST_ROUTINE(0x2E0020, HostDebugPrintFormat,
             void(const StreamFormatRecord* format, FILE* stream, CString leading, CString label));
// A channel layout.
HOST_ROUTINE(0x2E0021, HostDebugPrintLayout,
             void(const void* layout, FILE* stream, CString leading, CString label));
