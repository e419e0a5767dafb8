/*
 * Finds the sound tracks of a movie that can be mixed and writes a time range of them through a
 * TrackMix into a SoundOutput. MovieExport::Write picks the tracks, opens a mix or takes up the
 * paused one, and lets WriteRange run it. The output format is settled when a mix is opened and
 * stays with it. For resources an unfinished mix waits in paused_ between calls, so that
 * successive pieces join.
 */
#include "formats/sound/older/movie_export.h"

#include "formats/sound/older/output_format.h"
#include "formats/write_progress.h"
#include "support/scope_exit.h"

namespace soundfile::older {
namespace {

// Sound that cannot begin again at any time without being heard to.
bool NeedsUnbrokenRun(const exporting::Tracks& tracks) {
  constexpr FourCC kMp3OfWaveFiles = 0x6D730055;
  if (tracks.size() > 1) return true;
  OwnedHandle description;
  if (ReadDescription(tracks.front(), 1, description) != kSuccess) return false;
  const FourCC format = FieldsOf(description).format;
  return format == '.mp3' || format == kMp3OfWaveFiles || NeedsWholeSamples(format);
}

Status OpenMix(FourCC fileType, SoundDescHandle chosen, const exporting::Tracks& tracks,
               const MovieRange& range, std::unique_ptr<TrackMix>& mix) {
  CodecParameters sound;
  if (const Status status = ChooseFormat(fileType, chosen, tracks, sound)) return status;
  FitFormatToFile(fileType, sound);
  mix = std::make_unique<TrackMix>();
  // A resource may be asked for in pieces, so its mix gets no end and can go on past this range.
  return mix->Open(std::move(sound), tracks, range.start,
                   fileType == kResource ? INT32_MAX : Saturate<i32>(range.End()));
}

// Answers in `duration` how much of the movie that was.
Status WriteRange(TrackMix& mix, const MovieRange& range, i64 soundEnd,
                  exporting::ProgressClient client, SoundOutput& output, i64& duration) {
  const i64 scale = i64{HostTimeScale(range.movie)} << 16, rate = mix.Sound().sampleRate;
  // Both ends are converted before subtracting, so that neighbouring pieces agree on the frame of
  // their common cut. With 6000 Hz and 600 units a second, units 3 to 5 give 50 - 30 = 20 frames.
  const i64 frames = MultiplyDivide(std::min(range.End(), soundEnd), rate, scale) -
                     MultiplyDivide(range.start, rate, scale);

  if (const Status status = output.Begin(mix.Sound())) return status;
  const formats::WriteProgress progress(client, frames, range.movie);
  i64 written = 0;
  // Movie time is too coarse for the end of the sound, which only the mix knows.
  if (const Status status =
          mix.Write(range.End() < soundEnd ? frames : INT64_MAX, progress, output, written))
    return status;
  duration = MultiplyDivide(written, scale, rate);
  return output.Finish();
}

}  // namespace

// The list is handed over only at the end, so an error or a version above 1 leaves `tracks` empty.
// Write relies on that: it passes on kOutOfMemory alone and answers kNoTrack for other failures.
Status FindTracks(Movie movie, Track track, exporting::Tracks& tracks) {
  tracks.clear();
  if (track && exporting::MediaTypeOf(track) != 'soun') return kSuccess;
  exporting::Tracks found = exporting::SoundTracksOf(movie, track);
  std::erase_if(found, [](Track each) { return !exporting::HasSamples(each); });
  for (const Track each : found) {
    OwnedHandle description;
    if (const Status status = ReadDescription(each, 1, description)) return status;
    if (FieldsOf(description).version > 1) return kSuccess;
  }
  tracks = std::move(found);
  return kSuccess;
}

Status MovieExport::Write(const Exporter& exporter, SoundDescHandle chosen, const MovieRange& range,
                          SoundOutput& output) {
  // Taken out first, so that after an early return no half-used mix is left to go on with.
  Paused run = std::exchange(paused_, {});
  exporting::Tracks tracks;
  if (FindTracks(range.movie, range.track, tracks) == kOutOfMemory) return kOutOfMemory;
  if (tracks.empty() || HostTrackGetMovie(tracks.front()) != range.movie) return kNoTrack;
  if (range.track && range.start >= HostTrackGetDuration(range.track)) return kBadTime;

  const ScopeExit restoreTime([&, time = HostMovieGetCurrentTime(range.movie, nullptr)] {
    if (std::ranges::any_of(tracks, exporting::HasChangingVolume))
      HostMovieGoToTime(range.movie, time);
  });
  // `chosen` is not compared here: a paused mix keeps its format until Forget() is called.
  if (!run.mix || run.tracks != tracks || !run.last.IsFollowedBy(range)) {
    // This must be read from the old run before the next line replaces it.
    const bool isOfPieces = range.start == 0 || run.last.mayBeRounded;
    run = {nullptr, tracks, {.mayBeRounded = isOfPieces && NeedsUnbrokenRun(tracks)}};
    if (const Status status = OpenMix(exporter.fileType, chosen, tracks, range, run.mix))
      return status;
  }
  i64 soundEnd = 0, duration = 0;
  for (const Track track : tracks) soundEnd = std::max<i64>(soundEnd, HostTrackGetDuration(track));
  if (const Status status =
          WriteRange(*run.mix, range, soundEnd, exporter.progress, output, duration))
    return status;

  run.last.Become(range, duration);
  if (exporter.fileType == kResource && range.End() < soundEnd) paused_ = std::move(run);
  return kSuccess;
}

}  // namespace soundfile::older
