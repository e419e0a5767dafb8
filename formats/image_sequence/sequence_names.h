#pragma once

#include <string>

#include "support/types.h"

namespace image_sequence {

// The names of a sequence's files: the target's name without its extension, the frame's number in
// as many digits as the last one needs, and the extension of the images. A single image has no
// number.
class SequenceNames {
 public:
  // The extension is a code such as 'png ', or 0 for none.
  SequenceNames(std::u16string_view target, i64 frames, bool spaceBeforeNumber, FourCC extension);

  std::u16string Of(i64 number) const;  // from 1

 private:
  std::u16string front_, back_;
  std::size_t digits_;
};

}  // namespace image_sequence
