/*
 * Holds the behaviour of the sound dialog without touching a window: Show turns a Choices into
 * item states, and Apply changes it after a hit. The rate exists twice, as an exact number and as
 * the text in the field. Typing changes only the text, and AcceptTypedRate brings the number into
 * line when a later hit needs it. FitTo sets the abilities that limit rates, sizes and channels.
 */
#include "settings/stdsound1/dialog/choices.h"

#include <algorithm>
#include <cmath>

#include "dialogs/number_text.h"
#include "host/menus.h"
#include "settings/sound_formats.h"

namespace stdsound1 {
namespace {

constexpr u32 kStandardRates[] = {8000u << 16,  11025u << 16, 16000u << 16, 22050u << 16,
                                  24000u << 16, 32000u << 16, 44100u << 16, 48000u << 16};
constexpr double kKilohertz = 1000 * 65536.0;
// A rate of 0 marks the separator within a list of rates, so list places and menu entries stay in
// step.
constexpr u32 kLowestRate = 1000u << 16, kSeparator = 0;

std::string RateText(u32 rate) { return FormatDecimal(rate / kKilohertz, 3); }

// Two spaces stand for a missing digit, so that the points lie below each other.
std::string MenuText(u32 rate) {
  if (rate == kSeparator) return kMenuSeparator;
  return (rate < 10 * kKilohertz ? "  " : "") + RateText(rate);
}

// A unit may follow the number.
std::optional<u32> TypedRate(const std::string& text) {
  // Rounds to the nearest 16.16 value. Without a space, find returns npos and the whole text is
  // read.
  const f64 rate = std::round(settings::TypedHertz(text.substr(0, text.find(' '))) * 65536);
  // The upper limit lies just below 65.536 kHz, so 66 is refused where the cast would overflow.
  return rate > 0 && rate <= UINT32_MAX ? std::optional(static_cast<u32>(rate)) : std::nullopt;
}

// A rate in force that is none of the usual ones stands above them.
std::vector<u32> MenuRates(const Choices& choices) {
  std::vector<u32> rates = choices.abilities.rates;
  if (rates.empty()) rates.assign(std::begin(kStandardRates), std::end(kStandardRates));
  // Keeps at most eight of the compressor's rates. This comes before the search below, so a rate
  // in force that was cut off is put back on top.
  rates.resize(std::min(rates.size(), std::size(kStandardRates)));
  if (std::ranges::count(rates, choices.rate) == 0)
    rates.insert(rates.begin(), {choices.rate, kSeparator});
  return rates;
}

// From 1; 0 = none. All uncompressed formats share one entry.
int EntryOfFormat(const Choices& choices) {
  // With 'twos' in force, for example, the menu shows the entry of 'raw '.
  const FourCC shown = settings::IsUncompressedSound(choices.format) ? 'raw ' : choices.format;
  const auto found = std::ranges::find(choices.formats, shown, &FormatEntry::format);
  return found == choices.formats.end() ? 0 : static_cast<int>(found - choices.formats.begin()) + 1;
}

// Sets number and text together, which is how AcceptTypedRate later recognises an untouched field.
void SetRate(Choices& choices, u32 rate) {
  choices.rate = rate;
  choices.rateText = RateText(rate);
}

// A text has only three decimals, and stands for the rate that it shows.
bool AcceptTypedRate(Choices& choices) {
  // An untouched text keeps the exact rate: 11127.27 Hz shows as 11.127, and reading that back
  // would lose the fraction.
  if (choices.rateText == RateText(choices.rate)) return true;
  const std::optional<u32> typed = TypedRate(choices.rateText);
  const std::vector<u32>& listed = choices.abilities.rates;
  // Compares the rates as they are shown, so typing 22.255 finds a listed 22254.545 Hz, whose
  // exact value is then taken.
  const auto shown =
      std::ranges::find_if(listed, [&](u32 rate) { return TypedRate(RateText(rate)) == typed; });
  // Without a list, anything from 1 kHz upwards will do; with one, the rate must be on it.
  if (!typed || (listed.empty() ? *typed < kLowestRate : shown == listed.end())) return false;
  choices.rate = listed.empty() ? *typed : *shown;
  return true;
}

void ChooseRate(Choices& choices, int entry) {
  const std::vector<u32> rates = MenuRates(choices);
  // The separator is ignored if it is chosen, and so is an entry outside the menu.
  if (entry >= 1 && entry <= std::ssize(rates) && rates[entry - 1] != kSeparator)
    SetRate(choices, rates[entry - 1]);
}

void ChooseFormat(Choices& choices, int entry) {
  AcceptTypedRate(choices);
  // Rewrites the text from the rate in force. A typed rate that was refused is dropped here, so it
  // cannot hold up the change of format.
  SetRate(choices, choices.rate);
  // Choosing the entry already shown must change nothing, or 'twos' would turn into 'raw '.
  if (entry < 1 || entry > std::ssize(choices.formats) || entry == EntryOfFormat(choices)) return;
  // The separator has format 0 and leaves the format alone.
  if (const FourCC format = choices.formats[entry - 1].format) choices.format = format;
}

}  // namespace

// With an empty menu there is nothing to give way to, and the format stays.
void Choices::KeepFormatInMenu() {
  if (!formats.empty() && EntryOfFormat(*this) == 0) format = formats.front().format;
}

void Choices::FitTo(Abilities able) {
  abilities = std::move(able);
  // The rate must match a listed one exactly; otherwise the first listed rate replaces it, as 8000
  // Hz does for 44100 when only 8000 and 22254.545 are listed.
  const bool rateFits = abilities.rates.empty() || std::ranges::count(abilities.rates, rate) != 0;
  SetRate(*this, rateFits ? rate : abilities.rates.front());
  if (abilities.sampleSize) sampleSize = abilities.sampleSize;
  if (!abilities.stereo) channels = 1;
}

ItemStates Show(const Choices& choices) {
  const std::vector<u32> rates = MenuRates(choices);
  std::vector<std::string> rateTexts, names;
  for (const u32 rate : rates) rateTexts.push_back(MenuText(rate));
  for (const FormatEntry& entry : choices.formats) names.push_back(entry.name);
  // MenuRates adds the current rate if it is missing, so the search succeeds and the entry is
  // valid.
  const int rateEntry =
      static_cast<int>(std::ranges::find(rates, choices.rate) - rates.begin()) + 1;
  const Abilities& able = choices.abilities;
  return {
      {.item = kRateField, .text = choices.rateText},
      {.item = k8BitsButton, .value = choices.sampleSize == 8, .dimmed = able.sampleSize == 16},
      {.item = k16BitsButton, .value = choices.sampleSize == 16, .dimmed = able.sampleSize == 8},
      {.item = kMonoButton, .value = choices.channels == 1},
      {.item = kStereoButton, .value = choices.channels == 2, .dimmed = !able.stereo},
      {.item = kRatePopup, .value = rateEntry, .entries = rateTexts},
      {.item = kFormatPopup,
       .value = EntryOfFormat(choices),
       .entries = names,
       .dimmed = names.empty()},
      {.item = kOptionsButton, .dimmed = !able.hasOptions},
  };
}

Reaction Apply(Choices& choices, const Hit& hit) {
  switch (hit.item) {
    case kRateField:
      // Stored unchecked, because a half-typed number would often be refused.
      choices.rateText = hit.text;
      return {};
    case kRatePopup:
      ChooseRate(choices, hit.value);
      return {.select = kRateField};
    case kFormatPopup:
      ChooseFormat(choices, hit.value);
      return {};
  }
  // Every other item, OK included, first needs a valid rate. On refusal nothing else changes and
  // the field is selected for correction.
  if (!AcceptTypedRate(choices)) return {.refused = true, .select = kRateField};
  if (hit.item == k8BitsButton) choices.sampleSize = 8;
  if (hit.item == k16BitsButton) choices.sampleSize = 16;
  if (hit.item == kMonoButton) choices.channels = 1;
  if (hit.item == kStereoButton) choices.channels = 2;
  return {};
}

}  // namespace stdsound1
