#pragma once

#include <array>
#include <functional>

#include "host/events.h"
#include "host/owned_handle.h"
#include "host/owned_offscreen.h"
#include "settings/preview/geometry.h"
#include "settings/test_image.h"

namespace settings::preview {

struct CompressedImage {
  OwnedHandle description, data;
};

// Compresses all of the pixels with the settings in force.
using Compressor = std::function<Status(PixMapHandle pixels, CompressedImage* image)>;

// A test image as it looks after compression, in a rectangle of a dialog. The image is drawn into
// the buffer, that is compressed and decompressed, and the result copied to the display. Each step
// is done again only when what it begins with has changed.
class Preview {
 public:
  // The library's resource file must be open.
  Preview(Dialog dialog, const Rect& display, KeepHalving keep, Compressor compress);

  // Begins with the part that the client asked for; that wish is then used up. Draws nothing.
  void Take(TestImage* image);

  void Draw();
  // For settings that have changed.
  void Refresh();
  // What is compressed: the part of the image that is shown, and some around it. Null without one.
  PixMapHandle Image() const { return buffer_ ? HostOffscreenPixmap(buffer_.Get()) : nullptr; }
  // Whether there is an image, but no compression of it has succeeded.
  bool IsMissing() const { return buffer_ && !IsCompressed(); }

  // A mouse-down: with Option it zooms, else it pans until the button is released.
  void Click(Point local, u16 modifiers);
  void ShowCursor(Point local, u16 modifiers) const;

 private:
  enum Cursor { kHand, kZoomIn, kZoomOut, kNoZoom, kCursors };

  bool IsCompressed() const { return compressed_.data || result_; }
  bool CanZoom(bool out) const { return out ? level_ + 1 < levels_.size() : level_ > 0; }
  void Forget();
  void LayOut(Spot centre);
  void FillBuffer();
  void Compress();
  Status Decompress(Port port, const Rect& destination, i16 mode) const;
  void Zoom(Point local, bool out);
  void Drag(Point grabbed);
  void CatchUp();

  Dialog dialog_;
  Rect display_;
  KeepHalving keep_;
  Compressor compress_;
  std::array<OwnedHandle, kCursors> cursors_;

  Source source_;
  Rect frame_{};
  std::vector<Size> levels_;
  std::size_t level_ = 0;
  Layout layout_;
  OwnedOffscreen buffer_, result_;
  CompressedImage compressed_;  // kept only where it could not be made into a result
};

}  // namespace settings::preview
