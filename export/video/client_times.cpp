#include "export/video/client_times.h"

#include <algorithm>
#include <utility>

namespace exporting {

void ClientTimes::Hear(const Answer& answer) {
  const Answer last = std::exchange(last_, answer);
  const auto [asked, begin, duration, looksSame] = answer;

  // Had it begun before the last request, it would have been there already: some clients tell a
  // number, or a time within a clip. Begins are rounded up.
  if (begin != last.begin || !beginIsTold_)
    beginIsTold_ = begin > 0 && last.asked <= begin && begin <= asked + 1;
  const bool beganBefore = beginIsTold_ && begin < asked;
  tellsBegins_ |= beganBefore;
  const bool isSame = tellsBegins_ && beginIsTold_ ? begin == last.begin : looksSame;

  hadEnded_ = isSame && HasOutlasted(answer, last);
  if (isSame && asked > last.asked) tellsWhatIsLeft_ = duration < last.duration;
  if (isSame && Stays(answer, last)) return;
  if (!isSame) {
    if (asked < end_) tellsWhatIsLeft_ = false;
    equalsExpected_ = std::max(equalsExpected_ - 1, 0);
  }
  firstAsked_ = asked;

  shortest_ = std::min(shortest_, duration);
  i64 earliest = begin, latest = begin;
  if (!beganBefore) {
    // It began when the last one ended, or when another one did that was never asked for.
    const bool mayFollowAnother = latestEnd_ + shortest_ <= asked;
    earliest = std::min(earliestEnd_, asked);
    latest = mayFollowAnother ? asked : std::min(latestEnd_, asked);
  }
  earliestEnd_ = earliest + duration;
  latestEnd_ = latest + duration;
  const bool repeatsRequest = beginIsTold_ && begin >= asked;
  end_ = tellsWhatIsLeft_.value_or(repeatsRequest) ? asked + duration : latestEnd_;
}

// Whether the last picture is still there behind its end.
bool ClientTimes::HasOutlasted(const Answer& answer, const Answer& last) const {
  if (answer.asked - last.asked < last.duration) return false;
  if (answer.duration == 0) return last.duration > 0;
  if (beginIsTold_ && answer.begin < answer.asked)
    return answer.begin + answer.duration <= answer.asked;
  // It is told once more as if it began anew. So are equal pictures that a client hands over in a
  // row, but most of these are frames, or stills of whole tenths of a second.
  return tenth_ > 0 && answer.duration == last.duration && answer.duration > 4 * tenth_ &&
         answer.duration % tenth_ != 0;
}

// Whether what looks like the last picture is that one, or the next and equal. Ends are rounded, so
// it may stay for a moment, but no longer than it lasts. Where one was equal, more may follow soon.
bool ClientTimes::Stays(const Answer& answer, const Answer& last) {
  constexpr i32 kSoon = 3;
  if (answer.asked < latestEnd_) return true;
  const i64 longest = firstAsked_ + last.duration;
  if (equalsExpected_ == 0 && (hadEnded_ || answer.asked < longest)) return true;
  if (answer.asked > longest) equalsExpected_ = kSoon;
  return false;
}

}  // namespace exporting
