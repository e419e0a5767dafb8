#include "formats/image_sequence/sequence_names.h"

namespace image_sequence {
namespace {

constexpr std::size_t kMostUnits = 62;  // of a name without its dot

std::u16string LowerCaseText(FourCC code) {
  std::u16string text;
  for (int shift = 24; shift >= 0; shift -= 8) {
    const u8 character = static_cast<u8>(code >> shift);
    text += static_cast<char16_t>(character >= 'A' && character <= 'Z' ? character - 'A' + 'a'
                                                                       : character);
  }
  while (text.ends_with(u' ') || text.ends_with(u'\0')) text.pop_back();
  return text;
}

// A character of two units goes as a whole.
std::u16string_view Cut(std::u16string_view text, std::size_t units) {
  const bool splitsPair = units < text.size() && (text[units] & 0xFC00) == 0xDC00;
  return text.substr(0, units - splitsPair);
}

}  // namespace

SequenceNames::SequenceNames(std::u16string_view target, i64 frames, bool spaceBeforeNumber,
                             FourCC extension)
    : back_(LowerCaseText(extension)), digits_(frames == 1 ? 0 : std::to_string(frames).size()) {
  const bool space = spaceBeforeNumber && digits_ > 0;
  front_ = Cut(target.substr(0, target.rfind(u'.')), kMostUnits - space - digits_ - back_.size());
  if (space) front_ += u' ';
  if (!back_.empty()) back_.insert(0, 1, u'.');
}

std::u16string SequenceNames::Of(i64 number) const {
  // A source may have more frames than it said; they must not replace the first.
  if (digits_ == 0 && number == 1) return front_ + back_;
  std::string text = std::to_string(number);
  if (text.size() < digits_) text.insert(0, digits_ - text.size(), '0');
  return front_ + std::u16string(text.begin(), text.end()) + back_;
}

}  // namespace image_sequence
