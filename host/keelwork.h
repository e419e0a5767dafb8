#pragma once

#include "host/routine.h"
#include "host/types.h"

// Reference-counted objects of the base-types library; 0 = none. Each kind is accepted where a
// KWObject is taken; only the way back needs a cast.
struct KWObjectRecord {};
using KWObject = KWObjectRecord*;
struct KWStringRecord : KWObjectRecord {};
using KWString = KWStringRecord*;
struct KWArrayRecord : KWObjectRecord {};
using KWArray = KWArrayRecord*;
struct KWDictionaryRecord : KWObjectRecord {};
using KWDictionary = KWDictionaryRecord*;
struct KWNumberRecord : KWObjectRecord {};
using KWNumber = KWNumberRecord*;
struct KWDataRecord : KWObjectRecord {};
using KWData = KWDataRecord*;
struct KWBooleanRecord : KWObjectRecord {};
using KWBoolean = KWBooleanRecord*;
struct KWAllocatorRecord : KWObjectRecord {};
using KWAllocator = KWAllocatorRecord*;  // 0 = the default one
struct KWURLRecord : KWObjectRecord {};
using KWURL = KWURLRecord*;
struct KWBundleRecord : KWObjectRecord {};
using KWBundle = KWBundleRecord*;
struct KWRange {
  i32 start, length;
};
using KWTypeID = u32;

// Ownership: New, Copy, From and Plist routines, KWBundleLocation, KWURLDerive and
// KWBundleInfoAtURL give an object that the caller releases; all others give borrowed ones.
// Containers retain their values. Capacity arguments are hints and always 0.

// Text encodings. In ASCII bytes above 127 fail; all other numbers count as ISO Latin-1.
enum KWEncoding : u32 { kKWEncodingLatin1 = 0x0201, kKWEncodingAscii = 0x0600 };

// ---- Constants and objects ----

// Address of a constant. "kKWAllocatorDefault", "kKWBooleanTrue", "kKWBooleanFalse",
// "kKWBundleVersionKey" and "kKWBundleIdentifierKey" are variables that hold an object. Of
// "kKWTypeArrayCallBacks", "kKWTypeDictionaryKeyCallBacks", "kKWTypeDictionaryValueCallBacks" and
// "kKWCopyStringDictionaryKeyCallBacks" the address itself is the argument. Unknown names, and all
// names with a host older than 7.0.2.0, give the address of a zero word.
HOST_ROUTINE(0x32028A, HostGatedSymbolLookup, void*(CString name));
// Adds a reference and returns the object; 0 gives 0.
HOST_ROUTINE(0x320002, KWObjectRetain, KWObject(KWObject object));
// Drops a reference, and frees the object with the last one. 0 and constants are accepted.
HOST_ROUTINE(0x320003, KWObjectRelease, void(KWObject object));
// Kind of the object; 0 for 0.
HOST_ROUTINE(0x320004, KWObjectTypeID, KWTypeID(KWObject object));
// Equality by value, also of containers; 0 equals 0.
HOST_ROUTINE(0x320005, KWObjectsEqual, Bool8(KWObject a, KWObject b));
// Type identifier of arrays, as KWObjectTypeID answers it.
HOST_ROUTINE(0x320006, KWArrayTypeID, KWTypeID());
// The same of dictionaries.
HOST_ROUTINE(0x320007, KWDictionaryTypeID, KWTypeID());
// The same of data.
HOST_ROUTINE(0x320008, KWDataTypeID, KWTypeID());
// The same of booleans.
HOST_ROUTINE(0x320009, KWBooleanTypeID, KWTypeID());
// 0 or 1.
HOST_ROUTINE(0x32000A, KWBooleanValue, Bool8(KWBoolean value));

// ---- Numbers ----

enum KWNumberKind : i32 { kKWNumberI32 = 3, kKWNumberF32 = 5, kKWNumberF64 = 6 };

// Number from a value of that kind.
HOST_ROUTINE(0x32000B, KWNumberNew, KWNumber(KWAllocator allocator, i32 kind, const void* value));
// Reads the number as that kind; false when it does not fit.
HOST_ROUTINE(0x32000C, KWNumberRead, Bool8(KWNumber number, i32 kind, void* value));
// Type identifier of numbers.
HOST_ROUTINE(0x32000D, KWNumberTypeID, KWTypeID());

// ---- Data ----

// Data with a copy of the bytes.
HOST_ROUTINE(0x32000E, KWDataNew, KWData(KWAllocator allocator, const void* bytes, i32 length));
// Empty growable data.
HOST_ROUTINE(0x320010, KWDataNewMutable, KWData(KWAllocator allocator, i32 capacity));
// Adds bytes at the end.
HOST_ROUTINE(0x320011, KWDataAppend, void(KWData data, const void* bytes, i32 length));
// Address of the bytes, valid until the data changes. They may be written to.
HOST_ROUTINE(0x320012, KWDataBytes, u8*(KWData data));
// Number of bytes; 0 for no data.
HOST_ROUTINE(0x320013, KWDataLength, i32(KWData data));
// Copies a range out.
HOST_ROUTINE(0x320014, KWDataCopyBytesOutValue,
             void(KWData data, KWRange range, void* destination));

// ---- Arrays ----

// Fixed array of the values.
HOST_ROUTINE(0x320015, KWArrayNew,
             KWArray(KWAllocator allocator, const KWObject* values, i32 count,
                     const void* callBacks));
// Empty growable array.
HOST_ROUTINE(0x320016, KWArrayNewMutable,
             KWArray(KWAllocator allocator, i32 capacity, const void* callBacks));
// Number of values; 0 for no array.
HOST_ROUTINE(0x320018, KWArrayCount, i32(KWArray array));
// The value at an index from 0; 0 outside the array.
HOST_ROUTINE(0x320019, KWArrayValueAt, KWObject(KWArray array, i32 index));
// Whether an equal value lies in the range.
HOST_ROUTINE(0x32001A, KWArrayHasValueValue, Bool8(KWArray array, KWRange range, KWObject value));
// Adds at the end.
HOST_ROUTINE(0x32001B, KWArrayAppend, void(KWArray array, KWObject value));
// Inserts before the index.
HOST_ROUTINE(0x32001C, KWArrayInsertAt, void(KWArray array, i32 index, KWObject value));

// ---- Dictionaries ----

// Empty dictionary, 0 on failure. With the copy-string key callbacks keys are copied, else
// retained.
HOST_ROUTINE(0x32001D, KWDictionaryNewMutable,
             KWDictionary(KWAllocator allocator, i32 capacity, const void* keyCallBacks,
                          const void* valueCallBacks));
// Shallow changeable copy.
HOST_ROUTINE(0x32001E, KWDictionaryNewMutableCopy,
             KWDictionary(KWAllocator allocator, i32 capacity, KWDictionary source));
// The value of an equal key; 0 when there is none.
HOST_ROUTINE(0x32001F, KWDictionaryValue, KWObject(KWDictionary dictionary, KWObject key));
// Whether the key is there.
HOST_ROUTINE(0x320020, KWDictionaryHasKey, Bool8(KWDictionary dictionary, KWObject key));
// Sets or replaces.
HOST_ROUTINE(0x320021, KWDictionaryStore,
             void(KWDictionary dictionary, KWObject key, KWObject value));
// Removes a key with its value.
HOST_ROUTINE(0x320022, KWDictionaryRemove, void(KWDictionary dictionary, KWObject key));

// ---- Strings ----

// Lengths, ranges and indices count UTF-16 units.

// The constant string of a text, the same object each time. Releasing it does nothing.
HOST_ROUTINE(0x320023, KWStringFromLiteral, KWString(CString text));
// String from bytes in an encoding; 0 when they do not fit it.
HOST_ROUTINE(0x320024, KWStringFromBytes,
             KWString(KWAllocator allocator, const void* bytes, i32 length, u32 encoding,
                      Bool8 external));
// The same from a length-prefixed text.
HOST_ROUTINE(0x320025, KWStringFromLengthPrefixed,
             KWString(KWAllocator allocator, PString text, u32 encoding));
// String from UTF-16.
HOST_ROUTINE(0x320026, KWStringFromUnichars,
             KWString(KWAllocator allocator, const u16* units, i32 count));
// String from a format as printf takes it, where "%@" is a KWObject; options are 0. 0 on failure.
HOST_ROUTINE(0x320027, KWStringFromFormat,
             KWString(KWAllocator allocator, KWDictionary options, KWString format, ...));
// Fixed copy.
HOST_ROUTINE(0x320028, KWStringNewCopy, KWString(KWAllocator allocator, KWString string));
// Changeable copy.
HOST_ROUTINE(0x32002A, KWStringNewMutableCopy,
             KWString(KWAllocator allocator, i32 capacity, KWString string));
// Appends to a changeable string.
HOST_ROUTINE(0x32002B, KWStringConcat, void(KWString string, KWString appended));
// Deletes the range.
HOST_ROUTINE(0x32002C, KWStringEraseRangeValue, void(KWString string, KWRange range));
// Replaces every occurrence in the range and answers their number; options are 0.
HOST_ROUTINE(0x32002D, KWStringReplaceAllValue,
             i32(KWString string, KWString sought, KWString replacement, KWRange range,
                 u32 options));
// Number of UTF-16 units; 0 for no string.
HOST_ROUTINE(0x32002E, KWStringLength, i32(KWString string));
// Below 0, 0 or above 0, as a comes before b, is equal or comes behind it by code units; options
// are 0.
HOST_ROUTINE(0x32002F, KWStringOrder, i32(KWString a, KWString b, u32 options));
// Whether the string begins with the prefix.
HOST_ROUTINE(0x320030, KWStringStartsWith, Bool8(KWString string, KWString prefix));
// Copies the range out without a terminating zero.
HOST_ROUTINE(0x320031, KWStringUnicharsOutValue, void(KWString string, KWRange range, u16* units));
// Writes the range in an encoding, at most as many bytes as most says, and answers the number of
// units converted; used becomes the number of bytes. With a buffer of 0 it only measures. A unit
// that does not fit the encoding becomes lossByte, or ends the conversion when that is 0.
HOST_ROUTINE(0x320032, KWStringEncodeRangeValue,
             i32(KWString string, KWRange range, u32 encoding, u8 lossByte, Bool8 external,
                 u8* buffer, i32 most, i32* used));
// Type identifier of strings.
HOST_ROUTINE(0x320033, KWStringTypeID, KWTypeID());

// ---- Stored trees of arrays, dictionaries, strings, numbers, booleans and data ----

enum KWPlistOption : u32 { kKWPlistChangeable = 1 };  // arrays and dictionaries are

// The tree as bytes; 0 when it holds an object of another kind.
HOST_ROUTINE(0x320034, KWPlistToData, KWData(KWAllocator allocator, KWObject object));
// Rebuilds the tree, 0 for other bytes. It may be of any kind, so callers check it.
HOST_ROUTINE(0x320035, KWPlistFromData,
             KWObject(KWAllocator allocator, KWData data, MayOmit<u32> options,
                      MayOmit<KWString*> error));
// Copy of a whole tree, with the same options; 0 on failure.
HOST_ROUTINE(0x320036, KWPlistDeepCopy,
             KWObject(KWAllocator allocator, KWObject object, u32 options));

// ---- Bundles ----

// The bundle of the process; 0 when it has none.
HOST_ROUTINE(0x320037, KWBundleMain, KWBundle());
// Its identifier; 0 when it has none.
HOST_ROUTINE(0x320038, KWBundleIdentifierOf, KWString(KWBundle bundle));
// Its information dictionary; 0 when it has none.
HOST_ROUTINE(0x320039, KWBundleInfo, KWDictionary(KWBundle bundle));
// Its URL.
HOST_ROUTINE(0x32003A, KWBundleLocation, KWURL(KWBundle bundle));
// The URL without its last component.
HOST_ROUTINE(0x32003B, KWURLDerive, KWURL(KWAllocator allocator, KWURL url));
// The information dictionary of the bundle there; 0 when there is none.
HOST_ROUTINE(0x32003C, KWBundleInfoAtURL, KWDictionary(KWURL url));
