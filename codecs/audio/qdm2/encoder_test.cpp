/*
 * Tests the encoder from outside, mostly by what a separate decoder makes of its packets. Some
 * tests hold exact bytes or checksums, some look into parsed packets, and others decode the
 * packets and measure the result against the sound. The decoder is always made from the encoder's
 * own settings, which give it the packet size. Measurements of steady sound leave out the frames
 * at both ends, so such sounds must last longer than those edges.
 */
#include <gtest/gtest.h>
#include <zlib.h>

#include <cmath>
#include <complex>
#include <numbers>
#include <numeric>
#include <random>

#include "codecs/audio/qdm2/encoding_testing.h"
#include "codecs/audio/qdm2/reference_decoder_testing.h"
#include "codecs/audio/sounds_testing.h"
#include "support/cpu.h"
#include "support/same_bytes_testing.h"

namespace audio::qdm2 {
namespace {

using reference::qdm2::Decoder, reference::qdm2::Packet;
using Samples = std::vector<f64>;

constexpr int kEdgeFrames = 3;  // in which a sound begins and ends

Settings Mono(int sampleRate, int bitRate) { return {1, 1, sampleRate, bitRate}; }
Decoder DecoderFor(const Settings& s) { return Decoder(s.channels, s.sampleRate, s.bitRate); }

std::vector<Packet> Parsed(const Settings& settings, const Sound& sound) {
  const Decoder decoder = DecoderFor(settings);
  const std::vector<u8> bytes = Encode(settings, sound);
  // Packets carry no separator, so the bytes are cut by the size that the decoder expects.
  std::vector<Packet> packets;
  for (std::size_t at = 0; at < bytes.size(); at += decoder.PacketSize())
    packets.push_back(decoder.Parse(std::span(bytes).subspan(at, decoder.PacketSize())));
  return packets;
}

// By channel, and in step with the sound.
std::vector<Samples> RoundTrip(const Settings& settings, const Sound& sound) {
  const Decoder decoder = DecoderFor(settings);
  std::vector<Samples> channels = decoder.Decode(Encode(settings, sound));
  // The zeros in front make up for the decoder's lead, so that index i is the same moment in the
  // sound and in the result. Fidelity and PreEcho compare by index and depend on this.
  for (Samples& samples : channels) samples.insert(samples.begin(), decoder.Lead(), 0);
  return channels;
}

int SteadyLength(const Settings& settings) {
  // Ten frames, of which four remain between the edges.
  return (2 * kEdgeFrames + 4) * settings.FrameSamples();
}

// Signal to noise in dB, of the worse channel.
f64 Fidelity(const Settings& settings, const Sound& sound) {
  const std::vector<Samples> decoded = RoundTrip(settings, sound);
  const int edge = kEdgeFrames * settings.FrameSamples();
  // Starts above any result expected, so the first channel replaces it. Noise with a hundredth of
  // the signal's energy gives 20 dB.
  f64 worst = 1000;
  for (int channel = 0; channel < settings.channels; ++channel) {
    f64 signal = 0, noise = 0;
    for (int i = edge; i < std::ssize(sound) / settings.channels - edge; ++i) {
      const f64 sample = sound[i * settings.channels + channel];
      signal += sample * sample;
      noise += std::pow(sample - decoded[channel][i], 2);
    }
    worst = std::min(worst, 10 * std::log10(signal / noise));
  }
  return worst;
}

TEST(Qdm2Encoder, WritesSilenceAsTheFormatHasIt) {
  // A single zero sample is enough to call for a packet, and exactly one is expected: these bytes,
  // then zeros up to 128.
  std::vector<u8> expected = FromHex("027e048b0905c497497c991501161401551301551201201101");
  expected.resize(128);
  EXPECT_EQ(Encode(Mono(8000, 8000), Sound(1)), expected);
}

// A decoder plays most packets that a slip makes worse, so their bytes are held. Who changes them
// on purpose changes the row, and says why.
TEST(Qdm2Encoder, WritesKnownPackets) {
  const struct {
    Settings settings;
    int softness;
    u32 checksum;
  } cases[] = {{{}, 0, 0x12210af2},
               {{}, 7, 0x81005f79},
               {{1, 2, 44100, 48000}, 0, 0x83d09a56},
               {{1, 2, 22050, 16000}, 0, 0x75fd330d},
               {Mono(44100, 24000), 0, 0x41202c18},
               {Mono(44100, 8000), 5, 0xa58c66a0},
               {Mono(22050, 12000), 0, 0x3df6883c},
               {Mono(8000, 8000), 0, 0x3d478b0b}};
  for (const auto& [settings, softness, checksum] : cases) {
    // The source is always stereo. Mono settings step by 2 and so take its first channel alone,
    // stereo ones step by 1 and take everything. A softness of 7 divides the samples by 128.
    const Sound stereo = SawsInNoise(20000);
    Sound sound;
    for (std::size_t i = 0; i < stereo.size(); i += 3 - settings.channels)
      sound.push_back(static_cast<i16>(stereo[i] >> softness));
    const std::vector<u8> packets = Encode(settings, sound);
    EXPECT_EQ(crc32(0, packets.data(), static_cast<uInt>(packets.size())), checksum);
  }
}

// The least signal to noise in dB that each kind of sound must reach at a bit rate.
struct LeastFidelity {
  int bitRate;
  f64 sine, chord, stereo;
};

class Qdm2Fidelity : public testing::TestWithParam<LeastFidelity> {
 protected:
  Settings settings = Mono(44100, GetParam().bitRate);
  Sound Steady(const std::vector<Sine>& sines) {
    return Sines(sines, 44100, SteadyLength(settings));
  }
};

INSTANTIATE_TEST_SUITE_P(Qdm2, Qdm2Fidelity,
                         testing::Values(LeastFidelity{8000, 16, 16, 20},
                                         LeastFidelity{24000, 21, 26, 29},
                                         LeastFidelity{48000, 26, 28, 31}),
                         [](const auto& info) { return std::to_string(info.param.bitRate); });

TEST_P(Qdm2Fidelity, OfASine) {
  for (const f64 hertz : {100.0, 761.3, 4999.0, 10000.0})
    EXPECT_GE(Fidelity(settings, Steady({{hertz, 8000, hertz}})), GetParam().sine) << hertz;
}

TEST_P(Qdm2Fidelity, OfAChord) {
  for (const u32 seed : {1, 2})
    EXPECT_GE(Fidelity(settings, Steady(Chord(seed))), GetParam().chord);
}

TEST_P(Qdm2Fidelity, OfTwoChannels) {
  // The sines differ in pitch and level, and the worse channel decides, so the loud one cannot
  // hide a loss in the soft one.
  settings.channels = 2;
  EXPECT_GE(Fidelity(settings, Stereo(Steady({{440, 8000}}), Steady({{1000, 4000}}))),
            GetParam().stereo);
}

// Such tones are sent in pairs, the louder first.
TEST_P(Qdm2Fidelity, OfOneSineInBothChannels) {
  settings.channels = 2;
  const Sound loud = Steady({{440, 8000}}), soft = Steady({{440, 4000, 2}});
  // Both orders are tried, so that each channel is once the louder.
  EXPECT_GE(Fidelity(settings, Stereo(loud, soft)), GetParam().sine);
  EXPECT_GE(Fidelity(settings, Stereo(soft, loud)), GetParam().sine);
}

TEST(Qdm2Encoder, KeepsPitchAndLevelAtLowSampleRates) {
  for (const auto& [settings, least] :
       {std::pair{Mono(22050, 20000), 29}, std::pair{Mono(8000, 8000), 26}}) {
    const Sound sound = Sines({{1000, 8000}}, settings.sampleRate, SteadyLength(settings));
    EXPECT_GE(Fidelity(settings, sound), least);
    const Samples decoded = RoundTrip(settings, sound)[0];
    const int edge = kEdgeFrames * settings.FrameSamples(), end = SteadyLength(settings) - edge;
    // Correlates the result with a turning pointer of 1000 Hz. A sine of amplitude A over N
    // samples sums to about A * N / 2, hence the factor 2 below; over 8000 that is the gain, which
    // may be off by 0.3 dB, some 3.5 percent. The phase does not matter, as only the magnitude is
    // used.
    std::complex<f64> sum = 0;
    for (int i = edge; i < end; ++i)
      sum += decoded[i] * std::polar(1.0, 2 * std::numbers::pi * 1000 * i / settings.sampleRate);
    EXPECT_NEAR(20 * std::log10(2 * std::abs(sum) / (end - edge) / 8000), 0, 0.3);
  }
}

TEST(Qdm2Encoder, LeavesASilentChannelSilent) {
  const Sound sine = Sines({{440, 8000}}, 44100, 20000), silence(sine.size());
  for (const int silent : {0, 1})
    for (const Packet& packet :
         Parsed({}, silent ? Stereo(sine, silence) : Stereo(silence, sine))) {
      // Without any tones the next loop would pass with nothing tested.
      EXPECT_FALSE(packet.tones.empty());
      for (const auto& tone : packet.tones) ASSERT_NE(tone.channel, silent);
      for (const auto& row : packet.envelope[silent]) ASSERT_EQ(row, (std::array<int, 8>{}));
    }
}

// The share in dB of the decoded energy that comes more than a short block too early.
f64 PreEcho(const Settings& settings, int start, const Sound& event) {
  Sound sound(start);
  sound.insert(sound.end(), event.begin(), event.end());
  sound.resize(sound.size() + 2 * settings.FrameSamples());
  const Samples decoded = RoundTrip(settings, sound)[0];
  const auto energyUpTo = [&](auto end) {
    return std::inner_product(decoded.begin(), end, decoded.begin(), 0.0);
  };
  // Everything up to 512 samples before the event counts as early. The start must therefore be at
  // least 512.
  return 10 * std::log10(energyUpTo(decoded.begin() + start - 512) / energyUpTo(decoded.end()));
}

TEST(Qdm2Encoder, LetsLittleSoundComeBeforeItsTime) {
  // The braces make the click one sample of 30000, not that many zeros.
  const Sound burst = Sines({{1000, 8000}}, 44100, 8820), click{30000};
  for (const int bitRate : {8000, 24000})
    for (const int start : {12288, 13001, 14444, 15900}) {
      // At -32 dB less than a thousandth of the energy comes early. A click may have up to about 8
      // percent there, at -11 dB.
      EXPECT_LE(PreEcho(Mono(44100, bitRate), start, burst), -32) << bitRate << " " << start;
      EXPECT_LE(PreEcho(Mono(44100, bitRate), start, click), -11) << bitRate << " " << start;
    }
}

Samples MeanOfEachGroup(const Settings& settings, int amplitude) {
  const std::vector<Packet> packets =
      Parsed(settings, WhiteNoise(amplitude, 30 * settings.FrameSamples()));
  // Drops three packets at each end, where the noise starts or stops.
  const auto steady = std::span(packets).subspan(kEdgeFrames, packets.size() - 2 * kEdgeFrames);
  Samples means(packets[0].envelope[0].size());
  for (const Packet& packet : steady)
    for (std::size_t group = 0; group < means.size(); ++group)
      for (const int level : packet.envelope[0][group]) means[group] += level / 8.0 / steady.size();
  return means;
}

TEST(Qdm2Encoder, EnvelopeFollowsTheLevelOfNoise) {
  for (const Settings& settings : {Mono(44100, 24000), Mono(22050, 12000), Mono(8000, 8000)}) {
    // Four times the amplitude is 12 dB and should raise each group by 4, which makes a level
    // worth 3 dB.
    const Samples soft = MeanOfEachGroup(settings, 200), loud = MeanOfEachGroup(settings, 800);
    for (std::size_t group = 0; group < soft.size(); ++group)
      EXPECT_NEAR(loud[group] - soft[group], 4, 0.5) << settings.sampleRate << " " << group;
  }
}

// Noise whose level jumps at random, up to the loudest: nothing needs more bits.
Sound JumpingNoise(const Settings& settings, int frames) {
  // Seeded from the settings, so that a failing case comes out the same when it is run again.
  std::mt19937 random(settings.sampleRate + settings.bitRate);
  Sound sound = WhiteNoise(32767, frames * settings.FrameSamples() * settings.channels);
  int shift = 0;
  for (std::size_t i = 0; i < sound.size(); ++i) {
    // A new shift from 0 to 15 for every eighth of FrameSamples() values, counted across the
    // channels. At 15 only 0 and -1 are left.
    if (i % (settings.FrameSamples() / 8) == 0) shift = random() % 16;
    sound[i] = static_cast<i16>(sound[i] >> shift);
  }
  return sound;
}

TEST(Qdm2Encoder, EveryPacketFits) {
  int accepted = 0;
  for (const int sampleRate : {500, 3000, 11025, 16000, 31999, 44100, 96000, 128000, 192000})
    for (const int bitRate : {8000, 10000, 16000, 48000, 176000})
      for (const int channels : {1, 2}) {
        const Settings settings{1, channels, sampleRate, bitRate};
        // Not every combination is a valid setting. The count at the end keeps the test from
        // passing because nearly all were refused: more than 60 of the 90 must be accepted.
        if (Check(settings) != kSuccess) continue;
        ++accepted;
        // The decoder reports a packet that it cannot read by throwing.
        EXPECT_NO_THROW(Parsed(settings, JumpingNoise(settings, 3)))
            << sampleRate << " " << bitRate << " " << channels;
      }
  EXPECT_GT(accepted, 60);
}

TEST(Qdm2Encoder, WritesTheSameOnBothBuildsAndEveryProcessor) {
  const Sound sound = LivelySound(20000, 2);
  // Encoded before the processor is limited, so that the second run can be compared with the
  // unrestricted one.
  const std::vector<u8> fast = Encode({}, sound);
  ExpectSameOnBothBuilds("packets", fast);
  const auto limit = LimitCpu(Cpu::kPlain);
  EXPECT_EQ(Encode({}, sound), fast);
}

}  // namespace
}  // namespace audio::qdm2
