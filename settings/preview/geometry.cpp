/*
 * Computes the sizes and positions behind the preview, without drawing anything. Levels lists the
 * scales of an image and FirstLevel picks one of them; the buffer functions propose sizes for the
 * part held in memory. Layout then treats width and height alike, as two axes that each keep where
 * the shown part and the buffer begin within the level.
 */
#include "settings/preview/geometry.h"

namespace settings::preview {

namespace {

constexpr std::size_t kMostLevels = 10;
constexpr i32 kLeastExcess = 20;  // a level that is hardly larger than the display gives way

Size AtLeastOnePixel(i32 width, i32 height) { return {std::max(width, 1), std::max(height, 1)}; }

// Tries the full height first and takes the full width if that comes out too wide: 720 x 576 in
// 198 x 148 gives 185 x 148.
Size Fitted(Size image, Size display) {
  const i32 width = display.height * image.width / image.height;
  return width < display.width
             ? AtLeastOnePixel(width, display.height)
             : AtLeastOnePixel(display.width, image.height * display.width / image.width);
}

i32 Excess(Size size, Size display) {
  return std::max(size.width - display.width, size.height - display.height);
}

}  // namespace

std::vector<Size> Levels(Size image, Size display, KeepHalving keep) {
  std::vector<Size> levels;
  Size rest = image;
  // One place is left free for the last level, which is added below.
  while (Excess(rest, display) > 0 && levels.size() < kMostLevels - 1) {
    levels.push_back(rest);
    rest = AtLeastOnePixel(rest.width / 2, rest.height / 2);
  }
  // 430 x 330 in 198 x 148 halves to 215 x 165, only 17 too large, so that level is dropped. The
  // image's own size always stays.
  if (levels.size() > 1 && Excess(levels.back(), display) < kLeastExcess) levels.pop_back();

  const Size deciding = keep == KeepHalving::kIfItFills ? rest : image;
  const bool fills = deciding.width == display.width || deciding.height == display.height;
  // An image that fits from the start is its own only level and is not enlarged.
  levels.push_back(levels.empty() || fills ? rest : Fitted(image, display));
  return levels;
}

std::size_t FirstLevel(std::span<const Size> levels, Size display, u16 imageFlags) {
  constexpr u16 kOwnSize = 1, kFitted = 2;
  const std::size_t last = levels.size() - 1;
  if (imageFlags & kFitted) return last;
  if (imageFlags & kOwnSize) return 0;
  std::size_t level = 0;
  // With a display 200 wide, a side of 1600 exceeds 800 and is halved once, which gives level 1.
  for (i32 side = std::max(levels[0].width, levels[0].height); side > 4 * display.width; side /= 2)
    ++level;
  return std::min(level, last);
}

Size LargestBuffer(Size level, Size display) {
  return {std::min(level.width, 3 * display.width), std::min(level.height, 3 * display.height)};
}

Size SmallerBuffer(Size buffer, Size display) {
  const auto smaller = [](i32 side, i32 least) {
    // From 600 with a least side of 200 this goes 450, 337, 252, 200 and then stays, which tells
    // the caller to stop.
    return side > least ? std::max(side * 3 / 4, least) : side;
  };
  return {smaller(buffer.width, display.width), smaller(buffer.height, display.height)};
}

Spot Scaled(Spot spot, Size from, Size to) {
  return {Saturate<i32>(i64{spot.x} * to.width / from.width),
          Saturate<i32>(i64{spot.y} * to.height / from.height)};
}

bool Layout::Axis::HasLeftBuffer() const {
  return shownStart < bufferStart || shownStart + Shown() > bufferStart + buffer;
}

i32 Layout::Axis::Pan(i32 way) {
  // Moving the image right uncovers what lies to its left, so the start goes down. The answer is
  // the way really gone, which is shorter at an edge.
  const i32 before = shownStart;
  shownStart = std::clamp(before - way, 0, level - Shown());
  return before - shownStart;
}

void Layout::Axis::CentreBuffer() {
  // Expects the buffer to be no longer than the level, or the clamp would have its bounds
  // reversed.
  bufferStart = std::clamp(shownStart - (buffer - Shown()) / 2, 0, level - buffer);
}

Layout::Layout(Size level, Size buffer, const Rect& display, Spot centre)
    : across_{level.width, buffer.width, WidthOf(display), display.left},
      down_{level.height, buffer.height, HeightOf(display), display.top} {
  // The axes begin at 0, so this pan brings the spot to the middle, and the buffer can only then
  // be placed around it.
  Pan({across_.Shown() / 2 - centre.x, down_.Shown() / 2 - centre.y});
  CentreBuffer();
}

Rect Layout::ImageInBuffer() const {
  return RectAt(-across_.bufferStart, -down_.bufferStart, across_.level, down_.level);
}

Rect Layout::Destination() const {
  return Moved(Buffer(), across_.LevelStart() + across_.bufferStart,
               down_.LevelStart() + down_.bufferStart);
}

Spot Layout::SpotAt(Point inDialog) const {
  return {inDialog.h - across_.LevelStart(), inDialog.v - down_.LevelStart()};
}

Spot Layout::Pan(Spot way) { return {across_.Pan(way.x), down_.Pan(way.y)}; }

void Layout::CentreBuffer() {
  across_.CentreBuffer();
  down_.CentreBuffer();
}

}  // namespace settings::preview
