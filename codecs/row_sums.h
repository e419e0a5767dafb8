#pragma once

#include <algorithm>
#include <functional>
#include <string_view>
#include <vector>

#include "support/types.h"

// A checksum for each row of a picture. What a compressor keeps of a frame is good only for a frame
// that follows the same source: a caller may compress a frame twice, or leave one out.
class RowSums {
 public:
  void Add(const u8* first, std::ptrdiff_t rowBytes, std::size_t size, int rows) {
    for (int row = 0; row < rows; ++row)
      sums_.push_back(std::hash<std::string_view>()(
          {reinterpret_cast<const char*>(first + row * rowBytes), size}));
  }

  bool operator==(const RowSums&) const = default;

  void Clear() { sums_.clear(); }
  std::size_t Rows() const { return sums_.size(); }

  // Whether those of a part are here from this row on.
  bool Have(const RowSums& part, std::size_t firstRow) const {
    return part.Rows() <= Rows() && firstRow <= Rows() - part.Rows() &&
           std::equal(part.sums_.begin(), part.sums_.end(), sums_.begin() + firstRow);
  }

 private:
  std::vector<std::size_t> sums_;
};
