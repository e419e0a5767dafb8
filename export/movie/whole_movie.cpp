/*
 * Exports a movie by making the exporter its own client: it asks itself for procedures that read
 * the movie's sound and video, adds them as data sources and then writes the file. Changes needed
 * only meanwhile, such as deinterlacing and scaled frames, are held by scoped objects that undo
 * them on every way out. The order matters: the media flags are set before the sources are opened,
 * and the sources are disposed of before the flags are cleared.
 */
#include "export/movie/whole_movie.h"

#include "export/movie/movie_writer.h"
#include "export/sources/movie_source.h"
#include "host/media.h"
#include "support/scope_exit.h"

namespace exporting {
namespace {

// Has the movie's video deinterlaced where it is drawn, for as long as this lasts.
class Deinterlacing {
 public:
  Deinterlacing(Movie movie, bool wanted) {
    // Host track indices start at 1. If deinterlacing isn't wanted the list stays empty, and both
    // calls of SetFlag do nothing.
    for (i32 index = 1; wanted && index <= HostMovieGetTrackCount(movie); ++index) {
      const Track track = HostMovieGetTrackAt(movie, index);
      u32 flags = 0;
      HostMediaGetFlags(HostTrackMedia(track), &flags);
      // A track that has the flag already is left out, so the destructor doesn't clear what
      // someone else set.
      if (MediaTypeOf(track) == 'vide' && !(flags & kPlaybackDeinterlaces))
        changed_.push_back(track);
    }
    SetFlag(kPlaybackDeinterlaces);
  }
  Deinterlacing(const Deinterlacing&) = delete;
  ~Deinterlacing() { SetFlag(0); }

 private:
  void SetFlag(u32 value) const {
    for (const Track track : changed_)
      HostMediaSetFlags(HostTrackMedia(track), value, kPlaybackDeinterlaces);
  }

  Tracks changed_;
};

// Through the host, as any client would: what is opened here is in `made`, also after a failure.
Status AddOwnSource(Instance self, FourCC kind, const Selection& selection, DataSource& made) {
  // A missing track counts as success with nothing added, which lets a movie with only sound or
  // only video through. ExportMovie checks at the end whether any source came of it.
  if (const Status status = CallMovieExporterNewGetDataProc(
          self, kind, &made.timeScale, selection.movie, selection.track, selection.start,
          selection.duration, &made.property, &made.fetch, &made.refCon))
    return status == kNoTrack ? kSuccess : status;
  return CallMovieExporterAddDataSource(self, kind, made.timeScale, &made.trackId, made.property,
                                        made.fetch, made.refCon);
}

}  // namespace

ComponentResult ExportMovie(MovieExporter* exporter, Handle dataRef, FourCC refType, Movie movie,
                            Track track, i32 start, i32 duration) {
  if (!movie) return kNoMovie;
  const ExportSettings& settings = exporter->settings;
  const Selection selection{movie, track, start, duration};

  // Before there are sources, since some draw a copy of the movie.
  const Deinterlacing deinterlacing(movie, settings.geometry.deinterlace);
  HostMovieSetFlags(movie, kHighQualityPlayback, kHighQualityPlayback);

  DataSource sound, video;
  // Declared after `deinterlacing` and so run before its destructor. A null fetch marks a source
  // that was never opened.
  const ScopeExit disposeOfSources([&] {
    for (const DataSource& source : {video, sound})
      if (source.fetch)
        CallMovieExporterDisposeGetDataProc(exporter->self, source.property, source.fetch,
                                            source.refCon);
  });
  // Drops sources added earlier; the calls below fill the list anew.
  exporter->sources.clear();
  if (settings.exportsSound && IsHeard(movie, track))
    if (const Status status = AddOwnSource(exporter->self, 'soun', selection, sound)) return status;
  if (settings.exportsVideo && exporter->kind->isSeen(movie, track)) {
    Bool8& framesAreScaled = exporter->switches.framesAreScaled;
    // The switch is 1 only while the video source is made and added, and gets its former value
    // back also when that fails.
    const ScopeExit putBack(
        [&, before = std::exchange(framesAreScaled, 1)] { framesAreScaled = before; });
    if (const Status status = AddOwnSource(exporter->self, 'vide', selection, video)) return status;
  }
  if (exporter->sources.empty()) return kNoTrack;
  return WriteMovie(*exporter, {dataRef, refType}, settings.fastStart);
}

}  // namespace exporting
