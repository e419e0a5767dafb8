#pragma once

#include <cmath>

#include "export/data_source.h"

namespace exporting {

// Clients read a source's sound portion by portion, and may begin anew at any time. Their times are
// rounded where the time scale is not the sample rate, and sound that goes on must go on exactly.
class PortionOrder {
 public:
  // Whether the request is for what follows the last portion.
  bool GoesOn(const ExportDataRequest& request) const {
    if (request.timeScale != scale_ || request.requestedTime <= time_) return false;
    // In parts of a unit of time, of which there are as many as frames in a second.
    const f64 error = (f64(request.requestedTime) - time_) * rate_ - f64(frames_) * scale_;
    return std::abs(error) <= (scale_ == rate_ ? 0 : rate_);
  }

  // The request was answered with so many frames.
  void Follow(const ExportDataRequest& request, i64 frames, f64 rate) {
    *this = {};
    scale_ = request.timeScale;
    time_ = request.requestedTime;
    frames_ = frames;
    rate_ = rate;
  }

 private:
  i32 scale_ = 0, time_ = 0;  // no request has the scale 0
  i64 frames_ = 0;
  f64 rate_ = 0;
};

}  // namespace exporting
