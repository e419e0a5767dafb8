#pragma once

#include <array>

#include "standin/drawing/pixel_rows.h"

// Makes rows of pixels that are means of some neighbours in some rows of a source. Each column and
// each row of these has its share in the mean. Shares add up to a whole along both sides, so that
// equal pixels keep their colour.
class PixelMeans {
 public:
  static constexpr int kWhole = 256;  // the most for which sums of bytes fit in 16 bits

  PixelMeans(std::size_t sourceWidth, std::size_t width);

  // Once for each column: the first pixel that counts, then the shares of this and the next ones.
  void BeginColumn(std::size_t column, std::size_t first) { firsts_[column] = first; }
  void AddPixel(std::size_t column, std::size_t pixel, int share);

  // For each row: those of the source that count. What is taken holds until the next is.
  void AddRow(std::span<const Argb> row, int share);
  std::span<const Argb> Take();

 private:
  using Shares = std::array<u16, sizeof(Argb)>;  // the same for each sample

  std::vector<u16> sums_;
  std::vector<Argb> row_, means_;
  std::vector<std::size_t> firsts_;
  std::vector<Shares> shares_;  // of each column's first pixel, then of each one's second
};
