#include <algorithm>
#include <cmath>

#include "host/arithmetic.h"
#include "standin/routine_table.h"
#include "standin/system/fixed_point.h"
#include "support/byte_order.h"
#include "support/numbers.h"

namespace {

Fixed DoubleToFixed(f64 value) {
  if (std::isnan(value)) return 0;
  return static_cast<Fixed>(std::clamp(std::round(value * 65536), f64{INT32_MIN}, f64{INT32_MAX}));
}

// Sign and exponent in 16 bits, then a 64-bit fraction whose top bit is the whole part.
void DoubleToExtended(f64 value, u8* extended) {
  int exponent = 0;
  const f64 fraction = std::frexp(std::fabs(value), &exponent);
  const bool finite = std::isfinite(value);
  const u16 biased = !finite ? 0x7FFF : value == 0 ? 0 : static_cast<u16>(exponent + 16382);
  u64 mantissa = 0;
  if (finite)
    mantissa = static_cast<u64>(std::ldexp(fraction, 64));
  else
    mantissa = std::isnan(value) ? u64{0xC000000000000000} : u64{0x8000000000000000};
  StoreBig(extended, static_cast<u16>(biased | (std::signbit(value) ? 0x8000 : 0)));
  StoreBig(extended + 2, mantissa);
}

}  // namespace

void ServeArithmetic(RoutineTable& host) {
  host.Serve(HostFixedDivide, [](i32 dividend, i32 divisor) {
    return ScaleSaturated(dividend, kFixedOne, divisor);
  });
  host.Serve(HostFixedMultiply, [](Fixed a, Fixed b) { return ScaleSaturated(a, b, kFixedOne); });
  host.Serve(HostFixedRatio, [](i32 numerator, i32 denominator) {
    if (denominator == 0) return QuotientByZero(numerator);
    const i64 twice = i64{numerator} * kFixedOne * 2 / denominator;
    return Saturate<i32>((twice + (twice < 0 ? -1 : 1)) / 2);
  });
  host.Serve(HostFixedScale, ScaleSaturated);
  host.Serve(HostFixedRound,
             [](Fixed value) { return static_cast<i16>((i64{value} + 0x8000) >> 16); });
  host.Serve(HostDoubleToFixedValue, DoubleToFixed);
  host.Serve(HostFixedToDoubleValue, [](Fixed value) { return value / 65536.0; });

  host.Serve(HostWideDivide, [](i64 value, i32 divisor, i32* remainder) {
    const i64 quotient = divisor == 0 ? 0 : MultiplyDivide(value, 1, divisor);
    if (remainder) *remainder = divisor == 0 ? 0 : static_cast<i32>(value - quotient * divisor);
    return quotient;
  });
  host.Serve(HostTimeRecordRescale, [](TimeRecord* time, i32 newScale) {
    time->value = time->scale == 0 ? 0 : MultiplyDivide(time->value, newScale, time->scale);
    time->scale = newScale;
  });
  host.Serve(HostRuntimeDoubleToExtended, DoubleToExtended);

  host.Serve(HostMatrixConcat, [](const Matrix* a, Matrix* b) { *b = MatrixProduct(*b, *a); });
  host.Serve(HostMatrixGetKind, MatrixKind);
  host.Serve(HostMatrixFromRects, MatrixBetween);
  host.Serve(HostMatrixMapRect,
             [](const Matrix* matrix, Rect* rect, i32) { MapRectByMatrix(matrix, rect); });
}
