#pragma once

#include "codecs/h263/quantiser_maps.h"
#include "codecs/macroblocks/quantiser_model.h"
#include "codecs/macroblocks/rate_buffer.h"

namespace h263 {

using macroblocks::DataRate;

// The rate model of fast mode. A buffer gives each picture its bits, and a QuantiserModel shares
// them out while the picture is coded, once.
class BufferModel {
 public:
  // What an intra picture takes too much is paid off over so many frames, at least 1.
  explicit BufferModel(u32 intraPeriod) : intraPeriod_(intraPeriod) {}

  // False when the frame is better left empty without trying.
  bool HasRoom(DataRate rate, bool secondKeyFrameInARow) const;
  f64 Target(DataRate rate, bool intra, PictureFormat format) const;
  // Only where the quantisers may come out very fine does a picture need lower limits.
  QuantiserMap FinestQuantisers(DataRate rate, const PicturePlan& plan) const;

  macroblocks::QuantiserModel::Parameters Learned() const { return learned_; }
  // After a picture is coded, whether it is sent or not.
  void Learn(macroblocks::QuantiserModel::Parameters learned, int quantiserSum, int codedCount);

  bool Accepts(DataRate rate, f64 bits, f64 target) const {
    return buffer_.Accepts(rate, bits, target);
  }
  // Every picture that is sent, also an empty one, which may stand for one that was refused.
  void Count(DataRate rate, f64 bits, bool refused = false) {
    buffer_.Count(rate, bits, true, refused);
  }
  void CountKeyFrame(DataRate rate, f64 bits, u32 framesSinceLast);

 private:
  macroblocks::RateBuffer buffer_;
  macroblocks::QuantiserModel::Parameters learned_;
  int meanQuantiser_ = 8;
  f64 intraPeriod_;
  f64 instalment_ = 0;  // the bits that each predicted picture pays
};

}  // namespace h263
