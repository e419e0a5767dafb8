/*
 * Answers the codec calls for uncompressed frames, recorded pictures and, except on Windows, JPEG
 * with one set of handlers. The table row found by subtype on opening supplies the drawing
 * function. Preflight asks for 32 bits, BeginBand checks and keeps the request, and DrawBand loads
 * the frame and draws it, so each DrawBand needs a BeginBand before it.
 */
#include "codecs/frame_data.h"
#include "host/image_codec_calls.h"
#include "host/length_prefixed.h"
#include "runtime/dispatch.h"
#include "runtime/instance_record.h"
#include "standin/components/registry.h"
#include "standin/drawing/pixel_copying.h"
#include "standin/images/jpeg_frames.h"
#include "standin/images/pictures.h"
#include "standin/images/uncompressed_frames.h"

// The decompressors that the host brings itself. Each is a function that draws a whole frame into a
// map of 32 bits.

namespace {

Status DrawPlainFrame(ImageDescHandle description, std::span<const u8> frame,
                      const PixMap& pixels) {
  // MapFrame sets this up when it succeeds, and the copy then converts the frame's own format to
  // 32 bits.
  std::optional<PixelStore> own;
  if (const Status status = MapFrame(description, frame, own)) return status;
  return CopyPixels(own->Map(), pixels);
}

struct Format {
  FourCC codecType;
  const char* name;
  Status (*draw)(ImageDescHandle description, std::span<const u8> frame, const PixMap& pixels);
};
constexpr Format kFormats[] = {
    {'raw ', "Uncompressed", DrawPlainFrame},
    {'BGRA', "Uncompressed (BGRA)", DrawPlainFrame},
    {'2vuy', "4:2:2 Component Video (UYVY)", DrawPlainFrame},
    {'yuvs', "4:2:2 Component Video (YUYV)", DrawPlainFrame},
    {'gfxp', "Recorded Picture", DrawPictureFrame},
#ifndef _WIN32
    {'jpeg', "JPEG", DrawJpegFrame},
#endif
};

struct Decoder {
  Instance self;
  const Format* format;
  const BandDecompressRequest* request;  // from the beginning of a band to its end
};

ComponentResult Open(void*, Instance self) {
  Decoder* decoder = NewInstanceRecord<Decoder>(self);
  if (!decoder) return kOutOfMemory;
  decoder->format =
      std::ranges::find(kFormats, registry.ComponentOf(self)->spec.subtype, &Format::codecType);
  return kSuccess;
}
ComponentResult Close(Decoder* decoder, Instance) { return FreeInstanceRecord(decoder); }

ComponentResult GetCodecInfo(Decoder* decoder, CodecTraits* traits) {
  *traits = {};
  StoreText(decoder->format->name, traits->name);
  return kSuccess;
}

ComponentResult Preflight(Decoder*, BandDecompressRequest* request) {
  request->capabilities->wantedDepth = 32;
  return kSuccess;
}

ComponentResult BeginBand(Decoder* decoder, BandDecompressRequest* request, BandDrawRecord*, u32) {
  // The drawing functions count on a map of 32 bits, and DrawBand passes the buffer size on as the
  // length of the data.
  if (FormatOf(request->destination) != 32 || request->bufferSize < 0) return kBadParameter;
  decoder->request = request;
  return kSuccess;
}

ComponentResult DrawBand(Decoder* decoder, BandDrawRecord* band) {
  // Taking the request out also clears it, whether or not drawing succeeds. A second DrawBand
  // without a new BeginBand thus gets kBadParameter instead of using a request that may be gone.
  const BandDecompressRequest* request = std::exchange(decoder->request, nullptr);
  if (!request) return kBadParameter;
  FrameData data(band->data, request->bufferSize, {band->dataLoad.proc, band->dataLoad.refCon});
  // The drawing functions take the frame as one span, so all of it is loaded first, even when it
  // comes through a data-loading procedure.
  if (const Status status = data.Load(data.Remaining())) return status;
  return decoder->format->draw(request->description, data.Ready(), request->destination);
}

using Selectors =
    SelectorTable<On<-1, Open>, On<-2, Close>, CanDo, Version<0x00010000>, On<0, GetCodecInfo>,
                  On<512, Preflight>, Accepted<513>, On<514, BeginBand>, On<515, DrawBand>,
                  Accepted<516>, Accepted<517>, Accepted<518>>;

}  // namespace

void RegisterImageDecoders() {
  for (const Format& format : kFormats)
    registry.Register({'imdc', format.codecType, 'brnl', 0, 0}, format.name, "",
                      Dispatch<Selectors>, nullptr);
}
