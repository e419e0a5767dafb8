/*
 * Makes choices in the settings dialogs, exports a test movie and asks exiftool what the file
 * says. The choices stay with the exporter, so Choose has to run before Told.
 */
#include "dialogs/dialog_testing.h"
#include "export/export_testing.h"
#include "host/settings_calls.h"
#include "support/program_testing.h"

// What a user chooses in the dialogs for video and sound, as another program finds it in the file.

namespace {

class ChosenSettings : public ExportTest {
 protected:
  using ExportTest::ExportTest;

  // The steps are queued first, since the request runs the dialog and returns when it has closed.
  void Choose(FourCC kind, const std::string& steps) {
    ChangeSettings(kind, [&](Instance settings) {
      Do(steps);
      EXPECT_EQ(kind == 'vide' ? CallStdCompressionRequestSequenceSettings(settings)
                               : CallStdCompressionRequestImageSettings(settings),
                kSuccess);
    });
  }

  // With -s3 exiftool prints bare values, one to a line, and with -n as plain numbers, which is
  // why mu-law is told as 7 further down.
  std::string Told(const std::string& tags) {
    const OwnedMovie movie = NewTestMovie();
    AddPictureTrack(movie.get(), {.count = 10});
    AddSoundTrack(movie.get(), TestTone(17640));
    EXPECT_EQ(Export(movie.get()), kSuccess);
    return RunCommand("exiftool -n -s3 " + tags + " " + Quote(file_)).output;
  }
};

TEST_F(ChosenSettings, ReachAMovie) {
  Choose('vide', "9=JPEG 11=Custom 12=12.5 1");
  EXPECT_EQ(Told("-CompressorID -VideoFrameRate"), "jpeg\n12.5\n");
  Choose('vide', R"(9="DV - PAL" 1)");
  EXPECT_EQ(Told("-CompressorID -SourceImageWidth -SourceImageHeight"), "dvcp\n720\n576\n");
}

class ChosenAviSettings : public ChosenSettings {
 protected:
  ChosenAviSettings() : ChosenSettings('VfW ') {}
};

TEST_F(ChosenAviSettings, ReachTheSoundOfAnAviFile) {
  Choose('soun', R"(13="mu-law 2-to-1" 3=22.05 6 1)");
  EXPECT_EQ(Told("-Encoding -NumChannels -SampleRate"), "7\n1\n22050\n");
}

}  // namespace
