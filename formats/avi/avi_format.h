#pragma once

#include <vector>

#include "codecs/pixels/format.h"

// An AVI 1.0 file, all numbers little-endian:
//
//   'RIFF' 'AVI '
//     'LIST' 'hdrl'   'avih', and for each stream a 'LIST' 'strl' of 'strh' and 'strf'
//     'LIST' 'movi'   a chunk for each frame, and behind it one with the sound of its time
//     'idx1'          code, flags, offset and size of each of these chunks
//
// A chunk is a code, a size and data, which a zero byte that is not counted makes even.
namespace avi {

constexpr u32 kChunkHeaderBytes = 8, kIndexEntryBytes = 16;

constexpr FourCC kCompressedFrameChunk = '00dc', kPlainFrameChunk = '00db';
constexpr FourCC kSoundChunk = '01wb', kSoundOnlyChunk = '00wb';

enum IndexFlag : u32 { kWholeChunk = 0x02, kKeyFrame = 0x10 };

struct VideoStream {
  FourCC codec = 0;  // as the host names it
  i16 width = 0, height = 0;
  i16 depth = 0;  // 33 to 40 = gray of depth - 32
  std::vector<pixels::Colour> colours = {};
  u32 frameMicroseconds = 0;
  u32 frames = 0;

  u16 BitCount() const {
    return static_cast<u16>(depth == 0 ? 24 : depth > 32 ? depth - 32 : depth);
  }
};

struct SoundStream {
  std::vector<u8> format = {};  // a WAVE format record with its extra data
  u32 sampleRate = 0;
  u32 blockBytes = 0, blockFrames = 1;
  u64 frames = 0;
};

}  // namespace avi
