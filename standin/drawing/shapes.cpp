#include "standin/drawing/shapes.h"

#include <optional>

#include "standin/drawing/picture_recording.h"
#include "standin/drawing/pixel_copying.h"

namespace {

std::optional<Region> outlines;

}  // namespace

void FillRect(const PortState& port, const Rect& rect, RGBColour colour) {
  if (!port.pixels.base) return;
  const Argb pixel{255, static_cast<u8>(colour.red >> 8), static_cast<u8>(colour.green >> 8),
                   static_cast<u8>(colour.blue >> 8)};
  const Rect inMap = Intersection(rect, port.pixels.bounds);
  for (const Rect& part : port.clip.Parts())
    if (Overlap(part, inMap)) FillPixels(port.pixels, Intersection(part, inMap), pixel);
}

void OutlineRect(const PortState& port, const Rect& rect, RGBColour colour) {
  Region ring(rect);
  ring.Remove(Inset(rect, 1, 1));
  for (const Rect& side : ring.Parts()) FillRect(port, side, colour);
}

void EraseRect(const Rect& rect) {
  const PortState& port = PortOf(CurrentPort());
  if (!RecordRect('eras', rect)) FillRect(port, rect, port.back);
}

void FrameRect(const Rect& rect) {
  const PortState& port = PortOf(CurrentPort());
  if (outlines)
    outlines->Toggle(rect);
  else if (!RecordRect('fram', rect))
    OutlineRect(port, rect, port.fore);
}

void BeginOutlines() { outlines.emplace(); }

Region EndOutlines() { return std::exchange(outlines, std::nullopt).value_or(Region()); }

Rect MapRect(const Rect& rect, const Rect& from, const Rect& to) {
  const auto map = [](i32 edge, i32 from0, i32 fromSize, i32 to0, i32 toSize) {
    return static_cast<i16>(fromSize == 0 ? edge - from0 + to0
                                          : to0 + (2 * i64{edge - from0} * toSize + fromSize) /
                                                      (2 * i64{fromSize}));
  };
  const auto x = [&](i16 edge) {
    return map(edge, from.left, WidthOf(from), to.left, WidthOf(to));
  };
  const auto y = [&](i16 edge) {
    return map(edge, from.top, HeightOf(from), to.top, HeightOf(to));
  };
  return {y(rect.top), x(rect.left), y(rect.bottom), x(rect.right)};
}
