#pragma once

#include "support/types.h"

// The numbers in dialog.lmr. In a panel the items count on from the client's own.
namespace stdc {

constexpr i16 kDialog = -19070, kLargeDialog = -19071;

// Each frame is followed by its title.
enum Item : i16 {
  kCustomButton = 3,  // the client's, or that for the compressor's own dialog
  kSpacer,
  kCompressorPopup,
  kDepthPopup,
  kQualitySlider,
  kQualityFrame,
  kQualityTitle,
  kCodecArea,  // for the compressor's own panel
  kCompressorFrame,
  kCompressorTitle,
  kCompressorCorner,  // lies along the bottom of that frame
  kPreview,
  kFrameRateLabel,
  kFrameRateField,
  kFrameRatePopup,
  kKeyFramesBox,
  kKeyFramesField,
  kKeyFramesLabel,
  kDataRateBox,
  kDataRateField,
  kDataRateLabel,
  kLimitKindPopup,
  kReorderBox,
  kMotionFrame,
  kMotionTitle,
  kSeveralPassesButton,
  kOnePassButton,
  kPassesFrame,
  kPassesTitle,
  kPlayerButton,
  kLastItem = kPlayerButton,
};

constexpr Item kFields[] = {kFrameRateField, kKeyFramesField, kDataRateField};

}  // namespace stdc
