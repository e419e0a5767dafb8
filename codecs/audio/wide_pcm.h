#pragma once

#include <bit>
#include <span>

#include "support/types.h"

// Conversions between linear PCM of 8 or 16 bits and its wide forms. Samples of 8 bits are unsigned
// with 128 as silence, samples of 16 bits signed and in native order.
namespace audio {

enum class WideForm { kFloat32, kFloat64, kInteger24, kInteger32 };

constexpr u32 BytesPerSample(WideForm form) {
  switch (form) {
    case WideForm::kInteger24:
      return 3;
    case WideForm::kFloat64:
      return 8;
    default:
      return 4;
  }
}

// How float samples map to full scale: (sample - offset) / scale lies between -1 and 1. The second
// pair is only kept for those who set it.
struct FloatScaleRecord {
  f64 scale = 1, offset = 0;
  f64 secondScale = 1, secondOffset = 0;
};

// Both convert as many samples as source and destination hold. Integers widen by repeating their
// bits, so that full scale stays full scale.
void WidenPcm(std::span<const u8> pcm, u32 bitsPerSample, WideForm form, std::endian order,
              std::span<u8> wide);

// Floats are cut toward zero and wrap beyond full scale. What no 32-bit integer could hold is
// silence: infinities, numbers that are none, and values of 65536 times full scale or more.
void NarrowPcm(std::span<const u8> wide, WideForm form, std::endian order,
               const FloatScaleRecord& scale, u32 bitsPerSample, std::span<u8> pcm);

}  // namespace audio
