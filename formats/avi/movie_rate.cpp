#include "formats/avi/movie_rate.h"

#include <algorithm>
#include <cstdlib>
#include <numeric>
#include <vector>

#include "export/video/picture_reader.h"
#include "support/numbers.h"

namespace avi {
namespace {

using exporting::DataSource;

constexpr Fixed kHighestRate = 60 << 16;

struct Picture {
  i64 begin, end;
  bool isPart;  // of one that the movie shows for longer
};

struct Film {
  i32 timeScale;
  i64 end;
  std::vector<Picture> pictures;  // its first ones

  bool IsWhole() const { return pictures.back().end == end; }
};

Status ReadTimes(const DataSource& video, bool beginsWithinPicture, Film& film) {
  constexpr i64 kWholePictures = 600;  // which last whole milliseconds at all usual rates
  const i64 most = kWholePictures + (beginsWithinPicture ? 1 : 0);
  ExportDataRequest sample;
  for (i64 time = 0; time < film.end && std::ssize(film.pictures) < most;) {
    const Status status = video.Fetch(time, sample, DataSource::kTimesOnly);
    if (status == kOutOfMemory) return status;
    if (status != kSuccess) break;
    const i64 begin = std::exchange(time, time + std::max<i64>(sample.sampleDuration, 1));
    const bool isPart = time > film.end || (begin == 0 && beginsWithinPicture);
    film.pictures.push_back({begin, std::min(time, film.end), isPart});
  }
  return kSuccess;
}

// Of whole pictures, if there are any. Stills tell nothing of the rate, nor do pictures that are
// held for a second frame or were cut.
i64 MeanRate(const Film& film) {
  std::vector<i64> durations, parts;
  for (const Picture& picture : film.pictures)
    (picture.isPart ? parts : durations).push_back(picture.end - picture.begin);
  if (durations.empty()) durations = std::move(parts);
  std::ranges::sort(durations);
  std::erase_if(durations, [usual = durations[(durations.size() - 1) / 2]](i64 duration) {
    return 2 * duration > 3 * usual || 3 * duration < 2 * usual;
  });
  const i64 count = std::ssize(durations),
            sum = std::accumulate(durations.begin(), durations.end(), i64{0});
  return (count * film.timeScale << 16) / sum;
}

// How the pictures of a film fall into the frames of a rate.
struct Fit {
  i64 missing = 0;        // pictures without a frame of their own, or with one that begins too late
  i64 missingParts = 0;   // the same of what is too short to be seen, as cuts leave it
  i64 partsTime = 0;      // how long these last together
  bool lacksEnd = false;  // the last picture is among them, and a short one
  bool endsInTime = true;
  bool isInStep = false;  // most frames begin when a picture does
  i64 shown = 0;

  // Many parts are whole pictures of a fast film.
  bool Suits() const { return missing == 0 && missingParts <= 1 + shown / 8 && endsInTime; }
};

Fit FitOf(const Film& film, Fixed rate) {
  const i64 second = i64{film.timeScale} << 16;
  const auto nearestTo = [&](i64 time) { return (2 * time * rate / second + 1) / 2; };
  const auto beginOf = [&](i64 frame) {
    return exporting::FrameBegin(frame, exporting::FrameLength::AtRate(rate), film.timeScale);
  };
  const i64 delay = exporting::MovieDelay(film.timeScale);

  Fit fit;
  i64 free = 0, offSum = 0;
  for (const Picture& picture : film.pictures) {
    const i64 frame = std::max(nearestTo(picture.begin), free), begin = beginOf(frame);
    if (begin + delay < picture.end && std::abs(begin - picture.begin) * 10 <= film.timeScale) {
      free = frame + 1;
      ++fit.shown;
      offSum += std::abs(picture.begin * rate - frame * second);
    } else if (const i64 duration = picture.end - picture.begin; duration * 64 >= film.timeScale) {
      ++fit.missing;
      fit.lacksEnd = duration * 10 <= film.timeScale && &picture == &film.pictures.back();
    } else {
      ++fit.missingParts;
      fit.partsTime += duration;
    }
  }
  fit.isInStep = offSum * 6 < fit.shown * second;
  if (film.IsWhole()) {
    i64 frames = nearestTo(film.end);
    if (film.end - beginOf(frames) > delay) ++frames;
    fit.endsInTime = (beginOf(frames) - film.end) * 5 <= film.timeScale;
  }
  return fit;
}

// Of 1, 2, 3 and so on, after each also its 1000/1001. 0 if none suits up to the highest.
Fixed LowestThatSuits(const Film& film, Fixed highest, bool mustBeInStep) {
  for (Fixed whole = 1 << 16; whole <= highest; whole += 1 << 16)
    for (const Fixed rate : {whole, static_cast<Fixed>(MultiplyDivide(whole, 1000, 1001))})
      if (const Fit fit = FitOf(film, rate); fit.Suits() && (fit.isInStep || !mustBeInStep))
        return rate;
  return 0;
}

Fixed RateFor(const Film& film) {
  constexpr i64 kOne = 0x10000;
  const i64 mean = MeanRate(film);
  // Elsewhere pictures that short are a few among longer ones.
  const bool isSlowMotion =
      std::ssize(film.pictures) * i64{film.timeScale} >= 100 * film.pictures.back().end;
  if (mean > (isSlowMotion ? 250 : 100) * kOne) {
    // Where they are parts that cuts leave between slides, nobody sees them.
    const Fit usual = FitOf(film, kUsualRate);
    const bool showsAll = usual.missing == 0 && usual.partsTime * 100 < film.pictures.back().end;
    return showsAll ? kUsualRate : kHighestRate;
  }
  const Fixed rate = static_cast<Fixed>(mean);
  if (rate >= kHighestRate) return rate;
  if (mean * 10 >= kOne) {  // no frame lasts longer than ten seconds
    const Fit fit = FitOf(film, rate);
    if (fit.Suits()) return rate;
    // A film that was cut has parts of pictures, which are no reason to put all of it out of step.
    // If it begins with one, it has a picture more than frames.
    const i64 lost = fit.missing - (fit.lacksEnd ? 1 : 0);
    if (fit.endsInTime && lost * 30 <= std::ssize(film.pictures)) {
      const Fixed inStep = LowestThatSuits(film, rate + rate / 10, true);
      return inStep != 0 ? inStep : rate;
    }
  }
  const Fixed lowest = LowestThatSuits(film, kHighestRate, false);
  if (lowest == 0) return kHighestRate;
  // Otherwise a cartoon of 24 a second would jerk at 19.
  const Fixed inStep = LowestThatSuits(film, std::min(lowest + lowest / 2, kHighestRate), true);
  return inStep != 0 ? inStep : lowest;
}

}  // namespace

Status FindMovieRate(const DataSource& video, bool beginsWithinPicture, Fixed& rate) {
  Film film{video.timeScale, DurationOf(video, video.timeScale).value_or(INT64_MAX), {}};
  if (const Status status = ReadTimes(video, beginsWithinPicture, film)) return status;
  rate = film.pictures.empty() ? 0 : RateFor(film);
  return kSuccess;
}

}  // namespace avi
