#pragma once

#include "dialogs/dialog_testing.h"
#include "export/export_testing.h"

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
