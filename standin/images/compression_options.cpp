#include <cstring>
#include <map>
#include <vector>

#include "host/sessions.h"
#include "standin/areas.h"
#include "standin/controls.h"
#include "standin/memory/heap.h"

// Options of compression sessions, and the storage that the passes of one session share.

struct MultiPassStorageRecord {
  int references = 1;
  TmpdRecord folder;
};

struct CompressionOptionsRecord {
  ~CompressionOptionsRecord() { HostMultiPassStorageRelease(storage); }

  int references = 1;
  MultiPassStorage storage = nullptr;
  std::map<FourCC, std::vector<u8>> values;
};

namespace {

template <class Record>
void Release(Record* record) {
  if (record && --record->references == 0) delete record;
}

Status SetOption(CompressionOptions options, FourCC propertyClass, FourCC id, u32 size,
                 const void* value) {
  if (propertyClass != 'icso') return kPropertyUnknown;
  std::span<const u8> bytes(static_cast<const u8*>(value), size);
  if (id == 'cost') {
    bytes = heap.Contents(*static_cast<const Handle*>(value));
  } else if (id == 'imps') {
    HostMultiPassStorageRelease(options->storage);
    options->storage = *static_cast<const MultiPassStorage*>(value);
    ++options->storage->references;
    bytes = {reinterpret_cast<const u8*>(&options->storage->folder), sizeof(TmpdRecord)};
  }
  options->values[id].assign(bytes.begin(), bytes.end());
  return kSuccess;
}

template <FourCC Id>
Status SetFlag(CompressionOptions options, u8 on) {
  return SetOption(options, 'icso', Id, sizeof on, &on);
}

}  // namespace

void ServeCompressionOptions(RoutineTable& host) {
  host.Serve(HostCompressionOptionsNew, [](KWAllocator, CompressionOptions* options) -> Status {
    *options = new CompressionOptionsRecord;
    return kSuccess;
  });
  host.Serve(HostCompressionOptionsSetProperty, SetOption);
  host.Serve(HostCompressionOptionsSetFlagA, SetFlag<'flgA'>);
  host.Serve(HostCompressionOptionsSetFlagB, SetFlag<'flgB'>);
  host.Serve(HostCompressionOptionsSetFlagC, SetFlag<'flgC'>);
  host.Serve(HostCompressionOptionsSetFlagD, SetFlag<'flgD'>);
  host.Serve(HostCompressionOptionsRelease, Release<CompressionOptionsRecord>);
  host.Serve(HostMultiPassStorageNew,
             [](u32, const TmpdRecord* folder, u32, u32, MultiPassStorage* storage) -> Status {
               *storage = new MultiPassStorageRecord{1, *folder};
               return kSuccess;
             });
  host.Serve(HostMultiPassStorageRelease, Release<MultiPassStorageRecord>);

  host.Serve(StandInReadCompressionOption,
             [](CompressionOptions options, FourCC id, u32 size, void* value) -> Bool8 {
               const auto found = options->values.find(id);
               if (found == options->values.end() || found->second.size() != size) return 0;
               std::memcpy(value, found->second.data(), size);
               return 1;
             });
}
