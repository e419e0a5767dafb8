/*
 * Answers requests for single properties of a sound description, as data or as text for people.
 * FindDescriptionProperty gets the stream format first, and the property class then selects
 * OwnProperty or TextProperty. The texts come from the list that TextsOf builds, so a change there
 * shows in the single texts and in both summaries.
 */
#include "standin/sound/description_properties.h"

#include <cstdio>

#include "standin/sound/aac_settings.h"
#include "standin/sound/known_formats.h"
#include "standin/sound/stream_format.h"

namespace {

// 0 when nothing tells it.
u32 BitRateOf(const SoundDescription& description, const StreamFormatRecord& format) {
  // A stated rate comes before a calculated one, even if it cannot be read: the result is 0 then,
  // with no further attempt.
  if (const std::vector<u8>* stated = description.Extension('brat'))
    return ValueIn<u32>(*stated).value_or(0);
  if (format.format == 'aac ') return BitRateInAacCookie(description.Cookie()).value_or(0);
  return ::BitRateOf(format);
}

std::string SampleText(const StreamFormatRecord& format) {
  using enum StreamFormatRecord::FormatFlag;
  const u32 flags = format.formatFlags;
  // The float flag is tested first, so it wins over the signed one. Signed big endian samples of
  // 16 bits give "16-bit Integer (Big Endian)"; up to 8 bits the order is left out, as a single
  // byte has none.
  const char* const kind = flags & kFloat    ? "Floating Point"
                           : flags & kSigned ? "Integer"
                                             : "Unsigned Integer";
  const char* const order = flags & kBigEndian ? " (Big Endian)" : " (Little Endian)";
  return std::to_string(format.bitsPerChannel) + "-bit " + kind +
         (format.bitsPerChannel > 8 ? order : "");
}

std::string RateText(const SoundDescription& description, f64 rate) {
  char kilohertz[32];
  std::snprintf(kilohertz, sizeof kilohertz, "%.3f kHz", rate / 1000);
  // The buffer is copied into the returned string before it goes away. 44100 gives "44.100 kHz".
  return description.Extension('reco') ? "Recommended" : kilohertz;
}

std::string BitRateText(const SoundDescription& description, u32 bitRate) {
  // 0 is what BitRateOf gives for an unknown rate. Others are cut to whole thousands, so 127999
  // reads as 127 kbit/s.
  if (bitRate == 0) return "Variable";
  return (description.Extension('estb') ? "About " : "") + std::to_string(bitRate / 1000) +
         " kbit/s";
}

struct Text {
  FourCC id;
  const char* label;
  std::string text;
  bool isInSummary = true;
};

std::vector<Text> TextsOf(const SoundDescription& description, const StreamFormatRecord& format) {
  const ChannelLayout layout =
      description.Layout().value_or(ChannelLayout::Usual(format.channelsPerFrame));
  // For PCM the bit rate stays out of the summaries but can still be asked for by its id. The
  // sample size below exists for PCM only.
  std::vector<Text> texts{
      {'fstr', "Format", NameOfFormat(format.format)},
      {'lstr', "Channels", layout.Name()},
      {'rstr', "Sample rate", RateText(description, format.sampleRate)},
      {'bstr', "Bit rate", BitRateText(description, BitRateOf(description, format)),
       !IsPcm(format)}};
  if (IsPcm(format)) texts.push_back({'sstr', "Sample size", SampleText(format)});
  return texts;
}

// A line for each text with its label, or all in one line without.
std::string Summary(const std::vector<Text>& texts, bool inLines) {
  std::string summary;
  for (const Text& text : texts) {
    if (!text.isInSummary) continue;
    // The parentheses make a std::string first; without them two character pointers would be
    // added, which does not compile.
    if (inLines)
      summary += text.label + (": " + text.text) + "\r";
    else
      summary += (summary.empty() ? "" : ", ") + text.text;
  }
  return summary;
}

MaybeAnswer TextProperty(const std::vector<Text>& texts, FourCC id) {
  // The summary is composed from the list and has no entry in it, so its id is handled before the
  // search.
  if (id == 'asum') return PropertyAnswer::OfText(Summary(texts, false));
  const auto found = std::ranges::find(texts, id, &Text::id);
  return found == texts.end() ? MaybeAnswer() : PropertyAnswer::OfText(found->text);
}

MaybeAnswer OwnProperty(const SoundDescription& description, const StreamFormatRecord& format,
                        FourCC id) {
  const std::span<const u8> cookie = description.Cookie();
  const std::optional<ChannelLayout> layout = description.Layout();
  if (id == 'asbd') return PropertyAnswer::Of(format);
  if (id == 'clay' && layout) return PropertyAnswer::OfList(layout->Bytes());
  if (id == 'kuki' && !cookie.empty())
    return PropertyAnswer::OfList<u8>({cookie.begin(), cookie.end()});
  // An unknown bit rate is answered with 0, whereas a missing layout or cookie gives no answer.
  if (id == 'brat') return PropertyAnswer::Of(BitRateOf(description, format));
  if (id == 'smtx') return PropertyAnswer::OfText(Summary(TextsOf(description, format), true));
  return std::nullopt;
}

}  // namespace

Status FindDescriptionProperty(const SoundDescription& description, FourCC propertyClass, FourCC id,
                               MaybeAnswer& answer) {
  StreamFormatRecord format;
  if (const Status status = description.GetFormat(format)) return status;
  // An unknown class leaves the answer as it was and an unknown id empties it, both with kSuccess.
  // Callers have to look at the answer as well as the status.
  if (propertyClass == 'sdes') answer = OwnProperty(description, format, id);
  if (propertyClass == 'audi') answer = TextProperty(TextsOf(description, format), id);
  return kSuccess;
}
