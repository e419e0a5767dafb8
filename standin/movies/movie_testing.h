#pragma once

#include <filesystem>
#include <span>
#include <vector>

#include "host/media.h"
#include "host/owned_handle.h"
#include "host/owned_movie.h"
#include "host/tracks.h"

// Movies for tests, made through the host's routines. What the host refuses throws.
//
//   const OwnedMovie movie = NewTestMovie();
//   AddPictureTrack(movie.get(), {.count = 25});
//   AddSoundTrack(movie.get(), TestTone(44100));

OwnedMovie NewTestMovie(i32 timeScale = 600);  // active

// Uncompressed pictures of 24 bits, by default 25 a second.
struct TestPictures {
  i16 width = 32, height = 24;
  i32 count = 10;
  i32 duration = 24, timeScale = 600;
  i16 shownWidth = 0;  // 0 = as wide as they are stored
};
Track AddPictureTrack(Movie movie, const TestPictures& pictures = {});
// Picture `number` (from 0) of such a track, R G B in rows without gaps: smooth, so that it
// survives compression, and unlike its neighbours.
std::vector<u8> TestPicture(i16 width, i16 height, i32 number);

// Interleaved 16-bit sound, as 'sowt'.
Track AddSoundTrack(Movie movie, std::span<const i16> sound, i16 channels = 2, i32 rate = 44100);
// A sine at half the full level; each channel an octave above the one before.
std::vector<i16> TestTone(i32 frames, i16 channels = 2, i32 rate = 44100, f64 hertz = 440);

// What one adding call hands over.
struct TestSamples {
  std::vector<u8> bytes;
  i32 duration = 1;
  u32 count = 1;
  u16 flags = 0;

  bool operator==(const TestSamples&) const = default;
};
// Any samples, all placed from time 0. The track has the size of a 'vide' description, unless it is
// shown in another width.
Track AddTrackOf(Movie movie, FourCC type, i32 timeScale, std::span<const u8> description,
                 const std::vector<TestSamples>& samples, i16 shownWidth = 0);
std::vector<u8> CountingBytes(u8 first, std::size_t count);
std::vector<u8> TestImageDescription(FourCC codec, i16 width, i16 height, i16 depth);
std::vector<u8> TestSoundDescription(FourCC format, i16 channels, i16 bits, i32 rate);

// All samples of a track's media, up to `together` in one.
std::vector<TestSamples> SamplesOf(Track track, i32 together = 1);
std::vector<u8> SampleDescriptionOf(Track track, i32 index = 1);

// A small movie with all that a file can hold: edits, key frames, several descriptions, sound of
// each version, references, user data. Its samples do not decode.
OwnedMovie VariedTestMovie();

OwnedMovie SaveMovie(Movie movie, const std::filesystem::path& file);  // flattened
OwnedMovie OpenMovieFile(const std::filesystem::path& file);
OwnedMovie CopyOfMovie(Movie movie);  // through a handle

OwnedHandle AliasOf(const std::filesystem::path& file);  // type 'alis'
OwnedHandle ReferenceTo(Handle data);                    // type 'hndl'
