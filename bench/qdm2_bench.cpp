#include <benchmark/benchmark.h>

#include <functional>
#include <string>

#include "codecs/audio/qdm2/encoding_testing.h"
#include "codecs/audio/sound_file_testing.h"
#include "support/cpu.h"

// Seconds of sound that are encoded in a second, 44100 Hz mono at 24000 bits/s, beside libsndfile,
// which writes the same sound as Ogg Vorbis. Noise is the worst case: it is made of the most tones.

namespace {

using namespace audio::qdm2;

constexpr Settings kSettings{.channels = 1, .sampleRate = 44100, .bitRate = 24000};
constexpr int kSeconds = 10, kLength = kSeconds * kSettings.sampleRate;

void Time(const std::string& name, Sound (*makeSound)(), std::function<void(const Sound&)> encode) {
  benchmark::RegisterBenchmark(name.c_str(), [=](benchmark::State& state) {
    const Sound sound = makeSound();
    for (auto _ : state) encode(sound);
    state.counters["seconds"] =
        benchmark::Counter(kSeconds, benchmark::Counter::kIsIterationInvariantRate);
  })->Unit(benchmark::kMillisecond);
}

void Register(const std::string& name, Sound (*makeSound)()) {
  for (const auto& [tail, cpu] : {std::pair{"", Cpu::kAvx2}, {"/plain", Cpu::kPlain}})
    Time(name + tail, makeSound, [cpu = cpu](const Sound& sound) {
      const auto limit = LimitCpu(cpu);
      benchmark::DoNotOptimize(Encode(kSettings, sound));
    });
  Time(name + "/vorbis", makeSound, [](const Sound& sound) {
    audio::SoundFileInMemory().Write(sndfile::kOggFile | sndfile::kVorbis, 1, sound,
                                     kSettings.sampleRate);
  });
}

const bool registered = [] {
  Register("qdm2/chord", [] { return Sines(Chord(1), kSettings.sampleRate, kLength); });
  Register("qdm2/noise", [] { return WhiteNoise(8000, kLength); });
  return true;
}();

}  // namespace
