/*
 * Works out which rectangle of a picture is shown and in what shape, and where it lands on another
 * picture. ApertureOf starts from an image description and falls back to the whole picture or to
 * square pixels. Place takes two such apertures and a scaling mode and answers a source and a
 * target rectangle.
 */
#include "standin/images/apertures.h"

#include <cmath>

#include "host/rectangles.h"
#include "standin/images/image_descriptions.h"

namespace {

// No picture is so narrow or wide; the limit keeps what follows from it within a rectangle's range.
constexpr f64 kMostUneven = 1e4;

// Both terms are read as signed, since an offset may be negative: 0xFFFFFFFC over 2 gives -2. A
// denominator of zero or less gives 0 instead of a division by zero.
f64 Quotient(u32 numerator, u32 denominator) {
  const i32 above = static_cast<i32>(numerator), below = static_cast<i32>(denominator);
  return below > 0 ? f64(above) / below : 0;
}
f64 ValueOf(CleanAperture::Fraction fraction) {
  return Quotient(fraction.numerator, fraction.denominator);
}

// Each edge is rounded and saturated by itself: 704 wide around x = 360 runs from 8 to 712.
Rect RectAround(f64 x, f64 y, f64 width, f64 height) {
  const auto edge = [](f64 at) { return Saturate<i16>(std::llround(at)); };
  return {edge(y - height / 2), edge(x - width / 2), edge(y + height / 2), edge(x + width / 2)};
}

}  // namespace

Aperture WholeAperture(const Rect& bounds) {
  return {bounds, f64(WidthOf(bounds)) / HeightOf(bounds)};
}

Aperture ApertureOf(ImageDescHandle description) {
  CleanAperture clap;
  PixelAspect pasp;
  GetDescriptionProperty(description, 'idsc', 'clap', sizeof clap, &clap, nullptr);
  GetDescriptionProperty(description, 'idsc', 'pasp', sizeof pasp, &pasp, nullptr);

  const ImageFormatDesc& desc = DescriptionOf(description);
  const Rect all = RectOfSize(desc.width, desc.height);
  const Rect clean = RectAround(desc.width / 2.0 + ValueOf(clap.horizontalOffset),
                                desc.height / 2.0 + ValueOf(clap.verticalOffset),
                                ValueOf(clap.width), ValueOf(clap.height));
  Aperture aperture = WholeAperture(IsPartOf(clean, all) ? clean : all);
  const f64 pixel = Quotient(pasp.horizontal, pasp.vertical);
  // For 720 by 480 pixels of shape 10:11, the aspect is 1.5 * 10 / 11, about 1.36.
  if (pixel > 0) aperture.aspect *= pixel;
  return aperture;
}

bool PlacesByAperture(FourCC scalingMode) {
  return scalingMode == 'sc2c' || scalingMode == 'lett' || scalingMode == 'trim';
}

Placement Place(const Aperture& source, const Aperture& destination, FourCC scalingMode) {
  const Rect& room = destination.clean;
  if (scalingMode == 'sc2c') return {source.clean, room};
  // A 16:9 source on a 4:3 room of 640 by 480 gives 1.333. 'lett' then fills the width and is 360
  // high; 'trim' fills the height and is about 853 wide.
  const f64 wider = std::clamp(source.aspect / destination.aspect, 1 / kMostUneven, kMostUneven);
  const bool fillsWidth = (wider > 1) == (scalingMode == 'lett');
  return {source.clean, RectAround((room.left + room.right) / 2.0, (room.top + room.bottom) / 2.0,
                                   WidthOf(room) * (fillsWidth ? 1 : wider),
                                   HeightOf(room) / (fillsWidth ? wider : 1))};
}
