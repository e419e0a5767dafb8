/*
 * Measures how fast raw frames of 16, 24 and 32 bits are put into another pixel order, and how
 * fast the plain byte reversal runs on the same sizes. Input and output are buffers of one size
 * made before the loop, and the rate counts the frame's bytes once, not read and written.
 */
#include <benchmark/benchmark.h>

#include <cstring>
#include <vector>

#include "codecs/pixels/pixel_bytes.h"
#include "codecs/raw/raw_rgb_order.h"

// Raw pixel order of 1920 x 1080 frames beside a memory copy of the same frame.

namespace {

void RawOrderCopy(benchmark::State& state) {
  // The depth is multiplied in before the division: 24 bits give 6220800 bytes.
  const std::vector<u8> frame(1920 * 1080 * state.range(0) / 8);
  std::vector<u8> output(frame.size());
  for (auto _ : state) {
    std::memcpy(output.data(), frame.data(), frame.size());
    benchmark::ClobberMemory();
  }
  state.SetBytesProcessed(state.iterations() * frame.size());
}
BENCHMARK(RawOrderCopy)->ArgName("depth")->Arg(16)->Arg(24)->Arg(32);

void RawOrder(benchmark::State& state) {
  const raw::RawFrameLayout layout{1920, 1080, static_cast<i16>(state.range(0))};
  const std::vector<u8> frame(1920 * 1080 * state.range(0) / 8);
  std::vector<u8> output(frame.size());
  for (auto _ : state) {
    raw::TranscodeRgbuToRaw(frame, layout, output);
    benchmark::ClobberMemory();
  }
  state.SetBytesProcessed(state.iterations() * frame.size());
}
BENCHMARK(RawOrder)->ArgName("depth")->Arg(16)->Arg(24)->Arg(32);

void ReversePixelBytesPlain(benchmark::State& state) {
  const std::vector<u8> frame(1920 * 1080 * state.range(0) / 8);
  std::vector<u8> output(frame.size());
  for (auto _ : state) {
    // The function takes whole bytes a pixel: 2, 3 or 4.
    pixels::plain::ReversePixelBytes(frame, state.range(0) / 8, output);
    benchmark::ClobberMemory();
  }
  state.SetBytesProcessed(state.iterations() * frame.size());
}
BENCHMARK(ReversePixelBytesPlain)->ArgName("depth")->Arg(16)->Arg(24)->Arg(32);

}  // namespace
