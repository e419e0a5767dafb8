/*
 * Lists registered components and describes them for tests, by walking the host's registry and
 * reading each description.
 */
#pragma once

#include <string>
#include <vector>

#include "host/components.h"
#include "support/code_text.h"

inline ComponentSpec SpecOf(Component component) {
  ComponentSpec spec{};
  HostComponentGetDescription(component, &spec);
  return spec;
}

// For tests of whatever is registered. Type 0 is any.
inline std::vector<Component> AllComponents(FourCC type = 0) {
  std::vector<Component> components;
  const ComponentSpec search{type, 0, 0, 0, 0};
  // Each match is where the next search starts; 0 both begins the walk and ends it.
  for (Component next = 0; (next = HostComponentNextMatch(next, &search)) != 0;)
    components.push_back(next);
  return components;
}

// Joins three codes with spaces, so components that differ only in flags share a name.
inline std::string NameOf(Component component) {
  const ComponentSpec spec = SpecOf(component);
  return CodeText(spec.type) + " " + CodeText(spec.subtype) + " " + CodeText(spec.manufacturer);
}
