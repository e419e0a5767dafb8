/*
 * Builds small test movies from a string of bytes, so that the same bytes give the same movie
 * again. MovieOfRecipe picks the time scale and the tracks, then AddPictures and AddSound each
 * read their own bytes from the same reader. The order of these reads is part of the recipe:
 * moving one changes what existing recipes mean. Both make the media first and leave it to
 * PlaceMedia to lay it out in the track. Describe prints the result, for instance to explain a
 * failure.
 */
#include "formats/movie_recipe_testing.h"

#include <array>
#include <cstdio>

#include "codecs/flic/flic_frame_testing.h"
#include "standin/movies/movie_testing.h"

namespace {

constexpr i16 kSide = 16;

// One of 27 colours, each unlike those of its neighbours.
std::array<u8, 3> ColourOf(i32 number) {
  // Takes the base 3 digits of seven times the number. As 7 and 27 share no factor, the colours
  // repeat only after 27 numbers. Number 1 gives 7, with the digits 1, 2 and 0 from the lowest,
  // and so the levels 127, 254 and 0.
  const auto level = [&](i32 digit) { return static_cast<u8>((number * 7 / digit % 3) * 127); };
  return {level(1), level(3), level(9)};
}

std::vector<u8> PlainPicture(i32 number) {
  std::vector<u8> pixels;
  for (i32 i = 0; i < kSide * kSide; ++i)
    for (const u8 level : ColourOf(number)) pixels.push_back(level);
  return pixels;
}

// A difference frame changes the lower half alone.
TestSamples FlicFrame(i32 number, bool isKey) {
  // One packet that skips no entry; its count of 0 stands for 256 colours.
  flic::TestChunk palette{4, {1, 0, 0, 0}};
  for (i32 i = 0; i < 256; ++i)
    for (const u8 level : ColourOf(i)) palette.content.push_back(level);
  const auto index = static_cast<u8>(number);
  if (isKey) return {flic::FrameBytes({palette, {16, std::vector<u8>(kSide * kSide, index)}}), 1};
  // Skips eight rows, then gives eight of one run each.
  flic::TestChunk rows{7, {kSide / 2, 0, 0x100 - kSide / 2, 0xFF}};
  for (i32 row = 0; row < kSide / 2; ++row)
    rows.content.insert(rows.content.end(), {1, 0, 0, 0x100 - kSide / 2, index, index});
  return {flic::FrameBytes({rows}), 1, 1, kSampleNotKeyFrame};
}

constexpr i32 kScales[] = {600, 1000, 25, 30, 90000, 29970, 10, 2400};

// How a track's media is placed: all of it, late, at other speeds, in pieces.
void PlaceMedia(Track track, i32 movieScale, i32 way) {
  const Media media = HostTrackMedia(track);
  const i32 all = HostMediaGetDuration(media), half = all / 2;
  const bool isShortlyLate = way / 6 % 2 == 1;  // a gap as recorders leave it
  // At a scale of 600 this is 20 units or 120. Coarse scales would round to 0, hence the minimum
  // of 1.
  const i32 late = std::max(movieScale / (isShortlyLate ? 30 : 5), 1);
  // Clears the track's own edit, so that the placing below starts from an empty track. The media
  // stays.
  HostTrackDeleteSegment(track, 0, HostTrackGetDuration(track));
  const auto place = [&](i32 time, i32 start, i32 duration, Fixed rate = kNormalRate) {
    // Half of a media of one unit is 0, and there is nothing to insert.
    if (duration) HostTrackInsertMedia(track, time, start, duration, rate);
  };
  switch (way % 6) {
    case 0:
      return place(0, 0, all);
    case 1:
      return place(late, 0, all);
    case 2:
      return place(0, 0, all, 2 * kNormalRate);
    case 3:
      return place(0, 0, all, kNormalRate / 2);
    case 4:
      place(0, half, all - half);
      return place(HostTrackGetDuration(track), 0, half);
    case 5:
      place(0, 0, half);
      return place(HostTrackGetDuration(track) + late, half, all - half);
  }
}

// How many units a picture lasts. Each bit of the pace makes a film less even.
i32 DurationOf(i32 number, i32 pace, i32 scale) {
  const bool isOdd = number % 2 == 1;
  // Bit 2 of the pace is not used here; it makes AddPictures choose difference frames.
  i32 duration = std::max(scale / (pace & 1 ? 15 : 25), 1);
  if ((pace & 4 && number == 0) || (pace & 8 && number % 3 == 2)) duration *= 5;
  // Even pictures get shorter and odd ones longer: 24 units become 19 and 28.
  if (pace & 32) duration = duration * (isOdd ? 6 : 4) / 5;
  // Replaces what the bits above have made. Lengths run from half a second to three and a half:
  // picture 1 lasts 600 * 6 / 2 = 1800 units at a scale of 600.
  if (pace & 64) duration = scale * (1 + number * 5 % 7) / 2;  // a slide
  // Pictures begin 10 ms late and early in turn.
  if (pace & 16) duration += scale / 100 * (number == 0 ? 1 : isOdd ? -2 : 2);
  // A single unit times 4 / 5 rounds to 0, which would be no duration.
  return std::max(duration, 1);
}

void AddPictures(Movie movie, ByteReader& recipe) {
  const i32 scale = kScales[recipe.Big<u8>() % std::size(kScales)];
  const i32 count = 1 + recipe.Big<u8>() % 12, pace = recipe.Big<u8>(), way = recipe.Big<u8>();
  const bool hasDifferences = pace & 2;
  std::vector<TestSamples> samples;
  for (i32 number = 0; number < count; ++number) {
    // Each fourth picture is a key frame, beginning with the first, since a difference frame needs
    // one before it.
    TestSamples sample =
        hasDifferences ? FlicFrame(number, number % 4 == 0) : TestSamples{PlainPicture(number)};
    sample.duration = DurationOf(number, pace, scale);
    samples.push_back(std::move(sample));
  }
  const Track track = AddTrackOf(movie, 'vide', scale,
                                 hasDifferences ? TestImageDescription('flic', kSide, kSide, 24)
                                                : TestImageDescription('raw ', kSide, kSide, 24),
                                 samples);
  PlaceMedia(track, HostTimeScale(movie), way);
}

// In steps of 50 ms, whose levels tell their place.
void AddSound(Movie movie, ByteReader& recipe) {
  constexpr i32 kRates[] = {8000, 44100, 11025, 48000};
  const i32 rate = kRates[recipe.Big<u8>() % std::size(kRates)];
  // Counts in hundredths of a second, from 10 ms to 1.2 s.
  const i32 frames = rate / 100 * (1 + recipe.Big<u8>() % 120), way = recipe.Big<u8>();
  std::vector<i16> sound;
  for (i32 frame = 0; frame < frames; ++frame) {
    const i32 step = frame * 20 / rate;
    // Levels run from -15000 to 15000 and repeat only after 11 steps: the first three are -15000,
    // 0 and 15000.
    sound.push_back(static_cast<i16>(3000 * (step * 5 % 11 - 5)));
  }
  PlaceMedia(AddSoundTrack(movie, sound, 1, rate), HostTimeScale(movie), way);
}

}  // namespace

OwnedMovie MovieOfRecipe(ByteReader& recipe) {
  const i32 scale = kScales[recipe.Big<u8>() % std::size(kScales)];
  OwnedMovie movie = NewTestMovie(scale);
  const i32 tracks = recipe.Big<u8>();
  // The two low bits choose the pictures: 0 and 1 give one track, 2 gives two, and 3 none but
  // always sound. The next bit adds sound to the others, so 6 makes two picture tracks and one of
  // sound.
  if (tracks % 4 != 3) AddPictures(movie.get(), recipe);
  if (tracks % 4 == 2) AddPictures(movie.get(), recipe);
  if (tracks & 4 || tracks % 4 == 3) AddSound(movie.get(), recipe);
  return movie;
}

void Describe(Movie movie) {
  std::fprintf(stderr, "movie: %d units at %d\n", HostMovieGetDuration(movie),
               HostTimeScale(movie));
  for (i32 index = 1; index <= HostMovieGetTrackCount(movie); ++index) {
    const Track track = HostMovieGetTrackAt(movie, index);
    const Media media = HostTrackMedia(track);
    std::fprintf(stderr, "track: media of %d at %d, samples:", HostMediaGetDuration(media),
                 HostMediaGetTimeScale(media));
    // Goes from the end of one sample to the next, and stops after about twenty to keep the output
    // short.
    for (i32 time = 0, start, duration, next = 0;
         next < 20 && HostMediaTimeToSample(media, time, &next, &start, &duration) == kSuccess;
         time = start + duration)
      std::fprintf(stderr, " %d+%d", start, duration);
    std::fprintf(stderr, "\n edits:");
    // The search for the next edit sets the time itself; a negative one ends the loop.
    for (i32 time = 0, duration; time >= 0;) {
      std::fprintf(stderr, " %d from %d at %.2f,", time, HostTrackMapTimeToMedia(time, track),
                   HostTrackRateAt(track, time) / 65536.);
      HostTrackFindNextTime(track, kNextEdit, time, kNormalRate, &time, &duration);
    }
    std::fprintf(stderr, " to %d\n", HostTrackGetDuration(track));
  }
}
