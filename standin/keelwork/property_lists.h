#pragma once

#include <optional>
#include <span>

#include "standin/keelwork/values.h"

// A tree of objects as bytes, which read back equal on every build. Each object is an atom: 'bool'
// {u8}, 'numb' {the bits of an f64}, 'data' {bytes}, 'text' {UTF-16 units}, 'list' {objects} or
// 'dict' {key, value, key, value ...}; all big-endian. The root stands alone in an atom 'kwpl'.
namespace keelwork {

// Nothing for a tree that holds another kind, or itself.
std::optional<Data> WritePropertyList(KWObject root);

// None for other bytes, and without memory. The access is that of arrays and dictionaries.
Reference ReadPropertyList(std::span<const u8> bytes, Access access);

}  // namespace keelwork
