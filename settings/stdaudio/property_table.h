#pragma once

#include "runtime/property_table.h"
#include "settings/stdaudio/change.h"

namespace stdaudio {

constexpr FourCC kOwnClass = 'scda';

// A size of 0 is that of a value whose size varies.
struct PropertyRow : Property {
  // The value as the settings hold it; nothing while there is none. Null where get makes it.
  std::optional<ByteView> (*stored)(const Settings& settings) = nullptr;
  AudioStatus (*get)(Audio& audio, void* value) = nullptr;
  AudioStatus (*set)(Change& change, ByteView value) = nullptr;
};

// In the order of the list that clients read.
std::span<const PropertyRow> PropertyTable();
// With the size and the flags that it has now.
Property CurrentState(const Audio& audio, const PropertyRow& row);

}  // namespace stdaudio
