/*
 * Each benchmark makes its sound before the timed loop and, where the host is involved, wraps it
 * in a movie, so only the export or conversion is timed. SoundFileExport hands the movie to an
 * exporter component. SoundFileHostAlone pulls pieces from a converter, which calls back into
 * Reading::Supply for the reader's floats. SoundFileLibsndfile writes floats prepared in advance.
 * All three remove the old output inside the loop and report their rate through Count, so their
 * figures compare directly.
 */
#include <benchmark/benchmark.h>
#include <sndfile.h>

#include <fstream>

#include "codecs/audio/sounds_testing.h"
#include "export/sound/buffer_list.h"
#include "export/sound/movie_sound.h"
#include "host/movie_exporter_calls.h"
#include "host/owned_instance.h"
#include "os/files.h"
#include "standin/movies/movie_testing.h"
#include "standin/sound/stream_format.h"
#include "support/temporary_folder.h"

// 16-bit stereo sound at 48 kHz into a WAVE file and into a resource, which grows in a handle,
// beside the host's reader and converter alone, the same with their output written, and libsndfile
// writing it from floats. The argument is minutes.

namespace {

constexpr u32 kRate = 48000, kMinuteFrames = 60 * kRate, kPieceFrames = 4096;

std::vector<i16> SoundFor(benchmark::State& state) {
  return audio::LivelySound(static_cast<u32>(state.range(0)) * kMinuteFrames, 2);
}

OwnedMovie MovieFor(benchmark::State& state) {
  OwnedMovie movie = NewTestMovie();
  AddSoundTrack(movie.get(), SoundFor(state), 2, kRate);
  return movie;
}

// Call this after the loop, when iterations() holds the number that ran. One minute counts as
// 2,880,000 frames * 2 channels * 2 bytes = 11,520,000 bytes, whatever size the file has.
void Count(benchmark::State& state) {
  state.SetBytesProcessed(state.iterations() * state.range(0) * kMinuteFrames * 2 * sizeof(i16));
}

void SoundFileExport(benchmark::State& state, FourCC fileType) {
  const OwnedMovie movie = MovieFor(state);
  const TemporaryFolder folder;
  const OwnedHandle alias = AliasOf(folder / "out");
  const OwnedInstance exporter(HostComponentOpenDefault('spit', fileType));
  for (auto _ : state) {
    std::filesystem::remove(folder / "out");
    if (CallMovieExporterToDataRef(exporter.Get(), alias.Get(), 'alis', movie.get(), nullptr, 0,
                                   INT32_MAX) != kSuccess)
      return state.SkipWithError("the file was not written");
  }
  Count(state);
}
BENCHMARK_CAPTURE(SoundFileExport, wave, 'WAVE')->Arg(1)->Arg(4);
BENCHMARK_CAPTURE(SoundFileExport, resource, 'sfil')->Arg(1)->Arg(4);

// The state behind the converter's input callback. It has to outlive each pull, because the
// converter reads the floats in buffers after Supply has returned.
struct Reading {
  exporting::OwnedAudioReader reader;
  StreamFormatRecord floats{};
  exporting::BufferList buffers;

  static AudioStatus Supply(AudioConverter, u32* frames, SoundBufferList* list, PacketDescription**,
                            void* refCon) {
    Reading& reading = *static_cast<Reading*>(refCon);
    *frames = kPieceFrames;
    // The request is set to a full piece whatever the converter asked for: 4096 frames at 4 bytes
    // a sample make 16,384 bytes.
    exporting::PointAtBuffers(*list, *reading.buffers.Prepare(reading.floats, *frames * 4));
    // The same count pointer goes on to the reader, so what the reader writes there is what the
    // converter sees.
    return HostMovieAudioReaderRead(reading.reader.Get(), frames, list, nullptr);
  }
};

void SoundFileHostAlone(benchmark::State& state, bool writes) {
  const OwnedMovie movie = MovieFor(state);
  const TemporaryFolder folder;
  const StreamFormatRecord output = PcmFormat(kRate, 2, 16, StreamFormatRecord::kSigned);
  exporting::BufferList buffers;
  for (auto _ : state) {
    std::filesystem::remove(folder / "out");
    std::ofstream file(folder / "out", std::ios::binary);
    // A new reader for each iteration starts again at the beginning of the sound; opening it and
    // the converter is part of the time.
    Reading reading;
    exporting::OpenAudioReader(movie.get(), nullptr, reading.reader);
    exporting::GetReaderFormat(reading.reader.Get(), reading.floats);
    Owned<AudioConverter, HostAudioConverterClose> converter;
    HostAudioConverterOpen(&reading.floats, &output, converter.Out());
    // The pull writes back how many frames it made, and a short piece ends the loop. One minute
    // gives 703 pieces of 4096 frames and a last one of 512.
    for (u32 frames = kPieceFrames; frames == kPieceFrames;) {
      if (HostAudioConverterPull(converter.Get(), Reading::Supply, &reading, &frames,
                                 buffers.Prepare(output, frames * output.bytesPerFrame), nullptr))
        return state.SkipWithError("the sound was not read");
      const std::span<const u8> bytes = buffers.FirstBuffer();
      if (writes) file.write(reinterpret_cast<const char*>(bytes.data()), std::ssize(bytes));
    }
  }
  Count(state);
}
BENCHMARK_CAPTURE(SoundFileHostAlone, pulled, false)->Arg(1);
BENCHMARK_CAPTURE(SoundFileHostAlone, written, true)->Arg(1);

void SoundFileLibsndfile(benchmark::State& state) {
  std::vector<f32> floats;
  // Dividing by 32768 maps -32768 to -1.0 and keeps 32767 just below 1.0, the range libsndfile
  // expects of floats.
  for (const i16 sample : SoundFor(state)) floats.push_back(sample / 32768.0f);
  const TemporaryFolder folder;
  for (auto _ : state) {
    std::filesystem::remove(folder / "out");
    SF_INFO info{0, kRate, 2, SF_FORMAT_WAV | SF_FORMAT_PCM_16, 0, 0};
    SNDFILE* const file = sf_open(PathText(folder / "out").c_str(), SFM_WRITE, &info);
    // The count is in samples, not frames, so the size of the whole vector is right for stereo.
    sf_write_float(file, floats.data(), std::ssize(floats));
    sf_close(file);
  }
  Count(state);
}
BENCHMARK(SoundFileLibsndfile)->Arg(1);

}  // namespace
