#pragma once

#include <memory>
#include <new>
#include <type_traits>
#include <utility>

#include "standin/memory/heap.h"

// Objects that clients hold by address. Each lies in a block of the heap: one that is left behind
// is listed with its maker, making one fails when it is told to, and the address that a client
// gives can be checked before it is used.
//
//   UserData userData = NewObject<UserDataRecord>();
//   if (!Alive(userData)) return kBadParameter;
//   DeleteObject(userData);
//
// Each type is a kind of its own, but for types that clients hold as one. Those derive first from a
// record that has a virtual destructor and names itself: `using ObjectKind = ImageSequenceRecord;`.

namespace objects_detail {

template <class T>
struct KindOf {
  using Type = T;
};
template <class T>
requires requires { typename T::ObjectKind; }
struct KindOf<T> {
  using Type = typename T::ObjectKind;
  static_assert(std::has_virtual_destructor_v<Type>);
};
template <class T>
using Kind = typename KindOf<std::remove_const_t<T>>::Type;

}  // namespace objects_detail

// Null without memory. Unlocked handles may move before the constructor runs, so no argument may
// point into one.
template <class T, class... Arguments>
T* NewObject(Arguments&&... arguments) {
  static_assert(alignof(T) <= 8);
  const auto release = [](void* block) { heap.ReleaseBlock(block); };
  std::unique_ptr<void, decltype(release)> block(heap.NewBlock(sizeof(T), false));
  if (!block) return nullptr;
  T* object = new (block.get()) T(std::forward<Arguments>(arguments)...);
  heap.SetKind(block.release(), &typeid(objects_detail::Kind<T>));
  return object;
}

// The T that lives at an address; null when that is null, disposed, or holds something else.
template <class T>
T* ObjectAs(const void* address) {
  using Kind = objects_detail::Kind<T>;
  if (!heap.HasKind(address, typeid(Kind))) return nullptr;
  Kind* object = static_cast<Kind*>(const_cast<void*>(address));
  if constexpr (std::is_same_v<Kind, std::remove_const_t<T>>)
    return object;
  else
    return dynamic_cast<T*>(object);
}

template <class T>
bool Alive(const T* object) {
  return ObjectAs<T>(object) != nullptr;
}

// Does nothing to what is not alive. An object is no longer alive while its destructor runs.
template <class T>
void DeleteObject(T* object) {
  if (!Alive(object)) return;
  heap.SetKind(object, nullptr);
  object->~T();
  heap.RetireBlock(object);
}

struct ObjectDeleter {
  template <class T>
  void operator()(T* object) const {
    DeleteObject(object);
  }
};
// For an object that is not handed out yet, or that belongs to another.
template <class T>
using OwnedObject = std::unique_ptr<T, ObjectDeleter>;
