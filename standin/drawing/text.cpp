#include "standin/drawing/text.h"

#include "standin/drawing/shapes.h"

namespace {

void DrawInMode(const PortState& port, const TextBlock& block) {
  if (port.textMode == kTextCopy) FillRect(port, block.box, port.back);
  DrawText(port, block, port.textMode == kTextDimmed ? kDimmedInk : port.fore);
  if (port.onText) port.onText(block);
}

}  // namespace

Font FontOf(const PortState& port) {
  const bool small = port.textFont == kSmallDialogFont && port.textSize == 0;
  return Font(small ? Font::kSmallSize : port.textSize, port.textFace);
}

bool TextBlock::Fits() const {
  const std::vector<std::string_view> lines = font.Lines(text, WidthOf(box));
  const auto breaksWord = [](std::string_view line, std::string_view next) {
    return line.data() + line.size() == next.data();
  };
  return std::ssize(lines) * font.LineHeight() <= HeightOf(box) &&
         std::ranges::adjacent_find(lines, breaksWord) == lines.end();
}

void DrawText(const PortState& port, const TextBlock& block, RGBColour ink) {
  const auto& [text, box, font, justification] = block;
  const i32 spare = HeightOf(box) - font.LineHeight();
  i32 top = box.top + (spare < font.LineHeight() ? spare / 2 : 0);
  for (const std::string_view line : font.Lines(text, WidthOf(box))) {
    const i32 room = WidthOf(box) - font.Width(line);
    const i32 indent = justification == kJustifyCentre  ? room / 2
                       : justification == kJustifyRight ? room
                                                        : 0;
    for (const Rect& run : font.Ink(line, box.left + indent, top + font.Ascent()))
      FillRect(port, Intersection(run, box), ink);
    top += font.LineHeight();
    if (top + font.Ascent() > box.bottom) break;  // no line is shown by halves
  }
}

void DrawTextInBox(std::string_view text, const Rect& box, i16 justification) {
  const PortState& port = PortOf(CurrentPort());
  DrawInMode(port, {text, box, FontOf(port), justification});
}

void DrawTextAtPen(std::string_view text) {
  PortState& port = PortOf(CurrentPort());
  const Font font = FontOf(port);
  const Rect box =
      RectAt(port.pen.h, port.pen.v - font.Ascent(), font.Width(text), font.LineHeight());
  DrawInMode(port, {text, box, font});
  port.pen.h = box.right;
}
