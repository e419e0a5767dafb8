#pragma once

#include <cstring>
#include <optional>
#include <span>
#include <vector>

#include "settings/records.h"

namespace settings {

// The settings of one compression, as records that each have a four-character type and some data;
// the first record of a type counts. Data are in native byte order. Flat() gives the form in which
// settings are stored and handed to others.
class SettingsChain {
 public:
  SettingsChain() = default;

  // Reads a flat chain, whatever the bytes are: it ends at the first record that does not fit, and
  // records whose data have the wrong size for their type are left out. A chain in native byte
  // order is read as well.
  explicit SettingsChain(std::span<const u8> flat);

  std::vector<u8> Flat() const;

  std::optional<std::span<const u8>> Find(FourCC type) const;
  void Set(FourCC type, std::span<const u8> data);
  void Remove(FourCC type);

  // Nothing when the record is missing or of another size.
  template <class T>
  std::optional<T> Read(FourCC type) const {
    const auto data = Find(type);
    if (!data || data->size() != sizeof(T)) return std::nullopt;
    T value;
    std::memcpy(&value, data->data(), sizeof value);
    return value;
  }

  template <class T>
  void Write(FourCC type, const T& value) {
    Set(type, {reinterpret_cast<const u8*>(&value), sizeof value});
  }

 private:
  struct Record {
    FourCC type;
    std::vector<u8> data;
  };

  std::vector<Record> records_;
};

}  // namespace settings
