/*
 * Drives the size dialog with queued steps and checks item texts, beeps, the answer and the bytes
 * of the record. ExpectItems, Do and Look only queue their work, so they must come before Ask,
 * which runs the dialog over a picture of the given size.
 */
#include <cstring>

#include "dialogs/dialog_items.h"
#include "dialogs/dialog_testing.h"
#include "host/rectangles.h"
#include "settings/settings_testing.h"

namespace {

using enum SizeSettingsRecord::Unit;

class StdCSizeDialog : public SettingsTest {
 protected:
  ComponentResult Ask(i32 width = 320, i32 height = 240) {
    const Rect frame = RectOfSize(width, height);
    const OwnedHandle source(HostPictureRecordBegin(&frame));
    HostPictureRecordEnd();
    return CallStdCompressionRequestSize(settings_, &record_, source.Get());
  }
  // Compares whole records byte by byte, so a stray change to a unit, a value or the colour shows.
  bool RecordIs(const SizeSettingsRecord& expected) const {
    return std::memcmp(&record_, &expected, sizeof record_) == 0;
  }

  // The sevens stand under units of 0; the first test expects them to be replaced and not carried
  // into the result.
  SizeSettingsRecord record_{{}, {7, 7, 7, 7, 0, 7}, {1, 2, 3}};
};

TEST_F(StdCSizeDialog, TurnsPercentIntoPixelsAndBack) {
  ExpectItems({{3, R"(popup "Original size")"}, {5, R"(field "0" dimmed)"}});
  Do("3=Custom 21=pixels");
  ExpectItems({{20, R"(field "320")"}});
  Do("21=percent");
  ExpectItems({{20, R"(field "100.00")"}});
  // 100 of the source's 240 pixels are 41.67 percent.
  Do("24=pixels 23=100 24=percent");
  ExpectItems({{23, R"(field "41.67")"}});
  // The minus is refused with the one beep counted below. A comma serves as the decimal point: 2,5
  // percent is stored as 0x28000 in 16.16.
  Do("24=pixels 5=-12 39=percent 38=2,5 colour=FF8000 41 41");
  Look([](Dialog dialog) {
    // The inset leaves out the frame that Draw puts round the swatch, so only the fill is read;
    // 0x80 is the green of FF8000.
    const Rect inside = Inset(GetDialogItemRect(dialog, 41), 2, 2);
    EXPECT_EQ(PixelsOf(dialog, &inside)[2], 0x80);
    EXPECT_EQ(StandInTakeBeeps(), 1);
  });
  Do("1");
  EXPECT_EQ(Ask(), 0);
  EXPECT_TRUE(RecordIs({{1, 1, 1, 1, kPixels, kPercent, 1, 1, 1, kPercent},
                        {12, 0, 0, 0, 100 << 16, 100, 0, 0, 0, 0x28000},
                        {0xFFFF, 0x8080, 0}}));
}

TEST_F(StdCSizeDialog, OpensOnThePresetThatARecordIs) {
  constexpr SizeSettingsRecord preset{{1, 1, 1, 1, 1, 1, 1, 1, 1, 1}, {0, 0, 0, 0, 320, 240}, {}};
  record_ = preset;
  ExpectItems({{3, R"(popup "320 x 240")"}, {23, R"(field "240" dimmed)"}, {41, "user dimmed"}});
  Do(R"(3="50 %" Escape)");
  EXPECT_EQ(Ask(), kCancelled);
  EXPECT_TRUE(RecordIs(preset));

  record_.units[0] = kPercent;
  // In 16.16 this is 33.3333 percent. Reading the shown 33.33 back would give 0x21547B, so an
  // untouched field must keep its exact value.
  record_.values[0] = 0x215555;
  const SizeSettingsRecord custom = record_;
  ExpectItems({{3, R"(popup "Custom")"}, {5, R"(field "33.33")"}});
  Do("Tab Return");
  EXPECT_EQ(Ask(), 0);
  EXPECT_TRUE(RecordIs(custom));
}

TEST_F(StdCSizeDialog, TakesAnEmptySourceFor640By480) {
  Do("3=Custom 21=pixels 24=pixels");
  ExpectItems({{20, R"(field "640")"}, {23, R"(field "480")"}});
  // A width of 0 makes the whole frame empty, so the height of 240 is not used either.
  EXPECT_EQ(Ask(0, 240), kCancelled);
}

TEST_F(StdCSizeDialog, SurvivesEachAllocationFailing) {
  FailEachAllocation([&] {
    // Input left over from a round that failed early must not reach the next one.
    DropInput();
    StandInPostHit(kOkItem);
    return static_cast<Status>(CallStdCompressionRequestSize(settings_, &record_, nullptr));
  });
}

}  // namespace
