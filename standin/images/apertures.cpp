#include "standin/images/apertures.h"

#include <cmath>

#include "host/rectangles.h"
#include "standin/images/image_descriptions.h"

namespace {

// No picture is so narrow or wide; the limit keeps what follows from it within a rectangle's range.
constexpr f64 kMostUneven = 1e4;

struct Fraction {
  i32 numerator, denominator;

  f64 Value() const { return denominator > 0 ? f64(numerator) / denominator : 0; }
};

Rect RectAround(f64 x, f64 y, f64 width, f64 height) {
  const auto edge = [](f64 at) { return Saturate<i16>(std::llround(at)); };
  return {edge(y - height / 2), edge(x - width / 2), edge(y + height / 2), edge(x + width / 2)};
}

}  // namespace

Aperture WholeAperture(const Rect& bounds) {
  return {bounds, f64(WidthOf(bounds)) / HeightOf(bounds)};
}

Aperture ApertureOf(ImageDescHandle description) {
  struct {
    Fraction width, height, right, down;  // the last two from the middle of the picture
  } clap{};
  Fraction pasp{};
  GetDescriptionProperty(description, 'idsc', 'clap', sizeof clap, &clap, nullptr);
  GetDescriptionProperty(description, 'idsc', 'pasp', sizeof pasp, &pasp, nullptr);

  const ImageFormatDesc& desc = DescriptionOf(description);
  const Rect all = RectOfSize(desc.width, desc.height);
  const Rect clean =
      RectAround(desc.width / 2.0 + clap.right.Value(), desc.height / 2.0 + clap.down.Value(),
                 clap.width.Value(), clap.height.Value());
  Aperture aperture = WholeAperture(IsPartOf(clean, all) ? clean : all);
  if (pasp.Value() > 0) aperture.aspect *= pasp.Value();
  return aperture;
}

bool PlacesByAperture(FourCC scalingMode) {
  return scalingMode == 'sc2c' || scalingMode == 'lett' || scalingMode == 'trim';
}

Placement Place(const Aperture& source, const Aperture& destination, FourCC scalingMode) {
  const Rect& room = destination.clean;
  if (scalingMode == 'sc2c') return {source.clean, room};
  const f64 wider = std::clamp(source.aspect / destination.aspect, 1 / kMostUneven, kMostUneven);
  const bool fillsWidth = (wider > 1) == (scalingMode == 'lett');
  return {source.clean, RectAround((room.left + room.right) / 2.0, (room.top + room.bottom) / 2.0,
                                   WidthOf(room) * (fillsWidth ? 1 : wider),
                                   HeightOf(room) / (fillsWidth ? wider : 1))};
}
