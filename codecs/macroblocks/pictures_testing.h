#pragma once

#include <vector>

#include "codecs/film_testing.h"
#include "codecs/macroblocks/dct.h"
#include "codecs/macroblocks/picture.h"
#include "codecs/reference_decoding_testing.h"

// Planes that own their memory, and the way from them to the decoders that prove the compressors.
namespace macroblocks {

template <class Sample>
class OwnedPlane : public PlaneOf<Sample> {
 public:
  explicit OwnedPlane(PlaneLayout layout) : memory_(layout.SampleCount()) {
    PlaneOf<Sample>::operator=(layout.Over(std::span(memory_)));
  }
  OwnedPlane(OwnedPlane&&) = default;

 private:
  std::vector<Sample> memory_;
};

class OwnedPicture : public Picture {
 public:
  explicit OwnedPicture(PictureLayout layout) : memory_(layout.Bytes()) {
    Picture::operator=(layout.Over(std::span(memory_)));
  }
  OwnedPicture(OwnedPicture&&) = default;

 private:
  std::vector<u8> memory_;
};

// Random samples, in the border too.
OwnedPlane<u8> RandomPlane(PlaneLayout layout, u32 seed);

// What ConvertSource makes of the frame, in a picture just large enough.
OwnedPicture Converted(const film::Frame& frame);

reference::Plane CopyOf(const ConstPlane& plane);
reference::Planes CopyOf(const ConstPicture& picture);

// Over the part that both planes have, from their top left corner.
f64 MeanSquareDifference(const reference::Plane& a, const reference::Plane& b);
f64 Psnr(const reference::Plane& a, const reference::Plane& b);

// The library's inverse transform, as a decoder takes it.
reference::Block LibraryInverse(const reference::Block& levels, int quantiser, bool intra,
                                PassOrder order);

}  // namespace macroblocks
