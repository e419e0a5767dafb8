#include <cstring>

#include "host/sessions.h"
#include "standin/images/compression_options.h"
#include "standin/memory/counted_objects.h"
#include "standin/routine_table.h"
#include "standin/test_orders.h"

namespace {

// The flags are properties of a class of their own.
template <FourCC Flag>
Status SetFlag(CompressionOptions options, u8 on) {
  if (!Alive(options)) return kBadParameter;
  // Stored as a single byte, because sessions read flags as a u8 and a value of another size
  // counts as absent. SetCompressionOption refuses this class, so flags come in only here.
  options->properties[{'flag', Flag}] = {on};
  return kSuccess;
}

}  // namespace

void ServeCompressionOptions(RoutineTable& host) {
  host.Serve(HostCompressionOptionsNew, [](KWAllocator, CompressionOptions* options) -> Status {
    *options = NewObject<CompressionOptionsRecord>();
    return *options ? kSuccess : kOutOfMemory;
  });
  host.Serve(HostCompressionOptionsSetProperty, SetCompressionOption);
  host.Serve(HostCompressionOptionsAllowTemporal, SetFlag<'temp'>);
  host.Serve(HostCompressionOptionsAllowReordering, SetFlag<'reor'>);
  host.Serve(HostCompressionOptionsSetUnusedFlag, SetFlag<'none'>);
  host.Serve(HostCompressionOptionsAllowDropping, SetFlag<'drop'>);
  host.Serve(HostCompressionOptionsRelease, ReleaseObject<CompressionOptionsRecord>);
  host.Serve(HostMultiPassStorageNew,
             [](u32, const TmpdRecord* folder, u32, u32, MultiPassStorage* storage) -> Status {
               *storage = NewObject<MultiPassStorageRecord>(*folder);
               return *storage ? kSuccess : kOutOfMemory;
             });
  host.Serve(HostMultiPassStorageRelease, ReleaseObject<MultiPassStorageRecord>);

  host.Serve(StandInPassFolder, [](MultiPassStorage storage) -> const char* {
    return Alive(storage) ? storage->folder.path : nullptr;
  });
  host.Serve(StandInReadCompressionOption,
             [](CompressionOptions options, FourCC propertyClass, FourCC id, u32 size,
                void* value) -> Status {
               if (!Alive(options)) return kBadParameter;
               const auto found = options->properties.find({propertyClass, id});
               // The size must match exactly: a 'hard' list of two limits is read with 16. For
               // 'cost' and 'imps' the caller gets the options' own handle or storage, without a
               // reference added.
               if (found == options->properties.end() || found->second.size() != size)
                 return kPropertyUnknown;
               std::memcpy(value, found->second.data(), size);
               return kSuccess;
             });
}
