/*
 * Codes short films and checks what a decoder makes of them. Most tests use a Sequence, which
 * hands each coded frame to a reference decoder and compares its planes with those the encoder
 * says are shown, so any drift between the two fails at once. The sequence also advances the frame
 * number and notes the kind of each frame as a letter, and many tests state the string of letters
 * they expect. The tests of the data rate add up sizes, partly without a decoder.
 */
#include "codecs/h261/encoder.h"

#include <gtest/gtest.h>

#include <memory>
#include <set>

#include "codecs/h261/reference_decoder_testing.h"
#include "codecs/macroblocks/pictures_testing.h"
#include "codecs/macroblocks/read_back_testing.h"
#include "support/cpu.h"

namespace h261 {
namespace {

using film::Film;
using film::Frame;
using film::Mixed;
using macroblocks::CopyOf;
using macroblocks::Rgb;
using macroblocks::SourceFormat;
using reference::h261::Macroblock;
using Bytes = std::vector<u8>;

constexpr int kWidth = kQcif.width, kHeight = kQcif.height;

// An encoder, and a decoder that has to show the very same after every frame.
class Sequence {
 public:
  explicit Sequence(PictureFormat format = kQcif, FrameRequest first = {.spatialQuality = 512})
      : next(first), encoder_(std::make_unique<Encoder>(format)) {}

  // Only success advances the number, adds a letter and feeds the decoder. After a failure the
  // same number can be tried again, as if nothing had been sent.
  Status Try(const Frame& frame, std::size_t room) {
    next.source = frame.Pixels();
    bytes = Bytes(room);
    CodedFrame coded;
    if (const Status status = encoder_->Encode(next, bytes, coded)) return status;
    bytes.resize(coded.size);
    picture = decoder_.Decode(bytes);
    EXPECT_TRUE(picture.planes == CopyOf(encoder_->Shown())) << "frame " << next.number;
    // The picture header has five bits for the number, so frame 100 carries 4.
    EXPECT_EQ(picture.temporalReference, next.number % 32);
    EXPECT_EQ(coded.size % 4, 0u);
    // Relies on the order of FrameKind: key, predicted, empty.
    kinds += "KPE"[static_cast<int>(coded.kind)];
    ++next.number;
    return kSuccess;
  }

  // Answers the frame's letter in `kinds`.
  char Put(const Frame& frame) {
    // Four bytes for each luma sample, 101376 for QCIF, which is the room that the component asks
    // for as well.
    EXPECT_EQ(Try(frame, 4 * encoder_->Format().LumaSamples()), kSuccess);
    return kinds.back();
  }

  // Forgets the last frame as a decoder does that never got it.
  void PutAndTakeBack(const Frame& frame) {
    // Only the decoder and the number go back. The encoder keeps its history and has to find out
    // from the repeated number that the frame is replaced. The letter stays in `kinds`.
    const reference::h261::Decoder before = decoder_;
    Put(frame);
    decoder_ = before;
    --next.number;
  }

  FrameRequest next;
  std::string kinds;  // a letter a frame: key, predicted, empty
  Bytes bytes;
  reference::h261::Picture picture;

 private:
  std::unique_ptr<Encoder> encoder_;
  // Uses the library's own inverse transform, since the planes are compared for equality and
  // another rounding would add up from picture to picture.
  reference::h261::Decoder decoder_{[](const reference::Block& levels, int quantiser, bool intra) {
    return LibraryInverse(levels, quantiser, intra, macroblocks::PassOrder::kRowsFirst);
  }};
};

// Past the opening key frames at once.
FrameRequest From100(u32 quality = 512) { return {.number = 100, .spatialQuality = quality}; }

// Bits per second and the seconds of a frame, at ten frames a second: 200 bytes are 16000 bits per
// second for 0.1 seconds, or 1600 bits.
DataRate BytesPerFrame(int bytes) { return {bytes * 8 * 10.0, 0.1}; }

TEST(H261Encoder, IntraPicturesGetAThirdOfTheFixedQuantiser) {
  for (const auto& [quality, predicted, intra] :
       {std::tuple{0u, 31, 10}, {512, 8, 2}, {730, 5, 1}, {1024, 1, 1}}) {
    EXPECT_EQ(FixedQuantiser(quality, false), predicted);
    EXPECT_EQ(FixedQuantiser(quality, true), intra);
  }
}

struct FilmCase {
  const char* name;
  PictureFormat format;
  Size source;
  SourceFormat pixels;
  FrameRequest request;
  // Starts behind the opening key frames, so that the second frame may already be predicted.
  int firstFrame = 5, frames = film::kMixedFrames - 5;

  friend void PrintTo(const FilmCase& run, std::ostream* out) { *out << run.name; }
};

using H261Film = testing::TestWithParam<FilmCase>;

TEST_P(H261Film, IsDecodedToTheEncodersOwnPictures) {
  const auto& run = GetParam();
  Sequence sequence(run.format, run.request);
  sequence.next.number = run.firstFrame;
  for (int n = run.firstFrame; n < run.firstFrame + run.frames; ++n)
    sequence.Put(InFormat(Mixed(run.source.width, run.source.height, n), run.pixels));
  // With key frames alone the comparison would hold without testing any prediction.
  EXPECT_NE(sequence.kinds.find('P'), std::string::npos) << sequence.kinds;
}

using enum SourceFormat;
// The sources are as large as the picture, smaller (1 x 1, 101 x 51) or, in CutOff, larger than
// its 176 x 144. The last two numbers, where given, are the first frame and the count.
const FilmCase kFilmCases[] = {
    {"Worst", kQcif, kQcif, kArgb, {.spatialQuality = 0}},
    {"Low", kQcif, kQcif, kYuvs, {.spatialQuality = 256}},
    {"High", kQcif, kQcif, kYuvu, {.spatialQuality = 768}},
    {"Best", kQcif, kQcif, kArgb, {.spatialQuality = 1024}},
    {"OnePixel", kQcif, {1, 1}, kYuvs, {.spatialQuality = 1024}},
    {"Small", kQcif, {101, 51}, kArgb, {.spatialQuality = 512, .fast = true}},
    {"LowRate", kQcif, kQcif, kArgb, {.dataRate = BytesPerFrame(200)}},
    {"HighRate", kQcif, kQcif, kArgb, {.dataRate = BytesPerFrame(3000), .fast = true}},
    {"Cif", kCif, kCif, kArgb, {.spatialQuality = 512}, 8, 7},
    {"CifAtARate", kCif, {333, 200}, kYuvs, {.dataRate = BytesPerFrame(2000)}, 13, 9},
    {"CutOff", kQcif, {200, 170}, kArgb, {.spatialQuality = 512}, 5, 4},
};
INSTANTIATE_TEST_SUITE_P(Mixed, H261Film, testing::ValuesIn(kFilmCases),
                         testing::PrintToStringParamName());

TEST(H261Encoder, UsesEveryTypeThatItHas) {
  Sequence sequence(kQcif, {.number = 5, .dataRate = BytesPerFrame(800)});
  std::set<int> types;
  for (int n = 5; n < 14; ++n) {
    sequence.Put(Mixed(kWidth, kHeight, n));
    for (const Macroblock& macroblock : sequence.picture.macroblocks) types.insert(macroblock.type);
  }
  // The types 4 to 6 are missing because they have a vector without the loop filter. Those with a
  // quantiser of their own need a data rate, under which the quantiser changes within a picture.
  EXPECT_EQ(types, (std::set{Macroblock::kNotTransmitted, 0, 1, 2, 3, 7, 8, 9}));
}

TEST(H261Encoder, WritesTheSameBytesWithoutVectorKernels) {
  Sequence vector(kQcif, From100(900)), plain(kQcif, From100(900));
  for (int n = 0; n < 3; ++n) {
    const Frame frame = Film(kWidth, kHeight, n);
    // The limit ends with the round of the loop, so the other sequence runs with the full CPU
    // again.
    vector.Put(frame);
    const auto limit = LimitCpu(Cpu::kPlain);
    plain.Put(frame);
    EXPECT_TRUE(vector.bytes == plain.bytes);
  }
}

TEST(H261Encoder, ADecoderWithTheExactTransformStaysClose) {
  Sequence sequence(kQcif, From100(900));
  reference::h261::Decoder exact;
  for (int n = 0; n <= 8; ++n) {
    // Eight predicted pictures in a row, with no key frame between them that would wipe out the
    // difference collected so far.
    ASSERT_EQ(sequence.Put(Film(kWidth, kHeight, n)), n == 0 ? 'K' : 'P');
    macroblocks::ExpectLittleDrift(exact.Decode(sequence.bytes).planes, sequence.picture.planes, n);
  }
}

// Stripes of red and blue make chroma levels that the finest quantisers cannot send.
TEST(H261Encoder, EveryPlaneGetsBetterWithTheQuality) {
  std::vector<Frame> frames{Film(kWidth, kHeight, 0), Film(kWidth, kHeight, 1)};
  const Frame stripes = film::Paint(kWidth, 16, [](int x, int) {
    return x & 8 ? Rgb{255, 0, 0} : Rgb{0, 80, 255};
  });
  // The stripes have the width of the frames and 16 rows, so they replace the top row of
  // macroblocks. With eight pixels to a stripe, each chroma block there holds both colours.
  for (Frame& frame : frames) std::ranges::copy(stripes.bytes, frame.bytes.begin());

  std::array<f64, 6> before{};
  for (const u32 quality : {0, 256, 512, 1024}) {
    Sequence sequence(kQcif, From100(quality));
    for (int n = 0; n < 2; ++n) {
      sequence.Put(frames[n]);
      const reference::Planes source = CopyOf(macroblocks::Converted(frames[n]));
      for (int p = 0; p < 3; ++p) {
        const f64 psnr = macroblocks::Psnr(source[p], sequence.picture.planes[p]);
        // The slot 3 * n + p belongs to one plane of one frame. The exchange stores the new value
        // and gives back that of the quality before, which has to be lower; the first round
        // compares with 0.
        EXPECT_GT(psnr, std::exchange(before[3 * n + p], psnr)) << quality << ", plane " << p;
      }
    }
  }
  EXPECT_GT(std::ranges::min(before), 45);
}

TEST(H261Encoder, FindsAPan) {
  Sequence sequence(kQcif, From100());
  for (int n = 0; n < 2; ++n)
    sequence.Put(Film(kWidth, kHeight, n, {.pan = {24, -24}, .withObject = false, .noise = 0}));
  // A vector may not point outside the picture. With 4 to the right and 4 up, the last of the 11
  // columns and the first of the 9 rows drop out, which leaves 10 x 8 = 80 macroblocks.
  const auto found = std::ranges::count(sequence.picture.macroblocks, reference::Vector{4, -4},
                                        &Macroblock::vector);
  EXPECT_GT(found, 70);  // of the 80 that may have it
}

TEST(H261Encoder, ChoosesKeyFrames) {
  struct Case {
    FrameRequest request;
    // The frames, counted from the start of the case, at which a key frame is forced and the scene
    // changes; -1 and 99 are out of reach.
    int forced, cut;
    std::string kinds;
  };
  // The distance counts from the last key frame, whatever caused it. With a rate of 4 the fifth
  // opening frame would make number 8 the next, but the one forced at 6 moves it to 10. In the
  // last case the cut at 2 moves it to 6.
  for (const auto& [request, forced, cut, kinds] : {
           Case{{}, -1, 99, "KKKKKPPPPPPP"},
           {{.wantsKeyFrame = true}, -1, 99, "KKKKKKKK"},
           {{.keyFrameRate = 3, .wantsKeyFrame = true}, -1, 99, "KKKKKPPKPPKP"},
           {{.keyFrameRate = 4}, 6, 99, "KKKKKPKPPPKP"},
           {{.number = 100, .keyFrameRate = 4}, -1, 2, "KPKPPPKP"},
       }) {
    Sequence sequence(kQcif, request);
    for (int n = 0; n < std::ssize(kinds); ++n) {
      sequence.next.forcesKeyFrame = n == forced;
      // The source covers 12 of the 99 macroblocks, so a cut must be found from these alone.
      sequence.Put(Film(64, 48, n, {.scene = n >= cut, .brightness = n >= cut ? 128 : 256}));
      const bool allIntra = std::ranges::all_of(sequence.picture.macroblocks, &Macroblock::Intra);
      EXPECT_EQ(allIntra, kinds[n] == 'K');
    }
    EXPECT_EQ(sequence.kinds, kinds);
  }
}

TEST(H261Encoder, EachPictureBeginsWithTheZerosThatTheLastOneLeft) {
  Sequence sequence(kQcif, From100());
  int expected = 0;
  for (int n = 0; n < 6; ++n) {
    sequence.Put(Film(48, 48, n));
    ASSERT_EQ(sequence.picture.leadingZeros, expected);
    // A picture header of 32 bits and three GOB headers of 26. The zeros at the front are already
    // in the sum from the round before, as they are part of the position in the word.
    expected += 32 + 3 * 26;
    for (const Macroblock& macroblock : sequence.picture.macroblocks) expected += macroblock.bits;
    expected %= 32;
  }
}

TEST(H261Encoder, OfAny132TransmissionsOfAMacroblockOneIsIntra) {
  Sequence sequence(kQcif, From100(1024));
  sequence.Put(Film(16, 16, 0));
  std::vector<int> updates;
  for (int n = 1; n <= 264; ++n) {
    // Neither a frame that is coded again nor one that does not fit counts.
    const Frame frame = Film(16, 16, n, {.pan = {}, .withObject = false, .noise = 12});
    // The encoder codes this number twice, but the macroblock may be counted only once.
    if (n % 50 == 0) sequence.PutAndTakeBack(frame);
    if (n % 44 == 0) {
      // Eight bytes do not even hold the headers of 110 bits, so no quantiser helps. At 132 and
      // 264 this failure comes right before the intra update and must not use it up.
      ASSERT_EQ(sequence.Try(frame, 8), kBufferTooSmall);
    }
    ASSERT_EQ(sequence.Put(frame), 'P');
    const std::vector<Macroblock>& sent = sequence.picture.macroblocks;
    ASSERT_TRUE(sent[0].Transmitted());
    // The last macroblock lies outside the 16 x 16 source.
    ASSERT_FALSE(sent[98].Transmitted());
    if (sent[0].Intra()) updates.push_back(n);
  }
  // The key frame at 0 is the first intra transmission, so 131 predicted ones lie between it and
  // the update at 132.
  EXPECT_EQ(updates, (std::vector{132, 264}));
}

TEST(H261Encoder, ARepeatedNumberReplacesTheFrameAndALowerOneStartsAnew) {
  Sequence sequence(kQcif, From100());
  for (int n = 0; n < 3; ++n) {
    // Codes a different picture under the same number first. If the second were predicted from
    // that one, the decoder, which has forgotten it, would show something else.
    sequence.PutAndTakeBack(Film(kWidth, kHeight, n + 1));
    sequence.Put(Film(kWidth, kHeight, n));
  }
  sequence.next.number = 50;
  sequence.Put(Film(kWidth, kHeight, 3));
  // Two letters for each of three numbers, then one for 50. Number 100 is a key frame both times,
  // because the first attempt leaves no reference.
  EXPECT_EQ(sequence.kinds, "KKPPPPK");
}

TEST(H261Encoder, GetsCoarserUntilThePictureFits) {
  // The worst there is: every sample of every plane is black or white at random.
  Frame frame = film::Noise(kWidth, kHeight, 1, kYuvs);
  for (u8& byte : frame.bytes) byte = byte & 1 ? 255 : 0;
  for (const FrameRequest& request : {From100(1024), {.dataRate = BytesPerFrame(1'000'000)}}) {
    Sequence sequence(kQcif, request);
    sequence.Put(frame);
    // With ample room the picture is larger than the room of the second attempt, which proves that
    // the latter needs coarser quantisers.
    EXPECT_GT(std::ssize(sequence.bytes), kQcif.LumaSamples());
    // Without this the same frame would be predicted from itself and take almost nothing.
    sequence.next.forcesKeyFrame = true;
    EXPECT_EQ(sequence.Try(frame, kQcif.LumaSamples()), kSuccess);
  }
}

TEST(H261Encoder, AFrameThatDoesNotFitLeavesNoTrace) {
  for (const FrameRequest& request : {From100(), {.number = 4, .dataRate = BytesPerFrame(600)}}) {
    Sequence disturbed(kQcif, request), calm(kQcif, request);
    // Even the frame before it can still be coded again.
    for (int n = 0; n < 4; ++n) {
      // The attempt with the next number fails between two codings of this one. Had it moved the
      // history on, the second coding would lose its reference, and the bytes would differ from
      // those of the calm sequence.
      const Frame frame = Film(kWidth, kHeight, n);
      calm.PutAndTakeBack(frame);
      disturbed.PutAndTakeBack(frame);
      ++disturbed.next.number;
      EXPECT_EQ(disturbed.Try(Film(kWidth, kHeight, n + 1), 24), kBufferTooSmall);
      --disturbed.next.number;
      calm.Put(frame);
      disturbed.Put(frame);
      EXPECT_TRUE(disturbed.bytes == calm.bytes) << n;
    }
  }
}

using H261DataRate = testing::TestWithParam<std::tuple<int, bool>>;

// The start-up may spend three seconds ahead, so the rate is measured behind it.
TEST_P(H261DataRate, IsHeld) {
  const auto [bytesPerFrame, fast] = GetParam();
  std::vector<Frame> frames;
  // Runs through the film positions 0 to 5 and back to 1, so that repeating the ten frames makes
  // no cut.
  for (int n = 0; n < 10; ++n) frames.push_back(Film(kWidth, kHeight, std::min(n, 10 - n)));
  const auto encoder = std::make_unique<Encoder>(kQcif);
  Bytes buffer(4 * kQcif.LumaSamples());
  FrameRequest request{.dataRate = BytesPerFrame(bytesPerFrame), .keyFrameRate = 25, .fast = fast};
  f64 all = 0, late = 0;
  int empty = 0;
  for (; request.number < 200; ++request.number) {
    request.source = frames[request.number % 10].Pixels();
    CodedFrame coded;
    ASSERT_EQ(encoder->Encode(request, buffer, coded), kSuccess);
    all += coded.size;
    late += request.number >= 100 ? coded.size : 0;
    empty += coded.kind == FrameKind::kEmpty;
  }
  // Thirty frames are the three seconds ahead. At 300 bytes the bound is 69000 + 1400 for the
  // closing codes.
  EXPECT_LT(all, (200 + 30) * bytesPerFrame + 200 * 7);  // closing start codes are not counted
  // The mean of frames 100 to 199 may be off by 8 percent, or 24 bytes at 300.
  EXPECT_NEAR(late / 100, bytesPerFrame, 0.08 * bytesPerFrame);
  EXPECT_LT(empty, 10);
}

TEST_P(H261DataRate, AStillPictureWithDetailIsShownSoonAfterACut) {
  const auto [bytesPerFrame, fast] = GetParam();
  for (const int cut : {8, 150}) {  // in start-up and long after it
    const int frames = cut + 100;
    Sequence sequence(kQcif, {.dataRate = BytesPerFrame(bytesPerFrame), .fast = fast});
    f64 total = 0;
    for (int n = 0; n < frames; ++n) {
      sequence.Put(film::Still(kWidth, kHeight, n >= cut));
      total += static_cast<f64>(sequence.bytes.size());
    }
    // Too many empty pictures would mean that the new scene waits on the screen of the old one.
    EXPECT_LT(std::ranges::count(sequence.kinds, 'E'), 5) << sequence.kinds;
    EXPECT_LT(total, (frames + 30) * bytesPerFrame);
  }
}

TEST_P(H261DataRate, ASlideShowStaysSharp) {
  const auto [bytesPerFrame, fast] = GetParam();
  const f64 rate = 10.0 * bytesPerFrame;
  Sequence sequence(kQcif, {.fast = fast});
  // Each slide brings its own duration, so the rate in bits stays the same while the share of a
  // frame varies.
  const auto compress = [&](const Frame& frame, f64 seconds) {
    sequence.next.dataRate = {8 * rate, seconds};
    sequence.Put(frame);
    return std::pair(
        sequence.bytes.size(),
        macroblocks::Psnr(sequence.picture.planes[0], CopyOf(macroblocks::Converted(frame))[0]));
  };
  const auto [worst, used] = film::CompressSlideShow(kWidth, kHeight, rate, compress);
  EXPECT_GT(worst, 25) << sequence.kinds;
  EXPECT_LT(used, 1.1);
}

INSTANTIATE_TEST_SUITE_P(Bytes, H261DataRate,
                         testing::Combine(testing::Values(300, 2500), testing::Bool()));

TEST(H261Encoder, ATitleOverBlackIsShownAtOnce) {
  Sequence sequence(kQcif, {.dataRate = BytesPerFrame(250)});
  for (int n = 0; n < 30; ++n)
    sequence.Put(film::Paint(kWidth, kHeight, [](int, int) { return Rgb{}; }));
  // The title lies in one row of macroblocks. At most 11 of 99 can be better intra, which is below
  // a third, so this is no cut, and the rate must let the prediction through.
  const char kind = sequence.Put(film::Paint(kWidth, kHeight, [](int x, int y) {
    return y / 16 == 4 && x / 4 % 2 == 0 && (x + y) % 7 > 1 ? Rgb{235, 235, 235} : Rgb{};
  }));
  EXPECT_EQ(kind, 'P') << sequence.kinds;
}

TEST(H261Encoder, FastModeShowsASceneThatItsBufferNeverHolds) {
  constexpr int kCut = 8;
  const Frame frames[] = {film::Still(352, 288, false), film::Still(352, 288, true)};
  Sequence sequence(kCif, {.dataRate = BytesPerFrame(300), .fast = true});
  for (int n = 0; n < kCut + 8; ++n) sequence.Put(frames[n >= kCut]);
  // The search starts at the cut, since the opening frames are key frames anyway.
  EXPECT_NE(sequence.kinds.find('K', kCut), std::string::npos) << sequence.kinds;
}

TEST(H261Encoder, OverTheRateOnlyFirstForcedAndOverdueKeyFramesAreSent) {
  // Below what even empty pictures take, and down to less than a bit a frame.
  for (const DataRate rate : {BytesPerFrame(10), {8, 0.001}}) {
    Sequence sequence(kQcif, {.number = 100, .dataRate = rate, .keyFrameRate = 2});
    for (int n = 0; n < 29; ++n) {
      sequence.next.forcesKeyFrame = n == 3;
      if (sequence.Put(Film(kWidth, kHeight, n)) == 'E') {
        // The headers take 110 bits and the zeros before them at most 31. With the closing start
        // code that fits in six words.
        EXPECT_LE(sequence.bytes.size(), 24u);
      }
    }
    // The key frames are the first, the forced one at 3 and an overdue one 24 frames later; those
    // merely due by the rate of 2 are left out.
    EXPECT_EQ(sequence.kinds, "KEEK" + std::string(23, 'E') + "KE");
  }
}

TEST(H261Encoder, APictureThatTurnsOutTooLargeIsReplacedByAnEmptyOne) {
  Sequence sequence(kQcif, {.number = 100, .dataRate = BytesPerFrame(300)});
  sequence.Put(Film(kWidth, kHeight, 0));
  sequence.Put(film::Noise(kWidth, kHeight, 1, kYuvs));
  sequence.Put(Film(kWidth, kHeight, 1));
  // The last letter shows that the frame after an empty picture is still predicted, from the
  // picture before it.
  EXPECT_EQ(sequence.kinds, "KEP");
}

}  // namespace
}  // namespace h261
