#include "standin/drawing/ports.h"

#include <algorithm>
#include <new>

#include "host/images.h"
#include "standin/areas.h"
#include "standin/drawing/colour_tables.h"
#include "standin/drawing/pixel_rows.h"
#include "standin/images/image_descriptions.h"
#include "standin/images/pictures.h"
#include "standin/memory/heap.h"
#include "support/numbers.h"

namespace {

constexpr Rect kScreen{0, 0, 768, 1024};
constexpr RGBColour kBlack{0, 0, 0}, kWhite{0xFFFF, 0xFFFF, 0xFFFF};

// The main screen. It has no pixels: what is drawn there is not seen.
PortState& Screen() {
  static PortState screen = [] {
    PortState state{};
    state.pixels.bounds = state.clip = kScreen;
    state.pixels.pixelSize = 32;
    state.pixels.pixelFormat = 32;
    state.fore = kBlack;
    state.back = kWhite;
    return state;
  }();
  screen.map = &screen.pixels;
  return screen;
}

Device MainDevice() {
  static DeviceRecord device{kScreen, &Screen().map};
  return &device;
}

Port currentPort = nullptr;  // null = the screen
Device currentDevice = nullptr;

Status NewWorld(Offscreen* world, FourCC format, const Rect& bounds, ColourTable table,
                void* pixels, i32 rowBytes) {
  *world = nullptr;
  if (IsEmpty(bounds) || BitsPerPixel(format) == 0) return kBadParameter;
  const i32 height = HeightOf(bounds);
  if (!pixels) rowBytes = static_cast<i32>((RowLength(format, WidthOf(bounds)) + 15) & ~15u);

  void* block = heap.NewBlock(sizeof(PortState), true);
  if (!block) return kOutOfMemory;
  auto* state = new (block) PortState{};
  state->pixels.bounds = state->clip = bounds;
  state->pixels.pixelFormat = format;
  state->pixels.pixelSize = static_cast<i16>(BitsPerPixel(format));
  state->pixels.horizontalResolution = state->pixels.verticalResolution = 72 << 16;
  state->pixels.extension = &state->extension;
  state->extension.size = sizeof state->extension;
  SetRowBytes(&state->pixels, rowBytes);
  state->map = &state->pixels;
  state->back = kWhite;

  if (!pixels) state->ownedPixels = pixels = heap.NewBlock(u64(rowBytes) * height, true);
  state->pixels.base = pixels;
  if (format <= 8)
    state->pixels.colours =
        table ? CopyColourTable(table) : NewStandardTable(static_cast<i16>(format));
  *world = state;
  if (pixels && (format > 8 || state->pixels.colours)) return kSuccess;
  HostOffscreenRelease(*world);
  *world = nullptr;
  return kOutOfMemory;
}

void ReleaseWorld(Offscreen world) {
  if (!world) return;
  PortState& state = PortOf(world);
  if (currentPort == world) currentPort = nullptr;
  heap.ReleaseHandle(state.pixels.colours);
  heap.ReleaseBlock(state.ownedPixels);
  heap.ReleaseBlock(&state);
}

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

void SaveState(DrawState* state) {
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

void RestoreState(DrawState* state) {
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

}  // namespace

Port CurrentPort() { return currentPort ? currentPort : &Screen(); }

void ServePorts(RoutineTable& host) {
  host.Serve(HostOffscreenNew,
             [](Offscreen* world, i16 depth, const Rect* bounds, ColourTable table, Device, u32) {
               return NewWorld(world, static_cast<FourCC>(depth), *bounds, table, nullptr, 0);
             });
  host.Serve(HostOffscreenNewForFormat,
             [](Offscreen* world, u32 pixelFormat, const Rect* bounds, ColourTable table, Device,
                u32) { return NewWorld(world, pixelFormat, *bounds, table, nullptr, 0); });
  host.Serve(HostOffscreenNewFromPixels,
             [](Offscreen* world, u32 pixelFormat, const Rect* bounds, ColourTable table, Device,
                u32, void* pixels, i32 rowBytes) {
               return NewWorld(world, pixelFormat, *bounds, table, pixels, rowBytes);
             });
  host.Serve(HostPictureDefaultSettings, [](Offscreen* world, ImageDescHandle description, u32) {
    *world = nullptr;
    ColourTable table;
    if (const Status status = GetDescriptionColours(description, &table)) return status;
    const ImageFormatDesc desc = DescriptionOf(description);
    const Rect bounds = RectOfSize(desc.width, desc.height);
    const Status status =
        NewWorld(world, static_cast<FourCC>(desc.depth > 32 ? desc.depth - 32 : desc.depth), bounds,
                 table, nullptr, 0);
    heap.ReleaseHandle(table);
    return status;
  });
  host.Serve(HostOffscreenRelease, ReleaseWorld);
  host.Serve(HostOffscreenPixmap,
             [](Port world) -> PixMapHandle { return world ? &PortOf(world).map : nullptr; });
  host.Serve(HostPixelsLock, [](PixMapHandle) { return Bool8{1}; });
  host.Serve(HostPixmapBaseAddress, [](PixMapHandle map) { return map ? (*map)->base : nullptr; });
  host.Serve(HostPixmapRowBytes, [](const PixMap* map) { return RowBytesOf(*map); });
  host.Serve(HostPixmapFrameOp, [](PixMapHandle map, i32 rowBytes) -> Status {
    if (!map || rowBytes < 0 || (rowBytes > INT16_MAX && !(*map)->extension)) return kBadParameter;
    SetRowBytes(*map, rowBytes);
    return kSuccess;
  });
  host.Serve(HostPixmapSetOption, [](PixMapHandle map, Fixed gamma) -> Status {
    if (!map || !(*map)->extension) return kBadParameter;
    (*map)->extension->gamma = gamma;
    return kSuccess;
  });
  host.Serve(HostPixmapGamma,
             [](const PixMap* map) { return map->extension ? map->extension->gamma : 0; });

  host.Serve(HostOffscreenGetCurrent, [](Port* port, Device* device) {
    if (port) *port = CurrentPort();
    if (device) *device = currentDevice ? currentDevice : MainDevice();
  });
  host.Serve(HostOffscreenSetCurrent, [](Port port, Device device) {
    currentPort = port;
    currentDevice = device;
  });
  host.Serve(HostPortGetCurrent, CurrentPort);
  host.Serve(HostPortSetCurrent, [](Port port) { currentPort = port; });
  host.Serve(HostPortGetBounds, [](Port port, Rect* bounds) {
    if (port) *bounds = PortOf(port).pixels.bounds;
  });
  host.Serve(HostDeviceGetMain, MainDevice);
  host.Serve(HostDeviceGetCurrent, [] { return currentDevice ? currentDevice : MainDevice(); });
  host.Serve(HostDeviceSetCurrent, [](Device device) { currentDevice = device; });
  host.Serve(HostScreenBestRect, [](u32, Rect* bounds) -> Status {
    if (!bounds) return kBadParameter;
    *bounds = kScreen;
    return kSuccess;
  });

  host.Serve(HostDrawStateSave, SaveState);
  host.Serve(HostDrawStateRestore, RestoreState);
  host.Serve(HostDrawPrepare, [] {
    static PortState scratch{};
    scratch.map = &scratch.pixels;
    currentPort = &scratch;
  });
  host.Serve(HostPortGetDrawProcs, [] { return PortOf(CurrentPort()).procs; });
  host.Serve(HostPortSetDrawProcs, [](DrawProcs* procs) { PortOf(CurrentPort()).procs = procs; });

  host.Serve(HostColourSetFore,
             [](const RGBColour* colour) { PortOf(CurrentPort()).fore = *colour; });
  host.Serve(HostColourSetBack,
             [](const RGBColour* colour) { PortOf(CurrentPort()).back = *colour; });
  host.Serve(HostColourGetFore, [](RGBColour* colour) { *colour = PortOf(CurrentPort()).fore; });
  host.Serve(HostColourGetBack, [](RGBColour* colour) { *colour = PortOf(CurrentPort()).back; });
  host.Serve(HostClipToRect, [](const Rect* rect) { PortOf(CurrentPort()).clip = *rect; });
  host.Serve(HostRectErase, [](const Rect* rect) {
    if (!RecordErase(*rect)) Paint(*rect, PortOf(CurrentPort()).back);
  });

  host.Serve(HostRectSet, [](Rect* rect, i16 left, i16 top, i16 right, i16 bottom) {
    *rect = {top, left, bottom, right};
  });
  host.Serve(HostRectOffset, [](Rect* rect, i16 dh, i16 dv) {
    const auto move = [](i16 edge, i16 by) { return Saturate<i16>(edge + by); };
    *rect = {move(rect->top, dv), move(rect->left, dh), move(rect->bottom, dv),
             move(rect->right, dh)};
  });
  host.Serve(HostRectInset, [](Rect* rect, i16 dh, i16 dv) {
    *rect = {Saturate<i16>(rect->top + dv), Saturate<i16>(rect->left + dh),
             Saturate<i16>(rect->bottom - dv), Saturate<i16>(rect->right - dh)};
  });
  host.Serve(HostRectIsEmpty, [](const Rect* rect) { return Bool8{IsEmpty(*rect)}; });
}
