#pragma once

#include "host/component_call.h"
#include "host/handle_bytes.h"

// How the values of information types (selectors 21 and 22) travel: by the address of a variable,
// also where they are handles.
namespace settings {

template <class T>
ComponentResult Give(void* value, const T& from) {
  if (!value) return kBadParameter;
  *static_cast<T*>(value) = from;
  return 0;
}

template <class T>
ComponentResult Take(T& to, const void* value) {
  if (!value) return kBadParameter;
  to = *static_cast<const T*>(value);
  return 0;
}

inline Handle GivenHandle(const void* value) {
  return value ? *static_cast<const Handle*>(value) : nullptr;
}

// In a new handle of the caller's.
inline ComponentResult GiveBytes(void* value, std::span<const u8> bytes) {
  if (const ComponentResult result = Give(value, Handle{})) return result;
  return Give(value, NewHandle(bytes).Take());
}

}  // namespace settings
