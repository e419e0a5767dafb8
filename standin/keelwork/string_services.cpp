/*
 * Registers the host's string routines in three groups: making, changing and reading. New strings
 * come from Decode, Format or Copy and leave with one reference for the client, while literals are
 * shared constants. Changing needs a string with kChangeable access and otherwise does nothing.
 * Ranges from clients are clamped by InRange before use.
 */
#include "host/keelwork.h"
#include "standin/keelwork/ranges.h"
#include "standin/keelwork/strings.h"
#include "standin/routine_table.h"

using namespace keelwork;

namespace {

// Take detaches the reference, so the object outlives this call and the client must release it.
// Null means no text or no memory.
KWString NewString(std::optional<String> text) {
  return text ? New(std::move(*text)).Take<KWString>() : nullptr;
}

KWString FromBytes(KWAllocator, const void* bytes, i32 length, u32 encoding, Bool8) {
  // Null bytes with length 0 make an empty string. A negative length must stop here, since the
  // cast to size_t would make it huge.
  if (length < 0 || (!bytes && length > 0)) return nullptr;
  return NewString(Decode({static_cast<const u8*>(bytes), std::size_t(length)}, encoding));
}

KWString FromFormat(KWAllocator, KWDictionary, KWString format, ...) {
  const String* text = As<String>(format);
  if (!text) return nullptr;
  std::va_list values;
  va_start(values, format);
  KWString made = nullptr;
  // Catching here lets va_end run and turns a failed allocation into a null answer.
  try {
    made = NewString(Format(*text, values));
  } catch (const std::exception&) {
    // The routine table cannot guard a routine with a list of values.
  }
  va_end(values);
  return made;
}

// A copy, which stays as it is while the same string is changed; empty for no string.
String UnitsOf(KWString string) { return As<String>(string) ? *As<String>(string) : String(); }

// Lets a function change the part of a string that lies in the range.
void ChangeRange(KWString string, KWRange range, const auto& change) {
  String* text = Changeable<String>(string);
  if (!text) return;
  const std::span<char16_t> units = InRange(text, range);
  // The change works on a copy because units points into the text itself; afterwards the view
  // gives just the offset and size to replace. For "abcdef" with start 2 and length 10, the part
  // is "cdef" and the replacement covers 4 units from offset 2.
  String part(units.begin(), units.end());
  change(part);
  text->replace(units.data() - text->data(), units.size(), part);
}

i32 EncodeRange(KWString string, KWRange range, u32 encoding, u8 lossByte, Bool8, u8* buffer,
                i32 most, i32* used) {
  // Encode makes at most one byte per unit, so limiting the units keeps the bytes within the
  // buffer. A negative limit becomes an empty range. Without a buffer the limit is ignored, and
  // the answer is the size needed.
  if (buffer) range.length = std::min(range.length, most);
  const std::span<char16_t> units = InRange(As<String>(string), range);
  const Data bytes = Encode({units.begin(), units.end()}, encoding, lossByte);
  if (buffer) std::ranges::copy(bytes, buffer);
  if (used) *used = static_cast<i32>(bytes.size());
  return static_cast<i32>(bytes.size());
}

void ServeMaking(RoutineTable& host) {
  host.Serve(KWStringFromLiteral, [](CString text) { return text ? Literal(text) : nullptr; });
  host.Serve(KWStringFromBytes, FromBytes);
  // The first byte is the length, at most 255, and the characters follow it.
  host.Serve(KWStringFromLengthPrefixed, [](KWAllocator allocator, PString text, u32 encoding) {
    return text ? FromBytes(allocator, text + 1, text[0], encoding, 0) : nullptr;
  });
  host.Serve(KWStringFromUnichars, [](KWAllocator, const u16* units, i32 count) {
    // Missing units or a count of 0 or less give an empty string, not null.
    return NewString(units && count > 0 ? String(units, units + count) : String());
  });
  host.Serve(KWStringFromFormat, FromFormat);
  host.Serve(KWStringNewCopy, [](KWAllocator, KWString string) {
    return Copy<String>(string, Access::kFixed).Take<KWString>();
  });
  host.Serve(KWStringNewMutableCopy, [](KWAllocator, i32, KWString string) {
    return Copy<String>(string, Access::kChangeable).Take<KWString>();
  });
}

void ServeChanging(RoutineTable& host) {
  host.Serve(KWStringConcat, [](KWString string, KWString appended) {
    // UnitsOf copies first, so a string can be appended to itself: "ab" becomes "abab".
    if (String* text = Changeable<String>(string)) *text += UnitsOf(appended);
  });
  host.Serve(KWStringEraseRangeValue, [](KWString string, KWRange range) {
    ChangeRange(string, range, [](String& part) { part.clear(); });
  });
  host.Serve(KWStringReplaceAllValue,
             [](KWString string, KWString sought, KWString replacement, KWRange range, u32) {
               i32 count = 0;
               // This does not run for a string that cannot be changed, so count stays 0. A match
               // that crosses the edge of the range is not found, as the search sees the cut-out
               // part alone.
               ChangeRange(string, range, [&](String& part) {
                 count = ReplaceAll(part, UnitsOf(sought), UnitsOf(replacement));
               });
               return count;
             });
}

void ServeReading(RoutineTable& host) {
  host.Serve(KWStringLength, [](KWString string) { return SizeOf<String>(string); });
  host.Serve(KWStringOrder,
             [](KWString a, KWString b, u32) -> i32 { return UnitsOf(a).compare(UnitsOf(b)); });
  host.Serve(KWStringStartsWith, [](KWString string, KWString prefix) -> Bool8 {
    // An empty prefix matches, but a prefix that is no string does not, though UnitsOf would make
    // both empty.
    return As<String>(prefix) && UnitsOf(string).starts_with(UnitsOf(prefix));
  });
  host.Serve(KWStringUnicharsOutValue, [](KWString string, KWRange range, u16* units) {
    // No terminating zero is written. The buffer must hold the part of the range that lies in the
    // string.
    std::ranges::copy(InRange(As<String>(string), range), units);
  });
  host.Serve(KWStringEncodeRangeValue, EncodeRange);
}

}  // namespace

void ServeKeelworkStrings(RoutineTable& host) {
  ServeMaking(host);
  ServeChanging(host);
  ServeReading(host);
}
