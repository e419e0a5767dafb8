#pragma once

#include "host/arithmetic.h"
#include "standin/drawing/pixel_maps.h"

// Drawing through a matrix, which may also turn, mirror and slant. A pixel belongs to what its
// middle comes from.

// What a region covers of a rectangle of the destination.
Region TransformRegion(const Region& region, const Matrix& matrix, const Rect& within);

// Stretches the source over a rectangle and draws that through the matrix, in all of the clip,
// which lies in what the rectangle covers.
Status TransformPixels(const PixMap& source, const Rect& rect, const Matrix& matrix,
                       const PixMap& destination, const Region& clip, i16 mode);
