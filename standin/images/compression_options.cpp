/*
 * Keeps session options as raw bytes under a class and an id, after checking the id and size
 * against a table. Two ids stand for resources: a 'cost' handle is duplicated and an 'imps'
 * storage is retained on setting. Both are given back when the value is replaced or the record is
 * destroyed.
 */
#include "standin/images/compression_options.h"

#include <algorithm>

#include "standin/memory/counted_objects.h"
#include "standin/memory/handles.h"

namespace {

struct Property {
  FourCC id;
  u32 size;
};
// The sizes are exact, but for 'hard', where 8 is the size of one element.
constexpr Property kProperties[] = {
    {'imco', 4},
    {'cost', sizeof(Handle)},
    {'imps', sizeof(MultiPassStorage)},
    {'deep', 4},
    {'qual', 4},
    {'kyfr', 4},
    {'aver', 4},
    {'psfr', 4},
    {'frco', 8},
    {'fran', 4},
    {'hard', 8},
    {'ends', 2},
    {'scam', 4},
    {'exsf', 4},
    {'clap', 32},
    {'pasp', 8},
};

template <class T>
T& ValueIn(std::vector<u8>& value) {
  return *reinterpret_cast<T*>(value.data());
}

// Options keep a codec's settings and the storage of passes for themselves.
Status Keep(FourCC id, std::vector<u8>& value) {
  if (id == 'cost') {
    ValueIn<Handle>(value) = DuplicateHandle(ValueIn<Handle>(value));
    return heap.LastError();
  }
  if (id != 'imps') return kSuccess;
  const MultiPassStorage storage = ValueIn<MultiPassStorage>(value);
  return RetainObject(storage) == storage ? kSuccess : kBadParameter;
}
void LetGo(FourCC id, std::vector<u8>& value) {
  // Empty is what a first setting swaps out, so there is nothing to give back.
  if (value.empty()) return;
  if (id == 'cost') heap.ReleaseHandle(ValueIn<Handle>(value));
  if (id == 'imps') ReleaseObject(ValueIn<MultiPassStorage>(value));
}

}  // namespace

Status SetCompressionOption(CompressionOptions options, FourCC propertyClass, FourCC id, u32 size,
                            const void* value) {
  if (!Alive(options) || !value) return kBadParameter;
  const auto* property = std::ranges::find(kProperties, id, &Property::id);
  if (propertyClass != 'icso' || property == std::end(kProperties)) return kPropertyUnknown;
  const bool isList = id == 'hard';  // of limits
  if (isList ? size % property->size != 0 : size != property->size) return kPropertySizeWrong;

  const u8* bytes = static_cast<const u8*>(value);
  std::vector<u8> kept(bytes, bytes + size);
  // Works on the copy before the map is touched, so a failure leaves the earlier value in place.
  if (const Status status = Keep(id, kept)) return status;
  std::vector<u8>& stored = options->properties[{propertyClass, id}];
  // The new value is already retained when the old one is let go; setting the same storage twice
  // therefore never drops its last reference in between.
  stored.swap(kept);
  LetGo(id, kept);
  return kSuccess;
}

CompressionOptionsRecord::~CompressionOptionsRecord() {
  for (auto& [key, value] : properties) LetGo(key.second, value);
}
