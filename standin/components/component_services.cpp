#include <algorithm>

#include "host/components.h"
#include "host/handle_bytes.h"
#include "host/length_prefixed.h"
#include "standin/atoms/atom_tree.h"
#include "standin/components/libraries.h"
#include "standin/components/registry.h"
#include "standin/memory/heap.h"
#include "standin/resources/resource_files.h"
#include "standin/routine_table.h"
#include "standin/test_orders.h"

namespace {

Status OpenDefault(FourCC type, FourCC subtype, Instance* instance) {
  return registry.Open(FirstComponent(type, subtype), instance);
}

// The resource file of a new component is the current file.
Component Register(const ComponentSpec* spec, ComponentDispatch dispatch, i16, Handle name, Handle,
                   Handle) {
  return registry.Register(*spec, std::string(TextInField(HandleBytes(name))), "", dispatch,
                           ResourcesOf(CurrentResourceFile()));
}

Status SetText(Handle handle, const std::string& text) {
  if (!handle) return kSuccess;
  const std::size_t length = std::min<std::size_t>(text.size(), 255);
  if (!heap.ResizeHandle(handle, static_cast<u32>(length + 1))) return heap.LastError();
  u8* bytes = heap.Contents(handle).data();
  bytes[0] = static_cast<u8>(length);
  std::copy_n(text.begin(), length, bytes + 1);
  return kSuccess;
}

Status FetchPublished(Component component, FourCC type, i16 id, Handle* resource) {
  *resource = nullptr;
  const ComponentEntry* const entry = registry.ComponentOf(component);
  if (!entry) return kResourceMissing;
  const auto found = entry->published.find({type, id});
  if (found == entry->published.end()) return kResourceMissing;
  *resource = heap.NewHandle(found->second.size(), false);
  if (*resource) std::ranges::copy(found->second, heap.Contents(*resource).begin());
  return heap.LastError();
}

Status ListPublished(FourCC type, i16 id, u32, const ComponentSpec* search,
                     ResourceSupplier supplier, void* refCon, AtomContainer* container) {
  *container = nullptr;
  std::vector<u8> tree = EmptyAtomTree();
  for (Component component = 0; (component = HostComponentNextMatch(component, search));) {
    OwnedHandle resource;
    Status status = FetchPublished(component, type, id, resource.Out());
    if (status == kResourceMissing && supplier)
      status = supplier(component, type, id, refCon, resource.Out());
    if (status == kOutOfMemory) return status;
    if (status != kSuccess || !resource) continue;
    const Atom entry = InsertInAtom(&tree, 0, MakeAtom('comp', static_cast<i32>(component), {}), 1);
    InsertInAtom(&tree, entry, MakeAtom(type, 1, heap.Contents(resource.Get())), 1);
  }
  return HostHandleFromBytes(tree.data(), container, static_cast<u32>(tree.size()));
}

Status GetDescription(u32 component, ComponentSpec* spec, Handle name, Handle info, Handle icon) {
  const ComponentEntry* entry = registry.ComponentOf(component);
  if (!entry) return kBadParameter;
  if (spec) *spec = entry->spec;
  if (const InstanceEntry* instance = registry.FindInstance(component); instance && spec)
    spec->subtype = instance->subtype;
  if (icon) heap.ResizeHandle(icon, 0);
  const Status status = SetText(name, entry->name);
  return status ? status : SetText(info, entry->info);
}

// Of a component's own file, which need not be open.
const Resource* OwnResource(Instance component, FourCC type, i16 id) {
  const auto resources = registry.ResourcesOf(component);
  return resources ? resources->Find(type, id) : nullptr;
}

Status LoadOwnResource(Instance component, FourCC type, i16 id, Handle* handle) {
  *handle = nullptr;
  const Resource* resource = OwnResource(component, type, id);
  if (!resource) return SetResourceError(kResourceMissing);
  *handle = heap.NewHandle(resource->bytes.size(), false);
  if (*handle) std::ranges::copy(resource->bytes, heap.Contents(*handle).begin());
  return SetResourceError(heap.LastError());
}

}  // namespace

void ServeComponents(RoutineTable& host) {
  host.Serve(HostComponentNextMatch, [](Component previous, const ComponentSpec* search) {
    return NextComponent(previous, *search);
  });
  host.Serve(HostComponentGetDescription, GetDescription);
  host.Serve(HostComponentRegister, Register);
  host.Serve(HostComponentRegisterResourceFile, RegisterResourceFile);
  host.Serve(StandInUnregisterComponent,
             [](Component component) { registry.Unregister(component); });

  host.Serve(HostComponentOpenInstanceOut, [](Component component, Instance* instance) {
    return registry.Open(component, instance);
  });
  host.Serve(HostComponentOpenInstance, [](Component component) {
    Instance instance;
    registry.Open(component, &instance);
    return instance;
  });
  host.Serve(HostComponentOpenDefaultOut, OpenDefault);
  host.Serve(HostComponentOpenDefault, [](FourCC type, FourCC subtype) {
    Instance instance;
    OpenDefault(type, subtype, &instance);
    return instance;
  });
  host.Serve(HostComponentCloseInstance,
             [](Instance instance) { return registry.Close(instance); });

  host.Serve(HostComponentSetStorage, [](Instance self, void* record) {
    if (InstanceEntry* instance = registry.FindInstance(self)) instance->storage = record;
  });
  host.Serve(HostComponentGetStorage, [](Instance self) {
    const InstanceEntry* instance = registry.FindInstance(self);
    return instance ? instance->storage : nullptr;
  });
  host.Serve(HostComponentSetRefValue, [](Instance self, void* value) {
    if (ComponentEntry* component = registry.ComponentOf(self)) component->refValue = value;
    if (heap.IsHandle(static_cast<Handle>(value))) heap.KeepForGood(static_cast<Handle>(value));
  });
  host.Serve(HostComponentGetRefValue, [](Instance self) {
    const ComponentEntry* component = registry.ComponentOf(self);
    return component ? component->refValue : nullptr;
  });

  host.Serve(HostComponentInvoke, [](Instance callee, ComponentParamBlock* block) {
    return registry.Call(callee, block);
  });
  host.Serve(HostComponentDelegate, [](ComponentParamBlock* block, Instance instance) {
    return instance == 0 ? kSelectorUnsupported : registry.Call(instance, block);
  });

  host.Serve(HostComponentLoadResource, LoadOwnResource);
  host.Serve(HostComponentLoadIndexedString,
             [](Instance component, u8* text, i16 listId, i16 index) {
               return CopyListedString(OwnResource(component, 'STR#', listId), index, text);
             });
  host.Serve(HostComponentFetchPublicResource, FetchPublished);
  host.Serve(HostComponentListPublicResources, ListPublished);
  host.Serve(StandInPublishResource,
             [](Component component, FourCC type, i16 id, u32 size, const void* bytes) {
               const u8* from = static_cast<const u8*>(bytes);
               if (ComponentEntry* entry = registry.FindComponent(component))
                 entry->published[{type, id}].assign(from, from + size);
             });
}
