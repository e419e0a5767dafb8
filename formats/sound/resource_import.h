#pragma once

#include "formats/importing.h"

// Adding the sound of a resource to a movie.
namespace sound_resource {

struct ImportSettings {
  OwnedHandle mediaPlace;  // an alias: the file for the samples of new tracks
  u32 chunkBytes = 22528;
  exporting::ProgressClient progress;
  i32 duration = 0;  // of the free span that the sound is to fill; 0 = that of the sound
};

// After a failure the movie has no new track; samples may stay in the media of another.
Status ImportSound(Handle resource, const ImportSettings& settings,
                   const formats::ImportRequest& request, formats::ImportOutcome& outcome);

}  // namespace sound_resource
