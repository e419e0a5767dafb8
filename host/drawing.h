#pragma once

#include "host/image_records.h"
#include "host/routine.h"

// Everything that can be drawn into. Offscreens, windows and dialogs are accepted where a Port is
// taken.
struct PortRecord {};
struct OffscreenRecord : PortRecord {};
using Port = PortRecord*;
using Offscreen = OffscreenRecord*;
using RegionHandle = struct RegionRecord*;

// A screen, with its rectangle and pixels.
struct DeviceRecord {
  Rect bounds;
  PixMapHandle pixels;
};
using Device = DeviceRecord*;

struct RGBColour {
  u16 red, green, blue;
};

// What a port calls for each image while a picture is drawn into it. The bits may be a 1-bit map;
// refCon is the caller's own.
using ImageSource = struct ImageSourceRecord*;
using DrawBitsProc = void (*)(const PixMap* bits, const Rect* source, const Rect* destination,
                              i16 mode, RegionHandle mask);
using DrawCompressedProc = void (*)(ImageSource source);
struct DrawProcs {
  DrawBitsProc bits;
  DrawCompressedProc compressed;
  void* refCon;
};

// All that a caller may change of a port and restore afterwards.
struct DrawState {
  Port port;
  Device device;
  RGBColour fore, back;
  Point pen;
  i16 textFont, textFace, textMode, textSize;
  RegionHandle clip;
  DrawProcs* procs;
};

// Transfer modes: 0 copy, 64 dithered copy. The pen is always one solid pixel.

// The current port, which may be an offscreen.
HOST_ROUTINE(0x280001, HostPortGetCurrent, Port());
// Makes a port current and leaves the device as it is.
HOST_ROUTINE(0x280002, HostPortSetCurrent, void(Port port));
// The port's rectangle in its own coordinates (a window's starts at 0, 0).
HOST_ROUTINE(0x280003, HostPortGetBounds, void(Port port, Rect* bounds));
// The port's visible region in its own coordinates, which stays the port's.
HOST_ROUTINE(0x280004, HostPortGetVisible, RegionHandle(Port port));
// Turns global coordinates into those of the current port.
HOST_ROUTINE(0x280005, HostPointToLocal, void(Point* point));
// Turns coordinates of the current port into global ones.
HOST_ROUTINE(0x280006, HostPointToGlobal, void(Point* point));
// Current graphics device.
HOST_ROUTINE(0x280007, HostDeviceGetCurrent, Device());
// Device of the main screen; never 0.
HOST_ROUTINE(0x280008, HostDeviceGetMain, Device());
// Makes a device current; 0 = the main one.
HOST_ROUTINE(0x280009, HostDeviceSetCurrent, void(Device device));
// The rectangle of the main screen; -50 for a null pointer.
HOST_ROUTINE(0x28000A, HostScreenBestRect, Status(u32 reserved, Rect* bounds));
// Saves the state of the current port and device.
HOST_ROUTINE(0x28000B, HostDrawStateSave, void(DrawState* state));
// Makes the saved port and device current again, with the saved state. Call it once for each save:
// it also frees what the record holds.
HOST_ROUTINE(0x28000C, HostDrawStateRestore, void(DrawState* state));
// Makes a port without pixels current, with the standard drawing procedures. What is drawn there
// only reaches the drawing procedures that the caller sets.
HOST_ROUTINE_GIVEN(0x28000D, HostPortSetPixelless, "HostDrawPrepare", void());
// Fills the record with the standard procedures.
HOST_ROUTINE(0x28000E, HostDrawProcsSetStandard, void(DrawProcs* procs));
// The current port's drawing procedures, 0 = standard.
HOST_ROUTINE(0x28000F, HostPortGetDrawProcs, DrawProcs*());
// From now on the current port uses this record itself; 0 = standard.
HOST_ROUTINE(0x280010, HostPortSetDrawProcs, void(DrawProcs* procs));
// Status of the last picture drawing, read right after it.
HOST_ROUTINE(0x280011, HostDrawError, Status());
// Sets that status. -1 from inside a DrawCompressedProc keeps that one image from being drawn; the
// rest of the picture follows, and the next picture begins with 0.
HOST_ROUTINE(0x280012, HostDrawSetError, void(Status error));
// Clips the current port to the rectangle; an empty one lets nothing be drawn.
HOST_ROUTINE(0x280013, HostClipToRect, void(const Rect* rect));
// Clips the current port to a copy of the region.
HOST_ROUTINE(0x280014, HostClipToRegion, void(RegionHandle region));
// Sets the foreground colour of the current port.
HOST_ROUTINE(0x280017, HostColourSetFore, void(const RGBColour* colour));
// Sets its background colour.
HOST_ROUTINE(0x280018, HostColourSetBack, void(const RGBColour* colour));
// A new copy of the standard table of a depth (1, 2, 4, 8; 33 to 40 = gray), released by the
// caller; 0 without memory. Its first entry is white, the last one black.
HOST_ROUTINE(0x280019, HostColourTableGetStandard, ColourTable(i16 depth));
// Frees a colour table; 0 does nothing.
HOST_ROUTINE(0x28001A, HostColourTableRelease, void(ColourTable table));
// A seed not given out before, from 1024 up.
HOST_ROUTINE(0x28001B, HostColourTableNewSeed, u32());
// Moves a rectangle; the horizontal way comes first.
HOST_ROUTINE(0x28001D, HostRectOffset, void(Rect* rect, i16 dh, i16 dv));
// Whether the rectangle holds no pixel.
HOST_ROUTINE(0x28001F, HostRectIsEmpty, Bool8(const Rect* rect));
// Maps a rectangle as from maps onto to, with its edges rounded to nearest. An empty from only
// moves it.
HOST_ROUTINE(0x280020, HostRectMap, void(Rect* rect, const Rect* from, const Rect* to));
// Fills a rectangle with the background colour of the current port, within its clip.
HOST_ROUTINE(0x280021, HostRectErase, void(const Rect* rect));
// Draws a frame of one pixel inside the rectangle. While a region is recorded, adds the outline to
// it instead.
HOST_ROUTINE(0x280022, HostRectFrame, void(const Rect* rect));
// Draws a frame in the extended appearance, dimmed when not active.
HOST_ROUTINE(0x280023, HostDrawPaneFrame, void(const Rect* rect, Bool8 active));
// Whether any pixel of the rectangle lies in the region.
HOST_ROUTINE(0x280024, HostRectInRegion, Bool8(const Rect* rect, RegionHandle region));
// A new empty region; 0 without memory.
HOST_ROUTINE(0x280025, HostRegionNew, RegionHandle());
// Makes the region a rectangle.
HOST_ROUTINE(0x280026, HostRegionOfRect, void(RegionHandle region, const Rect* rect));
// Makes the result what lies in a but not in b; it may be one of them.
HOST_ROUTINE_GIVEN(0x280027, HostRegionSubtract, "HostRegionCombine",
                   void(RegionHandle a, RegionHandle b, RegionHandle result));
// Fills the region with the background colour.
HOST_ROUTINE(0x280028, HostRegionErase, void(RegionHandle region));
// From now on HostRectFrame collects outlines for a region instead of drawing.
HOST_ROUTINE(0x280029, HostRegionRecordBegin, void());
// Makes the region what lies inside an odd number of the outlines: two nested rectangles give the
// ring between them.
HOST_ROUTINE(0x28002A, HostRegionRecordEnd, void(RegionHandle region));
// Frees a region; 0 does nothing.
HOST_ROUTINE(0x28002B, HostRegionRelease, void(RegionHandle region));
// Moves the pen; the horizontal position comes first.
HOST_ROUTINE(0x28002C, HostPenMoveTo, void(i16 h, i16 v));
// Copies pixels between maps, scaled and converted, within the mask (0 = none) and, into the
// current port's own map, its clip. The colours stay true while the port's foreground is black and
// its background white. The status is HostDrawError's.
HOST_ROUTINE(0x28002D, HostPixelsCopy,
             void(PixMapHandle source, PixMapHandle destination, const Rect* sourceRect,
                  const Rect* destinationRect, i16 mode, RegionHandle mask));
// Draws a picture into the current port, scaled from its frame to the rectangle, through the port's
// drawing procedures. The status is HostDrawError's.
HOST_ROUTINE(0x28002E, HostPictureDraw, void(PictureHandle picture, const Rect* rect));
// Begins a picture; 0 without memory. Until HostPictureRecordEnd, HostRectErase, HostRectFrame,
// HostPixelsCopy and HostImageDecompress are recorded instead of drawn.
HOST_ROUTINE(0x28002F, HostPictureRecordBegin, PictureHandle(const Rect* frame));
// Ends the recording and fills the picture's handle.
HOST_ROUTINE(0x280030, HostPictureRecordEnd, void());
// Frees a recorded picture; 0 does nothing. Pictures from a resource file go back with
// HostResourceRelease.
HOST_ROUTINE(0x280031, HostPictureRelease, void(PictureHandle picture));
