/*
 * Checks the PCM conversions in two ways: random bytes must survive the trip to samples and back
 * in each integer form, and chosen samples must give the expected bytes where rounding, limits and
 * NaN matter.
 */
#include "standin/sound/chain/pcm_samples.h"

#include <gtest/gtest.h>

#include <cmath>
#include <random>

#include "support/cpu.h"

namespace {

using Bytes = std::vector<u8>;
using enum SampleKind;

Bytes Written(const SampleForm& form, const std::vector<Sample>& samples) {
  Bytes bytes(samples.size() * form.bytes);
  WriteSamples(form, samples, bytes);
  return bytes;
}

TEST(PcmSamples, IntegersOfEveryFormComeBackUnchanged) {
  std::mt19937 random(1);
  // 1212 bytes divide evenly by 1, 2, 3 and 4, so no form leaves a rest that would differ. None of
  // the resulting counts is a multiple of 8, so that loops over eights also have a remainder to
  // do.
  Bytes bytes(12 * 101);
  for (u8& byte : bytes) byte = static_cast<u8>(random());
  for (const Cpu level : {Cpu::kPlain, Cpu::kAvx2})
    for (const SampleKind kind : {kSigned, kUnsigned})
      for (const std::endian order : {std::endian::big, std::endian::little})
        for (const u32 size : {1, 2, 3, 4}) {
          const auto limit = LimitCpu(level);
          std::vector<Sample> samples(bytes.size() / size);
          ReadSamples({kind, size, order}, bytes, samples);
          EXPECT_EQ(Written({kind, size, order}, samples), bytes) << size;
        }
}

TEST(PcmSamples, RoundsAndHoldsToFullScale) {
  // Half a step up gives 1, half a step down gives 0, and -3 is held to -128, which is the byte
  // 128.
  const std::vector<Sample> samples{0.5 / 128, -0.5 / 128, 1, -3, INFINITY, NAN};
  EXPECT_EQ(Written({kSigned, 1, std::endian::big}, samples), Bytes({1, 0, 127, 128, 127, 0}));
  EXPECT_EQ(Written({kUnsigned, 3, std::endian::big}, {0.25, 2}),
            Bytes({0xA0, 0, 0, 255, 255, 255}));
  EXPECT_EQ(Written({kSigned, 4, std::endian::little}, {1}), Bytes({255, 255, 255, 127}));
}

}  // namespace
