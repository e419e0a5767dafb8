/*
 * Exposes the SVQ3 encoder as an image compressor component: Dispatch routes the numbered calls to
 * the functions here, which work on the instance's Compressor record. PreCompress begins a
 * sequence by telling the caller what source it wants, building the Encoder and storing its
 * sequence header in the image description; BandCompress then turns one source picture into one
 * coded frame. The settings live in the record and go into each Encode call, so a settings call
 * between frames acts on the next one. BandCompress needs a PreCompress that succeeded, since the
 * encoder exists only after that.
 */
#include <memory>

#include "codecs/shell/codec_traits.h"
#include "codecs/shell/video_request.h"
#include "codecs/svq3/encoder.h"
#include "codecs/svq3/svq3_dialog.h"
#include "host/handle_bytes.h"
#include "host/images.h"
#include "runtime/dispatch.h"
#include "runtime/instance_record.h"
#include "support/byte_reader.h"
#include "support/exported.h"
#include "support/numbers.h"

namespace svq3 {
namespace {

constexpr i16 kTraitsResource = -18194;
constexpr FourCC kPlanarFormat = 'syuv';
constexpr FourCC kExtensionType = 'SMI ', kHeaderTag = 'SEQH';

// One per open instance, made by Open and freed by Close. A null encoder means that no sequence is
// under way, and BandCompress then refuses frames.
struct Compressor {
  Instance self;
  Settings settings;
  std::unique_ptr<Encoder> encoder;  // of the last pre-compress
  AnsweredSize answeredSize;
};

ComponentResult Open(void*, Instance self) {
  return NewInstanceRecord<Compressor>(self) ? kSuccess : kOutOfMemory;
}

ComponentResult Close(Compressor* compressor, Instance) { return FreeInstanceRecord(compressor); }

ComponentResult GetCodecInfo(Compressor* compressor, CodecTraits* traits) {
  return CopyCodecTraits(compressor->self, kTraitsResource, traits);
}

// Leaves the spatial quality as it came and sets the temporal quality to the best. Both pointers
// are required although only one is written through; the time is optional and answered with 0.
ComponentResult GetCompressionTime(Compressor*, PixMapHandle, const Rect*, i16, u32* spatialQuality,
                                   u32* temporalQuality, u32* time) {
  if (!spatialQuality || !temporalQuality) return kBadParameter;
  *temporalQuality = kBestQuality;
  if (time) *time = 0;
  return kSuccess;
}

// The bound counts whole macroblocks: 640 by 480 gives 614400 bytes, and 1 by 17 gives 1024, as 16
// by 32 does. For 32767 by 32767 it no longer fits a signed 32-bit number, so Saturate answers
// INT32_MAX instead of a wrapped size.
ComponentResult GetMaxCompressionSize(Compressor*, PixMapHandle, const Rect* rect, i16, u32,
                                      u32* size) {
  if (!rect || !size) return kBadParameter;
  *size = Saturate<i32>(LargestFrame(rect->right - rect->left, rect->bottom - rect->top));
  return kSuccess;
}

// ---- Settings ----------------------------------------------------------------------------------

ComponentResult GetSettings(Compressor* compressor, Handle settings) {
  if (!settings) return kBadParameter;
  // The handle is enlarged but not cut, so a larger one keeps its size and whatever follows the
  // settings.
  if (HostHandleSize(settings) < sizeof(Settings))
    if (const Status status = HostHandleResize(settings, sizeof(Settings))) return status;
  std::memcpy(*settings, &compressor->settings, sizeof(Settings));
  return kSuccess;
}

// Whatever the handle holds, it brings the defaults back.
ComponentResult SetSettings(Compressor* compressor, Handle) {
  compressor->settings = {};
  return kSuccess;
}

ComponentResult RequestSettings(Compressor* compressor, Handle settings) {
  if (!settings) return kBadParameter;
  const std::span<const u8> stored = HandleBytes(settings);
  // The size is compared first, so the length word is read only from a record of the right size.
  // Any other handle, a longer one too, is resized and filled with the current settings;
  // GetSettings cannot fail after that, so its result is not needed.
  if (stored.size() != sizeof(Settings) || ByteReader(stored).Little<u32>() != sizeof(Settings)) {
    if (const Status status = HostHandleResize(settings, sizeof(Settings))) return status;
    GetSettings(compressor, settings);
  }
  ShowFacts(compressor->self);  // the record is sound without the dialog too
  return kSuccess;
}

// ---- The beginning of a sequence ---------------------------------------------------------------

Status AskForSource(FrameCompressRequest& request, int width, int height) {
  const FourCC format = request.source.pixelFormat;
  // A packed YUV or planar source is asked for again as it is. For other formats the answer is 0,
  // and wantedDepth below tells the wish.
  request.preferredFormat = IsPackedYuv(format) || format == kPlanarFormat ? format : 0;
  const u32 depth = request.source.pixelSize;
  // Lets 1, 2, 4, 8, 16, 24 and 32 through. A depth of 0 has no bit set and -8 becomes huge once
  // unsigned, so both are refused, as 15 and 40 are.
  if (depth != 24 && !(depth <= 32 && std::has_single_bit(depth))) return kDepthUnsupported;

  BandCapabilities& capabilities = *request.capabilities;
  capabilities.flags |= BandCapabilities::kSvq3Hint;
  capabilities.wantedDepth = depth == 32 ? 32 : 24;
  // One band is the whole picture, which is why BandCompress codes a full frame per call. An odd
  // side asks for one more pixel: 17 by 20 gives extraWidth 1 and extraHeight 0.
  capabilities.bandHeight = static_cast<i16>(height);
  capabilities.bandIncrement = 0;
  capabilities.extraWidth = static_cast<i16>(width & 1);
  capabilities.extraHeight = static_cast<i16>(height & 1);
  return kSuccess;
}

// Extensions of that type may hold other things, which stay.
Status RemoveSequenceHeader(ImageDescHandle description) {
  i32 count = 0;
  if (const Status status = HostImageDescCountExtensions(description, kExtensionType, &count))
    return status;
  // Indexes begin at 1. Stopping at the first match is enough, because StoreSequenceHeader removes
  // the old header before it adds one; count would be out of date after the removal anyway.
  for (i32 index = 1; index <= count; ++index) {
    OwnedHandle data;
    if (const Status status =
            HostImageDescGetExtension(description, data.Out(), kExtensionType, index))
      return status;
    if (ByteReader(HandleBytes(data.Get())).Big<FourCC>() == kHeaderTag)
      return HostImageDescRemoveExtension(description, kExtensionType, index);
  }
  return kSuccess;
}

// Wraps the header as tag, big-endian length and bytes, such as SEQH 0 0 0 2 DD C0 for 320 by 240
// with third pels. The old header goes first, so repeated calls leave a single one.
Status StoreSequenceHeader(ImageDescHandle description, const SequenceHeader& header) {
  const std::vector<u8> bytes = BytesOf(header);
  std::vector<u8> extension(8 + bytes.size());
  ByteWriter writer(extension);
  writer.Big(kHeaderTag);
  writer.Big(static_cast<u32>(bytes.size()));
  writer.Bytes(bytes);
  const OwnedHandle data = NewHandle(extension);
  Status status = RemoveSequenceHeader(description);
  if (status == kSuccess)
    status = HostImageDescAddExtension(description, data.Get(), kExtensionType);
  // Out of memory is passed on as it is; every other failure comes back as a bad parameter.
  return status == kSuccess || status == kOutOfMemory ? status : kBadParameter;
}

// Without its header nobody could decode a sequence, so there is none after a failure.
ComponentResult PreCompress(Compressor* compressor, FrameCompressRequest* request) {
  // The old encoder goes before anything can fail, so each early return below leaves BandCompress
  // refusing frames.
  compressor->encoder.reset();
  compressor->answeredSize = {};
  const int width = DescriptionOf(request->description).width;
  const int height = DescriptionOf(request->description).height;
  if (const Status status = AskForSource(*request, width, height)) return status;
  if (std::min(width, height) < 1) return kBadParameter;
  // The sequence header has 12 bits for each side, hence the limit of 4095.
  if (std::max(width, height) > kLargestSize) return kDepthUnsupported;

  auto encoder = std::make_unique<Encoder>(width, height, compressor->settings);
  if (const Status status = StoreSequenceHeader(request->description, encoder->Header()))
    return status;
  compressor->encoder = std::move(encoder);
  return kSuccess;
}

// ---- Frames ------------------------------------------------------------------------------------

// The chroma planes follow the luma, with half its row bytes.
Status PlanesIn(const PixMap& map, int width, int height, Source& source) {
  const auto [first, rowBytes] = RowsOf(map);
  if (rowBytes < width) return kBadParameter;
  // With 16 rows of 48 bytes, cb begins at 16 * 48 = 768 and cr 8 rows of 24 bytes later, at 960,
  // which is 20 luma rows from the start.
  const ConstSamples luma{first, rowBytes}, cb{luma.Row(height), rowBytes / 2};
  source = ConstPicture{{luma, width, height},
                        {cb, width / 2, height / 2},
                        {cb.At(0, height / 2), width / 2, height / 2}};
  return kSuccess;
}

// The caller can change the description after PreCompress, so its size is compared with the
// sequence for each frame. The source may be larger than the picture but not smaller.
Status SourceOf(const FrameCompressRequest& request, const SequenceHeader& sequence,
                Source& source) {
  const ImageFormatDesc& description = DescriptionOf(request.description);
  const PixMap& map = request.source;
  if (description.width != sequence.width || description.height != sequence.height ||
      map.bounds.right - map.bounds.left < sequence.width ||
      map.bounds.bottom - map.bounds.top < sequence.height)
    return kBadParameter;
  if (FormatOf(map) == kPlanarFormat) return PlanesIn(map, sequence.width, sequence.height, source);
  if (!IsTrueColourOrYuv(map)) return kDepthUnsupported;
  return SourcePixelsOf(request, source.emplace<macroblocks::SourcePixels>());
}

ComponentResult BandCompress(Compressor* compressor, FrameCompressRequest* request) {
  if (!compressor->encoder) return kBadParameter;
  Encoder& encoder = *compressor->encoder;
  const SequenceHeader& sequence = encoder.Header();
  FrameRequest frame{.rate = RateRequestOf(*request),
                     .forcesKeyFrame = AsksForKeyFrame(*request),
                     .packetSize = request->packetSize,
                     .fast = (request->callerFlags & FrameCompressRequest::kFast) != 0};
  // Settled before progress opens, so a refused source sends no progress messages.
  if (const Status status = SourceOf(*request, sequence, frame.source)) return status;

  const Progress progress = ProgressOf(*request);
  progress.Open();
  // A coded frame leaves its own size in the request's bufferSize, so this has to run before
  // BufferOf reads the request.
  compressor->answeredSize.TakeBack(*request);
  // The bound that GetMaxCompressionSize answers for the same width and height.
  const auto room = static_cast<std::size_t>(LargestFrame(sequence.width, sequence.height));
  CodedFrame coded;
  if (const Status status =
          encoder.Encode(frame, compressor->settings, BufferOf(*request, room), coded))
    return status;
  compressor->answeredSize.Answer(*request, coded.size);
  ReportWholeFrame(*request, static_cast<u32>(coded.size), SimilarityOf(coded.kind));
  progress.Close();
  return kSuccess;
}

using Selectors =
    SelectorTable<On<-1, Open>, On<-2, Close>, CanDo, Version<0x00032005>, On<0, GetCodecInfo>,
                  On<1, GetCompressionTime>, On<2, GetMaxCompressionSize>, On<3, PreCompress>,
                  On<4, BandCompress>, Accepted<7>, On<11, RequestSettings>, On<12, GetSettings>,
                  On<13, SetSettings>>;

}  // namespace
}  // namespace svq3

// The exported entry point; the Selectors table decides which of the functions above gets the
// call.
EXPORTED ComponentResult SMC_ComponentDispatch(ComponentParamBlock* block, void* storage) {
  return Dispatch<svq3::Selectors>(block, storage);
}
