#pragma once

#include "host/image_records.h"
#include "host/routine.h"

struct PortRecord {};  // the records of Offscreen, Window and Dialog derive from it
struct OffscreenRecord : PortRecord {};  // so that each is accepted where a Port is taken
using Port = PortRecord*;
using Offscreen = OffscreenRecord*;
using RegionHandle = struct RegionRecord*;
struct DeviceRecord {
  Rect bounds;
  PixMapHandle pixels;
};  // readable; bounds = the screen's rectangle
using Device = DeviceRecord*;
struct RGBColour {
  u16 red, green, blue;
};
using ImageSource = struct ImageSourceRecord*;  // a compressed image while a picture is drawn
using DrawBitsProc = void (*)(const PixMap* bits, const Rect* source, const Rect* destination,
                              i16 mode, RegionHandle mask);  // bits may be a 1-bit map
using DrawCompressedProc = void (*)(ImageSource source);
struct DrawProcs {
  DrawBitsProc bits;
  DrawCompressedProc compressed;
  void* refCon;
};                  // refCon is the caller's own
struct DrawState {  // that callers save, change and restore
  Port port;
  Device device;
  RGBColour fore, back;
  Point pen;
  i16 textFont, textFace, textMode, textSize;
  RegionHandle clip;
  DrawProcs* procs;
};

// Transfer modes: 0 copy, 64 dithered copy. The pen is always one solid pixel: "reset the pen"
// needs no call.

// The current port, which may be an offscreen. Answered as result.
HOST_ROUTINE(0x280001, HostPortGetCurrent, Port());
// Makes a port current and leaves the device as it is.
HOST_ROUTINE(0x280002, HostPortSetCurrent, void(Port port));
// The port's rectangle in its own coordinates (a window's starts at 0, 0).
HOST_ROUTINE(0x280003, HostPortGetBounds, void(Port port, Rect* bounds));
// The port's visible region in its own coordinates; stays the port's.
HOST_ROUTINE(0x280004, HostPortGetVisible, RegionHandle(Port port));
// From global to the current port's coordinates.
HOST_ROUTINE(0x280005, HostPointToLocal, void(Point* point));
// The reverse.
HOST_ROUTINE(0x280006, HostPointToGlobal, void(Point* point));
// Current graphics device.
HOST_ROUTINE(0x280007, HostDeviceGetCurrent, Device());
// Device of the main screen; never 0.
HOST_ROUTINE(0x280008, HostDeviceGetMain, Device());
// Makes a device current; 0 = the main one.
HOST_ROUTINE(0x280009, HostDeviceSetCurrent, void(Device device));
// Rectangle of the best device. The main screen's; -50 for a null pointer.
HOST_ROUTINE(0x28000A, HostScreenBestRect, Status(u32 reserved, Rect* bounds));
// Copies the state of the current port into the record. It serves every "save" of clip, pen,
// colours or text settings; clip is a copy that the restore frees.
HOST_ROUTINE(0x28000B, HostDrawStateSave, void(DrawState* state));
// Makes the saved port and device current and puts the saved state back; call it once for each
// save.
HOST_ROUTINE(0x28000C, HostDrawStateRestore, void(DrawState* state));
// Makes a scratch port without visible pixels current, with the standard drawing procedures, so
// that a picture drawn now reaches the drawing procedures only.
HOST_ROUTINE(0x28000D, HostDrawPrepare, void());
// Fills the record with the standard procedures.
HOST_ROUTINE(0x28000E, HostDrawProcsSetStandard, void(DrawProcs* procs));
// The current port's drawing procedures, 0 = standard.
HOST_ROUTINE(0x28000F, HostPortGetDrawProcs, DrawProcs*());
// The current port uses this record (not copied) from now on, 0 = standard.
HOST_ROUTINE(0x280010, HostPortSetDrawProcs, void(DrawProcs* procs));
// Status of the last picture drawing, read right after it.
HOST_ROUTINE(0x280011, HostDrawError, Status());
// Sets that status. -1 from inside a DrawCompressedProc keeps that one image from being drawn; the
// rest of the picture is still walked, and the next picture drawing starts with 0.
HOST_ROUTINE(0x280012, HostDrawSetError, void(Status error));
// Clip of the current port:= rectangle (an empty one draws nothing).
HOST_ROUTINE(0x280013, HostClipToRect, void(const Rect* rect));
// Clip:= a copy of the region.
HOST_ROUTINE(0x280014, HostClipToRegion, void(RegionHandle region));
// Foreground colour of the current port.
HOST_ROUTINE(0x280015, HostColourGetFore, void(RGBColour* colour));
// Background colour.
HOST_ROUTINE(0x280016, HostColourGetBack, void(RGBColour* colour));
// Sets the foreground colour.
HOST_ROUTINE(0x280017, HostColourSetFore, void(const RGBColour* colour));
// Sets the background colour.
HOST_ROUTINE(0x280018, HostColourSetBack, void(const RGBColour* colour));
// A new copy of the standard table of a depth (1, 2, 4, 8; 33 to 40 = gray), released by the
// caller; 0 without memory. Entry 0 is white, the last entry black.
HOST_ROUTINE(0x280019, HostColourTableGetStandard, ColourTable(i16 depth));
// Frees a colour table; 0 allowed.
HOST_ROUTINE(0x28001A, HostColourTableRelease, void(ColourTable table));
// A seed not given out before, from 1024 up.
HOST_ROUTINE(0x28001B, HostColourTableNewSeed, u32());
// Fills a rectangle, left first.
HOST_ROUTINE(0x28001C, HostRectSet, void(Rect* rect, i16 left, i16 top, i16 right, i16 bottom));
// Moves it, horizontal first.
HOST_ROUTINE(0x28001D, HostRectOffset, void(Rect* rect, i16 dh, i16 dv));
// Shrinks it by dh and dv on each side; negative values grow it.
HOST_ROUTINE(0x28001E, HostRectInset, void(Rect* rect, i16 dh, i16 dv));
// True when right <= left or bottom <= top.
HOST_ROUTINE(0x28001F, HostRectIsEmpty, Bool8(const Rect* rect));
// Maps rect as from maps onto to; edges rounded to nearest, an empty from only moves it.
HOST_ROUTINE(0x280020, HostRectMap, void(Rect* rect, const Rect* from, const Rect* to));
// Fills with the background colour of the current port, within its clip; it also paints.
HOST_ROUTINE(0x280021, HostRectErase, void(const Rect* rect));
// One-pixel frame inside the rectangle; while a region is recorded, adds the outline to it instead.
HOST_ROUTINE(0x280022, HostRectFrame, void(const Rect* rect));
// Frame in the extended appearance, dimmed when not active.
HOST_ROUTINE(0x280023, HostDrawPaneFrame, void(const Rect* rect, Bool8 active));
// Whether any pixel of the rectangle lies in the region.
HOST_ROUTINE(0x280024, HostRectInRegion, Bool8(const Rect* rect, RegionHandle region));
// An empty region, 0 without memory.
HOST_ROUTINE(0x280025, HostRegionNew, RegionHandle());
// Region:= rectangle.
HOST_ROUTINE(0x280026, HostRegionOfRect, void(RegionHandle region, const Rect* rect));
// Result:= a without b; result may be a or b.
HOST_ROUTINE(0x280027, HostRegionCombine,
             void(RegionHandle a, RegionHandle b, RegionHandle result));
// Fills the region with the background colour.
HOST_ROUTINE(0x280028, HostRegionErase, void(RegionHandle region));
// From here on HostRectFrame collects outlines instead of drawing.
HOST_ROUTINE(0x280029, HostRegionRecordBegin, void());
// Region:= the recorded outlines; points inside an odd number of them, so two nested rectangles
// give the ring between.
HOST_ROUTINE(0x28002A, HostRegionRecordEnd, void(RegionHandle region));
// Frees a region; 0 allowed.
HOST_ROUTINE(0x28002B, HostRegionRelease, void(RegionHandle region));
// Moves the pen, horizontal first.
HOST_ROUTINE(0x28002C, HostPenMoveTo, void(i16 h, i16 v));
// Scaling copy with depth conversion, within mask (0 = none) and, for the current port's map, its
// clip. Callers set black on white first for true colours; errors go to HostDrawError.
HOST_ROUTINE(0x28002D, HostPixelsCopy,
             void(PixMapHandle source, PixMapHandle destination, const Rect* sourceRect,
                  const Rect* destinationRect, i16 mode, RegionHandle mask));
// Draws the picture into the current port, its frame scaled to rect, through the port's drawing
// procedures; status from HostDrawError.
HOST_ROUTINE(0x28002E, HostPictureDraw, void(PictureHandle picture, const Rect* rect));
// Records the drawing calls on the current port up to the end; 0 without memory. HostRectErase,
// HostRectFrame, HostPixelsCopy and HostImageDecompress are recorded instead of drawn.
HOST_ROUTINE(0x28002F, HostPictureRecordBegin, PictureHandle(const Rect* frame));
// Ends the recording; only now are the handle's bytes complete.
HOST_ROUTINE(0x280030, HostPictureRecordEnd, void());
// Frees a recorded picture; 0 allowed. Resource pictures go back with HostResourceRelease.
HOST_ROUTINE(0x280031, HostPictureRelease, void(PictureHandle picture));
