#pragma once

#include <map>
#include <memory>
#include <string>
#include <vector>

#include "host/components.h"
#include "standin/resources/resource_text.h"

// A component as its library registered it. Numbers of components and of instances never coincide
// and are not given out twice.
struct ComponentEntry {
  Component number;
  ComponentSpec spec;
  std::string name, info;
  ComponentDispatch dispatch;
  std::shared_ptr<const ResourceSet> resources;  // of the component's own file; null without one
  void* refValue = nullptr;
  i32 instances = 0;
  std::map<std::pair<FourCC, i16>, std::vector<u8>> published = {};  // resources by type and id
};

struct InstanceEntry {
  ComponentEntry* component;
  FourCC subtype;  // the one that it was opened with
  void* storage = nullptr;
};

class ComponentRegistry {
 public:
  Component Register(const ComponentSpec& spec, const std::string& name, const std::string& info,
                     ComponentDispatch dispatch, std::shared_ptr<const ResourceSet> resources);
  void Unregister(Component number);  // not while it has instances

  ComponentEntry* FindComponent(Component number);
  InstanceEntry* FindInstance(Instance number);
  ComponentEntry* ComponentOf(u32 componentOrInstance);
  std::shared_ptr<const ResourceSet> ResourcesOf(u32 componentOrInstance);
  Component NextMatch(Component previous, const ComponentSpec& search);

  // Opens an instance and sends it open (-1); on failure *instance is 0.
  Status Open(Component component, Instance* instance);
  Status Close(Instance instance);

  // A component number runs the call on an instance of its own, made for that one call.
  ComponentResult Call(u32 callee, ComponentParamBlock* block);

 private:
  std::vector<std::unique_ptr<ComponentEntry>> components_;  // in the order of registration
  std::map<Instance, InstanceEntry> instances_;
  u32 lastNumber_ = 0x90000000;  // clients must not take them for signed ones
};

extern ComponentRegistry& registry;
