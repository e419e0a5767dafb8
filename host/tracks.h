#pragma once

#include "host/movies.h"

// Data references to memory, for HostTrackCreateMedia. Samples are used in place, and those that
// are added go to the end of the handle, which stays the caller's.
struct PointerDataRef {  // type 'ptr '
  const void* data;
  u32 size;
};
struct HandleDataRef {  // type 'hndl'
  Handle data;
};

// ---- Media and edits ----

// Gives the track its empty media; 0 on failure, with the status in HostMovieError. The data
// reference names memory (above) or a file for its samples; 0 = the movie's default place. Without
// that one too the host keeps them in memory.
HOST_ROUTINE(0x040001, HostTrackCreateMedia,
             Media(Track track, FourCC type, i32 timeScale, Handle dataRef, FourCC refType));
// Places a span of the media at a time of the track; rate 0x10000 = normal speed. What is behind
// that time moves back. A time behind the track's end leaves a gap.
HOST_ROUTINE(0x040002, HostTrackInsertMedia,
             Status(Track track, i32 trackTime, i32 mediaTime, i64 mediaDuration, Fixed rate));
// Announces an insertion; may do nothing.
HOST_ROUTINE(0x040003, HostTrackPrepareInsert, Status(Track track, u32 unused));
// Inserts a gap into the track.
HOST_ROUTINE_GIVEN(0x040004, HostTrackInsertGap, "HostMediaQuery87",
                   Status(Track track, i32 start, i32 duration));
// Takes a span out of the track; what is behind it moves forward. A part behind the track's end is
// ignored.
HOST_ROUTINE_GIVEN(0x040005, HostTrackDeleteSegment, "HostMediaSet89",
                   Status(Track track, i32 start, i32 duration));
// Stretches or shrinks a span of the track to another duration by changing its rate.
HOST_ROUTINE_GIVEN(0x040006, HostTrackScaleSegment, "HostMediaSet8b",
                   Status(Track track, i32 start, i32 oldDuration, i32 newDuration));
// True when a part of the span holds media; gaps and the time behind the track's end are free. Mode
// is 2 or 3.
HOST_ROUTINE_GIVEN(0x040007, HostTrackSegmentHasMedia, "HostMediaTest",
                   Bool8(Track track, i32 mode, i32 start, i32 duration));
// Called before the duration is read; may do nothing.
HOST_ROUTINE_GIVEN(0x040008, HostTrackPrepareDuration, "HostTrackDo53c", void(Track track));
// Marks the movie to be drawn again, as HostMovieUpdate does.
HOST_ROUTINE_GIVEN(0x040009, HostTrackUpdate, "HostTrackDo189", void(Track track));

// ---- Identity ----

// The movie of a track.
HOST_ROUTINE(0x04000A, HostTrackGetMovie, Movie(Track track));
// The media of a track; 0 = none yet.
HOST_ROUTINE(0x04000B, HostTrackMedia, Media(Track track));
// The track of a media.
HOST_ROUTINE_GIVEN(0x04000C, HostMediaGetTrack, "HostTrackQuery61", Track(Media media));
// The id of a track, above 0, the same in copies of the movie; 0 for a track that is gone.
HOST_ROUTINE(0x04000D, HostTrackGetId, i32(Track track));

// ---- Times ----

// The end of the last edit, with the gap at the beginning.
HOST_ROUTINE(0x04000E, HostTrackGetDuration, i32(Track track));
// The length of the gap at the beginning.
HOST_ROUTINE(0x04000F, HostTrackGetOffset, i32(Track track));
// Movie time as media time; -1 in a gap, before 0 and from the track's end on.
HOST_ROUTINE(0x040010, HostTrackMapTimeToMedia, i32(i32 movieTime, Track track));
// The rate at a time; 0x10000 for normal speed, and in gaps.
HOST_ROUTINE_GIVEN(0x040011, HostTrackRateAt, "HostTrackTimeQuery", Fixed(Track track, i32 time));
// The next time behind the given one (rate > 0) or before it (rate < 0) at which a sample or a gap
// begins (kNextSample) or an edit (kNextEdit), and how long it lasts. -1 and 0 when there is none;
// the track's end is no such time.
HOST_ROUTINE(0x040012, HostTrackFindNextTime,
             void(Track track, u16 flags, i32 time, Fixed rate, i32* next, i32* duration));

// ---- Picture ----

// The size that was given to HostMovieAddTrack.
HOST_ROUTINE(0x040013, HostTrackGetDimensions, void(Track track, Fixed* width, Fixed* height));
// The track's matrix.
HOST_ROUTINE(0x040014, HostTrackMatrix, void(Track track, Matrix* matrix));
// Copy of the track's clip region, released by the caller; 0 = none.
HOST_ROUTINE_GIVEN(0x040015, HostTrackGetClip, "HostTrackQuery102", RegionHandle(Track track));
// Copy of the track's matte, released with HostMatteRelease; 0 = none.
HOST_ROUTINE_GIVEN(0x040016, HostTrackGetMatte, "HostTrackQuery115", PixMapHandle(Track track));
// Releases a matte.
HOST_ROUTINE_GIVEN(0x040017, HostMatteRelease, "HostTrackDo14a", void(PixMapHandle matte));
// As HostMoviePictureAt, for one track.
HOST_ROUTINE(0x040018, HostTrackPictureAt, PictureHandle(Track track, i32 time));

// ---- State, references, properties ----

// Whether the track is enabled.
HOST_ROUTINE(0x040019, HostTrackIsEnabled, Bool8(Track track));
// A disabled track is neither drawn nor heard, but keeps its index.
HOST_ROUTINE(0x04001A, HostTrackSetEnabled, void(Track track, Bool8 enabled));
// The track's volume; 0x100 = full.
HOST_ROUTINE_GIVEN(0x04001B, HostTrackGetVolume, "HostTrackQuery54", i16(Track track));
// 1 silences the track, 0 makes it heard, also while a player runs.
HOST_ROUTINE_GIVEN(0x04001C, HostTrackSetSilent, "HostTrackSetAudioOption",
                   Status(Track track, u32 silent, u32 unused));
// The index-th track that this one refers to, such as the chapters ('chap'); 0 = no more.
HOST_ROUTINE(0x04001D, HostTrackGetReference, Track(Track track, FourCC type, i32 index));
// Number of such references. With 'ssrc' they say that volume and balance change over time.
HOST_ROUTINE(0x04001E, HostTrackReferenceCount, i32(Track track, FourCC type));
// Reads a property; on an error the value stays as it was. Of a movie: 'visu' 'hamd' (Bool8, 1
// until set), 'visu' 'apmd' (u32, 0 until set), 'audi' 'aucp' (Bool8, 0 until set), 'audi' 'sasd'
// (StreamFormatRecord) and 'audi' 'mssz' (u32 bits), both an error without enabled sound; 'moov'
// 'vsuf' (Bool8, 1 when the only enabled visual track is 'vide' and its media has 'suff'). Of a
// track: 'visu' 'hamd' and 'apmd' of its movie.
HOST_ROUTINE_GIVEN(0x04001F, HostMovieObjectGetProperty, "HostTrackGetProperty",
                   Status(MovieObject object, FourCC propertyClass, FourCC id, u32 size,
                          void* value, u32* sizeUsed));
// Stores any property that HostMovieObjectGetProperty and HostMediaGetProperty answer. A stored
// value wins over a computed one.
HOST_ROUTINE_GIVEN(0x040020, HostMovieObjectSetProperty, "HostTrackSetProperty",
                   Status(MovieObject object, FourCC propertyClass, FourCC id, u32 size,
                          const void* value));

// The layer of a track, 0 until set.
HOST_ROUTINE(0x040021, HostTrackGetLayer, i16(Track track));
