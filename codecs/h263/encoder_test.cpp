/*
 * Drives the encoder with synthetic films and looks at what comes out: the kind of each frame, the
 * decoded picture and the size in bytes. Most tests build a Sequence from a FrameRequest, adjust
 * its member next between frames and call Put, which returns the frame's kind: 'K' for key, 'P'
 * for predicted, 'E' for empty. The kinds pile up in one string, while picture and bytes stand for
 * the latest frame, so they must be read before the next Put. Try takes a buffer size and returns
 * a status instead, for frames that may fail. Prediction links the frames, so their order matters
 * throughout.
 */
#include <set>

#include "codecs/h263/sequence_testing.h"
#include "codecs/macroblocks/read_back_testing.h"

namespace h263 {
namespace {

using film::Film;
using film::Frame;
using film::Mixed;
using macroblocks::Rgb;
using macroblocks::SourceFormat;
using reference::h263::Macroblock;

constexpr int kWidth = kSubQcif.width, kHeight = kSubQcif.height;

// A picture without detail or motion; two of the same grey in a row leave the encoder nothing new
// to code.
Frame Flat(u8 gray = 90) {
  return film::Paint(kWidth, kHeight, [&](int, int) { return Rgb{gray, gray, gray}; });
}

// One run of a film: the format to code in, the source's own size and pixel layout, and the
// request that holds for the whole run.
struct FilmCase {
  const char* name;
  PictureFormat format;
  Size source;
  SourceFormat pixels;
  FrameRequest request;
  Refresh refresh = Refresh::kByKeyFrames;
  // The range is half open: frames firstFrame to endFrame - 1 are coded.
  int firstFrame = 4, endFrame = film::kMixedFrames;

  // PrintToStringParamName takes its text from here, so a name must be unique and made of letters,
  // digits or underscores.
  friend void PrintTo(const FilmCase& run, std::ostream* out) { *out << run.name; }
};

using H263Film = testing::TestWithParam<FilmCase>;

// The body itself only asks for at least one predicted frame, so that a run made of key frames
// alone does not pass.
TEST_P(H263Film, IsDecodedToTheEncodersOwnPictures) {
  const FilmCase& run = GetParam();
  Sequence sequence(run.format, run.request);
  sequence.refresh = run.refresh;
  for (int n = run.firstFrame; n < run.endFrame; ++n)
    sequence.Put(InFormat(Mixed(run.source.width, run.source.height, n), run.pixels));
  EXPECT_NE(sequence.kinds.find('P'), std::string::npos) << sequence.kinds;
}

using enum SourceFormat;
using enum Refresh;
// Fields left out keep their defaults. The last case narrows the film to the six frames 9 to 14.
const FilmCase kFilmCases[] = {
    {"Worst", kSubQcif, kSubQcif, kRgb555, {.spatialQuality = 0}},
    {"LowAndFast", kQcif, kQcif, kYuvs, {.spatialQuality = 256, .fast = true}},
    {"High", kSubQcif, kSubQcif, kYuvu, {.spatialQuality = 768}},
    {"Best", kSubQcif, kSubQcif, kRgb, {.spatialQuality = 1024}},
    {"OnePixel", kSubQcif, {1, 1}, kYuvs, {.spatialQuality = 1024}},
    {"Small", kQcif, {101, 51}, kArgb, {.spatialQuality = 512}},
    {"SmallAndFast", kQcif, {101, 51}, kArgb, {.spatialQuality = 512, .fast = true}},
    {"Timed", kSubQcif, kSubQcif, kArgb, {.spatialQuality = 900, .dataRate = BytesPerFrame(200)}},
    {"Buffered", kQcif, {160, 120}, kArgb, {.dataRate = BytesPerFrame(4000), .fast = true}},
    {"Refreshed", kSubQcif, kSubQcif, kArgb, {.spatialQuality = 512, .keyFrameRate = 5}, kGradual},
    {"RefreshedFast",
     kQcif,
     {130, 70},
     kArgb,
     {.dataRate = BytesPerFrame(300), .keyFrameRate = 4, .fast = true},
     kGradual},
    {"Cif", kCif, kCif, kArgb, {.spatialQuality = 512}, kByKeyFrames, 9, 15},
};
INSTANTIATE_TEST_SUITE_P(Mixed, H263Film, testing::ValuesIn(kFilmCases),
                         testing::PrintToStringParamName());

// Pans to all sides make the vectors long, and one fast frame among slow ones makes each mode
// predict from a picture that the other has coded.
TEST(H263Encoder, FollowsLongMotionPastEveryEdgeWhileTheModeChanges) {
  std::set<int> types;
  MotionVector least, most;
  for (const MotionVector pan :
       {MotionVector{81, 0}, {-81, 9}, {3, 81}, {0, -81}, {105, 99}, {-99, -105}}) {
    Sequence sequence(kSubQcif);
    for (int n = 0; n < 4; ++n) {
      // Only the third of the four frames is fast, so the mode changes twice: into fast mode at n
      // = 2 and back at n = 3.
      sequence.next.fast = n == 2;
      sequence.Put(Film(kWidth, kHeight, n, {.pan = pan}));
      for (const Macroblock& macroblock : sequence.picture.macroblocks) {
        const auto [x, y] = macroblock.vector;
        least = {std::min(least.x, x), std::min(least.y, y)};
        most = {std::max(most.x, x), std::max(most.y, y)};
        types.insert(macroblock.type);
      }
    }
  }
  // The smallest of the four extremes is tested, so one direction without a vector longer than 32
  // is enough to fail.
  EXPECT_GT(std::min({most.x, most.y, -least.x, -least.y}), 32);
  // std::ranges::includes needs both ranges sorted, as the set and this ascending array are.
  // Further types in the set do no harm.
  EXPECT_TRUE(std::ranges::includes(types, std::array{0, 1, 3, 4}));
}

TEST(H263Encoder, StaysCloseToADecoderWithTheExactTransform) {
  Sequence sequence(kSubQcif, {.spatialQuality = 768});
  // This decoder predicts from its own pictures, so differences between the transforms add up from
  // frame to frame. It has to be given every frame in turn.
  reference::h263::Decoder exact;
  for (int n = 0; n < 7; ++n) {
    ASSERT_EQ(sequence.Put(Film(kWidth, kHeight, n)), n == 0 ? 'K' : 'P');
    macroblocks::ExpectLittleDrift(exact.Decode(sequence.bytes).planes, sequence.picture.planes, n);
  }
}

// Codes two frames at each of five qualities and measures the second, plane by plane, against the
// converted source.
TEST(H263Encoder, AllPlanesGetBetterWithTheQuality) {
  const Frame first = Film(kWidth, kHeight, 0), second = Film(kWidth, kHeight, 1);
  const reference::Planes source = CopyOf(macroblocks::Converted(second));
  for (const bool fast : {false, true}) {
    // Starting at 24 makes this the floor for quality 0 as well: even the worst setting must
    // exceed 24 dB in each plane.
    std::array<f64, 3> before{24, 24, 24};
    for (const u32 quality : {0, 256, 512, 768, 1024}) {
      Sequence sequence(kSubQcif, {.spatialQuality = quality, .fast = fast});
      sequence.Put(first);
      sequence.Put(second);
      for (int p = 0; p < 3; ++p) {
        const f64 psnr = macroblocks::Psnr(sequence.picture.planes[p], source[p]);
        // std::exchange hands back the value of the quality before and stores the new one, so each
        // step must be a strict gain. After the loop the array holds the values of quality 1024.
        EXPECT_GT(psnr, std::exchange(before[p], psnr)) << quality << " plane " << p;
      }
    }
    EXPECT_GT(std::ranges::min(before), 42);
  }
}

// An H.263 level goes no further than 127, so quantiser 1 gives back coefficients up to 2 * 127 +
// 1 = 255 at most. The chroma edges here are stronger than that, which the luma does not show. The
// picture must still start at quantiser 1 and keep the last plane above 40 dB.
TEST(H263Encoder, StrongChromaRaisesTheQuantiserAsLumaDoes) {
  // Two colours of nearly the same luma.
  const Frame stripes = film::Paint(kWidth, kHeight, [](int x, int) {
    // With the usual luma weights, red gives 0.299 * 255 = 76.2 and green 0.587 * 130 = 76.3.
    // Stripes of 8 luma samples are 4 chroma samples wide, which puts an edge in the middle of
    // each chroma block.
    return x / 8 % 2 ? Rgb{255, 0, 0} : Rgb{0, 130, 0};
  });
  Sequence sequence(kSubQcif, {.spatialQuality = 1024});
  sequence.Put(stripes);
  EXPECT_EQ(sequence.picture.quantiser, 1);
  EXPECT_GT(
      macroblocks::Psnr(sequence.picture.planes[2], CopyOf(macroblocks::Converted(stripes))[2]),
      40);
}

// Each case codes five frames. The table shows that a key frame interval alone changes nothing: it
// counts only beside a data rate or with hasUntimedRate. A rate of one byte a frame puts off key
// frames that are due or merely wanted, but not forced ones. Gradual refresh replaces the periodic
// key frames.
TEST(H263Encoder, ChoosesKeyFrames) {
  const DataRate ample = BytesPerFrame(20000);
  const struct {
    FrameRequest request;
    Refresh refresh;
    const char* kinds;
  } cases[] = {
      {{}, kByKeyFrames, "KPPPP"},
      {{.wantsKeyFrame = true}, kGradual, "KKKKK"},
      {{.dataRate = ample}, kByKeyFrames, "KPPPP"},
      {{.dataRate = ample, .wantsKeyFrame = true}, kByKeyFrames, "KKKKK"},
      {{.dataRate = ample, .keyFrameRate = 2, .wantsKeyFrame = true}, kByKeyFrames, "KPKPK"},
      {{.dataRate = ample, .keyFrameRate = 2, .wantsKeyFrame = true}, kGradual, "KPPPP"},
      {{.keyFrameRate = 2}, kByKeyFrames, "KPPPP"},
      {{.keyFrameRate = 2, .wantsKeyFrame = true}, kByKeyFrames, "KKKKK"},
      {{.hasUntimedRate = true, .keyFrameRate = 2}, kByKeyFrames, "KPKPK"},
      {{.dataRate = ample, .wantsKeyFrame = true, .fast = true}, kByKeyFrames, "KEKEK"},
      {{.dataRate = BytesPerFrame(1)}, kByKeyFrames, "KEEEE"},
      {{.dataRate = BytesPerFrame(1), .fast = true}, kByKeyFrames, "KEEEE"},
      {{.dataRate = BytesPerFrame(1), .keyFrameRate = 2}, kByKeyFrames, "KEEEE"},
      {{.dataRate = BytesPerFrame(1), .keyFrameRate = 2, .fast = true}, kByKeyFrames, "KEEEE"},
      {{.dataRate = BytesPerFrame(1), .keyFrameRate = 2, .fast = true}, kGradual, "KEEEE"},
      {{.dataRate = BytesPerFrame(1), .forcesKeyFrame = true}, kByKeyFrames, "KKKKK"},
      {{.dataRate = BytesPerFrame(1), .keyFrameRate = 9, .forcesKeyFrame = true, .fast = true},
       kGradual,
       "KKKKK"},
  };
  for (const auto& [request, refresh, kinds] : cases) {
    Sequence sequence(kSubQcif, request);
    sequence.refresh = refresh;
    // Starts the numbering at 100, so the first frame must be a key frame without having the
    // number 0.
    sequence.next.number = 100;
    for (int n = 0; n < 5; ++n) {
      sequence.Put(Film(64, 48, n));
      // Only the first picture is of the unpredicted type. A later 'K' is still marked as
      // predicted, even though it counts as a key frame.
      EXPECT_EQ(sequence.picture.predicted, n > 0);
    }
    EXPECT_EQ(sequence.kinds, kinds) << &request - &cases[0].request;
  }
}

// A key frame is due from the third frame on, but the rate of one byte a frame holds it back. It
// comes at frame 24 all the same: 1 + 23 + 2 = 26 kinds.
TEST(H263Encoder, ADataRatePutsAKeyFrameOffButNotForGood) {
  for (const bool fast : {false, true}) {
    Sequence sequence(kSubQcif, {.dataRate = BytesPerFrame(1), .keyFrameRate = 2, .fast = fast});
    for (int n = 0; n < 26; ++n) sequence.Put(Film(64, 48, n));
    EXPECT_EQ(sequence.kinds, "K" + std::string(23, 'E') + "KE");
  }
}

TEST(H263Encoder, ACutMakesAKeyFrameThatNeedsNothingBeforeIt) {
  Sequence sequence(kQcif);
  sequence.Put(Film(kWidth, kHeight, 0));
  ASSERT_EQ(sequence.Put(Flat(250)), 'K');
  // The new decoder has seen no earlier picture. Equality therefore also covers the part of the
  // 176 x 144 picture that the 128 x 96 source leaves free, which must not come from the film
  // frame before.
  EXPECT_TRUE(reference::h263::Decoder(LibraryTransform).Decode(sequence.bytes).planes ==
              sequence.picture.planes);
}

// Black that stays black must give empty frames after the first, not repeated key frames.
TEST(H263Encoder, BlackIsNoCut) {
  for (const bool fast : {false, true}) {
    Sequence sequence(kSubQcif, {.spatialQuality = 512, .fast = fast});
    for (int n = 0; n < 3; ++n) sequence.Put(Flat(0));
    EXPECT_EQ(sequence.kinds, "KEE");
  }
}

// The same photograph is sent 60 times with 200 bytes a frame. What the first frame could not
// afford has to be added later: the last luma plane must be more than 2 dB better than the first.
TEST(H263Encoder, AStillPictureSharpensWithinADataRate) {
  Sequence sequence(kSubQcif, {.spatialQuality = 1024, .dataRate = BytesPerFrame(200)});
  const Frame frame = film::Photograph(kWidth, kHeight, 1);
  const reference::Plane source = CopyOf(macroblocks::Converted(frame))[0];
  std::vector<f64> psnr;
  for (int n = 0; n < 60; ++n) {
    sequence.Put(frame);
    psnr.push_back(macroblocks::Psnr(sequence.picture.planes[0], source));
  }
  EXPECT_GT(psnr.back(), psnr.front() + 2) << sequence.kinds;
}

TEST(H263Encoder, LeavesOutWhatTheSourceDoesNotReach) {
  Sequence sequence(kQcif);
  sequence.Put(Film(150, 90, 0));
  sequence.Put(Film(150, 90, 1));
  EXPECT_EQ(sequence.picture.groupStarts.size(), 1u);
  for (int i = 0; const Macroblock& macroblock : sequence.picture.macroblocks) {
    // The picture has 11 columns and 9 rows of macroblocks. A source of 150 x 90 touches 10
    // columns (150 / 16 = 9.4) and 6 rows (90 / 16 = 5.6), so column 10 and everything from 6 * 11
    // = 66 on lie outside. Such a macroblock takes a single bit, the one that says it is not
    // coded; those inside must take more here.
    EXPECT_EQ(macroblock.bits == 1, i % 11 == 10 || i >= 66) << i;
    ++i;
  }
}

TEST(H263Encoder, TimeCodesKeepPaceWithAStillScene) {
  // A code is the time since the first frame in whole units of 33 ms, modulo 256. With 40 ms,
  // frame 5 is at 200 ms and 200 / 33 gives 6; with 3300 ms, frame 3 is at 300 units, and 300 -
  // 256 = 44. Empty frames must move the time on too.
  for (const auto& [milliseconds, expected] : {std::pair{33u, std::vector{0, 1, 2, 3, 4, 5}},
                                               {40u, {0, 1, 2, 3, 4, 6}},
                                               {3300u, {0, 100, 200, 44, 144, 244}},
                                               {0u, {0, 0, 0, 0, 0, 0}}}) {
    Sequence sequence(kSubQcif, {.milliseconds = milliseconds});
    std::vector<int> codes;
    for (int n = 0; n < 6; ++n) {
      sequence.Put(Flat());
      codes.push_back(sequence.picture.temporalReference);
    }
    EXPECT_EQ(codes, expected);
    EXPECT_EQ(sequence.kinds, "KEEEEE");
  }
}

// The 48 macroblocks spread over 6 frames make 8 a frame on average; the limit of 28 leaves room
// for uneven sharing but not for a hidden key frame.
TEST(H263Encoder, RefreshesEachMacroblockOnceInThePeriodButNotAllAtOnce) {
  constexpr int kPeriod = 6;
  Sequence sequence(kSubQcif, {.spatialQuality = 512, .keyFrameRate = kPeriod});
  sequence.refresh = kGradual;
  sequence.Put(Flat());
  // Counts how often each macroblock was coded without prediction. The opening key frame is left
  // out, so two periods must give exactly 2 everywhere.
  std::vector<int> times(kSubQcif.MacroblockCount());
  for (int n = 0; n < 2 * kPeriod; ++n) {
    EXPECT_NE(sequence.Put(Flat()), 'K');
    EXPECT_LT(std::ranges::count_if(sequence.picture.macroblocks, &Macroblock::Intra), 28);
    for (std::size_t i = 0; i < times.size(); ++i)
      times[i] += sequence.picture.macroblocks[i].Intra();
  }
  EXPECT_EQ(times, std::vector<int>(times.size(), 2));
}

// Runs two sequences side by side. The troubled one first codes a different frame and then fails
// twice before it gets the proper frame, yet its bytes must equal those of the plain one.
TEST(H263Encoder, FramesThatFailOrAreReplacedLeaveNoTrace) {
  for (const bool fast : {false, true}) {
    const FrameRequest request{.spatialQuality = 800,
                               .dataRate = BytesPerFrame(1500),
                               .milliseconds = 100,
                               .keyFrameRate = 3,
                               .fast = fast};
    Sequence plain(kSubQcif, request), troubled(kSubQcif, request);
    plain.refresh = troubled.refresh = kGradual;
    for (int n = 0; n < 3; ++n) {
      // The frame coded next will be replaced, so the decoder must go back to this copy; otherwise
      // it would predict from a picture that the final stream does not contain.
      const reference::h263::Decoder before = troubled.decoder;
      troubled.Put(Film(kWidth, kHeight, n + 2));
      troubled.decoder = before;
      EXPECT_EQ(troubled.Try(Flat(), 8), kBufferTooSmall);
      EXPECT_EQ(troubled.Try(Film(kWidth + 1, 1, 0), 9000), kSourceTooLarge);
      // Giving the old number again tells the encoder that the coming frame takes the place of the
      // one it has just coded.
      troubled.next.number = n;
      for (Sequence* sequence : {&plain, &troubled}) sequence->Put(Film(kWidth, kHeight, n));
      EXPECT_EQ(troubled.bytes, plain.bytes) << n;
    }
  }
}

// Setting the number back to 0 codes the same frame again. A buffer of exactly the size needed
// must change nothing, and one of a third must succeed with a coarser quantiser.
TEST(H263Encoder, CodesMoreCoarselyWhatDoesNotFit) {
  const Frame noise = film::Noise(kWidth, kHeight, 1);
  Sequence sequence(kSubQcif, {.spatialQuality = 1024, .forcesKeyFrame = true});
  sequence.Put(noise);
  const std::vector<u8> whole = sequence.bytes;
  sequence.next.number = 0;
  ASSERT_EQ(sequence.Try(noise, whole.size()), kSuccess);
  EXPECT_EQ(sequence.bytes, whole);
  ASSERT_EQ(sequence.Try(noise, whole.size() / 3), kSuccess);
  EXPECT_GT(sequence.picture.quantiser, 8);
}

using H263DataRate = testing::TestWithParam<std::tuple<int, bool>>;

// A sequence may be three seconds and a frame ahead; the buffer of fast mode holds as much again.
TEST_P(H263DataRate, IsHeld) {
  constexpr int kFrames = 120, kFrameRate = 4;
  const auto [bytes, fast] = GetParam();
  std::vector<Frame> frames;
  // Runs the film forward and back, 0 1 2 3 4 3 2 1, so that repeating the eight frames brings no
  // jump that would count as a cut.
  for (int n = 0; n < 8; ++n) frames.push_back(Film(96, 64, std::min(n, 8 - n)));
  Sequence sequence(kSubQcif, {.spatialQuality = 1024,
                               .dataRate = {{8.0 * kFrameRate * bytes, 1.0 / kFrameRate}},
                               .keyFrameRate = 30,
                               .fast = fast});
  f64 total = 0;
  for (int n = 0; n < kFrames; ++n) {
    sequence.Put(frames[n % frames.size()]);
    total += static_cast<f64>(sequence.bytes.size());
    const int uncounted = fast ? 0 : 4 * n;  // the last word of each picture
    // After frame n, n + 1 frames are paid for. The bound adds the one frame ahead and 3 * 4 = 12
    // frames for three seconds, or twice the 12 in fast mode.
    ASSERT_LT((total - uncounted) / bytes, n + 2 + (fast ? 6 : 3) * kFrameRate) << sequence.kinds;
  }
  // Checks the other side as well: the total must be within 12 of 124 frames' worth, so a rate
  // left largely unused fails too.
  EXPECT_NEAR(total / bytes, kFrames + kFrameRate, 3 * kFrameRate) << sequence.kinds;
  EXPECT_NE(sequence.kinds.find('P', kFrames - 30), std::string::npos) << sequence.kinds;
}

TEST_P(H263DataRate, AStillPictureWithDetailIsShownSoonAfterACut) {
  constexpr int kCut = 6, kFrames = 40, kFrameRate = 4;
  const auto [bytes, fast] = GetParam();
  Sequence sequence(kSubQcif, {.spatialQuality = 512,
                               .dataRate = {{8.0 * kFrameRate * bytes, 1.0 / kFrameRate}},
                               .fast = fast});
  f64 total = 0;
  for (int n = 0; n < kFrames; ++n) {
    sequence.Put(film::Still(96, 64, n >= kCut));
    total += static_cast<f64>(sequence.bytes.size());
  }
  // The first frame that is not empty must be 6, 7 or 8. If there is none, npos is far above the
  // limit and fails as well.
  EXPECT_LT(sequence.kinds.find_first_not_of('E', kCut), kCut + 3u) << sequence.kinds;
  EXPECT_LT(total / bytes, kFrames + 4 * kFrameRate) << sequence.kinds;
}

INSTANTIATE_TEST_SUITE_P(Bytes, H263DataRate,
                         testing::Combine(testing::Values(60, 200, 450), testing::Bool()));

TEST(H263Encoder, ASlideShowStaysSharpWithinADataRate) {
  constexpr f64 kRate = 9000;
  for (const bool fast : {false, true}) {
    Sequence sequence(kSubQcif, {.spatialQuality = 1024, .fast = fast});
    // The time that a slide stays on screen sets the rate for its frame, so the request is changed
    // before each Put.
    const auto compress = [&](const Frame& frame, f64 seconds) {
      sequence.next.dataRate = {8 * kRate, seconds};
      sequence.Put(frame);
      return std::pair(
          sequence.bytes.size(),
          macroblocks::Psnr(sequence.picture.planes[0], CopyOf(macroblocks::Converted(frame))[0]));
    };
    const auto [worst, used] = film::CompressSlideShow(kWidth, kHeight, kRate, compress);
    EXPECT_GT(worst, 35) << sequence.kinds;
    EXPECT_LT(used, 1);
  }
}

// At 150 bytes a frame the new 352 x 288 scene is far too large for its share. A key frame must
// still appear within the 14 frames from the cut on.
TEST(H263Encoder, FastModeShowsASceneThatItsBufferNeverHolds) {
  constexpr int kCut = 8;
  const Frame frames[] = {film::Still(352, 288, false), film::Still(352, 288, true)};
  Sequence sequence(kCif, {.dataRate = BytesPerFrame(150), .fast = true});
  for (int n = 0; n < kCut + 14; ++n) sequence.Put(frames[n >= kCut]);
  EXPECT_NE(sequence.kinds.find('K', kCut), std::string::npos) << sequence.kinds;
}

}  // namespace
}  // namespace h263
