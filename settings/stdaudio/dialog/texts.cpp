/*
 * Loads the dialog's texts from a string list in the open resource files and converts between the
 * host's strings, UTF-16 and ASCII. ReadDialogTexts pairs entry numbers with members and has
 * ReadText fill each through TextOfString. Patterns are kept as they are read; Filled puts a value
 * into them when a view is made.
 */
#include "settings/stdaudio/dialog/texts.h"

#include <algorithm>

#include "host/length_prefixed.h"
#include "host/owned_keelwork.h"
#include "host/resources.h"
#include "host/text.h"

namespace stdaudio {
namespace {

Status ReadText(i16 number, Text& text) {
  constexpr i16 kList = -19093;
  u8 field[kTextFieldSize];
  if (const Status status = HostStringListCopyEntry(kList, number, field)) return status;
  const OwnedKW<KWString> string(
      KWStringFromLengthPrefixed(nullptr, field, HostTextSystemEncoding()));
  text = TextOfString(string.get());
  return string ? kSuccess : kTextNotMade;
}

}  // namespace

Text TextOfString(KWObject object) {
  if (KWObjectTypeID(object) != KWStringTypeID()) return {};
  const auto string = static_cast<KWString>(object);
  const i32 length = KWStringLength(string);
  Text text(length, 0);
  // The length counts UTF-16 units, not characters, so the buffer made above has just the room
  // that is needed.
  KWStringUnicharsOutValue(string, {0, length}, reinterpret_cast<u16*>(text.data()));
  return text;
}

std::string AsciiOf(Text text) {
  std::ranges::replace_if(
      text, [](char16_t unit) { return unit > 0x7F; }, u'?');
  return {text.begin(), text.end()};
}

Text Filled(Text pattern, const Text& value) {
  constexpr std::u16string_view kMark = u"^0";
  // The search goes on behind the inserted value, so a "^0" within the value stays and the loop
  // ends. "^0:" with "C" gives "C:".
  for (std::size_t at = 0; (at = pattern.find(kMark, at)) != Text::npos; at += value.size())
    pattern.replace(at, kMark.size(), value);
  return pattern;
}

Status ReadDialogTexts(DialogTexts& texts) {
  const std::pair<i16, Text&> entries[] = {{7, texts.depthLabel},    {23, texts.recommendedRate},
                                           {24, texts.depthUnit},    {25, texts.titlePattern},
                                           {28, texts.labelPattern}, {33, texts.qualityTitle},
                                           {35, texts.qualityName},  {36, texts.qualities[0]},
                                           {37, texts.qualities[1]}, {38, texts.qualities[2]},
                                           {39, texts.qualities[3]}, {40, texts.qualities[4]},
                                           {41, texts.play},         {42, texts.stop}};
  // Stops at the first failure; the texts read until then stay filled in.
  for (const auto& [number, text] : entries)
    if (const Status status = ReadText(number, text)) return status;
  return kSuccess;
}

}  // namespace stdaudio
