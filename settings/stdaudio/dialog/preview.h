#pragma once

#include "host/owned_handle.h"
#include "host/owned_movie.h"
#include "settings/stdaudio/dialog/excerpt.h"
#include "settings/stdaudio/instance.h"

namespace stdaudio {

// Lets the user hear an excerpt of the client's movie. It plays a movie of its own with two tracks,
// the excerpt as it is and as the settings make it, of which one is silent. After a failure it is
// stopped, and the next Play builds all anew.
class Preview {
 public:
  static constexpr u32 kIdleMilliseconds = 500;

  static bool IsOffered(const Settings& settings) {
    return settings.previewMovie && HostMovieIsActive(settings.previewMovie);
  }

  explicit Preview(const Audio& audio) : audio_(audio) {}
  ~Preview() { Stop(); }

  ComponentResult Play();
  void Stop();
  bool IsPlaying() const { return isPlaying_; }
  // While it plays: takes up what has changed in the settings, and goes on.
  ComponentResult Follow() { return isPlaying_ ? Play() : kSuccess; }
  // To be called regularly while it plays.
  void Idle();
  void SetBypass(bool bypasses);

 private:
  // In this order, so that each ends before what it refers to.
  struct Built {
    Bytes settings;  // in their flat form
    Excerpt excerpt;
    OwnedHandle packets;
    OwnedMovie movie;
    Track source = nullptr, converted = nullptr;
    Owned<Instance, HostMoviePlayerDispose> player;
  };

  ComponentResult Build();
  ComponentResult ReplaceSource();
  ComponentResult ReplaceConversion();
  Status ReplaceTrack(Track& track);
  Status OpenPlayer();

  const Audio& audio_;
  std::optional<Built> built_;
  bool isPlaying_ = false, bypasses_ = false;
};

}  // namespace stdaudio
