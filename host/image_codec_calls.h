#pragma once

#include "host/component_call.h"
#include "host/dialogs.h"
#include "host/image_records.h"

// FirstItem in the panel calls is the dialog's item count before the panel's items were appended:
// the panel's items are firstItem + 1 and up.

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
COMPONENT_CALL(4, CallImageCodecBandCompress,
               ComponentResult(Instance codec, FrameCompressRequest* request));

// ---- What the host asks of a decompressor ----

// The codec says in request->capabilities and request->wantedFormats how it wants to draw.
COMPONENT_CALL(512, CallImageCodecPreflight,
               ComponentResult(Instance codec, BandDecompressRequest* request));
COMPONENT_CALL(513, CallImageCodecInitialize,
               ComponentResult(Instance codec, DecompressorSetupInfo* info));
COMPONENT_CALL(514, CallImageCodecBeginBand,
               ComponentResult(Instance codec, BandDecompressRequest* request, BandDrawRecord* band,
                               u32 flags));
COMPONENT_CALL(515, CallImageCodecDrawBand, ComponentResult(Instance codec, BandDrawRecord* band));
COMPONENT_CALL(516, CallImageCodecEndBand,
               ComponentResult(Instance codec, BandDrawRecord* band, Status result, u32 flags));
// Around each frame: what the codec shares with the host stays in place between the two.
COMPONENT_CALL(517, CallImageCodecBeginFrame, ComponentResult(Instance codec));
COMPONENT_CALL(518, CallImageCodecEndFrame, ComponentResult(Instance codec));

// ---- Information, settings and the options panel ----

// Fills the 72 bytes: name as a length-prefixed string in the first 32, capability flags at 44
// (0x00100000 = can run several passes), depth flags at 48; -50 for null; any error = no codec
// information. Called with plain Component numbers.
COMPONENT_CALL(0, CallImageCodecGetInfo, ComponentResult(Instance codec, CodecTraits* info));
// Runs the compressor's own modal dialog on the caller's handle; 0 = take the handle as the new
// 'cdec' (some compressors answer 0 for Cancel too, the handle then being unchanged), anything else
// = keep the old one. dialogRect is in global coordinates and no compressor of the library reads
// it; filter may be 0. Called with plain Component numbers.
COMPONENT_CALL(11, CallImageCodecRequestSettings,
               ComponentResult(Instance codec, Handle settings, const Rect* dialogRect,
                               DialogFilterProc filter));
// Replaces the contents of the caller's handle by the codec's settings. Also called with a plain
// Component number (makers 'rops', 'ROPS'): 0 then means that it has its own dialog.
COMPONENT_CALL(12, CallImageCodecGetSettings, ComponentResult(Instance codec, Handle settings));
// Takes the 'cdec' bytes, an empty handle = defaults; the caller keeps the handle. On an error StdC
// closes the instance and compresses with the plain Component.
COMPONENT_CALL(13, CallImageCodecSetSettings, ComponentResult(Instance codec, Handle settings));
// Hands out the item list of the options panel, released by the caller; preset itemList to 0: an
// error or no list = no panel. Preset size to {-1, -1}: DVC_C answers 0x80008002 unless h is -1.
COMPONENT_CALL(46, CallImageCodecGetPanelItems,
               ComponentResult(Instance codec, Handle* itemList, Point* size));
// The codec fills its appended items from its current settings.
COMPONENT_CALL(47, CallImageCodecInstallPanel,
               ComponentResult(Instance codec, Dialog dialog, i16 firstItem));
// Offered each dialog event while a panel is appended; the event is finished when the result is 0
// and handled (preset 0) is non-zero.
COMPONENT_CALL(48, CallImageCodecPanelEvent,
               ComponentResult(Instance codec, Dialog dialog, i16 firstItem, Event* event,
                               i16* item, Bool8* handled));
// Every hit on an item beyond firstItem; item is the dialog's own item number.
COMPONENT_CALL(49, CallImageCodecPanelItemHit,
               ComponentResult(Instance codec, Dialog dialog, i16 firstItem, i16 item));
// The codec takes its items' values into its settings and lets go of its menus; the caller removes
// the items afterwards or installs the panel again at once.
COMPONENT_CALL(50, CallImageCodecRemovePanel,
               ComponentResult(Instance codec, Dialog dialog, i16 firstItem));
// Ok is preset to 1; 0 keeps the dialog open.
COMPONENT_CALL(51, CallImageCodecValidatePanel, ComponentResult(Instance codec, Bool8* ok));
// A codec without it is skipped.
COMPONENT_CALL(54, CallImageCodecGetBufferRequirements,
               ComponentResult(Instance decompressor, ImageDescHandle description, Fixed frameRate,
                               u32 dataRate, u32* preferredChunkSize, u32* alignment));
// The name.
COMPONENT_CALL(7, CallImageCodecSelector7, ComponentResult(Instance codec, ParamSlot value));
