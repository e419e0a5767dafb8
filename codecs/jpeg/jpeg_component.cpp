/*
 * Answers the host's calls for one compressor instance: a selector table routes each call to a
 * handler, which works on the record that JpegOpen made. The settings calls and the selectors from
 * 256 up change the encoder context in that record. The size promise and the band handler both
 * read it, so a change counts from their next call on. The band handler puts the host's request
 * into the encoder's terms, lets it compress and reports the size of the frame. Joining fields
 * works on finished frames and takes only the subtype and the kind of stream from the record.
 */
#include <algorithm>
#include <atomic>

#include "codecs/jpeg/field_exchange.h"
#include "codecs/jpeg/frame_compressor.h"
#include "codecs/jpeg/jpeg_dialog.h"
#include "codecs/jpeg/quant_segments.h"
#include "codecs/shell/codec_traits.h"
#include "codecs/shell/compress_request.h"
#include "codecs/shell/options_dialog.h"
#include "codecs/shell/settings_container.h"
#include "host/handle_bytes.h"
#include "host/image_codecs.h"
#include "host/images.h"
#include "host/offscreens.h"
#include "host/owned_handle.h"
#include "runtime/dispatch.h"
#include "runtime/instance_record.h"
#include "runtime/system.h"
#include "support/exported.h"
#include "support/scope_exit.h"

// The image compressor 'jpeg' and its Motion-JPEG kin 'mjpa', 'mjpb', 'avr ' and 'dmb1'.

namespace {

using jpeg::Sampling;
using jpeg::SourceFormat;
using jpeg::StreamFormat;

// The depth by which a description asks for a gray picture; the source may have 32-bit pixels all
// the same.
constexpr i16 kGrayDepth = 40;

// The first compressor that is opened has the tables made, and other processes wait for that.
void InitJpegTablesOnce() {
  // Set last, so whoever reads true finds the tables made. Threads that read false together wait
  // for the mutex in turn, and the later ones find the static tables there already.
  static std::atomic<bool> built = false;
  if (built) return;
  const HANDLE mutex =
      CreateMutexA(nullptr, FALSE, "__Brindle_Lumetra_JPEG_Compressor_INIT_MUTEX__");
  WaitForSingleObject(mutex, INFINITE);
  // The mutex is released before its handle is closed, and this also happens when making the
  // tables throws.
  const ScopeExit release([mutex] {
    ReleaseMutex(mutex);
    CloseHandle(mutex);
  });
  jpeg::StandardHuffmanTables();
  built = true;
}

// The state of one open instance. encoder is what compression reads, settings is what the settings
// calls hand back; the field count, the field order and the RTP mode stand in both, and UseOptions
// keeps them in step.
struct JpegCompressor {
  Instance self;
  FourCC subtype;
  jpeg::JpegEncoderContext encoder{};
  jpeg::Settings settings{};
  jpeg::CustomQuantTables clientTables{};  // of selector 259; they outlast those of the settings

  jpeg::Attachments Attachments() const { return {settings.exif, settings.iccProfile}; }
};

// The first parameter is a plain pointer because there is no record yet; the later handlers get
// the one made here.
ComponentResult JpegOpen(void*, Instance self) {
  ComponentSpec spec;
  if (const Status status = HostComponentGetDescription(self, &spec)) return status;
  InitJpegTablesOnce();  // what may throw must not do so while the record is made
  JpegCompressor* compressor = NewInstanceRecord<JpegCompressor>(self);
  if (!compressor) return kOutOfMemory;

  compressor->subtype = spec.subtype;
  jpeg::JpegEncoderContext& encoder = compressor->encoder;
  // 'mjpa', 'avr ' and 'dmb1' all end in the last case. They differ only by the subtype, which is
  // why the record keeps that as well.
  encoder.stream = spec.subtype == 'jpeg'   ? StreamFormat::kJpeg
                   : spec.subtype == 'mjpb' ? StreamFormat::kMotionJpegB
                                            : StreamFormat::kMotionJpegA;
  // Motion-JPEG starts with 4:2:2, 'jpeg' with the default of the context; JpegSetSampling can
  // change either.
  if (encoder.stream != StreamFormat::kJpeg) encoder.sampling = Sampling::k422;
  return kSuccess;
}

ComponentResult JpegClose(JpegCompressor* compressor, Instance) {
  return FreeInstanceRecord(compressor);
}

ComponentResult JpegGetCodecInfo(JpegCompressor* compressor, CodecTraits* traits) {
  const auto copy = [&](i16 id) { return CopyCodecTraits(compressor->self, id, traits); };
  // The subtype decides and not the kind of stream, as three subtypes share Motion-JPEG A but have
  // traits of their own.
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
  // JPEG frames don't build on one another, so there is no temporal quality to offer. The unnamed
  // pointer before it is left as the caller set it, and either of these two may be null.
  if (temporalQuality) *temporalQuality = 0;
  if (time) *time = 0;
  return kSuccess;
}

ComponentResult JpegGetMaxCompressionSize(JpegCompressor* compressor, PixMapHandle,
                                          const Rect* rect, i16 depth, u32 quality, u32* size) {
  // The answer follows from the present sampling, tables and attachments, so a caller has to ask
  // again after changing any of them. The colour profile is counted even where the band handler
  // will leave it out, which can make the promise too large but not too small.
  if (!rect || !size || (depth != 24 && depth != 32 && depth != kGrayDepth)) return kBadParameter;
  *size =
      jpeg::LargestFrame(compressor->encoder, rect->right - rect->left, rect->bottom - rect->top,
                         depth == kGrayDepth, std::min(quality, 1024u), compressor->Attachments());
  return kSuccess;
}

Status AddExtension(ImageDescHandle description, FourCC type, std::span<const u8> bytes) {
  OwnedHandle data;
  if (const Status status =
          HostHandleFromBytes(bytes.data(), data.Out(), static_cast<u32>(bytes.size())))
    return status;
  // Get only lends the handle: data still owns it after the call.
  return HostImageDescAddExtension(description, data.Get(), type);
}

// Runs before the bands and tells the host which pixels and what height of band to deliver. For
// gray the answer is in wantedDepth and preferredFormat is cleared; for colour it is in
// preferredFormat and wantedDepth stays as it came.
ComponentResult JpegPreCompress(JpegCompressor* compressor, FrameCompressRequest* request) {
  const jpeg::JpegEncoderContext& encoder = compressor->encoder;
  const ImageFormatDesc& description = DescriptionOf(request->description);
  BandCapabilities& capabilities = *request->capabilities;
  const u32 format = request->source.pixelFormat;

  if (description.depth == kGrayDepth) {
    // A 32-bit source can stay as it is, since the encoder makes gray from it; anything else is
    // asked for as 8-bit gray.
    capabilities.wantedDepth = request->source.pixelSize == 32 ? 32 : kGrayDepth;
    request->preferredFormat = 0;
  } else if (description.depth == 24 || description.depth == 32) {
    const bool takenAsIs = format == 'yuvs' || format == 'yuvu' || format == '2vuy' ||
                           format == 'r408' || format == 'v408';
    // 32 asks for ARGB, which is also what SourceFormatOf takes a 32-bit map for when its format
    // has no case of its own.
    request->preferredFormat = takenAsIs ? format : 32;
  } else {
    return kBadParameter;
  }
  const bool hasFields = encoder.stream != StreamFormat::kJpeg;
  // The second field starts again at the top of the picture, so Motion-JPEG needs all rows in one
  // band. For 'jpeg', 16 rows hold whole rows of MCUs with each sampling, as those are 8 or 16
  // high.
  capabilities.bandHeight = capabilities.bandIncrement = hasFields ? description.height : 16;
  capabilities.extraWidth = capabilities.extraHeight = 0;

  // The description may have been here before, and extensions are only ever added.
  for (const FourCC type : {'fiel', 'gama'})
    HostImageDescRemoveExtension(request->description, type, 1);
  if (hasFields) {
    // The second byte is 0 for a single field, 1 when the even rows come first and 6 when the odd
    // ones do: two fields with the even rows first give 2, 1.
    const u8 order = encoder.fieldCount != 2 ? 0 : encoder.evenRowsFirst ? 1 : 6;
    const u8 fields[] = {encoder.fieldCount, order};
    if (const Status status = AddExtension(request->description, 'fiel', fields)) return status;
  }
  // A gamma of 0 or -1 is not recorded, and the description is then left without one. Others are
  // written as big-endian 16.16 numbers: 2.2 is 0x00023333 and gives the bytes 00 02 33 33.
  if (const Fixed gamma = HostPixmapGamma(&request->source); gamma != 0 && gamma != -1) {
    u8 bytes[4];
    StoreBig(bytes, gamma);
    if (const Status status = AddExtension(request->description, 'gama', bytes)) return status;
  }
  return kSuccess;
}

// What the pixels of the map are; nothing for those that the encoder can't read.
std::optional<SourceFormat> SourceFormatOf(const PixMap& map) {
  // The size of a pixel decides first. An unknown format of 16 bits is refused, while one of 32
  // bits counts as ARGB and one of 8 bits as gray.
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

// Colour management refuses a picture whose profile is for another kind.
bool Suits(std::span<const u8> iccProfile, i16 depth) {
  if (iccProfile.empty()) return false;
  // Starts as no, so the profile is left out unless the host writes a yes. Each depth but that of
  // gray is asked about as 24.
  u8 suits = 0;
  HostIccProfileFitsDepth(NewHandle(iccProfile).Get(), 0, depth == kGrayDepth ? kGrayDepth : 24,
                          &suits);
  return suits;
}

ComponentResult JpegBandCompress(JpegCompressor* compressor, FrameCompressRequest* request) {
  const ImageFormatDesc& description = DescriptionOf(request->description);
  const auto format = SourceFormatOf(request->source);
  if (!format) return kBadParameter;
  // Refuses a flush procedure whose buffer has no room for even one byte; a request without such a
  // procedure passes.
  if (FlushBufferIsBelow(*request, 1)) return kBufferTooSmall;
  const MapRows rows = RowsOf(request->source);

  jpeg::BandRequest band{};
  // The rows begin at the top of the band, as the host moves the base of the map for each one. Of
  // the line numbers only the difference counts: 16 to 32 gives 16 rows.
  band.source = {*format, rows.first, rows.rowBytes, description.width,
                 request->stopLine - request->startLine};
  band.firstBand = request->conditionFlags & FrameCompressRequest::kFirstBand;
  band.lastBand = request->conditionFlags & FrameCompressRequest::kLastBand;
  band.frameHeight = description.height;
  band.gray = description.depth == kGrayDepth;
  // Capped as in JpegGetMaxCompressionSize, so that both reckon with the same quality: 2000 counts
  // as 1024 in either.
  band.quality = std::min(request->spatialQuality, 1024u);
  // The resolutions are 16.16 numbers, of which the whole part is kept: 0x00480000 gives 72.
  band.horizontalDpi = static_cast<u16>(description.horizontalResolution >> 16);
  band.verticalDpi = static_cast<u16>(description.verticalResolution >> 16);
  band.attachments = compressor->Attachments();
  // Reckoned while the profile is still attached, to agree with the size that the host was
  // promised. Leaving the profile out afterwards can only make the frame smaller.
  const i32 largestFrame =
      jpeg::LargestFrame(compressor->encoder, description.width, description.height, band.gray,
                         band.quality, band.attachments);
  if (!Suits(band.attachments.iccProfile, description.depth)) band.attachments.iccProfile = {};
  band.destination = BufferOf(*request, std::max(largestFrame, 0));
  band.flush = FlusherOf(*request);
  band.progress = ProgressOf(*request);

  u32 frameSize = 0;
  const Status status = jpeg::JpegBandCompress(compressor->encoder, band, frameSize);
  // Reported whatever the status is; the size stays 0 if the encoder sets none.
  ReportFrame(*request, frameSize);
  return status;
}

ComponentResult JpegSetSampling(JpegCompressor* compressor, i16 horizontalY, i16 verticalY,
                                i16 horizontalCb, i16 verticalCb, i16 horizontalCr,
                                i16 verticalCr) {
  if (horizontalCb != 1 || verticalCb != 1 || horizontalCr != 1 || verticalCr != 1)
    return kBadParameter;
  // With chroma fixed at 1 by 1, the luma factors alone tell the sampling: 2 and 1 make an MCU of
  // 16 by 8, which is 4:2:2. Nothing is stored before a match is found, so a refused call leaves
  // the old sampling.
  for (const Sampling sampling : {Sampling::k444, Sampling::k422, Sampling::k420})
    if (McuWidth(sampling) == 8 * horizontalY && McuHeight(sampling) == 8 * verticalY) {
      compressor->encoder.sampling = sampling;
      return kSuccess;
    }
  return kBadParameter;
}

ComponentResult JpegSetRestartInterval(JpegCompressor* compressor, u16 interval) {
  // Restarts are marked by markers, and Motion-JPEG B has none. For the others the interval counts
  // MCUs, and 0 turns restarts off.
  if (compressor->encoder.stream == StreamFormat::kMotionJpegB) return kSelectorUnsupported;
  compressor->encoder.restartInterval = interval;
  return kSuccess;
}

// tableClass: 0 luminance, 1 chrominance; kind: 0 AC, else DC. Null pointers bring the standard
// table back, and so does a table that is refused.
ComponentResult JpegSetHuffmanTable(JpegCompressor* compressor, i16 tableClass, u8 kind,
                                    const u8* counts, const u8* values) {
  if (tableClass != 0 && tableClass != 1) return kBadParameter;
  // Chrominance follows luminance in HuffmanKind, so the class is simply added: AC is 2, and class
  // 1 makes it 3, kChrominanceAc.
  const int index = (kind == 0 ? jpeg::kLuminanceAc : jpeg::kLuminanceDc) + tableClass;
  auto& inUse = compressor->encoder.huffman[index];
  // Put in place before the checks, so that each early return below leaves it there.
  inUse = jpeg::StandardHuffmanTables()[index];
  if (!counts || !values) return kSuccess;
  jpeg::HuffmanTable table;
  std::copy_n(counts, table.counts.size(), table.counts.begin());
  const int valueCount = table.ValueCount();
  // Checked before the values are copied, as 16 counts of up to 255 can add up to 4080, far more
  // than the table holds.
  if (valueCount > static_cast<int>(table.values.size())) return kBadParameter;
  std::copy_n(values, valueCount, table.values.begin());
  // A DC symbol is a size alone; one above 15 would reach into the upper four bits, where AC
  // symbols keep their run.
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
  auto& custom = compressor->clientTables[tableClass];
  custom.reset();
  // The steps are copied, so the caller may drop its table after the call. JPEG divides by them,
  // which is why 0 is raised to 1.
  if (table)
    std::transform(table, table + 64, custom.emplace().begin(),
                   [](u8 step) { return std::max<u8>(step, 1); });
  // This also displaces a table that came with the settings, until JpegSetSettings chooses again.
  compressor->encoder.quantisers[tableClass] = custom;
  return kSuccess;
}

// ---- Settings ----------------------------------------------------------------------------------

void UseOptions(JpegCompressor& compressor, const jpeg::Options& options) {
  // The encoder reads its own fields, while JpegGetSettings and the dialog read these options, so
  // both must be written together.
  compressor.settings.options = options;
  compressor.encoder.fieldCount = options.fieldCount;
  compressor.encoder.evenRowsFirst = options.evenRowsFirst;
  compressor.encoder.rtpMode = options.rtpMode;
}

ComponentResult JpegGetSettings(JpegCompressor* compressor, Handle container) {
  return WriteSettings(compressor->settings, compressor->subtype, container);
}

ComponentResult JpegSetSettings(JpegCompressor* compressor, Handle container) {
  // Reading starts from a copy of the present settings, so that what the container leaves out can
  // keep its value.
  jpeg::Settings settings = compressor->settings;
  ReadSettings(container, compressor->subtype, settings);
  const jpeg::CustomQuantTables tables = jpeg::ReadQuantTableSegments(settings.quantSegments);
  // A table from the settings wins, and without one the client's own comes back. With neither the
  // entry is empty, and the quality makes the table.
  for (std::size_t i = 0; i < tables.size(); ++i)
    compressor->encoder.quantisers[i] = tables[i] ? tables[i] : compressor->clientTables[i];
  UseOptions(*compressor, settings.options);
  // Moved only now, because the lines above still read from it. The options inside are the ones
  // that UseOptions has just stored.
  compressor->settings = std::move(settings);
  return kSuccess;
}

ComponentResult JpegSettingsDialog(JpegCompressor* compressor, Handle container, const Rect*,
                                   DialogFilterProc filter) {
  if (!container) return kBadParameter;
  const FourCC subtype = compressor->subtype;
  // The dialog begins with the options of the instance, changed by those in the container. The
  // instance itself is touched only in store.
  jpeg::Options options = compressor->settings.options;
  ReadOptions(container, subtype, options);
  const auto show = [&](const jpeg::Options& shown) { return ShowOptions(shown, subtype); };
  const auto store = [&](const jpeg::Options& chosen) {
    // Must come before the container is written, since WriteSettings takes the options from the
    // instance.
    UseOptions(*compressor, chosen);
    return IsSettingsContainer(container) ? ReplaceOptions(chosen, subtype, container)
                                          : WriteSettings(compressor->settings, subtype, container);
  };
  return RunOptionsDialog(compressor->self, jpeg::DialogOf(subtype), filter, options, show,
                          jpeg::ApplyHit, store);
}

ComponentResult JpegSettingsText(JpegCompressor* compressor, Handle* text) {
  if (!text) return kBadParameter;
  *text = nullptr;
  // The component's resource files stay open until the function returns, and so while
  // DescribeOptions runs. If they can't be opened, the caller's text is already null.
  const OpenResourceFiles files(compressor->self);
  if (!files.Ok()) return HostResourceError();
  // The handle made from these lines is released by Take, so it belongs to the caller afterwards.
  const std::string lines = DescribeOptions(compressor->settings.options, compressor->subtype);
  *text = NewHandle({reinterpret_cast<const u8*>(lines.data()), lines.size()}).Take();
  return kSuccess;
}

// ---- Exchange of fields ------------------------------------------------------------------------

ComponentResult JpegCombineFields(JpegCompressor* compressor, u32 flags, const u8* data1, u32 size1,
                                  ImageDescHandle description1, const u8* data2, u32 size2,
                                  ImageDescHandle description2, u8* output, u32* outputSize,
                                  ImageDescHandle outputDescription) {
  if (!jpeg::HasFields(compressor->subtype)) return kSelectorUnsupported;
  if (!description1 || !output || !outputSize) return kBadParameter;
  const ImageFormatDesc& first = DescriptionOf(description1);
  // Another description matches if it names the subtype of this instance and has the size of the
  // first. The first is put through this too, for the sake of its type.
  const auto matches = [&](ImageDescHandle handle) {
    if (!handle) return false;
    const ImageFormatDesc& other = DescriptionOf(handle);
    return other.codecType == compressor->subtype && other.width == first.width &&
           other.height == first.height;
  };
  // Two fields of equal height need an even number of rows. The second description counts only
  // when flags is above kFlagsOfFirstFrame; until then it may be null or of another size.
  if (first.height < 0 || first.height % 2 != 0 || !matches(description1) ||
      !matches(outputDescription) || (flags > jpeg::kFlagsOfFirstFrame && !matches(description2)))
    return kDescriptionMismatch;

  // Data that is null counts as empty, whatever size is given with it. If the fields can't be
  // found, the call ends before output is written.
  const auto fields =
      jpeg::ChooseFields(flags, {data1, data1 ? size1 : 0}, {data2, data2 ? size2 : 0},
                         compressor->encoder.stream == StreamFormat::kMotionJpegA);
  if (!fields) return kDamagedData;
  // The call has no parameter for the room in output, so the caller must provide for all of
  // fields->Size().
  JoinFields(*fields, {output, fields->Size()});
  *outputSize = static_cast<u32>(fields->Size());
  return kSuccess;
}

// A row of its own: On takes no more parameters than a ComponentParamBlock declares.
struct OnCombineFields {
  static constexpr i16 selector = 21;
  template <class Table>
  static SelectorTableEntry Entry() {
    // The cast hides the parameters from the table, so this must be kept in step with
    // JpegCombineFields by hand: ten follow the record.
    constexpr HandlerSignature kTenWords = 0x0FFFFFF0;
    return {reinterpret_cast<ComponentHandler>(&JpegCombineFields), kTenWords};
  }
};

using Selectors =
    SelectorTable<Accepted<-7>, Version<0x00030035>, CanDo, On<-2, JpegClose>, On<-1, JpegOpen>,
                  On<0, JpegGetCodecInfo>, On<1, JpegCompressionTime>,
                  On<2, JpegGetMaxCompressionSize>, On<3, JpegPreCompress>, On<4, JpegBandCompress>,
                  Accepted<7>, On<11, JpegSettingsDialog>, On<12, JpegGetSettings>,
                  On<13, JpegSetSettings>, OnCombineFields, On<26, JpegSettingsText>,
                  On<256, JpegSetSampling>, On<257, JpegSetRestartInterval>,
                  On<258, JpegSetHuffmanTable>, On<259, JpegSetQuantTable>>;

}  // namespace

// The one way in for the host. Dispatch finds the handler by the selector in the block and gives
// it storage as its record.
EXPORTED ComponentResult JPEG_CComponentDispatch(ComponentParamBlock* block, void* storage) {
  return Dispatch<Selectors>(block, storage);
}
