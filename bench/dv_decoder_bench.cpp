/*
 * Times this decoder and libdv on frames that libdv encoded, for pictures and for sound, and the
 * two forms of the inverse DCT on a single block. Frame and FrameWithSound prepare the input
 * before the loop, and the decoders are constructed there too, so their set-up is not measured.
 * The picture and sound benchmarks report frames a second through CountFrames, while the DCT ones
 * show just the time of a pass.
 */
#include <benchmark/benchmark.h>

#include "codecs/dv/audio_decoder.h"
#include "codecs/dv/decoder/decoder.h"
#include "codecs/dv/decoder/inverse_dct.h"
#include "codecs/dv/libdv_testing.h"

// DV frames decoded in a second, beside libdv on the same frames, which it encoded; grain fills
// them with codes.
namespace {

using dv::Decoder;
using dv::PictureSize;
using dv::PixelFormat;

constexpr dv::Variant kVariant{dv::System::k525x60, dv::Sampling::k411};

void CountFrames(benchmark::State& state) {
  // One frame a pass; the flag multiplies by the number of passes and divides by the time.
  state.counters["frames/s"] = benchmark::Counter(1, benchmark::Counter::kIsIterationInvariantRate);
}

std::vector<u8> Frame(int grain) {
  dv::LibdvEncoder encoder(kVariant.system);
  const std::span<const u8> frame = encoder.Encode(dv::TestPicture(kVariant.system, grain));
  // Copies the bytes out, because the span owns nothing and the encoder ends with this function.
  return {frame.begin(), frame.end()};
}

void DvDecode(benchmark::State& state, int grain, PixelFormat format, PictureSize size) {
  const std::vector<u8> frame = Frame(grain);
  const Decoder decoder(kVariant, format, size);
  // The decoder itself tells the size, which depends on the pixel format and on whether the
  // picture is halved.
  std::vector<u8> picture(decoder.LineBytes() * decoder.Height());
  for (auto _ : state) decoder.Decode(frame, {picture, decoder.LineBytes()});
  CountFrames(state);
}

void LibdvDecode(benchmark::State& state, int grain) {
  const std::vector<u8> frame = Frame(grain);
  dv::LibdvDecoder decoder;
  for (auto _ : state) decoder.Decode(frame);
  CountFrames(state);
}

// Each pair has the same grain, so its two rows decode identical frames.
BENCHMARK_CAPTURE(LibdvDecode, no grain, 0);
BENCHMARK_CAPTURE(DvDecode, no grain, 0, PixelFormat::k2vuy, PictureSize::kFull);
BENCHMARK_CAPTURE(LibdvDecode, grain, 10);
BENCHMARK_CAPTURE(DvDecode, grain, 10, PixelFormat::k2vuy, PictureSize::kFull);
BENCHMARK_CAPTURE(LibdvDecode, noise, 100);
BENCHMARK_CAPTURE(DvDecode, noise, 100, PixelFormat::k2vuy, PictureSize::kFull);

// These have no libdv row. Their grain is 10, so the DvDecode row named grain is the one to
// compare with: each differs from it in one argument, the pixel format or the size.
BENCHMARK_CAPTURE(DvDecode, r408, 10, PixelFormat::kR408, PictureSize::kFull);
BENCHMARK_CAPTURE(DvDecode, half size, 10, PixelFormat::k2vuy, PictureSize::kHalf);

void DvInverseDct(benchmark::State& state, void (*transform)(dv::DecodedBlock&, PictureSize)) {
  dv::DecodedBlock original{}, block;
  original.next = 64;
  // Spreads 64 different values over -128 to 127: 0 gives -128, 1 gives -91, and 7 gives 259 % 256
  // - 128 = -125.
  for (int i = 0; i < 64; ++i) original.values[i] = static_cast<i16>(i * 37 % 256 - 128);
  for (auto _ : state) {
    // The transform works in place, so each pass needs a fresh block; without the copy it would
    // transform its own last result. Both forms bear the same cost for it.
    block = original;
    transform(block, PictureSize::kFull);
    benchmark::DoNotOptimize(block);
  }
}
BENCHMARK_CAPTURE(DvInverseDct, plain, dv::PlainInverseDct);
BENCHMARK_CAPTURE(DvInverseDct, fast, dv::InverseDct);

std::vector<u8> FrameWithSound() {
  std::vector<u8> frame = Frame(0);
  // Constant channels with different values, at the greatest length that a frame can need.
  std::vector<i16> left(dv::kMostAudioSamples, 1), right(dv::kMostAudioSamples, 2);
  dv::LibdvEncoder(kVariant.system).EncodeAudio(left, right, 48000, frame);
  return frame;
}

void DvDecodeAudio(benchmark::State& state) {
  const std::vector<u8> frame = FrameWithSound();
  // Left and right together, hence twice the most samples of one channel.
  std::array<i16, 2 * dv::kMostAudioSamples> stereo;
  for (auto _ : state) {
    dv::DecodeAudio(frame, 48000, stereo);
    benchmark::DoNotOptimize(stereo);
  }
  CountFrames(state);
}

void LibdvDecodeAudio(benchmark::State& state) {
  const std::vector<u8> frame = FrameWithSound();
  dv::LibdvDecoder decoder;
  // Using the result keeps the compiler from dropping the call's work.
  for (auto _ : state) benchmark::DoNotOptimize(decoder.DecodeAudio(frame));
  CountFrames(state);
}

BENCHMARK(LibdvDecodeAudio);
BENCHMARK(DvDecodeAudio);

}  // namespace
