#pragma once

#include "standin/dialogs/look.h"

// A window with pixels of its own, and the items in it. Items count from 1, and 0 is none.
struct DialogWindow : DialogRecord {
  explicit DialogWindow(const DialogTemplate& from);

  void Resize(i32 width, i32 height);

  i16 Count() const { return static_cast<i16>(items.size()); }
  Item* At(i16 number) const {
    return number >= 1 && number <= Count() ? items[number - 1].get() : nullptr;
  }
  // The smallest item at that place, so that frames give way to what they hold; never a box.
  i16 ItemAt(Point local) const;
  Appearance AppearanceOf(i16 number) const;

  // Appends all, or without memory none. The focus stays where it is.
  bool Append(std::span<const ItemTemplate> templates);
  void RemoveLast(i16 count);

  // Moves the focus to the next (1) or previous (-1) usable field, and selects its text.
  void MoveFocus(int direction);

  PortState port;
  std::string title;
  bool shown = false;
  void* record = nullptr;
  i16 cancelItem = kCancelItem, focus = 0;
  std::vector<std::unique_ptr<Item>> items;

  Region pending;                 // waits to be drawn again
  std::vector<Appearance> known;  // the items when they were last compared
  std::optional<Region> clipBeforeUpdate;
  bool wasCancelled = false;  // by the loop, for lack of input

 private:
  void NoteText(const TextBlock& block);

  std::optional<PixelStore> pixels_;
};
