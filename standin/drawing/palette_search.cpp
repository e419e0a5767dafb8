#include "standin/drawing/palette_search.h"

#include <algorithm>
#include <climits>

namespace {

constexpr int kCellSide = 32, kCellsASide = 256 / kCellSide;

int Square(int value) { return value * value; }

int Distance(Argb a, Argb b) {
  return Square(a.red - b.red) + Square(a.green - b.green) + Square(a.blue - b.blue);
}

// The distances from an entry to the nearest and the farthest colour of a cell.
struct Reach {
  int nearest = 0, farthest = 0;
};

Reach ReachOf(Argb entry, Argb inCell) {
  Reach reach;
  for (const auto channel : {&Argb::red, &Argb::green, &Argb::blue}) {
    const int low = inCell.*channel / kCellSide * kCellSide, high = low + kCellSide - 1;
    const int level = entry.*channel;
    reach.nearest += Square(level - std::clamp(level, low, high));
    reach.farthest += Square(std::max(level - low, high - level));
  }
  return reach;
}

}  // namespace

PaletteSearch::PaletteSearch(std::span<const Argb> colours)
    : colours_(colours.begin(), colours.end()), cells_(kCellsASide * kCellsASide * kCellsASide) {}

std::vector<u8> PaletteSearch::CandidatesAround(Argb colour) const {
  int bound = INT_MAX;
  for (const Argb entry : colours_) bound = std::min(bound, ReachOf(entry, colour).farthest);
  std::vector<u8> candidates;
  for (std::size_t i = 0; i < colours_.size(); ++i)
    if (ReachOf(colours_[i], colour).nearest <= bound) candidates.push_back(static_cast<u8>(i));
  return candidates;
}

u8 PaletteSearch::NearestIndex(Argb colour) {
  std::vector<u8>& candidates =
      cells_[(colour.red / kCellSide * kCellsASide + colour.green / kCellSide) * kCellsASide +
             colour.blue / kCellSide];
  if (candidates.empty()) candidates = CandidatesAround(colour);
  int best = INT_MAX;  // the distance above the index
  for (const u8 index : candidates)
    best = std::min(best, Distance(colours_[index], colour) << 8 | index);
  return static_cast<u8>(best);
}

void Ditherer::Dither(std::span<Argb> row, PaletteSearch& palette) {
  above_.swap(below_);
  std::ranges::fill(below_, Error());
  const auto corrected = [](u8 level, int error) {
    return static_cast<u8>(std::clamp(level + error / 16, 0, 255));
  };
  for (std::size_t x = 0; x < row.size(); ++x) {
    const Error owed = above_[x + 1];
    const Argb wanted{255, corrected(row[x].red, owed.red), corrected(row[x].green, owed.green),
                      corrected(row[x].blue, owed.blue)};
    const Argb got = row[x] = palette.Nearest(wanted);
    const auto passOn = [&](Error& to, int share) {
      to.red += share * (wanted.red - got.red);
      to.green += share * (wanted.green - got.green);
      to.blue += share * (wanted.blue - got.blue);
    };
    passOn(above_[x + 2], 7);
    passOn(below_[x], 3);
    passOn(below_[x + 1], 5);
    passOn(below_[x + 2], 1);
  }
}
