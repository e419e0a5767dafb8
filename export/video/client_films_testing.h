#pragma once

#include <random>
#include <vector>

#include "export/data_source.h"
#include "host/owned_handle.h"

namespace exporting {

// A film as an application keeps it: when its pictures begin, in seconds, and what each shows.
struct ClientFilm {
  enum Kind {
    kSteady,
    kPhone,     // some 30 a second
    kRecorded,  // a picture for each change on a screen
    kCaptures,  // of a screen on which little happens, one each second or so
    kSlides,
    kFades,  // between slides
    kTitle,  // in front of a film
    kKinds
  };

  ClientFilm(Kind kind, std::mt19937& random);

  // About so many of a hundred pictures show the same as the one before.
  void Repeat(int percent, std::mt19937& random);
  // Pictures begin at whole units. What is shorter is left out.
  void RoundTo(i32 timeScale);

  int Count() const { return static_cast<int>(begins.size()) - 1; }
  f64 End() const { return begins.back(); }

  f64 rate;                    // of its pictures, where they have one
  std::vector<f64> begins{0};  // the last one is the end
  std::vector<int> scenes;

 private:
  void Add(f64 duration) { begins.push_back(End() + duration); }
  void AddSteady(f64 seconds);
};

// How an application hands over a film: nobody is asked to do it in one way.
struct ClientManner {
  enum Format { kRaw, kJpeg, kDv, kKeyFrames, kDifferences };  // the last two of another codec
  enum Finds {
    kByTime,     // in its units
    kBySeconds,  // in which it keeps its times
    kAtBegins,   // and has no picture for other times
    kInTurn,     // whatever the time
  };
  enum Begin { kTrueBegin, kRequestAgain, kNoBegin };
  enum Duration { kWhole, kWhatIsLeft, kMean, kSometimes };
  enum Rounding { kNearest, kUp, kDown };

  i32 timeScale;
  Format format = kRaw;
  Finds finds = kByTime;
  Begin begin = kTrueBegin;  // as it is told, and so the duration
  Duration duration = kWhole;
  Rounding rounding = kNearest;
};

class FilmClient {
 public:
  FilmClient(const ClientFilm& film, const ClientManner& manner) : film_(film), manner_(manner) {}

  DataSource Source() { return {'vide', manner_.timeScale, nullptr, Fetch, this}; }
  i32 Units(f64 seconds) const;

 private:
  static Status Fetch(void* client, ExportDataRequest* request);
  int PictureAt(i32 time);
  i32 DurationOf(int picture, i32 time) const;

  const ClientFilm& film_;
  const ClientManner manner_;
  int next_ = 0;
  std::vector<u8> bytes_;
  OwnedHandle description_;
};

}  // namespace exporting
