/*
 * Gives dialog tests a fixture whose settings start out complete for a sequence, with helpers that
 * change what is offered, run the dialog and look at it. Steps are handed to Do before Ask makes
 * the call that they are meant for, an order that Accept keeps.
 */
#pragma once

#include "dialogs/dialog_items.h"
#include "dialogs/dialog_testing.h"
#include "settings/dialog_compressors_testing.h"
#include "settings/record_chain.h"
#include "settings/settings_testing.h"

using settings::DratRecord;
using settings::HardRecord;
using settings::SptlRecord;
using settings::TprlRecord;

// Begins with settings for a sequence of the compressor "Able", which allows all of them.
class StdCDialogTest : public SettingsTest {
 protected:
  void SetUp() override {
    dialog_compressors::Register();
    SettingsTest::SetUp();
    Set('sptl', SptlRecord{'able', 0, 24, 512});
    // Rates of frames are 16.16, so this is 12 frames a second.
    Set('tprl', TprlRecord{400, 12 << 16, 24});
    Set('drat', DratRecord{102400, 83, 256, 256});
  }

  ComponentResult Ask() { return CallStdCompressionRequestSequenceSettings(settings_); }
  // Puts item 1 after the given steps, and expects the call to return 0.
  void Accept(const std::string& steps = "") {
    Do(steps + " 1");
    EXPECT_EQ(Ask(), 0) << steps;
  }
  template <class... Types>
  void Allow(Types... types) {
    const FourCC list[] = {static_cast<FourCC>(types)...};
    SetBytes('ctyl', settings::BytesOfValue(list));
  }

  static void ExpectBeeps(i32 count) {
    Look([count](Dialog) { EXPECT_EQ(StandInTakeBeeps(), count); });
  }
  static void ExpectFocus(i16 item, std::string selected) {
    Look([=](Dialog dialog) {
      EXPECT_EQ(HostDialogFocusItem(dialog), item);
      EXPECT_EQ(StandInSelectedText(dialog), selected);
    });
  }
};
