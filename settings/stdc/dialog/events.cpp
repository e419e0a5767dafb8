/*
 * Gives each event in turn to the client's filter, the host's default filter, the compressor's
 * panel and then the run's own handling of clicks and keys. True ends the event's way; an item
 * number set with it is the hit to be handled, and 0 means that nothing is left to do. Clicks and
 * keys change choices_ and appearance_ and show them again, while CanUse reads from shown_ which
 * items are open to the user.
 */
#include <cctype>

#include "dialogs/dialog_items.h"
#include "dialogs/drawing_in.h"
#include "host/sound.h"
#include "host/windows.h"
#include "settings/stdc/dialog/dialog_run.h"

// What a run makes of an event, before the host does.

namespace stdc {

namespace {

// The keys for 1 to 4 count as these on every keyboard.
char CommandOf(const Event& event) {
  // The key code is in bits 8 to 15 of the message: code 19 gives digit 1 and so '2'. Other keys
  // give their character in lower case, which is how kShortcuts has them.
  constexpr int kCodeOfOne = 18;
  const int digit = static_cast<u8>(event.message >> 8) - kCodeOfOne;
  if (digit >= 0 && digit < 4) return static_cast<char>('1' + digit);
  return static_cast<char>(std::tolower(static_cast<u8>(CharacterOf(event))));
}

constexpr std::pair<char, Item> kShortcuts[] = {
    {'k', kKeyFramesBox},        {'l', kDataRateBox},         {'r', kReorderBox},
    {'b', kSeveralPassesButton}, {'m', kSeveralPassesButton}, {'s', kOnePassButton},
};

// Control characters such as the arrows pass everywhere. The frame rate field takes every
// character here; its text is checked when it is read.
bool FieldTakes(i16 field, char key) {
  const bool prints = static_cast<u8>(key) >= ' ' && key != kKeyDelete;
  return !prints || (key >= '0' && key <= '9') || field == kFrameRateField ||
         (field == kDataRateField && (key == '.' || key == ','));
}

}  // namespace

bool DialogRun::HandleEvent(Event* event, i16* item) {
  *item = 0;
  // The exchange clears the flag, so one failure is thrown once.
  if (std::exchange(failedToDraw_, false)) throw std::bad_alloc();
  const DrawingIn drawing(dialog_);
  const settings::DialogClient& client = settings_.dialogClient;
  // The test image is looked at even when the client took the event, since its filter may just
  // have set another. In a panel the default filter is left to the client.
  const bool clientTookIt = client.filter && client.filter(dialog_, event, item, client.refCon);
  FollowTestImage();
  if (clientTookIt || (!client_ && HostDialogDefaultFilter(dialog_, event, item))) return true;
  if (preview_ && event->kind != Event::kUpdate) preview_->Idle();
  if (codecPanel_.HandleEvent(event, item)) return true;

  Point mouse = event->where;
  HostPointToLocal(&mouse);
  ReadFields();
  FollowOptionKey(mouse, event->modifiers);
  if (preview_) preview_->ShowCursor(mouse, event->modifiers);

  if (event->kind == Event::kMouseDown) return Click(mouse, event->modifiers, item);
  if (IsKeyPress(*event) && (event->modifiers & Event::kCommand)) return CommandKey(*event, item);
  if (event->kind == Event::kKeyDown) return PlainKey(CharacterOf(*event));
  if (event->kind == Event::kActivate && event->window == dialog_) {
    Rect all{};
    HostPortGetBounds(dialog_, &all);
    HostWindowInvalidateRect(&all);
  }
  return false;
}

// The slider stands for temporal quality only while Option is held, key frames are in use and the
// mouse is over it. The items are shown again only when one of the two flags changes, as this runs
// for events of all kinds.
void DialogRun::FollowOptionKey(Point mouse, u16 modifiers) {
  const bool held = modifiers & Event::kOption;
  const Rect slider = GetDialogItemRect(dialog_, Number(client_ ? kQualitySlider : kQualityFrame));
  const bool temporal = held && choices_.UsesKeyFrames() && IsInside(mouse, slider);
  if (held == appearance_.optionHeld && temporal == appearance_.showsTemporalQuality) return;
  appearance_.optionHeld = held;
  appearance_.showsTemporalQuality = temporal;
  Show();
}

bool DialogRun::CanUse(Item item) const {
  const ItemState* state = shown_.Find(item);
  return state && !state->hidden && !state->dimmed;
}

bool DialogRun::Click(Point mouse, u16 modifiers, i16* item) {
  // The host counts items from 0, the dialog from 1: index 6 with firstItem_ 0 is 7,
  // kQualitySlider.
  switch (const i16 clicked = HostDialogFindItem(dialog_, mouse) + 1 - firstItem_) {
    case kQualitySlider:
      if (const Control slider = HostControlAt(dialog_, mouse)) {
        HostControlTrack(slider, mouse, nullptr);
        // The quality is taken here, after tracking. Apply has no case for the slider, so the hit
        // reported for it changes nothing more.
        SetQuality(HostControlGetValue(slider), appearance_.showsTemporalQuality);
        *item = Number(kQualitySlider);
      }
      return true;
    case kFrameRatePopup:
      choices_.MatchFrameRate();
      Show();
      return false;
    case kKeyFramesField:
    case kDataRateField:
      // A click in a field that can be used switches its option on, and false then lets the host
      // handle the click as well. In any other field the click is swallowed.
      if (!CanUse(static_cast<Item>(clicked))) return true;
      Switch(static_cast<Item>(clicked), true);
      return false;
    case kPreview:
      if (preview_) preview_->Click(mouse, modifiers);
      return true;
    default:
      return false;
  }
}

// Turns a shortcut into the hit that a click on its item would give. Held keys repeat only for the
// quality, so a box does not flip back and forth. With *item still 0 the key goes on to others.
bool DialogRun::CommandKey(const Event& event, i16* item) {
  if (QualityKey(event)) *item = Number(kQualitySlider);
  for (const auto& [key, target] : kShortcuts)
    if (event.kind == Event::kKeyDown && CommandOf(event) == key && CanUse(target))
      *item = Number(target);
  return *item != 0;
}

// 0 to 4 set the quality in quarters; the arrows move it by a pixel, and faster when they are held.
bool DialogRun::QualityKey(const Event& event) {
  if (!CanUse(kQualitySlider)) return false;
  const char key = CommandOf(event);
  const bool repeats = event.kind == Event::kAutoKey;
  if (key >= '0' && key <= '4' && !repeats) {
    // Multiplying first makes 4 give exactly kBestQuality.
    SetQuality((key - '0') * kBestQuality / 4, appearance_.showsTemporalQuality);
    return true;
  }
  if (key != kKeyLeft && key != kKeyRight) return false;

  i16 first = 0, last = 0;
  HostControlSliderTrack(GetDialogControl(dialog_, Number(kQualitySlider)), &first, &last);
  // For the arrows Option is enough; the mouse need not be over the slider as it must for the
  // digits.
  const bool temporal = appearance_.optionHeld && choices_.UsesKeyFrames();
  const Values& values = choices_.values;
  const i32 pixels = (key == kKeyLeft ? -1 : 1) * (repeats ? 5 : 1);
  SetQuality(SteppedQuality(temporal ? values.tprl.temporalQuality : values.sptl.spatialQuality,
                            pixels, last - first),
             temporal);
  return true;
}

// Keys for a field of the client's or of the compressor's are none of the run's business.
bool DialogRun::PlainKey(char key) {
  const i16 focus = HostDialogFocusItem(dialog_);
  const Item* field = std::ranges::find(kFields, focus - firstItem_);
  const bool isOwn = field != std::end(kFields);
  if (!choices_.offer.Has(kPrefSequence) || (focus != 0 && !isOwn)) return false;

  if (key == kKeyTab) {
    // Starts after the focused field and wraps round: from kKeyFramesField, index 1, the order is
    // 2, 0, 1. Without a focus it starts at 0.
    const std::size_t count = std::size(kFields), from = isOwn ? field - kFields + 1 : 0;
    for (std::size_t step = 0; step < count; ++step) {
      const Item next = kFields[(from + step) % count];
      if (!CanUse(next)) continue;
      // The other two fields belong to a check box, which Switch turns on before it selects the
      // field.
      next == kFrameRateField ? Select(next) : Switch(next, true);
      return true;
    }
    return false;
  }
  // A fixed frame rate refuses even the keys that print nothing, or Delete could empty the field.
  const bool isFixed =
      isOwn && *field == kFrameRateField && choices_.offer.Has(kPrefFixedFrameRate);
  if (!isFixed && FieldTakes(isOwn ? *field : 0, key)) return false;
  HostSoundBeep(1);
  return true;
}

}  // namespace stdc
