#pragma once

#include <algorithm>
#include <utility>

#include "host/keelwork.h"
#include "host/routine.h"
#include "host/types.h"

// What sound components pass to one another, in native byte order. Sample rates and the rate
// multiplier are unsigned 16.16; volume 0x100 = full.

struct SoundBufferRecord {  // 28 bytes
  enum Flag : u32 {
    kDescribesOutput = 0x80,
    kExtended = 0x4000,    // it is the base of an ExtendedSoundBufferRecord
    kBackwards = 0x10000,  // the last frames are wanted first
  };

  u32 flags;
  FourCC format;
  u16 channels, sampleSize;
  u32 sampleRate, sampleCount;
  u8* buffer;
  u32 reserved;
};
struct ExtendedSoundBufferRecord {  // 68 bytes
  // Which members are valid.
  enum ExtendedFlag : u32 { kHasBufferSize = 2, kHasPacketSizes = 4, kHasExtensions = 16 };

  SoundBufferRecord base;
  u32 recordSize, extendedFlags, bufferSize, packetCount;
  const u32* packetSizes;
  u32 commonPacketSize;
  void* extensions;
  u32 extensionsSize, bufferFlags, bufferFlagsMask;
};

inline bool IsExtended(const SoundBufferRecord& sound) {
  return sound.flags & SoundBufferRecord::kExtended;
}

// Where a record says how many bytes are left in its buffer; null when it doesn't.
inline const u32* BytesLeftIn(const SoundBufferRecord& sound) {
  if (!IsExtended(sound)) return nullptr;
  const auto& extended = reinterpret_cast<const ExtendedSoundBufferRecord&>(sound);
  return extended.extendedFlags & ExtendedSoundBufferRecord::kHasBufferSize ? &extended.bufferSize
                                                                            : nullptr;
}
inline u32* BytesLeftIn(SoundBufferRecord& sound) {
  return const_cast<u32*>(BytesLeftIn(std::as_const(sound)));
}

// A record's count may come from a file. This is no more than the whole packets in its buffer hold,
// if it tells how large that is.
inline u32 FramesIn(const SoundBufferRecord& sound, u32 packetFrames, u32 packetBytes) {
  const u32* const bytes = BytesLeftIn(sound);
  if (packetBytes == 0) return 0;
  return bytes ? std::min(sound.sampleCount, *bytes / packetBytes * packetFrames)
               : sound.sampleCount;
}

// Gives HostSoundConversionPull its input: stores the address of its own record; 0 = nothing now.
using SoundSourceFillProc = Bool8 (*)(SoundBufferRecord** source, void* refCon);

struct SoundParameterRecord;
// Refills the record that a started source uses; 0 = no more, or a failure when the record's status
// is not 0.
using SoundSourceProc = Bool8 (*)(SoundParameterRecord** record);
struct SoundParameterRecord {  // 100 bytes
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
};

// bytesPerPacket counts one channel, bytesPerFrame one packet of all channels. Callers preset
// recordSize.
struct PacketFormatInfo {  // 20 bytes on every build
  u32 recordSize;
  FourCC format;
  i16 compressionId;
  u16 samplesPerPacket, bytesPerPacket, bytesPerFrame, bytesPerSample, reserved;
};
struct StreamFormatRecord {  // 40 bytes on every build
  // Of linear PCM.
  enum FormatFlag : u32 {
    kFloat = 1,
    kBigEndian = 2,
    kSigned = 4,
    kPacked = 8,
    kNonInterleaved = 0x20
  };

  f64 sampleRate;
  u32 format, formatFlags, bytesPerPacket, framesPerPacket, bytesPerFrame, channelsPerFrame,
      bitsPerChannel, reserved;
};
using SoundConverter = struct SoundConverterRecord*;

// A sound description is one of the three records, then extensions: atoms {u32 size with this
// 8-byte header, u32 type, data}, size and type big-endian, which the record's size counts. 'wave'
// holds the codec's settings as they are, 'chan' 4 zero bytes and a big-endian ChannelLayoutRecord.
using SoundDescHandle = Handle;
constexpr i16 kPacketsVary = -2;  // a compression id
#pragma pack(push, 2)
struct SoundFormatDesc {  // version 0, 36 bytes on every build
  u32 size;
  FourCC format;
  u32 reserved8;
  u16 reserved12, dataRefIndex;
  i16 version, revision;  // 16
  u32 vendor;
  i16 channels, sampleSize, compressionId;  // 24
  u16 packetSize;
  u32 sampleRate;  // 32
};
struct SoundFormatDesc1 {  // version 1, 52 bytes on every build
  SoundFormatDesc base;
  u32 samplesPerPacket, bytesPerPacket, bytesPerFrame, bytesPerSample;
};
struct SoundFormatDesc2 {  // version 2, 64 bytes on every build
  SoundFormatDesc base;    // the same values, as far as they fit
  f64 sampleRate;
  u32 channels, bitsPerChannel, formatFlags, bytesPerPacket, framesPerPacket;
};

// Of AIFF and AIFC files; the same bytes on every build.
struct AiffCommonChunk {  // 26 bytes
  u32 id, size;
  u16 channels;
  u32 frames;
  u16 sampleSize;
  u8 rate[10];
};
struct AiffCommonChunkExt {  // 30 bytes
  AiffCommonChunk common;
  u32 compressionType;
};
struct AiffSoundDataHeader {  // 16 bytes
  u32 id, size, offset, blockSize;
};
#pragma pack(pop)

// How a description names a stream format. Versions 0 and 1 name linear PCM by format and sample
// size: 'raw ' 8 = flags 8; 'twos' 8 and 'sowt' 8 = 12; 'twos' 16 = 14; 'sowt' 16 = 12; 'in24',
// 'in32' = 14; 'fl32', 'fl64' = 11; an 'enda' atom of value 1 in 'wave' clears flag 2. 0 and 'NONE'
// read as 'raw ', 16-bit 'raw ' as 'twos'. Version 2 writes 'lpcm' with its flags. 'aac ' is
// written as 'mp4a', every other format under its own code. Version 0 holds 8- and 16-bit PCM,
// version 1 also the other formats; both only up to 2 channels, rates below 65536, and no unsigned
// samples above 8 bits, else -50.

// ---- Services ----

// The alert sound; called with 1.
HOST_ROUTINE(0x2D0001, HostSoundBeep, void(i16 duration));
// The version of the host's sound services, the major one in the top byte. Sound compressors can be
// registered from 3 on.
HOST_ROUTINE(0x2D0002, HostSoundVersion, u32());
// The packet layout of a format (id -1), or of the one that an id names (3 'KOV3', 4 'KOV6').
// Linear PCM has 1 sample a packet; every other format is as its codec answers 'cmfa', where a
// packet of DV sound holds all channels. -223 for an unknown format.
HOST_ROUTINE(0x2D0003, HostSoundCompressionInfo,
             Status(i16 compressionId, FourCC format, i16 channels, i16 sampleSize,
                    PacketFormatInfo* info));
// Takes every channelCount-th 8-bit sample from channel (1 or 2) on and writes frames / 6 packets
// of 2 bytes, back to back. The 128-byte states may be the same block.
HOST_ROUTINE(0x2D0004, HostSoundKova3Compress,
             void(const u8* samples, u8* packets, u32 frames, const void* stateIn, void* stateOut,
                  u32 channelCount, u32 channel));
// The same with packets of 1 byte.
HOST_ROUTINE(0x2D0005, HostSoundKova6Compress,
             void(const u8* samples, u8* packets, u32 frames, const void* stateIn, void* stateOut,
                  u32 channelCount, u32 channel));

// ---- Sound resources in handles ----

// Writes a format-1 sound resource (command 0x8051, header at byte 20) over the start of the
// handle, which grows when it is too small. 8-bit 'raw ' sound gets the standard header or, with
// more than one channel, the extended one; every other format gets the compressed header with its
// code, its compression id (3 and 4 for the KOVA formats, else -1) and the number of its frames.
// -223 for an unknown format, with that header all the same.
HOST_ROUTINE(0x2D0006, HostSoundWriteHeader,
             Status(Handle resource, i16 channels, u32 sampleRate, i16 sampleSize, FourCC format,
                    i16 baseNote, u32 byteCount, i16* headerLength));
// Where the sound header begins in the handle; -50 when no command 0x8050 or 0x8051 names it.
HOST_ROUTINE(0x2D0007, HostSoundFindHeader, Status(Handle resource, u32* offset));

// ---- Sound descriptions ----

// A new description of a stream format, released by the caller, with a 'chan' extension for the
// layout and a 'wave' extension for the cookie, if given. Kind 'mvv2' makes version 2, 'mvlo' and
// 'mvny' the lowest version that holds the format.
HOST_ROUTINE(0x2D0008, HostSoundDescriptionFromFormat,
             Status(const StreamFormatRecord* format, const void* layout, u32 layoutSize,
                    const void* cookie, u32 cookieSize, FourCC kind, SoundDescHandle* description));
// Converts a description (from 'sdny', source is the address of its handle) or a StreamFormatRecord
// (from 'asbd'). 'sdlo' (lowest version), 'sdv1' and 'sdv2' give a new SoundDescHandle with the
// same extensions, 'asbd' the record, and 'mgck' a new handle with the cookie, which may be empty.
// -50 when the version cannot hold the format.
HOST_ROUTINE(0x2D0009, HostSoundDescriptionConvert,
             Status(const void* source, void* result, FourCC from, FourCC to, u32 sourceSize,
                    u32* resultSize));
// Class 'sdes': 'asbd' StreamFormatRecord, 'clay' ChannelLayoutRecord in native order, 'kuki'
// cookie, 'brat' u32 bits a second, 'smtx' KWString summary. Class 'audi': KWStrings 'lstr',
// 'asum', 'bstr', 'fstr', 'rstr', 'sstr'. Strings belong to the caller; sizeUsed may be 0. -2195
// for a property that is not there, -2184 for too small a size.
HOST_ROUTINE(0x2D000A, HostSoundDescriptionGetProperty,
             Status(SoundDescHandle description, FourCC propertyClass, FourCC id, u32 size,
                    void* value, u32* sizeUsed));
// Size and flags of a property, 8 = readable now; both 0 when it is not there. Each out pointer may
// be 0.
HOST_ROUTINE(0x2D000B, HostSoundDescriptionPropertyInfo,
             Status(SoundDescHandle description, FourCC propertyClass, FourCC id, FourCC* type,
                    u32* size, u32* flags));
// Sets 'sdes' 'clay', in place of the 'chan' extension.
HOST_ROUTINE(0x2D000C, HostSoundDescriptionSetProperty,
             Status(SoundDescHandle description, FourCC propertyClass, FourCC id, u32 size,
                    const void* value));
// Stores a copy of the data as an extension, in place of one of the same type. A version 0
// description becomes version 1 with its four packet fields 0.
HOST_ROUTINE(0x2D000D, HostSoundDescriptionAddExtension,
             Status(SoundDescHandle description, Handle data, FourCC type));
// A copy of the data of an extension, released by the caller; 0 when there is none, which is no
// error.
HOST_ROUTINE(0x2D000E, HostSoundDescriptionExtension,
             Status(SoundDescHandle description, Handle* data, FourCC type));
// Removes an extension; 0 also when there is none.
HOST_ROUTINE(0x2D000F, HostSoundDescriptionRemoveExtension,
             Status(SoundDescHandle description, FourCC type));

// ---- Older sound converter ----

enum SoundPullFlag : u32 { kMoreSoundIsHeld = 2 };

// Opens a converter between two formats, which it reads from format, channels, sampleSize and
// sampleRate. -2004 when no 'sdec' or 'scom' component serves one of them.
HOST_ROUTINE(0x2D0010, HostSoundConversionOpen,
             Status(const SoundBufferRecord* input, const SoundBufferRecord* output,
                    SoundConverter* converter));
// Small numbers travel in the pointer itself: 'cvbr' 1, 'srcx' 1 (no more input will come: deliver
// what is held), 'optd' 0 (run the codec's options dialog). Others are addresses: 'wave' and 'evaw'
// a chain of settings for the decoder and the encoder, 'cprt' u32 output rate, 'cpct' u32 channel
// count.
HOST_ROUTINE(0x2D0011, HostSoundConversionSetSetting,
             Status(SoundConverter converter, FourCC id, void* value));
// 'optd' u16: non-zero when the codec has an options dialog; 'cmxp' u32: the largest output packet.
// -231 for an unknown id.
HOST_ROUTINE(0x2D0012, HostSoundConversionGetSetting,
             Status(SoundConverter converter, FourCC id, void* value));
// How many whole packets of input fit into a number of bytes, and the room that their output needs.
HOST_ROUTINE(0x2D0013, HostSoundConversionBufferSizes,
             Status(SoundConverter converter, u32 inputBudget, u32* inputFrames, u32* inputBytes,
                    u32* outputBytes));
// Begins the conversion, after all settings.
HOST_ROUTINE(0x2D0014, HostSoundConversionBegin, Status(SoundConverter converter));
// Converts what it is given. On a compressed side frames are packets.
HOST_ROUTINE(0x2D0015, HostSoundConversionRun,
             Status(SoundConverter converter, const void* input, u32 inputFrames, void* output,
                    u32* outputFrames, u32* outputBytes));
// Fills the output, and calls fill whenever the input is used up. When fill has nothing it returns
// what there is, and asks again at the next pull.
HOST_ROUTINE(0x2D0016, HostSoundConversionPull,
             Status(SoundConverter converter, SoundSourceFillProc fill, void* refCon, void* output,
                    u32 outputSize, u32* outputBytes, u32* outputFrames, u32* outputFlags));
// Delivers what the converter still holds.
HOST_ROUTINE(0x2D0017, HostSoundConversionFinish,
             Status(SoundConverter converter, void* output, u32* outputFrames, u32* outputBytes));
// Frees the converter; 0 does nothing.
HOST_ROUTINE(0x2D0018, HostSoundConversionClose, Status(SoundConverter converter));

// ---- Sound component chain ----

// Opens the host's mixer for an output format; flags are 0. It mixes every source that is added to
// it, and answers selectors 2 to 5 and 257 to 264.
HOST_ROUTINE_GIVEN(0x2D0019, HostSoundMixerOpen, "HostSoundOpenSource",
                   Status(const SoundBufferRecord* output, u32 flags, Instance* mixer));
// Closes the head of a chain, which closes its own source, and so on.
HOST_ROUTINE_GIVEN(0x2D001A, HostSoundChainClose, "HostSoundCloseSource", Status(Instance head));

// ---- AIFF and AIFC records ----

HOST_ROUTINE(0x2D001E, HostRuntimeCommonChunkExtToBigEndian, void(AiffCommonChunkExt* record));
HOST_ROUTINE(0x2D001F, HostRuntimeSoundDataHeaderToBigEndian, void(AiffSoundDataHeader* record));
