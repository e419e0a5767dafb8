/*
 * Offers the encoder as an image compressor component. The dispatch at the end sends selectors to
 * the functions here and leaves others to the base codec. Pre-compress states which pixels it
 * wants and makes or keeps the encoder, and band compress then codes the whole frame with it, so
 * pre-compress has to come first. The encoder lives in the component's storage from frame to
 * frame, because predictions need its history.
 */
#include "codecs/h261/encoder.h"
#include "codecs/shell/band_decompressor.h"
#include "codecs/shell/block_store.h"
#include "codecs/shell/codec_traits.h"
#include "codecs/shell/frame_exchange.h"
#include "support/exported.h"
#include "support/numbers.h"

namespace h261 {
namespace {

constexpr i16 kTraitsResource = -19090;

// Stands on the base image codec as the decompressors do.
struct Compressor : BandDecompressor {
  Stored<Encoder> encoder;  // from the first pre-compress on
};

// Storage that is already there means the component is open, so nothing is set up twice.
ComponentResult Open(Compressor* compressor, Instance self) {
  return compressor ? kSuccess : OpenBandDecompressor(compressor, self);
}

ComponentResult GetCodecInfo(Compressor* compressor, CodecTraits* traits) {
  return CopyCodecTraits(compressor->self, kTraitsResource, traits);
}

// A small source is coded as a whole picture too. The coarsest quantiser needs less than a byte for
// each luma sample.
i32 LargestFrame(Size source) {
  // A source of 1 x 1 still gets the 25344 bytes of a QCIF picture, one of 176 x 144 gets 101376.
  // The product is formed in 64 bits, since sides near 65535 would exceed an i32.
  return Saturate<i32>(
      std::max<i64>(i64{4} * source.width * source.height, FormatFor(source).LumaSamples()));
}

ComponentResult GetMaxCompressionSize(Compressor*, PixMapHandle, const Rect* rect, i16, u32,
                                      u32* size) {
  if (!rect || !size) return kBadParameter;
  *size = LargestFrame({rect->right - rect->left, rect->bottom - rect->top});
  return kSuccess;
}

// Packed YUV is taken as it is, and any other format is asked for in 32 bits. Fields and flags are
// also reset, so that a request used before carries no old scaling.
void AskForSource(FrameCompressRequest& request, Size source) {
  BandCapabilities& capabilities = *request.capabilities;
  const FourCC format = request.source.pixelFormat;
  request.preferredFormat = IsPackedYuv(format) ? format : 0;
  if (!IsPackedYuv(format)) capabilities.wantedDepth = 32;
  capabilities.flags &= ~BandCapabilities::kScaleSource;
  capabilities.flags |= BandCapabilities::kH261Hints;
  // One band as high as the source makes the whole frame arrive in one call.
  capabilities.bandHeight = capabilities.bandIncrement = static_cast<i16>(source.height);
  capabilities.extraWidth = capabilities.extraHeight = 0;
  capabilities.extra16 = 0;
  request.extra190 = 0;

  // Scaling is requested only where the fitted size differs.
  if (const Size fitted = FittedSize(source); fitted != source) {
    capabilities.flags |= BandCapabilities::kScaleSource;
    request.scaledWidth = fitted.width;
    request.scaledHeight = fitted.height;
  }
}

// A source for the same picture format goes on with the sequence.
ComponentResult PreCompress(Compressor* compressor, FrameCompressRequest* request) {
  const Size source = DescribedSize(*request);
  if (source.width < 1 || source.height < 1) return kBadParameter;
  AskForSource(*request, source);

  Stored<Encoder>& encoder = compressor->encoder;
  // Another picture format needs a new sequence. The old encoder is released first, so that two of
  // this size are not held at once.
  if (encoder && encoder->Format() != FormatFor(source)) encoder.reset();
  if (!encoder) encoder = NewStored<Encoder>(FormatFor(source));
  return encoder ? kSuccess : kOutOfMemory;
}

Status Compress(Encoder& encoder, FrameCompressRequest& request) {
  macroblocks::SourcePixels source;
  if (const Status status = SourcePixelsOf(request, source)) return status;
  // Of the RGB formats only 32-bit ARGB is accepted, as pre-compress asked. The check comes before
  // the encoder, so a refused frame leaves the sequence alone.
  if (!IsYuv(source.format) && source.format != macroblocks::SourceFormat::kArgb)
    return kDepthUnsupported;

  const std::span<u8> buffer = BufferOf(request, LargestFrame({source.width, source.height}));
  CodedFrame coded;
  // Size, kind and similarity are reported after success only.
  if (const Status status = encoder.Encode(FrameOf(request, source), buffer, coded)) return status;
  ReportTemporalQuality(request, coded.kind);
  ReportFrame(request, static_cast<u32>(coded.size), SimilarityOf(coded.kind));
  return kSuccess;
}

// A frame is one band, and too quick to be stopped.
ComponentResult BandCompress(Compressor* compressor, FrameCompressRequest* request) {
  // There is no encoder before pre-compress has succeeded.
  if (!compressor->encoder) return kBadParameter;
  request->extra190 = 0;
  const Progress progress = ProgressOf(*request);
  progress.Open();
  // The status is kept until the progress is closed, so a failed frame closes it too.
  const Status status = Compress(*compressor->encoder, *request);
  progress.Close();
  return status;
}

// The refused selectors are a parameter so that each number can be expanded to its own Unsupported
// entry.
template <i16... Refused>
using SelectorsWithout =
    BandDecompressorTable<66, On<-1, Open>, On<-2, CloseBandDecompressor<Compressor>>,
                          Version<0x00030013>, On<0, GetCodecInfo>, On<1, ZeroCompressionTime>,
                          On<2, GetMaxCompressionSize>, On<3, PreCompress>, On<4, BandCompress>,
                          Accepted<7>, Unsupported<Refused>...>;

// These the base codec would answer for a decompressor.
using Selectors = SelectorsWithout<-6, 5, 6, 14, 25, 53, 512, 513, 514, 515, 516, 517, 518>;

}  // namespace
}  // namespace h261

// Selectors outside the table go to the base codec, which is why the unwanted ones have to be
// refused by name.
EXPORTED ComponentResult H261_CComponentDispatch(ComponentParamBlock* block, void* storage) {
  return DispatchDelegating<h261::Selectors, &BandDecompressor::baseCodec>(block, storage);
}
