/*
 * Drives track writers through their encoding passes and reports progress. RunPasses picks the
 * tracks of each pass and its share of the whole; TakeTurns then advances them in steps of half a
 * second until each has reported the end of its data. Every pass is begun, run and ended before
 * the next begins, and the first failure stops everything.
 */
#include "export/movie/track_passes.h"

#include <algorithm>

#include "export/times.h"

namespace exporting {
namespace {

struct Pass {
  std::vector<TrackWriter*> tracks;
  f64 start, end;  // as shares of the whole export
};

Status TakeTurns(const Pass& pass, i32 timeScale, i64 duration, ExportProgress& progress) {
  // At least 1, since a time scale of 1 would give a step of 0 and time would stand still.
  const i32 step = std::max(timeScale / 2, 1);
  std::vector<TrackWriter*> running = pass.tracks;
  for (i64 time = 0; !running.empty(); time += step) {
    // Stays at 1 once time passes the duration, which also avoids dividing by a duration of 0.
    const f64 done = time < duration ? static_cast<f64>(time) / static_cast<f64>(duration) : 1;
    const f64 share = pass.start + (pass.end - pass.start) * done;
    for (TrackWriter*& track : running) {
      // In the track's own units: with a scale of 600 the first target is 300, or 24000 for a
      // track at 48000.
      const i64 target = Rescaled(time + step, timeScale, track->Source().timeScale);
      do {
        const Status status = track->AdvanceTo(target);
        if (status == kEndOfData)
          track = nullptr;
        else if (status != kSuccess)
          return status;
        if (progress.IsDue())
          if (const Status answer = progress.Written(share)) return answer;
      } while (track && !track->HasReached(target));
    }
    std::erase(running, nullptr);
    if (const Status answer = progress.Written(share)) return answer;
  }
  return kSuccess;
}

}  // namespace

Status RunPasses(const TrackWriters& tracks, i32 timeScale, i64 duration,
                 ExportProgress& progress) {
  i32 mostPasses = 1;
  for (const OwnedTrackWriter& track : tracks)
    mostPasses = std::max(mostPasses, track->MostPasses());

  f64 done = 0;
  for (i32 number = 1;; ++number) {
    const bool final =
        number == mostPasses || std::ranges::all_of(tracks, &TrackWriter::WantsFinalPass);
    Pass pass{{}, done, 1};
    for (const OwnedTrackWriter& track : tracks) {
      // Tracks that are ready for the final pass sit out while others still need earlier ones.
      if (!final && track->WantsFinalPass()) continue;
      if (const Status status = track->BeginPass(final)) return status;
      pass.tracks.push_back(track.get());
      // The earliest end wins, but never one before `done`, so progress can't run backwards: with
      // 0.5 done, ends of 0.4 and 0.8 give 0.5.
      pass.end = std::max(std::min(pass.end, track->PassEnd()), done);
    }
    if (const Status status = TakeTurns(pass, timeScale, duration, progress)) return status;
    for (TrackWriter* const track : pass.tracks)
      if (const Status status = track->EndPass()) return status;
    if (final) return kSuccess;
    done = pass.end;
  }
}

}  // namespace exporting
