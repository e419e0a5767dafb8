/*
 * Runs the AVI export dialog from scripted input and checks the items shown, the settings stored
 * and the file exported with them.
 */
#include "dialogs/dialog_items.h"
#include "export/export_dialog_testing.h"
#include "support/program_testing.h"

namespace {

class AviDialog : public ExportDialogTest {
 protected:
  AviDialog() : ExportDialogTest('VfW ') {}

  // An exact count also catches an entry that is listed twice.
  static void ExpectOffer(i16 popup, const char* offered, const char* withheld) {
    Look([=](Dialog dialog) {
      EXPECT_EQ(std::ranges::count(GetPopupEntries(dialog, popup), offered), 1) << offered;
      EXPECT_EQ(std::ranges::count(GetPopupEntries(dialog, popup), withheld), 0) << withheld;
    });
  }
};

TEST_F(AviDialog, OffersTheCodecsOfAviAndTheChoicesReachTheFile) {
  Do("5");
  ExpectOffer(5, "Vector Quantisation", "JPEG");
  // The first 5 was the main dialog's video button. Here 5 is the popup in the dialog it opened, 1
  // confirms that one, and 6 is the main dialog's sound button.
  Do(R"("5=DV - PAL" 1 6)");
  ExpectOffer(13, "mu-law 2-to-1", "32-bit Integer");
  Do(R"(13="mu-law 2-to-1" 3=8 1)");
  ExpectItems(
      {{8, R"(user "Format: mu-law 2-to-1|Sample rate: 8 kHz|Sample size: 16 bits|Channels: 1")"}});
  Confirm();
  ASSERT_EQ(Export(movie_.get(), nullptr, 0, 48), kSuccess);
  EXPECT_EQ(RunCommand("exiftool -n -s3 -VideoCodec -Encoding -SampleRate " + Quote(file_)).output,
            "dvsd\n7\n8000\n");
}

TEST_F(AviDialog, AKindThatTheMovieLacksIsDimmedAndStaysAsItWas) {
  Do("Command-v Command-s");
  ExpectItems({{1, R"(button "OK" dimmed)"},
               {3, R"(check "Video" off dimmed)"},
               {6, R"(button "Settings..." dimmed)"}});
  // 4 switches Sound back on so that OK can be hit. Video was shown as off, yet its stored switch
  // must still be on.
  ASSERT_EQ(RunDialog("4 1", sound_), kSuccess);
  EXPECT_TRUE(StoredAtom({'envi'}));
  EXPECT_TRUE(StoredAtom({'enso'}));

  Confirm("4");
  ASSERT_EQ(RunDialog("1", pictures_), kSuccess);
  EXPECT_FALSE(StoredAtom({'enso'})) << "switched off for a movie that has it";
}

TEST_F(AviDialog, ATrackBringsItsMovieAlong) {
  // Leaves the fixture without a movie to pass, but keeps the movie alive for its track.
  const OwnedMovie itsMovie = std::move(movie_);
  ExpectItems({{3, R"(check "Video" off dimmed)"}, {4, R"(check "Sound" on)"}});
  EXPECT_EQ(RunDialog("1", sound_), kSuccess);
}

}  // namespace
