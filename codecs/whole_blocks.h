#pragma once

// The blocks of 4 pixels that hold so many in a row or a column.
constexpr int WholeBlocks(int pixels) { return (pixels + 3) >> 2; }
