#pragma once

#include <optional>

#include "codecs/h263/quantiser_maps.h"
#include "codecs/h263/reference_picture.h"
#include "codecs/h263/syntax.h"
#include "codecs/macroblocks/quantiser_model.h"

// Writes a picture, and rebuilds it as a decoder will.
namespace h263 {

// For a picture that takes more than one pass: the later ones only quantise and write what was
// transformed before them, and the last one's result is rebuilt in the end.
struct TransformedPicture {
  MacroblockMap<std::optional<macroblocks::Residual>> residuals;  // none where it is left out
  QuantiserMap quantisers;                                        // of the last pass

  void Transform(const PicturePlan& plan, const ConstPicture& source,
                 const ReferencePicture* reference);
  // Uses up the residuals.
  void Rebuild(PictureFormat format, const Picture& rebuilt);
};

struct PictureJob {
  PictureHeader header;
  const PicturePlan& plan;
  ConstPicture source;
  const ReferencePicture* reference;  // not needed where the plan is all intra
  Picture rebuilt;

  // Each macroblock steers toward the coarsest of these three.
  const QuantiserMap& quantisers;
  int finestQuantiser;
  macroblocks::QuantiserModel* model;  // may be 0
  TransformedPicture* transformed;     // may be 0; else the caller lets it rebuild the picture
};

struct PictureTally {
  int firstQuantiser = 0;
  int codedCount = 0, quantiserSum = 0;  // of the macroblocks that are sent
};

PictureTally CodePicture(const PictureJob& job, BitWriter& writer);

}  // namespace h263
