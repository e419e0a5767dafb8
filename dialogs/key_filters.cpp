/*
 * Checks key events for the filters of dialogs. True means that the event is used up and the item
 * is set; with false the item is left untouched, so checks can follow one another.
 */
#include "dialogs/key_filters.h"

#include <algorithm>

#include "dialogs/dialog_items.h"
#include "host/sound.h"

bool RefuseOtherCharacters(std::string_view allowed, const Event& event, i16* item) {
  const char key = CharacterOf(event);
  // Control characters such as Return and Backspace lie outside this range and pass.
  const bool prints =
      IsKeyPress(event) && !(event.modifiers & Event::kCommand) && key >= ' ' && key <= '~';
  if (!prints || allowed.find(key) != allowed.npos) return false;
  HostSoundBeep(1);
  *item = 0;
  return true;
}

bool HitByShortcut(std::span<const Shortcut> shortcuts, Dialog dialog, const Event& event,
                   i16* item) {
  if (event.kind != Event::kKeyDown || !(event.modifiers & Event::kCommand)) return false;
  const char key = CharacterOf(event);
  // Capitals are folded, so that 'V' finds the shortcut 'v'.
  const auto found = std::ranges::find(shortcuts, key >= 'A' && key <= 'Z' ? key - 'A' + 'a' : key,
                                       &Shortcut::letter);
  if (found == shortcuts.end() || !IsDialogItemEnabled(dialog, found->item)) return false;
  *item = found->item;
  return true;
}
