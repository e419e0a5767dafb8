#pragma once

#include "codecs/vq/entry_search.h"
#include "codecs/vq/strip_progress.h"

// The generalised Lloyd iteration: each vector goes to its nearest entry, and each entry to the
// centroid of its vectors.
namespace vq {

// How far a codebook is refined, and who follows that.
struct Refinement {
  f64 leastGain;  // of a pass, as a part of the distortion that it leaves
  int firstStep;
  StripProgress& progress;

  static Refinement OfDetail(StripProgress& progress) {
    return {0.005, StripProgress::kDetailStep, progress};
  }
  static Refinement OfSmooth(StripProgress& progress) {
    return {0.0005, StripProgress::kSmoothStep, progress};
  }
};

// One pass. An entry without vectors becomes all zero.
Matches Assign(std::span<const Vector> vectors, Vectors& entries);

// Passes until they gain too little. Answers the matches of the last.
Matches Refine(std::span<const Vector> vectors, Vectors& entries, const Refinement& refinement);

}  // namespace vq
