/*
 * Writes a pixel map as a PNG file in memory: signature, header, one chunk of deflated rows and
 * the end chunk. The map needs 3 bytes a pixel in the order red, green, blue, and bounds that
 * begin at 0, 0.
 */
#include "standin/images/png_file.h"

#include <zlib.h>

#include <algorithm>
#include <array>

#include "standin/drawing/pixel_maps.h"
#include "support/atoms.h"

namespace {

void AddChunk(AtomBuilder& file, FourCC type, std::span<const u8> data) {
  file.Append(static_cast<u32>(data.size()));
  // The checksum covers type and data but not the length, so it starts here. Kept as an index,
  // since appending may move the bytes.
  const std::size_t start = file.Bytes().size();
  file.Append(type);
  file.Append(data);
  file.Append(static_cast<u32>(crc32_z(0, &file.Bytes()[start], file.Bytes().size() - start)));
}

// Each row as its difference to the one above.
std::vector<u8> FilteredRows(const PixMap& pixels) {
  constexpr u8 kFilterUp = 2;
  const std::size_t length = 3 * static_cast<std::size_t>(WidthOf(pixels.bounds));
  const std::vector<u8> zeros(length);
  // One byte more for each row, for its filter type.
  std::vector<u8> rows((1 + length) * HeightOf(pixels.bounds));
  auto to = rows.begin();
  for (i32 y = 0; y < HeightOf(pixels.bounds); ++y) {
    const u8* row = PixelAt(pixels, 0, y);
    *to++ = kFilterUp;
    // Differences wrap at 256: 10 below 12 gives 254. The first row is taken against zeros.
    to = std::transform(row, row + length, y > 0 ? PixelAt(pixels, 0, y - 1) : zeros.data(), to,
                        std::minus<u8>());
  }
  return rows;
}

std::vector<u8> Deflated(std::span<const u8> bytes) {
  // Room for the worst case; compress then sets 'size' to what it used.
  uLongf size = compressBound(static_cast<uLong>(bytes.size()));
  std::vector<u8> deflated(size);
  if (compress(deflated.data(), &size, bytes.data(), static_cast<uLong>(bytes.size())) != Z_OK)
    throw std::bad_alloc();
  deflated.resize(size);
  return deflated;
}

}  // namespace

std::vector<u8> PngFile(const PixMap& pixels) {
  constexpr u64 kSignature = 0x89504E470D0A1A0A;
  constexpr u8 kBitsPerSample = 8, kTrueColour = 2;
  // The last three bytes stay 0: deflate, the standard filters and no interlacing.
  std::array<u8, 13> header{};
  StoreBig(&header[0], WidthOf(pixels.bounds));
  StoreBig(&header[4], HeightOf(pixels.bounds));
  header[8] = kBitsPerSample;
  header[9] = kTrueColour;

  AtomBuilder file;
  file.Append(kSignature);
  AddChunk(file, 'IHDR', header);
  AddChunk(file, 'IDAT', Deflated(FilteredRows(pixels)));
  AddChunk(file, 'IEND', {});
  return file.Bytes();
}
