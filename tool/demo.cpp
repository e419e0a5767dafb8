/*
 * Exports a ten-second movie whose pictures and sound are computed while the exporter asks for
 * them. ExportDemo adds one data source for each Maker; the exporter then calls Answer for
 * settings and Fetch for samples, and Fetch lets the Maker fill its buffer. The Makers are shared
 * by address, so they must stay in place until RunExport is back. A finished movie is listed,
 * followed by a hint for a further export where the JPEG decompressor is registered.
 */
#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstring>
#include <numbers>
#include <vector>

#include "host/component_calls.h"
#include "host/handle_bytes.h"
#include "host/image_records.h"
#include "host/movie_exporter_calls.h"
#include "tool/commands.h"
#include "tool/export_run.h"
#include "tool/files.h"
#include "tool/registered.h"

// An export from data procedures: a ball that bounces before drifting colours, and a note at each
// bounce.

namespace {

constexpr i32 kSeconds = 10, kWidth = 1280, kHeight = 720, kFrameRate = 30, kSampleRate = 44100;
constexpr f64 kBouncesPerSecond = 2;

// Makes one sample at a time.
struct Maker {
  FourCC kind;
  // Units in a second for the times that Fetch gets: with 30 a unit is one picture, with 44100 one
  // pair of sound samples.
  i32 timeScale;
  OwnedHandle description;
  u32 (*make)(i32 time, std::vector<u8>& bytes);  // answers how long the sample lasts
  // The exporter gets a pointer into this buffer, and the next sample of the same track overwrites
  // it.
  std::vector<u8> bytes = {};
};

// Paints the background row by row and the ball's slice over it. The centre moves from x = 70 to
// 1210 over the ten seconds. The sine's absolute value is 0 at frames 0, 15 and 30, which puts the
// ball on the ground (y = 650) twice a second; at its highest it reaches y = 170.
u32 DrawFrame(i32 frame, std::vector<u8>& argb) {
  constexpr i32 kRadius = 70;
  const f64 seconds = static_cast<f64>(frame) / kFrameRate;
  const f64 height = std::abs(std::sin(seconds * kBouncesPerSecond * std::numbers::pi));
  const auto ballX = static_cast<i32>(kRadius + (kWidth - 2 * kRadius) * seconds / kSeconds);
  const auto ballY = static_cast<i32>(kHeight - kRadius - height * kHeight * 2 / 3);

  argb.resize(4 * kWidth * kHeight);
  u8* pixel = argb.data();
  for (i32 y = 0; y < kHeight; ++y) {
    u8* const row = pixel;
    for (i32 x = 0; x < kWidth; ++x, pixel += 4) {
      // Alpha, red, green, blue. Each stays within a byte: red swings between 0 and 128 and its
      // pattern moves 8 pixels a frame, green grows to 179, blue falls from 220 to 101.
      const u8 colour[] = {255, static_cast<u8>(std::abs(((x / 4 + 2 * frame) & 255) - 128)),
                           static_cast<u8>(y / 4), static_cast<u8>(220 - y / 6)};
      std::memcpy(pixel, colour, sizeof colour);
    }
    // Half the ball's width in this row, by Pythagoras. Rows that miss the ball give a negative
    // square, which becomes 0 and so an empty fill.
    const i32 square = kRadius * kRadius - (y - ballY) * (y - ballY);
    const auto half = static_cast<i32>(std::sqrt(std::max(square, 0)));
    std::fill(row + 4 * (ballX - half), row + 4 * (ballX + half), 250);
  }
  return 1;
}

// Makes a quarter of a second, 11025 pairs, so 40 calls fill the ten seconds exactly. A note lasts
// half a second and spans two calls; the seam does not show because everything follows from the
// absolute time.
u32 PlayNotes(i32 start, std::vector<u8>& bytes) {
  constexpr i32 kFrames = kSampleRate / 4, kSemitones[] = {0, 4, 7, 12, 7};
  bytes.resize(kFrames * 2 * sizeof(i16));
  for (i32 i = 0; i < kFrames; ++i) {
    const f64 seconds = static_cast<f64>(start + i) / kSampleRate;
    f64 note = 0;
    // The whole part is the number of the bounce, the rest its age. At 0.75 s the product is 1.5:
    // note 1, 0.25 s old, four semitones above 330 Hz, about 416 Hz.
    const f64 age = std::modf(seconds * kBouncesPerSecond, &note) / kBouncesPerSecond;
    const f64 hertz = 330 * std::exp2(kSemitones[static_cast<i32>(note) % 5] / 12.0);
    const f64 level = 12000 * std::exp(-9 * age) * std::sin(2 * std::numbers::pi * hertz * age);
    // The sound wanders from left to right along with the ball.
    const f64 right = seconds / kSeconds;
    const i16 frame[] = {static_cast<i16>(level * (1 - right)), static_cast<i16>(level * right)};
    std::memcpy(&bytes[i * sizeof frame], frame, sizeof frame);
  }
  return kFrames;
}

Status Answer(void*, i32, FourCC property, void* value) {
  if (property == 'ucfg')  // the exporter's settings count
    *static_cast<Bool8*>(value) = 1;
  else if (property == 'dura')
    *static_cast<TimeRecord*>(value) = {kSeconds, 1, nullptr};
  else
    return kBadParameter;
  return kSuccess;
}

Status Fetch(void* refCon, ExportDataRequest* request) {
  Maker& maker = *static_cast<Maker*>(refCon);
  // In the maker's own units the end is 300 for the pictures and 441000 for the sound.
  if (request->requestedTime >= kSeconds * maker.timeScale) return kEndOfData;
  request->actualTime = request->requestedTime;
  request->sampleCount = maker.make(request->requestedTime, maker.bytes);
  request->sampleDuration = 1;
  request->data = maker.bytes.data();
  request->dataSize = static_cast<u32>(maker.bytes.size());
  request->description = maker.description.Get();
  request->descriptionType = maker.kind;
  request->descriptionSeed = 1;
  return kSuccess;
}

template <class Description>
OwnedHandle HandleOf(const Description& description) {
  return NewHandle({reinterpret_cast<const u8*>(&description), sizeof description});
}

}  // namespace

int ExportDemo(int count, char** arguments) {
  if (count != 1 || !NamesMovie(arguments[0])) return 2;
  const SoundFormatDesc sound{sizeof sound,          'sowt', 0, 0, 0, 0, 0, 0, 2, 16, 0, 0,
                              u32{kSampleRate} << 16};
  Maker makers[] = {
      {'vide', kFrameRate, HandleOf(PlainImageDescription('raw ', kWidth, kHeight, 32)), DrawFrame},
      {'soun', kSampleRate, HandleOf(sound), PlayNotes},
  };

  const CodecChoice choice{.video = 'jpeg',
                           .quality = 768,
                           .sound = 'ima4',
                           .sampleRate = sound.sampleRate,
                           .channels = 2};
  const int code = RunExport(arguments[0], choice, [&](Instance exporter, Handle alias) {
    const Bool8 headerInFront = 1;
    CallComponentSetProperty(exporter, 'spit', 'fppp', sizeof headerInFront, &headerInFront);
    // By reference, since the address goes to Fetch, which is called long after this loop.
    for (Maker& maker : makers) {
      i32 trackId = 0;
      CallMovieExporterAddDataSource(exporter, maker.kind, maker.timeScale, &trackId, Answer, Fetch,
                                     &maker);
    }
    return CallMovieExporterFromDataSources(exporter, alias, 'alis');
  });
  if (code != 0 || PrintMovie(arguments[0]) != 0) return 1;
  if (IsRegistered('imdc', choice.video))  // not on every system
    std::printf(
        "\nFor a movie of your own, or for this one again (without ./run, `lumetra` itself):\n"
        "  ./run export %s again.mov --video cvid --quality 768 --sound twos\n",
        arguments[0]);
  return 0;
}
