#pragma once

#include <bit>
#include <span>

#include "standin/sound/chain/samples.h"

// Linear PCM of every size and order, to and from the samples of a chain.

enum class SampleKind { kUnsigned, kSigned, kFloat };

struct SampleForm {
  SampleKind kind;
  u32 bytes;  // integers 1 to 4, floats 4 or 8
  std::endian order;
};

constexpr SampleForm kNative16{SampleKind::kSigned, 2, std::endian::native};

// Both convert as many samples as the two sides hold.
void ReadSamples(const SampleForm& form, std::span<const u8> from, std::span<Sample> to);
// Integers are rounded, half a step upward, and held to full scale; no dither is added.
void WriteSamples(const SampleForm& form, std::span<const Sample> from, std::span<u8> to);
