/*
 * Declares the functions that answer the component's clients. Each gets the instance's Settings
 * first, passes results back through pointers and answers a ComponentResult, with 0 for success.
 * The calls meet in that record: what SetInformation puts in the settings chain is what
 * CompressImage, CompressPicture and CompressPictureFile later compress with. When settings are
 * missing, these three ask the user through RequestImageSettings and drop the chain again
 * afterwards.
 */
#pragma once

#include "host/movies.h"
#include "settings/stdc/instance.h"

// What the component answers, by the file that has it. Each takes the instance's record and the
// parameters that the caller passes (host/settings_calls.h).

namespace stdc {

// PositionDialog answers this when no 'DLOG' resource has the id, or when the one found is too
// short to hold a Rect.
constexpr Status kNoDialog = -1;

// information.cpp
ComponentResult GetInformation(Settings* settings, FourCC type, void* value);
// Refuses 'sequ', which can only be read. For a chain record, value must point to as many bytes as
// the record type has, since that many are copied without a length from the caller.
ComponentResult SetInformation(Settings* settings, FourCC type, const void* value);

// settings_atoms.cpp
ComponentResult SettingsToAtoms(Settings* settings, AtomContainer* container);
ComponentResult SettingsFromAtoms(Settings* settings, AtomContainer container);

// default_settings.cpp
ComponentResult DefaultsFromPicture(Settings* settings, PictureHandle picture, i16 motion);
// Takes the number of an open file. From a file that CompressPictureFile wrote with codec type
// 'test', depth 32 and quality 512, it brings back that same 'sptl'.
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
// Answers 1 when settings were missing and the user cancelled. The destination must be a handle
// that exists already, though it may be empty; CompressImage, by contrast, makes its own handles.
ComponentResult CompressPicture(Settings* settings, PictureHandle source,
                                PictureHandle destination);
// Takes two open files, the source to read and the destination to write, and answers 1 on
// cancelling as CompressPicture does.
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
// Reads the bounds from the start of the 'DLOG' resource into a copy, so only the point changes
// and not the resource. The library's own resource files are opened only when the dialog isn't
// found without them.
ComponentResult PositionDialog(Settings* settings, i16 dialogId, Point* where);
// Makes the same host call with which PositionRectangle finds the screen for (-2, -2), and answers
// the host's result.
ComponentResult BestScreenRectangle(Settings* settings, Rect* rect);
// Does not look for duplicates: adding the same codec type twice makes two entries. Without a
// usable name nothing is added and kBadParameter is the answer.
ComponentResult AddClientCompressor(Settings* settings, Component codec, FourCC codecType,
                                    PString name, PString alternativeName, u32 depthFlags,
                                    u32 capabilityFlags);

// dialog/modal_run.cpp
ComponentResult RunSettingsDialog(Settings* settings, StdCParamRecord* record, Point where,
                                  StdCClientFilterProc filter, StdCHookProc hook, void* refCon,
                                  PString buttonName);

// dialog/panel.cpp
ComponentResult InstallPanel(Settings* settings, Instance client, Dialog dialog, i16 firstItem);
ComponentResult PanelEvent(Settings* settings, Instance client, Dialog dialog, i16 firstItem,
                           Event* event, i16* item, Bool8* handled);
ComponentResult PanelItemHit(Settings* settings, Instance client, Dialog dialog, i16 firstItem,
                             i16 item);
ComponentResult RemovePanel(Settings* settings, Instance client, Dialog dialog, i16 firstItem);
ComponentResult ValidatePanel(Settings* settings, Bool8* valid);

// size_dialog/size_dialog.cpp
ComponentResult RunSizeDialog(Settings* settings, SizeSettingsRecord* record, PictureHandle source);

// panel_client.cpp
ComponentResult GetPanelItems(Settings* settings, Handle* items);
ComponentResult GetPanelItemsOfKind(Settings* settings, Handle* items, const Point* kind);
ComponentResult PanelSettingsToUserData(Settings* settings, Instance client, UserData* userData,
                                        u32 unused);
ComponentResult PanelSettingsFromUserData(Settings* settings, Instance client, UserData userData);

}  // namespace stdc
