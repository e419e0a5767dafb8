/*
 * One timing loop serves both operations: each gets the same generated frame and an output of
 * equal size, and reports bytes of the input per second, so the two rates compare directly.
 */
#include <benchmark/benchmark.h>

#include <algorithm>

#include "codecs/jpeg/field_exchange.h"
#include "codecs/jpeg/field_exchange_testing.h"

// Swapping the fields of a 1920 x 1080 Motion-JPEG frame, beside a copy of the same bytes.
namespace {

template <class Move>
void TimeFrames(benchmark::State& state, Move move) {
  const std::vector<u8> frame =
      FrameOfLevels(jpeg::StreamFormat::kMotionJpegA, 1920, 1080, 60, 180);
  std::vector<u8> output(frame.size());
  for (auto _ : state) {
    move(frame, output);
    // Together with the clobber below, this makes the output count as read, so the compiler cannot
    // drop the writes being timed.
    benchmark::DoNotOptimize(output.data());
    benchmark::ClobberMemory();
  }
  state.SetBytesProcessed(state.iterations() * std::ssize(frame));
}

void SwapFields(benchmark::State& state) {
  TimeFrames(state, [](std::span<const u8> frame, std::span<u8> output) {
    JoinFields(jpeg::ChooseFields(0x06, frame, {}, true).value(), output);
  });
}
BENCHMARK(SwapFields);

void CopyFields(benchmark::State& state) {
  TimeFrames(state, [](std::span<const u8> frame, std::span<u8> output) {
    std::ranges::copy(frame, output.begin());
  });
}
BENCHMARK(CopyFields);

}  // namespace
