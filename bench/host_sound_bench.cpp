/*
 * The same generated sound is copied with memcpy, read from a movie in several output formats, and
 * put through the rate converter alone. SoundFor supplies it in whole minutes before the timing,
 * and Count credits each pass with the bytes of that source sound. In this way a conversion to
 * mono, floats or another rate stays comparable with the copy, though its output differs in size.
 */
#include <benchmark/benchmark.h>

#include <cstring>

#include "codecs/audio/sounds_testing.h"
#include "host/audio_converters.h"
#include "standin/movies/movie_testing.h"
#include "standin/sound/chain/rate_change.h"
#include "standin/sound/stream_format.h"
#include "support/cpu.h"

// The stand-in's sound chain on 16-bit stereo sound at 48 kHz, in bytes of that sound a second,
// beside a copy of them. The argument is its minutes: one fits into a large cache, twenty do not.

namespace {

constexpr u32 kRate = 48000, kMinuteFrames = 60 * kRate, kPieceFrames = 4096;

std::vector<i16> SoundFor(const benchmark::State& state) {
  // Generated once and shared by all timings; longer sounds repeat it.
  static const std::vector<i16> minute = audio::LivelySound(kMinuteFrames, 2);
  std::vector<i16> sound;
  for (i64 i = 0; i < state.range(0); ++i) sound.insert(sound.end(), minute.begin(), minute.end());
  return sound;
}

void Count(benchmark::State& state) {
  // A minute is 2880000 frames of 4 bytes, or 11520000 bytes, whatever format is read.
  state.SetBytesProcessed(state.iterations() * state.range(0) * kMinuteFrames * 2 * sizeof(i16));
}

void HostSoundCopy(benchmark::State& state) {
  const std::vector<i16> sound = SoundFor(state);
  std::vector<i16> copy(sound.size());
  for (auto _ : state) {
    std::memcpy(copy.data(), sound.data(), sound.size() * sizeof(i16));
    benchmark::ClobberMemory();
  }
  Count(state);
}
BENCHMARK(HostSoundCopy)->Arg(1)->Arg(20);

void HostSoundRead(benchmark::State& state, StreamFormatRecord format) {
  const OwnedMovie movie = NewTestMovie();
  AddSoundTrack(movie.get(), SoundFor(state), 2, kRate);
  // The extra piece is needed because every read offers room for 4096 frames. The last read of a
  // minute at 48 kHz starts at frame 2879488, where only 512 are left, and the room it offers ends
  // at 2883584.
  std::vector<u8> read((state.range(0) * kMinuteFrames + kPieceFrames) * format.bytesPerFrame);
  for (auto _ : state) {
    MovieAudioReader reader;
    HostMovieAudioReaderOpen(movie.get(), 0, &reader);
    // Set before the first read, since the buffer and all offsets below are computed from this
    // format.
    HostMovieAudioReaderSetProperty(reader, 'xaud', 'asbd', sizeof format, &format);
    for (u32 done = 0, flags = 0; !(flags & kMovieAudioEnded);) {
      // Goes in as the room offered and comes back as the frames delivered. Only the latter
      // advance `done`, so a short read leaves no gap.
      u32 frames = kPieceFrames;
      SoundBufferList list{1,
                           {{format.channelsPerFrame, frames * format.bytesPerFrame,
                             &read[done * format.bytesPerFrame]}}};
      if (HostMovieAudioReaderRead(reader, &frames, &list, &flags) != kSuccess)
        return state.SkipWithError("the sound was not read");
      done += frames;
    }
    HostMovieAudioReaderClose(reader);
  }
  Count(state);
}
constexpr u32 kIntegers = StreamFormatRecord::kSigned, kFloats = StreamFormatRecord::kFloat;
BENCHMARK_CAPTURE(HostSoundRead, own_rate, PcmFormat(kRate, 2, 16, kIntegers))->Arg(1)->Arg(20);
BENCHMARK_CAPTURE(HostSoundRead, floats, PcmFormat(kRate, 2, 32, kFloats))->Arg(1);
BENCHMARK_CAPTURE(HostSoundRead, mono, PcmFormat(kRate, 1, 16, kIntegers))->Arg(1);
BENCHMARK_CAPTURE(HostSoundRead, 44100, PcmFormat(44100, 2, 16, kIntegers))->Arg(1);

// The kernels in both their forms: 16 bits in, the filter, 16 bits out.
void HostSoundRateChange(benchmark::State& state, Cpu level) {
  // Kept in a named variable so that it lasts until the function ends; a discarded temporary would
  // be gone before the loop.
  const auto limit = LimitCpu(level);
  const std::vector<u8> bytes = audio::BytesOf(SoundFor(state));
  std::vector<Sample> block(kBlockSamples);
  std::vector<u8> out(4 * kBlockSamples);
  RateChange change(kRate, 44100, 2);
  for (auto _ : state)
    for (std::size_t at = 0; at < bytes.size(); at += 2 * kBlockSamples) {
      // Each step takes 2 * kBlockSamples bytes, which is kBlockSamples samples of 16 bits. The
      // span runs on to the end of the sound, so the size of the block bounds the read.
      ReadSamples(kNative16, std::span(bytes).subspan(at), block);
      change.Change(block, [&](std::span<const Sample> samples) {
        WriteSamples(kNative16, samples, out);
        return kSuccess;
      });
    }
  Count(state);
}
BENCHMARK_CAPTURE(HostSoundRateChange, avx2, Cpu::kAvx2)->Arg(1);
BENCHMARK_CAPTURE(HostSoundRateChange, plain, Cpu::kPlain)->Arg(1);

}  // namespace
