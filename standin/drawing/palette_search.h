#pragma once

#include <array>
#include <span>
#include <vector>

#include "standin/drawing/pixel_rows.h"

// Finds the entry of a palette that comes nearest to a colour, the first of equally near ones. The
// colour cube is cut into blocks and these into cells, and each learns at its first use which few
// entries can win in it. Where these are many, as in a palette of one tone, it learns the answer
// for each colour.
class PaletteSearch {
 public:
  explicit PaletteSearch(std::span<const Argb> colours);  // 1 to 256 of them

  u8 NearestIndex(Argb colour);
  Argb Nearest(Argb colour) { return colours_[NearestIndex(colour)]; }

 private:
  using Candidates = std::vector<u8>;  // none before the first use
  static constexpr std::size_t kPlaces = 1024;

  static std::size_t PlaceOf(Argb colour);
  Candidates CandidatesAround(Argb colour, int side, const Candidates& among) const;
  void LearnCellOf(Argb colour);
  u8 NearestAmong(const Candidates& candidates, Argb colour) const;
  u8 NearestInCrowd(const Candidates& candidates, Argb colour);

  Palette colours_;
  Candidates all_;
  std::vector<Candidates> blocks_, cells_;
  std::vector<std::vector<u16>> crowds_;  // by cell, then by colour: one more than the index, or 0
  std::array<u8, kPlaces> ownColours_{};  // a dithered picture has no others
};

// Makes rows of a picture, from the top, of a palette's colours alone. What a pixel loses by that
// goes to its neighbours to the right and below (Floyd and Steinberg, 1976).
class Ditherer {
 public:
  explicit Ditherer(std::size_t width) : above_(width + 2), below_(width + 2) {}

  void Dither(std::span<Argb> row, PaletteSearch& palette);

 private:
  struct Error {  // in sixteenths
    int red = 0, green = 0, blue = 0;
  };

  std::vector<Error> above_, below_;  // with one more at each end
};
