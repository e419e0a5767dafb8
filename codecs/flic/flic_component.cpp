/*
 * Connects the FLIC decoder to the host's calls for band decompressors. Preflight settles on a
 * pixel format, BeginBand loads and parses one frame into a FrameRecord, DrawBand applies its
 * palette and draws it, and EndBand steps over its data. The record serves one frame, while
 * palette, standing picture and colour lookup live in the Decompressor, so frames must be drawn in
 * their order.
 */
#include <algorithm>

#include "codecs/flic/flic_decoder.h"
#include "codecs/frame_data.h"
#include "codecs/shell/band_decompressor.h"
#include "codecs/shell/codec_traits.h"
#include "codecs/shell/colour_lookup_object.h"
#include "support/exported.h"

// FLC_CD: draws the frames of FLIC animations.
namespace flic {
namespace {

struct Decompressor : BandDecompressor {
  Palette palette;  // lives on from frame to frame, since frames only name changes
  StandingPicture standing;
  WantedFormats formats;
  ColourLookupObject lookup;
};

struct FrameRecord {
  Frame frame;
  std::size_t bytes;  // from this frame's data to the next
  FourCC format;
  int width, height;
};

ComponentResult GetCodecInfo(Decompressor* decompressor, CodecTraits* traits) {
  return CopyCodecTraits(decompressor->self, -19109, traits);
}

// A frame begins with its own size, which is all that is read. A bufferSize of 1 to 3 cannot hold
// it and fails; at 0 the four bytes must be there all the same.
ComponentResult GetCompressedSize(Decompressor*, ImageDescHandle, const u8* data, i32 bufferSize,
                                  ParamSlot, u32* size) {
  if (!size) return kBadParameter;
  if (bufferSize > 0 && bufferSize < 4) return kEndOfData;  // 0: the caller does not know it
  *size = LoadLittle<u32>(data);
  return kSuccess;
}

ComponentResult Preflight(Decompressor* decompressor, BandDecompressRequest* request) {
  const ImageFormatDesc& picture = DescriptionOf(request->description);
  if (picture.depth != 24) return kDepthUnsupported;
  BandCapabilities& capabilities = *request->capabilities;
  capabilities.wantedDepth = capabilities.extraWidth = capabilities.extraHeight = 0;
  // One band covers the whole picture, as a frame's data cannot be entered at a later row.
  capabilities.bandHeight = picture.height;
  capabilities.bandIncrement = 0;

  FourCC format = FormatOf(request->destination);
  if (format == pixels::kIndexed) {
    // An 8-bit destination needs the lookup table. When it cannot be made, BGRA is offered instead
    // and the host has to convert.
    if (decompressor->lookup.Update() == kSuccess)
      capabilities.flags |= BandCapabilities::kHasColourLookup | BandCapabilities::kFlicLookupHint;
    else
      format = pixels::kBgra;
  }
  if (!decompressor->formats.Start()) return kOutOfMemory;
  decompressor->formats.Add(CanDraw(format) ? format : pixels::kBgra);
  request->wantedFormats = decompressor->formats.List();
  return kSuccess;
}

ComponentResult BeginBand(Decompressor* decompressor, BandDecompressRequest* request,
                          BandDrawRecord* draw, u32) {
  FrameRecord& record = FrameRecordOf<FrameRecord>(draw);
  record.format = FormatOf(request->destination);
  if (!CanDraw(record.format)) return kCodecCannotDo;
  if (record.format == pixels::kIndexed && !decompressor->lookup.Table()) return kCodecCannotDo;
  record.width = DescriptionOf(request->description).width;
  record.height = request->stopLine - request->startLine;

  FrameData data(draw->data, static_cast<std::size_t>(std::max(request->bufferSize, 0)),
                 LoaderOf(*draw));
  if (data.Load(data.Remaining())) return kBufferTooSmall;
  // Loading may have changed where the data lies, and EndBand counts from this position.
  draw->data = data.Position();
  const Status status = ReadFrame(data.Ready(), record.frame);
  // Set before the status is returned, so that EndBand can also pass a damaged frame. A size that
  // claims more than is there is cut: 500 with 300 bytes left gives 300.
  record.bytes = std::min<std::size_t>(record.frame.size, data.Ready().size());
  return status;
}

ComponentResult DrawBand(Decompressor* decompressor, BandDrawRecord* draw) {
  const FrameRecord& record = FrameRecordOf<FrameRecord>(draw);
  // The palette comes first because the table is built from it. The table is built anew for each
  // frame, since palette and destination format may both have changed.
  UpdatePalette(record.frame, decompressor->palette);
  const PixelTable table =
      MakePixelTable(decompressor->palette, record.format, decompressor->lookup.Table());
  DrawFrame(record.frame, record.format, table,
            {draw->base, draw->rowBytes, record.width, record.height}, decompressor->standing);
  // DrawFrame reports nothing, so a picture that stopped at damaged data counts as drawn too.
  return kSuccess;
}

// Moves on to the next frame's data.
ComponentResult EndBand(Decompressor*, BandDrawRecord* draw, Status, u32) {
  draw->data += FrameRecordOf<FrameRecord>(draw).bytes;
  return kSuccess;
}

using Selectors = BandDecompressorTable<
    66, On<-1, OpenBandDecompressor<Decompressor>>, On<-2, CloseBandDecompressor<Decompressor>>,
    Version<0x00020013>, On<0, GetCodecInfo>, On<7, ForwardSelector7>, On<8, GetCompressedSize>,
    On<512, Preflight>, On<513, SetUpFrameRecord<FrameRecord>>, On<514, BeginBand>,
    On<515, DrawBand>, On<516, EndBand>, On<517, LockColourLookup<Decompressor>>,
    On<518, UnlockColourLookup<Decompressor>>>;

}  // namespace
}  // namespace flic

// The call's selector picks the function from Selectors, such as 514 for BeginBand and 515 for
// DrawBand.
EXPORTED ComponentResult FLC_CDComponentDispatch(ComponentParamBlock* block, void* storage) {
  return DispatchDelegating<flic::Selectors, &BandDecompressor::baseCodec>(block, storage);
}
