/*
 * Connects the component video converter to the host's band decompressor calls. Preflight asks for
 * one band as high as the picture, BeginBand checks the frame's size and works out where drawing
 * starts, and DrawBand loads the data and converts it. The last two share a Picture kept in the
 * frame record, and the instance's subtype decides between the two source formats.
 */
#include "codecs/frame_data.h"
#include "codecs/raw/component_video.h"
#include "codecs/raw/raw_component.h"
#include "codecs/shell/codec_traits.h"
#include "host/images.h"
#include "support/exported.h"

// r408_CD: draws 'r408' pictures in colour and turns 'v408' pictures into 'r408', each frame whole.
namespace raw {
namespace {

struct Decompressor : BandDecompressor {
  WantedFormats formats;  // for 'v408' only
};

ComponentResult Open(Decompressor*, Instance self) {
  const ComponentResult result = OpenBandDecompressor<Decompressor>(nullptr, self);
  if (result != kSuccess) return result;
  // Both formats are registered whichever subtype is opened, as a 'v408' instance also names kR408
  // as its output.
  for (const FourCC format : {kR408, kV408})
    RegisterPixelFormat(format, PixelFormatRegistration::kAlpha, 32, 0x00023333);
  return kSuccess;
}

ComponentResult GetCodecInfo(Decompressor* decompressor, CodecTraits* traits) {
  return CopyCodecTraits(decompressor->self, decompressor->subtype == kR408 ? -18076 : -18075,
                         traits);
}

ComponentResult Preflight(Decompressor* decompressor, BandDecompressRequest* request) {
  BandCapabilities& capabilities = *request->capabilities;
  const i16 height = DescriptionOf(request->description).height;
  // DrawComponentVideo starts at row 0 of the picture, so a band must not be less than the whole
  // height.
  capabilities.bandHeight = capabilities.bandIncrement = height;
  capabilities.extraWidth = capabilities.extraHeight = 0;
  if (decompressor->subtype == kR408) {
    capabilities.wantedDepth = 32;
    return kSuccess;
  }
  // A 'v408' picture can only become 'r408', so that is the one format offered instead of a depth.
  WantedFormats& formats = decompressor->formats;
  if (!formats.Start()) return kOutOfMemory;
  formats.Add(kR408);
  request->wantedFormats = formats.List();
  return kSuccess;
}

ComponentResult BeginBand(Decompressor* decompressor, BandDecompressRequest* request,
                          BandDrawRecord* draw, u32) {
  const ImageFormatDesc description = DescriptionOf(request->description);
  // Rows without padding are the default; a 'rowb' property of the image description takes its
  // place.
  i32 rowBytes = description.width * 4;
  HostImageDescGetProperty(request->description, 'idsc', 'rowb', sizeof rowBytes, &rowBytes,
                           nullptr);
  const Picture picture{decompressor->subtype, description.width, description.height, rowBytes};
  if (!picture.IsIn(request->bufferSize)) return kDamagedData;
  // DrawBand makes no use of the decompressor and finds the format and the dimensions here.
  FrameRecordOf<Picture>(draw) = picture;

  const PixMap& map = request->destination;
  // The map's base is the pixel at the corner of its bounds, which need not be 0, 0. With
  // bounds.top 2 and a destination top of 10, drawing starts 8 rows down.
  const i32 down = request->destinationRect.top - map.bounds.top;
  const i32 right = request->destinationRect.left - map.bounds.left;
  draw->base = static_cast<u8*>(map.base) + std::ptrdiff_t{down} * draw->rowBytes + right * 4;
  draw->frameType = 1;
  return kSuccess;
}

ComponentResult DrawBand(Decompressor*, BandDrawRecord* draw) {
  const Picture& picture = FrameRecordOf<Picture>(draw);
  const auto size = static_cast<std::size_t>(picture.Size());
  FrameData data(draw->data, size, LoaderOf(*draw));
  // The converter reads straight from memory, so the whole frame has to be loaded before it
  // starts.
  if (const Status status = data.Load(size)) return status;
  return DrawComponentVideo(picture, data.Ready(), draw->base, draw->rowBytes);
}

using Selectors = RawDecompressorTable<On<-1, Open>, On<-2, CloseBandDecompressor<Decompressor>>,
                                       Version<0x00030011>, On<0, GetCodecInfo>, On<512, Preflight>,
                                       On<513, SetUpFrameRecord<Picture, 1>>, On<514, BeginBand>,
                                       On<515, DrawBand>>;

}  // namespace
}  // namespace raw

EXPORTED ComponentResult r408_CDComponentDispatch(ComponentParamBlock* block, void* storage) {
  return DispatchDelegating<raw::Selectors, &BandDecompressor::baseCodec>(block, storage);
}
