/*
 * Runs the settings dialogs of the sound exporters with scripted answers. It checks what they show
 * at first, what a confirmed or cancelled choice does to the exported file, and which dialog comes
 * once 'hrau' is on.
 */
#include "dialogs/dialog_items.h"
#include "export/export_dialog_testing.h"
#include "support/program_testing.h"

namespace {

class SoundFileDialog : public ExportDialogTest {
 protected:
  // Verbosity 1 keeps warnings out, so that the output is just the value and its newline.
  std::string Told(const std::string& option) {
    return RunCommand("soxi -V1 " + option + " " + Quote(file_)).output;
  }
};

TEST_F(SoundFileDialog, BeginsWithTheMoviesSoundAndOffersWhatTheFileCanCarry) {
  const std::tuple<FourCC, const char*, std::size_t> cases[] = {
      {'WAVE', R"(popup "Uncompressed")", 1},
      {'ULAW', R"(popup "mu-law 2-to-1")", 6},
      {'sfil', R"(popup "Uncompressed")", 7}};
  for (const FourCC type : {'spit', 'spt1'})
    for (const auto& [fileType, format, entries] : cases) {
      exporter_.Reset(HostComponentOpenDefault(type, fileType));
      ExpectItems({{3, R"(field "16.000")"}, {7, R"(radio "Stereo" on)"}, {13, format}});
      // Counts the entries while the dialog is open; item 2 then cancels it.
      Look([count = entries](Dialog dialog) {
        EXPECT_EQ(GetPopupEntries(dialog, 13).size(), count);
      });
      EXPECT_EQ(RunDialog("2"), kCancelled);
    }
}

TEST_F(SoundFileDialog, TheChoicesReachTheFileAlsoWhenTheyAreMadeWithoutAMovie) {
  for (const FourCC type : {'spit', 'spt1'})
    for (const auto& [fileType, steps, encoding] :
         {std::tuple('WAVE', "4", "Unsigned Integer PCM\n"),
          {'AIFF', "5", "Signed Integer PCM\n"},
          {'ULAW', R"("13=A-law 2-to-1")", "A-law\n"}}) {
      exporter_.Reset(HostComponentOpenDefault(type, fileType));
      // Leaves movie_ null while the dialog runs; the movie returns for the export.
      OwnedMovie later = std::move(movie_);
      // Item 3 takes kilohertz, so 11.025 becomes the 11025 that soxi reports, and item 6 makes
      // the sound mono.
      Confirm(std::string("3=11.025 6 ") + steps);
      movie_ = std::move(later);
      std::filesystem::remove(file_);
      ASSERT_EQ(Export(movie_.get()), kSuccess);
      EXPECT_EQ(Told("-r") + Told("-c") + Told("-e"), std::string("11025\n1\n") + encoding);
    }
}

// The dialog of the audio settings exists on Windows alone.
TEST_F(SoundFileDialog, WithAudioSettingsItIsTheirs) {
  exporter_.Reset(HostComponentOpenDefault('spit', 'WAVE'));
  SwitchOn('hrau');
#ifdef _WIN32
  ASSERT_EQ(RunDialog("1006=22.05 Return"), kSuccess);
  // The cancelled 8 must not replace the 22.05 confirmed before it.
  EXPECT_EQ(RunDialog("1006=8 Escape"), kCancelled);
  const u32 rate = 22050;
#else
  EXPECT_LT(RunDialog(""), 0);
  const u32 rate = 16000;
#endif
  ASSERT_EQ(Export(movie_.get()), kSuccess);
  // A WAVE file with the usual layout has its sample rate in the four bytes from offset 24.
  EXPECT_EQ(LoadLittle<u32>(&FileBytes().at(24)), rate);
}

}  // namespace
