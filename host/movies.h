#pragma once

#include "host/drawing.h"
#include "host/image_records.h"
#include "host/offscreens.h"
#include "host/routine.h"
#include "host/runtime_services.h"

using Movie = struct MovieRecord*;
using Track = struct TrackRecord*;
using Media = struct MediaRecord*;
using MovieObject = void*;  // a Movie
using SampleTable = struct SampleTableRecord*;
using UserData = struct UserDataRecord*;
using ProgressCallback =
    Status (*)(Movie movie, i16 message, i16 operation, Fixed done,
               void* refCon);  // the one type for importers, exporters and the host

// ProgressCallback: message 0 open, 1 update, 2 close; operation 12 export, 11 import; done 0 to
// 0x10000. A non-zero answer to an update stops the work and is its result.

// Movie and Track routines count in movie time, Media routines in media time (i32, unless i64 is
// written). Every out pointer may be 0. Indexes start at 1. Handles passed in are copied, never
// kept or released, unless the line says otherwise.

// Each routine leaves its status for HostMovieError, also when it returns a Status itself. Object 0
// gives -2010 (Movie), -2009 (Track), -50 (Media) and the result 0; a time outside the object gives
// -2015; an unknown property -2195; a buffer smaller than the property -2184.

// The host keeps a list of its live movies, tracks and media and looks every pointer up there
// before using it; a disposed object then counts as 0.

// ---- Making, storing, disposing ----

// Status of the last movie, track or media call, 0 after a success. Reading it, and memory calls in
// between, leave it unchanged.
HOST_ROUTINE(0x030001, HostMovieError, Status());
// Empty movie; time scale 600, volume 0x100, identity matrix, time 0, rate 0. Bit value 1 makes it
// active; other bits have no effect.
HOST_ROUTINE(0x030002, HostMovieCreate, Movie(u32 flags));
// Frees the movie with its tracks and media; 0 is allowed. Memory named by 'ptr ' and 'hndl'
// references stays the caller's.
HOST_ROUTINE(0x030003, HostMovieDispose, void(Movie movie));
// Resizes the handle and stores the movie in it, with references to its sample data instead of the
// data. The byte form is the host's own.
HOST_ROUTINE(0x030004, HostMovieIntoHandle, Status(Movie movie, Handle data));
// A second, independent movie over the same sample data; track order, ids, enable states, matrices,
// volumes and edits are kept, properties ('aucp', 'apmd') start anew. Flags 1 and 0x805 are passed:
// bit value 1 = active, the rest has no effect; changed = 0.
HOST_ROUTINE(0x030005, HostMovieFromHandle,
             Status(Movie* movie, Handle data, i16 flags, Bool8* changed));
// Opens a movie file that CallDataHandlerStoreMovie, HostMovieStoreViaHandler or
// HostMovieFlattenToDataRef wrote; flags as above, id 0 = the first movie. The file becomes its
// default data reference.
HOST_ROUTINE(0x030006, HostMovieFromDataRef,
             Status(Movie* movie, i16 flags, i16* id, Handle dataRef, FourCC refType));
// Writes a self-contained file, movie header before the sample data, and answers a new movie over
// it (the caller disposes both); 0 on failure, status in HostMovieError. Calls the movie's progress
// procedure with messages 0, 1, 2 (operation 1). Flags 0x41, with 0x20 for a compressed header (no
// effect); script -1 and createFlags have no effect.
HOST_ROUTINE(0x030007, HostMovieFlattenToDataRef,
             Movie(Movie movie, u32 flags, Handle dataRef, FourCC refType, FourCC creator,
                   i16 script, u32 createFlags));
// Fallback for CallDataHandlerStoreMovie with the same work.
HOST_ROUTINE(0x030008, HostMovieStoreViaHandler, Status(Movie movie, Instance dataHandler));
// Procedure for HostMovieFlattenToDataRef; 0 removes it.
HOST_ROUTINE(0x030009, HostMovieSetProgressCallback,
             void(Movie movie, ProgressCallback procedure, void* refCon));
// Place of the sample data of media made later with reference 0.
HOST_ROUTINE(0x03000A, HostMovieSetDefaultDataRef,
             Status(Movie movie, Handle dataRef, FourCC refType));
// The movie's default data reference and its type. The movie's own handle, not to be released;
// -2010 and 0 when it has none.
HOST_ROUTINE(0x03000B, HostImportQuery316, Status(Movie movie, Handle* dataRef, FourCC* refType));

// ---- Time, playing, drawing ----

// Units per second.
HOST_ROUTINE(0x03000C, HostTimeScale, i32(Movie movie));
// Changes the scale and converts track edits, durations and the current time, so that everything
// keeps its real time.
HOST_ROUTINE(0x03000D, HostMovieSetTimeScale, void(Movie movie, i32 scale));
// Longest track duration, disabled tracks included.
HOST_ROUTINE(0x03000E, HostMovieGetDuration, i32(Movie movie));
// Current time; the record gets {time, movie time scale, 0}.
HOST_ROUTINE(0x03000F, HostMovieGetCurrentTime, i32(Movie movie, TimeRecord* record));
// Moves the movie, limited to 0.. duration.
HOST_ROUTINE(0x030010, HostMovieSetTimeValue, void(Movie movie, i32 time));
// Same as HostMovieSetTimeValue.
HOST_ROUTINE(0x030011, HostMovieRestoreSetting3d, void(Movie movie, i32 time));
// Same with a time in any scale, converted by the rule of HostTimeRecordRescale.
HOST_ROUTINE(0x030012, HostMovieSetTime, void(Movie movie, const TimeRecord* record));
// Playing rate, 0 = stopped.
HOST_ROUTINE(0x030013, HostMovieGetRate, Fixed(Movie movie));
// Sets it.
HOST_ROUTINE(0x030014, HostMovieSetRate, void(Movie movie, Fixed rate));
// Called with flags 0x8010 and the one type 'step'. Answers the next time strictly after the given
// one (rate > 0; 1 and 0x10000 occur) or before it (rate < 0) at which the picture of the enabled
// visual tracks changes, and how long that picture stays. -1 and duration 0 when there is none; the
// end of the movie is no such time.
HOST_ROUTINE(0x030015, HostMovieFindNextTime,
             void(Movie movie, u16 flags, i16 typeCount, const FourCC* types, i32 time, Fixed rate,
                  i32* next, i32* duration));
// Marks the picture for redrawing; result not used.
HOST_ROUTINE(0x030016, HostMovieUpdate, Status(Movie movie));
// Despite its name it services the movie: before it returns, the frame of the current time is in
// the draw target. Options 0 or 0x200: no difference.
HOST_ROUTINE(0x030017, HostMovieResetMatrix, Status(Movie movie, u32 options, i32 unused));
// Service call of a waiting loop, always (0, 0) = all movies; answers 0, no effect is relied on.
HOST_ROUTINE(0x030018, HostMovieResetState, Status(Movie movie, i32 unused));
// Whether the movie was made active. An inactive movie gets no preview and is exported from a copy.
HOST_ROUTINE(0x030019, HostMovieIsActive, Bool8(Movie movie));
// Replaces the masked playback flags.
HOST_ROUTINE(0x03001A, HostMovieSetFlags, void(Movie movie, u32 flags, u32 mask));
// 0x100 = full, 0 or negative = muted.
HOST_ROUTINE(0x03001B, HostMovieGetVolume, i16(Movie movie));
// Sets it.
HOST_ROUTINE(0x03001C, HostMovieSetVolume, void(Movie movie, i16 volume));
// Display rectangle. Union of the enabled visual tracks' rectangles (0, 0, width, height) mapped
// through track and movie matrix; empty without one.
HOST_ROUTINE(0x03001D, HostMovieGetBox, void(Movie movie, Rect* box));
// Same as HostMovieGetBox; an empty answer makes the movie not visual.
HOST_ROUTINE(0x03001E, HostMovieDo22c, void(Movie movie, Rect* box));
// Copies out the movie matrix.
HOST_ROUTINE(0x03001F, HostMovieMatrix, void(Movie movie, Matrix* matrix));
// Copy of the movie's clip region, 0 = none; the caller releases it with HostRegionRelease. Any
// answer makes the exporter render, so a movie without clipping must answer 0.
HOST_ROUTINE(0x030020, HostMovieQuery100, RegionHandle(Movie movie));
// Where the movie draws; 0, 0 until it was set.
HOST_ROUTINE(0x030021, HostMovieGetDrawTarget, void(Movie movie, Port* port, Device* device));
// Device is 0 for an Offscreen. Target 0 = draws nowhere.
HOST_ROUTINE(0x030022, HostMovieSetDrawTarget, void(Movie movie, Port target, Device device));
// New picture of the frame at that time, 0 = none; the caller releases it with HostPictureRelease.
HOST_ROUTINE(0x030023, HostMoviePictureAt, PictureHandle(Movie movie, i32 time));

// ---- Tracks of a movie ----

// New empty track at the end of the list, enabled at once, identity matrix. Ids count up from 1 and
// are never used again.
HOST_ROUTINE(0x030024, HostMovieAddTrack,
             Track(Movie movie, Fixed width, Fixed height, i16 volume));
// Disposes the track and its media; the following tracks move up one index.
HOST_ROUTINE(0x030025, HostMovieRemoveTrack, void(Track track));
// Number of tracks.
HOST_ROUTINE(0x030026, HostMovieGetTrackCount, i32(Movie movie));
// Track at that index, 0 outside 1.. count.
HOST_ROUTINE(0x030027, HostMovieGetTrackAt, Track(Movie movie, i32 index));
// 0 when the movie has no such track.
HOST_ROUTINE(0x030028, HostMovieTrackById, Track(Movie movie, i32 id));
// Index-th of the tracks that match, 0 = no more. Flag 1: code is a media type ('vide', 'soun',
// 'text'); 2: a characteristic ('eyes', 'ears', 'earx', 'noti'; see
// CallMediaHandlerHasCharacteristic); 4: enabled tracks only. 5 and 6 are passed.
HOST_ROUTINE(0x030029, HostMovieTrackWithCharacteristic,
             Track(Movie movie, i32 index, FourCC code, u32 flags));
// Takes the span out of every track; what follows moves forward.
HOST_ROUTINE(0x03002A, HostMovieDeleteSegment, Status(Movie movie, i32 start, i32 duration));

// ---- User data ----

// The movie's own list, never 0 for a movie; not to be released.
HOST_ROUTINE(0x03002B, HostMovieGetUserData, UserData(Movie movie));
// Number of items of the type.
HOST_ROUTINE(0x03002C, HostUserDataCountItems, i16(UserData userData, FourCC type));
// Resizes the handle and copies the item's bytes.
HOST_ROUTINE(0x03002D, HostUserDataGetItem,
             Status(UserData userData, Handle data, FourCC type, i32 index));
// The handle holds only the characters.
HOST_ROUTINE(0x03002E, HostUserDataRemoveItem,
             Status(UserData userData, Handle text, FourCC type, i32 index, i16 region));
// Makes user data, owned by the caller, from flat bytes: big-endian items {u32 size with these 8
// bytes, u32 type, data}.
HOST_ROUTINE(0x03002F, HostUserDataFromHandle, Status(Handle handle, UserData* userData));
// Resizes the handle and writes the flat bytes. Byte for byte those given to
// HostUserDataFromHandle, as long as no item changed.
HOST_ROUTINE(0x030030, HostUserDataToHandle, Status(UserData userData, Handle handle));
// Frees user data that the caller owns; 0 does nothing.
HOST_ROUTINE(0x030033, HostUserDataDispose, void(UserData userData));

// ---- Player ----

// Player component over the movie, used with an empty box and flags 8 (no window), then driven with
// CallPlayerAction and CallPlayerIdle; 0 on failure.
HOST_ROUTINE(0x030031, HostMoviePlayerCreate, Instance(Movie movie, const Rect* box, u32 flags));
// Closes the player; the movie stays.
HOST_ROUTINE(0x030032, HostMovieObjectDispose, void(Instance player));
