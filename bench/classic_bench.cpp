#include <benchmark/benchmark.h>

#include <cmath>
#include <cstring>
#include <vector>

#include "codecs/classic/rpza_decoder.h"
#include "codecs/classic/rpza_encoder.h"

namespace {

constexpr int kWidth = 1280, kHeight = 720;

std::vector<u8> MakePicture() {
  std::vector<u8> pixels(kWidth * kHeight * 4);
  u32 noise = 1;
  for (int y = 0; y < kHeight; ++y) {
    for (int x = 0; x < kWidth; ++x) {
      noise = noise * 1664525 + 1013904223;
      u8* pixel = &pixels[(y * kWidth + x) * 4];
      pixel[1] = static_cast<u8>(128 + 100 * std::sin(x * 0.05) + (noise >> 28));
      pixel[2] = static_cast<u8>(128 + 100 * std::sin(y * 0.07 + x * 0.01) + (noise >> 24 & 15));
      pixel[3] = static_cast<u8>((x / 16 + y / 16) % 2 ? 200 : 60);
    }
  }
  return pixels;
}

void Copy(benchmark::State& state) {
  const std::vector<u8> picture = MakePicture();
  std::vector<u8> out(picture.size());
  for (auto _ : state) {
    std::memcpy(out.data(), picture.data(), picture.size());
    benchmark::ClobberMemory();
  }
  state.counters["Mpixel/s"] =
      benchmark::Counter(kWidth * kHeight / 1e6, benchmark::Counter::kIsIterationInvariantRate);
}
BENCHMARK(Copy);

void Encode32(benchmark::State& state) {
  const std::vector<u8> picture = MakePicture();
  std::vector<u8> out(picture.size());
  const rpza::Strip strip{{picture.data(), kWidth * 4}, {}, kWidth, kHeight};
  std::size_t size = 0;
  for (auto _ : state) {
    ByteWriter writer(out);
    benchmark::DoNotOptimize(rpza::EncodeBlocks32(
        strip, rpza::SpatialThresholds(static_cast<u32>(state.range(0))), 0, writer));
    size = writer.Position();
  }
  state.counters["bytes"] = static_cast<double>(size);
  state.counters["Mpixel/s"] =
      benchmark::Counter(kWidth * kHeight / 1e6, benchmark::Counter::kIsIterationInvariantRate);
}
BENCHMARK(Encode32)->Arg(512)->Arg(800);

void Decode(benchmark::State& state) {
  const std::vector<u8> picture = MakePicture();
  std::vector<u8> out(picture.size());
  const rpza::Strip strip{{picture.data(), kWidth * 4}, {}, kWidth, kHeight};
  ByteWriter writer(out);
  rpza::EncodeBlocks32(strip, rpza::SpatialThresholds(static_cast<u32>(state.range(2))), 0, writer);
  std::vector<u8> to(picture.size() * 4);
  const rpza::Decoder decode =
      rpza::FindDecoder(static_cast<FourCC>(state.range(0)), state.range(1) == 2);
  rpza::Destination dest{to.data(), static_cast<std::ptrdiff_t>(kWidth * 4 * state.range(1)),
                         kWidth, kHeight, nullptr};
  for (auto _ : state) {
    decode(writer.Written(), kWidth / 4, dest);
    benchmark::ClobberMemory();
  }
  state.counters["Mpixel/s"] =
      benchmark::Counter(kWidth * kHeight / 1e6, benchmark::Counter::kIsIterationInvariantRate);
}
BENCHMARK(Decode)->ArgsProduct({{16, 32, 'BGRA'}, {1, 2}, {512, 800}});

}  // namespace
