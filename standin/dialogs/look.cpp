/*
 * Draws dialog items, window frames and the mouse cursor from plain descriptions, and does the
 * measuring that goes with them. DrawItem sends sliders and fields to routines of their own; the
 * other kinds get a body first and then their label on top. LabelOf decides where text goes for
 * drawing and measuring alike, so its margins and the sizes in BestSize have to agree.
 * SliderValueAt turns a mouse position back into a value along the same track that DrawSlider
 * fills.
 */
#include "standin/dialogs/look.h"

#include <tuple>

#include "standin/dialogs/marks.h"
#include "standin/drawing/shapes.h"

namespace {

constexpr RGBColour Gray(u16 level) { return {level, level, level}; }
constexpr RGBColour kBlack = Gray(0), kWhite = Gray(0xFFFF), kEdge = Gray(0x8080),
                    kLightEdge = Gray(0xBCBC), kPressed = Gray(0xC8C8),
                    kAccent{0x2828, 0x6262, 0xC4C4}, kSelected{0xB4B4, 0xD2D2, 0xFCFC},
                    kTitleBar{0x3838, 0x4444, 0x5858};

constexpr i32 kTitleBarHeight = 24, kButtonHeight = 22, kTextMargin = 6, kMarkRoom = 19,
              kArrowRoom = 18, kBoxTitleMargin = 10;

struct Colours {
  RGBColour ink, edge, face, mark;
};

Colours ColoursOf(const Appearance& item) {
  // The first state that holds wins: a dimmed default button looks dimmed, and a pressed one looks
  // pressed.
  if (item.dimmed) return {kDimmedInk, kLightEdge, kWindowColour, kDimmedInk};
  if (item.pressed) return {kBlack, kEdge, kPressed, kAccent};
  if (item.isDefault) return {kWhite, kAccent, kAccent, kWhite};
  return {kBlack, kEdge, kWhite, kAccent};
}

Rect WithoutSides(const Rect& rect, i32 left, i32 right) {
  return RectAt(rect.left + left, rect.top, WidthOf(rect) - left - right, HeightOf(rect));
}

// Each 'X' of the rows in the edge's colour, '.' in the face's, 'o' in the mark's.
template <class Rows>
void DrawRows(const PortState& port, const Rows& rows, i32 left, i32 top, const Colours& colours) {
  for (const auto& row : rows) {
    for (i32 x = 0; x < std::ssize(row); ++x)
      if (const char spot = row[x]; spot != ' ')
        FillRect(port, RectAt(left + x, top, 1, 1),
                 spot == 'X'   ? colours.edge
                 : spot == '.' ? colours.face
                               : colours.mark);
    ++top;
  }
}

// At half the item's height.
void DrawMark(const PortState& port, Mark mark, i32 left, const Appearance& item) {
  // The mark's rows are centred: 13 rows in an item 18 high start 2 pixels below its top.
  const i32 top = item.bounds.top + (HeightOf(item.bounds) - static_cast<i32>(mark.size())) / 2;
  DrawRows(port, mark, left, top, ColoursOf(item));
}

// A filled rectangle with an edge, less its corners.
void DrawPlate(const PortState& port, const Rect& rect, const Colours& colours) {
  // The two edge rectangles cross, and neither covers the four corner pixels, which keep what was
  // there before.
  FillRect(port, Inset(rect, 1, 0), colours.edge);
  FillRect(port, Inset(rect, 0, 1), colours.edge);
  FillRect(port, Inset(rect, 1, 1), colours.face);
}

// Titles lie on the line of a frame, which stops a little before them and goes on behind them.
void ClearBehindLabel(const PortState& port, const Appearance& item) {
  constexpr i32 kGap = 3;
  // Without this a box with no title would get a gap in its upper line.
  if (item.text.empty()) return;
  const TextBlock label = LabelOf(item);
  Rect cleared = label.box;
  // A box is cleared from just before its title, so that the line's left end stays. Other items
  // are cleared from their left side, the place of a mark included.
  cleared.left = item.shape == Shape::kBox ? label.box.left - kGap : item.bounds.left;
  cleared.right = Saturate<i16>(label.box.left + label.font.Width(label.text) + kGap);
  FillRect(port, Intersection(cleared, item.bounds), kWindowColour);
}

void DrawSlider(const PortState& port, const Appearance& item) {
  constexpr i32 kThickness = 4, kKnobWidth = 11, kKnobHeight = 18;
  const Colours colours = ColoursOf(item);
  const i32 first = item.bounds.left + kSliderMargin,
            middle = (item.bounds.top + item.bounds.bottom) / 2;
  // The product is taken in 64 bits because a wide range times a long track can exceed 32, and the
  // divisor is at least 1 for a range of nothing. Value 5 of 0 to 10 on a slider 117 wide: the
  // track length is 100, so 50 pixels are filled.
  const i32 done = static_cast<i32>(i64{item.value - item.minimum} * TrackLength(item.bounds) /
                                    std::max(item.maximum - item.minimum, 1));
  // One more than the length, which counts from the first pixel to the last.
  FillRect(port, RectAt(first, middle - kThickness / 2, TrackLength(item.bounds) + 1, kThickness),
           kLightEdge);
  FillRect(port, RectAt(first, middle - kThickness / 2, done, kThickness), colours.mark);
  const Rect knob =
      RectAt(first + done - kKnobWidth / 2, middle - kKnobHeight / 2, kKnobWidth, kKnobHeight);
  DrawPlate(port, Intersection(knob, item.bounds), colours);
}

// One line, moved left as far as the start of the selection needs to be seen.
void DrawField(const PortState& port, const Appearance& item) {
  const Colours colours = ColoursOf(item);
  FillRect(port, item.bounds, item.selection ? kAccent : colours.edge);
  const i32 edge = item.selection ? 2 : 1;
  FillRect(port, Inset(item.bounds, edge, edge), colours.face);

  const TextBlock label = LabelOf(item);
  const Selection selection = item.selection.value_or(Selection{});
  // Both ends of the selection must lie within the text, since substr throws for a start beyond it
  // and the widths would be wrong; Select and Edit keep them there.
  const i32 start = item.font.Width(label.text.substr(0, selection.start));
  const i32 end = item.font.Width(label.text.substr(0, selection.end));
  // If the selection starts 130 pixels into the text and the box is 100 wide, the text moves 30 to
  // the left, which brings that start to the right end of the box.
  const i32 left = label.box.left - std::max(start - WidthOf(label.box), 0);
  const i32 top = label.box.top + (HeightOf(label.box) - item.font.LineHeight()) / 2;
  // One pixel more on both sides, because a caret before the first character stands just left of
  // the box.
  const Rect inside = Inset(label.box, -1, 0);
  // This goes under the ink, or it would hide the selected characters. With start and end equal
  // the width is 1, which makes the caret.
  if (item.selection)
    FillRect(port,
             Intersection(RectAt(left + start - 1, top, end - start + 1, item.font.LineHeight()),
                          inside),
             start == end ? kAccent : kSelected);
  for (const Rect& run : item.font.Ink(label.text, left, top + item.font.Ascent()))
    FillRect(port, Intersection(run, inside), colours.ink);
}

// All but the text.
void DrawBody(const PortState& port, const Appearance& item) {
  const Rect& bounds = item.bounds;
  if (item.shape == Shape::kBox) {
    Rect frame = bounds;
    // The upper line runs at half the height of the title, which LabelOf places at the top of the
    // item.
    if (!item.text.empty()) frame.top += item.font.LineHeight() / 2;
    DrawFrame(port, frame, item.dimmed);
  }
  // Clearing comes after the frame, so that it can break the line, and before the marks, which it
  // would otherwise wipe out.
  if (item.shape == Shape::kButton || item.shape == Shape::kPopup)
    DrawPlate(port, bounds, ColoursOf(item));
  else
    ClearBehindLabel(port, item);
  if (item.shape == Shape::kPopup) DrawMark(port, kArrowMark, bounds.right - kArrowRoom + 3, item);
  if (item.shape == Shape::kCheck)
    DrawMark(port, item.value ? kCheckOnMark : kCheckOffMark, bounds.left, item);
  if (item.shape == Shape::kRadio)
    DrawMark(port, item.value ? kRadioOnMark : kRadioOffMark, bounds.left, item);
}

}  // namespace

bool Appearance::operator==(const Appearance& other) const {
  const auto rest = [](const Appearance& item) {
    // Whatever is added to Appearance and changes pixels belongs in this list too, or two
    // different looks would count as equal.
    return std::tie(item.shape, item.text, item.font, item.value, item.minimum, item.maximum,
                    item.dimmed, item.pressed, item.isDefault, item.selection);
  };
  return SameRect(bounds, other.bounds) && rest(*this) == rest(other);
}

TextBlock LabelOf(const Appearance& item) {
  TextBlock label{item.text, item.bounds, item.font};
  switch (item.shape) {
    case Shape::kButton:
      // A button shares the margins of a field and differs in being centred.
      label.justification = kJustifyCentre;
      [[fallthrough]];
    case Shape::kField:
      label.box = WithoutSides(item.bounds, kTextMargin, kTextMargin);
      break;
    case Shape::kCheck:
    case Shape::kRadio:
      label.box = WithoutSides(item.bounds, kMarkRoom, 0);
      break;
    case Shape::kPopup:
      label.box = WithoutSides(item.bounds, kTextMargin, kArrowRoom);
      break;
    case Shape::kBox:
      label.box = WithoutSides(item.bounds, kBoxTitleMargin, kBoxTitleMargin);
      // The title gets one line at the top; the rest of the box belongs to the items inside.
      label.box.bottom = Saturate<i16>(label.box.top + item.font.LineHeight());
      break;
    default:
      break;
  }
  return label;
}

ControlSize BestSize(const Appearance& item) {
  const bool isButton = item.shape == Shape::kButton;
  // A text 40 wide makes a button 64 wide, of which LabelOf takes 12 for margins, and a check box
  // 61 wide, of which it takes 19 for the mark. Both leave the text a little to spare.
  return {static_cast<i16>(isButton ? kButtonHeight : item.font.LineHeight() + 4),
          Saturate<i16>(item.font.Width(item.text) + (isButton ? 4 * kTextMargin : kMarkRoom + 2))};
}

i32 SliderValueAt(const Appearance& slider, i32 h) {
  const i32 length = TrackLength(slider.bounds);
  // A mouse beyond either end of the track counts as being at that end.
  const i64 along = std::clamp(h - slider.bounds.left - kSliderMargin, 0, length);
  // Half the length is added to round to the nearest value. On a track of 100 with values 0 to 10,
  // 54 pixels along gives 590 / 100 = 5, and 55 gives 600 / 100 = 6.
  return slider.minimum +
         static_cast<i32>((along * (slider.maximum - slider.minimum) + length / 2) / length);
}

void DrawItem(const PortState& port, const Appearance& item) {
  // Empty bounds mean a hidden item, for which there is nothing to draw.
  if (item.shape == Shape::kUser || IsEmpty(item.bounds)) return;
  if (item.shape == Shape::kSlider) return DrawSlider(port, item);
  if (item.shape == Shape::kField) return DrawField(port, item);
  DrawBody(port, item);
  DrawText(port, LabelOf(item), ColoursOf(item).ink);
}

void DrawFrame(const PortState& port, const Rect& frame, bool dimmed) {
  OutlineRect(port, frame, dimmed ? Gray(0xD4D4) : Gray(0xACAC));
}

void DrawCursor(const PortState& port, const CursorTemplate& cursor, Point mouse) {
  // The rows are shifted so that the hot spot falls on the mouse. Spaces are skipped and leave the
  // picture beneath visible.
  DrawRows(port, cursor.rows, mouse.h - cursor.hotSpot.h, mouse.v - cursor.hotSpot.v,
           {kBlack, kBlack, kWhite, kBlack});
}

Rect FrameAround(const Rect& contents) {
  Rect frame = Inset(contents, -1, -1);
  // The bar reaches 24 pixels above the contents, and the other three sides get an edge of 1. Near
  // the top of the coordinate range the result stops at the limit instead of wrapping around.
  frame.top = Saturate<i16>(contents.top - kTitleBarHeight);
  return frame;
}

void DrawWindowFrame(const PortState& port, const Rect& frame, std::string_view title) {
  // This fills the place of the contents as well, so they have to be drawn after it.
  FillRect(port, frame, kTitleBar);
  const Rect bar = RectAt(frame.left, frame.top, WidthOf(frame), kTitleBarHeight);
  DrawText(port, {title, bar, Font(0, Font::kBold), kJustifyCentre}, kWhite);
}
