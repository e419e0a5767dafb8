#pragma once

#include <span>

#include "host/owned_handle.h"
#include "host/owned_movie.h"

// A movie whose samples go to its file as they are added. That is a temporary one until the movie
// is whole, so a failure or an interrupt costs no old file and leaves no new one. After the first
// error nothing more is done, and Error() tells it.
class NewMovieFile {
 public:
  explicit NewMovieFile(const char* name);
  ~NewMovieFile();

  Status Error() const { return error_; }

  // A track of one size for 'vide', at full volume for 'soun'.
  Media AddTrack(FourCC type, i32 timeScale, i16 width = 0, i16 height = 0);
  void AddSamples(Media media, Handle description, std::span<const u8> bytes, i32 duration,
                  u32 count);

  // Places all samples from time 0, stores the movie and gives the file its name.
  void Finish();

 private:
  bool Note(ComponentResult result);
  void PlaceSamples();

  const char* name_;
  Instance handler_ = 0;
  OwnedHandle temporary_;
  OwnedMovie movie_;
  Status error_ = kSuccess;
};
