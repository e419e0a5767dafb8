#include "export/data_source.h"

#include <utility>

namespace exporting {

Status DataSource::Fetch(i64 time, ExportDataRequest& request, Form form) const {
  if (!std::in_range<i32>(time)) return kBadTime;
  request = {};
  request.recordSize = form == kPlain ? offsetof(ExportDataRequest, flags) : sizeof request;
  if (form == kPlain) request.trackId = static_cast<u32>(trackId);
  request.timeScale = timeScale;
  request.requestedTime = static_cast<i32>(time);
  request.sampleDuration = 1;
  if (form == kTimesOnly) request.flags = ExportDataRequest::kNoDataWanted;
  if (const Status status = fetch(refCon, &request)) return status;
  return request.descriptionType == kind ? kSuccess : kBadParameter;
}

}  // namespace exporting
