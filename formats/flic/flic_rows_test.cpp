/*
 * Tests the row coders in three ways: against bytes worked out by hand, against a slower coder
 * that takes one unit at a time, and by a round trip through the decoder. Coded runs a coder over
 * a whole picture, and Altered makes the random ones. The generators start from their default
 * seed, so a failing round fails again on the next run.
 */
#include "formats/flic/flic_rows.h"

#include <gtest/gtest.h>

#include <random>

#include "codecs/flic/flic_decoder.h"
#include "codecs/flic/flic_frame_testing.h"

namespace flic {
namespace {

using Bytes = std::vector<u8>;

// The Picture points into the vector, which must outlive it.
Picture PictureOf(const Bytes& pixels, std::size_t width) {
  return {pixels.data(), width, width, pixels.size() / width};
}

Bytes Coded(const Bytes& pixels, const Bytes* previous, std::size_t width) {
  // The densest output is a delta of changed rows one pixel wide: two bytes for the pixel and two
  // for the packet count, besides the row count in front.
  Bytes bytes(5 * pixels.size() + 16);
  ByteWriter out(bytes);
  if (previous)
    WriteWordDelta(PictureOf(pixels, width), PictureOf(*previous, width), out);
  else
    WriteByteRuns(PictureOf(pixels, width), out);
  EXPECT_TRUE(out.Ok());
  bytes.resize(out.Position());
  return bytes;
}

// The plain form of both coders: one unit after the other, with one that is pending.
class PlainRowCoder {
 public:
  explicit PlainRowCoder(bool delta) : delta_(delta) {}

  // A unit stays pending until the next one shows whether it begins a run. The first repeat writes
  // out the literals that lie before the run; the 128th equal unit closes a run of 127 and is
  // pending anew.
  void Changed(const Bytes& unit) {
    if (repeats_ > 0 && unit == pending_) {
      WriteLiteral();
      if (repeats_ == 127) Settle();
    } else {
      Settle();
    }
    pending_ = unit;
    ++repeats_;
  }
  void Unchanged(const Bytes& unit) {
    Close();
    // 128 unchanged words are 256 bytes: a skip of 254, then a filler that writes the last word
    // again and leaves skip_ at 0.
    if (skip_ < 254)
      skip_ += 2;
    else
      WritePacket(1, unit, true);
  }
  // The count of packets and the packets, without fillers at the end.
  Bytes Finish() {
    Close();
    bytes_.resize(keptBytes_);
    if (delta_) bytes_.insert(bytes_.begin(), static_cast<u8>(keptPackets_ >> 8));
    bytes_.insert(bytes_.begin(), static_cast<u8>(keptPackets_));
    return bytes_;
  }

 private:
  void Close() {
    // Settle goes first, as it may add a single pending unit to the literals written next.
    Settle();
    WriteLiteral();
  }
  void Settle() {
    if (repeats_ > 1) WritePacket(delta_ ? -repeats_ : repeats_, pending_);
    if (repeats_ == 1) literal_.insert(literal_.end(), pending_.begin(), pending_.end());
    if (literal_.size() == 127 * pending_.size()) WriteLiteral();
    repeats_ = 0;
  }
  void WriteLiteral() {
    const int size = static_cast<int>(literal_.size());
    if (size > 0) WritePacket(delta_ ? size / 2 : -size, std::exchange(literal_, {}));
  }
  void WritePacket(int count, const Bytes& data, bool isFiller = false) {
    if (delta_) bytes_.push_back(static_cast<u8>(std::exchange(skip_, 0)));
    bytes_.push_back(static_cast<u8>(count));
    bytes_.insert(bytes_.end(), data.begin(), data.end());
    ++packets_;
    // Fillers move neither mark, so Finish cuts off those that no change follows.
    if (!isFiller) keptBytes_ = bytes_.size(), keptPackets_ = packets_;
  }

  const bool delta_;
  Bytes bytes_, pending_, literal_;
  int repeats_ = 0, skip_ = 0, packets_ = 0, keptPackets_ = 0;
  std::size_t keptBytes_ = 0;
};

// Stretches of noise, of one value and of what was there, in lengths around the limits of packets.
Bytes Altered(Bytes pixels, std::minstd_rand& random) {
  constexpr std::size_t kLengths[] = {1,   2,   3,   17,  126, 127, 128,
                                      253, 254, 255, 256, 258, 512, 514};
  for (std::size_t at = 0; at < pixels.size();) {
    const std::size_t end = std::min(pixels.size(), at + kLengths[random() % std::size(kLengths)]);
    const auto kind = random() % 3, value = random();
    for (; at < end; ++at)
      if (kind > 0) pixels[at] = static_cast<u8>(kind == 1 ? value : random() >> 8);
  }
  return pixels;
}

TEST(FlicRows, KnownBytes) {
  EXPECT_EQ(Coded(Bytes(300, 7), nullptr, 300), (Bytes{3, 0x7F, 7, 0x7F, 7, 0x2E, 7}));
  EXPECT_EQ(Coded({4, 4}, nullptr, 1), (Bytes{1, 0xFF, 4, 1, 0xFF, 4}));
  const Bytes zeros(18), changed{0, 0, 0, 0, 0, 0, 0, 0, 0, 1, 1, 1, 1, 2, 2, 0, 0, 5};
  // Row 0 becomes the row skip 0xFFFF. Row 1 gives its odd last pixel as 0x8005, a run of two
  // words 1 1 and the literal word 2 2; the unchanged word behind them costs nothing.
  EXPECT_EQ(Coded(changed, &zeros, 9),
            (Bytes{1, 0, 0xFF, 0xFF, 5, 0x80, 2, 0, 0, 0xFE, 1, 1, 0, 1, 2, 2}));
  EXPECT_EQ(Coded(zeros, &zeros, 9), (Bytes{0, 0}));

  const Bytes tall(20001);
  Bytes lastChanged = tall;
  lastChanged.back() = 3;
  // 20000 equal rows take two skips: 16384 as 0xC000 and 3616 as 0xF1E0.
  EXPECT_EQ(Coded(lastChanged, &tall, 1), (Bytes{1, 0, 0, 0xC0, 0xE0, 0xF1, 3, 0x80, 0, 0}));
}

TEST(FlicRows, SearchingMakesTheBytesOfThePlainForm) {
  std::minstd_rand random;
  for (int round = 0; round < 400; ++round) {
    // An even width leaves no last pixel to be coded apart, which the plain form does not know.
    const std::size_t width = 2 + 2 * (random() % 700);
    const Bytes before = Altered(Bytes(width), random), row = Altered(before, random);
    PlainRowCoder runs(false), delta(true);
    for (const u8 pixel : row) runs.Changed({pixel});
    ASSERT_EQ(Coded(row, nullptr, width), runs.Finish()) << round;

    if (row == before) continue;
    for (std::size_t x = 0; x < width; x += 2) {
      const Bytes word{row[x], row[x + 1]};
      word == Bytes{before[x], before[x + 1]} ? delta.Unchanged(word) : delta.Changed(word);
    }
    const Bytes coded = Coded(row, &before, width);
    ASSERT_EQ(Bytes(coded.begin() + 2, coded.end()), delta.Finish()) << round;
  }
}

TEST(FlicRows, TheDecoderGetsThePixelsBack) {
  std::minstd_rand random;
  for (const int width : {1, 2, 33, 640, 1001}) {
    constexpr int kHeight = 9;
    Bytes pixels(width * kHeight), drawn(4 * pixels.size());
    StandingPicture standing;
    for (int round = 0; round < 10; ++round) {
      // The delta is taken from the picture that the decoder drew last, which `standing` keeps
      // between rounds.
      const Bytes before = std::exchange(pixels, Altered(pixels, random));
      const Bytes bytes = FrameBytes(
          {{round ? kWordDelta : kByteRun, Coded(pixels, round ? &before : nullptr, width)}});
      Frame frame;
      ASSERT_EQ(ReadFrame(bytes, frame), kSuccess);
      DrawFrame(frame, pixels::kBgra, {}, {drawn.data(), 4 * width, width, kHeight}, standing);
      ASSERT_TRUE(std::ranges::equal(standing.indices, pixels)) << width << ", " << round;
    }
  }
}

}  // namespace
}  // namespace flic
