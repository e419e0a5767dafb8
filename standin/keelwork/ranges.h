#pragma once

#include <algorithm>
#include <span>

#include "host/keelwork.h"

namespace keelwork {

// The items that lie in a client's range; none of a container that is not there.
template <class Container>
std::span<typename Container::value_type> InRange(Container* container, KWRange range) {
  if (!container) return {};
  const i64 size = std::ssize(*container);
  const i64 first = std::clamp<i64>(range.start, 0, size);
  const i64 last = std::clamp(i64{range.start} + range.length, first, size);
  return {container->begin() + first, container->begin() + last};
}

}  // namespace keelwork
