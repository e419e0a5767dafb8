#include "export/sources/video_source.h"

#include "runtime/property_table.h"

namespace exporting {

Status VideoSource::Answer(FourCC code, void* value) {
  if (code != 'frco') return MovieSource::Answer(code, value);
  i64 frames = 0;
  for (i64 time = start_; time < end_; time = NextFrameTime(time)) ++frames;
  StorePropertyValue(value, frames);
  return kSuccess;
}

Status VideoSource::Deliver(i64 time, ExportDataRequest& request) {
  request.data = nullptr;
  request.dataSize = 0;
  request.description = nullptr;
  request.descriptionSeed = -1;
  request.sampleFlags = 0;
  if (manner_ == kOlder || !HasFlag(request, ExportDataRequest::kNoDataWanted))
    if (const Status status = DeliverFrame(time, request)) return AsFailure(status);
  request.sampleCount = 1;
  request.sampleDuration = DurationUntil(NextFrameTime(time), request);
  return kSuccess;
}

}  // namespace exporting
