/*
 * Decodes compressed frames in a session of the host and passes the pictures to a receiver. After
 * Begin, Decode keeps a copy of each frame in pending_ and hands it to the session, which answers
 * through the Decoded callback; Flush flushes the session. Failures inside the callback are kept
 * in failure_, which Decode and Flush return in preference to their own status.
 */
#include "export/video/frame_decoder.h"

#include "host/components.h"
#include "host/handle_bytes.h"
#include "support/no_throw.h"

namespace exporting {

Status FrameDecoder::Begin(const VideoSettings& video, ImageDescHandle description,
                           KWDictionary attributes) {
  const ImageFormatDesc source = DescriptionOf(description);
  const ComponentSpec decompressors{'imdc', source.codecType, 0, 0, 0};
  // Finding no codec or no such resource is no failure; only a lack of memory ends the setup here.
  if (const Component codec = HostComponentNextMatch(0, &decompressors))
    if (HostComponentFetchPublicResource(codec, 'sent', 1, trailer_.Out()) == kOutOfMemory)
      return kOutOfMemory;

  OwnedDecompressionOptions options;
  if (const Status status = NewDecompressionOptions(video, source, options)) return status;
  // The session gets this object's address, so the decoder must not move while the session is in
  // use.
  const DecodedFrameCallback callback{Decoded, this};
  if (const Status status = HostDecompressionSessionNew(nullptr, description, attributes,
                                                        options.Get(), &callback, session_.Out()))
    return status;
  // Decoded marks such pictures as damaged. A session that refuses the property is not treated as
  // a failure.
  const Bool8 deliversDamaged = 1;
  HostDecompressionSessionSetProperty(session_.Get(), 'icds', 'cwer', 1, &deliversDamaged);
  return kSuccess;
}

Status FrameDecoder::Decode(std::span<const u8> data, const TimedFrame& frame) {
  constexpr u32 kHasDisplayTimes = 0x14;
  const std::span<const u8> trailer = HandleBytes(trailer_.Get());
  // The session may need the bytes after this call, so they are copied. The entry's address
  // travels along and comes back as the callback's source, so entries must stay where they are.
  // The trailer is added before the pointer is taken, because growing may move the bytes.
  Pending& pending = pending_.emplace_back(Pending{{data.begin(), data.end()}, frame});
  pending.bytes.insert(pending.bytes.end(), trailer.begin(), trailer.end());

  FrameTimeRecord at{};
  at.value = frame.time;
  at.scale = timeScale_;
  at.duration = static_cast<i32>(frame.duration);
  at.recordSize = sizeof at;
  at.flags = kHasDisplayTimes;
  if (const Status status = HostDecompressionSessionDecodeFrame(
          session_.Get(), pending.bytes.data(), static_cast<u32>(pending.bytes.size()), nullptr,
          &at, &pending))
    return status;
  const Status status =
      HostDecompressionSessionDeliverFrames(session_.Get(), frame.time, timeScale_, 0);
  return failure_ ? failure_ : status;
}

Status FrameDecoder::Repeat(const TimedFrame& frame) {
  // Before any difference frame was decoded there is nothing to show again, and the receiver is
  // not called.
  if (!lastDifference_) return kSuccess;
  TimedFrame again = frame;
  again.isDamaged = lastIsDamaged_;
  return receiver_(lastDifference_.Get(), again);
}

Status FrameDecoder::Flush() {
  const Status status = HostDecompressionSessionFlush(session_.Get());
  return failure_ ? failure_ : status;
}

void FrameDecoder::Decoded(void* refCon, Status status, u32 flags, PixelBuffer buffer, i64 time,
                           i64 duration, u32, void* source) {
  constexpr Status kDrawnInPart = -1;
  FrameDecoder& decoder = *static_cast<FrameDecoder*>(refCon);
  const auto* pending = static_cast<const Pending*>(source);
  // The first failure stays. A picture drawn in part is none: it goes on, marked as damaged.
  if (decoder.failure_ == kSuccess && status != kDrawnInPart) decoder.failure_ = status;
  // After a failure the receiver gets nothing more. Exceptions must not pass through the host that
  // called, so they become a status.
  if (decoder.failure_ == kSuccess && (flags & DecodedFrameCallback::kHasBuffer))
    decoder.failure_ = WithoutThrowing([&] {
      TimedFrame frame = pending->frame;
      frame.time = time;
      frame.duration = duration;
      frame.isDamaged = status != kSuccess;
      if (frame.isDifference) {
        // Retained, because the buffer has to outlast this callback for Repeat. This also happens
        // for frames on the way, which the receiver does not get.
        decoder.lastDifference_.Reset(HostPixelBufferRetain(buffer));
        decoder.lastIsDamaged_ = frame.isDamaged;
      }
      return frame.isOnTheWay ? kSuccess : decoder.receiver_(buffer, frame);
    });
  // Comes last, since it destroys the entry that the code above reads, and also runs after a
  // failure, so that the copied bytes are released.
  if (flags & DecodedFrameCallback::kDoneWithSource) decoder.Forget(pending);
}

void FrameDecoder::Forget(const Pending* pending) {
  // Found by address, as two entries may hold equal contents.
  pending_.remove_if([&](const Pending& other) { return &other == pending; });
}

}  // namespace exporting
