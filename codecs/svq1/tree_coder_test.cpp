/*
 * Measures what TreeCoder's lazy search loses against a recursion that tries each node with each
 * number of terms. Blocks are cut from a test film and coded under several prices for a bit, and
 * their cost is taken from the bits and samples that Write() gives. LeastCost() prices the same
 * blocks, and the two sums must agree to within a thousandth. Choose() is also tried with limits
 * at and just above the cost found.
 */
#include "codecs/svq1/tree_coder.h"

#include <gtest/gtest.h>

#include <numeric>

#include "codecs/macroblocks/pictures_testing.h"
#include "codecs/svq1/code_tables.h"
#include "codecs/svq1/codebook_vectors.h"

namespace svq1 {
namespace {

// Of every node with every number of terms.
f64 LeastCost(std::span<const i16> samples, int level, Coding coding, f64 scale) {
  const std::size_t size = samples.size();
  std::vector<int> left(samples.begin(), samples.end());
  const auto errorAgainst = [&](const i8* vector) {
    int error = 0;
    for (std::size_t i = 0; i < size; ++i) error += std::abs(left[i] - (vector ? vector[i] : 0));
    return error;
  };
  // With no terms no mean is sent either, so the whole of the samples counts as error.
  f64 least = kTermCodes[coding][level][0].length * scale + errorAgainst(nullptr);
  const int mean = MeanOf(std::reduce(left.begin(), left.end()), SamplesAt(level));
  for (int& sample : left) sample -= mean;
  for (int terms = 1; terms <= kMostTerms; ++terms) {
    const int bits = MeanCode(coding, mean).length + BitsOfTerms(coding, level, terms);
    least = std::min(least, bits * scale + errorAgainst(nullptr));
    if (level >= kLevelsWithStages || terms == kMostTerms) break;
    const i8* const stage = &kCodebookVectors[StartOfStage(level, coding, terms - 1)];
    const i8* nearest = stage;
    // Stages are chosen greedily, each on what the earlier ones left. Of equally near vectors the
    // first is kept.
    for (int index = 1; index < kVectorsInStage; ++index)
      if (errorAgainst(stage + index * size) < errorAgainst(nearest))
        nearest = stage + index * size;
    for (std::size_t i = 0; i < size; ++i) left[i] -= nearest[i];
  }
  if (level == 0) return least;
  // The lone `scale` pays for the one bit that tells whether a node splits. Level 0 cannot split
  // and has returned without it.
  return scale + std::min(least, LeastCost(samples.first(size / 2), level - 1, coding, scale) +
                                     LeastCost(samples.last(size / 2), level - 1, coding, scale));
}

TEST(Svq1TreeCoder, TheLazySearchFindsWhatAFullOneDoes) {
  const macroblocks::OwnedPicture picture = macroblocks::Converted(film::Film(144, 16, 0));
  f64 lazy = 0, full = 0;
  for (int x = 0; x < 128; x += kMacroblockSize)
    for (const Coding coding : {kIntraCoding, kInterCoding})
      for (const f32 scale : {0.0f, 0.5f, 1.25f, 6.0f}) {
        const auto own = FetchMacroblock(picture.luma.At(x, 0)),
                   next = FetchMacroblock(picture.luma.At(x + 2, 0));
        Block block;
        for (int i = 0; i < kMacroblockSamples; ++i)
          block[i] = own[i] - (coding == kInterCoding ? next[i] : 0);
        TreeCoder tree(block, coding, scale, false);
        ASSERT_TRUE(tree.Choose(0, 1e9f));
        BitWriter counter({});
        const Block coded = tree.Write(counter);
        f64 cost = static_cast<f64>(counter.BitPosition()) * scale;
        for (int i = 0; i < kMacroblockSamples; ++i) cost += std::abs(coded[i] - block[i]);
        lazy += cost;
        full += LeastCost(block, kTopLevel, coding, scale);

        // A total equal to the limit must be refused, and one that is 1 below it accepted.
        EXPECT_FALSE(TreeCoder(block, coding, scale, false).Choose(3, static_cast<f32>(cost + 3)));
        EXPECT_TRUE(TreeCoder(block, coding, scale, false).Choose(3, static_cast<f32>(cost + 4)));
      }
  EXPECT_NEAR(lazy / full, 1, 0.001);
}

}  // namespace
}  // namespace svq1
