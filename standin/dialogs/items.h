#pragma once

#include "standin/dialogs/menus.h"
#include "standin/memory/objects.h"

// The characters from start up to end; a caret where they are the same.
struct Selection {
  std::size_t start = 0, end = 0;
  bool operator==(const Selection&) const = default;
};

// An item of an open dialog. Its address is the Control, or the handle of its text.
struct ControlRecord : ItemTemplate {
  explicit ControlRecord(const ItemTemplate& from) : ItemTemplate(from), place(from.bounds) {}

  bool IsControl() const { return shape >= Shape::kButton && shape <= Shape::kBox; }
  const Rect& Place() const { return IsControl() ? place : bounds; }
  bool IsVisible() const;
  bool IsDimmed() const { return disabled || state == kControlDimmed; }
  bool IsUsable() const { return IsVisible() && !IsDimmed() && shape != Shape::kBox; }

  i16 Maximum() const;
  void SetValue(i32 wanted);
  Menu CurrentMenu() const;

  void Select(i32 start, i32 end);
  // What a key does to a field; tells whether its text changed.
  bool Edit(char key);

  Rect place;  // of a control, which does not follow its item's bounds by itself
  i16 state = kControlActive;
  bool smallFont = false;

  std::optional<Menu> givenMenu;
  OwnedObject<MenuRecord> ownMenu;
  bool maximumWasSet = false;  // until then a pop-up's is the number of its entries

  Selection selection;
  i16 focusBefore = 0;  // who had the focus when it was appended

  // A user item's text is what was last drawn into it.
  UserItemDrawProc draw = nullptr;
  bool drawnTextFits = true;
};
using Item = ControlRecord;
