/*
 * Derives the sizes at which frames are scaled, coded and shown. DeriveGeometry starts from the
 * compressor's answers, completed from the tables of known encoders, and keeps them only if the
 * settings ask for the encoder's frame and both its dimensions are known; otherwise the stored
 * settings decide. The display size comes last, from whichever won.
 */
#include "settings/stdvideo/geometry.h"

#include <algorithm>

#include "settings/stdvideo/known_encoders.h"

namespace stdvideo {
namespace {

Size FilledUp(Size size, Size from) {
  return {size.width ? size.width : from.width, size.height ? size.height : from.height};
}

// Neither size may hold a 0, and the products need 64 bits. For 720 by 576 in a box of 640 by 480,
// 345600 / 640 = 540 is less than 576, so the height binds and the width is 345600 / 576 = 600.
Size FitInBox(Size source, Size box) {
  const u64 across = u64{source.width} * box.height, down = u64{source.height} * box.width;
  if (source.height > across / box.width)
    return {std::max<u32>(static_cast<u32>(across / source.height) & ~1u, 2), box.height};
  return {box.width, std::max<u32>(static_cast<u32>(down / source.width), 1)};
}

Geometry EncoderGeometry(const EncoderAnswers& encoder) {
  Geometry own;
  own.frame = {encoder.width.value_or(0), encoder.height.value_or(0)};
  // The width has to be settled first, since the shapes below match on the whole frame.
  for (const KnownWidth& known : kKnownWidths)
    if (known.codecType == encoder.codecType) own.frame.width = encoder.width.value_or(known.width);
  for (const KnownShape& known : kKnownShapes)
    if (known.codecType == encoder.codecType && known.frame == own.frame) {
      own.aperture = known.aperture;
      own.aspect = known.aspect;
    }
  own.encoderHasFrame = own.frame.width != 0 && own.frame.height != 0;
  own.track =
      FilledUp({encoder.trackWidth.value_or(0), encoder.trackHeight.value_or(0)}, own.frame);
  own.aperture = encoder.aperture.value_or(own.aperture);
  own.aspect = encoder.aspect.value_or(own.aspect);
  return own;
}

Size DisplaySize(const Geometry& geometry) {
  CleanAperture::Fraction width{geometry.frame.width, 1}, height{geometry.frame.height, 1};
  if (geometry.aperture.Given()) {
    width = geometry.aperture.width;
    height = geometry.aperture.height;
  }
  const PixelAspect aspect = geometry.aspect.Given() ? geometry.aspect : PixelAspect{1, 1};
  // Only the width takes the pixel aspect: 1416 at 4:3 shows as 1888.
  const u64 shown =
      u64{aspect.horizontal} * width.numerator / (u64{aspect.vertical} * width.denominator);
  return {static_cast<u32>(std::min<u64>(shown, INT32_MAX)), height.numerator / height.denominator};
}

}  // namespace

Size ScaledSize(Size source, Size wanted, FourCC scalingMode) {
  const Size box = FilledUp(wanted, source);
  const bool onlyShrinks = scalingMode == 'fitn';
  // A source without a size has no shape to keep, and FitInBox would divide by it.
  if ((scalingMode != 'fit ' && !onlyShrinks) || source.width == 0 || source.height == 0)
    return box;
  if (onlyShrinks && source.width <= box.width && source.height <= box.height) return source;
  return FitInBox(source, box);
}

Geometry DeriveGeometry(const StoredGeometry& stored, const EncoderAnswers& encoder) {
  Geometry geometry = EncoderGeometry(encoder);
  // All four are replaced together, so an encoder's aperture is not paired with a stored frame.
  if (!stored.useEncoderFrame || !geometry.encoderHasFrame) {
    geometry.frame = ScaledSize(stored.source, stored.wanted, stored.scalingMode);
    geometry.track = FilledUp(stored.track, geometry.frame);
    geometry.aperture = stored.aperture.Given() ? stored.aperture : CleanAperture{};
    geometry.aspect = stored.aspect.Given() ? stored.aspect : PixelAspect{};
  }
  geometry.display = DisplaySize(geometry);
  return geometry;
}

}  // namespace stdvideo
