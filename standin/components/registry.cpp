#include "standin/components/registry.h"

#include <algorithm>

#include "standin/memory/call_origin.h"

ComponentRegistry& registry = *new ComponentRegistry;

namespace {

constexpr ComponentResult kInvalidInstance = static_cast<ComponentResult>(0x80008001);

bool Matches(const ComponentSpec& spec, const ComponentSpec& search) {
  const auto same = [](FourCC value, FourCC sought) { return sought == 0 || value == sought; };
  return same(spec.type, search.type) && same(spec.subtype, search.subtype) &&
         same(spec.manufacturer, search.manufacturer) &&
         (spec.flags & search.flagsMask) == (search.flags & search.flagsMask);
}

}  // namespace

Component ComponentRegistry::Register(const ComponentSpec& spec, const std::string& name,
                                      const std::string& info, ComponentDispatch dispatch,
                                      std::shared_ptr<const ResourceSet> resources) {
  components_.push_back(std::make_unique<ComponentEntry>(
      ComponentEntry{++lastNumber_, spec, name, info, dispatch, std::move(resources)}));
  return lastNumber_;
}

void ComponentRegistry::Unregister(Component number) {
  std::erase_if(components_, [number](const auto& component) {
    return component->number == number && component->instances == 0;
  });
}

ComponentEntry* ComponentRegistry::FindComponent(Component number) {
  const auto found = std::ranges::lower_bound(
      components_, number, {}, [](const auto& component) { return component->number; });
  return found != components_.end() && (*found)->number == number ? found->get() : nullptr;
}

InstanceEntry* ComponentRegistry::FindInstance(Instance number) {
  const auto found = instances_.find(number);
  return found == instances_.end() ? nullptr : &found->second;
}

ComponentEntry* ComponentRegistry::ComponentOf(u32 componentOrInstance) {
  const InstanceEntry* instance = FindInstance(componentOrInstance);
  return instance ? instance->component : FindComponent(componentOrInstance);
}

std::shared_ptr<const ResourceSet> ComponentRegistry::ResourcesOf(u32 componentOrInstance) {
  const ComponentEntry* entry = ComponentOf(componentOrInstance);
  return entry ? entry->resources : nullptr;
}

Component ComponentRegistry::NextMatch(Component previous, const ComponentSpec& search) {
  for (const auto& component : components_)
    if (component->number > previous && Matches(component->spec, search)) return component->number;
  return 0;
}

Status ComponentRegistry::Open(Component component, Instance* instance) {
  *instance = 0;
  ComponentEntry* entry = FindComponent(component);
  if (!entry) return kNoComponent;
  const Instance number = ++lastNumber_;
  instances_[number] = {entry, entry->spec.subtype};
  ++entry->instances;

  ComponentParamBlock open{0, 4, -1, {number}};
  const ComponentResult result = Call(number, &open);
  if (result != 0) {
    Close(number);
    return static_cast<Status>(result);
  }
  *instance = number;
  return kSuccess;
}

Status ComponentRegistry::Close(Instance instance) {
  if (instance == 0) return kSuccess;
  const InstanceEntry* entry = FindInstance(instance);
  if (!entry) return kBadParameter;
  ComponentParamBlock close{0, 4, -2, {instance}};
  const ComponentResult result = Call(instance, &close);
  --entry->component->instances;
  instances_.erase(instance);
  return static_cast<Status>(result);
}

ComponentResult ComponentRegistry::Call(u32 callee, ComponentParamBlock* block) {
  if (const InstanceEntry* instance = FindInstance(callee)) {
    const ComponentSpec& spec = instance->component->spec;
    const RunningCall running({spec.type, spec.subtype, spec.manufacturer, block->selector});
    return instance->component->dispatch(block, instance->storage);
  }
  if (!FindComponent(callee)) return kInvalidInstance;
  Instance temporary;
  if (const Status status = Open(callee, &temporary)) return status;
  const ComponentResult result = Call(temporary, block);
  Close(temporary);
  return result;
}
