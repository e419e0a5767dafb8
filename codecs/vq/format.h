#pragma once

#include "codecs/whole_blocks.h"
#include "support/types.h"

// 'cvid': a frame is one to three horizontal strips. A strip brings two codebooks, whole or as an
// update, and then its blocks of 4 x 4 pixels as entry numbers. Frames, strips and chunks all begin
// with a type byte and a 24-bit size that counts this header. Everything is big-endian.
namespace vq {

constexpr int kMostStrips = 3;
constexpr int kMostEntries = 256;
constexpr std::size_t kMostFrameBytes = 0xFFFFFF;

enum FrameType : u8 { kKeyFrame = 0, kInterFrame = 1 };

// The codebooks that a strip updates are those of its place in the frame before, but in a key frame
// those of the strip above.
enum StripType : u8 { kWholeCodebooks = 0x10, kUpdatedCodebooks = 0x11 };

enum ChunkType : u8 {
  kDetailCodebook = 0x20,
  kSmoothCodebook = 0x22,
  kCodebookUpdate = 1,  // this and the next are added to the two above
  kFourByteEntries = 4,

  kAllBlocks = 0x30,      // a flag for each block: is it a detail block?
  kChangedBlocks = 0x31,  // before that flag another one: is the block there at all?
  kSmoothBlocks = 0x32,   // no flags
};

enum class BlockKind : u8 {
  kSkipped,  // stays as it was
  kSmooth,   // one entry of the smooth codebook, drawn at twice its size
  kDetail,   // four entries of the detail codebook
};

// What an entry says of its four pixels.
enum class Coding {
  kColour,   // the luma of each, and one pair of chroma values
  kGray,     // the luma of each
  kIndexed,  // an index into the colour table for each
};

constexpr int EntryBytes(Coding coding) { return coding == Coding::kColour ? 6 : 4; }

// Four bytes and two flags for each block, and room for all headers and codebooks.
constexpr i64 LargestFrame(int width, int height) {
  const i64 blocks = i64{WholeBlocks(width)} * WholeBlocks(height);
  return blocks * 4 + (blocks >> 2) + 9396;
}

}  // namespace vq
