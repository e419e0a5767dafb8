#include "codecs/jpeg/edge_block.h"

#include <cstring>

namespace jpeg {
namespace {

// Two pixels of a 4:2:2 format share their chrominance, which comes with one byte of each: such a
// byte is repeated from the pair before, the luminance from the pixel before.
void RepeatLastPixel422(u8* row, int columns, bool chrominanceFirst) {
  for (int i = 2 * columns; i < 32; ++i) {
    const bool luminance = (i % 2 == 1) == chrominanceFirst;
    if (luminance)
      row[i] = row[i - 2];
    else if (i >= 2 * (columns + columns % 2))
      row[i] = row[i - 4];
  }
}

}  // namespace

void FillEdgeBlock(SourceFormat format, const u8* pixels, std::ptrdiff_t rowBytes, int columns,
                   int rows, EdgeBlock& edge) {
  const int pixelBytes = BytesPerPixel(format);
  for (int y = 0; y < rows; ++y) {
    u8* row = edge.rows[y];
    if (pixelBytes == 2) {
      std::memcpy(row, pixels + y * rowBytes, 2 * (columns + columns % 2));
      RepeatLastPixel422(row, columns, format == SourceFormat::k2vuy);
    } else {
      std::memcpy(row, pixels + y * rowBytes, columns * pixelBytes);
      for (int i = columns * pixelBytes; i < 16 * pixelBytes; ++i) row[i] = row[i - pixelBytes];
    }
  }
  for (int y = rows; y < 16; ++y)
    std::memcpy(edge.rows[y], edge.rows[rows - 1], sizeof edge.rows[y]);
}

}  // namespace jpeg
