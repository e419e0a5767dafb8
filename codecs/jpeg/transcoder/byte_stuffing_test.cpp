/*
 * Checks the fast stuffing and unstuffing of coded bytes against the simple forms in the plain
 * namespace. The first test feeds both the same random input and wants equal bytes, counts and
 * markers; the second pins the results on a small sequence worked out by hand.
 */
#include "codecs/jpeg/transcoder/byte_stuffing.h"

#include <gtest/gtest.h>

#include <random>
#include <vector>

namespace {

using namespace jpeg;
using Bytes = std::vector<u8>;

TEST(ByteStuffing, MatchesThePlainForms) {
  std::mt19937 random(1);
  for (int i = 0; i < 20000; ++i) {
    // From none to many 0xFF bytes, 0x00 behind some of them.
    const unsigned rarity = 1 + random() % 60;
    Bytes source(random() % 150);
    for (u8& byte : source) byte = random() % rarity == 0 ? 0xFF : random() % 4;

    // There are 0 to 9 bytes to spare, so a source with more 0xFF bytes than that does not fit,
    // and both forms have to say so.
    Bytes fast(source.size() + random() % 10, 0xAA), plain = fast;
    const auto stuffed = StuffJpegData(source, fast);
    EXPECT_EQ(stuffed, plain::StuffJpegData(source, plain));
    if (stuffed) {
      fast.resize(*stuffed);
      plain.resize(*stuffed);
      EXPECT_EQ(fast, plain);
    }

    fast.assign(source.size(), 0xAA);
    plain = fast;
    const UnstuffedRun a = UnstuffJpegData(source, fast), b = plain::UnstuffJpegData(source, plain);
    fast.resize(a.written);
    plain.resize(b.written);
    ASSERT_EQ(fast, plain);
    EXPECT_EQ(a.read, b.read);
    EXPECT_EQ(a.marker, b.marker);
  }
}

TEST(ByteStuffing, StopsAtMarkersAndDropsTheirFill) {
  const Bytes source{0x12, 0xFF, 0, 0x34, 0xFF, 0xFF, 0xD9, 0x56};
  Bytes destination(source.size());
  const UnstuffedRun run = plain::UnstuffJpegData(source, destination);
  EXPECT_EQ(run.marker, 0xD9);
  EXPECT_EQ(run.read, 7u);
  destination.resize(run.written);
  EXPECT_EQ(destination, Bytes({0x12, 0xFF, 0x34}));
  // The three bytes 0x12 0xFF 0x34 take four when stuffed, so this room is one byte short.
  Bytes tooSmall(destination.size());
  EXPECT_EQ(StuffJpegData(destination, tooSmall), std::nullopt);
}

}  // namespace
