/*
 * Serves the host's calls to a compressor that takes a whole picture as one band. PreCompress asks
 * for a source layout and for padding to whole blocks, and BandCompress then encodes that padded
 * picture and hands the bytes on. Between calls the compressor keeps two frames, each with sums of
 * its source rows. By these sums it recognises the previous picture that a request brings, and so
 * finds the history to encode a difference against.
 */
#include "codecs/row_sums.h"
#include "codecs/shell/codec_traits.h"
#include "codecs/shell/compress_request.h"
#include "codecs/shell/picture_colours.h"
#include "codecs/vq/frame_encoder.h"
#include "host/images.h"
#include "runtime/dispatch.h"
#include "runtime/instance_record.h"
#include "support/exported.h"

// VQ_C: compresses to 'cvid', a whole frame at a time.
namespace vq {
namespace {

// What a frame left, which is good for the frames that follow its source.
struct KeptFrame {
  i32 number = -1;
  RowSums source{};
  History history{};
};

struct Compressor {
  Instance self;
  KeptFrame latest, beforeLatest;  // a caller may compress the latest once more
};

ComponentResult Open(void*, Instance self) {
  return NewInstanceRecord<Compressor>(self) ? kSuccess : kOutOfMemory;
}

ComponentResult Close(Compressor* compressor, Instance) { return FreeInstanceRecord(compressor); }

ComponentResult GetCodecInfo(Compressor* compressor, CodecTraits* traits) {
  return CopyCodecTraits(compressor->self, -19125, traits);
}

i64 LargestFrameOf(const Rect& rect) {
  return LargestFrame(rect.right - rect.left, rect.bottom - rect.top);
}

ComponentResult GetMaxCompressionSize(Compressor*, PixMapHandle, const Rect* rect, i16, u32,
                                      u32* size) {
  if (!rect || !size) return kBadParameter;
  *size = static_cast<u32>(LargestFrameOf(*rect));
  return kSuccess;
}

// Even a picture without pixels has a block.
int Padded(int pixels) { return pixels == 0 ? 4 : 4 * WholeBlocks(pixels); }

bool IsYuv(SourceFormat format) {
  return format == SourceFormat::kUnsignedYuv || format == SourceFormat::kSignedYuv;
}

// YUV sources are taken as they are, and others are asked for at 32 bits. The band is as high as
// the padded picture, so one call brings it whole: a height of 6 gives 2 extra rows and a band of
// 8.
ComponentResult PreCompress(Compressor*, FrameCompressRequest* request) {
  const ImageFormatDesc& picture = DescriptionOf(request->description);
  BandCapabilities& capabilities = *request->capabilities;
  const FourCC format = FormatOf(request->source);
  request->preferredFormat = IsYuv(SourceFormat{format}) ? format : 0;
  if (request->preferredFormat == 0) capabilities.wantedDepth = 32;
  capabilities.extraWidth = static_cast<i16>(Padded(picture.width) - picture.width);
  capabilities.extraHeight = static_cast<i16>(Padded(picture.height) - picture.height);
  capabilities.bandHeight = capabilities.bandIncrement = static_cast<i16>(Padded(picture.height));
  return kSuccess;
}

// A data rate goes before the quality, which counts where there is no rate or it is 0.
SizeWish SizeWishOf(const FrameCompressRequest& request) {
  const DataRateParams* rate = request.dataRate;
  if (!rate || rate->dataRate == 0) return {.quality = request.spatialQuality};
  return {.rate = DataRate{rate->dataRate, rate->dataOverrun, rate->frameDuration,
                           rate->keyFrameRate, request.frameNumber == 0}};
}

FrameOrder OrderOf(const FrameCompressRequest& request) {
  const MapRows rows = RowsOf(request.source);
  const ImageFormatDesc& picture = DescriptionOf(request.description);
  return {.source = {rows.first, rows.rowBytes, SourceFormat{FormatOf(request.source)}},
          .format = {Padded(picture.width), Padded(picture.height), picture.depth},
          .size = SizeWishOf(request),
          .keyFrame = request.temporalQuality == 0,
          .progress = ProgressOf(request)};
}

RowSums SumsOf(const PixMap& map, const PictureFormat& format) {
  const MapRows rows = RowsOf(map);
  RowSums sums;
  // Counts the bytes of the padded width, not of the whole row: 8 pixels of 32 bits are 32 bytes,
  // whatever rowBytes is.
  sums.Add(rows.first, rows.rowBytes, std::size_t(format.width) * map.pixelSize / 8, format.height);
  return sums;
}

// The frame that the request's previous picture belongs to; null when it is not known any more.
KeptFrame* FindPrevious(Compressor& compressor, const FrameCompressRequest& request,
                        const PictureFormat& format) {
  const PixMap &source = request.source, &previous = request.previous;
  const auto size = [](const Rect& rect) {
    return std::pair(rect.right - rect.left, rect.bottom - rect.top);
  };
  // This has to come before the sums, which read the previous map with the measures of the present
  // picture.
  if (!previous.base || FormatOf(previous) != FormatOf(source) ||
      size(previous.bounds) != size(source.bounds))
    return nullptr;
  const RowSums sums = SumsOf(previous, format);
  KeptFrame *first = &compressor.latest, *second = &compressor.beforeLatest;
  // In a still scene both have that source, and the number tells that the latest comes once more.
  if (request.frameNumber == first->number) std::swap(first, second);
  // The order decides when both sources are equal, since their histories may still differ.
  return first->source == sums ? first : second->source == sums ? second : nullptr;
}

// The kept frames change after the last step that can fail. A frame that is refused, stopped or
// not handed on therefore leaves the history as it was, and the next frame can follow the one
// before it.
ComponentResult BandCompress(Compressor* compressor, FrameCompressRequest* request) {
  FrameOrder order = OrderOf(*request);
  const PictureFormat& format = order.format;
  // Padding turns 0 into 4 but lets no negative size through: -8 stays -8, and -3 becomes 0.
  if (format.width <= 0 || format.height <= 0) return kBadParameter;
  if (order.source.format != SourceFormat::kArgb && !IsYuv(order.source.format))
    return kCodecCannotDo;
  std::vector<pixels::Colour> colours;
  if (CodingOf(format.depth) == Coding::kIndexed)
    if (const Status status = ReadPictureColours(request->description, colours)) return status;
  // Declared out here because the order points to it until the frame is encoded.
  std::optional<Palette> palette;
  if (!colours.empty()) order.palette = &palette.emplace(colours);
  if (FlushBufferIsBelow(*request, LargestFrameOf(request->source.bounds))) return kBufferTooSmall;

  const auto largest = static_cast<std::size_t>(LargestFrame(format.width, format.height));
  KeptFrame& latest = compressor->latest;
  KeptFrame* previous = order.keyFrame ? nullptr : FindPrevious(*compressor, *request, format);
  // Without a known previous picture there is nothing to take a difference from, whatever the
  // caller asked for.
  if (!previous) {
    order.keyFrame = true;
    previous = &latest;  // whose codebooks and rate go on
  }
  KeptFrame kept{request->frameNumber, SumsOf(request->source, format)};
  EncodedFrame frame;
  if (const Status status =
          EncodeFrame(order, previous->history, BufferOf(*request, largest), frame))
    return status;
  if (FlusherOf(*request).HandOn(frame.bytes) != kSuccess) return kBufferTooSmall;

  kept.history = std::move(frame.history);
  // After frames 0 and 1, a new frame 2 follows the latest, so 1 moves back and 0 is dropped. If 1
  // comes once more it follows 0, which stays in its place, and the new result replaces the first
  // one of 1.
  if (previous == &latest) std::swap(latest, compressor->beforeLatest);
  latest = std::move(kept);
  // The caller finds its pointer just behind the frame.
  request->data += frame.bytes.size();
  ReportWholeFrame(*request, static_cast<u32>(frame.bytes.size()), frame.similarity);
  return kSuccess;
}

// A frame is done when its call returns, so there is never one to wait for.
ComponentResult Busy(Compressor*) {
  HostRuntimeIdle();
  return kSuccess;
}

using Selectors =
    SelectorTable<On<-1, Open>, On<-2, Close>, CanDo, Version<0x0003001E>, On<0, GetCodecInfo>,
                  On<1, ZeroCompressionTime>, On<2, GetMaxCompressionSize>, On<3, PreCompress>,
                  On<4, BandCompress>, On<7, Busy>>;

}  // namespace
}  // namespace vq

EXPORTED ComponentResult VQ_CComponentDispatch(ComponentParamBlock* block, void* storage) {
  return Dispatch<vq::Selectors>(block, storage);
}
