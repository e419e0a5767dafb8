#pragma once

#include "standin/drawing/ports.h"

// Rectangles in one colour, within a port's clip.
void FillRect(const PortState& port, const Rect& rect, RGBColour colour);
void OutlineRect(const PortState& port, const Rect& rect,
                 RGBColour colour);  // its outermost pixels

// The same in the current port and its colours, unless a recording takes them.
void EraseRect(const Rect& rect);
void FrameRect(const Rect& rect);

// In between, FrameRect collects rectangles; the region is what lies in an odd number of them.
void BeginOutlines();
Region EndOutlines();

// Maps a rectangle as from maps onto to, with its edges rounded to nearest.
Rect MapRect(const Rect& rect, const Rect& from, const Rect& to);
