#include "standin/system/fixed_point.h"

#include <algorithm>

#include "support/numbers.h"

namespace {

i32 SideScale(i32 from, i32 to) {
  return from == 0 ? kFixedOne : ScaleSaturated(to, kFixedOne, from);
}

}  // namespace

Fixed QuotientByZero(i32 dividend) { return dividend < 0 ? INT32_MIN : INT32_MAX; }

i32 ScaleSaturated(i32 value, i32 multiplier, i32 divisor) {
  if (divisor == 0) return QuotientByZero(value);
  return Saturate<i32>(i64{value} * multiplier / divisor);
}

Matrix MatrixProduct(const Matrix& first, const Matrix& then) {
  Matrix product;
  for (int row = 0; row < 3; ++row)
    for (int column = 0; column < 3; ++column) {
      i64 sum = 0;
      for (int i = 0; i < 3; ++i) sum += i64{first.m[row][i]} * then.m[i][column] / kFixedOne;
      product.m[row][column] = Saturate<i32>(sum);
    }
  return product;
}

i16 MatrixKind(const Matrix* matrix) {
  const auto& m = matrix->m;
  if (m[0][1] != 0 || m[0][2] != 0 || m[1][0] != 0 || m[1][2] != 0 || m[2][2] != kFixedOne)
    return 4;
  const bool scales = m[0][0] != kFixedOne || m[1][1] != kFixedOne,
             moves = m[2][0] != 0 || m[2][1] != 0;
  return static_cast<i16>(scales * 2 + moves);
}

void MatrixBetween(Matrix* matrix, const Rect* from, const Rect* to) {
  const i32 x = SideScale(from->right - from->left, to->right - to->left);
  const i32 y = SideScale(from->bottom - from->top, to->bottom - to->top);
  *matrix = {{{x, 0, 0},
              {0, y, 0},
              {Saturate<i32>(i64{to->left} * kFixedOne - i64{from->left} * x),
               Saturate<i32>(i64{to->top} * kFixedOne - i64{from->top} * y), kFixedOne}}};
}

void MapRectByMatrix(const Matrix* matrix, Rect* rect) {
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
