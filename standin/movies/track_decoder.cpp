#include "standin/movies/track_decoder.h"

#include <utility>

namespace {

const std::vector<u8>& DescriptionOfSample(const MediaRecord& media, i64 sample) {
  return media.descriptions[media.samples.Sample(sample).description].bytes;
}

// Pictures are decoded for RGB whatever port they go to, so that one decoder serves all ports.
PixMap AnyRgbMap() {
  PixMap map{};
  map.pixelSize = 32;
  return map;
}

}  // namespace

Status TrackDecoder::MoveTo(const MediaRecord& media, i64 sample) {
  // What later frames or a failed one have drawn must not show through; and a client may have
  // replaced the description.
  i64 shown = std::exchange(shown_, kNone);
  if (shown == kNone || shown > sample || description_ != DescriptionOfSample(media, shown)) {
    decompressor_.reset();
    shown = kNone;
  }
  // A sample without bytes keeps the picture before it, so nothing can begin there.
  const i64 first = shown + 1;
  i64 next = media.samples.KeyAtOrBefore(sample, first);
  while (next > first && media.samples.Sample(next).bytes == 0)
    next = media.samples.KeyAtOrBefore(next - 1, first);
  for (; next <= sample; ++next)
    if (const Status status = Decode(media, next)) return status;
  shown_ = sample;
  return kSuccess;
}

Status TrackDecoder::Decode(const MediaRecord& media, i64 sample) {
  if (!decompressor_ || description_ != DescriptionOfSample(media, sample)) {
    description_ = DescriptionOfSample(media, sample);
    decompressor_.emplace(NewHeapHandle(description_));
    if (const Status status = decompressor_->OpenStatus()) return status;
  }
  if (media.samples.Sample(sample).bytes == 0) return kSuccess;  // the picture stays
  if (const Status status = ReadSamples(media, sample, 1, frame_)) return status;
  return decompressor_->Decode(frame_, AnyRgbMap(), kCopyMode);
}
