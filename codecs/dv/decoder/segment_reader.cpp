#include "codecs/dv/decoder/segment_reader.h"

#include <algorithm>

#include "codecs/dv/decoder/code_lookup.h"
#include "codecs/dv/decoder/inverse_weights.h"
#include "support/byte_order.h"

namespace dv {
namespace {

// Bits [position, end) of bytes that another 8 follow.
struct BitRange {
  const u8* bytes;
  u32 position;
  u32 end;

  // The next bits from the top down; at least kWindowBits of them.
  u64 Window() const { return LoadBig<u64>(bytes + position / 8) << position % 8; }
};
constexpr u32 kWindowBits = 57;

// Bits left over behind the ends of blocks, joined.
class SpareBits {
 public:
  void Append(BitRange from) {
    while (from.position < from.end) {
      const u32 count = std::min(from.end - from.position, kWindowBits);
      u8* const to = bytes_ + range_.end / 8;
      const u64 kept = LoadBig<u64>(to) & ~(~u64{0} >> range_.end % 8);
      StoreBig(to, kept | from.Window() >> range_.end % 8);
      range_.end += count;
      from.position += count;
    }
  }

  BitRange& Range() { return range_; }

  void Clear() { range_.position = range_.end = kFirst; }

 private:
  // Leaves room before the first bit, for the beginning of the code that goes on there.
  static constexpr u32 kFirst = kLongestCode;

  u8 bytes_[kSegmentBytes + sizeof(u64)] = {};
  BitRange range_{bytes_, kFirst, kFirst};
};

struct Scaling {
  u8 rasterIndex;
  u16 weight;
};

// By DctMode and scan position.
constexpr auto kScaling = [] {
  std::array<std::array<Scaling, 64>, 2> scaling{};
  for (int mode = 0; mode < 2; ++mode)
    for (int position = 0; position < 64; ++position) {
      const u8 rasterIndex = kScan[mode][position];
      scaling[mode][position] = {rasterIndex, kInverseWeights[mode][rasterIndex]};
    }
  return scaling;
}();

// By quantisation pattern and scan position: how far down a weighted amplitude is shifted.
constexpr auto kShifts = [] {
  std::array<std::array<u8, 64>, kQuantPatterns> shifts{};
  for (int pattern = 0; pattern < kQuantPatterns; ++pattern)
    for (int position = 1; position < 64; ++position)
      shifts[pattern][position] = 8 - kQuantShifts[pattern][AreaOf(position)];
  return shifts;
}();

// Reads the codes of one block, which may go on in the spare bits of others.
class BlockReader {
 public:
  // The block's own area begins with the DC (9 bits), the DCT mode (1) and the class (2).
  void Begin(DecodedBlock& block, BitRange area, int qno) {
    const u16 header = LoadBig<u16>(area.bytes + area.position / 8);
    block.values[0] = static_cast<i16>((static_cast<i16>(header) >> 7) * 32);
    block.mode = static_cast<DctMode>(header >> 6 & 1);
    block.next = 1;
    block_ = &block;
    shifts_ = kShifts[kQuantPattern[header >> 4 & 3][qno]].data();
    area_ = area;
    area_.position += 12;
  }

  void ReadOwnArea(int lastWanted) { Read(area_, area_.Window(), lastWanted); }

  void ReadSpare(BitRange& spare) {
    const u64 window = pending_ | spare.Window() >> pendingCount_;
    spare.position -= pendingCount_;
    Read(spare, window, 63);
  }

  bool Unfinished() const { return unfinished_; }
  BitRange RestOfArea() const { return area_; }

 private:
  // Reads until the block ends, or until less than a code is left, which is then kept as pending.
  void Read(BitRange& from, u64 window, int lastWanted) {
    const Scaling* const scaling = kScaling[static_cast<int>(block_->mode)].data();
    const u8* const shifts = shifts_;
    i16* const values = block_->values;
    int next = block_->next;
    u32 position = from.position;
    u32 refillAt = position + kWindowBits - kLongestCode;
    for (;;) {
      if (position > refillAt) {
        window = BitRange{from.bytes, position, from.end}.Window();
        refillAt = position + kWindowBits - kLongestCode;
      }
      const Step step = ReadCode(window);
      unfinished_ = step.length > from.end - position;
      if (unfinished_) {
        pendingCount_ = from.end - position;
        pending_ = window & ~(~u64{0} >> pendingCount_);
        position = from.end;
        break;
      }
      position += step.length;
      window <<= step.length;
      const int at = next + step.run;
      if (at > lastWanted) break;
      const int weighted = step.amplitude * scaling[at].weight >> shifts[at];
      values[scaling[at].rasterIndex] = static_cast<i16>((weighted + 1) >> 1);
      next = at + 1;
    }
    from.position = position;
    block_->next = static_cast<u8>(next);
  }

  DecodedBlock* block_;
  const u8* shifts_;
  BitRange area_;
  bool unfinished_;
  u32 pendingCount_;
  u64 pending_;
};

using MacroblockReaders = std::array<BlockReader, kBlocks>;

// Blocks that did not fit their own area go on in what others left over: first those of the same
// macroblock, then those of the whole segment.
void ReadSpareBits(std::span<MacroblockReaders> macroblocks) {
  SpareBits ofSegment, ofMacroblock;
  for (MacroblockReaders& readers : macroblocks) {
    ofMacroblock.Clear();
    for (const BlockReader& reader : readers)
      if (!reader.Unfinished()) ofMacroblock.Append(reader.RestOfArea());
    for (BlockReader& reader : readers)
      if (reader.Unfinished()) reader.ReadSpare(ofMacroblock.Range());
    ofSegment.Append(ofMacroblock.Range());
  }
  for (MacroblockReaders& readers : macroblocks)
    for (BlockReader& reader : readers)
      if (reader.Unfinished()) reader.ReadSpare(ofSegment.Range());
}

// The last scan positions that a picture of half the size needs, by DctMode.
constexpr int kLastLowest[2] = {5, 11};

}  // namespace

void ReadSegment(std::span<const u8, kSegmentBytes> bytes, PictureSize size,
                 DecodedSegment& segment) {
  segment = {};
  u8 readable[kSegmentBytes + sizeof(u64)] = {};
  std::ranges::copy(bytes, readable);

  std::array<MacroblockReaders, kSegmentBlocks> readers;
  bool unfinished = false;
  int statusBits = 0;
  for (int m = 0; m < kSegmentBlocks; ++m) {
    const u8* const block = readable + m * kBlockBytes;
    const int status = block[kBlockIdBytes];
    statusBits |= status;
    for (int b = 0; b < kBlocks; ++b) {
      BlockReader& reader = readers[m][b];
      DecodedBlock& to = segment.macroblocks[m][b];
      reader.Begin(to, {block, 8u * kBlockAreas[b], 8u * kBlockAreas[b + 1]}, status & 15);
      reader.ReadOwnArea(size == PictureSize::kHalf ? kLastLowest[static_cast<int>(to.mode)] : 63);
      unfinished |= reader.Unfinished();
    }
  }
  // These status bits say that a video block was replaced after an error: its spare bits no longer
  // belong to the others.
  constexpr int kConcealed = 0x90;
  if (size != PictureSize::kHalf && unfinished && !(statusBits & kConcealed))
    ReadSpareBits(readers);
}

}  // namespace dv
