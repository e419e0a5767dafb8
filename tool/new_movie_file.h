#pragma once

#include <span>

#include "host/owned_instance.h"
#include "host/owned_movie.h"
#include "tool/staging_folder.h"

// A movie whose samples go to its file as they are added. That lies in a staging folder until the
// movie is whole, so a failure or an interrupt costs no old file and leaves no new one. After the
// first error nothing more is done, and Error() tells it.
class NewMovieFile {
 public:
  explicit NewMovieFile(const char* name);

  Status Error() const { return error_; }

  // A track of one size for 'vide', at full volume for 'soun'.
  Media AddTrack(FourCC type, i32 timeScale, i16 width = 0, i16 height = 0);
  void AddSamples(Media media, Handle description, std::span<const u8> bytes, i32 duration,
                  u32 count);
  // Of the longest track so far, in units that it fills or begins.
  i32 LengthIn(i32 timeScale) const;

  // Places all samples from time 0, stores the movie and puts the file in its place.
  void Finish();

 private:
  bool Note(ComponentResult result);
  void PlaceSamples();

  StagingFolder folder_;
  OwnedInstance handler_;
  OwnedMovie movie_;
  Status error_ = kSuccess;
};
