#pragma once

#include <span>
#include <vector>

#include "host/rectangles.h"

// Where a test image lies in the preview of a settings dialog. It is scaled to one of several
// levels; a part of that is held in a buffer, which is what gets compressed; and the display shows
// a part of the buffer.
namespace settings::preview {

struct Size {
  i32 width, height;

  bool operator==(const Size&) const = default;
};
constexpr Size SizeOf(const Rect& rect) { return {WidthOf(rect), HeightOf(rect)}; }

// The last level is the image fitted into the display. It is the last halving instead when one side
// of that, or one side of the image itself, is just as long as the display's.
enum class KeepHalving { kIfItFills, kIfImageFills };

// From the image's own size down by halves to one that the display shows whole; at most ten.
std::vector<Size> Levels(Size image, Size display, KeepHalving keep);

// The index of the level to begin with, by the flags of the test image.
std::size_t FirstLevel(std::span<const Size> levels, Size display, u16 imageFlags);

// A buffer has room to pan in. Without the memory, smaller ones are tried until they stay the same.
Size LargestBuffer(Size level, Size display);
Size SmallerBuffer(Size buffer, Size display);

// A place in an image, counted from its top left.
struct Spot {
  i32 x, y;

  bool operator==(const Spot&) const = default;
};
Spot Scaled(Spot spot, Size from, Size to);

// One level in a display, which is a rectangle of the dialog.
class Layout {
 public:
  Layout() = default;
  // With the spot as near to the middle of the display as the edges allow.
  Layout(Size level, Size buffer, const Rect& display, Spot centre);

  Rect Buffer() const { return RectOfSize(across_.buffer, down_.buffer); }
  // Where the whole level lies, in the buffer's coordinates.
  Rect ImageInBuffer() const;
  // Where the whole buffer lies in the dialog.
  Rect Destination() const;
  Spot SpotAt(Point inDialog) const;

  bool CanPan() const { return across_.level > across_.display || down_.level > down_.display; }
  // Moves the image as far as it goes, and answers that way.
  Spot Pan(Spot way);
  bool HasLeftBuffer() const { return across_.HasLeftBuffer() || down_.HasLeftBuffer(); }
  // Moves the buffer to around what is shown; it has to be drawn anew.
  void CentreBuffer();

 private:
  struct Axis {
    i32 level, buffer, display;           // lengths
    i32 displayStart;                     // in the dialog
    i32 shownStart = 0, bufferStart = 0;  // in the level

    i32 Shown() const { return std::min(level, display); }
    i32 LevelStart() const { return displayStart + (display - Shown()) / 2 - shownStart; }
    bool HasLeftBuffer() const;
    i32 Pan(i32 way);
    void CentreBuffer();
  };

  Axis across_{}, down_{};
};

}  // namespace settings::preview
