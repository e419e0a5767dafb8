#pragma once

#include "support/types.h"

namespace svq1 {

// The record that hosts store. Only `fast` is ever taken from a stored one; the engine follows the
// others too. A switch is on when it is 1, and what is called an index runs from 0 to 100.
struct Settings {
  // Which members of a stored record are to be taken over.
  enum Update : u32 { kReset = 1, kFastMode = 0x4000, kAnyUpdate = 0x3FFFFF };

  FourCC type = 'SVQ1';
  u32 version = 0x0002000C;
  u32 size = sizeof(Settings);
  u32 updates = 0;
  u32 cutSensitivityIndex = 50;
  u32 detectsCuts = 1;
  u32 packetChecksum = 0;
  u32 referencePeriod = 1;  // the predicted frames between are droppable
  u32 hasText = 0;
  u8 textLength = 0;
  u8 text[255] = {};
  u32 rateQualityIndex = 17;  // the higher, the further a sequence may run ahead of its data rate
  u32 reserved296[5] = {0, 0, 3, 50, 5};
  u8 reserved316[272] = {};
  u32 fast = 0;
  u32 refreshes = 0;
  f32 refreshSeconds = 5;
  u32 keyDebtPercent = 100;  // of what a key frame overspends, is left to the frames behind it
  u32 capsScale = 0;
  u32 capIndex = 0;
  u32 dropsFrames = 0;  // when the cap keeps the data rate from being held
  u32 hintFlag = 0;
  u32 planeChecksum = 0;
};
static_assert(sizeof(Settings) == 624);

constexpr u32 kLastIndex = 100;

}  // namespace svq1
