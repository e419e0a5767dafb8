#pragma once

#include "support/types.h"

namespace macroblocks {

struct DataRate {
  f64 bitsPerSecond, frameSeconds;  // both above 0

  // Whole bits, at least 1. Counts of bits are doubles here, which no data rate overflows.
  f64 BitsPerFrame() const;
};

// Holds a data rate from picture to picture. A sequence starts up on a credit of three seconds'
// bits. The frames that this lasted for give the size of a buffer, which each picture then fills
// with its bits and each frame drains by its share.
class RateBuffer {
 public:
  bool StartingUp() const { return startingUp_; }

  // False when the frame is better left empty without trying.
  bool HasRoom(DataRate rate) const;
  // The bits that a picture should come to.
  f64 Target(DataRate rate, bool intra, int lumaSamples) const;
  bool Accepts(DataRate rate, f64 bits, f64 target) const;

  // Counts the picture that is sent, which is an empty one in place of a refused one. In fast mode
  // unused bits are not saved up. In start-up a refused picture uses up its time, so that it is not
  // refused for seconds.
  void Count(DataRate rate, f64 bits, bool fast, bool refused = false);

 private:
  f64 PredictedTarget(DataRate rate) const;
  f64 Room(DataRate rate) const;
  void CountInStartUp(DataRate rate, f64 bits, bool usesUpItsTime);

  bool startingUp_ = true;
  f64 creditSeconds_ = 3;
  f64 startUpFrames_ = 0;
  f64 size_ = 0, fullness_ = 0;
  bool mayOverflow_ = false;  // the next picture, which waiting would not make any smaller
};

}  // namespace macroblocks
