/*
 * Runs the encoder on test films and has a separate reference decoder read the bytes back.
 * Sequence ties the two together: each frame coded through it must decode to just the picture that
 * the encoder holds, so every test that uses Code() checks this besides its own subject. The tests
 * then look at what the decoder found, such as frame kinds, quantisers, vectors and slices, or at
 * the sizes and the likeness to the source. Frames depend on those before them, so their order
 * within a test matters.
 */
#include "codecs/svq3/encoder.h"

#include <gtest/gtest.h>

#include <random>
#include <ranges>
#include <set>
#include <utility>

#include "codecs/macroblocks/pictures_testing.h"
#include "codecs/svq3/reference_decoder_testing.h"
#include "codecs/svq3/reference_pixels_testing.h"
#include "support/cpu.h"
#include "support/same_bytes_testing.h"

namespace svq3 {
namespace {

using film::Film;
using film::Frame;
using film::Mixed;
using Bytes = std::vector<u8>;
using Decoded = reference::svq3::Picture;
using DecodedMacroblock = reference::svq3::Macroblock;

std::string Hex(std::span<const u8> bytes) {
  std::string text;
  for (const u8 byte : bytes)
    text += {"0123456789abcdef"[byte >> 4], "0123456789abcdef"[byte & 15]};
  return text;
}

// The view borrows the samples, so the planes must outlive it. A temporary lasts to the end of the
// full expression, which is enough for a call to Code().
ConstPicture ViewOf(const reference::Planes& planes) {
  const auto view = [&](int p) {
    return macroblocks::ConstPlane{
        {planes[p].samples.data(), planes[p].width}, planes[p].width, planes[p].height};
  };
  return {view(0), view(1), view(2)};
}

// Each block of 4 x 4 moves its own way, by up to one step.
reference::Planes Shaken(const reference::Planes& before, int step) {
  reference::Planes shaken = before;
  std::minstd_rand random;
  // Gives -step, 0 or step. The cast comes before the subtraction because the random numbers are
  // unsigned and 0 - 1 would wrap. The generator has its default seed, so each run shakes alike.
  const auto way = [&] { return step * (static_cast<int>(random() % 3) - 1); };
  for (int y = 0; y < before[0].height; y += 4)
    for (int x = 0; x < before[0].width; x += 4)
      reference::svq3::PredictByMotion(before, {way(), way()}, shaken, {x, y}, {4, 4});
  return shaken;
}

// An encoder whose every frame must decode to just what it holds itself.
class Sequence {
 public:
  Sequence(int width, int height, SearchMode mode = SearchMode::kAllShapes)
      : settings{.searchMode = mode},
        room(static_cast<std::size_t>(LargestFrame(width, height))),
        encoder(width, height, settings),
        decoder_(BytesOf(encoder.Header())) {}

  // Offers exactly `room` bytes, which a test may change to make frames fail or fit. Afterwards
  // `bytes` holds just the coded frame, or nothing after a failure.
  Status Try(const Source& source, FrameRequest request) {
    request.source = source;
    bytes = Bytes(room);
    const Status status = encoder.Encode(request, settings, bytes, coded);
    bytes.resize(status == kSuccess ? coded.size : 0);
    return status;
  }

  const Decoded& Code(const Source& source, const FrameRequest& request) {
    EXPECT_EQ(Try(source, request), kSuccess);
    // A skipped frame is passed on as no bytes at all, and the decoder must then still show what
    // the encoder does.
    const Decoded& picture = decoder_.Decode(bytes);
    EXPECT_TRUE(picture.planes == CopyOf(encoder.Shown())) << "after " << kinds;
    // One letter for each frame, so a place in `kinds` is a frame's number in the sequence. The
    // next line checks that encoder and decoder agree on which are key frames.
    kinds += coded.kind == FrameKind::kEmpty ? '-' : picture.keyFrame ? 'K' : 'P';
    EXPECT_EQ(kinds.back() == 'K', coded.kind == FrameKind::kKey);
    all.insert(all.end(), bytes.begin(), bytes.end());
    return picture;
  }
  const Decoded& Code(const Frame& frame, const FrameRequest& request) {
    return Code(frame.Pixels(), request);
  }

  // The constructor relies on this order: the encoder is built from the settings, and the decoder
  // from the encoder's header.
  Settings settings;
  std::size_t room;
  Encoder encoder;
  CodedFrame coded;
  Bytes bytes, all;
  std::string kinds;

 private:
  reference::svq3::Decoder decoder_;
};

// Names no data rate, so Encode() turns skipping off and the quality alone decides.
FrameRequest AtQuality(int quality) { return {.rate = {quality}}; }

// At ten frames a second, 150 bytes a frame become a data rate of 1500.
FrameRequest AtRate(i32 bytesPerFrame, i32 keyFrameRate = 30) {
  return {.rate = {0, 10 * bytesPerFrame, 10, keyFrameRate}};
}

// The frame goes through the same conversion to planes that the encoder uses, so loss of colour
// detail in that step is not counted against the coding.
f64 Psnr(const Decoded& picture, const Frame& frame, int plane) {
  const macroblocks::OwnedPicture room({picture.planes[0].width, picture.planes[0].height});
  return macroblocks::Psnr(picture.planes[plane], CopyOf(PlanesOf(frame.Pixels(), room))[plane]);
}

TEST(Svq3Encoder, WritesTheKnownBytesOfAFlatPicture) {
  Sequence sequence(16, 16);
  EXPECT_EQ(Hex(BytesOf(sequence.encoder.Header())), "e020021dc0");
  reference::Planes planes = reference::Planes420(16, 16);
  for (reference::Plane& plane : planes) std::ranges::fill(plane.samples, 128);
  sequence.Code(ViewOf(planes), AtQuality(100));
  EXPECT_EQ(Hex(sequence.bytes), "2105600001ff08ff");
  std::ranges::fill(planes[0].samples, 130);
  // The second frame is predicted from a flat 128, and the change of 2 in luma must come through
  // exactly.
  EXPECT_TRUE(sequence.Code(ViewOf(planes), AtQuality(100)).planes == planes);
  EXPECT_EQ(Hex(sequence.bytes), "2119804001f4201806018060180601806018060180601806018060ff");
}

TEST(Svq3Encoder, NamesTheUsualSizes) {
  EXPECT_EQ(Hex(BytesOf({320, 240, true})), "ddc0");
  EXPECT_EQ(Hex(BytesOf({1152, 1408, false})), "b5c0");
  // Width and height may not be swapped: 1152 x 1408 has a short header of two bytes, while 1408 x
  // 1152 has to spell out its size.
  EXPECT_EQ(BytesOf({1408, 1152, true}).size(), 5u);
}

TEST(Svq3Encoder, EverySearchModeDecodesAndUsesAllThatItHas) {
  using Used = std::set<std::pair<int, int>>;  // type and grid
  // Types up to 4 get the finest grid as well, later ones only whole and half pels. So grids(7, 2)
  // holds 4 x 3 + 3 x 2 = 18 pairs, and grids(1, 3) only two, as the set drops the second 3.
  const auto grids = [](int lastType, int finest) {
    Used used;
    for (int type = 1; type <= lastType; ++type)
      for (const int grid : {6, 3, type <= 4 ? finest : 3}) used.emplace(type, grid);
    return used;
  };
  for (const auto& [mode, expected] : {std::pair{SearchMode::kFast, grids(1, 3)},
                                       {SearchMode::kQuadrants, {{1, 6}, {1, 3}, {4, 6}, {4, 3}}},
                                       {SearchMode::kAllShapes, grids(7, 2)}}) {
    Sequence sequence(112, 80, mode);
    Used used;
    std::set<int> kinds;
    const auto note = [&](const Decoded& picture) {
      for (const DecodedMacroblock& each : picture.macroblocks) {
        kinds.insert(each.kind);
        if (each.kind == DecodedMacroblock::kInter) used.emplace(each.type, each.unit);
      }
    };
    for (int n = 0; n < film::kMixedFrames; ++n)
      note(sequence.Code(Mixed(112, 80, n), AtQuality(n % 2 ? 90 : 55)));
    // Blocks that each move their own way, by whole and then by half pels, give the search a
    // reason to use the small shapes.
    for (const int grid : {6, 3})
      note(sequence.Code(ViewOf(Shaken(CopyOf(sequence.encoder.Shown()), grid)), AtQuality(90)));
    // Equality cuts both ways: a mode must use all its shapes and grids, and none that belong to
    // another mode.
    EXPECT_EQ(used, expected);
    EXPECT_EQ(kinds.size(), 4u);
  }
}

TEST(Svq3Encoder, EveryQuantiserDecodesAndFinerOnesAreBetter) {
  // Three entries past the coarsest quantiser stay 0, so that the comparison with `quantiser + 3`
  // holds for the first ones too.
  std::array<f64, kCoarsestQuantiser + 4> psnr{};
  for (int quantiser = kCoarsestQuantiser; quantiser >= 0; --quantiser) {
    Sequence sequence(48, 32);
    // Inverts the step from quality to the quantiser of predicted pictures: 16 gives 1550 / 31 =
    // 50, and 0 gives 101, which is cut to 100.
    const FrameRequest request = AtQuality(std::min((3150 - 100 * quantiser) / 31, 100));
    // Noise goes first so that the film must be coded anew in the second frame, which is predicted
    // even though nothing in it matches.
    sequence.Code(film::Noise(48, 32, quantiser), request);
    const Frame frame = Film(48, 32, 1);
    EXPECT_EQ(sequence.Code(Film(48, 32, 0), request).quantiser, quantiser);
    const Decoded& picture = sequence.Code(frame, request);
    psnr[quantiser] = Psnr(picture, frame, 0);
    EXPECT_GT(psnr[quantiser], psnr[quantiser + 3]) << quantiser;
    // Chroma may be at most 3 dB worse than luma.
    EXPECT_GT(std::min(Psnr(picture, frame, 1), Psnr(picture, frame, 2)), psnr[quantiser] - 3);
  }
  EXPECT_GT(psnr[0], 46);
}

TEST(Svq3Encoder, DecodesAtAllSizesWithMotionPastEveryEdge) {
  for (const auto& [width, height] :
       {std::pair{1, 1}, {2, 35}, {35, 1}, {17, 17}, {47, 50}, {kLargestSize, 2}}) {
    Sequence sequence(width, height);
    for (int n = 0; n < (width < 100 ? 24 : 2); ++n)
      sequence.Code(Film(width, height, std::abs(n % 6 - 3),
                         {.pan = {n % 12 < 6 ? 75 : -38, n < 12 ? 80 : -29}, .noise = n % 5 * 9}),
                    AtQuality(70));
  }
}

TEST(Svq3Encoder, FullContrastOverflowsNothing) {
  for (const int quality : {0, 100}) {
    Sequence sequence(32, 32);
    // With more room, fewer pictures are coded again with coarser quantisers, so full contrast
    // also meets the fine ones.
    sequence.room *= 2;
    for (const int cell : {32, 16, 4, 2, 1})
      for (const int phase : {0, 1}) {
        // The second phase is the first one inverted, so each sample swings over the full range
        // from one frame to the next. Cells of 16 turn the third colour component against the
        // others, which puts strong contrast into chroma as well.
        const Frame frame = film::Paint(32, 32, [&](int x, int y) {
          const u8 value = (x / cell + y / cell + phase) % 2 ? 255 : 0;
          return macroblocks::Rgb{value, value, cell == 16 ? u8(~value) : value};
        });
        EXPECT_GT(Psnr(sequence.Code(frame, AtQuality(quality)), frame, 0), 20);
      }
  }
}

TEST(Svq3Encoder, FindsAPictureThatMovedByWholeHalfOrThirdPels) {
  // Vectors are in sixths of a pel: -18 is three whole pels, 9 one and a half, and 8 one and a
  // third.
  for (const reference::Vector vector :
       {reference::Vector{0, 0}, {-18, 12}, {60, 0}, {9, -3}, {-6, 15}, {8, -4}, {-10, 14}}) {
    Sequence sequence(128, 96);
    // Without the grain, whole pels are often good enough to end the search.
    const reference::Planes before =
        sequence.Code(Film(128, 96, 0, {.noise = 30}), AtQuality(90)).planes;
    reference::Planes moved = before;
    reference::svq3::PredictByMotion(before, vector, moved, {0, 0}, {128, 96});
    const auto& all = sequence.Code(ViewOf(moved), AtQuality(90)).macroblocks;
    // The picture has 8 x 6 = 48 macroblocks, and 40 of them must find the very vector with
    // pattern 0. The type must be 0 for no motion and 1 otherwise, to which the comparison
    // converts.
    EXPECT_GE(std::ranges::count_if(all,
                                    [&](const DecodedMacroblock& each) {
                                      return each.vector == vector && each.pattern == 0 &&
                                             each.type == (vector != reference::Vector{});
                                    }),
              40)
        << vector.x << ' ' << vector.y;
  }
}

TEST(Svq3Encoder, KeyFramesComeFirstAtCutsAndOnRequest) {
  Sequence sequence(96, 64);
  for (int n = 0; n < 7; ++n) {
    // The second frame is never taken for a cut.
    const int scene = n == 0 ? 0 : n < 3 ? 1 : 2;
    const Frame frame = Film(96, 64, n, {.scene = scene, .brightness = scene == 1 ? 90 : 256});
    const Decoded& picture = sequence.Code(frame, {.rate = {50}, .forcesKeyFrame = n == 5});
    // Quality 50 means quantiser 16 for predicted pictures and a finer 13 for key pictures.
    EXPECT_EQ(picture.quantiser, picture.keyFrame ? 13 : 16);
    EXPECT_EQ(picture.number, n);
  }
  // The scene changes at frames 1 and 3, but only the latter becomes a key frame. Frame 5 is one
  // because it was asked for.
  EXPECT_EQ(sequence.kinds, "KPPKPKP");
}

TEST(Svq3Encoder, HoldsADataRate) {
  for (const auto& [bytesPerFrame, keyFrameRate] :
       {std::pair{150, 20}, {700, 20}, {300, 0}, {600, 1}}) {
    Sequence sequence(80, 48);
    FrameRequest request = AtRate(bytesPerFrame, keyFrameRate);
    for (int n = 0; n < 40; ++n) {
      // The key-frame rate in a request is only a forecast for the rate control, so the test
      // itself must force the key frames that it promises. With none promised, one comes as a
      // surprise at frame 8.
      request.forcesKeyFrame = keyFrameRate > 0 ? n % keyFrameRate == 0 : n == 8;
      sequence.Code(Film(80, 48, n), request);
    }
    // Where every frame is a key frame the total may be off by a quarter, elsewhere by a tenth.
    EXPECT_NEAR(sequence.all.size() / 40.0, bytesPerFrame,
                bytesPerFrame * (keyFrameRate == 1 ? 0.25 : 0.1));
    EXPECT_EQ(sequence.kinds.find('-'), std::string::npos);
  }
}

TEST(Svq3Encoder, HoldsADataRateWhereNothingMoves) {
  constexpr int kFrames = 100;
  for (const int cut : {0, 8})
    for (const auto& [bytesPerFrame, keyFrameRate, keyDistance] :
         {std::tuple{150, 20, 20}, {300, 5, 5}, {500, 5, 1}}) {
      Sequence sequence(80, 48);
      FrameRequest request = AtRate(bytesPerFrame, keyFrameRate);
      for (int n = 0; n < kFrames; ++n) {
        request.forcesKeyFrame = n % keyDistance == 0;
        // The film stands still at its frame 0. With a cut of 8 another scene fills the first
        // eight frames.
        sequence.Code(Film(80, 48, 0, {.scene = n < cut ? 2 : 0, .noise = 30}), request);
      }
      EXPECT_NEAR(sequence.all.size(), kFrames * bytesPerFrame, kFrames * bytesPerFrame / 10)
          << cut << sequence.kinds;
    }
}

TEST(Svq3Encoder, ASlideShowStaysSharpWithinADataRate) {
  constexpr i32 kRate = 1500;
  for (const i32 keyFrameRate : {0, 100}) {
    Sequence sequence(96, 64);
    const auto compress = [&](const Frame& frame, f64 seconds) {
      // A slide shown for 2 seconds is sent as half a frame a second, so its share of the rate is
      // 3000 bytes.
      const RateRequest rate{0, kRate, static_cast<f32>(1 / seconds), keyFrameRate};
      const f64 psnr = Psnr(sequence.Code(frame, {.rate = rate}), frame, 0);
      return std::pair(sequence.coded.size, psnr);
    };
    const auto [worst, used] = film::CompressSlideShow(96, 64, kRate, compress);
    EXPECT_GT(worst, 31) << sequence.kinds;
    EXPECT_LT(used, 1.1);
  }
}

// Each step of a fade counts as a cut.
TEST(Svq3Encoder, APhotographThatFadesInGetsSharpWithinADataRate) {
  constexpr int kBlackFrames = 5, kSteps = 12, kStillFrames = 40;
  const Frame photograph = film::Photograph(96, 64, 0);
  Sequence sequence(96, 64);
  f64 psnr = 0;
  for (int n = 0; n < kBlackFrames + kSteps + kStillFrames; ++n) {
    Frame frame = photograph;
    // Frames 0 to 5 are black, 6 to 16 brighten by a twelfth each, and 17 to 56 show the full
    // photograph. Only the last of them is judged.
    const int step = std::clamp(n - kBlackFrames, 0, kSteps);
    for (u8& sample : frame.bytes) sample = static_cast<u8>(sample * step / kSteps);
    psnr = Psnr(sequence.Code(frame, AtRate(200, 250)), frame, 0);
  }
  EXPECT_GT(psnr, 36) << sequence.kinds;
}

// The first key picture may miss the colour by a shade, so that the next frame counts as a cut too.
TEST(Svq3Encoder, AFlatSceneIsNoEndlessCutWithinADataRate) {
  for (const auto& [width, height, bytesPerFrame] : {std::tuple{96, 64, 30}, {48, 32, 10}})
    for (const u8 level : {0, 40, 235}) {
      const Frame photograph = film::Photograph(width, height, 0);
      const Frame flat = film::Paint(width, height, [&](int, int) {
        return macroblocks::Rgb{level, level, level};
      });
      Sequence sequence(width, height);
      for (int n = 0; n < 40; ++n) sequence.Code(n < 25 ? photograph : flat, AtRate(bytesPerFrame));
      // `kinds` has a letter for each frame, so those from 25 on belong to the flat scene.
      EXPECT_LE(std::ranges::count(sequence.kinds.substr(25), 'K'), 2) << sequence.kinds;
    }
}

TEST(Svq3Encoder, SkipsFramesAtARateItCannotHoldButNoForcedKeyFrame) {
  Sequence sequence(32, 32);
  // One byte a second cannot be held by any frame. The first two claim a thousandth of a second
  // each, the later ones a tenth.
  FrameRequest request{.rate = {0, 1, 1000, 30}};
  for (int n = 0; n < 14; ++n) {
    request.forcesKeyFrame = n == 11;
    request.rate.framesPerSecond = n < 2 ? 1000 : 10;
    sequence.Code(Film(32, 32, n), request);
  }
  EXPECT_EQ(sequence.kinds, "KPPPPPP-P-PKP-");
  // Of the 14 frames 3 were skipped, and these take no number, so the next picture is number 11.
  EXPECT_EQ(sequence.Code(Film(32, 32, 0), AtQuality(50)).number, 11);
}

TEST(Svq3Encoder, PacketsKeepTheirSizeAndEveryMacroblockIsRefreshed) {
  for (const u32 packetSize : {16, 90, 400})
    for (FrameRequest request : {AtQuality(70), AtRate(300)}) {
      Sequence sequence(80, 48);
      request.packetSize = packetSize;
      request.rate.framesPerSecond = 1.6f;  // a period of 8
      std::vector<int> refreshes(15);
      for (int n = 0; n < 9; ++n) {
        const Decoded& picture = sequence.Code(Film(80, 48, n), request);
        // Goes backwards, so that the start of one slice is the end of the one before it. Slices
        // that begin at 0, 6 and 11 have, from the last, 4, 5 and 6 macroblocks. A slice of one
        // macroblock cannot be divided and may exceed the packet size.
        for (int end = 15; const auto& slice : picture.slices | std::views::reverse)
          if (std::exchange(end, slice.firstMacroblock) - slice.firstMacroblock > 1) {
            EXPECT_LE(slice.bytes + 4u, packetSize);
          }
        for (int i = 0; i < 15; ++i)
          refreshes[i] += picture.macroblocks[i].kind == DecodedMacroblock::kRefresh;
      }
      // The key frame starts the cycle, and the eight predicted frames after it must refresh each
      // of the 15 macroblocks exactly once.
      EXPECT_EQ(refreshes, std::vector<int>(15, 1)) << packetSize << ' ' << sequence.kinds;
    }
}

TEST(Svq3Encoder, TakesTinyPacketsForNoneAndWritesLongLengths) {
  Sequence sequence(256, 192);
  sequence.room *= 2;
  const Decoded& picture = sequence.Code(film::Noise(256, 192, 1, film::SourceFormat::kYuvs),
                                         {.rate = {100}, .packetSize = 15});
  // 15 is one below the smallest packet size, so the picture stays in one slice.
  EXPECT_EQ(picture.slices.size(), 1u);
  EXPECT_EQ(sequence.bytes[0], 0x61);
}

TEST(Svq3Encoder, KeepsToItsHeaderWhenTheSearchModeChanges) {
  for (const SearchMode first : {SearchMode::kFast, SearchMode::kAllShapes}) {
    Sequence sequence(64, 48, first);
    // The encoder has already been built, so the new search mode meets a header made for the first
    // one.
    sequence.settings = {};
    for (int n = 0; n < 6; ++n) {
      const Frame frame = Film(64, 48, n, {.pan = {8, -4}});
      for (const auto& block : sequence.Code(frame, {.rate = {70}, .fast = n == 3}).macroblocks)
        EXPECT_TRUE(block.unit != 2 || (first == SearchMode::kAllShapes && n < 3));
    }
  }
}

TEST(Svq3Encoder, WhatDoesNotFitIsCodedCoarser) {
  for (const FrameRequest& request : {AtQuality(100), AtRate(1'000'000), AtRate(1'000'000, 1)}) {
    Sequence sequence(16, 16);
    for (int n = 0; n < 3; ++n) {
      const Frame frame = film::Noise(16, 16, n, film::SourceFormat::kYuvs);
      // These requests would lead to the finest quantiser, but noise does not fit there. The next
      // check keeps the retries from overshooting: of 512 bytes of room more than 341 must be
      // used.
      EXPECT_GT(sequence.Code(frame, request).macroblocks[0].quantiser, 0);
      EXPECT_GT(sequence.bytes.size(), sequence.room * 2 / 3);
    }
  }
}

TEST(Svq3Encoder, AFrameThatFailsChangesNothing) {
  Sequence troubled(48, 32), calm(48, 32);
  for (int n = 0; n < 5; ++n) {
    // Rooms of 0 to 12 bytes are too small even for the coarsest quantisers. The failed requests
    // also ask for packets and a fast search, which must not linger in the settings.
    troubled.room = n * 3;
    EXPECT_EQ(troubled.Try(film::Noise(48, 32, n).Pixels(), {.packetSize = 99, .fast = true}),
              kBadParameter);
    troubled.room = calm.room;
    for (Sequence* sequence : {&troubled, &calm}) sequence->Code(Film(48, 32, n), AtRate(200));
  }
  // Failed tries add nothing to `all`, so any difference would come from a history or settings
  // that they had changed.
  EXPECT_EQ(troubled.all, calm.all);
}

TEST(Svq3Encoder, IsTheSameOnBothBuildsAndAllProcessors) {
  const auto compress = [](Cpu level) {
    // Must stay in scope while the sequence codes, as the processor limit is tied to it.
    const auto limit = LimitCpu(level);
    Sequence sequence(70, 40);
    for (int n = 0; n < film::kMixedFrames; ++n) {
      FrameRequest request = AtRate(250);
      request.packetSize = n < 8 ? 0 : 120;
      sequence.Code(InFormat(Mixed(70, 40, n), film::SourceFormat::kYuvu), request);
    }
    return sequence.all;
  };
  const Bytes plain = compress(Cpu::kPlain);
  EXPECT_EQ(compress(Cpu::kAvx2), plain);
  ExpectSameOnBothBuilds("SVQ3 in packets", plain);
}

}  // namespace
}  // namespace svq3
