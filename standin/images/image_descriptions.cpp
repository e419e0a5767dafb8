/*
 * Reads and edits image descriptions: resizable handles with a fixed record in front and a chain
 * of extensions behind it. Finding, removing and replacing extensions rest on one walk along that
 * chain, while adding appends at its end. Properties are a view on top of this, either extensions
 * with their numbers turned to native order or sizes computed anew from record and extensions at
 * each request. Adding and removing resize the handle, which may move its bytes, so earlier spans
 * into it end there, and both then bring the record's size field up to date.
 */
#include "standin/images/image_descriptions.h"

#include <algorithm>
#include <cstring>
#include <vector>

#include "standin/drawing/colour_tables.h"
#include "standin/drawing/pixel_maps.h"
#include "standin/memory/heap.h"
#include "support/byte_order.h"

namespace {

constexpr FourCC kColourTableExtension = 'ctab';

struct Place {
  u32 offset, size;  // of the extension, its header included
};

// The index counts down on matches of the type only, so 2 gives the second of that type whatever
// lies between. A handle shorter than a record gives nothing, as the walk starts behind the
// record.
std::optional<Place> PlaceOf(ImageDescHandle description, FourCC type, i32 index) {
  const std::span<const u8> bytes = heap.Contents(description);
  for (std::size_t at = sizeof(ImageFormatDesc); bytes.size() >= at + 8;) {
    const u32 size = LoadLittle<u32>(&bytes[at]);
    // A size of 0 would hold the walk in place for ever, and one past the end would reach outside
    // the handle. Either ends the search, so extensions behind it are not found.
    if (size < 8 || size > bytes.size() - at) break;
    if (LoadLittle<FourCC>(&bytes[at + 4]) == type && --index == 0)
      return Place{static_cast<u32>(at), size};
    at += size;
  }
  return std::nullopt;
}

// Values that are known by their id and kept as extensions, big-endian there and native outside:
// the width of each of their numbers, one after the other.
std::span<const u8> FieldsOf(FourCC id) {
  static constexpr u8 fiel[] = {1, 1}, pasp[] = {4, 4}, clap[] = {4, 4, 4, 4, 4, 4, 4, 4},
                      nclc[] = {4, 2, 2, 2}, rowb[] = {4};
  switch (id) {
    case 'fiel':
      return fiel;
    case 'pasp':
      return pasp;
    case 'clap':
      return clap;
    case 'nclc':
      return nclc;
    case 'rowb':
      return rowb;
    default:
      return {};
  }
}

// Reversal undoes itself, so this serves both reading and writing: 00 00 00 0A becomes 0A 00 00 00
// and back. The value must be at least as long as its fields together, which both callers check
// first.
std::vector<u8> SwapFields(std::span<const u8> value, std::span<const u8> fields) {
  std::vector<u8> swapped(value.begin(), value.end());
  auto at = swapped.begin();
  for (const u8 width : fields) {
    std::reverse(at, at + width);
    at += width;
  }
  return swapped;
}

u32 SizeOfFields(std::span<const u8> fields) {
  u32 size = 0;
  for (const u8 width : fields) size += width;
  return size;
}

// Width and height in pixels: as encoded, with square pixels, and of the clean aperture.
std::optional<u32> DerivedSize(ImageDescHandle description, FourCC id) {
  const ImageFormatDesc& desc = DescriptionOf(description);
  f64 width = desc.width, height = desc.height;
  // At least 1, so that a stored 0 can't become a divisor.
  const auto number = [](const u8* p) { return f64(std::max<u32>(LoadBig<u32>(p), 1)); };
  if (id == 'disw' || id == 'dish')
    if (const auto clap = FindExtension(description, 'clap', 1); clap && clap->size() >= 16) {
      width = number(clap->data()) / number(clap->data() + 4);
      height = number(clap->data() + 8) / number(clap->data() + 12);
    }
  // Pixels are made square by changing the width alone: 720 with a ratio of 10 to 11 gives 654.5,
  // rounded to 655.
  if (id != 'encw' && id != 'ench')
    if (const auto pasp = FindExtension(description, 'pasp', 1); pasp && pasp->size() >= 8)
      width = width * number(pasp->data()) / number(pasp->data() + 4);
  const auto rounded = [](f64 size) {
    return static_cast<u32>(std::clamp(size + 0.5, 0.0, 4294967295.0));
  };
  switch (id) {
    case 'encw':
    case 'pdsw':
    case 'disw':
      return rounded(width);
    case 'ench':
    case 'pdsh':
    case 'dish':
      return rounded(height);
    default:
      return std::nullopt;
  }
}

// Keeps the old one when there is no memory for the new one.
Status ReplaceExtension(ImageDescHandle description, FourCC type, std::span<const u8> data) {
  // Looked up before adding, when a match can only be an old one. The new one goes to the end, so
  // index 1 still means an old one afterwards.
  const bool replaces = PlaceOf(description, type, 1).has_value();
  if (const Status status = AddExtension(description, type, data)) return status;
  if (replaces) RemoveExtension(description, type, 1);
  return kSuccess;
}

}  // namespace

bool IsDescription(ImageDescHandle handle) {
  return heap.HandleSize(handle) >= sizeof(ImageFormatDesc);
}

Rect BoundsOf(ImageDescHandle description) {
  return RectOfSize(DescriptionOf(description).width, DescriptionOf(description).height);
}

Status ResetDescription(ImageDescHandle description, FourCC codecType, i32 width, i32 height,
                        i16 depth) {
  if (!heap.ResizeHandle(description, sizeof(ImageFormatDesc))) return heap.LastError();
  DescriptionOf(description) = PlainImageDescription(codecType, width, height, depth);
  return kSuccess;
}

std::optional<std::span<u8>> FindExtension(ImageDescHandle description, FourCC type, i32 index) {
  const auto place = PlaceOf(description, type, index);
  if (!place) return std::nullopt;
  // The span leaves out the header and points into the handle, so it holds only until the next
  // resize.
  return heap.Contents(description).subspan(place->offset + 8, place->size - 8);
}

Status AddExtension(ImageDescHandle description, FourCC type, std::span<const u8> data) {
  if (!IsDescription(description)) return kBadParameter;
  const u32 before = heap.HandleSize(description), size = static_cast<u32>(data.size()) + 8;
  const std::vector<u8> copy(data.begin(), data.end());  // it may lie in the same handle
  if (!heap.ResizeHandle(description, before + size)) return heap.LastError();
  u8* extension = heap.Contents(description).data() + before;
  StoreLittle(extension, size);
  StoreLittle(extension + 4, type);
  std::ranges::copy(copy, extension + 8);
  DescriptionOf(description).size = before + size;
  return kSuccess;
}

Status RemoveExtension(ImageDescHandle description, FourCC type, i32 index) {
  const auto place = PlaceOf(description, type, index);
  if (!place) return kPropertyUnknown;
  const std::span<u8> bytes = heap.Contents(description);
  // Closes the gap by moving down what follows. The handle may shrink only after this, or the last
  // extensions would be cut off instead.
  std::copy(bytes.begin() + place->offset + place->size, bytes.end(),
            bytes.begin() + place->offset);
  heap.ResizeHandle(description, static_cast<u32>(bytes.size()) - place->size);
  DescriptionOf(description).size = heap.HandleSize(description);
  return kSuccess;
}

Status SetDescriptionColours(ImageDescHandle description, ColourTable table) {
  if (!IsDescription(description)) return kBadParameter;
  if (!table)
    RemoveExtension(description, kColourTableExtension, 1);
  else if (const Status status =
               ReplaceExtension(description, kColourTableExtension, heap.Contents(table)))
    return status;
  // 0 says that the table is in the extension, -1 that there is none. Set last, so a failed
  // replacement leaves the old id as it was.
  DescriptionOf(description).colourTableId = table ? 0 : -1;
  return kSuccess;
}

Status GetDescriptionColours(ImageDescHandle description, ColourTable* table) {
  *table = nullptr;
  if (!IsDescription(description)) return kBadParameter;
  const ImageFormatDesc& desc = DescriptionOf(description);
  if (const auto own = FindExtension(description, kColourTableExtension, 1);
      own && desc.colourTableId == 0) {
    *table = heap.NewHandle(own->size(), false);
    // The extension may have moved with the allocation.
    if (*table)
      std::ranges::copy(*FindExtension(description, kColourTableExtension, 1),
                        heap.Contents(*table).begin());
    return heap.LastError();
  }
  // Without a table of its own, a positive id names a standard one; otherwise the depth does.
  // Where there is no standard palette, the table stays null and that is a success.
  const i16 standard = desc.colourTableId > 0 ? desc.colourTableId : desc.depth;
  if (StandardPalette(standard).empty()) return kSuccess;
  *table = NewStandardTable(standard);
  return heap.LastError();
}

Status GetDescriptionProperty(ImageDescHandle description, FourCC propertyClass, FourCC id,
                              u32 size, void* value, u32* used) {
  if (!IsDescription(description)) return kBadParameter;
  if (propertyClass != 'idsc') return kPropertyUnknown;
  std::vector<u8> found;
  if (const auto derived = DerivedSize(description, id)) {
    found.resize(4);
    StoreLittle(found.data(), *derived);
  } else {
    const std::span<const u8> fields = FieldsOf(id);
    const auto extension = FindExtension(description, id, 1);
    // An extension too short for its fields counts as missing; of a longer one only the fields are
    // given out.
    if (fields.empty() || !extension || extension->size() < SizeOfFields(fields))
      return kPropertyUnknown;
    found = SwapFields(extension->first(SizeOfFields(fields)), fields);
  }
  if (size < found.size()) return kPropertySizeWrong;
  std::ranges::copy(found, static_cast<u8*>(value));
  if (used) *used = static_cast<u32>(found.size());
  return kSuccess;
}

// Derived sizes such as 'encw' have no fields, so they can't be set. A handle too short for a
// record is turned down by AddExtension.
Status SetDescriptionProperty(ImageDescHandle description, FourCC propertyClass, FourCC id,
                              u32 size, const void* value) {
  const std::span<const u8> fields = FieldsOf(id);
  if (propertyClass != 'idsc' || fields.empty()) return kPropertyUnknown;
  if (size != SizeOfFields(fields)) return kPropertySizeWrong;
  return ReplaceExtension(description, id,
                          SwapFields({static_cast<const u8*>(value), size}, fields));
}

Status DescribePixMap(PixMapHandle map, ImageDescHandle* description) {
  *description = nullptr;
  if (!map) return kBadParameter;
  const PixMap& source = **map;
  const FourCC format = FormatOf(source);
  *description = heap.NewHandle(0, false);
  if (!*description) return kOutOfMemory;
  // Formats up to 40 are plain depths and become 'raw ' with the format as depth; above that the
  // format itself is the codec type.
  const bool isDepth = format <= 40;
  Status status = ResetDescription(*description, isDepth ? 'raw ' : format, WidthOf(source.bounds),
                                   HeightOf(source.bounds),
                                   static_cast<i16>(isDepth ? format : source.pixelSize));
  const i32 rowBytes = RowBytesOf(source);
  if (status == kSuccess) {
    DescriptionOf(*description).dataSize = rowBytes * HeightOf(source.bounds);
    if (source.colours) status = SetDescriptionColours(*description, source.colours);
  }
  // The row length is stored only where it differs from the one that format and width imply.
  if (status == kSuccess && static_cast<u32>(rowBytes) != RowLength(format, WidthOf(source.bounds)))
    status = SetDescriptionProperty(*description, 'idsc', 'rowb', 4, &rowBytes);
  // The caller gets either a complete description or null.
  if (status != kSuccess) {
    heap.ReleaseHandle(*description);
    *description = nullptr;
  }
  return status;
}
