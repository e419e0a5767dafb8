/*
 * Keeps a rate, the text that says it and a pop-up in step. A new text goes through SetText, which
 * derives the rate from it. The menu is not stored but worked out from both when it is shown or a
 * choice is checked.
 */
#include "dialogs/frame_rate_field.h"

#include <algorithm>

#include "dialogs/number_text.h"
#include "host/menus.h"

namespace {

constexpr Fixed kHighestRate = 512 << 16;

}  // namespace

FrameRateField::FrameRateField(Form form, Fixed rate)
    : form_(std::move(form)),
      rate_(rate),
      text_(rate == 0 && form_.allowsZero ? "" : FixedToText(rate)) {}

bool FrameRateField::NamesZero(const std::string& entry) const {
  return form_.allowsZero && !form_.usualRates.empty() && entry == form_.usualRates.front();
}

FrameRateField::Menu FrameRateField::CurrentMenu() const {
  // A rate that is too small for three decimals is not the one that has a name.
  const Fixed shown = TextToFixed(text_);
  std::vector<std::string> entries = form_.usualRates;
  const auto found = std::ranges::find_if(entries, [&](const std::string& entry) {
    return NamesZero(entry) ? rate_ == 0 : TextToFixed(entry) == shown;
  });
  if (found != entries.end()) return {entries, static_cast<int>(found - entries.begin()) + 1};
  // kNoNumber is negative too, so a text that is no number chooses nothing and adds no entry.
  if (shown < 0) return {entries, 0};
  // The usual rates move down by two: with "7,50" typed, "7.5" is entry 1 and the first usual rate
  // is entry 3.
  entries.insert(entries.begin(), {FixedToText(shown), kMenuSeparator});
  return {entries, 1};
}

void FrameRateField::SetText(std::string text) {
  text_ = std::move(text);
  rate_ = TextToFixed(text_);
}

ItemStates FrameRateField::Show() const {
  const Menu menu = CurrentMenu();
  return {{.item = form_.field, .text = text_},
          {.item = form_.popup, .value = menu.chosen, .entries = menu.entries}};
}

Reaction FrameRateField::Apply(const Hit& hit) {
  if (hit.item == form_.field) SetText(hit.text);
  // Choosing the entry that is already chosen must not reach SetText: a rate of 27 shows as "0"
  // and would become 0.
  if (hit.item == form_.popup && hit.value != CurrentMenu().chosen) {
    SetText(NamesZero(hit.text) ? "" : hit.text);
    return {.select = form_.field};
  }
  const bool isUsable = rate_ >= (form_.allowsZero ? 0 : 1) && rate_ <= kHighestRate;
  if (hit.item != kOkItem || isUsable) return {};
  if (rate_ == 0) SetText("0");
  return {.refused = true, .select = form_.field};
}
