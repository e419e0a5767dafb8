/*
 * Checks the entry search, the training and updating of codebooks, the choice of initial entries,
 * the refinement and the palette against small inputs whose right answer is known. Random vectors
 * come from fixed seeds, so each run sees the same data. The codebook tests share a fixture that
 * holds one codebook: Train fills it, Update builds on what is there, and Decoded looks numbers up
 * in its present state. The order of these calls within a test therefore matters.
 */
#include "codecs/vq/codebook.h"

#include <gtest/gtest.h>

#include <random>

#include "codecs/vq/initial_entries.h"
#include "codecs/vq/palette.h"
#include "support/cpu.h"

namespace vq {
namespace {

// Each value is one of some levels between 0 and 255; few levels make many ties.
Vectors RandomVectors(int count, u32 levels, u32 seed) {
  std::mt19937 random(seed);
  // Spreads the levels evenly from 0 to 255: four levels give 0, 85, 170 and 255. There must be at
  // least two, or the division is by zero.
  const auto next = [&] { return static_cast<i16>(random() % levels * 255 / (levels - 1)); };
  Vectors vectors(count);
  for (Vector& vector : vectors) vector = {{next(), next(), next(), next()}, next(), next()};
  return vectors;
}

Vector Gray(int value) {
  const auto luma = static_cast<i16>(value);
  return {{luma, luma, luma, luma}, 128, 128};
}

Vectors Repeated(const Vectors& vectors, int times) {
  Vectors all;
  while (times-- > 0) all.insert(all.end(), vectors.begin(), vectors.end());
  return all;
}

TEST(VqSearch, EveryKernelFindsWhatThePlainSearchFinds) {
  for (const u32 levels : {2, 4, 256})
    for (const int count : {1, 7, 8, 9, 100, 256}) {
      // The counts of entries lie on both sides of a full group of eight, and the two seeds keep
      // the vectors from being copies of the entries.
      const Vectors vectors = RandomVectors(500, levels, 1);
      const EntrySearch search(RandomVectors(count, levels, 2));
      const auto findWith = [&](Cpu level) {
        // The limit is held in a variable so that it lasts until the search has returned.
        const auto limit = LimitCpu(level);
        return search.Find(vectors);
      };
      const Matches expected = findWith(Cpu::kPlain);
      EXPECT_EQ(findWith(Cpu::kSse2), expected);
      EXPECT_EQ(findWith(Cpu::kAvx2), expected);
    }
}

TEST(VqSearch, ATieAtTheVeryEndOfTheRunGoesToTheLowerNumber) {
  for (const int side : {-10, 10}) {
    // Each luma value is off by 10, so both halves are 4 * 10 * 10 = 400 away. The reach is then
    // the root of 1600, or 40, and the brightnesses 360 and 440 lie exactly at the two ends of the
    // run around 400. Losing either end would show for one of the two sides.
    Vectors entries(8, Gray(100 + side));
    entries.resize(16, Gray(100 - side));
    EXPECT_EQ(EntrySearch(entries).Find(Gray(100)), (Match{0, 400}));
  }
}

class VqCodebook : public testing::Test {
 protected:
  CodedVectors Train(const Vectors& vectors, int size) {
    return TrainCodebook(vectors, size, Refinement::OfDetail(progress_), codebook_);
  }
  CodedVectors Update(const Vectors& vectors, int size) {
    return UpdateCodebook(vectors, size, Refinement::OfDetail(progress_), codebook_);
  }
  Vectors Decoded(const CodedVectors& coded) const {
    Vectors vectors;
    for (const u8 number : coded.numbers) vectors.push_back(codebook_.entries.at(number));
    return vectors;
  }

  StripProgress progress_;
  Codebook codebook_;
};

TEST_F(VqCodebook, FewVectorsAreTheirOwnEntriesAndEqualOnesShareOne) {
  const CodedVectors coded = Train({Gray(9), Gray(9), Gray(200)}, 8);
  EXPECT_EQ(codebook_.entries, (Vectors{Gray(9), Gray(200)}));
  EXPECT_EQ(coded.numbers, (std::vector<u8>{0, 0, 1}));
  EXPECT_EQ(coded.sent, 0b11);
  Train({}, 8);
  EXPECT_TRUE(codebook_.entries.empty());
}

TEST_F(VqCodebook, SplittingFindsEveryCluster) {
  Vectors vectors;
  // Since 7 and 12 have no common factor, the clusters take all twelve levels from 10 to 230, 20
  // apart but out of order. A distance of 4 allows one step in each luma value, which no entry of
  // a neighbouring cluster could meet.
  for (const int off : {0, -1, 1, 0})
    for (int cluster = 0; cluster < 12; ++cluster)
      vectors.push_back(Gray(10 + cluster * 7 % 12 * 20 + off));
  const Vectors decoded = Decoded(Train(vectors, 24));
  EXPECT_LE(codebook_.entries.size(), 24u);
  for (std::size_t i = 0; i < vectors.size(); ++i) EXPECT_LE(Distance(decoded[i], vectors[i]), 4);
}

TEST(VqInitialEntries, FlatVectorsGetTheirShareHoweverLittleTheyDiffer) {
  Vectors vectors = RandomVectors(100, 256, 7);
  // The grays run through 0 to 99 three times. They are 300 of 400 vectors, so their share of 40
  // entries is 30.
  for (int i = 0; i < 300; ++i) vectors.push_back(Gray(i * 37 % 100));
  const Vectors entries = InitialEntries(vectors, 40);
  EXPECT_EQ(std::ranges::count_if(entries, [](const Vector& e) { return e == Gray(e.luma[0]); }),
            30);
  EXPECT_NEAR(entries.size(), 40, 2);
}

TEST_F(VqCodebook, RefiningGoesOnUntilItGainsLittle) {
  const Vectors vectors = RandomVectors(2000, 256, 3);
  Vectors entries(vectors.begin(), vectors.begin() + 40);
  const auto distortion = [&] {
    f64 sum = 0;
    for (const Match& match : EntrySearch(entries).Find(vectors)) sum += match.distance;
    return sum;
  };
  const f64 first = distortion();
  Refine(vectors, entries, Refinement::OfDetail(progress_));
  const f64 refined = distortion();
  EXPECT_LT(refined, 0.7 * first);
  // One more pass must gain less than half a percent, which shows that Refine did not stop early.
  Assign(vectors, entries);
  EXPECT_GT(distortion(), 0.995 * refined);
}

TEST_F(VqCodebook, AnUpdateSendsOnlyWhatIsNew) {
  const Vectors known = RandomVectors(64, 256, 4);
  Train(known, 64);
  // The size allows 32 entries, but all vectors are matched exactly, so none is worth sending.
  EXPECT_EQ(Update(Repeated(known, 2), 32).sent, 0);

  Vectors vectors = Repeated(known, 2);
  vectors.push_back(Gray(3));
  const CodedVectors coded = Update(vectors, 32);
  EXPECT_EQ(coded.sent.count(), 1u);
  EXPECT_EQ(Decoded(coded), vectors);
  EXPECT_EQ(codebook_.updates[coded.numbers.back()], 0);
}

TEST_F(VqCodebook, AFullCodebookGivesUpTheUnusedEntriesThatChangedMostOften) {
  const Vectors known = RandomVectors(256, 256, 5);
  Train(known, 256);
  codebook_.updates[250] = 3;
  // Entries 200 to 255 are now unused, and 250 alone among them has a count above 0. It is
  // replaced, and its count goes from 3 to 4.
  Vectors vectors(known.begin(), known.begin() + 200);
  vectors.push_back(Gray(3));
  EXPECT_EQ(Update(vectors, 1).sent, EntrySet().set(250));
  EXPECT_EQ(codebook_.updates[250], 4);
}

TEST_F(VqCodebook, WithoutUnusedEntriesTheWorstAreRetrained) {
  Vectors vectors = RandomVectors(256, 200, 6);
  Train(vectors, 256);
  // Flipping low bits keeps the values within 0 to 255 and close to their old entries. Room for
  // two updates must go to 17 and 99, while the change of 1 at entry 5 is left.
  for (const auto& [number, by] : {std::pair{5, 1}, {17, 7}, {99, 3}})
    vectors[number].luma[0] ^= by;
  const CodedVectors coded = Update(vectors, 2);
  EXPECT_EQ(coded.sent.count(), 2u);
  EXPECT_EQ(codebook_.entries[17], vectors[17]);
  EXPECT_EQ(codebook_.entries[99], vectors[99]);
}

TEST(VqPalette, PixelsMakeUpForEachOtherAndMayTakeTheLastColour) {
  const pixels::Colour colours[] = {{0, 255, 255, 255}, {0, 255, 0, 0}, {0, 0, 0, 0}};
  const Palette palette(colours);
  EXPECT_EQ(palette.IndicesOf(Gray(0)), (std::array<u8, 4>{2, 2, 2, 2}));
  // No colour is near 120, so two black and two white pixels share the work, with a mean of 127.5.
  EXPECT_EQ(palette.IndicesOf(Gray(120)), (std::array<u8, 4>{2, 0, 2, 0}));
  EXPECT_EQ(palette.IndicesOf({{72, 72, 72, 72}, 92, 219}), (std::array<u8, 4>{1, 1, 1, 1}));
}

}  // namespace
}  // namespace vq
