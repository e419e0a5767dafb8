/*
 * Makes up films and plays the application that hands them over. A ClientFilm holds begin times
 * and one scene number for each picture, drawn from the caller's generator, so the same seed gives
 * the same film. FilmClient answers requests in Fetch: PictureAt chooses the picture, DurationOf
 * its length, and Units rounds times, each as the ClientManner says. The client refers to the film
 * without copying it, so the film must outlive it.
 */
#include "export/video/client_films_testing.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "host/handle_bytes.h"
#include "standin/movies/movie_testing.h"

namespace exporting {
namespace {

f64 OneOf(std::mt19937& random, auto... choices) {
  return std::array{f64(choices)...}[random() % sizeof...(choices)];
}

f64 Between(f64 from, f64 to, std::mt19937& random) {
  // The shift leaves 27 of the generator's 32 bits, so the factor runs from 0 to just under 1.
  return from + (to - from) * f64(random() >> 5) / (1 << 27);
}

}  // namespace

ClientFilm::ClientFilm(Kind kind, std::mt19937& random)
    : rate(OneOf(random, 10, 12, 15, 24000 / 1001., 24, 25, 30000 / 1001., 30, 50, 60000 / 1001.,
                 60)) {
  switch (kind) {
    case kSteady:
      AddSteady(10);
      break;
    case kPhone:
      // Pictures last 18 to 22 units of 1/600 s, around the 20 that make exactly 1/30 s.
      rate = 30;
      while (End() < 5) Add((18 + random() % 5) / 600.);
      break;
    case kRecorded:
      while (End() < 8) {
        const bool isLong = random() % 4 == 0;
        Add(isLong ? Between(0.1, 1, random) : Between(0.016, 0.12, random));
      }
      break;
    case kCaptures:
      rate = 1 / OneOf(random, 0.5, 0.5005, 1, 1.001, 1.015625, 1.25, 2.5, 10 / 7.);
      // Sixty pictures whatever the interval, since AddSteady multiplies by the rate again: at 2.5
      // s each, the film lasts 150 s.
      AddSteady(60 / rate);
      break;
    case kSlides:
      while (End() < 15) Add(Between(0.5, 4, random));
      break;
    case kFades:
      for (int slide = 0; slide < 5; ++slide) {
        Add(OneOf(random, 1, 2, 3, 5));
        AddSteady(OneOf(random, 0.5, 1, 2));
      }
      break;
    case kTitle:
      Add(Between(1, 4, random));
      AddSteady(5);
      break;
    case kKinds:
      break;
  }
  // Needs all begins, as Count comes from them. Each picture shows something new until Repeat
  // makes some equal.
  for (int picture = 0; picture < Count(); ++picture) scenes.push_back(picture);
  if (kind == kCaptures) Repeat(static_cast<int>(OneOf(random, 10, 50, 90)), random);
}

void ClientFilm::AddSteady(f64 seconds) {
  const f64 begin = End();
  // Each begin is computed from the first one, so rounding errors do not add up. The count is
  // rounded: half a second at 15 a second gives 8 pictures.
  for (int i = 1; i <= std::lround(seconds * rate); ++i) begins.push_back(begin + i / rate);
}

void ClientFilm::Repeat(int percent, std::mt19937& random) {
  for (int picture = 1; picture < Count(); ++picture) {
    // With 90 percent, the values 0 to 89 keep the scene of the picture before and 90 to 99 move
    // on to the next number.
    const bool changes = static_cast<int>(random() % 100) >= percent;
    scenes[picture] = scenes[picture - 1] + changes;
  }
}

void ClientFilm::RoundTo(i32 timeScale) {
  for (f64& begin : begins) begin = std::round(begin * timeScale) / timeScale;
  // Rounding can put two begins on one unit: in tenths, 0.50 and 0.52 both become 0.5, and one of
  // them goes.
  begins.erase(std::ranges::unique(begins).begin(), begins.end());
  scenes.resize(Count());
}

i32 FilmClient::Units(f64 seconds) const {
  // Without it, 0.07 s in hundredths, which multiplies to slightly more than 7, would be rounded
  // up to 8.
  constexpr f64 kNothing = 1e-6;  // by which the product may be off
  const f64 units = seconds * manner_.timeScale;
  return static_cast<i32>(manner_.rounding == ClientManner::kUp     ? std::ceil(units - kNothing)
                          : manner_.rounding == ClientManner::kDown ? std::floor(units + kNothing)
                                                                    : std::round(units));
}

Status FilmClient::Fetch(void* refCon, ExportDataRequest* request) {
  FilmClient& my = *static_cast<FilmClient*>(refCon);
  const i32 time = request->requestedTime;
  const int picture = my.PictureAt(time);
  if (picture >= my.film_.Count()) return kEndOfData;

  const auto [timeScale, format, finds, begin, duration, rounding] = my.manner_;
  const int scene = my.film_.scenes[picture];
  // Equal scenes give equal bytes, which is how a repeated picture can be recognised. The buffer
  // is the client's own and is overwritten by the next request.
  my.bytes_ = {static_cast<u8>(scene), static_cast<u8>(scene >> 8), 0, 0, 0, 0, 0, 0, 0, 0, 0, 0};
  if (!my.description_) {
    // Indexed by ClientManner::Format, so both must keep the same order.
    constexpr FourCC kCodecs[] = {'raw ', 'jpeg', 'dvc ', 'test', 'test'};
    my.description_ = NewHandle(TestImageDescription(kCodecs[format], 2, 2, 24));
  }
  request->data = my.bytes_.data();
  request->dataSize = static_cast<u32>(my.bytes_.size());
  request->description = my.description_.Get();
  request->descriptionType = 'vide';
  request->descriptionSeed = 1;
  if (format == ClientManner::kDifferences && picture > 0)
    request->sampleFlags = kSampleNotKeyFrame;
  if (begin == ClientManner::kTrueBegin) request->actualTime = my.Units(my.film_.begins[picture]);
  if (begin == ClientManner::kRequestAgain) request->actualTime = time;
  request->sampleDuration = static_cast<u32>(my.DurationOf(picture, time));
  return kSuccess;
}

int FilmClient::PictureAt(i32 time) {
  if (manner_.finds == ClientManner::kInTurn) return next_++;
  const auto isOver = [&](f64 end) {
    return manner_.finds == ClientManner::kBySeconds ? f64(time) / manner_.timeScale >= end - 1e-9
                                                     : time >= Units(end);
  };
  // An entry behind the first is the end of the picture before it. With begins 0, 1, 2 and a
  // request at 1.5 s, the search stops at index 2, which gives picture 1. Behind the last end the
  // result is Count, which Fetch answers with kEndOfData.
  const auto end = std::partition_point(film_.begins.begin() + 1, film_.begins.end(), isOver);
  const int picture = static_cast<int>(end - film_.begins.begin()) - 1;
  const bool isThere =
      manner_.finds != ClientManner::kAtBegins || Units(film_.begins[picture]) == time;
  return isThere ? picture : film_.Count();
}

i32 FilmClient::DurationOf(int picture, i32 time) const {
  const f64 begin = film_.begins[picture], end = film_.begins[picture + 1];
  switch (manner_.duration) {
    case ClientManner::kWhatIsLeft:
      return Units(end) - time;
    case ClientManner::kMean:
      return Units(film_.End() / film_.Count());
    case ClientManner::kSometimes:
      if (picture % 3 == 2) return 0;
      [[fallthrough]];
    case ClientManner::kWhole:
      break;
  }
  // Cut-off lengths fall behind the film: at 30 pictures a second in hundredths, three are told as
  // 3 each, though the third ends at 10. Differences of rounded times add up exactly.
  const bool cutsOff = manner_.rounding == ClientManner::kDown;
  return cutsOff ? Units(end - begin) : Units(end) - Units(begin);
}

}  // namespace exporting
