/*
 * Turns paths into file URLs and back. One way makes the path absolute, puts slashes between its
 * parts and escapes it byte by byte. The other strips scheme and host, undoes the escapes, and
 * only then decides whether the leading slash belongs to the path.
 */
#include "standin/data/file_urls.h"

#include <algorithm>
#include <cctype>
#include <charconv>

#include "os/files.h"
#include "support/types.h"

namespace {

bool Consume(std::string_view& text, std::string_view prefix) {
  if (!text.starts_with(prefix)) return false;
  text.remove_prefix(prefix.size());
  return true;
}

bool StandsForItself(u8 letter) {
  return letter < 0x80 &&
         (std::isalnum(letter) || std::string_view("/:-._~&").find(letter) != std::string::npos);
}

std::optional<std::string> Unescaped(std::string_view text) {
  std::string plain;
  while (!text.empty()) {
    u8 letter = text[0];
    text.remove_prefix(1);
    if (letter == '%') {
      // Both digits must be read: "%4" at the end is too short, "%4G" stops after one digit, and
      // either refuses the whole URL.
      if (text.size() < 2 ||
          std::from_chars(&text[0], &text[1] + 1, letter, 16).ptr != &text[1] + 1)
        return std::nullopt;
      text.remove_prefix(2);
    }
    if (letter == 0) return std::nullopt;
    plain += static_cast<char>(letter);
  }
  return plain;
}

}  // namespace

std::string UrlOfPath(const std::filesystem::path& path) {
  std::error_code error;
  std::string whole = PathText(std::filesystem::absolute(path, error));
  std::ranges::replace(whole, static_cast<char>(path.preferred_separator), '/');
  std::string url = whole.starts_with('/') ? "file://" : "file:///";
  for (const u8 letter : whole) {
    constexpr char kDigits[] = "0123456789ABCDEF";
    if (StandsForItself(letter))
      url += static_cast<char>(letter);
    else
      url += {'%', kDigits[letter >> 4], kDigits[letter & 15]};
  }
  return url;
}

std::optional<std::filesystem::path> PathOfUrl(std::string_view url) {
  if (!Consume(url, "file:")) return std::nullopt;
  if (Consume(url, "//")) Consume(url, "localhost");
  if (!url.starts_with('/')) return std::nullopt;
  const std::optional<std::string> text = Unescaped(url);
  if (!text) return std::nullopt;
  // On Windows "/C:/folder" stands for "C:/folder".
  const std::filesystem::path onDrive = PathOf(text->substr(1));
  return onDrive.has_root_name() ? onDrive : PathOf(*text);
}
