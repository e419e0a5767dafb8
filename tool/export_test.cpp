/*
 * Runs the program in a temporary folder and checks three things: its exit code, what it says, and
 * the files it leaves. The fixture writes a short movie, in.mov, on which most expected numbers
 * rest; tests that need other input build it or replace that file. Results are read back by
 * walking the bytes of the files, by reading them as sound files, or through the program's own
 * `info`. The tests of failures and interrupts also count what is in the folder, so that a staged
 * file left behind is noticed.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <fstream>

#include "codecs/audio/qdm2/reference_decoder_testing.h"
#include "codecs/audio/sound_file_testing.h"
#include "formats/avi/riff_walk_testing.h"
#include "standin/movies/file_walk_testing.h"
#include "standin/movies/movie_testing.h"
#include "standin/test_orders.h"
#include "support/byte_order.h"
#include "support/program_testing.h"
#include "support/temporary_folder.h"

// The commands `export` and `demo` as a person runs them.

namespace {

class ExportCommand : public testing::Test {
 protected:
  // The movie lasts one second: 25 pictures, and 22050 frames of mono sound at 22050 Hz. Changing
  // either changes the counts expected below, such as 12 pictures at `--fps 12`.
  ExportCommand() {
    const OwnedMovie movie = NewTestMovie();
    AddPictureTrack(movie.get(), {.count = 25});
    AddSoundTrack(movie.get(), TestTone(22050, 1, 22050), 1, 22050);
    SaveMovie(movie.get(), folder_ / "in.mov");
  }
  ProgramResult Run(const std::string& arguments) { return RunLumetra(arguments, folder_.Path()); }
  // Takes the whole file into memory first, so no file stays open in the folder.
  audio::SoundFileContents SoundIn(const char* name) {
    std::ifstream bytes(folder_ / name, std::ios::binary);
    return audio::SoundFileInMemory({std::istreambuf_iterator<char>(bytes), {}}).Contents();
  }

  // GoogleTest makes a new fixture for each test, so no test sees the files of another.
  const TemporaryFolder folder_;
};

TEST_F(ExportCommand, UsesTheCodecsAskedForAndKeepsTheRest) {
  for (const auto& [options, video, sound] :
       {std::tuple("", "'jpeg'", "'twos'"), {"--video cvid --sound ima4", "'cvid'", "'ima4'"}}) {
    // The capitals in `out.MOV` check that the case of an extension does not matter.
    const ProgramResult result = Run(std::string("export in.mov out.MOV ") + options);
    ASSERT_EQ(result.code, 0) << result.output;
    const std::string told = Run("info out.MOV").output;
    EXPECT_NE(told.find(std::string("video ") + video + ", 32 x 24, 25 samples"), std::string::npos)
        << told;
    EXPECT_NE(told.find(std::string("sound ") + sound + ", 22050 Hz, 1 channel"), std::string::npos)
        << told;
  }
  Run("export in.mov low.mov --quality 100");
  Run("export in.mov high.mov --quality 1000");
  EXPECT_LT(file_size(folder_ / "low.mov"), file_size(folder_ / "high.mov"));

  // Even at the lowest quality a second key frame is expected among the 25 pictures.
  Run("export in.mov lowest.mov --video cvid --quality 0");
  EXPECT_NE(Run("info lowest.mov").output.find("25 samples, 2 key frames,"), std::string::npos);
}

TEST_F(ExportCommand, WritesAviAtTheRateAndQualityAskedFor) {
  const auto written = [&](const std::string& options) {
    const ProgramResult result = Run("export in.mov out.avi " + options);
    EXPECT_EQ(result.code, 0) << result.output;
    std::ifstream file(folder_ / "out.avi", std::ios::binary);
    return riff_walk::Walk(std::vector<u8>(std::istreambuf_iterator<char>(file), {}));
  };
  const riff_walk::Avi plain = written(""),
                       chosen = written("--video dmb1 --fps 12.5 --sound alaw");
  EXPECT_EQ(std::tuple(plain.totalFrames, plain.streams.at(0).handler), std::tuple(25, "cvid"));
  // One second at 12.5 pictures a second is 12.5 pictures, and the half counts as a whole one: 13.
  EXPECT_EQ(std::tuple(chosen.totalFrames, chosen.streams.at(0).handler), std::tuple(13, "dmb1"));
  // Offset 14 of the bitmap header holds the bits per pixel.
  EXPECT_EQ(written("--video rpza").streams.at(0).FormatField(14, 2), 16u);
  // The first field of a wave format is its tag, and 6 stands for A-law.
  EXPECT_EQ(chosen.streams.at(1).FormatField(0, 2), 6u);
  // Neither the codec of the sound nor the rate of the pictures may change how long the sound is.
  EXPECT_EQ(chosen.streams[1].length, plain.streams.at(1).length);
  // Codec and rate are those of `chosen`, so the quality alone accounts for the larger pictures.
  EXPECT_GT(written("--video dmb1 --fps 12.5 --quality 1000").streams.at(0).Joined().size(),
            chosen.streams[0].Joined().size());
}

TEST_F(ExportCommand, OpensWhatAnImporterOpensAndWritesNumberedImages) {
  // The 12 pictures written here are the input of the steps below, down to the numbered images.
  ASSERT_EQ(Run("export in.mov clip.flc --fps 12").code, 0);
  EXPECT_NE(Run("info clip.flc").output.find("32 x 24, 12 samples"), std::string::npos);
  EXPECT_EQ(Run("frame clip.flc 0.5 middle.ppm").code, 0);
  EXPECT_EQ(Run("export clip.flc clip.avi").code, 0);

  const ProgramResult result = Run("export clip.flc frame.PNG");
  // Twelve images need two digits, hence 01. The line names the first and the last of them, with
  // the extension in small letters.
  EXPECT_TRUE(result.output.starts_with("frame 01.png to frame 12.png: ")) << result.output;
  EXPECT_TRUE(exists(folder_ / "frame 07.png"));

  // One picture a second makes a single image of this movie, which keeps the plain name without a
  // number.
  Run("export in.mov low.jpg --fps 1 --quality 100");
  Run("export in.mov high.jpg --fps 1 --quality 1000");
  EXPECT_LT(file_size(folder_ / "low.jpg"), file_size(folder_ / "high.jpg"));
}

TEST_F(ExportCommand, SeriesWithLongNamesStayApart) {
  // The two names differ in their 65th letter alone. Were they cut to 64 letters anywhere on the
  // way, the second series would replace the first.
  const std::string front(64, 'a');
  for (const char* back : {"1", "2"})
    ASSERT_EQ(Run("export in.mov " + front + back + ".png --fps 2").code, 0);
  for (const char* image : {"1 1.png", "1 2.png", "2 1.png", "2 2.png"})
    EXPECT_TRUE(exists(folder_ / (front + image))) << image;

  // The name as given has 254 characters and fits the usual limit of 255, but with a number such
  // as " 1" it grows to 256.
  const ProgramResult tooLong = Run("export in.mov " + std::string(250, 'a') + ".png --fps 2");
  EXPECT_EQ(tooLong.code, 1);
#ifndef _WIN32  // which calls it missing
  EXPECT_NE(tooLong.output.find("its path is too long"), std::string::npos) << tooLong.output;
#endif
}

TEST_F(ExportCommand, ASeriesReplacesNoImageWhereAFolderIsInItsWay) {
  std::ofstream(folder_ / "pics 01.png") << "old";
  // The series runs from `pics 01.png` to `pics 25.png`, so the folder `pics 13.png` blocks it in
  // the middle. The folder `pics.png` has a name that no image of the series takes, and must not
  // matter.
  for (const char* name : {"pics.png", "pics 13.png"}) create_directory(folder_ / name);
  EXPECT_EQ(Run("export in.mov pics.png").code, 1);
  // The three bytes of "old" are still there, so no image may be moved before the whole series has
  // room.
  EXPECT_EQ(file_size(folder_ / "pics 01.png"), 3u);
  remove(folder_ / "pics 13.png");
  // With the obstacle gone the same command succeeds and does replace the old image.
  EXPECT_EQ(Run("export in.mov pics.png").code, 0);
  EXPECT_GT(file_size(folder_ / "pics 01.png"), 3u);
}

TEST_F(ExportCommand, HelpNamesTheFilesThatItWrites) {
  const std::string refusal = Run("export in.mov out.xyz").output, before = "none of";
  // Takes everything after "none of" to the end of the output, so `help` must hold the same list
  // in the same order.
  const std::string extensions = refusal.substr(refusal.find(before) + before.size());
  EXPECT_NE(Run("help").output.find(extensions), std::string::npos) << extensions;
}

TEST_F(ExportCommand, RefusesOptionsThatAFileHasNoPlaceFor) {
  // These options are well formed, so the answer is 1, a failed export, and not 2, a command line
  // that cannot be read.
  for (const char* arguments : {"a.flc --video jpeg", "a.flc --sound ulaw", "a.flc --quality 5",
                                "a.jpg --video jpeg", "a.png --quality 5"}) {
    const ProgramResult result = Run(std::string("export in.mov ") + arguments);
    EXPECT_EQ(result.code, 1) << arguments;
    EXPECT_NE(result.output.find("means nothing"), std::string::npos) << result.output;
  }
}

TEST_F(ExportCommand, WritesTheSoundAloneIntoASoundFile) {
  using namespace sndfile;
  // The codes without options show what each kind of file gets by itself: 16 bits for wav and aif,
  // mu-law for au. Rate, channels and frames must stay those of in.mov in every row.
  for (const auto& [out, options, format] : {std::tuple("out.wav", "", kWaveFile | kPcm16),
                                             {"out.wav", " --sound twos", kWaveFile | kPcm16},
                                             {"out.au", "", kSunFile | kMuLaw},
                                             {"out.aif", "", kAiffFile | kPcm16},
                                             {"out.aif", " --sound in24", kAiffFile | kPcm24}}) {
    const ProgramResult result = Run(std::string("export in.mov ") + out + options);
    ASSERT_EQ(result.code, 0) << result.output;
    const audio::SoundFileContents file = SoundIn(out);
    EXPECT_EQ(std::tuple(file.format, file.rate, file.channels, file.frames),
              std::tuple(format, 22050, 1, 22050));
  }
}

TEST_F(ExportCommand, KeepsSoundAsTheMovieHasItOrTellsWhatIsLost) {
  using namespace sndfile;
  // Three channels of 24 bits at 96000 Hz are more than some of the files below can hold, each in
  // its own way.
  RunCommand("cd " + Quote(folder_.Path()) +
             " && sox -V1 -n -r 96000 -b 24 -c 3 in.wav synth 0.01 sine 440");
  ASSERT_EQ(Run("movie in.mov --sound in.wav").code, 0);
  // Cuts off the first line, which tells of the written file. What is left is the line about
  // losses, or nothing.
  const auto lossOf = [this](const std::string& arguments) {
    const std::string told = Run("export in.mov " + arguments).output;
    return told.substr(told.find('\n') + 1);
  };
  for (const auto& [out, loss, format, rate, channels] :
       {std::tuple("a.aif", "", kAiffFile | kPcm24, 96000, 3),
        {"a.wav", "a.wav: its sound has 2 instead of 3 channels\n", kWaveFile | kPcm24, 96000, 2},
        {"a.au",
         "a.au: its sound has 48000 instead of 96000 Hz, 8 instead of 24 bits, "
         "2 instead of 3 channels\n",
         kSunFile | kMuLaw, 48000, 2}}) {
    EXPECT_EQ(lossOf(out), loss);
    const audio::SoundFileContents file = SoundIn(out);
    EXPECT_EQ(std::tuple(file.format, file.rate, file.channels),
              std::tuple(format, rate, channels));
  }
  // Settings of sound have no room for 96000 Hz or a third channel, while in24 keeps the 24 bits,
  // so bits go unmentioned.
  EXPECT_EQ(lossOf("a.mov --sound in24"),
            "a.mov: its sound has 48000 instead of 96000 Hz, 2 instead of 3 channels\n");
  EXPECT_EQ(lossOf("a.mov --sound sowt"),
            "a.mov: its sound has 48000 instead of 96000 Hz, 16 instead of 24 bits, "
            "2 instead of 3 channels\n");
  // Mu-law that goes into a mu-law file loses no depth, so there must be no word about bits.
  Run("export in.mov ulaw.mov --sound ulaw");
  EXPECT_EQ(Run("export ulaw.mov a.au").output.find("bits"), std::string::npos);
}

TEST_F(ExportCommand, KeepsEachBitOfSoundInWideFormats) {
  const OwnedMovie movie = NewTestMovie();
  // Two frames in big-endian order, 0x123456 and 0xFEDCBB, the second of them negative. Their
  // lowest bytes are not zero, so a detour over 16 bits would show.
  const std::vector<u8> sound = {0x12, 0x34, 0x56, 0xFE, 0xDC, 0xBB};
  AddTrackOf(movie.get(), 'soun', 44100, TestSoundDescription('in24', 1, 16, 44100),
             {{sound, 1, 2}});
  SaveMovie(movie.get(), folder_ / "wide.mov");
  // in32 adds a zero byte below. For fl32 the frames are divided by 2^23: 0x123456 is 1193046,
  // which gives about 0.1422, or 0x3E11A2B0.
  for (const auto& [format, bytes] : {std::pair("in24", sound),
                                      {"in32", {0x12, 0x34, 0x56, 0, 0xFE, 0xDC, 0xBB, 0}},
                                      {"fl32", {0x3E, 0x11, 0xA2, 0xB0, 0xBC, 0x11, 0xA2, 0x80}}}) {
    ASSERT_EQ(Run(std::string("export wide.mov out.mov --sound ") + format).code, 0);
    const file_walk::File file = file_walk::Walk(folder_ / "out.mov");
    EXPECT_EQ(file.Bytes(file.tracks.at(0)), bytes) << format;
  }
}

TEST_F(ExportCommand, KeepsATrackThatIsPannedAtItsSide) {
  const OwnedMovie movie = NewTestMovie();
  const Track left = AddSoundTrack(movie.get(), std::vector<i16>(100, 1000), 1);
  StandInSetBalance(HostTrackMedia(left), -128);
  SaveMovie(movie.get(), folder_ / "left.mov");
  ASSERT_EQ(Run("export left.mov out.mov").code, 0);
  const file_walk::File file = file_walk::Walk(folder_ / "out.mov");
  const std::vector<u8> bytes = file.Bytes(file.tracks.at(0));
  // 1000 is 0x03E8. The single channel comes out as two, with the sound on the left and zeros on
  // the right.
  EXPECT_EQ(std::vector(bytes.begin(), bytes.begin() + 4), std::vector<u8>({3, 0xE8, 0, 0}));
}

TEST_F(ExportCommand, TellsWhatAFileHasLessOfThanTheMovie) {
  const OwnedMovie movie = NewTestMovie();
  // Every sample is the same picture; exporting them must not be told as a loss.
  AddTrackOf(movie.get(), 'vide', 25, TestImageDescription('raw ', 32, 24, 24),
             std::vector<TestSamples>(25, {TestPicture(32, 24, 0)}));
  SaveMovie(movie.get(), folder_ / "still.mov");
  const OwnedMovie single = NewTestMovie();
  // One picture alone says little about a rate, so no loss of pictures may be told for it.
  AddPictureTrack(single.get(), {.count = 1});
  SaveMovie(single.get(), folder_ / "single.mov");
  const OwnedMovie fast = NewTestMovie();
  // The 60 pictures fill one second but the sound three. Counted over the whole movie they would
  // make 20 a second, and the loss at 29.97 would go unnoticed.
  AddPictureTrack(fast.get(), {.count = 60, .duration = 10});
  AddSoundTrack(fast.get(), TestTone(3 * 22050, 1, 22050), 1, 22050);
  SaveMovie(fast.get(), folder_ / "fast.mov");

  // The order matters: one row writes pal.dv, and the last three read it. A lower rate that was
  // asked for with `--fps` is no loss. For h261, 720 x 576 is brought to a width of 352, and 576 *
  // 352 / 720 = 281.6 is cut to 281.
  for (const auto& [arguments, loss] :
       {std::pair("in.mov a.flc", "it has 10 instead of 25 pictures a second"),
        {"in.mov a.flc --fps 12", ""},
        {"single.mov a.flc", ""},
        {"in.mov a.mov --fps 12", ""},
        {"still.mov a.mov --video rpza", ""},
        {"in.mov pal.dv --system pal", ""},
        {"fast.mov a.dv", "it has 29.97 instead of 60 pictures a second"},
        {"pal.dv a.dv", ""},
        {"pal.dv a.dv --system ntsc", "it has 720 x 480 instead of 720 x 576 pixels"},
        {"pal.dv a.mov --video h261", "it has 352 x 281 instead of 720 x 576 pixels"}}) {
    const ProgramResult result = Run(std::string("export ") + arguments);
    EXPECT_EQ(result.code, 0) << result.output;
    // The second word is the output file, with which the line about the loss begins.
    const std::string out = Words(arguments)[1];
    EXPECT_EQ(result.output.substr(result.output.find('\n') + 1),
              *loss ? out + ": " + loss + '\n' : "")
        << arguments;
  }
}

TEST_F(ExportCommand, TellsThatTheSoundOfAPhoneCannotBeRead) {
  const OwnedMovie movie = NewTestMovie();
  AddPictureTrack(movie.get());
  // The samples are mere zeros, as the export has to fail for want of a decoder before their
  // content counts.
  AddTrackOf(movie.get(), 'soun', 44100, TestSoundDescription('mp4a', 2, 16, 44100),
             {{std::vector<u8>(400), 1024}});
  SaveMovie(movie.get(), folder_ / "phone.mov");
  // The wav file takes no pictures, so the same reason must come up there too.
  for (const char* const name : {"out.mov", "out.avi", "out.dv", "out.wav"}) {
    const ProgramResult result = Run(std::string("export phone.mov ") + name);
    EXPECT_EQ(result.code, 1);
    EXPECT_NE(result.output.find("its sound is in a format that cannot be read"), std::string::npos)
        << result.output;
  }
}

TEST_F(ExportCommand, WritesQdm2ThatItsOwnDescriptionDecodes) {
  const ProgramResult result = Run("export in.mov out.mov --sound QDM2");
  ASSERT_EQ(result.code, 0) << result.output;
  const file_walk::File file = file_walk::Walk(folder_ / "out.mov");
  const std::vector<u8>& description = file.tracks.at(0).descriptions.at(0);
  const auto settings = std::ranges::search(description, std::string_view("QDCA"));
  // Four words of four bytes must follow the tag, as word(3) reads bytes 12 to 15.
  ASSERT_GE(description.end() - settings.end(), 16);
  const auto word = [&](int index) { return LoadBig<i32>(&settings.end()[4 * index]); };
  EXPECT_EQ(std::pair(word(1), word(2)), std::pair(1, 22050));
  // The sound is written in whole packets, so the media may be off by some frames, while the movie
  // must last exactly one second.
  EXPECT_NEAR(file.tracks[0].mediaDuration, 22050, 4096);
  EXPECT_EQ(file.duration, file.timeScale);

  // The program cannot read this codec back, so a reference decoder has to judge the sound.
  EXPECT_NE(Run("export out.mov again.mov").output.find("there is no decoder for its sound"),
            std::string::npos);

  const reference::qdm2::Decoder decoder(word(1), word(2), word(3));
  // The decoder is set up from the written description, so its packet size must agree with the
  // first sample.
  EXPECT_EQ(file.tracks[0].samples.at(0).size, static_cast<u32>(decoder.PacketSize()));
  const std::vector<f64> heard = decoder.Decode(file.Bytes(file.tracks[0])).at(0);
  const std::vector<i16> tone = TestTone(22050, 1, 22050);
  ASSERT_GE(heard.size(), 20000u);
  f64 signal = 0, error = 0;
  // Compares the middle of the sound, away from both ends, with the tone shifted by the decoder's
  // lead. The check of the size above keeps heard[i] in range.
  for (std::size_t i = 4000; i < 18000; ++i) {
    signal += std::pow(tone[i + decoder.Lead()], 2);
    error += std::pow(tone[i + decoder.Lead()] - heard[i], 2);
  }
  // The energy of the error must stay below a tenth of that of the tone.
  EXPECT_GT(signal / error, 10);
}

TEST_F(ExportCommand, AFailureIsToldAndCostsNoFile) {
  // Serves twice: as a file that a failed export must not touch, and as input that is no movie.
  std::ofstream(folder_ / "old.mov") << "old";
  // A value that an option cannot take answers 2, while an export that is refused or fails answers
  // 1. Some rows fail before anything is staged, others, like SVQ3 in avi, once the work has
  // begun.
  for (const auto& [arguments, code, told] : {
           std::tuple("in.mov ./in.mov", 1, "would be overwritten"),
           {"in.mov old.xyz", 1, " .mov"},
           {"in.mov old.mov --video none", 1, "no such compressor"},
           {"in.mov old.mov --sound none", 1, "no such compressor"},
           {"in.mov old.mov --sound aac", 1, "lumetra: aac: there is no such compressor"},
           {"in.mov new.wav --sound ima4", 1, "ima4: sound of this format is not written"},
           {"in.mov new.au --sound QDM2", 1, "QDM2: sound of this format is not written"},
           {"in.mov new.avi --video SVQ3", 1, "is not written into such a file"},
           {"in.mov new.avi --sound QDM2", 1, "is not written into such a file"},
           {"in.mov old.mov --fps 0", 2, "--fps: needs a number above 0"},
           {"in.mov old.mov --system pal", 1, "means nothing"},
           {"old.mov new.avi", 1, "it is none of .dv .flc .mov .sfil, or is cut short\n"},
           {"in.mov nowhere/old.mov", 1, "no such file or folder"},
           {"gone.mov old.mov", 1, "cannot be opened"},
           {"in.mov old.mov --system secam", 2, "--system: needs ntsc or pal, not secam\nUsage"},
       }) {
    const ProgramResult result = Run(std::string("export ") + arguments);
    EXPECT_EQ(result.code, code) << arguments;
    EXPECT_NE(result.output.find(told), std::string::npos) << result.output;
  }
  EXPECT_EQ(file_size(folder_ / "old.mov"), 3u);
  // in.mov and old.mov are left, and nothing that was staged.
  EXPECT_EQ(std::distance(std::filesystem::directory_iterator(folder_.Path()), {}), 2);
}

TEST_F(ExportCommand, WhatIsInterruptedLeavesNoFile) {
  // The shell has its background ignore INT, and nohup all that it starts HUP.
  const std::string lumetra = "env --default-signal=INT,HUP " + Quote(ProgramFolder() / "lumetra");
  // Sound without an end: a header that gives no length, then zeros.
  std::ofstream(folder_ / "in.mov", std::ios::binary) << std::string(
      "RIFF\xFF\xFF\xFF\xFFWAVEfmt \x10\0\0\0\1\0\1\0\x44\xAC\0\0\x44\xAC\0\0"
      "\1\0\x8\0data\xFF\xFF\xFF\xFF",
      44);
  // The first command is stopped while it writes a movie, the second while it reads sound that
  // never ends.
  for (const std::string& command :
       {lumetra + " demo out.mov",
        "cat in.mov /dev/zero | " + lumetra + " movie out.mov --sound /dev/stdin"})
    for (const auto& [signal, code] :
         {std::pair("INT", "130"), {"TERM", "143"}, {"HUP", "129"}, {"ALRM", "142"}}) {
      // Waits until something besides in.mov appears in the folder, or the program is gone, and
      // then sends the signal. `ls -A` lists hidden names too. The code printed last is 128 plus
      // the number of the signal, so INT, which is 2, gives 130.
      const ProgramResult result =
          RunCommand("exec 2>/dev/null; cd " + Quote(folder_.Path()) + "; " + command +
                     " 2>&1 & until ls -A | grep -q -v in.mov || ! kill -0 $!; do :; done; kill -" +
                     signal + " $!; wait $!; echo $?");
      EXPECT_TRUE(result.output.ends_with(std::string("it was broken off\n") + code + "\n"))
          << signal << result.output;
      // The one entry left is in.mov.
      EXPECT_EQ(std::distance(std::filesystem::directory_iterator(folder_.Path()), {}), 1)
          << signal;
    }
}

TEST_F(ExportCommand, WhatFindsNeitherRoomNorListenerLeavesNoFile) {
  // `ulimit -f 9` lets no file grow beyond nine blocks, and `:` ends without reading, so the
  // messages find a closed pipe. Neither may keep the program from clearing up.
  RunCommand("cd " + Quote(folder_.Path()) + "; ulimit -f 9; " +
             Quote(ProgramFolder() / "lumetra") + " demo out.mov 2>&1 | :");
  EXPECT_EQ(std::distance(std::filesystem::directory_iterator(folder_.Path()), {}), 1);
}

TEST_F(ExportCommand, AnInterruptEndsTheWaitForInput) {
  // ALRM is ignored from the start, so the program must leave its wait for input without the help
  // of that signal.
  const std::string lumetra =
      "env --default-signal=INT --ignore-signal=ALRM " + Quote(ProgramFolder() / "lumetra");
  // Nobody writes to the first pipe; the others have a writer that says nothing, or not enough.
  for (const auto& [writer, input] : {std::pair("", "pipe"),
                                      {"exec 9<>pipe; ", "--sound pipe"},
                                      {"exec 9<>pipe; printf P6 >&9; ", "pipe"}}) {
    // Once the staged part shows, INT goes to `timeout`, which passes it on. If the program hangs
    // it is killed after 20 seconds, and the missing message fails the test.
    const ProgramResult result =
        RunCommand("cd " + Quote(folder_.Path()) + "; rm -f pipe; mkfifo pipe; " + writer +
                   "timeout --foreground -s KILL 20 " + lumetra + " movie out.mov " + input +
                   " 2>&1 & until ls | grep -q lumetra-part; do :; done; kill -INT $!; wait");
    // The whole output is compared, so nothing else may be said. The two entries left are in.mov
    // and the pipe.
    EXPECT_EQ(result.output, "lumetra: pipe: was not read: it was broken off\n") << input;
    EXPECT_EQ(std::distance(std::filesystem::directory_iterator(folder_.Path()), {}), 2) << input;
  }
}

}  // namespace
