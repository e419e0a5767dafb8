/*
 * Checks the reference decoder itself, so that it can serve as a measure for the encoder: once
 * with a silent packet written out by hand, and once by comparing drawn tones with a formula.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <numbers>

#include "codecs/audio/qdm2/reference_decoder_testing.h"

namespace reference::qdm2 {
namespace {

TEST(Qdm2ReferenceDecoder, ReadsSilenceAndRefusesItsDamage) {
  std::vector<u8> packet = {0x02, 0x7e, 0x04, 0x8b, 0x09, 0x05, 0xc4, 0x97, 0x49,
                            0x7c, 0x99, 0x15, 0x01, 0x16, 0x14, 0x01, 0x55, 0x13,
                            0x01, 0x55, 0x12, 0x01, 0x20, 0x11, 0x01};
  // The size byte 0x7e counts 126 bytes behind the two of the header, so zeros fill the packet up
  // to 128.
  packet.resize(128);
  const Decoder decoder(1, 8000, 8000);
  const Packet silence = decoder.Parse(packet);
  EXPECT_TRUE(silence.tones.empty());
  EXPECT_EQ(silence.envelope[0], (std::vector<std::array<int, 8>>(2)));

  std::swap(packet[22], packet[100]);  // the checksum stays right
  EXPECT_THROW(decoder.Parse(packet), Refused);
}

// A tone is a sine under a window: sin at level 0, and nearly sin^2 above it.
TEST(Qdm2ReferenceDecoder, TonesMeetTheirClosedForm) {
  using std::numbers::pi;
  const Decoder decoder(1, 8000, 8000);
  for (int level = 0; level < 5; ++level)
    for (int frequency = 2 << level; frequency < 63 << level; frequency += 7) {
      std::vector<double> sound;
      decoder.Draw({level, 0, frequency, 0, 20, frequency % 8}, 0, sound);
      const int size = 128 << level;
      ASSERT_EQ(std::ssize(sound), size);
      double own = 0, common = 0, drawn = 0;
      for (int n = 0; n < size; ++n) {
        // The half in the frequency is there because a tone lies midway between two bins.
        const double form =
            AmplitudeOfLevel(20) * std::pow(std::sin(pi * n / size), level ? 2 : 1) *
            std::sin(2 * pi * (frequency + 0.5) * n / size + pi * (frequency % 8) / 4);
        own += form * form;
        common += form * sound[n];
        drawn += sound[n] * sound[n];
      }
      // common / own is the gain that fits the formula best to the drawn sound. The next check
      // bounds the share of the drawn energy that this fit leaves unexplained.
      EXPECT_NEAR(common / own, level ? 2.35 : 2, level ? 0.35 : 1e-6) << level << " " << frequency;
      EXPECT_LE(1 - common * common / own / drawn, level ? 0.06 : 1e-9)
          << level << " " << frequency;
    }
}

}  // namespace
}  // namespace reference::qdm2
