#include "dialogs/dialog_items.h"
#include "dialogs/drawing_in.h"
#include "dialogs/resource_files.h"
#include "host/settings_panel_calls.h"
#include "settings/player_button.h"
#include "settings/stdc/dialog/dialog_run.h"

// What a run makes of an item that is hit.

namespace stdc {

bool DialogRun::HandleHit(i16 item) {
  const DrawingIn drawing(dialog_);
  const i16 value = GetDialogItemValue(dialog_, item);
  ReadFields();
  if (codecPanel_.HandleHit(item)) {
    // Saving fills the items anew, which must not happen to a field while it is typed in.
    if (preview_ && GetDialogControl(dialog_, item) && codecPanel_.IsValid()) {
      codecPanel_.Save(CodecSettings());
      RefreshPreview();
    }
    return true;
  }
  if (!Apply(item - firstItem_, value)) return false;
  Show();
  return true;
}

// The value is that of the control: the new one of a pop-up, but the old one of a check box.
bool DialogRun::Apply(i16 item, i16 value) {
  switch (item) {
    case kCustomButton:
      if (appearance_.ButtonOpensCodecDialog()) RunCodecDialog();
      break;
    case kCompressorPopup:
      ChooseCompressor(value - 1);
      break;
    case kDepthPopup:
      choices_.ChooseDepth(value - 1);
      AdjustQualities();
      RefreshPreview();
      break;
    case kFrameRatePopup:
      choices_.ChooseFrameRate(value - 1);
      if (choices_.otherFrameRate) Select(kFrameRateField);
      break;
    case kKeyFramesBox:
      Switch(kKeyFramesField, !value);
      break;
    case kDataRateBox:
      Switch(kDataRateField, !value);
      break;
    case kLimitKindPopup:
      choices_.limitKind = value == kAtMost ? kAtMost : kOnAverage;
      break;
    case kReorderBox:
      choices_.values.reorderFrames = !value;
      break;
    case kSeveralPassesButton:
    case kOnePassButton:
      choices_.values.mpes.multiPass = item == kSeveralPassesButton;
      break;
    case kPlayerButton: {
      const OpenResourceFiles files(settings_.self);
      settings::PlayerButtonHit(1);
      break;
    }
    default:
      return false;
  }
  return true;
}

void DialogRun::ChooseCompressor(std::size_t index) {
  RemoveCodecPanel();
  choices_.ChooseCompressor(index);
  if (client_) CallPanelClientSetCompressorType(client_, choices_.Chosen().codecType);
  TakeCompressor();
}

bool DialogRun::OpensCodecDialog(i16 item) const {
  return item == Number(kCustomButton) && appearance_.ButtonOpensCodecDialog();
}

// It works on a copy, which a compressor may spoil before it answers that it was cancelled.
void DialogRun::RunCodecDialog() {
  OwnedHandle copy(HostHandleDuplicateChecked(EnsureCodecSettings(), nullptr));
  if (!copy) return;
  inCodecDialog_ = true;
  const ComponentResult result =
      settings::RunCodecDialog(choices_.Chosen().component, copy.Get(), FilterCodecDialog);
  inCodecDialog_ = false;
  if (result != 0) return;
  codecSettings_[choices_.compressor] = std::move(copy);
  RefreshPreview();
}

// A field that is switched on gets the focus; one that is switched off hands it on.
void DialogRun::Switch(Item field, bool on) {
  const bool isKeyFrames = field == kKeyFramesField;
  isKeyFrames ? choices_.SwitchKeyFrames(on) : choices_.SwitchDataRate(on);
  Show();
  if (on) return Select(field);
  if (HostDialogFocusItem(dialog_) != Number(field)) return;
  if (isKeyFrames)
    Select(choices_.UsesDataRate() ? kDataRateField : kFrameRateField);
  else
    Select(choices_.UsesKeyFrames() ? kKeyFramesField : kFrameRateField);
}

void DialogRun::SetQuality(u32 quality, bool temporal) {
  Values& values = choices_.values;
  const u32 before = values.sptl.spatialQuality;
  if (temporal)
    values.tprl.temporalQuality = quality;
  else
    values.sptl.spatialQuality = quality;
  AdjustQualities();
  if (temporal) {
    choices_.wishes.temporalQuality = values.tprl.temporalQuality;
  } else if (values.sptl.spatialQuality != before) {
    choices_.FollowSpatialQuality(before);
    AdjustQualities();
    RefreshPreview();
  }
  Show();
}

}  // namespace stdc
