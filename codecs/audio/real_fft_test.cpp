/*
 * Checks the fast transform of random samples against a directly evaluated sum, and checks that
 * the inverse leads back to the samples, for each power of two from 2 to kMostSamples. Transformed
 * runs both directions at once, so that whole results can be compared before and after LimitCpu.
 */
#include "codecs/audio/real_fft.h"

#include <gtest/gtest.h>

#include <complex>
#include <numbers>
#include <random>

#include "support/cpu.h"

namespace audio {
namespace {

struct Transformed {
  std::vector<f32> re, im, twice;  // the last: the samples with the inverse added

  explicit Transformed(const std::vector<f32>& samples)
      : re(samples.size() / 2), im(re), twice(samples) {
    RealFft fft(static_cast<int>(samples.size()));
    fft.Forward(samples, {re.data(), im.data()});
    fft.AddInverse({re.data(), im.data()}, twice);
  }
  bool operator==(const Transformed&) const = default;
};

// Horner's rule from the last sample to the first: three samples give (x2 * turn + x1) * turn +
// x0, so sample t ends up multiplied by turn^t.
std::complex<f64> PlainBin(const std::vector<f32>& samples, int k) {
  const auto size = static_cast<f64>(samples.size());
  const std::complex<f64> turn = std::polar(1.0, -2 * std::numbers::pi * k / size);
  std::complex<f64> sum = 0;
  for (auto sample = samples.rbegin(); sample != samples.rend(); ++sample)
    sum = sum * turn + f64{*sample};
  return sum / size;
}

TEST(RealFft, AgreesWithThePlainSumAndGoesBack) {
  std::mt19937 random(1);
  for (int size = 2; size <= RealFft::kMostSamples; size *= 2) {
    SCOPED_TRACE(size);
    std::vector<f32> samples(size);
    for (f32& sample : samples) sample = static_cast<f32>(random() % 2001) / 1000 - 1;
    const Transformed fast(samples);
    // Forward divides by N, so the bins of random samples shrink about as 1/sqrt(N), and the
    // tolerance with them: 5e-7 at 4 samples, 3.1e-8 at 1024.
    const f64 tolerance = 1e-6 / std::sqrt(size);
    EXPECT_NEAR(fast.re[0], PlainBin(samples, 0).real(), tolerance);
    EXPECT_NEAR(fast.im[0], PlainBin(samples, size / 2).real(), tolerance);
    // Each plain sum walks over all samples, so above 1024 only every 13th bin is compared.
    for (int k = 1; k < size / 2; k += size <= 1024 ? 1 : 13)
      ASSERT_LT(std::abs(std::complex<f64>(fast.re[k], fast.im[k]) - PlainBin(samples, k)),
                tolerance)
          << k;
    for (int t = 0; t < size; ++t) ASSERT_NEAR(fast.twice[t], 2 * samples[t], 2e-6) << t;

    const auto limit = LimitCpu(Cpu::kPlain);
    // No tolerance here: a code path that rounds differently fails.
    EXPECT_TRUE(Transformed(samples) == fast);
  }
}

}  // namespace
}  // namespace audio
