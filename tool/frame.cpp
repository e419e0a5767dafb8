/*
 * Writes the picture that a movie shows at a given second as a PPM file. ShowFrame checks the
 * arguments and names before it opens the movie, sets the movie's time, and has Draw render into
 * an offscreen as large as the movie's box.
 */
#include <cstdio>
#include <cstdlib>

#include "host/offscreens.h"
#include "host/rectangles.h"
#include "support/scope_exit.h"
#include "tool/commands.h"
#include "tool/files.h"
#include "tool/movie_files.h"
#include "tool/reasons.h"

namespace {

// Decimal fractions are not exact: 0.29 x 100 must not come out in the frame before.
constexpr f64 kSlack = 1e-6;

// What the movie shows at its current time, as a PPM file.
Status Draw(Movie movie, const Rect& box, std::vector<u8>& ppm) {
  Offscreen world = nullptr;
  if (const Status status = HostOffscreenNewForFormat(&world, 32, &box, nullptr, nullptr, 0))
    return status;
  // The movie belongs to the caller and outlives the offscreen, so it must let go of it before the
  // release, also when drawing fails.
  const ScopeExit release([&] {
    HostMovieSetDrawTarget(movie, nullptr, nullptr);
    HostOffscreenRelease(world);
  });
  HostMovieSetDrawTarget(movie, world, nullptr);
  if (const Status status = HostMovieIdle(movie, 0, 0)) return status;
  const PixMap& map = **HostOffscreenPixmap(world);
  ppm = PpmOf(static_cast<const u8*>(map.base), HostPixmapRowBytes(&map), WidthOf(box),
              HeightOf(box));
  return kSuccess;
}

}  // namespace

int ShowFrame(int count, char** arguments) {
  if (count != 3) return 2;
  const char *from = arguments[0], *to = arguments[2];
  char* end = nullptr;
  const f64 seconds = std::strtod(arguments[1], &end);
  // Refuses "" (nothing read), "2s" (text left over) and "nan", for which no comparison holds.
  if (end == arguments[1] || *end != '\0' || !(seconds >= 0)) {
    Fail(arguments[1], "is no number of seconds");
    return 2;
  }

  if (Overwrites(to, from)) return 1;
  if (!NamesPicture(to, {".ppm"})) return 2;
  const OwnedMovie owner = ReadMovieFile(from);
  const Movie movie = owner.get();
  if (!movie) return 1;
  Rect box;
  HostMovieGetBox(movie, &box);
  if (IsEmpty(box)) return Fail(from, "has no pictures");
  const f64 time = seconds * HostTimeScale(movie) + kSlack;
  // At 100 units a second, a movie of 10 s still accepts "10", as 1000.000001 is below 1001. This
  // also stops "inf" and huge numbers before the cast to i32.
  if (time >= HostMovieGetDuration(movie) + 1.0) return Fail(from, "ends before that time");
  HostMovieSetTimeValue(movie, static_cast<i32>(time));

  std::vector<u8> ppm;
  if (const Status status = Draw(movie, box, ppm))
    return Fail(from, "cannot be drawn: " + ReasonOf(status));
  if (!WriteWholeFile(to, ppm)) return 1;
  std::fprintf(AnswerBeside(to), "%s: %d x %d\n", to, WidthOf(box), HeightOf(box));
  return 0;
}
