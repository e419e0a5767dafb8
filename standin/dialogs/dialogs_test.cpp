/*
 * Runs a modal dialog on posted steps and compares the hits, the described items and the pixels
 * with what is expected. A test queues steps with Do or posts events, then calls NextHit until a
 * Cancel comes, while its filter_ may watch or swallow each event on the way. Drawing is checked
 * by comparing copies of the pixels, and a run with no steps of its own serves to get pending
 * updates drawn first.
 */
#include "dialogs/dialog_items.h"
#include "dialogs/dialog_testing.h"
#include "dialogs/every_item_testing.h"
#include "dialogs/modal_dialog.h"
#include "host/rectangles.h"
#include "host/runtime_services.h"
#include "host/text.h"
#include "host/windows.h"

// Dialogs through the host's routines, used as people do.

namespace {

using namespace every_item;
using Hits = std::vector<i16>;

// The dialog carries the running test as its record, which is how the static callbacks find
// filter_ and draw_ without capturing anything.
class Dialogs : public HostTest {
 protected:
  void SetUp() override {
    HostTest::SetUp();
    dialog_ = modal_.emplace(0, kDialog, this).Get();
    ASSERT_TRUE(dialog_);
  }
  // Undoes SetUp in reverse, so the dialog is closed while the host below it is still set up.
  void TearDown() override {
    modal_.reset();
    HostTest::TearDown();
  }

  static Dialogs& Of(Dialog dialog) { return *static_cast<Dialogs*>(HostDialogRecord(dialog)); }
  static Bool8 Filter(Dialog dialog, Event* event, i16* item) {
    return Of(dialog).filter_ && Of(dialog).filter_(*event, *item);
  }

  // All hits before the Cancel with which input ends.
  Hits Run() {
    Hits hits;
    // A Cancel that was itself posted as a step ends the loop too, and whatever was queued behind
    // it is left for the next call.
    for (i16 item; (item = modal_->NextHit(Filter)) != kCancelItem;) hits.push_back(item);
    return hits;
  }
  // For a second run, which would otherwise end with an OK.
  Hits RunSteps(const std::string& steps) {
    // Item 2 is Cancel, so this click ends Run before the input runs out.
    Do(steps + " 2");
    return Run();
  }

  void Post(Event::Kind kind, i16 h, i16 v) {
    const Event event{kind, 0, 0, {v, h}, 0, nullptr};
    StandInPostEvent(&event);
  }
  std::string Described(i16 item) const { return StandInDescribeItem(dialog_, item); }
  std::vector<u8> PixelsOfItem(i16 item) const {
    const Rect rect = GetDialogItemRect(dialog_, item);
    return PixelsOf(dialog_, &rect);
  }
  void DrawPaneWith(std::function<void()> draw) {
    draw_ = std::move(draw);
    // The procedure captures nothing, so the drawing is kept in draw_ and fetched through the
    // dialog.
    SetDialogItemProc(dialog_, kPane, [](Dialog dialog, i16) { Of(dialog).draw_(); });
  }

  TestResources resources_{kResources};
  std::optional<ModalDialog> modal_;
  Dialog dialog_ = nullptr;
  std::function<bool(const Event&, i16& item)> filter_;
  std::function<void()> draw_;
};

TEST_F(Dialogs, AHitChangesPopupsSlidersAndFieldsButNoBoxes) {
  // The step 7=ab makes three hits, one for taking the focus and one for each character. Return
  // counts as a hit on the OK button.
  EXPECT_EQ(RunSteps(R"(4="50 %" 8=768 9 11 7=ab 14 Return)"),
            (Hits{kPopup, kSlider, kCheck, kStereo, kHeight, kHeight, kHeight, kPane, kOkItem}));
  // Items 9 and 11 were hit but still read off, because turning them on is left to the caller.
  EXPECT_STREQ(StandInListItems(dialog_), R"(1 button "OK"
2 button "Cancel"
3 box "Picture"
4 popup " 50 %"
5 text "Size:"
6 field "640"
7 field "ab"
8 slider 768
9 check "Keep the ratio" off
10 radio "Mono" off
11 radio "Stereo" off
12 user
13 text "Sound"
14 user
)");
}

TEST_F(Dialogs, WithoutInputCancelAndOkComeInTurnAfterOneIdleEvent) {
  std::vector<u16> kinds;
  filter_ = [&](const Event& event, i16&) { return kinds.push_back(event.kind), false; };
  for (const i16 expected : {kCancelItem, kOkItem, kCancelItem})
    EXPECT_EQ(modal_->NextHit(Filter), expected);
  // The activate and the update come once, within the first call. Each of the three calls then
  // sees a single idle event, of kind 0, before it gives up.
  EXPECT_EQ(kinds, (std::vector<u16>{Event::kActivate, Event::kUpdate, 0, 0, 0}));
}

TEST_F(Dialogs, TypingReplacesTheSelectionAndTabMovesOnUnlessTheFilterTakesIt) {
  // The letters xy replace the first field's selected text, Tab leads to the second field for z,
  // and Command-q types nothing. The last Tab wraps round to the first field and selects its text.
  RunSteps("type=xy Tab z Command-q Tab");
  EXPECT_EQ(Described(kWidth), R"(field "xy")");
  EXPECT_EQ(Described(kHeight), R"(field "z")");
  EXPECT_STREQ(StandInSelectedText(dialog_), "xy");

  EnableDialogItem(dialog_, kHeight, false);
  // With kHeight disabled, kWidth is the one usable field, so going back ends where it began.
  RunSteps("Shift-Tab");
  EXPECT_EQ(HostDialogFocusItem(dialog_), kWidth);
  EnableDialogItem(dialog_, kHeight, true);
  filter_ = [](const Event& event, i16&) {
    return IsKeyPress(event) && CharacterOf(event) == kKeyTab;
  };
  RunSteps("Tab 6=");
  // Had the filter let Tab through, the letter would have landed in kHeight.
  RunSteps("Tab a");
  EXPECT_EQ(Described(kWidth), R"(field "a")");
}

TEST_F(Dialogs, WhatIsDimmedOrSwallowedIsNotHit) {
  // The braces in i16{kCheck} give the list's elements one type, which the loop needs to deduce
  // it.
  for (const i16 item : {kOkItem, i16{kCheck}}) EnableDialogItem(dialog_, item, false);
  filter_ = [](const Event& event, i16&) {
    // The slider lies above 90, so its click is swallowed and its value stays 0, while the click
    // on kMono passes.
    return event.kind == Event::kMouseDown && event.where.v < 90;
  };
  Do("Return Enter");
  for (const i16 item : {i16{kCheck}, kOkItem, i16{kMono}}) StandInPostHit(item);
  StandInPostHit(kSlider, 500);
  Post(Event::kMouseDown, 300, 110);  // nothing but the box
  // Command-. acts as Cancel and ends Run, so the click on 11 is still there for the NextHit at
  // the end.
  Do("Command-. 11");
  EXPECT_EQ(Run(), Hits{kMono});
  EXPECT_EQ(Described(kSlider), "slider 0");
  EXPECT_EQ(modal_->NextHit(), kStereo);
}

TEST_F(Dialogs, AFilterThatTracksAControlGivesItThePostedValue) {
  // Away from the origin, global and local places differ, so a filter that forgot to convert would
  // miss the slider.
  HostWindowMove(dialog_, 300, 200, 0);
  filter_ = [&](const Event& event, i16& item) {
    Point local = event.where;
    HostPointToLocal(&local);
    // HostDialogFindItem counts from 0 but items count from 1, hence the + 1.
    if (event.kind != Event::kMouseDown || HostDialogFindItem(dialog_, local) + 1 != kSlider)
      return false;
    // The posted value is not in the control yet; tracking it below is what sets it to 333.
    EXPECT_EQ(Described(kSlider), "slider 0");
    // The dialog has no item 99, so that hit can only come from the filter.
    item = HostControlTrack(HostControlAt(dialog_, local), local, nullptr) ? 99 : 0;
    return true;
  };
  StandInPostHit(kSlider, 333);
  EXPECT_EQ(Run(), Hits{99});
  EXPECT_EQ(Described(kSlider), "slider 333");
}

TEST_F(Dialogs, AnEntryIsLookedUpAfterTheFilterHasRebuiltTheMenu) {
  filter_ = [&](const Event& event, i16&) {
    if (event.kind == Event::kMouseDown) SetPopupEntries(dialog_, kPopup, {"12", "(-", "Custom"});
    return false;
  };
  RunSteps("4=Custom");
  // Custom is the third entry of the rebuilt menu but the fifth of the one from the resource, so a
  // number looked up too early would show here.
  EXPECT_EQ(GetDialogItemValue(dialog_, kPopup), 3);
}

TEST_F(Dialogs, TheMouseMovesASliderAlongItsTrackAndMayLeaveAButton) {
  i16 first, last;
  HostControlSliderTrack(GetDialogControl(dialog_, kSlider), &first, &last);
  ASSERT_EQ(last - first, 100);
  Post(Event::kMouseDown, 300, 70);
  // The release is 25 of 100 pixels along the track, and the slider goes from 0 to 1000, which
  // gives 250. Its height of 150 is off the slider and makes no difference.
  Post(Event::kMouseUp, GetDialogItemRect(dialog_, kSlider).left + first + 25, 150);
  Post(Event::kMouseDown, 300, 245);
  // This press is let go outside the button where it began, so it adds no hit.
  Post(Event::kMouseUp, 300, 200);
  EXPECT_EQ(Run(), Hits{kSlider});
  EXPECT_EQ(Described(kSlider), "slider 250");
}

TEST_F(Dialogs, ADragIsFollowedPlaceByPlaceWithItsKeysHeld) {
  std::vector<int> places;
  filter_ = [&](const Event& event, i16&) {
    if (event.kind != Event::kMouseDown) return false;
    u8 keys[kKeyMapSize];
    HostEventKeyMap(keys);
    // A 4 in byte 7 is bit 2 there, which is key 7 * 8 + 2 = 58 of the map.
    EXPECT_EQ(keys[7], 4);
    // Asking whether the button is held is what moves the input on, so the mouse has to be read
    // after it. The release ends the loop before its place is noted.
    for (Point mouse; HostEventButtonHeld();) {
      HostEventMousePosition(&mouse);
      places.insert(places.end(), {mouse.h - event.where.h, mouse.v - event.where.v});
    }
    return true;
  };
  Do("Option-14=30,-10");
  Run();
  EXPECT_EQ(places, (std::vector{30, -10}));
}

TEST_F(Dialogs, StepsAreATickApartUnlessTheyWait) {
  std::string story;
  const u32 start = HostEventTickCount();
  filter_ = [&](const Event& event, i16&) {
    Event next;
    if (IsKeyPress(event))
      story += CharacterOf(event) + std::to_string(HostEventTickCount() - start) +
               (HostEventPending(MaskOf(Event::kKeyDown), &next) ? "! " : " ");
    return true;
  };
  Do("a b wait=0 c wait=120 d");
  Run();
  // Steps are one tick apart by default, so a comes at 1 and b at 2. After wait=0 the c is there
  // at once, still at 2, and seen while b is handled; wait=120 puts d at 2 + 120 = 122.
  EXPECT_EQ(story, "a1 b2! c2 d122 ");
}

TEST_F(Dialogs, ALoopOfItsOwnFetchesTheSameSteps) {
  HostWindowShow(dialog_);
  Do("wait=3 Control-x");
  Event event;
  int rounds = 0;
  // Each round of idling passes one tick of the pause, so the fourth fetch succeeds. The limit of
  // 9 keeps a failure from looping for ever.
  for (; rounds < 9 && !HostEventFetch(kEveryEvent, &event); ++rounds) HostEventIdle();
  EXPECT_EQ(rounds, 3);
  EXPECT_EQ(CharacterOf(event), 'x');
  EXPECT_EQ(event.modifiers, Event::kControl);
}

TEST_F(Dialogs, AKeyIsHeldBeforeAnyEventIsTaken) {
  Do("Control");
  u8 keys[kKeyMapSize];
  HostEventKeyMap(keys);
  // An 8 in byte 7 is bit 3, key 7 * 8 + 3 = 59, and it is down although nothing has been fetched.
  EXPECT_EQ(keys[7], 8);
  Run();
}

TEST_F(Dialogs, AStepThatCannotBeDoneEndsAllInputWithItsReason) {
  EnableDialogItem(dialog_, kCheck, false);
  HideDialogItem(dialog_, kMono);
  filter_ = [](const Event& event, i16&) {
    // Swallowing the clicks at this place keeps the field from taking the focus, which the last
    // case needs.
    return event.kind == Event::kMouseDown && event.where.h == 176;
  };
  const std::pair<std::string, std::string> cases[] = {
      {"9", "the item is dimmed"},
      {"10", "the item is hidden"},
      {"3", "a box cannot be clicked"},
      {"15", "there is no such item"},
      {"11=1", "the item takes no value"},
      {"8=1001", "the slider goes from 0 to 1000"},
      {"4=25", R"(there is no such entry; there are "100 %", " 50 %", "Custom")"},
      {"4=Scale", "the entry cannot be chosen"},
      {"4=#4", "the entry cannot be chosen"},
      {"7=1", "the field does not take the focus"},
  };
  for (const auto& [step, reason] : cases) {
    // The click on 11 behind the failing step must not be carried out.
    Do(step + " 11");
    // Both Cancel and OK are right here, as they come in turn once input has ended; a hit on 11
    // would be greater.
    EXPECT_LE(modal_->NextHit(Filter), kCancelItem) << step;
    CString text;
    // The failure counts as one and the click on 11 that nobody took as another.
    EXPECT_GT(StandInEndInput(&text), 1);
    EXPECT_EQ(text, step + ": " + reason);
  }
}

TEST_F(Dialogs, AnInnerDialogGetsTheEventsAndTheOuterOneGoesOnAsItWas) {
  // The outer dialog takes the steps up to 9, the inner one those up to 1, and the outer one the
  // rest.
  Do("7=1 9  3=inner 4=Custom 1  type=2 4=#2");
  while (modal_->NextHit() != kCheck) {
  }
  {
    ModalDialog inner(0, kSecondDialog);
    SetPopupEntries(inner.Get(), 4, {"Other", "Custom"});
    while (inner.NextHit() != kOkItem) EXPECT_EQ(HostWindowFront(), inner.Get());
    EXPECT_EQ(GetDialogItemText(inner.Get(), 3), "inner");
  }
  EXPECT_EQ(HostPortGetCurrent(), dialog_);
  EXPECT_EQ(Run(), (Hits{kHeight, kPopup}));
  // The 2 is added behind the 1 typed before the inner dialog opened, so the field kept its
  // insertion point.
  EXPECT_EQ(Described(kHeight), R"(field "12")");
  EXPECT_EQ(Described(kPopup), R"(popup "100 %")");
}

TEST_F(Dialogs, APopupTakesTheGivenMenuThenTheListedOneThenItsOwn) {
  const Control popup = GetDialogControl(dialog_, kPopup);
  const Menu own = HostControlGetMenu(popup), listed = HostMenuGet(kMenu),
             given = HostMenuGet(kMenu);
  HostMenuInsert(listed, -1);
  EXPECT_EQ(HostControlGetMenu(popup), listed);
  // Once the listed menu is gone the popup is back to its own, which was merely hidden by it.
  HostMenuRelease(listed);
  EXPECT_EQ(HostControlGetMenu(popup), own);

  HostControlSetMenu(popup, given, kMenu);
  // The strings start with their length, here 3 and below octal 40, which is 32 characters.
  HostMenuInsertItem(given, reinterpret_cast<PString>("\3Top"), 0);
  HostMenuDeleteItem(given, 2);
  // The entries behind a deleted one move up, so deleting 2 twice removes two neighbours.
  HostMenuDeleteItem(given, 2);
  EXPECT_EQ(GetPopupEntries(dialog_, kPopup),
            (std::vector<std::string>{"Top", " 50 %", "(-", "Custom"}));
  EXPECT_EQ(HostControlGetMaximum(popup), 4);
  HostMenuAppend(given, reinterpret_cast<PString>("\40An entry that is much too long.."));
  EXPECT_STREQ(StandInListLayoutFaults(dialog_),
               "item 4 has no room for \"An entry that is much too long..\"\n");
  HostMenuRelease(given);
  // A menu that was given replaces the popup's own for good, so releasing it leaves none.
  EXPECT_EQ(HostControlGetMenu(popup), nullptr);
}

TEST_F(Dialogs, ItemsAppendedAndRemovedLeaveAllAsItWas) {
  RunSteps("Tab");
  // A copy, since the text that the routine returns is compared with a later call's.
  const std::string items = StandInListItems(dialog_);
  const std::vector<u8> picture = PixelsOf(dialog_);

  const Handle panel = HostResourceGet('DITL', kPanel);
  HostDialogAppendItems(dialog_, panel, 0);
  HostResourceRelease(panel);
  // The appended field and popup are 15 and 16. The popup is hit once, the field once for the
  // focus and once for its x.
  EXPECT_EQ(RunSteps("16=Custom 15=x"), (Hits{kCount + 2, kCount + 1, kCount + 1}));
  EXPECT_TRUE(PixelsOf(dialog_) != picture);
  HostDialogRemoveItems(dialog_, 2);
  RunSteps("");
  EXPECT_EQ(StandInListItems(dialog_), items);
  // The focus had moved to the appended field and returns to where it was when that field was
  // added.
  EXPECT_EQ(HostDialogFocusItem(dialog_), kHeight);
  EXPECT_TRUE(PixelsOf(dialog_) == picture);
}

TEST_F(Dialogs, EachChangeOfAControlShowsAsInAWindowDrawnAnew) {
  SetDialogItemProc(dialog_, kFrame, [](Dialog dialog, i16 item) {
    DrawGroupFrame(dialog, GetDialogItemRect(dialog, item), kTitle);
  });
  const std::function<void()> changes[] = {
      [&] { SetDialogItemValue(dialog_, kCheck, 1); },
      [&] { SetDialogItemValue(dialog_, kMono, 1); },
      [&] { SetDialogItemValue(dialog_, kSlider, 2000); },
      [&] { HostMenuDeleteItem(HostControlGetMenu(GetDialogControl(dialog_, kPopup)), 1); },
      [&] { SetDialogItemText(dialog_, kLabel, "To:"); },
      [&] { HostDialogSelectText(dialog_, kWidth, 1, 2); },
      [&] { EnableDialogItem(dialog_, kHeight, false); },
      [&] { EnableDialogItem(dialog_, kOkItem, false); },
      [&] { MoveDialogItem(dialog_, kStereo, 9, 9); },
      [&] { HideDialogItem(dialog_, kPopup); },
      [&] { HideDialogItem(dialog_, kFrame); },
  };
  RunSteps("");
  // The changes add up, each starting from the picture that the one before left behind.
  for (const auto& change : changes) {
    const std::vector<u8> before = PixelsOf(dialog_);
    change();
    RunSteps("");
    const std::vector<u8> after = PixelsOf(dialog_);
    // The reference points into the array, so the difference is the index of the failing change.
    EXPECT_TRUE(after != before) << &change - changes;
    // Sizing the window has everything drawn again, and what was redrawn for the change alone must
    // look the same.
    HostWindowSize(dialog_, 360, 270, 0);
    RunSteps("");
    EXPECT_TRUE(after == PixelsOf(dialog_)) << &change - changes;
  }
}

TEST_F(Dialogs, AUserItemIsDrawnOnlyWhereAndWhenItIsAskedFor) {
  std::string label = "First";
  DrawPaneWith([&] { DrawItemLabel(dialog_, kPane, label); });
  RunSteps("");
  const std::vector<u8> first = PixelsOfItem(kPane);
  label = "Second\rline\r";
  // Moving the slider and letting time pass are no reason to draw the pane, so it keeps its old
  // label.
  RunSteps("8=5 wait=9");
  EXPECT_EQ(Described(kPane), R"(user "First")");

  InvalidateDialogItem(dialog_, kPane);
  const Rect upperPart = RectAt(0, 0, 360, 200);
  // This takes the pane's place out of what waits to be drawn, so the request just made comes to
  // nothing.
  HostWindowValidateRect(&upperPart);
  RunSteps("");
  EXPECT_TRUE(PixelsOfItem(kPane) == first);

  InvalidateDialogItem(dialog_, kPane);
  RunSteps("");
  EXPECT_TRUE(PixelsOfItem(kPane) != first);
  // A line break is described as a bar, and the one at the end is dropped.
  EXPECT_EQ(Described(kPane), R"(user "Second|line")");
  DrawItemLabel(dialog_, kPane, "1\r2\r3\r4\r5");
  EXPECT_STREQ(StandInListLayoutFaults(dialog_), "item 14 has no room for \"1|2|3|4|5\"\n");
}

TEST_F(Dialogs, AFilterThatDoesAnUpdateItselfLeavesNothingToDraw) {
  RunSteps("");
  const std::vector<u8> button = PixelsOfItem(kOkItem), label = PixelsOfItem(kLabel);
  filter_ = [](const Event& event, i16&) {
    if (event.kind != Event::kUpdate) return false;
    HostWindowUpdateStart(event.window);
    // This draws the controls alone. The button is restored by it, but the label is not, and the
    // dialog must not make up for that afterwards.
    HostControlsUpdate(event.window, HostPortGetVisible(event.window));
    HostWindowUpdateDone(event.window);
    return false;
  };
  for (const i16 item : {kOkItem, i16{kLabel}}) InvalidateDialogItem(dialog_, item);
  RunSteps("");
  EXPECT_TRUE(PixelsOfItem(kOkItem) == button);
  EXPECT_TRUE(PixelsOfItem(kLabel) != label);
}

TEST_F(Dialogs, ControlsTellTheSizeThatTheirTitleNeeds) {
  SetDialogItemText(dialog_, kMono, "One channel for all");
  ControlSize size{};
  EXPECT_EQ(HostControlSendMessage(GetDialogControl(dialog_, kPopup), kControlGetBestSize, &size),
            kBadParameter);
  ASSERT_EQ(HostControlSendMessage(GetDialogControl(dialog_, kMono), kControlGetBestSize, &size),
            0);
  EXPECT_STRNE(StandInListLayoutFaults(dialog_), "");
  // The longer title does not fit until the item gets the size that the control itself has told.
  HostDialogSizeItem(dialog_, kMono, size.width, size.height);
  ExpectSoundLayout(dialog_);
}

TEST_F(Dialogs, ALabelCanBeGivenTheSmallFont) {
  SetDialogItemText(dialog_, kLabel, "Frame size:");
  EXPECT_STRNE(StandInListLayoutFaults(dialog_), "");
  const ControlFontRecord font{64, {}, kSmallDialogFont, {}};
  const Control label = static_cast<Control>(GetDialogItemHandle(dialog_, kLabel));
  EXPECT_EQ(HostControlSetData(label, 0, 'none', sizeof font, &font), kBadParameter);
  EXPECT_EQ(HostControlSetData(label, 0, 'font', sizeof font, &font), kSuccess);
  ExpectSoundLayout(dialog_);
}

TEST_F(Dialogs, TheCursorAndTheColourChooserAreSeenByTests) {
  const Handle cursor = HostResourceGet('CURS', kCursor);
  HostCursorSet(cursor);
  HostResourceRelease(cursor);
  // The cursor is still known by its number after its resource has been released.
  EXPECT_EQ(StandInCursor(), kCursor);
  HostCursorSet(HostCursorGet(kBusyCursor));
  EXPECT_EQ(StandInCursor(), kBusyCursor);
  HostCursorSetArrow();
  EXPECT_EQ(StandInCursor(), 0);

  Do("colour=FF8000");
  RGBColour colour{};
  EXPECT_TRUE(HostRuntimePickColor({}, nullptr, &colour, &colour));
  // One colour was posted, so the second request finds none and leaves colour as the first one set
  // it.
  EXPECT_FALSE(HostRuntimePickColor({}, nullptr, &colour, &colour));
  // Each byte of the step fills both halves of a 16-bit part: 0x80 * 0x101 = 0x8080.
  EXPECT_EQ(colour.green, 0x8080);
}

}  // namespace
