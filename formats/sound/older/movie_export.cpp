#include "formats/sound/older/movie_export.h"

#include "formats/sound/older/output_format.h"
#include "formats/write_progress.h"
#include "support/scope_exit.h"

namespace soundfile::older {
namespace {

i64 EndOf(const MovieRange& range) { return i64{range.start} + range.duration; }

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
  return mix->Open(std::move(sound), tracks, range.start,
                   fileType == kResource ? INT32_MAX : Saturate<i32>(EndOf(range)));
}

// Answers in `duration` how much of the movie that was.
Status WriteRange(TrackMix& mix, const MovieRange& range, exporting::ProgressClient client,
                  SoundOutput& output, i64& duration) {
  const i64 scale = i64{HostTimeScale(range.movie)} << 16, rate = mix.Sound().sampleRate;
  const i64 movieEnd = HostMovieGetDuration(range.movie);
  const i64 frames = MultiplyDivide(std::min(EndOf(range), movieEnd), rate, scale) -
                     MultiplyDivide(range.start, rate, scale);

  if (const Status status = output.Begin(mix.Sound())) return status;
  const formats::WriteProgress progress(client, frames, range.movie);
  i64 written = 0;
  // The sound of the last range may last a part of a unit longer than the movie.
  if (const Status status =
          mix.Write(EndOf(range) < movieEnd ? frames : INT64_MAX, progress, output, written))
    return status;
  duration = MultiplyDivide(written, scale, rate);
  return output.Finish();
}

}  // namespace

Status FindTracks(Movie movie, Track track, exporting::Tracks& tracks) {
  tracks.clear();
  if (track && exporting::MediaTypeOf(track) != 'soun') return kSuccess;
  exporting::Tracks found =
      track ? exporting::Tracks{track} : exporting::EnabledTracksOfType(movie, 'soun');
  for (const Track each : found) {
    OwnedHandle description;
    if (const Status status = ReadDescription(each, 1, description)) return status;
    if (FieldsOf(description).version > 1) return kSuccess;
  }
  tracks = std::move(found);
  return kSuccess;
}

bool MovieExport::Paused::GoesOnWith(const MovieRange& range,
                                     const exporting::Tracks& wanted) const {
  constexpr i64 kMostRounding = 5;
  if (!mix || tracks != wanted || range.start <= start) return false;
  return range.start == end ||
         (forgivesRounding && std::abs(range.start - reached) <= kMostRounding);
}

Status MovieExport::Write(const Exporter& exporter, SoundDescHandle chosen, const MovieRange& range,
                          SoundOutput& output) {
  Paused run = std::exchange(paused_, {});
  exporting::Tracks tracks;
  if (FindTracks(range.movie, range.track, tracks) == kOutOfMemory) return kOutOfMemory;
  if (tracks.empty() || HostTrackGetMovie(tracks.front()) != range.movie) return kNoTrack;
  if (range.track && range.start >= HostTrackGetDuration(range.track)) return kBadTime;

  const ScopeExit restoreTime([&, time = HostMovieGetCurrentTime(range.movie, nullptr)] {
    if (std::ranges::any_of(tracks, HasChangingVolume))
      HostMovieRestoreSetting3d(range.movie, time);
  });
  if (!run.GoesOnWith(range, tracks)) {
    run = {nullptr, tracks};
    run.forgivesRounding = range.start == 0 && NeedsUnbrokenRun(tracks);
    if (const Status status = OpenMix(exporter.fileType, chosen, tracks, range, run.mix))
      return status;
  }
  i64 duration = 0;
  if (const Status status = WriteRange(*run.mix, range, exporter.progress, output, duration))
    return status;

  run.start = range.start;
  run.end = EndOf(range);
  run.reached = run.start + duration;
  if (exporter.fileType == kResource && run.end < HostMovieGetDuration(range.movie))
    paused_ = std::move(run);
  return kSuccess;
}

}  // namespace soundfile::older
