#pragma once

#include "codecs/macroblocks/block_difference.h"
#include "codecs/svq3/reference_picture.h"
#include "codecs/svq3/search_tables.h"
#include "codecs/svq3/vector_prediction.h"

namespace svq3 {

// What the searches of one macroblock share.
struct SearchContext {
  const Site& site;
  const ReferencePicture& reference;
  BlockMap& map;
  int bitWeight;  // a sample's difference costs 4
  int gridBits;   // what a macroblock is charged for naming its grid
  Unrest unrest;
};

// The search for the vector of one partition on one grid, in whose steps it counts. Of equal costs
// the one tried first stays.
template <Shape Kind, Grid Step>
class PartitionSearch {
 public:
  struct Match {
    MotionVector vector;
    int difference = 0, cost = 0;
  };

  PartitionSearch(const SearchContext& context, int n)
      : context_(context),
        at_{context.site.at.x + kSize[n].x, context.site.at.y + kSize[n].y},
        source_(context.site.luma.At(kSize[n]).source),
        neighbours_(context.map, at_, kSize.width),
        predictor_(OnGrid<Step>(WithinPicture(neighbours_.Predictor()))) {}

  const Match& Best() const { return best_; }

  // Answers false when the predictor was good enough to look no further.
  bool SearchWholePels() {
    best_ = Measure(predictor_);
    if (best_.difference <= kRules.goodEnough) return false;
    const Unrest unrest = kRules.isLarge ? context_.unrest : Unrest::kCalm;
    if (unrest != Unrest::kCalm) TryLikelyVectors();
    if (unrest == Unrest::kWild) {
      TryAround(predictor_, kWideRing);
      WalkInLongSteps();
      TryAround(best_.vector, kCross);
    } else {
      WalkInShortSteps();
    }
    return true;
  }

  // Both begin with what the search on whole pels found. Their vectors are in sixths.
  void RefineToHalves(MotionVector whole, int difference) {
    best_ = Priced(OnGrid<Step>(whole), difference);
    TryAround(best_.vector, kHalfPelRing);
  }
  void RefineToThirds(MotionVector whole, int difference, MotionVector half) {
    best_ = Priced(OnGrid<Step>(whole), difference);
    for (const auto [x, y] : ThirdsAround(half)) Try({(half.x + x) / Step, (half.y + y) / Step});
  }

  // Makes the best vector that of partition n, and known to the partitions behind it.
  void Settle(int n, Motion& motion) const {
    const auto [x, y] = best_.vector;
    motion.vectors[n] = {x * Step, y * Step};
    motion.differences[n] = {x - predictor_.x, y - predictor_.y};
    context_.map.Store(at_, kSize, motion.vectors[n]);
  }

 private:
  static constexpr Partitions kSize = PartitionsOf(Kind);
  static constexpr SearchRules kRules = kSearchRules[Kind - k16x16];
  static constexpr int kNoMove = -1;

  MotionVector WithinPicture(MotionVector sixths) const {
    const int right = context_.reference.Width() - at_.x - kSize.width;
    const int below = context_.reference.Height() - at_.y - kSize.height;
    return {std::clamp(sixths.x, -kWholePel * at_.x, kWholePel * right),
            std::clamp(sixths.y, -kWholePel * at_.y, kWholePel * below)};
  }

  Match Priced(MotionVector vector, int difference) const {
    const int bits =
        SignedCodeLength(vector.x - predictor_.x) + SignedCodeLength(vector.y - predictor_.y);
    return {vector, difference, context_.bitWeight * bits + 4 * difference};
  }

  Match Measure(MotionVector vector) const {
    return Priced(vector, macroblocks::BlockDifference<kSize.width, kSize.height>(
                              source_, context_.reference.template Luma<Step>(at_, vector)));
  }

  bool Try(MotionVector vector) {
    const Match match = Measure(vector);
    if (match.cost >= best_.cost) return false;
    best_ = match;
    return true;
  }

  // Answers the direction in which the best vector moved. The directions go round; after a move,
  // those that turn from it by more than a right angle lead to where the search has been.
  int TryAround(MotionVector centre, std::span<const MotionVector> directions,
                int lastMove = kNoMove) {
    const int count = static_cast<int>(directions.size());
    int move = kNoMove;
    for (int i = 0; i < count; ++i) {
      const int turn = std::abs(i - lastMove);
      if (lastMove != kNoMove && std::min(turn, count - turn) > count / 4) continue;
      if (Try({centre.x + directions[i].x, centre.y + directions[i].y})) move = i;
    }
    return move;
  }

  int DistanceFromPredictor(MotionVector vector) const {
    return std::max(std::abs(vector.x - predictor_.x), std::abs(vector.y - predictor_.y));
  }

  void TryLikelyVectors() {
    constexpr MotionVector kStill;
    if (predictor_ != kStill && DistanceFromPredictor(kStill) < kFarthestGuess) Try(kStill);
    const auto held = [](int value, int centre) {
      return std::clamp(value, centre - kRules.hold, centre + kRules.hold);
    };
    for (const auto* block : {neighbours_.left, neighbours_.above, neighbours_.aboveRight}) {
      if (!block) continue;
      const auto [x, y] = OnGrid<Step>(WithinPicture(block->Vector()));
      const MotionVector vector{held(x, predictor_.x), held(y, predictor_.y)};
      if (vector != kStill && vector != predictor_ && vector != best_.vector) Try(vector);
    }
  }

  bool HasStrayed() const {
    const int x = at_.x + best_.vector.x, y = at_.y + best_.vector.y;
    return DistanceFromPredictor(best_.vector) >= kRules.reach || std::min(x, y) <= -15 ||
           x >= context_.reference.Width() - 1 || y >= context_.reference.Height() - 1;
  }

  // A step that strays is the last.
  void WalkInShortSteps() {
    int move = kNoMove;
    do move = TryAround(best_.vector, kCross, move);
    while (move != kNoMove && !HasStrayed());
  }

  // A step that strays is taken back.
  void WalkInLongSteps() {
    for (int move = kNoMove;;) {
      const Match before = best_;
      move = TryAround(before.vector, kDiamond, move);
      if (move != kNoMove && !HasStrayed()) continue;
      best_ = before;
      return;
    }
  }

  const SearchContext& context_;
  Position at_;
  ConstSamples source_;
  NeighbourVectors neighbours_;
  MotionVector predictor_;
  Match best_;
};

}  // namespace svq3
