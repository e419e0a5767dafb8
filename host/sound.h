#pragma once

#include "host/keelwork.h"
#include "host/routine.h"
#include "host/types.h"

// Records are in native byte order.

struct SoundBufferRecord {
  u32 flags;
  FourCC format;
  u16 channels, sampleSize;
  u32 sampleRate, sampleCount;
  u8* buffer;
  u32 reserved;
};  // 28 bytes
struct ExtendedSoundBufferRecord {
  SoundBufferRecord base;
  u32 recordSize, extendedFlags, bufferSize, packetCount;
  const u32* packetSizes;
  u32 commonPacketSize;
  void* extensions;
  u32 extensionsSize, bufferFlags, bufferFlagsMask;
};  // 68 bytes
struct SoundParameterRecord;
using SoundSourceFillProc = Bool8 (*)(
    SoundBufferRecord** source, void* refCon);  // stores the address of its own record; 0 = nothing
                                                // now. Called only inside HostSoundConversionPull
using SoundSourceProc = Bool8 (*)(
    SoundParameterRecord** record);  // refills the record that a started source uses; 0 =
                                     // exhausted, or failed when the record's status is not 0
struct SoundParameterRecord {
  u32 recordSize;
  SoundBufferRecord data;
  u32 rateMultiplier;
  u16 leftVolume, rightVolume;
  u32 quality, filter;
  SoundSourceProc moreData, completion;
  void* refCon;
  i16 status, pad;
  u32 extendedFlags, bufferSize, packetCount;
  const u32* packetSizes;
  u8 reserved[20];
};  // 100 bytes
struct PacketFormatInfo {
  u32 recordSize;
  FourCC format;
  i16 compressionId;
  u16 samplesPerPacket, bytesPerPacket, bytesPerFrame, bytesPerSample, reserved;
};  // 20 bytes on every build
struct StreamFormatRecord {
  f64 sampleRate;
  u32 format, formatFlags, bytesPerPacket, framesPerPacket, bytesPerFrame, channelsPerFrame,
      bitsPerChannel, reserved;
};  // 40 bytes on every build
using SoundConverter = struct SoundConverterRecord*;
using SoundDescHandle = Handle;  // a SoundFormatDesc, then its extensions
#pragma pack(push, 2)
struct SoundFormatDesc {
  u32 size;
  FourCC format;
  u32 reserved8;
  u16 reserved12, dataRefIndex;
  i16 /*16*/ version, revision;
  u32 vendor;
  i16 /*24*/ channels, /*26*/ sampleSize, /*28*/ compressionId;
  u16 packetSize;
  u32 /*32*/ sampleRate;
};  // 36 bytes on every build: version 0
struct SoundFormatDesc1 {
  SoundFormatDesc base;
  u32 samplesPerPacket, bytesPerPacket, bytesPerFrame, bytesPerSample;
};  // 52 bytes on every build: version 1
struct SoundFormatDesc2 {
  SoundFormatDesc base;
  f64 sampleRate;
  u32 channels, bitsPerChannel, formatFlags, bytesPerPacket, framesPerPacket;
};  // 64 bytes on every build: version 2
struct AiffFormHeader {
  u32 id, size, type;
};  // 12 bytes on every build
struct AiffVersionChunk {
  u32 id, size, timeStamp;
};  // 12 bytes on every build
struct AiffCommonChunk {
  u32 id, size;
  u16 channels;
  u32 frames;
  u16 sampleSize;
  u8 rate[10];
};  // 26 bytes on every build
struct AiffCommonChunkExt {
  AiffCommonChunk common;
  u32 compressionType;
};  // 30 bytes on every build
struct AiffSoundDataHeader {
  u32 id, size, offset, blockSize;
};  // 16 bytes on every build
#pragma pack(pop)

// Sample rates are unsigned 16.16, rateMultiplier too; volume 0x100 = full. SoundBufferRecord
// flags: 0x4000 = an ExtendedSoundBufferRecord, 0x80 on output descriptions. extendedFlags: 2
// bufferSize valid, 4 packet sizes valid, 16 extensions valid.

// PacketFormatInfo: recordSize is preset to 20 by the caller; bytesPerPacket counts one channel,
// bytesPerFrame one packet of all channels.

// A version 2 description's first 36 bytes carry the same values as far as they fit.

// Extensions follow the record as atoms {u32 size with this 8-byte header, u32 type, data}, size
// and type big-endian; the size field of the description counts them. 'wave' holds the codec
// settings or magic cookie bytes unchanged, 'chan' 4 zero bytes and then the big-endian
// ChannelLayoutRecord.

// Description and stream format. Versions 0 and 1 name linear PCM by format and sample size: 'raw '
// 8 = flags 8; 'twos' 8 and 'sowt' 8 = 12; 'twos' 16 = 14; 'sowt' 16 = 12; 'in24', 'in32' = 14;
// 'fl32', 'fl64' = 11; an 'enda' atom of value 1 in 'wave' clears flag 2; 0 and 'NONE' read as 'raw
// ', 16-bit 'raw ' as 'twos'. Version 2 writes 'lpcm' with its flags. 'aac ' is written as 'mp4a'
// and both are read; every other code stays. Version 0 holds 8- and 16-bit PCM, version 1 also the
// other codes; both only up to 2 channels and rates below 65536 and no unsigned samples above 8
// bits, else -50. Packet fields of 0 count as what HostSoundCompressionInfo answers.

// ---- Services ----

// Alert sound, always called with 1.
HOST_ROUTINE(0x2D0001, HostSoundBeep, void(i16 duration));
// Top byte = major version; below 3 the QDM2 encoder registers nothing (-2056). 0x03000000.
HOST_ROUTINE(0x2D0002, HostSoundVersion, u32());
// Packet layout by format (id -1) or by id (3 'KOV3', 4 'KOV6'; any other id: by format). 'raw ',
// 'NONE', 'twos', 'sowt': id 0, 1 sample a packet, sampleSize / 8 bytes a packet and a sample,
// times channels a frame; every other format as its codec answers 'cmfa', bytesPerFrame =
// bytesPerPacket x channels. Unknown format: -223, the record untouched.
HOST_ROUTINE(0x2D0003, HostSoundCompressionInfo,
             Status(i16 compressionId, FourCC format, i16 channels, i16 sampleSize,
                    PacketFormatInfo* info));
// Takes every channelCount-th 8-bit sample from channel (1 or 2) on and writes frames / 6 packets
// of 2 bytes, one after the other; the 128-byte states may be the same block. Coding the truncated
// means of samples 1 to 3 and 4 to 6; the state keeps the last packet.
HOST_ROUTINE(0x2D0004, HostSoundKova3Compress,
             void(const u8* samples, u8* packets, u32 frames, const void* stateIn, void* stateOut,
                  u32 channelCount, u32 channel));
// The same with 1 byte a packet; coding the truncated mean of the 6 samples.
HOST_ROUTINE(0x2D0005, HostSoundKova6Compress,
             void(const u8* samples, u8* packets, u32 frames, const void* stateIn, void* stateOut,
                  u32 channelCount, u32 channel));

// ---- Sound resources in handles ----

// Writes a format-1 resource (one modifier entry, one command 0x8051, header at byte 20) over the
// start of the handle, which is grown when too small and never shrunk; the rate is unsigned 16.16,
// 'NONE' means 'raw '. 8-bit 'raw ' gets the standard header (1 channel) or the extended one; every
// other format, 'twos' and 'sowt' too, gets the compressed header with its code, the compression id
// (3, 4 for the KOVA formats, else -1) and byteCount / bytesPerFrame frames, so that a reader finds
// the byte order. A format unknown to HostSoundCompressionInfo: -223, with the compressed header
// and its length written all the same.
HOST_ROUTINE(0x2D0006, HostSoundWriteHeader,
             Status(Handle resource, i16 channels, u32 sampleRate, i16 sampleSize, FourCC format,
                    i16 baseNote, u32 byteCount, i16* headerLength));
// Byte offset of the sound header from the start of the handle, also after a -223; -50 when no
// command 0x8050 or 0x8051 is there.
HOST_ROUTINE(0x2D0007, HostSoundFindHeader, Status(Handle resource, u32* offset));

// ---- Sound descriptions ----

// New description owned by the caller, with 'chan' from the layout and 'wave' from the cookie (each
// may be 0, size 0). Kinds: 'mvlo' lowest version that holds the format, 'mvny' the same, 'mvv2'
// version 2.
HOST_ROUTINE(0x2D0008, HostSoundDescriptionFromFormat,
             Status(const StreamFormatRecord* format, const void* layout, u32 layoutSize,
                    const void* cookie, u32 cookieSize, FourCC kind, SoundDescHandle* description));
// To 'sdlo' (lowest version), 'sdv1', 'sdv2': new SoundDescHandle, extensions kept; 'asbd': 40
// bytes; 'mgck': new Handle with the cookie, empty when there is none and never a failure for that.
// -50 when the version cannot hold the format.
HOST_ROUTINE(0x2D0009, HostSoundDescriptionConvert,
             Status(const void* source, void* result, FourCC from, FourCC to, u32 sourceSize,
                    u32* resultSize));
// Class 'sdes': 'asbd' (any version), 'clay' ChannelLayoutRecord in native order, 'kuki' cookie
// bytes, 'brat' u32 bits per second, 'smtx' KWString summary; class 'audi': KWStrings 'lstr',
// 'asum', 'bstr', 'fstr', 'rstr', 'sstr'. Strings belong to the caller; sizeUsed may be 0; an
// absent property -2195, too small a size -2184.
HOST_ROUTINE(0x2D000A, HostSoundDescriptionGetProperty,
             Status(SoundDescHandle description, FourCC propertyClass, FourCC id, u32 size,
                    void* value, u32* sizeUsed));
// Flag 8 = readable now; an absent property answers 0 with size 0 and flags 0. Each out pointer may
// be 0.
HOST_ROUTINE(0x2D000B, HostSoundDescriptionPropertyInfo,
             Status(SoundDescHandle description, FourCC propertyClass, FourCC id, FourCC* type,
                    u32* size, u32* flags));
// 'sdes' 'clay' replaces the 'chan' extension.
HOST_ROUTINE(0x2D000C, HostSoundDescriptionSetProperty,
             Status(SoundDescHandle description, FourCC propertyClass, FourCC id, u32 size,
                    const void* value));
// Appends a copy of the data ('wave', 'reco', 'brat', 'estb'), replacing one of the same type; a
// version-0 description becomes version 1 with its four packet fields 0.
HOST_ROUTINE(0x2D000D, HostSoundDescriptionAddExtension,
             Status(SoundDescHandle description, Handle data, FourCC type));
// New Handle with a copy of the extension's data, owned by the caller; an absent one gives *data =
// 0 and result 0, so callers test the handle.
HOST_ROUTINE(0x2D000E, HostSoundDescriptionExtension,
             Status(SoundDescHandle description, Handle* data, FourCC type));
// Removes it; 0 also when there is none.
HOST_ROUTINE(0x2D000F, HostSoundDescriptionRemoveExtension,
             Status(SoundDescHandle description, FourCC type));

// ---- Older sound converter ----

// Reads format, channels, sampleSize and sampleRate of both sides. Other formats through the
// registered 'sdec' or 'scom' component, none: -2004.
HOST_ROUTINE(0x2D0010, HostSoundConversionOpen,
             Status(const SoundBufferRecord* input, const SoundBufferRecord* output,
                    SoundConverter* converter));
// Small numbers travel in the pointer itself: 'cvbr' 1, 'srcx' 1 (source exhausted: deliver what is
// held), 'optd' 0 (run the codec's options dialog). Pointers: 'wave' and 'evaw' a WaveAtomChain
// (decoder, encoder; ends with the atom of type 0), 'cprt' u32 output rate, 'cpct' u32 channel
// count. Callers ignore most results.
HOST_ROUTINE(0x2D0011, HostSoundConversionSetSetting,
             Status(SoundConverter converter, FourCC id, void* value));
// 'optd' u16, non-zero = the codec has an options dialog; 'cmxp' u32 largest output packet; an
// unknown id -231 leaves the value alone.
HOST_ROUTINE(0x2D0012, HostSoundConversionGetSetting,
             Status(SoundConverter converter, FourCC id, void* value));
// Whole packets of input that fit into the budget in bytes, and the output room that one step
// needs.
HOST_ROUTINE(0x2D0013, HostSoundConversionBufferSizes,
             Status(SoundConverter converter, u32 inputBudget, u32* inputFrames, u32* inputBytes,
                    u32* outputBytes));
// After all settings and before the first data.
HOST_ROUTINE(0x2D0014, HostSoundConversionBegin, Status(SoundConverter converter));
// One step; frames are packets on a compressed side.
HOST_ROUTINE(0x2D0015, HostSoundConversionRun,
             Status(SoundConverter converter, const void* input, u32 inputFrames, void* output,
                    u32* outputFrames, u32* outputBytes));
// Fills the output, calling fill whenever input is used up; when fill answers false it returns what
// it has, possibly 0 bytes, and asks again at the next pull. Flag 2 = more output is held: pull
// again. Frames as in HostSoundConversionRun.
HOST_ROUTINE(0x2D0016, HostSoundConversionPull,
             Status(SoundConverter converter, SoundSourceFillProc fill, void* refCon, void* output,
                    u32 outputSize, u32* outputBytes, u32* outputFrames, u32* outputFlags));
// What the converter still held; never bytes with 0 frames (a caller divides by them).
HOST_ROUTINE(0x2D0017, HostSoundConversionFinish,
             Status(SoundConverter converter, void* output, u32* outputFrames, u32* outputBytes));
// Frees it; 0 is accepted.
HOST_ROUTINE(0x2D0018, HostSoundConversionClose, Status(SoundConverter converter));

// ---- Sound component chain ----

// Makes the host's mixer source for the given format (flags 0); it mixes every source added to it
// and answers selectors 2 to 5 and 257 to 264.
HOST_ROUTINE(0x2D0019, HostSoundOpenSource,
             Status(const SoundBufferRecord* output, u32 flags, Instance* source));
// Closes the head, whose close selector closes its own source and so on.
HOST_ROUTINE(0x2D001A, HostSoundCloseSource, Status(Instance head));

// AIFF and AIFC records (in place, every integer field to big-endian; rate[10] is left alone,
// HostRuntimeDoubleToExtended writes it big-endian).

// 12 bytes.
HOST_ROUTINE(0x2D001B, HostRuntimeFormHeaderToBigEndian, void(AiffFormHeader* record));
// 12 bytes.
HOST_ROUTINE(0x2D001C, HostRuntimeVersionChunkToBigEndian, void(AiffVersionChunk* record));
// 26 bytes.
HOST_ROUTINE(0x2D001D, HostRuntimeCommonChunkToBigEndian, void(AiffCommonChunk* record));
// 30 bytes.
HOST_ROUTINE(0x2D001E, HostRuntimeCommonChunkExtToBigEndian, void(AiffCommonChunkExt* record));
// 16 bytes.
HOST_ROUTINE(0x2D001F, HostRuntimeSoundDataHeaderToBigEndian, void(AiffSoundDataHeader* record));
