#pragma once

#include "host/types.h"

// What the host and its image codecs exchange. A number that begins a member's comment is its
// position in bytes on the 32-bit target, where record_layout.cpp checks it. Reserved members are 0
// and ignored.

// Handles, by what they hold.
using ImageDescHandle = Handle;  // ImageFormatDesc, then its extensions
using ColourTable = Handle;      // ColourTableRecord
using ColourLookup = Handle;     // DitherIndexTable
using PictureHandle = Handle;    // u16 size, frame as four big-endian i16, then what was drawn
struct PixMap;
using PixMapHandle = PixMap**;
using ImageSequence = struct ImageSequenceRecord*;

// Callbacks shared by host and codecs. Any non-zero status stops the work.

// Message 0 opens (done 0), 1 tells the fraction done (up to 0x10000), 2 closes (done 0).
using CodecProgressProc = Status (*)(i16 message, Fixed done, void* refCon);
// Takes that many bytes of the compressed frame. With data 0 it goes on at that byte of the frame,
// so that a codec can write its header again.
using CodecFlushProc = Status (*)(void* data, i32 byteCount, void* refCon);
// Makes the wanted bytes from *data on available, and may move *data for that.
using CodecDataLoadProc = Status (*)(u8** data, i32 bytesWanted, void* refCon);
// The bits of CodecCompletionRecord::Done may come in two calls.
using CodecCompletionProc = void (*)(Status status, i16 bits, void* refCon);

struct CodecProgressRecord {
  CodecProgressProc proc;
  void* refCon;
};
struct CodecFlushRecord {
  CodecFlushProc proc;
  void* refCon;
};
struct CodecDataLoadRecord {
  CodecDataLoadProc proc;
  void* refCon;
};
struct CodecCompletionRecord {
  enum Done : i16 { kSourceDone = 1, kDestinationDone = 2, kAllDone = 3 };

  CodecCompletionProc proc;
  void* refCon;
};

struct ColourEntry {
  u16 value, red, green, blue;
};
struct ColourTableRecord {  // 8 bytes, and 8 for each entry
  enum Flag : u16 { kAlwaysSet = 0x8000 };

  u32 seed;                  // 0: of a standard table its depth; else HostColourTableNewSeed
  u16 flags;                 // 4
  u16 size;                  // 6: entry count - 1
  ColourEntry entries[256];  // 8: only size + 1 of them exist
};

// For 8-bit destinations. A colour c of 5 bits each, red in bits 10 to 14, has entry (c & 0x7FFF)
// >> 1; byte (entry >> 8 * j) & 0xFF is its palette index at dither level j, 0 to 3.
struct DitherIndexTable {  // 65548 bytes
  u8 header[12];           // 0: u32 seed of the destination's colour table, rest 0
  u32 entries[16384];      // 12
};

#pragma pack(push, 2)
struct ImageFormatDesc {       // 86 bytes on every build; native byte order
  u32 size;                    // 0: all bytes, extensions included
  FourCC codecType;            // 4
  u32 reserved8;               // 8
  u16 reserved12;              // 12
  u16 dataReferenceIndex;      // 14
  i16 version;                 // 16: H.263 raises it to 2
  i16 revision;                // 18
  FourCC vendor;               // 20
  u32 temporalQuality;         // 24
  u32 spatialQuality;          // 28
  i16 width;                   // 32
  i16 height;                  // 34
  Fixed horizontalResolution;  // 36: 72.0 = 0x00480000
  Fixed verticalResolution;    // 40
  i32 dataSize;                // 44: written by the codec after the last band
  i16 frameCount;              // 48: 1
  u8 name[32];                 // 50: length-prefixed, at most 31 characters
  i16 depth;                   // 82: 1, 2, 4, 8, 16, 24, 32, or 33 to 40 = gray of depth - 32
  i16 colourTableId;  // 84: -1 none, 0 own table stored in the description, other = standard table
                      // of that number
};
#pragma pack(pop)
// Behind it come extensions such as 'fiel', 'pasp' and 'clap', which only the HostImageDesc
// routines (images.h) read and write.

// 'fiel': how many fields a picture has, and which is shown first: in the orders 1 and 9 the upper
// one, in 6 and 14 the lower one.
struct PictureFields {
  u8 count = 0, order = 0;

  bool UpperComesFirst() const { return order == 1 || order == 9; }
};

// 'pasp': the shape of a pixel.
struct PixelAspect {
  u32 horizontal = 0, vertical = 0;

  // Exporters store zeros where nobody chose any.
  bool Given() const { return horizontal != 0 && vertical != 0; }
  bool operator==(const PixelAspect&) const = default;
};

// 'clap': the part of the picture that is meant to be seen. Offsets are from centre to centre, and
// their numerators may be negative.
struct CleanAperture {
  struct Fraction {
    u32 numerator = 0, denominator = 0;

    bool Given() const { return numerator != 0 && denominator != 0; }
    bool operator==(const Fraction&) const = default;
  };
  Fraction width, height, horizontalOffset, verticalOffset;

  bool Given() const { return width.Given() && height.Given(); }
  bool operator==(const CleanAperture&) const = default;
};

struct CodecTraits {  // 72 bytes; the 'cdci' resource is this record in native byte order
  enum CompressFlag : u32 {
    kMakesDifferenceFrames = 0x400,  // so that key frames are a matter of choice
    kCanReorderFrames = 0x80000,
    kCanRunPasses = 0x100000,
    kCanLimitDataRate = 0x800000,
  };
  enum DepthFlag : u32 {
    kDepth1 = 0x1,
    kDepth2 = 0x2,
    kDepth4 = 0x4,
    kDepth8 = 0x8,
    kDepth16 = 0x10,
    kDepth32 = 0x20,
    kDepth24 = 0x40,
    kGray2 = 0x100,  // depth 34
    kGray4 = 0x200,  // depth 36
    kGray8 = 0x400,  // depth 40
    kColourDepths = kDepth2 | kDepth4 | kDepth8 | kDepth16 | kDepth24 | kDepth32,
    kGrayDepths = kDepth1 | kGray2 | kGray4 | kGray8,
  };

  u8 name[32];        // 0: length-prefixed
  u8 reserved32[12];  // 32: reserved
  u32 compressFlags;  // 44
  u32 depthFlags;     // 48
  u8 reserved52[20];  // 52: reserved
};

struct PixelFormatRegistration {  // 100 bytes; HostPixelFormatInfo answers the same record
  enum Flag : u32 { kGray = 64, kAlpha = 128 };

  u32 size;           // 0: 100
  u32 flags;          // 4
  i16 bitsPerPixel;   // 8
  u8 reserved10[26];  // 10
  Fixed gammaLevel;   // 36: 0 = not said
  u8 reserved40[60];  // 40
};

struct DataRateParams {    // 24 bytes
  i32 dataRate;            // 0: bytes per second, 0 = no limit
  i32 dataOverrun;         // 4: bytes written too much so far, negative = room left
  u32 frameDuration;       // 8: milliseconds
  u32 keyFrameRate;        // 12: frames
  u32 minSpatialQuality;   // 16
  u32 minTemporalQuality;  // 20
};

#if INTPTR_MAX == INT32_MAX
#pragma pack(push, 2)  // the target; a 64-bit build uses natural alignment
#else
#pragma pack(push)
#endif
struct PixMapExtension {                    // 16 bytes
  enum Flag : u32 { kMustBuffer = 0x100 };  // the DV decompressor must go through its own buffer

  u32 size;      // 0: 16
  u32 flags;     // 4
  Fixed gamma;   // 8: 0 = none
  i32 rowBytes;  // 12: used when the map's own field holds 0
};

struct PixMap {  // 50 bytes
  // Without kIsPixelMap the record is a BitMap, and ends at byte 14.
  enum RowBytesBits : u16 { kRowBytesMask = 0x7FFF, kIsPixelMap = 0x8000 };

  void* base;                  // 0: first byte of the map's top-left pixel
  i16 rowBytes;                // 4: read it with HostPixmapRowBytes only
  Rect bounds;                 // 6
  i16 version;                 // 14: 2 = base is a Handle to the pixels
  u16 reserved16;              // 16
  u16 reserved18;              // 18: bytes 18 to 29 are the 12 bytes that selector 20 clears
  u16 flags;                   // 20
  Fixed horizontalResolution;  // 22
  Fixed verticalResolution;    // 26
  u16 reserved30;              // 30
  i16 pixelSize;               // 32: bits per pixel
  i16 componentCount;          // 34
  u16 reserved36;              // 36
  u32 pixelFormat;             // 38: a FourCC, or 40 for gray, or 0 when pixelSize says all
  ColourTable colours;         // 42: 0 above 8 bits
  PixMapExtension* extension;  // 46: may be 0
};

struct BitMap {  // 14 bytes: a mask, one bit a pixel, most significant bit first
  void* base;    // 0
  i16 rowBytes;  // 4
  Rect bounds;   // 6
};

// The host presets no flags, the map's own depth, no extras, and the whole picture as one band.
struct BandCapabilities {  // 20 bytes, corrected by selectors 3 and 512
  enum Flag : u32 {
    kDrawsScaled = 1,
    kDrawsMasked = 2,
    kLoadsInPieces = 64,       // through the data-loading procedure
    kHasColourLookup = 0x400,  // for an 8-bit destination
    kScaleSource = 0x800000,   // asks the host to scale it to scaledWidth x scaledHeight first

    // Bits that single codecs announce besides. No meaning is known, and nothing here reads them.
    kFlicLookupHint = 0x200,
    kDvHints = 0x832000,
    kH261Hints = 0x1020,
    kH263Hints = 0x41020,
    kSvq1Hint = 0x2000000,
    kSvq3Hint = 0x40000,
  };

  u32 flags;          // 0
  i16 wantedDepth;    // 4: used when no pixel format is asked for
  i16 extraWidth;     // 6: readable or writable padding at the right
  i16 extraHeight;    // 8: the same at the bottom
  i16 bandHeight;     // 10
  i16 bandIncrement;  // 12: band heights are multiples of it; 0 = one band
  u16 reserved14;     // 14
  u32 extra16;        // 16: unused
};

struct FrameCompressRequest {  // 206 bytes; selectors 3 and 4
  enum Condition : u32 { kFirstBand = 1, kLastBand = 2 };
  enum CallerFlag : u16 {
    kForceKeyFrame = 0x80,
    kFast = 0x200,  // H.261 and H.263; SVQ3 resets its search mode
  };

  ImageSequence sequence;       // 0: also the parameter of selector 7; null for a single image
  ImageDescHandle description;  // 4: locked during the call
  u8* data;                     // 8: destination; a codec may move it, the host keeps its own copy
  i32 bufferSize;               // 12: 0 = none given; SVQ1 and SVQ3 write the compressed size here
  i32 frameNumber;              // 16: 0 for the first frame
  i32 startLine;                // 20
  i32 stopLine;                 // 24: excluded
  u32 conditionFlags;           // 28
  u16 callerFlags;              // 32
  BandCapabilities* capabilities;    // 34
  CodecProgressRecord progress;      // 38: proc 0 = none
  CodecCompletionRecord completion;  // 46
  CodecFlushRecord flush;            // 54: proc 0 = none
  PixMap source;                     // 62
  PixMap previous;                   // 112: the last frame's source
  u32 spatialQuality;                // 162: 0 to 1024
  u32 temporalQuality;  // 166: 0 to 1024, 0 = key frame; H.261 and H.263 write back what they used
  Fixed similarity;     // 170: out: 0 key frame, up to 0xFF0000 nothing changed
  DataRateParams* dataRate;  // 174: may be 0
  u32 packetSize;            // 178: preferred packet size in bytes, 0 = none
  u8 reserved182[8];         // 182
  u32 extra190;              // 190: set to 0 by H.261
  i32 scaledWidth;           // 194: out
  i32 scaledHeight;          // 198: out
  u32 preferredFormat;       // 202: out: wanted source pixel format; 0 = wantedDepth decides
};

enum TransferMode : i16 { kCopyMode = 0, kDitherMode = 64 };
constexpr u32 kHighAccuracy = 0x300;  // in decoding

struct BandDecompressRequest {  // 176 bytes; selectors 512, 514 and 20
  enum Condition : u32 {
    kFirstBand = 1,
    kLastBand = 2,
    // Masks: any of their bits tells what is new about the destination.
    kNewColours = 0xA0C,  // a colour lookup object must be made again
    kNewFormat = 0xC04,
    kNewDestination = kNewColours | kNewFormat,
  };
  enum MatrixFlag : u8 {
    kNotByCodec = 0x40,  // the codec must not offer to double
    kDoubled = 0x80,     // the picture is drawn at twice its size
  };
  enum MatrixKind : i8 { kIdentity = 0, kMoved = 1, kScaled = 2, kScaledAndMoved = 3 };

  ImageSequence sequence;            // 0
  ImageDescHandle description;       // 4
  u8* data;                          // 8: the frame's data
  i32 bufferSize;                    // 12: bytes of compressed data in the frame
  i32 frameNumber;                   // 16
  i32 startLine;                     // 20
  i32 stopLine;                      // 24: excluded
  u32 conditionFlags;                // 28
  u16 callerFlags;                   // 32
  BandCapabilities* capabilities;    // 34
  CodecProgressRecord progress;      // 38
  CodecCompletionRecord completion;  // 46
  CodecDataLoadRecord dataLoad;      // 54: proc 0 = whole frame in memory
  u32 reserved62;                    // 62
  PixMap destination;                // 66
  BitMap* mask;                      // 116: 0 = none
  u32 reserved120;                   // 120
  Rect sourceRect;                   // 124
  Matrix* transform;     // 132: nine 32-bit values, horizontal scale first, vertical scale fifth
  u32 accuracy;          // 136: 0 to 1024
  i16 transferMode;      // 140: a TransferMode
  u8 reserved142[8];     // 142
  u8 matrixFlags;        // 150
  i8 matrixKind;         // 151: as HostMatrixGetKind answers
  Rect destinationRect;  // 152
  i32 requestedWidth;   // 160: out, size of the buffer the codec wants; preset to the description's
                        // size
  i32 requestedHeight;  // 164: out
  u8 singleField;       // 168: 1 = one field is enough (option 'fiel' = 1)
  u8 lineBlend;         // 169: 1 = deinterlace (option 'fiel' = 3, kSequenceDeinterlaces)
  u8 lineBlendDone;     // 170: out, 1 = the codec does it
  u8 reserved171;       // 171
  Handle wantedFormats;  // 172: out: u32 pixel formats ended by 0, owned by the codec; 0 =
                         // wantedDepth decides
};

struct BandDrawRecord {  // 36 bytes; selectors 514, 515 and 516, one record a frame
  u8* base;              // 0: first destination byte of the band
  i32 rowBytes;          // 4
  u8* data;              // 8: the frame's data at the first band, then the next compressed byte
  CodecProgressRecord progress;  // 12
  CodecDataLoadRecord dataLoad;  // 20
  void* frameRecord;  // 28: the codec's own record, zero-filled before the frame's first band, of
                      // the size that selector 513 answered
  u8 frameType;       // 32: begin band sets 1
  u8 reserved33[3];   // 33
};

struct DecompressorSetupInfo {  // 20 bytes; selector 513
  u32 reserved0;                // 0
  u32 frameRecordSize;          // 4: out
  u8 reserved8[11];             // 8
  u8 flag19;                    // 19: out; ignored by the host
};

struct FrameTimeRecord {  // 56 bytes
  i64 value;              // 0
  i32 scale;              // 8
  void* base;             // 12: 0
  i32 duration;           // 16
  Fixed rate;             // 20: 0
  i32 recordSize;         // 24: sizeof(FrameTimeRecord)
  i32 frameNumber;        // 28
  u32 flags;              // 32
  i64 virtualStart;       // 36
  i32 virtualDuration;    // 44
  u8 reserved48[8];       // 48
};
#pragma pack(pop)

// Without extensions: 72 dpi, one frame, no colour table.
inline ImageFormatDesc PlainImageDescription(FourCC codecType, i32 width, i32 height, i16 depth) {
  ImageFormatDesc description{};
  description.size = sizeof description;
  description.codecType = codecType;
  description.width = static_cast<i16>(width);
  description.height = static_cast<i16>(height);
  description.horizontalResolution = description.verticalResolution = 72 << 16;
  description.frameCount = 1;
  description.depth = depth;
  description.colourTableId = -1;
  return description;
}

// Good until the handle moves.
inline ImageFormatDesc& DescriptionOf(ImageDescHandle description) {
  return *static_cast<ImageFormatDesc*>(*description);
}

// How a pixel map's format is called: by its code, or by its depth where it has none.
inline FourCC FormatOf(const PixMap& map) {
  return map.pixelFormat != 0 ? map.pixelFormat : static_cast<FourCC>(map.pixelSize);
}

// Pixel formats, by their bytes in memory:
//   1, 2, 4, 8              palette index
//   40                      8-bit gray, 0 white to 255 black
//   16, 'L555', 'L565'      red, green, blue from the top: 5 bits each big-endian, little-endian,
//                           little-endian with 6 bits of green
//   24, '24BG'              R G B; B G R
//   32                      A R G B
//   'BGRA', 'ABGR', 'RGBA'  as spelled
//   'yuvs', 'yuvu', '2vuy'  Y0 Cb Y1 Cr; the same with signed chroma; Cb Y0 Cr Y1
//   'v408', 'r408'          Cb Y Cr A; A Y Cb Cr with black at 0
//   'syuv'                  planar 4:2:0: Y, U, V without padding
//   'b16g', 'b32a'          big-endian 16-bit samples: gray; alpha, gray
//   'b48r', 'b64a'          the same: R G B; A R G B

// How the host compresses a frame: selector 3 sees the client's pixel map. The host converts it to
// preferredFormat, or to wantedDepth when that is 0, scales it if asked to, pads it by the extras
// (last column and row repeated), and hands it to selector 4 as one band, with the source before it
// in previous. The pixels of both maps begin at base + top x row bytes + left pixels, as
// codecs/shell/compress_request.h has it: a host may lend part of a larger picture. bufferSize is
// the answer of selector 2. Afterwards the description's dataSize is the size of the frame.

// A key frame that is due by the key-frame rate has temporal quality 0; one that the client forces,
// that opens a sequence or pass, or that is like all others has kForceKeyFrame too. Within a data
// rate H.261 and H.263 count for themselves, so the similarity alone says what a frame became.

// How it decompresses one: 512 and 513 come first, and again when the destination changes. Of the
// wanted formats the host takes the destination's own when it is listed, else the first. Each frame
// is 517, 514, 515, 516, 518, drawn as one band into a buffer of requestedWidth x requestedHeight
// plus the extras; the host scales and masks from there, so that mask, transform and matrix stay 0.
// The first frame after 512 has all of kNewDestination. The data-loading procedure gives zeros
// behind the frame's end, and neither the frame's data nor a lookup object move between 512 and
// 518.
