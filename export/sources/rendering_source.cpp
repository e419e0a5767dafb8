/*
 * Makes video frames by drawing the movie offscreen at the time asked for. The first frame creates
 * the offscreen world and its description, and later ones reuse them, so a frame's data last only
 * until the next is drawn. Drawing borrows the movie's target and current time and puts both back.
 * The source also decides when the movie must be copied into a finer scale, and where its visible
 * content ends.
 */
#include <algorithm>

#include "export/offscreen.h"
#include "export/sources/video_source.h"
#include "export/times.h"
#include "host/images.h"
#include "host/media.h"
#include "support/numbers.h"
#include "support/scope_exit.h"

namespace exporting {
namespace {

class RenderingSource final : public VideoSource {
 public:
  explicit RenderingSource(FourCC pixelFormat) : pixelFormat_(pixelFormat) {}

 private:
  i64 NextFrameTime(i64 time) const override {
    constexpr FourCC kFrameSteps = 'step';
    i32 next = -1;
    HostMovieFindNextTime(movie_, kNextPicture, 1, &kFrameSteps, static_cast<i32>(time), 1, &next,
                          nullptr);
    // A negative time means that no further change was found, so the last picture lasts until the
    // movie ends. If even that is not later than the given time, end_ is taken.
    if (next < 0) next = HostMovieGetDuration(movie_);
    return next > time ? next : end_;
  }

  // A movie whose pictures change between its units would lose some, or show them late. So would
  // frames of a chosen rate that begin there.
  bool NeedsOwnCopy() const override {
    const i32 scale = HostTimeScale(movie_);
    const auto changesBetweenUnits = [scale](Track track) {
      // With a movie scale of 600, media that count 25 units a second change on whole units, but
      // media that count 2997 do not.
      return scale % HostMediaGetTimeScale(HostTrackMedia(track)) != 0 ||
             !PlaysAtNormalSpeed(track);
    };
    return scale < kFineScale &&
           (!RateFits(scale) ||
            std::ranges::any_of(EnabledTracksOfType(movie_, 'vide'), changesBetweenUnits));
  }
  // A multiple of the movie's own, so that tracks which change together still do.
  i32 ScaleOfCopy() const override {
    const i64 ofMovie = HostTimeScale(movie_);
    // Rounds up to a multiple: a finest scale of 2997 and a movie scale of 600 give 5 * 600 =
    // 3000.
    return Saturate<i32>((FinestScale() + ofMovie - 1) / ofMovie * ofMovie);
  }

  // Sound often goes on a little longer, and there is nothing to be seen then.
  i32 EndOfContent() const override {
    i32 end = 0;
    for (const Track track : SeenTracks(movie_)) end = std::max(end, HostTrackGetDuration(track));
    return end;
  }

  Status DeliverFrame(i64 time, ExportDataRequest& request) override {
    if (!world_)
      if (const Status status = MakeWorld()) return status;
    if (const Status status = Draw(time)) return status;

    request.data = HostPixmapBaseAddress(HostOffscreenPixmap(world_.Get()));
    request.dataSize = static_cast<u32>(DescriptionOf(description_.Get()).dataSize);
    request.description = description_.Get();
    // One description serves all frames, so the seed never changes.
    request.descriptionSeed = 1;
    return kSuccess;
  }

  Status MakeWorld() {
    Rect box{};
    HostMovieGetBox(movie_, &box);
    OwnedOffscreen world;
    if (const Status status = NewErasedOffscreen(pixelFormat_, box, world)) return status;
    if (const Status status =
            HostImageDescFromPixmap(HostOffscreenPixmap(world.Get()), description_.Out()))
      return status;
    if (const Status status = DescribeFields(box.bottom - box.top)) return status;
    // Kept only when all else has succeeded. After a failure world_ is still empty, and the next
    // frame tries again from the start.
    world_ = std::move(world);
    return kSuccess;
  }

  // Drawn pictures have the fields of the movie's own if all have them, and keep their rows.
  Status DescribeFields(i32 height) {
    PictureFields fields;
    const auto hasTwoFields = [&](ImageDescHandle description) {
      fields = {};
      HostImageDescGetProperty(description, 'idsc', 'fiel', sizeof fields, &fields, nullptr);
      // Field rows are only right at the stored height, so a picture drawn taller or shorter gets
      // no field description.
      return fields.count == 2 && DescriptionOf(description).height == height;
    };
    for (const Track track : EnabledTracksOfType(movie_, 'vide'))
      if (!AreDescribedAs(track, hasTwoFields)) return kSuccess;
    // The count is still 0 if there was no description to look at.
    if (fields.count == 0) return kSuccess;
    return HostImageDescSetProperty(description_.Get(), 'idsc', 'fiel', sizeof fields, &fields);
  }

  Status Draw(i64 time) {
    Port target = nullptr;
    Device device = nullptr;
    HostMovieGetDrawTarget(movie_, &target, &device);
    // The time is captured here, before it is changed below. The target and time are put back on
    // every way out, after the result of the drawing is known.
    const ScopeExit putBack([&, before = HostMovieGetCurrentTime(movie_, nullptr)] {
      HostMovieSetDrawTarget(movie_, target, device);
      HostMovieSetTimeValue(movie_, before);
    });
    HostMovieSetDrawTarget(movie_, world_.Get(), nullptr);
    HostMovieUpdate(movie_);
    const TimeRecord at{time, scale_, nullptr};
    HostMovieSetTime(movie_, &at);
    return HostMovieIdle(movie_, 0, 0);
  }

  const FourCC pixelFormat_;
  OwnedOffscreen world_;
  OwnedHandle description_;
};

}  // namespace

OwnedSource NewRenderingSource(FourCC pixelFormat) {
  return std::make_unique<RenderingSource>(pixelFormat);
}

}  // namespace exporting
