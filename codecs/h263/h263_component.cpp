/*
 * Offers the H.263 encoder to the host as a compressor component. The host's calls arrive by
 * selector number and are passed on to functions that share one Compressor record for each open
 * instance. The settings and the size of the source decide on the picture format; PreCompress
 * tells the host how to deliver the pixels and makes or keeps the encoder for that format.
 * BandCompress then codes a frame with it, and fails if no PreCompress has come before.
 */
#include "codecs/h263/encoder.h"
#include "codecs/h263/h263_dialog.h"
#include "codecs/h263/settings.h"
#include "codecs/shell/block_store.h"
#include "codecs/shell/codec_traits.h"
#include "codecs/shell/frame_exchange.h"
#include "codecs/shell/options_dialog.h"
#include "dialogs/summary_line.h"
#include "host/length_prefixed.h"
#include "host/runtime_services.h"
#include "runtime/dispatch.h"
#include "runtime/instance_record.h"
#include "support/exported.h"

namespace h263 {
namespace {

constexpr i16 kTraitsResource = -19104, kTextsResource = -19129;
// The values are the indexes of the strings in kTextsResource, counted from 1, so their order must
// match the resource.
enum Text : i16 { kSizeLine = 1, kCifName, kQcifName, kSubQcifName, kRefreshLine };

// The state of one open instance. The encoder holds the running sequence, so dropping it makes the
// next frame start a new one.
struct Compressor {
  Instance self;
  Settings settings;
  Stored<Encoder> encoder;  // from the first pre-compress on
  int bandsUnderWay;
};

struct FixedSize {
  SizeClass sizeClass;
  PictureFormat format;
  Text name;
};
constexpr FixedSize kFixedSizes[] = {{SizeClass::kSubQcif, kSubQcif, kSubQcifName},
                                     {SizeClass::kQcif, kQcif, kQcifName},
                                     {SizeClass::kCif, kCif, kCifName}};

// Gives null for kBySource as well as for a class that is not in the table; PreCompress has to
// tell the two apart.
const FixedSize* FixedSizeOf(const Settings& settings) {
  const auto* found = std::ranges::find(kFixedSizes, settings.sizeClass, &FixedSize::sizeClass);
  return found == std::end(kFixedSizes) ? nullptr : found;
}

PictureFormat FormatOf(const Settings& settings, Size source) {
  const FixedSize* fixed = FixedSizeOf(settings);
  return fixed ? fixed->format : FormatFor(source);
}

// A record that exists already is kept, so a repeated call does not lose its settings or encoder.
ComponentResult Open(Compressor* compressor, Instance self) {
  return compressor || NewInstanceRecord<Compressor>(self) ? kSuccess : kOutOfMemory;
}

ComponentResult Close(Compressor* compressor, Instance) { return FreeInstanceRecord(compressor); }

// ---- Settings ----------------------------------------------------------------------------------

ComponentResult GetSettings(Compressor* compressor, Handle container) {
  return WriteSettings(compressor->settings, container);
}

ComponentResult SetSettings(Compressor* compressor, Handle container) {
  return ReadSettings(container, compressor->settings);
}

ComponentResult RequestSettings(Compressor* compressor, Handle container, const Rect*,
                                DialogFilterProc filter) {
  constexpr std::size_t kLargestBlank = 10;  // bytes that count as no settings yet
  if (!container) return kBadParameter;
  // Works on a copy, so neither a container that cannot be read nor a dialog without a choice
  // changes the settings in use.
  Settings settings = compressor->settings;
  // A container this small is taken as empty, and the dialog then starts from the compressor's own
  // settings.
  if (HandleBytes(container).size() > kLargestBlank)
    if (const Status status = ReadSettings(container, settings)) return status;
  return RunOptionsDialog(compressor->self, kOptionsDialog, filter, settings, ShowOptions, ApplyHit,
                          [&](const Settings& chosen) {
                            compressor->settings = chosen;
                            return WriteSettings(chosen, container);
                          });
}

ComponentResult GetSettingsAsText(Compressor* compressor, Handle* text) {
  if (!text) return kBadParameter;
  *text = nullptr;
  // The first failure sticks: later loads are skipped and give an empty string from the zeroed
  // buffer, and the text is handed out only if every load went well.
  Status status = kSuccess;
  const auto load = [&](Text index) {
    u8 loaded[256] = {};
    if (!status)
      status = HostComponentLoadIndexedString(compressor->self, loaded, kTextsResource, index);
    return std::string(TextOf(loaded));
  };
  std::string lines;
  if (const FixedSize* fixed = FixedSizeOf(compressor->settings))
    lines = ReplaceCaretZero(load(kSizeLine), load(fixed->name));
  if (compressor->settings.gradualRefresh) lines += load(kRefreshLine) + '\r';
  if (!status) *text = NewHandle({reinterpret_cast<const u8*>(lines.data()), lines.size()}).Take();
  return status;
}

// ---- Compression -------------------------------------------------------------------------------

ComponentResult GetCodecInfo(Compressor* compressor, CodecTraits* traits) {
  return CopyCodecTraits(compressor->self, kTraitsResource, traits);
}

ComponentResult GetCompressionTime(Compressor*, PixMapHandle, const Rect*, i16, u32*,
                                   u32* temporalQuality, u32* time) {
  if (temporalQuality) *temporalQuality = kPredictedTemporalQuality;
  if (time) *time = 0;
  return kSuccess;
}

// Four bytes for each luma sample, so 4 * 128 * 96 = 49152 for the smallest format. Compress
// limits its buffer by the same number that the host is told here, and the two must stay equal.
u32 LargestFrame(PictureFormat format) { return 4 * format.LumaSamples(); }

ComponentResult GetMaxCompressionSize(Compressor* compressor, PixMapHandle, const Rect* rect, i16,
                                      u32, u32* size) {
  if (!rect || !size) return kBadParameter;
  const Size source{rect->right - rect->left, rect->bottom - rect->top};
  *size = LargestFrame(FormatOf(compressor->settings, source));
  return kSuccess;
}

// Fills in the host's instructions for one frame. Asking for bands as high as the picture format
// makes the host send the frame in one piece.
void AskForSource(FrameCompressRequest& request, Size source, PictureFormat format, bool scaled) {
  BandCapabilities& capabilities = *request.capabilities = {};
  capabilities.flags = BandCapabilities::kH263Hints;
  capabilities.bandHeight = capabilities.bandIncrement = static_cast<i16>(format.height);
  const Size fitted = scaled ? ScaledInto(format, source) : source;
  if (scaled) {
    capabilities.flags |= BandCapabilities::kScaleSource;
    request.scaledWidth = fitted.width;
    request.scaledHeight = fitted.height;
  }

  // Depths 16 and 24 are taken as they are, any other RGB depth as 32. Packed YUV keeps its format
  // only if its size stays the same: 176 x 100 in QCIF does, while 64 x 48 has to be enlarged and
  // is asked for in 16 bits.
  const i16 depth = request.source.pixelSize;
  request.preferredFormat = 0;
  if (!IsPackedYuv(request.source.pixelFormat))
    capabilities.wantedDepth = depth == 16 || depth == 24 ? depth : 32;
  else if (fitted == source)
    request.preferredFormat = request.source.pixelFormat;
  else  // the host scales RGB only
    capabilities.wantedDepth = 16;
}

// A source for the same picture format goes on with the sequence.
ComponentResult PreCompress(Compressor* compressor, FrameCompressRequest* request) {
  const bool fixed = compressor->settings.sizeClass != SizeClass::kBySource;
  // Catches a size class that settings can hold but the table does not know.
  if (fixed && !FixedSizeOf(compressor->settings)) return kCodecCannotDo;
  const Size source = DescribedSize(*request);
  if (source.width < 1 || source.height < 1) return kBadParameter;
  const PictureFormat format = FormatOf(compressor->settings, source);
  // Chosen sizes are always filled; by source, scaling happens only if the format is too small. So
  // 640 x 480 becomes 352 x 264 in CIF, while 129 x 96 goes into QCIF unscaled.
  AskForSource(*request, source, format, fixed || !format.Holds(source));

  const DataRateParams* limit = request->dataRate;
  // A key frame interval counts only together with a data rate. The encoder receives it once, when
  // it is made, and keeps it if a later call finds the same format.
  const u32 keyFrameRate = limit && limit->dataRate > 0 ? limit->keyFrameRate : 0;
  Stored<Encoder>& encoder = compressor->encoder;
  // Pictures of another size cannot be predicted from the old ones, so a change of format starts a
  // new sequence.
  if (encoder && encoder->Format() != format) encoder.reset();
  if (!encoder) encoder = NewStored<Encoder>(format, keyFrameRate);
  if (!encoder) return kOutOfMemory;

  ImageFormatDesc& description = DescriptionOf(request->description);
  // Raises the version to at least 2 and leaves a higher one alone.
  if (description.version < 2) description.version = 2;
  return kSuccess;
}

Status Compress(Compressor& compressor, FrameCompressRequest& request) {
  if (!compressor.encoder) return kBadParameter;
  Encoder& encoder = *compressor.encoder;
  macroblocks::SourcePixels source;
  if (const Status status = SourcePixelsOf(request, source)) return status;

  CodedFrame coded;
  const Status status =
      encoder.Encode(FrameOf(request, source),
                     compressor.settings.gradualRefresh ? Refresh::kGradual : Refresh::kByKeyFrames,
                     BufferOf(request, LargestFrame(encoder.Format())), coded);
  // Returns before anything is reported, so after a failure the data size and similarity in the
  // request are still those of the frame before.
  if (status != kSuccess) return status;
  ReportTemporalQuality(request, coded.kind);
  ReportWholeFrame(request, static_cast<u32>(coded.size), SimilarityOf(coded.kind));
  return kSuccess;
}

// A frame is one band, and too quick to be stopped.
ComponentResult BandCompress(Compressor* compressor, FrameCompressRequest* request) {
  // Progress is closed and the completion procedure called on failure too, so the host gets an end
  // for each frame it hands in. The count goes down only after the completion procedure returns:
  // IsBusy answers 1 from inside it and 0 by the time progress closes.
  const Progress progress = ProgressOf(*request);
  progress.Open();
  ++compressor->bandsUnderWay;
  const Status status = Compress(*compressor, *request);
  if (const CodecCompletionRecord completion = request->completion; completion.proc)
    completion.proc(status, CodecCompletionRecord::kAllDone, completion.refCon);
  --compressor->bandsUnderWay;
  progress.Close();
  return status;
}

ComponentResult IsBusy(Compressor* compressor, ImageSequence) {
  if (compressor->bandsUnderWay == 0) return 0;
  // Gives the host time to run while it polls for the end of a band.
  HostRuntimeIdle();
  return 1;
}

using Selectors =
    SelectorTable<On<-1, Open>, On<-2, Close>, CanDo, Version<0x00030016>, On<0, GetCodecInfo>,
                  On<1, GetCompressionTime>, On<2, GetMaxCompressionSize>, On<3, PreCompress>,
                  On<4, BandCompress>, On<7, IsBusy>, On<11, RequestSettings>, On<12, GetSettings>,
                  On<13, SetSettings>, On<26, GetSettingsAsText>>;

}  // namespace
}  // namespace h263

// The single entry point for the host, exported by name. Dispatch looks the selector up in the
// table, where negative numbers open, close and describe the component.
EXPORTED ComponentResult H263_CComponentDispatch(ComponentParamBlock* block, void* storage) {
  return Dispatch<h263::Selectors>(block, storage);
}
