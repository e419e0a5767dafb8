/*
 * Checks the wide PCM conversions against samples worked out by hand, then checks that the plain
 * and the AVX2 code give identical bytes. Small helpers build the little-endian bytes of a float
 * and convert through the public functions, sizing the buffers from the form. The tables cover
 * full scale, silence, wrapping and both byte orders.
 */
#include "codecs/audio/wide_pcm.h"

#include <gtest/gtest.h>

#include <cmath>
#include <limits>
#include <random>
#include <vector>

#include "support/byte_order.h"
#include "support/cpu.h"

namespace audio {
namespace {

using std::endian;
using Bytes = std::vector<u8>;

constexpr WideForm kForms[] = {WideForm::kFloat32, WideForm::kFloat64, WideForm::kInteger24,
                               WideForm::kInteger32};

Bytes OfFloat(f32 value) {
  Bytes bytes(4);
  StoreLittle(bytes.data(), std::bit_cast<u32>(value));
  return bytes;
}
Bytes OfFloat(f64 value) {
  Bytes bytes(8);
  StoreLittle(bytes.data(), std::bit_cast<u64>(value));
  return bytes;
}

Bytes Widen(const Bytes& pcm, WideForm form, endian order) {
  // The length stands for the sample size: one byte is an 8-bit sample, anything longer is 16-bit.
  // Two bytes to float32 thus need 2 x 8 / 16 x 4 = 4 bytes.
  const u32 bits = pcm.size() == 1 ? 8 : 16;
  Bytes wide(pcm.size() * 8 / bits * BytesPerSample(form));
  WidenPcm(pcm, bits, form, order, wide);
  return wide;
}

template <class Sample>
Sample Narrow(const Bytes& wide, WideForm form, endian order, const FloatScaleRecord& scale = {}) {
  Sample sample;
  Bytes pcm(sizeof sample);
  // The type asked for sets the width: u8 gives 8 bits, i16 gives 16.
  NarrowPcm(wide, form, order, scale, 8 * sizeof sample, pcm);
  return LoadLittle<Sample>(pcm.data());
}

TEST(WidePcm, WidensSamples) {
  const struct {
    Bytes pcm;
    WideForm form;
    endian order;
    Bytes wide;
  } cases[] = {
      {{0x00, 0x80}, WideForm::kFloat32, endian::little, OfFloat(-1.0f)},
      {{0xFF, 0x7F}, WideForm::kFloat32, endian::little, OfFloat(0.999969482421875f)},
      {{0x00, 0x80}, WideForm::kFloat32, endian::big, {0xBF, 0x80, 0, 0}},
      {{0x00}, WideForm::kFloat32, endian::little, OfFloat(-1.0f)},
      {{0x00, 0x40}, WideForm::kFloat64, endian::little, OfFloat(0.5)},
      {{0xC0}, WideForm::kFloat64, endian::big, {0x3F, 0xE0, 0, 0, 0, 0, 0, 0}},
      {{0x34, 0x12}, WideForm::kInteger24, endian::big, {0x12, 0x34, 0x12}},
      {{0x34, 0x12}, WideForm::kInteger24, endian::little, {0x12, 0x34, 0x12}},
      {{0x81}, WideForm::kInteger24, endian::big, {1, 1, 1}},
      {{0x34, 0x12}, WideForm::kInteger32, endian::big, {0x12, 0x34, 0x12, 0x34}},
      {{0x34, 0x12}, WideForm::kInteger32, endian::little, {0x34, 0x12, 0x34, 0x12}},
      {{0x00}, WideForm::kInteger32, endian::big, {0x80, 0x80, 0x80, 0x80}},
      {{0xFF}, WideForm::kInteger32, endian::big, {0x7F, 0x7F, 0x7F, 0x7F}},
  };
  for (const auto& c : cases)
    EXPECT_EQ(Widen(c.pcm, c.form, c.order), c.wide) << "case " << &c - cases;
}

TEST(WidePcm, NarrowsIntegers) {
  const Bytes big{0x12, 0x34, 0x56, 0x78}, little{0x78, 0x56, 0x34, 0x12};
  for (const WideForm form : {WideForm::kInteger24, WideForm::kInteger32}) {
    const u32 size = BytesPerSample(form);
    // The 24-bit samples keep the three most significant bytes, which are the first of the
    // big-endian array but the last of the little-endian one.
    const Bytes first(big.begin(), big.begin() + size), last(little.end() - size, little.end());
    EXPECT_EQ(Narrow<i16>(first, form, endian::big), 0x1234);
    EXPECT_EQ(Narrow<i16>(last, form, endian::little), 0x1234);
    // 0x12 with its top bit flipped is 0x92, the unsigned form of the same level.
    EXPECT_EQ(Narrow<u8>(first, form, endian::big), 0x92);
    EXPECT_EQ(Narrow<u8>(last, form, endian::little), 0x92);
  }
}

TEST(WidePcm, NarrowsFloatsByTheirScale) {
  const f32 infinity = std::numeric_limits<f32>::infinity();
  const f32 notANumber = std::numeric_limits<f32>::quiet_NaN();
  // For 1.5 the products are 49150 and 318, which wrap to -16386 and 62. The scale of 2.0 and 0.5
  // maps 2.5 to exactly 1. A scale of 0 gives an infinity for 1.0 and a NaN for 0.0. The value
  // -65536 sits on the limit itself, which is already excluded.
  const struct {
    f64 value;
    FloatScaleRecord scale;
    i16 sample16;
    u8 sample8;
  } cases[] = {
      {1.0, {}, 32767, 255},         {-1.0, {}, -32767, 0},  {0.0, {}, 0, 127},
      {1.5, {}, -16386, 62},                                  // wraps
      {2.5, {2.0, 0.5}, 32767, 255}, {infinity, {}, 0, 127},  // no integer holds these: silence
      {notANumber, {}, 0, 127},      {-65536.0, {}, 0, 127}, {1.0, {0.0, 0.0}, 0, 127},
      {0.0, {0.0, 0.0}, 0, 127},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.value);
    const Bytes narrow = OfFloat(static_cast<f32>(c.value)), wide = OfFloat(c.value);
    EXPECT_EQ(Narrow<i16>(narrow, WideForm::kFloat32, endian::little, c.scale), c.sample16);
    EXPECT_EQ(Narrow<i16>(wide, WideForm::kFloat64, endian::little, c.scale), c.sample16);
    EXPECT_EQ(Narrow<u8>(narrow, WideForm::kFloat32, endian::little, c.scale), c.sample8);
    EXPECT_EQ(Narrow<u8>(wide, WideForm::kFloat64, endian::little, c.scale), c.sample8);
  }
  // Being a little over full scale does not wrap by itself: the product is cut to 255 here, while
  // 1.01 gives 256.275, cut to 256, whose low byte is 0.
  EXPECT_EQ(Narrow<u8>(OfFloat(1.0000001), WideForm::kFloat64, endian::little), 255);
  EXPECT_EQ(Narrow<u8>(OfFloat(1.01), WideForm::kFloat64, endian::little), 0);
}

// A loop that the compiler vectorized for AVX2 must agree with the plain one, at every length.
TEST(WidePcm, AllVectorFormsAgree) {
  // A fixed seed makes a failure repeatable.
  std::mt19937 random(1);
  Bytes source(8 * 77);
  for (u8& byte : source) byte = static_cast<u8>(random());
  // Each 24th byte starts a sample in every form, as 24 is a multiple of 3, 4 and 8. The values
  // run from -0.3 to 0.3, so the float64 conversions also meet samples within full scale.
  for (std::size_t i = 0; i < source.size(); i += 24)  // most random floats are far out of range
    StoreLittle(&source[i], std::bit_cast<u64>(0.001 * static_cast<f64>(i) - 0.3));
  for (const WideForm form : kForms)
    for (const endian order : {endian::big, endian::little})
      for (const u32 bits : {8u, 16u})
        for (const FloatScaleRecord& scale : {FloatScaleRecord{}, FloatScaleRecord{0.7, 0.1}}) {
          const auto convert = [&](Cpu level) {
            // The limit is held until the lambda returns, so it spans both conversions.
            const auto limit = LimitCpu(level);
            // The widest case turns each byte into a float64, hence the factor 8. Both buffers
            // start as zeros, so bytes that a conversion does not reach compare equal.
            Bytes wide(source.size() * 8), narrow(source.size());
            WidenPcm(source, bits, form, order, wide);
            NarrowPcm(source, form, order, scale, bits, narrow);
            return std::pair(wide, narrow);
          };
          EXPECT_EQ(convert(Cpu::kPlain), convert(Cpu::kAvx2));
        }
}

}  // namespace
}  // namespace audio
