#pragma once

#include <type_traits>

#include "standin/movies/movie_times.h"
#include "standin/routine_table.h"
#include "support/numbers.h"

// The routines of movies, tracks, media, user data and sample tables all look their first argument
// up, and leave a status for HostMovieError. Their servers get the record itself:
//
//   MovieRoutines movies(host);
//   movies.Answer(HostTimeScale, [](MovieRecord& movie) { return movie.timeScale; });
//   movies.Perform(HostMovieSetTimeScale, ChangeTimeScale);

inline Status movieError = kSuccess;

inline Status Leave(Status status) { return movieError = status; }

// For a routine that answers a value: 0, and the reason in HostMovieError.
template <class Value>
Value Refuse(Status status) {
  Leave(status);
  return Value();
}

// For out pointers, each of which may be null. Numbers are held to their type.
template <class To, class Value>
void Give(To* to, Value value) {
  if (!to) return;
  if constexpr (std::is_integral_v<To>)
    *to = Saturate<To>(static_cast<i64>(value));
  else
    *to = value;
}

// How both searches for a next time take their rate, and how they answer.
inline Direction DirectionOf(Fixed rate) {
  return rate < 0 ? Direction::kBackward : Direction::kForward;
}
inline void GiveNextTime(std::optional<TimeSpan> span, i32* next, i32* duration) {
  Give(next, span ? span->begin : -1);
  Give(duration, span ? span->Length() : 0);
}

class MovieRoutines {
 public:
  explicit MovieRoutines(RoutineTable& host) : host_(host) {}

  // The work gives what the routine answers, if anything. That is 0 for an object that is gone.
  template <class Routine, class Work>
  void Answer(const Routine& routine, Work work) {
    Serve<false>(routine, work, static_cast<typename Routine::Function*>(nullptr));
  }

  // The work gives a status, which the routine also answers unless it answers nothing.
  template <class Routine, class Work>
  void Perform(const Routine& routine, Work work) {
    Serve<true>(routine, work, static_cast<typename Routine::Function*>(nullptr));
  }

 private:
  template <bool GivesStatus, class Routine, class Work, class R, class Record, class... P>
  void Serve(const Routine& routine, Work work, R (*)(Record*, P...)) {
    static const Work served = work;
    host_.Serve(routine, [](Record* object, P... parameters) -> R {
      Status failure = std::is_same_v<Record, MovieRecord>   ? kNoMovie
                       : std::is_same_v<Record, TrackRecord> ? kNoTrack
                                                             : kBadParameter;
      if (Alive(object)) try {
          Leave(kSuccess);
          if constexpr (GivesStatus)
            return static_cast<R>(Leave(served(*object, parameters...)));
          else
            return static_cast<R>(served(*object, parameters...));
        } catch (const std::exception&) {
          failure = kOutOfMemory;
        }
      if constexpr (GivesStatus)
        return static_cast<R>(Leave(failure));
      else
        return Refuse<R>(failure);
    });
  }

  RoutineTable& host_;
};
