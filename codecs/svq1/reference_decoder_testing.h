#pragma once

#include "codecs/reference_decoding_testing.h"

// A decoder of SVQ1 that accounts for every bit, to prove the compressor with.
namespace reference::svq1 {

// What the decoder shares with the compressor; all other tables are its own.
struct SharedTables {
  // From level 3 down to 0: 96 intra vectors, then 96 inter vectors, of 8 << level samples each.
  std::span<const i8> codebooks;
  Codes<int> intraMeans, interMeans;
};

enum class FrameType { kKey, kPredicted, kDroppable };
enum class BlockType { kOneVector, kFourVectors, kIntra, kSkipped };

struct Macroblock {
  BlockType type = BlockType::kIntra;
  std::array<Vector, 4> vectors;  // of the quadrants, in half pels
  int bits = 0;
};

struct Picture {
  int frameCode = 0, temporalReference = 0;
  FrameType type = FrameType::kKey;
  int sequenceWord = -1;  // key frames of codes 80 and 96
  std::string text;       // key frames of codes 64 and 96
  int width = 0, height = 0;
  bool packetChecksum = false, planeChecksum = false;  // they were there, and right
  int hint = 0;
  std::array<std::vector<Macroblock>, 3> macroblocks;
  std::array<std::array<int, 8>, 6> nodes{};  // how many were coded, by level and by stage count
  Planes planes;                              // in whole macroblocks
};

u16 Crc(std::span<const u8> bytes, u16 crc = 0);

class Decoder {
 public:
  explicit Decoder(SharedTables tables) : tables_(std::move(tables)) {}

  // Throws Refused.
  const Picture& Decode(std::span<const u8> data);

 private:
  SharedTables tables_;
  Picture shown_, reference_;
};

}  // namespace reference::svq1
