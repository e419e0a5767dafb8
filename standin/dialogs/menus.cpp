/*
 * Makes menus from resources and keeps the list on which pop-ups look them up by id. The list
 * holds bare pointers, so a menu takes itself off when it is destroyed.
 */
#include "standin/dialogs/menus.h"

#include <algorithm>

#include "standin/memory/objects.h"
#include "standin/resources/resource_files.h"

namespace {
std::vector<Menu> listed;
}

MenuRecord::~MenuRecord() { std::erase(listed, this); }

Menu NewMenu(i16 id) {
  const Resource* resource = FindResource('MENU', id);
  const auto entries = resource ? MenuIn(resource->bytes) : std::nullopt;
  return entries ? NewObject<MenuRecord>(id, *entries) : nullptr;
}

void ListMenu(Menu menu) {
  // Listing a menu again moves it to the end, where the search begins.
  std::erase(listed, menu);
  listed.push_back(menu);
}

Menu ListedMenu(i16 id) {
  const auto found = std::ranges::find(listed.rbegin(), listed.rend(), id, &MenuRecord::id);
  return found == listed.rend() ? nullptr : *found;
}
