/*
 * Makes pixel buffers and converts their attributes from and to dictionaries. ReadAttributes lays
 * a dictionary's values over the defaults already in the structure and then checks the result as a
 * whole; NewAttributeDictionary writes the same three keys.
 */
#include "standin/images/pixel_buffers.h"

#include "standin/drawing/pixel_rows.h"
#include "standin/keelwork/values.h"

namespace {

constexpr std::string_view kFormatKey = "PixelFormatType", kWidthKey = "Width",
                           kHeightKey = "Height";

// False for a value that is no number of 32 bits.
template <class T>
bool ReadAttribute(KWDictionary dictionary, std::string_view key, T& value) {
  const KWObject object = keelwork::Lookup(dictionary, key);
  // A missing key is no error: the value that the caller put there stays.
  if (!object) return true;
  const keelwork::Number* number = keelwork::As<keelwork::Number>(object);
  // The range is checked before the conversion, which is undefined for a floating value outside
  // it; in this negated form a NaN would fail as well.
  if (!number || !(*number >= INT32_MIN && *number <= INT32_MAX)) return false;
  value = static_cast<i32>(*number);
  return true;
}

}  // namespace

PixelBufferRecord::~PixelBufferRecord() {
  // Runs when the buffer is destroyed, so the client may free its bytes from then on; buffers with
  // pixels of their own have no procedure.
  if (release.procedure) release.procedure(release.refCon, release.bytes);
}

Status CheckAttributes(const BufferAttributes& attributes) {
  if (BitsPerPixel(attributes.format) == 0) return kCodecCannotDo;
  return IsMapSize(attributes.width, attributes.height) ? kSuccess : kBadParameter;
}

Status ReadAttributes(KWDictionary dictionary, BufferAttributes& attributes) {
  // Stops at the first bad value, by which time earlier ones may have been replaced, so the
  // attributes are of use only after success.
  const bool read = ReadAttribute(dictionary, kFormatKey, attributes.format) &&
                    ReadAttribute(dictionary, kWidthKey, attributes.width) &&
                    ReadAttribute(dictionary, kHeightKey, attributes.height);
  return read ? CheckAttributes(attributes) : kBadParameter;
}

KWDictionary NewAttributeDictionary(const BufferAttributes& attributes) {
  using namespace keelwork;
  const std::pair<std::string_view, Number> values[] = {{kFormatKey, attributes.format},
                                                        {kWidthKey, attributes.width},
                                                        {kHeightKey, attributes.height}};
  Dictionary dictionary;
  for (const auto& [key, value] : values) dictionary.Store(Reference(Literal(key)), New(value));
  // Fewer than three entries means that storing one of them failed, and an incomplete dictionary
  // is not handed out.
  if (dictionary.entries.size() < std::size(values)) return nullptr;
  return New(std::move(dictionary)).Take<KWDictionary>();
}

CountedObject<PixelBufferRecord> NewPixelBuffer(const BufferAttributes& attributes) {
  return CountedObject<PixelBufferRecord>(NewObject<PixelBufferRecord>(
      PixelStore(attributes.format, attributes.width, attributes.height)));
}
