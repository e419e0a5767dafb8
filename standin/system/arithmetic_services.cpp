#include <algorithm>
#include <cmath>

#include "host/arithmetic.h"
#include "standin/areas.h"
#include "support/byte_order.h"
#include "support/numbers.h"

namespace {

Fixed ByZero(i32 dividend) { return dividend < 0 ? INT32_MIN : INT32_MAX; }

i32 Scale(i32 value, i32 multiplier, i32 divisor) {
  if (divisor == 0) return ByZero(value);
  return Saturate<i32>(i64{value} * multiplier / divisor);
}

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

constexpr i32 kOne = 0x10000;

Matrix Product(const Matrix& first, const Matrix& then) {
  Matrix product;
  for (int row = 0; row < 3; ++row)
    for (int column = 0; column < 3; ++column) {
      i64 sum = 0;
      for (int i = 0; i < 3; ++i) sum += i64{first.m[row][i]} * then.m[i][column] / kOne;
      product.m[row][column] = Saturate<i32>(sum);
    }
  return product;
}

i16 MatrixKind(const Matrix* matrix) {
  const auto& m = matrix->m;
  if (m[0][1] != 0 || m[0][2] != 0 || m[1][0] != 0 || m[1][2] != 0 || m[2][2] != kOne) return 4;
  const bool scales = m[0][0] != kOne || m[1][1] != kOne, moves = m[2][0] != 0 || m[2][1] != 0;
  return static_cast<i16>(scales * 2 + moves);
}

i32 SideScale(i32 from, i32 to) { return from == 0 ? kOne : Scale(to, kOne, from); }

void MatrixBetween(Matrix* matrix, const Rect* from, const Rect* to) {
  const i32 x = SideScale(from->right - from->left, to->right - to->left);
  const i32 y = SideScale(from->bottom - from->top, to->bottom - to->top);
  *matrix = {{{x, 0, 0},
              {0, y, 0},
              {Saturate<i32>(i64{to->left} * kOne - i64{from->left} * x),
               Saturate<i32>(i64{to->top} * kOne - i64{from->top} * y), kOne}}};
}

void MapRect(const Matrix* matrix, Rect* rect, i32) {
  const auto& m = matrix->m;
  i64 left = INT64_MAX, top = INT64_MAX, right = INT64_MIN, bottom = INT64_MIN;
  for (const i64 x : {rect->left, rect->right})
    for (const i64 y : {rect->top, rect->bottom}) {
      const i64 mappedX = x * m[0][0] + y * m[1][0] + m[2][0];
      const i64 mappedY = x * m[0][1] + y * m[1][1] + m[2][1];
      left = std::min(left, mappedX), right = std::max(right, mappedX);
      top = std::min(top, mappedY), bottom = std::max(bottom, mappedY);
    }
  const auto round = [](i64 value) { return Saturate<i16>((value + 0x8000) >> 16); };
  *rect = {round(top), round(left), round(bottom), round(right)};
}

}  // namespace

void ServeArithmetic(RoutineTable& host) {
  host.Serve(HostFixedDivide,
             [](i32 dividend, i32 divisor) { return Scale(dividend, kOne, divisor); });
  host.Serve(HostFixedMultiply, [](Fixed a, Fixed b) { return Scale(a, b, kOne); });
  host.Serve(HostFixedRatio, [](i32 numerator, i32 denominator) {
    if (denominator == 0) return ByZero(numerator);
    const i64 twice = i64{numerator} * kOne * 2 / denominator;
    return Saturate<i32>((twice + (twice < 0 ? -1 : 1)) / 2);
  });
  host.Serve(HostFixedScale, Scale);
  host.Serve(HostFixedRound,
             [](Fixed value) { return static_cast<i16>((i64{value} + 0x8000) >> 16); });
  host.Serve(HostDoubleToFixedValue, DoubleToFixed);
  host.Serve(HostFixedToDoubleValue, [](Fixed value) { return value / 65536.0; });

  host.Serve(HostWideDivide, [](i64 value, i32 divisor, i32* remainder) {
    const i64 quotient = divisor == 0 ? 0 : MultiplyDivide(value, 1, divisor);
    if (remainder) *remainder = divisor == 0 ? 0 : static_cast<i32>(value - quotient * divisor);
    return quotient;
  });
  host.Serve(HostWideMultiply, [](i32 a, i32 b, i64* product) { *product = i64{a} * b; });
  host.Serve(HostTimeRecordRescale, [](TimeRecord* time, i32 newScale) {
    time->value = time->scale == 0 ? 0 : MultiplyDivide(time->value, newScale, time->scale);
    time->scale = newScale;
  });
  host.Serve(HostRuntimeSwapBytes64, [](u64 value) { return SwapBytes(value); });
  host.Serve(HostRuntimeDoubleToExtended, DoubleToExtended);

  host.Serve(HostMatrixConcat, [](const Matrix* a, Matrix* b) { *b = Product(*b, *a); });
  host.Serve(HostMatrixGetKind, MatrixKind);
  host.Serve(HostMatrixTransformRect, MatrixBetween);
  host.Serve(HostMatrixMapRect, MapRect);
}
