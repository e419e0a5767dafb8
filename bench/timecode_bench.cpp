#include <benchmark/benchmark.h>

#include "media/timecode/labels.h"

// A frame number to its label and back, beside one division of 64 bits for each way.

namespace {

void TimecodeYardstick(benchmark::State& state) {
  u64 number = 1'000'000'000'000, divisor = 17982;
  for (auto _ : state) {
    benchmark::DoNotOptimize(divisor);
    benchmark::DoNotOptimize(++number / divisor);
    benchmark::DoNotOptimize(++number / divisor);
  }
}
BENCHMARK(TimecodeYardstick);

void TimecodeThereAndBack(benchmark::State& state) {
  const timecode::Counting counting{30, state.range(0) != 0};
  i64 frame = 0;
  for (auto _ : state) benchmark::DoNotOptimize(FrameOf(LabelOf(frame++, counting), counting));
}
BENCHMARK(TimecodeThereAndBack)->ArgName("dropFrame")->Arg(0)->Arg(1);

}  // namespace
