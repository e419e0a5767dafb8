#pragma once

#include "export/sources/movie_source.h"

namespace exporting {

struct VideoChoice {
  enum class ChapterPictures { kAsEnabled, kHidden, kAlone };

  bool framesAreScaled = false;  // by the exporter, so that the track's own scaling does not matter
  bool alwaysRender = false;
  // No exporter sets these yet.
  std::vector<FourCC> hiddenTypes = {};  // of media: 'text', 'clcp', 'sbtl'
  ChapterPictures chapterPictures = ChapterPictures::kAsEnabled;
};

// Whether the track shows its frames as they are stored, so that they may be copied: neither turned
// nor mirrored, and with nothing hidden. Throws std::bad_alloc.
bool ShowsWholeSamples(Movie movie, Track track, bool mayBeScaled);

// Hands on the samples of one track where they are the whole picture, else draws the movie.
// kNoTrack when nothing is to be seen.
Status OpenVideoSource(Selection selection, const VideoChoice& choice, SettingsQuery settings,
                       OwnedSource& source);

}  // namespace exporting
