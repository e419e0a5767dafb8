#include <benchmark/benchmark.h>

#include <cstring>
#include <string>
#include <vector>

#include "codecs/audio/wide_pcm.h"

namespace {

using audio::WideForm;

constexpr std::size_t kSamples = 60 * 48000 * 2;  // a minute in stereo

void Rate(benchmark::State& state) {
  state.counters["samples"] = benchmark::Counter(static_cast<f64>(state.iterations() * kSamples),
                                                 benchmark::Counter::kIsRate);
}

void Copy(benchmark::State& state, u32 bytesPerSample) {
  std::vector<u8> from(kSamples * bytesPerSample, 1), to(from.size());
  for (auto _ : state) {
    std::memcpy(to.data(), from.data(), from.size());
    benchmark::ClobberMemory();
  }
  Rate(state);
}

void Widen(benchmark::State& state, WideForm form, std::endian order, u32 bits, Vectors vectors) {
  std::vector<u8> pcm(kSamples * bits / 8, 1), wide(kSamples * BytesPerSample(form));
  for (auto _ : state) {
    audio::WidenPcm(pcm, bits, form, order, wide, vectors);
    benchmark::ClobberMemory();
  }
  Rate(state);
}

void Narrow(benchmark::State& state, WideForm form, std::endian order, u32 bits, Vectors vectors) {
  std::vector<u8> pcm(kSamples * bits / 8), wide(kSamples * BytesPerSample(form), 1);
  for (auto _ : state) {
    audio::NarrowPcm(wide, form, order, {}, bits, pcm, vectors);
    benchmark::ClobberMemory();
  }
  Rate(state);
}

const bool registered = [] {
  const struct {
    const char* name;
    WideForm form;
  } forms[] = {{"fl32", WideForm::kFloat32},
               {"fl64", WideForm::kFloat64},
               {"in24", WideForm::kInteger24},
               {"in32", WideForm::kInteger32}};
  for (const auto& [name, form] : forms) {
    const std::string wide = name;
    benchmark::RegisterBenchmark(("copy/" + wide).c_str(), Copy, BytesPerSample(form));
    for (const auto& [label, order] :
         {std::pair{"big", std::endian::big}, std::pair{"little", std::endian::little}})
      for (const u32 bits : {16u, 8u})
        for (const auto& [kernel, vectors] :
             {std::pair{"", Vectors::kAvx2}, std::pair{"/plain", Vectors::kPlain}}) {
          const std::string tail = "/" + wide + "/" + label + "/" + std::to_string(bits) + kernel;
          benchmark::RegisterBenchmark(("widen" + tail).c_str(), Widen, form, order, bits, vectors);
          benchmark::RegisterBenchmark(("narrow" + tail).c_str(), Narrow, form, order, bits,
                                       vectors);
        }
  }
  return true;
}();

}  // namespace
