/*
 * Runs the dialog command in a temporary folder on resource files, components and a movie, and
 * judges it by exit code, text and the picture drawn. The fixture writes one resource file that
 * works and one with a mistake in it. The tests cover the last state of a dialog, dialogs of
 * exporters and compressors, and the refusals.
 */
#include <gtest/gtest.h>

#include <fstream>
#include <iterator>

#include "dialogs/every_item_testing.h"
#include "standin/movies/movie_testing.h"
#include "support/program_testing.h"
#include "support/temporary_folder.h"
#include "tool/ppm.h"

// The command as a person runs it.

namespace {

class DialogCommand : public testing::Test {
 protected:
  DialogCommand() {
    // Dialog 9 is added to the shared resources with a text too long for its box of 9 by 9, for
    // the list of layout faults.
    std::ofstream(folder_ / "own.lmr")
        << every_item::kResources << "dialog 9 50 50 \"\" 1 text 0 0 9 9 \"Long\"\n";
    std::ofstream(folder_ / "bad.lmr") << "\ndialog 9 50 50 \"\" 2 user 0 0 9 9\n";
  }

  ProgramResult Run(const std::string& arguments) {
    return RunLumetra("dialog " + arguments, folder_.Path());
  }
  Picture Drawn() const {
    // A missing or broken picture makes value() throw, which fails the test.
    std::ifstream file(folder_ / "out.ppm", std::ios::binary);
    return ReadPpm(std::vector<u8>(std::istreambuf_iterator<char>(file), {})).value();
  }

  const TemporaryFolder folder_;
};

TEST_F(DialogCommand, DrawsAndListsTheLastStateAlsoWhenAStepClosesTheDialog) {
  // Passed on one by one, not as a single line like in Run, because two of the steps contain a
  // blank.
  std::vector<std::string> arguments{"dialog", "own.lmr", "500", "out.ppm", "4=50 %",
                                     "7=a b",  "9",       "10",  "11"};
  const auto [code, items] = RunProgram(ProgramFolder() / "lumetra", arguments, folder_.Path());
  ASSERT_EQ(code, 0) << items;
  for (const char* line : {"4 popup \" 50 %\"\n", "7 field \"a b\"\n",
                           "9 check \"Keep the ratio\" on\n", "10 radio \"Mono\" off\n"})
    EXPECT_NE(items.find(line), std::string::npos) << line << items;
  const Picture open = Drawn();
  EXPECT_EQ(open.width, 362);

  // The same steps with a closing one after them must leave the same list and picture, with only
  // the answer added. -128 is the system's code for a cancelled dialog.
  arguments.push_back("Escape");
  EXPECT_EQ(RunProgram(ProgramFolder() / "lumetra", arguments, folder_.Path()).output,
            items + "Closed with the answer -128\n");
  EXPECT_TRUE(Drawn().argb == open.argb);
  EXPECT_NE(Run("own.lmr 9 out.ppm").output.find("item 1 has no room for \"Long\""),
            std::string::npos);
}

TEST_F(DialogCommand, OpensAnExporterOnAMovie) {
  const OwnedMovie movie = NewTestMovie();
  AddPictureTrack(movie.get());
  SaveMovie(movie.get(), folder_ / "clip.mov");
  // The movie has a picture track alone, so the sound box is expected off and dimmed.
  const auto [code, items] = Run("spit MooV out.ppm --with clip.mov 5 4=#10 1");
  ASSERT_EQ(code, 0) << items;
  for (const char* part : {"Size: 1280 x 720", "8 check \"Sound\" off dimmed"})
    EXPECT_NE(items.find(part), std::string::npos) << part << items;
  EXPECT_NE(Run("spit FLI out.ppm 2").output.find("the answer -128"), std::string::npos);
}

TEST_F(DialogCommand, OpensTheDialogOfEveryCompressorThatHasOne) {
  for (const char* compressor : {"imco dvcp", "imco avr", "imco dmb1", "scom in24"})
    EXPECT_EQ(Run(std::string(compressor) + " out.ppm").code, 0) << compressor;
}

TEST_F(DialogCommand, SaysWhatItCannotDo) {
  // Code 2 is for what the arguments show by themselves, such as a step that cannot be read. Code
  // 1 is for what shows up later: 4=Half is a proper step, but the open dialog has no such entry,
  // and after 1 has closed the dialog nothing is there to take 9.
  const std::tuple<const char*, int, const char*> cases[] = {
      {"own.lmr 500", 2, "Usage"},
      {"own.lmr 500 out.ppm Tabs", 2, "Tabs: this is no step"},
      {"own.lmr 500 out.ppm 4=Half", 1, "4=Half: there is no such entry"},
      {"own.lmr 500 out.ppm 1 9", 1, "9: no dialog was open to take it"},
      {"own.lmr 499 out.ppm", 1, "499: no dialog appeared: a resource is missing"},
      {"bad.lmr 9 out.ppm", 1, "bad.lmr:2: the next item must have the number 1"},
      {"own.lmr 500 ./own.lmr", 1, "own.lmr: would be overwritten"},
      {"scdi imag own.lmr --with own.lmr", 1, "own.lmr: would be overwritten"},
      {"imco none out.ppm", 1, "none: cannot be opened: a component that this needs is missing"},
      {"imco rpza out.ppm", 1, "rpza: has no dialog"},
      {"scom ima4 out.ppm", 1, "ima4: has no dialog"},
      {"spit embd out.ppm", 1, "embd: no dialog appeared: it needs a movie"},
      {"imco SVQ3 out.mov", 2, "out.mov: does not end in .ppm"},
      {"imco SVQ3 out.ppm --with own.lmr", 1, "--with: means nothing"},
      {"scom in24 out.ppm --with own.lmr", 1, "--with: means nothing"},
      {"scdi none out.ppm", 1, "no such dialog; there are "},
      {"scdi imag out.ppm --with own.lmr", 1, "own.lmr: is not a whole PPM picture"},
  };
  for (const auto& [arguments, expected, reason] : cases) {
    const auto [code, text] = Run(arguments);
    EXPECT_EQ(code, expected) << arguments;
    EXPECT_NE(text.find(reason), std::string::npos) << arguments << ": " << text;
  }
  // The picture is written only after all checks have passed, so none of the cases may leave one.
  EXPECT_FALSE(exists(folder_ / "out.ppm"));
}

}  // namespace
