/*
 * Checks the dialog's rules without a dialog: choices are built from stored settings, fed with
 * hits, and compared through Show and Settings. Entries appear as plain numbers, so a change in
 * the order of the pop-up shows up here.
 */
#include "export/movie/dialog/size_choices.h"

#include <gtest/gtest.h>

namespace exporting {
namespace {

constexpr CleanAperture kNtscAperture{{704, 1}, {480, 1}, {0, 1}, {0, 1}};
// Equal to preset 13 in size, aspect and aperture; a difference in one of them would make it a
// custom size.
constexpr FrameShape kNtsc{{720, 480}, {10, 11}, kNtscAperture};
// Matches no preset, so it opens as a custom size, with an aspect that the fields cannot show.
constexpr FrameShape kOddShape{{300, 200}, {4, 3}};

// The item must be one that Show reports, as the result of the search is used unchecked. The state
// is copied out because the list ends with the call.
ItemState StateOf(const SizeChoices& choices, i16 item) {
  const ItemStates states = choices.Show();
  return *std::ranges::find(states, item, &ItemState::item);
}

Hit Entry(int entry) { return {kSizePopup, entry}; }

TEST(SizeChoices, OpenOnTheEntryOfWhatIsStored) {
  // Entry 23 is the custom size, and a null width means that the field is hidden. The second case
  // has the shape of entry 13, but its encoder flag decides.
  const std::tuple<SizeSettings, int, const char*> cases[] = {
      {{}, 1, "32"},
      {{kNtsc, true}, 2, "32"},
      {{{{176, 144}}}, 5, nullptr},
      {{kNtsc}, 13, nullptr},
      {{{{720, 480}, {}, kNtscAperture}}, 23, "720"},
      {{{{0, 480}}}, 23, ""},
  };
  for (const auto& [stored, entry, width] : cases) {
    const SizeChoices choices(stored, {{32, 24}});
    EXPECT_EQ(StateOf(choices, kSizePopup).value, entry);
    const ItemState field = StateOf(choices, kWidthField);
    EXPECT_EQ(field.hidden ? "hidden" : field.text, width ? width : "hidden") << entry;
    EXPECT_EQ(field.dimmed, entry != 23);
  }
}

TEST(SizeChoices, StoreWhatWasUsedAndKeepTheRest) {
  struct Case {
    SizeSettings stored;
    std::vector<Hit> hits;
    SizeSettings chosen;
  };
  const Hit keep{kKeepShapeBox, 1}, fit{kScalingPopup, 3};
  // The first case shows that typed sides survive a detour through a preset. In the one with only
  // a deinterlace hit, the unknown mode 'fitn' and the odd aspect must stay.
  const Case cases[] = {
      {{kNtsc, true},
       {Entry(23), {kWidthField, 0, "640"}, {kHeightField, 0, "360"}, Entry(8), Entry(23)},
       {{{640, 360}}}},
      {{kOddShape, false, 'trim'}, {Entry(1)}, {}},
      {{kOddShape, false, 'trim'}, {Entry(2)}, {{}, true}},
      {{kOddShape, false, 'trim'}, {{kKeepShapeBox, 0}}, {kOddShape}},
      {{}, {Entry(8), keep, fit}, {{{640, 480}}, false, 'fit '}},
      {{}, {Entry(8), keep, fit, Entry(13)}, {kNtsc, false, 'lett'}},
      {{kOddShape, true, 'fitn'}, {{kDeinterlaceBox, 1}}, {kOddShape, true, 'fitn', true}},
      {{kOddShape, false, 'fitn'}, {{kWidthField, 0, ""}}, {{{0, 200}}}},
      {{kNtsc, false, 'fit '}, {}, {kNtsc, false, 'lett'}},
      {{{}, true, 'fit '}, {}, {{}, true, 'fit '}},
  };
  for (const Case& c : cases) {
    SizeChoices choices(c.stored, {{32, 24}});
    for (const Hit& hit : c.hits) choices.Apply(hit);
    // Item 1 is OK, which has to be accepted before the settings count.
    EXPECT_EQ(choices.Apply({1}), Reaction{});
    EXPECT_TRUE(choices.Settings() == c.chosen) << "case " << &c - cases;
  }
}

TEST(SizeChoices, ACompressorsOwnSizeCanBeScaledToButNotFitted) {
  SizeChoices choices({{}, true, 'fit '}, {{32, 24}, kNtsc, {"first", "second"}});
  EXPECT_EQ(StateOf(choices, kWidthField).text, "720");
  EXPECT_EQ(StateOf(choices, kFormatNote).text, "first");
  EXPECT_EQ(StateOf(choices, kScalingPopup),
            (ItemState{.item = kScalingPopup, .value = 1, .dimmedEntries = std::vector{3}}));
  // No item has been used yet: the constructor itself has replaced the stored 'fit '.
  EXPECT_EQ(choices.Settings().scalingMode, FourCC{'lett'});
  choices.Apply({kScalingPopup, 2});
  EXPECT_EQ(choices.Settings().scalingMode, FourCC{'trim'});
}

}  // namespace
}  // namespace exporting
