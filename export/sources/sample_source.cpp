#include <algorithm>
#include <map>

#include "export/sources/sample_buffer.h"
#include "export/sources/video_source.h"
#include "export/times.h"
#include "host/drawing.h"
#include "host/images.h"
#include "settings/record_chain.h"
#include "support/numbers.h"

namespace exporting {
namespace {

class SampleSource final : public VideoSource {
  bool NeedsOwnCopy() const override { return true; }
  i64 NextFrameTime(i64 time) const override { return NextSampleTime(time); }

  // Ordinarily the media's own scale, in which every sample begins at a whole unit. But many media
  // count one unit a frame or a slide, and what is asked for may lie in between. Then it is the
  // smallest multiple that is as fine as the movie's, and fine at all.
  i32 ScaleOfCopy() const override {
    const i64 ofMedia = HostMediaGetTimeScale(HostTrackMedia(track_));
    const i64 least = RateFits(ofMedia) && RangeFits(ofMedia)
                          ? ofMedia
                          : std::max(HostTimeScale(movie_), kFineScale);
    return Saturate<i32>((least + ofMedia - 1) / ofMedia * ofMedia);
  }

  // Whether the range begins at a whole unit of that scale, as do the edits in it, and none of them
  // plays so fast that samples are shorter than a unit.
  bool RangeFits(i64 scale) const {
    const auto isWhole = [&](i64 time) { return time * scale % HostTimeScale(movie_) == 0; };
    if (!isWhole(start_)) return false;
    for (i32 from = 0, next = 0; next >= 0 && from < end_; from = next) {
      HostTrackFindNextTime(track_, kNextEdit, from, kNormalRate, &next, nullptr);
      const i32 until = next >= 0 ? next : HostTrackGetDuration(track_);
      if (until <= start_) continue;
      if (!isWhole(from) || !isWhole(until) || HostTrackRateAt(track_, from) > kNormalRate)
        return false;
    }
    return true;
  }

  Status DeliverFrame(i64 time, ExportDataRequest& request) override {
    // A range that was rounded up ends one unit behind the track.
    const i32 inside = static_cast<i32>(time == HostTrackGetDuration(track_) ? time - 1 : time);
    const i32 mediaTime = HostTrackMapTimeToMedia(inside, track_);
    if (mediaTime == -1) return DeliverEmptyPicture(request);

    if (const Status status = ReadPicture(mediaTime, request)) return status;
    if (request.dataSize == 0) return DeliverEmptyPicture(request);
    return UseEarliestDescription(request.descriptionSeed);
  }

  // Recorders store an empty sample for a picture that stays. It stands for the last one before it
  // that has bytes; if there is none, the request gets no data.
  Status ReadPicture(i32 mediaTime, ExportDataRequest& request) {
    const Media media = HostTrackMedia(track_);
    i32 shown = mediaTime;
    for (i32 begin = 1; begin > 0; shown = begin - 1) {
      if (staysSince_ <= shown && shown <= staysUntil_) shown = staysSince_;
      if (const Status status = sample_.Read(media, shown, request)) return status;
      if (request.dataSize != 0) break;
      HostMediaTimeToSample(media, shown, nullptr, &begin, nullptr);
    }
    staysSince_ = std::max(shown, 0);
    staysUntil_ = mediaTime;
    return kSuccess;
  }

  Status DeliverEmptyPicture(ExportDataRequest& request) {
    Fixed width = 0, height = 0;
    HostTrackGetDimensions(track_, &width, &height);
    const Rect frame{0, 0, static_cast<i16>(height >> 16), static_cast<i16>(width >> 16)};

    const Owned<PictureHandle, HostPictureRelease> picture(HostPictureRecordBegin(&frame));
    if (!picture) return kOutOfMemory;
    HostRectErase(&frame);
    HostPictureRecordEnd();
    if (const Status status = HostDrawError()) return status;

    OwnedHandle data(HostHandleDuplicate(picture.Get()));
    if (!data) return kOutOfMemory;
    ImageFormatDesc description = PlainImageDescription('gfxp', frame.right, frame.bottom, 24);
    description.vendor = 'brnl';
    sample_.Replace(std::move(data), NewHandle(settings::BytesOfValue(description)), request);
    return kSuccess;
  }

  // Every change of description makes the writer begin anew, so those that the decompressor treats
  // alike are handed out as one.
  Status UseEarliestDescription(i32& index) {
    if (index == 1) return kSuccess;
    if (!earliest_.contains(index)) {
      i32 found = index;
      if (const Status status = FindEarliestAlike(found)) return status;
      earliest_[index] = found;
    }
    if (earliest_[index] == index) return kSuccess;
    index = earliest_[index];
    HostMediaGetSampleDescription(HostTrackMedia(track_), index, sample_.Description());
    return HostMovieError();
  }

  Status FindEarliestAlike(i32& index) const {
    constexpr u32 kNormalAccuracy = 512;
    MemoryWatch watch;
    Owned<ImageSequence, HostSequenceEnd> sequence;
    if (!watch(HostSequenceDecompressBegin(sequence.Out(), sample_.Description(), nullptr, nullptr,
                                           nullptr, nullptr, kDitherMode, nullptr, 0,
                                           kNormalAccuracy, 0)))
      return watch.Failure();

    // A decompressor may call any description equivalent, and leave the rest to its caller.
    const ImageFormatDesc own = DescriptionOf(sample_.Description());
    const auto fits = [&own](const ImageFormatDesc& format) {
      return format.codecType == own.codecType && format.width == own.width &&
             format.height == own.height;
    };
    const OwnedHandle other = NewHandle({});
    for (i32 earlier = 1; earlier < index; ++earlier) {
      HostMediaGetSampleDescription(HostTrackMedia(track_), earlier, other.Get());
      Bool8 same = 0;
      if (watch(HostMovieError()) && fits(DescriptionOf(other.Get())) &&
          watch(HostSequenceIsDescriptionEquivalent(sequence.Get(), other.Get(), &same)) && same)
        index = earlier;
    }
    return watch.Failure();
  }

  SampleBuffer sample_;
  i32 staysSince_ = 0, staysUntil_ = -1;  // media times of one picture that was found
  std::map<i32, i32> earliest_;
};

}  // namespace

OwnedSource NewSampleSource() { return std::make_unique<SampleSource>(); }

}  // namespace exporting
