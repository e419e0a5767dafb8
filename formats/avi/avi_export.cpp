/*
 * Writes the chosen video and sound sources of a movie to an AVI file. WriteAvi checks the
 * request, passes the settings to the child exporter and begins each stream; WriteFile then joins
 * the streams to the output and picks a loop. With video, frames and sound alternate; sound alone
 * goes into a single chunk.
 */
#include "formats/avi/avi_export.h"

#include "formats/avi/sound_export.h"
#include "formats/avi/video_export.h"
#include "formats/output_file.h"
#include "formats/write_progress.h"

namespace avi {
namespace {

using formats::DataSource;
using formats::WriteProgress;

// Progress units per second: 22050 sound frames at 44100 Hz make 5000.
constexpr i32 kProgressScale = 10000;

Status WriteInterleaved(FileWriter& file, VideoExport& video, std::optional<SoundExport>& sound,
                        const WriteProgress& progress) {
  const auto soundRuns = [&] { return sound && !sound->Ended(); };
  bool videoRuns = true;
  // Each pass covers one frame's time. The count runs on after the pictures end, so longer sound
  // is still cut at the video's frame rate.
  for (i64 frames = 1; videoRuns || soundRuns(); ++frames) {
    if (videoRuns) {
      const Status status = video.WriteFrame(file);
      // The end of the pictures is no failure: it only stops the video half of the loop.
      videoRuns = status != kEndOfData;
      if (videoRuns && status != kSuccess) return status;
    }
    if (soundRuns())
      if (const Status status = sound->WriteChunk(file, frames, video.FrameRate())) return status;
    if (const Status status =
            progress.Report(exporting::FrameTime(frames, kProgressScale, video.FrameRate())))
      return status;
  }
  return kSuccess;
}

Status WriteSoundOnly(FileWriter& file, SoundExport& sound, const WriteProgress& progress) {
  // A reference, so that frames is current after each piece.
  const SoundStream& stream = sound.Stream();
  while (!sound.Ended()) {
    if (const Status status = sound.AppendPiece(file)) return status;
    if (const Status status =
            progress.Report(MultiplyDivide(stream.frames, kProgressScale, stream.sampleRate)))
      return status;
  }
  return file.EndChunk(kSoundOnlyChunk, kWholeChunk);
}

// Needs at least one stream: without video, sound is used unchecked. WriteAvi ensures this by
// returning kNoTrack.
Status WriteFile(exporting::DataRef destination, std::optional<VideoExport>& video,
                 std::optional<SoundExport>& sound, const WriteProgress& progress) {
  formats::LateOutputFile output(destination, 'VfW ');
  FileWriter file([&](i64 at, std::span<const u8> data) { return output.WriteAt(at, data); },
                  {video ? &video->Stream() : nullptr, sound ? &sound->Stream() : nullptr});
  if (const Status status = video ? WriteInterleaved(file, *video, sound, progress)
                                  : WriteSoundOnly(file, *sound, progress))
    return status;
  // Must come before Close, as the writer's output goes through the file that Close ends.
  if (const Status status = file.Finish()) return status;
  return output.Close();
}

}  // namespace

Status ShareSettings(const AviExporter& exporter) {
  exporting::MemoryWatch watch;
  OwnedHandle atoms;
  if (watch(SettingsToAtoms(exporter.settings, atoms)))
    watch(CallMovieExporterSetSettings(exporter.child.Get(), atoms.Get()));
  return watch.Failure();
}

Status WriteAvi(AviExporter& exporter, exporting::DataRef destination) {
  if (!destination.handle || destination.type == 0) return kBadParameter;
  const auto [videoSource, soundSource] = exporter.sources.Choose(exporter.exportedMovie);
  if (!videoSource && !soundSource) return kNoTrack;
  if (const Status status = ShareSettings(exporter)) return status;

  // The duration is worked out only if someone listens. It is the longest one because the
  // interleaving loop runs until both streams have ended.
  const WriteProgress progress(
      exporter.progress, exporter.progress
                             ? formats::LongestDuration({videoSource, soundSource}, kProgressScale)
                             : std::nullopt);
  // An empty source gives an empty optional, which later code reads as a missing stream.
  std::optional<VideoExport> video(videoSource);
  std::optional<SoundExport> sound(soundSource);
  // Both streams begin before WriteFile sets up the output, so a failure here returns before that.
  if (video)
    if (const Status status = video->Begin(exporter.settings, exporter.movieRate)) return status;
  if (sound)
    if (const Status status = sound->Begin(exporter.settings)) return status;
  return WriteFile(destination, video, sound, progress);
}

}  // namespace avi
