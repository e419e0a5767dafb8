/*
 * Converts linear PCM bytes to samples and back. The form, known at run time, is first turned into
 * a coding type that has size and byte order as template arguments; the conversion loop is then
 * instantiated for that type, so that the form is not examined again for each sample. Integers go
 * through a 32-bit word with their value at its top, while floats are reinterpreted bit by bit.
 * Nothing is kept between calls.
 */
#include "standin/sound/chain/pcm_samples.h"

#include <algorithm>

#include "support/avx2.h"
#include "support/byte_order.h"

namespace {

constexpr f64 kFullScale = 0x1p31;

template <class Word, std::endian order>
Word Load(const u8* from) {
  return order == std::endian::big ? LoadBig<Word>(from) : LoadLittle<Word>(from);
}

template <std::endian order, class Word>
void Store(u8* to, Word word) {
  order == std::endian::big ? StoreBig(to, word) : StoreLittle(to, word);
}

// Integers of all sizes pass through the top of 32 bits, where unsigned ones differ in one bit.
template <u32 bytes, std::endian order>
struct Integers {
  static constexpr u32 kBytes = bytes, kShift = 32 - 8 * bytes;
  // Half of one step of the target size, as seen in 32 bits: 1 << 23 for one byte, 128 for three.
  // For four bytes it is 0, so there the fraction is cut off instead.
  static constexpr i32 kHalfStep = (1 << kShift) / 2;
  static constexpr u32 kHighAt = order == std::endian::big ? 0 : 1;  // of 24 bits: the upper 16
  using Word = std::conditional_t<bytes == 1, u8, std::conditional_t<bytes == 2, u16, u32>>;

  Sample Read(const u8* from) const {
    u32 bits;
    if constexpr (bytes == 3)
      bits = u32{Load<u16, order>(from + kHighAt)} << 8 | from[2 - 2 * kHighAt];
    else
      bits = Load<Word, order>(from);
    // The shift brings the sign bit of each size to bit 31. An unsigned byte of 128 becomes
    // 0x80000000, which the flip turns into 0, the silent level.
    return static_cast<i32>(bits << kShift ^ signFlip) / kFullScale;
  }

  void Write(u8* to, Sample sample) const {
    f64 wide = sample * kFullScale;
    wide = wide == wide ? wide : 0;  // what is no number is silent
    // Infinities pass the test above and are held here. The upper limit leaves room for the half
    // step: for one byte, 2^31 - 1 - 2^23 plus 2^23 is 0x7FFFFFFF, which shifts down to 127 rather
    // than wrapping to -128. NaN has to be gone by now, since min and max would hand it on to the
    // cast.
    wide = std::min(std::max(wide, lowest), highest);
    // As unsigned 24-bit, 0.25 is 0x20000000, with the half step 0x20000080, flipped 0xA0000080,
    // and shifted 0xA00000.
    const u32 bits = (static_cast<u32>(static_cast<i32>(wide) + kHalfStep) ^ signFlip) >> kShift;
    if constexpr (bytes == 3) {
      Store<order>(to + kHighAt, static_cast<u16>(bits >> 8));
      to[2 - 2 * kHighAt] = static_cast<u8>(bits);
    } else {
      Store<order>(to, static_cast<Word>(bits));
    }
  }

  u32 signFlip;
  // No constants: with those the compiler compares and blends where one instruction would do.
  f64 lowest = -kFullScale, highest = kFullScale - 1 - kHalfStep;
};

template <class Float, class Word, std::endian order>
struct Floats {
  static constexpr u32 kBytes = sizeof(Float);

  Sample Read(const u8* from) const { return std::bit_cast<Float>(Load<Word, order>(from)); }
  void Write(u8* to, Sample sample) const {
    Store<order>(to, std::bit_cast<Word>(static_cast<Float>(sample)));
  }
};

// Calls the action with the one of the above that the form is.
template <std::endian order, class Action>
void WithCodingIn(const SampleForm& form, const Action& action) {
  if (form.kind == SampleKind::kFloat)
    return form.bytes == 4 ? action(Floats<f32, u32, order>()) : action(Floats<f64, u64, order>());
  const u32 signFlip = form.kind == SampleKind::kUnsigned ? 0x80000000 : 0;
  switch (form.bytes) {
    // A single byte has no order, so both orders share one coding.
    case 1:
      return action(Integers<1, std::endian::native>{signFlip});
    case 2:
      return action(Integers<2, order>{signFlip});
    case 3:
      return action(Integers<3, order>{signFlip});
    default:
      return action(Integers<4, order>{signFlip});
  }
}

template <class Action>
void WithCoding(const SampleForm& form, const Action& action) {
  form.order == std::endian::big ? WithCodingIn<std::endian::big>(form, action)
                                 : WithCodingIn<std::endian::little>(form, action);
}

}  // namespace

void ReadSamples(const SampleForm& form, std::span<const u8> from, std::span<Sample> to) {
  const auto loop = [](auto coding, const u8* bytes, Sample* samples, std::size_t count) {
    for (std::size_t i = 0; i < count; ++i) samples[i] = coding.Read(bytes + i * coding.kBytes);
  };
  // A sample that is cut short at the end is left out: 7 bytes of 16-bit sound give 3 samples.
  const std::size_t count = std::min(from.size() / form.bytes, to.size());
  WithCoding(form,
             [&](auto coding) { RunVectorized(loop, coding, from.data(), to.data(), count); });
}

void WriteSamples(const SampleForm& form, std::span<const Sample> from, std::span<u8> to) {
  const auto loop = [](auto coding, const Sample* samples, u8* bytes, std::size_t count) {
    for (std::size_t i = 0; i < count; ++i) coding.Write(bytes + i * coding.kBytes, samples[i]);
  };
  const std::size_t count = std::min(from.size(), to.size() / form.bytes);
  WithCoding(form,
             [&](auto coding) { RunVectorized(loop, coding, from.data(), to.data(), count); });
}
