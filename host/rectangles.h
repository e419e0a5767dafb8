#pragma once

#include <algorithm>

#include "host/types.h"
#include "support/numbers.h"

// A rectangle holds its top and left edges, not the bottom and right ones. Edges that would leave
// 16 bits are held to them.

constexpr i32 WidthOf(const Rect& rect) { return rect.right - rect.left; }
constexpr i32 HeightOf(const Rect& rect) { return rect.bottom - rect.top; }
constexpr bool IsEmpty(const Rect& rect) { return WidthOf(rect) <= 0 || HeightOf(rect) <= 0; }

constexpr bool IsPartOf(const Rect& part, const Rect& whole) {
  return !IsEmpty(part) && part.top >= whole.top && part.left >= whole.left &&
         part.bottom <= whole.bottom && part.right <= whole.right;
}
constexpr bool IsInside(Point point, const Rect& rect) {
  return point.v >= rect.top && point.v < rect.bottom && point.h >= rect.left &&
         point.h < rect.right;
}
constexpr bool SameRect(const Rect& a, const Rect& b) {
  return a.top == b.top && a.left == b.left && a.bottom == b.bottom && a.right == b.right;
}

constexpr Rect RectOfSize(i32 width, i32 height) {
  return {0, 0, static_cast<i16>(height), static_cast<i16>(width)};
}
constexpr Rect RectAt(i32 left, i32 top, i32 width, i32 height) {
  return {Saturate<i16>(top), Saturate<i16>(left), Saturate<i16>(top + height),
          Saturate<i16>(left + width)};
}
constexpr Rect Moved(const Rect& rect, i32 right, i32 down) {
  return RectAt(rect.left + right, rect.top + down, WidthOf(rect), HeightOf(rect));
}
// Negative margins make it larger.
constexpr Rect Inset(const Rect& rect, i32 sides, i32 ends) {
  return RectAt(rect.left + sides, rect.top + ends, WidthOf(rect) - 2 * sides,
                HeightOf(rect) - 2 * ends);
}

// Empty where they do not meet.
constexpr Rect Intersection(const Rect& a, const Rect& b) {
  return {std::max(a.top, b.top), std::max(a.left, b.left), std::min(a.bottom, b.bottom),
          std::min(a.right, b.right)};
}
constexpr bool Overlap(const Rect& a, const Rect& b) { return !IsEmpty(Intersection(a, b)); }
