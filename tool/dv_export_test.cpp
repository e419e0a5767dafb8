/*
 * Makes DV streams, movies and link files with the command and reads them back, to check that
 * sound, picture shape, fields and sizes survive. The fixture runs the program in one temporary
 * folder, so that the output of one run is the input of the next. Streams come from a second
 * encoder, from generated frames or from test movies, and results are judged by the command's
 * text, by the host's movie calls or byte by byte.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <fstream>

#include "formats/dv/frame_reading.h"
#include "formats/dv/stream_testing.h"
#include "host/handle_bytes.h"
#include "host/images.h"
#include "standin/movies/movie_testing.h"
#include "support/program_testing.h"
#include "support/temporary_folder.h"

// DV streams and media links as a person makes and opens them with the command.

namespace {

class DvCommand : public testing::Test {
 protected:
  std::string Run(const std::string& arguments, int code = 0) {
    const ProgramResult result = RunLumetra(arguments, folder_.Path());
    // A wrong code is noted without ending the test, so the text is returned in any case.
    EXPECT_EQ(result.code, code) << arguments << ": " << result.output;
    return result.output;
  }
  std::string Contents(const std::string& name) const {
    std::ifstream file(folder_ / name, std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
  }
  void WriteTape(const std::vector<u8>& frames) const {
    std::ofstream(folder_ / "tape.dv", std::ios::binary)
        .write(reinterpret_cast<const char*>(frames.data()), std::ssize(frames));
  }
  static testing::AssertionResult Has(const std::string& text, const std::string& part) {
    return testing::AssertionResult(text.find(part) != std::string::npos) << text;
  }

  const TemporaryFolder folder_;
};

TEST_F(DvCommand, TapesOfAnotherEncoderGiveTheirSoundBack) {
  // The third value counts the pairs of three frames. 525 lines at 48000 Hz take 1600, 1602 and
  // 1602, together 4804; 625 lines at 44100 Hz take 1764 each, together 5292.
  for (const auto& [system, hertz, pairs, told] :
       {std::tuple(dv::System::k525x60, 48000, 1600 + 2 * 1602, "'dvc ', 720 x 480, 3 samples"),
        {dv::System::k625x50, 44100, 3 * 1764, "'dvcp', 720 x 576, 3 samples"}}) {
    dv::LibdvEncoder encoder(system);
    const std::span<const u8> picture = encoder.Encode(dv::TestPicture(system, 0));
    // A copy that can be written to: the picture is encoded once, and each round puts new sound
    // into the same frame.
    std::vector<u8> frame(picture.begin(), picture.end());
    std::string twos;
    std::ofstream tape(folder_ / "tape.dv", std::ios::binary);
    for (std::size_t n = 0; n < 3; ++n) {
      std::vector<i16> left = dv::Noise(1000), right = left;
      // Turned by one more sample in each frame, so that swapped channels or frames in the wrong
      // order would show.
      std::ranges::rotate(right, right.begin() + 1 + n);
      // Only the pairs that the encoder says it stored are expected back, left before right and
      // the high byte first.
      for (int i = 0, count = encoder.EncodeAudio(left, right, hertz, frame); i < count; ++i)
        for (const i16 sample : {left[i], right[i]})
          twos += {static_cast<char>(sample >> 8), static_cast<char>(sample)};
      tape.write(reinterpret_cast<const char*>(frame.data()), std::ssize(frame));
    }
    // Writes out what is still buffered before another program reads the file.
    tape.close();

    EXPECT_TRUE(Has(Run("info tape.dv"), told));
    Run("export tape.dv clip.mov --video jpeg");
    const OwnedMovie movie = OpenMovieFile(folder_ / "clip.mov");
    const Track track = HostMovieTrackWithCharacteristic(movie.get(), 1, 'soun', kTrackByMediaType);
    EXPECT_EQ(HostMediaGetTimeScale(HostTrackMedia(track)), hertz);
    std::string heard;
    for (const TestSamples& samples : SamplesOf(track, 10000))
      heard.append(samples.bytes.begin(), samples.bytes.end());
    twos.resize(4 * pairs);  // a track lasts as the locked cadence says, whatever its frames hold
    EXPECT_TRUE(heard == twos) << hertz;
  }
}

TEST_F(DvCommand, AMovieBecomesATapeAndBothCanBeLinked) {
  const OwnedMovie movie = NewTestMovie();
  AddPictureTrack(movie.get(), {.count = 2});
  AddSoundTrack(movie.get(), TestTone(3528));
  SaveMovie(movie.get(), folder_ / "clip.mov");

  Run("export clip.mov tape.dv");
  // A DV frame has 120000 bytes with 525 lines and 144000 with 625. PAL frames last longer, so the
  // same movie needs two of them instead of three.
  EXPECT_EQ(Contents("tape.dv").size(), 3 * 120000u);
  Run("export clip.mov tape.dv --system pal");
  EXPECT_EQ(Contents("tape.dv").size(), 2 * 144000u);
  // The system is refused for this movie with 1, while the unknown secam below is wrong usage,
  // with 2.
  Run("export clip.mov other.mov --system pal", 1);
  Run("export clip.mov frames.avi --video dvc");
  // An AVI file can be written but not opened again, so info has to fail.
  EXPECT_TRUE(Has(Run("info frames.avi", 1), "it is none of .dv .flc .mov .sfil"));
  Run("export clip.mov tape.dv --system secam", 2);

  Run("export clip.mov clip.lml");
  EXPECT_TRUE(Has(Contents("clip.lml"), "/clip.mov\"\r\n\ttype=\"video/x-lumetra\"\r\n\t/>"));
  Run("export tape.dv tape.lml");
  // Unlike the link to the movie above, this one goes from the address straight to its end,
  // without a type.
  EXPECT_TRUE(Has(Contents("tape.lml"), "/tape.dv\"\r\n\t/>"));
}

TEST_F(DvCommand, ATapeIsCopiedAsItIs) {
  // The last value is the number of pairs in a frame at 25 frames a second: 44100 / 25 is 1764,
  // and 48000 / 25 is 1920.
  for (const auto& [kind, sound, pairs] :
       {std::tuple(dv::k625, dv::SoundKind{dv::AudioRate::k44100, false}, 1764),
        {{dv::kConsumer, dv::System::k625x50, {.progressive = true, .wide = true}},
         {dv::AudioRate::k44100, false},
         1764},
        {{dv::kProfessional, dv::System::k625x50, {}}, {dv::AudioRate::k48000, true}, 1920}}) {
    WriteTape(dv::StreamOf(kind, sound, std::vector<u32>(4, pairs)));
    Run("export tape.dv copy.dv");
    // Equal bytes show that the frames were passed on, as encoding the pictures again would change
    // them.
    EXPECT_TRUE(Contents("copy.dv") == Contents("tape.dv"));
  }
}

TEST_F(DvCommand, ATapeHasTheRateOfItsSoundWhereThatCostsNoBits) {
  // Sound of 32000 Hz in a movie is written at 48000 Hz; the other two rates stay.
  for (const auto& [hertz, written] :
       {std::pair(48000, "48000 Hz"), {44100, "44100 Hz"}, {32000, "48000 Hz"}}) {
    const OwnedMovie movie = NewTestMovie();
    AddPictureTrack(movie.get(), {.count = 2});
    AddSoundTrack(movie.get(), TestTone(hertz / 10, 2, hertz), 2, hertz);
    SaveMovie(movie.get(), folder_ / "clip.mov");
    EXPECT_EQ(Run("export clip.mov tape.dv").find("instead"), std::string::npos);
    EXPECT_TRUE(Has(Run("info tape.dv"), written));
  }
  // A tape that already has 32000 Hz keeps that rate when copied. 1280 pairs are one frame of it,
  // 32000 / 25.
  WriteTape(dv::StreamOf(dv::k625, {dv::AudioRate::k32000, true}, {1280, 1280}));
  Run("export tape.dv copy.dv");
  EXPECT_TRUE(Has(Run("info copy.dv"), "32000 Hz"));
}

TEST_F(DvCommand, AMovieOfATapeKeepsTheShapeAndTheFieldsOfItsPictures) {
  WriteTape(dv::StreamOf({dv::kConsumer, dv::System::k625x50, {.progressive = false, .wide = true}},
                         {dv::AudioRate::k48000, true}, {1920, 1920}));
  // Motion JPEG keeps the two fields apart and so has an order for them; 'rpza' has none, which is
  // 0. Both must keep the shape.
  for (const auto& [codec, order] : {std::pair("mjpa", 6), {"rpza", 0}}) {
    Run(std::string("export tape.dv clip.mov --video ") + codec);
    const OwnedMovie movie = OpenMovieFile(folder_ / "clip.mov");
    const OwnedHandle description = NewHandle(SampleDescriptionOf(
        HostMovieTrackWithCharacteristic(movie.get(), 1, 'vide', kTrackByMediaType)));
    PixelAspect pixel;
    PictureFields fields;
    HostImageDescGetProperty(description.Get(), 'idsc', 'pasp', sizeof pixel, &pixel, nullptr);
    HostImageDescGetProperty(description.Get(), 'idsc', 'fiel', sizeof fields, &fields, nullptr);
    // Pixels about 1.46 times as wide as high, which spread 720 x 576 to a wide picture.
    EXPECT_EQ(pixel, (PixelAspect{118, 81})) << codec;
    EXPECT_EQ(fields.order, order) << codec;
  }
  // The clip is now the one from the last round, 'rpza', so the wide shape has to come from its
  // pixel aspect.
  Run("export clip.mov back.dv");
  const std::string back = Contents("back.dv");
  const dv::StreamKind kind =
      dv::ReadStreamKind({reinterpret_cast<const u8*>(back.data()), back.size()});
  EXPECT_TRUE(kind.picture.wide && !kind.Is525());
}

TEST_F(DvCommand, DvPicturesHaveTheShapeOfTheirMovie) {
  constexpr PixelAspect kSquare{1, 1};
  // The shape is width times pixel aspect over height. 64 x 36 is 16:9 and 64 x 48 is 4:3, so both
  // fill the picture. 48 x 48 is narrower than 4:3 and 96 x 36 wider than 16:9, so both get bars.
  // 48 x 36 with pixels of 4:3 counts as 64 x 36. 704 x 480 comes without an aspect and is taken
  // as a plain 4:3 picture.
  for (const auto& [width, height, pixel, isWide, hasBars] :
       {std::tuple(64, 36, kSquare, true, false),
        {64, 48, kSquare, false, false},
        {48, 48, kSquare, false, true},
        {96, 36, kSquare, true, true},
        {48, 36, PixelAspect{4, 3}, true, false},
        {704, 480, PixelAspect{}, false, false}}) {
    SCOPED_TRACE(testing::Message() << width << " x " << height);
    const OwnedMovie movie = NewTestMovie();
    const OwnedHandle description = NewHandle(
        TestImageDescription('raw ', static_cast<i16>(width), static_cast<i16>(height), 24));
    if (pixel.Given())
      HostImageDescSetProperty(description.Get(), 'idsc', 'pasp', sizeof pixel, &pixel);
    const std::span<const u8> described = HandleBytes(description.Get());
    // One white picture, 3 bytes a pixel, so that a black bar stands out in the corner.
    AddTrackOf(movie.get(), 'vide', 25, {described.begin(), described.end()},
               {{std::vector<u8>(3 * width * height, 255)}});
    SaveMovie(movie.get(), folder_ / "clip.mov");
    for (const std::string arguments :
         {"tape.dv", "frames.mov --video dvc", "frames.avi --video dvc"}) {
      Run("export clip.mov " + arguments);
      const std::string name = Words(arguments)[0], file = Contents(name);
      const std::span bytes(reinterpret_cast<const u8*>(file.data()), file.size());
      // A movie or AVI file has other data before its frames, so the first frame has to be
      // searched for.
      const std::optional<std::size_t> frame = dv::FindFrame(bytes);
      ASSERT_TRUE(frame) << name;
      EXPECT_EQ(dv::ReadStreamKind(bytes.subspan(*frame)).picture.wide, isWide) << name;
      if (name == "frames.avi") continue;  // which has no bars, and cannot be opened

      Run("frame " + name + " 0 picture.ppm");
      const std::string picture = Contents("picture.ppm");
      // Counted from the end, which spares reading the header: the last 720 x 480 x 3 bytes are
      // the pixels, and the first of them is the red of the top left corner.
      const u8 corner = picture.at(picture.size() - 3 * 720 * 480);
      EXPECT_NEAR(corner, hasBars ? 0 : 255, 20) << name;
    }
    Run("export tape.dv copy.dv");
    EXPECT_TRUE(Contents("copy.dv") == Contents("tape.dv"));
  }
}

}  // namespace
