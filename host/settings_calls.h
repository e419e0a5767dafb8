#pragma once

#include "host/audio_converters.h"
#include "host/component_call.h"
#include "host/dialogs.h"
#include "host/offscreens.h"
#include "host/sessions.h"

// Callee: an instance of kind 'scdi'; numbers from its own table. Which component serves what: StdC
// ('imag') 1 to 8 and 10 to 31; StdVideo ('vide') 4, 14, 18 to 20, 26 to 28, 31 and 32 itself, 10,
// 21, 22, 24 and 25 through its StdC, while 5 and 6 always answer -4 and the others are refused;
// StdSound1 ('soun') 10, 21, 22, 26 to 28; StdAudio ('audi') 10, 26 to 28, 32, 130 (its values go
// by properties, not by 21 and 22). The rest answers 0x80008002.

#pragma pack(push, 2)
struct StdCParamRecord {
  u32 flags;
  FourCC codecType;
  Component codec;
  u32 spatialQuality, temporalQuality;
  i16 depth;
  Fixed frameRate;
  u32 keyFrameRate, frameReordering, option;
};  // 38 bytes on every build; the last two are read as their first byte
#pragma pack(pop)
using StdCClientFilterProc = Bool8 (*)(Dialog dialog, Event* event, i16* item,
                                       void* refCon);  // non-zero = handled
using StdCHookProc =
    i16 (*)(Dialog dialog, i16 item, void* target,
            void* refCon);  // target is the StdCParamRecord*, or (run without a record) the StdC
                            // Instance number cast to a pointer; the result replaces the item, -1 =
                            // reload the settings

// Modal dialog on the record, or on the instance's own settings when record is 0; where (-1, -1) =
// remembered place; 0 OK, 1 cancelled, -1 no dialog. StdC sends it to its own instance (a StdVideo
// target refuses selector 1).
COMPONENT_CALL(1, CallStdCompressionRunDialog,
               ComponentResult(Instance settings, StdCParamRecord* record, Point where,
                               StdCClientFilterProc filter, StdCHookProc hook, void* refCon,
                               PString customName));
// Moves the rectangle, or that of a 'DLOG' resource, to where; (-1, -1) centres it on the main
// screen and (-2, -2) on the best one, and the top left comes back in where.
COMPONENT_CALL(2, CallStdCompressionPositionRect,
               ComponentResult(Instance settings, Rect* rect, Point* where));
COMPONENT_CALL(3, CallStdCompressionPositionDialog,
               ComponentResult(Instance settings, i16 dialogId, Point* where));
// Picture for the dialog's preview, not copied, released by the caller after the dialog; rect 0 =
// whole frame, an empty rect or picture 0 removes the test image (result 0); -1 for an empty
// picture or frame; flags as passed (7, 2).
COMPONENT_CALL(4, CallStdCompressionSetTestImagePicture,
               ComponentResult(Instance settings, PictureHandle picture, const Rect* rect,
                               i16 flags));
// The same from an open picture file.
COMPONENT_CALL(5, CallStdCompressionSetTestImageFile,
               ComponentResult(Instance settings, i16 file, const Rect* rect, i16 flags));
// The same from a pixel map; (0, 0, 0) clears the test image.
COMPONENT_CALL(6, CallStdCompressionSetTestImagePixMap,
               ComponentResult(Instance settings, PixMapHandle pixMap, const Rect* rect,
                               i16 flags));
// The rectangle of the best screen.
COMPONENT_CALL(7, CallStdCompressionBestScreenRect, ComponentResult(Instance settings, Rect* rect));
// Adds a client's entry to the compressor list, the first non-empty name counts; codecType 0 clears
// an existing client list; -50 without a usable name, -108.
COMPONENT_CALL(8, CallStdCompressionAddListEntry,
               ComponentResult(Instance settings, Component codec, FourCC codecType, PString name,
                               PString alternativeName, u32 depthFlags, u32 capabilityFlags));
// Runs the settings dialog of image, sound or audio settings; only 0 means accepted. Cancel is 1
// from StdC and StdVideo, -128 from StdSound1 and StdAudio.
COMPONENT_CALL(10, CallStdCompressionRequestImageSettings, ComponentResult(Instance settings));
// Compresses one image; area 0 = the whole map. Description and data are new handles of the caller.
// An instance without settings asks for some, for this one call: 1 = the user cancelled. So with
// pictures and with open picture files, of which the destination is written anew.
COMPONENT_CALL(11, CallStdCompressionCompressImage,
               ComponentResult(Instance settings, PixMapHandle source, const Rect* area,
                               ImageDescHandle* description, Handle* data));
COMPONENT_CALL(12, CallStdCompressionCompressPicture,
               ComponentResult(Instance settings, PictureHandle source, PictureHandle destination));
COMPONENT_CALL(13, CallStdCompressionCompressPictureFile,
               ComponentResult(Instance settings, i16 source, i16 destination));
// Runs the sequence settings dialog; 0 accepted, 1 cancelled, StdC also errors (StdVideo answers 0
// for those too).
COMPONENT_CALL(14, CallStdCompressionRequestSequenceSettings, ComponentResult(Instance settings));
// Area 0 = the whole map. The description (pointer may be 0) belongs to the settings instance until
// its sequence ends: copy it to keep it.
COMPONENT_CALL(15, CallStdCompressionSequenceBegin,
               ComponentResult(Instance settings, PixMapHandle source, const Rect* area,
                               ImageDescHandle* description));
// Size 0 = frame dropped; the data handle belongs to the settings instance and is good until the
// next frame; notKey bit 1 = difference frame.
COMPONENT_CALL(16, CallStdCompressionSequenceFrame,
               ComponentResult(Instance settings, PixMapHandle source, const Rect* area,
                               Handle* data, u32* size, i16* notKey));
// Ends a running sequence and frees its image description and data handle; 0, also when none runs.
COMPONENT_CALL(17, CallStdCompressionSequenceEnd, ComponentResult(Instance settings));
// Derives and stores default settings; picture 0 allowed, motion 1 = sequence; StdVideo adds the
// H.264 defaults. Sent to self when 'sptl' or 'tprl' answers -8971; StdSound1 answers 0x80008002.
COMPONENT_CALL(18, CallStdCompressionDefaultsFromPicture,
               ComponentResult(Instance settings, PictureHandle picture, i16 motion));
// The same from an open picture file.
COMPONENT_CALL(19, CallStdCompressionDefaultsFromPictureFile,
               ComponentResult(Instance settings, i16 file, i16 motion));
// The same from a pixel map, 0 allowed.
COMPONENT_CALL(20, CallStdCompressionDefaultsFromPixMap,
               ComponentResult(Instance settings, PixMapHandle pixMap, i16 motion));
// Copies the setting out in its fixed size; for handle types ('ssta', 'cdec', 'ctyl', 'avai',
// 'clut') value points to a Handle that receives a new one owned by the caller; -8971 = absent or
// not served. Value 0 only asks whether a chain record exists (StdC); StdSound1 answers -50 to it.
// Records with pointers in them ('prog', 'xprc', 'shee') hold native pointers, so use their structs
// and sizeof.
COMPONENT_CALL(21, CallStdCompressionGetInfo,
               ComponentResult(Instance settings, FourCC type, void* value));
// Stores the setting from value; for handle types value points to the Handle, which is copied and
// stays the caller's; value 0 or a null handle removes 'cdec'; for 'prog' value may also be the
// number -1 itself; -8971 = type not served, -50 = read-only.
COMPONENT_CALL(22, CallStdCompressionSetInfo,
               ComponentResult(Instance settings, FourCC type, const void* value));
// New offscreen in the settings' depth, released by the caller; rect 0 = the test image's frame
// (-50 without one); flags go to the host's offscreen routine (0, then 4 as a second try).
COMPONENT_CALL(23, CallStdCompressionNewOffscreen,
               ComponentResult(Instance settings, Offscreen* world, const Rect* rect, u32 flags));
// Bit value 1 = drop frames equal to the one before.
COMPONENT_CALL(24, CallStdCompressionSetCompressFlags,
               ComponentResult(Instance settings, u32 flags));
// New handle of plain characters, lines ended by 13, no terminating zero, released by the caller.
// StdSound1 answers 0 with handle 0 on failure: test the handle.
COMPONENT_CALL(26, CallStdCompressionGetSettingsDescription,
               ComponentResult(Instance settings, Handle* text));
// New container with the component's root group ('vide', 'isiz', 'soun'), owned by the caller;
// preset it to 0.
COMPONENT_CALL(27, CallStdCompressionGetSettingsAtoms,
               ComponentResult(Instance settings, AtomContainer* container));
// Finds its own group in the container and ignores the rest (group absent: 0, nothing changes); the
// container stays the caller's.
COMPONENT_CALL(28, CallStdCompressionSetSettingsAtoms,
               ComponentResult(Instance settings, AtomContainer container));
// As CallStdCompressionSequenceFrame, but without waiting: the procedure gets the frame's status
// and both bits. 0 is the status of the start; after an error the procedure is not called.
COMPONENT_CALL(29, CallStdCompressionSequenceFrameAsync,
               ComponentResult(Instance settings, PixMapHandle source, const Rect* area,
                               Handle* data, u32* size, i16* notKey,
                               const CodecCompletionRecord* completion));
// Runs the stored pending call once and clears it; 0.
COMPONENT_CALL(30, CallStdCompressionRunPendingCompletion, ComponentResult(Instance settings));
// New options object built from the settings, released by the caller; -50 for null or when bit
// 0x100 of 'pref' is clear.
COMPONENT_CALL(31, CallStdCompressionGetSessionOptions,
               ComponentResult(Instance settings, CompressionOptions* options));
// Summary as a string that the caller releases; StdC has none and answers 0x80008002, which sends
// StdVideo to selector 26.
COMPONENT_CALL(32, CallStdCompressionGetDescriptionString,
               ComponentResult(Instance settings, KWString* string));

// Gives input packets as an AudioConverterInputProc does; its status comes back through the
// conversion unchanged ('huh1').
using AudioSettingsInputProc = AudioStatus (*)(Instance settings, u32* packetCount,
                                               SoundBufferList* buffers,
                                               PacketDescription** descriptions, void* refCon);

// Converts up to packetCount packets, pulling input through proc inside the call; packetCount comes
// back as the packets made (0 = end), the buffers with their byte sizes; descriptions may be 0 for
// constant-size packets. -50 for a null procedure or a count of 0, -2209 without an output
// converter.
COMPONENT_CALL(130, CallStdAudioConvertWithInputProc,
               ComponentResult(Instance settings, AudioSettingsInputProc proc, void* refCon,
                               u32* packetCount, SoundBufferList* buffers,
                               PacketDescription* descriptions));
