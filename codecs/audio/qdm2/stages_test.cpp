/*
 * Tests the encoder's stages one by one: sizes and checks of settings, quantisers, codes, tone
 * synthesis, filterbank and the fitting of packets. Synthesis and fitting are held against the
 * reference decoder, the filterbank against a sum written out here and against a pure sine. The
 * fitting tests share Fitted, which sends an envelope and tones through Fit and WritePacket and
 * hands back what the decoder parses.
 */
#include <gtest/gtest.h>

#include <numbers>
#include <numeric>

#include "codecs/audio/qdm2/code_weights.h"
#include "codecs/audio/qdm2/envelope_tables.h"
#include "codecs/audio/qdm2/fitting.h"
#include "codecs/audio/qdm2/quantisers.h"
#include "codecs/audio/qdm2/reference_decoder_testing.h"
#include "codecs/audio/qdm2/sub_packets.h"

// The stages of the encoder, each alone.
namespace audio::qdm2 {
namespace {

using std::numbers::pi;

TEST(Qdm2Settings, SizesFollowFromTheRates) {
  // The cases sit on the borders: 15999 and 16000 Hz on either side of a rate class, 2048 bytes as
  // the largest packet, 7999 as a bit rate just too low. With 1 << 25 bits a second at 1 Hz the
  // size would be 2^32 bytes; it is clamped to 0x7FFFFFFF and then made even.
  const struct {
    Settings settings;
    int frame, packet;
    Status status;
  } cases[] = {
      {{1, 2, 44100, 24000}, 4096, 278, kSuccess},
      {{1, 1, 22050, 20000}, 2048, 232, kSuccess},
      {{1, 1, 15999, 8000}, 1024, 64, kSuccess},
      {{1, 1, 16000, 8000}, 2048, 128, kSuccess},
      {{1, 1, 32000, 128000}, 4096, 2048, kSuccess},
      {{1, 1, 2000, 48000}, 1024, 3072, kBadParameter},
      {{1, 1, 136000, 8000}, 4096, 30, kSuccess},
      {{1, 2, 136000, 8000}, 4096, 30, kBadParameter},  // too small for silence
      {{1, 1, 8000, 7999}, 1024, 126, kBitRateTooLow},
      {{1, 1, 0, 8000}, 1024, 0, kBadParameter},
      {{1, 1, -8000, 8000}, 1024, 0, kBadParameter},
      {{1, 1, 1, 1 << 25}, 1024, 0x7FFFFFFE, kBadParameter},
      {{1, 0, 8000, 8000}, 1024, 128, kBadParameter},
      {{1, 3, 8000, 8000}, 1024, 128, kBadParameter},
  };
  for (const auto& [settings, frame, packet, status] : cases) {
    // Names the failing case by its two rates.
    SCOPED_TRACE(testing::Message() << settings.sampleRate << " " << settings.bitRate);
    EXPECT_EQ(settings.FrameSamples(), frame);
    EXPECT_EQ(settings.PacketBytes(), packet);
    EXPECT_EQ(Check(settings), status);
  }
}

TEST(Qdm2Quantisers, TakeHalfOctavesAndEighthsOfATurn) {
  // Amplitude 4 stands for 1, and two more for each doubling, so 65536 = 2^16 gives 4 + 32 = 36.
  // Values between two amplitudes go to the lower one: 1.41 is still 4, as the root of 2 is a
  // little more. Whatever is too small for 1 becomes 0.
  for (const auto& [value, amplitude] : {std::pair{0.0f, 0},
                                         {0.3f, 0},
                                         {0.4f, 1},
                                         {0.5f, 2},
                                         {0.70710677f, 3},
                                         {0.99f, 3},
                                         {1, 4},
                                         {1.41f, 4},
                                         {1.5f, 5},
                                         {2, 6},
                                         {3, 7},
                                         {65536, 36}})
    EXPECT_EQ(QuantiseAmplitude(value), amplitude) << value;
  // The nearest eighth of a turn is expected: 22 degrees give 0, 23 give 1, and 338 wrap round to
  // 0. Whole degrees cannot hit the ties at 22.5.
  for (int degrees = 0; degrees < 360; ++degrees) {
    const auto angle = static_cast<f32>(degrees * pi / 180);
    EXPECT_EQ(QuantisePhase(std::cos(angle), std::sin(angle)), (degrees + 22) / 45 % 8) << degrees;
  }
}

void ExpectCompleteAndPrefixFree(std::span<const u16> weights) {
  const CodeTable table(weights);
  // Values of weight 0 have no code of their own in this list; the escape code takes part like any
  // other.
  std::vector<Code> codes{table.Escape()};
  for (int value = 0; value < std::ssize(weights); ++value)
    if (weights[value] != 0) codes.push_back(table.Of(value));
  f64 share = 0;
  for (const Code& code : codes) {
    // A code of n bits uses up 2^-n of all bit strings. A prefix-free set whose shares add up to
    // exactly 1 leaves no string without a meaning. Powers of two add without rounding here, so
    // the sum can be compared exactly.
    share += std::ldexp(1, -code.length);
    const auto beginsWithIt = [&](Code other) {
      // Codes are compared from their lowest bit: the one-bit code 1 begins the two-bit code 11
      // but not 10. Each code begins with itself, so the count must be 1 and not 0.
      return other.length >= code.length && (other.bits & ((1 << code.length) - 1)) == code.bits;
    };
    EXPECT_EQ(std::ranges::count_if(codes, beginsWithIt), 1);
  }
  EXPECT_EQ(share, 1);
  EXPECT_LE(table.Of(CodeTable::kValues - 1).length, 32);
}

TEST(Qdm2Codes, AreCompleteAndPrefixFree) {
  for (const auto weights : std::initializer_list<std::span<const u16>>{
           kEnvelopeStartWeights, kEnvelopeStepWeights, kEnvelopeRunWeights, kAmplitudeWeights,
           kAmplitudeDifferenceWeights, kPhaseDifferenceWeights})
    ExpectCompleteAndPrefixFree(weights);
  for (const auto& weights : kPositionWeights) ExpectCompleteAndPrefixFree(weights);
}

// The decoder's own test holds its tones against their closed form.
TEST(Qdm2Synthesis, DrawsTonesAsTheDecoderDoes) {
  const Settings settings{1, 1, 8000, 8000};
  const reference::qdm2::Decoder decoder(1, 8000, 8000);
  ToneSynthesis synthesis(settings);
  // Low frequencies are all tried, from 48 on each fifth. The last bin is left out at each level.
  for (int level = 0; level < kLevels; ++level)
    for (int frequency = 1; frequency < (64 << level) - 1; frequency += frequency < 48 ? 1 : 5) {
      // The remainders run through amplitudes 0 to 36 and all eight phases. As 37 and 8 have no
      // common factor, the pairs keep changing.
      const Voice voice{Voice::kStrong, static_cast<u8>(frequency % 37),
                        static_cast<u8>(frequency % 8)};
      std::vector<f64> expected;
      decoder.Draw({level, 0, frequency, 0, voice.amplitude, voice.phase}, 0, expected);
      // A fresh window is silent, so it holds this one tone after mixing. Its 128 << level samples
      // are two for each bin of the level.
      SampleWindow window(settings);
      synthesis.Add({level, 0}, frequency, 0, voice);
      synthesis.MixInto(window);
      const std::span<f32> drawn = window.Samples(0, 0, 128 << level);
      // The tolerance grows with the amplitude, as the rounding of f32 does.
      for (std::size_t i = 0; i < drawn.size(); ++i)
        ASSERT_NEAR(drawn[i], expected[i], 1e-5 * ValueOfAmplitude(voice.amplitude))
            << level << " " << frequency << " " << i;
    }
}

// Band i is the sound under the low-pass filter, moved up by cos((2 i + 1)(n - 16) pi / 64).
TEST(Qdm2Filterbank, AgreesWithTheStandardsSumAcrossFrames) {
  // With a stretch of 4 a frame has a quarter of the samples. The sum below then treats the sound
  // as if three zeros followed each sample, and makes up for them with a factor of 4.
  for (const int stretch : {1, 4}) {
    const int frame = Filterbank::kFrameSamples / stretch;
    std::vector<f32> sound(2 * frame);
    // A fixed sequence from -1001 to 1001 that jumps about enough to reach all bands.
    for (int i = 0; i < 2 * frame; ++i) sound[i] = static_cast<f32>(i * i % 2003 - 1001);
    Filterbank filterbank;
    Filterbank::Subbands subbands;
    // Both calls use one filterbank, and the second overwrites the subbands. The filter is 512
    // samples long, so times 0 and 7 of the second frame still reach back into the first, and pass
    // only if the history was kept. Time 127 lies wholly in the new frame.
    filterbank.Analyse(std::span(sound).first(frame), subbands);
    filterbank.Analyse(std::span(sound).last(frame), subbands);
    for (const int time : {0, 7, 127})
      for (int band = 0; band < Filterbank::kBands; ++band) {
        f64 sum = 0;
        for (int n = 0; n < 512; ++n)
          if (const int at = Filterbank::kFrameSamples + 32 * time + 31 - n; at % stretch == 0)
            sum += sound[at / stretch] * stretch *
                   f64{kLowPass[std::min(n, 512 - n)] / kLowPassOne} *
                   std::cos((2 * band + 1) * (n - 16) * pi / 64);
        ASSERT_NEAR(subbands[time][band], sum, 0.01) << stretch << " " << time << " " << band;
      }
  }
}

// A wrong entry of the window would let more through.
TEST(Qdm2Filterbank, KeepsASineInItsBand) {
  constexpr int kBand = 11;
  std::vector<f32> sine(Filterbank::kFrameSamples);
  // The frequency is the middle of band 11.
  for (int i = 0; i < std::ssize(sine); ++i)
    sine[i] = static_cast<f32>(std::sin((kBand + 0.5) * pi / 32 * i));
  Filterbank::Subbands subbands;
  Filterbank().Analyse(sine, subbands);
  // From one output to the next, 32 samples later, the sine moves on by 11.5 half turns. Two
  // neighbours are thus a quarter turn apart, and their hypotenuse is the amplitude whatever the
  // phase: 1 in the sine's band, 0 elsewhere. By time 50 the filter no longer sees the start of
  // the sine.
  for (int band = 0; band < Filterbank::kBands; ++band)
    EXPECT_NEAR(std::hypot(subbands[50][band], subbands[51][band]), band == kBand, 5e-5) << band;
}

reference::qdm2::Packet Fitted(const Settings& settings, Envelope::Row row, SelectedTones tones) {
  Envelope envelope(settings);
  // All rows are alike, so a row that comes back different was changed by Fit.
  std::ranges::fill(envelope.Rows(), row);
  Payloads payloads;
  Fit(envelope, tones, settings, payloads);
  std::vector<u8> packet(settings.PacketBytes());
  WritePacket(payloads, settings, packet);
  return reference::qdm2::Decoder(settings.channels, settings.sampleRate, settings.bitRate)
      .Parse(packet);
}

// The higher a tone, the more it would be missed.
std::vector<RankedTone> RisingTones(u16 count) {
  std::vector<RankedTone> tones;
  // Tone i has frequency 2 i and rank count - i: of 200, the one at 400 has rank 0 and the one at
  // 2 has rank 199. Frequencies must rise, as WriteTones sends distances.
  for (u16 i = 1; i <= count; ++i)
    tones.push_back({{4, 0},
                     {static_cast<u16>(2 * i), {Voice{Voice::kStrong, 16, 1}}},
                     {static_cast<u16>(count - i), RankedTone::kUnranked}});
  return tones;
}

TEST(Qdm2Fitting, DropsTheLeastMissedTonesAndKeepsTheEnvelope) {
  const std::vector<RankedTone> tones = RisingTones(200);
  const auto packet = Fitted({1, 1, 8000, 8000}, {0, 0, 0, 9, 9, 40, 8, 7}, {tones, 200});
  // Tones had to go, yet the row is exact: the envelope is touched later than the tones.
  EXPECT_EQ(packet.envelope[0][1], (std::array{0, 0, 0, 9, 9, 40, 8, 7}));
  EXPECT_GT(packet.tones.size(), 60u);  // of 9 bits each, in some 80 bytes
  // If n tones are left, they are the n highest, from 2 (200 - n + 1) = 402 - 2 n up to 400.
  EXPECT_EQ(packet.tones.front().frequency, 402 - 2 * std::ssize(packet.tones));
  EXPECT_EQ(packet.tones.back().frequency, 400);
}

TEST(Qdm2Fitting, SimplifiesAnEnvelopeThatIsTooLargeFromTheTop) {
  const std::vector<RankedTone> tones = RisingTones(3);
  // A packet has 84 bytes here, too few for such zigzag rows in two channels even without tones.
  // The first row survives, while the last becomes flat at its mean, 15.
  const auto flattened = Fitted({1, 2, 96000, 16000}, {10, 20, 10, 20, 10, 20, 10, 20}, {tones, 3});
  EXPECT_TRUE(flattened.tones.empty());
  EXPECT_EQ(flattened.envelope[0].front(), (std::array{10, 20, 10, 20, 10, 20, 10, 20}));
  EXPECT_EQ(flattened.envelope[0].back(), (std::array{15, 15, 15, 15, 15, 15, 15, 15}));

  // With only 30 bytes the last row does not even keep its mean, but falls to 0.
  const auto silenced = Fitted({1, 1, 136000, 8000}, {30, 30, 30, 30, 30, 30, 30, 30}, {tones, 3});
  EXPECT_EQ(silenced.envelope[0].back(), (std::array<int, 8>{}));
}

}  // namespace
}  // namespace audio::qdm2
