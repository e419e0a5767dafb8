#pragma once

#include <optional>
#include <vector>

#include "settings/stdaudio/dialog/texts.h"

// All that the dialog shows, as one value.
namespace stdaudio {

struct Entry {
  Text text;
  f64 value = 0;  // a format, a layout's tag, a rate, a depth, a quality, or a parameter's index
  bool isEnabled = true, isSeparator = false;

  bool operator==(const Entry&) const = default;
};

struct ChoiceList {
  static constexpr int kNone = -1;

  std::vector<Entry> entries;
  int chosen = kNone;

  int Count() const { return static_cast<int>(entries.size()); }
  bool Has(int index) const { return index >= 0 && index < Count(); }
  void Add(Entry entry, bool isChosen) {
    if (isChosen && chosen == kNone) chosen = Count();
    entries.push_back(std::move(entry));
  }
  void AddSeparator() { entries.push_back({u"-", 0, false, true}); }

  // What somebody means who moves from the chosen entry to that one: the first from there on, in
  // that direction, that is enabled. The chosen one when there is none.
  int Meant(int index) const {
    const int step = index > chosen ? 1 : -1;
    while (Has(index) && !entries[index].isEnabled) index += step;
    return Has(index) ? index : chosen;
  }
};

// Names a parameter among a codec's settings.
struct ParameterName {
  Text converter, key;

  bool operator==(const ParameterName&) const = default;
};

struct Row {
  Text label;
  ChoiceList list;
  Text unit = {};
  ParameterName parameter = {};
};

struct Group {
  Text title;
  std::vector<Row> rows;
};

struct CheckBox {
  bool isChecked = false, isEnabled = false, isHidden = false;

  bool operator==(const CheckBox&) const = default;
};

// In the order of their items.
enum PcmOption { kLittleEndianOption, kFloatOption, kUnsignedOption, kPlanarOption, kPcmOptions };

struct PcmSection {
  Text title;
  Row depth;
  std::array<CheckBox, kPcmOptions> options;
};

struct Panel {
  std::vector<Group> groups;
  bool hasAdvancedParameters = false;  // shown or not
  std::optional<Text> optionsTitle;    // where the codec has a dialog of its own
  std::optional<PcmSection> pcm;
};

struct View {
  ChoiceList formats, layouts, rates;
  Panel panel;
};

}  // namespace stdaudio
