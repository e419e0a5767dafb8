#pragma once

#include <string_view>

#include "host/text.h"
#include "standin/drawing/font.h"
#include "standin/drawing/ports.h"

constexpr RGBColour kDimmedInk{0x9696, 0x9696, 0x9696};

Font FontOf(const PortState& port);

// A text in its box. Where that has room for one line only, the line stands in its middle; else
// the lines begin at the top.
struct TextBlock {
  std::string_view text;
  Rect box;
  Font font;
  i16 justification = kJustifyLeft;

  bool Fits() const;
};

// Draws the ink alone, within the box and the port's clip.
void DrawText(const PortState& port, const TextBlock& block, RGBColour ink);

// These draw with the current port's font, colours and mode.
void DrawTextInBox(std::string_view text, const Rect& box, i16 justification);
void DrawTextAtPen(std::string_view text);
