#include "standin/drawing/transforms.h"

#include <algorithm>
#include <cmath>
#include <cstring>

#include "standin/drawing/pixel_copying.h"
#include "standin/system/fixed_point.h"

namespace {

// Whether rectangles stay rectangles, the same way up.
bool IsUpright(const Matrix& matrix) {
  const auto& m = matrix.m;
  return m[0][1] == 0 && m[1][0] == 0 && m[0][0] > 0 && m[1][1] > 0;
}

Rect Around(Rect rect, const Matrix& matrix) {
  MapRectByMatrix(&matrix, &rect);
  return rect;
}

// From the destination's pixels back to where they come from.
class Inverse {
 public:
  struct Origin {
    f64 x, y;
  };

  explicit Inverse(const Matrix& matrix)
      : m_(matrix.m), determinant_(f64(m_[0][0]) * m_[1][1] - f64(m_[0][1]) * m_[1][0]) {}

  bool Exists() const { return determinant_ != 0; }

  Origin OriginOf(i32 column, i32 row) const {
    const f64 x = (column + 0.5) * kFixedOne - m_[2][0], y = (row + 0.5) * kFixedOne - m_[2][1];
    return {(x * m_[1][1] - y * m_[1][0]) / determinant_,
            (y * m_[0][0] - x * m_[0][1]) / determinant_};
  }

  bool ComesFrom(const Rect& rect, i32 column, i32 row) const {
    const auto [x, y] = OriginOf(column, row);
    return x >= rect.left && x < rect.right && y >= rect.top && y < rect.bottom;
  }

 private:
  const i32 (&m_)[3][3];
  f64 determinant_;
};

// A slanted rectangle covers one run of pixels in each row.
void AddRows(const Rect& rect, const Inverse& inverse, const Rect& box, std::vector<Rect>& rows) {
  for (i32 row = box.top; row < box.bottom; ++row) {
    i32 left = box.left, right = box.right;
    while (left < right && !inverse.ComesFrom(rect, left, row)) ++left;
    while (left < right && !inverse.ComesFrom(rect, right - 1, row)) --right;
    if (left < right) rows.push_back(RectAt(left, row, right - left, 1));
  }
}

// Which of `count` pixels, stretched from `start` over `length`, lies at a place.
i32 PixelOf(f64 at, i32 start, i32 length, i32 count) {
  return static_cast<i32>(std::clamp((at - start) * count / length, 0.0, count - 1.0));
}

// As how many pixels a side is drawn, at most as many as it has. What CopyPixels makes smaller
// first loses no lines.
i32 DrawnAs(i32 count, i32 length, f64 scale) {
  return static_cast<i32>(std::clamp(std::round(length * scale / kFixedOne), 1.0, f64(count)));
}

}  // namespace

Region TransformRegion(const Region& region, const Matrix& matrix, const Rect& within) {
  const Inverse inverse(matrix);
  Region upright;
  std::vector<Rect> rows;  // each pixel comes from one part at most
  for (const Rect& part : region.Parts()) {
    const Rect box = Intersection(Around(part, matrix), within);
    if (IsUpright(matrix))
      upright.Add(box);
    else if (inverse.Exists())
      AddRows(part, inverse, box, rows);
  }
  return IsUpright(matrix) ? upright : Region(std::move(rows));
}

Status TransformPixels(const PixMap& source, const Rect& rect, const Matrix& matrix,
                       const PixMap& destination, const Region& clip, i16 mode) {
  if (clip.IsEmpty()) return kSuccess;
  if (IsUpright(matrix))
    return CopyPixels(source, source.bounds, destination, Around(rect, matrix), &clip, mode);

  const auto& m = matrix.m;
  const i32 width = DrawnAs(WidthOf(source.bounds), WidthOf(rect), std::hypot(m[0][0], m[0][1]));
  const i32 height = DrawnAs(HeightOf(source.bounds), HeightOf(rect), std::hypot(m[1][0], m[1][1]));
  const PixelStore plain(32, width, height);
  if (const Status status = CopyPixels(source, plain.Map())) return status;
  const Inverse inverse(matrix);
  const Rect box = clip.Bounds();
  const PixelStore turned(32, WidthOf(box), HeightOf(box));
  for (i32 row = 0; row < HeightOf(box); ++row)
    for (i32 column = 0; column < WidthOf(box); ++column) {
      const auto [x, y] = inverse.OriginOf(box.left + column, box.top + row);
      std::memcpy(PixelAt(turned.Map(), column, row),
                  PixelAt(plain.Map(), PixelOf(x, rect.left, WidthOf(rect), width),
                          PixelOf(y, rect.top, HeightOf(rect), height)),
                  sizeof(Argb));
    }
  return CopyPixels(turned.Map(), turned.Map().bounds, destination, box, &clip, mode);
}
