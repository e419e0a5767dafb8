#include "standin/drawing/ports.h"

#include "standin/drawing/picture_recording.h"
#include "standin/memory/heap.h"

namespace {

struct BarePort : PortRecord {
  BarePort(const Rect& bounds, i16 depth) : state(PortState::kBare, bounds) {
    state.pixels.pixelSize = depth;
    state.pixels.pixelFormat = depth;
  }
  PortState state;
};

// The main screen. It has no pixels: what is drawn there is not seen.
BarePort& Screen() {
  static BarePort screen(kScreenBounds, 32);
  return screen;
}

Port currentPort = nullptr;  // null = the screen
Device currentDevice = nullptr;
Status drawError = kSuccess;

// The colour of one pixel, spread over a rectangle of the current port.
void Paint(const Rect& rect, RGBColour colour) {
  const PortState& port = PortOf(CurrentPort());
  PixelStore pixel(32, 1, 1);
  u8* bytes = static_cast<u8*>(pixel.Map().base);
  bytes[0] = 255;
  bytes[1] = static_cast<u8>(colour.red >> 8);
  bytes[2] = static_cast<u8>(colour.green >> 8);
  bytes[3] = static_cast<u8>(colour.blue >> 8);
  CopyPixels(pixel.Map(), pixel.Map().bounds, port.pixels, rect, &port.clip);
}

}  // namespace

Port CurrentPort() { return currentPort ? currentPort : &Screen(); }
void SetCurrentPort(Port port) { currentPort = port; }

Port ScratchPort() {
  static BarePort scratch({}, 0);
  return &scratch;
}

Device MainDevice() {
  static DeviceRecord device{kScreenBounds, &Screen().state.map};
  return &device;
}

Device CurrentDevice() { return currentDevice ? currentDevice : MainDevice(); }
void SetCurrentDevice(Device device) { currentDevice = device; }

void SaveDrawState(DrawState* state) {
  const PortState& port = PortOf(CurrentPort());
  // The clip of these ports is a rectangle. The record holds a copy of it in place of a region.
  Rect* clip = static_cast<Rect*>(heap.NewBlock(sizeof(Rect), false));
  if (clip) *clip = port.clip;
  *state = {currentPort,   currentDevice,
            port.fore,     port.back,
            port.pen,      port.textFont,
            port.textFace, port.textMode,
            port.textSize, reinterpret_cast<RegionHandle>(clip),
            port.procs};
}

void RestoreDrawState(DrawState* state) {
  currentPort = state->port;
  currentDevice = state->device;
  PortState& port = PortOf(CurrentPort());
  port.fore = state->fore;
  port.back = state->back;
  port.pen = state->pen;
  port.textFont = state->textFont;
  port.textFace = state->textFace;
  port.textMode = state->textMode;
  port.textSize = state->textSize;
  port.procs = state->procs;
  if (const Rect* clip = reinterpret_cast<Rect*>(state->clip)) port.clip = *clip;
  heap.ReleaseBlock(state->clip);
  state->clip = nullptr;
}

Status DrawError() { return drawError; }
void SetDrawError(Status status) { drawError = status; }

void EraseRect(const Rect& rect) {
  if (!RecordErase(rect)) Paint(rect, PortOf(CurrentPort()).back);
}
