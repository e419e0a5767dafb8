#pragma once

#include "standin/drawing/pixel_rows.h"

// The standard table of a depth: 1, 2, 4 and 8, or 33 to 40 for grays. Entry 0 is white, the last
// one black. Empty for other depths.
Palette StandardPalette(i16 depth);

// A new handle with a table's colours, null without memory.
ColourTable NewColourTable(const Palette& palette, u32 seed);
ColourTable NewStandardTable(i16 depth);
ColourTable CopyColourTable(ColourTable table);
u32 NewColourSeed();

// As many colours as the table has.
Palette PaletteOf(ColourTable table);
// The 256 colours of a map's pixels. Those that it does not have repeat the last one, so that none
// of them is the first that comes nearest to a colour. Empty for a map that is not indexed.
Palette PaletteOf(const PixMap& map);

// Makes the colour lookup object for the LookupTarget, or brings the one in *object up to date.
Status MakeColourLookup(ColourLookup* object);

// While one of these lives, colour lookup objects are made for its map.
class LookupTarget {
 public:
  explicit LookupTarget(const PixMap& map);
  ~LookupTarget();
  LookupTarget(const LookupTarget&) = delete;
  LookupTarget& operator=(const LookupTarget&) = delete;

 private:
  const PixMap* outer_;
};
