#include "host/drawing.h"
#include "standin/drawing/colour_tables.h"
#include "standin/drawing/picture_recording.h"
#include "standin/drawing/ports.h"
#include "standin/images/pictures.h"
#include "standin/memory/heap.h"
#include "standin/routine_table.h"
#include "support/numbers.h"

namespace {

Status CopyOrRecord(PixMapHandle source, PixMapHandle destination, const Rect* sourceRect,
                    const Rect* destinationRect, i16 mode) {
  if (!source || !destination) return kBadParameter;
  if (RecordPixels(**source, *sourceRect, *destinationRect, mode)) return kSuccess;
  const PortState& port = PortOf(CurrentPort());
  const bool intoPort = *destination == port.map;
  return CopyPixels(**source, *sourceRect, **destination, *destinationRect,
                    intoPort ? &port.clip : nullptr);
}

void ServePorts(RoutineTable& host) {
  host.Serve(HostPortGetCurrent, CurrentPort);
  host.Serve(HostPortSetCurrent, SetCurrentPort);
  host.Serve(HostPortGetBounds, [](Port port, Rect* bounds) {
    if (port) *bounds = PortOf(port).pixels.bounds;
  });
  host.Serve(HostDeviceGetMain, MainDevice);
  host.Serve(HostDeviceGetCurrent, CurrentDevice);
  host.Serve(HostDeviceSetCurrent, SetCurrentDevice);
  host.Serve(HostScreenBestRect, [](u32, Rect* bounds) -> Status {
    if (!bounds) return kBadParameter;
    *bounds = kScreenBounds;
    return kSuccess;
  });

  host.Serve(HostDrawStateSave, SaveDrawState);
  host.Serve(HostDrawStateRestore, RestoreDrawState);
  host.Serve(HostDrawPrepare, [] { SetCurrentPort(ScratchPort()); });
  host.Serve(HostPortGetDrawProcs, [] { return PortOf(CurrentPort()).procs; });
  host.Serve(HostPortSetDrawProcs, [](DrawProcs* procs) { PortOf(CurrentPort()).procs = procs; });

  host.Serve(HostColourSetFore,
             [](const RGBColour* colour) { PortOf(CurrentPort()).fore = *colour; });
  host.Serve(HostColourSetBack,
             [](const RGBColour* colour) { PortOf(CurrentPort()).back = *colour; });
  host.Serve(HostColourGetFore, [](RGBColour* colour) { *colour = PortOf(CurrentPort()).fore; });
  host.Serve(HostColourGetBack, [](RGBColour* colour) { *colour = PortOf(CurrentPort()).back; });
  host.Serve(HostClipToRect, [](const Rect* rect) { PortOf(CurrentPort()).clip = *rect; });
}

void ServeRectangles(RoutineTable& host) {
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
  host.Serve(HostRectErase, [](const Rect* rect) { EraseRect(*rect); });
}

void ServePictures(RoutineTable& host) {
  host.Serve(HostPictureRecordBegin, [](const Rect* frame) { return BeginRecording(*frame); });
  host.Serve(HostPictureRecordEnd, [] {
    if (const auto status = EndRecording()) SetDrawError(*status);
  });
  host.Serve(HostPictureRelease, [](PictureHandle picture) { heap.ReleaseHandle(picture); });
  host.Serve(HostPictureDraw, DrawPicture);

  host.Serve(HostDrawProcsSetStandard, [](DrawProcs* procs) {
    *procs = {DrawBits, DrawCompressedImage, nullptr};
  });
}

}  // namespace

void ServeDrawing(RoutineTable& host) {
  ServePorts(host);
  ServeRectangles(host);
  ServePictures(host);

  host.Serve(HostColourTableGetStandard, NewStandardTable);
  host.Serve(HostColourTableRelease, [](ColourTable table) { heap.ReleaseHandle(table); });
  host.Serve(HostColourTableNewSeed, NewColourSeed);

  host.Serve(HostPixelsCopy,
             [](PixMapHandle source, PixMapHandle destination, const Rect* sourceRect,
                const Rect* destinationRect, i16 mode, RegionHandle) {
               SetDrawError(CopyOrRecord(source, destination, sourceRect, destinationRect, mode));
             });
  host.Serve(HostDrawError, DrawError);
  host.Serve(HostDrawSetError, SetDrawError);
}
