/*
 * Shows a test image as the current settings would compress it, and lets the mouse pan and zoom
 * it. Take chooses a level and LayOut finds memory for a buffer, which FillBuffer draws the source
 * into. Compression waits until Draw finds it missing; Draw then copies the result to the dialog.
 * Forget drops the compression but leaves the buffer, so new settings cost no new drawing of the
 * source.
 */
#include "settings/preview/preview.h"

#include "dialogs/busy_cursor.h"
#include "dialogs/drawing_in.h"
#include "host/resources.h"
#include "host/sound.h"

namespace settings::preview {

namespace {

constexpr i16 kFirstCursor = -19071;
constexpr i16 kCopy = 0, kDitheredCopy = 64;
constexpr u32 kTicksOfRest = 5;  // after which a drag shows what it has uncovered

Status DrawSource(const Source& source, const Rect& frame, Offscreen world, const Rect& place) {
  // A picture file reports its own status; the other two kinds are asked about through the drawing
  // error below.
  if (source.kind == Source::kPictureFile) return HostPictureFileDraw(source.file, &place, nullptr);
  if (source.kind == Source::kPicture)
    HostPictureDraw(source.picture, &place);
  else
    HostPixelsCopy(source.pixMap, HostOffscreenPixmap(world), &frame, &place, kCopy, nullptr);
  return HostDrawError();
}

Spot MiddleOf(const Rect& part, const Rect& frame) {
  return {(part.left + part.right) / 2 - frame.left, (part.top + part.bottom) / 2 - frame.top};
}

}  // namespace

Preview::Preview(Dialog dialog, const Rect& display, KeepHalving keep, Compressor compress)
    : dialog_(dialog), display_(display), keep_(keep), compress_(std::move(compress)) {
  // The resources are numbered in the order of the Cursor enumeration, so the two must change
  // together.
  for (i16 index = 0; index < kCursors; ++index) {
    const Handle cursor = HostResourceGet('CURS', kFirstCursor + index);
    // Detached, a cursor belongs to this object and no longer to the resource file.
    if (cursor) HostResourceDetach(cursor);
    cursors_[index].Reset(cursor);
  }
}

// ---- From the image to the display ----

void Preview::Take(TestImage* image) {
  image->changed = false;
  source_ = image->source;
  frame_ = image->frame;
  Forget();
  buffer_ = {};
  // Without a source the buffer stays empty, and Draw then only erases the display.
  if (source_.kind == Source::kNone) return;
  levels_ = Levels(SizeOf(frame_), SizeOf(display_), keep_);
  level_ = FirstLevel(levels_, SizeOf(display_), image->flags);
  // The exchange leaves the whole frame as the wanted part, so the next Take of the same image
  // begins at its middle.
  LayOut(Scaled(MiddleOf(std::exchange(image->rect, frame_), frame_), levels_[0], levels_[level_]));
}

void Preview::Forget() {
  compressed_ = {};
  result_ = {};
}

void Preview::LayOut(Spot centre) {
  const Size level = levels_[level_], display = SizeOf(display_);
  // Each failed allocation leads to a smaller buffer, until the size no longer changes and the
  // preview gives up.
  for (Size size = LargestBuffer(level, display);; size = SmallerBuffer(size, display)) {
    layout_ = Layout(level, size, display_, centre);
    const Rect bounds = layout_.Buffer();
    if (HostOffscreenNew(buffer_.Out(), 32, &bounds, nullptr, nullptr, 0) == kSuccess)
      return FillBuffer();
    if (SmallerBuffer(size, display) == size) return Forget();
  }
}

void Preview::FillBuffer() {
  Forget();
  Status status;
  {
    // The inner block ends the drawing before the buffer may be released below.
    const DrawingIn drawing(buffer_.Get());
    const Rect bounds = layout_.Buffer();
    // CatchUp fills the same buffer again, and old pixels would remain wherever the source does
    // not draw.
    HostRectErase(&bounds);
    status = DrawSource(source_, frame_, buffer_.Get(), layout_.ImageInBuffer());
  }
  if (status != kSuccess) buffer_ = {};
}

void Preview::Compress() {
  // After a failure the preview still counts as missing, so the next Draw tries again.
  if (compress_(HostOffscreenPixmap(buffer_.Get()), &compressed_) != kSuccess) return Forget();
  const Rect bounds = layout_.Buffer();
  // Once the pixels are there the compressed data can go. Without memory for them the data stay,
  // and Draw decompresses them straight into the dialog.
  if (HostOffscreenNew(result_.Out(), 32, &bounds, nullptr, nullptr, 0) == kSuccess &&
      Decompress(result_.Get(), bounds, kCopy) == kSuccess)
    compressed_ = {};
  else
    result_ = {};
}

Status Preview::Decompress(Port port, const Rect& destination, i16 mode) const {
  // The decompressor gets a bare pointer into this handle, so the data must not move during the
  // call.
  const HandleLock data(compressed_.data.Get());
  const ImageDescHandle description = compressed_.description.Get();
  const Rect all = RectOfSize(DescriptionOf(description).width, DescriptionOf(description).height);
  return HostImageDecompress(data.Bytes().data(), description, HostOffscreenPixmap(port), &all,
                             &destination, mode, nullptr);
}

void Preview::Draw() {
  // A hidden display is not worth a compression; that is put off until some of it can be seen.
  if (!HostRectInRegion(&display_, HostPortGetVisible(dialog_))) return;
  if (IsMissing()) Compress();

  const DrawingIn drawing(dialog_);
  const Rect buffer = layout_.Buffer(), destination = layout_.Destination();
  HostClipToRect(&display_);
  // A result that covers the whole display is copied without erasing first, which would flicker.
  if (!result_ || !IsPartOf(display_, destination)) HostRectErase(&display_);
  constexpr RGBColour black{}, white{0xFFFF, 0xFFFF, 0xFFFF};
  HostColourSetFore(&black);
  HostColourSetBack(&white);
  if (result_)
    HostPixelsCopy(HostOffscreenPixmap(result_.Get()), HostOffscreenPixmap(dialog_), &buffer,
                   &destination, kDitheredCopy, nullptr);
  else if (compressed_.data)
    Decompress(dialog_, destination, kDitheredCopy);
}

void Preview::Refresh() {
  Forget();
  Draw();
}

// ---- The mouse ----

void Preview::Click(Point local, u16 modifiers) {
  if (!IsCompressed()) return;
  if (modifiers & Event::kOption)
    Zoom(local, modifiers & Event::kShift);
  else if (layout_.CanPan())
    Drag(local);
}

void Preview::Zoom(Point local, bool out) {
  if (!CanZoom(out)) return HostSoundBeep(1);
  ShowBusyCursor();
  const Size before = levels_[level_];
  // Higher levels are smaller, so zooming out counts up.
  level_ = out ? level_ + 1 : level_ - 1;
  // The spot under the mouse becomes the new centre: 400 in a level 1600 wide is 200 in one of
  // 800. It is worked out from the old layout before LayOut replaces that.
  LayOut(Scaled(layout_.SpotAt(local), before, levels_[level_]));
  Draw();
}

// What the mouse moves beyond an edge it has to come back, before the image follows it again.
void Preview::Drag(Point grabbed) {
  Spot last{grabbed.h, grabbed.v};
  for (u32 restsSince = HostEventTickCount(); HostEventButtonHeld();) {
    Point mouse{};
    HostEventMousePosition(&mouse);
    if (const Spot way = layout_.Pan({mouse.h - last.x, mouse.v - last.y}); way != Spot{}) {
      // Only the way the image went is added. If the mouse moves 30 and the image 10, the other 20
      // remain to be undone.
      last = {last.x + way.x, last.y + way.y};
      Draw();
      restsSince = HostEventTickCount();
    } else if (HostEventTickCount() - restsSince > kTicksOfRest) {
      // Until then a drag shows just what the buffer holds, since compressing at every move would
      // make it lag.
      CatchUp();
    }
  }
  // The button may be released before a rest was long enough.
  CatchUp();
}

void Preview::CatchUp() {
  // Filling the buffer can fail during a drag, which leaves none for the next call.
  if (!buffer_ || !layout_.HasLeftBuffer()) return;
  ShowBusyCursor();
  // FillBuffer draws by the layout, so the buffer has to be moved first. It also forgets the
  // compression, which makes Draw compress the new part.
  layout_.CentreBuffer();
  FillBuffer();
  Draw();
  HostCursorSet(cursors_[kHand].Get());
}

void Preview::ShowCursor(Point local, u16 modifiers) const {
  if (!IsCompressed() || levels_.size() < 2 ||
      !IsInside(local, Intersection(display_, layout_.Destination())))
    return HostCursorSetArrow();
  if (modifiers & Event::kOption) {
    const bool out = modifiers & Event::kShift;
    return HostCursorSet(cursors_[!CanZoom(out) ? kNoZoom : out ? kZoomOut : kZoomIn].Get());
  }
  // Every level but the last is larger than the display, so the hand appears where there is
  // something to drag.
  CanZoom(true) ? HostCursorSet(cursors_[kHand].Get()) : HostCursorSetArrow();
}

}  // namespace settings::preview
