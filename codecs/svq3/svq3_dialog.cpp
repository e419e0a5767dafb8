/*
 * Builds a list of facts, each a dialog item with a text number or a string, and hands it to the
 * shell's dialog. The values come from default settings and not from the instance's own, which
 * coding frames may have changed.
 */
#include "codecs/svq3/svq3_dialog.h"

#include "codecs/svq3/settings.h"

namespace svq3 {
namespace {

constexpr i16 kResource = -18194;
enum Text : i16 { kOn = 16, kOff, kSampling, kNone = 20 };

Fact Switch(i16 item, bool on) { return {item, on ? kOn : kOff}; }

// Text number 0 goes with a string of its own. When the feature is off, the item shows the text
// for off and the value is dropped.
Fact Number(i16 item, bool on, i64 value) {
  return on ? Fact{item, 0, std::to_string(value)} : Fact{item, kOff};
}

}  // namespace

Status ShowFacts(Instance self) {
  const Settings standard;
  const Fact facts[] = {
      {2, 1},
      {1, 14},  // frame and button
      {3, 2},
      Switch(4, standard.reordering == 1),
      {5, 13},
      Switch(6, standard.reordering == 2),
      {7, 3},
      Switch(8, standard.searchMode == SearchMode::kFast),
      {9, 4},
      {10, kSampling},
      {11, 6},
      Number(12, standard.limitsQuality, standard.leastQuality),
      {13, 7},
      Switch(14, standard.limitsQuality && standard.skipsFrames),
      {15, 8},
      Switch(16, standard.headerOption),
      {17, 9},
      Number(18, standard.detectsCuts, standard.cutSensitivity),
      {19, 10},
      Switch(20, standard.refreshes),
      {21, 5},
      Switch(22, standard.hasRegion),
      {23, 11},
      Switch(24, standard.headerMask),
      {25, 12},
      {26, standard.isProtected ? kOn : kNone},
      {29, 21},
      Switch(30, standard.holdsQuantiser),
      {27, 15, "3.20.301"},
  };
  return RunFactsDialog(self, kResource, facts);
}

}  // namespace svq3
