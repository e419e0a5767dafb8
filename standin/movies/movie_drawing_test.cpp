/*
 * Checks what drawing a movie leaves in a world. Pixels are gray levels equal to character codes,
 * so a test adds pictures as strings, draws at a time and reads the world back as a string. Two
 * tests compare the processor time of small and large amounts. A second fixture compresses frames
 * that build on one another and keeps their bytes, to show which of them a draw reads.
 */
#include <ctime>

#include "host/drawing.h"
#include "host/handle_bytes.h"
#include "standin/images/images_testing.h"
#include "standin/movies/movie_testing.h"

namespace {

class MovieDrawing : public HostImages {
 protected:
  void SetUp() override {
    HostImages::SetUp();
    movie_ = NewTestMovie();
  }
  void TearDown() override {
    movie_.reset();
    HostImages::TearDown();
  }

  // Gray pictures of letters, which stand for their own codes; each lasts 10.
  Track AddLetters(i16 width, const std::vector<std::string>& pictures) {
    std::vector<TestSamples> samples;
    for (const std::string& letters : pictures) {
      samples.push_back({{}, 10});
      // Depth 40 is gray with 0 as white, so 'a', 97, is stored as 158 and reads back as 97.
      for (const char letter : letters) samples.back().bytes.push_back(255 - letter);
    }
    // Taken from the first picture alone: "abcdef" at width 3 has 2 rows. A later string may be
    // too short, for a damaged sample, or empty.
    const i16 height = static_cast<i16>(pictures[0].size() / width);
    return AddTrackOf(movie_.get(), 'vide', 600, TestImageDescription('raw ', width, height, 40),
                      samples);
  }

  // Its rows with '/' between them; '.' is erased, '#' was never drawn.
  static std::string LettersIn(Offscreen world) {
    const Rect bounds = (*HostOffscreenPixmap(world))->bounds;
    std::string letters;
    for (int y = 0; y < bounds.bottom; ++y) {
      if (y > 0) letters += '/';
      for (int x = 0; x < bounds.right; ++x) {
        // Index 2 is green. The letters are gray, so one colour is enough to read them.
        const u8 level = PixelAt(world, x, y)[2];
        letters += level == 255 ? '.' : level == 0 ? '#' : static_cast<char>(level);
      }
    }
    return letters;
  }

  // Idling draws at the movie's stored time into its stored target, so both have to be set before
  // it.
  Status Draw(i32 time, Offscreen world) {
    HostMovieSetDrawTarget(movie_.get(), world, nullptr);
    HostMovieSetTimeValue(movie_.get(), time);
    return HostMovieIdle(movie_.get(), 0, 0);
  }
  std::string Shown(i32 time, i16 width, i16 height) {
    const Offscreen world = NewWorld(32, width, height);
    EXPECT_EQ(Draw(time, world), kSuccess);
    return LettersIn(world);
  }
  std::string Shown(PictureHandle picture, i16 width, i16 height) {
    const Offscreen world = NewWorld(32, width, height);
    HostOffscreenSetCurrent(world, nullptr);
    HostPictureDraw(picture, nullptr);
    HostPictureRelease(picture);
    return LettersIn(world);
  }

  // A point lands at x' = a * x + c * y + right and y' = b * x + d * y + down. The parts are 16.16
  // numbers, so 0.75 is stored as 0xC000.
  static void Transform(Track track, f64 a, f64 b, f64 c, f64 d, i32 right, i32 down) {
    const auto fixed = [](f64 value) { return static_cast<Fixed>(value * 0x10000); };
    const Matrix matrix{
        {{fixed(a), fixed(b), 0}, {fixed(c), fixed(d), 0}, {fixed(right), fixed(down), 0x10000}}};
    StandInSetTrackMatrix(track, &matrix);
  }

  OwnedMovie movie_;
};

TEST_F(MovieDrawing, EachTimeShowsItsSampleAndGapsAreErased) {
  const Track track = AddLetters(2, {"ab", "cd"});
  // The gap leaves "ab" from 0 to 10, nothing until 15 and "cd" until 25, where the end still
  // shows it. The third column lies outside the box.
  ASSERT_EQ(HostTrackInsertGap(track, 10, 5), kSuccess);
  EXPECT_EQ(HostMovieIdle(movie_.get(), 0, 0), kSuccess) << "without a target";
  for (const auto& [time, letters] : std::initializer_list<std::pair<i32, const char*>>{
           {0, "ab#"}, {9, "ab#"}, {10, "..#"}, {15, "cd#"}, {25, "cd#"}, {3, "ab#"}})
    EXPECT_EQ(Shown(time, 3, 1), letters) << time;
}

TEST_F(MovieDrawing, ASampleWithoutBytesKeepsThePictureInAnyOrder) {
  // "a" holds until 30 and "b" until 50. Stepping from 40 back to 10 has to find "a" again.
  AddLetters(1, {"a", "", "", "b", ""});
  for (const auto& [time, letter] :
       {std::pair(20, "a"), {40, "b"}, {10, "a"}, {30, "b"}, {40, "b"}, {20, "a"}})
    EXPECT_EQ(Shown(time, 1, 1), letter) << time;
}

TEST_F(MovieDrawing, TracksLieByLayerWithinTheirClips) {
  const Track first = AddLetters(3, {"aaa", "AAA"}), second = AddLetters(3, {"bbb"});
  AddSoundTrack(movie_.get(), TestTone(10));
  Transform(second, 1, 0, 0, 1, 2, 0);
  // Both tracks cover column 2. On equal layers the later track is in front; the lower layer -1
  // then brings the first one forward.
  EXPECT_EQ(Shown(0, 5, 1), "aabbb");
  EXPECT_EQ(Shown(10, 5, 1), "AAA..");
  StandInSetTrackLayer(first, -1);
  EXPECT_EQ(Shown(0, 5, 1), "aaabb");

  const RegionHandle clip = HostRegionNew();
  const Rect middle{0, 1, 1, 2};
  HostRegionOfRect(clip, &middle);
  for (const Track track : {first, second}) StandInSetTrackClip(track, clip);
  HostRegionRelease(clip);
  // The clip is in each track's own coordinates, before its matrix: column 1 stays 1 for the first
  // and becomes 3 for the second.
  EXPECT_EQ(Shown(0, 5, 1), ".a.b.");
  HostTrackSetEnabled(first, 0);
  // Without the first track the box starts at column 2, so the columns before it are not even
  // erased.
  EXPECT_EQ(Shown(0, 5, 1), "##.b.");
}

TEST_F(MovieDrawing, AnyMatrixPlacesThePicture) {
  const Track track = AddLetters(3, {"abcdef"});
  struct Case {
    f64 a, b, c, d;
    i32 right, down;
    const char* letters;
  };
  // The first case doubles the width from -2 on: "a" falls outside and "b" fills columns 0 and 1.
  // In the slanted one the middle of row 1 moves by 0.75 * 1.5 = 1.125, so "d" starts at column 1.
  // The flat one has no inverse, and its box is merely erased.
  for (const Case& c : {Case{2, 0, 0, 1, -2, 1, "####/bbcc/eeff"},
                        Case{0, 1, -1, 0, 2, 0, "da##/eb##/fc##"},    // a quarter turn
                        Case{-1, 0, 0, 1, 3, 0, "cba#/fed#/####"},    // mirrored
                        Case{1, 0, 0.75, 1, 0, 0, "abc./.def/####"},  // slanted
                        Case{1, 1, 1, 1, 0, 0, "..../..../...."}}) {  // flat
    Transform(track, c.a, c.b, c.c, c.d, c.right, c.down);
    EXPECT_EQ(Shown(0, 4, 3), c.letters);
  }
}

TEST_F(MovieDrawing, ThePortGivesClipAndBackground) {
  ASSERT_EQ(HostTrackInsertGap(AddLetters(3, {"abc"}), 0, 5), kSuccess);
  const Offscreen world = NewWorld(32, 3, 1);
  HostOffscreenSetCurrent(world, nullptr);
  const Rect clip{0, 1, 1, 3};
  const RGBColour back{0, 'x' << 8, 0};
  HostClipToRect(&clip);
  HostColourSetBack(&back);
  // The clip and colour belong to the world's port, which is no longer current when the movie
  // draws.
  HostOffscreenSetCurrent(nullptr, nullptr);
  Draw(0, world);
  EXPECT_EQ(LettersIn(world), "#xx");
  Draw(5, world);
  EXPECT_EQ(LettersIn(world), "#bc");
}

TEST_F(MovieDrawing, PicturesAreOfAMovieOrOneTrack) {
  EXPECT_EQ(HostMoviePictureAt(movie_.get(), 0), nullptr);
  const Track first = AddLetters(2, {"ab", "cd"}), second = AddLetters(1, {"x", "y"});
  Transform(second, 1, 0, 0, 1, 3, 0);
  EXPECT_EQ(Shown(HostMoviePictureAt(movie_.get(), 10), 4, 1), "cd.y");
  HostTrackSetEnabled(second, 0);
  EXPECT_EQ(Shown(HostTrackPictureAt(second, 0), 4, 1), "###x");
  // The track ends at 20, which would still show its last picture; 21 is past it.
  EXPECT_EQ(HostTrackPictureAt(first, 21), nullptr);
  EXPECT_EQ(HostMovieError(), kBadTime);

  FailEachAllocation([&] {
    const OwnedHandle picture(HostMoviePictureAt(movie_.get(), 0));
    EXPECT_EQ(bool(picture), HostMovieError() == kSuccess);
    return HostMovieError();
  });
}

TEST_F(MovieDrawing, ATrackThatFailsIsToldAndTheOthersAreDrawn) {
  AddLetters(2, {"ab", "c", "ef"});
  const Track unknown =
      AddTrackOf(movie_.get(), 'vide', 600, TestImageDescription('none', 3, 1, 24), {{{1}, 5}});
  StandInSetTrackLayer(unknown, -1);
  const Offscreen world = NewWorld(32, 3, 1);
  // The unknown codec fails in front of the letters, yet its track widens the box to 3 columns. It
  // ends at 5, so the next error comes from "c", one byte where two are needed.
  EXPECT_EQ(Draw(0, world), kCodecCannotDo);
  EXPECT_EQ(LettersIn(world), "ab.");
  EXPECT_EQ(Draw(10, world), kDamagedData);
  EXPECT_EQ(Shown(20, 3, 1), "ef.");
}

// Ten times as much takes about ten times as long.
template <class Draw>
void ExpectInProportion(Draw draw, i32 most) {
  const auto timeOf = [&draw](i32 amount) {
    const std::clock_t start = std::clock();
    draw(amount);
    return std::clock() - start;
  };
  // The factor 20 allows twice the proportional time, and the tenth of a second covers runs too
  // short for the clock. Quadratic work would take about 100 times as long.
  EXPECT_LT(timeOf(most), 20 * timeOf(most / 10) + CLOCKS_PER_SEC / 10);
}

TEST_F(MovieDrawing, ASlantedTrackCostsNoMoreThanItsRows) {
  const Track track = AddLetters(1, {"a"});
  ExpectInProportion(
      [&](i32 rows) {
        Transform(track, 8, 0, 0.5, rows, 0, 0);
        EXPECT_EQ(Draw(0, NewWorld(32, 8, static_cast<i16>(rows))), kSuccess);
      },
      30000);
}

TEST_F(MovieDrawing, TheNextFrameCostsTheSameFarBehindTheKeyFrame) {
  constexpr i32 kFrames = 30000;
  std::vector<TestSamples> frames(kFrames, {{}, 1, 1, kSampleNotKeyFrame});
  frames[0] = {{0}, 1};
  AddTrackOf(movie_.get(), 'vide', 600, TestImageDescription('raw ', 1, 1, 40), frames);
  const Offscreen world = NewWorld(32, 1, 1);
  ExpectInProportion(
      [&](i32 count) {
        // Going back to the key frame on each draw would take 1 + 2 + ... + count steps, 100 times
        // as many for ten times the frames.
        for (i32 time = 0; time < count; ++time) Draw(time, world);
      },
      kFrames);
}

// Frames of 'rpza' in which each paints one more block of 4 x 4 pixels white.
class DifferenceFrames : public MovieDrawing {
 protected:
  static constexpr int kFrames = 6, kKeyFrameRate = 4;

  void SetUp() override {
    MovieDrawing::SetUp();
    const Offscreen source = NewWorld(32, 4 * kFrames, 4);
    const PixMapHandle map = HostOffscreenPixmap(source);
    const OwnedHandle description(HostHandleNewA(0));
    ImageSequence sequence = nullptr;
    ASSERT_EQ(HostSequenceCompressBegin(&sequence, map, nullptr, nullptr, nullptr, 0, 'rpza', 0,
                                        1024, 1024, kKeyFrameRate, nullptr, 0, description.Get()),
              kSuccess);
    for (i16 frame = 0; frame < kFrames; ++frame) {
      // Frame n has its first n + 1 blocks white and the rest black, so the count of white blocks
      // tells which frame was shown.
      Copy(NewPlainWorld(1, 1, kWhite), {0, 0, 1, 1}, source, {0, 0, 4, i16(4 * frame + 4)});
      std::vector<u8> bytes(1000);
      u32 size = 0;
      u8 similarity = 0;
      HostSequenceCompressFrame(sequence, map, nullptr, 0, bytes.data(), &size, &similarity,
                                nullptr);
      // With a rate of 4, frames 0 and 4 are key frames; the others build on the frame before.
      ASSERT_EQ(similarity == 0, frame % kKeyFrameRate == 0);
      starts_.push_back(bytes_.size());
      bytes_.insert(bytes_.end(), bytes.begin(), bytes.begin() + size);
    }
    HostSequenceEnd(sequence);
    // One start past the last frame, so that starts_[frame + 1] is the end of that one too.
    starts_.push_back(bytes_.size());

    // The samples stay in the test's memory, where it can spoil them.
    const PointerDataRef place{bytes_.data(), static_cast<u32>(bytes_.size())};
    // The reference holds the address of bytes_, so from here on the vector may be overwritten but
    // must not grow.
    const OwnedHandle reference = NewHandle({reinterpret_cast<const u8*>(&place), sizeof place});
    const Track track = HostMovieAddTrack(movie_.get(), 4 * kFrames << 16, 4 << 16, 0);
    const Media media = HostTrackCreateMedia(track, 'vide', 600, reference.Get(), 'ptr ');
    for (int frame = 0; frame < kFrames; ++frame)
      HostMediaAddSamples(media, starts_[frame], starts_[frame + 1] - starts_[frame], 1,
                          description.Get(), 1, frame % kKeyFrameRate != 0, nullptr);
    ASSERT_EQ(HostTrackInsertMedia(track, 0, 0, kFrames, 0x10000), kSuccess);
  }

  int WhiteBlocksAt(i32 time) {
    const Offscreen world = NewWorld(32, 4 * kFrames, 4);
    EXPECT_EQ(Draw(time, world), kSuccess);
    int count = 0;
    for (int block = 0; block < kFrames; ++block) count += PixelAt(world, 4 * block, 0)[1] > 128;
    return count;
  }
  void Spoil(int frame) {
    std::fill(bytes_.begin() + starts_[frame], bytes_.begin() + starts_[frame + 1], 0);
  }

  std::vector<u8> bytes_;
  std::vector<std::size_t> starts_;
};

TEST_F(DifferenceFrames, AreTheSameInAnyOrder) {
  for (const i32 time : {3, 1, 2, 5, 0, 4, 4, 3}) EXPECT_EQ(WhiteBlocksAt(time), time + 1);
}

TEST_F(DifferenceFrames, AreNotDecodedAgainNorFromBeforeTheirKeyFrame) {
  EXPECT_EQ(WhiteBlocksAt(1), 2);
  // Frames 0 and 1 are already in the picture, so frame 2 is painted over it without reading them
  // again. Time 5 starts from key frame 4 and needs nothing before it, so frame 3 may be spoiled
  // as well.
  Spoil(0);
  Spoil(1);
  EXPECT_EQ(WhiteBlocksAt(2), 3);
  Spoil(3);
  EXPECT_EQ(WhiteBlocksAt(5), 6);
}

}  // namespace
