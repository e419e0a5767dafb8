#include <algorithm>
#include <cstring>
#include <map>
#include <vector>

#include "host/memory.h"
#include "host/sessions.h"
#include "standin/areas.h"
#include "standin/memory/heap.h"
#include "standin/memory/objects.h"
#include "standin/test_orders.h"

// What a compression session is to be made with. The values are kept as they were set; sessions
// read them.
struct CompressionOptionsRecord {
  std::map<std::pair<FourCC, FourCC>, std::vector<u8>> properties;
};

// Kept in memory, whatever folder it is given.
struct MultiPassStorageRecord {
  explicit MultiPassStorageRecord(const TmpdRecord& given) : folder(given) {}

  TmpdRecord folder;
  i32 references = 1;
};

namespace {

// The flags are properties of a class of their own.
template <FourCC Flag>
Status SetFlag(CompressionOptions options, u8 on) {
  if (!Alive(options)) return kBadParameter;
  options->properties[{'flag', Flag}] = {on};
  return kSuccess;
}

void ReleaseStorage(MultiPassStorage storage) {
  if (Alive(storage) && --storage->references == 0) DeleteObject(storage);
}

struct Property {
  FourCC id;
  u32 size;
};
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
  if (id == 'cost') return HostHandleDuplicateInPlace(&ValueIn<Handle>(value));
  if (id != 'imps') return kSuccess;
  const MultiPassStorage storage = ValueIn<MultiPassStorage>(value);
  if (!Alive(storage)) return storage ? kBadParameter : kSuccess;
  ++storage->references;
  return kSuccess;
}
void LetGo(FourCC id, std::vector<u8>& value) {
  if (value.empty()) return;
  if (id == 'cost') heap.ReleaseHandle(ValueIn<Handle>(value));
  if (id == 'imps') ReleaseStorage(ValueIn<MultiPassStorage>(value));
}

Status SetProperty(CompressionOptions options, FourCC propertyClass, FourCC id, u32 size,
                   const void* value) {
  if (!Alive(options) || !value) return kBadParameter;
  const auto* property = std::ranges::find(kProperties, id, &Property::id);
  if (propertyClass != 'icso' || property == std::end(kProperties)) return kPropertyUnknown;
  const bool isList = id == 'hard';  // of limits
  if (isList ? size % property->size != 0 : size != property->size) return kPropertySizeWrong;

  const u8* bytes = static_cast<const u8*>(value);
  std::vector<u8> kept(bytes, bytes + size);
  if (const Status status = Keep(id, kept)) return status;
  std::vector<u8>& stored = options->properties[{propertyClass, id}];
  stored.swap(kept);
  LetGo(id, kept);
  return kSuccess;
}

void Release(CompressionOptions options) {
  if (!Alive(options)) return;
  for (auto& [key, value] : options->properties) LetGo(key.second, value);
  DeleteObject(options);
}

}  // namespace

void ServeCompressionOptions(RoutineTable& host) {
  host.Serve(HostCompressionOptionsNew, [](KWAllocator, CompressionOptions* options) -> Status {
    *options = NewObject<CompressionOptionsRecord>();
    return *options ? kSuccess : kOutOfMemory;
  });
  host.Serve(HostCompressionOptionsSetProperty, SetProperty);
  host.Serve(HostCompressionOptionsSetFlagA, SetFlag<'A   '>);
  host.Serve(HostCompressionOptionsSetFlagB, SetFlag<'B   '>);
  host.Serve(HostCompressionOptionsSetFlagC, SetFlag<'C   '>);
  host.Serve(HostCompressionOptionsSetFlagD, SetFlag<'D   '>);
  host.Serve(HostCompressionOptionsRelease, Release);
  host.Serve(HostMultiPassStorageNew,
             [](u32, const TmpdRecord* folder, u32, u32, MultiPassStorage* storage) -> Status {
               *storage = NewObject<MultiPassStorageRecord>(*folder);
               return *storage ? kSuccess : kOutOfMemory;
             });
  host.Serve(HostMultiPassStorageRelease, ReleaseStorage);

  host.Serve(StandInPassFolder, [](MultiPassStorage storage) -> const char* {
    return Alive(storage) ? storage->folder.path : nullptr;
  });
  host.Serve(StandInReadCompressionOption,
             [](CompressionOptions options, FourCC propertyClass, FourCC id, u32 size,
                void* value) -> Status {
               if (!Alive(options)) return kBadParameter;
               const auto found = options->properties.find({propertyClass, id});
               if (found == options->properties.end() || found->second.size() != size)
                 return kPropertyUnknown;
               std::memcpy(value, found->second.data(), size);
               return kSuccess;
             });
}
