#include "codecs/svq3/level_choice.h"

#include <cstdlib>

#include "codecs/svq3/level_tables.h"

namespace svq3 {
namespace {

// An exact level is a magnitude with 20 bits behind the point.
constexpr int kPoint = 20;
constexpr i32 kOne = 1 << kPoint;
constexpr i32 kDoubtfulRounding = 471859;  // 0.45: from .55 on, the next level is considered
constexpr int kMostDoubts = 3;

constexpr int kFirstWholeScanQuantiser = 24;  // finer intra blocks are sent in two halves
constexpr int kErrorWeight = 12, kHalfBlockErrorWeight = 14, kBitWeight = 64;

constexpr i32 RoundingOf(Quantiser quantiser) { return kOne / (quantiser.inKeyPicture ? 3 : 6); }

// The coefficients of a scan that may get a level.
struct Levels {
  int count = 0;
  int place[16];  // in the scan
  i32 exact[16];
  int level[16];
};

// The cheapest ways through a scan so far. What the rest costs depends only on where the last level
// stands, so of all ways that end alike one is kept, and only a doubt between 0 and 1 adds a way.
// A way's key is its cost, with the doubts that it decided upward in the lowest bits: of equal
// costs the lowest combination wins.
class Ways {
 public:
  Ways(const LevelCodes& codes, int errorWeight) : codes_(codes), errorWeight_(errorWeight) {}

  // The key of the best way that goes on with this level. Its error is
  // 64 ((level - exact)^2 - exact^2), which makes a level of 0 free.
  i32 With(int place, i32 exact, int level) const {
    const auto keyOf = [&](const Way& way) {
      return way.key + (kBitWeight * codes_.RoughBits(place - way.next, level) << kMostDoubts);
    };
    i32 key = keyOf(ways_[0]);
    for (int i = 1; i < count_; ++i) key = std::min(key, keyOf(ways_[i]));
    return key + ((64 * level - (exact >> (kPoint - 7))) * level * errorWeight_ << kMostDoubts);
  }

  void Branch(int place, i32 key) { ways_[count_++] = {key, place + 1}; }
  void Join(int place, i32 key) {
    count_ = 0;
    Branch(place, key);
  }

  i32 Best() const { return std::min_element(ways_, ways_ + count_)->key; }

 private:
  struct Way {
    i32 key;
    int next;  // the place behind its last level

    bool operator<(const Way& other) const { return key < other.key; }
  };

  const LevelCodes& codes_;
  int errorWeight_;
  Way ways_[kMostDoubts + 1] = {};
  int count_ = 1;
};

// Drops all levels unless they gain more than they cost.
void WeighLevels(Levels& levels, const LevelCodes& codes, int errorWeight, i32 rounding) {
  Ways ways(codes, errorWeight);
  int doubtful[kMostDoubts], doubts = 0;
  for (int i = 0; i < levels.count; ++i) {
    const int place = levels.place[i];
    const i32 exact = levels.exact[i];
    const bool open = doubts < kMostDoubts;
    const int level = levels.level[i] = (exact + (open ? 0 : rounding)) >> kPoint;
    if (open && (exact + kDoubtfulRounding) >> kPoint != level) {
      const i32 upward = ways.With(place, exact, level + 1) + (1 << doubts);
      doubtful[doubts++] = i;
      if (level == 0)
        ways.Branch(place, upward);
      else
        ways.Join(place, std::min(upward, ways.With(place, exact, level)));
    } else if (level != 0) {
      ways.Join(place, ways.With(place, exact, level));
    }
  }
  const i32 best = ways.Best();
  if (best > 0) levels.count = 0;
  for (int i = 0; i < doubts; ++i) levels.level[doubtful[i]] += best >> i & 1;
}

// Quantises one block, a scan at a time.
class BlockQuantiser {
 public:
  BlockQuantiser(Coefficients& block, Quantiser quantiser, CodeList& codes)
      : given_(block), block_(block), quantiser_(quantiser), codes_(codes) {
    const i32 scale = kQuantiserScales[quantiser.number];
    for (int i = 0; i < 16; ++i) exact_[i] = std::abs(given_[i]) * scale;
    block = {};
  }

  template <std::size_t Count>
  bool Round(const std::array<u8, Count>& scan, const LevelCodes& codes) {
    const i32 rounding = RoundingOf(quantiser_);
    Levels levels;
    Collect(scan, rounding, levels);
    for (int i = 0; i < levels.count; ++i) levels.level[i] = (levels.exact[i] + rounding) >> kPoint;
    return Send(levels, scan, codes);
  }

  template <std::size_t Count>
  bool Weigh(const std::array<u8, Count>& scan, const LevelCodes& codes, int errorWeight) {
    Levels levels;
    Collect(scan, kDoubtfulRounding, levels);
    if (levels.count > 0) WeighLevels(levels, codes, errorWeight, RoundingOf(quantiser_));
    return Send(levels, scan, codes);
  }

  int Worth() const { return worth_; }

 private:
  template <std::size_t Count>
  void Collect(const std::array<u8, Count>& scan, i32 rounding, Levels& levels) const {
    // Most blocks of a predicted picture end here.
    i32 all = 0;
    for (const i32 exact : exact_) all |= exact + rounding;
    if (all < kOne) return;

    int count = 0;
#pragma GCC unroll 16
    for (std::size_t place = 0; place < Count; ++place) {
      const i32 exact = exact_[scan[place]];
      levels.place[count] = static_cast<int>(place);
      levels.exact[count] = exact;
      count += exact >= kOne - rounding;
    }
    levels.count = count;
  }

  bool Send(const Levels& levels, std::span<const u8> scan, const LevelCodes& codes) {
    const i32 scale = kLevelScales[quantiser_.number];
    int next = 0;
    for (int i = 0; i < levels.count; ++i) {
      const int level = levels.level[i], place = levels.place[i], run = place - next;
      if (level == 0) continue;
      const int negative = given_[scan[place]] < 0;
      codes_.Add(codes.Number(run, level) + negative);
      block_[scan[place]] = level * (1 - 2 * negative) * scale;
      worth_ += level > 1 ? kWorthOfMore : kWorthOfOne[run];
      next = place + 1;
    }
    codes_.Add(kEndOfBlock);
    return next > 0;
  }

  const Coefficients given_;
  Coefficients exact_;
  Coefficients& block_;
  Quantiser quantiser_;
  CodeList& codes_;
  int worth_ = 0;
};

}  // namespace

[[gnu::flatten]] bool QuantiseIntraBlock(Coefficients& block, Quantiser quantiser,
                                         CodeList& codes) {
  BlockQuantiser scans(block, quantiser, codes);
  if (quantiser.number >= kFirstWholeScanQuantiser)
    return scans.Weigh(kZigzagScan, kBlockCodes, kErrorWeight);
  const bool first = scans.Weigh(kFirstHalfScan, kHalfBlockCodes, kHalfBlockErrorWeight);
  return scans.Weigh(kSecondHalfScan, kHalfBlockCodes, kHalfBlockErrorWeight) || first;
}

[[gnu::flatten]] bool QuantiseInterBlock(Coefficients& block, Quantiser quantiser, CodeList& codes,
                                         int& worth) {
  BlockQuantiser scans(block, quantiser, codes);
  const bool any = scans.Weigh(kZigzagScan, kBlockCodes, kErrorWeight);
  worth += scans.Worth();
  return any;
}

[[gnu::flatten]] bool QuantiseLumaDc(Coefficients& block, Quantiser quantiser, CodeList& codes) {
  return BlockQuantiser(block, quantiser, codes).Round(kZigzagScan, kBlockCodes);
}

[[gnu::flatten]] bool QuantiseChromaDc(Coefficients& block, Quantiser quantiser, CodeList& codes) {
  return BlockQuantiser(block, quantiser, codes).Round(kChromaDcScan, kChromaDcCodes);
}

[[gnu::flatten]] bool QuantiseAc(Coefficients& block, Quantiser quantiser, CodeList& codes) {
  block[0] = 0;
  return BlockQuantiser(block, quantiser, codes).Round(kAcScan, kBlockCodes);
}

}  // namespace svq3
