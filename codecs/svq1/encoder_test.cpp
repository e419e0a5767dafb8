/*
 * Runs made-up films through the encoder and checks the bytes with a reference decoder. Sequence
 * couples one encoder with one decoder: Add encodes a frame, appends its bytes to the stream,
 * decodes them and demands that the decoded planes equal what the encoder says is shown. Both
 * sides carry state from frame to frame, so frames go through Add in order, while rate and
 * settings may change between calls. The cases then judge the collected stream, the string of
 * frame types or the decoded picture.
 */
#include "codecs/svq1/encoder.h"

#include <gtest/gtest.h>

#include <set>

#include "codecs/macroblocks/pictures_testing.h"
#include "codecs/svq1/decoding_testing.h"
#include "codecs/svq1/source_planes.h"
#include "support/same_bytes_testing.h"

namespace svq1 {
namespace {

using film::Film;
using film::Frame;
using film::Mixed;
using reference::svq1::Picture;
using Bytes = std::vector<u8>;
using DecodedType = reference::svq1::BlockType;

// Every frame goes into a buffer of exactly the promised size, and is decoded.
class Sequence {
 public:
  Sequence(int width, int height, std::optional<u16> word = {})
      : encoder(width, height, word), buffer_(LargestFrame(width, height)) {}

  // Null for a frame that was dropped.
  const Picture* Add(const Frame& frame, bool forcesKeyFrame = false) {
    EXPECT_EQ(encoder.Encode({frame.Pixels(), rate, forcesKeyFrame}, settings, buffer_, last),
              kSuccess);
    stream.insert(stream.end(), buffer_.begin(), buffer_.begin() + last.size);
    // A dropped frame has no bytes, so the decoder is not called and keeps its state. Tests that
    // dereference the result at once rely on nothing being dropped under their settings.
    if (last.size == 0) return types += '-', nullptr;
    const Picture& picture = decoder_.Decode(std::span(buffer_).first(last.size));
    // The decoder's type numbers 0, 1 and 2 become K, P and d, so one string records the whole
    // sequence.
    types += "KPd"[static_cast<int>(picture.type)];
    EXPECT_EQ(last.similarity == 0, types.back() == 'K');
    EXPECT_EQ(std::pair(picture.width, picture.height), std::pair(frame.width, frame.height));
    // Equality must be exact: later frames are predicted from such pictures, and one differing
    // sample would spread through them.
    for (int p = 0; p < kPlanes; ++p)
      EXPECT_TRUE(picture.planes[p] == CopyOf(encoder.Shown(p))) << types << ", plane " << p;
    return &picture;
  }

  RateRequest rate{.quality = 50};
  Settings settings;
  Encoder encoder;
  EncodedFrame last;
  Bytes stream;
  std::string types;

 private:
  Bytes buffer_;
  reference::svq1::Decoder decoder_ = NewDecoder();
};

// Of the worst plane.
f64 Psnr(const Picture& picture, const Frame& frame) {
  // The division truncates, so callers keep to sides that are multiples of four: 96 x 64 gives 24
  // x 16.
  const macroblocks::PlaneLayout chroma{frame.width / 4, frame.height / 4};
  const macroblocks::OwnedPlane<u8> luma({frame.width, frame.height}), cb(chroma), cr(chroma);
  svq1::ConvertSource(frame.Pixels(), luma, cb, cr);
  return std::min({macroblocks::Psnr(picture.planes[0], CopyOf(luma)),
                   macroblocks::Psnr(picture.planes[1], CopyOf(cb)),
                   macroblocks::Psnr(picture.planes[2], CopyOf(cr))});
}

TEST(Svq1Encoder, WritesAKnownFrame) {
  Frame frame{film::SourceFormat::kYuvs, 32, 16, {}};
  // One turn writes two pixels in four bytes, and a row has 16 pairs. The first eight fill the
  // left macroblock with luma 26, the other eight the right one with 25.
  for (int pair = 0; pair < 16 * 16; ++pair) {
    const u8 luma = pair % 16 < 8 ? 26 : 25;
    frame.bytes.insert(frame.bytes.end(), {luma, 0, luma, 27});
  }
  Sequence sequence(32, 16);
  sequence.rate.quality = 10;
  sequence.Add(frame);
  // Read as bits, 22 for frame code 32, 8 for number 0 and 2 for a key frame fill four bytes. The
  // last three bits of 0x17 are 7, an unlisted size, so 0x020 and 0x010 give 32 x 16. Then 0 and 1
  // mean no checksums and a hint, which is 01010100: no flag, scale step 10, coarse.
  EXPECT_EQ(sequence.stream, (Bytes{0x00, 0x00, 0x80, 0x00, 0x17, 0x02, 0x00, 0x10, 0x55, 0x0F,
                                    0x3E, 0x02, 0xE8, 0, 0, 0}));
}

TEST(Svq1Encoder, UsesAllThatTheFormatHasAndIsSameOnBothBuilds) {
  std::set<DecodedType> types;
  std::set<std::pair<int, int>> nodes;
  for (int n = 0;
       const RateRequest rate :
       {RateRequest{.quality = 0}, {.quality = 60}, {.quality = 100}, {.dataRate = 4000}})
    for (const bool fast : {false, true}) {
      Sequence sequence(80, 48);
      sequence.rate = rate;
      sequence.settings.fast = fast;
      for (int number = 0; number < film::kMixedFrames; ++number) {
        const Picture& picture = *sequence.Add(Mixed(80, 48, number));
        // Types are gathered from predicted frames alone, since a key frame has nothing but intra
        // macroblocks.
        for (const auto& macroblock : picture.macroblocks[0])
          if (sequence.types.back() == 'P') types.insert(macroblock.type);
        for (int i = 0; i < kLevels * 8; ++i)
          if (picture.nodes[i / 8][i % 8] > 0) nodes.emplace(i / 8, i % 8);
      }
      ExpectSameOnBothBuilds("svq1 " + std::to_string(n++), sequence.stream);
    }
  EXPECT_EQ(types.size(), 4u);
  EXPECT_EQ(nodes.size(), 4 * 8 + 2 * 2u);
}

TEST(Svq1Encoder, CodesEverySizeAndNoiseFitsThePromisedRoom) {
  for (const auto& [width, height] :
       {std::pair{1, 1}, {2, 5}, {17, 3}, {15, 33}, {65, 66}, {2047, 1}, {1, 2047}, {128, 96}}) {
    Sequence sequence(width, height);
    for (int n = 0; n < 2; ++n) sequence.Add(Film(width, height, n));
    // Noise at quality 100 strains the promised room, once predicted and once as a forced key
    // frame. Cut detection is off so that the first noise frame stays a P.
    sequence.rate.quality = 100;
    sequence.settings.detectsCuts = 0;
    sequence.Add(film::Noise(width, height, 1));
    sequence.Add(film::Noise(width, height, 2), true);
    EXPECT_EQ(sequence.types, "KPPK");
  }
}

TEST(Svq1Encoder, TheUsualSizesHaveTheirCodes) {
  for (const auto& [width, height] :
       {std::pair{160, 120}, {176, 144}, {352, 288}, {704, 576}, {240, 180}, {320, 240}}) {
    Sequence sequence(width, height);
    sequence.Add(film::Paint(width, height, [](int, int) { return macroblocks::Rgb{}; }));
    // The first 32 bits and five fixed ones precede the size code, so it is the low three bits of
    // byte 4, and 7 means that the size is written out. A text or a word would come in between and
    // move it.
    EXPECT_LT(sequence.stream[4] & 7, 7);
  }
}

TEST(Svq1Encoder, QualityBuysPsnrWithBytes) {
  // The floor for quality 0. Afterwards each quality must beat the one before, as exchange hands
  // back the old value while it stores the new.
  f64 lastPsnr = 26;
  std::size_t lastSize = 0;
  for (const int quality : {0, 25, 50, 75, 100}) {
    Sequence sequence(96, 64);
    sequence.rate.quality = quality;
    f64 psnr = 0;
    for (int n = 0; n < 4; ++n) psnr += Psnr(*sequence.Add(Film(96, 64, n)), Film(96, 64, n)) / 4;
    EXPECT_GT(psnr, std::exchange(lastPsnr, psnr)) << quality;
    EXPECT_GT(sequence.stream.size(), std::exchange(lastSize, sequence.stream.size()));
  }
  EXPECT_GT(lastPsnr, 38);
}

TEST(Svq1Encoder, FollowsPansToHalfAPixel) {
  // In half samples, so 30 is 15 whole ones, the end of the luma range. The flag picks the fast
  // search for the second frame.
  const std::pair<MotionVector, bool> pans[] = {
      {{29, -3}, false}, {{-30, 30}, false}, {{0, 1}, false}, {{-5, 4}, true}, {{26, -14}, true}};
  for (const auto& [halves, fast] : pans) {
    Sequence sequence(80, 80);
    const film::Shot shot{.pan = {3 * halves.x, 3 * halves.y}, .withObject = false, .noise = 0};
    sequence.Add(Film(80, 80, 0, shot));
    sequence.settings.fast = fast;
    const Picture& picture = *sequence.Add(Film(80, 80, 1, shot));
    const auto isTrue = [&](const auto& macroblock) {
      return macroblock.vectors[0] == reference::Vector{halves.x, halves.y};
    };
    // Of 25 luma macroblocks, those at an edge cannot point out of the plane. For {29, -3} the
    // right column and the top row drop out, which leaves 16 that can have the true vector.
    EXPECT_GE(std::ranges::count_if(picture.macroblocks[0], isTrue), 12) << halves.x;
  }
}

TEST(Svq1Encoder, HoldsADataRate) {
  std::vector<Frame> frames;
  // The film runs forth and back, 0 to 8 and down to 1, so repeating the 16 frames makes no jump
  // that could pass for a cut.
  for (int n = 0; n < 16; ++n) frames.push_back(Film(96, 64, std::min(n, 16 - n)));
  for (const int bytesOfFrame : {250, 900}) {
    Sequence sequence(96, 64);
    sequence.rate = {.dataRate = 25 * bytesOfFrame, .framesPerSecond = 25, .keyFrameRate = 20};
    for (int n = 0; n < 100; ++n) sequence.Add(frames[n % 16]);
    EXPECT_NEAR(sequence.stream.size() / 100.0, bytesOfFrame, bytesOfFrame * 0.07);
  }
}

TEST(Svq1Encoder, AStillPictureKeepsItsDetailWithinADataRate) {
  for (const int cut : {0, 8}) {
    Sequence sequence(96, 64);
    sequence.rate = {.dataRate = 3000, .framesPerSecond = 25, .keyFrameRate = 20};
    for (int n = 0; n < 100; ++n) {
      // With a cut of 8 another photograph comes first, so the change must be paid for within the
      // rate too. With 0 the picture stays the same throughout.
      const Frame frame = film::Photograph(96, 64, n < cut ? 2 : 0);
      EXPECT_GT(Psnr(*sequence.Add(frame), frame), 27) << sequence.types;
    }
    // 3000 / 25 = 120 bytes a frame, times 100 frames, give or take a tenth.
    EXPECT_NEAR(sequence.stream.size(), 12000, 1200);
  }
}

TEST(Svq1Encoder, ASlideShowStaysSharpWithinADataRate) {
  constexpr i32 kRate = 1500;
  Sequence sequence(96, 64);
  const auto compress = [&](const Frame& frame, f64 seconds) {
    // The time a slide stands becomes a frame rate: 2 seconds make 0.5 frames a second, which at
    // this rate is worth 3000 bytes.
    sequence.rate = {.dataRate = kRate, .framesPerSecond = static_cast<f32>(1 / seconds)};
    const f64 psnr = Psnr(*sequence.Add(frame), frame);
    return std::pair(sequence.last.size, psnr);
  };
  const auto [worst, used] = film::CompressSlideShow(96, 64, kRate, compress);
  EXPECT_GT(worst, 29) << sequence.types;
  EXPECT_LT(used, 1.1);
}

TEST(Svq1Encoder, PlacesKeyFramesByRateDemandAndCuts) {
  Sequence sequence(64, 48);
  sequence.rate.keyFrameRate = 6;
  for (int n = 0; n < 19; ++n) {
    // The rate of 6 gives key frames 0 and 6. Under a rate of 2, frame 10 is already due, four
    // after the last, and 12 follows. A rate of 0 places none, so 14 comes from the demand and 17
    // from the new scene.
    if (n == 10) sequence.rate.keyFrameRate = 2;
    if (n == 13) sequence.rate.keyFrameRate = 0;
    sequence.Add(Film(64, 48, n, {.scene = n >= 17}), n == 14);
  }
  EXPECT_EQ(sequence.types, "KPPPPPKPPPKPKPKPPKP");
}

TEST(Svq1Encoder, TellsHowSimilarAFrameIs) {
  Sequence sequence(16, 16);
  // An expected 0 doubles as the demand for a key frame. The same gray again gives 255, and a step
  // of ten levels 244.
  for (const auto& [gray, similarity] : {std::pair<u8, int>{100, 0}, {100, 255}, {110, 244}}) {
    Frame frame{film::SourceFormat::kYuvs, 16, 16, Bytes(512, 128)};
    for (int i = 0; i < 512; i += 2) frame.bytes[i] = gray;
    sequence.Add(frame, similarity == 0);
    EXPECT_EQ(sequence.last.similarity, similarity);
  }
}

TEST(Svq1Encoder, AFrameThatFailsChangesNothing) {
  Sequence plain(48, 48), troubled(48, 48);
  plain.rate = troubled.rate = {.dataRate = 3000};
  for (int n = 0; n < 5; ++n) {
    // Forty bytes are too few for noise. The call bypasses Add, so the helper's stream and decoder
    // see nothing of it, and a state that leaked from the failure would make the two streams part.
    Bytes small(40);
    EXPECT_EQ(troubled.encoder.Encode({film::Noise(48, 48, n).Pixels(), troubled.rate}, {}, small,
                                      troubled.last),
              kBufferTooSmall);
    plain.Add(Film(48, 48, n));
    troubled.Add(Film(48, 48, n));
  }
  EXPECT_EQ(troubled.stream, plain.stream);
}

TEST(Svq1Encoder, RefusesIndexesOutOfRange) {
  const Frame frame = Film(16, 16, 0);
  const auto statusOf = [&](RateRequest rate, const Settings& settings) {
    EncodedFrame encoded;
    Bytes buffer(1000);
    return Encoder(16, 16).Encode({frame.Pixels(), rate}, settings, buffer, encoded);
  };
  // Each call breaks one limit by one, as 100 is the last value. The cut sensitivity answers with
  // a status of its own.
  EXPECT_EQ(statusOf({.quality = 101}, {}), kBadParameter);
  EXPECT_EQ(statusOf({.dataRate = 1}, {.rateQualityIndex = 101}), kBadParameter);
  EXPECT_EQ(statusOf({}, {.capsScale = 1, .capIndex = 101}), kBadParameter);
  EXPECT_EQ(statusOf({}, {.cutSensitivityIndex = 101}), kDepthUnsupported);
}

TEST(Svq1Encoder, WritesTextWordChecksumsAndHint) {
  // From the lowest bit: text, word, packet checksum, plane checksum, so the loop meets all 16
  // combinations.
  for (u32 options = 0; options < 16; ++options) {
    const bool hasText = options & 1, hasWord = options & 2;
    Sequence sequence(22, 9, hasWord ? std::optional<u16>(0xBEEF) : std::nullopt);
    sequence.rate.quality = hasText ? 0 : 50;
    sequence.settings = {.packetChecksum = options >> 2 & 1,
                         .hasText = hasText,
                         .textLength = 3,
                         .text = "abc",
                         .hintFlag = hasWord,
                         .planeChecksum = options >> 3};
    const Picture& key = *sequence.Add(Film(22, 9, 0));
    EXPECT_EQ(key.frameCode, (std::array{32, 64, 80, 96}[options & 3]));
    EXPECT_EQ(key.text, hasText ? "abc" : "");
    EXPECT_EQ(key.sequenceWord, hasWord ? 0xBEEF : -1);
    EXPECT_EQ(u32(key.packetChecksum + 2 * key.planeChecksum), options >> 2);
    // Quality 0 brings the scale to its coarse end, hence 1111 and the coarse bit. At quality 50
    // the scale is so fine that the four bits round to 0.
    EXPECT_EQ(key.hint, (hasWord ? 0x80 : 0) | (hasText ? 0b1111'1'00 : 0));
    EXPECT_EQ(sequence.Add(Film(22, 9, 0))->temporalReference, 1);
    // A repeated frame takes few bytes, but with a text or a word it is filled up to 36: four
    // bytes and the eight words that scrambling needs.
    EXPECT_EQ(sequence.last.size == 36, hasText || hasWord);
  }
}

TEST(Svq1Encoder, NothingIsPredictedFromADroppableFrame) {
  Sequence sequence(48, 32);
  sequence.settings.referencePeriod = 2;
  for (int n = 0; n < 6; ++n) sequence.Add(Film(48, 32, n));
  EXPECT_EQ(sequence.types, "KdPdPd");
}

TEST(Svq1Encoder, RefreshesEveryMacroblockInItsTurn) {
  const Frame frame = Film(80, 32, 0);  // 10 + 2 + 2 macroblocks
  Sequence sequence(80, 32);
  sequence.settings = {.refreshes = 1, .refreshSeconds = 0.5f};
  sequence.rate.framesPerSecond = 7;  // so four in each frame
  sequence.Add(frame);
  // Ten letters for luma, then two for each chroma plane. 7 x 0.5 = 3.5 frames have to cover 14
  // macroblocks, which makes four a frame, and no place comes twice in these three.
  for (const std::string expected : {"..II...II.....", "....I....II.I.", "II.........I.I"}) {
    std::string intra;
    for (const auto& plane : sequence.Add(frame)->macroblocks)
      for (const auto& macroblock : plane)
        intra += macroblock.type == DecodedType::kIntra ? 'I' : '.';
    EXPECT_EQ(intra, expected);
  }
}

TEST(Svq1Encoder, UnderACapOnlyDroppedFramesHoldTheDataRate) {
  for (const u32 drops : {0, 1}) {
    Sequence sequence(64, 48);
    sequence.settings = {.detectsCuts = 0, .capsScale = 1, .capIndex = 100, .dropsFrames = drops};
    sequence.rate = {.dataRate = 1000};
    for (int n = 0; n < 80; ++n)
      if (const Picture* picture = sequence.Add(Film(64, 48, n, {.noise = 6}))) {
        EXPECT_LE(picture->hint, 0b0001'0'00);
      }
    // Without drops the cap wins over the rate and the stream outgrows 11000 bytes. With them it
    // stays below, yet predicted frames must still arrive after the 60th, so dropping may not go
    // on for good.
    EXPECT_EQ(sequence.types.find('-') != std::string::npos, drops);
    EXPECT_EQ(sequence.stream.size() < 11000, drops) << sequence.stream.size() << sequence.types;
    EXPECT_NE(sequence.types.find('P', 60), std::string::npos);
  }
}

}  // namespace
}  // namespace svq1
