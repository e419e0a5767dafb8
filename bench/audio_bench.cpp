/*
 * Registers, during static initialisation, a benchmark for each conversion to and from 16-bit PCM,
 * all fed from the one sound that Sound() builds at its first call. RegisterPcm and RegisterCoders
 * hand closures to Time, which wraps them in the measuring loop. Those closures run after the
 * registering functions have returned, so they work on function statics, shared objects or
 * captured copies. Each pass counts as kSamples samples whatever the number of channels, which
 * keeps the rates comparable.
 */
#include <benchmark/benchmark.h>

#include <cstring>
#include <functional>
#include <memory>
#include <string>

#include "codecs/audio/g711.h"
#include "codecs/audio/ima_adpcm.h"
#include "codecs/audio/ms_adpcm.h"
#include "codecs/audio/sound_file_testing.h"
#include "codecs/audio/sounds_testing.h"
#include "codecs/audio/wide_pcm.h"
#include "support/cpu.h"

// Each converter on a minute of stereo sound, in samples a second. PCM stands beside a copy of the
// wide form's bytes, the others beside libsndfile, which converts the same sound to and from
// memory.

namespace {

using audio::SoundFileInMemory, audio::WideForm;
using Bytes = std::vector<u8>;

// Both channels together: 2,880,000 frames, or 5,760,000 samples, which are 11,520,000 bytes of
// 16-bit PCM.
constexpr std::size_t kSamples = 60 * 48000 * 2;

const std::vector<i16>& Sound() {
  static const std::vector<i16> sound = audio::LivelySound(kSamples / 2, 2);
  return sound;
}

void Time(const std::string& name, std::function<void()> convert) {
  benchmark::RegisterBenchmark(name.c_str(), [convert](benchmark::State& state) {
    for (auto _ : state) {
      convert();
      benchmark::ClobberMemory();
    }
    // kIsRate divides the total by the measured time: ten passes in one second show as 57,600,000
    // samples a second.
    state.counters["samples"] = benchmark::Counter(static_cast<f64>(state.iterations()) * kSamples,
                                                   benchmark::Counter::kIsRate);
  });
}

// Every converter with vectors in its two forms.
void TimeBoth(const std::string& name, const std::function<void()>& convert) {
  Time(name, convert);
  Time(name + "/plain", [convert] {
    // The limit has a name so that it lasts until convert() has returned; an unnamed temporary
    // would be gone before the conversion began.
    const auto limit = LimitCpu(Cpu::kPlain);
    convert();
  });
}

void RegisterPcm() {
  static const Bytes pcm = audio::BytesOf(Sound());
  // Eight bytes a sample are enough for fl64, the widest form. The others use the front of the
  // same buffer: in24 takes 17,280,000 of its 46,080,000 bytes.
  static Bytes out(pcm.size()), wide(kSamples * 8), copy(wide.size());
  const struct {
    const char* name;
    WideForm form;
  } forms[] = {{"fl32", WideForm::kFloat32},
               {"fl64", WideForm::kFloat64},
               {"in24", WideForm::kInteger24},
               {"in32", WideForm::kInteger32}};
  for (const auto& [name, form] : forms) {
    const std::span<u8> room = std::span(wide).first(kSamples * BytesPerSample(form));
    Time(std::string("pcm/copy/") + name,
         [room] { std::memcpy(copy.data(), room.data(), room.size()); });
    TimeBoth(std::string("pcm/to/") + name,
             [room, form] { audio::WidenPcm(pcm, 16, form, std::endian::big, room); });
    // This reads what the pcm/to benchmarks of the same form left in room, so it has to be
    // registered after them. Run alone through a filter, it converts the zeros that wide starts
    // with.
    TimeBoth(std::string("pcm/from/") + name,
             [room, form] { audio::NarrowPcm(room, form, std::endian::big, {}, 16, out); });
  }
}

void RegisterFile(const std::string& name, int format, int channels, bool reads) {
  // std::function needs a closure that can be copied, and the file must live as long as the
  // benchmark, hence shared ownership.
  const auto file = std::make_shared<SoundFileInMemory>();
  // This write, outside the measurement, gives a reading benchmark its input; a writing one
  // repeats it in each pass.
  file->Write(format, channels, Sound());
  Time(name + "/libsndfile", [=] {
    static std::vector<i16> samples(kSamples);
    if (reads)
      file->ReadInto(samples);
    else
      file->Write(format, channels, Sound());
  });
}

void RegisterCoders() {
  static const Bytes pcm = audio::BytesOf(Sound());
  static Bytes out(pcm.size());
  TimeBoth("alaw/encode", [] { audio::EncodeALaw(pcm, out); });
  RegisterFile("alaw/encode", sndfile::kRawFile | sndfile::kALaw, 2, false);
  TimeBoth("ulaw/encode", [] { audio::EncodeMuLaw(pcm, out); });
  RegisterFile("ulaw/encode", sndfile::kRawFile | sndfile::kMuLaw, 2, false);

  for (const int channels : {1, 2}) {
    const std::string tail = channels == 1 ? "/mono" : "/stereo";
    Time("ima/encode" + tail, [channels] {
      // Declared inside the closure, so that one pass hands no state to the next. Mono passes one
      // element on, stereo both.
      audio::ImaChannel states[2];
      audio::EncodeIma4(pcm, std::span(states).first(channels), out);
    });
    RegisterFile("ima/encode" + tail, sndfile::kAiffFile | sndfile::kImaAdpcm, channels, false);

    SoundFileInMemory file;
    // libsndfile makes the blocks for the decoder, and the format part of the same file tells
    // their layout.
    file.Write(sndfile::kWaveFile | sndfile::kImaAdpcm, channels, Sound());
    audio::WaveParts wave = audio::PartsOf(file.Bytes());
    audio::BlockLayout layout{};
    audio::ReadWaveImaFormat(wave.format, layout);
    Time("ima/decode" + tail, [=] { audio::DecodeWaveIma(layout, wave.data, 16, out); });
    RegisterFile("ima/decode" + tail, sndfile::kWaveFile | sndfile::kImaAdpcm, channels, true);

    file.Write(sndfile::kWaveFile | sndfile::kMsAdpcm, channels, Sound());
    wave = audio::PartsOf(file.Bytes());
    audio::MsAdpcmFormat format{};
    audio::ReadMsAdpcmFormat(wave.format, format);
    Time("ms-adpcm/decode" + tail, [=] { audio::DecodeMsAdpcm(format, wave.data, 16, out); });
    RegisterFile("ms-adpcm/decode" + tail, sndfile::kWaveFile | sndfile::kMsAdpcm, channels, true);
  }
}

// The comma operator runs the two in this order and then yields true, so initialising this
// constant is what registers everything.
const bool registered = (RegisterPcm(), RegisterCoders(), true);

}  // namespace
