/*
 * Drives the field as a dialog would, with hits on the field, the pop-up and OK, and looks at the
 * rate, the reaction and the shown states. Two forms are used, one that refuses zero and one that
 * names it "All". The cases cover the limits of OK, the menu after each change, and a rate too
 * small for its text.
 */
#include "dialogs/frame_rate_field.h"

#include <gtest/gtest.h>

namespace {

constexpr i16 kField = 3, kPopup = 4;
// 27 / 65536 is about 0.0004 a second, less than half a thousandth, so its text is "0".
constexpr Fixed kOneIn40Minutes = 27;
const FrameRateField::Form kPlain{kField, kPopup, {"10", "29.97"}};
const FrameRateField::Form kWithZero{kField, kPopup, {"All", "10"}, true};

Hit Typed(const char* text) { return {kField, 0, text}; }

TEST(FrameRateField, OkTakesRatesUpTo512) {
  // The two columns are the rates after OK without and with a zero allowed; an empty one means
  // that OK is refused.
  const std::tuple<const char*, std::optional<Fixed>, std::optional<Fixed>> cases[] = {
      {"12,5", 0x000C8000, 0x000C8000},
      {"512", 512 << 16, 512 << 16},
      {"512.5", {}, {}},
      {"99999", {}, {}},
      {"", {}, 0},
      {"0.0", {}, 0},
  };
  for (const auto& [text, plain, withZero] : cases)
    for (const auto& [form, rate] : {std::pair(kPlain, plain), {kWithZero, withZero}}) {
      FrameRateField field(form, 10 << 16);
      field.Apply(Typed(text));
      const bool refused = field.Apply({1}).refused;
      EXPECT_EQ(refused ? std::nullopt : std::optional(field.Rate()), rate) << text;
    }
}

TEST(FrameRateField, ThePopupFollowsTheField) {
  using Entries = std::vector<std::string>;
  FrameRateField field(kWithZero, 0);
  // The steps share one field, so each starts from what the last one left. The third chooses the
  // entry that is already chosen, and the text stays "7,50" instead of becoming "7.5".
  const std::tuple<Hit, const char*, int, Entries> steps[] = {
      {{kPopup, 2, "10"}, "10", 2, {"All", "10"}},
      {Typed("7,50"), "7,50", 1, {"7.5", "(-", "All", "10"}},
      {{kPopup, 1, "7.5"}, "7,50", 1, {"7.5", "(-", "All", "10"}},
      {{kPopup, 3, "All"}, "", 1, {"All", "10"}},
      {Typed("1.2.3"), "1.2.3", 0, {"All", "10"}},
  };
  for (const auto& [hit, text, chosen, entries] : steps) {
    field.Apply(hit);
    EXPECT_EQ(field.Show(), (ItemStates{{.item = kField, .text = text},
                                        {.item = kPopup, .value = chosen, .entries = entries}}))
        << text;
  }
}

TEST(FrameRateField, ARateThatItsTextCannotSayStaysUntilAnotherIsChosen) {
  for (const FrameRateField::Form& form : {kPlain, kWithZero}) {
    FrameRateField field(form, kOneIn40Minutes);
    field.Apply({kPopup, 1, "0"});
    EXPECT_EQ(field.Apply({1}), Reaction{});
    EXPECT_EQ(field.Rate(), kOneIn40Minutes);
    // Entry 3 is the first usual rate, behind the "0" that was put in and the separator.
    field.Apply({kPopup, 3, form.usualRates.front()});
    EXPECT_EQ(field.Rate(), form.allowsZero ? 0 : 10 << 16);
  }
}

}  // namespace
