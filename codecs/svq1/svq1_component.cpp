/*
 * Connects the SVQ1 encoder to the host's codec calls. The table at the end maps selector numbers
 * to the functions here, which share one Compressor record per open instance. PreCompress must
 * succeed before BandCompress can code a frame: it states what source is wanted and makes the
 * encoder for that size. BandCompress then checks each frame against that size, encodes it and
 * reports the result. The settings calls change only the record, whose settings are handed to the
 * encoder with each frame.
 */
#include <memory>

#include "codecs/shell/codec_traits.h"
#include "codecs/shell/video_request.h"
#include "codecs/svq1/encoder.h"
#include "codecs/svq1/source_planes.h"
#include "codecs/svq1/svq1_dialog.h"
#include "host/handle_bytes.h"
#include "runtime/dispatch.h"
#include "runtime/instance_record.h"
#include "support/exported.h"
#include "support/numbers.h"

namespace svq1 {
namespace {

constexpr i16 kTraitsResource = -18935;

struct Compressor {
  Instance self;
  Settings settings;
  // Of the last pre-compress that succeeded. A size that no header can tell gets no encoder, and
  // its frames are refused.
  int width, height;
  std::unique_ptr<Encoder> encoder;
  // The size last reported to the host, which BandCompress has to tell apart from a buffer limit
  // that the host sets.
  AnsweredSize answeredSize;
};

ComponentResult Open(void*, Instance self) {
  return NewInstanceRecord<Compressor>(self) ? kSuccess : kOutOfMemory;
}

ComponentResult Close(Compressor* compressor, Instance) { return FreeInstanceRecord(compressor); }

ComponentResult GetCodecInfo(Compressor* compressor, CodecTraits* traits) {
  return CopyCodecTraits(compressor->self, kTraitsResource, traits);
}

ComponentResult GetCompressionTime(Compressor*, PixMapHandle, const Rect*, i16, u32* spatialQuality,
                                   u32* temporalQuality, u32* time) {
  // Rounds to whole percents and back to a scale of 1024: 515 is 50 percent and becomes 512, and 6
  // is 1 percent and becomes 10. The host may leave out any of the three pointers.
  if (spatialQuality) *spatialQuality = (PercentOfQuality(*spatialQuality) * 1024 + 50) / 100;
  if (temporalQuality) *temporalQuality = kBestQuality;
  if (time) *time = 0;
  return kSuccess;
}

ComponentResult GetMaxCompressionSize(Compressor*, PixMapHandle, const Rect* rect, i16, u32,
                                      u32* size) {
  // The bound is taken from the rectangle's extent, not from the size given to PreCompress, so it
  // can be asked for beforehand.
  if (!rect || !size) return kBadParameter;
  *size = Saturate<i32>(LargestFrame(rect->right - rect->left, rect->bottom - rect->top));
  return kSuccess;
}

// ---- Settings ----------------------------------------------------------------------------------

ComponentResult GetSettings(Compressor* compressor, Handle settings) {
  if (!settings) return kBadParameter;
  if (const Status status = HostHandleResize(settings, sizeof(Settings))) return status;
  // The handle is dereferenced only now, because resizing may have moved its block.
  std::memcpy(*settings, &compressor->settings, sizeof(Settings));
  return kSuccess;
}

// A value that is refused leaves its bit alone in the record's updates.
Status TakeOver(Settings& stored, Settings& own) {
  // At least one known update bit must be set, though a known bit other than the two handled below
  // is accepted without effect.
  if (stored.type != own.type || !(stored.updates & Settings::kAnyUpdate)) return kBadParameter;
  if (stored.updates & Settings::kReset) {
    // A reset has to stand alone: updates of 3 are refused, and the current settings stay as they
    // are.
    if (stored.updates != Settings::kReset) return kBadParameter;
    own = {};
  } else if (stored.updates & Settings::kFastMode) {
    if (stored.fast > 1) {
      // The record lies in the host's own handle, so the caller sees this. Updates of 0x4002 with
      // a `fast` of 2 come back as 0x4000, naming the member at fault.
      stored.updates = Settings::kFastMode;
      return kBadParameter;
    }
    own.fast = stored.fast;
  }
  return kSuccess;
}

ComponentResult SetSettings(Compressor* compressor, Handle settings) {
  if (!settings) return kBadParameter;
  const std::span<u8> bytes = HandleBytes(settings);
  // An empty handle asks for the defaults. A longer one than the record is accepted, and its
  // excess is ignored.
  if (bytes.empty()) {
    compressor->settings = {};
    return kSuccess;
  }
  if (bytes.size() < sizeof(Settings)) return kBadParameter;
  return TakeOver(*reinterpret_cast<Settings*>(bytes.data()), compressor->settings);
}

// A stored record keeps its members, and is marked so that all of them are taken over.
ComponentResult RequestSettings(Compressor* compressor, Handle settings) {
  // Dereferences the handle anew on each use, since GetSettings may resize it and move the block.
  const auto stored = [&] { return reinterpret_cast<Settings*>(*settings); };
  // The size is tested first, so that no member is read from a block too short to hold it. A
  // record that fails is replaced by the current settings.
  if (HandleBytes(settings).size() != sizeof(Settings) ||
      stored()->type != compressor->settings.type || stored()->fast > 1)
    if (const ComponentResult result = GetSettings(compressor, settings)) return result;
  if (const Status status = ShowFacts(compressor->self)) return status;
  // The reset bit must stay out, or TakeOver would refuse it in company with the others. Of the
  // rest, only kFastMode changes anything.
  stored()->updates = Settings::kAnyUpdate & ~Settings::kReset;
  return SetSettings(compressor, settings);
}

// ---- Sequences ---------------------------------------------------------------------------------

Status AskForSource(FrameCompressRequest& request) {
  const ImageFormatDesc& description = DescriptionOf(request.description);
  const FourCC format = request.source.pixelFormat;
  request.preferredFormat = IsPackedYuv(format) ? format : 0;
  const int depth = description.depth;
  // Lets 0, 8, 16, 24 and 32 through.
  if (depth < 0 || depth > 32 || depth % 8 != 0) return kDepthUnsupported;

  BandCapabilities& capabilities = *request.capabilities;
  capabilities.flags = BandCapabilities::kSvq1Hint;
  capabilities.wantedDepth = depth < 24 ? 24 : 32;
  // The low bits of the negated size are what is missing to the next multiple of 4: a width of 1
  // needs 3 more columns, and a height of 18 needs 2 more rows.
  capabilities.extraWidth = static_cast<i16>(-description.width & (kChromaStep - 1));
  capabilities.extraHeight = static_cast<i16>(-description.height & (kChromaStep - 1));
  // One band takes the whole padded frame. A height of 32767 would pad to 32768, which 16 bits
  // cannot hold.
  capabilities.bandHeight = Saturate<i16>(description.height + capabilities.extraHeight);
  capabilities.bandIncrement = 0;
  return kSuccess;
}

ComponentResult PreCompress(Compressor* compressor, FrameCompressRequest* request) {
  // Everything from the last sequence goes first, so that after a failure below the size stays 0 x
  // 0 and SourceOf refuses the frames.
  compressor->encoder.reset();
  compressor->answeredSize = {};
  compressor->width = compressor->height = 0;
  if (const Status status = AskForSource(*request)) return status;
  const int width = DescriptionOf(request->description).width;
  const int height = DescriptionOf(request->description).height;
  if (std::min(width, height) < 1) return kBadParameter;
  // A larger size still succeeds here; its frames then get kDepthUnsupported from SourceOf.
  if (std::max(width, height) <= kLargestSize)
    compressor->encoder = std::make_unique<Encoder>(width, height);
  compressor->width = width;
  compressor->height = height;
  return kSuccess;
}

Status SourceOf(const FrameCompressRequest& request, const Compressor& compressor,
                macroblocks::SourcePixels& source) {
  const ImageFormatDesc& description = DescriptionOf(request.description);
  // The size and format are checked before the encoder, so a mismatch is kBadParameter even where
  // there is no encoder. Formats that ConvertSource cannot read are stopped here.
  if (description.width != compressor.width || description.height != compressor.height ||
      !IsTrueColourOrYuv(request.source) || SourcePixelsOf(request, source) != kSuccess)
    return kBadParameter;
  return compressor.encoder ? kSuccess : kDepthUnsupported;
}

ComponentResult BandCompress(Compressor* compressor, FrameCompressRequest* request) {
  const Progress progress = ProgressOf(*request);
  progress.Open();
  FrameRequest frame{.rate = RateRequestOf(*request), .forcesKeyFrame = AsksForKeyFrame(*request)};
  if (const Status status = SourceOf(*request, *compressor, frame.source)) return status;

  // The request carries the buffer's limit in and the coded size out, so this must come before
  // BufferOf reads it.
  compressor->answeredSize.TakeBack(*request);
  // The same bound that GetMaxCompressionSize gives the host.
  const auto room = static_cast<std::size_t>(LargestFrame(compressor->width, compressor->height));
  EncodedFrame encoded;
  // A frame that fails leaves here without an answered size, a report or the closing progress
  // message.
  if (const Status status = compressor->encoder->Encode(frame, compressor->settings,
                                                        BufferOf(*request, room), encoded))
    return status;
  compressor->answeredSize.Answer(*request, encoded.size);
  ReportWholeFrame(*request, static_cast<u32>(encoded.size), encoded.similarity);
  progress.Close();
  return kSuccess;
}

// Can-do says yes to this selector, and it still does nothing.
ComponentResult Refuse(Compressor*, void*) { return kSelectorUnsupported; }

using Selectors =
    SelectorTable<On<-1, Open>, On<-2, Close>, CanDo, Version<Settings{}.version>,
                  On<0, GetCodecInfo>, On<1, GetCompressionTime>, On<2, GetMaxCompressionSize>,
                  On<3, PreCompress>, On<4, BandCompress>, Accepted<7>, On<11, RequestSettings>,
                  On<12, GetSettings>, On<13, SetSettings>, On<26, Refuse>>;

}  // namespace
}  // namespace svq1

EXPORTED ComponentResult SVC_ComponentDispatch(ComponentParamBlock* block, void* storage) {
  return Dispatch<svq1::Selectors>(block, storage);
}
