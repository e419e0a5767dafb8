#pragma once

#include "host/movies.h"

// Contents of the data reference handles of HostTrackCreateMedia.

// 8 bytes, type 'ptr '. The samples are used in place.
struct PointerDataRef {
  const void* data;
  u32 size;
};

// 4 bytes, type 'hndl'. Added sample data are appended to that handle, which stays the caller's.
struct HandleDataRef {
  Handle data;
};

// ---- Media and edits ----

// Gives the track its empty media ('vide', 'soun'); 0 on failure, status in HostMovieError. Types
// 'ptr ' and 'hndl' name memory (records above), any other one a file that a data handler opens;
// reference 0 = the movie's default place, whatever the type. Without a default place, and for data
// that importers add, the host keeps the sample data in memory, shared by all copies of the movie.
HOST_ROUTINE(0x040001, HostTrackCreateMedia,
             Media(Track track, FourCC type, i32 timeScale, Handle dataRef, FourCC refType));
// Places a media span at the track time, rate 0x10000 = normal speed. What lies behind moves back;
// a time after the track's end leaves a gap before the span. Allowed before and after
// HostMediaEditsClose.
HOST_ROUTINE(0x040002, HostTrackInsertMedia,
             Status(Track track, i32 trackTime, i32 mediaTime, i64 mediaDuration, Fixed rate));
// Called before or after an insertion; answers 0 and does nothing.
HOST_ROUTINE(0x040003, HostTrackPrepareInsert, Status(Track track, u32 unused));
// Inserts a gap.
HOST_ROUTINE(0x040004, HostMediaQuery87, Status(Track track, i32 start, i32 duration));
// Takes a span out of the track, what follows moves forward.
HOST_ROUTINE(0x040005, HostMediaSet89, Status(Track track, i32 start, i32 duration));
// Stretches or shrinks a span to the new duration by changing its rate.
HOST_ROUTINE(0x040006, HostMediaSet8b,
             Status(Track track, i32 start, i32 oldDuration, i32 newDuration));
// True rejects the span. For both modes 2 and 3: true when any part of it holds media; gaps and the
// time after the track's end are free.
HOST_ROUTINE(0x040007, HostMediaTest, Bool8(Track track, i32 mode, i32 start, i32 duration));
// Called before the duration is read; does nothing.
HOST_ROUTINE(0x040008, HostTrackDo53c, void(Track track));
// Called when the timecode display was switched on or off; marks the movie for redrawing like
// HostMovieUpdate.
HOST_ROUTINE(0x040009, HostTrackDo189, void(Track track));

// ---- Identity ----

// Owner.
HOST_ROUTINE(0x04000A, HostTrackGetMovie, Movie(Track track));
// The track's media, 0 = none yet.
HOST_ROUTINE(0x04000B, HostTrackMedia, Media(Track track));
// The media's track.
HOST_ROUTINE(0x04000C, HostTrackQuery61, Track(Media media));
// Id above 0, equal in copies of the movie; 0 for a track that no longer exists (the export records
// then answer -2009).
HOST_ROUTINE(0x04000D, HostTrackGetId, i32(Track track));

// ---- Times ----

// End of the last edit, leading gap included.
HOST_ROUTINE(0x04000E, HostTrackGetDuration, i32(Track track));
// Length of the leading gap.
HOST_ROUTINE(0x04000F, HostTrackGetOffset, i32(Track track));
// Media time, -1 in a gap, before 0 and from the track's end on.
HOST_ROUTINE(0x040010, HostTrackMapTimeToMedia, i32(i32 movieTime, Track track));
// Rate of the edit at that time, 0x10000 for normal speed; 0x10000 in gaps.
HOST_ROUTINE(0x040011, HostTrackTimeQuery, Fixed(Track track, i32 time));
// Flags 0x8001: next time strictly after (rate > 0) the given one at which a sample or a gap
// begins; 0x8004: at which an edit begins. Duration = how long that sample, gap or edit lasts. -1
// and 0 when there is none; the track's end is no such time.
HOST_ROUTINE(0x040012, HostTrackFindNextTime,
             void(Track track, u16 flags, i32 time, Fixed rate, i32* next, i32* duration));

// ---- Picture ----

// Size given to HostMovieAddTrack.
HOST_ROUTINE(0x040013, HostTrackGetDimensions, void(Track track, Fixed* width, Fixed* height));
// Copies out the track matrix.
HOST_ROUTINE(0x040014, HostTrackMatrix, void(Track track, Matrix* matrix));
// Copy of the track's clip region, otherwise as HostMovieQuery100.
HOST_ROUTINE(0x040015, HostTrackQuery102, RegionHandle(Track track));
// Copy of the track's matte (inferred), 0 = none; released with HostTrackDo14a. Any answer makes
// the exporter render.
HOST_ROUTINE(0x040016, HostTrackQuery115, PixMapHandle(Track track));
// Releases it.
HOST_ROUTINE(0x040017, HostTrackDo14a, void(PixMapHandle matte));
// As HostMoviePictureAt, for one track.
HOST_ROUTINE(0x040018, HostTrackPictureAt, PictureHandle(Track track, i32 time));

// ---- State, references, properties ----

// Enable state.
HOST_ROUTINE(0x040019, HostTrackIsEnabled, Bool8(Track track));
// A disabled track is neither drawn nor heard nor found by searches with flag 4, but keeps its
// index.
HOST_ROUTINE(0x04001A, HostTrackSetEnabled, void(Track track, Bool8 enabled));
// Track volume, 0x100 = full.
HOST_ROUTINE(0x04001B, HostTrackQuery54, i16(Track track));
// 1 silences the track, 0 makes it heard; works while the player runs; result not used.
HOST_ROUTINE(0x04001C, HostTrackSetAudioOption, Status(Track track, u32 silent, u32 unused));
// Index-th track that this one refers to ('chap'), 0 = no more.
HOST_ROUTINE(0x04001D, HostTrackGetReference, Track(Track track, FourCC type, i32 index));
// Number of such references; with 'ssrc' non-zero means that volume and balance change over time.
HOST_ROUTINE(0x04001E, HostTrackReferenceCount, i32(Track track, FourCC type));
// On an error the value is untouched, so that callers keep their preset. Of a movie: 'visu' 'hamd'
// (Bool8, 1 until set), 'visu' 'apmd' (u32, 0 until set), 'audi' 'aucp' (Bool8, 0 until set),
// 'audi' 'sasd' (StreamFormatRecord) and 'audi' 'mssz' (u32 bits): both as the movie audio reader
// gives them ('xaud' 'asbd', 'mssz'), an error without enabled sound; 'moov' 'vsuf' (Bool8, 1 when
// the only enabled visual track is 'vide' and its media has 'suff'). Of a track: 'visu' 'hamd' and
// 'apmd' as of its movie.
HOST_ROUTINE(0x04001F, HostTrackGetProperty,
             Status(MovieObject object, FourCC propertyClass, FourCC id, u32 size, void* value,
                    u32* sizeUsed));
// Stores any property that HostTrackGetProperty and HostMediaGetProperty answer; a stored value
// wins over a computed one (tests set 'vsuf' and 'suff' with it).
HOST_ROUTINE(0x040020, HostTrackSetProperty,
             Status(MovieObject object, FourCC propertyClass, FourCC id, u32 size,
                    const void* value));

// Added: i16 HostTrackGetLayer(Track track): layer, 0 by default.
