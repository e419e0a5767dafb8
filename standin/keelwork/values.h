#pragma once

#include <string>
#include <utility>
#include <variant>
#include <vector>

#include "host/runtime_services.h"

// The objects of the base-types library: a value of one of a few kinds, with a reference count.
// They lie in the heap, so tests see one that is left behind; constants lie outside and never end.
namespace keelwork {

// One reference to an object, or to none. Any KW pointer of a client may be given: what is no live
// object counts as none.
class Reference {
 public:
  Reference() = default;
  explicit Reference(KWObject object);  // adds a reference
  static Reference Adopt(KWObject object);
  Reference(const Reference& other) : Reference(other.object_) {}
  Reference(Reference&& other) noexcept : object_(other.Take()) {}
  Reference& operator=(Reference other) noexcept {
    std::swap(object_, other.object_);
    return *this;
  }
  ~Reference();

  explicit operator bool() const { return object_ != nullptr; }
  KWObject Get() const { return object_; }

  // Gives the reference to a client, as the kind of pointer that the client knows.
  template <class Pointer = KWObject>
  Pointer Take() {
    return static_cast<Pointer>(std::exchange(object_, nullptr));
  }

  bool operator==(const Reference& other) const;  // by value

 private:
  KWObject object_ = nullptr;
};

using Boolean = bool;
using Number = f64;  // holds every i32 and f32 exactly
using Data = std::vector<u8>;
using String = std::u16string;
using Array = std::vector<Reference>;

struct Dictionary {
  struct Entry {
    Reference key, value;
  };

  KWObject Find(KWObject key) const;
  void Store(Reference key, Reference value);
  void Remove(KWObject key);
  bool operator==(const Dictionary& other) const;  // in any order

  std::vector<Entry> entries;
  bool copiesKeys = false;
};

struct Url {
  std::string path;
  bool operator==(const Url&) const = default;
};

// Keys of a bundle's information.
constexpr std::string_view kBundleIdentifierKey = "KWBundleIdentifier";
constexpr std::string_view kBundleVersionKey = "KWBundleVersion";

struct Bundle {
  Url location;
  Reference info;
  bool operator==(const Bundle&) const = default;
};

struct Listener {
  FourCC propertyClass, id;
  PropertyListenerProc procedure;
  void* refCon;
  bool operator==(const Listener&) const = default;
};
using Listeners = std::vector<Listener>;

using Value =
    std::variant<Boolean, Number, Data, String, Array, Dictionary, Url, Bundle, Listeners>;

enum class Access { kFixed, kChangeable };

// None without memory.
Reference New(Value value, Access access = Access::kFixed);

KWString Literal(std::string_view text);
KWBoolean BooleanConstant(bool value);

// Null for what is no live object; the second also for a fixed one.
Value* ValueOf(KWObject object);
Value* ChangeableValueOf(KWObject object);

// Null also for an object of another kind.
template <class Kind>
Kind* As(KWObject object) {
  return std::get_if<Kind>(ValueOf(object));
}
template <class Kind>
Kind* Changeable(KWObject object) {
  return std::get_if<Kind>(ChangeableValueOf(object));
}

// None for an object of another kind.
template <class Kind>
Reference Copy(KWObject object, Access access) {
  const Kind* value = As<Kind>(object);
  return value ? New(*value, access) : Reference();
}

// 0 for an object of another kind.
template <class Kind>
i32 SizeOf(KWObject object) {
  const Kind* value = As<Kind>(object);
  return value ? static_cast<i32>(value->size()) : 0;
}

// The value under a text key; null when that or the dictionary is missing.
KWObject Lookup(KWDictionary dictionary, std::string_view key);

}  // namespace keelwork
