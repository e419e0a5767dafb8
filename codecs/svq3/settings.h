#pragma once

#include "support/types.h"

namespace svq3 {

enum class SearchMode : u32 {
  kFast,       // whole macroblocks, down to half pels
  kQuadrants,  // also four blocks of 8 x 8
  kAllShapes,  // down to 4 x 4; a sequence that begins with it has third pels
};

// The record that hosts store. Nothing is ever taken from a stored one: an instance has these
// defaults, and what its frames have changed in them (marked *).
#pragma pack(push, 2)
struct Settings {
  u32 size = sizeof(Settings);
  u32 inPackets = 0;         // *
  u32 packetPayload = 1425;  // * bytes
  u32 reordering = 0;        // 1 automatic, 2 on
  u32 limitsQuality = 1;     // *
  u32 leastQuality = 0;
  u32 skipsFrames = 1;                             // *
  SearchMode searchMode = SearchMode::kAllShapes;  // *
  u32 detectsCuts = 1;
  i32 cutSensitivity = 50;  // 0 to 100
  u32 headerOption = 1;
  u32 isProtected = 0;
  char passPhrase[256] = {};
  u32 refreshes = 0;  // *
  f32 refreshSeconds = 5;
  u32 reserved312[2] = {0, 1};
  f32 converterParameters[5] = {0, 0, 0, 0, 3.0625f};
  u8 reserved340[290] = {};
  u32 hasRegion = 0;
  u32 region = 0;
  u16 reserved638[4] = {255, 1, 0, 0};
  u32 headerMask = 0;
  u16 reserved650[5] = {10, 0, 50, 3, 0};
  u8 reserved660[266] = {};
  u32 holdsQuantiser = 0;
};
#pragma pack(pop)
static_assert(sizeof(Settings) == 930);

}  // namespace svq3
