/*
 * Serves the host's requests to a DV compressor component: the exported entry point picks a
 * handler from Selectors by number, and the handler works on the Compressor record that Open makes
 * for each instance. Two picture flags, set through properties, a settings container, the options
 * dialog or the panel, shape both the image description and the encoded frame. A frame takes two
 * calls: PreCompress agrees on size and format with the host and records size and gamma, then
 * BandCompress encodes with what was recorded. A changed source therefore needs PreCompress again.
 */
#include <optional>

#include "codecs/dv/dv_dialog.h"
#include "codecs/dv/encoder/encoder.h"
#include "codecs/dv/video_traits.h"
#include "codecs/shell/codec_traits.h"
#include "codecs/shell/compress_request.h"
#include "codecs/shell/dv_properties.h"
#include "codecs/shell/options_dialog.h"
#include "codecs/shell/settings_container.h"
#include "dialogs/dialog_items.h"
#include "host/images.h"
#include "host/offscreens.h"
#include "host/owned_handle.h"
#include "runtime/dispatch.h"
#include "runtime/instance_record.h"
#include "runtime/property_table.h"
#include "support/exported.h"
#include "support/scope_exit.h"

// DVC_C: compresses pictures to DV frames of the variant that its subtype names.
namespace dv {
namespace {

// The state of one open instance. The flags last until they are set again, while each PreCompress
// overwrites sourceSize and sourceGamma.
struct Compressor {
  Instance self;
  Variant variant;
  std::optional<Encoder> encoder;  // none when the subtype names no variant
  PictureFlags flags;

  // As the last pre-compress found them.
  PictureSize sourceSize;
  Fixed sourceGamma;
};

// An unknown subtype does not make this fail: the instance opens without an encoder, answers
// questions as the fallback variant would, and BandCompress refuses with kCodecCannotDo.
ComponentResult Open(void*, Instance self) {
  Compressor* const compressor = NewInstanceRecord<Compressor>(self);
  if (!compressor) return kOutOfMemory;
  compressor->sourceGamma = kDefaultGamma;
  ComponentSpec spec{};
  HostComponentGetDescription(self, &spec);
  const std::optional<Variant> variant = VariantOf(spec.subtype);
  compressor->variant = variant.value_or(Variant{System::k625x50, Sampling::k420});
  if (variant) compressor->encoder.emplace(*variant);
  return kSuccess;
}

ComponentResult Close(Compressor* compressor, Instance) { return FreeInstanceRecord(compressor); }

// ---- Properties --------------------------------------------------------------------------------

constexpr Property kProperties[] = {
    {'dvco', 'prog', 'bool', 1, Property::kReadWrite},
    {'dvco', '16x9', 'bool', 1, Property::kReadWrite},
    {'imco', 'enwi', 'long', sizeof(u32), Property::kReadable},
    {'imco', 'enhe', 'long', sizeof(u32), Property::kReadable},
    {'imco', 'enpa', 'pasp', sizeof(PixelAspect), Property::kReadable | Property::kAnnounced},
    {'imco', 'encl', 'clap', sizeof(CleanAperture), Property::kReadable},
    {'imco', 'enfi', 'fiel', sizeof(PictureFields), Property::kReadable | Property::kAnnounced},
};

ComponentResult GetPropertyInfo(Compressor* compressor, FourCC propertyClass, FourCC id,
                                FourCC* type, u32* size, u32* flags) {
  if (!compressor) return kBadParameter;
  const Property* const property = FindProperty(kProperties, propertyClass, id);
  if (!property) return kPropertyUnknown;
  DescribeProperty(*property, type, size, flags);
  return kSuccess;
}

// Relies on GetProperty having found the id in kProperties and checked the room. Switching on the
// id alone works because no id occurs under both classes. A table entry without a case here would
// be reported as read with nothing written.
void CopyProperty(const Compressor& compressor, FourCC id, void* to) {
  const System system = compressor.variant.system;
  switch (id) {
    case 'prog':
      return StorePropertyValue(to, compressor.flags.progressive);
    case '16x9':
      return StorePropertyValue(to, compressor.flags.wide);
    case 'enwi':
      return StorePropertyValue(to, kPictureWidth);
    case 'enhe':
      return StorePropertyValue(to, PictureHeight(system));
    case 'enpa':
      return StorePropertyValue(to, PixelAspectOf(system, compressor.flags));
    case 'encl':
      return StorePropertyValue(to, CleanApertureOf(system));
    case 'enfi':
      return StorePropertyValue(to, FieldsOf(compressor.flags));
  }
}

ComponentResult GetProperty(Compressor* compressor, FourCC propertyClass, FourCC id, u32 bufferSize,
                            void* value, u32* sizeUsed) {
  if (!compressor || !value) return kBadParameter;
  const Property* const property = FindProperty(kProperties, propertyClass, id);
  if (!property) return kPropertyUnknown;
  if (bufferSize < property->size) return kPropertySizeWrong;
  CopyProperty(*compressor, id, value);
  if (sizeUsed) *sizeUsed = property->size;
  return kSuccess;
}

// The size must match exactly and is checked before the right to set: four bytes for 'enwi' give
// kPropertyNotSettable, one byte gives kPropertySizeWrong.
ComponentResult SetProperty(Compressor* compressor, FourCC propertyClass, FourCC id, u32 size,
                            const void* value) {
  if (!compressor || !value) return kBadParameter;
  const Property* const property = FindProperty(kProperties, propertyClass, id);
  if (!property) return kPropertyUnknown;
  if (size != property->size) return kPropertySizeWrong;
  if (!(property->flags & Property::kSettable)) return kPropertyNotSettable;
  // Only 'prog' and '16x9' are entered as kReadWrite, so the other case is '16x9'. A further
  // settable property needs a branch of its own.
  bool& flag = id == 'prog' ? compressor->flags.progressive : compressor->flags.wide;
  flag = LoadPropertyValue<u8>(value) != 0;
  return kSuccess;
}

// ---- Settings ----------------------------------------------------------------------------------

ComponentResult GetSettings(Compressor* compressor, Handle settings) {
  return WriteSettingsContainer(settings, SettingAtom<u8>{'prog', compressor->flags.progressive},
                                SettingAtom<u8>{'16x9', compressor->flags.wide});
}

// An empty handle counts as no settings and succeeds. A handle that is not a container is refused
// before either flag is touched.
Status ReadFlags(Handle settings, PictureFlags& flags) {
  if (HandleBytes(settings).empty()) return kSuccess;
  if (!IsSettingsContainer(settings)) return kBadParameter;

  // A missing atom or a value above 1 leaves the flag as it was: a stored 2 is ignored, although
  // SetProperty would take it as on.
  const auto read = [&](FourCC type, bool& setting) {
    if (const auto value = ReadSetting<u8>(settings, type); value && *value <= 1) setting = *value;
  };
  read('prog', flags.progressive);
  read('16x9', flags.wide);
  return kSuccess;
}

ComponentResult SetSettings(Compressor* compressor, Handle settings) {
  return ReadFlags(settings, compressor->flags);
}

// Collects one line for each flag and passes the handle to the caller only when both are in. On
// failure *text stays null and made keeps the handle.
ComponentResult GetSettingsAsText(Compressor* compressor, Handle* text) {
  if (!text) return kBadParameter;
  *text = nullptr;
  Status status = kSuccess;
  OwnedHandle made(HostHandleNewChecked(0, &status));
  if (!made) return status;
  const auto addLine = [&](i16 index) -> Status {
    constexpr i16 kTexts = -19113;
    // Room for a length byte, up to 255 characters and the carriage return: behind the longest
    // string the return lands at index 256, the last one.
    u8 line[256 + 1];
    if (const Status missing =
            HostComponentLoadIndexedString(compressor->self, line, kTexts, index))
      return missing;
    line[1 + line[0]] = '\r';
    return HostHandleAppend(line + 1, made.Get(), line[0] + 1);
  };
  status = addLine(compressor->flags.progressive ? 2 : 1);
  if (status == kSuccess) status = addLine(compressor->flags.wide ? 4 : 3);
  if (status == kSuccess) *text = made.Take();
  return status;
}

// ---- Dialog and panel --------------------------------------------------------------------------

ComponentResult RequestSettings(Compressor* compressor, Handle settings, const Rect*,
                                DialogFilterProc filter) {
  if (!settings) return kBadParameter;
  // The dialog works on a copy; the record changes only in the last callback.
  PictureFlags flags = compressor->flags;
  ReadFlags(settings, flags);  // OK replaces what cannot be read
  return RunOptionsDialog(
      compressor->self, kOptionsResource, filter, flags,
      [](const PictureFlags& shown) { return ShowPanel(shown, kItemsBeforeOwnPanel); },
      [](PictureFlags& copy, const Hit& hit) { return ApplyHit(copy, hit, kItemsBeforeOwnPanel); },
      [&](const PictureFlags& chosen) {
        compressor->flags = chosen;
        return GetSettings(compressor, settings);
      });
}

// The client has opened the component's resource file. Each pop-up gets a menu of its own from
// there when it is appended, and takes it along when it goes: panels share nothing.
ComponentResult GetPanelItems(Compressor*, Handle* items, const Point* size) {
  constexpr i16 kDefaultSize = -1;
  if (!items || !size) return kBadParameter;
  if (size->h != kDefaultSize) return kSelectorUnsupported;
  *items = HostResourceGet('dito', kOptionsResource);
  // Once detached, the item list no longer belongs to the resource file and outlasts its closing.
  if (*items) HostResourceDetach(*items);
  return HostResourceError();
}

ComponentResult InstallPanel(Compressor* compressor, Dialog dialog, i16 itemsBefore) {
  for (const ItemState& popup : ShowPanel(compressor->flags, itemsBefore))
    SetDialogItemValue(dialog, popup.item, static_cast<i16>(*popup.value));
  return kSuccess;
}

ComponentResult PanelEvent(Compressor*, Dialog, i16, Event*, i16*, Bool8* handled) {
  if (handled) *handled = false;
  return kSuccess;
}

// Treats each pop-up as if it had just been hit with the value it shows. ShowPanel serves only to
// list the item numbers here.
ComponentResult ReadPanel(Compressor* compressor, Dialog dialog, i16 itemsBefore) {
  for (const ItemState& popup : ShowPanel(compressor->flags, itemsBefore))
    ApplyHit(compressor->flags, {popup.item, GetDialogItemValue(dialog, popup.item)}, itemsBefore);
  return kSuccess;
}

ComponentResult PanelItemHit(Compressor* compressor, Dialog dialog, i16 itemsBefore, i16) {
  return ReadPanel(compressor, dialog, itemsBefore);
}

ComponentResult ValidatePanel(Compressor*, Bool8* valid) {
  if (valid) *valid = true;
  return kSuccess;
}

// ---- Compression -------------------------------------------------------------------------------

ComponentResult GetCodecInfo(Compressor* compressor, CodecTraits* traits) {
  return CopyCodecTraits(compressor->self, TraitsResource(compressor->variant), traits);
}

// The qualities that make a difference.
constexpr u32 SnapQuality(u32 quality) {
  // The thresholds lie about midway between neighbouring levels: 640 is halfway from 512 to 768,
  // so 640 becomes 768 and 639 becomes 512.
  if (quality >= 895) return 1023;
  if (quality >= 640) return 768;
  if (quality >= 384) return 512;
  if (quality >= 192) return 256;
  return quality >= 64 ? 127 : 0;
}

// The qualities are input and output: the spatial one comes back as the level it is snapped to,
// the temporal one as 0, since BandCompress hands the encoder no earlier frame.
ComponentResult GetCompressionTime(Compressor*, PixMapHandle, const Rect*, i16, u32* spatialQuality,
                                   u32* temporalQuality, u32* time) {
  if (spatialQuality) *spatialQuality = SnapQuality(*spatialQuality);
  if (temporalQuality) *temporalQuality = 0;
  if (time) *time = 0;
  return kSuccess;
}

ComponentResult GetMaxCompressionSize(Compressor* compressor, PixMapHandle, const Rect*, i16, u32,
                                      u32* size) {
  if (!size) return kBadParameter;
  *size = static_cast<u32>(FrameBytes(compressor->variant.system));
  return kSuccess;
}

// 32 is a plain depth, not a four-character code. PreCompress asks for it when a format gets no
// value here.
std::optional<SourceFormat> SourceFormatOf(FourCC format) {
  switch (format) {
    case 32:
      return SourceFormat::kArgb;
    case '2vuy':
      return SourceFormat::k2vuy;
    case 'v408':
      return SourceFormat::kV408;
    case 'r408':
      return SourceFormat::kR408;
    default:
      return std::nullopt;
  }
}

// Decoders can do without these, so only a lack of memory is a reason not to compress.
Status DescribePicture(ImageDescHandle description, const Compressor& compressor) {
  Status status = kSuccess;
  VisitPictureProperties(
      compressor.variant.system, compressor.flags, [&](FourCC id, const auto& value) {
        status = HostImageDescSetProperty(description, 'idsc', id, sizeof value, &value);
        return status == kSuccess;
      });
  return status == kOutOfMemory ? status : kSuccess;
}

ComponentResult PreCompress(Compressor* compressor, FrameCompressRequest* request) {
  ImageFormatDesc& description = DescriptionOf(request->description);
  // Copied before the description is rewritten, because isGiven is asked about the client's size
  // again further down. By then a 720 x 240 source for 'dvc ' is described as 480 high.
  const int width = description.width, height = description.height;
  const System system = compressor->variant.system;
  const auto isGiven = [&](PictureSize size) {
    return width == WidthOf(size) && height == HeightOf(size, system);
  };

  // A picture of half the height is taken as it is and described as the whole one it stands for.
  PictureSize& wanted = compressor->sourceSize;
  // Also stays kFull when no size matches: 640 x 240 for 'dvc ' is to be scaled to 720 x 480, and
  // the description keeps 640 x 240.
  wanted = PictureSize::kFull;
  for (const PictureSize half : {PictureSize::kField, PictureSize::kHalf})
    if (isGiven(half)) {
      wanted = half;
      description.width = kPictureWidth;
      description.height = static_cast<i16>(PictureHeight(system));
    }
  description.depth = 24;  // decompressors refuse the 32 that clients may ask for
  request->scaledWidth = WidthOf(wanted);
  request->scaledHeight = HeightOf(wanted, system);

  BandCapabilities& capabilities = *request->capabilities;
  // One band covers the whole picture, as BandCompress expects.
  capabilities.bandHeight = capabilities.bandIncrement = static_cast<i16>(request->scaledHeight);
  capabilities.flags = isGiven(wanted) ? 0u : BandCapabilities::kScaleSource;

  const FourCC format = FormatOf(request->source);
  // The source's own format is kept only if nothing is scaled: 640 x 480 in '2vuy' for 'dvpp' is
  // requested as 32.
  request->preferredFormat = isGiven(wanted) && SourceFormatOf(format) ? format : 32;

  const Fixed gamma = HostPixmapGamma(&request->source);
  compressor->sourceGamma = gamma > 0 ? gamma : kDefaultGamma;
  return DescribePicture(request->description, *compressor);
}

// Pairs the rows delivered now with the size and gamma that PreCompress recorded. Whether the rows
// suffice for that size is left to the encoder.
Source SourceOf(const Compressor& compressor, const PixMap& map, SourceFormat format) {
  const int width = map.bounds.right - map.bounds.left, height = map.bounds.bottom - map.bounds.top;
  const MapRows rows = RowsOf(map);
  const std::size_t rowBytes = rows.rowBytes;
  // The last row counts only up to its last pixel, as padding need not follow it: 720 x 480 in
  // '2vuy' at 1472 bytes a row makes 1472 * 479 + 1440 = 706528. Without the test for empty
  // bounds, a negative height - 1 would wrap to a huge size.
  const std::size_t size =
      width > 0 && height > 0 ? rowBytes * (height - 1) + width * BytesPerPixel(format) : 0;
  return {{rows.first, size}, rowBytes, format, compressor.sourceSize, compressor.sourceGamma};
}

ComponentResult BandCompress(Compressor* compressor, FrameCompressRequest* request) {
  const Progress progress = ProgressOf(*request);
  progress.Open();
  // Runs on every return below, so the closing message follows the opening one after a failure
  // too.
  const ScopeExit close([&] { progress.Close(); });

  const std::optional<SourceFormat> format = SourceFormatOf(FormatOf(request->source));
  if (!format || !compressor->encoder) return kCodecCannotDo;
  // A frame is a single band: nothing begins further down.
  if (request->startLine < 0 || request->startLine > 1) return kBadParameter;
  // Frames of a system have one size, so the space is judged before the encoder writes anything.
  const auto frameBytes = static_cast<u32>(FrameBytes(compressor->variant.system));
  const std::span<u8> buffer = BufferOf(*request, frameBytes);
  if (buffer.size() < frameBytes || FlushBufferIsBelow(*request, frameBytes))
    return kBufferTooSmall;

  const std::span<u8> frame = buffer.first(frameBytes);
  if (!compressor->encoder->Compress(SourceOf(*compressor, request->source, *format),
                                     static_cast<int>(request->spatialQuality), compressor->flags,
                                     frame))
    return kCodecCannotDo;
  // A refusal by the flush callback becomes kBufferTooSmall, while one by the progress callback
  // returns what Report makes of it.
  if (FlusherOf(*request).HandOn(frame) != kSuccess) return kBufferTooSmall;
  if (const Status status = progress.Report(0)) return status;
  // Reached only when both callbacks have agreed, so a stopped frame is not reported.
  ReportFrame(*request, frameBytes);
  return kSuccess;
}

using Selectors =
    SelectorTable<On<-1, Open>, On<-2, Close>, CanDo, Version<0x0003003F>, Accepted<-6>,
                  On<-11, GetPropertyInfo>, On<-12, GetProperty>, On<-13, SetProperty>,
                  On<0, GetCodecInfo>, On<1, GetCompressionTime>, On<2, GetMaxCompressionSize>,
                  On<3, PreCompress>, On<4, BandCompress>, Accepted<7>, On<11, RequestSettings>,
                  On<12, GetSettings>, On<13, SetSettings>, On<26, GetSettingsAsText>,
                  On<46, GetPanelItems>, On<47, InstallPanel>, On<48, PanelEvent>,
                  On<49, PanelItemHit>, On<50, ReadPanel>, On<51, ValidatePanel>>;

}  // namespace
}  // namespace dv

EXPORTED ComponentResult DVC_CComponentDispatch(ComponentParamBlock* block, void* storage) {
  return Dispatch<dv::Selectors>(block, storage);
}
