#include <algorithm>
#include <atomic>

#include "codecs/compress_request.h"
#include "codecs/jpeg/frame_compressor.h"
#include "host/images.h"
#include "host/offscreens.h"
#include "host/owned_handle.h"
#include "runtime/codec_traits.h"
#include "runtime/dispatch.h"
#include "runtime/instance_record.h"
#include "runtime/system.h"
#include "support/exported.h"
#include "support/scope_exit.h"

// The image compressor 'jpeg' and its Motion-JPEG kin 'mjpa', 'mjpb', 'avr ' and 'dmb1'.

namespace {

using jpeg::HuffmanTables;
using jpeg::Sampling;
using jpeg::SourceFormat;
using jpeg::StreamFormat;

constexpr i16 kGrayDepth = 40;

// One set for the process, built by the first compressor that is opened. Any thread may open one.
const HuffmanTables& InitJpegTablesOnce() {
  static HuffmanTables tables;
  static std::atomic<bool> built = false;
  if (built) return tables;

  const HANDLE mutex =
      CreateMutexA(nullptr, FALSE, "__Brindle_Lumetra_JPEG_Compressor_INIT_MUTEX__");
  WaitForSingleObject(mutex, INFINITE);
  const ScopeExit release([mutex] {
    ReleaseMutex(mutex);
    CloseHandle(mutex);
  });
  if (!built) {
    tables = jpeg::BuildSharedHuffmanTables();
    built = true;
  }
  return tables;
}

struct JpegCompressor {
  Instance self;
  FourCC subtype;
  jpeg::JpegEncoderContext encoder{InitJpegTablesOnce()};
};

ComponentResult JpegOpen(void*, Instance self) {
  ComponentSpec spec;
  if (const Status status = HostComponentGetDescription(self, &spec)) return status;
  InitJpegTablesOnce();  // what may throw must not do so while the record is made
  JpegCompressor* compressor = NewInstanceRecord<JpegCompressor>(self);
  if (!compressor) return kOutOfMemory;

  compressor->subtype = spec.subtype;
  jpeg::JpegEncoderContext& encoder = compressor->encoder;
  encoder.stream = spec.subtype == 'jpeg'   ? StreamFormat::kJpeg
                   : spec.subtype == 'mjpb' ? StreamFormat::kMotionJpegB
                                            : StreamFormat::kMotionJpegA;
  if (encoder.stream != StreamFormat::kJpeg) encoder.sampling = Sampling::k422;
  return kSuccess;
}

ComponentResult JpegClose(JpegCompressor* compressor, Instance) {
  return FreeInstanceRecord(compressor);
}

ComponentResult JpegGetCodecInfo(JpegCompressor* compressor, CodecTraits* traits) {
  const auto copy = [&](i16 id) { return CopyCodecTraits(compressor->self, id, traits); };
  switch (compressor->subtype) {
    case 'jpeg':
      return copy(-19131);
    case 'mjpa':
      return copy(-19113);
    case 'mjpb':
      return copy(-19112);
    case 'avr ':
      return copy(-19110);
    case 'dmb1':
      return copy(-19108);
    default:
      return kBadParameter;
  }
}

ComponentResult JpegCompressionTime(JpegCompressor*, PixMapHandle, const Rect*, i16, u32*,
                                    u32* temporalQuality, u32* time) {
  if (temporalQuality) *temporalQuality = 0;
  if (time) *time = 0;
  return kSuccess;
}

ComponentResult JpegGetMaxCompressionSize(JpegCompressor* compressor, PixMapHandle,
                                          const Rect* rect, i16 depth, u32 quality, u32* size) {
  if (!rect || !size || (depth != 24 && depth != 32 && depth != kGrayDepth)) return kBadParameter;
  *size =
      jpeg::LargestFrame(compressor->encoder, rect->right - rect->left, rect->bottom - rect->top,
                         depth == kGrayDepth, std::min(quality, 1024u));
  return kSuccess;
}

Status AddExtension(ImageDescHandle description, FourCC type, std::span<const u8> bytes) {
  OwnedHandle data;
  if (const Status status =
          HostHandleFromBytes(bytes.data(), data.Out(), static_cast<u32>(bytes.size())))
    return status;
  HostImageDescAddExtension(description, data.Get(), type);
  return kSuccess;
}

ComponentResult JpegPreCompress(JpegCompressor* compressor, FrameCompressRequest* request) {
  const jpeg::JpegEncoderContext& encoder = compressor->encoder;
  const ImageFormatDesc& description = DescriptionOf(request->description);
  BandCapabilities& capabilities = *request->capabilities;
  const u32 format = request->source.pixelFormat;

  if (description.depth == kGrayDepth) {
    capabilities.wantedDepth = request->source.pixelSize == 32 ? 32 : kGrayDepth;
  } else if (description.depth == 24 || description.depth == 32) {
    const bool takenAsIs = format == 'yuvs' || format == 'yuvu' || format == '2vuy' ||
                           format == 'r408' || format == 'v408';
    request->preferredFormat = takenAsIs ? format : 32;
  } else {
    return kBadParameter;
  }
  const bool hasFields = encoder.stream != StreamFormat::kJpeg;
  capabilities.bandHeight = capabilities.bandIncrement = hasFields ? description.height : 16;
  capabilities.extraWidth = capabilities.extraHeight = 0;

  // The description may have been here before, and extensions are only ever added.
  for (const FourCC type : {'fiel', 'gama'})
    HostImageDescRemoveExtension(request->description, type, 1);
  if (hasFields) {
    const u8 order = encoder.fieldCount != 2 ? 0 : encoder.evenRowsFirst ? 1 : 6;
    const u8 fields[] = {encoder.fieldCount, order};
    if (const Status status = AddExtension(request->description, 'fiel', fields)) return status;
  }
  if (const Fixed gamma = HostPixmapGamma(&request->source); gamma != 0 && gamma != -1) {
    u8 bytes[4];
    StoreBig(bytes, gamma);
    if (const Status status = AddExtension(request->description, 'gama', bytes)) return status;
  }
  return kSuccess;
}

// What the pixels of the map are; nothing for those that the encoder can't read.
std::optional<SourceFormat> SourceFormatOf(const PixMap& map) {
  switch (map.pixelSize) {
    case 8:
      return SourceFormat::kGray;
    case 16:
      if (map.pixelFormat == 'yuvs') return SourceFormat::kYuvs;
      if (map.pixelFormat == 'yuvu') return SourceFormat::kYuvu;
      if (map.pixelFormat == '2vuy') return SourceFormat::k2vuy;
      return std::nullopt;
    case 32:
      if (map.pixelFormat == 'v408') return SourceFormat::kV408;
      if (map.pixelFormat == 'r408') return SourceFormat::kR408;
      return SourceFormat::kArgb;
    default:
      return std::nullopt;
  }
}

ComponentResult JpegBandCompress(JpegCompressor* compressor, FrameCompressRequest* request) {
  const ImageFormatDesc& description = DescriptionOf(request->description);
  const auto format = SourceFormatOf(request->source);
  if (!format) return kBadParameter;
  const MapRows rows = RowsOf(request->source);

  jpeg::BandRequest band{};
  band.source = {*format, rows.first, rows.rowBytes, description.width,
                 request->stopLine - request->startLine};
  band.firstBand = request->conditionFlags & FrameCompressRequest::kFirstBand;
  band.lastBand = request->conditionFlags & FrameCompressRequest::kLastBand;
  band.frameHeight = description.height;
  band.gray = description.depth == kGrayDepth;
  band.quality = std::min(request->spatialQuality, 1024u);
  band.horizontalDpi = static_cast<u16>(description.horizontalResolution >> 16);
  band.verticalDpi = static_cast<u16>(description.verticalResolution >> 16);
  const i32 largestFrame = jpeg::LargestFrame(compressor->encoder, description.width,
                                              description.height, band.gray, band.quality);
  band.destination = BufferOf(*request, std::max(largestFrame, 0));
  band.flush = FlusherOf(*request);
  band.progress = ProgressOf(*request);

  u32 frameSize = 0;
  const Status status = jpeg::JpegBandCompress(compressor->encoder, band, frameSize);
  ReportFrame(*request, frameSize);
  return status;
}

ComponentResult JpegSetSampling(JpegCompressor* compressor, i16 horizontalY, i16 verticalY,
                                i16 horizontalCb, i16 verticalCb, i16 horizontalCr,
                                i16 verticalCr) {
  if (horizontalCb != 1 || verticalCb != 1 || horizontalCr != 1 || verticalCr != 1)
    return kBadParameter;
  for (const Sampling sampling : {Sampling::k444, Sampling::k422, Sampling::k420})
    if (McuWidth(sampling) == 8 * horizontalY && McuHeight(sampling) == 8 * verticalY) {
      compressor->encoder.sampling = sampling;
      return kSuccess;
    }
  return kBadParameter;
}

ComponentResult JpegSetRestartInterval(JpegCompressor* compressor, u16 interval) {
  if (compressor->encoder.stream == StreamFormat::kMotionJpegB) return kSelectorUnsupported;
  compressor->encoder.restartInterval = interval;
  return kSuccess;
}

// tableClass: 0 luminance, 1 chrominance; kind: 0 AC, else DC. Null pointers bring the standard
// table back, and so does a table that is refused.
ComponentResult JpegSetHuffmanTable(JpegCompressor* compressor, i16 tableClass, u8 kind,
                                    const u8* counts, const u8* values) {
  if (tableClass != 0 && tableClass != 1) return kBadParameter;
  const int index = (kind == 0 ? jpeg::kLuminanceAc : jpeg::kLuminanceDc) + tableClass;
  auto& inUse = compressor->encoder.huffman[index];
  inUse = InitJpegTablesOnce()[index];
  if (!counts || !values) return kSuccess;
  jpeg::HuffmanTable table;
  std::copy_n(counts, table.counts.size(), table.counts.begin());
  const int valueCount = table.ValueCount();
  if (valueCount > static_cast<int>(table.values.size())) return kBadParameter;
  std::copy_n(values, valueCount, table.values.begin());
  if (kind != 0 && std::any_of(values, values + valueCount, [](u8 size) { return size > 15; }))
    return kBadParameter;
  auto codes = BuildHuffmanCodes(table);
  if (!codes) return kBadParameter;
  inUse = std::move(codes);
  return kSuccess;
}

// 64 steps in natural order; null brings the one of the quality back.
ComponentResult JpegSetQuantTable(JpegCompressor* compressor, i16 tableClass, const u8* table) {
  if (tableClass != 0 && tableClass != 1) return kBadParameter;
  auto& custom = compressor->encoder.quantisers[tableClass];
  custom.reset();
  if (table)
    std::transform(table, table + 64, custom.emplace().begin(),
                   [](u8 step) { return std::max<u8>(step, 1); });
  return kSuccess;
}

using Selectors =
    SelectorTable<Accepted<-7>, Version<0x00030035>, CanDo, On<-2, JpegClose>, On<-1, JpegOpen>,
                  On<0, JpegGetCodecInfo>, On<1, JpegCompressionTime>,
                  On<2, JpegGetMaxCompressionSize>, On<3, JpegPreCompress>, On<4, JpegBandCompress>,
                  Accepted<7>, On<256, JpegSetSampling>, On<257, JpegSetRestartInterval>,
                  On<258, JpegSetHuffmanTable>, On<259, JpegSetQuantTable>>;

}  // namespace

EXPORTED ComponentResult JPEG_CComponentDispatch(ComponentParamBlock* block, void* storage) {
  return Dispatch<Selectors>(block, storage);
}
