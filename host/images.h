#pragma once

#include "host/drawing.h"
#include "host/image_records.h"
#include "host/pixel_buffers.h"
#include "host/routine.h"
#include "host/runtime_services.h"

using Transcoder = struct TranscoderRecord*;
using SequenceSource = struct SequenceSourceRecord*;
using ColourCollector = struct ColourCollectorRecord*;

// Where a Component codec is taken: 0 = the first registered one of the codec type, an open
// Instance is used as it is and not closed. A codec type without a component answers -8960. A const
// CodecProgressRecord* is 0 (none), -1 (the host's own display; none) or a record, copied by the
// call.

// ---- Image descriptions ----

// New description of the raw pixels, released by the caller: codecType 'raw ' for a depth, else the
// pixel format; dataSize = row bytes x height; 'rowb' set when rows are padded.
HOST_ROUTINE(0x2B0001, HostImageDescFromPixmap,
             Status(PixMapHandle map, ImageDescHandle* description));
// Fills the caller's handle (86 bytes, zero at first) the same way; changed = it differs from what
// was there.
HOST_ROUTINE(0x2B0002, HostImageDescFromPixelBuffer,
             Status(PixelBuffer buffer, ImageDescHandle description, Bool8* changed));
// Appends a copy of the handle's bytes; the caller still owns and releases the handle.
HOST_ROUTINE(0x2B0003, HostImageDescAddExtension,
             Status(ImageDescHandle description, Handle data, FourCC type));
// Number of extensions of a type, 0 without any.
HOST_ROUTINE(0x2B0004, HostImageDescCountExtensions,
             Status(ImageDescHandle description, FourCC type, i32* count));
// Copy of the index-th (from 1) extension's data, released by the caller; without one *data = 0 and
// -2195.
HOST_ROUTINE(0x2B0005, HostImageDescGetExtension,
             Status(ImageDescHandle description, Handle* data, FourCC type, i32 index));
// Removes the index-th (from 1) extension of the type; -2195 without one.
HOST_ROUTINE(0x2B0006, HostImageDescRemoveExtension,
             Status(ImageDescHandle description, FourCC type, i32 index));
// Class 'idsc'; 'fiel' (2 bytes), 'pasp' (8), 'clap' (32), 'nclc' (10), 'rowb' (4), values in
// native order; replaces an extension of the same type. Other ids -2195, wrong size -2184.
HOST_ROUTINE(0x2B0007, HostImageDescSetProperty,
             Status(ImageDescHandle description, FourCC propertyClass, FourCC id, u32 size,
                    const void* value));
// Reads the same ids back, -2195 with value untouched when absent; used may be 0. Always there, as
// u32 pixel counts: 'encw' and 'ench' width and height; 'pdsw' and 'pdsh' the same with the width
// corrected by 'pasp'; 'disw' and 'dish' the 'clap' size corrected likewise (rounded to nearest).
HOST_ROUTINE(0x2B0008, HostImageDescGetProperty,
             Status(ImageDescHandle description, FourCC propertyClass, FourCC id, u32 size,
                    void* value, u32* used));
// A copy that the caller may change and must release: the own table, or the standard one that
// colourTableId names; for -1 the standard table of a depth up to 8 or of a gray depth, else *table
// = 0 and 0.
HOST_ROUTINE(0x2B0009, HostImageDescGetColourTable,
             Status(ImageDescHandle description, ColourTable* table));
// Stores a copy and sets colourTableId to 0; table 0 removes it (-1).
HOST_ROUTINE(0x2B000A, HostImageDescSetColourTable,
             Status(ImageDescHandle description, ColourTable table));

// ---- Codecs ----

// First registered compressor ('imco') and decompressor ('imdc') of a type; either pointer may be
// 0, each one given must be found.
HOST_ROUTINE(0x2B000B, HostFindCodec,
             Status(FourCC codecType, u32 reserved, Component* compressor,
                    Component* decompressor));
// Fills the whole 72-byte record from selector 0 of the codec, of the first compressor or else
// decompressor of the type when codec is 0; untouched on an error.
HOST_ROUTINE(0x2B000C, HostCodecGetName,
             Status(CodecTraits* traits, FourCC codecType, Component codec));
// Lets the codec correct the two qualities in place (its selector 1).
HOST_ROUTINE(0x2B000D, HostCodecChooseSettings,
             Status(PixMapHandle source, const Rect* rect, i16 depth, FourCC codecType,
                    Component codec, u32* spatialQuality, u32* temporalQuality, u32* time));
// Best pixel format, accuracy and flags for decoding; on an error the caller's values (depth,
// 0x300, 0) stay and are used. Flag bit 0 makes the caller set sequence flag 0x40; 0.
HOST_ROUTINE(0x2B000E, HostCodecPreflight,
             Status(ImageDescHandle description, Component codec, FourCC codecType, i32 width,
                    i32 height, i32 depth, u32 reserved1, u32 reserved2, u32* pixelFormat,
                    u32* accuracy, u32* flags));
// 0 only for known uncompressed formats (the built-in and the registered ones); info->size must be
// 100, else -50.
HOST_ROUTINE(0x2B000F, HostPixelFormatInfo, Status(FourCC format, PixelFormatRegistration* info));
// The map's gamma; 0 or -1 = none (0).
HOST_ROUTINE(0x2B0010, HostPixmapGamma, Fixed(const PixMap* map));

// ---- Single images and pictures ----

// Upper bound of the compressed size from the codec's selector 2; callers allocate exactly that, so
// the host fails with -8966 rather than write more.
HOST_ROUTINE(0x2B0011, HostImageMaxCompressionSize,
             Status(PixMapHandle source, const Rect* rect, i16 depth, u32 quality, FourCC codecType,
                    Component codec, u32* size));
// Compresses one image and fills the description (any size given is made 86 bytes; a table given is
// stored in it). Flags 0x44 by default, 32768 for the preview. The two arguments that are always 0
// are buffer size and flush record, 0 = none.
HOST_ROUTINE(0x2B0012, HostImageCompress,
             Status(PixMapHandle source, const Rect* rect, i16 depth, u32 quality, FourCC codecType,
                    Component codec, ColourTable table, u32 flags, i32 bufferSize,
                    const CodecFlushRecord* flush, const CodecProgressRecord* progress,
                    ImageDescHandle description, void* data));
// Decompresses one image, scaling source to destinationRect; mode 0 copy, 64 dithered (straight to
// a window); mask 0 = none.
HOST_ROUTINE(0x2B0013, HostImageDecompress,
             Status(const void* data, ImageDescHandle description, PixMapHandle destination,
                    const Rect* source, const Rect* destinationRect, i16 mode, RegionHandle mask));
// Inside a DrawCompressedProc, the description of the image being drawn, which stays the host's; on
// an error the caller treats the image as plain bits.
HOST_ROUTINE(0x2B0014, HostImageGetCompressedInfo,
             Status(ImageSource source, ImageDescHandle* description));
// Destination:= the picture with every image compressed. Recompress is bit 0x10 of the compression
// flags; 1 also recompresses images that are compressed already.
HOST_ROUTINE(0x2B0015, HostPictureCompress,
             Status(PictureHandle source, PictureHandle destination, i16 depth, ColourTable table,
                    u32 quality, i16 reserved, i16 recompress, const CodecProgressRecord* progress,
                    FourCC codecType, Component codec));
// The same for picture files.
HOST_ROUTINE(0x2B0016, HostPictureFileCompress,
             Status(i16 source, i16 destination, i16 depth, ColourTable table, u32 quality,
                    i16 reserved, i16 recompress, const CodecProgressRecord* progress,
                    FourCC codecType, Component codec));
// HostPictureDraw for an open picture file; the file holds the picture's bytes from its first byte
// on.
HOST_ROUTINE(0x2B0017, HostPictureFileDraw,
             Status(i16 file, const Rect* rect, const CodecProgressRecord* progress));
// Frame of a picture file in native order; header 0 or 16 bytes, which are zeroed.
HOST_ROUTINE(0x2B0018, HostPictureFileGetFrame, Status(i16 file, Rect* frame, void* header));

// ---- Compression sequences ----

// Opens the codec, runs its selector 3 and fills the description (86 zero bytes before). previous,
// previousRect and rect may be 0. Temporal quality 0 = key frames only; otherwise every
// keyFrameRate-th frame is one (0 = the first only).
HOST_ROUTINE(0x2B0019, HostSequenceCompressBegin,
             Status(ImageSequence* sequence, PixMapHandle source, PixMapHandle previous,
                    const Rect* rect, const Rect* previousRect, i16 depth, FourCC codecType,
                    Component codec, u32 spatialQuality, u32 temporalQuality, u32 keyFrameRate,
                    ColourTable table, u32 flags, ImageDescHandle description));
// Copied into the requests of the following frames; called before each frame of a rate-limited
// sequence.
HOST_ROUTINE(0x2B001A, HostSequenceSetDataRate,
             Status(ImageSequence sequence, const DataRateParams* params));
// The sequence's progress procedure; the result is ignored.
HOST_ROUTINE(0x2B001B, HostSequenceCompressSetParam,
             Status(ImageSequence sequence, const CodecProgressRecord* progress));
// Compresses one frame; similarity 0 = key frame, 255 = same as the last one; flag 0x80 forces a
// key frame. Without completion it ends inside the call; with one the frame may end later, and the
// procedure gets bits 1 and 2, once together or one after the other; a call that answers an error
// does not call it.
HOST_ROUTINE(0x2B001C, HostSequenceCompressFrame,
             Status(ImageSequence sequence, PixMapHandle source, const Rect* rect, u32 flags,
                    void* data, u32* size, u8* similarity,
                    const CodecCompletionRecord* completion));
// Gives a pending asynchronous frame time; it finishes the frame in this one call.
HOST_ROUTINE(0x2B001D, HostSequenceTask, Status(ImageSequence sequence));
// Ends a compression or decompression sequence with its sources, after a pending frame; 0 allowed,
// results ignored.
HOST_ROUTINE(0x2B001E, HostSequenceEnd, Status(ImageSequence sequence));

// ---- Decompression sequences ----

// Port 0 is allowed: such a sequence only serves HostSequenceFrameCheck. The description is copied.
HOST_ROUTINE(0x2B001F, HostSequenceDecompressBegin,
             Status(ImageSequence* sequence, ImageDescHandle description, Port port, Device device,
                    const Rect* source, const Matrix* matrix, i16 mode, RegionHandle mask,
                    u16 flags, u32 accuracy, Component codec));
// The same with the first frame's data; frames are scaled into the offscreen by the matrix (0 = as
// they are). With an effect description the sequence renders the effect.
HOST_ROUTINE(0x2B0020, HostSequenceDecompressBeginWithData,
             Status(ImageSequence* sequence, ImageDescHandle description, const void* data,
                    u32 size, Port port, Device device, const Rect* source, const Matrix* matrix,
                    i16 mode, RegionHandle mask, u16 flags, u32 accuracy, Component codec));
// Decodes one frame into the offscreen before it returns; outFlags and completion may be 0.
HOST_ROUTINE(0x2B0021, HostSequenceDecompressFrame,
             Status(ImageSequence sequence, const void* data, u32 size, u16 inFlags, u16* outFlags,
                    const CodecCompletionRecord* completion));
// The same at a frame time (0 = none); for an effect, data are its settings.
HOST_ROUTINE(0x2B0022, HostSequenceDecompressData,
             Status(ImageSequence sequence, const void* data, u32 size, u16 inFlags, u16* outFlags,
                    const CodecCompletionRecord* completion, const FrameTimeRecord* time));
// Changes the flags under the mask: 0x400 deinterlace, 0x40 no effect.
HOST_ROUTINE(0x2B0023, HostSequenceSetFlags, Status(ImageSequence sequence, u32 flags, u32 mask));
// Same = the sequence's codec treats samples of that description alike (its selector 16; without
// one, equal bytes apart from dataSize).
HOST_ROUTINE(0x2B0024, HostSequenceFrameCheck,
             Status(ImageSequence sequence, ImageDescHandle description, Bool8* same));
// New 86-byte description of an effect, released by the caller, who fills in width and height;
// -8960 for an unknown effect.
HOST_ROUTINE(0x2B0025, HostSequenceImageDescGet,
             Status(FourCC effectType, ImageDescHandle* description));
// Adds a named source ('srca', 1) of that description to an effect sequence.
HOST_ROUTINE(0x2B0026, HostSequenceNewDataSource,
             Status(ImageSequence sequence, SequenceSource* source, FourCC name, i32 index,
                    ImageDescHandle description, void* reserved1, void* reserved2));
// The source's frame, not copied, used until the next call.
HOST_ROUTINE(0x2B0027, HostSequenceDataSourceSetData,
             Status(SequenceSource source, const void* data, u32 size));
// Removes a source; 0 allowed.
HOST_ROUTINE(0x2B0028, HostSequenceDataSourceRelease, Status(SequenceSource source));
// The effect is rendered for the time base's time when no frame time is given.
HOST_ROUTINE(0x2B0029, HostSequenceAttach, Status(ImageSequence sequence, TimeBase timeBase));

// Transcoding (component type 'imtc', subtype = source codec type, manufacturer = target codec
// type).

// Finds and opens a transcoder; the target description belongs to the caller. -8960 without one.
// Data may be 0.
HOST_ROUTINE(0x2B002A, HostImageTranscodeBegin,
             Status(Transcoder* transcoder, ImageDescHandle source, FourCC targetCodec,
                    ImageDescHandle* target, const void* data, u32 size));
// One frame; out belongs to the transcoder until released.
HOST_ROUTINE(0x2B002B, HostImageTranscodeFrame,
             Status(Transcoder transcoder, const void* data, u32 size, void** out, u32* outSize));
// Releases it; 0 allowed.
HOST_ROUTINE(0x2B002C, HostImageTranscodeFrameRelease, Status(Transcoder transcoder, void* out));
// Closes it; 0 allowed.
HOST_ROUTINE(0x2B002D, HostImageTranscodeEnd, Status(Transcoder transcoder));

// ---- Colour collection ----

// Starts a collection; the caller passes 1, 256, 2, 0. Only colours counts.
HOST_ROUTINE(0x2B002E, HostColourCollectorNew,
             Status(u32 reserved1, u32 colours, u32 method, u32 reserved2,
                    ColourCollector* collector));
// Counts the colours of one image.
HOST_ROUTINE(0x2B002F, HostColourCollectorAdd, Status(ColourCollector collector, PixMapHandle map));
// The best table of that many colours; it stays the collector's, so the caller copies it. Always
// full, unused entries black at the end.
HOST_ROUTINE(0x2B0030, HostColourCollectorGetTable,
             Status(ColourCollector collector, i16 colours, ColourTable* table));
// Frees the collector and its table; 0 allowed.
HOST_ROUTINE(0x2B0031, HostColourCollectorRelease, void(ColourCollector collector));
