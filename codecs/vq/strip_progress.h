#pragma once

#include "codecs/progress.h"

namespace vq {

// Tells the caller's procedure of one strip's work: opens, reports, and closes whatever happens.
class StripProgress {
 public:
  // The steps of a strip: what comes before the codebooks, then two for each of their passes.
  static constexpr int kDetailStep = 10, kSmoothStep = 42, kSteps = 74;

  explicit StripProgress(Progress progress = {}, int strip = 0, int strips = 1)
      : progress_(progress), earlierSteps_(strip * kSteps), allSteps_(strips * kSteps) {
    progress_.Open();
  }
  ~StripProgress() { progress_.Close(); }
  StripProgress(const StripProgress&) = delete;
  StripProgress& operator=(const StripProgress&) = delete;

  // Answers whether the work is to go on. After a stop the procedure is asked no more.
  bool Reach(int step) {
    const Fixed done = ((earlierSteps_ + step) << 16) / allSteps_;
    if (progress_.proc && answer_ == kSuccess)
      answer_ = progress_.proc(Progress::kFractionDone, done, progress_.refCon);
    return answer_ == kSuccess;
  }

  // The procedure's own status, with which it stopped the work.
  Status Answer() const { return answer_; }

 private:
  Progress progress_;
  int earlierSteps_, allSteps_;
  Status answer_ = kSuccess;
};

}  // namespace vq
