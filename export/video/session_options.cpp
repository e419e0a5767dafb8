/*
 * Turns a track's VideoSettings into what the host's compression and decompression sessions take:
 * option objects, a buffer description and attribute dictionaries. Compression options are not
 * filled directly but read out of a settings component that first receives the settings one by
 * one. For buffers the results build on each other: ApertureScale yields a ratio, DescribeBuffers
 * uses it to choose the extensions it drops, and AdaptForDecoding changes a dictionary that one of
 * the two attribute makers has filled. Results come back through owning out parameters, with a
 * Status that is kSuccess or the first failure not deliberately passed over.
 */
#include "export/video/session_options.h"

#include <algorithm>

#include "export/typed_dictionary.h"
#include "host/arithmetic.h"
#include "host/component_calls.h"
#include "host/images.h"
#include "host/owned_instance.h"
#include "host/settings_calls.h"

namespace exporting {
namespace {

constexpr Status kObjectNotMade = kTextNotMade;

Status GiveSessionSettings(const VideoSettings& video, Instance settings) {
  // The table holds addresses of fields in video, each passed as it lies there, so a field's type
  // must stay the one that its selector expects.
  const std::pair<FourCC, const void*> values[] = {
      {'pasp', &video.aspect},      {'clap', &video.aperture},
      {'scam', &video.scalingMode}, {'psfr', &video.maxPartSyncFrameInterval},
      {'mpes', &video.passes},      {'bfra', &video.mayReorder},
      {'hard', &video.hardLimits},  {'ends', &video.streamEnds},
  };
  for (const auto& [type, value] : values)
    if (const Status status = CallStdCompressionSetInfo(settings, type, value)) return status;
  return CallComponentSetProperty(settings, 'scdv', 'dscm', sizeof video.apertureScaling,
                                  &video.apertureScaling);
}

Status Store(KWDictionary dictionary, CString name, KWObject value) {
  return StoreInDictionary(dictionary, name, value) ? kSuccess : kObjectNotMade;
}

// 0 when it is not known.
i32 PixelsOf(ImageDescHandle description, FourCC id) {
  i32 value = 0;
  HostImageDescGetProperty(description, 'idsc', id, sizeof value, &value, nullptr);
  return value;
}

}  // namespace

Status NewCompressionOptions(const VideoSettings& video, const TmpdRecord* folder,
                             OwnedCompressionOptions& options) {
  // The component instance is needed only until the options have been read out of it, so it is
  // held locally.
  OwnedInstance owner;
  if (const Status status = HostComponentOpenDefaultOut('scdi', 'vide', owner.Out())) return status;
  const Instance settings = owner.Get();
  if (const Status status = CallStdCompressionSetInfo(settings, 'pref', &video.prefFlags))
    return status;
  if (const Status status = GiveCompressionSettings(video, settings)) return status;
  if (const Status status = GiveSessionSettings(video, settings)) return status;
  // The folder is optional to the export: a refusal is passed over and the options are made
  // without it, but running out of memory still ends the call.
  if (folder && CallStdCompressionSetInfo(settings, 'tmpd', folder) == kOutOfMemory)
    return kOutOfMemory;
  if (const Status status = CallStdCompressionSetCompressFlags(settings, kDropsSimilarFrames))
    return status;
  // This comes after all the settings above, because the options are taken from the instance as it
  // stands now.
  if (const Status status = CallStdCompressionGetSessionOptions(settings, options.Out()))
    return status;
  // A count of 0 leaves the property unset.
  if (video.frameCount == 0) return kSuccess;
  return HostCompressionOptionsSetProperty(options.Get(), 'icso', 'frco', sizeof video.frameCount,
                                           &video.frameCount);
}

Status NewDecompressionOptions(const VideoSettings& video, const ImageFormatDesc& source,
                               OwnedDecompressionOptions& options) {
  // One field holds half the lines, which suffices when the output is no taller than that. The
  // frame's height is 16.16 fixed point, hence the shift: for a source of 480 lines an output of
  // 240 qualifies and one of 241 does not.
  constexpr FourCC kInterlacedDv[] = {'dvc ', 'dvcp', 'dvpp', 'dv5n', 'dv5p'};
  const bool oneFieldIsEnough = std::ranges::count(kInterlacedDv, source.codecType) &&
                                video.frame.height >> 16 <= source.height / 2;

  if (const Status status = HostDecompressionOptionsNew(nullptr, options.Out())) return status;
  // The status is dropped, so an option that the host refuses does not stop the export.
  const auto set = [&](FourCC id, u32 value) {
    HostDecompressionOptionsSetProperty(options.Get(), 'idso', id, sizeof value, &value);
  };
  set('acur', oneFieldIsEnough ? 1023 : 1024);
  if (oneFieldIsEnough) set('fiel', kDecodeSingleField);
  // This must follow the line for a single field: both set the same property, and deinterlacing
  // has to win when both apply.
  if (video.deinterlace) set('fiel', kDecodeDeinterlaced);
  if (video.sourceApertureMode != 0) set('apmd', video.sourceApertureMode);
  return kSuccess;
}

// The result is (shown width / shown height) * (described height / described width) in 16.16. A
// movie that shows 640 by 480 for a description of 720 by 480 gives 1.333 * 0.667, about 0.889.
Fixed ApertureScale(const VideoSettings& video, ImageDescHandle description) {
  const auto pixels = [&](FourCC clean, FourCC production, FourCC encoded) {
    const FourCC mode = video.sourceApertureMode;
    return PixelsOf(description, mode == 'clea' ? clean : mode == 'prod' ? production : encoded);
  };
  const i32 width = pixels('disw', 'pdsw', 'encw'), height = pixels('dish', 'pdsh', 'ench');
  const FixedSize shown = video.source;
  // This also keeps a described width of 0 from becoming a divisor below.
  if (!shown.Given() || width == 0 || height == 0) return 0;
  // Equal sizes give exactly 1 here, because two rounded divisions and a product might miss it and
  // the session writer compares the scale with 0x10000. The shift is done in 64 bits since a width
  // of 32768 would overflow 32.
  if (shown.width == i64{width} << 16 && shown.height == i64{height} << 16) return 0x10000;
  return HostFixedMultiply(HostFixedDivide(shown.width, shown.height),
                           HostFixedDivide(height, width));
}

// Works on a duplicate, so the source's own description keeps its extensions. Mode 'clea' keeps
// both 'clap' and 'pasp', 'prod' loses only 'clap', and other modes lose 'pasp' too if the scale
// is known.
Status DescribeBuffers(const VideoSettings& video, ImageDescHandle source, Fixed apertureScale,
                       OwnedHandle& description) {
  description.Reset(HostHandleDuplicateChecked(source));
  if (!description) return kOutOfMemory;
  const FourCC mode = video.sourceApertureMode;
  const auto remove = [&](FourCC extension) {
    // Removes the first match until the call fails, so repeated extensions of one type all go.
    while (HostImageDescRemoveExtension(description.Get(), extension, 1) == kSuccess) {
    }
  };
  if (mode != 'clea') remove('clap');
  if (mode != 'clea' && mode != 'prod' && apertureScale != 0) remove('pasp');
  return kSuccess;
}

Status NewBufferAttributes(const Rect& bounds, OwnedKW<KWDictionary>& attributes) {
  attributes = NewKWDictionary();
  if (!attributes) return kObjectNotMade;
  // The right and bottom edges serve as width and height, which holds only for bounds that start
  // at 0, 0.
  const std::pair<CString, i32> entries[] = {
      {"PixelFormatType", 32}, {"Width", bounds.right}, {"Height", bounds.bottom}};
  for (const auto& [name, number] : entries)
    if (const Status status = Store(attributes.get(), name, NewKWNumber(number).get()))
      return status;
  return kSuccess;
}

Status CopyBufferAttributes(CompressionSession session, OwnedKW<KWDictionary>& attributes) {
  KWDictionary answer = nullptr;
  if (const Status status = HostCompressionSessionGetProperty(session, 'icse', 'batt',
                                                              sizeof answer, &answer, nullptr))
    return status;
  // Takes ownership of the session's answer, so that it is released after copying. The copy is
  // mutable because callers change it; a successful call that yields null leads to an empty
  // dictionary instead.
  const OwnedKW<KWDictionary> wanted(answer);
  if (wanted)
    attributes.reset(KWDictionaryNewMutableCopy(nullptr, 0, wanted.get()));
  else
    attributes = NewKWDictionary();
  return attributes ? kSuccess : kObjectNotMade;
}

void LeaveSizeOpen(KWDictionary attributes) {
  for (const CString name : {"Width", "Height"})
    KWDictionaryRemove(attributes, KWStringFromLiteral(name));
}

Status AdaptForDecoding(KWDictionary attributes, bool keepsOwnSize) {
  if (keepsOwnSize) LeaveSizeOpen(attributes);
  const bool isStored = StoreBoolInDictionary(attributes, "UseHighQualityGammaCorrection", true);
  return isStored ? kSuccess : kObjectNotMade;
}

}  // namespace exporting
