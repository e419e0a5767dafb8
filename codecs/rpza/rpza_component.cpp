/*
 * Answers the component's selectors for both compressing and decompressing 'rpza' frames, with the
 * state between calls held in Codec and, for a frame being drawn, in Band. To compress,
 * PreCompress resets that state and BandCompress then codes each band behind the earlier ones, so
 * the bands must come in order. To decompress, Preflight offers pixel formats, BeginBand reads the
 * header or goes on from the band before, and DrawBand decodes and passes on the data position.
 * GetCompressedSize works apart from these and needs only the frame's data and description.
 */
#include <algorithm>

#include "codecs/pixels/format.h"
#include "codecs/rpza/rpza_bitstream.h"
#include "codecs/rpza/rpza_decoder.h"
#include "codecs/rpza/rpza_encoder.h"
#include "codecs/rpza/rpza_last_coded.h"
#include "codecs/shell/band_decompressor.h"
#include "codecs/shell/codec_traits.h"
#include "codecs/shell/colour_lookup_object.h"
#include "codecs/shell/compress_request.h"
#include "host/arithmetic.h"
#include "support/exported.h"

// RPZA_CD: compresses and decompresses 'rpza' video. Both roles are one component, registered as
// 'imco' and as 'imdc'.
namespace rpza {
namespace {

// What the bands of the frame that is being compressed add up to.
struct CompressedFrame {
  u32 size;       // bytes so far, the header included
  u8 similarity;  // to the frame before: 0 none was looked at, 255 no block changed
};

// PreCompress and BandCompress share the frame totals and the last coded picture; Preflight fills
// the formats. The lookup serves indexed destinations: Preflight and BeginFrame update it, and
// DrawBand hands its table to the decoder.
struct Codec : BandDecompressor {
  CompressedFrame frame;
  LastCoded lastCoded;
  WantedFormats formats;
  ColourLookupObject lookup;
};

ComponentResult GetCodecInfo(Codec* codec, CodecTraits* traits) {
  return CopyCodecTraits(codec->self, -19129, traits);
}

ComponentResult ForwardSelector7ForDecompressor(Codec* codec, ParamSlot value) {
  return codec->type == 'imdc' ? ForwardSelector7(codec, value) : kSuccess;
}

// ---- Compressing ----

ComponentResult GetCompressionTime(Codec*, PixMapHandle, const Rect*, i16, u32*,
                                   u32* temporalQuality, u32* time) {
  // Keeps the low 16 bits as a signed number: 0x10200 becomes 0x200, and 0x9000 becomes
  // 0xFFFF9000.
  if (temporalQuality) *temporalQuality = static_cast<u32>(static_cast<i16>(*temporalQuality));
  if (time) *time = 0;
  return kSuccess;
}

ComponentResult GetMaxCompressionSize(Codec*, PixMapHandle, const Rect* rect, i16, u32 quality,
                                      u32* size) {
  if (!size) return kBadParameter;
  // Partial blocks count as whole ones. A rectangle of 10 by 6 has 3 * 2 = 6 blocks, which makes 4
  // + 6 * 8 = 52 bytes up to quality 512 and 4 + 6 * 32 = 196 above it. The 8 bytes are two colour
  // words and four index bytes.
  const u32 blocks = static_cast<u32>(WholeBlocks(rect->right - rect->left) *
                                      WholeBlocks(rect->bottom - rect->top));
  // Blocks of sixteen colours come at high qualities only.
  *size = kHeaderBytes + blocks * (quality <= 512 ? 8 : kLargestBlockBytes);
  return kSuccess;
}

void AskForWholeBlocks(BandCapabilities& capabilities, const ImageFormatDesc& picture) {
  // What is missing to the next multiple of 4: a width of 10 gives 2, a width of 12 gives 0.
  capabilities.extraWidth = -picture.width & 3;
  capabilities.extraHeight = -picture.height & 3;
  // Bands in steps of 4 lines keep a block from being split between two of them.
  capabilities.bandHeight = capabilities.bandIncrement = 4;
}

ComponentResult PreCompress(Codec* codec, FrameCompressRequest* request) {
  const ImageFormatDesc& picture = DescriptionOf(request->description);
  // This is the depth that the description names; the source's own pixel size may differ and is
  // dealt with below.
  if (picture.depth != 16) return kBadParameter;
  BandCapabilities& capabilities = *request->capabilities;
  AskForWholeBlocks(capabilities, picture);
  // There are encoders for 16 and 32 bits only, so a source of another depth is asked for in 32.
  capabilities.wantedDepth = request->source.pixelSize == 16 ? 16 : 32;
  capabilities.extra16 = 0;
  // Nothing from an earlier sequence may count towards the new one, neither its totals nor its
  // last coded picture.
  codec->frame = {};
  codec->lastCoded = {};
  return kSuccess;
}

Pixels PixelsOf(const PixMap& map) {
  const MapRows rows = RowsOf(map);
  return {rows.first, rows.rowBytes};
}

// Only a band with all blocks skipped gives 255, and only one with none gives 0. The added 1 keeps
// a rare skip visible: 1 of 1000 blocks gives 0 + 1 = 1, while 3 of 4 give 190 + 1 = 191.
u8 Similarity(int skipped, int blocks) {
  if (skipped == blocks) return 255;
  return static_cast<u8>(skipped == 0 ? 0 : skipped * 254 / blocks + 1);
}

Header HeaderFor(u32 frameSize) {
  Header header;
  StoreFrameHeader(header, frameSize);
  return header;
}

// Codes the band's blocks behind what the output has of the frame.
Status CompressBlockRows(Codec& codec, const FrameCompressRequest& request, int blocksAcross,
                         int blockRows, FrameOutput& output) {
  CompressedFrame& frame = codec.frame;
  // Who follows the work gets it one block row at a time, and then no block is skipped.
  const bool inSteps = request.progress.proc || request.flush.proc;
  Strip strip{PixelsOf(request.source), {}, 4 * blocksAcross, inSteps ? 4 : 4 * blockRows};
  // Blocks are compared with the previous picture only when the band is coded in one pass, the
  // temporal quality is not 0 and both pictures have pixels of the same size. An empty band has
  // nothing to compare.
  if (!inSteps && request.temporalQuality != 0 && request.previous.base &&
      request.previous.pixelSize == request.source.pixelSize && blockRows > 0 && blocksAcross > 0) {
    strip.previous = PixelsOf(request.previous);
    // Comes after the strip has both its pictures. The band's first line goes along, with a
    // negative one taken as 0.
    codec.lastCoded.Attach(strip, request.source.pixelSize / 8, std::max(request.startLine, 0));
  }

  const auto encode = request.source.pixelSize == 16 ? EncodeBlocks16 : EncodeBlocks32;
  const SpatialLimits limits = SpatialThresholds(request.spatialQuality);
  const i16 changeLimit = TemporalThreshold(request.temporalQuality);
  int skipped = 0;
  // In steps the strip has 4 lines and this moves on by one block row; otherwise the strip is the
  // whole band and the loop runs once.
  for (int row = 0; row < blockRows; row += strip.rows / 4) {
    ByteWriter piece = output.Room();
    skipped += encode(strip, limits, changeLimit, piece);
    output.Take(piece);
    output.Flush();
    // The output keeps its failures, so one question after taking and flushing covers both.
    if (const Status status = output.Result()) return status;
    if (const Status status = ProgressOf(request).Report(HostFixedDivide(row, blockRows)))
      return status;
    // Only the source moves on, since a previous picture is there only when the loop runs once.
    strip.source.first += strip.rows * strip.source.rowBytes;
  }
  if (strip.previous.first) {
    const u8 similarity = Similarity(skipped, blocksAcross * blockRows);
    // Bands of 1 and 0 add up to 1, which halving would turn into 0. A later band weighs as much
    // as all before it together: 255, 0 and 255 give 255, then 127, then 191.
    const int sum = frame.similarity + similarity;
    // The mean of the bands, but never 0, a key frame, where any of them has skipped a block.
    frame.similarity = request.conditionFlags & FrameCompressRequest::kFirstBand
                           ? similarity
                           : static_cast<u8>(sum == 1 ? 1 : sum >> 1);
  }
  return kSuccess;
}

// After each band the header tells the size of the frame so far.
Status CompressBand(Codec& codec, const FrameCompressRequest& request) {
  CompressedFrame& frame = codec.frame;
  if (request.source.pixelSize != 16 && request.source.pixelSize != 32) return kBadParameter;
  const int blocksAcross = WholeBlocks(DescriptionOf(request.description).width);
  const int blockRows = WholeBlocks(request.stopLine - request.startLine);
  const int largestRow = blocksAcross * kLargestBlockBytes;
  // When flushing, a piece is one block row, and the buffer has to hold the largest one.
  if (FlushBufferIsBelow(request, largestRow)) return kBufferTooSmall;

  const bool firstBand = request.conditionFlags & FrameCompressRequest::kFirstBand;
  if (firstBand) {
    // The size must be 0 before the output is made, which goes on from it; for a later band it is
    // what the earlier ones wrote.
    frame = {};
    codec.lastCoded.BeginFrame();
  }
  // The most that the frame can have after this band: what is there, a header, and 32 bytes for
  // each block. Three blocks across and two block rows add 192 bytes.
  const std::size_t largestFrame =
      frame.size + kHeaderBytes + static_cast<std::size_t>(largestRow) * blockRows;
  FrameOutput output(BufferOf(request, largestFrame), FlusherOf(request), frame.size);
  if (firstBand) {
    // Holds the header's place with a size of 0 until the band's end, when the size is known.
    output.Bytes(HeaderFor(0));
    output.Flush();
  }
  const Status status = CompressBlockRows(codec, request, blocksAcross, blockRows, output);
  // Stored before the status is looked at, so that after a failure BandCompress still reports what
  // was written.
  frame.size = output.Total();
  if (status != kSuccess) return status;
  output.RewriteHeader(HeaderFor(frame.size));
  return output.Result();
}

// Opens the progress, codes the band, reports the frame's totals and closes the progress. The
// report and the closing take place after a failure too, and a failure on closing replaces the
// earlier status.
ComponentResult BandCompress(Codec* codec, FrameCompressRequest* request) {
  const Progress progress = ProgressOf(*request);
  CompressedFrame& frame = codec->frame;
  Status status = progress.Open();
  if (status == kSuccess) status = CompressBand(*codec, *request);
  ReportFrame(*request, frame.size, frame.similarity);
  if (const Status closing = progress.Close()) status = closing;
  if (request->conditionFlags & FrameCompressRequest::kLastBand) {
    frame.similarity = 0;
    // The last coded picture counts as delivered only when the last band succeeded and the closing
    // message did not stop the work.
    if (status == kSuccess) codec->lastCoded.FrameDelivered();
  }
  return status;
}

// Selector 8. Callers who look for the size may not know how much data there is: they get what the
// header says, or what can be measured through a data-loading procedure.
ComponentResult GetCompressedSize(Codec*, ImageDescHandle description, u8* data, i32 bufferSize,
                                  const CodecDataLoadRecord* dataLoad, u32* size) {
  if (!size) return kBadParameter;
  const DataLoader loader = dataLoad ? DataLoader{dataLoad->proc, dataLoad->refCon} : DataLoader{};
  // Without a size or a loading procedure only the 4 header bytes may be read. A header that names
  // no size then leads to kCodecCannotDo for a picture that has block rows.
  const i32 mostToRead = bufferSize > 0 ? bufferSize : loader.proc ? INT32_MAX : kHeaderBytes;
  FrameData frame(data, static_cast<std::size_t>(mostToRead), loader);
  Header header;
  if (const Status status = TakeHeader(frame, header)) return status;
  u32 frameSize = FrameSize(header);
  if (frameSize == 0) {
    const ImageFormatDesc& picture = DescriptionOf(description);
    if (!SkipBlockRows(header, frame, WholeBlocks(picture.width), WholeBlocks(picture.height)))
      return kCodecCannotDo;
    // What has been taken since the start, the header included: of 100 bytes with 60 remaining,
    // the frame has 40.
    frameSize = static_cast<u32>(mostToRead - frame.Remaining());
  }
  *size = frameSize;
  return kSuccess;
}

// All frames are decoded alike, whatever their descriptions say.
ComponentResult IsDescriptionEquivalent(Codec*, ImageDescHandle, u8* equivalent) {
  *equivalent = 1;
  return kSuccess;
}

// ---- Decompressing ----

constexpr int kLongestRow = INT16_MAX;  // of a destination, in bytes

// What the host keeps from a frame's first band to its last.
struct Band {
  FrameData data;
  // Also tells whether the frame was begun: it stays null until BeginFrame has succeeded.
  Decoder decode;
  // Counts the padded blocks that the data holds, which can reach beyond the width drawn: a width
  // of 10 has 3 blocks, 12 pixels.
  int blocksAcross;
  int width;  // of what is drawn
  int height;
  int scale;
};

ComponentResult Preflight(Codec* codec, BandDecompressRequest* request) {
  BandCapabilities& capabilities = *request->capabilities;
  AskForWholeBlocks(capabilities, DescriptionOf(request->description));
  capabilities.wantedDepth = 0;
  const PixMap& destination = request->destination;
  // An indexed destination uses the lookup unless it asks for dithering at an accuracy above 512.
  if (destination.pixelSize == 8 &&
      (request->transferMode != kDitherMode || request->accuracy <= 512)) {
    codec->lookup.Update();  // when it fails, begin band tries again
    capabilities.flags |= BandCapabilities::kHasColourLookup;
  }
  if ((request->matrixFlags & BandDecompressRequest::kDoubled) &&
      !(request->matrixFlags & BandDecompressRequest::kNotByCodec))
    capabilities.flags |= BandCapabilities::kDrawsScaled;

  WantedFormats& formats = codec->formats;
  if (!formats.Start()) return kOutOfMemory;
  const FourCC format = FormatOf(destination);
  const int width = 4 * WholeBlocks(DescriptionOf(request->description).width);
  // A 32-bit format is left out when its padded row exceeds 32767 bytes: 8188 pixels take 32752
  // bytes and fit, 8192 take 32768 and do not. DrawBand refuses longer rows.
  const auto offer = [&](int depth, FourCC preferred) {
    if (depth < 32 || 4 * width <= kLongestRow) formats.AddOfDepth(depth, preferred);
  };
  // The destination's own format is offered first where it has 2 or 4 bytes per pixel, then the
  // other of these two depths. Any other destination gets 32, 16 and 8 bits offered, with no
  // format preferred.
  switch (pixels::BytesPerPixel(format)) {
    case 4:
      offer(32, format);
      offer(16, 0);
      break;
    case 2:
      offer(16, format);
      offer(32, 0);
      break;
    default:
      for (const int depth : {32, 16, 8}) offer(depth, 0);
  }
  request->wantedFormats = formats.List();
  return kSuccess;
}

Status BeginFrame(Codec& codec, const BandDecompressRequest& request, const BandDrawRecord& draw,
                  Band& band) {
  // Clears the decoder of the frame before, so that a failure below leaves this frame marked as
  // not begun.
  band = {};
  band.blocksAcross = WholeBlocks(DescriptionOf(request.description).width);
  band.scale = request.matrixFlags & BandDecompressRequest::kDoubled ? 2 : 1;
  band.data = FrameData(draw.data, static_cast<std::size_t>(std::max(request.bufferSize, 0)),
                        LoaderOf(draw));
  Header header;
  if (const Status status = TakeHeader(band.data, header)) return status;

  const FourCC format = FormatOf(request.destination);
  const Decoder decode = FindDecoder(format, band.scale == 2);
  if (!decode) return kCodecCannotDo;
  if (format == pixels::kIndexed) {
    // Covers an update that failed in Preflight as well as colours that changed since.
    if (request.conditionFlags & BandDecompressRequest::kNewColours || !codec.lookup.Table())
      if (const Status status = codec.lookup.Update()) return status;
    if (!codec.lookup.Table()) return kCodecCannotDo;
  }
  if (request.startLine > 0 &&
      !SkipBlockRows(header, band.data, band.blocksAcross, request.startLine / 4))
    return kCodecCannotDo;
  // Set last, once the header, the colours and the skipped rows have all been dealt with.
  band.decode = decode;
  return kSuccess;
}

ComponentResult BeginBand(Codec* codec, BandDecompressRequest* request, BandDrawRecord* draw, u32) {
  Band& band = FrameRecordOf<Band>(draw);
  if (request->stopLine <= request->startLine) return kBadParameter;
  if (request->conditionFlags & BandDecompressRequest::kFirstBand) {
    if (const Status status = BeginFrame(*codec, *request, *draw, band)) return status;
    // The data now begins behind the header and the skipped rows.
    draw->data = band.data.Position();
  } else if (band.decode) {
    // The data may have moved since the band before, and another procedure may load it.
    band.data = FrameData(draw->data, band.data.Remaining(), LoaderOf(*draw));
  } else {
    return kBadParameter;  // the frame was never begun, or was refused
  }

  band.height = request->stopLine - request->startLine;
  band.width = DescriptionOf(request->description).width;
  // A destination as large as the part of the picture that it shows has no room beside it.
  const Rect &part = request->sourceRect, &bounds = request->destination.bounds;
  const int partWidth = part.right - part.left;
  // For a picture 160 wide, shown in a part and a destination both 150 wide, this draws 150 pixels
  // a row. The block count stays that of the whole picture, since the data holds those blocks too.
  if (band.scale == 1 && partWidth == bounds.right - bounds.left &&
      part.bottom - part.top == bounds.bottom - bounds.top)
    band.width = std::min(band.width, partWidth);
  return kSuccess;
}

// Draws the band that BeginBand has set up, and moves through the data by as many bytes as the
// decoder says it used.
ComponentResult DrawBand(Codec* codec, BandDrawRecord* draw) {
  if (draw->rowBytes < 0 || draw->rowBytes > kLongestRow) return kDamagedData;
  Band& band = FrameRecordOf<Band>(draw);
  const int blockRows = WholeBlocks(band.height);
  const Progress progress{draw->progress.proc, draw->progress.refCon};
  // Who loads the data or follows the work gets it one block row at a time.
  const int step = draw->dataLoad.proc || progress.proc ? 1 : blockRows;
  for (int row = 0; row < blockRows; row += step) {
    // One row's largest size is enough here, because a loading procedure makes the step one block
    // row.
    if (band.data.Load(static_cast<std::size_t>(band.blocksAcross) * kLargestBlockBytes))
      return kBufferTooSmall;
    // The row's place counts destination lines: block row 2 of a doubled picture with 640 bytes a
    // row begins 4 * 2 * 2 * 640 = 10240 bytes down. The last step may have fewer lines: a height
    // of 10 is drawn as 4, 4 and 2, or as 10 in one step.
    const std::size_t used = band.decode(
        band.data.Ready(), band.blocksAcross,
        {draw->base + std::ptrdiff_t{4} * row * band.scale * draw->rowBytes, draw->rowBytes,
         band.width, std::min(band.height - 4 * row, 4 * step), codec->lookup.Table()});
    band.data.Skip(used);
    if (const Status status = progress.Report(HostFixedDivide(row, blockRows))) return status;
  }
  // BeginBand takes up the next band's data from here.
  draw->data = band.data.Position();
  return kSuccess;
}

using Selectors = BandDecompressorTable<
    66, On<-1, OpenBandDecompressor<Codec>>, On<-2, CloseBandDecompressor<Codec>>,
    Version<0x0003001F>, On<0, GetCodecInfo>, On<1, GetCompressionTime>,
    On<2, GetMaxCompressionSize>, On<3, PreCompress>, On<4, BandCompress>,
    On<7, ForwardSelector7ForDecompressor>, On<8, GetCompressedSize>,
    On<16, IsDescriptionEquivalent>, On<512, Preflight>, On<513, SetUpFrameRecord<Band>>,
    On<514, BeginBand>, On<515, DrawBand>, Accepted<516>, On<517, LockColourLookup<Codec>>,
    On<518, UnlockColourLookup<Codec>>>;

}  // namespace
}  // namespace rpza

// The table pairs selector numbers with the handlers above: 3 and 4 compress, 512 to 515 prepare
// and draw.
EXPORTED ComponentResult RPZA_CDComponentDispatch(ComponentParamBlock* block, void* storage) {
  return DispatchDelegating<rpza::Selectors, &BandDecompressor::baseCodec>(block, storage);
}
