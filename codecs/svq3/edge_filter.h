#pragma once

#include "codecs/macroblocks/picture.h"

namespace svq3 {

// Softens the edges between all blocks of 4 x 4. Only key pictures are filtered, once they are
// whole.
void FilterEdges(const macroblocks::Picture& picture, int quantiser);

}  // namespace svq3
