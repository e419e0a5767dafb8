/*
 * Finds nearest palette colours and dithers rows with them. A search first looks for the exact
 * colour in a hash table, then among the candidates of the colour's cell, which are learned from
 * those of its block. Searching fills these tables, so it changes the object even though the
 * answers stay the same. The Ditherer asks for one colour per pixel and spreads what that colour
 * missed.
 */
#include "standin/drawing/palette_search.h"

#include <algorithm>
#include <climits>
#include <numeric>
#include <ranges>

namespace {

// There are 8 * 8 * 8 = 512 blocks and 16 * 16 * 16 = 4096 cells. The cell side must divide the
// block side: a cell that reached into two blocks could miss candidates.
constexpr int kBlockSide = 32, kCellSide = 16;
constexpr std::size_t kCrowd = 24;  // candidates

// Which of the cubes of one size a colour lies in, and how many there are.
int CubeOf(Argb colour, int side) {
  const int aSide = 256 / side;
  return (colour.red / side * aSide + colour.green / side) * aSide + colour.blue / side;
}
int CubeCount(int side) { return CubeOf({255, 255, 255, 255}, side) + 1; }

int Square(int value) { return value * value; }

int Distance(Argb a, Argb b) {
  return Square(a.red - b.red) + Square(a.green - b.green) + Square(a.blue - b.blue);
}

// The distances from an entry to the nearest and the farthest colour of a cube.
struct Reach {
  int nearest = 0, farthest = 0;
};

Reach ReachOf(Argb entry, Argb inCube, int side) {
  Reach reach;
  for (const auto channel : {&Argb::red, &Argb::green, &Argb::blue}) {
    const int low = inCube.*channel / side * side, high = low + side - 1;
    const int level = entry.*channel;
    reach.nearest += Square(level - std::clamp(level, low, high));
    reach.farthest += Square(std::max(level - low, high - level));
  }
  return reach;
}

}  // namespace

// Spreads the colours of a palette, also those of even steps.
std::size_t PaletteSearch::PlaceOf(Argb colour) {
  return (colour.red + 7 * colour.green + 49 * colour.blue) % kPlaces;
}

PaletteSearch::PaletteSearch(std::span<const Argb> colours)
    : colours_(colours.begin(), colours.end()),
      all_(colours.size()),
      blocks_(CubeCount(kBlockSide)),
      cells_(CubeCount(kCellSide)) {
  std::iota(all_.begin(), all_.end(), u8{0});
  // Going backwards lets the lowest index win a shared place. Unused places hold 0, so a hit
  // counts only after the colours are compared.
  for (const u8 index : std::views::reverse(all_)) ownColours_[PlaceOf(colours_[index])] = index;
}

auto PaletteSearch::CandidatesAround(Argb colour, int side, const Candidates& among) const
    -> Candidates {
  // Some entry is within the bound of every colour in the cube, so one whose nearest distance is
  // greater can never win. Equal ones stay, since the lower index decides a tie. The entry that
  // sets the bound always passes, so an empty list can mean "not learned yet".
  int bound = INT_MAX;
  for (const u8 index : among)
    bound = std::min(bound, ReachOf(colours_[index], colour, side).farthest);
  Candidates candidates;
  for (const u8 index : among)
    if (ReachOf(colours_[index], colour, side).nearest <= bound) candidates.push_back(index);
  return candidates;
}

// Not inlined, since it is rare in the loops that search.
[[gnu::noinline]] void PaletteSearch::LearnCellOf(Argb colour) {
  Candidates& inBlock = blocks_[CubeOf(colour, kBlockSide)];
  if (inBlock.empty()) inBlock = CandidatesAround(colour, kBlockSide, all_);
  cells_[CubeOf(colour, kCellSide)] = CandidatesAround(colour, kCellSide, inBlock);
}

u8 PaletteSearch::NearestIndex(Argb colour) {
  const u8 own = ownColours_[PlaceOf(colour)];
  if (colours_[own] == colour) return own;

  const Candidates& candidates = cells_[CubeOf(colour, kCellSide)];
  // The reference stays good, because learning assigns to the cell in place and does not resize
  // the vector.
  if (candidates.empty()) LearnCellOf(colour);
  return candidates.size() < kCrowd ? NearestAmong(candidates, colour)
                                    : NearestInCrowd(candidates, colour);
}

u8 PaletteSearch::NearestAmong(const Candidates& candidates, Argb colour) const {
  int best = INT_MAX;  // the distance above the index
  for (const u8 index : candidates)
    best = std::min(best, Distance(colours_[index], colour) << 8 | index);
  return static_cast<u8>(best);
}

u8 PaletteSearch::NearestInCrowd(const Candidates& candidates, Argb colour) {
  crowds_.resize(cells_.size());
  std::vector<u16>& answers = crowds_[CubeOf(colour, kCellSide)];
  answers.resize(kCellSide * kCellSide * kCellSide);
  const auto within = [](u8 level) { return level % kCellSide; };
  u16& answer = answers[(within(colour.red) * kCellSide + within(colour.green)) * kCellSide +
                        within(colour.blue)];
  if (answer == 0) answer = static_cast<u16>(NearestAmong(candidates, colour) + 1);
  return static_cast<u8>(answer - 1);
}

void Ditherer::Dither(std::span<Argb> row, PaletteSearch& palette) {
  // What the last row passed down is now owed to this one, so rows must come in order and be no
  // longer than the width given at construction.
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
    // The shares add up to 16, so nothing is lost but by rounding and clamping. This one goes to
    // the next pixel of the same row, the others to the row below.
    passOn(above_[x + 2], 7);
    passOn(below_[x], 3);
    passOn(below_[x + 1], 5);
    passOn(below_[x + 2], 1);
  }
}
