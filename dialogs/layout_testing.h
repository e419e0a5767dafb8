#pragma once

#include <gtest/gtest.h>

#include "standin/dialog_orders.h"

// The one check for the layout of all dialogs: what is visible lies inside the window, nothing lies
// over another item but frames around theirs and titles on their frames, and every text and every
// entry of a pop-up fits, also the texts that user items draw. It is a LookProc; Do and Look
// (dialog_testing.h) run it by themselves.
inline void ExpectSoundLayout(Dialog dialog, void* = nullptr) {
  const std::string faults = StandInListLayoutFaults(dialog);
  EXPECT_EQ(faults, "") << StandInListItems(dialog);
}
