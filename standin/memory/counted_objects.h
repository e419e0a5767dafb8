#pragma once

#include "standin/memory/objects.h"

// Objects of objects.h that several may hold. Each has a member `i32 references = 1`.

// Null for what is not alive.
template <class T>
T* RetainObject(T* object) {
  if (!Alive(object)) return nullptr;
  ++object->references;
  return object;
}

template <class T>
void ReleaseObject(T* object) {
  if (Alive(object) && --object->references == 0) DeleteObject(object);
}

struct ObjectReleaser {
  template <class T>
  void operator()(T* object) const {
    ReleaseObject(object);
  }
};
// One of the references.
template <class T>
using CountedObject = std::unique_ptr<T, ObjectReleaser>;
