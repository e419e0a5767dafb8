/*
 * Serves the host's drawing calls: ports, rectangles, regions, pictures, colour tables and pixel
 * copies. Many of them are thin and work on the state of the current port, so a caller sets port,
 * colours, clip and pen before it draws. Region calls go through Read and Write, which cover
 * handles without a region. A copy of pixels leaves its status as the draw error instead of
 * returning it.
 */
#include "host/drawing.h"
#include "standin/drawing/colour_tables.h"
#include "standin/drawing/picture_recording.h"
#include "standin/drawing/pixel_copying.h"
#include "standin/drawing/shapes.h"
#include "standin/images/pictures.h"
#include "standin/memory/objects.h"
#include "standin/routine_table.h"

namespace {

Status CopyOrRecord(PixMapHandle source, PixMapHandle destination, const Rect* sourceRect,
                    const Rect* destinationRect, i16 mode, RegionHandle mask) {
  if (!source || !destination) return kBadParameter;
  // Recording comes first: pixels that the picture takes are not copied to the destination as
  // well.
  if (RecordPixels(**source, *sourceRect, *destinationRect, mode)) return kSuccess;
  // The copy is held to the open part of the destination under the mask, worked out afresh for
  // each copy.
  const Region open = OpenPartOf(**destination, mask);
  return CopyPixels(**source, *sourceRect, **destination, *destinationRect, &open, mode);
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
  host.Serve(HostPortSetPixelless, [] { SetCurrentPort(ScratchPort()); });
  host.Serve(HostPortGetDrawProcs, [] { return PortOf(CurrentPort()).procs; });
  host.Serve(HostPortSetDrawProcs, [](DrawProcs* procs) { PortOf(CurrentPort()).procs = procs; });

  host.Serve(HostColourSetFore,
             [](const RGBColour* colour) { PortOf(CurrentPort()).fore = *colour; });
  host.Serve(HostColourSetBack,
             [](const RGBColour* colour) { PortOf(CurrentPort()).back = *colour; });
  // The call gives h before v, but a Point holds v first.
  host.Serve(HostPenMoveTo, [](i16 h, i16 v) { PortOf(CurrentPort()).pen = {v, h}; });
  host.Serve(HostPointToLocal,
             [](Point* point) { *point = ToLocal(PortOf(CurrentPort()), *point); });
  host.Serve(HostPointToGlobal,
             [](Point* point) { *point = ToGlobal(PortOf(CurrentPort()), *point); });
}

void ServeRectangles(RoutineTable& host) {
  // The rectangle is replaced in place by the moved one.
  host.Serve(HostRectOffset, [](Rect* rect, i16 dh, i16 dv) { *rect = Moved(*rect, dh, dv); });
  host.Serve(HostRectMap, [](Rect* rect, const Rect* from, const Rect* to) {
    *rect = MapRect(*rect, *from, *to);
  });
  host.Serve(HostRectIsEmpty, [](const Rect* rect) { return Bool8{IsEmpty(*rect)}; });
  host.Serve(HostRectErase, [](const Rect* rect) { EraseRect(*rect); });
  host.Serve(HostRectFrame, [](const Rect* rect) { FrameRect(*rect); });
}

// A handle without a region reads as an empty one, and takes nothing.
Region Read(RegionHandle handle) { return RegionOf(handle) ? *RegionOf(handle) : Region(); }
void Write(RegionHandle handle, Region region) {
  if (RegionOf(handle)) *RegionOf(handle) = std::move(region);
}

// Regions are worked on as values and written back at the end. Calls that take a handle thus need
// no null checks of their own.
void ServeRegions(RoutineTable& host) {
  host.Serve(HostRegionNew, [] { return NewRegion({}); });
  host.Serve(HostRegionRelease, DeleteObject<RegionRecord>);
  host.Serve(HostRegionOfRect,
             [](RegionHandle region, const Rect* rect) { Write(region, Region(*rect)); });
  // The result may be the same handle as a or b, because the difference is made in a copy and
  // written last.
  host.Serve(HostRegionSubtract, [](RegionHandle a, RegionHandle b, RegionHandle result) {
    Region rest = Read(a);
    rest.Remove(Read(b));
    Write(result, std::move(rest));
  });
  host.Serve(HostRegionRecordBegin, BeginOutlines);
  // EndOutlines runs even when the handle has no region, so the recording ends in any case.
  host.Serve(HostRegionRecordEnd, [](RegionHandle region) { Write(region, EndOutlines()); });
  host.Serve(HostRectInRegion, [](const Rect* rect, RegionHandle region) {
    return Bool8{Read(region).Touches(*rect)};
  });
  host.Serve(HostRegionErase, [](RegionHandle handle) {
    const Region region = Read(handle);
    for (const Rect& part : region.Parts()) EraseRect(part);
  });

  host.Serve(HostClipToRect, [](const Rect* rect) { PortOf(CurrentPort()).clip = Region(*rect); });
  // A handle without a region leaves the clip alone. Going through Read would give an empty clip
  // instead, and nothing could be drawn.
  host.Serve(HostClipToRegion, [](RegionHandle region) {
    if (RegionOf(region)) PortOf(CurrentPort()).clip = *RegionOf(region);
  });
  // The whole bounds of the port's map count as visible; nothing is taken off for windows in
  // front.
  host.Serve(HostPortGetVisible,
             [](Port port) { return port ? LendRegion(Region(MapOf(port).bounds)) : nullptr; });
}

void ServePictures(RoutineTable& host) {
  // The handle is given out at the beginning, but the picture is complete only after the matching
  // end call.
  host.Serve(HostPictureRecordBegin, [](const Rect* frame) { return BeginRecording(*frame); });
  host.Serve(HostPictureRecordEnd, [] {
    // Without a status from EndRecording the draw error stays what it was.
    if (const auto status = EndRecording()) SetDrawError(*status);
  });
  host.Serve(HostPictureRelease, [](PictureHandle picture) { heap.ReleaseHandle(picture); });
  host.Serve(HostPictureDraw, DrawPicture);

  // Overwrites the whole record, so a caller puts its own procedures in after this call, not
  // before.
  host.Serve(HostDrawProcsSetStandard, [](DrawProcs* procs) {
    *procs = {DrawBits, DrawCompressedImage, nullptr};
  });
}

}  // namespace

void ServeDrawing(RoutineTable& host) {
  ServePorts(host);
  ServeRectangles(host);
  ServeRegions(host);
  ServePictures(host);

  host.Serve(HostColourTableGetStandard, NewStandardTable);
  host.Serve(HostColourTableRelease, [](ColourTable table) { heap.ReleaseHandle(table); });
  host.Serve(HostColourTableNewSeed, NewColourSeed);

  // The host call returns nothing, so the status goes to SetDrawError. Success is passed on too,
  // and a caller who wants an error must ask before the next copy.
  host.Serve(
      HostPixelsCopy, [](PixMapHandle source, PixMapHandle destination, const Rect* sourceRect,
                         const Rect* destinationRect, i16 mode, RegionHandle mask) {
        SetDrawError(CopyOrRecord(source, destination, sourceRect, destinationRect, mode, mask));
      });
  host.Serve(HostDrawError, DrawError);
  host.Serve(HostDrawSetError, SetDrawError);
}
