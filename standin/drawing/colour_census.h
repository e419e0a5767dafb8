#pragma once

#include <array>
#include <unordered_map>

#include "standin/drawing/pixel_maps.h"
#include "standin/drawing/pixel_rows.h"

// Counts the colours of any number of pictures in bounded memory, and finds the palette for them.
// Each colour has a cell of its own until there are too many; then the cells grow. A picture that
// is added again and again, as a film holds it, is counted once for all.
class ColourCensus {
 public:
  struct Cell {
    u64 pixels = 0;
    std::array<u64, 3> sums = {};  // of red, green and blue

    Cell& operator+=(const Cell& other);
  };

  Status Add(const PixMap& map);

  // At most that many colours; all of them exactly when there are no more. It cuts the group of
  // colours that is spread widest in two, again and again (after Heckbert, 1982).
  Palette Best(std::size_t colours);

 private:
  void CountPicture();
  void Count(Argb colour, u64 pixels);
  void WidenCells();

  u32 mask_ = 0xFFFFFF;  // the bits of 0xRRGGBB that choose a cell
  std::unordered_map<u32, Cell> cells_;
  std::vector<Argb> picture_, added_;
  u64 times_ = 0;  // that the picture was added, but is not counted yet
};
