#pragma once

#include "host/dialogs.h"

// Fields that hold numbers.

enum class NumberForm { kWhole, kFixed };  // 16.16 is shown with two decimals

// Only tests use these two.
void SetNumberItem(Dialog dialog, i16 item, i32 value, NumberForm form);
// 0 when no number leads the text; one that is too large is held to the range.
i32 GetNumberItem(Dialog dialog, i16 item, NumberForm form);

// Whether the field has a character other than digits, spaces and, in a kFixed, one '.' or ','. The
// first of them is then selected.
enum class Selecting { kThatCharacter, kFromThereOn };
bool CheckFieldCharacters(Dialog dialog, i16 item, NumberForm form,
                          Selecting selecting = Selecting::kThatCharacter);
