#pragma once

#include "host/drawing.h"
#include "host/image_records.h"
#include "host/offscreens.h"
#include "host/routine.h"
#include "host/runtime_services.h"

using Movie = struct MovieRecord*;
using Track = struct TrackRecord*;
using Media = struct MediaRecord*;
using MovieObject = void*;  // a Movie, a Track or a Media
using SampleTable = struct SampleTableRecord*;
using UserData = struct UserDataRecord*;

// Of a sample, wherever it travels: in media, encoded frames and requests to data sources.
enum SampleFlag : u16 { kSampleNotKeyFrame = 1 };

enum ProgressMessage : i16 { kProgressOpen = 0, kProgressUpdate = 1, kProgressClose = 2 };
enum ProgressOperation : i16 {
  kProgressOfFlattening = 1,
  kProgressOfImport = 11,
  kProgressOfExport = 12,
  kProgressOfExportPass = 13,
};
// Done runs from 0 to 0x10000. A non-zero answer to an update stops the work and is its result.
using ProgressCallback = Status (*)(Movie movie, i16 message, i16 operation, Fixed done,
                                    void* refCon);

// Movie and Track routines count in movie time, Media routines in media time. Every out pointer may
// be 0. Indexes begin at 1. Handles passed in are copied, unless a line says otherwise.

// Each routine leaves its status for HostMovieError, also when it answers one itself. An object
// that is 0 or disposed gives -2010 (Movie), -2009 (Track) or -50 (Media), a time outside the
// object -2015, an unknown property -2195, a buffer smaller than the property -2184.

// ---- Making, storing, disposing ----

enum NewMovieFlag : u16 { kMovieActive = 1 };

// Status of the last movie, track or media call, 0 after a success.
HOST_ROUTINE(0x030001, HostMovieError, Status());
// An empty movie with time scale 600 and full volume.
HOST_ROUTINE(0x030002, HostMovieCreate, Movie(u32 flags));
// Frees the movie with its tracks and media; 0 does nothing. Memory that data references name stays
// the caller's.
HOST_ROUTINE(0x030003, HostMovieDispose, void(Movie movie));
// Stores the movie in the handle, in a form of the host's own, with references to its sample data
// in place of the data.
HOST_ROUTINE(0x030004, HostMovieIntoHandle, Status(Movie movie, Handle data));
// A second, independent movie over the same sample data. Its tracks are the same, properties begin
// anew; changed becomes 0.
HOST_ROUTINE(0x030005, HostMovieFromHandle,
             Status(Movie* movie, Handle data, i16 flags, Bool8* changed));
// Opens a movie file; id 0 = the first movie. The file becomes the movie's default
// data reference.
HOST_ROUTINE(0x030006, HostMovieFromDataRef,
             Status(Movie* movie, i16 flags, i16* id, Handle dataRef, FourCC refType));
// Writes a file that holds its own sample data, behind the movie header, and answers a new movie
// over it; 0 on failure, with the status in HostMovieError. The caller disposes of both movies.
// Calls the movie's progress procedure. Flags 0x41, script -1; they and createFlags have no effect.
HOST_ROUTINE(0x030007, HostMovieFlattenToDataRef,
             Movie(Movie movie, u32 flags, Handle dataRef, FourCC refType, FourCC creator,
                   i16 script, u32 createFlags));
// Does the work of CallDataHandlerStoreMovie for handlers that lack it.
HOST_ROUTINE(0x030008, HostMovieStoreViaHandler, Status(Movie movie, Instance dataHandler));
// The procedure that HostMovieFlattenToDataRef calls; 0 removes it.
HOST_ROUTINE(0x030009, HostMovieSetProgressCallback,
             void(Movie movie, ProgressCallback procedure, void* refCon));
// Where sample data go of media that are made later without a reference of their own.
HOST_ROUTINE(0x03000A, HostMovieSetDefaultDataRef,
             Status(Movie movie, Handle dataRef, FourCC refType));
// The movie's default data reference, which stays the movie's, and its type; -2010 and 0 when it
// has none.
HOST_ROUTINE_GIVEN(0x03000B, HostMovieGetDefaultDataRef, "HostImportQuery316",
                   Status(Movie movie, Handle* dataRef, FourCC* refType));

// ---- Time, playing, drawing ----

// What the search for a movie's or a track's next time stops at.
enum NextTimeFlags : u16 { kNextSample = 0x8001, kNextEdit = 0x8004, kNextPicture = 0x8010 };
constexpr i16 kFullVolume = 0x100;
constexpr Fixed kNormalRate = 0x10000;

// Units a second.
HOST_ROUTINE(0x03000C, HostTimeScale, i32(Movie movie));
// Changes the scale and converts all times of the movie to it.
HOST_ROUTINE(0x03000D, HostMovieSetTimeScale, void(Movie movie, i32 scale));
// The longest duration of a track; disabled tracks count.
HOST_ROUTINE(0x03000E, HostMovieGetDuration, i32(Movie movie));
// The current time, also as a record with the scale of the movie.
HOST_ROUTINE(0x03000F, HostMovieGetCurrentTime, i32(Movie movie, TimeRecord* record));
// Moves the movie to a time between 0 and its duration.
HOST_ROUTINE(0x030010, HostMovieSetTimeValue, void(Movie movie, i32 time));
// Same as HostMovieSetTimeValue.
HOST_ROUTINE_GIVEN(0x030011, HostMovieGoToTime, "HostMovieRestoreSetting3d",
                   void(Movie movie, i32 time));
// The same with a time in any scale.
HOST_ROUTINE(0x030012, HostMovieSetTime, void(Movie movie, const TimeRecord* record));
// The playing rate; 0 = stopped.
HOST_ROUTINE(0x030013, HostMovieGetRate, Fixed(Movie movie));
// Sets the playing rate.
HOST_ROUTINE(0x030014, HostMovieSetRate, void(Movie movie, Fixed rate));
// The next time behind the given one (rate > 0) or before it (rate < 0) at which the picture of the
// enabled visual tracks changes, and how long that picture stays. -1 and 0 when there is none; the
// movie's end is no such time. Callers pass kNextPicture and the one type 'step'.
HOST_ROUTINE(0x030015, HostMovieFindNextTime,
             void(Movie movie, u16 flags, i16 typeCount, const FourCC* types, i32 time, Fixed rate,
                  i32* next, i32* duration));
// Marks the picture to be drawn again.
HOST_ROUTINE(0x030016, HostMovieUpdate, Status(Movie movie));
// Gives the movie time: before it returns, the frame of the current time is in the draw target.
// Options have no effect.
HOST_ROUTINE_GIVEN(0x030017, HostMovieIdle, "HostMovieResetMatrix",
                   Status(Movie movie, u32 options, i32 unused));
// Gives all movies time in a waiting loop; both are 0.
HOST_ROUTINE_GIVEN(0x030018, HostMovieIdleAll, "HostMovieResetState",
                   Status(Movie movie, i32 unused));
// Whether the movie was made active.
HOST_ROUTINE(0x030019, HostMovieIsActive, Bool8(Movie movie));
// Replaces the playback flags under the mask.
HOST_ROUTINE(0x03001A, HostMovieSetFlags, void(Movie movie, u32 flags, u32 mask));
// The volume; 0x100 = full, 0 or negative = muted.
HOST_ROUTINE(0x03001B, HostMovieGetVolume, i16(Movie movie));
// Sets the volume.
HOST_ROUTINE(0x03001C, HostMovieSetVolume, void(Movie movie, i16 volume));
// The union of the rectangles of the enabled visual tracks, mapped through track and movie matrix;
// empty without one.
HOST_ROUTINE(0x03001D, HostMovieGetBox, void(Movie movie, Rect* box));
// Same as HostMovieGetBox.
HOST_ROUTINE_GIVEN(0x03001E, HostMovieGetBounds, "HostMovieDo22c", void(Movie movie, Rect* box));
// The movie's matrix.
HOST_ROUTINE(0x03001F, HostMovieMatrix, void(Movie movie, Matrix* matrix));
// Copy of the movie's clip region, released by the caller; 0 = none.
HOST_ROUTINE_GIVEN(0x030020, HostMovieGetClip, "HostMovieQuery100", RegionHandle(Movie movie));
// Where the movie draws; 0 until it was set.
HOST_ROUTINE(0x030021, HostMovieGetDrawTarget, void(Movie movie, Port* port, Device* device));
// Sets where the movie draws; 0 = nowhere. Device is 0 for an offscreen.
HOST_ROUTINE(0x030022, HostMovieSetDrawTarget, void(Movie movie, Port target, Device device));
// A new picture of the frame at a time, released by the caller; 0 = none.
HOST_ROUTINE(0x030023, HostMoviePictureAt, PictureHandle(Movie movie, i32 time));

// ---- Tracks of a movie ----

enum TrackSearchFlag : u32 {
  kTrackByMediaType = 1,       // 'vide', 'soun', 'text'
  kTrackByCharacteristic = 2,  // as CallMediaHandlerHasCharacteristic takes it
  kTrackEnabledOnly = 4,
};

// A new empty track behind the others, enabled. Its id is not used again.
HOST_ROUTINE(0x030024, HostMovieAddTrack,
             Track(Movie movie, Fixed width, Fixed height, i16 volume));
// Disposes of the track with its media; the tracks behind it move up one index.
HOST_ROUTINE(0x030025, HostMovieRemoveTrack, void(Track track));
// Number of tracks.
HOST_ROUTINE(0x030026, HostMovieGetTrackCount, i32(Movie movie));
// The track at an index; 0 when there is none.
HOST_ROUTINE(0x030027, HostMovieGetTrackAt, Track(Movie movie, i32 index));
// The track with an id; 0 when there is none.
HOST_ROUTINE(0x030028, HostMovieTrackById, Track(Movie movie, i32 id));
// The index-th of the tracks that match; 0 = no more. The flags say what the code is.
HOST_ROUTINE(0x030029, HostMovieTrackWithCharacteristic,
             Track(Movie movie, i32 index, FourCC code, u32 flags));
// Takes a span out of every track; what is behind it moves forward.
HOST_ROUTINE(0x03002A, HostMovieDeleteSegment, Status(Movie movie, i32 start, i32 duration));

// ---- User data ----

// The movie's own user data, never 0 for a movie.
HOST_ROUTINE(0x03002B, HostMovieGetUserData, UserData(Movie movie));
// Number of items of the type.
HOST_ROUTINE(0x03002C, HostUserDataCountItems, i16(UserData userData, FourCC type));
// Copies an item into the handle, as it was stored; -50 when there is none.
HOST_ROUTINE(0x03002D, HostUserDataGetItem,
             Status(UserData userData, Handle data, FourCC type, i32 index));
// Adds a text item, or replaces the one of that type, index and region. The handle holds only the
// characters.
HOST_ROUTINE_GIVEN(0x03002E, HostUserDataSetTextItem, "HostUserDataRemoveItem",
                   Status(UserData userData, Handle text, FourCC type, i32 index, i16 region));
// Makes user data, released by the caller, from flat bytes: big-endian items of u32 size with these
// 8 bytes, u32 type, and data.
HOST_ROUTINE(0x03002F, HostUserDataFromHandle, Status(Handle handle, UserData* userData));
// Stores the user data in the handle as flat bytes: those that it was made from, as long as no item
// changed.
HOST_ROUTINE(0x030030, HostUserDataToHandle, Status(UserData userData, Handle handle));
// Frees user data that the caller owns; 0 does nothing.
HOST_ROUTINE(0x030033, HostUserDataDispose, void(UserData userData));

// ---- Player ----

// A player over the movie, to be driven with CallPlayerAction and CallPlayerIdle; 0 on failure. Box
// is empty and flags are 8, which makes no window.
HOST_ROUTINE(0x030031, HostMoviePlayerCreate, Instance(Movie movie, const Rect* box, u32 flags));
// Closes the player; the movie stays.
HOST_ROUTINE_GIVEN(0x030032, HostMoviePlayerDispose, "HostMovieObjectDispose",
                   void(Instance player));
