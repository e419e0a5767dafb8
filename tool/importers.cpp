/*
 * Makes a movie of a file by trying the registered components of type 'eat '. ImportFile goes
 * through all of them once for each Way, surest first, and WayOf decides in which pass an importer
 * has its turn. Import then fills a new movie through AddToMovie.
 */
#include "tool/importers.h"

#include "host/component_calls.h"
#include "host/movie_importer_calls.h"
#include "host/owned_instance.h"
#include "tool/registered.h"

namespace {

// How an importer knows its files, from the surest way to the least: any large file may hold
// something like what is searched for.
enum class Way { kValidates, kReadsResources, kSearchesData };

bool TakesDataRef(Instance importer) {
  constexpr i16 kImportDataRef = 16;
  return CallComponentCanDo(importer, kImportDataRef) > 0;
}

// Validation is asked first, so an importer that can also take a data reference still counts as
// one that validates.
Way WayOf(Instance importer) {
  constexpr i16 kValidateDataRef = 24;
  if (CallComponentCanDo(importer, kValidateDataRef) > 0) return Way::kValidates;
  return TakesDataRef(importer) ? Way::kSearchesData : Way::kReadsResources;
}

// `valid` starts at 0, so an importer that succeeds without setting it has not claimed the file.
bool Validates(Instance importer, Handle alias) {
  Bool8 valid = 0;
  return CallMovieImporterValidateDataRef(importer, alias, 'alis', &valid) == kSuccess && valid;
}

ComponentResult AddToMovie(Instance importer, Handle alias, Movie movie) {
  Track track = nullptr;
  i32 duration = 0;
  u32 flags = 0;
  if (TakesDataRef(importer))
    return CallMovieImporterFromDataRef(importer, alias, 'alis', movie, nullptr, &track, 0,
                                        &duration, kImportIntoNewTrack, &flags);
  FileSpec file{};
  if (const Status status = HostAliasResolve(alias, &file)) return status;
  return CallMovieImporterFromFile(importer, &file, movie, nullptr, &track, 0, &duration,
                                   kImportIntoNewTrack, &flags);
}

// `imported` is set only at the end: after a failure the caller's movie is unchanged, and the
// half-filled one goes with its local owner.
Status Import(Instance importer, Handle alias, OwnedMovie& imported) {
  OwnedMovie movie(HostMovieCreate(kMovieActive));
  if (!movie) return kOutOfMemory;
  if (const Status status = AddToMovie(importer, alias, movie.get())) return status;
  // Only now: an importer that adds data would have written them into the file that it reads.
  if (const Status status = HostMovieSetDefaultDataRef(movie.get(), alias, 'alis')) return status;
  imported = std::move(movie);
  return kSuccess;
}

}  // namespace

Status ImportFile(Handle alias, OwnedMovie& movie) {
  for (const Way way : {Way::kValidates, Way::kReadsResources, Way::kSearchesData})
    for (const Component component : RegisteredAs('eat ')) {
      const OwnedInstance importer(HostComponentOpenInstance(component));
      if (!importer || WayOf(importer.Get()) != way) continue;
      if (way == Way::kValidates) {
        // A file that is claimed here is settled: even a failed import is returned and no other
        // importer is tried. In the later passes a failure only leads on to the next importer.
        if (Validates(importer.Get(), alias)) return Import(importer.Get(), alias, movie);
      } else if (Import(importer.Get(), alias, movie) == kSuccess) {
        return kSuccess;
      }
    }
  return kNoMovieInFile;
}
