#pragma once

#include "dialogs/item_states.h"

// A field for a frame rate and, beside it, a pop-up of the usual ones. The pop-up follows the
// field: a rate that is not among them stands above them.
class FrameRateField {
 public:
  struct Form {
    i16 field, popup;
    std::vector<std::string> usualRates;
    // Then an empty field is 0, and the first of the usual rates is a name for that.
    bool allowsZero = false;
  };

  FrameRateField(Form form, Fixed rate);

  ItemStates Show() const;
  // Of any item: OK is refused while the rate cannot be used.
  Reaction Apply(const Hit& hit);

  // Until the text changes this is the rate as it was given, which three decimals may not say.
  Fixed Rate() const { return rate_; }

 private:
  struct Menu {
    std::vector<std::string> entries;
    int chosen;  // from 1; 0 = none
  };

  Menu CurrentMenu() const;
  bool NamesZero(const std::string& entry) const;
  void SetText(std::string text);

  Form form_;
  Fixed rate_;
  std::string text_;
};
