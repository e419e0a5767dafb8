#pragma once

#include <cstring>
#include <functional>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "standin/keelwork/values.h"

// The value of a property, from which both its size and its bytes are answered. A KW object is
// made only when it is read, and then belongs to the reader.
class PropertyAnswer {
 public:
  template <class T>
  static PropertyAnswer OfList(const std::vector<T>& list) {
    return PropertyAnswer(list.data(), list.size() * sizeof(T));
  }
  template <class T>
  static PropertyAnswer Of(const T& value) {
    return PropertyAnswer(&value, sizeof value);
  }
  static PropertyAnswer OfObject(std::function<keelwork::Reference()> make);
  static PropertyAnswer OfText(std::string text);  // in ASCII

  u32 Size() const;
  bool IsObject() const { return make_ != nullptr; }
  // `used` may be null. A failure writes nothing.
  Status CopyTo(u32 room, void* value, u32* used) const;

 private:
  PropertyAnswer(const void* bytes, std::size_t size);

  std::vector<u8> bytes_;
  std::function<keelwork::Reference()> make_;
};

// Nothing = there is no such property.
using MaybeAnswer = std::optional<PropertyAnswer>;

inline Status ReadAnswer(const MaybeAnswer& answer, u32 room, void* value, u32* used) {
  return answer ? answer->CopyTo(room, value, used) : kPropertyUnknown;
}

// Size and flags are 0 when there is no such property. Each pointer may be null.
void DescribeAnswer(const MaybeAnswer& answer, bool isSettable, FourCC* type, u32* size,
                    u32* flags);

// The bytes that a client gives, none for null.
inline std::span<const u8> GivenBytes(const void* value, u32 size) {
  return {static_cast<const u8*>(value), value ? size : 0};
}

// The value that they begin with; nothing when they are too few.
template <class T>
std::optional<T> ValueIn(std::span<const u8> bytes) {
  if (bytes.size() < sizeof(T)) return std::nullopt;
  T value;
  std::memcpy(&value, bytes.data(), sizeof value);
  return value;
}
