#pragma once

#include <cstddef>
#include <optional>
#include <span>

#include "support/types.h"

// Where things lie in a DV frame (IEC 61834-2; SMPTE 314M for 4:1:1 in the 625-line system).
//
// A frame is a row of DIF sequences, each of 150 blocks of 80 bytes: a header, two subcode and
// three VAUX blocks, then nine times an audio block followed by fifteen video blocks. Five video
// blocks in a row make a segment, which is compressed for itself; its five macroblocks come from
// places far apart in the picture.
namespace dv {

enum class System : u8 { k525x60, k625x50 };  // lines x fields per second
enum class Sampling : u8 { k411, k420 };

struct Variant {
  System system;
  Sampling sampling;
  bool operator==(const Variant&) const = default;
};

// The variant that a codec type stands for: 'dvc ', 'dvcp' or 'dvpp'.
std::optional<Variant> VariantOf(FourCC codecType);

inline constexpr int kPictureWidth = 720;
constexpr int PictureHeight(System system) { return system == System::k625x50 ? 576 : 480; }

inline constexpr std::size_t kBlockBytes = 80;
inline constexpr std::size_t kBlockIdBytes = 3;
inline constexpr std::size_t kSequenceBytes = 150 * kBlockBytes;
inline constexpr int kAudioBlocks = 9;    // in a sequence
inline constexpr int kVideoBlocks = 135;  // in a sequence

constexpr int SequenceCount(System system) { return system == System::k625x50 ? 12 : 10; }
constexpr std::size_t FrameBytes(System system) { return SequenceCount(system) * kSequenceBytes; }

// Offsets of blocks from the start of their sequence.
inline constexpr std::size_t kHeaderBlock = 0;
constexpr std::size_t SubcodeBlock(int number) { return (1 + number) * kBlockBytes; }
constexpr std::size_t VauxBlock(int number) { return (3 + number) * kBlockBytes; }
constexpr std::size_t AudioBlock(int number) { return (6 + 16 * number) * kBlockBytes; }
constexpr std::size_t VideoBlock(int number) {
  return (7 + 16 * (number / 15) + number % 15) * kBlockBytes;
}

// Packs tell about a frame. This is the first byte of one.
enum PackType : u8 {
  kAudioSource = 0x50,
  kAudioControl = 0x51,
  kVideoSource = 0x60,
  kVideoControl = 0x61,
  kRecordingDate = 0x62,
  kRecordingTime = 0x63,
};
inline constexpr std::size_t kPackBytes = 5;
inline constexpr u8 kFiftyFields = 0x20;  // in byte 3 of both source packs

// The VAUX source pack of a sequence. The source control pack (shape, interlace) stands behind it.
constexpr std::size_t VauxSourcePack(int sequence) {
  return sequence % 2 == 1 ? VauxBlock(0) + kBlockIdBytes
                           : VauxBlock(2) + kBlockIdBytes + 9 * kPackBytes;
}

enum class Section : u8 { kHeader, kSubcode, kVaux, kAudio, kVideo };

// Writes the three identification bytes of a block. The arbitrary bits are 15 in header and subcode
// blocks and the frame counter (0 to 11) in the others.
void WriteBlockId(std::span<u8> block, Section section, int arbitrary, int sequence, int number);

inline constexpr int kSegmentBlocks = 5;
inline constexpr int kSegments = kVideoBlocks / kSegmentBlocks;  // in a sequence

// The blocks of a macroblock, four luma blocks first, and where their areas begin and end in its
// video block.
inline constexpr int kLumaBlocks = 4;
inline constexpr int kCrBlock = 4;
inline constexpr int kCbBlock = 5;
inline constexpr int kBlocks = 6;
inline constexpr u8 kBlockAreas[kBlocks + 1] = {4, 18, 32, 46, 60, 70, 80};

// The order in which the segments of a sequence are coded: those with the top, the middle and the
// bottom macroblock rows of the 4:2:0 superblocks, nine each. Segment s holds video blocks 5s to
// 5s + 4.
inline constexpr u8 kSegmentOrder[kSegments] = {0, 5, 6, 11, 12, 17, 18, 23, 24,  //
                                                1, 4, 7, 10, 13, 16, 19, 22, 25,  //
                                                2, 3, 8, 9,  14, 15, 20, 21, 26};

// The top left sample of a macroblock in the picture. A 4:2:0 macroblock is 16 x 16 samples, a
// 4:1:1 one 32 x 8; where that would cross the right edge it is folded into 16 x 16, with its
// luma blocks 2 and 3 below 0 and 1.
struct MacroblockPlace {
  u16 x, y;
  bool folded;
};

MacroblockPlace PlaceOfMacroblock(Variant variant, int sequence, int videoBlock);

// Sound samples are spread over all audio blocks of one half of the frame's sequences; the other
// half holds the other channel (or pair of channels) at the same places, half a frame further on.
// Sample t lies in the block at AudioPlaces()[t % size], as value number t / size.
std::span<const u32> AudioPlaces(System system);

}  // namespace dv
