#include <benchmark/benchmark.h>

#include <random>
#include <string>

#include "codecs/shell/film_compression_testing.h"
#include "support/code_text.h"

// Films within random data rates: can each picture be recognised when its time ends, and is the
// rate held? Whoever changes a rate control compares these numbers before and after. They are the
// same in each run.
//
//   lost     pictures under 27 dB of luma; under 24 of SVQ1 and 'cvid', whose blocks are coarser
//   seconds  how long these are seen
//   over     films that take more than 1.1 times their rate. They are short, and some compressors
//            run ahead at the beginning

namespace {

using film::Frame;
using macroblocks::Rgb;
using TimedFilm = std::vector<film::TimedFrame>;

constexpr int kFilms = 6, kWidth = 176, kHeight = 144, kFramesPerSecond = 15;

class FilmMaker {
 public:
  explicit FilmMaker(u32 seed) : random_(seed) {}

  void AddSlide() {
    constexpr f64 kSeconds[] = {1, 1.5, 2.5, 4.5, 7};
    const f64 seconds = kSeconds[random_() % std::size(kSeconds)];
    film.push_back({Photograph(), seconds});
  }

  // paint(number) answers a frame.
  template <class Paint>
  void AddMotion(int seconds, Paint paint) {
    for (int n = 0; n < seconds * kFramesPerSecond; ++n)
      film.push_back({paint(n), 1.0 / kFramesPerSecond});
  }
  void AddShot(int seconds) {
    AddMotion(seconds, [scene = Scene()](int n) {
      return film::Film(kWidth, kHeight, n, {.scene = scene});
    });
  }
  void AddBlack(int seconds) {
    AddMotion(seconds,
              [](int) { return film::Paint(kWidth, kHeight, [](int, int) { return Rgb{}; }); });
  }

  void AddFade() {
    const Frame from = Photograph(), to = Photograph();
    AddMotion(1, [&](int n) {
      Frame mixed = from;
      for (std::size_t i = 0; i < mixed.bytes.size(); ++i)
        mixed.bytes[i] += (to.bytes[i] - from.bytes[i]) * (n + 1) / kFramesPerSecond;
      return mixed;
    });
    film.back().seconds = 2;
  }

  // A page on which somebody types.
  void AddScreen(int seconds) {
    AddMotion(seconds, [page = Scene()](int n) {
      return film::Paint(kWidth, kHeight, [&](int x, int y) {
        const int letter = y / 10 * (kWidth / 6) + x / 6;
        const bool isInk = letter < 150 + n && y / 10 % 2 == 0 && x % 6 < 5 && y % 10 < 7 &&
                           (page * 7919 + letter * 104729 + x % 6 * 31 + y % 10 * 17) / 8 % 2 != 0;
        return isInk ? Rgb{20, 20, 20} : Rgb{250, 250, 250};
      });
    });
  }

  TimedFilm film;

 private:
  int Scene() { return static_cast<int>(random_() % 30); }
  Frame Photograph() { return film::Photograph(kWidth, kHeight, Scene()); }

  std::mt19937 random_;
};

constexpr struct Kind {
  const char* name;
  void (*add)(FilmMaker& maker);
  int times = 1;
} kKinds[] = {
    {"slides", [](FilmMaker& maker) { maker.AddSlide(); }, 7},
    {"slides and shots", [](FilmMaker& maker) { maker.AddSlide(), maker.AddShot(1); }, 4},
    {"title", [](FilmMaker& maker) { maker.AddSlide(), maker.AddShot(4); }},
    {"cuts", [](FilmMaker& maker) { maker.AddShot(1); }, 5},
    {"fades", [](FilmMaker& maker) { maker.AddFade(); }, 3},
    {"screen", [](FilmMaker& maker) { maker.AddScreen(5); }},
    {"black first", [](FilmMaker& maker) { maker.AddBlack(2), maker.AddShot(3); }},
};

// The rows of a kind follow each other, and share its films.
const std::vector<TimedFilm>& FilmsOf(const Kind* kind) {
  static std::vector<TimedFilm> films;
  static const Kind* made = nullptr;
  if (std::exchange(made, kind) == kind) return films;
  films.clear();
  for (u32 seed = 0; seed < kFilms; ++seed) {
    FilmMaker maker(seed);
    for (int n = 0; n < kind->times; ++n) kind->add(maker);
    films.push_back(std::move(maker.film));
  }
  return films;
}

void ShowFilms(benchmark::State& state, const Kind* kind, FourCC codecType) {
  const bool isVq = codecType == 'cvid';
  const f64 leastPsnr = isVq || codecType == 'SVQ1' ? 24 : 27;
  const std::vector<TimedFilm>& films = FilmsOf(kind);
  int lost = 0, over = 0;
  f64 seconds = 0;
  for (auto _ : state)
    for (u32 number = 0; number < kFilms; ++number) {
      constexpr u32 kKeyFrameRates[] = {0, 24, 75, 300};
      const u32 rate = kWidth * kHeight * kFramesPerSecond * (isVq ? 4 : 1) / (32 << number % 3);
      const TimedFilm& film = films[number];
      const SeenFilm seen = CompressFilm(film, {codecType, rate, kKeyFrameRates[number % 4]});
      for (std::size_t n = 0; n < seen.frames.size(); ++n) {
        if (seen.frames[n].psnr >= leastPsnr) continue;
        ++lost;
        seconds += film[n].seconds;
      }
      over += seen.usedRate > 1.1;
    }
  state.counters = {{"lost", lost}, {"seconds", seconds}, {"over", over}};
}

const bool isRegistered = [] {
  for (const Kind& kind : kKinds)
    for (const FourCC codecType : {'h261', 'h263', 'SVQ1', 'SVQ3', 'cvid'}) {
      const std::string name = std::string("DataRates/") + kind.name + "/" + CodeText(codecType);
      benchmark::RegisterBenchmark(name.c_str(), ShowFilms, &kind, codecType)
          ->Unit(benchmark::kMillisecond)
          ->Iterations(1);
    }
  return true;
}();

}  // namespace
