#pragma once

#include "host/component_call.h"
#include "host/dialogs.h"
#include "host/movies.h"
#include "host/sound.h"

struct ExportDataRequest {   // 60 bytes
  u32 recordSize;            // 0: offsetof(flags) or sizeof, never the literal 56 or 60
  u32 trackId;               // 4
  i32 timeScale;             // 8
  i32 requestedTime;         // 12
  i32 actualTime;            // 16
  void* data;                // 20
  u32 dataSize;              // 24
  Handle description;        // 28
  FourCC descriptionType;    // 32
  i32 descriptionSeed;       // 36
  u32 requestedSampleCount;  // 40
  u32 sampleCount;           // 44
  u32 sampleDuration;        // 48
  u16 sampleFlags;           // 52: bit 0 = not a key frame
  u16 zero;                  // 54
  u32 flags;  // 56: only when recordSize is sizeof; 1 in: no data wanted, 2 out: make this a key
              // frame
};
using DataPropertyProc =
    Status (*)(void* refCon, i32 trackId, FourCC property,
               void* value);  // any non-zero status = no answer, the value is left alone
using DataFetchProc = Status (*)(void* refCon,
                                 ExportDataRequest* request);  // -39 after the last sample

// The sound-file exporter fills the handle with a sound resource; frame count 0 = silence there.
// Times in movie units.
COMPONENT_CALL(128, CallMovieExporterToHandle,
               ComponentResult(Instance exporter, Handle data, Movie movie, Track track, i32 start,
                               i32 duration));
// Stores both.
COMPONENT_CALL(132, CallMovieExporterSetProgressProc,
               ComponentResult(Instance exporter, ProgressCallback progress, void* refCon));
// Sent to self after a dialog or a settings container; the exporter copies the description; -2018
// for a type other than 'soun', -2003 for a format that cannot be read.
COMPONENT_CALL(133, CallMovieExporterSetSampleDescription,
               ComponentResult(Instance exporter, SoundDescHandle description, FourCC mediaType));
// -128 or cancelled leaves the settings.
COMPONENT_CALL(134, CallMovieExporterDoUserDialog,
               ComponentResult(Instance exporter, Movie movie, Track track, i32 start, i32 duration,
                               Bool8* cancelled));
// Track 0 = whole movie; exporters send it to themselves from selector 129 with type 'alis'.
COMPONENT_CALL(136, CallMovieExporterToDataRef,
               ComponentResult(Instance exporter, Handle dataRef, FourCC refType, Movie movie,
                               Track track, i32 start, i32 duration));
// Writes the file from the registered sources; sent to self, its result is that of 136.
COMPONENT_CALL(137, CallMovieExporterFromDataSources,
               ComponentResult(Instance exporter, Handle dataRef, FourCC refType));
// Ids 1, 2, 3 in order; -50 when type, scale or a procedure is 0.
COMPONENT_CALL(138, CallMovieExporterAddDataSource,
               ComponentResult(Instance exporter, FourCC trackType, i32 timeScale, i32* trackId,
                               DataPropertyProc property, DataFetchProc fetch, void* refCon));
// The caller presets valid to 0.
COMPONENT_CALL(139, CallMovieExporterValidate,
               ComponentResult(Instance exporter, Movie movie, Track track, Bool8* valid));
// New container, owned by the caller.
COMPONENT_CALL(140, CallMovieExporterGetSettings,
               ComponentResult(Instance exporter, AtomContainer* settings));
// The container stays the caller's; the exporter's data sources then answer with these settings.
COMPONENT_CALL(141, CallMovieExporterSetSettings,
               ComponentResult(Instance exporter, AtomContainer settings));
// Procedures that read one kind of track of a movie; non-zero (-2009) = the movie has none.
COMPONENT_CALL(256, CallMovieExporterNewGetDataProc,
               ComponentResult(Instance exporter, FourCC trackType, i32* timeScale, Movie movie,
                               Track track, i32 start, i32 duration, DataPropertyProc* property,
                               DataFetchProc* fetch, void** refCon));
// Releases what 256 made; the procedures must not be called afterwards.
COMPONENT_CALL(257, CallMovieExporterDisposeGetDataProc,
               ComponentResult(Instance exporter, DataPropertyProc property, DataFetchProc fetch,
                               void* refCon));
// Sent to self by selector 33; the importer copies the alias, 0 clears it.
COMPONENT_CALL(5, CallMovieImporterSetMediaDataRef,
               ComponentResult(Instance importer, Handle alias));
// Writes the image; out = u32* bytes written or 0.
COMPONENT_CALL(1, CallGraphicsExporterDoExport, ComponentResult(Instance callee, void* out));

// The six names that follow.

// File-name extension such as 'png '; an error = none.
COMPONENT_CALL(8, CallGraphicsExporterGetExtension,
               ComponentResult(Instance exporter, FourCC* extension));
// Own settings dialog, both 0; 0 = accepted; can-do 11 is asked first.
COMPONENT_CALL(11, CallGraphicsExporterRequestSettings,
               ComponentResult(Instance exporter, DialogFilterProc filter, void* refCon));
// Takes what it knows, ignores foreign atoms; the caller keeps the container.
COMPONENT_CALL(12, CallGraphicsExporterSetSettings,
               ComponentResult(Instance exporter, AtomContainer settings));
// New container owned by the caller.
COMPONENT_CALL(13, CallGraphicsExporterGetSettings,
               ComponentResult(Instance exporter, AtomContainer* settings));
// One compressed frame, used in place until selector 1.
COMPONENT_CALL(43, CallGraphicsExporterSetInput,
               ComponentResult(Instance exporter, const void* data, u32 size,
                               ImageDescHandle description));
// Where selector 1 writes the file.
COMPONENT_CALL(62, CallGraphicsExporterSetOutput,
               ComponentResult(Instance exporter, Handle dataRef, FourCC refType));
