#pragma once

#include "standin/resources/dialog_templates.h"

struct MenuRecord {
  MenuRecord(i16 menuId, std::vector<MenuEntry> all) : id(menuId), entries(std::move(all)) {}
  ~MenuRecord();

  i16 Count() const { return static_cast<i16>(entries.size()); }
  MenuEntry* At(i16 entry) {
    return entry >= 1 && entry <= Count() ? &entries[entry - 1] : nullptr;
  }

  i16 id;
  std::vector<MenuEntry> entries;
};

inline bool CanBeChosen(const MenuEntry& entry) {
  return entry.enabled && entry.text != kMenuSeparator;
}

// From the open resource files; null when they have none, or without memory.
Menu NewMenu(i16 id);

// The list on which pop-ups find menus. Of two with one id, the later one is found.
void ListMenu(Menu menu);
Menu ListedMenu(i16 id);
