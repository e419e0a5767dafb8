#include <benchmark/benchmark.h>

#include <algorithm>
#include <cmath>
#include <set>
#include <string>

#include "export/times.h"
#include "export/video/client_films_testing.h"
#include "export/video/picture_reader.h"

// Films that applications hand to exporters: how many of their pictures are never seen? Each row is
// a kind of film, and what its application tells of the times; some have pictures only at the times
// at which they begin, or hand over the next one at each request. No rule finds all pictures of
// everybody, so whoever changes one compares these numbers before and after. They are the same in
// each run.
//
//   movie, frames, stream  lost pictures: in a .mov without a chosen rate, frame by frame as in an
//                          AVI, and in DV streams; those shorter than a frame do not count
//   differences            lost difference frames in all three: each spoils those behind it
//   late, length           films that are over 0.1 s late somewhere, or whose length is off by that
//                          and by more than a fiftieth

namespace {

using exporting::ClientFilm, exporting::ClientManner, exporting::FilmClient, exporting::FrameLength,
    exporting::PictureReader;
using enum ClientManner::Format;
using enum ClientManner::Finds;
using enum ClientManner::Begin;
using enum ClientManner::Duration;

constexpr int kFilms = 100;

struct Score {
  int lost = 0, late = 0, length = 0;
};

// What was seen of a film.
class Audience {
 public:
  Audience(const ClientFilm& film, const ClientManner& manner) : manner_(manner) {
    for (int picture = 0; picture < film.Count(); ++picture)
      if (picture == 0 || film.scenes[picture] != film.scenes[picture - 1])
        begins_.push_back(film.begins[picture]);
    begins_.push_back(film.End());
  }

  void Decode(int scene) { seen_.insert(scene); }
  void See(int scene, f64 from, f64 to) {
    Decode(scene);
    worst_ = std::max({worst_, begins_[scene] - from, from - begins_[scene + 1]});
    end_ = to;
  }

  void Judge(f64 frame, Score& score) const {
    const f64 shortest = manner_.format == kDifferences ? 0 : 0.99 * frame;
    for (int scene = 0; scene + 1 < std::ssize(begins_); ++scene) {
      const f64 begin = begins_[scene], end = begins_[scene + 1];
      score.lost += end - begin > shortest && !seen_.contains(scene);
    }
    const f64 much = std::max(0.1, 2.0 / manner_.timeScale), length = begins_.back();
    score.late += worst_ > much;
    score.length += std::abs(end_ - length) > std::max(much, 0.02 * length);
  }

 private:
  const ClientManner manner_;
  std::vector<f64> begins_;  // of its scenes, and the end
  std::set<int> seen_;
  f64 worst_ = 0, end_ = 0;
};

int SceneIn(const PictureReader& reader) { return reader.Data()[0] | reader.Data()[1] << 8; }

// Without a chosen rate each sample lasts as long as it is told.
void ShowMovie(const ClientFilm& film, const ClientManner& manner, Score& score) {
  FilmClient client(film, manner);
  const f64 scale = manner.timeScale;
  PictureReader reader(client.Source());
  Audience audience(film, manner);
  i64 time = 0;
  for (int sample = 0; sample < 20'000 && reader.Fetch(time) == kSuccess; ++sample) {
    const int scene = SceneIn(reader);
    audience.Decode(scene);
    if (reader.IsOnTheWay()) continue;
    const i64 begin = time, duration = reader.Sample().sampleDuration;
    time += duration ? duration : manner.timeScale / 15;
    audience.See(scene, f64(begin) / scale, f64(time) / scale);
  }
  audience.Judge(0, score);
}

// A stream asks again only when a picture may have ended.
void ShowFrames(const ClientFilm& film, const ClientManner& manner, bool isStream,
                FrameLength length, Score& score) {
  FilmClient client(film, manner);
  const f64 seconds = f64(length.duration) / f64(length.timeScale);
  PictureReader reader(client.Source());
  Audience audience(film, manner);
  int scene = 0;
  i64 until = 0;
  for (i64 frame = 0; frame < 20'000;) {
    if (!isStream || until <= reader.TimeOf(frame, length)) {
      if (reader.FetchFrame(frame, length) != kSuccess) break;
      audience.Decode(scene = SceneIn(reader));
      if (reader.IsOnTheWay()) continue;
      until = reader.EarliestEnd();
    }
    audience.See(scene, f64(frame) * seconds, f64(frame + 1) * seconds);
    ++frame;
  }
  audience.Judge(seconds, score);
}

constexpr struct {
  const char* name;
  ClientManner::Finds finds;
  ClientManner::Begin begin;
  ClientManner::Duration duration;
} kClients[] = {
    {"begins", kByTime, kTrueBegin, kWhole},
    {"begins, what is left", kByTime, kTrueBegin, kWhatIsLeft},
    {"requests", kByTime, kRequestAgain, kWhole},
    {"requests, what is left", kByTime, kRequestAgain, kWhatIsLeft},
    {"durations", kByTime, kNoBegin, kWhole},
    {"what is left", kByTime, kNoBegin, kWhatIsLeft},
    {"some durations", kByTime, kNoBegin, kSometimes},
    {"at begins: begins", kAtBegins, kTrueBegin, kWhole},
    {"at begins: durations", kAtBegins, kNoBegin, kWhole},
    {"in turn: begins", kInTurn, kTrueBegin, kWhole},
    {"in turn: requests", kInTurn, kRequestAgain, kWhole},
    {"in turn: durations", kInTurn, kNoBegin, kWhole},
    {"in turn: mean durations", kInTurn, kNoBegin, kMean},
};

constexpr const char* kKinds[ClientFilm::kKinds] = {"steady", "phone", "recorded", "captures",
                                                    "slides", "fades", "title"};

benchmark::UserCounters totals;  // of the rows so far

void ShowFilms(benchmark::State& state, ClientFilm::Kind kind, ClientManner manner) {
  constexpr i32 kScales[] = {10, 25, 100, 500, 600, 1000, 30'000, 90'000, 1'000'000};
  const ClientManner::Finds finds = manner.finds;
  Score movie, frames, stream, differences;
  for (auto _ : state)
    for (u32 number = 0; number < kFilms; ++number) {
      std::mt19937 random(number);
      ClientFilm film(kind, random);
      if (random() % 4 == 0) film.Repeat(20, random);
      manner.timeScale = kScales[random() % std::size(kScales)];
      if (manner.timeScale < exporting::kFineScale) film.RoundTo(manner.timeScale);
      manner.format = ClientManner::Format(random() % 4);
      if (finds == kByTime) manner.finds = random() % 2 ? kBySeconds : kByTime;
      if (finds != kAtBegins) manner.rounding = ClientManner::Rounding(random() % 3);

      const auto own = FrameLength::AtRate(static_cast<Fixed>(std::lround(film.rate * 65536)));
      const FrameLength system{100, random() % 2 ? 2500 : 2997};
      for (const bool hasDifferences : {false, true}) {
        if (hasDifferences) manner.format = kDifferences;
        const auto scoreOf = [&](Score& score) -> Score& {
          return hasDifferences ? differences : score;
        };
        if (manner.duration != kSometimes) ShowMovie(film, manner, scoreOf(movie));
        // Pictures that come in turn, or are there at their begins alone, need a frame each. A
        // stream takes the former too, as it asks at their ends.
        if (finds == kByTime || kind == ClientFilm::kSteady)
          ShowFrames(film, manner, false, own, scoreOf(frames));
        if (finds == kByTime || (finds == kInTurn && film.rate <= 25))
          ShowFrames(film, manner, true, system, scoreOf(stream));
      }
    }
  const auto sum = [&](int Score::*member) {
    return movie.*member + frames.*member + stream.*member + differences.*member;
  };
  state.counters = {{"movie", movie.lost},       {"frames", frames.lost},
                    {"stream", stream.lost},     {"differences", differences.lost},
                    {"late", sum(&Score::late)}, {"length", sum(&Score::length)}};
  for (const auto& [name, count] : state.counters) totals[name].value += count.value;
}

void ShowTotals(benchmark::State& state) {
  for (auto _ : state) state.counters = totals;
}

const bool isRegistered = [] {
  for (const auto& [client, finds, begin, duration] : kClients)
    for (int kind = 0; kind < ClientFilm::kKinds; ++kind) {
      if (duration == kMean && kind != ClientFilm::kSteady) continue;
      const std::string name = std::string("ClientFilms/") + kKinds[kind] + "/" + client;
      const ClientManner manner{
          .timeScale = 0, .finds = finds, .begin = begin, .duration = duration};
      benchmark::RegisterBenchmark(name.c_str(), ShowFilms, ClientFilm::Kind(kind), manner)
          ->Unit(benchmark::kMillisecond)
          ->Iterations(1);
    }
  benchmark::RegisterBenchmark("ClientFilms/all", ShowTotals)->Iterations(1);
  return true;
}();

}  // namespace
