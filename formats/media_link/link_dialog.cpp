/*
 * Edits a LinkSettings in a modal dialog. Show turns the settings into item states, and Apply
 * writes one hit item back into them. Both walk the same two tables of item numbers and member
 * pointers, so an item cannot be shown from one member and stored in another. The two pop-ups go
 * through lists that translate between an entry and the stored mode. Key presses pass
 * GuardMovieId, which lets only digits and editing keys reach the movie id.
 */
#include "formats/media_link/link_dialog.h"

#include "dialogs/dialog_runner.h"
#include "dialogs/popup_values.h"
#include "host/events.h"
#include "host/sound.h"

namespace media_link {
namespace {

constexpr i16 kDialog = -19167;
constexpr i16 kMovieIdField = 10, kVolumeSlider = 14, kFullScreenPopup = 15, kLoopPopup = 16,
              kVolumeText = 33;
constexpr i16 kFrames[] = {12, 23, 27, 31};  // each follows its title

constexpr std::pair<i16, std::string LinkSettings::*> kFields[] = {
    {4, &LinkSettings::url},       {6, &LinkSettings::mimeType},
    {8, &LinkSettings::movieName}, {kMovieIdField, &LinkSettings::movieId},
    {25, &LinkSettings::next},     {29, &LinkSettings::href},
};
constexpr std::pair<i16, bool LinkSettings::*> kCheckBoxes[] = {
    {17, &LinkSettings::autoplay},       {18, &LinkSettings::controller},
    {19, &LinkSettings::playEveryFrame}, {20, &LinkSettings::quitWhenDone},
    {21, &LinkSettings::kioskMode},      {32, &LinkSettings::writesDefaults},
};

using enum LinkSettings::FullScreen;
using enum LinkSettings::Loop;
// The order must be that of the pop-up's entries: the fifth entry stands for kFull, whatever
// number the mode itself has.
constexpr PopupValues<u16, 6> kFullScreenModes{kInWindow, kNormal, kDouble, kHalf, kFull, kCurrent};
constexpr PopupValues<i16, 3> kLoopModes{kOnce, kRepeated, kBackAndForth};

ItemStates Show(const LinkSettings& link) {
  ItemStates states = {
      {.item = kVolumeSlider, .value = link.volume},
      {.item = kVolumeText, .text = std::to_string(link.volume) + " %"},
      {.item = kFullScreenPopup, .value = kFullScreenModes.EntryOf(link.fullScreen)},
      {.item = kLoopPopup, .value = kLoopModes.EntryOf(link.loop)}};
  for (const auto& [item, text] : kFields) Append(states, {{.item = item, .text = link.*text}});
  for (const auto& [item, on] : kCheckBoxes) Append(states, {{.item = item, .value = link.*on}});
  for (const i16 frame : kFrames)
    Append(states, {{.item = frame, .title = static_cast<i16>(frame - 1)}});
  return states;
}

// Only the member of the hit item is written, so a stored value that its item cannot show survives
// until the user touches that item.
Reaction Apply(LinkSettings& link, const Hit& hit) {
  if (hit.item == kVolumeSlider) link.volume = static_cast<i16>(hit.value);
  if (hit.item == kFullScreenPopup) link.fullScreen = kFullScreenModes.At(hit.value);
  if (hit.item == kLoopPopup) link.loop = kLoopModes.At(hit.value);
  for (const auto& [item, text] : kFields)
    if (hit.item == item) link.*text = hit.text;
  for (const auto& [item, on] : kCheckBoxes)
    if (hit.item == item) link.*on = hit.value;
  return {};
}

// Digits, and the keys that edit, move or end. Those that move are known by their key codes.
bool SuitsMovieId(const Event& key) {
  constexpr char kEditing[] = {kKeyEnter,  kKeyBackspace, kKeyTab,
                               kKeyReturn, kKeyEscape,    kKeyDelete};
  const char character = CharacterOf(key);
  // The key code lies in the second lowest byte of the message, above the character.
  const u8 code = static_cast<u8>(key.message >> 8);
  return (character >= '0' && character <= '9') || std::ranges::count(kEditing, character) != 0 ||
         code == 99 || code == 115 || code == 116 || (code >= 118 && code <= 126);
}

// True means that the key has been dealt with and must not reach the field. Keys with Command held
// and keys for other items pass untouched.
bool GuardMovieId(Dialog dialog, Event* event, i16* item) {
  if (!IsKeyPress(*event) || (event->modifiers & Event::kCommand) ||
      HostDialogFocusItem(dialog) != kMovieIdField || SuitsMovieId(*event))
    return false;
  HostSoundBeep(1);
  *item = kMovieIdField;
  return true;
}

}  // namespace

Status RunExportDialog(Instance exporter, LinkSettings& settings) {
  ModalDialog dialog(exporter, kDialog);
  return RunDialog(dialog, settings, Show, Apply, {.firstFilter = GuardMovieId});
}

}  // namespace media_link
