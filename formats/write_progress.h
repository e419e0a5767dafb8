#pragma once

#include <algorithm>
#include <optional>

#include "export/progress.h"
#include "support/numbers.h"

namespace formats {

// Tells the client that a write begins, how far it is, and with its own end that it has ended.
// Without a total, in any unit, it says nothing.
class WriteProgress {
 public:
  WriteProgress(exporting::ProgressClient client, std::optional<i64> total, Movie movie = nullptr)
      : client_(total ? client : exporting::ProgressClient{}),
        total_(total.value_or(0)),
        movie_(movie) {
    Send(kProgressOpen, 0);
  }
  WriteProgress(const WriteProgress&) = delete;
  ~WriteProgress() { Send(kProgressClose, 0); }

  // A status other than 0 ends the write, and is its result.
  Status Report(i64 done) const {
    constexpr i64 kAll = 0x10000;
    return Send(kProgressUpdate,
                static_cast<Fixed>(std::clamp<i64>(MultiplyDivide(done, kAll, total_), 0, kAll)));
  }

 private:
  Status Send(i16 message, Fixed done) const {
    return client_.Send(movie_, message, kProgressOfExport, done);
  }

  const exporting::ProgressClient client_;
  const i64 total_;
  const Movie movie_;
};

}  // namespace formats
