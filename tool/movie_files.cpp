/*
 * Opens the movie in a named file by way of an 'alis' reference, first as a movie file and, only
 * if the host finds no movie in it, through an importer. Failures travel as a Status until
 * ReadMovieFile puts them into words for the user.
 */
#include "tool/movie_files.h"

#include "host/files.h"
#include "os/files.h"
#include "tool/exporters.h"
#include "tool/files.h"
#include "tool/importers.h"
#include "tool/reasons.h"

Status AliasOfFile(std::string_view name, OwnedHandle& alias) {
  FileSpec file{};
  // The copy adds no terminator, but the record starts as zeros, so a name shorter than the array
  // stays terminated. One that fills it is refused.
  if (name.copy(file.path, sizeof file.path) == sizeof file.path) return kPathTooLong;
  return HostAliasFromSpec(&file, alias.Out());
}

Status OpenMovieFile(std::string_view name, OwnedMovie& movie) {
  OwnedHandle alias;
  if (const Status status = AliasOfFile(name, alias)) return status;
  Movie opened = nullptr;
  const Status status = HostMovieFromDataRef(&opened, kMovieActive, nullptr, alias.Get(), 'alis');
  movie.reset(opened);
  return status == kNoMovieInFile ? ImportFile(alias.Get(), movie) : status;
}

OwnedMovie ReadMovieFile(const char* name) {
  OwnedMovie movie;
  Status status = OpenMovieFile(name, movie);
  // What cannot be read with jumps looks as if it were cut short.
  std::error_code missing;
  if (status == kReadFailed && is_other(PathOf(name), missing)) status = kNoHandler;
  if (status == kNoMovieInFile)
    Fail(name, "cannot be opened: it is none of" + OpenedExtensions() + ", or is cut short");
  else if (status != kSuccess)
    Fail(name, "cannot be opened: " + ReasonOf(status, PathOf(name)));
  return movie;
}
