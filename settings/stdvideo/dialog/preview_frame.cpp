/*
 * Compresses one picture for the preview with the stored settings. CompressPreviewFrame wraps the
 * pixels in a pixel buffer, opens a session with one-pass options and encodes a single frame; the
 * session hands the result to KeepFrame, which copies it into the caller's image. The stored
 * passes are changed for a moment on the way and put back.
 */
#include "settings/stdvideo/dialog/preview_frame.h"

#include "host/offscreens.h"
#include "host/rectangles.h"
#include "host/sessions.h"
#include "settings/records.h"
#include "support/scope_exit.h"

namespace stdvideo {
namespace {

using settings::preview::CompressedImage;

// In units of 1/600 second, so the frame lasts 40/600 = 1/15 second.
constexpr i32 kTimeScale = 600, kDuration = 40;
constexpr u32 kArgb = 32;

Status KeepFrame(void* image, CompressionSession, Status status, EncodedFrame frame) {
  ImageDescHandle description = nullptr;
  if (status == kSuccess) status = HostEncodedFrameImageDesc(frame, &description);
  if (status != kSuccess) return status;
  const u32 size = HostEncodedFrameSize(frame);
  // Copying allocates memory, which could move an unlocked block while its bytes are being read.
  const HandleLock lock(description);
  // Built apart and moved over at the end, so a failure halfway leaves the caller's image as it
  // was.
  CompressedImage made;
  status = HostHandleFromBytes(*description, made.description.Out(), HostHandleSize(description));
  if (status == kSuccess)
    status = HostHandleFromBytes(HostEncodedFrameData(frame), made.data.Out(), size);
  if (status != kSuccess) return status;
  // The description has to state the length of the data it goes with.
  DescriptionOf(made.description.Get()).dataSize = static_cast<i32>(size);
  *static_cast<CompressedImage*>(image) = std::move(made);
  return kSuccess;
}

Status GetOnePassOptions(Video& video, CompressionOptions* options) {
  const auto passes = video.Read<settings::MpesRecord>('mpes');
  // Runs on every way out, after the options have been taken, so the user's passes survive a
  // failure too.
  const ScopeExit restore([&] { video.Write('mpes', passes); });
  ComponentResult result = video.Write('mpes', settings::MpesRecord{});
  // Those of StdC alone, for the preview has its own size: neither bars nor an aperture belong
  // there.
  if (result == 0) result = CallStdCompressionGetSessionOptions(video.stdc, options);
  return static_cast<Status>(result);
}

}  // namespace

Status CompressPreviewFrame(Video& video, PixMapHandle pixels, CompressedImage* image) {
  Owned<CompressionOptions, HostCompressionOptionsRelease> options;
  if (const Status status = GetOnePassOptions(video, options.Out())) return status;

  const i32 width = WidthOf((*pixels)->bounds), height = HeightOf((*pixels)->bounds);
  Owned<PixelBuffer, HostPixelBufferRelease> buffer;
  HostPixelsLock(pixels);
  if (const Status status = HostPixelBufferNewWithBytes(
          nullptr, width, height, kArgb, HostPixmapBaseAddress(pixels), HostPixmapRowBytes(*pixels),
          nullptr, nullptr, nullptr, buffer.Out()))
    return status;

  const EncodedFrameCallback callback{KeepFrame, image, nullptr};
  // Declared after the options, the buffer and the callback, so it is released before them.
  Owned<CompressionSession, HostCompressionSessionRelease> session;
  Status status = HostCompressionSessionNew(
      nullptr, width, height, video.Read<settings::SptlRecord>('sptl').codecType, kTimeScale,
      options.Get(), nullptr, &callback, session.Out());
  if (status == kSuccess)
    status = HostCompressionSessionEncodeFrameValue(session.Get(), buffer.Get(), 0, kDuration, 0,
                                                    nullptr, nullptr, nullptr);
  // Encoding may merely queue the frame. Asking for delivery makes KeepFrame run while the session
  // still exists, so the image is filled on return.
  return status ? status : HostCompressionSessionDeliverFramesValue(session.Get(), 1, 0, 0, 0);
}

}  // namespace stdvideo
