#pragma once

#include <bitset>

#include "codecs/vq/refinement.h"

namespace vq {

// A codebook as the decoder holds it.
struct Codebook {
  static constexpr i16 kNeverSent = -1;  // of such an entry the decoder knows nothing

  Vectors entries;
  std::vector<i16> updates;  // how often each entry was sent since the whole codebook was
};

using EntrySet = std::bitset<kMostEntries>;

// What a strip says with one of its codebooks.
struct CodedVectors {
  EntrySet sent;
  std::vector<u8> numbers;  // an entry for each vector
};

// Makes a new codebook of about that size, all of whose entries are used and sent.
CodedVectors TrainCodebook(std::span<const Vector> vectors, int size, const Refinement& refinement,
                           Codebook& codebook);

// Adds or replaces about that many entries. Those that are not sent stay as they are.
CodedVectors UpdateCodebook(std::span<const Vector> vectors, int size, const Refinement& refinement,
                            Codebook& codebook);

}  // namespace vq
