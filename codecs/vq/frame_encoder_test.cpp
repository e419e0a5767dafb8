/*
 * Sends whole frames through the encoder and judges them by what a separate decoder makes of the
 * bytes. Link joins the two and compares their codebooks after each frame. Both sides carry their
 * state from one Send to the next, so the frames of a test form a sequence, and a test that wants
 * a clean start makes a new Link. The checks cover frame types, strip and chunk layout, picture
 * error, the keeping of a data rate and equal output for all processor levels.
 */
#include <gtest/gtest.h>

#include <cmath>

#include "codecs/vq/encoder_testing.h"
#include "codecs/vq/reference_decoder_testing.h"
#include "support/cpu.h"

namespace vq {
namespace {

using macroblocks::Rgb;
using Bytes = std::vector<u8>;
using reference::vq::Picture;
using Shown = reference::vq::BlockKind;

film::Frame Flat(int width, int height, Rgb colour) {
  return film::Paint(width, height, [&](int, int) { return colour; });
}

// The root of the mean square, over red, green and blue.
f64 Error(const Picture& picture, const film::Frame& frame) {
  f64 sum = 0;
  for (std::size_t i = 0; i < picture.pixels.size(); ++i)
    for (int at = 1; const int sample : picture.pixels[i].Rgb())
      sum += std::pow(sample - frame.bytes[4 * i + at++], 2);
  return std::sqrt(sum / (3 * picture.pixels.size()));
}

int Count(const Picture& picture, Shown kind) {
  return static_cast<int>(std::ranges::count(picture.blocks, kind));
}

// Goes over all the decoder's numbers, also those past the end of the encoder's codebook. An entry
// must be present on one side exactly if it is on the other, as an update may otherwise rely on
// something that never arrived.
void ExpectSame(const Codebook& saved, const reference::vq::Codebook& received) {
  for (std::size_t number = 0; number < received.size(); ++number) {
    const bool sent =
        number < saved.updates.size() && saved.updates[number] != Codebook::kNeverSent;
    ASSERT_EQ(received[number].has_value(), sent) << number;
    if (!sent) continue;
    // The decoder keeps chroma around 0 and the encoder around 128, so a received 5 stands for
    // 133.
    Vector entry{{},
                 static_cast<i16>(received[number]->u + 128),
                 static_cast<i16>(received[number]->v + 128)};
    std::ranges::copy(received[number]->luma, entry.luma.begin());
    ASSERT_EQ(entry, saved.entries[number]) << number;
  }
}

// An encoder with a decoder behind it, which must hold the same codebooks after every frame.
struct Link : TestEncoder {
  reference::vq::Decoder decoder{};

  const Picture& Send(const film::Frame& frame, FrameType type = kInterFrame) {
    const Picture& picture = decoder.Decode(Encode(frame, type));
    EXPECT_EQ(last.similarity == 0, picture.keyFrame);
    // With a palette the decoder receives indices where the encoder keeps luma and chroma, so the
    // codebooks cannot be compared.
    for (std::size_t strip = 0; strip < picture.strips.size() && !palette; ++strip) {
      ExpectSame(last.history.codebooks[strip].detail, picture.strips[strip].detail);
      ExpectSame(last.history.codebooks[strip].smooth, picture.strips[strip].smooth);
    }
    return picture;
  }
};

TEST(VqFrames, TheDecoderFollowsStillnessMotionNoiseACutAndANewSize) {
  const film::Shot still{.pan = {}, .noise = 0};
  const struct {
    film::Frame frame;
    bool keyFrame;
    int leastSimilarity;
    f64 mostError;
  } frames[] = {
      {film::Film(320, 180, 0, still), true, 0, 8},  // there is nothing to go on from
      {film::Film(320, 180, 0, still), false, 254, 8},
      {film::Film(320, 180, 1, still), false, 220, 8},
      {film::Film(320, 180, 2), false, 1, 9},
      {film::Film(320, 180, 3), false, 1, 9},
      {film::Noise(320, 180, 1), true, 0, 75},
      {film::Noise(320, 180, 2), false, 1, 75},
      {film::Film(400, 244, 0), true, 0, 8},
      {film::Film(400, 244, 1), false, 1, 9},
  };
  Link link;
  // All frames are asked for as inter frames, so the key frames here are the encoder's own choice:
  // at the start, at the cut to noise and at the new size. The second frame of noise must not be
  // one again. The repeated picture has to reach 254, the highest similarity there is.
  for (int number = 0; const auto& [frame, keyFrame, leastSimilarity, mostError] : frames) {
    SCOPED_TRACE(number++);
    const Picture& picture = link.Send(frame);
    EXPECT_EQ(picture.keyFrame, keyFrame);
    EXPECT_GE(link.last.similarity, leastSimilarity);
    EXPECT_LT(Error(picture, frame), mostError);
    if (!keyFrame) continue;
    // A decoder that has seen nothing must show the same picture, so a key frame may not lean on
    // earlier frames.
    EXPECT_EQ(reference::vq::Decoder().Decode(link.last.bytes).pixels, picture.pixels);
  }
}

TEST(VqFrames, TheDecoderFollowsAGrayFilm) {
  Link link{{.depth = 40}};
  for (int number = 0; number < film::kMixedFrames; ++number) {
    const film::Frame frame = film::Mixed(96, 64, number);
    const Picture& picture = link.Send(frame);
    // The history keeps skipped blocks as they were last coded. This measures the loss of coding,
    // therefore, and not how far a skipped block lags behind the film.
    const Plane& luma = link.last.history.planes[0].y;
    int difference = 0;
    for (int at = 0; at < 96 * 64; ++at)
      difference += std::abs(picture.pixels[at].y - luma.samples[at]);
    EXPECT_LT(difference, (number < 21 ? 4 : 12) * 96 * 64) << number;
  }
}

TEST(VqFrames, OnlyTheBlocksThatChangedAreCoded) {
  film::Frame frame = film::Film(64, 32, 0);
  Link link;
  // A copy, because the comparison below needs this picture after the decoder has gone on.
  const Picture before = link.Send(frame);
  // Eight bytes are two pixels, 21 and 22, in rows 9 and 10. They lie within one block, the one at
  // column 5 and row 2.
  for (const int y : {9, 10}) std::fill_n(&frame.bytes[4 * (y * 64 + 21)], 8, 255);
  const Picture& picture = link.Send(frame);
  for (int at = 0; at < 64 * 32; ++at) {
    const bool changed = at % 64 / 4 == 5 && at / 64 / 4 == 2;
    ASSERT_TRUE(changed || picture.pixels[at] == before.pixels[at]) << at;
  }
  EXPECT_GT(picture.pixels[9 * 64 + 21].y, 240);
  // The frame has 16 x 8 blocks, and one of them is coded.
  EXPECT_EQ(Count(picture, Shown::kSkipped), 16 * 8 - 1);
}

TEST(VqFrames, StripsByTheNumberOfPixels) {
  const struct {
    int width, height;
    std::vector<int> heights;
  } cases[] = {
      {4, 4, {4}},      {176, 144, {144}}, {320, 240, {120, 120}}, {400, 244, {84, 84, 76}},
      {20'000, 4, {4}}, {6000, 16, {8, 8}}};
  // The last two sizes show how whole blocks limit the strips. 6000 x 16 has pixels enough for
  // three, but a third of 16 rounds up to 8, which leaves two. At 20000 x 4 two strips would be
  // due, yet there is a single row of blocks.
  for (const auto& [width, height, expected] : cases) {
    Link link{{.size = {.quality = 0}}};
    std::vector<int> heights;
    for (const auto& strip : link.Send(Flat(width, height, {1, 2, 3})).strips) {
      EXPECT_EQ(strip.type, heights.empty() ? 0x10 : 0x11);
      heights.push_back(strip.height);
    }
    EXPECT_EQ(heights, expected);
  }
}

// From 1 to 66 blocks, the flag words end at every place among the blocks.
TEST(VqFrames, FlagWordsStandWhereTheDecoderNeedsThem) {
  for (int blocks = 1; blocks <= 66; ++blocks) {
    Link link;
    film::Frame frame = film::Film(4 * blocks, 4, 0, {.withObject = false});
    EXPECT_LT(Error(link.Send(frame), frame), 6) << blocks;
    // Blackens the last blocks + 3 pixels of the bottom row. That is at least the four pixels of
    // the last block, and about a quarter of all blocks. Five blocks, for example, have 8 black
    // pixels, so two change and three may be skipped. The last block's flags are the ones that a
    // misplaced word would spoil.
    std::fill(frame.bytes.end() - 4 * (blocks + 3), frame.bytes.end(), 0);
    EXPECT_NE(link.Send(frame).blocks.back(), Shown::kSkipped) << blocks;
  }
}

TEST(VqFrames, WithoutRoomForDetailBlocksHaveNoFlags) {
  Link link{{.depth = 40, .size = {.rate = DataRate{1024, 0, 100, 1, false}}}};
  // Gray entries add 4 to the codebook types 0x20 and 0x22, and 0x32 is the chunk of smooth blocks
  // without flags.
  EXPECT_EQ(link.Send(film::Film(160, 120, 0)).strips[0].chunkTypes,
            (std::array{0x24, 0x26, 0x32}));
  // The detail codebook begins with an update.
  link.size = {.quality = 1024};
  const Picture& picture = link.Send(film::Film(160, 120, 1));
  // The same codebooks with 1 added for an update, then blocks with both kinds of flags.
  EXPECT_EQ(picture.strips[0].chunkTypes, (std::array{0x25, 0x27, 0x31}));
  EXPECT_GT(Count(picture, Shown::kDetail), 0);
}

TEST(VqFrames, TheErrorFallsAsTheQualityRises) {
  const film::Frame frame = film::Film(320, 240, 0);
  const auto errorAt = [&](u32 quality) {
    // Each quality gets a new Link, so that no history helps the later ones.
    Link link{{.size = {.quality = quality}}};
    const f64 error = Error(link.Send(frame), frame);
    const i32 budget = FrameBudget(link.size, 320 * 240, kKeyFrame);
    // The frame must come within 5 percent of its budget, from above as well as from below.
    EXPECT_NEAR(link.last.bytes.size(), budget, budget / 20) << quality;
    return error;
  };
  for (const u32 quality : {0, 256, 512}) EXPECT_LT(errorAt(quality + 256), errorAt(quality));
  // Above 768 the detail codebook is full, and more detail blocks gain nothing on this texture.
  EXPECT_LT(errorAt(1024), errorAt(512));
}

TEST(VqFrames, BusyPicturesKeepTheDataRate) {
  constexpr int kShare = 4096, kFrames = 48;
  for (const u32 keyFrameRate : {1, 24}) {
    // Ten shares a second at 100 milliseconds a frame leave kShare bytes for each frame.
    Link link{{.size = {.rate = DataRate{10 * kShare, 0, 100, keyFrameRate, true}}}};
    DataRate& rate = *link.size.rate;
    for (u32 number = 0; number < kFrames; ++number) {
      // The quality that noise forces must not outlast it.
      link.Send(number == 3 ? film::Noise(160, 120, 1) : film::Film(160, 120, number),
                number % keyFrameRate == 0 ? kKeyFrame : kInterFrame);
      // The test keeps the account as a caller would: each frame adds what it took beyond its
      // share, and the next one is planned with the sum.
      rate.overrun += static_cast<i32>(link.last.bytes.size()) - kShare;
      rate.firstFrame = false;
    }
    EXPECT_LE(rate.overrun, 0) << keyFrameRate;
    // The 48 frames may use up to 196608 bytes in all. Leaving more than a tenth of that unused
    // also fails, as quality would be wasted.
    EXPECT_GT(rate.overrun, -kFrames * kShare / 10) << keyFrameRate;
  }
}

TEST(VqFrames, ASlideShowStaysSharpWithinADataRate) {
  constexpr i32 kRate = 40000;
  Link link{{.size = {.rate = DataRate{kRate, 0, 100, 0, true}}}};
  DataRate& rate = *link.size.rate;
  // Kept as a floating-point sum, so that the fractions cut off for rate.overrun do not pile up
  // from frame to frame.
  f64 overrun = 0;
  const auto compress = [&](const film::Frame& frame, f64 seconds) {
    rate.frameDuration = static_cast<u32>(1000 * seconds);
    const f64 error = Error(link.Send(frame), frame);
    overrun += static_cast<f64>(link.last.bytes.size()) - kRate * seconds;
    rate.overrun = static_cast<i32>(overrun);
    rate.firstFrame = false;
    // The second value is the signal-to-noise ratio in decibels. The 29 asked for below
    // corresponds to an error of about 9 levels.
    return std::pair(link.last.bytes.size(), 20 * std::log10(255 / error));
  };
  const auto [worst, used] = film::CompressSlideShow(160, 120, kRate, compress);
  EXPECT_GT(worst, 29);
  EXPECT_LE(used, 1);
}

TEST(VqFrames, ASlowFadeIsFollowed) {
  Link link;
  // One level a frame is a very small change, but it must not be skipped for long. The picture may
  // lag by one level at most, which works only if changes are measured from the last coded state.
  for (u8 level = 100; level < 120; ++level)
    EXPECT_NEAR(link.Send(Flat(16, 16, {level, level, level})).pixels[0].y, level, 1);
}

TEST(VqFrames, AnIndexedPictureFollowsAChangeOfChromaAlone) {
  // Red at 255 and green at 126 have nearly the same luma, about 76 and 74, so the change shows in
  // the chroma. With a palette, y is the index of the colour: 0, then 1.
  const pixels::Colour colours[] = {{0, 255, 0, 0}, {0, 0, 126, 0}};
  const Palette palette(colours);
  Link link{{.depth = 8, .palette = &palette}};
  EXPECT_EQ(link.Send(Flat(8, 8, {255, 0, 0})).pixels[0].y, 0);
  EXPECT_EQ(link.Send(Flat(8, 8, {0, 126, 0})).pixels[0].y, 1);
}

TEST(VqFrames, ACutIsSeenWhereItsChangesExceed32Bits) {
  Bytes black(4 * 1920), white(4 * 1920, 255), buffer(LargestFrame(1920, 1080));
  EncodedFrame frame;
  for (const Bytes* row : {&black, &black, &white}) {
    // A row distance of 0 makes one row of pixels serve for all 1080. With 2073600 pixels, the sum
    // of changes passes 32 bits once they average about 2071 a pixel. No key frame is asked for,
    // so the one at the white picture comes from the cut.
    const FrameOrder order{{row->data(), 0, SourceFormat::kArgb}, {1920, 1080, 24}, {}, false};
    ASSERT_EQ(EncodeFrame(order, frame.history, buffer, frame), kSuccess);
  }
  EXPECT_EQ(frame.similarity, 0);
}

TEST(VqFrames, EveryProcessorMakesTheSameBytes) {
  const auto encodeWith = [](Cpu level) {
    const auto limit = LimitCpu(level);
    TestEncoder encoder;
    Bytes bytes;
    // Later frames build on the codebooks of earlier ones, so a single differing match would carry
    // on through the bytes.
    for (const int number : {0, 1, 12, 22})
      std::ranges::copy(encoder.Encode(film::Mixed(148, 64, number), kInterFrame),
                        std::back_inserter(bytes));
    return bytes;
  };
  const Bytes plain = encodeWith(Cpu::kPlain);
  EXPECT_EQ(encodeWith(Cpu::kSse2), plain);
  EXPECT_EQ(encodeWith(Cpu::kAvx2), plain);
}

}  // namespace
}  // namespace vq
