#include "export/offscreen.h"
#include "export/sources/video_source.h"
#include "host/images.h"

namespace exporting {
namespace {

class RenderingSource final : public VideoSource {
 public:
  explicit RenderingSource(FourCC pixelFormat) : pixelFormat_(pixelFormat) {}
  ~RenderingSource() override {
    if (world_) HostMovieSetDrawTarget(movie_, oldTarget_, oldDevice_);
  }

 private:
  i64 NextFrameTime(i64 time) const override {
    constexpr FourCC kFrameSteps = 'step';
    i32 next = -1;
    HostMovieFindNextTime(movie_, kNextPicture, 1, &kFrameSteps, static_cast<i32>(time), 1, &next,
                          nullptr);
    if (next < 0) next = HostMovieGetDuration(movie_);
    return next > time ? next : end_;
  }

  Status DeliverFrame(i64 time, ExportDataRequest& request) override {
    if (!world_)
      if (const Status status = BecomeDrawTarget()) return status;
    const TimeRecord at{time, scale_, nullptr};
    HostMovieSetTime(movie_, &at);
    if (const Status status = HostMovieResetMatrix(movie_, 0, 0)) return status;

    request.data = HostPixmapBaseAddress(HostOffscreenPixmap(world_.Get()));
    request.dataSize = static_cast<u32>(DescriptionOf(description_.Get()).dataSize);
    request.description = description_.Get();
    request.descriptionSeed = 1;
    return kSuccess;
  }

  Status BecomeDrawTarget() {
    Rect box{};
    HostMovieGetBox(movie_, &box);
    OwnedOffscreen world;
    if (const Status status = NewErasedOffscreen(pixelFormat_, box, world)) return status;
    if (const Status status =
            HostImageDescFromPixmap(HostOffscreenPixmap(world.Get()), description_.Out()))
      return status;
    HostMovieGetDrawTarget(movie_, &oldTarget_, &oldDevice_);
    world_ = std::move(world);
    HostMovieSetDrawTarget(movie_, world_.Get(), nullptr);
    return kSuccess;
  }

  const FourCC pixelFormat_;
  OwnedOffscreen world_;
  OwnedHandle description_;
  Port oldTarget_ = nullptr;
  Device oldDevice_ = nullptr;
};

}  // namespace

OwnedSource NewRenderingSource(FourCC pixelFormat) {
  return std::make_unique<RenderingSource>(pixelFormat);
}

}  // namespace exporting
