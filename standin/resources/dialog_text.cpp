/*
 * Reads the tokens of dialog, item, menu and cursor entries into templates and returns these as
 * resource bytes. Tokens are taken strictly in the order of the text, and the first that does not
 * fit throws a Problem, so no half-read resource comes out. The checks also keep out items that
 * the bytes could not tell apart.
 */
#include "standin/resources/dialog_text.h"

#include <algorithm>

#include "host/rectangles.h"
#include "standin/resources/dialog_templates.h"

namespace resource_text {
namespace {

// The place of the name is the value of the Shape, so kShapeNames must follow the enum.
Shape ReadShape(Entry& entry) {
  const std::string name = entry.Word("the kind");
  const auto found = std::ranges::find(kShapeNames, name);
  if (found == std::end(kShapeNames)) throw Problem("there is no kind of item " + name);
  return static_cast<Shape>(found - std::begin(kShapeNames));
}

Rect ReadSize(Entry& entry, i16 least) {
  // The width is read in a statement of its own, because the arguments of a call may be evaluated
  // in any order.
  const i16 width = entry.Short("the width", least);
  return RectOfSize(width, entry.Short("the height", least));
}

ItemTemplate ReadItem(Entry& entry) {
  ItemTemplate item;
  item.shape = ReadShape(entry);
  const i16 left = entry.Short("left"), top = entry.Short("top");
  item.bounds = Moved(ReadSize(entry, 0), left, top);
  if (item.shape == Shape::kPopup) {
    // Id 0 is refused because a control without a menu id is read back as a slider or a box.
    if (!entry.Accept("menu") || (item.menuId = entry.Id()) == 0)
      throw Problem("a pop-up needs the word menu and an id other than 0");
    item.value = 1;
  } else if (item.shape == Shape::kSlider) {
    item.value = item.minimum = entry.Short("the least value");
    item.maximum = entry.Short("the largest value");
    // A range such as 4 to 4 would be read back as a box.
    if (item.maximum <= item.minimum) throw Problem("the largest value is not above the least");
  } else if (item.shape != Shape::kUser && (item.shape != Shape::kField || entry.HasText())) {
    // A user item takes no text, and a field may go without; for the other kinds that come here it
    // must be there.
    item.text = entry.ShortText("the text");
  }
  if (item.shape == Shape::kCheck || item.shape == Shape::kRadio) item.maximum = 1;
  item.disabled = entry.Accept("disabled");
  return item;
}

std::vector<u8> ReadItemList(Entry& entry) {
  std::vector<ItemTemplate> items;
  // The list takes all that is left of the entry, so it must be the last thing in it.
  while (!entry.AtEnd()) {
    const std::string number = std::to_string(items.size() + 1);
    if (!entry.Accept(number)) throw Problem("the next item must have the number " + number);
    try {
      items.push_back(ReadItem(entry));
    } catch (const Problem& problem) {
      // The number is put in front here, as in "item 2: the text is missing", since ReadItem does
      // not know it.
      throw Problem("item " + number + ": " + problem.what());
    }
  }
  return BytesOf(items);
}

}  // namespace

std::vector<Resource> ReadDialog(Entry& entry) {
  const i16 id = entry.Id();
  // Braces keep the order of the text: size, then title. The dialog names its item list by its own
  // id.
  const DialogTemplate dialog{ReadSize(entry, 1), id, entry.ShortText("the title")};
  return {{'DLOG', id, BytesOf(dialog)}, {'DITL', id, ReadItemList(entry)}};
}

Resource ReadItems(Entry& entry) {
  return {entry.Code("the type"), entry.Id(), ReadItemList(entry)};
}

Resource ReadMenu(Entry& entry) {
  const i16 id = entry.Id();
  std::vector<MenuEntry> entries;
  // Only a bare - makes a separator; a quoted "-" is a text like others. The word disabled is
  // looked for after the entry that it belongs to.
  while (!entry.AtEnd())
    entries.push_back(
        {entry.Accept("-") ? std::string(kMenuSeparator) : entry.ShortText("an entry"),
         !entry.Accept("disabled")});
  return {'MENU', id, BytesOf(entries)};
}

Resource ReadCursor(Entry& entry) {
  CursorTemplate cursor{entry.Id(), {}, {}};
  // The text gives left before top, the reverse of the order in the bytes.
  cursor.hotSpot.h = entry.Short("the hot spot's left", 0);
  cursor.hotSpot.v = entry.Short("the hot spot's top", 0);
  while (!entry.AtEnd()) {
    cursor.rows.push_back(entry.ShortText("a row"));
    if (cursor.rows.back().find_first_not_of("X. ") != std::string::npos)
      throw Problem("a cursor's rows are made of X, . and spaces");
  }
  return {'CURS', cursor.id, BytesOf(cursor)};
}

}  // namespace resource_text
