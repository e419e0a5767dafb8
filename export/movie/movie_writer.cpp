/*
 * Writes the exporter's sources to a movie file, from the empty file to the stored header. A new
 * movie is made over the file, each video or sound source gets a track writer, the passes let the
 * writers do their work, and the finished tracks are trimmed to the expected duration. For a fast
 * start all this goes to a temporary file, which Flatten then writes to the destination. A failing
 * step ends the export with its status, and the MovieFile that WriteMovie holds removes what it
 * has made.
 */
#include "export/movie/movie_writer.h"

#include <algorithm>

#include "export/movie/fast_start.h"
#include "export/movie/movie_file.h"
#include "export/movie/settings_queries.h"
#include "export/movie/track_passes.h"
#include "export/sound/sound_writer.h"
#include "export/video/video_writer.h"
#include "host/owned_movie.h"

namespace exporting {
namespace {

Status NewMovie(const MovieExporter& exporter, OwnedMovie& movie) {
  constexpr i32 kCoarsestAskedScale = 30;
  movie.reset(HostMovieCreate(0));
  if (const Status status = HostMovieError()) return status;
  i32 scale = exporter.settings.movieTimeScale > 0 ? exporter.settings.movieTimeScale
                                                   : HostTimeScale(movie.get());
  // The callback starts from the scale found so far, and its answer counts only from 30 up. With
  // 600 in the settings, an answer of 1000 is taken, while 24 leaves 600.
  if (i32 asked = scale;
      exporter.movieProperty &&
      exporter.movieProperty(exporter.moviePropertyRefCon, 0, 'tmsc', &asked) == kSuccess &&
      asked >= kCoarsestAskedScale)
    scale = asked;
  HostMovieSetTimeScale(movie.get(), scale);
  HostMovieSetVolume(movie.get(), kFullVolume);
  return kSuccess;
}

Status AddVideoWriter(MovieExporter& exporter, const DataSource& source,
                      TrackDestination destination, TrackWriters& tracks) {
  VideoSettings video;
  if (const Status status = AskVideoSettings(source, QueryFor(exporter, 'vide'), video))
    return status;
  // Points into the exporter, which has to outlive the writers made here.
  const SessionChoice choice{source.fetchesTimesOnly,
                             exporter.passFolder ? &*exporter.passFolder : nullptr};
  // TakesSession is asked before either branch moves the settings away.
  tracks.push_back(video.TakesSession(source)
                       ? NewSessionWriter(source, destination, std::move(video), choice)
                       : NewSequenceWriter(source, destination, std::move(video)));
  return kSuccess;
}

Status AddSoundWriter(MovieExporter& exporter, const DataSource& source,
                      TrackDestination destination, TrackWriters& tracks) {
  SoundSettings sound;
  if (const Status status =
          AskSoundSettings(source, QueryFor(exporter, 'soun'), !source.takesOlderRoad, sound))
    return status;
  // The same flag that shaped the question above picks the writer, so settings and writer belong
  // together.
  const auto make = source.takesOlderRoad ? NewSoundConverterWriter : NewAudioConverterWriter;
  tracks.push_back(make(source, destination, std::move(sound)));
  return kSuccess;
}

// By the data rates, with a tenth to spare.
i64 ExpectedBytes(const TrackWriters& tracks, f64 seconds) {
  f64 kilobits = 0;
  for (const OwnedTrackWriter& track : tracks) kilobits += track->KilobitsPerSecond();
  // Two sources with 800 kilobits per second in all, over 10 seconds, give 10 * 100000 * 1.1 =
  // 1100000 bytes. The upper limit keeps the conversion to i64 in range, and a result of 0 makes
  // the caller reserve nothing.
  return static_cast<i64>(std::clamp(seconds * (kilobits * 1000 / 8) * 1.1, 0.0, 0x1p62));
}

// Export records may have made a sound longer than its source first said.
bool SoundWasLengthened(const MovieExporter& exporter, const TrackWriters& tracks) {
  // Without export records no source is asked. One that does not know 'adjd' leaves the answer at
  // 0 and counts as not lengthened.
  return !exporter.records.Empty() &&
         std::ranges::any_of(tracks, [](const OwnedTrackWriter& track) {
           Bool8 lengthened = 0;
           if (track->Source().kind == 'soun') track->Source().Ask('adjd', &lengthened);
           return lengthened != 0;
         });
}

// Nothing also for more than movies can count.
std::optional<i64> DurationOf(const TrackWriters& tracks, i32 timeScale) {
  std::vector<std::optional<DataSource>> sources;
  for (const OwnedTrackWriter& track : tracks) sources.emplace_back(track->Source());
  const std::optional<i64> longest = LongestDuration(sources, timeScale);
  // An empty optional compares as less than any number, so an unknown duration passes through here
  // as empty.
  return longest <= INT32_MAX ? longest : std::nullopt;
}

// Frames and packets are written whole, so the last ones may reach beyond the range; that is cut
// off. What a source has delivered although it said 0 for its duration stays.
Status FinishTracks(const MovieExporter& exporter, Movie movie, std::optional<i64> duration,
                    TrackWriters& tracks) {
  const auto saysNothing = [](const OwnedTrackWriter& track) {
    return DurationOf(track->Source(), track->Source().timeScale).value_or(0) == 0;
  };
  // Sources that gave 0 or no duration are finished first, so that the movie's length just before
  // the others shows what those sources delivered.
  const auto others = std::ranges::stable_partition(tracks, saysNothing);
  // Without a known duration the end is the largest that a movie can have, so nothing is cut.
  i64 end = duration.value_or(INT32_MAX);
  for (auto track = tracks.begin(); track != tracks.end(); ++track) {
    // Say 600 was expected. If the sources finished so far reach 700, the end moves to 700 and
    // their media stays; if they reach nothing, it stays at 600, and a last frame reaching to 620
    // loses 20.
    if (track == others.begin()) end = std::max<i64>(end, HostMovieGetDuration(movie));
    if (const Status status = (*track)->Finish()) return status;
  }
  // Read after the last Finish, since finishing a track can still make the movie longer.
  const i32 written = HostMovieGetDuration(movie);
  if (end >= written || SoundWasLengthened(exporter, tracks)) return kSuccess;
  return HostMovieDeleteSegment(movie, end, static_cast<i32>(written - end));
}

Status WriteTracks(MovieExporter& exporter, Movie movie, MovieFile& file,
                   ExportProgress& progress) {
  TrackWriters tracks;
  for (const DataSource& source : exporter.sources) {
    if (source.kind != 'vide' && source.kind != 'soun') continue;
    const auto add = source.kind == 'vide' ? AddVideoWriter : AddSoundWriter;
    if (const Status status = add(exporter, source, {movie, file.Samples()}, tracks)) return status;
  }

  const i32 scale = HostTimeScale(movie);
  const std::optional<i64> duration = DurationOf(tracks, scale);
  // Needs the writers of all sources, as their data rates add up. The duration is in movie units,
  // so 6000 at a scale of 600 is 10 seconds.
  if (duration && exporter.switches.reservesSpace)
    if (const i64 bytes = ExpectedBytes(tracks, static_cast<f64>(*duration) / scale))
      file.ReserveSpace(bytes);
  // With no known duration there is nothing to measure progress against, so it is not opened.
  if (duration) progress.Open();

  if (const Status status = RunPasses(tracks, scale, duration.value_or(0), progress)) return status;
  return FinishTracks(exporter, movie, duration, tracks);
}

Status WriteFile(MovieExporter& exporter, MovieFile& file, ExportProgress& progress) {
  OwnedMovie movie;
  const DataRef reference = file.Reference();
  // Reads the movie when it is called, not when it is defined, so the hook gets the one that
  // NewMovie makes below. The hook's result has no effect on the export.
  const auto announce = [&](FourCC event) {
    if (const auto [hook, refCon] = exporter.storageHook; hook)
      hook(event, movie.get(), file.Handler(), reference.handle, reference.type, refCon);
  };

  if (const Status status = NewMovie(exporter, movie)) return status;
  if (const Status status =
          HostMovieSetDefaultDataRef(movie.get(), reference.handle, reference.type))
    return status;
  if (const Status status = file.Create(exporter.kind->fileType)) return status;
  // The file exists but is still empty at this point. 'trax' follows once the tracks are finished
  // and before the movie is stored.
  announce('empt');
  if (const Status status = file.WriteHeader()) return status;
  if (const Status status = WriteTracks(exporter, movie.get(), file, progress)) return status;
  announce('trax');
  return file.Store(movie.get());
}

}  // namespace

Status WriteMovie(MovieExporter& exporter, DataRef destination, bool fastStart) {
  if (!destination.handle || destination.type == 0) return kBadParameter;
  // Has to know from the start whether flattening follows, as that is a second stage of the same
  // export.
  ExportProgress progress(exporter.progress, fastStart);
  MovieFile file;
  if (const Status status = file.Name(destination, fastStart)) return status;
  if (const Status status = WriteFile(exporter, file, progress)) return status;
  if (!fastStart) {
    // From here on the destination stays. On the returns above, the file's destructor deletes it
    // if it was made.
    file.Keep();
    return kSuccess;
  }
  if (const Status status = progress.Written(1)) return status;
  // The temporary file is never kept. It must last until Flatten has read it, and is deleted when
  // this function returns, whatever the outcome.
  return Flatten(exporter, file.Reference(), destination, progress);
}

}  // namespace exporting
