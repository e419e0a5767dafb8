/*
 * Puts requests to the procedures of a track's source, and works out how long one source or a set
 * of them lasts.
 */
#include "export/data_source.h"

#include <algorithm>
#include <utility>

#include "export/times.h"

namespace exporting {

Status DataSource::Fetch(i64 time, ExportDataRequest& request, Form form) const {
  if (!std::in_range<i32>(time)) return kBadTime;
  request = {};
  // The size tells the source where the request ends, so that it does not look for flags in a
  // plain one.
  request.recordSize = form == kPlain ? offsetof(ExportDataRequest, flags) : sizeof request;
  if (form == kPlain) request.trackId = static_cast<u32>(trackId);
  request.timeScale = timeScale;
  request.requestedTime = static_cast<i32>(time);
  request.sampleDuration = 1;
  if (form == kTimesOnly) request.flags = ExportDataRequest::kNoDataWanted;
  if (const Status status = fetch(refCon, &request)) return status;
  return request.descriptionType == kind ? kSuccess : kBadParameter;
}

std::optional<i64> DurationOf(const DataSource& source, i32 timeScale) {
  TimeRecord duration{};
  if (source.Ask('dura', &duration) != kSuccess || !IsDuration(duration)) return std::nullopt;
  return RescaledUp(duration.value, duration.scale, timeScale);
}

std::optional<i64> LongestDuration(const std::vector<std::optional<DataSource>>& sources,
                                   i32 timeScale) {
  i64 longest = 0;
  for (const std::optional<DataSource>& source : sources) {
    // A place without a source counts as 0 and leaves the maximum alone, while a source that
    // cannot tell its length makes the whole answer unknown.
    const std::optional<i64> own = source ? DurationOf(*source, timeScale) : 0;
    if (!own) return std::nullopt;
    longest = std::max(longest, *own);
  }
  return longest > 0 ? std::optional(longest) : std::nullopt;
}

}  // namespace exporting
