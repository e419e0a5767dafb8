#pragma once

#include "export/sources/movie_source.h"

namespace exporting {

// A fetch before the track begins answers this, and moves the request to where it does.
constexpr Status kAskAgainLater = -2160;

// The samples of a text track: the one that is selected, else the first enabled one or, with
// `chapters`, the first list of chapters that is not shown. kNoTrack when there is none. Only tests
// open one.
Status OpenTextSource(Selection selection, bool chapters, SettingsQuery settings,
                      OwnedSource& source);

}  // namespace exporting
