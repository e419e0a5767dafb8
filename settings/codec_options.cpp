#include "settings/codec_options.h"

#include "dialogs/dialog_items.h"
#include "dialogs/drawing_in.h"
#include "host/component_calls.h"
#include "host/handle_bytes.h"
#include "host/image_codec_calls.h"
#include "host/rectangles.h"
#include "host/resources.h"
#include "support/scope_exit.h"

namespace settings {

CodecOptions CodecOptionsOf(Component codec) {
  if (!codec) return CodecOptions::kNone;
  const ComponentResult hasDialog =
      CallComponentCanDo(codec, CallImageCodecRequestSettings.selector);
  if (hasDialog < 0) return CodecOptions::kNone;
  if (CallComponentCanDo(codec, CallImageCodecGetPanelItems.selector) > 0)
    return CodecOptions::kPanel;
  return hasDialog ? CodecOptions::kDialog : CodecOptions::kNone;
}

ComponentResult RunCodecDialog(Component codec, Handle codecSettings, DialogFilterProc filter) {
  Rect bounds{};
  HostPortGetBounds(HostPortGetCurrent(), &bounds);
  Point origin{};
  HostPointToGlobal(&origin);
  bounds = Moved(bounds, origin.h, origin.v);
  return CallImageCodecRequestSettings(codec, codecSettings, &bounds, filter);
}

template <class Call, class... Arguments>
ComponentResult CodecPanel::Ask(const Call& call, Arguments... arguments) const {
  const ScopeExit restore([file = HostCurrentResourceFile()] { HostUseResourceFile(file); });
  HostUseResourceFile(resources_);
  return call(codec_.Get(), arguments...);
}

ComponentResult CodecPanel::AppendItems(i16 areaItem) {
  OwnedHandle items;
  Point size{-1, -1};
  if (const auto result = CallImageCodecGetPanelItems(codec_.Get(), items.Out(), &size))
    return result;

  // The items are not to be seen on their way to the area.
  const DrawingIn drawing(dialog_);
  constexpr Rect nothing{};
  HostClipToRect(&nothing);
  first_ = HostDialogItemCount(dialog_);
  if (items) HostDialogAppendItems(dialog_, items.Get(), 0);
  count_ = HostDialogItemCount(dialog_) - first_;
  const Rect area = GetDialogItemRect(dialog_, areaItem);
  for (i16 item = first_ + 1; item <= LastItem(); ++item)
    MoveDialogItem(dialog_, item, area.left, area.top);
  InvalidateDialogItem(dialog_, areaItem);
  return count_ ? kSuccess : kOutOfMemory;
}

ComponentResult CodecPanel::Install(Dialog dialog, i16 areaItem, Component codec,
                                    Handle codecSettings) {
  Remove();
  dialog_ = dialog;
  const ScopeExit restore([file = HostCurrentResourceFile()] { HostUseResourceFile(file); });
  ScopeExit close([this] { Close(); });
  if (const Status status = HostComponentOpenInstanceOut(codec, codec_.Out())) return status;
  HostComponentResourceFileOpenOut(codec_.Get(), &resources_);
  if (const ComponentResult result = AppendItems(areaItem)) return result;

  // A compressor that refuses the settings still shows its own.
  const OwnedHandle none = NewHandle({});
  CallImageCodecSetSettings(codec_.Get(), codecSettings ? codecSettings : none.Get());
  if (const auto result = CallImageCodecInstallPanel(codec_.Get(), dialog, first_)) return result;
  close.Dismiss();
  return 0;
}

void CodecPanel::Remove(Handle codecSettings) {
  if (!IsInstalled()) return;
  Ask(CallImageCodecRemovePanel, dialog_, first_);
  if (codecSettings) Ask(CallImageCodecGetSettings, codecSettings);
  Close();
}

// Only the last items can be removed; where others have followed them, they stay out of sight.
void CodecPanel::Close() {
  if (LastItem() == HostDialogItemCount(dialog_))
    HostDialogRemoveItems(dialog_, count_);
  else
    for (i16 item = first_ + 1; item <= LastItem(); ++item) HideDialogItem(dialog_, item);
  first_ = count_ = 0;
  HostComponentResourceFileClose(std::exchange(resources_, -1));
  codec_ = {};
}

bool CodecPanel::HandleEvent(Event* event, i16* item) const {
  Bool8 handled = false;
  return IsInstalled() &&
         Ask(CallImageCodecPanelEvent, dialog_, first_, event, item, &handled) == 0 && handled;
}

bool CodecPanel::HandleHit(i16 item) const {
  if (item <= first_ || item > LastItem()) return false;
  Ask(CallImageCodecPanelItemHit, dialog_, first_, item);
  return true;
}

bool CodecPanel::IsValid() const {
  Bool8 valid = true;
  if (IsInstalled()) Ask(CallImageCodecValidatePanel, &valid);
  return valid;
}

// A compressor need not read its items before it is told that they go.
bool CodecPanel::Save(Handle codecSettings) const {
  if (!IsInstalled()) return false;
  Ask(CallImageCodecRemovePanel, dialog_, first_);
  const bool saved = Ask(CallImageCodecGetSettings, codecSettings) == 0;
  Ask(CallImageCodecInstallPanel, dialog_, first_);
  return saved;
}

}  // namespace settings
