/*
 * Builds a movie with a source and a converted track and plays it through a host player. Play
 * compares the flattened settings with those of the last build and rebuilds where they differ,
 * while an unchanged build is played as it is. Idle drives the player and notices when it has
 * stopped.
 */
#include "settings/stdaudio/dialog/preview.h"

#include "host/movie_player_calls.h"
#include "host/tracks.h"
#include "settings/stdaudio/dialog/preview_tracks.h"
#include "settings/stdaudio/flat_settings.h"
#include "support/scope_exit.h"

namespace stdaudio {
namespace {

ComponentResult Tell(Instance player, PlayerAction action, std::intptr_t value) {
  return CallPlayerAction(player, action, reinterpret_cast<void*>(value));
}

}  // namespace

ComponentResult Preview::Play() {
  // Runs on each return before Dismiss. Stop comes first because it needs the player in built_.
  ScopeExit discard([this] {
    Stop();
    built_.reset();
  });
  Bytes settings;
  if (const AudioStatus status = Flatten(audio_, settings)) return status;
  if (!built_ || built_->settings != settings) {
    Stop();
    if (const ComponentResult result = Build()) return result;
    built_->settings = std::move(settings);
  }
  if (!isPlaying_)
    if (const ComponentResult result = Tell(built_->player.Get(), kPlayerPlay, kNormalRate))
      return result;
  isPlaying_ = true;
  discard.Dismiss();
  return kSuccess;
}

void Preview::Stop() {
  // isPlaying_ implies that built_ is set; clearing it here makes a second Stop do nothing.
  if (std::exchange(isPlaying_, false)) Tell(built_->player.Get(), kPlayerStop, 0);
}

void Preview::Idle() {
  if (!isPlaying_) return;
  Fixed rate = kNormalRate;
  CallPlayerIdle(built_->player.Get());
  CallPlayerAction(built_->player.Get(), kPlayerGetRate, &rate);
  // A player at rest reports a rate of zero. If the call leaves rate untouched, it still counts as
  // playing.
  isPlaying_ = rate != 0;
}

void Preview::SetBypass(bool bypasses) {
  bypasses_ = bypasses;
  if (!built_) return;
  HostTrackSetSilent(built_->source, !bypasses, 0);
  HostTrackSetSilent(built_->converted, bypasses, 0);
}

ComponentResult Preview::Build() {
  if (!built_) built_ = Built{{}, {}, {}, OwnedMovie(HostMovieCreate(kMovieActive)), {}, {}, {}};
  ComponentResult result = built_->movie ? kSuccess : kOutOfMemory;
  // The excerpt is read again only if none is there or if discreteness or quality changed; the
  // conversion is made anew at each build.
  if (!result && !built_->excerpt.Suits(audio_.settings)) result = ReplaceSource();
  if (!result) result = ReplaceConversion();
  if (result) return result;
  // The tracks may be new, so the choice of the silent one is applied again.
  SetBypass(bypasses_);
  return built_->player ? kSuccess : OpenPlayer();
}

ComponentResult Preview::ReplaceSource() {
  Excerpt excerpt;
  if (const Status status = ReadExcerpt(audio_.settings, excerpt)) return status;
  // The old track refers to the old samples, so it is removed before the excerpt is replaced.
  if (const Status status = ReplaceTrack(built_->source)) return status;
  built_->excerpt = std::move(excerpt);
  return FillSourceTrack(built_->source, built_->excerpt);
}

ComponentResult Preview::ReplaceConversion() {
  if (const Status status = ReplaceTrack(built_->converted)) return status;
  // Replaced after the old track is gone, since that track's media lies in this handle.
  built_->packets.Reset(HostHandleNewA(0));
  if (!built_->packets) return kOutOfMemory;
  return FillConvertedTrack(built_->converted, built_->excerpt, audio_, built_->packets.Get());
}

Status Preview::ReplaceTrack(Track& track) {
  if (track) HostMovieRemoveTrack(track);
  track = HostMovieAddTrack(built_->movie.get(), 0, 0, kFullVolume);
  return HostMovieError();
}

Status Preview::OpenPlayer() {
  constexpr Rect kNowhere{};
  constexpr u32 kWithoutWindow = 8;
  built_->player.Reset(HostMoviePlayerCreate(built_->movie.get(), &kNowhere, kWithoutWindow));
  if (!built_->player) return kOutOfMemory;
  Tell(built_->player.Get(), kPlayerPrepare, 1);
  return kSuccess;
}

}  // namespace stdaudio
