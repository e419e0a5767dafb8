/*
 * Converts linear PCM of 8 or 16 bits to wide samples and back, one sample at a time. WidenPcm and
 * NarrowPcm hand a generic lambda to WithForm, which turns the run-time form, byte order and scale
 * into a type; ConvertSamples then runs with that type's constant size and per-sample functions,
 * so that none of these is chosen again for a sample. FloatForm, Integer24 and Integer32 must
 * therefore offer the same names.
 */
#include "codecs/audio/wide_pcm.h"

#include <type_traits>

#include "codecs/audio/convert_samples.h"
#include "support/byte_order.h"

namespace audio {
namespace {

template <std::unsigned_integral Bits, std::endian order>
Bits Load(const u8* from) {
  return order == std::endian::big ? LoadBig<Bits>(from) : LoadLittle<Bits>(from);
}

template <std::endian order, std::unsigned_integral Bits>
void Store(u8* to, Bits value) {
  order == std::endian::big ? StoreBig(to, value) : StoreLittle(to, value);
}

// A masked value rather than a branch: only so does the compiler vectorize the conversion after it.
template <std::floating_point Float>
Float SilenceUnlessConvertible(Float value) {
  using Bits = std::conditional_t<sizeof(Float) == 8, u64, u32>;
  const Bits bits = std::bit_cast<Bits>(value);
  // Without the sign bit, the patterns order as integers just as their magnitudes do, and
  // infinities and NaNs, having the full exponent, come out above every finite number.
  const Bits magnitude = bits & ~Bits{0} >> 1;
  // Below this limit the later product fits an i32: 65536 x 32767 is 2147418112. A true comparison
  // negates to all ones, a false one to zero, which leaves +0.0.
  const Bits keep = -Bits{magnitude < std::bit_cast<Bits>(Float{65536})};
  return std::bit_cast<Float>(bits & keep);
}

// Scaled is whether there is a scale to apply; the division costs as much as all the rest.
template <std::floating_point Float, std::endian order, bool scaled>
struct FloatForm {
  using Bits = std::conditional_t<sizeof(Float) == 8, u64, u32>;
  static constexpr std::size_t kBytes = sizeof(Float);
  Float scale, offset;

  // The factor is a power of two and so exact: -32768 gives -1.0 and 32767 gives 0.99997.
  static void Widen16(const u8* from, u8* to) { Put(to, LoadLittle<i16>(from) * (1 / 32768.0f)); }
  static void Widen8(const u8* from, u8* to) { Put(to, (*from - 128) * (1 / 128.0f)); }
  void Narrow16(const u8* from, u8* to) const {
    // The step through i32 makes values beyond full scale wrap: 1.5 gives 49150, which is -16386
    // as an i16. A direct cast from floating point to i16 would be undefined there.
    StoreLittle(to, static_cast<i16>(static_cast<i32>(Get(from) * 32767.0)));
  }
  void Narrow8(const u8* from, u8* to) const {
    *to = static_cast<u8>(static_cast<i32>((Get(from) + 1.0) * 127.5));
  }

 private:
  static void Put(u8* to, Float value) { Store<order>(to, std::bit_cast<Bits>(value)); }

  f64 Get(const u8* from) const {
    Float value = std::bit_cast<Float>(Load<Bits, order>(from));
    // The test for silence has to follow the division: a scale of 0 yields an infinity or a NaN,
    // which then ends as silence too.
    if constexpr (scaled) value = (value - offset) / scale;
    return SilenceUnlessConvertible(value);
  }
};

template <std::endian order>
struct Integer24 {
  static constexpr std::size_t kBytes = 3;
  static constexpr std::size_t kTop = order == std::endian::big ? 0 : 2;

  // The first and last byte are alike, so either order gives the same bytes.
  static void Widen16(const u8* from, u8* to) {
    to[0] = to[2] = from[1];
    to[1] = from[0];
  }
  static void Widen8(const u8* from, u8* to) { to[0] = to[1] = to[2] = *from ^ 0x80; }
  static void Narrow16(const u8* from, u8* to) {
    // The middle byte is the low half of the result in either order; the least significant byte is
    // dropped, so 0x123456 gives 0x1234.
    to[0] = from[1];
    to[1] = from[kTop];
  }
  static void Narrow8(const u8* from, u8* to) { *to = from[kTop] ^ 0x80; }
};

template <std::endian order>
struct Integer32 {
  static constexpr std::size_t kBytes = 4;

  static void Widen16(const u8* from, u8* to) {
    // 0x1234 becomes 0x12341234. The factor is unsigned because a signed product could overflow.
    Store<order>(to, LoadLittle<u16>(from) * 0x10001u);
  }
  static void Widen8(const u8* from, u8* to) { Store<order>(to, (*from ^ 0x80u) * 0x1010101u); }
  static void Narrow16(const u8* from, u8* to) {
    StoreLittle(to, static_cast<u16>(Load<u32, order>(from) >> 16));
  }
  static void Narrow8(const u8* from, u8* to) {
    *to = static_cast<u8>(Load<u32, order>(from) >> 24 ^ 0x80);
  }
};

template <std::floating_point Float, std::endian order, class Action>
void WithFloatForm(const FloatScaleRecord& scale, const Action& action) {
  // Widening passes a default record and so takes this branch.
  if (scale.scale == 1 && scale.offset == 0)
    action(FloatForm<Float, order, false>{});
  else
    action(FloatForm<Float, order, true>{static_cast<Float>(scale.scale),
                                         static_cast<Float>(scale.offset)});
}

template <std::endian order, class Action>
void WithForm(WideForm form, const FloatScaleRecord& scale, const Action& action) {
  switch (form) {
    case WideForm::kFloat32:
      return WithFloatForm<f32, order>(scale, action);
    case WideForm::kFloat64:
      return WithFloatForm<f64, order>(scale, action);
    case WideForm::kInteger24:
      return action(Integer24<order>{});
    case WideForm::kInteger32:
      return action(Integer32<order>{});
  }
}

// Calls the action with the object that converts samples of the form and order.
template <class Action>
void WithForm(WideForm form, std::endian order, const FloatScaleRecord& scale,
              const Action& action) {
  if (order == std::endian::big)
    WithForm<std::endian::big>(form, scale, action);
  else
    WithForm<std::endian::little>(form, scale, action);
}

}  // namespace

void WidenPcm(std::span<const u8> pcm, u32 bitsPerSample, WideForm form, std::endian order,
              std::span<u8> wide) {
  WithForm(form, order, {}, [&]<class Form>(Form) {
    if (bitsPerSample == 8)
      ConvertSamples<1, Form::kBytes>(pcm, wide, [](auto... at) { Form::Widen8(at...); });
    else
      ConvertSamples<2, Form::kBytes>(pcm, wide, [](auto... at) { Form::Widen16(at...); });
  });
}

void NarrowPcm(std::span<const u8> wide, WideForm form, std::endian order,
               const FloatScaleRecord& scale, u32 bitsPerSample, std::span<u8> pcm) {
  WithForm(form, order, scale, [&]<class Form>(Form form) {
    if (bitsPerSample == 8)
      ConvertSamples<Form::kBytes, 1>(wide, pcm, [=](auto... at) { form.Narrow8(at...); });
    else
      ConvertSamples<Form::kBytes, 2>(wide, pcm, [=](auto... at) { form.Narrow16(at...); });
  });
}

}  // namespace audio
