/*
 * Serves the host as a codec that stores pictures uncompressed. RegisterRawCompressor enters it in
 * the registry, and calls then arrive by number through the selector table. GetLargestSize tells
 * how much room a frame can need, PreCompress names the depth in which the source is wanted, and
 * Compress writes the rows straight into the request's buffer. Nothing is kept from one frame to
 * the next, so each frame can be read alone.
 */
#include <algorithm>
#include <span>

#include "host/image_codec_calls.h"
#include "host/length_prefixed.h"
#include "host/rectangles.h"
#include "runtime/dispatch.h"
#include "runtime/instance_record.h"
#include "standin/components/registry.h"
#include "standin/drawing/pixel_copying.h"
#include "standin/drawing/pixel_rows.h"

// The host's own compressor for 'raw ': the pixels in the depth that is asked for, in rows of a
// multiple of 4 bytes.

namespace {

struct Compressor {
  Instance self;
};

ComponentResult Open(void*, Instance self) {
  return NewInstanceRecord<Compressor>(self) ? kSuccess : kOutOfMemory;
}
ComponentResult Close(Compressor* compressor, Instance) { return FreeInstanceRecord(compressor); }

constexpr char kName[] = "Uncompressed";

ComponentResult GetCodecInfo(Compressor*, CodecTraits* traits) {
  *traits = {};
  StoreText(kName, traits->name);
  traits->depthFlags = CodecTraits::kDepth16 | CodecTraits::kDepth24 | CodecTraits::kDepth32;
  return kSuccess;
}

// Rounds the bits of a row up to whole groups of 32: 3 pixels of 24 bits are 72 bits, which take 3
// groups or 12 bytes.
u32 RowBytes(const Rect& bounds, i16 depth) { return (WidthOf(bounds) * depth + 31) / 32 * 4; }

// Counts with 32 bits a pixel whatever depth is asked for, so the answer also covers 16 and 24.
ComponentResult GetLargestSize(Compressor*, PixMapHandle, const Rect* rect, i16, u32, u32* size) {
  if (!rect || !size) return kBadParameter;
  *size = RowBytes(*rect, 32) * HeightOf(*rect);
  return kSuccess;
}

// All colours of the source, whatever form it has: a YUV pixel of 16 bits has more than an RGB one.
ComponentResult PreCompress(Compressor*, FrameCompressRequest* request) {
  request->capabilities->wantedDepth = 32;
  return kSuccess;
}

ComponentResult Compress(Compressor*, FrameCompressRequest* request) {
  ImageFormatDesc& description = DescriptionOf(request->description);
  const Rect& bounds = request->source.bounds;
  const u32 rowBytes = RowBytes(bounds, description.depth);
  // The product is taken in 64 bits, as a large picture could wrap around in 32 and seem to fit.
  if (i64{rowBytes} * HeightOf(bounds) > request->bufferSize) return kBufferTooSmall;

  description.dataSize = static_cast<i32>(rowBytes * HeightOf(bounds));
  request->similarity = 0;
  // CopyPixels writes pixels only; without this the padding at the end of a row would keep old
  // bytes of the buffer.
  std::fill_n(request->data, description.dataSize, 0);
  const PixelStore frame =
      PixelStore::Over(request->data, static_cast<i32>(rowBytes), FormatOfDepth(description.depth),
                       WidthOf(bounds), HeightOf(bounds));
  return CopyPixels(request->source, frame.Map());
}

using Selectors =
    SelectorTable<On<-1, Open>, On<-2, Close>, CanDo, Version<0x00010000>, On<0, GetCodecInfo>,
                  On<2, GetLargestSize>, On<3, PreCompress>, On<4, Compress>>;

}  // namespace

void RegisterRawCompressor() {
  registry.Register({'imco', 'raw ', 'brnl', 0, 0}, kName, "", Dispatch<Selectors>, nullptr);
}
