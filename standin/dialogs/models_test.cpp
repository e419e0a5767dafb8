/*
 * Tests the parts beneath the dialog routines directly: editing in a field, reading steps from
 * text, the timing of the input queue, and the layout check. Most of the cases are tables of input
 * and expected result, and the queue's run is told as one string, so that a failure shows the
 * whole course of events.
 */
#include <gtest/gtest.h>

#include "standin/dialogs/input_queue.h"
#include "standin/dialogs/inspection.h"
#include "standin/dialogs/step_text.h"
#include "standin/resources/resource_text.h"
#include "standin/system/clock.h"

// Fields, steps, the queue and the layout check, without the routines in front of them.

namespace {

TEST(FieldEditing, KeysActOnTheSelectionOrAtTheCaret) {
  struct Case {
    int start, end;
    std::string keys, text;
  };
  const char left = kKeyLeft, right = kKeyRight, back = kKeyBackspace, forward = kKeyDelete;
  // The keys at the borders matter most. The third left arrow finds the caret at 0 and leaves it
  // there, and so does the second forward delete at the end. Escape is no printable character and
  // leaves the selection for 'x' to replace. Of 300 characters typed after "abcd", 251 get in,
  // which makes 255.
  for (const Case& c :
       std::vector<Case>{{1, 3, "xy", "axyd"},
                         {1, 3, {back}, "ad"},
                         {1, 1, {back, back, 'x'}, "xbcd"},
                         {3, 3, {forward, forward}, "abc"},
                         {1, 3, {left, left, left, 'x'}, "xabcd"},
                         {1, 3, {right, 'x', right, right, 'y'}, "abcxdy"},
                         {-5, kEndOfText, {kKeyEscape, 'x'}, "x"},
                         {4, 4, std::string(300, 'x'), "abcd" + std::string(251, 'x')}}) {
    Item field({.shape = Shape::kField, .text = "abcd"});
    field.Select(c.start, c.end);
    for (const char key : c.keys) field.Edit(key);
    EXPECT_EQ(field.text, c.text);
  }
}

TEST(StepText, TellsKeysFromItemsAndKeepsWhatIsQuoted) {
  // Command makes a step a key, while other modifiers before a number belong to a click on that
  // item. In "Command--" the second dash is the key itself, and a doubled quote inside quotes
  // stands for one.
  const std::vector<Step> steps =
      ReadSteps(R"( 3 Command-3 Option-Shift-3 Command-- 4="a ""b"" =c" 5="" )");
  ASSERT_EQ(steps.size(), 6u);
  EXPECT_EQ(steps[0].kind, Step::kItem);
  EXPECT_EQ(steps[1].kind, Step::kKeys);
  EXPECT_EQ(steps[2].kind, Step::kItem);
  EXPECT_EQ(steps[2].modifiers, Event::kOption | Event::kShift);
  EXPECT_EQ(steps[3].value, "-");
  EXPECT_EQ(steps[4].value, "a \"b\" =c");
  EXPECT_EQ(steps[5].value, "");
  for (const char* text :
       {"0", "40000", "Tabs", "Alt-3", "wait", "wait=-1", "colour=FFF", "type", "4=\"a"})
    EXPECT_THROW(ReadSteps(text), StepFailure) << text;
}

TEST(InputQueue, WhatHasTheSameTimeIsThereTogetherAndWaitingMovesTheClock) {
  // With the clock stopped, time moves when the queue lets a tick pass, and the numbers in the
  // story are exact.
  tickClock.Stop();
  InputQueue queue;
  // What counts is the distance between times: b comes together with a, and c 3 ticks later.
  for (const auto& [key, when] : {std::pair{u32{'a'}, 70u}, {'b', 70}, {'c', 73}})
    queue.Post({Event::kKeyDown, key, when, {}, 0, nullptr});
  const u32 start = tickClock.Now();
  std::string story;
  while (!queue.IsOver()) {
    const Event event = queue.Next();
    // A '!' means that another key is there already. After a that is b; after b there is none
    // until three idle events, the dots, have let the ticks pass.
    story += (IsKeyPress(event) ? CharacterOf(event) : '.') + std::to_string(event.when - start) +
             (queue.Peek(MaskOf(Event::kKeyDown)) ? "! " : " ");
  }
  tickClock.Resume();
  EXPECT_EQ(story, "a0! b0 .1 .2 .3 c3 ");
}

TEST(LayoutCheck, FindsEachKindOfFaultAndLetsFramesAndTheirTitlesPass) {
  // The window is 200 by 100, so a button from 150 to 210 leaves it, while one at 8150 counts as
  // hidden and is not checked. Fields that share a single pixel already overlap. Under a box's
  // title a field may begin at 14 but not at 9, where the title still is.
  const std::pair<const char*, const char*> cases[] = {
      {R"(1 button 150 0 60 22 "OK")", "item 1 leaves the window\n"},
      {R"(1 button 8150 0 60 22 "OK")", ""},
      {R"(1 button 0 0 40 22 "Cancel")", "item 1 has no room for \"Cancel\"\n"},
      {R"(1 text 0 0 60 16 "Frame rate:")", "item 1 has no room for \"Frame rate:\"\n"},
      {R"(1 text 0 0 60 28 "Frame rate:")", ""},
      {R"(1 field 0 0 30 22 "12345")", "item 1 has no room for \"12345\"\n"},
      {R"(1 field 0 0 60 22 2 field 59 21 60 22)", "item 2 lies over item 1\n"},
      {R"(1 field 0 0 90 40 2 check 9 9 50 18 "")", "item 2 lies over item 1\n"},
      {R"(1 check 9 0 50 18 "On" 2 user 0 9 99 60 3 field 9 20 60 22)", ""},
      {R"(1 user 0 9 99 60 2 field 9 0 60 22)", "item 2 lies over item 1\n"},
      {R"(1 user 0 9 99 60 2 text 9 60 60 16 "")", "item 2 lies over item 1\n"},
      {R"(1 box 0 0 99 60 "Title" 2 field 9 14 60 22)", ""},
      {R"(1 box 0 0 99 60 "Title" 2 field 9 9 60 22)", "item 2 lies over item 1\n"},
  };
  for (const auto& [items, faults] : cases) {
    std::vector<std::string> problems;
    const ResourceSet set = ReadResourceText(std::string("items 'DITL' 1 ") + items, "", &problems);
    DialogWindow dialog({RectOfSize(200, 100), 1, ""});
    // Items that can't be read make at or value throw, which fails the test instead of checking an
    // empty dialog.
    dialog.Append(ItemsIn(set.resources.at(0).bytes).value());
    EXPECT_EQ(ListLayoutFaults(dialog), faults) << items;
  }
}

}  // namespace
