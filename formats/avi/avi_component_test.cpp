/*
 * Exports small made-up movies and scripted data sources as AVI, then takes the written file apart
 * and compares its header, formats, chunks and index flags with what went in. Many tests number
 * their pictures, so that a frame in the file can be traced to the picture it came from. The
 * fixture's exporter lives through a whole test and keeps its settings and a client's sources from
 * one export to the next, so the order of the steps within a test matters. The rest check frame
 * rates, sound, refusals, progress, settings, and failures of memory and disk.
 */
#include <numeric>

#include "codecs/audio/sound_encoder.h"
#include "codecs/audio/wave_chain.h"
#include "codecs/film_testing.h"
#include "codecs/jpeg/decoder_testing.h"
#include "export/export_testing.h"
#include "formats/avi/riff_walk_testing.h"
#include "host/atom_containers.h"
#include "host/settings_calls.h"
#include "support/program_testing.h"

namespace {

using riff_walk::Avi;
using riff_walk::Stream;
using settings::SptlRecord;
using settings::TprlRecord;

constexpr Fixed kNtscRate = 1964113;  // 29.97

std::vector<u8> BytesOf(std::span<const i16> sound) {
  const auto* bytes = reinterpret_cast<const u8*>(sound.data());
  return {bytes, bytes + sound.size_bytes()};
}

// R G B from the top, of a frame of 24 bits as AVI has it.
std::vector<u8> PixelsOf(const std::vector<u8>& frame, std::size_t width, std::size_t height) {
  // The file pads each row to a multiple of four bytes: 9 pixels take 27 bytes and fill 28. Rows
  // run from the bottom up and pixels are in the order B G R, hence the loops that count down.
  const std::size_t rowBytes = (width * 3 + 3) / 4 * 4;
  EXPECT_EQ(frame.size(), rowBytes * height);
  std::vector<u8> pixels;
  for (std::size_t y = height; y-- > 0;)
    for (std::size_t x = 0; x < width; ++x)
      for (const std::size_t colour : {2, 1, 0})
        pixels.push_back(frame.at(y * rowBytes + 3 * x + colour));
  return pixels;
}

// The rate is 16.16 fixed point, so 25 a second is 25 << 16. A codec of 0 asks for no compression
// at all: the source's samples are copied as they are.
ScriptedSource PicturesAt(Fixed rate, const TestPictures& pictures = {}, FourCC codec = 'dmb1') {
  ScriptedSource source = ScriptedSource::Pictures(pictures);
  source.Compress(codec).Answer('tprl', TprlRecord{0, rate, 0});
  return source;
}

class AviExport : public ExportTest {
 protected:
  AviExport() : ExportTest('VfW ') {}

  Avi Walk() const { return riff_walk::Walk(FileBytes()); }
  // The sources stay in the exporter afterwards, so a later call with an empty list writes them
  // again.
  Avi Written(std::initializer_list<ScriptedSource*> sources) {
    for (ScriptedSource* source : sources) EXPECT_EQ(source->AddTo(Exporter()), kSuccess);
    EXPECT_EQ(ExportSources(), kSuccess);
    return Walk();
  }
  Avi Written(Movie movie) {
    EXPECT_EQ(Export(movie), kSuccess);
    return Walk();
  }

  // A file of pictures that have nothing but their numbers, from 0, and how long each lasts.
  Avi WrittenFilm(const std::vector<i32>& durations, i32 movieScale, i32 timeScale) {
    std::vector<TestSamples> pictures;
    // Twelve bytes fill 2 by 2 pixels of 24 bits, and all of them carry the picture's number. It
    // has to fit a u8, so a film of more than 256 pictures would repeat its numbers.
    for (const i32 duration : durations)
      pictures.push_back({std::vector<u8>(12, static_cast<u8>(pictures.size())), duration});
    const OwnedMovie movie = NewTestMovie(movieScale);
    AddTrackOf(movie.get(), 'vide', timeScale, TestImageDescription('raw ', 2, 2, 24), pictures);
    ChooseVideo('raw ');
    return Written(movie.get());
  }
  // Reads the first byte of each frame, which is a picture's number only in uncompressed files
  // such as those of WrittenFilm.
  static std::vector<i32> NumbersIn(const Avi& avi) {
    std::vector<i32> numbers;
    for (const auto& frame : avi.streams.at(0).chunks) numbers.push_back(frame.data.at(0));
    return numbers;
  }

  // At 22050 samples a second, 882 of them last 1/25 s, the length of one default picture, so
  // sound and pictures end together.
  static OwnedMovie MovieWithSound(i32 pictures = 10) {
    OwnedMovie movie = NewTestMovie();
    AddPictureTrack(movie.get(), {.count = pictures});
    AddSoundTrack(movie.get(), TestTone(pictures * 882, 1, 22050), 1, 22050);
    return movie;
  }
};

TEST_F(AviExport, AMovieKeepsItsRateAndGetsTheDefaultCodecs) {
  const Avi avi = Written(MovieWithSound(30).get());
  ASSERT_EQ(avi.streams.size(), 2u);
  const Stream &video = avi.streams[0], &sound = avi.streams[1];
  EXPECT_EQ(std::tuple(avi.frameMicroseconds, avi.totalFrames, avi.width, avi.height),
            std::tuple(40000, 30, 32, 24));
  EXPECT_EQ(video.handler, "cvid");
  EXPECT_EQ(video.FormatField(14, 2), 16u);
  // The bit 0x10 marks a key frame in the index. The first frame must have it, and some later one
  // must be a difference frame with the plain 2.
  EXPECT_EQ(video.chunks.at(0).flags, 0x12u);
  EXPECT_TRUE(std::ranges::count(video.chunks, 2u, &riff_walk::Chunk::flags));
  EXPECT_EQ(sound.format,
            (std::vector<u8>{1, 0, 1, 0, 0x22, 0x56, 0, 0, 0x44, 0xAC, 0, 0, 2, 0, 16, 0, 0, 0}));
  EXPECT_EQ(sound.Joined(), BytesOf(TestTone(30 * 882, 1, 22050)));
  ASSERT_EQ(sound.chunks.size(), 30u);
  // Each frame is followed by its own share of the sound. The loop stops one short of the 30
  // chunks because it also looks at the next frame.
  for (std::size_t i = 0; i < 29; ++i) {
    EXPECT_LT(video.chunks[i].offset, sound.chunks[i].offset);
    EXPECT_LT(sound.chunks[i].offset, video.chunks[i + 1].offset);
  }
}

TEST_F(AviExport, SoundThatGoesOnAfterTheLastPictureLeavesTheRate) {
  const OwnedMovie movie = MovieWithSound(10);
  // The ten pictures last 0.4 s and this sound 3 s. A rate reckoned from the whole length of the
  // movie would come out near 3 frames a second.
  AddSoundTrack(movie.get(), TestTone(3 * 22050, 1, 22050), 1, 22050);
  const Avi avi = Written(movie.get());
  EXPECT_EQ(std::tuple(avi.frameMicroseconds, avi.totalFrames), std::tuple(40000, 10));
}

TEST_F(AviExport, AFilmKeepsItsRateAndPicturesBehindTitlesAndInMilliseconds) {
  ChooseVideo('raw ');
  for (const i32 rate : {24, 25, 30, 60}) {
    std::vector<TestSamples> pictures;
    for (i32 n = 0, end = 0; n < 200; ++n) {
      // Each end is rounded from the exact time, so the error does not add up: at 24 a second the
      // ends are 42, 83 and 125 ms, and the pictures last 42, 41 and 42 ms.
      const i32 begin = std::exchange(end, std::lround((n + 1) * 1000.0 / rate));
      pictures.push_back({TestPicture(4, 4, n), end - begin});
    }
    // Two title pictures of 2 s each go in front, so the film itself begins at 4000 ms.
    pictures.insert(pictures.begin(), 2, {TestPicture(4, 4, -40), 2000});
    const OwnedMovie movie = NewTestMovie(1000);
    AddTrackOf(movie.get(), 'vide', 1000, TestImageDescription('raw ', 4, 4, 24), pictures);
    for (const i32 start : {0, 3010}) {
      SCOPED_TRACE(testing::Message() << rate << " a second from " << start << " ms");
      ASSERT_EQ(Export(movie.get(), nullptr, start), kSuccess);
      const Avi avi = Walk();
      EXPECT_NEAR(avi.frameMicroseconds, 1e6 / rate, 2);
      // From 3010 ms, 990 ms of title are left, which is 23.76 frames at 24 a second. The title
      // then gets 24 frames, and picture n of the film is expected in frame 24 + n.
      EXPECT_EQ(avi.totalFrames, 200 + std::ceil((4000 - start) * rate / 1000.0));
      const auto& frames = avi.streams.at(0).chunks;
      for (i32 n = 0; n < 200; ++n) {
        const i64 nearest = std::llround((4000 - start) * rate / 1000.0) + n;
        ASSERT_EQ(PixelsOf(frames.at(nearest).data, 4, 4), TestPicture(4, 4, n)) << n;
      }
    }
  }
}

TEST_F(AviExport, CutsAndTheFilmsEndTakeNoPictureAway) {
  std::vector<i32> all(40);
  std::iota(all.begin(), all.end(), 0);
  // Forty pictures of 1001/30,000 s last 800.8 units of the movie's 600 a second, so the film does
  // not end on a whole unit. What rounding cuts off must not cost the last picture.
  EXPECT_EQ(NumbersIn(WrittenFilm(std::vector(40, 1001), 600, 30'000)), all)
      << "the movie ends a millisecond early";

  ChooseFrameRate(25 << 16);
  // The pictures begin at 0, 40, 80, 125, 126, 166 and 206 ms. Taking whatever is shown when each
  // 40 ms frame begins would give 0, 1, 2, 2, 4, 5: picture 2 twice and the last one lost. Only
  // the sliver of 1 ms, picture 3, may go.
  EXPECT_EQ(NumbersIn(WrittenFilm({40, 40, 45, 1, 40, 40, 34}, 1000, 1000)),
            (std::vector{0, 1, 2, 4, 5, 6}))
      << "a millisecond is left of a picture between two scenes";
}

TEST_F(AviExport, ASelectedSceneHasNoFrameTwice) {
  const OwnedMovie movie = NewTestMovie();
  AddPictureTrack(movie.get(), {.duration = 1001, .timeScale = 30'000});
  for (const Fixed rate : {0, 30 << 16}) {
    ChooseFrameRate(rate);
    // The range of 81 units is 135 ms, while four frames at 30 a second take 133.3 ms. The rest,
    // under 2 ms, must not become a fifth frame.
    ASSERT_EQ(Export(movie.get(), nullptr, 0, 81), kSuccess);
    EXPECT_EQ(Walk().totalFrames, 4u) << rate;
  }
}

TEST_F(AviExport, PicturesThatAreHeldOrWereCutLeaveTheRate) {
  std::vector<TestSamples> pictures;
  // Most pictures last 24 units, or 40 ms. With six held for twice as long and one cut to 10 units
  // the mean is 27.25 units, or 45 ms, so the rate has to follow the usual length and not the
  // mean.
  for (i32 n = 0; n < 40; ++n)
    pictures.push_back({TestPicture(4, 4, n), n == 30 ? 10 : n % 7 == 3 ? 48 : 24});
  const OwnedMovie movie = NewTestMovie();
  AddTrackOf(movie.get(), 'vide', 600, TestImageDescription('raw ', 4, 4, 24), pictures);
  ChooseVideo('raw ');
  ASSERT_EQ(Export(movie.get()), kSuccess);
  EXPECT_EQ(Walk().frameMicroseconds, 40000);
}

TEST_F(AviExport, AShortGapBeforeAFilmOrACutLeavesItsRate) {
  const OwnedMovie movie = NewTestMovie();
  HostTrackInsertGap(AddPictureTrack(movie.get()), 0, 10);
  // From 0 the range opens with the gap of 10 units, and from 30 with the last 4 units of the
  // first picture, which runs from 10 to 34. Neither piece may be taken for the length of a
  // picture.
  for (const i32 start : {0, 30}) {
    ASSERT_EQ(Export(movie.get(), nullptr, start), kSuccess);
    EXPECT_EQ(Walk().frameMicroseconds, 40000) << start;
  }
}

TEST_F(AviExport, ARangeWithinSlidesLastsAsLongAsItWasAsked) {
  ChooseVideo('raw ');
  const OwnedMovie movie = NewTestMovie();
  AddPictureTrack(movie.get(), {.count = 2, .duration = 3000});
  // A slide lasts 3000 units, or 5 s, and each range 1 s. Only the one from 2700 crosses from one
  // slide to the next, halfway through, so it needs two frames of half a second where the others
  // need one.
  for (const auto& [start, duration] : {std::pair(1200, 600), {0, 600}, {2700, 600}, {5400, 600}}) {
    SCOPED_TRACE(start);
    ASSERT_EQ(Export(movie.get(), nullptr, start, duration), kSuccess);
    const Avi avi = Walk();
    EXPECT_EQ(avi.frameMicroseconds * avi.totalFrames, 1'000'000);
    EXPECT_EQ(avi.totalFrames, start == 2700 ? 2 : 1);
  }
  // From 1800 on, 2 s of the first slide and 5 s of the second are left. Frames of 1 s fit both,
  // which makes 7.
  ASSERT_EQ(Export(movie.get(), nullptr, 1800), kSuccess);
  const Avi avi = Walk();
  EXPECT_EQ(std::tuple(avi.frameMicroseconds, avi.totalFrames), std::tuple(1'000'000, 7));
}

TEST_F(AviExport, SlidesAndCartoonsAreAllThereWithinATenthOfASecond) {
  const struct {
    std::vector<i32> tenths;
    // The count that the longest common frame gives: 35, 20 and 50 tenths are all multiples of
    // half a second, so 10.5 s take 21 frames. One second fits 100, 70, 120 and 80 tenths, hence
    // 37.
    u32 mostFrames;
  } cases[] = {{{50, 50, 50}, 3},
               {{100, 70, 120, 80}, 37},
               {{35, 20, 50}, 21},
               {{50, 1, 1, 1, 60, 40}, 153},
               {{2, 2, 1, 3, 2, 12, 1, 1, 2, 24, 2, 2}, 54}};
  for (const auto& [tenths, mostFrames] : cases) {
    SCOPED_TRACE(mostFrames);
    const Avi avi = WrittenFilm(tenths, 600, 10);
    EXPECT_LE(avi.totalFrames, mostFrames);
    const std::vector<i32> numbers = NumbersIn(avi);
    f64 seconds = 0;
    // Here seconds is the time at which picture n should begin. The step adds that picture's
    // length and moves on to the next one together.
    for (i32 n = 0; n < std::ssize(tenths); seconds += tenths[n++] / 10.0) {
      const auto first = std::ranges::find(numbers, n);
      ASSERT_NE(first, numbers.end()) << n;
      EXPECT_NEAR((first - numbers.begin()) * avi.frameMicroseconds / 1e6, seconds, 0.101) << n;
    }
  }
}

TEST_F(AviExport, FramesStayInStepWithAFilmThatIsHeldCutOrUneven) {
  const struct {
    const char* name;
    std::vector<i32> durations;  // again and again
    i32 timeScale, cut;          // how long one picture lasts
    f64 rate;
  } cases[] = {{"a cartoon", {3, 1, 2, 1}, 24, 2, 24},
               {"a cut", {5}, 60, 2, 12},
               {"24 in 60", {2, 3}, 60, 1, 24},
               {"a phone's", {33, 46, 21}, 1000, 33, 30}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    std::vector<i32> durations;
    // Picture 30 is replaced by the cut. In the cartoon and the phone's film its usual length is
    // the same as the cut, so only the other two cases really change. The phone's three lengths
    // add up to 100 ms, which makes 30 a second although none of them lasts 33.3 ms.
    for (i32 n = 0; n < 60; ++n)
      durations.push_back(n == 30 ? c.cut : c.durations[n % c.durations.size()]);
    EXPECT_NEAR(1e6 / WrittenFilm(durations, 600, c.timeScale).frameMicroseconds, c.rate, 0.1);
  }
}

// Of some 55 pictures a second, many are as short as the parts that cuts leave.
TEST_F(AviExport, AFastUnevenFilmKeepsItsShortPictures) {
  // Sixteen pictures in 303 ms, from 8 to 25 ms long. If the short ones were passed over as
  // leavings of cuts, those of 22 to 25 ms would set a rate near 40, which the check below rules
  // out.
  const std::vector<i32> durations{18, 25, 11, 25, 14, 23, 22, 24, 13, 12, 23, 14, 24, 22, 25, 8};
  EXPECT_LT(WrittenFilm(durations, 1000, 1000).frameMicroseconds, 1e6 / 40);
}

TEST_F(AviExport, AFrameBeginsWellBeforeTheEndOfItsPicture) {
  const Avi avi = WrittenFilm({67, 17, 100}, 1000, 1000);
  EXPECT_EQ(NumbersIn(avi), (std::vector{0, 1, 2}));
  // Picture 1 is shown from 67 to 84 ms. At 13 a second frame 1 falls at 76.9 ms, well inside it;
  // at 12 it would fall at 83.3 ms, where the least rounding could miss the picture.
  EXPECT_NEAR(1e6 / avi.frameMicroseconds, 13, 0.1) << "at 12, a millisecond before it";
}

TEST_F(AviExport, ASlowMotionFilmKeepsEachPicture) {
  std::vector<i32> all(60), uneven;
  std::iota(all.begin(), all.end(), 0);
  // Lengths of 2 and 3 units by turns average 2.5, or 240 pictures a second. The even film has 5
  // units, or 120 a second. In both, every picture must come once and in order.
  for (const i32 n : all) uneven.push_back(2 + n % 2);
  for (const std::vector<i32>& durations : {std::vector(60, 5), uneven})
    EXPECT_EQ(NumbersIn(WrittenFilm(durations, 600, 600)), all);
}

TEST_F(AviExport, VeryShortPicturesAmongLongOnesLeaveNoFilmWithoutARate) {
  std::vector<i32> screen(100, 5), slowMotion(100, 5);
  for (std::size_t n = 0; n < screen.size(); n += 10) screen[n] = 60;
  slowMotion[0] = 2400;
  // Pictures of 5 units alone would ask for 120 frames a second. With long ones among them, ten
  // times 60 units or once 2400, the rate comes out at 60.
  for (const std::vector<i32>& durations : {screen, slowMotion})
    EXPECT_NEAR(1e6 / WrittenFilm(durations, 600, 600).frameMicroseconds, 60, 0.1);
  // The pieces of 1 unit last 1.7 ms and must not set the rate: 48 frames over 4 s are 12 a
  // second, where frames as short as the pieces would be 600.
  EXPECT_EQ(WrittenFilm({1200, 1, 1200, 1}, 600, 600).totalFrames, 48u) << "what cuts leave";
}

TEST_F(AviExport, ASecondExportOfAFilmMakesTheSameFile) {
  for (const i32 filmRate : {25, 30})
    for (const bool isCovered : {false, true}) {
      SCOPED_TRACE(testing::Message() << filmRate << isCovered);
      // Each case begins with a new exporter, but the two exports that are compared share one, so
      // anything that the first leaves behind would show in the second file.
      exporter_.Reset(HostComponentOpenDefault('spit', 'VfW '));
      ChooseVideo('raw ');
      // The chosen rate lies below the film's, so frames begin within pictures: at 15 a second
      // frame 1 falls at 66.7 ms, inside the picture from 40 to 80 ms.
      ChooseFrameRate((filmRate == 25 ? 15 : 20) << 16);
      const OwnedMovie film = NewTestMovie(filmRate);
      const TestPictures pictures{.count = filmRate, .duration = 1, .timeScale = filmRate};
      AddPictureTrack(film.get(), pictures);
      if (isCovered) AddPictureTrack(film.get(), pictures);
      ASSERT_EQ(Export(film.get()), kSuccess);
      const std::vector<u8> first = FileBytes();
      ASSERT_EQ(Export(film.get()), kSuccess);
      EXPECT_TRUE(FileBytes() == first);
    }
}

TEST_F(AviExport, TheDefaultDataRateIsKeptAtAnyFrameRate) {
  constexpr int kSeconds = 4;
  for (const i32 rate : {10, 25, 30}) {
    std::vector<TestSamples> frames;
    for (int n = 0; n < kSeconds * rate; ++n)
      frames.push_back({film::Film(240, 180, n).bytes, 600 / rate});
    const OwnedMovie movie = NewTestMovie();
    AddTrackOf(movie.get(), 'vide', 600, TestImageDescription('raw ', 240, 180, 32), frames);
    const std::size_t bytes = Written(movie.get()).streams.at(0).Joined().size();
    // At 90 KB a second the four seconds take 360 KB, give or take a tenth, whether 40 or 120
    // frames have to share them.
    EXPECT_NEAR(bytes / 1024.0 / kSeconds, 90, 9) << rate;
  }
}

TEST_F(AviExport, AnotherProgramReadsSizeRateLengthAndCodecs) {
  ChooseVideo('dmb1');
  ChooseSound('ulaw', 2, 11025);
  const Avi avi = Written(MovieWithSound(50).get());
  EXPECT_EQ(avi.streams.at(1).FormatField(14, 2), 8u);
  // Fifty pictures last 2 s, which is 22050 samples at 11025 a second. Converting from 22050 a
  // second may leave the count a little off.
  EXPECT_NEAR(avi.streams[1].length, 22050, 2);
  // With -s3 the tool prints bare values, one to a line in the order asked. The handler stays dmb1
  // while the format says MJPG, and 7 is the WAVE tag of mu-law sound.
  EXPECT_EQ(RunCommand("exiftool -n -s3 -ImageSize -FrameRate -Duration -VideoCodec -Compression "
                       "-Encoding -NumChannels -SampleRate " +
                       Quote(file_))
                .output,
            "32 24\n25\n2\ndmb1\nMJPG\n7\n2\n11025\n");
  for (const i32 number : {0, 1, 49}) {
    const DecodedJpeg decoded = DecodeJpeg(avi.streams[0].chunks.at(number).data);
    EXPECT_EQ(decoded.complaint, "");
    const std::vector<u8> whole = TestPicture(32, 24, number);
    std::vector<u8> firstField;
    // Takes rows 0, 2, 4 and so on, 12 of the 24, since the picture decoded from the chunk is one
    // field. The step of two rows meets the end exactly only because the height is even.
    for (auto row = whole.begin(); row != whole.end(); row += 2 * 32 * 3)
      firstField.insert(firstField.end(), row, row + 32 * 3);
    EXPECT_LT(MeanDifference(decoded.rgb, firstField), 6) << number;
  }
}

TEST_F(AviExport, SoundAloneIsOneChunk) {
  ScriptedSource source{'soun', 8000, {TestSoundDescription('raw ', 1, 8, 8000)}};
  source.samples = {{std::vector<u8>(700, 1), 1, 700}, {std::vector<u8>(500, 2), 1, 500}};
  const Avi avi = Written({&source});
  const std::vector<u8> file = FileBytes();
  ASSERT_EQ(file.size(), 1434u);
  // The header list's data begins at 20, so 170 bytes of it end at 190, where the next list
  // starts.
  EXPECT_EQ(LoadLittle<u32>(&file[16]), 170u);
  // These 1212 bytes are 4 for the list's name, 8 for the chunk's header and 1200 of sound. They
  // end at 1410, and an index of one entry, 8 + 16 bytes, brings the file to 1434.
  EXPECT_EQ(LoadLittle<u32>(&file[194]), 1212u);
  // Without pictures the frame time is a nominal millisecond: 1200 samples at 8000 a second last
  // 150 of them.
  EXPECT_EQ(std::tuple(avi.frameMicroseconds, avi.totalFrames), std::tuple(1000, 150));
  const riff_walk::Chunk& chunk = avi.streams.at(0).chunks.at(0);
  EXPECT_EQ(std::tuple(chunk.code, chunk.flags, chunk.offset, chunk.data.size()),
            std::tuple("00wb", 2, 202, 1200));

  // One byte more makes the length odd. RIFF pads a chunk to an even length, but the pad must not
  // be counted in its size. The source is still in the exporter and need not be added again.
  source.samples.push_back({{3}});
  ASSERT_EQ(ExportSources(), kSuccess);
  EXPECT_EQ(Walk().streams.at(0).Joined().size(), 1201u);
}

TEST_F(AviExport, SoundOfAnyWidthIsWholeAndKeepsStepWithTheFrames) {
  for (const i16 channels : {1, 2, 3, 4}) {
    const std::vector<i16> tone = TestTone(44100, channels);
    ScriptedSource video = PicturesAt(kNtscRate, {.count = 20, .duration = 100, .timeScale = 2997});
    ScriptedSource sound = ScriptedSource::Sound(tone, channels);
    const Avi avi = Written({&video, &sound});
    EXPECT_EQ(avi.totalFrames, 20u);
    EXPECT_EQ(avi.streams.at(1).Joined(), BytesOf(tone));
    std::size_t bytes = 0;
    // A frame lasts 1471.47 samples. Chunks of 1471 each would be more than 13 samples behind by
    // the 29th, so the running total is checked, not the single chunk. The sound lasts 1 s, so its
    // chunks go on after the 20 frames.
    for (std::size_t i = 0; i < 29; ++i) {
      bytes += avi.streams[1].chunks.at(i).data.size();
      EXPECT_NEAR(bytes / (2.0 * channels), (i + 1) * 44100 / 29.97, 1);
    }
  }
}

TEST_F(AviExport, SoundOfTheNewestDescriptionsIsTaken) {
  const std::vector<i16> tone = TestTone(800, 1, 8000);
  ScriptedSource sound = ScriptedSource::Sound(tone, 1, 8000);
  sound.descriptions[0] = NewestDescription({8000, 'lpcm', 12, 2, 1, 2, 1, 16, 0});
  EXPECT_EQ(Written({&sound}).streams.at(0).Joined(), BytesOf(tone));
}

TEST_F(AviExport, PlainSamplesGetTheFormThatTheirTagMeans) {
  const std::vector<i16> tone = TestTone(800, 1, 8000);
  ScriptedSource sound = ScriptedSource::Sound(tone, 1, 8000);
  for (const FourCC format : {'raw ', 'twos'})
    EXPECT_EQ(Written({&sound.Answer('ssct', format)}).streams.at(0).Joined(), BytesOf(tone));
  // At 8 bits WAVE's plain samples are unsigned, with silence at 128, even though the format last
  // asked for is 'twos', whose samples are signed.
  const Stream narrow = Written({&sound.Answer('ssss', i16{8})}).streams.at(0);
  EXPECT_EQ(narrow.FormatField(0, 2), 1u);
  EXPECT_EQ(narrow.Joined().at(0), 128);
}

TEST_F(AviExport, NoSoundIsLostWhereItsDescriptionChanges) {
  ScriptedSource sound{
      'soun',
      8000,
      {TestSoundDescription('raw ', 1, 8, 4000), TestSoundDescription('raw ', 1, 8, 8000)}};
  // These 400 samples last two units each, 0.1 s at 4000 a second, and become 800 at the rate
  // asked for. The 20 that follow have the other description and already the right rate, so they
  // must come through unchanged behind the whole of the first part.
  sound.samples = {{std::vector<u8>(400, 128), 2, 400, 0}};
  for (u8 level = 0; level < 20; ++level) sound.samples.push_back({{level}, 1, 1, 1});
  const std::vector<u8> all = Written({&sound.Answer('ssrt', 8000u << 16)}).streams.at(0).Joined();
  ASSERT_EQ(all.size(), 820u);
  for (u8 level = 0; level < 20; ++level) EXPECT_EQ(all[800 + level], level);
}

// Blocks of 64 frames, of which it keeps the first 36 bytes.
class BlockCompressor final : public audio::SoundEncoder {
 public:
  // The low half, 0x0011, is the WAVE tag, the same one that opens kRecord.
  static constexpr FourCC kFormat = 0x6D730011;
  static constexpr u8 kRecord[] = {0x11, 0, 1,  0, 0x20, 3, 0, 0, 0xC2, 1,
                                   0,    0, 36, 0, 4,    0, 2, 0, 64,   0};

  BlockCompressor()
      : SoundEncoder({sizeof(PacketFormatInfo), kFormat, -1, 64, 36, 36, 2, 0}, 1024, 16) {}

  ComponentResult GetInfo(FourCC type, void* value) override {
    // Only the WAVE settings are answered here, with kRecord as the format to be written; other
    // questions go to the base class.
    if (type != 'wave') return SoundEncoder::GetInfo(type, value);
    return audio::NewWaveSettings(audio::WaveChainOf(kFormat, {kFormat, kRecord}), value);
  }

 private:
  void Encode(std::span<const u8> pcm, std::span<u8> packets) override {
    // A block of 64 mono frames of 16 bits is 128 bytes. The 36 that are kept are its first 18
    // samples as they were, so the test can tell each block by its content. A rest shorter than a
    // block is left out.
    for (std::size_t i = 0; i < pcm.size() / 128; ++i)
      std::ranges::copy(pcm.subspan(128 * i, 36), packets.begin() + 36 * i);
  }
};

TEST_F(AviExport, AdpcmHasItsFormatAndWholeBlocksThoughTheyOutlastAFrame) {
  const ComponentSpec spec{'scom', BlockCompressor::kFormat, 'mine', 0, 0};
  // The check keeps a repeated run within one process from registering the component twice.
  if (!HostComponentNextMatch(0, &spec))
    HostComponentRegister(&spec, audio::DispatchSoundConverter<BlockCompressor>, 1, nullptr,
                          nullptr, nullptr);
  const std::vector<i16> tone = TestTone(640, 1, 800, 50);
  ScriptedSource video = PicturesAt(25 << 16), sound = ScriptedSource::Sound(tone, 1, 800);
  const Stream stream =
      Written({&video, &sound.Answer('ssct', BlockCompressor::kFormat)}).streams.at(1);
  EXPECT_TRUE(std::ranges::equal(stream.format, BlockCompressor::kRecord));
  // The stream counts blocks, not samples: 640 samples make 10 blocks of 36 bytes, at 800/64
  // blocks a second. A block lasts 80 ms, or two frames, and since none may be split there is one
  // chunk for each block.
  EXPECT_EQ(std::tuple(stream.scale, stream.rate, stream.length, stream.sampleSize),
            std::tuple(64, 800, 10, 36));
  ASSERT_EQ(stream.chunks.size(), 10u);
  for (std::size_t i = 0; i < 10; ++i)
    EXPECT_EQ(stream.chunks[i].data, BytesOf(std::span(tone).subspan(64 * i, 18)));
}

TEST_F(AviExport, FramesAreAskedForAtTheirExactTimes) {
  ScriptedSource video = PicturesAt(24 << 16, {.count = 25, .duration = 40, .timeScale = 1000});
  EXPECT_EQ(Written({&video}).totalFrames, 24u);
  // Frame 2 begins at 83.33 ms and is asked for at the next whole unit. Adding up steps of 42
  // would also give 84 here, but 1008 by frame 24, so the last time, 1000, shows that the error
  // does not grow.
  EXPECT_EQ(video.askedTimes.at(2), 84);
  EXPECT_EQ(video.askedTimes.back(), 1000);

  // A negative rate is not used as one: the second of pictures then gets 12 frames.
  video.Answer('tprl', TprlRecord{0, -1, 0});
  EXPECT_EQ(Written({&video}).totalFrames, 12u);
}

TEST_F(AviExport, EachPictureThatAClientFindsByItsTimeIsThereOnce) {
  TimedPictures film;
  // The 61 times bound 60 pictures, the last being the end at 2 s. Few of these fractions are
  // exact, so a frame asked for a hair too early would find the picture before its own and show it
  // twice.
  for (i32 picture = 0; picture <= 60; ++picture) film.begins.push_back(picture / 30.0);
  ChooseVideo('raw ');
  ChooseFrameRate(30 << 16);
  ASSERT_EQ(film.AddTo(Exporter()) | ExportSources(), kSuccess);
  std::vector<i32> all(60);
  std::iota(all.begin(), all.end(), 0);
  EXPECT_EQ(NumbersIn(Walk()), all);
}

TEST_F(AviExport, AClientMayHaveOnePlaceForPicturesAndSound) {
  OnePlace place;
  ScriptedSource video =
                     PicturesAt(0, {.width = 9, .height = 5, .count = 3, .duration = 50}, 'raw '),
                 sound = ScriptedSource::Sound(TestTone(44100));
  // Both sources hand out their data in the same memory, so asking one overwrites what the other
  // gave. Frames are right only if the exporter has finished with them, or kept a copy, by then.
  video.place = sound.place = &place;
  const Avi avi = Written({&video, &sound});
  for (const i32 number : {0, 1, 2})
    EXPECT_EQ(PixelsOf(avi.streams.at(0).chunks.at(number).data, 9, 5), TestPicture(9, 5, number));
}

TEST_F(AviExport, UncompressedFramesAreExactWhetherMadeAnewOrCopied) {
  // With 'raw ' the frames are made anew and with 0 they are copied, but both must end up in the
  // row order and padding that PixelsOf undoes.
  for (const FourCC codec : {FourCC{'raw '}, FourCC{0}}) {
    ScriptedSource video =
        PicturesAt(0, {.width = 9, .height = 5, .count = 3, .duration = 50}, codec);
    const Stream stream = Written({&video}).streams.at(0);
    EXPECT_EQ(stream.handler, "DIB ");
    ASSERT_EQ(stream.chunks.size(), 3u);
    EXPECT_EQ(stream.chunks[2].code, "00db");
    EXPECT_EQ(PixelsOf(stream.chunks[2].data, 9, 5), TestPicture(9, 5, 2));
  }
}

TEST_F(AviExport, CopiedFramesAreDescribedAsTheirSourceIs) {
  ScriptedSource video{
      'vide',
      12,
      {TestImageDescription('cvid', 16, 8, 40), TestImageDescription('rpza', 16, 8, 16)}};
  video.samples = {{{1, 2, 3}}, {.bytes = {4}, .flags = kSampleNotKeyFrame}};
  // The width of 100 has no effect, since copied frames cannot be scaled: the file says 16, as the
  // source does.
  const Avi avi = Written({&video.Compress(0).Answer('wdth', 100 << 16)});
  const Stream& stream = avi.streams.at(0);
  EXPECT_EQ(std::tuple(stream.handler, avi.width, stream.FormatField(14, 2)),
            std::tuple("cvid", 16, 8));
  // Depth 40 means 8 bits of grey. The palette follows the 40 bytes of the format's header, four
  // bytes to a colour, from black at 0 to white at 255.
  EXPECT_EQ(stream.FormatField(40, 4), 0u);
  EXPECT_EQ(stream.FormatField(40 + 4 * 255, 4), 0xFFFFFFu);
  EXPECT_EQ(stream.Joined(), (std::vector<u8>{1, 2, 3, 4}));
  EXPECT_EQ(std::tuple(stream.chunks[0].flags, stream.chunks[1].flags), std::tuple(0x12, 2));

  // The samples now last half or twice as long as at 12 units a second, so they no longer match
  // the frames one for one. A difference frame builds on the one before it, so leaving one out or
  // copying it twice would spoil the picture.
  for (const i32 timeScale : {24, 6}) {
    video.timeScale = timeScale;
    video.samples.resize(3, video.samples[1]);
    video.AddTo(Exporter());
    EXPECT_EQ(ExportSources(), kCodecCannotDo) << "difference frames of other lengths";
  }

  // A copied stream has a single format, so a sample that comes under another description cannot
  // join it.
  video.samples[1].description = 1;
  EXPECT_EQ(ExportSources(), kDescriptionMismatch);
}

TEST_F(AviExport, ANewDescriptionIsScaledAndBeginsWithAKeyFrame) {
  ScriptedSource video = ScriptedSource::Pictures({.count = 2});
  video.descriptions.push_back(TestImageDescription('raw ', 8, 8, 24));
  // The third sample has the second description, 8 by 8, and is scaled to the 16 by 24 of the
  // file. Its key frame comes from that change, for the interval of 100 would not bring one so
  // early.
  video.samples = {video.samples[0], video.samples[0], {TestPicture(8, 8, 0), 24, 1, 1}};
  video.Answer('tprl', TprlRecord{512, 25 << 16, 100}).Answer('wdth', 16 << 16);
  const Avi avi = Written({&video});
  EXPECT_EQ(std::tuple(avi.width, avi.height), std::tuple(16, 24));
  const auto& chunks = avi.streams.at(0).chunks;
  EXPECT_EQ(std::tuple(chunks.at(1).flags, chunks.at(2).flags), std::tuple(2, 0x12));
}

TEST_F(AviExport, TheSizeIsThatOfTheFramesInTheFile) {
  for (const auto& [codec, width, height] :
       {std::tuple('cvid', 640, 480), {'h261', 352, 264}, {'h263', 352, 264}, {'dvcp', 720, 576}}) {
    ScriptedSource video = PicturesAt(0, {.width = 640, .height = 480, .count = 1}, codec);
    const Avi avi = Written({&video});
    const Stream& stream = avi.streams.at(0);
    // The header and the stream's format must both give the size that the codec really makes, not
    // the 640 by 480 of the source.
    EXPECT_EQ(std::tuple(avi.width, avi.height), std::tuple(width, height));
    EXPECT_EQ(std::tuple(stream.FormatField(4, 4), stream.FormatField(8, 4)),
              std::tuple(width, height));
  }
}

TEST_F(AviExport, FramesAreAsLargeAsTheyAreShownUnlessTheCodecHasASize) {
  const TestPictures tape{.width = 720, .height = 480, .count = 1};
  // Frames made anew take the width at which the tape is shown, while copied ones keep the 720
  // that they are stored with.
  for (const auto& [codec, width] : {std::pair('raw ', 640), {0, 720}}) {
    ScriptedSource video = PicturesAt(0, tape, codec);
    video.Answer('swid', 640 << 16).Answer('shgt', 480 << 16);
    EXPECT_EQ(Written({&video}).width, width);
  }
  ScriptedSource video = PicturesAt(0, tape, 'dvc ');
  const std::vector<u8> frame = Written({&video}).streams.at(0).Joined();
  // The same bytes with and without a shown width prove that a codec with a size of its own gets
  // the stored picture, not one scaled to 640 first.
  EXPECT_TRUE(Written({&video.Answer('swid', 640 << 16)}).streams.at(0).Joined() == frame);
}

TEST_F(AviExport, FramesThatNeedMoreThanTheFileHoldsAreRefused) {
  // The three bytes must still be there at the end, so the refusal has to come before the old file
  // is opened for writing.
  std::ofstream(file_) << "old";
  ScriptedSource made = PicturesAt(0, {}, 'SVQ3'), copied = PicturesAt(0, {}, 0);
  copied.descriptions = {TestImageDescription('SVQ3', 32, 24, 24)};
  for (ScriptedSource* source : {&made, &copied}) {
    ASSERT_EQ(source->AddTo(Exporter()), kSuccess);
    EXPECT_EQ(ExportSources(), kUnsupportedType);
  }
  EXPECT_EQ(FileBytes().size(), 3u);
}

TEST_F(AviExport, SoundWithoutAWaveTagIsRefused) {
  std::ofstream(file_) << "old";
  ScriptedSource sound = ScriptedSource::Sound(TestTone(4410));
  ASSERT_EQ(sound.AddTo(Exporter()), kSuccess);
  for (const FourCC format : {'ima4', 'QDM2', 'KOV3', 'in24', 'fl32'}) {
    sound.Answer('ssct', format);
    EXPECT_EQ(ExportSources(), kUnsupportedType);
  }
  EXPECT_EQ(FileBytes().size(), 3u);
}

TEST_F(AviExport, AMoviesSourcesGoWithItsExportAndAClientsStay) {
  ASSERT_EQ(Written(MovieWithSound().get()).streams.size(), 2u);
  const OwnedMovie silent = NewTestMovie();
  AddPictureTrack(silent.get());
  EXPECT_EQ(Written(silent.get()).streams.size(), 1u);

  ScriptedSource sound = ScriptedSource::Sound(TestTone(100));
  ASSERT_EQ(sound.AddTo(Exporter()), kSuccess);
  // The movie's own sound, 10 times 882 samples, goes before the client's. The silent movie after
  // it has none, so the client's 100 samples are taken.
  EXPECT_EQ(Written(MovieWithSound().get()).streams.at(1).length, 8820u);
  EXPECT_EQ(Written(silent.get()).streams.at(1).length, 100u);

  i32 id = 0;
  // A source that answers no question and ends at once is still accepted, and gives a stream of
  // length 0 below.
  const auto ask = [](void*, i32, FourCC, void*) { return kBadParameter; };
  const auto fetch = [](void*, ExportDataRequest*) { return kEndOfData; };
  EXPECT_EQ(CallMovieExporterAddDataSource(Exporter(), 'soun', 0, &id, ask, fetch, nullptr),
            kBadParameter);
  ASSERT_EQ(CallMovieExporterAddDataSource(Exporter(), 'soun', 1, &id, ask, fetch, nullptr),
            kSuccess);
  // Sources of movies use up numbers too: 2, 1 and 2 and 1 for the four exports and 1 for the
  // client's sound make 7. The one refused for its time scale of 0 takes none, so this is 8.
  EXPECT_EQ(id, 8);
  EXPECT_EQ(Written(silent.get()).streams.at(1).length, 0u);
}

TEST_F(AviExport, WhatAClientHasWrittenStaysForItselfAlone) {
  ScriptedSource video = PicturesAt(0), sound = ScriptedSource::Sound(TestTone(100));
  EXPECT_EQ(Written({&video, &sound}).streams.size(), 2u);
  const OwnedMovie silent = NewTestMovie();
  AddPictureTrack(silent.get());
  // Once the client's own export has written its sound, a silent movie no longer borrows it,
  // unlike the unwritten sound in the test before. The client's next export still has both
  // streams.
  EXPECT_EQ(Written(silent.get()).streams.size(), 1u);
  EXPECT_EQ(Written({}).streams.size(), 2u);
  EXPECT_EQ(sound.TakeOutOf(Exporter()), kSuccess);
  EXPECT_EQ(Written({}).streams.size(), 1u);
}

TEST_F(AviExport, AnOlderFileStaysUntilThereIsSomethingToWrite) {
  std::ofstream(file_) << "old";
  EXPECT_EQ(ExportSources(), kNoTrack);
  ScriptedSource video = PicturesAt(0, {}, 'none');
  ASSERT_EQ(video.AddTo(Exporter()), kSuccess);
  EXPECT_LT(ExportSources(), 0);
  EXPECT_EQ(CallMovieExporterFromDataSources(Exporter(), nullptr, 'alis'), kBadParameter);
  EXPECT_EQ(FileBytes().size(), 3u);

  // The failure comes only at the fifth picture, when writing is under way, and must reach the
  // caller as it is. The old file is no longer expected to be there.
  video.Compress('jpeg').samples[4].status = kReadFailed;
  EXPECT_EQ(ExportSources(), kReadFailed);
}

TEST_F(AviExport, ProgressIsToldAndCanEndTheExport) {
  const OwnedMovie soundOnly = NewTestMovie(), both = MovieWithSound();
  AddSoundTrack(soundOnly.get(), TestTone(22050, 1, 22050), 1, 22050);
  for (const Movie movie : {both.get(), soundOnly.get()}) {
    ProgressLog log, refusing{.reports = {}, .refusedUpdate = 2};
    CallMovieExporterSetProgressProc(Exporter(), ProgressLog::Proc, &log);
    ASSERT_EQ(Export(movie), kSuccess);
    log.ExpectOneRun();
    // The reports are an opening, the updates and a closing, so this is the first update. It must
    // lie well short of the whole, 0x10000, which the last update reaches, and this holds for
    // sound alone as well.
    EXPECT_LT(log.reports.at(1).done, 0x9000);
    EXPECT_EQ(log.reports.rbegin()[1].done, 0x10000);

    CallMovieExporterSetProgressProc(Exporter(), ProgressLog::Proc, &refusing);
    EXPECT_EQ(Export(movie), kCancelled);
    refusing.ExpectOneRun();
    // An opening, one update that is allowed, one that is refused, and the closing, which comes
    // even when the export is cancelled.
    EXPECT_EQ(refusing.reports.size(), 4u);
  }
}

TEST_F(AviExport, SettingsSwitchKindsOffAndKeepWhatTheyDoNotName) {
  const OwnedMovie movie = MovieWithSound();
  // Sets the present settings again without their first atom of the type. Calls add up, so after
  // the second one both kinds are off.
  const auto setWithout = [&](FourCC type) {
    const OwnedHandle atoms = SettingsAtoms();
    HostAtomRemove(atoms.Get(), HostAtomNthChildOfType(atoms.Get(), 0, type, 1));
    ASSERT_EQ(CallMovieExporterSetSettings(Exporter(), atoms.Get()), kSuccess);
  };
  ChooseVideo('jpeg');
  setWithout('vide');
  EXPECT_EQ(Written(movie.get()).streams.at(0).type, "auds");
  setWithout('enso');
  EXPECT_EQ(Export(movie.get()), kNoTrack);
  SetAtom(0, 'envi', {0});
  const Avi avi = Written(movie.get());
  ASSERT_EQ(avi.streams.size(), 1u);
  // The codec chosen at the start has outlived settings that had no 'vide' atom: a kind that is
  // switched off keeps its choices.
  EXPECT_EQ(avi.streams[0].handler, "jpeg");

  EXPECT_EQ(CallMovieExporterSetSettings(Exporter(), nullptr), kBadParameter);
  EXPECT_EQ(CallMovieExporterGetSettings(Exporter(), nullptr), kBadParameter);
}

TEST_F(AviExport, SettingsNeedNoDataRate) {
  const OwnedHandle atoms = SettingsAtoms();
  const Atom video = HostAtomNthChildOfType(atoms.Get(), 0, 'vide', 1);
  HostAtomRemove(atoms.Get(), HostAtomNthChildOfType(atoms.Get(), video, 'drat', 1));
  ASSERT_EQ(CallMovieExporterSetSettings(Exporter(), atoms.Get()), kSuccess);
  EXPECT_EQ(Written(MovieWithSound().get()).totalFrames, 10u);
}

TEST_F(AviExport, TellsTheSizeInWhichItWouldWriteAMovie) {
  const OwnedMovie movie = MovieWithSound();
  const auto get = [&](FourCC id, u32 size = 4) {
    i32 pixels = 0;
    const ComponentResult result =
        CallComponentGetProperty(Exporter(), 'spit', id, size, &pixels, nullptr);
    // A failure is returned in place of the pixels, so one comparison can check sizes and errors
    // alike.
    return result ? result : pixels;
  };
  // No size can be told before a movie has been set with 'pfsm'.
  EXPECT_EQ(get('dedw'), kPropertyNotReady);
  EXPECT_EQ(Set('pfsm', i16{0}), kBadValueSize);
  ASSERT_EQ(Set('pfsm', movie.get()), kSuccess);
  EXPECT_EQ(Set('dedw', i32{0}), kPropertyNotSettable);
  EXPECT_EQ(std::tuple(get('dedw'), get('derh'), get('dedh', 2), get('none')),
            std::tuple(32, 24, kBadValueSize, kPropertyUnknown));

  ChooseVideo('dvcp');
  EXPECT_EQ(std::tuple(get('derw'), get('derh')), std::tuple(720, 576));
  // The 24 units last 40 ms, a single frame, and 144000 bytes are one DV frame of 720 by 576, the
  // size just told.
  ASSERT_EQ(Export(movie.get(), nullptr, 0, 24), kSuccess);
  EXPECT_EQ(Walk().streams.at(0).Joined().size(), 144000u);
}

TEST_F(AviExport, AFailureOfMemoryOrDiskIsNeverTakenForSuccess) {
  const OwnedMovie movie = MovieWithSound(2);
  ChooseVideo('dmb1');
  ASSERT_EQ(Export(movie.get()), kSuccess);
  const std::vector<u8> whole = FileBytes();
  i32 attempt = 0;
  const auto run = [&] {
    const auto status = static_cast<Status>(Export(movie.get()));
    // A run may report a failure, or do without what failed and succeed. Success with a file that
    // differs from the good one is the only wrong outcome. The attempts are counted on through
    // both passes.
    EXPECT_TRUE(status != kSuccess || FileBytes() == whole) << "attempt " << attempt;
    ++attempt;
    return status;
  };
  FailEachAllocation(run);
  FailEachWrite(run);
}

}  // namespace
