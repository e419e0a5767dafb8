#pragma once

#include "formats/dv/frame_reading.h"
#include "host/movies.h"
#include "host/owned_handle.h"

// What a movie is told about the frames of a stream. All throw std::bad_alloc.
namespace dv {

Status DescribePictures(const StreamKind& kind, OwnedHandle& description);
OwnedHandle DescribeSound(const StreamKind& kind, const SoundOfFrame& sound);

// As a text in its user data. A movie can do without it, so a failure is not told.
void StoreRecording(Movie movie, const Recording& recording);

}  // namespace dv
