/*
 * Reads and writes single samples by a form that is derived once from a sound record. Every value
 * is aligned to the top of 32 bits, so sizes convert into each other by dropping or adding low
 * bytes.
 */
#include "standin/sound/pcm_samples.h"

namespace {

// ITU-T G.711: sign, three bits of exponent, four of mantissa, a half step added.
i32 DecodeMuLaw(u8 code) {
  code = ~code;
  const i32 magnitude = (((code & 15) * 2 + 33) << (code >> 4 & 7)) - 33;
  // The largest magnitude is 8031, just under 2^13, so 18 more bits fill the range.
  return (code & 0x80 ? -magnitude : magnitude) * (1 << 18);
}

i32 DecodeALaw(u8 code) {
  code ^= 0xD5;
  const i32 exponent = code >> 4 & 7, mantissa = (code & 15) * 2 + 1;
  // Exponent 0 has no implied leading bit; the largest magnitude is 63 << 6 = 4032.
  const i32 magnitude = exponent == 0 ? mantissa : (mantissa + 32) << (exponent - 1);
  return (code & 0x80 ? -magnitude : magnitude) * (1 << 19);
}

}  // namespace

SampleForm FormOf(const SoundBufferRecord& sound) {
  const bool is8Bit = sound.sampleSize == 8;
  const bool isRaw = sound.format != 'twos' && sound.format != 'sowt';
  if (sound.format == 'ulaw' || sound.format == 'alaw') return {sound.format, 1, false, false};
  return {sound.format, sound.sampleSize / 8u, isRaw && is8Bit, sound.format != 'sowt'};
}

i32 ReadSample(const SampleForm& form, const u8* from) {
  if (form.format == 'ulaw') return DecodeMuLaw(*from);
  if (form.format == 'alaw') return DecodeALaw(*from);
  u32 sample = 0;
  for (u32 i = 0; i < form.bytes; ++i)
    sample = sample << 8 | from[form.isBig ? i : form.bytes - 1 - i];
  sample <<= 32 - 8 * form.bytes;
  // Flipping the top bit moves the middle of unsigned sound to zero: the byte 0x80 becomes 0.
  return static_cast<i32>(form.isUnsigned ? sample ^ 0x80000000 : sample);
}

void WriteSample(const SampleForm& form, i32 sample, u8* to) {
  const u32 bits = form.isUnsigned ? sample ^ 0x80000000 : sample;
  for (u32 i = 0; i < form.bytes; ++i)
    to[form.isBig ? i : form.bytes - 1 - i] = static_cast<u8>(bits >> (24 - 8 * i));
}
