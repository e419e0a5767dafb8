/*
 * Answers the host's calls to the decompressor and draws frames with Decoder. Preflight checks the
 * image description and settles the picture size and blending; BeginBand loads a frame, notes the
 * destination and makes a decoder unless the present one fits; DrawBand decodes into the
 * destination or through a buffer; EndBand steps to the next frame. A preflight has to come first,
 * because BeginBand and DrawBand use the settings it leaves in the Decompressor. Decoder and
 * buffer stay there from frame to frame.
 */
#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <vector>

#include "codecs/dv/decoder/decoder.h"
#include "codecs/dv/decoder/line_blend.h"
#include "codecs/dv/video_traits.h"
#include "codecs/frame_data.h"
#include "codecs/shell/band_decompressor.h"
#include "codecs/shell/codec_traits.h"
#include "host/arithmetic.h"
#include "support/exported.h"

// DVC_D: draws DV frames of the variant that its subtype names.
namespace dv {
namespace {

// 1.0 in 16.16 fixed point, so 0x18000 is 1.5.
constexpr Fixed kOne = 0x10000;

struct Decompressor : BandDecompressor {
  WantedFormats formats;
  Fixed gamma = kOne;

  // As the last preflight settled them.
  PictureSize size;
  bool blendsLines;
  bool alwaysBuffers;  // the host asks for it

  // Made for the destination's format, anew after each preflight.
  std::optional<Decoder> decoder;
  // Tells BeginBand whether the decoder still suits the destination; it means something only while
  // there is a decoder.
  FourCC destinationFormat;
  std::vector<u8> buffer;  // for pictures that can't be decoded into the destination itself

  Variant OwnVariant() const {
    // A subtype that names no variant counts as 625x50 with 4:2:0, so the frame size is defined
    // for it too.
    return VariantOf(subtype).value_or(Variant{System::k625x50, Sampling::k420});
  }
  std::size_t FrameSize() const { return FrameBytes(OwnVariant().system); }
};

// BeginBand fills this in and DrawBand reads it back, so both work with the same destination size
// and format.
struct FrameRecord {
  u16 pictureWidth, one;
  u16 width, height;  // of the destination
  FourCC format;
};
static_assert(sizeof(FrameRecord) == 12);

ComponentResult GetCodecInfo(Decompressor* decompressor, CodecTraits* traits) {
  return CopyCodecTraits(decompressor->self, TraitsResource(decompressor->OwnVariant()), traits);
}

ComponentResult GetCompressedSize(Decompressor* decompressor, ImageDescHandle, ParamSlot, ParamSlot,
                                  ParamSlot, u32* size) {
  if (!size) return kBadParameter;
  *size = static_cast<u32>(decompressor->FrameSize());
  return kSuccess;
}

// Compares the codec types alone; size and depth are left to Preflight.
ComponentResult IsDescriptionEquivalent(Decompressor* decompressor, ImageDescHandle description,
                                        Bool8* equivalent) {
  if (!description || !equivalent) return kBadParameter;
  *equivalent = DescriptionOf(description).codecType == decompressor->subtype;
  return kSuccess;
}

// ---- Gamma and buffers -------------------------------------------------------------------------

ComponentResult SetGammaRatio(Decompressor* decompressor, Fixed source, Fixed destination,
                              u32* accepted) {
  // Held between 1/4 and 4: 0x10000 over 0x80000 is 1/8 and becomes 1/4. A decoder takes the ratio
  // when it is made, so an existing one keeps the old ratio until BeginBand replaces it.
  decompressor->gamma = std::clamp<Fixed>(HostFixedDivide(source, destination), kOne / 4, kOne * 4);
  if (accepted) *accepted = 1;
  return kSuccess;
}

ComponentResult GetSourceGamma(Decompressor*, Fixed* gamma) {
  if (!gamma) return kBadParameter;
  *gamma = 144179;  // 2.2
  return kSuccess;
}

ComponentResult GetBufferRequirements(Decompressor*, ImageDescHandle, Fixed, u32,
                                      u32* preferredChunkSize, u32* alignment) {
  if (preferredChunkSize) *preferredChunkSize = 0x100000;
  if (alignment) *alignment = 512;
  return kSuccess;
}

// ---- Drawing -----------------------------------------------------------------------------------

constexpr u32 kHalfSizeAccuracy = 512;  // and below
constexpr u32 kFieldAccuracy = 768;     // and above

ComponentResult Preflight(Decompressor* decompressor, BandDecompressRequest* request) {
  const ImageFormatDesc& description = DescriptionOf(request->description);
  const i16 height = static_cast<i16>(PictureHeight(decompressor->OwnVariant().system));
  // The decoder takes its dimensions from the variant, not from the description, so the two have
  // to agree exactly.
  if ((description.depth != 16 && description.depth != 24) || description.width != kPictureWidth ||
      description.height != height)
    return kDepthUnsupported;

  decompressor->size = PictureSize::kFull;
  decompressor->blendsLines = false;
  // The order matters: a single field at 768 or more gets the field size, anything at 512 or less
  // half size, and the rest full size. A field at 767 is thus decoded in full. Lines are blended
  // only at full size.
  if (request->singleField != 0 && request->accuracy >= kFieldAccuracy)
    decompressor->size = PictureSize::kField;
  else if (request->accuracy <= kHalfSizeAccuracy)
    decompressor->size = PictureSize::kHalf;
  else if (request->lineBlend == 1) {
    decompressor->blendsLines = true;
    request->lineBlendDone = 1;
  }
  // The size may have changed, and a decoder keeps the one it was made with.
  decompressor->decoder.reset();
  request->requestedWidth = WidthOf(decompressor->size);
  request->requestedHeight = HeightOf(decompressor->size, decompressor->OwnVariant().system);

  BandCapabilities& capabilities = *request->capabilities;
  capabilities.wantedDepth = capabilities.extraWidth = capabilities.extraHeight = 0;
  // One band covers the whole picture, since a frame is decoded in one go.
  capabilities.bandHeight = capabilities.bandIncrement = height;
  capabilities.flags = BandCapabilities::kDrawsScaled | BandCapabilities::kDvHints;

  const PixMapExtension* const extension = request->destination.extension;
  decompressor->alwaysBuffers = extension && (extension->flags & PixMapExtension::kMustBuffer);

  if (!decompressor->formats.Start()) return kOutOfMemory;
  for (const FourCC format : {'2vuy', 'yuvs', 'v408', 'r408'}) decompressor->formats.Add(format);
  request->wantedFormats = decompressor->formats.List();
  return kSuccess;
}

ComponentResult BeginBand(Decompressor* decompressor, BandDecompressRequest* request,
                          BandDrawRecord* draw, u32) {
  const std::size_t frameBytes = decompressor->FrameSize();
  // A negative size becomes 0 before the cast, which would otherwise make it huge.
  FrameData data(draw->data, static_cast<std::size_t>(std::max(request->bufferSize, 0)),
                 LoaderOf(*draw));
  if (data.Remaining() < frameBytes || data.Load(frameBytes) != kSuccess) return kBufferTooSmall;
  draw->data = data.Position();

  const Rect& area = request->destinationRect;
  const FourCC format = FormatOf(request->destination);
  const FrameRecord record{static_cast<u16>(DescriptionOf(request->description).width), 1,
                           static_cast<u16>(area.right - area.left),
                           static_cast<u16>(area.bottom - area.top), format};
  FrameRecordOf<FrameRecord>(draw) = record;

  std::optional<Decoder>& decoder = decompressor->decoder;
  // A preflight, another destination format or the host's flag calls for a new decoder. One for a
  // format without a PixelFormat writes 2vuy, and into the buffer.
  if (!decoder || decompressor->destinationFormat != format ||
      (request->conditionFlags & BandDecompressRequest::kNewFormat)) {
    decompressor->destinationFormat = format;
    decoder.emplace(decompressor->OwnVariant(), PixelFormatOf(format).value_or(PixelFormat::k2vuy),
                    decompressor->size, decompressor->gamma / f64{kOne});
  }
  // The decoder writes its full width and height, so a smaller destination can't be decoded into
  // directly.
  const bool takesPicture = PixelFormatOf(format) && record.width >= decoder->Width() &&
                            record.height >= decoder->Height();
  const bool buffers = decompressor->alwaysBuffers || !takesPicture;
  // DrawBand takes an empty buffer as the sign to decode in place, so it has to be emptied when it
  // isn't needed.
  decompressor->buffer.resize(buffers ? decoder->LineBytes() * decoder->Height() : 0);
  return kSuccess;
}

ComponentResult DrawBand(Decompressor* decompressor, BandDrawRecord* draw) {
  // After a preflight there is no decoder until BeginBand has loaded a frame.
  if (!decompressor->decoder) return kOutOfMemory;
  const Decoder& decoder = *decompressor->decoder;
  const std::span<const u8> frame(draw->data, decompressor->FrameSize());

  const FrameRecord& record = FrameRecordOf<FrameRecord>(draw);
  // Widened first, because abs overflows on the most negative value of a narrower type.
  const std::size_t rowBytes = static_cast<std::size_t>(std::abs(i64{draw->rowBytes}));
  const std::size_t lineBytes =
      std::min<std::size_t>(record.width * BytesPerPixel(decoder.Format()), rowBytes);
  if (record.height == 0 || lineBytes == 0) return kSuccess;
  const int width = std::min<int>(record.width, decoder.Width());
  const int height = std::min<int>(record.height, decoder.Height());

  // The decoder writes from the top down. A picture may lie bottom up, as those of Windows do.
  std::vector<u8>& buffer = decompressor->buffer;
  // BeginBand doesn't look at the sign of rowBytes, so the buffer may still be empty here. Growing
  // it sends the picture through the copy below, which can step backwards.
  if (draw->rowBytes < 0) buffer.resize(decoder.LineBytes() * decoder.Height());
  // The last line counts only its pixels and not the padding after them, which may lie outside the
  // destination: 480 lines span 479 * rowBytes + lineBytes.
  const Picture picture =
      buffer.empty() ? Picture{{draw->base, (record.height - 1) * rowBytes + lineBytes}, rowBytes}
                     : Picture{buffer, decoder.LineBytes()};
  if (!decoder.Decode(frame, picture)) return kCodecCannotDo;
  // Blending comes before the copy, so both ways of drawing give the same pixels.
  if (decompressor->blendsLines && PixelFormatOf(record.format))
    BlendLines(decoder.Format(), picture, width, height);
  // Copies no more than either line holds: a 2vuy destination 100 pixels wide takes 200 bytes of
  // each decoded line.
  for (int line = 0; !buffer.empty() && line < height; ++line)
    std::memcpy(draw->base + std::ptrdiff_t{line} * draw->rowBytes,
                &buffer[line * decoder.LineBytes()], std::min(lineBytes, decoder.LineBytes()));
  return kSuccess;
}

// Moves on to the next frame's data.
ComponentResult EndBand(Decompressor* decompressor, BandDrawRecord* draw, Status, u32) {
  draw->data += decompressor->FrameSize();
  return kSuccess;
}

using Selectors = BandDecompressorTable<
    -5, On<-1, OpenBandDecompressor<Decompressor>>, On<-2, CloseBandDecompressor<Decompressor>>,
    Version<0x0003003F>, On<0, GetCodecInfo>, On<7, ForwardSelector7>, On<8, GetCompressedSize>,
    On<16, IsDescriptionEquivalent>, On<40, SetGammaRatio>, On<41, GetSourceGamma>,
    On<54, GetBufferRequirements>, On<512, Preflight>, On<513, SetUpFrameRecord<FrameRecord, 1>>,
    On<514, BeginBand>, On<515, DrawBand>, On<516, EndBand>, Accepted<517>, Accepted<518>>;

}  // namespace
}  // namespace dv

// Selectors that the table doesn't list go on to the base codec.
EXPORTED ComponentResult DVC_DComponentDispatch(ComponentParamBlock* block, void* storage) {
  return DispatchDelegating<dv::Selectors, &BandDecompressor::baseCodec>(block, storage);
}
