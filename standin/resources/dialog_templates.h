#pragma once

#include <optional>
#include <span>
#include <string>
#include <vector>

#include "host/menus.h"

// What the resources 'DLOG', 'DITL', 'MENU' and 'CURS' hold, and their bytes (host/dialogs.h and
// host/menus.h have the layouts).

// The host's kinds of item, with the three that share kControlItem told apart: in the bytes a
// pop-up has a menu id, a slider a range, a box neither.
enum class Shape { kUser, kButton, kCheck, kRadio, kPopup, kSlider, kBox, kText, kField };
constexpr std::string_view kShapeNames[] = {"user",   "button", "check", "radio", "popup",
                                            "slider", "box",    "text",  "field"};

struct ItemTemplate {
  Shape shape = Shape::kUser;
  bool disabled = false;
  Rect bounds{};
  i16 menuId = 0, value = 0, minimum = 0, maximum = 0;
  std::string text;

  i16 Kind() const;  // an ItemKind, with kItemDisabled
};

struct DialogTemplate {
  Rect bounds;
  i16 itemsId;
  std::string title;
};

struct MenuEntry {
  std::string text;
  bool enabled = true;
};

// It holds its own id, by which it is known when its handle has left the file.
struct CursorTemplate {
  i16 id;
  Point hotSpot;
  std::vector<std::string> rows;
};

std::vector<u8> BytesOf(const std::vector<ItemTemplate>& items);
std::vector<u8> BytesOf(const DialogTemplate& dialog);
std::vector<u8> BytesOf(const std::vector<MenuEntry>& entries);
std::vector<u8> BytesOf(const CursorTemplate& cursor);

// Nothing for bytes that are cut short or name an unknown kind of item.
std::optional<std::vector<ItemTemplate>> ItemsIn(std::span<const u8> bytes);
std::optional<DialogTemplate> DialogIn(std::span<const u8> bytes);
std::optional<std::vector<MenuEntry>> MenuIn(std::span<const u8> bytes);
std::optional<CursorTemplate> CursorIn(std::span<const u8> bytes);
