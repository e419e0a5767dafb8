#include "codecs/dv/encoder/segment_writer.h"

#include <algorithm>

#include "codecs/dv/encoder/run_codes.h"
#include "support/byte_order.h"

namespace dv {
namespace {

// The bits of one block. Its area takes the first of them; what is left goes wherever other blocks
// leave room in theirs.
struct BlockBits {
  // No code takes more than 16 bits for each coefficient that it covers. Bits are read and written
  // up to eight bytes at a time.
  std::array<u8, 64 * 2 + 8> bytes;
  int area;    // its size in bits
  int filled;  // how many of them are in use
  int next;    // the first bit that has no place yet
  int end;

  int Room() const { return area - filled; }
  int Homeless() const { return end - next; }
};

// Writes eight bytes with every code, of which the next one takes over those that are not full yet.
class BlockBitWriter {
 public:
  explicit BlockBitWriter(u8* to) : start_(to), to_(to) {}

  // At most 57 bits, and none set above them.
  void Put(u64 bits, int count) {
    filled_ += count;
    pending_ |= bits << (64 - filled_);
    StoreBig(to_, pending_);
    pending_ <<= filled_ & ~7;
    to_ += filled_ / 8;
    filled_ %= 8;
  }

  int BitCount() const { return static_cast<int>(to_ - start_) * 8 + filled_; }

 private:
  u8* const start_;
  u8* to_;
  u64 pending_ = 0;
  int filled_ = 0;
};

// DC has one bit more than it is coded with, and what is coded counts half levels. A block of one
// level gets a whole number of them.
int DcOf(const BlockCoding& block, bool alone) {
  const int dc = alone ? (block.dc + 2) & ~3 : block.dc;
  return std::max(0, (dc + 511) >> 1) - 255;
}

constexpr int AreaBytes(int block) { return kBlockAreas[block + 1] - kBlockAreas[block]; }

void WriteBlock(const BlockCoding& block, const QuantisedBlock& quantised, BlockBits& to) {
  std::fill_n(to.bytes.begin(), 16, u8{0});  // room that stays free is 0
  BlockBitWriter writer(to.bytes.data());
  const int dc = DcOf(block, quantised.coded == 0);
  writer.Put((dc & 0x1FF) << 3 | static_cast<int>(block.dctMode) << 2 | block.classNumber, 12);
  ForEachCoded(quantised, [&](int run, int position) {
    const int amplitude = quantised.amplitudes[position];
    writer.Put(CodeBits(run, amplitude, IsNegativeAt(block, position)), CodeLength(run, amplitude));
  });
  writer.Put(kEndOfBlock.bits, kEndOfBlock.length);
  to.end = writer.BitCount();
  to.filled = to.next = std::min(to.area, to.end);
}

void MoveBits(BlockBits& from, BlockBits& to, int count) {
  while (count > 0) {
    const int step = std::min(count, 56);
    const u64 bits = LoadBig<u64>(&from.bytes[from.next / 8]) << from.next % 8 >> (64 - step);
    u8* const target = &to.bytes[to.filled / 8];
    StoreBig(target, LoadBig<u64>(target) | bits << (64 - step - to.filled % 8));
    from.next += step;
    to.filled += step;
    count -= step;
  }
}

// Gives the bits without a place the room that is left, both in the order of the blocks.
void Distribute(std::span<BlockBits> blocks) {
  auto to = blocks.begin();
  for (BlockBits& from : blocks)
    while (from.Homeless() > 0) {
      while (to != blocks.end() && to->Room() == 0) ++to;
      if (to == blocks.end()) return;
      MoveBits(from, *to, std::min(from.Homeless(), to->Room()));
    }
}

}  // namespace

void WriteSegment(const SegmentCoding& segment, const QuantisedSegment& quantised,
                  std::span<u8, kSegmentBlocks * kBlockBytes> videoBlocks) {
  std::array<BlockBits, kSegmentBlocks * kBlocks> bits;
  for (int m = 0; m < kSegmentBlocks; ++m) {
    const std::span macroblock = std::span(bits).subspan(m * kBlocks, kBlocks);
    for (int b = 0; b < kBlocks; ++b) {
      macroblock[b].area = 8 * AreaBytes(b);
      WriteBlock(segment.macroblocks[m].blocks[b], quantised[m][b], macroblock[b]);
    }
    Distribute(macroblock);
  }
  Distribute(bits);

  for (int m = 0; m < kSegmentBlocks; ++m) {
    const auto videoBlock = videoBlocks.begin() + m * kBlockBytes;
    videoBlock[kBlockIdBytes] = segment.macroblocks[m].qno;
    for (int b = 0; b < kBlocks; ++b)
      std::copy_n(bits[m * kBlocks + b].bytes.begin(), AreaBytes(b), videoBlock + kBlockAreas[b]);
  }
}

}  // namespace dv
