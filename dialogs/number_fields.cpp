/*
 * Moves numbers between dialog items and values, and finds characters that do not belong in them.
 * Whole numbers are read by the host's conversion, 16.16 ones by way of a double that is scaled by
 * 65536.
 */
#include "dialogs/number_fields.h"

#include <algorithm>
#include <cmath>

#include "dialogs/dialog_items.h"
#include "dialogs/number_text.h"
#include "host/length_prefixed.h"
#include "host/text.h"

namespace {
constexpr double kFixedUnit = 0x10000;
}

void SetNumberItem(Dialog dialog, i16 item, i32 value, NumberForm form) {
  SetDialogItemText(
      dialog, item,
      form == NumberForm::kWhole ? std::to_string(value) : FormatDecimal(value / kFixedUnit, 2));
}

i32 GetNumberItem(Dialog dialog, i16 item, NumberForm form) {
  const std::string text = GetDialogItemText(dialog, item);
  // The clamp comes before the cast, which is undefined for a double outside the range of i32.
  if (form == NumberForm::kFixed)
    return static_cast<i32>(
        std::clamp<double>(std::round(ParseDecimal(text) * kFixedUnit), INT32_MIN, INT32_MAX));
  u8 field[kTextFieldSize];
  StoreText(text, field);
  i32 number = 0;
  HostTextToNumber(field, &number);
  return number;
}

bool CheckFieldCharacters(Dialog dialog, i16 item, NumberForm form, Selecting selecting) {
  constexpr char kAlwaysGood[] = "0123456789 ";
  const std::string text = GetDialogItemText(dialog, item);
  std::size_t bad = text.find_first_not_of(kAlwaysGood);
  // One point is forgiven, but only if nothing bad stands before it. In "12.5.3" the search goes
  // on behind the first point and finds the second at 4; in "12a.5" the 'a' at 2 stays the find.
  if (form == NumberForm::kFixed && bad != std::string::npos && bad == text.find_first_of(".,"))
    bad = text.find_first_not_of(kAlwaysGood, bad + 1);
  if (bad == std::string::npos) return false;
  const i16 start = static_cast<i16>(bad);
  HostDialogSelectText(dialog, item, start,
                       selecting == Selecting::kFromThereOn ? kEndOfText : start + 1);
  return true;
}
