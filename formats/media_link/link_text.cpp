/*
 * Writes a link as an XML element with one attribute for each setting that has something to say.
 * LinkText goes through the settings in a fixed order, and its two helpers decide whether an
 * attribute is left out. Each value passes Escaped, which takes valid UTF-8 letters whole and
 * hands other bytes one at a time to EscapedByte, so that broken input still gives a well-formed
 * file.
 */
#include "formats/media_link/link_text.h"

#include <bit>

namespace media_link {
namespace {

// How many bytes the UTF-8 letter above 127 has with which the text begins; 0 unless it is one, in
// its shortest form, that XML allows.
std::size_t WideLetterBytes(std::string_view text) {
  constexpr u32 kLowest[] = {0, 0, 0x80, 0x800, 0x10000};  // by the number of bytes
  // The leading ones of the first byte give the length. None means ASCII, and a single one means a
  // byte from the middle of a letter.
  const std::size_t bytes = std::countl_one(static_cast<u8>(text[0]));
  if (bytes < 2 || bytes > 4 || bytes > text.size()) return 0;
  // The shift binds before the mask. For C3 A9 this keeps 0xC3 & 0x1F = 3, and the next byte makes
  // it 3 << 6 | 0x29 = 0xE9.
  u32 letter = text[0] & 0x7F >> bytes;
  for (const char next : text.substr(1, bytes - 1)) {
    if ((next & 0xC0) != 0x80) return 0;
    letter = letter << 6 | (next & 0x3F);
  }
  // Leaves out the surrogates, 0xFFFE and 0xFFFF, and what lies beyond Unicode.
  const bool allowed = letter < 0xD800 || (letter >= 0xE000 && letter < 0xFFFE) ||
                       (letter >= 0x10000 && letter <= 0x10FFFF);
  // A longer form than needed is refused: C0 A2 would give 0x22, a quotation mark, which is below
  // the 0x80 that two bytes must reach.
  return allowed && letter >= kLowest[bytes] ? bytes : 0;
}

std::string EscapedByte(u8 byte) {
  if (byte == '&') return "&amp;";
  if (byte == '<') return "&lt;";
  if (byte == '>') return "&gt;";
  if (byte == '"') return "&quot;";
  // A parser would make spaces of plain tabs and line ends.
  if (byte > 127 || byte == '\t' || byte == '\n' || byte == '\r')
    return "&#" + std::to_string(byte) + ";";
  return byte < ' ' ? "" : std::string(1, static_cast<char>(byte));
}

const char* FullScreenName(u16 mode) {
  constexpr const char* kNames[] = {"", "normal", "double", "half", "full", "current"};
  return mode < std::size(kNames) ? kNames[mode] : "";
}

// An empty name leaves the attribute out. That happens to modes that are unknown, and to kOnce
// unless defaults are to be written.
const char* LoopName(const LinkSettings& settings) {
  if (settings.loop == LinkSettings::kRepeated) return "true";
  if (settings.loop == LinkSettings::kBackAndForth) return "palindrome";
  return settings.loop == LinkSettings::kOnce && settings.writesDefaults ? "false" : "";
}

}  // namespace

std::string Escaped(std::string_view text) {
  std::string escaped;
  while (!text.empty()) {
    const std::size_t wide = WideLetterBytes(text);
    escaped += wide != 0 ? std::string(text.substr(0, wide)) : EscapedByte(text[0]);
    text.remove_prefix(wide != 0 ? wide : 1);
  }
  return escaped;
}

std::string LinkText(const LinkSettings& settings) {
  std::string text =
      "<?xml version=\"1.0\"?>\r\n"
      "<?lumetra type=\"application/x-lumetra-media-link\"?>\r\n\r\n"
      "<embed";
  const auto add = [&](const std::string& name, std::string_view value) {
    if (!value.empty()) text += "\r\n\t" + name + "=\"" + Escaped(value) + '"';
  };
  const auto addFlag = [&](const char* name, bool LinkSettings::*flag) {
    // A fresh LinkSettings supplies the default, so changing an initial value there also changes
    // which flags are written.
    if (settings.writesDefaults || settings.*flag != LinkSettings().*flag)
      add(name, settings.*flag ? "true" : "false");
  };

  addFlag("autoplay", &LinkSettings::autoplay);
  addFlag("controller", &LinkSettings::controller);
  add("fullscreen", FullScreenName(settings.fullScreen));
  add("href", settings.href);
  addFlag("kioskmode", &LinkSettings::kioskMode);
  add("loop", LoopName(settings));
  add("movieid", settings.movieId);
  add("moviename", settings.movieName);
  addFlag("playeveryframe", &LinkSettings::playEveryFrame);
  add("lmnext", settings.next);
  addFlag("quitwhendone", &LinkSettings::quitWhenDone);
  add("src", settings.url);
  add("type", settings.mimeType);
  if (settings.writesDefaults || settings.volume != LinkSettings::kFullVolume)
    add("volume", std::to_string(settings.volume));
  return text + "\r\n\t/>";
}

}  // namespace media_link
