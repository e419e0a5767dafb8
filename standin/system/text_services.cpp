#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <string>

#include "host/text.h"
#include "standin/areas.h"
#include "support/numbers.h"

namespace {

std::string TextOf(PString text) { return {text + 1, text + 1 + text[0]}; }

void CopyText(const std::string& from, u8* text) {
  text[0] = static_cast<u8>(std::min<std::size_t>(from.size(), 255));
  std::copy_n(from.begin(), text[0], text + 1);
}

}  // namespace

void ServeTexts(RoutineTable& host) {
  host.Serve(HostTextFromNumber,
             [](i32 number, u8* text) { CopyText(std::to_string(number), text); });
  host.Serve(HostTextToNumber, [](PString text, i32* number) {
    *number = Saturate<i32>(std::strtoll(TextOf(text).c_str(), nullptr, 10));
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
