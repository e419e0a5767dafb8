#pragma once

#include "host/drawing.h"
#include "host/image_records.h"
#include "host/pixel_buffers.h"
#include "host/routine.h"
#include "host/runtime_services.h"

using Transcoder = struct TranscoderRecord*;
using SequenceSource = struct SequenceSourceRecord*;
using ColourCollector = struct ColourCollectorRecord*;

// Where a Component codec is taken, 0 is the first registered one of the codec type, and an open
// Instance is used as it is. A codec type without a component answers -8960. Progress is a record,
// 0 for none, or -1 for the host's own display.

// ---- Image descriptions ----

// A new description of the map's pixels, released by the caller: codec type 'raw ' for a depth,
// else the pixel format. It has a 'rowb' extension when rows are padded.
HOST_ROUTINE(0x2B0001, HostImageDescFromPixmap,
             Status(PixMapHandle map, ImageDescHandle* description));
// The same of a pixel buffer, into the caller's handle. Changed tells whether something else was
// there.
HOST_ROUTINE(0x2B0002, HostImageDescFromPixelBuffer,
             Status(PixelBuffer buffer, ImageDescHandle description, Bool8* changed));
// Appends a copy of the handle's bytes, also where the description has an extension of that type
// already.
HOST_ROUTINE(0x2B0003, HostImageDescAddExtension,
             Status(ImageDescHandle description, Handle data, FourCC type));
// Number of extensions of a type.
HOST_ROUTINE(0x2B0004, HostImageDescCountExtensions,
             Status(ImageDescHandle description, FourCC type, i32* count));
// Copy of the data of the index-th extension of a type, from 1, released by the caller; -2195 and 0
// when there is none.
HOST_ROUTINE(0x2B0005, HostImageDescGetExtension,
             Status(ImageDescHandle description, Handle* data, FourCC type, i32 index));
// Removes the index-th extension of a type, from 1; -2195 when there is none.
HOST_ROUTINE(0x2B0006, HostImageDescRemoveExtension,
             Status(ImageDescHandle description, FourCC type, i32 index));
// Sets an extension from values in native order, in place of the old one. Class 'idsc'; ids 'fiel'
// (2 bytes), 'pasp' (8), 'clap' (32), 'nclc' (10) and 'rowb' (4). Other ids are -2195, another size
// -2184.
HOST_ROUTINE(0x2B0007, HostImageDescSetProperty,
             Status(ImageDescHandle description, FourCC propertyClass, FourCC id, u32 size,
                    const void* value));
// Reads one back; -2195 when there is none. Used may be 0. Further ids are always there, as u32
// numbers of pixels: width and height as encoded ('encw', 'ench'), with the width corrected by
// 'pasp' ('pdsw', 'pdsh'), and of the clean aperture, corrected likewise ('disw', 'dish').
HOST_ROUTINE(0x2B0008, HostImageDescGetProperty,
             Status(ImageDescHandle description, FourCC propertyClass, FourCC id, u32 size,
                    void* value, u32* used));
// A copy of the colour table that the description holds or names, released by the caller. Without
// one it is the standard table of a depth up to 8 or of a gray depth, and for other depths 0.
HOST_ROUTINE(0x2B0009, HostImageDescGetColourTable,
             Status(ImageDescHandle description, ColourTable* table));
// Stores a copy of the table in the description; 0 removes it.
HOST_ROUTINE(0x2B000A, HostImageDescSetColourTable,
             Status(ImageDescHandle description, ColourTable table));

// ---- Codecs ----

// The first registered compressor ('imco') and decompressor ('imdc') of a type. Either pointer may
// be 0; each one that is given must be found.
HOST_ROUTINE(0x2B000B, HostFindCodec,
             Status(FourCC codecType, u32 reserved, Component* compressor,
                    Component* decompressor));
// Information about a codec, for 0 about the first compressor of the type or else its first
// decompressor. On an error the record stays as it was.
HOST_ROUTINE_GIVEN(0x2B000C, HostCodecGetTraits, "HostCodecGetName",
                   Status(CodecTraits* traits, FourCC codecType, Component codec));
// Lets the codec correct the two qualities; time becomes its compression time. source, rect and
// time may be 0. The qualities stay as they are when the answer is not 0.
HOST_ROUTINE(0x2B000D, HostCodecChooseSettings,
             Status(PixMapHandle source, const Rect* rect, i16 depth, FourCC codecType,
                    Component codec, u32* spatialQuality, u32* temporalQuality, u32* time));
// The best pixel format, accuracy and flags for decoding. On an error the caller's values stay.
HOST_ROUTINE(0x2B000E, HostCodecPreflight,
             Status(ImageDescHandle description, Component codec, FourCC codecType, i32 width,
                    i32 height, i32 depth, u32 reserved1, u32 reserved2, u32* pixelFormat,
                    u32* accuracy, u32* flags));
// Information about an uncompressed format that the host knows or that was registered; -8960 for
// others. info->size must be 100, else -50.
HOST_ROUTINE(0x2B000F, HostPixelFormatInfo, Status(FourCC format, PixelFormatRegistration* info));
// The map's gamma; 0 or -1 = none.
HOST_ROUTINE(0x2B0010, HostPixmapGamma, Fixed(const PixMap* map));

// ---- Single images and pictures ----

// How large the compressed image can get at most.
HOST_ROUTINE(0x2B0011, HostImageMaxCompressionSize,
             Status(PixMapHandle source, const Rect* rect, i16 depth, u32 quality, FourCC codecType,
                    Component codec, u32* size));
// Compresses an image and fills the description, which then holds the table, if given. Depth 0 =
// what suits source and codec. The data need room for HostImageMaxCompressionSize; bufferSize and
// flush are 0 for callers that have it. -8966 when the room does not do.
HOST_ROUTINE(0x2B0012, HostImageCompress,
             Status(PixMapHandle source, const Rect* rect, i16 depth, u32 quality, FourCC codecType,
                    Component codec, ColourTable table, u32 flags, i32 bufferSize,
                    const CodecFlushRecord* flush, const CodecProgressRecord* progress,
                    ImageDescHandle description, void* data));
// Decompresses an image, of as many bytes as the description's dataSize says, and scales the source
// part of it to destinationRect. Mode is a TransferMode; mask 0 = none.
HOST_ROUTINE(0x2B0013, HostImageDecompress,
             Status(const void* data, ImageDescHandle description, PixMapHandle destination,
                    const Rect* source, const Rect* destinationRect, i16 mode, RegionHandle mask));
// Inside a DrawCompressedProc: the description of the image, which stays the host's.
HOST_ROUTINE(0x2B0014, HostImageGetCompressedInfo,
             Status(ImageSource source, ImageDescHandle* description));
// Makes the destination the picture with every image compressed; with recompress also those that
// are compressed already.
HOST_ROUTINE(0x2B0015, HostPictureCompress,
             Status(PictureHandle source, PictureHandle destination, i16 depth, ColourTable table,
                    u32 quality, i16 reserved, i16 recompress, const CodecProgressRecord* progress,
                    FourCC codecType, Component codec));
// The same for picture files.
HOST_ROUTINE(0x2B0016, HostPictureFileCompress,
             Status(i16 source, i16 destination, i16 depth, ColourTable table, u32 quality,
                    i16 reserved, i16 recompress, const CodecProgressRecord* progress,
                    FourCC codecType, Component codec));
// HostPictureDraw for an open file that holds a picture's bytes.
HOST_ROUTINE(0x2B0017, HostPictureFileDraw,
             Status(i16 file, const Rect* rect, const CodecProgressRecord* progress));
// The frame of a picture file. Header is 0 or 16 bytes, which are zeroed.
HOST_ROUTINE(0x2B0018, HostPictureFileGetFrame, Status(i16 file, Rect* frame, void* header));

// ---- Compression sequences ----

// Opens the codec and fills the description, which the codec goes on using: it is the caller's, and
// must last as long as the sequence. previous, previousRect and rect may be 0. Temporal quality 0 =
// key frames only; otherwise every keyFrameRate-th frame is one, for 0 only the first.
HOST_ROUTINE(0x2B0019, HostSequenceCompressBegin,
             Status(ImageSequence* sequence, PixMapHandle source, PixMapHandle previous,
                    const Rect* rect, const Rect* previousRect, i16 depth, FourCC codecType,
                    Component codec, u32 spatialQuality, u32 temporalQuality, u32 keyFrameRate,
                    ColourTable table, u32 flags, ImageDescHandle description));
// Sets the data rate for the frames that follow.
HOST_ROUTINE(0x2B001A, HostSequenceSetDataRate,
             Status(ImageSequence sequence, const DataRateParams* params));
// Sets the sequence's progress procedure.
HOST_ROUTINE_GIVEN(0x2B001B, HostSequenceSetProgress, "HostSequenceCompressSetParam",
                   Status(ImageSequence sequence, const CodecProgressRecord* progress));
// Compresses a frame. Flags are those of a request's caller; similarity becomes 0 for a key frame,
// 255 for one like the last. With a completion record the frame may end after the call: the
// procedure then gets its two bits, together or one after the other. It is not called when the
// answer is an error.
HOST_ROUTINE(0x2B001C, HostSequenceCompressFrame,
             Status(ImageSequence sequence, PixMapHandle source, const Rect* rect, u32 flags,
                    void* data, u32* size, u8* similarity,
                    const CodecCompletionRecord* completion));
// Finishes a frame that has not ended yet.
HOST_ROUTINE(0x2B001D, HostSequenceTask, Status(ImageSequence sequence));
// Ends a sequence of either kind, after a pending frame; 0 does nothing.
HOST_ROUTINE(0x2B001E, HostSequenceEnd, Status(ImageSequence sequence));

// ---- Decompression sequences ----

enum SequenceFlag : u32 { kSequenceDeinterlaces = 0x400 };

// Begins to decompress frames of a copy of the description into a port, scaled by the matrix (0 =
// as they are). Without a port the sequence only serves HostSequenceIsDescriptionEquivalent.
HOST_ROUTINE(0x2B001F, HostSequenceDecompressBegin,
             Status(ImageSequence* sequence, ImageDescHandle description, Port port, Device device,
                    const Rect* source, const Matrix* matrix, i16 mode, RegionHandle mask,
                    u16 flags, u32 accuracy, Component codec));
// The same with the first frame's data. With the description of an effect the sequence renders the
// effect.
HOST_ROUTINE(0x2B0020, HostSequenceDecompressBeginWithData,
             Status(ImageSequence* sequence, ImageDescHandle description, const void* data,
                    u32 size, Port port, Device device, const Rect* source, const Matrix* matrix,
                    i16 mode, RegionHandle mask, u16 flags, u32 accuracy, Component codec));
// Decodes a frame into the port before it returns; outFlags and completion may be 0.
HOST_ROUTINE(0x2B0021, HostSequenceDecompressFrame,
             Status(ImageSequence sequence, const void* data, u32 size, u16 inFlags, u16* outFlags,
                    const CodecCompletionRecord* completion));
// The same at a frame time (0 = none). For an effect the data are its settings.
HOST_ROUTINE(0x2B0022, HostSequenceDecompressData,
             Status(ImageSequence sequence, const void* data, u32 size, u16 inFlags, u16* outFlags,
                    const CodecCompletionRecord* completion, const FrameTimeRecord* time));
// Changes the flags under the mask.
HOST_ROUTINE(0x2B0023, HostSequenceSetFlags, Status(ImageSequence sequence, u32 flags, u32 mask));
// Whether the sequence's codec treats frames of that description like its own.
HOST_ROUTINE_GIVEN(0x2B0024, HostSequenceIsDescriptionEquivalent, "HostSequenceFrameCheck",
                   Status(ImageSequence sequence, ImageDescHandle description, Bool8* same));
// A new description of an effect, released by the caller, who fills in width and height; -8960 for
// an unknown effect.
HOST_ROUTINE_GIVEN(0x2B0025, HostImageDescFromEffect, "HostSequenceImageDescGet",
                   Status(FourCC effectType, ImageDescHandle* description));
// Adds a named source ('srca', 1) of that description to an effect sequence.
HOST_ROUTINE(0x2B0026, HostSequenceNewDataSource,
             Status(ImageSequence sequence, SequenceSource* source, FourCC name, i32 index,
                    ImageDescHandle description, void* reserved1, void* reserved2));
// The source's frame, which is used in place until the next call.
HOST_ROUTINE(0x2B0027, HostSequenceDataSourceSetData,
             Status(SequenceSource source, const void* data, u32 size));
// Removes a source; 0 does nothing.
HOST_ROUTINE(0x2B0028, HostSequenceDataSourceRelease, Status(SequenceSource source));
// Renders the effect for the time of the time base, where no frame time is given.
HOST_ROUTINE_GIVEN(0x2B0029, HostSequenceSetTimeBase, "HostSequenceAttach",
                   Status(ImageSequence sequence, TimeBase timeBase));

// ---- Transcoding ----

// By components of type 'imtc', whose subtype is the codec type of the source and whose
// manufacturer is that of the target.

// Opens a transcoder; the target description belongs to the caller. -8960 when there is none. Data
// may be 0.
HOST_ROUTINE(0x2B002A, HostImageTranscodeBegin,
             Status(Transcoder* transcoder, ImageDescHandle source, FourCC targetCodec,
                    ImageDescHandle* target, const void* data, u32 size));
// Transcodes a frame, which belongs to the transcoder until it is released.
HOST_ROUTINE(0x2B002B, HostImageTranscodeFrame,
             Status(Transcoder transcoder, const void* data, u32 size, void** out, u32* outSize));
// Releases such a frame; 0 does nothing.
HOST_ROUTINE(0x2B002C, HostImageTranscodeFrameRelease, Status(Transcoder transcoder, void* out));
// Closes the transcoder; 0 does nothing.
HOST_ROUTINE(0x2B002D, HostImageTranscodeEnd, Status(Transcoder transcoder));

// ---- Colour collection ----

// Begins to collect the colours of images. Callers pass 1, 256, 2, 0; only colours counts.
HOST_ROUTINE(0x2B002E, HostColourCollectorNew,
             Status(u32 reserved1, u32 colours, u32 method, u32 reserved2,
                    ColourCollector* collector));
// Counts the colours of an image.
HOST_ROUTINE(0x2B002F, HostColourCollectorAdd, Status(ColourCollector collector, PixMapHandle map));
// The best table of that many colours, which stays the collector's. Entries that are not needed are
// black, at the end.
HOST_ROUTINE(0x2B0030, HostColourCollectorGetTable,
             Status(ColourCollector collector, i16 colours, ColourTable* table));
// Frees the collector and its table; 0 does nothing.
HOST_ROUTINE(0x2B0031, HostColourCollectorRelease, void(ColourCollector collector));
