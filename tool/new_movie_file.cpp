/*
 * Builds a movie in a file inside folder_ and moves it out to its name only when it is complete.
 * The constructor opens that file and makes it the place for new samples; AddTrack and AddSamples
 * fill the media, and Finish puts them into their tracks, stores the movie, closes the file and
 * moves it. All steps share error_, in which Note keeps the first failure, so later steps neither
 * hide it nor complete the file.
 */
#include "tool/new_movie_file.h"

#include <numeric>
#include <vector>

#include "host/data_handler_calls.h"
#include "host/media.h"
#include "host/movie_file_header.h"
#include "host/tracks.h"
#include "os/files.h"
#include "support/numbers.h"
#include "tool/interrupts.h"
#include "tool/movie_files.h"

namespace {

std::vector<Media> MediaIn(Movie movie) {
  std::vector<Media> all;
  // Tracks count from 1, and the first index without one ends the list.
  for (i32 index = 1; const Track track = HostMovieGetTrackAt(movie, index); ++index)
    all.push_back(HostTrackMedia(track));
  return all;
}

// One in which every track ends exactly, so that no sample is cut off, if times then stay small.
i32 MovieScaleFor(const std::vector<Media>& all) {
  constexpr i64 kLargest = i64{1} << 30;
  i64 scale = 1, seconds = 1;
  for (const Media media : all) {
    const i32 own = HostMediaGetTimeScale(media);
    scale = std::min(std::lcm(scale, i64{own}), kLargest);
    seconds = std::max(seconds, HostMediaGetDuration64(media) / own + 1);
  }
  // Pictures at 600 and sound at 44100 give 88200, which holds up to 12173 seconds within 2^30
  // units. Beyond that the first track's scale serves. Without media the scale is 1, so all[0] is
  // not touched.
  return scale < kLargest / seconds ? static_cast<i32>(scale) : HostMediaGetTimeScale(all[0]);
}

}  // namespace

NewMovieFile::NewMovieFile(const char* name) : folder_(PathOf(name)), movie_(HostMovieCreate(0)) {
  OwnedHandle file;
  Note(folder_.Error()) && Note(AliasOfFile(PathText(folder_.File()), file)) &&
      Note(HostDataHandlerOpenWithRef(file.Get(), 'alis', nullptr, nullptr, nullptr, nullptr,
                                      kDataWrite, handler_.Out())) &&
      Note(CallDataHandlerOpenForWrite(handler_.Get())) &&
      Note(CallDataHandlerWrite(handler_.Get(), kMovieFileHeader.data(), 0, kMovieFileHeader.size(),
                                nullptr, nullptr)) &&
      Note(HostMovieSetDefaultDataRef(movie_.get(), file.Get(), 'alis'));
}

bool NewMovieFile::Note(ComponentResult result) {
  if (error_ == kSuccess) error_ = static_cast<Status>(result);
  return error_ == kSuccess;
}

Media NewMovieFile::AddTrack(FourCC type, i32 timeScale, i16 width, i16 height) {
  // Sizes are passed with 16 bits of fraction, so a width of 5 becomes 0x50000.
  const Track track =
      HostMovieAddTrack(movie_.get(), width << 16, height << 16, type == 'soun' ? kFullVolume : 0);
  const Media media = HostTrackCreateMedia(track, type, timeScale, nullptr, 0);
  Note(HostMediaEditsOpen(media));
  return media;
}

void NewMovieFile::AddSamples(Media media, Handle description, std::span<const u8> bytes,
                              i32 duration, u32 count) {
  // An interrupt is noted like a failed write, so it ends the work and keeps the file from being
  // moved out.
  if (!Note(Interrupted() ? kCancelled : kSuccess)) return;
  Note(HostMediaAddSampleData(media, bytes.data(), static_cast<u32>(bytes.size()), duration, 0,
                              description, count, 0, nullptr));
}

i32 NewMovieFile::LengthIn(i32 timeScale) const {
  i64 longest = 0;
  if (error_ != kSuccess) return 0;  // a track may lack its media
  for (const Media media : MediaIn(movie_.get())) {
    const i32 own = HostMediaGetTimeScale(media);
    // Rounds up, so that nothing sticks out: 44101 units at 44100 are 601 at 600.
    longest = std::max(longest, (HostMediaGetDuration64(media) * timeScale + own - 1) / own);
  }
  return Saturate<i32>(longest);
}

void NewMovieFile::PlaceSamples() {
  // Has to wait for the last sample, because the movie's scale and the length of each insertion
  // come from the finished media.
  const std::vector<Media> all = MediaIn(movie_.get());
  HostMovieSetTimeScale(movie_.get(), MovieScaleFor(all));
  for (const Media media : all)
    Note(HostTrackInsertMedia(HostMediaGetTrack(media), 0, 0, HostMediaGetDuration64(media),
                              kNormalRate));
}

void NewMovieFile::Finish() {
  if (error_ == kSuccess) PlaceSamples();
  if (error_ != kSuccess || !Note(CallDataHandlerStoreMovie(handler_.Get(), movie_.get(), 0)))
    return;
  movie_.reset();  // Windows renames no open file
  if (!Note(CallDataHandlerCloseForWrite(handler_.Get()))) return;
  // Reached only after storing and closing succeeded, so an older file of that name survives each
  // earlier failure.
  folder_.MoveOut();
  Note(folder_.Error());
}
