/*
 * Keeps the state that carries the rate from picture to picture: the buffer, what the quantiser
 * model has learned, and a debt. The excess of a key frame is spread as an instalment that Target
 * takes off each predicted picture.
 */
#include "codecs/h263/buffer_model.h"

#include <cmath>

namespace h263 {

bool BufferModel::HasRoom(DataRate rate, bool secondKeyFrameInARow) const {
  return buffer_.StartingUp() ? !secondKeyFrameInARow : buffer_.HasRoom(rate);
}

f64 BufferModel::Target(DataRate rate, bool intra, PictureFormat format) const {
  return buffer_.Target(rate, intra, format.LumaSamples()) - (intra ? 0 : instalment_);
}

QuantiserMap BufferModel::FinestQuantisers(DataRate rate, const PicturePlan& plan) const {
  constexpr int kUsuallySafe = 4;
  // Ample means more than one bit per luma sample.
  const bool ample = rate.bitsPerSecond * rate.frameSeconds > plan.format.LumaSamples();
  return ample || meanQuantiser_ < kUsuallySafe ? FinestSafeQuantisers(plan) : QuantiserMap{};
}

void BufferModel::Learn(macroblocks::QuantiserModel::Parameters learned, int quantiserSum,
                        int codedCount) {
  learned_ = learned;
  if (codedCount > 0) meanQuantiser_ = (quantiserSum + codedCount / 2) / codedCount;
}

void BufferModel::CountKeyFrame(DataRate rate, f64 bits, u32 framesSinceLast) {
  // With a period of 10, an excess of 5000 and an instalment of 300 after 4 frames, 1800 is still
  // owed and the new instalment is 680. Without excess the old one stays.
  if (const f64 excess = bits - rate.BitsPerFrame(); excess > 0 && !buffer_.StartingUp()) {
    const f64 stillOwed = std::max(intraPeriod_ - framesSinceLast, 0.0) * instalment_;
    instalment_ = std::trunc((excess + stillOwed) / intraPeriod_);
  }
  Count(rate, bits);
}

}  // namespace h263
