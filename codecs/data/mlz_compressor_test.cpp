/*
 * Checks the MLZ compressor by expanding its streams again and by comparing single tokens byte for
 * byte. The fixture's Compress cuts the stream to its size and keeps the extra bytes in extra_,
 * which the round trip needs for its buffer. Failure shows as an empty stream, which no successful
 * call gives. The sources are generated, either from fixed seeds or from runs with known
 * distances.
 */
#include "codecs/data/mlz_compressor.h"

#include <gtest/gtest.h>

#include <memory>
#include <random>

#include "codecs/data/mlz_expander_testing.h"

namespace {

using Bytes = std::vector<u8>;

class MlzCompressor : public testing::Test {
 protected:
  // The stream; empty when it does not fit.
  Bytes Compress(const Bytes& source, std::size_t room) {
    Bytes stream(room);
    const auto compressed = compressor_->Compress(source, stream);
    extra_ = compressed ? compressed->extra : 0;
    stream.resize(compressed ? compressed->size : 0);
    return stream;
  }

  // The match finder's two tables of 65536 u32 take 512 KiB, which here lie outside the fixture
  // object.
  std::unique_ptr<mlz::Compressor> compressor_ = std::make_unique<mlz::Compressor>();
  u32 extra_ = 0;
};

// New bytes and repeats of earlier ones in turn; farthest says how far back those may lie.
Bytes Repetitive(std::size_t size, u32 farthest) {
  // The seed depends only on the case, so a failure can be repeated.
  std::mt19937 random(farthest);
  Bytes bytes{0};
  while (bytes.size() < size) {
    for (int i = random() % 20; i > 0; --i) bytes.push_back(static_cast<u8>(random()));
    const std::size_t distance = 1 + random() % std::min<std::size_t>(bytes.size(), farthest);
    // A distance shorter than the count copies bytes that this loop has just added; distance 1
    // gives a run.
    for (int i = random() % 150; i > 0; --i) bytes.push_back(bytes[bytes.size() - distance]);
  }
  bytes.resize(size);
  return bytes;
}

TEST_F(MlzCompressor, ExpandsToTheSourceInPlace) {
  for (const std::size_t size : {300, 5000, 300000})
    for (const u32 farthest : {3, 1500, 70000}) {
      const Bytes source = Repetitive(size, farthest);
      const Bytes stream = Compress(source, size);
      ASSERT_FALSE(stream.empty());
      EXPECT_LT(stream.size(), size * 3 / 4);
      Bytes buffer(size + extra_);
      std::copy(stream.begin(), stream.end(), buffer.end() - stream.size());
      ASSERT_EQ(mlz::ExpandInPlace(buffer, stream.size()), size);
      buffer.resize(size);
      EXPECT_EQ(buffer, source);
    }
}

TEST_F(MlzCompressor, ChoosesTokensByLengthAndDistance) {
  const auto compress = [&](const Bytes& source) { return Compress(source, source.size()); };
  // The first byte has nothing before it and becomes a literal. The other 19 match at distance 1,
  // one too many for a short match, so a long one follows with 0x40 | (19 - 4) and distance 0 + 1.
  EXPECT_EQ(compress(Bytes(20, 'A')), Bytes({0x80, 'A', 0x4F, 0, 0}));
  EXPECT_EQ(extra_, 4u);

  // The last bytes repeat the first ones across a run of zeros.
  const auto tail = [&](u32 distance, const Bytes& repeated) {
    Bytes source = repeated;
    source.resize(distance);
    source.insert(source.end(), repeated.begin(), repeated.end());
    const Bytes stream = compress(source);
    return Bytes(stream.end() - repeated.size(), stream.end());
  };
  // Length 3 is stored as 0 and distance 1024 as 0x3FF, whose upper two bits go into the first
  // byte.
  EXPECT_EQ(tail(1024, {1, 2, 3}), Bytes({0, 0x03, 0xFF}))
      << "the byte before belongs to the zeros";
  // One byte farther, a short match no longer reaches and three bytes are too few for a long one,
  // so they stay literals.
  EXPECT_EQ(tail(1025, {1, 2, 3}), Bytes({1, 2, 3}));
  EXPECT_EQ(tail(1025, {1, 2, 3, 4}), Bytes({0, 0x40, 0x04, 0x00}));
  EXPECT_EQ(tail(65536, {1, 2, 3, 4}), Bytes({0, 0x40, 0xFF, 0xFF}));
  EXPECT_EQ(tail(65537, {1, 2, 3, 4}), Bytes({1, 2, 3, 4}));
}

TEST_F(MlzCompressor, MatchesARunWhereAsMuchOfItIsLeft) {
  constexpr std::pair<char, int> kRuns[] = {{'a', 50}, {'b', 5}, {'a', 60}, {'c', 5},
                                            {'a', 40}, {'d', 5}, {'a', 50}, {'b', 5}};
  Bytes source;
  for (const auto& [byte, length] : kRuns) source.insert(source.end(), length, byte);
  const Bytes stream = Compress(source, source.size());
  // The last 55 bytes equal the first 55, which lie 165 back. The run of 60 in between offers only
  // 50, because c follows it and not b.
  EXPECT_EQ(Bytes(stream.end() - 3, stream.end()), (Bytes{0x40 | (55 - 4), 0, 165 - 1}));
}

TEST_F(MlzCompressor, AnswersNothingWhenTheStreamDoesNotFit) {
  EXPECT_TRUE(Compress({}, 0).empty());
  // One literal takes two bytes, which is longer than the source whatever the room.
  EXPECT_TRUE(Compress({1}, 200).empty());
  std::mt19937 random(1);
  Bytes noise(70000);
  for (u8& byte : noise) byte = static_cast<u8>(random());
  // Literal runs cost one byte more for every 128, so noise cannot fit its own size.
  EXPECT_TRUE(Compress(noise, 2 * noise.size()).empty());

  const Bytes source = Repetitive(5000, 1500);
  const std::size_t size = Compress(source, source.size()).size();
  // Room for exactly the stream is enough.
  EXPECT_EQ(Compress(source, size).size(), size);
  EXPECT_TRUE(Compress(source, size - 1).empty());
}

}  // namespace
