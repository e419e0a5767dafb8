#pragma once

#include "host/component_call.h"
#include "host/dialogs.h"
#include "host/movies.h"

// A client is any component that shows StdC's items in its own dialog; the owner is the component
// behind it. One component can be both.

struct PanelOwnerCompressor {  // 148 bytes on every build; both names length-prefixed
  u32 hidden;
  FourCC codecType;
  u8 name[64], alternativeName[64];
  u32 depthFlags, capabilityFlags, unused;
};

// ---- What the client asks of StdC ----

// The item list of the panel, a new handle of the client.
COMPONENT_CALL(512, CallSettingsPanelGetItems, ComponentResult(Instance settings, Handle* items));
// Brings those items to life, which the client has appended behind its firstItem own ones.
COMPONENT_CALL(515, CallSettingsPanelInstall,
               ComponentResult(Instance settings, Instance client, Dialog dialog, i16 firstItem));
// Offers an event of the dialog. When it is handled, item is the one hit, or 0.
COMPONENT_CALL(516, CallSettingsPanelEvent,
               ComponentResult(Instance settings, Instance client, Dialog dialog, i16 firstItem,
                               Event* event, i16* item, Bool8* handled));
// Tells of a hit; 1 = the panel has dealt with it.
COMPONENT_CALL(517, CallSettingsPanelItemHit,
               ComponentResult(Instance settings, Instance client, Dialog dialog, i16 firstItem,
                               i16 item));
// Hands the settings to the client. The items stay in its dialog, which must not go before this.
COMPONENT_CALL(518, CallSettingsPanelRemove,
               ComponentResult(Instance settings, Instance client, Dialog dialog, i16 firstItem));
// Whether the fields hold what can be stored; if not, it beeps and selects the first that does not.
COMPONENT_CALL(523, CallSettingsPanelValidate, ComponentResult(Instance settings, Bool8* valid));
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
// A new handle of the codec types that the list of compressors is limited to, released by StdC; 0 =
// no limit. An error ends the making of the list.
COMPONENT_CALL(1002, CallPanelClientGetCompressorTypeList,
               ComponentResult(Instance client, Handle* types));
// Current codec type.
COMPONENT_CALL(1003, CallPanelClientGetCompressorType,
               ComponentResult(Instance client, FourCC* codecType));
// Tells of every choice of a compressor, before CallPanelClientSetCompressor.
COMPONENT_CALL(1004, CallPanelClientSetCompressorType,
               ComponentResult(Instance client, FourCC codecType));
// Current compressor values.
COMPONENT_CALL(1005, CallPanelClientGetCompressor,
               ComponentResult(Instance client, i16* depth, Component* codec, u32* spatialQuality,
                               u32* temporalQuality, u32* keyFrameRate));
// Tells of every change of depth, qualities and key-frame rate.
COMPONENT_CALL(1006, CallPanelClientSetCompressor,
               ComponentResult(Instance client, i16 depth, Component codec, u32 spatialQuality,
                               u32 temporalQuality, u32 keyFrameRate));
// Frames a second.
COMPONENT_CALL(1007, CallPanelClientGetFrameRate,
               ComponentResult(Instance client, Fixed* frameRate));
// Tells of every change of the frame rate.
COMPONENT_CALL(1008, CallPanelClientSetFrameRate,
               ComponentResult(Instance client, Fixed frameRate));
// Bytes a second.
COMPONENT_CALL(1009, CallPanelClientGetDataRate, ComponentResult(Instance client, u32* dataRate));
// Tells of every change of the data rate.
COMPONENT_CALL(1010, CallPanelClientSetDataRate, ComponentResult(Instance client, u32 dataRate));
// The compressor's settings as a new handle that StdC releases; 0 = none.
COMPONENT_CALL(1011, CallPanelClientGetCodecData,
               ComponentResult(Instance client, Handle* settings));
// Tells of new settings of the compressor; the client copies them.
COMPONENT_CALL(1012, CallPanelClientSetCodecData,
               ComponentResult(Instance client, Handle settings));
// Fills the caller's empty handle with PanelOwnerCompressor records; an error = none.
COMPONENT_CALL(1101, CallPanelOwnerGetCompressorList, ComponentResult(Instance owner, Handle list));
// Lets the owner correct the qualities, where HostCodecChooseSettings did not.
COMPONENT_CALL(1102, CallPanelOwnerUpdateDepth,
               ComponentResult(Instance owner, FourCC codecType, i16 depth, const Rect* previewRect,
                               u32* spatialQuality, u32* temporalQuality, u16* resultWord));
