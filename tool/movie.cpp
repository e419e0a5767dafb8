/*
 * Builds a movie file from PPM pictures, a WAVE file or both, with a timecode track on request.
 * The arguments are read into a Request and checked before the output is begun; then tracks are
 * added to a NewMovieFile, and Finish completes it. A failure to read returns its exit code at
 * once, while a failure to write stays in the file object and is told at the end. Pictures,
 * timecode and sound are added in this order, except that a single picture without rate or
 * timecode follows its sound, whose length it needs.
 */
#include <charconv>
#include <cmath>
#include <numeric>
#include <string_view>

#include "host/handle_bytes.h"
#include "os/files.h"
#include "tool/arguments.h"
#include "tool/commands.h"
#include "tool/files.h"
#include "tool/movie_files.h"
#include "tool/new_movie_file.h"
#include "tool/reasons.h"
#include "tool/timecode_track.h"
#include "tool/wave_header.h"

namespace {

// A picture lasts duration units of 1/timeScale seconds, so 2997 and 100 are 29.97 pictures a
// second.
struct FrameRate {
  i32 timeScale, duration;
};

struct Request {
  std::vector<const char*> pictures;
  const char* sound = nullptr;
  std::optional<FrameRate> rate;
  std::optional<FirstLabel> timecode;
};

// Exact to three decimals, in a time scale of at least 600.
std::optional<FrameRate> ReadFrameRate(std::string_view text) {
  f64 rate = 0;
  const auto [stop, error] = std::from_chars(text.data(), text.data() + text.size(), rate);
  // Text left over after the number is refused, as in "25x". The range test is written as a
  // negation so that NaN fails it too.
  if (stop != text.data() + text.size() || !(rate >= 0.001 && rate <= 1000)) return std::nullopt;
  // For 29.97 this is 29970, with 10 in common with 1000, so the scale is 2997 and the duration
  // 100. For 7 the scale would be 7; the factor, rounded up to 86, makes it 602 with a duration of
  // 86.
  const auto thousandths = static_cast<i32>(std::lround(rate * 1000));
  const i32 common = std::gcd(thousandths, 1000), scale = thousandths / common;
  const i32 factor = (600 + scale - 1) / scale;
  return FrameRate{scale * factor, 1000 / common * factor};
}

constexpr Option<Request> kOptions[] = {
    {"--fps", "a number from 0.001 to 1000",
     [](const char* value, Request& request) {
       return (request.rate = ReadFrameRate(value)).has_value();
     }},
    {"--sound", "one WAVE file",
     [](const char* value, Request& request) { return !std::exchange(request.sound, value); }},
    {"--timecode", "a label as 10:00:00:00, or with ';' before the frames",
     [](const char* value, Request& request) {
       return (request.timecode = ReadLabel(value)).has_value();
     }},
};

// Drops the first of the four bytes of each pixel, which is alpha, and keeps the order of the
// other three.
std::vector<u8> RgbOf(const Picture& picture) {
  std::vector<u8> rgb(picture.argb.size() / 4 * 3);
  for (std::size_t pixel = 0; pixel < rgb.size() / 3; ++pixel)
    std::copy_n(&picture.argb[4 * pixel + 1], 3, &rgb[3 * pixel]);
  return rgb;
}

// These two answer the exit code of a failure to read; one to write stays with the file.

int AddPictures(std::span<const char* const> names, FrameRate rate, NewMovieFile& file) {
  Media media = nullptr;
  ImageFormatDesc format{};
  for (const char* name : names) {
    // Ends with 0 although writing failed, because MakeMovie tells of that error after Finish.
    if (file.Error() != kSuccess) break;
    const std::optional<Picture> picture = ReadPpmFile(name);
    if (!picture) return 1;
    // The first picture decides the format and the size of the track, which waits until that
    // picture could be read. Without names no track is added.
    if (!media) {
      format = PlainImageDescription('raw ', picture->width, picture->height, 24);
      media = file.AddTrack('vide', rate.timeScale, format.width, format.height);
    }
    if (picture->width != format.width || picture->height != format.height)
      return Fail(name, "has another size than the first picture");
    const OwnedHandle description = NewHandle({reinterpret_cast<u8*>(&format), sizeof format});
    file.AddSamples(media, description.Get(), RgbOf(*picture), rate.duration, 1);
  }
  return 0;
}

int AddSound(const char* name, NewMovieFile& file) {
  const InputFile input = OpenInput(name);
  if (!input) return 1;
  const std::optional<WaveHeader> header = ReadWaveHeader(input.get());
  OwnedHandle description;
  if (!header || HostSoundDescriptionFromFormat(&header->format, nullptr, 0, nullptr, 0, 'mvlo',
                                                description.Out()) != kSuccess)
    return FailToRead(name, "is not a WAVE file of linear PCM");

  const Media media = file.AddTrack('soun', static_cast<i32>(header->format.sampleRate));
  const u32 frameBytes = header->format.bytesPerFrame;
  // A whole number of frames, so that a full read splits none: frames of 6 bytes give 1048572
  // bytes rather than 1048576.
  std::vector<u8> buffer(0x100000 / frameBytes * frameBytes);
  u64 left = header->bytes ? *header->bytes : UINT64_MAX;
  bool ended = false;
  while (left > 0 && !ended && file.Error() == kSuccess) {
    const std::size_t wanted = std::min<u64>(left, buffer.size());
    const std::size_t count = std::fread(buffer.data(), 1, wanted, input.get());
    ended = count < wanted;
    left -= count;
    // Bytes at the end that do not fill a frame are left out: 10 bytes in frames of 4 add 2
    // frames.
    if (const u32 frames = static_cast<u32>(count) / frameBytes)
      file.AddSamples(media, description.Get(), std::span(buffer).first(frames * frameBytes), 1,
                      frames);
  }
  // Where the header gives no length, the end of the file is the end of the sound, unless reading
  // failed. Where it gives one, ending early means that sound is missing.
  const bool cut = ended && (header->bytes || std::ferror(input.get()));
  return cut ? FailToRead(name, "is cut short") : 0;
}

}  // namespace

int MakeMovie(int count, char** arguments) {
  Request request;
  const auto names = ReadArguments({arguments, arguments + count}, kOptions, request);
  if (!names || names->empty()) return 2;
  const char* const name = names->front();
  request.pictures.assign(names->begin() + 1, names->end());
  // Else a forgotten name would cost the first picture.
  if (!NamesMovie(name)) return 2;
  if (request.pictures.empty() && (request.rate || request.timecode)) {
    Fail(request.rate ? "--fps" : "--timecode", "means nothing without pictures");
    return 2;
  }
  if (request.pictures.empty() && !request.sound) return 2;
  FrameRate rate = request.rate.value_or(FrameRate{600, 24});
  const bool lastsAsSound =
      request.pictures.size() == 1 && request.sound && !request.rate && !request.timecode;

  // Has to come before the output is begun, so that no input is lost to it.
  if (request.sound && Overwrites(name, request.sound)) return 1;
  for (const char* picture : request.pictures)
    if (Overwrites(name, picture)) return 1;
  NewMovieFile file(name);
  if (lastsAsSound) {
    if (const int code = AddSound(request.sound, file)) return code;
    // The length is rounded up, so the picture does not end before the sound: 44101 frames at
    // 44100 Hz make 601 units of 1/600 s. A shorter sound leaves it the usual 24.
    rate.duration = std::max(rate.duration, file.LengthIn(rate.timeScale));
  }
  if (const int code = AddPictures(request.pictures, rate, file)) return code;
  if (request.timecode && !AddTimecodeTrack(file, *request.timecode, rate.timeScale, rate.duration,
                                            static_cast<i32>(request.pictures.size())))
    return Fail("--timecode", "there is no such label at this frame rate");
  if (request.sound && !lastsAsSound)
    if (const int code = AddSound(request.sound, file)) return code;
  file.Finish();
  if (file.Error() != kSuccess)
    return Fail(name, "cannot be written: " + ReasonOf(file.Error(), PathOf(name)));
  return PrintMovie(name);
}
