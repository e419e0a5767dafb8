#pragma once

#include <optional>
#include <span>

#include "host/owned_keelwork.h"

namespace exporting {

// A dictionary of a client's, whose values are only taken when they are of the kind that is asked
// for. Any other object, and null, is an empty one.
class DictionaryReader {
 public:
  explicit DictionaryReader(KWObject object);

  explicit operator bool() const { return dictionary_ != nullptr; }
  KWDictionary Get() const { return dictionary_; }

  std::optional<FourCC> Code(CString key) const;  // of a string's first four letters
  std::optional<i32> Int(CString key) const;
  std::optional<f32> Float(CString key) const;  // finite
  std::optional<Fixed> FixedNumber(CString key) const;
  std::optional<Bool8> Bool(CString key) const;
  std::optional<std::span<const u8>> Data(CString key) const;
  KWArray Array(CString key) const;
  bool Says(CString key, CString text) const;
  DictionaryReader Child(CString key) const { return DictionaryReader(Value(key)); }

 private:
  KWObject Value(CString key) const;
  KWObject Value(CString key, KWTypeID kind) const;

  KWDictionary dictionary_;
};

// Makes a new one. Everything throws std::bad_alloc when the host has no memory.
class DictionaryWriter {
 public:
  DictionaryWriter();

  void Text(CString key, CString text) { Store(key, KWStringFromLiteral(text)); }
  void Code(CString key, FourCC code);
  void Int(CString key, i32 number) { Store(key, NewKWNumber(number).get()); }
  void Float(CString key, f32 number);
  void FixedNumber(CString key, Fixed number);
  void Bool(CString key, bool on);
  void Data(CString key, std::span<const u8> bytes);
  void DataIfAny(CString key, Handle bytes);
  void Child(CString key, const DictionaryWriter& child) { Store(key, child.dictionary_.get()); }

  KWDictionary Take() { return dictionary_.release(); }

 private:
  void Store(CString key, KWObject value);

  OwnedKW<KWDictionary> dictionary_;
};

// Sets an entry, which a dictionary cannot tell to have failed; false then, and for a null value.
bool StoreInDictionary(KWDictionary dictionary, CString key, KWObject value);
// The same for a boolean. Hosts older than 7.0.2 have none: there the entry is left out, and the
// result is true.
bool StoreBoolInDictionary(KWDictionary dictionary, CString key, bool on);

}  // namespace exporting
