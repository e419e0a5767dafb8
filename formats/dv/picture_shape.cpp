/*
 * Works out how a source's picture fits a DV frame, and adjusts its image description where the
 * fit would go wrong. HeightScale gives the factor that MixesFields uses to tell whether rows
 * would be blended. Properties are read over preset values, so a property that is missing leaves
 * the preset in place.
 */
#include "formats/dv/picture_shape.h"

#include <algorithm>
#include <cmath>

#include "codecs/shell/dv_properties.h"

namespace dv {
namespace {

template <class Value>
bool Read(ImageDescHandle description, FourCC id, Value& value) {
  return HostImageDescGetProperty(description, 'idsc', id, sizeof value, &value, nullptr) ==
         kSuccess;
}

// How many times as high the pictures become.
f64 HeightScale(ImageDescHandle description, const StreamKind& kind, FourCC scaling) {
  const bool fitsCleanAperture = KeepsShape(scaling) || scaling == 'sc2c';
  u32 ownWidth = 1, ownHeight = 1;
  Read(description, fitsCleanAperture ? 'dish' : 'ench', ownHeight);
  const f64 filling = f64(PictureHeight(kind.system)) / ownHeight;
  if (!KeepsShape(scaling)) return filling;

  const CleanAperture::Fraction clean = CleanApertureOf(kind.system).width;
  const PixelAspect pixel = PixelAspectOf(kind.system, kind.picture);
  const f64 width = f64(clean.numerator) / clean.denominator * pixel.horizontal / pixel.vertical;
  Read(description, 'disw', ownWidth);
  // For a frame shown as 640 x 480 and pictures of 1280 x 720 the factors are 0.5 and 0.67: 'lett'
  // takes 0.5 and leaves bars, the others take 0.67 and crop.
  const auto [smaller, larger] = std::minmax({width / ownWidth, filling});
  return scaling == 'lett' ? smaller : larger;
}

}  // namespace

bool HasShapeOf(ImageDescHandle description, const StreamKind& kind) {
  const PixelAspect wanted = PixelAspectOf(kind.system, kind.picture);
  PixelAspect own{};
  return !Read(description, 'pasp', own) ||
         (own.horizontal == wanted.horizontal && own.vertical == wanted.vertical);
}

Status DescribeShape(ImageDescHandle description, formats::OutputSize shown) {
  PixelAspect pixel{1, 1};
  Read(description, 'pasp', pixel);
  if (pixel.horizontal != pixel.vertical) return kSuccess;
  const ImageFormatDesc& stored = DescriptionOf(description);
  if (shown.width * stored.height == shown.height * stored.width) return kSuccess;
  // Else the clean aperture is what is shown: film that is stored in whole blocks has more.
  u32 width = 0, height = 0;
  Read(description, 'disw', width);
  Read(description, 'dish', height);
  // Pictures stored as 720 x 576 but shown as 1024 x 576 get 1024 x 576 to 576 x 720, which is
  // 64:45.
  pixel = {shown.width * height, shown.height * width};
  if (pixel.horizontal == 0 || pixel.vertical == 0) return kSuccess;
  return HostImageDescSetProperty(description, 'idsc', 'pasp', sizeof pixel, &pixel);
}

Status KeepFieldOrder(ImageDescHandle description, const StreamKind& kind) {
  const i32 height = PictureHeight(kind.system);
  PictureFields fields;
  CleanAperture clean;
  Read(description, 'fiel', fields);
  Read(description, 'clap', clean);
  if (fields.count == 1 || !clean.Given() ||
      clean.height.numerator != u64{clean.height.denominator} * height)
    return kSuccess;

  auto& [offset, denominator] = clean.verticalOffset;
  denominator = std::max(denominator, 1u);
  // The offset counts from the middle. With 486 stored rows, 480 kept and offset 0, the first row
  // is 3, a lower one. If the lower field comes first, the aperture moves up to row 2.
  const f64 firstRow = (DescriptionOf(description).height - height) / 2.0 +
                       f64(static_cast<i32>(offset)) / denominator;
  const bool beginsWithUpper = std::lround(firstRow) % 2 == 0;
  if (firstRow < 1 || beginsWithUpper != fields.UpperComesFirst()) return kSuccess;
  // One row up. The unsigned field wraps, 0 - 1 becoming the bits of -1, as the signed reading
  // above expects.
  offset -= denominator;
  return HostImageDescSetProperty(description, 'idsc', 'clap', sizeof clean, &clean);
}

bool MixesFields(ImageDescHandle description, const StreamKind& kind, FourCC scaling) {
  PictureFields fields;
  if (!Read(description, 'fiel', fields) || fields.count != 2) return false;
  const i16 height = DescriptionOf(description).height;
  // Less than one row of difference counts as none: 486 rows squeezed into 480 differ by 6, but a
  // display height of 480 gives a factor of 1.
  return std::abs(height * HeightScale(description, kind, scaling) - height) >= 1;
}

}  // namespace dv
