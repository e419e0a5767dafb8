#pragma once

#include "host/component_call.h"
#include "host/files.h"
#include "host/movies.h"

// To a movie importer ('eat '), which adds what a file of another format holds to a movie.

enum ImportFlag : u32 {
  kImportIntoNewTrack = 1,
  kImportIntoFreeSpan = 2,  // beside what the movie has at that time
  kImportIntoTarget = 4,
};
enum ImportResultFlag : u32 { kImportAddedTrack = 1, kImportUsedFreeSpan = 2 };

// As CallMovieImporterFromFile, for data in a handle, which stays the caller's.
COMPONENT_CALL(1, CallMovieImporterFromHandle,
               ComponentResult(Instance importer, Handle data, Movie movie, Track target,
                               Track* usedTrack, i32 time, i32* addedDuration, u32 flags,
                               u32* resultFlags));
// Imports a file at a time of the movie. Each of the three answers may be 0.
COMPONENT_CALL(2, CallMovieImporterFromFile,
               ComponentResult(Instance importer, const FileSpec* file, Movie movie, Track target,
                               Track* usedTrack, i32 time, i32* addedDuration, u32 flags,
                               u32* resultFlags));
// How long each picture of a file lasts that does not say so itself.
COMPONENT_CALL(3, CallMovieImporterSetSampleDuration,
               ComponentResult(Instance importer, i32 duration, i32 timeScale));
// What the samples are to become; it is copied. -2018 for another type than the importer's.
COMPONENT_CALL(4, CallMovieImporterSetSampleDescription,
               ComponentResult(Instance importer, Handle description, FourCC mediaType));
// The file for the samples of new tracks; the alias is copied, and 0 clears it.
COMPONENT_CALL(5, CallMovieImporterSetMediaDataRef,
               ComponentResult(Instance importer, Handle alias));
// The size of a new track; 0 = that of the file's pictures.
COMPONENT_CALL(6, CallMovieImporterSetDimensions,
               ComponentResult(Instance importer, Fixed width, Fixed height));
// How many bytes of samples are added at a time; sizes up to 512 are ignored.
COMPONENT_CALL(7, CallMovieImporterSetChunkSize, ComponentResult(Instance importer, i32 bytes));
// Sets the progress procedure.
COMPONENT_CALL(8, CallMovieImporterSetProgressProc,
               ComponentResult(Instance importer, ProgressCallback progress, void* refCon));
// Runs the settings dialog, about a file if one is given. Cancelled is set with any result but 0.
COMPONENT_CALL(11, CallMovieImporterDoUserDialog,
               ComponentResult(Instance importer, const FileSpec* file, Handle data,
                               Bool8* cancelled));
// The free span that an import with kImportIntoFreeSpan is to fill; 0 = as long as what it adds.
COMPONENT_CALL(12, CallMovieImporterSetDuration, ComponentResult(Instance importer, i32 duration));
// Whether the file begins as those of the importer's format do.
COMPONENT_CALL(14, CallMovieImporterValidateFile,
               ComponentResult(Instance importer, const FileSpec* file, Bool8* valid));
// As CallMovieImporterFromFile, for a data reference.
COMPONENT_CALL(16, CallMovieImporterFromDataRef,
               ComponentResult(Instance importer, Handle dataRef, FourCC refType, Movie movie,
                               Track target, Track* usedTrack, i32 time, i32* addedDuration,
                               u32 flags, u32* resultFlags));
// The MIME types of the format as a new handle, released by the caller.
COMPONENT_CALL(18, CallMovieImporterGetMimeTypes,
               ComponentResult(Instance importer, Handle* types));
// Where the data to import begin and end in their file; a limit of 0 is the file's end.
COMPONENT_CALL(19, CallMovieImporterSetExtent,
               ComponentResult(Instance importer, u32 offset, u32 limit));
// The same in 64 bits.
COMPONENT_CALL(22, CallMovieImporterSetExtent64,
               ComponentResult(Instance importer, const i64* offset, const i64* limit));
// The settings as a new container, released by the caller.
COMPONENT_CALL(20, CallMovieImporterGetSettings,
               ComponentResult(Instance importer, AtomContainer* settings));
// Takes settings from a container, which stays the caller's.
COMPONENT_CALL(21, CallMovieImporterSetSettings,
               ComponentResult(Instance importer, AtomContainer settings));
// As CallMovieImporterValidateFile, for a data reference.
COMPONENT_CALL(24, CallMovieImporterValidateDataRef,
               ComponentResult(Instance importer, Handle dataRef, FourCC refType, Bool8* valid));
// As CallMovieImporterSetMediaDataRef; -50 for another type than 'alis'.
COMPONENT_CALL(33, CallMovieImporterSetMediaDataRefOfType,
               ComponentResult(Instance importer, Handle dataRef, FourCC refType));
