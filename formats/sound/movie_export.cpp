/*
 * Writes the sound of a stretch of a movie to a SoundOutput, and can go on with the same stream in
 * the next call. Write has Examine check the range and gather the Source, then reuses the Run of
 * the last call if source and time fit, or opens a new one. WritePiece pulls packets from the
 * stream into the output and notes where they ended. The Run goes back into run_ only after
 * success, for a resource with more sound to come.
 */
#include "formats/sound/movie_export.h"

#include <algorithm>
#include <cmath>

#include "export/track_search.h"
#include "formats/write_progress.h"

namespace soundfile {

Status MovieExport::Examine(const MovieRange& range, Source& source) {
  const auto [movie, track, start, duration] = range;
  if (track && (HostTrackGetMovie(track) != movie || exporting::MediaTypeOf(track) != 'soun'))
    return kNoTrack;
  source = {movie, HostMovieGetDuration(movie), HostTimeScale(movie),
            exporting::SoundTracksOf(movie, track), 0};
  if (source.tracks.empty()) return kNoTrack;
  for (const Track heard : source.tracks)
    source.soundEnd = std::max(source.soundEnd, HostTrackGetDuration(heard));
  // A start behind the sound is an error only for a single track; for the whole movie it passes
  // and can give a piece without samples.
  return start < 0 || duration < 0 || (track && start >= source.soundEnd) ? kBadTime : kSuccess;
}

Status MovieExport::Write(const Exporter& exporter, const MovieRange& range, OutputChoice& choice,
                          const exporting::ExportRecords& records, SoundOutput& output) {
  std::unique_ptr<Run> run = std::move(run_);  // a failure ends it
  Source source;
  if (const Status status = Examine(range, source)) return status;

  // Comparing the sources also catches a movie whose duration, time scale or tracks have changed
  // since the last piece.
  if (!run || run->source != source || !run->last.IsFollowedBy(range)) {
    // Read from the old run before it is replaced, so a client that began at the start keeps its
    // leeway even when the stream has to be opened anew.
    const bool mayBeRounded = range.start == 0 || (run && run->last.mayBeRounded);
    exporting::StreamSound sound;
    OwnedKW<KWObject> codecSettings;
    if (const Status status = choice.ForMovie(range.movie, range.track, sound)) return status;
    if (const Status status = choice.GetCodecSettings(codecSettings)) return status;
    run = std::make_unique<Run>(source);
    run->last.mayBeRounded = mayBeRounded;
    if (const Status status = run->stream.Open(range, sound, codecSettings.get(), records))
      return status;
    // Possible only after Open, as FramesIn needs the stream's output rate. The end moves out if
    // the records need more frames than the sound has.
    run->endFrame = std::max(run->FramesIn(source.soundEnd),
                             run->FramesIn(range.start) + run->stream.FramesWithRecords());
  }
  if (const Status status = run->WritePiece(range, exporter.progress, output)) return status;
  if (exporter.fileType == kResource && range.End() < source.soundEnd) run_ = std::move(run);
  return kSuccess;
}

i64 MovieExport::Run::FramesIn(i64 time) const {
  // Rate and time scale both carry 16 bits of fraction, so a rate like 22254.545 is not cut to a
  // whole number. Time 300 at a scale of 600 and 44100 Hz is frame 22050.
  const i64 rate = static_cast<i64>(stream.Output().format.sampleRate * 65536);
  return MultiplyDivide(time, rate, i64{source.timeScale} << 16);
}

Status MovieExport::Run::WritePiece(const MovieRange& range, exporting::ProgressClient client,
                                    SoundOutput& output) {
  constexpr u32 kBytesAtOnce = 16384;
  const StreamFormatRecord& format = stream.Output().format;
  const bool isLast = range.End() >= source.soundEnd;
  const i64 first = FramesIn(range.start);
  // The difference of two converted times, not a converted duration, so that rounding does not add
  // up over the pieces.
  const i64 frames = std::max<i64>((isLast ? endFrame : FramesIn(range.End())) - first, 0);
  // Rounded up to whole packets: 22050 frames in packets of 64 need 345.
  i64 packetsLeft = (frames + format.framesPerPacket - 1) / format.framesPerPacket;

  if (const Status status = output.Begin(stream.Output())) return status;
  if (!output.HasRoomFor(MultiplyDivide(packetsLeft, format.bytesPerPacket, 1)))
    return kRangeTooLong;
  const formats::WriteProgress progress(client, first + frames, range.movie);
  // Packets of 4 bytes go 4096 at a time; one larger than the limit, or of unknown size, goes
  // alone.
  const u32 packetsAtOnce =
      format.bytesPerPacket ? std::max(kBytesAtOnce / format.bytesPerPacket, 1u) : 1;
  // Movie time is too coarse for the end of the sound, which only the stream knows.
  if (isLast && (packetsLeft > 0 || range.start < source.soundEnd)) packetsLeft = INT64_MAX;
  // The last piece now has no limit on its packets and runs until the stream gives none. That is
  // set only after HasRoomFor has seen the real estimate.
  i64 written = 0;
  while (packetsLeft > 0) {
    exporting::AudioChain::Packets packets;
    if (const Status status =
            stream.Pull(std::min(Saturate<u32>(packetsLeft), packetsAtOnce), packets))
      return status;
    if (packets.count == 0) break;
    if (const Status status = output.Write(packets.bytes, packets.count)) return status;
    packetsLeft -= packets.count;
    written += i64{packets.count} * format.framesPerPacket;
    if (const Status status = progress.Report(first + written)) return status;
  }
  // Reckoned from the frames written, not from the range, since whole packets may end elsewhere:
  // 22050 frames at 44100 Hz and a scale of 600 are 300 units.
  last.Become(range, std::llround(written * (source.timeScale / format.sampleRate)));
  return output.Finish();
}

}  // namespace soundfile
