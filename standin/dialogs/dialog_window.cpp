/*
 * Builds a dialog window from its template and keeps its items, the focus and the pixels they are
 * drawn into. Finding the item at a point and crediting drawn text to a user item share one search
 * for the smallest visible item. Text drawn through port comes back to NoteText, so a user item
 * gets its text from what its procedure draws. Resize renews the pixels and port's view of them
 * together.
 */
#include "standin/dialogs/dialog_window.h"

#include "standin/drawing/shapes.h"
#include "standin/resources/resource_files.h"

namespace {

// Gives 0 if no visible item passes the test. Of two equal areas the lower number wins, since only
// a strictly smaller one replaces the best.
template <class Test>
i16 SmallestAt(const DialogWindow& dialog, Point local, Test counts) {
  const auto area = [&](i16 number) {
    return i64{WidthOf(dialog.At(number)->Place())} * HeightOf(dialog.At(number)->Place());
  };
  i16 best = 0;
  for (i16 number = 1; number <= dialog.Count(); ++number) {
    const Item& item = *dialog.At(number);
    if (counts(item) && item.IsVisible() && IsInside(local, item.Place()) &&
        (best == 0 || area(number) < area(best)))
      best = number;
  }
  return best;
}

std::string ChosenText(const Item& popup) {
  const MenuEntry* entry = popup.CurrentMenu() ? popup.CurrentMenu()->At(popup.value) : nullptr;
  return entry && entry->text != kMenuSeparator ? entry->text : "";
}

}  // namespace

DialogWindow::DialogWindow(const DialogTemplate& from) : port({}), title(from.title) {
  port.back = kWindowColour;
  port.textMode = kTextNormal;
  port.origin = {from.bounds.top, from.bounds.left};
  // The callback holds this, so the window has to stay at one address while port can draw.
  port.onText = [this](const TextBlock& block) { NoteText(block); };
  Resize(WidthOf(from.bounds), HeightOf(from.bounds));
}

void DialogWindow::Resize(i32 width, i32 height) {
  pixels_ = PixelStore(32, std::max(width, 1), std::max(height, 1));
  port.pixels = pixels_->Map();
  // The clip is widened before the fill, which would otherwise miss part of the new pixels.
  pending = port.clip = Region(port.pixels.bounds);
  FillRect(port, port.pixels.bounds, kWindowColour);
}

i16 DialogWindow::ItemAt(Point local) const {
  return SmallestAt(*this, local, [](const Item& item) { return item.shape != Shape::kBox; });
}

Appearance DialogWindow::AppearanceOf(i16 number) const {
  const Item& item = *At(number);
  Appearance look;
  look.shape = item.shape;
  if (item.IsVisible()) look.bounds = item.Place();
  if (item.shape == Shape::kUser) return look;  // the rest is up to its procedure

  look.text = item.shape == Shape::kPopup ? ChosenText(item) : item.text;
  if (item.shape == Shape::kText) look.font = FontOf(port);
  if (item.smallFont) look.font = Font(Font::kSmallSize);
  look.value = item.value;
  look.minimum = item.minimum;
  look.maximum = item.maximum;
  look.dimmed = item.IsDimmed();
  look.pressed = item.state == kControlPressed;
  look.isDefault = item.shape == Shape::kButton && number == kOkItem;
  if (number == focus && !look.dimmed) look.selection = item.selection;
  return look;
}

bool DialogWindow::Append(std::span<const ItemTemplate> templates) {
  std::vector<std::unique_ptr<Item>> added;
  for (const ItemTemplate& from : templates) {
    Item& item = *added.emplace_back(std::make_unique<Item>(from));
    // RemoveLast falls back on this: with the focus on 6, items 15 and 16 are appended and 15
    // takes the focus; removing both puts it back on 6.
    item.focusBefore = focus;
    if (item.shape != Shape::kPopup || !FindResource('MENU', item.menuId)) continue;
    item.ownMenu.reset(NewMenu(item.menuId));
    if (!item.ownMenu) return false;
  }
  std::ranges::move(added, std::back_inserter(items));
  return true;
}

void DialogWindow::RemoveLast(i16 count) {
  for (; count > 0 && !items.empty(); --count) {
    if (focus == Count()) focus = items.back()->focusBefore;
    items.pop_back();
  }
}

void DialogWindow::MoveFocus(int direction) {
  // Without a focus, going back starts at 1, so that of 14 items (1 - 1 - 1 + 14) % 14 + 1 = 14 is
  // tried first.
  i32 number = focus == 0 && direction < 0 ? 1 : focus;
  // The last try is the focused item itself, so a lone usable field is selected again.
  for (i16 tries = 0; tries < Count(); ++tries) {
    number = (number - 1 + direction + Count()) % Count() + 1;
    Item& item = *items[number - 1];
    if (item.shape != Shape::kField || !item.IsUsable()) continue;
    focus = static_cast<i16>(number);
    item.Select(0, kEndOfText);
    return;
  }
}

void DialogWindow::NoteText(const TextBlock& block) {
  // The middle of the block's left edge decides which user item the text belongs to.
  const Point start{Saturate<i16>((block.box.top + block.box.bottom) / 2), block.box.left};
  Item* item =
      At(SmallestAt(*this, start, [](const Item& one) { return one.shape == Shape::kUser; }));
  if (!item) return;
  item->text = block.text;
  item->drawnTextFits = block.Fits() && IsPartOf(block.box, item->bounds);
}
