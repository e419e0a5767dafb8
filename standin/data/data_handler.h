#pragma once

#include <set>

#include "host/types.h"
#include "standin/data/places.h"

// What the rest of the host knows of its data handlers.

// Null unless the instance is one of them and has its file open for writing.
SharedPlace PlaceWrittenBy(Instance handler);

// By a test's order.
inline std::set<i16> selectorsThatDataHandlersLack;
