/*
 * Converts between bytes and UTF-16 units, replaces text and expands printf-like formats. Decode
 * and Encode pair each byte with the unit of equal value, up to the limit from HighestOf. Format
 * copies plain text and hands each conversion to Convert, which takes the argument of the matching
 * type and renders it through Print or Describe.
 */
#include "standin/keelwork/strings.h"

#include <algorithm>
#include <cstdio>

namespace keelwork {
namespace {

char16_t HighestOf(u32 encoding) { return encoding == kKWEncodingAscii ? 0x7F : 0xFF; }

template <class T>
String Print(const std::string& conversion, T value) {
  // The first snprintf just measures, and one more byte holds the terminating zero: 42 under "%d"
  // measures 2, allocates 3 and returns 2 units. A negative result counts as 0 and ends as an
  // empty string.
  Data printed(std::max(std::snprintf(nullptr, 0, conversion.c_str(), value), 0) + 1);
  std::snprintf(reinterpret_cast<char*>(printed.data()), printed.size(), conversion.c_str(), value);
  return {printed.begin(), printed.end() - 1};
}

String Describe(KWObject object) {
  if (const String* text = As<String>(object)) return *text;
  if (const Number* number = As<Number>(object)) return Print("%.10g", *number);
  if (const Boolean* boolean = As<Boolean>(object)) return *boolean ? u"true" : u"false";
  return object ? u"(object)" : u"(null)";
}

// One conversion, from its '%' to its letter.
std::optional<String> Convert(const std::string& conversion, std::va_list& values) {
  const auto isOneOf = [&](std::string_view letters) {
    return letters.find(conversion.back()) != letters.npos;
  };
  if (isOneOf("%")) return u"%";
  // Flags, width and precision before '@' have no effect.
  if (isOneOf("@")) return Describe(va_arg(values, KWObject));
  if (isOneOf("s")) return Print(conversion, va_arg(values, const char*));
  if (isOneOf("eEfgG")) return Print(conversion, va_arg(values, f64));
  // Refuses other letters, such as 'n' and 'p', before any argument is taken. A '*' ends up here
  // too, because Format does not skip it.
  if (!isOneOf("cdiouxX")) return std::nullopt;
  // The type given to va_arg must match what the caller passed. An 'h' needs no case, since short
  // and char arrive as int.
  switch (std::ranges::count(conversion, 'l')) {
    case 0:
      return Print(conversion, va_arg(values, int));
    case 1:
      return Print(conversion, va_arg(values, long));
    default:
      return Print(conversion, va_arg(values, long long));
  }
}

}  // namespace

std::optional<String> Decode(std::span<const u8> bytes, u32 encoding) {
  if (std::ranges::any_of(bytes, [=](u8 byte) { return byte > HighestOf(encoding); }))
    return std::nullopt;
  return String(bytes.begin(), bytes.end());
}

Data Encode(std::u16string_view text, u32 encoding, u8 lossByte) {
  Data bytes;
  for (const char16_t unit : text) {
    const bool fits = unit <= HighestOf(encoding);
    // What was encoded so far is kept: 'a', 0x20AC, 'b' gives "a" with lossByte 0 and "a?b" with
    // '?'.
    if (!fits && lossByte == 0) break;
    bytes.push_back(fits ? static_cast<u8>(unit) : lossByte);
  }
  return bytes;
}

i32 ReplaceAll(String& text, const String& sought, const String& replacement) {
  // Empty text is found at every position, so the loop would never end.
  if (sought.empty()) return 0;
  i32 count = 0;
  // The search goes on behind the replacement, so inserted text is not replaced again: "a" to "aa"
  // turns "aba" into "aabaa" with count 2.
  for (std::size_t at = 0; (at = text.find(sought, at)) != text.npos; at += replacement.size()) {
    text.replace(at, sought.size(), replacement);
    ++count;
  }
  return count;
}

// The list goes by reference, so each conversion continues where the one before stopped.
std::optional<String> Format(const String& format, std::va_list& values) {
  String text;
  for (std::size_t at = 0; at < format.size(); ++at) {
    if (format[at] != u'%') {
      text += format[at];
      continue;
    }
    // Skips flags, width, precision and length to the letter: in "%-5.2f" that is index 5. A
    // format that ends first, such as "50%", is refused.
    const std::size_t letter = format.find_first_not_of(u"-+ #.0123456789hl", at + 1);
    if (letter == format.npos) return std::nullopt;
    const auto converted = Convert({format.begin() + at, format.begin() + letter + 1}, values);
    if (!converted) return std::nullopt;
    text += *converted;
    at = letter;
  }
  return text;
}

}  // namespace keelwork
