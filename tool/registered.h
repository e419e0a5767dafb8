#pragma once

#include <vector>

#include "host/components.h"

inline bool IsRegistered(FourCC type, FourCC subtype) {
  const ComponentSpec wanted{type, subtype, 0, 0, 0};
  return HostComponentNextMatch(0, &wanted) != 0;
}

// The components of a type, or for 0 all, in the order in which they were registered.
inline std::vector<Component> RegisteredAs(FourCC type) {
  const ComponentSpec wanted{type, 0, 0, 0, 0};
  std::vector<Component> all;
  for (Component found = 0; (found = HostComponentNextMatch(found, &wanted)) != 0;)
    all.push_back(found);
  return all;
}
