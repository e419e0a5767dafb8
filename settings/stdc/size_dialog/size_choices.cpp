/*
 * Holds what is chosen in the size dialog and translates it between the stored record, the states
 * of the dialog's items and the user's hits. A record is taken apart into measures, each a value
 * with its unit and the text shown for it; Record puts them together again. Apply changes the
 * measures after a hit, and States describes the items from them. Whether a preset is chosen
 * decides if the single fields can be edited.
 */
#include "settings/stdc/size_dialog/size_choices.h"

#include <algorithm>
#include <cmath>
#include <cstring>

#include "dialogs/number_text.h"

namespace stdc {

namespace {

using enum SizeSettingsRecord::Unit;
constexpr int kValues = SizeSettingsRecord::kValues, kWidth = SizeSettingsRecord::kWidth,
              kHeight = SizeSettingsRecord::kHeight;

// Each is followed by the pop-up of its unit.
constexpr i16 kValueFields[kValues] = {5, 8, 11, 14, 20, 23, 29, 32, 35, 38};

// Percentages are fixed-point with 16 bits of fraction, so 100 percent is 100 * 0x10000.
constexpr i32 kOnePercent = 0x10000;

// The entry is the preset's value in the pop-up. Width and height are pixels or fixed-point
// percent, depending on the unit.
struct Preset {
  int entry;
  u32 unit;
  i32 width, height;
};
constexpr Preset kPresets[] = {
    {1, kPercent, 100 * kOnePercent, 100 * kOnePercent},
    {2, kPercent, 25 * kOnePercent, 25 * kOnePercent},
    {3, kPercent, 50 * kOnePercent, 50 * kOnePercent},
    {4, kPercent, 200 * kOnePercent, 200 * kOnePercent},
    {6, kPixels, 640, 480},
    {7, kPixels, 320, 240},
    {8, kPixels, 160, 120},
};
constexpr int kCustom = 10;

// The record keeps the units of width and height in each other's place. The exchange is its own
// inverse, so Take and Record can both use it.
int PlaceOfUnit(int index) { return index == kWidth ? kHeight : index == kHeight ? kWidth : index; }

SizeSettingsRecord RecordOf(const Preset& preset) {
  SizeSettingsRecord record{};
  for (int index = 0; index < kValues; ++index) record.units[index] = kPixels;
  record.units[kWidth] = record.units[kHeight] = preset.unit;
  record.values[kWidth] = preset.width;
  record.values[kHeight] = preset.height;
  return record;
}

// Clamped while still a double, because converting a number outside the range of i32 is undefined.
i32 Whole(double value) {
  return static_cast<i32>(std::clamp<double>(value, INT32_MIN, INT32_MAX));
}

}  // namespace

SizeChoices::SizeChoices(const SizeSettingsRecord& given, i32 sourceWidth, i32 sourceHeight)
    : source_{sourceWidth, sourceHeight}, preset_(kCustom) {
  // A width of 0 stands for a record without choices, which becomes the first preset, 100 percent.
  const SizeSettingsRecord record = given.values[kWidth] ? given : RecordOf(kPresets[0]);
  Take(record);
  // The whole record is compared, colour included: 640 x 480 with a colour other than zero stays
  // custom.
  for (const Preset& preset : kPresets)
    if (const auto its = RecordOf(preset); std::memcmp(&its, &record, sizeof record) == 0)
      preset_ = preset.entry;
}

void SizeChoices::Take(const SizeSettingsRecord& record) {
  // Any unit other than pixels is taken as percent, so the measures know just these two.
  for (int index = 0; index < kValues; ++index)
    Set(index, record.units[PlaceOfUnit(index)] == kPixels ? kPixels : kPercent,
        record.values[index]);
  colour = record.colour;
}

SizeSettingsRecord SizeChoices::Record() const {
  SizeSettingsRecord record{{}, {}, colour};
  for (int index = 0; index < kValues; ++index) {
    record.units[PlaceOfUnit(index)] = measures_[index].unit;
    record.values[index] = measures_[index].value;
  }
  return record;
}

void SizeChoices::Set(int index, u32 unit, i32 value) {
  measures_[index] = {
      unit, value,
      unit == kPixels ? std::to_string(value) : FormatDecimal(double(value) / kOnePercent, 2)};
}

// Rounded, so that pixels come back from percent as they were.
void SizeChoices::Convert(int index, u32 unit) {
  // Even indexes are measured against the source's width, odd ones against its height. With a
  // width of 640, 320 pixels become 320 * 6553600 / 640 = 3276800, which is 50 percent, and the
  // same numbers lead back to 320.
  const double whole = 100.0 * kOnePercent, side = source_[index % 2];
  const double value = measures_[index].value;
  Set(index, unit,
      Whole(std::round(unit == kPixels ? value * side / whole : value * whole / side)));
}

ItemStates SizeChoices::States() const {
  const bool dimmed = preset_ != kCustom;
  // The channels have 16 bits; their upper bytes are packed as 0xRRGGBB.
  const int rgb = (colour.red >> 8) << 16 | (colour.green >> 8) << 8 | colour.blue >> 8;
  ItemStates states;
  const auto add = [&](const ItemState& state) { states.push_back(state); };
  add({.item = kPresetPopup, .value = preset_});
  add({.item = kSwatch, .value = rgb, .dimmed = dimmed});
  for (const i16 frame : kSizeFrames) add({.item = frame});
  for (int index = 0; index < kValues; ++index) {
    const i16 field = kValueFields[index], popup = field + 1;
    const Measure& measure = measures_[index];
    add({.item = field, .text = measure.text, .dimmed = dimmed});
    add({.item = popup, .value = static_cast<int>(measure.unit), .dimmed = dimmed});
  }
  return states;
}

Reaction SizeChoices::Apply(const Hit& hit) {
  if (hit.item == kPresetPopup) {
    const Preset* preset = std::ranges::find(kPresets, hit.value, &Preset::entry);
    // Choosing custom leaves the measures alone, so editing starts from the values of the last
    // preset.
    preset_ = preset == std::end(kPresets) ? kCustom : preset->entry;
    if (preset_ != kCustom) Take(RecordOf(*preset));
  }
  for (int index = 0; index < kValues; ++index) {
    const i16 field = kValueFields[index];
    Measure& measure = measures_[index];
    if (hit.item == field) {
      // The text stays as typed and is not formatted anew, which would disturb typing.
      const double number = ParseDecimal(measure.text = hit.text);
      // Pixels lose their fraction, 12.7 giving 12, while 12.5 percent becomes 819200.
      measure.value = Whole(measure.unit == kPixels ? number : std::round(number * kOnePercent));
    } else if (hit.item == field + 1 && static_cast<u32>(hit.value) != measure.unit) {
      // Reached only when the unit really changes, so choosing the same one again leaves the typed
      // text as it is.
      Convert(index, hit.value);
      return {.select = field};
    }
  }
  return {};
}

}  // namespace stdc
