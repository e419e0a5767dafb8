#pragma once

#include <algorithm>
#include <cstdint>
#include <optional>

#include "export/times.h"

namespace exporting {

// Estimates when the pictures of a client end. Clients tell of their times what they like: when a
// picture began, the time of the request again, or nothing; how long it lasts, what is left of it,
// or 0; exact, rounded or cut off. Some look for the picture of the time, others hand over their
// next one at each request. All times are in the client's scale.
class ClientTimes {
 public:
  struct Answer {
    i64 asked = 0;                // the time of the request
    i64 begin = 0, duration = 0;  // as they are told
    bool isSame = false;          // it shows what the last one did
  };

  explicit ClientTimes(i32 timeScale) : timeScale_(timeScale) {}

  void Hear(const Answer& answer);

  // When the picture ends that was heard of last.
  i64 End() const { return end_; }
  i64 EarliestEnd() const { return earliestEnd_; }
  // Whether it is the one before, and had ended by the client's word.
  bool HadEnded() const { return hadEnded_; }
  // Whether it was told when it began, or of any picture until now.
  bool KnowsBegin() const { return beginIsTold_ && tellsBegins_; }
  bool TellsBegins() const { return tellsBegins_; }
  // Whether any begin was told that was not the time of the request, also one behind it.
  bool TellsOtherTimes() const { return tellsOtherTimes_; }
  // Whether it was told to last longer than a tenth of a second.
  bool IsLong() const { return IsLong(last_); }
  // How long a picture may still be there behind the end of a long one: durations that are cut off
  // add up, by a unit each. Coarse scales have none to spare.
  i64 Leeway() const {
    const i64 moment = Millisecond(timeScale_);
    if (moment == 0 || longPictures_ == 0) return 0;
    const i64 most = std::clamp<i64>(shortest_ / 4, timeScale_ / 100, timeScale_ / 25);
    return std::min(moment + longPictures_, most);
  }

 private:
  bool IsLong(const Answer& answer) const { return answer.duration * 10 > timeScale_; }
  bool HasOutlasted(const Answer& answer, const Answer& last) const;
  bool Stays(const Answer& answer, const Answer& last);

  i32 timeScale_;
  Answer last_;
  bool beginIsTold_ = false, tellsBegins_ = false, tellsOtherTimes_ = false, hadEnded_ = false;
  std::optional<bool> tellsWhatIsLeft_;  // or how long the picture lasts as a whole
  i32 equalsExpected_ = 0;               // within so many changes
  i64 longPictures_ = 0;                 // so far
  i64 firstAsked_ = 0;                   // for this picture
  i64 end_ = 0, earliestEnd_ = 0, latestEnd_ = 0;
  i64 shortest_ = INT64_MAX;  // duration so far; 0 once one was not told
};

}  // namespace exporting
