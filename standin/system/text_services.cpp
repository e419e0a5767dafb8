/*
 * Compares length-prefixed texts, turns date records into seconds since 1970 and back into text,
 * and parses decimal numbers. Dates and times are both formatted in one fixed form through
 * StoreNumbers, whatever the i16 argument says.
 */
#include <algorithm>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <string>

#include "host/length_prefixed.h"
#include "host/text.h"
#include "standin/routine_table.h"
#include "support/numbers.h"

namespace {

std::string Lowered(PString text) {
  std::string lowered(TextOf(text));
  // Only ASCII letters change; all other bytes are compared as they are.
  for (char& character : lowered)
    if (character >= 'A' && character <= 'Z') character += 'a' - 'A';
  return lowered;
}

i16 Order(PString a, PString b, u8, u8) {
  const int order = Lowered(a).compare(Lowered(b));
  // Case decides only a tie: DV and dv are equal when lowered, so the second comparison puts DV
  // first.
  return Saturate<i16>(order != 0 ? order : TextOf(a).compare(TextOf(b)));
}

u32 SecondsOf(const DateRecord& date) {
  using namespace std::chrono;
  // 0xFFFF marks a field as not given and yields the lowest value; a smaller value is raised to
  // it, so month 0 counts as 1.
  const auto known = [](u16 field, u16 lowest) {
    return field == 0xFFFF ? lowest : std::max(field, lowest);
  };
  const sys_days firstOfYear = year(std::min<u16>(known(date.year, 1970), 9999)) / January / 1;
  // Fields that are too large carry over: month 14 of 2023 adds 13 months to January and gives
  // February 2024.
  const sys_days firstOfMonth = year_month_day(firstOfYear) + months(known(date.month, 1) - 1);
  const sys_seconds time = firstOfMonth + days(known(date.day, 1) - 1) +
                           hours(known(date.hour, 0)) + minutes(known(date.minute, 0)) +
                           seconds(known(date.second, 0));
  // The year is at least 1970, so the count is never negative, but years after 2106 exceed 32
  // bits.
  return Saturate<u32>(time.time_since_epoch().count());
}

void StoreNumbers(const char* format, u32 first, u32 second, u32 third, u8* text) {
  // Three numbers of up to 10 digits, two separators and the terminator take 33 bytes at most.
  char digits[40];
  std::snprintf(digits, sizeof digits, format, first, second, third);
  StoreText(digits, {text, kTextFieldSize});
}

void StoreDate(u32 seconds, i16, u8* text) {
  const std::chrono::year_month_day date{std::chrono::sys_days(std::chrono::days(seconds / 86400))};
  StoreNumbers("%u-%02u-%02u", int{date.year()}, unsigned{date.month()}, unsigned{date.day()},
               text);
}

void StoreTime(u32 seconds, i16, u8* text) {
  // The day is dropped: 90061 seconds, a day and 01:01:01, give 01:01:01.
  StoreNumbers("%02u:%02u:%02u", seconds / 3600 % 24, seconds / 60 % 60, seconds % 60, text);
}

}  // namespace

void ServeTexts(RoutineTable& host) {
  host.Serve(HostTextSystemEncoding, [] { return u32{0x0201}; });
  host.Serve(HostTextOrder, Order);
  host.Serve(HostDateToSeconds,
             [](const DateRecord* date, u32* seconds) { *seconds = SecondsOf(*date); });
  host.Serve(HostTextFromDate, StoreDate);
  host.Serve(HostTextFromTime, StoreTime);
  host.Serve(HostTextToNumber, [](PString text, i32* number) {
    *number = Saturate<i32>(std::strtoll(std::string(TextOf(text)).c_str(), nullptr, 10));
  });
}
