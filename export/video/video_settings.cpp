/*
 * Gathers how one video track is to be written by putting questions to the exporter and the data
 * source, then settles the values that depend on several answers. The exporter is asked first, if
 * the source wishes it, so that the source's answers replace its own. Geometry, compression and
 * duration come next, then the codec, and last the branch for a session or a sequence, which
 * settles sizes and frame times from all of these. The finished record later feeds
 * GiveCompressionSettings and FrameDuration.
 */
#include "export/video/video_settings.h"

#include <algorithm>

#include "export/apertures.h"
#include "export/times.h"
#include "export/video/frame_filter.h"
#include "export/video/level_limits.h"
#include "export/video/passes.h"
#include "host/image_codec_calls.h"
#include "host/settings_calls.h"
#include "settings/image_compressors.h"
#include "support/numbers.h"

namespace exporting {
namespace {

Status AskExporter(const SettingsQuery& exporter, VideoSettings& video) {
  constexpr u32 kUsualDataRate = 256000;
  Questions ask(exporter);
  ask('dint', video.deinterlace);
  ask('wdth', video.frame.width);
  ask('hegt', video.frame.height);
  // Without an answer the samples are copied, and none of the questions about compression below is
  // put.
  if (!ask('sptl', video.spatial)) video.spatial.codecType = 0;
  if (video.spatial.codecType != 0) {
    ask('tprl', video.temporal);
    if (!ask('drat', video.rate)) video.rate.dataRate = kUsualDataRate;
    ask('cmfr', video.manufacturer);
    ask('cdec', video.codecSettings);
    ask('psfr', video.maxPartSyncFrameInterval);
    ask('mpes', video.passes);
    ask('bfra', video.mayReorder);
    ask('hard', video.hardLimits);
    ask('ends', video.streamEnds);
  }
  ask('iflt', video.filter);
  ask('trnc', video.mayCopy);
  ask('chap', video.isChapterTrack);
  return ask.Failure();
}

void AskGeometry(Questions& ask, VideoSettings& video) {
  ask('dint', video.deinterlace);
  ask('wdth', video.frame.width);
  ask('hegt', video.frame.height);
  ask('twdt', video.track.width);
  ask('thgt', video.track.height);
  ask('pasp', video.aspect);
  ask('clap', video.aperture);
  ask('scam', video.scalingMode);
  ask('dscm', video.apertureScaling);
  ask('srap', video.sourceApertureMode);
  ask('swid', video.source.width);
  ask('shgt', video.source.height);
  if (!video.apertureScaling) video.apertureScaling = DefaultScalingFor(video.sourceApertureMode);
}

void AskCompression(Questions& ask, VideoSettings& video) {
  // Any answer counts, even one that names the exporter's codec again. Only the temporal quality
  // is cleared in the temporal record, so the exporter's frame rate stays unless 'tprl' is
  // answered below.
  if (ask('sptl', video.spatial)) {  // what the exporter said was meant for another codec
    video.temporal.temporalQuality = 0;
    video.rate.dataRate = 0;
    video.codecSettings.Reset();
  }
  if (video.spatial.codecType != 0) {
    ask('tprl', video.temporal);
    ask('drat', video.rate);
    ask('cmfr', video.manufacturer);
  }
  ask('cdec', video.codecSettings);
  ask('iflt', video.filter);
  // Options may be stored for a filter that was never chosen.
  if (EffectTypeOf(video.filter.Get()) == 0) video.filter.Reset();
}

Status AskPasses(Questions& ask, VideoSettings& video) {
  ask('psfr', video.maxPartSyncFrameInterval);
  ask('mpes', video.passes);
  MemoryWatch watch;
  if (video.passes.multiPass) {
    CodecTraits traits{};
    video.passes.multiPass = watch(CallImageCodecGetInfo(video.spatial.codec, &traits)) &&
                             (traits.compressFlags & CodecTraits::kCanRunPasses);
  }
  // Option 0 opens the run to as many as kMostPasses. Any other option leaves mostPasses at 1,
  // even though multiPass stays set.
  if (video.passes.multiPass && video.passes.option == 0)
    video.mostPasses = video.passes.option = kMostPasses;
  ask('bfra', video.mayReorder);
  ask('hard', video.hardLimits);
  ask('ends', video.streamEnds);
  return watch.Failure();
}

stdvideo::Size WholePixels(FixedSize size) {
  return {static_cast<u32>(std::max(size.width, 0)) >> 16,
          static_cast<u32>(std::max(size.height, 0)) >> 16};
}

void SettleFrameSize(VideoSettings& video) {
  // Missing sides are filled in before the frame becomes the box. A width of 32 chosen for a
  // source of 64 x 48 gives a box of 32 x 48, and fitting makes the frame 32 x 24. Without the
  // source's size the frame stays empty for now.
  if (video.frame.width == 0) video.frame.width = video.source.width;
  if (video.frame.height == 0) video.frame.height = video.source.height;
  if (video.scalingMode != 'fit ' && video.scalingMode != 'fitn') return;
  video.box = std::exchange(video.frame, {});
  if (video.source.Given()) video.FitIntoBox(video.source);
}

// Two values of a frame rate stand for the highest that the codec's level allows.
Fixed ResolvedRate(Fixed rate, const VideoSettings& video) {
  if (rate != 0x7FFF0000 && rate != 0x7FFF) return rate;
  // A rate of 0 means that none is chosen, so each frame lasts as long as its sample.
  if (video.spatial.codecType != 'avc1') return 0;
  const auto [width, height] = WholePixels(video.frame);
  return MaxFrameRateForLevel(video.h264Level, width, height);
}

i64 DividedUp(i64 dividend, i64 divisor) { return (dividend + divisor - 1) / divisor; }

// The nearest whole number of units, and one more if the rate would then be above the highest one.
// But 30 and 29.97 a second, which differ by a thousandth, count as the same.
i32 ShortestFrame(Fixed highestRate, i32 timeScale) {
  // Both sides are 16.16, so the quotient is in units of the time scale. At 600 units and 29.97 a
  // second, 20.02 becomes 20, which is within the tolerance. At 30 units and 12.5 a second, 2.4
  // becomes 2, which would mean 15 frames a second, and so 3 is returned. The rate must be above
  // 0, since it is the divisor.
  const i64 second = i64{timeScale} << 16;
  const i64 nearest = (second + highestRate / 2) / highestRate;
  const bool isTooShort = nearest * highestRate * 900 < second * 899;
  return Saturate<i32>(isTooShort ? nearest + 1 : nearest);
}

void AskFrameTimes(Questions& ask, i32 timeScale, VideoSettings& video) {
  Fixed highest = 0;
  ask('mfra', highest);
  highest = ResolvedRate(highest, video);
  if (highest > 0) video.shortestFrame = ShortestFrame(highest, timeScale);

  const Fixed rate = video.temporal.frameRate = ResolvedRate(video.temporal.frameRate, video);
  if (!video.passes.multiPass) return;
  // FrameDuration reads both the rate and shortestFrame, so the count has to wait until they are
  // settled. The source's own count is not asked for under a cap, which may leave frames out.
  if (video.duration > 0 && rate > 0)
    video.frameCount = DividedUp(video.duration, FrameDuration(video, timeScale, 0));
  else if (video.shortestFrame == 0)
    ask('frco', video.frameCount);
}

Status AskForSession(Questions& ask, i32 timeScale, VideoSettings& video) {
  constexpr u32 kPrefsOfCodec = settings::kPrefAnyFrameRate | settings::kPrefAnyKeyFrameRate;
  video.prefFlags = settings::kPrefSessionOptions | kPrefsOfCodec;
  // The order matters: AskFrameTimes looks at multiPass, and a rate that stands for a level's
  // limit is worked out from the frame's size.
  if (const Status status = AskPasses(ask, video)) return status;
  SettleFrameSize(video);
  AskFrameTimes(ask, timeScale, video);
  ask('akff', video.keyFramesFollowSource);
  return kSuccess;
}

// Its frames take a size that nobody chose from their samples, but are shown as large as in the
// source.
void SettleForSequence(VideoSettings& video) {
  if (video.track.width == 0 && video.frame.width == 0) video.track.width = video.source.width;
  if (video.track.height == 0 && video.frame.height == 0) video.track.height = video.source.height;
  video.temporal.frameRate = ResolvedRate(video.temporal.frameRate, video);
}

}  // namespace

Rect VideoSettings::FrameRect() const {
  return {0, 0, HostFixedRound(frame.height), HostFixedRound(frame.width)};
}

void VideoSettings::FitIntoBox(FixedSize picture) {
  const stdvideo::Size fitted =
      stdvideo::ScaledSize(WholePixels(picture), WholePixels(box), scalingMode);
  frame = {static_cast<Fixed>(fitted.width << 16), static_cast<Fixed>(fitted.height << 16)};
}

Status AskVideoSettings(const DataSource& source, const SettingsQuery& exporter,
                        VideoSettings& video) {
  Questions ask([&](FourCC code, void* value) { return source.Ask(code, value); });
  if (Bool8 ofExporter = 0; ask('ucfg', ofExporter) && ofExporter)
    if (const Status status = AskExporter(exporter, video)) return status;

  AskGeometry(ask, video);
  AskCompression(ask, video);
  if (TimeRecord duration{}; ask('dura', duration) && IsDuration(duration))
    video.duration = Saturate<i32>(Rescaled(duration.value, duration.scale, source.timeScale));
  ask('trnc', video.mayCopy);

  // AskPasses puts its question to this very codec, so it has to be chosen before the session's
  // settings are asked.
  video.spatial.codec =
      ChosenImageCompressor(video.spatial.codec, video.spatial.codecType, video.manufacturer);
  if (video.TakesSession(source)) {
    if (const Status status = AskForSession(ask, source.timeScale, video)) return status;
  } else {
    SettleForSequence(video);
  }
  ask('chap', video.isChapterTrack);
  return ask.Failure();
}

Status GiveCompressionSettings(const VideoSettings& video, Instance settings) {
  const auto set = [&](FourCC type, const auto& value) {
    return static_cast<Status>(CallStdCompressionSetInfo(settings, type, &value));
  };
  if (const Status status = set('sptl', video.spatial)) return status;
  if (const Status status = set('tprl', video.temporal)) return status;
  if (video.rate.dataRate != 0)
    if (const Status status = set('drat', video.rate)) return status;
  // A settings component that refuses the manufacturer is tolerated; only a lack of memory ends
  // the call here.
  if (video.manufacturer != 0 && set('cmfr', video.manufacturer) == kOutOfMemory)
    return kOutOfMemory;
  return set('cdec', video.codecSettings.Get());
}

i32 FrameDuration(const VideoSettings& video, i32 timeScale, u32 sourceDuration) {
  const Fixed rate = video.temporal.frameRate;
  i32 duration = rate > 0 ? FrameDurationAt(rate, timeScale) : Saturate<i32>(sourceDuration);
  // With neither a rate nor a source duration a frame lasts a fifteenth of a second, 40 units at a
  // scale of 600, and at least one unit on scales below 15. The cap applies after that, whichever
  // way the duration was found.
  if (duration <= 0) duration = std::max(timeScale / 15, 1);
  return std::max(duration, video.shortestFrame);
}

}  // namespace exporting
