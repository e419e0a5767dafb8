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
  // What equal pictures in a row told before then says nothing of what is left.
  if (beginIsTold_ && begin < asked && !std::exchange(tellsBegins_, true)) tellsWhatIsLeft_.reset();
  tellsOtherTimes_ |= begin > 0 && begin != asked;
  const bool isSame = KnowsBegin() ? begin == last.begin : looksSame;

  if (isSame && asked > last.asked && duration <= last.duration)
    tellsWhatIsLeft_ = duration < last.duration;
  hadEnded_ = isSame && HasOutlasted(answer, last);
  if (isSame && Stays(answer, last)) return;
  if (!isSame) {
    if (asked < end_) tellsWhatIsLeft_ = false;
    equalsExpected_ = std::max(equalsExpected_ - 1, 0);
  }
  firstAsked_ = asked;
  if (IsLong(answer)) ++longPictures_;

  shortest_ = std::min(shortest_, duration);
  i64 earliest = begin, latest = begin;
  if (!KnowsBegin()) {
    // It began when the last one ended, or when another one did that was never asked for. That has
    // no room in front of a request that was only late.
    const i64 gap = asked - latestEnd_;
    const i64 late = IsLong(last) ? Leeway() : 0;
    const bool mayFollowAnother = gap >= shortest_ + late && gap > Millisecond(timeScale_);
    earliest = std::min(earliestEnd_, asked);
    latest = mayFollowAnother ? asked : std::min(latestEnd_, asked);
  }
  earliestEnd_ = earliest + duration;
  latestEnd_ = latest + duration;
  const bool repeatsRequest = beginIsTold_ && !tellsBegins_;
  end_ = tellsWhatIsLeft_.value_or(repeatsRequest) ? asked + duration : latestEnd_;
}

// Whether the last picture is still there behind its end. A duration of 0 says that nothing is
// left, or nothing at all.
bool ClientTimes::HasOutlasted(const Answer& answer, const Answer& last) const {
  if (answer.duration == 0)
    return last.duration > 0 && 2 * (answer.asked - last.asked) >= last.duration;
  return beginIsTold_ && answer.begin < answer.asked && tellsWhatIsLeft_ == false &&
         answer.begin + answer.duration <= answer.asked;
}

// Whether what looks like the last picture is that one, or the next and equal. Ends are rounded, so
// it may stay for a moment, but no longer than it lasts. Where one was equal, more may follow soon.
bool ClientTimes::Stays(const Answer& answer, const Answer& last) {
  constexpr i32 kSoon = 3;
  if (answer.asked < latestEnd_) return true;
  const i64 longest = firstAsked_ + last.duration;
  if (equalsExpected_ == 0 && answer.asked < longest) return true;
  if (answer.asked > longest) equalsExpected_ = kSoon;
  return false;
}

}  // namespace exporting
