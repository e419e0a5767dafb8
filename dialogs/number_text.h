#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "support/types.h"

// Numbers as people type and read them in settings: in dialog fields, menus and summaries.

// What TextToFixed answers for a text that is not a number, or not one that a Fixed can hold.
constexpr Fixed kNoNumber = static_cast<Fixed>(0x80000000);

// Reads a decimal number with '.' or ',' as its point: "12.5" = 0x000C8000. Spaces, zeros and signs
// may lead, nothing may follow. Decimals behind the ninth are ignored; an empty text is 0.
Fixed TextToFixed(std::string_view text);
// The same for numbers up to 2^31.
std::optional<i64> TextToWideFixed(std::string_view text);

// Up to three decimals, rounded to the nearest thousandth, without the zeros that say nothing:
// 12.0 = "12", 29.97 = "29.97", 0.5 = ".5", 0 = "0". The value is 16.16, but may be wider than
// Fixed.
std::string FixedToText(i64 value);

// A number with 0 to 9 decimals, any other count meaning none, padded with a space to two
// characters. The point is '.' in every locale.
std::string FormatDecimal(double value, int decimals);

// Reads what FormatDecimal writes and what a person types, with '.' or ',' as the point. The result
// is finite, and 0 when no number leads.
double ParseDecimal(std::string_view text);
