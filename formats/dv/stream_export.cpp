/*
 * Writes pictures and sound as a DV stream, frames of one size end to end. WriteStream checks the
 * destination and the sources and sets up both exports and the output file; WriteFrames then goes
 * through the frames in order. For each it moves to the picture, puts the sound into the same
 * bytes and writes them.
 */
#include "formats/dv/stream_export.h"

#include "export/apertures.h"
#include "formats/dv/picture_export.h"
#include "formats/dv/sound_export.h"
#include "formats/output_file.h"
#include "formats/write_progress.h"

namespace dv {
namespace {

using formats::DataSource;

constexpr Status kRateUnsupported = -1;

Status WriteFrames(const StreamKind& kind, PictureExport& pictures,
                   std::optional<SoundExport>& sound, formats::LateOutputFile& file,
                   const formats::WriteProgress& progress) {
  for (i64 frame = 0;; ++frame) {
    if (const Status status = pictures.MoveTo(frame)) {
      if (status != kEndOfData) return status;
      // The last picture stays while there is sound. Sound alone makes no frames.
      bool soundIsLeft = false;
      // Must come before Next, which moves the cadence on. A rest of less than half a frame's
      // sound is dropped and gets no frame.
      if (sound)
        if (const Status failure = sound->FindHalfFrame(soundIsLeft)) return failure;
      if (!soundIsLeft) return kSuccess;
      if (frame == 0) return kNoTrack;
    }
    FrameSound samples{};
    if (const Status status = sound ? sound->Next(samples) : kSuccess) return status;
    if (!FinishFrame(pictures.Picture(), kind, samples)) return kDamagedData;
    const i64 offset = frame * static_cast<i64>(kind.FrameSize());
    if (const Status status = file.WriteAt(offset, pictures.Picture())) return status;
    // Counted in kind.TimeScale(), like the duration given to WriteProgress: frame 30 is reported
    // as 3000.
    if (const Status status = progress.Report(frame * StreamKind::kFrameDuration)) return status;
  }
}

}  // namespace

Status WriteStream(StreamExporter& exporter, exporting::DataRef destination) {
  if (!destination.handle || destination.type == 0) return kBadParameter;
  const auto [videoSource, soundSource] = exporter.sources.Choose(exporter.exportedMovie);
  if (!videoSource) return kBadParameter;

  const ExportSettings& settings = exporter.settings;
  const StreamKind kind = settings.Stream();
  const FourCC scalingOfMovie =
      exporting::DefaultScalingFor(exporting::ApertureModeOf(exporter.exportedMovie));
  PictureExport pictures(*videoSource,
                         {kind, settings.scaling, scalingOfMovie, videoSource->takesOlderRoad});
  std::optional<SoundExport> sound;
  if (soundSource) {
    // Sound without a kind to write it in ends the export before the output file is set up.
    if (!settings.Sound()) return kRateUnsupported;
    sound.emplace(*soundSource, *settings.Sound(), kind.system,
                  exporter.soundThroughOlderConverter);
  }

  formats::LateOutputFile file(destination, kStreamFileType);
  const formats::WriteProgress progress(
      exporter.progress, formats::LongestDuration({videoSource, soundSource}, kind.TimeScale()));
  const Status status = WriteFrames(kind, pictures, sound, file, progress);
  // Close is called only after all frames are written, and its failure is then the result.
  return status ? status : file.Close();
}

}  // namespace dv
