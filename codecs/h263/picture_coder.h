#pragma once

#include "codecs/h263/quantiser_maps.h"
#include "codecs/h263/reference_picture.h"
#include "codecs/h263/syntax.h"
#include "codecs/macroblocks/quantiser_model.h"

// Writes a picture, and rebuilds it as a decoder will.
namespace h263 {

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
};

struct PictureTally {
  int firstQuantiser = 0;
  int codedCount = 0, quantiserSum = 0;  // of the macroblocks that are sent
};

PictureTally CodePicture(const PictureJob& job, BitWriter& writer);

}  // namespace h263
