/*
 * Serves the calls that draw a movie into its port at its current time, and those that answer a
 * movie or one track as a new picture.
 */
#include "host/movies.h"
#include "host/tracks.h"
#include "standin/movie_routines.h"
#include "standin/movies/movie_drawing.h"

namespace {

PictureHandle PictureOf(const Scene& scene, i32 time) {
  HeapHandle picture;
  // The answer is a bare handle, so the status, success included, is left for HostMovieError.
  Leave(RecordScene(scene, time, picture));
  return picture.release();
}

}  // namespace

void ServeMovieDrawing(RoutineTable& host) {
  MovieRoutines routines(host);
  routines.Perform(HostMovieIdle, [](MovieRecord& movie, u32, i32) {
    if (!movie.drawPort) return kSuccess;
    return DrawScene(Scene::Of(movie), movie.time, PortOf(movie.drawPort));
  });
  routines.Answer(HostMoviePictureAt,
                  [](MovieRecord& movie, i32 time) { return PictureOf(Scene::Of(movie), time); });
  routines.Answer(HostTrackPictureAt,
                  [](TrackRecord& track, i32 time) { return PictureOf(Scene::Of(track), time); });
}
