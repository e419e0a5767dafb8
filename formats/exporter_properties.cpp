/*
 * Answers info, get and set requests for five properties: a movie, and four measurements of it.
 * The table is rebuilt from the exporter at each request, because the flags of the measurements
 * depend on whether sizeMovie is set. A caller therefore sets 'pfsm' first and then reads the
 * sizes, which are measured at the time of reading.
 */
#include "formats/exporter_properties.h"

#include <array>

#include "host/rectangles.h"

namespace formats {
namespace {

std::array<Property, 5> SizeProperties(const Exporter& exporter) {
  const u32 flags = exporter.sizeMovie ? Property::kReadable : Property::kReadableLater;
  return {{{'spit', 'pfsm', 'moov', sizeof(Movie), Property::kReadWrite},
           {'spit', 'dedw', 'long', sizeof(i32), flags},
           {'spit', 'dedh', 'long', sizeof(i32), flags},
           {'spit', 'derw', 'long', sizeof(i32), flags},
           {'spit', 'derh', 'long', sizeof(i32), flags}}};
}

}  // namespace

// The order decides which error wins when several apply, with a null value reported last. A buffer
// may be larger than the row: 8 bytes will do for a 4-byte i32.
Status CheckGetting(const Property* row, u32 bufferSize, const void* value, Status notReadable) {
  if (!row) return kPropertyUnknown;
  if (row->size > bufferSize) return kBadValueSize;
  if (!(row->flags & Property::kReadable)) return notReadable;
  return value ? kSuccess : kBadParameter;
}

// Unlike getting, this reports a null value before an unknown row, and the size must match
// exactly.
Status CheckSetting(const Property* row, u32 size, const void* value) {
  if (!value) return kBadParameter;
  if (!row) return kPropertyUnknown;
  if (row->size != size) return kBadValueSize;
  return row->flags & Property::kSettable ? kSuccess : kPropertyNotSettable;
}

Status MeasureMovieBox(Exporter& exporter, FourCC id, i32& pixels) {
  Rect box{};
  HostMovieGetBox(exporter.sizeMovie, &box);
  pixels = AsksForWidth(id) ? WidthOf(box) : HeightOf(box);
  return kSuccess;
}

ComponentResult GetSizePropertyInfo(Exporter* exporter, FourCC propertyClass, FourCC id,
                                    FourCC* type, u32* size, u32* flags) {
  constexpr Property kUnknown{0, 0, 0, 0, Property::kReadWrite};
  if (propertyClass != 'spit') return kPropertyUnknown;
  const auto table = SizeProperties(*exporter);
  const Property* const row = FindProperty(table, propertyClass, id);
  // An unknown id still fills the outputs, from kUnknown, although the result is an error. A wrong
  // class has returned earlier and leaves them untouched.
  DescribeProperty(row ? *row : kUnknown, type, size, flags);
  return row ? kSuccess : kPropertyUnknown;
}

Status ReadSizeProperty(Exporter& exporter, MeasureProc measure, FourCC propertyClass, FourCC id,
                        u32 bufferSize, void* value, u32* sizeUsed) {
  const auto table = SizeProperties(exporter);
  const Property* const row = FindProperty(table, propertyClass, id);
  // Past this check row and value are not null and the buffer holds row->size bytes, on which the
  // lines below rely.
  if (const Status status = CheckGetting(row, bufferSize, value, kPropertyNotReady)) return status;
  if (id == 'pfsm') {
    StorePropertyValue(value, exporter.sizeMovie);
  } else {
    i32 pixels = 0;
    if (const Status status = measure(exporter, id, pixels)) return status;
    StorePropertyValue(value, pixels);
  }
  if (sizeUsed) *sizeUsed = row->size;
  return kSuccess;
}

ComponentResult SetSizeProperty(Exporter* exporter, FourCC propertyClass, FourCC id, u32 size,
                                const void* value) {
  const auto table = SizeProperties(*exporter);
  if (const Status status = CheckSetting(FindProperty(table, propertyClass, id), size, value))
    return status;
  // Only the 'pfsm' row is kReadWrite, so a value that gets here is a Movie. Setting a null one
  // puts the four sizes back to kReadableLater.
  exporter->sizeMovie = LoadPropertyValue<Movie>(value);
  return kSuccess;
}

}  // namespace formats
