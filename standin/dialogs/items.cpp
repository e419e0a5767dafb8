/*
 * Keeps an item's value between its limits and its selection inside its text, whatever the caller
 * asks for. A pop-up's upper limit comes from its current menu until one is set, so SetValue
 * depends on Maximum, and that on CurrentMenu.
 */
#include "standin/dialogs/items.h"

#include "host/events.h"
#include "host/length_prefixed.h"
#include "host/rectangles.h"

bool Item::IsVisible() const { return !IsParked(Place()) && !IsEmpty(Place()); }

i16 Item::Maximum() const {
  if (shape != Shape::kPopup || maximumWasSet) return maximum;
  return CurrentMenu() ? CurrentMenu()->Count() : i16{0};
}

void Item::SetValue(i32 wanted) {
  // The minimum is applied last and wins where the maximum lies below it.
  value = static_cast<i16>(std::max<i32>(minimum, std::min<i32>(wanted, Maximum())));
}

Menu Item::CurrentMenu() const {
  if (shape != Shape::kPopup) return nullptr;
  if (givenMenu) return ObjectAs<MenuRecord>(*givenMenu);
  const Menu listed = ListedMenu(menuId);
  return listed ? listed : ownMenu.get();
}

void Item::Select(i32 start, i32 end) {
  const i32 length = static_cast<i32>(text.size());
  start = std::clamp(start, 0, length);
  selection = {static_cast<std::size_t>(start),
               static_cast<std::size_t>(std::clamp(end, start, length))};
}

bool Item::Edit(char key) {
  auto& [start, end] = selection;
  // With a bare caret the key first takes in one neighbouring character. The lines below then
  // collapse or erase that selection like any other.
  if (start == end && (key == kKeyLeft || key == kKeyBackspace) && start > 0) --start;
  if (start == end && (key == kKeyRight || key == kKeyDelete) && end < text.size()) ++end;
  if (key == kKeyLeft) end = start;
  if (key == kKeyRight) start = end;

  const bool erases = key == kKeyBackspace || key == kKeyDelete;
  if (!erases && static_cast<u8>(key) < ' ') return false;
  const std::size_t added = erases ? 0 : 1, removed = end - start;
  if (text.size() - removed + added >= kTextFieldSize) return false;
  text.replace(start, removed, added, key);
  end = start += added;
  return added + removed > 0;
}
