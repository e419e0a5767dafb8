#include "standin/drawing/ports.h"

#include "standin/memory/objects.h"

namespace {

struct BarePort : PortRecord {
  BarePort(const Rect& bounds, i16 depth) : state(bounds) {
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
  *state = {currentPort,   currentDevice,        port.fore,     port.back,
            port.pen,      port.textFont,        port.textFace, port.textMode,
            port.textSize, NewRegion(port.clip), port.procs};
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
  if (Region* clip = RegionOf(state->clip)) port.clip = std::move(*clip);
  DeleteObject(state->clip);
  state->clip = nullptr;
}

Region OpenPartOf(const PixMap& map, RegionHandle mask) {
  const PortState& port = PortOf(CurrentPort());
  const Region open = &map == port.map ? port.clip : Region(map.bounds);
  return RegionOf(mask) ? open.Within(*RegionOf(mask)) : open;
}

Status DrawError() { return drawError; }
void SetDrawError(Status status) { drawError = status; }
