#pragma once

#include <optional>

#include "codecs/frame_data.h"
#include "codecs/pixels/mask.h"
#include "codecs/raw/deep_scaler.h"
#include "codecs/raw/format.h"

namespace raw {

// A frame's rows, read from the top down.
struct DeepRows {
  FrameData data;  // at the row with this number:
  i32 number;
};

// Draws a picture with 16 bits a sample into a destination, band by band. A plain value that is
// kept from band to band: reading goes on where the band before left it.
struct DeepBand {
  Picture picture;
  DeepRows rows;

  // The destination. Its rows count from the top of the whole picture, not of the band.
  u8* base;  // first pixel of firstRow
  std::ptrdiff_t rowBytes;
  FourCC format;
  i32 width;
  i32 firstRow, endRow;  // the rows of this band, the end excluded
  i32 rowLimit;          // where the destination ends; the frame's first band settles it
  bool placed, drawn;    // a band of this frame was
  pixels::Mask mask;
  bool dithered;

  bool scaled;
  Fixed horizontalStep, verticalStep;  // how far the picture moves on for one destination pixel
};

// Puts the reading position at the top of a frame. Answers kDamagedData when rows are shorter than
// their pixels, or when the last row is not in the data and there is no loader to bring it.
Status BeginDeepFrame(DeepBand& band, const Picture& picture, std::span<u8> data,
                      DataLoader loader);

struct BandPlace {
  i32 startLine, stopLine;  // of the picture, the stop excluded
  i32 width, height;        // of the whole picture in the destination
  i32 rowsBelow;  // that the destination has from the first row of the frame's first band on
};

// Gives the band its place in the destination, pixel for pixel or stretched to the size there.
void PlaceDeepBand(DeepBand& band, const BandPlace& place);
void PlaceScaledDeepBand(DeepBand& band, const BandPlace& place);

// Answers kBadParameter when the picture can't be drawn in the destination's format, or the
// loader's refusal: then the rows above stay drawn and the reading position is where it was before.
// The caller keeps the scaler from band to band and frame to frame: making it takes longer than a
// row.
Status DrawDeepBand(DeepBand& band, std::optional<DeepRowScaler>& scaler);

}  // namespace raw
