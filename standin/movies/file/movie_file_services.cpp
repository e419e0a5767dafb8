#include "host/movies.h"
#include "standin/data/data_handler.h"
#include "standin/data/data_reference.h"
#include "standin/movie_routines.h"
#include "standin/movies/file/flattening.h"
#include "standin/movies/file/movie_storage.h"
#include "standin/movies/media_handlers.h"
#include "standin/sound/sound_description.h"
#include "support/scope_exit.h"

// Copying, opening, storing and flattening movies.

namespace {

using namespace movie_file;

// An unknown format can be stored too, as can a description of an unknown version.
Status FindPacketSize(std::span<const u8> bytes, PacketSize& size) {
  const std::optional<SoundDescription> description = SoundDescription::Read(bytes);
  if (!description) return kSuccess;
  StreamFormatRecord format;
  const Status status = description->GetFormat(format);
  if (status == kSuccess) size = {format.framesPerPacket, format.bytesPerPacket};
  // But a lack of memory must not change what is written.
  return status == kOutOfMemory ? status : kSuccess;
}

// Hands a client the movie that `read` makes.
template <class Read>
Status GiveMovie(Movie* movie, i16 flags, Read read) {
  if (!movie) return Leave(kBadParameter);
  *movie = nullptr;
  Leave(kOutOfMemory);  // stays when reading throws
  OwnedObject<MovieRecord> made;
  if (const Status status = read(made)) return Leave(status);
  made->active = flags & kMovieActive;
  TellPlaying(*made);
  *movie = made.release();
  return Leave(kSuccess);
}

Status IntoHandle(MovieRecord& movie, Handle data) {
  std::vector<u8> bytes;
  const Status status = WriteCopy(movie, FindPacketSize, bytes);
  return status == kSuccess ? SetContents(data, bytes) : status;
}

Status FromHandle(Movie* movie, Handle data, i16 flags, Bool8* changed) {
  Give(changed, 0);
  return GiveMovie(movie, flags,
                   [data](auto& made) { return ReadCopy(CopyOfContents(data), made); });
}

// The file is only read: data that clients add to such a movie stay in the host's memory.
Status Open(Handle dataRef, FourCC type, OwnedObject<MovieRecord>& movie) {
  DataReference reference;
  if (const Status status = ReadDataReference(dataRef, type, reference)) return status;
  if (const Status status = OpenMovie(PlaceOf(reference, PlaceAccess::kRead), movie)) return status;
  return SetDefaultReference(*movie, dataRef, type, PlaceAccess::kRead);
}

Status FromDataRef(Movie* movie, i16 flags, i16* id, Handle dataRef, FourCC type) {
  return GiveMovie(movie, flags, [=](auto& made) {
    return id && *id != 0 ? kNoMovieInFile : Open(dataRef, type, made);
  });
}

// Samples may have gone into the file through another place than the one that the movie goes
// through, and a disk may tell each only of its own writes.
Status CloseSamples(const MovieRecord& movie) {
  for (const auto& track : movie.tracks)
    if (track->media && track->media->addingTo)
      if (const Status status = track->media->addingTo->Close()) return status;
  return kSuccess;
}

Status Store(MovieRecord& movie, Instance handler) {
  const SharedPlace file = PlaceWrittenBy(handler);
  if (!file) return kFileNotOpen;
  if (const Status status = CloseSamples(movie)) return status;
  return StoreMovie(movie, FindPacketSize, *file);
}

Status WriteWithProgress(MovieRecord& movie, const FlatFile& flat, DataPlace& file) {
  const auto tell = [&movie](ProgressMessage message, Fixed done) {
    if (!movie.progress) return kSuccess;
    return movie.progress(&movie, message, kProgressOfFlattening, done, movie.progressRefCon);
  };
  tell(kProgressOpen, 0);
  const ScopeExit close([&] { tell(kProgressClose, kFixedOne); });
  const Status status = flat.WriteTo(file, [&](Fixed done) { return tell(kProgressUpdate, done); });
  return status ? status : file.Close();
}

// What was there stays unless writing begins; what was written goes unless all is well.
Status Flatten(MovieRecord& movie, Handle dataRef, FourCC type, FourCC creator,
               OwnedObject<MovieRecord>& flattened) {
  DataReference reference;
  FlatFile flat;
  if (const Status status = ReadDataReference(dataRef, type, reference)) return status;
  if (const Status status = flat.Plan(movie, FindPacketSize)) return status;
  if (const Status status = CreateStorage(reference, {'MooV', creator})) return status;
  ScopeExit takeBack([&] {
    flattened.reset();
    DeleteStorage(reference);
  });
  if (const Status status =
          WriteWithProgress(movie, flat, *PlaceOf(reference, PlaceAccess::kWrite)))
    return status;
  if (const Status status = Open(dataRef, type, flattened)) return status;
  takeBack.Dismiss();
  return kSuccess;
}

}  // namespace

void ServeMovieFiles(RoutineTable& host) {
  MovieRoutines movies(host);
  movies.Perform(HostMovieIntoHandle, IntoHandle);
  host.Serve(HostMovieFromHandle, FromHandle);
  host.Serve(HostMovieFromDataRef, FromDataRef);
  movies.Perform(HostMovieStoreViaHandler, Store);
  movies.Answer(HostMovieFlattenToDataRef,
                [](MovieRecord& movie, u32, Handle dataRef, FourCC type, FourCC creator, i16, u32) {
                  Movie flattened;
                  GiveMovie(&flattened, movie.active ? kMovieActive : 0, [&](auto& made) {
                    return Flatten(movie, dataRef, type, creator, made);
                  });
                  return flattened;
                });
  movies.Answer(HostMovieSetProgressCallback,
                [](MovieRecord& movie, ProgressCallback procedure, void* refCon) {
                  movie.progress = procedure;
                  movie.progressRefCon = refCon;
                });
}
