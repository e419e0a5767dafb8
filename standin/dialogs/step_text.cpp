/*
 * Reads the written form of a user's steps. The text is split into words, and each word loses its
 * leading modifiers before the rest is matched against the kinds of step in turn. The order of
 * these tests decides between readings, such as a digit that could be an item or a key. A word
 * that fits none throws, so a caller gets all the steps or none.
 */
#include "standin/dialogs/step_text.h"

#include <algorithm>
#include <cctype>
#include <charconv>

#include "standin/dialogs/input_queue.h"

namespace {

// Ten minutes.
constexpr i32 kLongestWait = 600 * kTicksPerSecond;

constexpr std::pair<std::string_view, u16> kModifiers[] = {{"Command", Event::kCommand},
                                                           {"Shift", Event::kShift},
                                                           {"Option", Event::kOption},
                                                           {"Control", Event::kControl}};

struct NamedKey {
  std::string_view name;
  char character;
  u8 code;
};
constexpr NamedKey kNamedKeys[] = {
    {"Return", kKeyReturn, 36},  {"Enter", kKeyEnter, 76},    {"Escape", kKeyEscape, 53},
    {"Tab", kKeyTab, 48},        {"Space", ' ', 49},          {"Backspace", kKeyBackspace, 51},
    {"Delete", kKeyDelete, 117}, {"Left", kKeyLeft, 123},     {"Right", kKeyRight, 124},
    {"Up", kKeyArrowUp, 126},    {"Down", kKeyArrowDown, 125}};

std::vector<std::string> Words(std::string_view text) {
  // Starts with one empty word, so that there is a last word to add to. Runs of spaces leave more
  // empty ones, which are erased at the end.
  std::vector<std::string> words(1);
  bool quoted = false;
  for (std::size_t at = 0; at < text.size(); ++at) {
    // A doubled mark inside quotation marks stands for one: this step skips the first and the loop
    // skips the second. Quoting may also start inside a word, so 5="a b" becomes 5=a b.
    if (quoted && text.substr(at).starts_with("\"\""))
      words.back() += text[at++];
    else if (text[at] == '"')
      quoted = !quoted;
    else if (quoted || !std::isspace(static_cast<u8>(text[at])))
      words.back() += text[at];
    else
      words.emplace_back();
  }
  if (quoted) throw StepFailure(words.back() + ": a quotation mark is not closed");
  std::erase(words, "");
  return words;
}

// Takes one modifier and calls itself for the rest: "Shift-Command-x" leaves "x" with both bits
// set. After a lone "Shift" no hyphen follows, so the minimum keeps the cut within the word, which
// ends up empty.
u16 TakeModifiers(std::string_view& word) {
  for (const auto& [name, bit] : kModifiers)
    if (word.substr(0, word.find('-')) == name) {
      word.remove_prefix(std::min(name.size() + 1, word.size()));
      return bit | TakeModifiers(word);
    }
  return 0;
}

Step ReadStep(const std::string& text) {
  std::string_view word = text;
  const u16 modifiers = TakeModifiers(word);
  if (word.empty()) return {text, Step::kHold, modifiers};
  // A digit alone is an item number, but with Command it is a key: "5" is item 5 and "Command-5"
  // types 5.
  if (word.size() == 1 && (!WholeNumber(word) || (modifiers & Event::kCommand)))
    return {text, Step::kKeys, modifiers, 0, std::string(word)};
  if (const auto key = std::ranges::find(kNamedKeys, word, &NamedKey::name);
      key != std::end(kNamedKeys))
    return {text, Step::kKeys, modifiers, key->code, std::string(1, key->character)};

  const std::string_view name = word.substr(0, word.find('='));
  // Absent for "7" but empty for "7=", which means a click in the one case and an empty value in
  // the other.
  std::optional<std::string> value;
  if (name != word) value = word.substr(name.size() + 1);
  // An empty optional is less than any number, so the lower bound also refuses what is no number.
  // The tests below rely on this too.
  if (const auto item = WholeNumber(name); item >= 1 && item <= INT16_MAX)
    return {text, Step::kItem, modifiers, *item, value};
  if (name == "type" && value) return {text, Step::kKeys, modifiers, 0, value};
  if (const auto ticks = WholeNumber(value.value_or(""));
      name == "wait" && ticks >= 0 && ticks <= kLongestWait)
    return {text, Step::kWait, 0, *ticks};
  if (const auto rgb = WholeNumber(value.value_or(""), 16);
      name == "colour" && rgb >= 0 && value->size() == 6)
    return {text, Step::kColour, 0, *rgb};
  throw StepFailure(text + ": this is no step");
}

}  // namespace

std::optional<i32> WholeNumber(std::string_view text, int base) {
  i32 number = 0;
  // from_chars reports overflow as an error and stops at the first foreign character, so "12a"
  // fails at the second test.
  const auto [stop, error] = std::from_chars(text.data(), text.data() + text.size(), number, base);
  return error == std::errc() && stop == text.data() + text.size() ? std::optional(number)
                                                                   : std::nullopt;
}

std::vector<Step> ReadSteps(std::string_view text) {
  std::vector<Step> steps;
  for (const std::string& word : Words(text)) steps.push_back(ReadStep(word));
  return steps;
}
