/*
 * Fits the items of the dialog to what is offered, by hiding groups that have no use and closing
 * the gaps they leave. There is one way in for a window of its own, which shrinks along, and one
 * for a panel inside a client's dialog. Both make their own moves first and then share CloseUp.
 * Each step measures the items as the steps before left them.
 */
#include "settings/stdc/dialog/layout.h"

#include "dialogs/dialog_items.h"
#include "host/rectangles.h"
#include "host/windows.h"

namespace stdc {

namespace {

constexpr i32 kButtonsOffset = 8000;

class Items {
 public:
  Items(Dialog dialog, i16 firstItem, bool ownsWindow)
      : dialog_(dialog), first_(firstItem), ownsWindow_(ownsWindow) {}

  Rect operator[](i16 item) const { return GetDialogItemRect(dialog_, first_ + item); }
  void Hide(i16 item) const { HideDialogItem(dialog_, first_ + item); }
  void Move(i16 item, i32 right, i32 down) const {
    MoveDialogItem(dialog_, first_ + item, right, down);
  }
  void Grow(i16 item, i32 wider, i32 higher) const {
    const Rect rect = (*this)[item];
    SetDialogItemRect(dialog_, first_ + item,
                      RectAt(rect.left, rect.top, WidthOf(rect) + wider, HeightOf(rect) + higher));
  }

  // The data rate items lie within the motion group, so they are collapsed on their own only when
  // that group stays.
  void CloseUp(const Offer& offer) const {
    for (const i16 title : {kCompressorTitle, kMotionTitle, kPassesTitle})
      WidenItemToText(dialog_, first_ + title);
    Collapse(kSpacer, kSpacer, kSpacer);
    if (!offer.Has(kPrefSequence))
      Collapse(kMotionFrame, kFrameRateLabel, kMotionTitle);
    else if (!offer.withDataRate)
      Collapse(kDataRateField, kDataRateBox, kLimitKindPopup);
    if (!offer.Has(kPrefSessionOptions)) Collapse(kPassesFrame, kSeveralPassesButton, kPassesTitle);
  }

 private:
  // Hidden items do not count, and with nothing above the group the result is 0.
  i32 LowestEdgeAbove(const Rect& group) const {
    i16 edge = 0;
    for (i16 item = 1; item <= kLastItem; ++item)
      if (const Rect rect = (*this)[item]; !IsParked(rect) && rect.bottom <= group.top)
        edge = std::max(edge, rect.bottom);
    return edge;
  }

  // Hides a range of items, of which one spans the group. What lay below it moves up, and frames
  // around it get shorter. In its own window the gap above the group goes too.
  void Collapse(Item span, Item first, Item last) const {
    // Measured before anything is hidden, since hiding moves the items away.
    const Rect group = (*this)[span];
    for (i16 item = first; item <= last; ++item) Hide(item);
    // For a group from 200 to 260 below an item that ends at 190, this is 70 in the dialog's own
    // window and 60 in a panel.
    const i32 height = group.bottom - (ownsWindow_ ? LowestEdgeAbove(group) : group.top);
    for (i16 item = 1; item <= kLastItem; ++item) {
      const Rect rect = (*this)[item];
      if (rect.top >= group.bottom)
        Move(item, 0, -height);
      else if (rect.top < group.top && rect.bottom > group.bottom)
        Grow(item, 0, -height);
    }
    if (!ownsWindow_) return;
    Rect window{};
    HostPortGetBounds(dialog_, &window);
    HostWindowSize(dialog_, window.right, Saturate<i16>(window.bottom - height), false);
  }

  Dialog dialog_;
  i16 first_;
  bool ownsWindow_;
};

}  // namespace

void LayOutDialog(Dialog dialog, const Offer& offer) {
  const Items items(dialog, 0, true);
  for (const i16 button : {kOkItem, kCancelItem}) items.Move(button, -kButtonsOffset, 0);
  items.CloseUp(offer);
}

void LayOutPanel(Dialog dialog, i16 firstItem, const Offer& offer) {
  const Items items(dialog, firstItem, false);
  if (IsParked(items[kPreview])) return;  // these items have been a panel before
  // The space of the preview goes to the compressor group, so it is measured before the preview is
  // hidden. With edges at 420 and 300 the frame grows by 120, and the button moves by 60 to keep
  // its place relative to the middle.
  const i32 wider = items[kPreview].right - items[kCompressorCorner].right;
  for (const i16 item : {kCompressorFrame, kCompressorCorner, kCompressorPopup, kDepthPopup,
                         kQualitySlider, kQualityFrame})
    items.Grow(item, wider, 0);
  items.Move(kCustomButton, wider / 2, 0);
  items.Hide(kPreview);
  items.Hide(kPlayerButton);
  items.CloseUp(offer);
}

}  // namespace stdc
