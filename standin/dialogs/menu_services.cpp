/*
 * Serves the host's menu routines from MenuRecord objects. Entry numbers start at 1, and EntryOf
 * gives null for a menu that is not alive or a number outside it; reading then answers 0 or an
 * empty text, and changing does nothing.
 */
#include "host/length_prefixed.h"
#include "host/menus.h"
#include "standin/dialogs/menus.h"
#include "standin/memory/objects.h"
#include "standin/routine_table.h"

namespace {

MenuEntry* EntryOf(Menu menu, i16 entry) { return Alive(menu) ? menu->At(entry) : nullptr; }

void InsertEntry(Menu menu, PString text, i16 after) {
  // Count answers an i16, so one entry more than INT16_MAX would turn it negative.
  if (!Alive(menu) || menu->Count() == INT16_MAX) return;
  MenuEntry entry{std::string(TextOf(text))};
  // A leading '(' dims the entry and is not shown: "(Open" becomes a disabled "Open". The
  // separator keeps its text whole.
  if (entry.text.starts_with('(') && entry.text != kMenuSeparator) {
    entry.text.erase(0, 1);
    entry.enabled = false;
  }
  // The new entry gets the number after + 1: 0 or less puts it first, and Count or more last,
  // which is why appending passes INT16_MAX.
  menu->entries.insert(menu->entries.begin() + std::clamp<i16>(after, 0, menu->Count()), entry);
}

}  // namespace

void ServeMenus(RoutineTable& host) {
  host.Serve(HostMenuBarHeight, [] { return i16{0}; });  // the screen has no menu bar
  host.Serve(HostMenuGet, NewMenu);
  host.Serve(HostMenuRelease, DeleteObject<MenuRecord>);
  host.Serve(HostMenuInsert, [](Menu menu, i16) {
    if (Alive(menu)) ListMenu(menu);
  });

  host.Serve(HostMenuItemCount, [](Menu menu) { return Alive(menu) ? menu->Count() : i16{0}; });
  host.Serve(HostMenuAppend, [](Menu menu, PString text) { InsertEntry(menu, text, INT16_MAX); });
  host.Serve(HostMenuInsertItem, InsertEntry);
  host.Serve(HostMenuDeleteItem, [](Menu menu, i16 entry) {
    if (EntryOf(menu, entry)) menu->entries.erase(menu->entries.begin() + entry - 1);
  });
  host.Serve(HostMenuGetItemText, [](Menu menu, i16 entry, u8* text) {
    StoreText(EntryOf(menu, entry) ? menu->At(entry)->text : "", {text, kTextFieldSize});
  });
  host.Serve(HostMenuSetItemText, [](Menu menu, i16 entry, PString text) {
    if (MenuEntry* found = EntryOf(menu, entry)) found->text = TextOf(text);
  });
  host.Serve(HostMenuSetItemEnabled, [](Menu menu, i16 entry, Bool8 enabled) {
    if (MenuEntry* found = EntryOf(menu, entry)) found->enabled = enabled != 0;
  });
  host.Serve(HostMenuItemIsEnabled, [](Menu menu, i16 entry) {
    // A separator answers no even while its own flag is on.
    return Bool8{EntryOf(menu, entry) && CanBeChosen(*menu->At(entry))};
  });
}
