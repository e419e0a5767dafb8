#include <algorithm>

#include "host/length_prefixed.h"
#include "host/resources.h"
#include "standin/components/registry.h"
#include "standin/data/data_reference.h"
#include "standin/data/resource_storage.h"
#include "standin/memory/heap.h"
#include "standin/resource_orders.h"
#include "standin/resources/resource_files.h"
#include "standin/routine_table.h"

namespace {

ResFile OpenComponentFile(Instance component) {
  const auto resources = registry.ResourcesOf(component);
  SetResourceError(resources ? kSuccess : kResourceFileMissing);
  return resources ? OpenResourceFile(resources) : ResFile{-1};
}

Status OpenFileOfAlias(Handle alias, i8 permission, ResFile* file, i32) {
  constexpr i8 kReadAndWrite = 3;
  *file = -1;
  DataReference reference;
  if (const Status status = ReadDataReference(alias, 'alis', reference))
    return SetResourceError(status);
  const PlaceAccess access = permission == kReadAndWrite ? PlaceAccess::kWrite : PlaceAccess::kRead;
  return SetResourceError(OpenStoredResources(reference.path, access, *file));
}

i16 CountResources(FourCC type) {
  SetResourceError(kSuccess);
  const auto file = ResourcesOf(CurrentResourceFile());
  return static_cast<i16>(file ? std::ranges::count(file->resources, type, &Resource::type) : 0);
}

}  // namespace

void ServeResources(RoutineTable& host) {
  host.Serve(HostCurrentResourceFile, CurrentResourceFile);
  host.Serve(HostUseResourceFile, UseResourceFile);
  host.Serve(HostResourceError, ResourceError);

  host.Serve(HostComponentResourceFileOpen, OpenComponentFile);
  host.Serve(HostComponentResourceFileOpenOut, [](Instance component, ResFile* file) {
    *file = OpenComponentFile(component);
    return ResourceError();
  });
  static bool lacksShared;
  host.Serve(StandInLackSharedResources, [](Bool8 lacking) { lacksShared = lacking != 0; });
  host.Serve(HostSharedResourceFileOpen, [](ResFile* file) {
    if (lacksShared) return SetResourceError(kResourceFileMissing);
    static const auto shared = std::make_shared<const ResourceSet>();
    *file = OpenResourceFile(shared);
    return SetResourceError(kSuccess);
  });
  host.Serve(HostAliasResourceFileOpen, OpenFileOfAlias);
  host.Serve(HostComponentResourceFileClose, CloseResourceFile);
  host.ServeSame(HostResourceFileClose, HostComponentResourceFileClose);
  host.ServeSame(HostSharedResourceFileClose, HostComponentResourceFileClose);
  host.ServeSame(HostAliasResourceFileClose, HostComponentResourceFileClose);

  host.Serve(HostResourceGet, GetResource);
  host.Serve(HostResourceGetFromCurrentFile, GetResourceFromCurrentFile);
  host.Serve(HostResourceCount, CountResources);
  host.Serve(HostResourceGetIndexed, GetIndexedResource);
  host.Serve(HostResourceSetLoading, [](Bool8 on) { SetResourceLoading(on != 0); });
  host.Serve(HostResourceLoad, LoadResource);
  host.Serve(HostResourceDetach, [](Handle handle) {
    SetResourceError(ForgetResource(handle) ? kSuccess : kResourceMissing);
  });
  host.Serve(HostResourceRelease, [](Handle handle) {
    SetResourceError(kSuccess);
    if (ForgetResource(handle)) heap.ReleaseHandle(handle);
  });

  host.Serve(HostResourceAdd, [](Handle data, FourCC type, i16 id, PString name) {
    AddResource(data, type, id, std::string(name ? TextOf(name) : ""));
  });
  host.Serve(HostResourceWrite, [](Handle handle) { WriteResource(handle); });
  host.Serve(HostResourceFileUpdate, [](ResFile file) { StoreResourceFile(file); });

  host.Serve(HostGetIndexedString, [](u8* text, i16 listId, i16 index) {
    CopyListedString(FindResource('STR#', listId), index, text);
  });
  host.Serve(HostStringListCopyEntry, [](i16 listId, i16 index, u8* text) {
    return CopyListedString(FindResource('STR#', listId), index, text);
  });
}
