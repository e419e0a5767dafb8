#pragma once

#include <span>

#include "codecs/vq/vector.h"

// New entries come from splitting the vectors of an entry that represents them badly.
namespace vq {

// An entry with its vectors.
struct Cell {
  Vector entry;
  std::vector<u32> members;  // places in the list of vectors, in order
  // Of the members that the last split or assignment gave it.
  int count = 0;
  i64 distortion = 0;
};

// The target's entry becomes the first of the source's vectors that differs from the source's
// entry. Each of those vectors goes to the nearer of the two, and both move to their centroids.
// Members that the target had before stay with it, but count no more.
void Split(std::span<const Vector> vectors, Cell& source, Cell& target);

// Of the cells that may be chosen, the first with the largest distortion; null when none has any.
template <class MayBeChosen>
Cell* WorstCell(std::span<Cell> cells, MayBeChosen mayBeChosen) {
  Cell* worst = nullptr;
  i64 largest = 0;
  for (std::size_t number = 0; number < cells.size(); ++number)
    if (cells[number].distortion > largest && mayBeChosen(number)) {
      worst = &cells[number];
      largest = worst->distortion;
    }
  return worst;
}

}  // namespace vq
