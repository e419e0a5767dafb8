/*
 * Checks both directions of the conversions at their edges: blank and malformed texts, long rows
 * of digits, the ends of the range, and rounding. One test goes through all thousandths between 1
 * and 2 to show that text and Fixed agree.
 */
#include "dialogs/number_text.h"

#include <gtest/gtest.h>

TEST(NumberText, TextBecomesFixed) {
  struct Case {
    const char* text;
    Fixed expected;
  };
  for (const auto& [text, expected] : {
           // "32767.99999" is cut to the largest Fixed, and "32768" is the first whole number that
           // does not fit. "65541" would turn into 5 if it were narrowed to 32 bits before the
           // range is checked.
           Case{"", 0},
           Case{"00", 0},
           Case{"12.5", 0xC8000},
           Case{"-0,25", -0x4000},
           Case{"  7", 0x70000},
           Case{"7 ", kNoNumber},
           Case{"1.2.3", kNoNumber},
           Case{"12a", kNoNumber},
           Case{"a", kNoNumber},
           Case{"23.97602", 0x17F9DC},
           Case{"0.00000000099999999999999999999999999999999999", 0},
           Case{"1.50000000000000000000000000000000000000000000", 0x18000},
           Case{"32767.99999", 0x7FFFFFFF},
           Case{"32768", kNoNumber},
           Case{"65541", kNoNumber},
           Case{"99999999999999999999999999", kNoNumber},
           Case{"-99999999999999999999999999", kNoNumber},
       })
    EXPECT_EQ(TextToFixed(text), expected) << text;
}

TEST(NumberText, FixedBecomesText) {
  struct Case {
    Fixed value;
    const char* expected;
  };
  for (const auto& [value, expected] : {
           // Values just under a whole number round up to it, as 0x1FFFF does to "2". kNoNumber is
           // treated as any other value here.
           Case{0, "0"},
           Case{1, "0"},
           Case{-1, "0"},
           Case{0x10000, "1"},
           Case{0x640000, "100"},
           Case{-0x8000, "-.5"},
           Case{1964113, "29.97"},
           Case{0x10CCD, "1.05"},
           Case{0x1FFFF, "2"},
           Case{0xEFFFF, "15"},
           Case{0x7FFF0000, "32767"},
           Case{kNoNumber, "-32768"},
       })
    EXPECT_EQ(FixedToText(value), expected) << value;
}

TEST(NumberText, EveryThousandthSurvivesTheWayThroughFixed) {
  for (int thousandths = 1; thousandths < 1000; ++thousandths) {
    // Adding 500 rounds to the nearest unit: 50 thousandths give 3277, so the value is 0x10CCD and
    // the text "1.05". A thousandth is about 65 units, so the one that reading may cut off does no
    // harm.
    const std::string text = FixedToText(0x10000 + (thousandths * 0x10000 + 500) / 1000);
    EXPECT_EQ(FixedToText(TextToFixed(text)), text);
    EXPECT_DOUBLE_EQ(ParseDecimal(text), 1 + thousandths / 1000.0);
  }
}

TEST(NumberText, DecimalsHaveTheAskedPlaces) {
  EXPECT_EQ(FormatDecimal(800, 0), "800");
  EXPECT_EQ(FormatDecimal(5, 0), " 5");
  EXPECT_EQ(FormatDecimal(29.97, 2), "29.97");
  // Ten decimals are out of range and count as none.
  EXPECT_EQ(FormatDecimal(29.97, 10), "30");
  // 309 digits, the point and nine decimals: the buffer has to hold them all.
  EXPECT_EQ(FormatDecimal(1e308, 9).size(), 309u + 10);
  EXPECT_EQ(ParseDecimal("  +12.5 frames"), 12.5);
  EXPECT_EQ(ParseDecimal("frames"), 0);
  EXPECT_EQ(ParseDecimal("12,5"), 12.5);
  EXPECT_EQ(ParseDecimal("nan"), 0);
  EXPECT_EQ(ParseDecimal("1e-999"), 0);
  EXPECT_LT(ParseDecimal("-1e999"), -1e308);
}
