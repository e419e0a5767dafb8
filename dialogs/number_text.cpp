/*
 * Converts between decimal text and numbers in two separate ways. The 16.16 functions work in
 * integers and refuse a text that has anything behind its number; the double functions take what
 * leads and ignore the rest. TextToFixed narrows what TextToWideFixed reads.
 */
#include "dialogs/number_text.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstdlib>
#include <limits>

namespace {

constexpr bool IsPoint(char c) { return c == '.' || c == ','; }
constexpr bool IsDigit(char c) { return c >= '0' && c <= '9'; }

}  // namespace

std::optional<i64> TextToWideFixed(std::string_view text) {
  bool negative = false;
  std::size_t at = 0;
  // Takes signs, zeros and spaces in any order, up to the first point or the first digit that is
  // not 0.
  for (; at < text.size() && !IsPoint(text[at]) && !(IsDigit(text[at]) && text[at] != '0'); ++at) {
    if (text[at] == '-')
      negative = true;
    else if (text[at] != '+' && text[at] != '0' && text[at] != ' ')
      return std::nullopt;
  }

  // These bounds keep digits at or below 2^31 * 10^9, about 2.1 * 10^18, which an i64 holds.
  constexpr i64 kMostWhole = 0x80000000, kMostUnits = 1'000'000'000;
  i64 digits = 0, units = 1;  // the number is digits / units
  bool behindPoint = false;
  for (; at < text.size(); ++at) {
    if (IsPoint(text[at]) && !behindPoint) {
      behindPoint = true;
    } else if (!IsDigit(text[at])) {
      return std::nullopt;
    } else if (units < kMostUnits) {
      digits = digits * 10 + (text[at] - '0');
      if (behindPoint) units *= 10;
      // Checked at each digit, so that a long row of them is refused before it can overflow.
      if (digits > kMostWhole * units) return std::nullopt;
    }
  }

  // Whole part and remainder are scaled apart, since digits * 0x10000 could overflow. "29.97" is
  // 2997 / 100: 29 * 65536 + 97 * 65536 / 100 = 1964113, cut off, not rounded.
  const i64 value = digits / units * 0x10000 + digits % units * 0x10000 / units;
  return negative ? -value : value;
}

Fixed TextToFixed(std::string_view text) {
  const std::optional<i64> value = TextToWideFixed(text);
  // The bound is the same on both sides, so "-32768" is refused and its bit pattern means only
  // kNoNumber.
  const bool fits = value && std::abs(*value) <= std::numeric_limits<Fixed>::max();
  return fits ? static_cast<Fixed>(*value) : kNoNumber;
}

std::string FixedToText(i64 value) {
  const i64 thousandths = (std::abs(value) * 1000 + 0x8000) >> 16;
  if (thousandths == 0) return "0";

  std::string text = value < 0 ? "-" : "";
  if (thousandths >= 1000) text += std::to_string(thousandths / 1000);
  if (const int decimals = static_cast<int>(thousandths % 1000); decimals != 0) {
    text += '.';
    // Adding 1000 and dropping the first digit keeps leading zeros: 50 becomes "1050", then "050",
    // and then "05" without its last zero.
    text += std::to_string(1000 + decimals).substr(1);
    text.erase(text.find_last_not_of('0') + 1);
  }
  return text;
}

std::string FormatDecimal(double value, int decimals) {
  if (decimals < 1 || decimals > 9) decimals = 0;
  char buffer[std::numeric_limits<double>::max_exponent10 + 16];
  const auto end =
      std::to_chars(buffer, std::end(buffer), value, std::chars_format::fixed, decimals).ptr;
  std::string text(buffer, end);
  if (text.size() < 2) text.insert(0, 1, ' ');
  return text;
}

double ParseDecimal(std::string_view text) {
  text.remove_prefix(std::min(text.find_first_not_of(' '), text.size()));
  if (text.starts_with('+')) text.remove_prefix(1);
  std::string number(text);
  std::ranges::replace(number, ',', '.');
  double value = 0;
  const auto [end, error] = std::from_chars(number.data(), number.data() + number.size(), value);
  // from_chars leaves the value alone both when it is too large and when it is too small, so the
  // sign of the exponent has to tell which.
  if (error == std::errc::result_out_of_range) {
    const std::size_t length = end - number.data();
    const bool isTiny = number.find('-', 1) < length;  // its exponent is negative
    return isTiny ? 0 : (number[0] == '-' ? -1 : 1) * std::numeric_limits<double>::max();
  }
  // from_chars also reads "nan" and "inf", which become 0 here.
  return std::isfinite(value) ? value : 0;
}
