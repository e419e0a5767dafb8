#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <string>

#include "host/length_prefixed.h"
#include "host/text.h"
#include "standin/routine_table.h"
#include "support/numbers.h"

namespace {

std::string Lowered(PString text) {
  std::string lowered(TextOf(text));
  for (char& character : lowered)
    if (character >= 'A' && character <= 'Z') character += 'a' - 'A';
  return lowered;
}

i16 Order(PString a, PString b, u8, u8) {
  const int order = Lowered(a).compare(Lowered(b));
  return Saturate<i16>(order != 0 ? order : TextOf(a).compare(TextOf(b)));
}

}  // namespace

void ServeTexts(RoutineTable& host) {
  host.Serve(HostTextOrder, Order);
  host.Serve(HostTextFromNumber, [](i32 number, u8* text) {
    StoreText(std::to_string(number), {text, kTextFieldSize});
  });
  host.Serve(HostTextToNumber, [](PString text, i32* number) {
    *number = Saturate<i32>(std::strtoll(std::string(TextOf(text)).c_str(), nullptr, 10));
  });
  host.Serve(HostTextToLengthPrefixed, [](char* text) {
    u8* bytes = reinterpret_cast<u8*>(text);
    const std::size_t length = std::min<std::size_t>(std::strlen(text), 255);
    std::memmove(bytes + 1, bytes, length);
    bytes[0] = static_cast<u8>(length);
    return bytes;
  });
  host.Serve(HostTextMakeNumberFormat,
             [](PString, const NumberParts*, NumberFormat* format) -> Status {
               *format = {};
               return kSuccess;
             });
  host.Serve(HostTextEqual,
             [](PString a, PString b, u8, u8) { return Bool8{TextOf(a) == TextOf(b)}; });
}
