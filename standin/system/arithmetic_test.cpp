#include "host/arithmetic.h"

#include <gtest/gtest.h>

#include <cmath>
#include <limits>

TEST(HostArithmetic, TruncatesSaturatesAndNeverTraps) {
  constexpr i32 most = std::numeric_limits<i32>::max(), least = std::numeric_limits<i32>::min();
  EXPECT_EQ(HostFixedDivide(2, 3), 43690);
  EXPECT_EQ(HostFixedRatio(2, 3), 43691);
  EXPECT_EQ(HostFixedRatio(-2, 3), -43691);
  EXPECT_EQ(HostFixedDivide(1, 0), most);
  EXPECT_EQ(HostFixedDivide(-1, 0), least);
  EXPECT_EQ(HostFixedDivide(most, 1), most);
  EXPECT_EQ(HostFixedMultiply(0x18000, 0x28000), 0x3C000);
  EXPECT_EQ(HostFixedMultiply(least, least), most);
  EXPECT_EQ(static_cast<u16>(HostFixedRound(static_cast<Fixed>(0xBB800000))), 48000);
  EXPECT_EQ(HostDoubleToFixedValue(std::nan("")), 0);
  EXPECT_EQ(HostDoubleToFixedValue(1e30), most);

  i32 remainder = 1;
  EXPECT_EQ(HostWideDivide(-7, 2, &remainder), -3);
  EXPECT_EQ(remainder, -1);
  EXPECT_EQ(HostWideDivide(7, 0, &remainder), 0);
  EXPECT_EQ(remainder, 0);

  TimeRecord time{20, 600, nullptr};
  HostTimeRecordRescale(&time, 1000);
  EXPECT_EQ(time.value, 33);
}

TEST(HostArithmetic, MatricesMapOneRectangleOntoAnother) {
  const Rect from{10, 20, 110, 220}, to{0, 0, 50, 400};
  Matrix matrix;
  HostMatrixFromRects(&matrix, &from, &to);
  EXPECT_EQ(HostMatrixGetKind(&matrix), 3);
  Rect rect = from;
  HostMatrixMapRect(&matrix, &rect, 0);
  EXPECT_EQ(rect.left, to.left);
  EXPECT_EQ(rect.bottom, to.bottom);
  EXPECT_EQ(rect.right, to.right);

  Matrix back, both = matrix;
  HostMatrixFromRects(&back, &to, &from);
  HostMatrixConcat(&back, &both);
  EXPECT_EQ(HostMatrixGetKind(&both), 0);
}

TEST(HostArithmetic, WritesExtendedFloats) {
  struct Case {
    f64 value;
    u8 bytes[10];
  };
  for (const Case& c :
       {Case{44100, {0x40, 0x0E, 0xAC, 0x44}}, Case{0, {}}, Case{-1.5, {0xBF, 0xFF, 0xC0}},
        Case{std::numeric_limits<f64>::infinity(), {0x7F, 0xFF, 0x80}}}) {
    u8 extended[10];
    HostRuntimeDoubleToExtended(c.value, extended);
    EXPECT_TRUE(std::equal(extended, extended + 10, c.bytes)) << c.value;
  }
}
