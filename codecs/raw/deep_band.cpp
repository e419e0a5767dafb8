/*
 * Draws a picture of deep pixels band by band, with or without scaling, dithering and a mask.
 * BeginDeepFrame takes the data, one of the two Place functions turns picture lines into
 * destination rows, and DrawDeepBand loads, blends and converts them. Bands of a frame have to
 * come from top to bottom, because the position in the data, kept in the band, only moves down.
 */
#include "codecs/raw/deep_band.h"

#include <algorithm>
#include <utility>

#include "codecs/pixels/format.h"
#include "codecs/raw/deep_converter.h"
#include "codecs/raw/deep_scaler.h"
#include "codecs/raw/format.h"
#include "support/numbers.h"

namespace raw {
namespace {

constexpr Fixed kOne = 0x10000;

// The quotient as 16.16, held at the ends of the range if it does not fit.
Fixed Divide(i64 dividend, i64 divisor) { return Saturate<Fixed>(dividend * kOne / divisor); }

// From 16.16 to the nearest whole number, halves upward: 1.5 gives 2 and -0.5 gives 0.
i32 Round(i64 value) { return static_cast<i32>((value + kOne / 2) >> 16); }

// How far the picture moves on for one destination pixel: its last pixel lies one behind those of
// the destination. The ratio is cut off to 16.16 before it is turned over: the pixels drawn depend
// on it.
Fixed Step(i32 pictureSize, i32 destinationSize) {
  // From 4 pixels to 4, the ratio 4/3 is cut to 0x15555 and the step becomes 0xC000, or 0.75.
  // Destination pixel 4, one behind the end, would thus be at picture pixel 3, the last.
  if (pictureSize < 2 || destinationSize < 1) return 0;
  return Divide(kOne, Divide(destinationSize, pictureSize - 1));
}

// Moves down to a row, never up, and loads that many rows from there on, or all that are left.
Status GoToRow(DeepRows& rows, const Picture& picture, i64 number, int rowCount) {
  const auto rowBytes = static_cast<std::size_t>(picture.rowBytes);
  for (; rows.number < std::min<i64>(number, picture.height - 1); ++rows.number) {
    if (const Status status = rows.data.Load(rowBytes); status != kSuccess) return status;
    rows.data.Skip(rowBytes);
  }
  return rows.data.Load(rowCount * rowBytes);
}

// Works in strips as wide as the dither matrix, so each strip starts at the matrix's first column.
// That width must stay a multiple of 8, since Mask::Row asks for such a pixel number.
void ConvertRow(const DeepBand& band, DeepRowConverter convert, const u8* source, i32 row) {
  const int sourceBytes = BytesPerPixel(band.picture.format);
  // An unchanged format may be one that pixels::BytesPerPixel does not list and gives 0 for, so
  // its size comes from the picture's side.
  const int bytes =
      band.format == band.picture.format ? sourceBytes : pixels::BytesPerPixel(band.format);
  const i16* const dither = kDeepDitherMatrix[row % kDeepDitherSize];
  u8* const destination = band.base + (row - band.firstRow) * band.rowBytes;

  for (i32 x = 0; x < band.width; x += kDeepDitherSize) {
    const int count = std::min(kDeepDitherSize, band.width - x);
    if (band.mask.bits == nullptr) {
      convert(source + x * sourceBytes, destination + x * bytes, count, dither);
    } else {
      u8 strip[kDeepDitherSize * 8];
      convert(source + x * sourceBytes, strip, count, dither);
      pixels::CopyMasked(strip, destination + x * bytes, bytes, count, band.mask.Row(row, x));
    }
  }
}

// The first band of a frame fixes the row limit for all later ones. If it starts at row 0 with 100
// rows of room, a later band that asks for rows 64 to 128 ends at 100. firstRow must be set before
// the call.
void EndBandAt(DeepBand& band, i32 endRow, i32 rowsInDestination) {
  if (!std::exchange(band.placed, true)) band.rowLimit = band.firstRow + rowsInDestination;
  band.endRow = std::min(endRow, band.rowLimit);
}

}  // namespace

Status BeginDeepFrame(DeepBand& band, const Picture& picture, std::span<u8> data,
                      DataLoader loader) {
  band.picture = {};  // a refused frame leaves nothing of the one before to draw
  band.placed = band.drawn = false;
  // With a loader the rest of the data may still come, so the span's length is no limit.
  const i64 available = loader.proc != nullptr ? std::numeric_limits<i32>::max() : std::ssize(data);
  if (!picture.IsIn(available)) return kDamagedData;
  band.picture = picture;
  band.rows = {FrameData(data.data(), static_cast<std::size_t>(picture.Size()), loader), 0};
  return kSuccess;
}

void PlaceDeepBand(DeepBand& band, const BandPlace& place) {
  band.scaled = false;
  band.horizontalStep = band.verticalStep = kOne;
  band.width = std::min(place.width, band.picture.width);
  band.firstRow = std::max(place.startLine, 0);
  EndBandAt(band, std::min(place.stopLine, band.picture.height),
            std::min(place.height, place.rowsBelow));
}

void PlaceScaledDeepBand(DeepBand& band, const BandPlace& place) {
  band.scaled = true;
  band.horizontalStep = Step(band.picture.width, place.width);
  band.verticalStep = Step(band.picture.height, place.height);
  band.width = std::max(place.width, 0);
  const i64 rowsPerLine = Divide(place.height, band.picture.height);
  band.firstRow = std::max(Round(rowsPerLine * place.startLine), 0);
  EndBandAt(band, std::min(Round(rowsPerLine * place.stopLine), place.height), place.rowsBelow);
}

Status DrawDeepBand(DeepBand& band, std::optional<DeepRowScaler>& scaler) {
  const DeepRowConverter convert =
      PickDeepRowConverter(band.picture.format, band.format, band.dithered);
  if (convert == nullptr) return kBadParameter;
  if (!band.scaled)
    scaler.reset();
  else if (!scaler || !scaler->Serves(band.picture, band.width, band.horizontalStep))
    scaler.emplace(band.picture, band.width, band.horizontalStep);
  const bool begins = !std::exchange(band.drawn, true);
  // The scaler outlives a band and may have served another one, so it enters the frame at the
  // first drawing and after each such change.
  if (scaler && (begins || !scaler->IsIn(&band))) scaler->EnterFrame(&band);

  // A copy moves through the data; band.rows takes it over only after the last row, so a failure
  // leaves it unchanged.
  DeepRows rows = band.rows;
  for (i32 row = band.firstRow; row < band.endRow; ++row) {
    // The high part is the picture row and the low 16 bits the share of the row below. The product
    // needs 64 bits: a step of 2.0 passes 31 bits at row 16384.
    const i64 position = i64{band.verticalStep} * row;
    const Status status = GoToRow(rows, band.picture, position >> 16, scaler ? 2 : 1);
    if (status != kSuccess) return status;
    const u8* source = rows.data.Ready().data();
    if (scaler) {
      // Nothing lies below the last row, so it is blended with itself.
      const bool isLast = rows.number + 1 == band.picture.height;
      const u8* const below = isLast ? source : source + band.picture.rowBytes;
      source = scaler->Blend(rows.number, source, below, static_cast<u16>(position));
    }
    ConvertRow(band, convert, source, row);
  }
  band.rows = rows;
  return kSuccess;
}

}  // namespace raw
