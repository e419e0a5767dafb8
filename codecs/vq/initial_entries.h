#pragma once

#include <span>

#include "codecs/vq/vector.h"

namespace vq {

// A first codebook of about the wanted size, which is at least 5, and never above kMostEntries.
// Flat and busy vectors are split apart from each other, and get entries in proportion to their
// numbers: by distortion alone the busy ones would take nearly all.
Vectors InitialEntries(std::span<const Vector> vectors, int wanted);

}  // namespace vq
