/*
 * Checks the text form of dialogs from both sides: one test compares the bytes made from a correct
 * text, the other the messages for wrong ones. Both go through ReadResourceText, so the splitting
 * into entries and tokens is tested along with the readers.
 */
#include <gtest/gtest.h>

#include "standin/resources/dialog_templates.h"
#include "standin/resources/resource_text.h"

namespace {

using Bytes = std::vector<u8>;

TEST(DialogText, MakesTheBytesThatTheHostDeclares) {
  std::vector<std::string> problems;
  const ResourceSet set = ReadResourceText(R"(
dialog 7 300 200 "T"
  1 slider 1 2 3 4 5 9 disabled
  2 check 0 0 0 0 "a"
menu 7 "A" disabled -)",
                                           "one.lmr", &problems);
  ASSERT_TRUE(problems.empty()) << problems[0];
  // The size 300 by 200 becomes bottom 200 and right 300, which is 44 + 256.
  EXPECT_EQ(set.Find('DLOG', 7)->bytes, (Bytes{0, 0, 0, 0, 200, 0, 44, 1, 7, 0, 1, 'T'}));
  EXPECT_EQ(set.Find('MENU', 7)->bytes, (Bytes{2, 0, 0, 1, 'A', 1, 2, '(', '-'}));
  // Left 1, top 2, width 3 and height 4 become top 2, left 1, bottom 6, right 4. The slider's
  // value starts at its least, hence 5, 5, 9.
  const Bytes& items = set.Find('DITL', 7)->bytes;
  // clang-format off
  EXPECT_EQ(items, (Bytes{2, 0,
                          0x87, 0,  2, 0, 1, 0, 6, 0, 4, 0,  0, 0, 5, 0, 5, 0, 9, 0,  0, 0,
                          5, 0,     0, 0, 0, 0, 0, 0, 0, 0,  0, 0, 0, 0, 0, 0, 1, 0,  1, 'a'}));
  // clang-format on
  EXPECT_EQ(ItemsIn(items)->at(0).shape, Shape::kSlider);
  // Each of the 42 shorter beginnings must be refused, even the one that lacks only the last
  // letter.
  for (std::size_t size = 0; size < items.size(); ++size)
    EXPECT_FALSE(ItemsIn(std::span(items).first(size))) << size;
}

TEST(DialogText, SaysWhatIsWrong) {
  const std::pair<const char*, const char*> cases[] = {
      {"items 'dito' 1\n 1 user 0 0 1 1\n 3 user 0 0 1 1", "the next item must have the number 2"},
      {"items 'dito' 1 1 list 0 0 1 1", "item 1: there is no kind of item list"},
      {"items 'dito' 1 1 button 0 0 1 1", "item 1: the text is missing"},
      {"items 'dito' 1 1 popup 0 0 1 1", "item 1: a pop-up needs the word menu"},
      {"items 'dito' 1 1 slider 0 0 1 1 4 4", "item 1: the largest value is not above the least"},
      {"dialog 1 0 10 \"\"", "the width is not a number that fits"},
      {"items 'DITL' 1\ndialog 1 9 9 \"\"",
       "one.lmr:2: this type and id exist already, in one.lmr:1"},
      {"cursor 1 0 0 \"#\"", "a cursor's rows"},
  };
  for (const auto& [text, reason] : cases) {
    std::vector<std::string> problems;
    ReadResourceText(text, "one.lmr", &problems);
    // Reading an entry stops at its first fault, so each text gives one problem. The assertion
    // also guards the access to problems[0] below.
    ASSERT_EQ(problems.size(), 1u) << text;
    EXPECT_NE(problems[0].find(reason), std::string::npos) << problems[0];
  }
}

}  // namespace
