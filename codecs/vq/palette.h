#pragma once

#include "codecs/pixels/format.h"
#include "codecs/vq/entry_search.h"

namespace vq {

// The colour table of an indexed picture.
class Palette {
 public:
  // 1 to 256 colours.
  explicit Palette(std::span<const pixels::Colour> colours);

  // The nearest colour for each pixel of an entry; what one misses, the next makes up for.
  std::array<u8, 4> IndicesOf(const Vector& entry) const;

 private:
  Vectors colours_;  // red, green and blue in the place of luma, so that the search serves them
  EntrySearch search_;
};

}  // namespace vq
