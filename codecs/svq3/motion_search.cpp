#include "codecs/svq3/motion_search.h"

namespace svq3 {
namespace {

// Tries shape after shape and keeps the cheapest. One grid holds for a whole macroblock, so each
// shape is searched in passes, a grid at a time.
class ShapeSearch {
 public:
  ShapeSearch(const SearchContext& context, int intraCost, Motion& best)
      : context_(context), best_(best), cost_(intraCost) {}

  bool Found() const { return found_; }

  void Fast() {
    if (!BeginWithOnePiece()) return;
    // The half pels are not charged for the macroblock's type.
    Keep(half_, HalfPass<k16x16>() - TypeCost(k16x16));
  }

  void Quadrants() {
    if (!BeginWithOnePiece()) return;
    Refine<k16x16>();
    if (found_) Try<k8x8>();
  }

  // Smaller shapes are tried for as long as they gain.
  void AllShapes() {
    if (!BeginWithOnePiece()) return;
    Refine<k16x16>();
    if (!TryBoth<k8x16, k16x8>() || !Try<k8x8>()) return;
    if (TryBoth<k4x8, k8x4>()) Try<k4x4>();
  }

 private:
  int TypeCost(Shape shape) const {
    return context_.bitWeight * (CodeLength(shape) + context_.gridBits);
  }

  template <Shape Kind, Grid Step, class Search>
  [[gnu::flatten]] int Pass(Motion& motion, Search search) {
    motion.shape = Kind;
    motion.grid = Step;
    int cost = TypeCost(Kind);
    for (int n = 0; n < PartitionsOf(Kind).Count(); ++n) {
      PartitionSearch<Kind, Step> partition(context_, n);
      search(partition, n);
      partition.Settle(n, motion);
      cost += partition.Best().cost;
    }
    return cost;
  }

  template <Shape Kind>
  int WholePass() {
    return Pass<Kind, kWholePel>(whole_, [&](auto& partition, int n) {
      searched_ = partition.SearchWholePels();
      differences_[n] = partition.Best().difference;
    });
  }
  template <Shape Kind>
  int HalfPass() {
    return Pass<Kind, kHalfPel>(half_, [&](auto& partition, int n) {
      partition.RefineToHalves(whole_.vectors[n], differences_[n]);
    });
  }
  template <Shape Kind>
  int ThirdPass() {
    return Pass<Kind, kThirdPel>(third_, [&](auto& partition, int n) {
      partition.RefineToThirds(whole_.vectors[n], differences_[n], half_.vectors[n]);
    });
  }

  void Keep(const Motion& motion, int cost) {
    // Only motion in one piece wins a tie, and only against intra coding.
    const bool winsTie = motion.shape == k16x16 && !found_;
    if (cost > cost_ || (cost == cost_ && !winsTie)) return;
    best_ = motion;
    cost_ = cost;
    found_ = true;
  }

  // Answers false when the predictor alone is good enough, which ends the search.
  bool BeginWithOnePiece() {
    onePieceCost_ = WholePass<k16x16>();
    Keep(whole_, searched_ ? onePieceCost_ : 0);
    return searched_;
  }

  template <Shape Kind>
  void Refine() {
    Keep(half_, HalfPass<Kind>());
    if constexpr (kSearchRules[Kind - k16x16].isLarge)
      if (context_.reference.HasThirds()) Keep(third_, ThirdPass<Kind>());
  }

  // Answers whether the shape is the best so far. A large one is refined only if on whole pels it
  // is about as good as one piece.
  template <Shape Kind>
  bool Try() {
    const int cost = WholePass<Kind>();
    Keep(whole_, cost);
    if (!kSearchRules[Kind - k16x16].isLarge || cost <= onePieceCost_ + 2 * context_.bitWeight)
      Refine<Kind>();
    return found_ && best_.shape == Kind;
  }

  template <Shape First, Shape Second>
  bool TryBoth() {
    const bool first = Try<First>();
    return Try<Second>() || first;
  }

  const SearchContext& context_;
  Motion& best_;
  int cost_;
  bool found_ = false;
  int onePieceCost_ = 0;  // on whole pels

  // Of the last pass on each grid.
  Motion whole_, half_, third_;
  std::array<int, 16> differences_;  // on whole pels
  bool searched_ = false;            // its last partition did not keep to the predictor at once
};

}  // namespace

bool ChooseMotion(const SearchContext& context, SearchMode mode, int intraCost, Motion& motion) {
  ShapeSearch search(context, intraCost, motion);
  if (mode == SearchMode::kFast)
    search.Fast();
  else if (mode == SearchMode::kQuadrants)
    search.Quadrants();
  else
    search.AllShapes();
  if (!search.Found()) return false;

  const Partitions partitions = PartitionsOf(motion.shape);
  const Position corner = context.site.at;
  for (int n = 0; n < partitions.Count(); ++n)
    context.map.Store({corner.x + partitions[n].x, corner.y + partitions[n].y}, partitions,
                      motion.vectors[n]);
  return true;
}

}  // namespace svq3
