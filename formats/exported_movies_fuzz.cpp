#include <cmath>
#include <cstdio>

#include "formats/import_testing.h"
#include "formats/movie_recipe_testing.h"
#include "formats/reopening_testing.h"
#include "host/atom_containers.h"
#include "host/audio_converters.h"
#include "support/fuzz_target.h"

// An input is a recipe for a small movie and for a way to export it. Whatever the way, what was
// written lasts as long as the movie, shows at each time what the movie shows when it is drawn,
// leaves out no picture for which it has a frame, and sounds as the movie does.

namespace {

constexpr i32 kSoundRate = 8000;

// ---- What it shows and how it sounds ----

// The levels in the middle of the upper and of the lower half.
using Levels = std::array<int, 6>;

Levels ShownAt(Movie movie, f64 seconds) {
  Rect box{};
  HostMovieGetBox(movie, &box);
  const std::vector<u8> pixels =
      PixelsShownAt(movie, static_cast<i32>(std::floor(seconds * HostTimeScale(movie) + 1e-6)));
  Levels levels;
  levels.fill(0xFF);
  const std::size_t width = box.right - box.left, height = box.bottom - box.top;
  for (std::size_t i = 0; i < levels.size() && !pixels.empty(); ++i)
    levels[i] = pixels[3 * (height * (i < 3 ? 1 : 3) / 4 * width + width / 2) + i % 3];
  return levels;
}

bool AreAlike(const Levels& a, const Levels& b) {
  return std::ranges::equal(a, b, [](int x, int y) { return std::abs(x - y) <= 50; });
}

// What stays unchanged for a while, in seconds.
struct Scene {
  f64 begin, end;
  Levels levels;

  bool IsGap() const {
    return std::ranges::all_of(levels, [](int level) { return level == 0xFF; });
  }
};

// Up to a time. In place of a short gap stands what follows it.
std::vector<Scene> ScenesOf(Movie movie, f64 until) {
  constexpr FourCC kFrameSteps = 'step';
  constexpr f64 kShortGap = 0.0501;  // times are rounded
  const f64 scale = HostTimeScale(movie);
  std::vector<Scene> scenes;
  for (i32 time = 0, next = 0; next >= 0 && time < until * scale; time = next) {
    HostMovieFindNextTime(movie, kNextPicture, 1, &kFrameSteps, time, kNormalRate, &next, nullptr);
    const i32 end = next >= 0 ? next : HostMovieGetDuration(movie);
    Scene scene{time / scale, end / scale, ShownAt(movie, time / scale)};
    if (!scenes.empty() && scenes.back().IsGap() &&
        (scene.IsGap() || scene.begin - scenes.back().begin <= kShortGap)) {
      scene.begin = scenes.back().begin;
      scenes.pop_back();
    }
    scenes.push_back(scene);
  }
  return scenes;
}

std::vector<i16> SoundOf(Movie movie) {
  MovieAudioReader reader = nullptr;
  if (HostMovieAudioReaderOpen(movie, 0, &reader) != kSuccess) return {};
  const StreamFormatRecord format{kSoundRate, 'lpcm', StreamFormatRecord::kSigned | 8, 2, 1, 2, 1,
                                  16,         0};
  HostMovieAudioReaderSetProperty(reader, 'xaud', 'asbd', sizeof format, &format);
  std::vector<i16> sound(20 * kSoundRate);
  u32 frames = 20 * kSoundRate, flags = 0;
  SoundBufferList list{1, {{1, 2 * frames, sound.data()}}};
  HostMovieAudioReaderRead(reader, &frames, &list, &flags);
  HostMovieAudioReaderClose(reader);
  sound.resize(frames);
  return sound;
}

// ---- The ways to export it ----

struct Exporter {
  FourCC type, subtype;
  bool isEven;  // all frames last as long
};
constexpr Exporter kExporters[] = {{'spit', 'MooV', false}, {'spt1', 'MooV', false},
                                   {'spit', 'VfW ', true},  {'spit', 'FLI ', true},
                                   {'spit', 'dvc!', true},  {'spit', 'WAVE', false},
                                   {'spt1', 'WAVE', false}};

// Uncompressed, and at a rate unless that is 0. FLIC, DV and sound files have no such settings.
void ChoosePictures(Instance exporter, Fixed rate) {
  OwnedHandle settings;
  CallMovieExporterGetSettings(exporter, settings.Out());
  const Atom group = HostAtomNthChildOfType(settings.Get(), 0, 'vide', 1);
  const auto set = [&](FourCC record, std::size_t offset, auto value) {
    void* data = nullptr;
    u32 size = 0;
    HostAtomDataPointer(settings.Get(), HostAtomNthChildOfType(settings.Get(), group, record, 1),
                        &size, &data);
    if (offset + sizeof value <= size) StoreBig(static_cast<u8*>(data) + offset, value);
  };
  set('sptl', offsetof(settings::SptlRecord, codecType), FourCC{'raw '});
  set('sptl', offsetof(settings::SptlRecord, depth), i16{24});
  if (rate) set('tprl', offsetof(settings::TprlRecord, frameRate), rate);
  CallMovieExporterSetSettings(exporter, settings.Get());
}

// Exporters of sound files make no sources themselves.
ComponentResult ExportSourcesOf(Movie movie, Instance exporter, bool makesSources, Handle file,
                                i32 start, i32 duration) {
  struct Source {
    DataPropertyProc property;
    DataFetchProc fetch;
    void* refCon;
  };
  const OwnedInstance movieExporter(HostComponentOpenDefault('spit', 'MooV'));
  const Instance maker = makesSources ? exporter : movieExporter.Get();
  std::vector<Source> sources;
  for (const FourCC kind : {'vide', 'soun'}) {
    if (kind == 'vide' && !makesSources) continue;
    i32 scale = 0, trackId = 0;
    Source source{};
    if (CallMovieExporterNewGetDataProc(maker, kind, &scale, movie, nullptr, start, duration,
                                        &source.property, &source.fetch,
                                        &source.refCon) != kSuccess)
      continue;
    CallMovieExporterAddDataSource(exporter, kind, scale, &trackId, source.property, source.fetch,
                                   source.refCon);
    sources.push_back(source);
  }
  if (sources.empty()) return kNoTrack;
  const ComponentResult result = CallMovieExporterFromDataSources(exporter, file, 'alis');
  for (const Source& source : sources)
    CallMovieExporterDisposeGetDataProc(maker, source.property, source.fetch, source.refCon);
  return result;
}

// ---- What was written, beside the movie ----

[[noreturn]] void Fail(const char* what, f64 seconds, std::initializer_list<Movie> movies) {
  std::fprintf(stderr, "%s at %.4f s\n", what, seconds);
  for (const Movie movie : movies) Describe(movie);
  __builtin_trap();
}

struct Comparison {
  Movie movie;
  f64 start;
  Movie written;
  f64 frameSeconds;  // 0: each frame lasts as long as in the movie
  f64 tolerance;

  static constexpr f64 kMoment = 0.0005;  // a cut may show the edge of a frame for less than that

  // Where the movie's picture changes within the tolerance, either may be shown. A frame may also
  // show what begins in its first half.
  void OfPictures(const std::vector<Scene>& scenes, f64 duration) const {
    constexpr int kProbes = 15;
    for (int probe = 0; probe < kProbes; ++probe) {
      f64 there = (probe + 0.5) * duration / kProbes, here = there;
      if (frameSeconds) {
        here = std::floor(there / frameSeconds) * frameSeconds;
        there = here + std::min(frameSeconds, duration - here) / 2;
      }
      const Levels shown = ShownAt(written, there);
      const f64 earliest = start + here - tolerance,
                latest = start + here + frameSeconds / 2 + tolerance;
      const bool isRight = std::ranges::any_of(scenes, [&](const Scene& scene) {
        return scene.begin <= latest && scene.end >= earliest && AreAlike(shown, scene.levels);
      });
      if (!isRight && AreAlike(shown, ShownAt(written, there + kMoment)))
        FailAt("another picture", there, shown);
    }
  }

  // Asked of all that lasts as long as a frame, or long enough to be seen.
  void OfMissingPictures(const std::vector<Scene>& scenes, f64 duration) const {
    constexpr f64 kSeen = 0.2;
    const f64 least = frameSeconds ? std::min(frameSeconds, kSeen) : 2 * tolerance;
    for (const Scene& scene : scenes) {
      const f64 begin = std::max(scene.begin - start, 0.),
                end = std::min(scene.end - start, duration), middle = (begin + end) / 2;
      if (scene.IsGap() || end - begin < least || begin < frameSeconds) continue;
      if (std::ranges::none_of(std::array{middle - kMoment, middle + kMoment, end}, [&](f64 time) {
            return AreAlike(scene.levels, ShownAt(written, time));
          }))
        FailAt("a missing picture", middle, scene.levels);
    }
  }

  // The frame that is nearest to a picture is its own, unless that is as near to another one. Those
  // behind such a pair may be late, until a frame is left over.
  void OfNearestFrames(const std::vector<Scene>& scenes, f64 duration) const {
    const auto frameOf = [&](const Scene& scene) {
      return std::llround(std::max(scene.begin - start, 0.) / frameSeconds);
    };
    bool isInStep = true;
    for (std::size_t i = 1; i < scenes.size(); ++i) {
      const i64 frame = frameOf(scenes[i]), passed = frame - frameOf(scenes[i - 1]);
      const f64 time = frame * frameSeconds, distance = std::abs(scenes[i].begin - start - time);
      isInStep = (isInStep || passed > 1) && passed > 0 && distance + tolerance < frameSeconds / 2;
      const bool isAlone = i + 1 == scenes.size() || frameOf(scenes[i + 1]) > frame;
      if (!isInStep || !isAlone || scenes[i].IsGap() || time + frameSeconds > duration) continue;
      if (!AreAlike(scenes[i].levels, ShownAt(written, time + frameSeconds / 2)))
        FailAt("a picture without its frame", time, scenes[i].levels);
    }
  }

  [[noreturn]] void FailAt(const char* what, f64 seconds, const Levels& levels) const {
    for (const int level : levels) std::fprintf(stderr, "%d ", level);
    Fail(what, seconds, {movie, written});
  }

  void OfSound(const std::vector<i16>& all, f64 duration) const {
    const std::vector<i16> sound = SoundOf(written);
    const auto levelAt = [](const std::vector<i16>& sound, i64 frame) {
      return frame >= 0 && frame < std::ssize(sound) ? sound[frame] : 0;
    };
    constexpr i64 kMargin = kSoundRate / 100;
    const i64 first = std::llround(start * kSoundRate), count = std::llround(duration * kSoundRate);
    for (i64 frame = kMargin; frame < count - kMargin; frame += kMargin) {
      const int level = levelAt(all, first + frame);
      const bool isSteady = std::ranges::all_of(std::array{-2, -1, 1, 2}, [&](i64 halves) {
        return std::abs(level - levelAt(all, first + frame + halves * kMargin / 2)) < 300;
      });
      if (isSteady && std::abs(level - levelAt(sound, frame)) > 1000)
        Fail("other sound", static_cast<f64>(frame) / kSoundRate, {movie, written});
    }
  }
};

f64 SecondsOf(Movie movie) { return f64(HostMovieGetDuration(movie)) / HostTimeScale(movie); }

// How long the first of the written frames lasts, as all others do.
f64 FrameSecondsOf(Movie movie) {
  const Track track = HostMovieTrackWithCharacteristic(movie, 1, 'vide', kTrackByMediaType);
  const Media media = track ? HostTrackMedia(track) : nullptr;
  i32 duration = 0;
  HostMediaTimeToSample(media, 0, nullptr, nullptr, &duration);
  return media ? f64(duration) / HostMediaGetTimeScale(media) : 0;
}

// The longest unit in which anything of the movie is counted.
f64 CoarsestUnit(Movie movie) {
  i32 scale = HostTimeScale(movie);
  for (i32 index = 1; const Track track = HostMovieGetTrackAt(movie, index); ++index)
    scale = std::min(scale, HostMediaGetTimeScale(HostTrackMedia(track)));
  return 1. / scale;
}

// The end of the last track of a type.
f64 EndOf(FourCC mediaType, Movie movie) {
  f64 end = 0;
  for (i32 index = 1; const Track track = HostMovieTrackWithCharacteristic(movie, index, mediaType,
                                                                           kTrackByMediaType);
       ++index)
    end = std::max(end, f64(HostTrackGetDuration(track)) / HostTimeScale(movie));
  return end;
}

}  // namespace

int LLVMFuzzerTestOneInput(const u8* data, std::size_t size) {
  static const TemporaryFolder folder;
  static const std::filesystem::path file = folder / "out";
  static const OwnedHandle alias = AliasOf(file);
  ByteReader recipe({data, size});
  const auto [type, subtype, isEven] = kExporters[recipe.Big<u8>() % std::size(kExporters)];
  const u8 switches = recipe.Big<u8>(), range = recipe.Big<u8>();
  const OwnedMovie movie = MovieOfRecipe(recipe);

  const OwnedInstance exporter(HostComponentOpenDefault(type, subtype));
  // Most movies keep their own rate.
  constexpr Fixed kRates[] = {0, 0, 0, 15 << 16, 12 << 16, 24 << 16, 25 << 16, 0x1DF852};
  const Fixed rate = subtype == 'MooV' || subtype == 'VfW ' ? kRates[switches >> 5] : 0;
  ChoosePictures(exporter.Get(), rate);
  for (int i = 0; i < 3; ++i) {
    const Bool8 on = switches >> i & 1;
    CallComponentSetProperty(exporter.Get(), 'spit', std::array{'vseq', 'smec', 'vcom'}[i], 1, &on);
  }
  Bool8 isValid = 0;
  CallMovieExporterValidate(exporter.Get(), movie.get(), nullptr, &isValid);
  const i32 whole = HostMovieGetDuration(movie.get()), start = whole * (range % 4) / 8,
            duration = whole - start - whole * (range / 4 % 4) / 8;
  if (!isValid || duration <= 0) return 0;
  const auto run = [&](i32 start, i32 duration) {
    return switches & 8 ? ExportSourcesOf(movie.get(), exporter.Get(), subtype != 'WAVE',
                                          alias.Get(), start, duration)
                        : CallMovieExporterToDataRef(exporter.Get(), alias.Get(), 'alis',
                                                     movie.get(), nullptr, start, duration);
  };
  // It was used before. An exporter of sound files takes one source for good.
  if (switches & 16 && !(subtype == 'WAVE' && switches & 8)) run(0, std::max(duration / 2, 1));
  std::filesystem::remove(file);  // to which sound would be added

  const f64 scale = HostTimeScale(movie.get()), from = start / scale, seconds = duration / scale;
  const f64 pictures = std::clamp(EndOf('vide', movie.get()) - from, 0., seconds),
            sound = std::clamp(EndOf('soun', movie.get()) - from, 0., seconds);
  const ComponentResult result = run(start, duration);
  if (result == kNoTrack && isEven && pictures == 0) return 0;  // there would be no frames
  if (subtype == 'WAVE' && sound == 0) return 0;                // nor any sound
  if (result != kSuccess) Fail("refused", static_cast<f64>(result), {movie.get()});

  // Both are drawn at times that their own scales may not have.
  const OwnedMovie original = CopyOfMovie(movie.get()), written = ReopenedMovie(subtype, file);
  for (const OwnedMovie* shown : {&original, &written}) HostMovieSetTimeScale(shown->get(), 90000);
  const f64 frameSeconds = isEven || rate ? FrameSecondsOf(written.get()) : 0;
  const bool fillsRange = SecondsOf(written.get()) < 1.5 * frameSeconds;  // as the only frame
  if (frameSeconds && rate && !fillsRange && std::abs(frameSeconds - 65536. / rate) > 1. / 600)
    Fail("another rate", frameSeconds, {movie.get(), written.get()});
  const f64 due = subtype == 'FLI '   ? pictures
                  : subtype == 'WAVE' ? sound
                                      : seconds,
            is = SecondsOf(written.get());
  constexpr f64 kUsualUnit = 1. / 600;
  const f64 unit = std::max(CoarsestUnit(movie.get()), kUsualUnit);
  const bool endsInSilence = type == 'spt1' && subtype == 'WAVE' && is < due;  // and leaves it out
  if (!endsInSilence && std::abs(is - due) > frameSeconds + unit + kUsualUnit)
    Fail("another end", is, {movie.get(), written.get()});

  // A frame that belongs between two units may show either side.
  const Comparison comparison{original.get(), from, written.get(), frameSeconds,
                              kUsualUnit + (isEven ? unit / 2 : 0)};
  // Sound may go on for less than a unit behind its track's end.
  if (subtype != 'FLI ')
    comparison.OfSound(SoundOf(movie.get()), endsInSilence ? sound : std::min({due, is, sound}));
  if (subtype == 'WAVE') return 0;
  const std::vector<Scene> scenes = ScenesOf(original.get(), from + seconds);
  const f64 shown = isEven ? std::min(pictures, EndOf('vide', written.get())) : std::min(due, is);
  comparison.OfPictures(scenes, shown);
  comparison.OfMissingPictures(scenes, shown);
  if (frameSeconds) comparison.OfNearestFrames(scenes, shown);
  return 0;
}

// A title and a film in milliseconds, with difference frames and sound that ends later; slides; two
// tracks at a chosen rate; then a range of pieces that play at other speeds, from a used exporter;
// then sound alone. DV streams take too long for every run.
std::vector<std::vector<u8>> FuzzSeeds() {
  return {{0, 0, 0, 1, 5, 1, 11, 6, 0, 0, 90, 0},
          {2, 4, 0, 1, 5, 1, 5, 0x46, 0, 0, 90, 0},
          {0, 0x80, 0, 3, 2, 3, 3, 0, 0, 3},
          {1, 0x1C, 5, 3, 6, 2, 7, 8, 2, 6, 3, 3, 4, 1, 60, 5},
          {3, 0x10, 5, 3, 6, 2, 7, 8, 2, 6, 3, 3, 4, 1, 60, 5},
          {5, 0x10, 5, 3, 3, 1, 60, 5},
          {6, 0, 4, 2, 3, 2, 90, 2}};
}
