#include "tool/option_values.h"

#include <charconv>
#include <cstdlib>

FourCC ReadCode(std::string_view text) {
  if (text.empty() || text.size() > 4) return 0;
  FourCC code = 0;
  for (std::size_t i = 0; i < 4; ++i)
    code = code << 8 | (i < text.size() ? static_cast<u8>(text[i]) : ' ');
  return code;
}

std::optional<u32> ReadQuality(std::string_view text) {
  u32 quality = 0;
  const auto [stop, error] = std::from_chars(text.data(), text.data() + text.size(), quality);
  if (error != std::errc() || stop != text.data() + text.size() || quality > 1024)
    return std::nullopt;
  return quality;
}

Fixed ReadFrameRate(const char* text) {
  char* end = nullptr;
  const f64 rate = std::strtod(text, &end);
  // Rounded down: at a rate that is a little too high, each time falls just before its frame.
  return *end == '\0' && rate > 0 && rate <= 512 ? static_cast<Fixed>(rate * 65536) : 0;
}
