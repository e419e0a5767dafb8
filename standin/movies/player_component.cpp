/*
 * Offers MoviePlayer as a component. Opening makes the instance's record and closing frees it; the
 * calls in between reach the player through the selector table. The movie is not known on opening
 * and must be set in the record before a call can succeed, since both Act and Idle refuse a player
 * whose movie is not alive.
 */
#include "host/movie_player_calls.h"
#include "runtime/dispatch.h"
#include "runtime/instance_record.h"
#include "standin/components/registry.h"
#include "standin/movies/player.h"

namespace {

ComponentResult Open(void*, Instance self) {
  return NewInstanceRecord<MoviePlayer>(self) ? kSuccess : kOutOfMemory;
}
ComponentResult Close(MoviePlayer* player, Instance) { return FreeInstanceRecord(player); }

// `parameter` depends on the action: for kPlayerGetRate the place to store the rate, which may be
// null, for kPlayerPlay the rate itself in the pointer's bits.
ComponentResult Act(MoviePlayer* player, i16 action, void* parameter) {
  if (!Alive(player->movie)) return kNoMovie;
  if (action == kPlayerStop) player->movie->rate = 0;
  if (action == kPlayerGetRate && parameter) *static_cast<Fixed*>(parameter) = player->movie->rate;
  if (action == kPlayerPlay)
    player->Start(static_cast<Fixed>(reinterpret_cast<std::intptr_t>(parameter)));
  return kSuccess;
}

ComponentResult Idle(MoviePlayer* player) {
  return Alive(player->movie) ? player->Idle() : kNoMovie;
}

using Selectors = SelectorTable<On<-1, Open>, On<-2, Close>, CanDo, Version<0x00010000>,
                                On<101, Act>, On<102, Idle>>;

}  // namespace

void RegisterPlayer() {
  registry.Register(kPlayerSpec, "Sound player", "", Dispatch<Selectors>, nullptr);
}
