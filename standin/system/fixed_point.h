#pragma once

#include "host/arithmetic.h"

constexpr Fixed kFixedOne = 0x10000;

// Results that do not fit become the nearest number that does.
Fixed QuotientByZero(i32 dividend);
i32 ScaleSaturated(i32 value, i32 multiplier, i32 divisor);

Matrix MatrixProduct(const Matrix& first, const Matrix& then);
i16 MatrixKind(const Matrix* matrix);
void MatrixBetween(Matrix* matrix, const Rect* from, const Rect* to);
// Makes the rectangle the smallest one around its mapped corners.
void MapRectByMatrix(const Matrix* matrix, Rect* rect);
