#include <cstring>
#include <map>
#include <vector>

#include "host/sessions.h"
#include "standin/areas.h"
#include "standin/controls.h"

// What a compression session is to be made with. The values are kept as they were set; sessions
// read them.
struct CompressionOptionsRecord {
  std::map<std::pair<FourCC, FourCC>, std::vector<u8>> properties;
};

// Kept in memory, whatever folder it is given.
struct MultiPassStorageRecord {
  TmpdRecord folder;
  i32 references = 1;
};

namespace {

// The flags are properties of a class of their own.
template <FourCC Flag>
Status SetFlag(CompressionOptions options, u8 on) {
  if (!options) return kBadParameter;
  options->properties[{'flag', Flag}] = {on};
  return kSuccess;
}

void ReleaseStorage(MultiPassStorage storage) {
  if (storage && --storage->references == 0) delete storage;
}

MultiPassStorage* StorageIn(std::vector<u8>& value) {
  return value.size() == sizeof(MultiPassStorage)
             ? reinterpret_cast<MultiPassStorage*>(value.data())
             : nullptr;
}

Status SetProperty(CompressionOptions options, FourCC propertyClass, FourCC id, u32 size,
                   const void* value) {
  if (!options || !value) return kBadParameter;
  if (propertyClass != 'icso') return kPropertyUnknown;
  const u8* bytes = static_cast<const u8*>(value);
  std::vector<u8>& stored = options->properties[{propertyClass, id}];
  if (id == 'imps')
    if (const MultiPassStorage* old = StorageIn(stored)) ReleaseStorage(*old);
  stored.assign(bytes, bytes + size);
  if (id == 'imps')
    if (const MultiPassStorage* added = StorageIn(stored); added && *added) ++(*added)->references;
  return kSuccess;
}

void Release(CompressionOptions options) {
  if (!options) return;
  const auto storage = options->properties.find({'icso', 'imps'});
  if (storage != options->properties.end())
    if (const MultiPassStorage* held = StorageIn(storage->second)) ReleaseStorage(*held);
  delete options;
}

}  // namespace

void ServeCompressionOptions(RoutineTable& host) {
  host.Serve(HostCompressionOptionsNew, [](KWAllocator, CompressionOptions* options) -> Status {
    *options = new CompressionOptionsRecord;
    return kSuccess;
  });
  host.Serve(HostCompressionOptionsSetProperty, SetProperty);
  host.Serve(HostCompressionOptionsSetFlagA, SetFlag<'A   '>);
  host.Serve(HostCompressionOptionsSetFlagB, SetFlag<'B   '>);
  host.Serve(HostCompressionOptionsSetFlagC, SetFlag<'C   '>);
  host.Serve(HostCompressionOptionsSetFlagD, SetFlag<'D   '>);
  host.Serve(HostCompressionOptionsRelease, Release);
  host.Serve(HostMultiPassStorageNew,
             [](u32, const TmpdRecord* folder, u32, u32, MultiPassStorage* storage) -> Status {
               *storage = new MultiPassStorageRecord{*folder};
               return kSuccess;
             });
  host.Serve(HostMultiPassStorageRelease, ReleaseStorage);

  host.Serve(StandInPassFolder,
             [](MultiPassStorage storage) -> const char* { return storage->folder.path; });
  host.Serve(StandInReadCompressionOption,
             [](CompressionOptions options, FourCC propertyClass, FourCC id, u32 size,
                void* value) -> Status {
               const auto found = options->properties.find({propertyClass, id});
               if (found == options->properties.end() || found->second.size() != size)
                 return kPropertyUnknown;
               std::memcpy(value, found->second.data(), size);
               return kSuccess;
             });
}
