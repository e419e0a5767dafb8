/*
 * Turns the samples of a source into samples of a video track in one of three ways: copied as they
 * are, put through an image transcoder, or drawn as pictures and compressed. BeginSource chooses
 * the way from a frame's description and describes the output, so it has to come before the frames
 * that Take and TakeOnTheWay send along. Each frame then ends as a written sample, as more time
 * for the last one, or merely as a drawn picture that later ones build on.
 */
#include <algorithm>

#include "export/times.h"
#include "export/transcoding.h"
#include "export/video/frame_filter.h"
#include "export/video/source_picture.h"
#include "export/video/video_writer.h"
#include "host/settings_calls.h"
#include "support/numbers.h"

namespace exporting {
namespace {

class SequenceWriter final : public VideoWriter {
 public:
  SequenceWriter(const DataSource& source, TrackDestination destination, VideoSettings video)
      : VideoWriter(source, destination, std::move(video), false) {}

 private:
  // What serves the frames of one description. With neither transcoder nor compressor they are
  // copied.
  struct Route {
    // Destroyed in reverse order: the compressor goes before the pictures it reads, and the
    // transcoder before its descriptions.
    OwnedHandle source, transcoded;
    Owned<Transcoder, HostImageTranscodeEnd> transcoder;
    std::optional<FrameFilter> filter;
    SourcePicture picture;
    OwnedInstance compressor;

    PixMapHandle Pixels() const { return filter ? filter->Result() : picture.Pixels(); }
  };

  Status BeginSource(const ExportDataRequest& frame) override {
    // Flushed first, since what was written so far belongs to the old description and its route
    // ends on the next line.
    if (const Status status = output_.Flush()) return status;
    Route& route = route_.emplace();
    route.source.Reset(HostHandleDuplicateChecked(frame.description));
    if (!route.source) return kOutOfMemory;
    TakeMissingSize(route.source.Get());

    const FourCC codec = video_.spatial.codecType;
    const bool suits = Suits(DescriptionOf(route.source.Get()));
    // Codec 0 copies whatever the size, depth or filter. Otherwise a 'jpeg' source of 640 x 480 is
    // copied for 'jpeg' frames of that size, but is drawn and compressed for 320 x 240.
    if (codec == 0 || (suits && DescriptionOf(route.source.Get()).codecType == codec))
      return output_.Describe(route.source.Get());
    if (suits) {
      const Status status = BeginTranscoding(DataOf(frame));
      if (status == kSuccess) return output_.Describe(route.transcoded.Get());
      // Other failures only rule out transcoding, and the frames are compressed instead.
      if (status == kOutOfMemory) return status;
      route.transcoder.Reset();
    }
    if (const Status status = BeginPictures(DataOf(frame))) return status;
    return BeginCompressing();
  }

  bool Suits(const ImageFormatDesc& source) const {
    const Rect bounds = video_.FrameRect();
    // A filter needs pixels, so it rules out both copying and transcoding. Depth 0 accepts any
    // depth.
    return video_.mayCopy && !video_.filter &&
           (video_.spatial.depth == 0 || video_.spatial.depth == source.depth) &&
           source.width == bounds.right && source.height == bounds.bottom;
  }

  // A transcoder is tried on the first frame before it is trusted.
  Status BeginTranscoding(std::span<const u8> first) {
    if (const Status status = HostImageTranscodeBegin(
            route_->transcoder.Out(), route_->source.Get(), video_.spatial.codecType,
            route_->transcoded.Out(), first.data(), static_cast<u32>(first.size())))
      return status;
    // The result is dropped here; Copy transcodes each frame anew when it is written.
    return WithTranscodedFrame(route_->transcoder.Get(), first,
                               [](std::span<const u8>) { return kSuccess; });
  }

  Status BeginPictures(std::span<const u8> first) {
    if (!video_.filter) return route_->picture.Begin(video_, route_->source.Get(), first);
    FrameFilter& filter = route_->filter.emplace();
    if (const Status status = filter.Begin(video_.filter.Get(), 'BGRA', video_.FrameRect()))
      return status;
    return filter.SetSource(route_->source.Get());
  }

  Status BeginCompressing() {
    if (const Status status = HostComponentOpenDefaultOut('scdi', 'imag', route_->compressor.Out()))
      return status;
    const Instance compressor = route_->compressor.Get();
    if (const Status status = GiveCompressionSettings(video_, compressor)) return status;
    ImageDescHandle compressed = nullptr;
    // Begins from the route's pixels, so BeginPictures has to have succeeded before.
    if (const Status status =
            CallStdCompressionSequenceBegin(compressor, route_->Pixels(), nullptr, &compressed))
      return status;
    // This lets a frame come back with size 0, which Compress turns into more time for the last
    // sample.
    CallStdCompressionSetCompressFlags(compressor, kDropsSimilarFrames);
    return output_.Describe(compressed);
  }

  Status Take(const ExportDataRequest& frame, i32 duration) override {
    if (route_->compressor) {
      const Status status = Show(frame);
      return status ? status : Compress(duration);
    }
    if (!IsRepeated()) return Copy(frame, duration);
    output_.LengthenLast(duration);
    return kSuccess;
  }

  Status TakeOnTheWay(const ExportDataRequest& frame, i64 duration) override {
    if (route_->compressor) return Show(frame);
    // A copied difference frame must be in the track for later ones to build on. Its time is taken
    // from the sample before: 100 units become 99 and 1, and the total stays.
    output_.LengthenLast(-duration);
    return Copy(frame, duration);
  }

  Status Copy(const ExportDataRequest& frame, i64 duration) {
    const std::span<const u8> data = DataOf(frame);
    // The source's flags go only with its own bytes, not with transcoded ones.
    if (!route_->transcoder) return output_.Write({data, duration, frame.sampleFlags});
    return WithTranscodedFrame(route_->transcoder.Get(), data, [&](std::span<const u8> out) {
      return output_.Write({out, duration});
    });
  }

  Status Show(const ExportDataRequest& frame) {
    const std::span<const u8> data = DataOf(frame);
    // Rendered even when the frame is repeated, as the result may depend on the time.
    if (route_->filter)
      return route_->filter->Render(data, static_cast<i32>(time_), FilterDuration());
    return IsRepeated() ? route_->picture.ShowAgain(data) : route_->picture.Show(data);
  }

  Status Compress(i32 duration) {
    const Instance compressor = route_->compressor.Get();
    if (video_.rate.dataRate != 0) {
      // In milliseconds, and at least 1: 60 units at 600 per second give 100, while 1 unit at
      // 30000 would give 0.
      video_.rate.frameDuration =
          std::max(Saturate<u32>(Rescaled(duration, source_.timeScale, 1000)), 1u);
      if (CallStdCompressionSetInfo(compressor, 'drat', &video_.rate) == kOutOfMemory)
        return kOutOfMemory;
    }
    Handle data = nullptr;
    u32 size = 0;
    i16 flags = 0;
    if (const Status status = CallStdCompressionSequenceFrame(compressor, route_->Pixels(), nullptr,
                                                              &data, &size, &flags))
      return status;
    if (size == 0) {
      output_.LengthenLast(duration);
      return kSuccess;
    }
    // The handle must not move while its bytes are written, and it may be larger than the frame,
    // hence the cut to size.
    const HandleLock lock(data);
    return output_.Write({lock.Bytes().first(size), duration, static_cast<u16>(flags)});
  }

  // Empty until the first BeginSource, and replaced as a whole by each later one.
  std::optional<Route> route_;
};

}  // namespace

OwnedTrackWriter NewSequenceWriter(const DataSource& source, TrackDestination destination,
                                   VideoSettings video) {
  return std::make_unique<SequenceWriter>(source, destination, std::move(video));
}

}  // namespace exporting
