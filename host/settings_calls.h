#pragma once

#include "host/audio_converters.h"
#include "host/component_call.h"
#include "host/dialogs.h"
#include "host/offscreens.h"
#include "host/runtime_services.h"
#include "host/sessions.h"

// To a settings component, which has the type 'scdi'. StdC ('imag') serves 1 to 8, 10 to 31, 128;
// StdVideo ('vide') 4, 10, 14, 18 to 22, 24 to 28, 31 and 32; StdSound1 ('soun') 10, 21, 22, 26 to
// 28; StdAudio ('audi') 10, 26 to 28, 32, 130 and 131, and takes its settings as properties of the
// class 'scda', such as 'isbd' and 'osbd', the formats of input and output (StreamFormatRecord).
// What they do not serve answers 0x80008002.

constexpr Status kNotOffered = -4;  // by this kind of settings, though it knows the selector

#pragma pack(push, 2)
struct StdCParamRecord {  // 38 bytes on every build
  u32 flags;
  FourCC codecType;
  Component codec;
  u32 spatialQuality, temporalQuality;
  i16 depth;
  Fixed frameRate;
  u32 keyFrameRate;
  u32 frameReordering, option;  // only their first byte counts
};

struct SizeSettingsRecord {                       // 86 bytes on every build
  enum Unit : u32 { kPixels = 1, kPercent = 2 };  // of the source's width or height, in 16.16
  // Across and down by turns: four edges, the size, four more edges.
  static constexpr int kValues = 10, kWidth = 4, kHeight = 5;

  u32 units[kValues];   // those of width and height have changed places
  i32 values[kValues];  // a width of 0 marks the whole record as not set
  RGBColour colour;
};
#pragma pack(pop)
static_assert(sizeof(StdCParamRecord) == 38 && sizeof(SizeSettingsRecord) == 86);

// Non-zero = handled.
using StdCClientFilterProc = Bool8 (*)(Dialog dialog, Event* event, i16* item, void* refCon);
// Sees each item that is hit and answers the one to take instead; -1 = read the settings again.
// Target is the StdCParamRecord*, or without a record the Instance number, cast to a pointer.
using StdCHookProc = i16 (*)(Dialog dialog, i16 item, void* target, void* refCon);

// Runs the dialog on the record, or for 0 on the instance's own settings. Where (-1, -1) is the
// remembered place. 0 accepted, 1 cancelled, -1 no dialog.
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
// The picture for the dialog's preview, which is used in place. Rect 0 = its whole frame; an empty
// rect or picture 0 takes the test image away. -1 for an empty picture.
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
// Adds an entry of the client's own to the list of compressors; the first name that is not empty
// counts. Codec type 0 clears the list. -50 without a name.
COMPONENT_CALL(8, CallStdCompressionAddListEntry,
               ComponentResult(Instance settings, Component codec, FourCC codecType, PString name,
                               PString alternativeName, u32 depthFlags, u32 capabilityFlags));
// Runs the settings dialog for images or sound. 0 accepted; cancelled is 1 from StdC and StdVideo,
// -128 from StdSound1 and StdAudio.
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
// Runs the settings dialog for sequences; 0 accepted, 1 cancelled.
COMPONENT_CALL(14, CallStdCompressionRequestSequenceSettings, ComponentResult(Instance settings));
// Begins a sequence; area 0 = the whole map. The description stays the component's, until the
// sequence ends; the pointer may be 0.
COMPONENT_CALL(15, CallStdCompressionSequenceBegin,
               ComponentResult(Instance settings, PixMapHandle source, const Rect* area,
                               ImageDescHandle* description));
// Compresses a frame. The data stay the component's, until the next frame; size 0 = the frame was
// dropped; notKey 1 = not a key frame.
COMPONENT_CALL(16, CallStdCompressionSequenceFrame,
               ComponentResult(Instance settings, PixMapHandle source, const Rect* area,
                               Handle* data, u32* size, i16* notKey));
// Ends the sequence; 0 also when none runs.
COMPONENT_CALL(17, CallStdCompressionSequenceEnd, ComponentResult(Instance settings));
// Works out default settings for a picture, which may be 0, and stores them; motion 1 = for a
// sequence.
COMPONENT_CALL(18, CallStdCompressionDefaultsFromPicture,
               ComponentResult(Instance settings, PictureHandle picture, i16 motion));
// The same from an open picture file.
COMPONENT_CALL(19, CallStdCompressionDefaultsFromPictureFile,
               ComponentResult(Instance settings, i16 file, i16 motion));
// The same from a pixel map.
COMPONENT_CALL(20, CallStdCompressionDefaultsFromPixMap,
               ComponentResult(Instance settings, PixMapHandle pixMap, i16 motion));

// Single settings. For images and video they have the types of settings/record_types.cpp, and
// 'sequ' the running ImageSequence, 'prog' a progress procedure, 'wndw' the dialog's Point. For
// sound: 'ssct', 'ssrt', 'ssir', 'ssss' and 'sscc' as in DataPropertyProc, 'cvbr' and 'rcok'
// (Bool8: the codec may vary the size of packets, and change the rate), 'avai' the formats on
// offer. Both kinds: 'ssta' all that is stored, 'cdec' the codec's own settings, 'ctyl' the codecs
// that are allowed, 'pref' flags, and for the dialog 'xprc' a DialogClient and 'shee' DialogExtras.

// Copies a setting out, in the size of its type, with native pointers; -8971 = absent, or not
// served. For 'ssta', 'cdec', 'ctyl', 'avai' and 'clut' value points to a Handle that receives a
// new one of the caller's. With value 0 StdC only says whether a type of those records is there.
COMPONENT_CALL(21, CallStdCompressionGetInfo,
               ComponentResult(Instance settings, FourCC type, void* value));
// Stores a setting; -8971 = not served, -50 = read-only. For the types with a handle value points
// to the Handle, which is copied; a null one removes 'cdec'. For 'prog' value may also be the
// number -1 itself.
COMPONENT_CALL(22, CallStdCompressionSetInfo,
               ComponentResult(Instance settings, FourCC type, const void* value));
// A new offscreen in the depth of the settings, released by the caller; rect 0 = the frame of the
// test image, -50 without one.
COMPONENT_CALL(23, CallStdCompressionNewOffscreen,
               ComponentResult(Instance settings, Offscreen* world, const Rect* rect, u32 flags));
// Changes how sequences are compressed.
enum CompressFlag : u32 { kDropsSimilarFrames = 1 };
COMPONENT_CALL(24, CallStdCompressionSetCompressFlags,
               ComponentResult(Instance settings, u32 flags));
// The settings as text, released by the caller; lines end in 13. It may be 0, also with status 0.
COMPONENT_CALL(26, CallStdCompressionGetSettingsDescription,
               ComponentResult(Instance settings, Handle* text));
// The settings as a new container, released by the caller.
COMPONENT_CALL(27, CallStdCompressionGetSettingsAtoms,
               ComponentResult(Instance settings, AtomContainer* container));
// Takes settings from a container, which may hold others too; without any of its own nothing
// changes.
COMPONENT_CALL(28, CallStdCompressionSetSettingsAtoms,
               ComponentResult(Instance settings, AtomContainer container));
// As CallStdCompressionSequenceFrame, but without waiting: the procedure gets the frame's status
// and both bits. 0 is the status of the start; after an error the procedure is not called.
COMPONENT_CALL(29, CallStdCompressionSequenceFrameAsync,
               ComponentResult(Instance settings, PixMapHandle source, const Rect* area,
                               Handle* data, u32* size, i16* notKey,
                               const CodecCompletionRecord* completion));
// Runs what the completion of a frame left to do.
COMPONENT_CALL(30, CallStdCompressionRunPendingCompletion, ComponentResult(Instance settings));
// The settings as new session options, released by the caller; -50 when bit 0x100 of 'pref' is
// clear.
COMPONENT_CALL(31, CallStdCompressionGetSessionOptions,
               ComponentResult(Instance settings, CompressionOptions* options));
// The settings as a string, released by the caller.
COMPONENT_CALL(32, CallStdCompressionGetDescriptionString,
               ComponentResult(Instance settings, KWString* string));
// Runs the size dialog on the record; without a picture the source is 640 x 480. 0 accepted, -128
// cancelled, -1 no dialog.
COMPONENT_CALL(128, CallStdCompressionRequestSize,
               ComponentResult(Instance settings, SizeSettingsRecord* record,
                               PictureHandle source));

// Gives input packets as an AudioConverterInputProc does; its status comes back unchanged.
using AudioSettingsInputProc = AudioStatus (*)(Instance settings, u32* packetCount,
                                               SoundBufferList* buffers,
                                               PacketDescription** descriptions, void* refCon);

// Converts up to packetCount packets, with the input from the procedure. packetCount becomes the
// number made (0 = the end), each byteSize what was written; descriptions may be 0 where packets
// have one size. -50 without a procedure or for 0 packets, -2209 without an output converter.
COMPONENT_CALL(130, CallStdAudioConvertWithInputProc,
               ComponentResult(Instance settings, AudioSettingsInputProc proc, void* refCon,
                               u32* packetCount, SoundBufferList* buffers,
                               PacketDescription* descriptions));
// Drops the sound that the conversion holds; the next one begins a new stream.
COMPONENT_CALL(131, CallStdAudioReset, ComponentResult(Instance settings));
// The procedure hears of a property's changes, at the end of the call that made them. -2053 for a
// property that is not announced.
COMPONENT_CALL(-14, CallStdAudioAddListener,
               ComponentResult(Instance settings, FourCC propertyClass, FourCC id,
                               PropertyListenerProc listener, void* refCon));
COMPONENT_CALL(-15, CallStdAudioRemoveListener,
               ComponentResult(Instance settings, FourCC propertyClass, FourCC id,
                               PropertyListenerProc listener, void* refCon));
