#pragma once

#include "support/types.h"

// The numbers in dialog.lmr.
namespace stdvideo {

constexpr i16 kDialog = -19158;

enum Item : i16 {
  kOk = 1,
  kNoField = 4,  // has no size, and the focus while no field is to be typed in
  kPlayerButton = 6,
  kCompressorPopup = 9,
  kFrameRatePopup = 11,
  kFrameRateField,
  kFrameRateUnit,
  kAutomaticKeysButton = 15,
  kKeysEveryButton,
  kAllKeysButton,
  kKeyFramesField,
  kReorderBox = 20,
  kMotionFrame,
  kAutomaticRateButton = 24,
  kRestrictedRateButton,
  kDataRateField,
  kLimitKindPopup = 29,
  kDataRateFrame,
  kDepthLabel = 32,
  kDepthPopup,
  kQualitySlider,
  kQualityFrame = 40,
  kQualityTitle,
  kPassesLabel,
  kSeveralPassesButton,
  kOnePassButton,
  kCodecArea,  // for the compressor's own panel
  kOptionsButton,
  kCompressorFrame,
  kCompressorCorner,  // lies along the bottom of that frame
  kCompressorTitle,
  kPreview,
  kPreviewFrame,
};

constexpr i16 kSpareItems[] = {3, 5, 7, 35, 36, 37, 38, 39};

// The room that parts take which are not always there.
constexpr int kDepthRowHeight = 28, kQualityGroupHeight = 76, kFrameRateFieldWidth = 58;

}  // namespace stdvideo
