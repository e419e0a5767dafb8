#pragma once

#include "standin/drawing/pixel_maps.h"
#include "standin/drawing/pixel_rows.h"

// Copies between two maps, or within one, converting the format. What is enlarged shows the nearest
// pixel, what is made smaller the mean of all that lie in each place. What lies outside the
// destination's bounds or outside clip is left out; a map without pixels, as the screen has, gives
// and takes nothing. kDitherMode dithers on the way into an indexed map.
Status CopyPixels(const PixMap& source, const Rect& sourceRect, const PixMap& destination,
                  const Rect& destinationRect, const Region* clip = nullptr, i16 mode = kCopyMode);

// All of one map onto all of the other.
inline Status CopyPixels(const PixMap& source, const PixMap& destination) {
  return CopyPixels(source, source.bounds, destination, destination.bounds);
}

// The rectangle lies inside the map.
void FillPixels(const PixMap& map, const Rect& rect, Argb colour);

// Repeats the last column and row of the map's bounds over the pixels that lie behind them.
void FillExtraPixels(const PixMap& map, i32 extraWidth, i32 extraHeight);

// A copy of 32 bits in which each row is blended with those above and below it, 1 : 2 : 1, so that
// the two fields of an interlaced frame show no combs.
PixelStore BlendRows(const PixMap& map);
