#pragma once

#include <span>

#include "host/images.h"
#include "support/scope_exit.h"

namespace exporting {

// Answers what use(bytes) does with the transcoded frame, which lasts as long as that call.
template <class Use>
Status WithTranscodedFrame(Transcoder transcoder, std::span<const u8> frame, Use use) {
  void* data = nullptr;
  u32 size = 0;
  const ScopeExit release([&] { HostImageTranscodeFrameRelease(transcoder, data); });
  if (const Status status = HostImageTranscodeFrame(transcoder, frame.data(),
                                                    static_cast<u32>(frame.size()), &data, &size))
    return status;
  return use({static_cast<const u8*>(data), size});
}

}  // namespace exporting
