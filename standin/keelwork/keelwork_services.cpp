/*
 * Serves keelwork objects, numbers, data, arrays, dictionaries and property lists to clients, on
 * top of the C++ values behind them. The routines reach a value through As, or through Changeable
 * before they alter it, and a null from either makes them do nothing or give an empty answer. New
 * objects leave through Take, which gives the caller a hold to release; elements looked up in a
 * container are lent.
 */
#include <cstring>
#include <limits>

#include "host/keelwork.h"
#include "standin/keelwork/property_lists.h"
#include "standin/keelwork/ranges.h"
#include "standin/routine_table.h"
#include "standin/test_orders.h"

using namespace keelwork;

namespace {

// Clients only hand the addresses of these back.
u8 retainingCallBacks, copyingCallBacks;

bool lacksConstants = false;

// Gives the address of a variable that holds the constant, not the constant itself, so clients
// read through the result. An unknown name gets the address of a null object and can be read the
// same way.
void* FindConstant(CString name) {
  static KWObject unknown = nullptr;
  if (lacksConstants) return &unknown;
  // Static, because clients may keep the addresses after the call.
  static struct {
    std::string_view name;
    KWObject object;
  } variables[] = {{"kKWAllocatorDefault", nullptr},
                   {"kKWBooleanTrue", BooleanConstant(true)},
                   {"kKWBooleanFalse", BooleanConstant(false)},
                   {"kKWBundleVersionKey", Literal(kBundleVersionKey)},
                   {"kKWBundleIdentifierKey", Literal(kBundleIdentifierKey)}};
  for (auto& variable : variables)
    if (variable.name == name) return &variable.object;
  for (const std::string_view callBacks : {"kKWTypeArrayCallBacks", "kKWTypeDictionaryKeyCallBacks",
                                           "kKWTypeDictionaryValueCallBacks"})
    if (callBacks == name) return &retainingCallBacks;
  if (std::strcmp(name, "kKWCopyStringDictionaryKeyCallBacks") == 0) return &copyingCallBacks;
  return &unknown;
}

// One more than the index of the kind, which leaves 0 for an object without a value.
KWTypeID TypeOf(const Value& value) { return static_cast<KWTypeID>(value.index() + 1); }

// Makes an empty value of the kind just to learn its index, so the ids follow the order of kinds
// in Value.
template <class Kind>
KWTypeID TypeOfKind() {
  return TypeOf(Kind());
}

void ServeObjects(RoutineTable& host) {
  host.Serve(HostGatedSymbolLookup, FindConstant);
  host.Serve(StandInLackConstants, [](Bool8 on) { lacksConstants = on; });
  // The reference adds a hold and Take gives that hold to the caller instead of dropping it.
  host.Serve(KWObjectRetain, [](KWObject object) { return Reference(object).Take(); });
  // Adopt takes over the caller's hold without adding one, and the temporary drops it at the end
  // of the statement.
  host.Serve(KWObjectRelease, [](KWObject object) { Reference::Adopt(object); });
  host.Serve(KWObjectsEqual,
             [](KWObject a, KWObject b) -> Bool8 { return Reference(a) == Reference(b); });
  host.Serve(KWObjectTypeID,
             [](KWObject object) { return ValueOf(object) ? TypeOf(*ValueOf(object)) : 0; });
  host.Serve(KWArrayTypeID, TypeOfKind<Array>);
  host.Serve(KWBooleanTypeID, TypeOfKind<Boolean>);
  host.Serve(KWDataTypeID, TypeOfKind<Data>);
  host.Serve(KWDictionaryTypeID, TypeOfKind<Dictionary>);
  host.Serve(KWNumberTypeID, TypeOfKind<Number>);
  host.Serve(KWStringTypeID, TypeOfKind<String>);
  // Compares with the one true constant by address, so null and anything else count as false.
  host.Serve(KWBooleanValue,
             [](KWBoolean value) -> Bool8 { return value == BooleanConstant(true); });
}

template <class T>
KWNumber NewNumber(const void* value) {
  T given;
  // Copied bytewise, as the client's pointer has no type and need not be aligned for T.
  std::memcpy(&given, value, sizeof given);
  return New(Number(given)).Take<KWNumber>();
}

// Stores a number as T if it lies within T's range, and otherwise leaves value alone. The test
// comes before the cast, which is undefined for a floating value out of range, and is negated so
// that a NaN fails it too. It uses lowest, since min of a floating type is its smallest positive
// normal value. A fraction is cut off, not refused: 2.5 is read into an i32 as 2.
template <class T>
bool ReadNumber(Number number, void* value) {
  if (!(number >= std::numeric_limits<T>::lowest() && number <= std::numeric_limits<T>::max()))
    return false;
  const T converted = static_cast<T>(number);
  std::memcpy(value, &converted, sizeof converted);
  return true;
}

void ServeNumbers(RoutineTable& host) {
  host.Serve(KWNumberNew, [](KWAllocator, i32 kind, const void* value) -> KWNumber {
    if (!value) return nullptr;
    if (kind == kKWNumberI32) return NewNumber<i32>(value);
    if (kind == kKWNumberF32) return NewNumber<f32>(value);
    // Kinds other than these three give null here, and false when read.
    return kind == kKWNumberF64 ? NewNumber<f64>(value) : nullptr;
  });
  host.Serve(KWNumberRead, [](KWNumber object, i32 kind, void* value) -> Bool8 {
    const Number* number = As<Number>(object);
    if (!number || !value) return false;
    if (kind == kKWNumberI32) return ReadNumber<i32>(*number, value);
    if (kind == kKWNumberF32) return ReadNumber<f32>(*number, value);
    return kind == kKWNumberF64 && ReadNumber<f64>(*number, value);
  });
}

// A null pointer or a length of 0 or less gives empty data, not an error.
Data DataOf(const void* bytes, i32 length) {
  const u8* first = static_cast<const u8*>(bytes);
  return first && length > 0 ? Data(first, first + length) : Data();
}

void ServeData(RoutineTable& host) {
  host.Serve(KWDataNew, [](KWAllocator, const void* bytes, i32 length) {
    return New(DataOf(bytes, length)).Take<KWData>();
  });
  // The capacity is ignored, here as for arrays and dictionaries, since the containers grow as
  // needed.
  host.Serve(KWDataNewMutable,
             [](KWAllocator, i32) { return New(Data(), Access::kChangeable).Take<KWData>(); });
  host.Serve(KWDataAppend, [](KWData object, const void* bytes, i32 length) {
    const Data added = DataOf(bytes, length);  // they may be the object's own
    if (Data* data = Changeable<Data>(object))
      data->insert(data->end(), added.begin(), added.end());
  });
  host.Serve(KWDataBytes,
             [](KWData data) { return As<Data>(data) ? As<Data>(data)->data() : nullptr; });
  host.Serve(KWDataLength, [](KWData data) { return SizeOf<Data>(data); });
  host.Serve(KWDataCopyBytesOutValue, [](KWData data, KWRange range, void* destination) {
    // The range is cut to the data there is, and the caller is not told how much was copied. The
    // destination needs room for that part only.
    std::ranges::copy(InRange(As<Data>(data), range), static_cast<u8*>(destination));
  });
}

// An index equal to the size is allowed and appends, which KWArrayAppend relies on. A fixed array,
// an index outside 0 to the size, or an object without a value changes nothing.
void InsertInArray(KWArray object, i32 index, KWObject value) {
  Array* array = Changeable<Array>(object);
  if (array && ValueOf(value) && index >= 0 && index <= std::ssize(*array))
    array->emplace(array->begin() + index, value);
}

void ServeArrays(RoutineTable& host) {
  host.Serve(KWArrayNew, [](KWAllocator, const KWObject* values, i32 count, const void*) {
    const Array array = values && count > 0 ? Array(values, values + count) : Array();
    return New(array).Take<KWArray>();
  });
  host.Serve(KWArrayNewMutable, [](KWAllocator, i32, const void*) {
    return New(Array(), Access::kChangeable).Take<KWArray>();
  });
  host.Serve(KWArrayCount, [](KWArray array) { return SizeOf<Array>(array); });
  host.Serve(KWArrayValueAt, [](KWArray array, i32 index) {
    // Asking for a range of one lets the range check handle bad indices: -1 or the size itself
    // finds nothing and gives null.
    const std::span<Reference> found = InRange(As<Array>(array), {index, 1});
    return found.empty() ? nullptr : found.front().Get();
  });
  host.Serve(KWArrayHasValueValue, [](KWArray array, KWRange range, KWObject value) -> Bool8 {
    return std::ranges::count(InRange(As<Array>(array), range), Reference(value)) > 0;
  });
  host.Serve(KWArrayInsertAt, InsertInArray);
  host.Serve(KWArrayAppend, [](KWArray array, KWObject value) {
    InsertInArray(array, SizeOf<Array>(array), value);
  });
}

KWObject FindInDictionary(KWDictionary object, KWObject key) {
  const Dictionary* dictionary = As<Dictionary>(object);
  return dictionary ? dictionary->Find(key) : nullptr;
}

void ServeDictionaries(RoutineTable& host) {
  host.Serve(KWDictionaryNewMutable, [](KWAllocator, i32, const void* keyCallBacks, const void*) {
    // The callbacks are never called. Their address alone tells whether keys are to be copied, so
    // it has to be the one that FindConstant gave out.
    const Dictionary empty{{}, keyCallBacks == &copyingCallBacks};
    return New(empty, Access::kChangeable).Take<KWDictionary>();
  });
  host.Serve(KWDictionaryNewMutableCopy, [](KWAllocator, i32, KWDictionary source) {
    return Copy<Dictionary>(source, Access::kChangeable).Take<KWDictionary>();
  });
  host.Serve(KWDictionaryValue, FindInDictionary);
  host.Serve(KWDictionaryHasKey, [](KWDictionary dictionary, KWObject key) -> Bool8 {
    return FindInDictionary(dictionary, key) != nullptr;
  });
  host.Serve(KWDictionaryStore, [](KWDictionary object, KWObject key, KWObject value) {
    if (Dictionary* dictionary = Changeable<Dictionary>(object))
      dictionary->Store(Reference(key), Reference(value));
  });
  host.Serve(KWDictionaryRemove, [](KWDictionary object, KWObject key) {
    if (Dictionary* dictionary = Changeable<Dictionary>(object)) dictionary->Remove(key);
  });
}

Access AccessOf(u32 options) {
  return options & kKWPlistChangeable ? Access::kChangeable : Access::kFixed;
}

void ServePropertyLists(RoutineTable& host) {
  host.Serve(KWPlistToData, [](KWAllocator, KWObject root) {
    std::optional<Data> bytes = WritePropertyList(root);
    return bytes ? New(std::move(*bytes)).Take<KWData>() : nullptr;
  });
  host.Serve(KWPlistFromData, [](KWAllocator, KWData data, u32 options, KWString* error) {
    // The error is only cleared, never filled in; a null result is the sole sign of failure.
    if (error) *error = nullptr;
    const Data* bytes = As<Data>(data);
    return bytes ? ReadPropertyList(*bytes, AccessOf(options)).Take() : nullptr;
  });
  // Copies by writing the tree out and reading it back, so nested containers are new as well and
  // get the access asked for. A tree that cannot be written cannot be copied either.
  host.Serve(KWPlistDeepCopy, [](KWAllocator, KWObject root, u32 options) {
    const std::optional<Data> bytes = WritePropertyList(root);
    return bytes ? ReadPropertyList(*bytes, AccessOf(options)).Take() : nullptr;
  });
}

}  // namespace

void ServeKeelwork(RoutineTable& host) {
  ServeObjects(host);
  ServeNumbers(host);
  ServeData(host);
  ServeArrays(host);
  ServeDictionaries(host);
  ServePropertyLists(host);
}
