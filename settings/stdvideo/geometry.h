#pragma once

#include <optional>

#include "host/image_records.h"

// From the size that was asked for, the source's and the compressor's own to the size that frames
// are scaled to, coded at and shown at.
namespace stdvideo {

struct Size {
  u32 width = 0, height = 0;

  bool operator==(const Size&) const = default;
};

// 0 stands for what was never set.
struct StoredGeometry {
  Size wanted, track, source;
  FourCC scalingMode = 0;
  CleanAperture aperture;
  PixelAspect aspect;
  bool useEncoderFrame = false;
};

// What a compressor says of the frames that it codes; nothing where it does not answer.
struct EncoderAnswers {
  FourCC codecType = 0;
  std::optional<u32> width, height, trackWidth, trackHeight;
  std::optional<CleanAperture> aperture;
  std::optional<PixelAspect> aspect;
  i32 shapeFailure = 0;  // its error for one of these two, other than that it does not know them
};

struct Geometry {
  bool encoderHasFrame = false;
  Size frame, track, display;
  CleanAperture aperture;
  PixelAspect aspect;
};

// The wanted size, where a 0 is the source's. The modes 'fit ' and 'fitn' (which never enlarges)
// take it as a box for a picture of the source's shape.
Size ScaledSize(Size source, Size wanted, FourCC scalingMode);

Geometry DeriveGeometry(const StoredGeometry& stored, const EncoderAnswers& encoder);

}  // namespace stdvideo
