#pragma once

#include "standin/dialogs/items.h"
#include "standin/drawing/text.h"

// How dialogs look: colours, measures, and the drawing of each kind of item.

constexpr RGBColour kWindowColour{0xEEEE, 0xEEEE, 0xEEEE};

// All that decides an item's pixels: it is drawn again when this changes.
struct Appearance {
  Shape shape = Shape::kUser;
  Rect bounds{};  // empty when it is hidden
  std::string text;
  Font font;
  i16 value = 0, minimum = 0, maximum = 0;
  bool dimmed = false, pressed = false, isDefault = false;
  std::optional<Selection> selection;  // of the field that has the focus

  bool operator==(const Appearance& other) const;
};

// Where its text goes. The block refers to the text in the appearance.
TextBlock LabelOf(const Appearance& item);
// The size that a button, check box or radio button needs.
ControlSize BestSize(const Appearance& item);

constexpr i16 kSliderMargin = 8;  // of the control, on each side of its track
// From the first pixel of the track to its last.
inline i32 TrackLength(const Rect& slider) {
  return std::max(WidthOf(slider) - 2 * kSliderMargin - 1, 1);
}
i32 SliderValueAt(const Appearance& slider, i32 h);

void DrawItem(const PortState& port, const Appearance& item);  // nothing for a user item
void DrawFrame(const PortState& port, const Rect& frame, bool dimmed);
void DrawCursor(const PortState& port, const CursorTemplate& cursor, Point mouse);

// A window as people see it has a title bar and an edge around its contents.
Rect FrameAround(const Rect& contents);
void DrawWindowFrame(const PortState& port, const Rect& frame, std::string_view title);
