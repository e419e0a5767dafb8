/*
 * Puts a dialog into words and finds faults in its layout, without changing it. Both listings walk
 * the item numbers from 1 up to Count, so their lines come in item order. The layout check holds
 * each visible item against the window, then against the visible items before it, then against the
 * room for its texts. Except for user items, that room is the box from LabelOf, the same one that
 * DrawItem draws into.
 */
#include "standin/dialogs/inspection.h"

namespace {

std::string Quoted(std::string text) {
  // Line ends at the end go and inner ones become '|', so "a\rb\r" reads "a|b" and an item keeps
  // to one line. For a text of nothing but line ends the search gives npos, and npos + 1 is 0,
  // which erases it whole.
  text.erase(text.find_last_not_of("\r\n") + 1);
  std::ranges::replace_if(
      text, [](char c) { return c == '\r' || c == '\n'; }, '|');
  return '"' + text + '"';
}

// Whether the item lies inside the frame, or on its upper line as its title.
bool IsFrameAround(const DialogWindow& dialog, i16 frameNumber, const Item& item) {
  const Item& frame = *dialog.At(frameNumber);
  Rect inside = frame.Place();
  // A titled box holds what begins below its title: LabelOf ends the title's box one line height
  // under the top of the frame.
  if (frame.shape == Shape::kBox && !frame.text.empty()) {
    inside.top = LabelOf(dialog.AppearanceOf(frameNumber)).box.bottom;
    return IsPartOf(item.Place(), inside);
  }
  if (frame.shape != Shape::kBox && (frame.shape != Shape::kUser || !frame.text.empty()))
    return false;
  // Raising the top to the item's own lets a title stick out above the frame, but not at the sides
  // or below. A check box from 0 to 18 passes for a frame from 9 to 69; a text from 60 to 76 does
  // not.
  if (item.shape == Shape::kText || item.shape == Shape::kCheck || item.shape == Shape::kRadio ||
      (item.shape == Shape::kUser && !item.text.empty()))
    inside.top = std::min(inside.top, item.Place().top);
  return IsPartOf(item.Place(), inside);
}

std::vector<std::string> TextsThatDoNotFit(const DialogWindow& dialog, i16 number) {
  constexpr std::size_t kSeenOfField = 12;  // longer texts are scrolled
  const Item& item = *dialog.At(number);
  // A user item's text has been drawn already, and whether it fitted was noted then.
  if (item.shape == Shape::kUser)
    return item.drawnTextFits ? std::vector<std::string>() : std::vector{item.text};

  std::vector texts{item.shape == Shape::kField ? item.text.substr(0, kSeenOfField) : item.text};
  if (const Menu menu = item.CurrentMenu())
    for (const MenuEntry& entry : menu->entries) texts.push_back(entry.text);
  Appearance look = dialog.AppearanceOf(number);
  // Any entry of a pop-up may come to be shown, so each is measured in the same look with just the
  // text exchanged.
  std::erase_if(texts, [&](const std::string& text) {
    look.text = text;
    return LabelOf(look).Fits();
  });
  return texts;
}

}  // namespace

std::string DescribeItem(const DialogWindow& dialog, i16 number) {
  const Item* item = dialog.At(number);
  if (!item) return "missing";
  if (!item->IsVisible()) return "hidden";
  std::string words(kShapeNames[static_cast<int>(item->shape)]);
  if (item->shape == Shape::kSlider)
    words += ' ' + std::to_string(item->value);
  else if (item->shape != Shape::kUser)
    words += ' ' + Quoted(dialog.AppearanceOf(number).text);
  else if (!item->text.empty())
    words += ' ' + Quoted(item->text);
  if (item->shape == Shape::kCheck || item->shape == Shape::kRadio)
    words += item->value ? " on" : " off";
  return item->IsDimmed() ? words + " dimmed" : words;
}

std::string ListItems(const DialogWindow& dialog) {
  std::string lines;
  for (i16 number = 1; number <= dialog.Count(); ++number)
    if (dialog.At(number)->IsVisible())
      lines += std::to_string(number) + ' ' + DescribeItem(dialog, number) + '\n';
  return lines;
}

std::string ListLayoutFaults(const DialogWindow& dialog) {
  std::string lines;
  for (i16 number = 1; number <= dialog.Count(); ++number) {
    const Item& item = *dialog.At(number);
    if (!item.IsVisible()) continue;
    const auto report = [&](const std::string& fault) {
      lines += "item " + std::to_string(number) + ' ' + fault + '\n';
    };
    if (!IsPartOf(item.Place(), dialog.port.pixels.bounds)) report("leaves the window");
    // Looking at earlier items alone takes each pair once and reports it under the later number.
    // Either of the two may be the frame of the other.
    for (i16 earlier = 1; earlier < number; ++earlier) {
      const Item& other = *dialog.At(earlier);
      if (other.IsVisible() && Overlap(item.Place(), other.Place()) &&
          !IsFrameAround(dialog, number, other) && !IsFrameAround(dialog, earlier, item))
        report("lies over item " + std::to_string(earlier));
    }
    for (const std::string& text : TextsThatDoNotFit(dialog, number))
      report("has no room for " + Quoted(text));
  }
  return lines;
}
