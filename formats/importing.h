#pragma once

#include <algorithm>

#include "export/data_file.h"
#include "export/progress.h"
#include "host/movie_importer_calls.h"
#include "host/owned_handle.h"
#include "host/tracks.h"
#include "support/numbers.h"

// What the movie importers share.
namespace formats {

constexpr ComponentResult kImporterVersion = 0x0002001E;

// Where an import is to go.
struct ImportRequest {
  Movie movie;
  Track target;
  i32 time;
  u32 flags;
};

// What it came to; nothing until it has succeeded.
struct ImportOutcome {
  Track track = nullptr;
  i32 addedDuration = 0;
  u32 flags = 0;

  void Tell(Track* usedTrack, i32* duration, u32* resultFlags) const {
    if (usedTrack) *usedTrack = track;
    if (duration) *duration = addedDuration;
    if (resultFlags) *resultFlags = flags;
  }
};

// Selector 2 of an importer that has selector 16.
template <class Importer>
ComponentResult ImportFile(Importer* importer, const FileSpec* file, Movie movie, Track target,
                           Track* usedTrack, i32 time, i32* addedDuration, u32 flags,
                           u32* resultFlags) {
  ImportOutcome().Tell(usedTrack, addedDuration, resultFlags);
  OwnedHandle alias;
  if (const Status status = HostAliasFromSpec(file, alias.Out())) return status;
  return CallMovieImporterFromDataRef(importer->self, alias.Get(), 'alis', movie, target, usedTrack,
                                      time, addedDuration, flags, resultFlags);
}

// A handler that has the file open to be read.
inline Status OpenForImport(exporting::DataRef file, Movie movie, OwnedInstance& handler) {
  if (const Status status = HostDataHandlerOpenWithRef(
          file.handle, file.type, nullptr, nullptr, HostImportGetContext(movie),
          HostImportPrepare(movie, 0), kDataRead, handler.Out()))
    return status;
  return static_cast<Status>(CallDataHandlerOpenForRead(handler.Get()));
}

// A track that an import added. It is removed again unless it is taken.
using AddedTrack = Owned<Track, HostMovieRemoveTrack>;

// Inserts samples of the track's media. What that adds is counted from the track's old end or,
// where they begin behind it, from their beginning, so that imports one after another lie side by
// side.
inline Status InsertSamples(Track track, i32 time, i32 mediaTime, i64 mediaDuration,
                            i32& addedDuration) {
  const i32 endBefore = std::max(HostTrackGetDuration(track), time);
  if (const Status status =
          HostTrackInsertMedia(track, time, mediaTime, mediaDuration, kNormalRate))
    return status;
  addedDuration = HostTrackGetDuration(track) - endBefore;
  return kSuccess;
}

// Replaces a copy of what a client has given; null leaves none, as does a failure.
inline Status KeepCopy(Handle given, OwnedHandle& copy) {
  copy.Reset(given ? HostHandleDuplicate(given) : nullptr);
  return given && !copy ? kOutOfMemory : kSuccess;
}

// Tells the client that an import begins, how far it is, and with its own end that it has ended.
class ImportProgress {
 public:
  ImportProgress(exporting::ProgressClient client, Movie movie) : client_(client), movie_(movie) {
    client_.Send(movie_, kProgressOpen, kProgressOfImport, 0);
  }
  ImportProgress(const ImportProgress&) = delete;
  ~ImportProgress() { client_.Send(movie_, kProgressClose, kProgressOfImport, 0); }

  // A status other than 0 ends the import, and is its result.
  Status Report(i64 done, i64 total) const {
    return client_.Send(movie_, kProgressUpdate, kProgressOfImport,
                        Saturate<Fixed>(MultiplyDivide(done, 0x10000, total)));
  }

 private:
  const exporting::ProgressClient client_;
  const Movie movie_;
};

}  // namespace formats
