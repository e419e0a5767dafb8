#pragma once

#include "host/movies.h"
#include "settings/stdc/instance.h"

// What the component answers, by the file that has it. Each takes the instance's record and the
// parameters that the caller passes (host/settings_calls.h).

namespace stdc {

// information.cpp
ComponentResult GetInformation(Settings* settings, FourCC type, void* value);
ComponentResult SetInformation(Settings* settings, FourCC type, const void* value);

// settings_atoms.cpp
ComponentResult SettingsToAtoms(Settings* settings, AtomContainer* container);
ComponentResult SettingsFromAtoms(Settings* settings, AtomContainer container);

// default_settings.cpp
ComponentResult DefaultsFromPicture(Settings* settings, PictureHandle picture, i16 motion);
ComponentResult DefaultsFromPictureFile(Settings* settings, i16 file, i16 motion);
ComponentResult DefaultsFromPixMap(Settings* settings, PixMapHandle map, i16 motion);

// settings_requests.cpp
ComponentResult RequestImageSettings(Settings* settings);
ComponentResult RequestSequenceSettings(Settings* settings);

// test_image.cpp
ComponentResult SetTestImagePicture(Settings* settings, PictureHandle picture, const Rect* rect,
                                    i16 flags);
ComponentResult SetTestImageFile(Settings* settings, i16 file, const Rect* rect, i16 flags);
ComponentResult SetTestImagePixMap(Settings* settings, PixMapHandle map, const Rect* rect,
                                   i16 flags);

// image_compression.cpp
ComponentResult CompressImage(Settings* settings, PixMapHandle source, const Rect* area,
                              ImageDescHandle* description, Handle* data);
ComponentResult CompressPicture(Settings* settings, PictureHandle source,
                                PictureHandle destination);
ComponentResult CompressPictureFile(Settings* settings, i16 source, i16 destination);

// sequence_compression.cpp
ComponentResult BeginSequence(Settings* settings, PixMapHandle source, const Rect* area,
                              ImageDescHandle* description);
ComponentResult CompressFrame(Settings* settings, PixMapHandle source, const Rect* area,
                              Handle* data, u32* size, i16* difference);
ComponentResult CompressFrameAsync(Settings* settings, PixMapHandle source, const Rect* area,
                                   Handle* data, u32* size, i16* difference,
                                   const CodecCompletionRecord* completion);
ComponentResult RunPendingCompletion(Settings* settings);
ComponentResult EndSequence(Settings* settings);

// session_options.cpp
ComponentResult GetSessionOptions(Settings* settings, CompressionOptions* options);

// offscreen.cpp
ComponentResult NewOffscreen(Settings* settings, Offscreen* world, const Rect* rect, u32 flags);

// summary.cpp
ComponentResult GetSummary(Settings* settings, Handle* text);

// dialog_support.cpp
ComponentResult PositionRectangle(Settings* settings, Rect* rect, Point* where);
ComponentResult PositionDialog(Settings* settings, i16 dialogId, Point* where);
ComponentResult BestScreenRectangle(Settings* settings, Rect* rect);
ComponentResult AddClientCompressor(Settings* settings, Component codec, FourCC codecType,
                                    PString name, PString alternativeName, u32 depthFlags,
                                    u32 capabilityFlags);

// panel_client.cpp
ComponentResult GetPanelItems(Settings* settings, Handle* items);
ComponentResult GetPanelItemsOfKind(Settings* settings, Handle* items, const Point* kind);
ComponentResult PanelSettingsToUserData(Settings* settings, Instance client, UserData* userData,
                                        u32 unused);
ComponentResult PanelSettingsFromUserData(Settings* settings, Instance client, UserData userData);

}  // namespace stdc
