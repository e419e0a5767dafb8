#include "dialogs/dialog_items.h"

#include "dialogs/dialog_testing.h"
#include "dialogs/every_item_testing.h"
#include "dialogs/modal_dialog.h"
#include "dialogs/number_fields.h"
#include "host/rectangles.h"
#include "host/text.h"

namespace {

using namespace every_item;

class DialogItems : public HostTest {
 protected:
  void SetUp() override {
    HostTest::SetUp();
    dialog_ = modal_.emplace(0, kDialog).Get();
  }
  void TearDown() override {
    modal_.reset();
    HostTest::TearDown();
  }

  TestResources resources_{kResources};
  std::optional<ModalDialog> modal_;
  Dialog dialog_ = nullptr;
};

TEST_F(DialogItems, HidingTakesAControlAlongAndOnlyOnceAlsoFromTheLeftEdge) {
  for (const i16 item : {kCheck, kLabel})
    for (const i32 left : {0, 26}) {
      const Rect rect = RectAt(left, 96, 140, 18);
      SetDialogItemRect(dialog_, item, rect);
      for (int i = 0; i < 2; ++i) HideDialogItem(dialog_, item);
      EXPECT_STREQ(StandInDescribeItem(dialog_, item), "hidden");
      for (int i = 0; i < 2; ++i) ShowDialogItem(dialog_, item);
      EXPECT_TRUE(SameRect(GetDialogItemRect(dialog_, item), rect));
      EXPECT_EQ(HostDialogFindItem(dialog_, {100, static_cast<i16>(left)}) + 1, item);
      HideDialogItem(dialog_, item);
    }
}

TEST_F(DialogItems, NamesInAPopupHoldNoMarks) {
  const std::vector<std::string> names{"(Old) Video", kMenuSeparator, "A/B;C"};
  SetPopupEntries(dialog_, kPopup, names);
  EXPECT_EQ(GetPopupEntries(dialog_, kPopup), names);
  EXPECT_TRUE(HostMenuItemIsEnabled(HostControlGetMenu(GetDialogControl(dialog_, kPopup)), 1));
}

TEST_F(DialogItems, TextAndDimmingGoByTheKindOfItem) {
  const std::map<i16, std::string> expected{{kCheck, R"(check "x" off dimmed)"},
                                            {kWidth, R"(field "x" dimmed)"},
                                            {kLabel, R"(text "x")"},
                                            {kPane, "user dimmed"},
                                            {kCount + 1, "missing"}};
  for (const auto& [item, description] : expected) {
    EnableDialogItem(dialog_, item, false);
    SetDialogItemText(dialog_, item, "x");
    EXPECT_EQ(StandInDescribeItem(dialog_, item), description);
    EXPECT_EQ(GetDialogItemText(dialog_, item), item < kPane ? "x" : "");
    EnableDialogItem(dialog_, item, true);
    EXPECT_TRUE(IsDialogItemEnabled(dialog_, item));
  }
}

TEST_F(DialogItems, AWidenedTextFitsExactlyInTheFontThatIsDrawn) {
  for (const i16 size : {12, 9}) {
    HostTextSetSize(size);
    WidenItemToText(dialog_, kLabel);
    ExpectSoundLayout(dialog_);
    WidenItemToText(dialog_, kLabel, -1);
    EXPECT_STREQ(StandInListLayoutFaults(dialog_), "item 5 has no room for \"Size:\"\n");
  }
}

TEST_F(DialogItems, AGroupsFrameLeavesOutItsTitle) {
  const Rect frame = GetDialogItemRect(dialog_, kFrame), title = GetDialogItemRect(dialog_, kTitle);
  const std::vector<u8> all = PixelsOf(dialog_), behindTitle = PixelsOf(dialog_, &title);
  DrawGroupFrame(dialog_, frame, kTitle);
  EXPECT_TRUE(PixelsOf(dialog_) != all);
  EXPECT_TRUE(PixelsOf(dialog_, &title) == behindTitle);
}

TEST_F(DialogItems, NumbersAreHeldToTheirRange) {
  const std::tuple<const char*, i32, i32> cases[] = {{"12,5", 12, 0xC8000},
                                                     {" -0.25", 0, -0x4000},
                                                     {"40000", 40000, INT32_MAX},
                                                     {"1e99", 1, INT32_MAX},
                                                     {"-99999999999", INT32_MIN, INT32_MIN},
                                                     {"", 0, 0}};
  for (const auto& [text, whole, fixed] : cases) {
    SetDialogItemText(dialog_, kWidth, text);
    EXPECT_EQ(GetNumberItem(dialog_, kWidth, NumberForm::kWhole), whole) << text;
    EXPECT_EQ(GetNumberItem(dialog_, kWidth, NumberForm::kFixed), fixed) << text;
  }
  SetNumberItem(dialog_, kWidth, 0xC8000, NumberForm::kFixed);
  SetNumberItem(dialog_, kHeight, -7, NumberForm::kWhole);
  EXPECT_EQ(GetDialogItemText(dialog_, kWidth) + GetDialogItemText(dialog_, kHeight), "12.50-7");
}

TEST_F(DialogItems, TheFirstBadCharacterIsSelected) {
  using enum NumberForm;
  using enum Selecting;
  const std::tuple<const char*, NumberForm, Selecting, std::string> cases[] = {
      {" 1 2,5", kFixed, kThatCharacter, ""}, {"", kWhole, kThatCharacter, ""},
      {"12.5", kWhole, kThatCharacter, "."},  {"1.2,3", kFixed, kThatCharacter, ","},
      {"1x.3", kFixed, kFromThereOn, "x.3"},  {"-1", kFixed, kThatCharacter, "-"}};
  for (const auto& [text, form, selecting, selected] : cases) {
    SetDialogItemText(dialog_, kHeight, text);
    ASSERT_EQ(CheckFieldCharacters(dialog_, kHeight, form, selecting), !selected.empty()) << text;
    if (!selected.empty()) {
      EXPECT_EQ(StandInSelectedText(dialog_), selected) << text;
    }
  }
}

}  // namespace
