/*
 * Checks a mark in front, a second one that stays, and a pattern without any.
 */
#include "dialogs/summary_line.h"

#include <gtest/gtest.h>

TEST(SummaryLine, HasItsValueWhereTheTemplateSays) {
  EXPECT_EQ(ReplaceCaretZero("^0 fps", "15"), "15 fps\r");
  EXPECT_EQ(ReplaceCaretZero("at ^0, ^0", "15"), "at 15, ^0\r");
  EXPECT_EQ(ReplaceCaretZero("on", "15"), "on\r");
}
