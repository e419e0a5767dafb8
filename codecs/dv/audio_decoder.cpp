#include "codecs/dv/audio_decoder.h"

#include <algorithm>
#include <array>

#include "codecs/dv/audio_codes.h"
#include "codecs/dv/audio_rates.h"
#include "support/byte_order.h"
#include "support/numbers.h"

namespace dv {
namespace {

constexpr int kBlockSampleBytes = 72;

// The source pack stands first in some of the audio blocks. One that names the other system is
// damaged; the next serves as well.
const u8* FindSourcePack(std::span<const u8> frame, System system) {
  for (int sequence = 0; sequence < 10; ++sequence)
    for (int block = 0; block < kAudioBlocks; ++block) {
      const u8* const pack = &frame[sequence * kSequenceBytes + AudioBlock(block) + kBlockIdBytes];
      const System named = pack[3] & kFiftyFields ? System::k625x50 : System::k525x60;
      if (pack[0] == kAudioSource && named == system) return pack;
    }
  return nullptr;
}

// One half of the frame holds the left channel, the other the right.
struct Linear16 {
  static constexpr int kBytes = 2;

  i16 last[2] = {};

  void Unpack(const u8* const (&halves)[2], i16* stereo) {
    for (int channel = 0; channel < 2; ++channel) {
      const i16 sample = LoadBig<i16>(halves[channel]);
      if (sample != kMissingSixteenBits) last[channel] = sample;
      stereo[channel] = last[channel];
    }
  }
};

// Each half may hold a stereo pair; both are mixed.
struct Nonlinear12 {
  static constexpr int kBytes = 3;

  int pairs = 2;
  int last[2][2] = {};

  void Unpack(const u8* const (&halves)[2], i16* stereo) {
    for (int half = 0; half < pairs; ++half) {
      const u8* const bytes = halves[half];
      const int codes[2] = {bytes[0] << 4 | bytes[2] >> 4, bytes[1] << 4 | (bytes[2] & 15)};
      for (int channel = 0; channel < 2; ++channel)
        if (codes[channel] != kMissingTwelveBits)
          last[half][channel] = SampleOfTwelveBits(codes[channel]);
    }
    for (int channel = 0; channel < 2; ++channel)
      stereo[channel] = Saturate<i16>(last[0][channel] + last[1][channel]);
  }
};

// Recorders that store one pair leave the bytes of the other set. As codes they would add -1 to
// every sample, which another recording rounds down to the next step.
bool HasSecondPair(std::span<const u8> frame, System system) {
  return std::ranges::any_of(AudioPlaces(system), [&](std::size_t place) {
    const auto samples = frame.subspan(place + frame.size() / 2, kBlockSampleBytes);
    return std::ranges::any_of(samples, [](u8 byte) { return byte != 0xFF; });
  });
}

// Answers how many of the samples there is room for in the audio blocks.
template <class Coding>
int Unpack(std::span<const u8> frame, System system, int samples, i16* stereo, Coding coding = {}) {
  constexpr int perBlock = kBlockSampleBytes / Coding::kBytes;
  const std::span<const u32> places = AudioPlaces(system);
  const int blocks = static_cast<int>(places.size());
  samples = std::min(samples, perBlock * blocks);
  for (int t = 0; t < samples; ++t) {
    const u8* const left = &frame[places[t % blocks] + Coding::kBytes * (t / blocks)];
    coding.Unpack({left, left + FrameBytes(system) / 2}, stereo + 2 * t);
  }
  return samples;
}

// Every sequence's header names the system, so that one damaged header does not matter. A blank
// one, as where a damaged disk left a hole, counts for the system of the frame before, if there is
// one. Looks at no more than the shorter frame.
System SystemOf(std::span<const u8> frame, std::optional<System> before) {
  int votes = 0;
  for (int sequence = 0; sequence < 10; ++sequence) {
    const u8* const header = &frame[sequence * kSequenceBytes];
    std::optional<System> named = before;
    if (header[0] != 0) named = header[kBlockIdBytes] >> 7 ? System::k625x50 : System::k525x60;
    if (named) votes += named == System::k625x50 ? 1 : -1;
  }
  return votes > 0 ? System::k625x50 : System::k525x60;
}

// Brings the sound of a frame to another rate, so that it lasts as long. Samples are made between
// two given ones, of which the first may be the last of the frame before. The place is that of the
// first sample to make, in parts of a given one, and becomes that of the next frame.
int ChangeRate(std::span<i16, 2 * kMostAudioSamples> stereo, int samples, int from, int to,
               std::array<i16, 2> last, int& place) {
  constexpr int kLongest = SamplesPerFrameAt(AudioRate::k32000, System::k625x50).minimum + 0x3F;
  static_assert(kLongest * 48 / 32 + 1 < kMostAudioSamples);
  std::array<i16, 2 + 2 * kMostAudioSamples> given;
  std::ranges::copy(stereo, std::ranges::copy(last, given.begin()).out);
  int changed = 0;
  for (; place < (samples - 1) * to; place += from, ++changed) {
    const int at = place + to;  // from the last one of the frame before
    for (int side = 0; side < 2; ++side) {
      const i16* const pair = &given[2 * (at / to) + side];
      stereo[2 * changed + side] =
          static_cast<i16>(pair[0] + i64{pair[2] - pair[0]} * (at % to) / to);
    }
  }
  place -= samples * to;
  return changed;
}

AudioRate NearestRate(u32 hertz) {
  if (hertz > (48000 + 44100) / 2) return AudioRate::k48000;
  return hertz > (44100 + 32000) / 2 ? AudioRate::k44100 : AudioRate::k32000;
}

}  // namespace

std::optional<DecodedAudio> DecodeAudio(std::span<const u8> data, u32 hertz,
                                        std::span<i16, 2 * kMostAudioSamples> stereo,
                                        const std::optional<DecodedAudio>& before) {
  if (data.size() < FrameBytes(System::k525x60)) return std::nullopt;
  const System system = SystemOf(data, before ? std::optional(before->system) : std::nullopt);
  const std::size_t frameBytes = FrameBytes(system);
  if (data.size() < frameBytes) return std::nullopt;
  const std::span<const u8> frame = data.first(frameBytes);

  const AudioRate wanted = NearestRate(hertz);
  const int nominal = SamplesPerFrameAt(wanted, system).nominal;
  std::ranges::fill(stereo, i16{0});
  const u8* const pack = FindSourcePack(frame, system);
  const std::size_t bytes = pack && (pack[3] & 0x1F) == 2 ? 2 * frameBytes : frameBytes;
  const int rateNumber = pack ? pack[4] >> 3 & 7 : -1;
  if (rateNumber < 0 || rateNumber > static_cast<int>(AudioRate::k32000))
    return DecodedAudio{nominal, nominal, bytes, system};

  const auto rate = static_cast<AudioRate>(rateNumber);
  const SamplesPerFrame perFrame = SamplesPerFrameAt(rate, system);
  int samples = perFrame.minimum + (pack[1] & 0x3F);
  const int quantisation = pack[4] & 7;
  if (quantisation == 0 || quantisation == 2)
    samples = Unpack<Linear16>(frame, system, samples, stereo.data());
  else if (quantisation == 1)
    samples = Unpack(frame, system, samples, stereo.data(),
                     Nonlinear12{.pairs = HasSecondPair(frame, system) ? 2 : 1});
  DecodedAudio decoded{samples, perFrame.nominal, bytes, system};
  decoded.last = {stereo[2 * samples - 2], stereo[2 * samples - 1]};
  // A movie that is to run at another speed may give its tape any rate, which is none to change to.
  if (rate == wanted || hertz != HertzOf(wanted)) return decoded;
  if (before) decoded.nextPlace = before->nextPlace;
  decoded.samples = ChangeRate(stereo, samples, HertzOf(rate), HertzOf(wanted),
                               before ? before->last : std::array<i16, 2>{}, decoded.nextPlace);
  decoded.nominal = nominal;
  return decoded;
}

}  // namespace dv
