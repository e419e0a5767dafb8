/*
 * Reads typed values out of keyed dictionaries and builds new ones. Most getters go through the
 * Value that checks the type, so a missing key and a value of the wrong type both end as an empty
 * optional or null. The setters of the writer make an object and pass it to Store, which throws
 * when the entry is not there afterwards. A value that could not be made arrives as null, is
 * refused in the same place and throws as well.
 */
#include "export/typed_dictionary.h"

#include <algorithm>
#include <cmath>

#include "host/arithmetic.h"
#include "host/handle_bytes.h"
#include "support/byte_order.h"

namespace exporting {
namespace {

template <class Number>
std::optional<Number> NumberIn(KWObject number, KWNumberKind kind) {
  // A read that fails counts as no number, whatever it left in value.
  Number value{};
  if (!number || !KWNumberRead(static_cast<KWNumber>(number), kind, &value)) return std::nullopt;
  return value;
}

}  // namespace

DictionaryReader::DictionaryReader(KWObject object)
    : dictionary_(KWObjectTypeID(object) == KWDictionaryTypeID() ? static_cast<KWDictionary>(object)
                                                                 : nullptr) {}

KWObject DictionaryReader::Value(CString key) const {
  return dictionary_ ? KWDictionaryValue(dictionary_, KWStringFromLiteral(key)) : nullptr;
}

KWObject DictionaryReader::Value(CString key, KWTypeID kind) const {
  const KWObject value = Value(key);
  return KWObjectTypeID(value) == kind ? value : nullptr;
}

std::optional<FourCC> DictionaryReader::Code(CString key) const {
  const auto text = static_cast<KWString>(Value(key, KWStringTypeID()));
  if (!text) return std::nullopt;
  // Shorter strings are padded with spaces and longer ones cut: "ab" reads as 'ab  ' and "abcdef"
  // as 'abcd'.
  u8 letters[] = {' ', ' ', ' ', ' '};
  KWStringEncodeRangeValue(text, {0, std::min(KWStringLength(text), 4)}, kKWEncodingLatin1, '?',
                           false, letters, sizeof letters, nullptr);
  return LoadBig<FourCC>(letters);
}

std::optional<i32> DictionaryReader::Int(CString key) const {
  return NumberIn<i32>(Value(key, KWNumberTypeID()), kKWNumberI32);
}

std::optional<f32> DictionaryReader::Float(CString key) const {
  const std::optional<f64> wide = NumberIn<f64>(Value(key, KWNumberTypeID()), kKWNumberF64);
  // Checked while still wide, so that the cast below cannot overflow: f32 reaches about 3.4e38.
  // The comparison is negated to refuse NaN too, for which it is false.
  if (!wide || !(std::abs(*wide) < 1e30)) return std::nullopt;
  return static_cast<f32>(*wide);
}

std::optional<Fixed> DictionaryReader::FixedNumber(CString key) const {
  const std::optional<f32> number = Float(key);
  return number ? std::optional(HostDoubleToFixedValue(*number)) : std::nullopt;
}

std::optional<Bool8> DictionaryReader::Bool(CString key) const {
  const auto value = static_cast<KWBoolean>(Value(key, KWBooleanTypeID()));
  // The optional keeps a stored false apart from an entry that is missing.
  return value ? std::optional(KWBooleanValue(value)) : std::nullopt;
}

std::optional<std::span<const u8>> DictionaryReader::Data(CString key) const {
  const auto data = static_cast<KWData>(Value(key, KWDataTypeID()));
  if (!data) return std::nullopt;
  // A view that owns nothing: it may be used only as long as the data object lives. Data of length
  // 0 gives an empty span, not an empty optional.
  return std::span<const u8>(KWDataBytes(data), static_cast<std::size_t>(KWDataLength(data)));
}

KWArray DictionaryReader::Array(CString key) const {
  return static_cast<KWArray>(Value(key, KWArrayTypeID()));
}

bool DictionaryReader::Says(CString key, CString text) const {
  const KWObject value = Value(key);
  return value && KWObjectsEqual(value, KWStringFromLiteral(text));
}

DictionaryWriter::DictionaryWriter() : dictionary_(NewKWDictionary()) {
  if (!dictionary_) throw std::bad_alloc();
}

void DictionaryWriter::Code(CString key, FourCC code) {
  u8 letters[4];
  // Big-endian order puts the letters in reading order on any machine. Latin-1 has a character for
  // each byte, so codes with bytes above 0x7F can be written too, and the reader's Code gets the
  // same number back.
  StoreBig(letters, code);
  Store(key, OwnedKW<KWString>(
                 KWStringFromBytes(nullptr, letters, sizeof letters, kKWEncodingLatin1, false))
                 .get());
}

void DictionaryWriter::Float(CString key, f32 number) {
  // The temporary owner lives until the end of the statement, so its reference is released only
  // after Store is done.
  Store(key, OwnedKW<KWNumber>(KWNumberNew(nullptr, kKWNumberF32, &number)).get());
}

void DictionaryWriter::FixedNumber(CString key, Fixed number) {
  Float(key, static_cast<f32>(HostFixedToDoubleValue(number)));
}

void DictionaryWriter::Bool(CString key, bool on) {
  if (!StoreBoolInDictionary(dictionary_.get(), key, on)) throw std::bad_alloc();
}

void DictionaryWriter::Data(CString key, std::span<const u8> bytes) {
  Store(key,
        OwnedKW<KWData>(KWDataNew(nullptr, bytes.data(), static_cast<i32>(bytes.size()))).get());
}

void DictionaryWriter::DataIfAny(CString key, Handle bytes) {
  // A null handle leaves the key out. The lock lasts until Data returns, so the bytes cannot move
  // while they are read.
  if (bytes) Data(key, HandleLock(bytes).Bytes());
}

void DictionaryWriter::Store(CString key, KWObject value) {
  if (!StoreInDictionary(dictionary_.get(), key, value)) throw std::bad_alloc();
}

bool StoreInDictionary(KWDictionary dictionary, CString key, KWObject value) {
  const KWString name = KWStringFromLiteral(key);
  if (!name || !value) return false;
  KWDictionaryStore(dictionary, name, value);
  // Compares the objects themselves, not their contents: an older entry under this key, left in
  // place by a store that failed, must not pass for the new one.
  return KWDictionaryValue(dictionary, name) == value;
}

bool StoreBoolInDictionary(KWDictionary dictionary, CString key, bool on) {
  const KWObject value =
      *static_cast<KWObject*>(HostGatedSymbolLookup(on ? "kKWBooleanTrue" : "kKWBooleanFalse"));
  return !value || StoreInDictionary(dictionary, key, value);
}

}  // namespace exporting
