#pragma once

#include "codecs/h263/match.h"

namespace h263 {

// Finds unrestricted vectors (Annex D) near their predictors. All 256 samples count in an error.
class ThoroughSearch {
 public:
  using Memory = std::array<u16, kCif.Layout().Luma().SampleCount()>;

  ThoroughSearch(const ConstPlane& source, const ReferencePicture& reference, Memory& memory);

  // The vector can be sent as a difference from the predictor.
  Match Find(Place place, MotionVector predictor) const;

 private:
  ConstPlane source_;
  const ReferencePicture& reference_;
  macroblocks::PlaneOf<u16> blockSums_;
};

}  // namespace h263
