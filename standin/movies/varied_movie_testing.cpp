/*
 * Builds one movie with pictures, sounds and text whose samples, edits and settings differ as much
 * as possible. VariedTestMovie makes the movie and adds the tracks in a fixed order; the two
 * helpers each add to the movie that they are given. The caller owns the result.
 */
#include "host/handle_bytes.h"
#include "host/images.h"
#include "host/sound.h"
#include "standin/movies/movie_testing.h"
#include "standin/test_orders.h"

namespace {

// The first argument depends on the count, 18 for 6 bytes and 15 for 5, so samples of different
// sizes differ in more than their length.
std::vector<u8> SomeBytes(u32 count) { return CountingBytes(static_cast<u8>(3 * count), count); }

void AddVariedPictures(Movie movie) {
  constexpr u16 kNotKey = kSampleNotKeyFrame;
  const Track track = AddTrackOf(movie, 'vide', 600, TestImageDescription('rpza', 8, 4, 16),
                                 {{SomeBytes(6), 200, 2},
                                  {SomeBytes(5), 100, 1, kNotKey},
                                  {{}, 100, 1, kNotKey},
                                  {SomeBytes(2), 24}});

  const OwnedHandle indexed = NewHandle(TestImageDescription('raw ', 2, 1, 8));
  HostImageDescAddExtension(indexed.Get(), NewHandle(SomeBytes(2)).Get(), 'fiel');
  HostImageDescSetColourTable(indexed.Get(), NewHandle(SomeBytes(24)).Get());
  const Media media = HostTrackMedia(track);
  HostMediaEditsOpen(media);
  // Two bytes are one row of two pixels at 8 bits. This sample has a second description, with an
  // extension and a colour table.
  HostMediaAddSampleData(media, "xy", 2, 48, -24, indexed.Get(), 1, 0, nullptr);

  // The first four entries last 2 * 200 + 100 + 100 + 24 = 624, so the new sample begins at media
  // time 624. The edit shows just its 48 units.
  HostTrackInsertMedia(track, 1100, 624, 48, kNormalRate);
  // 200 units of the movie are stretched to 300, which gives a part of the track another rate.
  HostTrackScaleSegment(track, 100, 200, 300);
  // All nine numbers differ, so that two exchanged ones would show.
  const Matrix matrix{{{2 << 16, 1, 2}, {3, 3 << 15, -4}, {5 << 16, -(7 << 16), 1 << 16}}};
  StandInSetTrackMatrix(track, &matrix);
  StandInSetTrackLayer(track, -2);
}

void AddLinearSound(Movie movie, u32 channels, u32 bits) {
  // 24 bits in one channel make 3 bytes, 16 bits in three channels 6. A packet is one frame, so
  // both sizes in the format are this one.
  const u32 frameBytes = channels * bits / 8;
  const u32 flags = StreamFormatRecord::kSigned | StreamFormatRecord::kPacked;
  const StreamFormatRecord format{8000,       'lpcm',   flags, frameBytes, 1,
                                  frameBytes, channels, bits,  0};
  OwnedHandle description;
  HostSoundDescriptionFromFormat(&format, nullptr, 0, nullptr, 0, 'mvlo', description.Out());
  const std::span<const u8> bytes = HandleBytes(description.Get());
  AddTrackOf(movie, 'soun', 8000, std::vector<u8>(bytes.begin(), bytes.end()),
             {{SomeBytes(8 * frameBytes), 1, 8}});
}

}  // namespace

OwnedMovie VariedTestMovie() {
  OwnedMovie owner = NewTestMovie(1000);
  const Movie movie = owner.get();
  HostMovieSetVolume(movie, 0xC0);
  StandInAddUserDataItem(HostMovieGetUserData(movie), 'LOOP', 2, "ab");
  AddVariedPictures(movie);
  // The movie has now had a track that it no longer holds, between two that stay; the same is done
  // again behind the last one.
  HostMovieRemoveTrack(HostMovieAddTrack(movie, 0, 0, 0));

  // Whole packets, then twice frames that make none.
  const Track sound =
      AddTrackOf(movie, 'soun', 200, TestSoundDescription('ima4', 1, 16, 200),
                 {{SomeBytes(102), 1, 192}, {SomeBytes(7), 1, 10}, {SomeBytes(7), 1, 10}});
  StandInSetBalance(HostTrackMedia(sound), -128);
  AddLinearSound(movie, 1, 24);
  AddLinearSound(movie, 3, 16);

  // The description is 18 bytes long, as its first four say in little-endian order; the type
  // 'text' is therefore spelt backwards.
  const std::vector<u8> textDescription{18, 0, 0, 0, 't', 'x', 'e', 't', 0,
                                        0,  0, 0, 0, 0,   0,   0,   1,   2};
  const Track text = AddTrackOf(movie, 'text', 10, textDescription, {{SomeBytes(4), 10}});
  HostTrackSetEnabled(text, 0);
  StandInAddTrackReference(sound, 'chap', text);
  HostMovieRemoveTrack(HostMovieAddTrack(movie, 0, 0, 0));
  return owner;
}
