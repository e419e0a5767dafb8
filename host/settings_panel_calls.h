#pragma once

#include "host/component_call.h"
#include "host/dialogs.h"
#include "host/movies.h"

// A client is any component that shows StdC's items in its own dialog; the owner is the component
// behind it. Selectors 1001 to 1012 for the client, 1101 and 1102 for the owner: apart from each
// other and from every table of the library, so that one component can be both, and an exporter
// too.

// 148 bytes on every build; hidden 0 = offer it; both names length-prefixed.
struct PanelOwnerCompressor {
  u32 hidden;
  FourCC codecType;
  u8 name[64], alternativeName[64];
  u32 depthFlags, capabilityFlags, unused;
};

// ---- What the client asks of StdC ----

// The item list of the panel, a new handle of the client.
COMPONENT_CALL(512, CallSettingsPanelGetItems, ComponentResult(Instance settings, Handle* items));
// The settings as user data of the client, and back. The last value is not used.
COMPONENT_CALL(521, CallSettingsPanelToUserData,
               ComponentResult(Instance settings, Instance client, UserData* userData, u32 unused));
COMPONENT_CALL(522, CallSettingsPanelFromUserData,
               ComponentResult(Instance settings, Instance client, UserData userData));
// The same item list for a kind whose h is -1 or -2; other kinds are refused.
COMPONENT_CALL(525, CallSettingsPanelGetItemsOfKind,
               ComponentResult(Instance settings, Handle* items, const Point* kind));

// ---- What StdC asks of the client and its owner ----

// The component that owns the client.
COMPONENT_CALL(1001, CallPanelClientGetOwner, ComponentResult(Instance client, Instance* owner));
// New handle of FourCC codec types that limits the compressor list, released by StdC; handle 0 = no
// limit; an error ends the list build.
COMPONENT_CALL(1002, CallPanelClientGetCompressorTypeList,
               ComponentResult(Instance client, Handle* types));
// Current codec type.
COMPONENT_CALL(1003, CallPanelClientGetCompressorType,
               ComponentResult(Instance client, FourCC* codecType));
// Sent at every compressor choice and before CallPanelClientSetCompressor; result ignored.
COMPONENT_CALL(1004, CallPanelClientSetCompressorType,
               ComponentResult(Instance client, FourCC codecType));
// Current compressor values.
COMPONENT_CALL(1005, CallPanelClientGetCompressor,
               ComponentResult(Instance client, i16* depth, Component* codec, u32* spatialQuality,
                               u32* temporalQuality, u32* keyFrameRate));
// Echo of every 'sptl' or 'tprl' change and of every quality or depth move; result ignored.
COMPONENT_CALL(1006, CallPanelClientSetCompressor,
               ComponentResult(Instance client, i16 depth, Component codec, u32 spatialQuality,
                               u32 temporalQuality, u32 keyFrameRate));
// Frames per second.
COMPONENT_CALL(1007, CallPanelClientGetFrameRate,
               ComponentResult(Instance client, Fixed* frameRate));
// Last of the three echo calls; result ignored.
COMPONENT_CALL(1008, CallPanelClientSetFrameRate,
               ComponentResult(Instance client, Fixed frameRate));
// Bytes per second.
COMPONENT_CALL(1009, CallPanelClientGetDataRate, ComponentResult(Instance client, u32* dataRate));
// Bytes per second, exactly one call per 'drat' change; result ignored.
COMPONENT_CALL(1010, CallPanelClientSetDataRate, ComponentResult(Instance client, u32 dataRate));
// The compressor's settings as a new handle that StdC releases; 0 = none.
COMPONENT_CALL(1011, CallPanelClientGetCodecData,
               ComponentResult(Instance client, Handle* settings));
// The client copies the bytes, StdC keeps and releases the handle.
COMPONENT_CALL(1012, CallPanelClientSetCodecData,
               ComponentResult(Instance client, Handle settings));
// Fills the caller's empty handle with PanelOwnerCompressor records (count = size / 148); an error
// = none.
COMPONENT_CALL(1101, CallPanelOwnerGetCompressorList, ComponentResult(Instance owner, Handle list));
// Told after HostCodecChooseSettings returned non-zero in panel mode, with that call's values; may
// correct the qualities; result ignored.
COMPONENT_CALL(1102, CallPanelOwnerUpdateDepth,
               ComponentResult(Instance owner, FourCC codecType, i16 depth, const Rect* previewRect,
                               u32* spatialQuality, u32* temporalQuality, u16* resultWord));
