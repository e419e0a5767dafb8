/*
 * Runs the program in a temporary folder and checks its messages, its exit codes and the bytes of
 * the files it leaves. The fixture supplies two pictures and a short sound, from which a test
 * first makes a movie, often a.mov, and then goes on with it. Results are read back by walking the
 * file's structure or by running further commands on it. Some tests go through a shell, for pipes,
 * full devices and limits on file size.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <fstream>

#include "standin/movies/file_walk_testing.h"
#include "standin/movies/movie_testing.h"
#include "support/byte_order.h"
#include "support/program_testing.h"
#include "support/temporary_folder.h"

// The commands `movie`, `info` and `frame` as a person runs them.

namespace {

// Each test gets a new fixture and with it a new folder, so no test sees the files of another.
class MovieCommand : public testing::Test {
 protected:
  MovieCommand() {
    for (i32 number = 0; number < 2; ++number) {
      const std::vector<u8> rgb = TestPicture(5, 3, number);
      Write(std::to_string(number) + ".ppm", "P6 5 3 255 " + std::string(rgb.begin(), rgb.end()));
    }
    // These 12 bytes are the three frames of 4 bytes that the header announces in its last field,
    // at byte 50. The header is built with an explicit length of 54 because it contains zero
    // bytes.
    Write("a.wav", kWaveHeader + "abcdefghijkl");
  }

  void Write(const std::string& name, const std::string& bytes) {
    std::ofstream(folder_ / name, std::ios::binary) << bytes;
  }
  std::vector<u8> Read(const std::string& name) {
    std::ifstream file(folder_ / name, std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
  }
  // Runs inside the folder, so arguments and messages hold plain file names.
  ProgramResult Run(const std::string& arguments) { return RunLumetra(arguments, folder_.Path()); }

  // Three frames of 16-bit stereo at 44100 Hz, behind a chunk of odd size.
  const std::string kWaveHeader{
      "RIFF\0\0\0\0WAVEfmt \x10\0\0\0\1\0\2\0\x44\xAC\0\0\0\0\0\0\4\0\x10\0"
      "note\1\0\0\0x\0data\x0C\0\0\0",
      54};
  const TemporaryFolder folder_;
};

TEST_F(MovieCommand, WritesWhatItReadAndInfoTellsIt) {
  // The output may exist already; the checks below show that the movie takes its place.
  Write("a.mov", "an old file");
  const std::string told =
      "a.mov: 0.120 s, 5 x 3, 2 tracks\n"
      "  track 1: video 'raw ', 5 x 3, 3 samples, 3 key frames, 0.120 s\n"
      "  track 2: sound 'sowt', 44100 Hz, 2 channels, 3 samples, 0.000 s\n";
  // A name after an option still counts as a picture, so the order is 0, 1, 0. Three pictures at
  // the usual 25 a second last 0.120 s, and three sound frames round to 0.000 s.
  EXPECT_EQ(Run("movie a.mov 0.ppm 1.ppm --sound a.wav 0.ppm").output, told);
  EXPECT_EQ(Run("info a.mov").output, told);

  const file_walk::File file = file_walk::Walk(folder_ / "a.mov");
  for (i32 i = 0; i < 3; ++i)
    EXPECT_EQ(file.Bytes(file.tracks[0].samples[i]), TestPicture(5, 3, i % 2));
  const std::vector<u8> sound = file.Bytes(file.tracks[1]);
  EXPECT_EQ(std::string(sound.begin(), sound.end()), "abcdefghijkl");
  // Compares duration / timeScale with 3 / 44100 without dividing. The scales 600 and 44100 give
  // the movie 88200, in which the three frames last exactly 6 units.
  EXPECT_EQ(file.tracks[1].edits[0].duration * 44100, 3u * file.timeScale) << "no sound is cut off";
}

TEST_F(MovieCommand, ASinglePictureStaysForAsLongAsItsSound) {
  // One frame more than a second of sound, so the picture's length must be rounded up, from 600.01
  // to 601 units.
  std::string speech = kWaveHeader + std::string(4 * 44101, 'a');
  // The header's length of 12 must grow with the sound, or only three frames would be read.
  StoreLittle(reinterpret_cast<u8*>(&speech[50]), 4 * 44101);
  Write("speech.wav", speech);
  // The picture stretches only in the first case. A rate, a second picture or a timecode keeps it
  // at 24 units of 1/600 s, and so does a sound shorter than that.
  for (const auto& [options, units] : {std::pair("speech.wav", 601u),
                                       {"speech.wav --fps 25", 24},
                                       {"speech.wav 1.ppm", 24},
                                       {"speech.wav --timecode 10:00:00:00", 24},
                                       {"a.wav", 24}}) {
    ASSERT_EQ(Run(std::string("movie a.mov 0.ppm --sound ") + options).code, 0) << options;
    const file_walk::File file = file_walk::Walk(folder_ / "a.mov");
    // Looked up by kind, since a stretched picture is added after its sound and is not the first
    // track.
    const auto film = std::ranges::find(file.tracks, FourCC{'vide'}, &file_walk::Track::kind);
    ASSERT_NE(film, file.tracks.end());
    EXPECT_EQ(film->samples.at(0).duration, units) << options;
  }
}

TEST_F(MovieCommand, PicturesComeOutOfFrameAsTheyWentIn) {
  std::string pictures;
  // With these 29 pictures at 100 a second, the different one that follows begins at 0.29 s.
  for (int i = 0; i < 29; ++i) pictures += " 0.ppm";
  ASSERT_EQ(Run("movie a.mov --fps 100" + pictures + " 1.ppm").code, 0);
  // The number 0.29 has no exact binary form, so a time rounded down would show the picture
  // before. The movie ends at 0.3 s, and that very moment still shows the last picture.
  for (const auto& [seconds, number] : {std::pair("0.289", 0), {"0.29", 1}, {"0.3", 1}}) {
    EXPECT_EQ(Run(std::string("frame a.mov ") + seconds + " out.ppm").output, "out.ppm: 5 x 3\n");
    const std::vector<u8> rgb = TestPicture(5, 3, number), out = Read("out.ppm");
    EXPECT_EQ(std::string(out.begin(), out.end()),
              "P6\n5 3\n255\n" + std::string(rgb.begin(), rgb.end()));
  }
}

// An animation of this kind has a palette of 256 colours. Pictures of 15 pixels cannot need more,
// so nothing may change on the way.
TEST_F(MovieCommand, AnAnimationHasTheColoursOfItsFilm) {
  ASSERT_EQ(Run("movie a.mov 0.ppm 1.ppm --fps 10").code, 0);
  ASSERT_EQ(Run("export a.mov a.flc").code, 0);
  // At 10 pictures a second these are the starts of the first and the second.
  for (const char* const seconds : {"0", "0.1"}) {
    Run(std::string("frame a.mov ") + seconds + " film.ppm");
    Run(std::string("frame a.flc ") + seconds + " animation.ppm");
    EXPECT_EQ(Read("animation.ppm"), Read("film.ppm")) << seconds;
  }
}

TEST_F(MovieCommand, FrameSaysWhyItShowsNothing) {
  OwnedMovie movie = NewTestMovie();
  AddSoundTrack(movie.get(), TestTone(100));
  SaveMovie(movie.get(), folder_ / "sound.mov");
  // The movie still has its sound when this track joins it, so foreign.mov differs from sound.mov
  // just by pictures that no codec can show.
  AddTrackOf(movie.get(), 'vide', 1, TestImageDescription('none', 2, 2, 24), {{{1}}});
  SaveMovie(movie.get(), folder_ / "foreign.mov");
  movie = NewTestMovie();
  AddPictureTrack(movie.get());
  SaveMovie(movie.get(), folder_ / "cut.mov");
  // One byte less still leaves a movie that opens and can be described, but its last picture is
  // incomplete.
  resize_file(folder_ / "cut.mov", file_size(folder_ / "cut.mov") - 1);

  const std::string told = Run("info cut.mov").output;
  EXPECT_TRUE(told.ends_with("10 key frames, 0.400 s, but the file is cut short\n")) << told;

  // The ten pictures of cut.mov last 0.04 s each, so 0.39 falls into the incomplete last one and
  // 0.5 lies behind the end.
  for (const auto& [arguments, reason] : {std::pair("cut.mov -1", "Usage"),
                                          {"cut.mov 1s", "1s: is no number of seconds\nUsage"},
                                          {"cut.mov 0.5", "ends before that time"},
                                          {"cut.mov 0.39", "the file is cut short"},
                                          {"sound.mov 0", "has no pictures"},
                                          {"foreign.mov 0", "no codec for its pictures"}}) {
    const auto [code, text] = Run(std::string("frame ") + arguments + " out.ppm");
    EXPECT_NE(code, 0) << arguments;
    EXPECT_NE(text.find(reason), std::string::npos) << arguments << ": " << text;
  }
  // None of the failures above may leave an output file, not even an empty one.
  EXPECT_FALSE(exists(folder_ / "out.ppm"));
}

TEST_F(MovieCommand, AddsATimecodeThatInfoTellsAndFrameShows) {
  // The semicolon asks for labels that skip numbers to keep pace with the clock at 29.97 pictures
  // a second.
  const std::string told = Run("movie a.mov 0.ppm 0.ppm --fps 29.97 --timecode 10:00:59;29").output;
  EXPECT_NE(told.find("track 2: timecode, from 10:00:59;29, 29.97 frames a second"), told.npos)
      << told;
  Run("frame a.mov 0 first.ppm");
  // The second picture lasts from about 0.033 to 0.067 s. Both come from the same file, so a
  // difference can only be the label drawn on them.
  Run("frame a.mov 0.04 second.ppm");
  EXPECT_NE(Read("first.ppm"), Read("second.ppm"));
  // At 25 pictures a second the frames of a label go from 0 to 24. With the semicolon, frames 00
  // and 01 are skipped at the start of each minute that is no multiple of ten.
  for (const char* arguments : {"movie a.mov 0.ppm --timecode 10:00:00:25",
                                "movie a.mov 0.ppm --fps 29.97 --timecode 00:01:00;00"})
    EXPECT_NE(Run(arguments).output.find("there is no such label"), std::string::npos) << arguments;
  // A minute of 60 is wrong at every rate, so it is refused with the arguments, as wrong usage.
  EXPECT_EQ(Run("movie a.mov 0.ppm --timecode 10:60:00:00").code, 2);
}

TEST_F(MovieCommand, KeepsFrameRatesExact) {
  // Scale divided by duration gives back the rate without rounding: 602 / 86 is 7 and 600 / 1200
  // is 0.5. Scales below 600 are multiplied up, while 2997 is large enough as it is.
  for (const auto& [rate, scale, duration] :
       {std::tuple("30", 600u, 20u), {"29.97", 2997, 100}, {"0.5", 600, 1200}, {"7", 602, 86}}) {
    ASSERT_EQ(Run(std::string("movie a.mov 0.ppm --fps ") + rate).code, 0) << rate;
    const file_walk::Track track = file_walk::Walk(folder_ / "a.mov").tracks[0];
    EXPECT_EQ(std::pair(track.timeScale, track.samples[0].duration), std::pair(scale, duration));
  }
}

TEST_F(MovieCommand, TakesEveryLinearPcmThatSoxWrites) {
  for (const auto& [format, told] : {
           // The sound lasts 0.01 s, which makes 80, 480 and 960 samples at these rates. Depth and
           // kind of number decide the format told.
           std::pair("-r 8000 -c 1 -b 8", "'raw ', 8000 Hz, 1 channel, 80 samples"),
           {"-r 48000 -c 2 -b 24", "'in24', 48000 Hz, 2 channels, 480 samples"},
           {"-r 96000 -c 6 -b 32 -e float", "'lpcm', 96000 Hz, 6 channels, 960 samples"},
       }) {
    // Through a pipe, sox cannot write how long the sound is.
    RunCommand("cd " + Quote(folder_.Path()) + " && sox -V1 -n " + format +
               " -t wav - synth 0.01 sine 440 | cat > b.wav && sox -V1 b.wav b.raw");
    const std::string output = Run("movie b.mov --sound b.wav").output;
    ASSERT_NE(output.find(told), std::string::npos) << output;
    // Here b.raw is what sox itself reads from the same file, so the track must hold the sound
    // byte for byte, without the header.
    const file_walk::File file = file_walk::Walk(folder_ / "b.mov");
    EXPECT_EQ(file.Bytes(file.tracks[0]), Read("b.raw")) << format;
  }
}

TEST_F(MovieCommand, TellsSoundOfARecorderThatLostItsPowerFromNone) {
  // The file has 62 bytes, so a finished one states 54, which leaves out the first 8. A 0 was
  // never filled in, and 46 counts the header alone; in both cases the rest is taken as sound.
  for (const auto& [fileBytes, samples] :
       {std::pair(0, "2 samples"), {46, "2 samples"}, {54, "0 samples"}}) {
    // These 8 bytes can be read in two ways, as two frames of sound or as the start of another
    // chunk after an empty one.
    std::string wave = kWaveHeader + "LISTabcd";
    StoreLittle(reinterpret_cast<u8*>(&wave[4]), fileBytes);
    StoreLittle(reinterpret_cast<u8*>(&wave[50]), 0);
    Write("b.wav", wave);
    const std::string output = Run("movie b.mov --sound b.wav").output;
    EXPECT_NE(output.find(samples), std::string::npos) << fileBytes << ": " << output;
  }
}

// Opening a pipe to write waits until somebody reads it, so the commands must refuse before they
// try, also when a link leads there.
TEST_F(MovieCommand, APipeIsNoPlaceForAMovie) {
  ASSERT_EQ(Run("movie a.mov 0.ppm").code, 0);
  RunCommand("mkfifo " + Quote(folder_ / "pipe.mov"));
  std::filesystem::create_symlink("pipe.mov", folder_ / "link.mov");
  for (const char* command : {"movie pipe.mov 0.ppm", "export a.mov pipe.mov", "demo link.mov"}) {
    const ProgramResult result = Run(command);
    EXPECT_EQ(result.code, 1) << command;
    EXPECT_NE(result.output.find("it is a pipe or a device\n"), std::string::npos) << result.output;
    // The pipe must still be one: a finished file moved to its name would have replaced it.
    EXPECT_TRUE(is_fifo(folder_ / "pipe.mov")) << command;
  }
  // Reading has its own case: a movie is read with jumps, which a pipe does not allow.
  EXPECT_EQ(RunCommand("cat " + Quote(folder_ / "a.mov") + " | " +
                       Quote(ProgramFolder() / "lumetra") + " info /dev/stdin 2>&1")
                .output,
            "lumetra: /dev/stdin: cannot be opened: it is a pipe or a device\n");
}

TEST_F(MovieCommand, APictureReplacesAnOlderFileOnlyWhenItIsWhole) {
  Write("old", "old");
  ASSERT_EQ(Run("movie a.mov 0.ppm").code, 0);
  const std::string lumetra = Quote(ProgramFolder() / "lumetra");
  for (const char* command : {" frame a.mov 0 old", " convert 0.ppm old"}) {
    // With this limit no file can grow, as on a full disk. Going over it also raises a signal that
    // ends a process by default, so the exit code 1 shows that the program lived on to tell the
    // reason.
    const ProgramResult result =
        RunCommand("cd " + Quote(folder_.Path()) + "; ulimit -f 0; " + lumetra + command + " 2>&1");
    EXPECT_EQ(result.code, 1) << command;
    EXPECT_NE(result.output.find("any on this disk"), std::string::npos) << result.output;
    EXPECT_EQ(Read("old"), (std::vector<u8>{'o', 'l', 'd'})) << command;
  }
  EXPECT_NE(Run("frame a.mov 0 /dev/full").output.find("the disk is full"), std::string::npos);
  // The message goes to the captured output, and only the picture to the full device.
  EXPECT_EQ(RunCommand("cd " + Quote(folder_.Path()) + "; " + lumetra +
                       " frame a.mov 0 /dev/stdout 2>&1 >/dev/full")
                .output,
            "lumetra: /dev/stdout: cannot be written: the disk is full\n");

  // Both runs share one open output, first directly and then through a pipe. The second picture
  // must follow the first, so /dev/stdout may not be emptied or written from its start again.
  RunCommand("cd " + Quote(folder_.Path()) + "; { " + lumetra + " frame a.mov 0 /dev/stdout; " +
             lumetra + " frame a.mov 0 /dev/stdout | cat; } > both.ppm");
  ASSERT_EQ(Run("frame a.mov 0 one.ppm").code, 0);
  std::vector<u8> twice = Read("one.ppm");
  twice.insert(twice.end(), twice.begin(), twice.end());
  EXPECT_EQ(Read("both.ppm"), twice) << "with nothing but pictures";

  std::filesystem::create_symlink("old", folder_ / "link");
  EXPECT_EQ(Run("frame a.mov 0 link").code, 0);
  // The picture went through the link into its target: 11 bytes of header and 45 of pixels.
  EXPECT_EQ(Read("old").size(), 11 + 3u * 5 * 3);
  // A link to a missing file is followed as well, and the file appears under the name it points
  // to.
  std::filesystem::create_symlink("new", folder_ / "link-to-new");
  EXPECT_EQ(Run("frame a.mov 0 link-to-new").code, 0);
  EXPECT_TRUE(is_regular_file(symlink_status(folder_ / "new")));
  std::filesystem::create_symlink("a.mov", folder_ / "link.mov");
  EXPECT_EQ(Run("movie link.mov 0.ppm 1.ppm").code, 0);
  // The movie had one sample before, so two show that the link's target was rewritten.
  EXPECT_NE(Run("info a.mov").output.find("2 samples"), std::string::npos);
}

TEST_F(MovieCommand, AnOlderFileKeepsItsPermissions) {
  using enum std::filesystem::perms;
  ASSERT_EQ(Run("movie a.mov 0.ppm").code, 0);
  for (const auto& [out, command] : {std::pair("out.ppm", "frame a.mov 0 out.ppm"),
                                     {"out.jpg", "convert 0.ppm out.jpg"},
                                     {"OUT.MOV", "movie OUT.MOV 0.ppm"},
                                     {"out.avi", "export a.mov out.avi"}}) {
    const std::filesystem::path file = folder_ / out;
    // The second round takes away the right to write. The old file must then stay, even though a
    // move within the folder could replace it.
    for (const auto permissions : {owner_read | owner_write, owner_read}) {
      Write(out, "old");
      std::filesystem::permissions(file, permissions);
      // Read back rather than assumed, because a system may not keep the bits just as they were
      // set.
      const auto kept = status(file).permissions();
      // Opening to append tries the right to write without changing the content.
      const bool isProtected = !std::ofstream(file, std::ios::app);  // not from root
      const ProgramResult result = Run(command);
      EXPECT_EQ(result.code, isProtected ? 1 : 0) << result.output;
      // Three bytes are the "old" from above, so the file is unchanged exactly when it is
      // protected.
      EXPECT_EQ(Read(out).size() == 3, isProtected) << command;
      EXPECT_EQ(status(file).permissions(), kept) << command;
      // Gives back the right to write, which the next round needs to store "old" again.
      std::filesystem::permissions(file, owner_all);
    }
  }
}

TEST_F(MovieCommand, SaysWhatItCannotDoAndCostsNoFile) {
  Write("a.mov", "old");
  Write("small.ppm", "P6 1 1 255 abc");
  // The header announces 12 bytes of sound and 4 follow, so the failure comes only after the new
  // movie was begun.
  Write("cut.wav", kWaveHeader + "abcd");
  const std::string longName = "info " + std::string(300, 'a');
  // The many slashes make the whole path too long while each name in it stays short, unlike the
  // 300 letters above.
  const std::string longPath = "info " + std::string(1100, '/') + "a.mov";
  const auto fileCount = [this] {
    return std::distance(std::filesystem::directory_iterator(folder_.Path()), {});
  };
  const auto before = fileCount();
  // Code 2 stands for a command that was typed wrongly, code 1 for one that was understood but
  // failed.
  for (const auto& [arguments, code, reason] : {
           std::tuple("movie a.mov", 2, "Usage"),
           {"movie 0.ppm 1.ppm", 2, "0.ppm: does not end in .mov"},
           {"movie a.mov 0.ppm --fps 0", 2, "--fps: needs a number from 0.001 to 1000, not 0"},
           {"movie a.mov 0.ppm -fps 5", 2, "-fps: there is no such option\nUsage"},
           {"movie a.mov --sound a.wav --fps 5", 2, "--fps: means nothing without pictures"},
           {"movie a.mov --sound a.wav --timecode 0:0:0:0", 2, "--timecode: "},
           {"movie a.mov 0.ppm --sound", 2, "--sound: needs one WAVE file\nUsage"},
           {"demo a.avi", 2, "a.avi: does not end in .mov"},
           {"movie a.mov 0.ppm none.ppm", 1, "none.ppm: cannot be opened: no such file or folder"},
           {"movie a.mov 0.ppm small.ppm", 1, "small.ppm: has another size"},
           {"movie a.mov 0.ppm --sound 0.ppm", 1, "0.ppm: is not a WAVE file"},
           {"movie a.mov --sound cut.wav", 1, "cut.wav: is cut short"},
           {"movie none/a.mov 0.ppm", 1, "none/a.mov: cannot be written: no such file or folder"},
           {"movie a.mov --sound ./a.mov", 1, "a.mov: would be overwritten"},
           {"movie a.mov 0.ppm ./a.mov", 1, "a.mov: would be overwritten"},
           {"frame a.mov 0 ./a.mov", 1, "a.mov: would be overwritten"},
           {"info", 2, "Usage"},
           {"info none.mov", 1, "none.mov: cannot be opened: no such file"},
           {longPath.c_str(), 1, "cannot be opened: its path is too long"},
           {"info 0.ppm", 1, "0.ppm: cannot be opened: it is none of .dv .flc .mov .sfil"},
           {"info .", 1, ".: cannot be opened: it is a folder"},
#ifndef _WIN32  // which calls it missing
           {longName.c_str(), 1, "cannot be opened: its name is too long"},
#endif
           {"frame a.mov 0 a.JPG", 2, "a.JPG: does not end in .ppm"},
           {"frame a.mov 0 a.jpeg", 2, "a.jpeg: does not end in .ppm"},
       }) {
    const ProgramResult result = Run(arguments);
    EXPECT_EQ(result.code, code) << arguments;
    EXPECT_NE(result.output.find(reason), std::string::npos) << arguments << ": " << result.output;
  }
  // Some of these commands had begun to write before they failed, yet the old file is untouched.
  EXPECT_EQ(Read("a.mov"), (std::vector<u8>{'o', 'l', 'd'}));
  // An equal count shows that no unfinished file or temporary folder stays behind.
  EXPECT_EQ(fileCount(), before);
}

}  // namespace
