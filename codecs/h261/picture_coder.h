#pragma once

#include "codecs/h261/analysis.h"
#include "codecs/macroblocks/quantiser_model.h"
#include "support/bit_writer.h"

// Writes the GOBs of a picture, and rebuilds it as a decoder will.
namespace h261 {

struct PictureJob {
  PictureFormat format;
  const PicturePlan& plan;
  ConstPicture source, reference;  // an intra picture reads no reference
  Picture rebuilt;
  UpdateCountdowns& countdowns;  // come in as the reference left them

  // The model chooses the quantisers, but none below the finest; without one all are the finest.
  int finestQuantiser;
  macroblocks::QuantiserModel* model;
};

// Answers the quantiser that the last GOB began with.
int CodeGobs(const PictureJob& job, BitWriter& writer);

}  // namespace h261
