#pragma once

#include <algorithm>
#include <optional>

#include "codecs/jpeg/markers.h"
#include "codecs/jpeg/quantisation.h"
#include "codecs/zigzag.h"
#include "support/byte_reader.h"

namespace jpeg {

using CustomQuantTables = std::array<std::optional<QuantTable>, 2>;  // luminance, chrominance

// The 8-bit tables 0 and 1 in a row of DQT segments; none at all when anything else is there.
inline CustomQuantTables ReadQuantTableSegments(std::span<const u8> segments) {
  CustomQuantTables tables;
  for (ByteReader reader(segments); !reader.AtEnd();) {
    if (reader.Big<u16>() != (0xFF00 | kQuantTables)) return {};
    ByteReader payload(reader.Take(std::size_t{reader.Big<u16>()} - sizeof(u16)));
    if (!reader.Ok()) return {};
    while (!payload.AtEnd()) {
      const u8 id = payload.Big<u8>();
      if (id >= tables.size()) return {};
      QuantTable& table = tables[id].emplace();
      for (const u8 place : kZigzag) table[place] = std::max<u8>(payload.Big<u8>(), 1);
      if (!payload.Ok()) return {};
    }
  }
  return tables;
}

}  // namespace jpeg
