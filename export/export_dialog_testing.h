#pragma once

#include "dialogs/dialog_testing.h"
#include "export/export_testing.h"

// Steps that use every item of the dialog of such an exporter, and confirm those that open over it.
inline std::string StepsThroughExportDialog(FourCC subtype) {
  switch (subtype) {
    case 'MooV':
      return R"(3 "9=Motion JPEG A" 1 4 5 4=Custom 5=64 6=48 7 8=Crop 9 1 6 3=8 1 11 15=#2 14 7 7 8)";
    case 'VfW ':
      return R"(5 "5=DV - PAL" 1 6 3=8 1 3 3 4)";
    case 'FLI ':
      return "4 5 6 11=25 10=3";
    case 'grex':
      return "4=JPEG 5 4=100 1 8=25 7=3 9";
    case 'dvc!':
      return "5 4 5 7 8=#2 10=DVCPRO 12=#2 13=#2 15 14=Crop";
    case 'embd':
      return "4=a 6=b 8=c 10=1 14=7 15=#3 16=#3 17 18 19 20 21 25=d 29=e 32";
    default:
      return "13=Uncompressed 8=#5 3=8 5 4 7 6";
  }
}

// Tests of an exporter's dialog, with a small movie that has pictures and sound.
class ExportDialogTest : public ExportTest {
 protected:
  using Bytes = std::vector<u8>;

  using ExportTest::ExportTest;
  void SetUp() override {
    ExportTest::SetUp();
    movie_ = NewTestMovie();
    pictures_ = AddPictureTrack(movie_.get(), {.count = 10});
    sound_ = AddSoundTrack(movie_.get(), TestTone(6400, 2, 16000), 2, 16000);
  }
  void TearDown() override {
    exporter_.Reset();
    movie_.reset();
    ExportTest::TearDown();
  }

  // Runs it with what was posted, and then with these steps. kCancelled stands for `cancelled`.
  ComponentResult RunDialog(const std::string& steps, Track track = nullptr) {
    Do(steps);
    Bool8 cancelled = 7;
    const ComponentResult result =
        CallMovieExporterDoUserDialog(Exporter(), movie_.get(), track, 0, 0, &cancelled);
    EXPECT_NE(result, kCancelled);
    EXPECT_TRUE(cancelled == 0 || (cancelled == 1 && result == kSuccess));
    return cancelled ? kCancelled : result;
  }
  void Confirm(const std::string& steps = "") { ASSERT_EQ(RunDialog(steps + " 1"), kSuccess); }

  // The dialog has beeped once since the last time, and has this selected.
  static void ExpectRefusal(const std::string& selected) {
    Look([selected](Dialog dialog) {
      EXPECT_EQ(StandInTakeBeeps(), 1) << selected;
      EXPECT_EQ(StandInSelectedText(dialog), selected);
    });
  }

  OwnedMovie movie_;
  Track pictures_ = nullptr, sound_ = nullptr;
};
