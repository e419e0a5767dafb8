/*
 * Builds movies for tests through the host calls, and reads back, saves and copies them.
 * AddPictureTrack and AddSoundTrack make samples and a description and leave the rest to
 * AddTrackOf, which fills a media and places it in the track; SamplesOf goes the other way.
 * Require turns a failing status into an exception, so a test doesn't go on with half a movie.
 */
#include "standin/movies/movie_testing.h"

#include <cmath>
#include <numbers>
#include <numeric>
#include <stdexcept>

#include "host/files.h"
#include "host/handle_bytes.h"
#include "host/sound.h"
#include "os/files.h"
#include "standin/movies/sample_descriptions.h"

namespace {

void Require(Status status, const char* what) {
  if (status != kSuccess) throw std::runtime_error(what + (": " + std::to_string(status)));
}

// The count is in values, and the bytes come as they lie in memory.
template <class T>
std::vector<u8> BytesOf(const T* values, std::size_t count = 1) {
  const auto* bytes = reinterpret_cast<const u8*>(values);
  return {bytes, bytes + count * sizeof(T)};
}

std::vector<u8> ContentsOf(const OwnedHandle& handle) {
  const std::span<const u8> bytes = HandleBytes(handle.Get());
  return {bytes.begin(), bytes.end()};
}

// Up from 0 to 255 and down again.
u8 Ramp(i32 value) { return static_cast<u8>(255 - std::abs(value % 510 - 255)); }

}  // namespace

OwnedMovie NewTestMovie(i32 timeScale) {
  OwnedMovie movie(HostMovieCreate(kMovieActive));
  HostMovieSetTimeScale(movie.get(), timeScale);
  Require(HostMovieError(), "a new movie");
  return movie;
}

// Red runs along the row, green down the rows, and blue tells the pictures apart: the top left
// pixel is 0, 60, 16 in picture 0 and 7, 60, 40 in picture 1. Rows have no padding.
std::vector<u8> TestPicture(i16 width, i16 height, i32 number) {
  std::vector<u8> rgb;
  for (i32 y = 0; y < height; ++y)
    for (i32 x = 0; x < width; ++x)
      rgb.insert(rgb.end(), {Ramp(3 * x + 7 * number), Ramp(3 * y + 60), Ramp(24 * number + 16)});
  return rgb;
}

Track AddPictureTrack(Movie movie, const TestPictures& pictures) {
  std::vector<TestSamples> samples;
  for (i32 number = 0; number < pictures.count; ++number)
    samples.push_back({TestPicture(pictures.width, pictures.height, number), pictures.duration});
  return AddTrackOf(movie, 'vide', pictures.timeScale,
                    TestImageDescription('raw ', pictures.width, pictures.height, 24), samples,
                    pictures.shownWidth);
}

std::vector<i16> TestTone(i32 frames, i16 channels, i32 rate, f64 hertz) {
  std::vector<i16> sound;
  for (i32 frame = 0; frame < frames; ++frame)
    for (i32 channel = 0; channel < channels; ++channel) {
      // Each channel sounds an octave above the one before: at 440 hertz the second has 880. The
      // samples of a frame lie side by side, at up to half of full scale.
      const f64 turns = std::ldexp(hertz, channel) * frame / rate;
      sound.push_back(
          static_cast<i16>(std::lround(16384 * std::sin(2 * std::numbers::pi * turns))));
    }
  return sound;
}

Track AddSoundTrack(Movie movie, std::span<const i16> sound, i16 channels, i32 rate) {
  // The media's scale is the rate and a frame lasts 1, so its time counts frames: 8000 of them at
  // rate 8000 are one second.
  const auto frames = static_cast<u32>(sound.size() / channels);
  return AddTrackOf(movie, 'soun', rate, TestSoundDescription('sowt', channels, 16, rate),
                    {{BytesOf(sound.data(), sound.size()), 1, frames}});
}

Track AddTrackOf(Movie movie, FourCC type, i32 timeScale, std::span<const u8> description,
                 const std::vector<TestSamples>& samples, i16 shownWidth) {
  const auto image =
      type == 'vide' ? RecordOfDescription<ImageFormatDesc>(description) : ImageFormatDesc{};
  // The shown width changes the track's size alone; the description keeps the real one. Without
  // it, media other than 'vide' get size 0 and take no room in the box.
  const i16 width = shownWidth != 0 ? shownWidth : image.width;
  const Track track =
      HostMovieAddTrack(movie, width << 16, image.height << 16, type == 'soun' ? kFullVolume : 0);
  const Media media = HostTrackCreateMedia(track, type, timeScale, nullptr, 0);
  Require(HostMediaEditsOpen(media), "a new track");
  const OwnedHandle handle = NewHandle(description);
  for (const auto& [bytes, duration, count, flags] : samples)
    Require(HostMediaAddSampleData(media, bytes.data(), static_cast<u32>(bytes.size()), duration, 0,
                                   handle.Get(), count, flags, nullptr),
            "adding samples");
  HostMediaEditsClose(media);
  Require(HostTrackInsertMedia(track, 0, 0, HostMediaGetDuration64(media), kNormalRate),
          "placing samples");
  return track;
}

std::vector<u8> CountingBytes(u8 first, std::size_t count) {
  std::vector<u8> bytes(count);
  // After 255 the count goes on from 0.
  std::iota(bytes.begin(), bytes.end(), first);
  return bytes;
}

std::vector<u8> TestImageDescription(FourCC codec, i16 width, i16 height, i16 depth) {
  const ImageFormatDesc description = PlainImageDescription(codec, width, height, depth);
  return BytesOf(&description);
}

std::vector<u8> TestSoundDescription(FourCC format, i16 channels, i16 bits, i32 rate) {
  SoundFormatDesc description{};
  description.size = sizeof description;
  description.format = format;
  description.channels = channels;
  description.sampleSize = bits;
  // A 16.16 number without sign: 48000 << 16 is past the limit of i32, so the cast comes before
  // the shift.
  description.sampleRate = static_cast<u32>(rate) << 16;
  return BytesOf(&description);
}

std::vector<TestSamples> SamplesOf(Track track, i32 together) {
  const Media media = HostTrackMedia(track);
  const OwnedHandle data(HostHandleNewA(0));
  std::vector<TestSamples> all;
  // One read may give several samples, so the time moves on by all of them: 3 samples of 10 move
  // it by 30.
  for (i32 time = 0, duration, count; time < HostMediaGetDuration(media);
       time += duration * count) {
    u16 flags;
    Require(HostMediaGetSample(media, data.Get(), 0, nullptr, time, nullptr, &duration, nullptr,
                               nullptr, together, &count, &flags),
            "reading samples");
    all.push_back({ContentsOf(data), duration, static_cast<u32>(count), flags});
  }
  return all;
}

std::vector<u8> SampleDescriptionOf(Track track, i32 index) {
  const OwnedHandle description(HostHandleNewA(0));
  HostMediaGetSampleDescription(HostTrackMedia(track), index, description.Get());
  Require(HostMovieError(), "a sample description");
  return ContentsOf(description);
}

OwnedMovie SaveMovie(Movie movie, const std::filesystem::path& file) {
  OwnedMovie saved(HostMovieFlattenToDataRef(movie, 0, AliasOf(file).Get(), 'alis', 0, -1, 0));
  Require(HostMovieError(), "saving a movie");
  return saved;
}

OwnedMovie OpenMovieFile(const std::filesystem::path& file) {
  Movie movie;
  Require(HostMovieFromDataRef(&movie, kMovieActive, nullptr, AliasOf(file).Get(), 'alis'),
          "opening a movie");
  return OwnedMovie(movie);
}

OwnedMovie CopyOfMovie(Movie movie) {
  // The movie goes through its stored form in memory, so what that form leaves out is missing in
  // the copy.
  const OwnedHandle stored(HostHandleNewA(0));
  Require(HostMovieIntoHandle(movie, stored.Get()), "a movie into a handle");
  Movie copy;
  Require(HostMovieFromHandle(&copy, stored.Get(), kMovieActive, nullptr), "a movie from a handle");
  return OwnedMovie(copy);
}

OwnedHandle AliasOf(const std::filesystem::path& file) {
  FileSpec spec{};
  // A longer path is cut; the last byte stays the 0 it was set to, so the text still ends.
  PathText(file).copy(spec.path, sizeof spec.path - 1);
  OwnedHandle alias;
  Require(HostAliasFromSpec(&spec, alias.Out()), "an alias");
  return alias;
}

OwnedHandle ReferenceTo(Handle data) {
  // Holds the handle and not its contents, so the data has to outlive the use of the reference.
  const HandleDataRef reference{data};
  return NewHandle(BytesOf(&reference));
}
