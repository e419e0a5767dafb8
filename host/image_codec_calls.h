#pragma once

#include "host/component_call.h"
#include "host/dialogs.h"
#include "host/image_records.h"

// ---- What the host asks of a compressor ----

// Lets the codec correct the two qualities; time = how long a frame takes, 0 = not said. Each
// pointer may be 0.
COMPONENT_CALL(1, CallImageCodecCompressionTime,
               ComponentResult(Instance codec, PixMapHandle source, const Rect* rect, i16 depth,
                               u32* spatialQuality, u32* temporalQuality, u32* time));
// Upper bound of a compressed frame.
COMPONENT_CALL(2, CallImageCodecMaxCompressionSize,
               ComponentResult(Instance codec, PixMapHandle source, const Rect* rect, i16 depth,
                               u32 quality, u32* size));
// The codec says in request->capabilities how it wants its source.
COMPONENT_CALL(3, CallImageCodecPreCompress,
               ComponentResult(Instance codec, FrameCompressRequest* request));
// Compresses a band, or the whole frame.
COMPONENT_CALL(4, CallImageCodecBandCompress,
               ComponentResult(Instance codec, FrameCompressRequest* request));

// ---- What the host asks of a decompressor ----

// The codec says in request->capabilities and request->wantedFormats how it wants to draw.
COMPONENT_CALL(512, CallImageCodecPreflight,
               ComponentResult(Instance codec, BandDecompressRequest* request));
// The codec says how large its record of a frame is.
COMPONENT_CALL(513, CallImageCodecInitialize,
               ComponentResult(Instance codec, DecompressorSetupInfo* info));
// Prepares a band.
COMPONENT_CALL(514, CallImageCodecBeginBand,
               ComponentResult(Instance codec, BandDecompressRequest* request, BandDrawRecord* band,
                               u32 flags));
// Draws the band.
COMPONENT_CALL(515, CallImageCodecDrawBand, ComponentResult(Instance codec, BandDrawRecord* band));
// Ends the band, with the status of its drawing.
COMPONENT_CALL(516, CallImageCodecEndBand,
               ComponentResult(Instance codec, BandDrawRecord* band, Status result, u32 flags));
// Around each frame: what the codec shares with the host stays in place between the two.
COMPONENT_CALL(517, CallImageCodecBeginFrame, ComponentResult(Instance codec));
COMPONENT_CALL(518, CallImageCodecEndFrame, ComponentResult(Instance codec));

// Whether the codec treats frames of that description like those of its own.
COMPONENT_CALL(16, CallImageCodecIsDescriptionEquivalent,
               ComponentResult(Instance codec, ImageDescHandle description, Bool8* equivalent));
// The gamma of the codec's pictures.
COMPONENT_CALL(41, CallImageCodecGetSourceGamma, ComponentResult(Instance codec, Fixed* gamma));
// From the next new destination on, the codec corrects its pictures from one gamma to the other.
COMPONENT_CALL(40, CallImageCodecSetGamma,
               ComponentResult(Instance codec, Fixed source, Fixed destination, u32* accepted));

// ---- Information, settings and the options panel ----

// The panel's items are appended to a dialog of the caller's; firstItem is the number of items
// before them.

// Fills the record; an error = the codec has none.
COMPONENT_CALL(0, CallImageCodecGetInfo, ComponentResult(Instance codec, CodecTraits* info));
// Runs the compressor's own settings dialog on the caller's handle; 0 = take it as the new
// settings. Filter may be 0.
COMPONENT_CALL(11, CallImageCodecRequestSettings,
               ComponentResult(Instance codec, Handle settings, const Rect* dialogRect,
                               DialogFilterProc filter));
// Replaces the contents of the caller's handle by the codec's settings.
COMPONENT_CALL(12, CallImageCodecGetSettings, ComponentResult(Instance codec, Handle settings));
// Takes settings from a handle, which stays the caller's. With an empty one some codecs go back to
// their defaults, and others keep what they have.
COMPONENT_CALL(13, CallImageCodecSetSettings, ComponentResult(Instance codec, Handle settings));
// The item list of the options panel, released by the caller; an error or 0 = no panel. Preset
// itemList to 0 and size to {-1, -1}.
COMPONENT_CALL(46, CallImageCodecGetPanelItems,
               ComponentResult(Instance codec, Handle* itemList, Point* size));
// Fills the items from the current settings.
COMPONENT_CALL(47, CallImageCodecInstallPanel,
               ComponentResult(Instance codec, Dialog dialog, i16 firstItem));
// Offers an event of the dialog; it is done with when the answer is 0 and handled, which is preset
// to 0, is not.
COMPONENT_CALL(48, CallImageCodecPanelEvent,
               ComponentResult(Instance codec, Dialog dialog, i16 firstItem, Event* event,
                               i16* item, Bool8* handled));
// Tells of a hit on one of the panel's items, by its number in the dialog.
COMPONENT_CALL(49, CallImageCodecPanelItemHit,
               ComponentResult(Instance codec, Dialog dialog, i16 firstItem, i16 item));
// Takes the values of the items into the settings. The caller then removes the items.
COMPONENT_CALL(50, CallImageCodecRemovePanel,
               ComponentResult(Instance codec, Dialog dialog, i16 firstItem));
// Ok is preset to 1; 0 keeps the dialog open.
COMPONENT_CALL(51, CallImageCodecValidatePanel, ComponentResult(Instance codec, Bool8* ok));
// How the frames of a description should lie in a file.
COMPONENT_CALL(54, CallImageCodecGetBufferRequirements,
               ComponentResult(Instance decompressor, ImageDescHandle description, Fixed frameRate,
                               u32 dataRate, u32* preferredChunkSize, u32* alignment));
// Hands a decompressor's selector 7 on to the base image codec.
COMPONENT_CALL(7, CallImageCodecSelector7, ComponentResult(Instance codec, ParamSlot value));
