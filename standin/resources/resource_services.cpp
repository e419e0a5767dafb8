#include <algorithm>

#include "host/resources.h"
#include "standin/components/registry.h"
#include "standin/memory/heap.h"
#include "standin/resources/resource_files.h"
#include "standin/routine_table.h"

namespace {

ResFile OpenComponentFile(Instance component) {
  const auto resources = registry.ResourcesOf(component);
  SetResourceError(resources ? kSuccess : kResourceFileMissing);
  return resources ? OpenResourceFile(resources) : ResFile{-1};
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
  host.Serve(HostSharedResourceFileOpen, [](ResFile* file) {
    static const auto shared = std::make_shared<const ResourceSet>();
    *file = OpenResourceFile(shared);
    return SetResourceError(kSuccess);
  });
  host.Serve(HostComponentResourceFileClose, CloseResourceFile);
  host.ServeSame(HostResourceFileClose, HostComponentResourceFileClose);
  host.ServeSame(HostSharedResourceFileClose, HostComponentResourceFileClose);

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

  host.Serve(HostGetIndexedString, [](u8* text, i16 listId, i16 index) {
    CopyListedString(FindResource('STR#', listId), index, text);
  });
  host.Serve(HostStringListCopyEntry, [](i16 listId, i16 index, u8* text) {
    return CopyListedString(FindResource('STR#', listId), index, text);
  });
}
