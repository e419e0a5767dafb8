#pragma once

#include "host/component_call.h"
#include "host/dialogs.h"
#include "host/files.h"
#include "host/movies.h"
#include "host/sound.h"

// A request to a data source for its next sample, and the answer. Callers that know no flags send a
// record that ends before them: recordSize is then offsetof(ExportDataRequest, flags).
struct ExportDataRequest {  // 60 bytes
  enum Flag : u32 {
    kNoDataWanted = 1,   // in
    kForceKeyFrame = 2,  // out
  };

  u32 recordSize;            // 0
  u32 trackId;               // 4: may be 0 for pictures, so that a procedure for both kinds goes by
                             // its refCon
  i32 timeScale;             // 8
  i32 requestedTime;         // 12: for pictures, any time within the one that is wanted
  i32 actualTime;            // 16: when the sample began, for pictures rounded up; 0 = not told
  void* data;                // 20
  u32 dataSize;              // 24
  Handle description;        // 28
  FourCC descriptionType;    // 32: 'vide' or 'soun'
  i32 descriptionSeed;       // 36: another number for each description, not 0
  u32 requestedSampleCount;  // 40: a wish for sound, 0 = none
  u32 sampleCount;           // 44
  u32 sampleDuration;        // 48: for pictures, up to the next one's actualTime: without a chosen
                             // frame rate, a movie asks again there (0 = 1/15 s; preset to 1)
  u16 sampleFlags;           // 52: SampleFlag
  u16 zero;                  // 54
  u32 flags;                 // 56
};

// Answers a question about a track: the value is of the type below. Any status but 0 = no answer,
// and the value stays as it was. Whoever asks releases handles and objects. The records are in
// host/, settings/records.h and settings/stdvideo/geometry.h.
//
//   'dura'          TimeRecord     how long the source lasts; unless all sources answer, writing
//                                  tells no progress, and so cannot be cancelled
//   'ucfg'          Bool8          the exporter's settings count where there is no answer
//   'cdec'          Handle         the codec's own settings
//
// Video:
//   'wdth', 'hegt'  Fixed          the size of the frames to be written
//   'twdt', 'thgt'  Fixed          the size at which the new track is shown
//   'swid', 'shgt'  Fixed          the size of the source's pictures
//   'pasp'          PixelAspect    the shape of the new track's pixels
//   'clap'          CleanAperture  the part of its frames that is meant to be seen
//   'scam'          FourCC         how pictures are scaled to the frame, such as 'fit ' or 'lett'
//   'dscm'          FourCC         the same, where 'scam' is 'fit ' or has no answer
//   'srap'          FourCC         which part of its frames the source shows (export/apertures.h)
//   'dint'          Bool8          pictures are deinterlaced
//   'iflt'          AtomContainer  an effect that they go through
//   'trnc'          Bool8          samples that suit are copied, not compressed again
//   'chap'          Bool8          the track belongs to chapters, and is not shown
//   'sptl'          SptlRecord     compressor, depth and quality
//   'tprl'          TprlRecord     quality of difference frames, frame rate and key-frame rate
//   'drat'          DratRecord     the data rate
//   'cmfr'          FourCC         who made the compressor; 0 = anybody
//   'mfra'          Fixed          the highest frame rate
//   'frco'          i64            the number of frames
//   'mpes'          MpesRecord     whether to compress in several passes
//   'bfra'          Bool8          frames may be reordered
//   'psfr'          u32            the most frames from one partial sync frame to the next
//   'hard'          HardRecord     limits of the data rate, each over a number of seconds
//   'ends'          u8[2]          frames are allowed before the start, and after the end
//   'akff'          u32            key frames stay key frames; only the first byte counts
//
// Sound:
//   'ssct'          FourCC         the format
//   'ssrt'          u32            the sample rate, 16.16
//   'ssir'          u32            the rate at the encoder's input, where the encoder changes it
//   'ssss', 'sscc'  i16            bits of a sample; number of channels
//   'cvbr'          Bool8          packets may vary in size
//   'adjd'          Bool8          the end has moved since 'dura' was answered
//   'hrau'          Bool8          what follows is answered in place of 'ss..', 'cvbr' and 'cdec'
//   'osbd'          StreamFormatRecord
//   'clsz', 'clay'  u32 size of the ChannelLayoutRecord, and itself
//   'mcsz', 'kuki'  u32 size of the codec's cookie, and its bytes
//   'qlty'          u32            the quality of rate changes, 0 to 127
//   'cdst'          KWObject       the codec's settings
//
// The movie exporter's own sources also answer 'moov' (Movie), 'apsr' (u32: the rate that suits the
// movie's sound, 16.16), 'lmrc' (u32: a value of the codec's) and, for text, 'tlng' (i16 language),
// 'tlyr' (i16 layer) and 'tmtx' (Matrix).
using DataPropertyProc = Status (*)(void* refCon, i32 trackId, FourCC property, void* value);
// The next sample; -39 behind the last one.
using DataFetchProc = Status (*)(void* refCon, ExportDataRequest* request);

// What a client attaches to the sound of a movie (property 'regm') or of a track ('regt'), for the
// movie audio reader.
struct MovieExportRecord {  // 32 bytes
  struct Block {
    u32 size;
    const void* data;
  };

  void* value;
  Block blocks[2];
  u32 present;  // 0 removes the record
  void* secondValue;
  void (*dispose)(void* value);  // called when the record is replaced or removed; may be 0
};
struct TrackExportRecord {  // 36 bytes
  Track track;
  MovieExportRecord contents;
};

// Property 'stgr': told of the new file while it is empty ('empt'), and when all tracks are in the
// movie that is about to be stored ('trax').
struct StorageEventHook {  // 8 bytes
  Status (*proc)(FourCC event, Movie movie, Instance dataHandler, Handle dataRef, FourCC refType,
                 void* refCon);
  void* refCon;
};

// Exports sound of a movie as a sound resource in the handle; it has 0 frames for silence.
COMPONENT_CALL(128, CallMovieExporterToHandle,
               ComponentResult(Instance exporter, Handle data, Movie movie, Track track, i32 start,
                               i32 duration));
// As CallMovieExporterToDataRef, for a FileSpec.
COMPONENT_CALL(129, CallMovieExporterToFile,
               ComponentResult(Instance exporter, const FileSpec* file, Movie movie, Track track,
                               i32 start, i32 duration));
// Sets the progress procedure.
COMPONENT_CALL(132, CallMovieExporterSetProgressProc,
               ComponentResult(Instance exporter, ProgressCallback progress, void* refCon));
// Takes the format from a sample description; -2018 for a type other than 'soun', -2003 for a
// format that it cannot read.
COMPONENT_CALL(133, CallMovieExporterSetSampleDescription,
               ComponentResult(Instance exporter, SoundDescHandle description, FourCC mediaType));
// Runs the settings dialog. After -128 or cancelled the settings are as before.
COMPONENT_CALL(134, CallMovieExporterDoUserDialog,
               ComponentResult(Instance exporter, Movie movie, Track track, i32 start, i32 duration,
                               Bool8* cancelled));
// Exports a movie, or one of its tracks, to a file. The movie exporter ('MooV') forgets a client's
// sources.
COMPONENT_CALL(136, CallMovieExporterToDataRef,
               ComponentResult(Instance exporter, Handle dataRef, FourCC refType, Movie movie,
                               Track track, i32 start, i32 duration));
// Exports what the data sources deliver to a file.
COMPONENT_CALL(137, CallMovieExporterFromDataSources,
               ComponentResult(Instance exporter, Handle dataRef, FourCC refType));
// Adds a data source; its track id counts from 1. -50 when type, scale or a procedure is 0.
COMPONENT_CALL(138, CallMovieExporterAddDataSource,
               ComponentResult(Instance exporter, FourCC trackType, i32 timeScale, i32* trackId,
                               DataPropertyProc property, DataFetchProc fetch, void* refCon));
// Whether the exporter can export the movie or track. Valid is preset to 0.
COMPONENT_CALL(139, CallMovieExporterValidate,
               ComponentResult(Instance exporter, Movie movie, Track track, Bool8* valid));
// The settings as a new container, released by the caller.
COMPONENT_CALL(140, CallMovieExporterGetSettings,
               ComponentResult(Instance exporter, AtomContainer* settings));
// Takes settings from a container, which stays the caller's. Of a movie, .mov and .avi files get
// pictures only with a root atom 'envi' beside 'vide', sound only with 'enso' beside 'soun'.
COMPONENT_CALL(141, CallMovieExporterSetSettings,
               ComponentResult(Instance exporter, AtomContainer settings));
// The extension of the files that it writes, such as 'mov '.
COMPONENT_CALL(142, CallMovieExporterGetExtension,
               ComponentResult(Instance exporter, FourCC* extension));
// What such files are called, in a 256-byte length-prefixed buffer.
COMPONENT_CALL(143, CallMovieExporterGetTypeName, ComponentResult(Instance exporter, u8* name));
// The type of media that it exports; 0 = any.
COMPONENT_CALL(144, CallMovieExporterGetSourceMediaType,
               ComponentResult(Instance exporter, FourCC* type));
// The procedure that is asked about the new movie as a whole, with track id 0: 'tmsc'.
COMPONENT_CALL(145, CallMovieExporterSetMoviePropertyProc,
               ComponentResult(Instance exporter, DataPropertyProc property, void* refCon));
// Makes a data source that reads the tracks of one type of a movie; -2009 when it has none.
COMPONENT_CALL(256, CallMovieExporterNewGetDataProc,
               ComponentResult(Instance exporter, FourCC trackType, i32* timeScale, Movie movie,
                               Track track, i32 start, i32 duration, DataPropertyProc* property,
                               DataFetchProc* fetch, void** refCon));
// Releases such a data source; a client's own is only taken out of the exporter.
COMPONENT_CALL(257, CallMovieExporterDisposeGetDataProc,
               ComponentResult(Instance exporter, DataPropertyProc property, DataFetchProc fetch,
                               void* refCon));
// The settings as a new dictionary, released by the caller; unused is 0.
COMPONENT_CALL(258, CallMovieExporterGetSettingsDictionary,
               ComponentResult(Instance exporter, u32 unused, KWDictionary* settings));
// Takes settings from such a dictionary, which stays the caller's.
COMPONENT_CALL(259, CallMovieExporterSetSettingsDictionary,
               ComponentResult(Instance exporter, u32 unused, KWDictionary settings));
// Writes the image; out is a u32* for the number of bytes, or 0. To a video output: answers the
// display modes as a new AtomContainer in out.
COMPONENT_CALL(1, CallGraphicsExporterDoExport, ComponentResult(Instance callee, void* out));

// The file-name extension, such as 'png '; an error = none.
COMPONENT_CALL(8, CallGraphicsExporterGetExtension,
               ComponentResult(Instance exporter, FourCC* extension));
// Runs the settings dialog; 0 = accepted. Both are 0. Not every format has one: ask for the
// selector.
constexpr i16 kGraphicsSettingsSelector = 11;
COMPONENT_CALL(11, CallGraphicsExporterRequestSettings,
               ComponentResult(Instance exporter, DialogFilterProc filter, void* refCon));
// Takes settings from a container, which may hold others too and stays the caller's.
COMPONENT_CALL(12, CallGraphicsExporterSetSettings,
               ComponentResult(Instance exporter, AtomContainer settings));
// The settings as a new container, released by the caller.
COMPONENT_CALL(13, CallGraphicsExporterGetSettings,
               ComponentResult(Instance exporter, AtomContainer* settings));
// The compressed frame to write, which is used in place.
COMPONENT_CALL(43, CallGraphicsExporterSetInput,
               ComponentResult(Instance exporter, const void* data, u32 size,
                               ImageDescHandle description));
// The file to write.
COMPONENT_CALL(62, CallGraphicsExporterSetOutput,
               ComponentResult(Instance exporter, Handle dataRef, FourCC refType));
