/*
 * Opens codec components for a piece of work, reads their traits, picks a depth for compression
 * and describes pixel formats. CodecInstance and GetCodecTraits both turn a component of 0 into
 * the first one of the codec type. Formats are looked up in a file-wide map of registrations
 * first, then among those whose bits per pixel are known.
 */
#include "standin/images/codecs.h"

#include <algorithm>
#include <map>

#include "host/image_codec_calls.h"
#include "standin/components/libraries.h"
#include "standin/components/registry.h"
#include "standin/drawing/pixel_rows.h"

namespace {

// Registering a format again replaces its record.
std::map<FourCC, PixelFormatRegistration> registeredFormats;

std::vector<FourCC> FormatsOfDepth(u32 depth) {
  switch (depth) {
    case 8:
      return {8};
    case 16:
      return {16, 'L555', 'L565'};
    case 32:
      return {32, 'BGRA', 'ABGR', 'RGBA'};
    default:
      return {};
  }
}

}  // namespace

CodecInstance::CodecInstance(FourCC componentType, FourCC codecType, u32 componentOrInstance) {
  if (componentOrInstance == 0) componentOrInstance = FirstComponent(componentType, codecType);
  // An instance is looked for before a component. Only one opened here is owned, so the destructor
  // leaves a caller's instance open. A value that is neither leaves instance_ at 0 and the error
  // in status_.
  if (registry.FindInstance(componentOrInstance)) {
    instance_ = componentOrInstance;
  } else if (registry.FindComponent(componentOrInstance)) {
    status_ = registry.Open(componentOrInstance, &instance_);
    owned_ = status_ == kSuccess;
  } else {
    status_ = kCodecCannotDo;
  }
}

CodecInstance::~CodecInstance() {
  if (owned_) registry.Close(instance_);
}

Status GetCodecTraits(FourCC codecType, u32 codec, CodecTraits* traits) {
  if (codec == 0) codec = FirstComponent('imco', codecType);
  if (codec == 0) codec = FirstComponent('imdc', codecType);
  if (codec == 0) return kCodecCannotDo;
  // Filled apart from the caller's record, which stays untouched if the codec fails.
  CodecTraits found{};
  const ComponentResult result = CallImageCodecGetInfo(codec, &found);
  if (result == kSuccess) *traits = found;
  return static_cast<Status>(result);
}

i16 ChooseDepth(i16 asked, const PixMap& source, const CodecTraits& traits) {
  using enum CodecTraits::DepthFlag;
  constexpr std::pair<u32, i16> kColours[] = {{kDepth1, 1},  {kDepth2, 2},   {kDepth4, 4},
                                              {kDepth8, 8},  {kDepth16, 16}, {kDepth24, 24},
                                              {kDepth32, 32}};
  if (asked != 0) return asked;
  if (FormatOf(source) == 40 && (traits.depthFlags & kGray8)) return 40;
  // The small pixels of video and grays have more levels than 16 bits hold.
  const bool hasMoreLevels = SharesChroma(FormatOf(source)) || FormatOf(source) == 40;
  const i16 wanted = hasMoreLevels ? 24 : source.pixelSize;
  i16 chosen = wanted;
  // Relies on the table's rising order. For a wanted 16 and a codec with 8 and 24, it passes 8 and
  // stops at 24; with 1 and 8 alone it ends at 8, the deepest there is. Without any flag the
  // wanted depth stays.
  for (const auto& [flag, depth] : kColours) {
    if (!(traits.depthFlags & flag)) continue;
    chosen = depth;
    if (depth >= wanted) break;
  }
  return chosen;
}

void RegisterPixelFormat(FourCC format, const PixelFormatRegistration& record) {
  registeredFormats[format] = record;
}

Status DescribePixelFormat(FourCC format, PixelFormatRegistration* info) {
  // The caller must set the size before the call, even though the record is for output.
  if (info->size != sizeof *info) return kBadParameter;
  if (const auto found = registeredFormats.find(format); found != registeredFormats.end()) {
    *info = found->second;
    return kSuccess;
  }
  if (BitsPerPixel(format) == 0) return kCodecCannotDo;
  *info = {};
  info->size = sizeof *info;
  info->bitsPerPixel = static_cast<i16>(BitsPerPixel(format));
  if (format == 40 || format == 'b16g' || format == 'b32a')
    info->flags |= PixelFormatRegistration::kGray;
  if (format == 'b32a' || format == 'b64a') info->flags |= PixelFormatRegistration::kAlpha;
  return kSuccess;
}

void ListPixelFormats(u32 depth, u32** cursor, FourCC preferred) {
  std::vector<FourCC> formats = FormatsOfDepth(depth);
  const auto first = std::ranges::find(formats, preferred);
  // Brings the preferred format to the front and keeps the order of the others: 'ABGR' turns 32,
  // 'BGRA', 'ABGR', 'RGBA' into 'ABGR', 32, 'BGRA', 'RGBA'. One that is not of this depth changes
  // nothing.
  if (first != formats.end()) std::rotate(formats.begin(), first, first + 1);
  *cursor = std::ranges::copy(formats, *cursor).out;
}
