/*
 * Serves the host routines that create and dispose of players, and hands over the sound they have
 * rendered. A player is opened through the registry like other components, then given its movie
 * directly in its record.
 */
#include "standin/components/registry.h"
#include "standin/movie_routines.h"
#include "standin/movies/player.h"
#include "standin/player_orders.h"

namespace {

Instance CreatePlayer(MovieRecord& movie, const Rect*, u32) {
  Instance player = 0;
  if (const Status status = registry.Open(registry.NextMatch(0, kPlayerSpec), &player))
    return Refuse<Instance>(status);
  static_cast<MoviePlayer*>(registry.FindInstance(player)->storage)->movie = &movie;
  return player;
}

// The static vector keeps the samples alive after the return, so the pointer holds until the next
// call. The count is in stereo frames, half the number of values.
u32 TakeHeardSound(const i16** samples) {
  static std::vector<i16> taken;
  taken = std::exchange(heardSound, {});
  *samples = taken.data();
  return static_cast<u32>(taken.size() / 2);
}

}  // namespace

void ServePlayers(RoutineTable& host) {
  MovieRoutines(host).Answer(HostMoviePlayerCreate, CreatePlayer);
  host.Serve(HostMoviePlayerDispose, [](Instance player) { registry.Close(player); });
  host.Serve(StandInTakeHeardSound, TakeHeardSound);
}
