#pragma once

#include <memory>

#include "export/data_source.h"
#include "export/questions.h"
#include "export/track_search.h"
#include "host/owned_movie.h"

// Data sources that read a movie: what selector 256 hands to exporters.
namespace exporting {

// What a client asks to have exported, in movie time. Track 0 is the whole movie.
struct Selection {
  Movie movie;
  Track track;
  i32 start, duration;
};

constexpr u32 kHighQualityPlayback = 0x100;  // a playback flag of movies

// A second, active movie over the same samples, and the track that stands for another in it.
Status CopyMovie(Movie movie, OwnedMovie& copy);
Track SameTrackIn(Movie copy, Track track);

// While this lasts, some tracks are neither drawn nor counted, and one (0: none) is even if it is
// disabled. A track that is as it should be is left alone. Throws std::bad_alloc.
class TracksOnShow {
 public:
  TracksOnShow(const Tracks& hidden, Track shown);
  ~TracksOnShow() { Switch(); }
  TracksOnShow(const TracksOnShow&) = delete;

 private:
  void Switch() const;

  Tracks switched_;
};

// What all of them share: the range, and the answers about the movie. A source changes its movie
// only during a call, since others may read it too. Its address is the reference constant of its
// two procedures.
class MovieSource {
 public:
  // A source of the older exporter tells nothing of the movie but its duration, always delivers
  // data, and counts the sound of a whole movie in movie time.
  enum Manner { kFull, kOlder };

  static Status PropertyProc(void* source, i32 trackId, FourCC code, void* value);
  static Status FetchProc(void* source, ExportDataRequest* request);

  MovieSource(const MovieSource&) = delete;
  virtual ~MovieSource();

  // Once, before all else. What the source does not know itself it asks of the settings.
  Status Open(const Selection& selection, SettingsQuery settings, Tracks hidden = {},
              Manner manner = kFull);

  // Tells it from others that lie at its address earlier or later; 0 for a client's own source, and
  // for one that is gone.
  static u64 NumberOf(const DataSource& source);

  FourCC Kind() const { return kind_; }
  i32 TimeScale() const { return scale_; }

 protected:
  explicit MovieSource(FourCC kind);  // throws std::bad_alloc

  virtual bool NeedsOwnCopy() const { return false; }
  // In which scale the copy is to count, if all of the movie's times fit in it; asked while start_
  // and end_ are still in the movie's own. By default as finely as the media that are read.
  virtual i32 ScaleOfCopy() const;
  // Where that which the source reads ends, in movie time.
  virtual i32 EndOfContent() const;
  // For a range that ends within the content: the time is that of its last unit of movie time. What
  // the movie shows only behind it may be left out, by an earlier end_.
  virtual void EndAfter(i64) {}
  virtual Status Answer(FourCC code, void* value);
  // Whether the request is for what follows the last sample, be its time rounded beyond the end.
  virtual bool GoesOn(const ExportDataRequest&) const { return false; }
  // Time is in the source's scale, counted from the movie's beginning, and lies before the end
  // unless the request goes on.
  virtual Status Deliver(i64 time, ExportDataRequest& request) = 0;

  // How long a sample lasts that was asked for by the request and ends at that time.
  u32 DurationUntil(i64 time, const ExportDataRequest& request) const;
  // When the next sample of the track begins; behind the last one, when the track ends.
  i64 NextSampleTime(i64 time) const;
  // The finest scale among the media of the movie's enabled tracks, but at least its own and
  // kFineScale.
  i32 FinestScale() const;

  Movie movie_ = nullptr;
  Track track_ = nullptr;
  i32 scale_ = 0;  // that of movie_, except for sound
  i64 start_ = 0, end_ = 0;
  SettingsQuery settings_;
  Manner manner_ = kFull;

 private:
  TracksOnShow Show() const { return {hidden_, kind_ == 'vide' ? track_ : nullptr}; }
  Status TurnToOwnCopy();
  Status ChooseScale();

  const FourCC kind_;
  Tracks hidden_;
  OwnedMovie copy_;
};

using OwnedSource = std::unique_ptr<MovieSource>;

// Sources are released by the exporter that made them, and others may still have them. Whoever is
// given one keeps its number with it, and asks this before it reads it or is given the next.
bool WasReleased(const DataSource& source);

}  // namespace exporting
