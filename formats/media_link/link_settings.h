#pragma once

#include <string>

#include "support/types.h"

// A media link is a small XML file that tells a player where a movie is and how to play it.
namespace media_link {

// Stored settings are not checked, so modes may be others than these. An empty text is not given.
struct LinkSettings {
  enum FullScreen : u16 { kInWindow, kNormal, kDouble, kHalf, kFull, kCurrent };
  enum Loop : i16 { kOnce = -1, kRepeated, kBackAndForth };
  static constexpr i16 kFullVolume = 100;

  bool autoplay = false, controller = true;
  u16 fullScreen = kInWindow;
  std::string href;  // where a click leads
  bool kioskMode = false;
  i16 loop = kOnce;
  std::string movieId, movieName;
  bool playEveryFrame = false;
  std::string next;  // the movie to play afterwards
  bool quitWhenDone = false;
  std::string url, mimeType;
  i16 volume = kFullVolume;
  bool writesDefaults = false;
};

// The settings with the types of their atoms, in the order in which they are stored.
void VisitAtoms(LinkSettings& settings, auto& visit) {
  visit('play', settings.autoplay);
  visit('ctyp', settings.controller);
  visit('ptv ', settings.fullScreen);
  visit('href', settings.href);
  visit('nsav', settings.kioskMode);
  visit('LOOP', settings.loop);
  visit('mvid', settings.movieId);
  visit('mvnm', settings.movieName);
  visit('Allf', settings.playEveryFrame);
  visit('next', settings.next);
  visit('aqui', settings.quitWhenDone);
  visit('src ', settings.url);
  visit('type', settings.mimeType);
  visit('volu', settings.volume);
  visit('outd', settings.writesDefaults);
}

}  // namespace media_link
