#pragma once

#include <span>

#include "host/handle_bytes.h"
#include "host/media.h"
#include "host/movie_exporter_calls.h"

namespace exporting {

// The one sample that a source has handed out, with its description. Its data stay in place until
// the next one. Throws std::bad_alloc.
class SampleBuffer {
 public:
  SampleBuffer() : data_(NewHandle({})), description_(NewHandle({})) {}

  Handle Description() const { return description_.Get(); }

  // The request's seed becomes the index of the sample's description.
  Status Read(Media media, i32 mediaTime, ExportDataRequest& request) {
    HostHandleUnlock(data_.Get());
    if (const Status status = HostMediaGetSample(
            media, data_.Get(), 0, nullptr, mediaTime, nullptr, nullptr, description_.Get(),
            &request.descriptionSeed, 1, nullptr, &request.sampleFlags))
      return status;
    HandOut(request);
    return kSuccess;
  }

  // What is handed out in place of a sample has none of the media's descriptions.
  void Replace(OwnedHandle data, OwnedHandle description, ExportDataRequest& request) {
    data_ = std::move(data);
    description_ = std::move(description);
    request.descriptionSeed = -1;
    request.sampleFlags = 0;
    HandOut(request);
  }

 private:
  void HandOut(ExportDataRequest& request) {
    HostHandleLock(data_.Get());
    request.data = *data_.Get();
    request.dataSize = HostHandleSize(data_.Get());
    request.description = description_.Get();
  }

  OwnedHandle data_, description_;
};

}  // namespace exporting
