/*
 * Writes and reads the byte layout of pictures: the header with its frame, and the atoms for
 * copied pixels and compressed images. The order of the Append calls is the format itself, so a
 * change to it must be matched wherever atoms are read.
 */
#include "standin/drawing/picture_format.h"

#include <algorithm>

#include "standin/drawing/colour_tables.h"
#include "standin/drawing/pixel_maps.h"

std::vector<u8> PictureBytes(const Rect& frame, std::span<const u8> atoms) {
  std::vector<u8> bytes(kPictureHeaderSize + atoms.size());
  StoreLittle(&bytes[0], static_cast<u16>(bytes.size()));
  const i16 edges[] = {frame.top, frame.left, frame.bottom, frame.right};
  // The edges land at bytes 2, 4, 6 and 8, behind the size.
  for (int i = 0; i < 4; ++i) StoreBig(&bytes[2 + 2 * i], edges[i]);
  std::ranges::copy(atoms, bytes.begin() + kPictureHeaderSize);
  return bytes;
}

Rect FrameOfPicture(std::span<const u8> picture) {
  ByteReader header(picture.subspan(sizeof(u16)));
  return ReadRect(&header);
}

void AppendRect(AtomBuilder* atoms, const Rect& rect) {
  for (const i16 edge : {rect.top, rect.left, rect.bottom, rect.right}) atoms->Append(edge);
}

// Takes the edges in the order in which AppendRect writes them; the two must change together.
Rect ReadRect(ByteReader* reader) {
  Rect rect;
  for (i16* edge : {&rect.top, &rect.left, &rect.bottom, &rect.right}) *edge = reader->Big<i16>();
  return rect;
}

void StorePixels(AtomBuilder* atoms, const PixMap& source, const Rect& sourceRect,
                 const Rect& destinationRect, i16 mode) {
  const FourCC format = FormatOf(source);
  atoms->Open('bits');
  AppendRect(atoms, sourceRect);
  AppendRect(atoms, destinationRect);
  atoms->Append(mode);
  atoms->Append(format);
  AppendRect(atoms, source.bounds);
  const Palette palette = format <= 8 ? PaletteOf(source) : Palette();
  // Formats without a palette store a count of 0, so the rows are found in the same way for all
  // formats.
  atoms->Append(static_cast<u16>(palette.size()));
  for (const Argb& colour : palette)
    atoms->Append(std::span<const u8>(&colour.alpha, sizeof colour));
  // Rows are stored without the padding of the map, and the whole map is stored, not just the
  // source rectangle.
  const u32 length = RowLength(format, WidthOf(source.bounds));
  for (i32 y = source.bounds.top; y < source.bounds.bottom; ++y)
    atoms->Append(std::span<const u8>(PixelAt(source, source.bounds.left, y), length));
  atoms->Close();
}

void StoreCompressed(AtomBuilder* atoms, std::span<const u8> data, std::span<const u8> description,
                     const Rect& source, const Rect& destination, i16 mode) {
  atoms->Open('comp');
  AppendRect(atoms, source);
  AppendRect(atoms, destination);
  atoms->Append(mode);
  // The description needs its length, since the data follows it directly and runs to the end of
  // the atom.
  atoms->Append(static_cast<u32>(description.size()));
  atoms->Append(description);
  atoms->Append(data);
  atoms->Close();
}
