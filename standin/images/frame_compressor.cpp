/*
 * Compresses a series of pictures with one codec. Begin fills the description and keeps the
 * codec's answers in wishes_ and capabilities_, from which each Compress builds its request, so it
 * must come first. Two pixel stores take turns: the one just compressed becomes the previous
 * picture, and the older one is filled next. The description stays the caller's and must outlive
 * the work.
 */
#include "standin/images/frame_compressor.h"

#include <algorithm>
#include <cstring>

#include "host/image_codec_calls.h"
#include "standin/drawing/pixel_copying.h"
#include "standin/drawing/pixel_rows.h"
#include "standin/images/image_descriptions.h"
#include "standin/memory/heap.h"
#include "support/scope_exit.h"

namespace {

Rect PartOf(const PixMap& source, const Rect* rect) { return rect ? *rect : source.bounds; }

// A codec would take a map that tells no gamma for one of an older screen, and correct it.
Fixed SourceGamma(const PixMap& source) {
  return GammaOf(source) > 0 ? GammaOf(source) : kScreenGamma;
}

}  // namespace

CodecProgressRecord ProgressOf(const CodecProgressRecord* progress) {
  const bool given = progress && progress != reinterpret_cast<const CodecProgressRecord*>(-1);
  return given ? *progress : CodecProgressRecord{};
}

Status FrameCompressor::SetCodecSettings(Handle settings) {
  const ComponentResult result = CallImageCodecSetSettings(codec_, settings);
  return result == kSelectorUnsupported ? kSuccess : static_cast<Status>(result);
}

Status FrameCompressor::Begin(FourCC codecType, const PixMap& source, const Rect* rect,
                              const Settings& settings) {
  settings_ = settings;
  const Rect area = PartOf(source, rect);
  if (!IsPartOf(area, source.bounds)) return kBadParameter;
  width_ = WidthOf(area);
  height_ = HeightOf(area);

  CodecTraits traits{};  // a codec may have none
  // Only a lack of memory ends the call here. After another failure the traits are used as they
  // stand, zeros included.
  if (GetCodecTraits(codecType, codec_, &traits) == kOutOfMemory) return kOutOfMemory;
  if (const Status status = ResetDescription(settings.description, codecType, width_, height_,
                                             ChooseDepth(settings.depth, source, traits)))
    return status;
  ImageFormatDesc& description = DescriptionOf(settings.description);
  description.spatialQuality = settings.spatialQuality;
  description.temporalQuality = settings.temporalQuality;
  std::memcpy(description.name, traits.name, sizeof traits.name);
  if (settings.colours)
    if (const Status status = SetDescriptionColours(settings.description, settings.colours))
      return status;

  capabilities_ = {};
  // The codec is offered the source's depth, at most 32, and may put its own wish in its place
  // during the call below.
  capabilities_.wantedDepth = std::min<i16>(source.pixelSize, 32);
  capabilities_.bandHeight = static_cast<i16>(height_);
  wishes_ = {};
  wishes_.sequence = settings.sequence;
  wishes_.description = settings.description;
  wishes_.stopLine = height_;
  wishes_.callerFlags = static_cast<u16>(settings.flags);
  wishes_.capabilities = &capabilities_;
  wishes_.source = PartOfMap(source, area);
  // True only for a source that tells no gamma. The extension is copied before it is changed, so
  // the caller's map stays as it was.
  if (SourceGamma(source) != GammaOf(source)) {
    extension_ = source.extension ? *source.extension : PixMapExtension{sizeof extension_, 0, 0, 0};
    extension_.gamma = SourceGamma(source);
    wishes_.source.extension = &extension_;
  }
  wishes_.spatialQuality = settings.spatialQuality;
  wishes_.temporalQuality = settings.temporalQuality;
  if (const ComponentResult status = CallImageCodecPreCompress(codec_, &wishes_))
    return static_cast<Status>(status);

  // A codec may want pictures of another size. If it turns 640 by 480 into 320 by 240, later
  // sources are scaled to that, and the description, which still has the source's size, must
  // follow.
  if (capabilities_.flags & BandCapabilities::kScaleSource) {
    width_ = wishes_.scaledWidth;
    height_ = wishes_.scaledHeight;
    // Checked before the sizes are narrowed to i16 and before a store is made with them.
    if (!IsMapSize(width_, height_)) return kBadParameter;
    DescriptionOf(settings.description).width = static_cast<i16>(width_);
    DescriptionOf(settings.description).height = static_cast<i16>(height_);
  }
  capabilities_.extraWidth = std::max<i16>(capabilities_.extraWidth, 0);
  capabilities_.extraHeight = std::max<i16>(capabilities_.extraHeight, 0);
  // MakeRoomFor compares formats but not sizes, so stores from an earlier Begin have to go. The
  // first frame must not be compared with an older series either.
  current_.reset();
  previous_.reset();
  return MakeRoomFor(source);
}

// The codec gets pixels of the host's own, so that the last frame is still there for the next.
Status FrameCompressor::MakeRoomFor(const PixMap& source) {
  // The codec's preferred format comes first, then the depth that it wants, and the source's own
  // format if both are 0. A depth of 32 serves directly as format 32.
  FourCC format = wishes_.preferredFormat;
  if (format == 0)
    format = capabilities_.wantedDepth != 0 ? static_cast<FourCC>(capabilities_.wantedDepth)
                                            : FormatOf(source);
  if (BitsPerPixel(format) == 0) return kCodecCannotDo;
  if (!current_ || FormatOf(current_->Map()) != format)
    current_.emplace(format, width_, height_, capabilities_.extraWidth, capabilities_.extraHeight);
  return kSuccess;
}

Status FrameCompressor::ConvertSource(const PixMap& source, const Rect& rect) {
  if (const Status status = MakeRoomFor(source)) return status;
  PixMap& map = current_->Map();
  // The table is only borrowed; Compress takes it out again once the codec is done.
  if (IsIndexed(FormatOf(map))) map.colours = source.colours;
  map.extension->gamma = SourceGamma(source);
  // Copying to the full bounds is what scales a source of another size.
  if (const Status status = CopyPixels(source, rect, map, map.bounds)) return status;
  FillExtraPixels(map, capabilities_.extraWidth, capabilities_.extraHeight);
  return kSuccess;
}

u32 FrameCompressor::LargestFrameSize() {
  // After the first frame the current store is empty, since it was swapped with a previous one
  // that didn't exist yet. One of the two is there once Begin has succeeded.
  PixMap* map = &(current_ ? current_ : previous_)->Map();
  u32 size = 0;
  CallImageCodecMaxCompressionSize(codec_, &map, &map->bounds,
                                   DescriptionOf(settings_.description).depth,
                                   settings_.spatialQuality, &size);
  return size;
}

// Converts the source, has it compressed and reports size and similarity. The similarity is the
// whole part of a fixed-point number, held to 0 to 255: 0x00800000 gives 128, and anything from
// 256 up gives 255.
Status FrameCompressor::Compress(const PixMap& source, const Rect* rect, bool keyFrame, u32 flags,
                                 const Output& output, Result* result) {
  const Rect area = PartOf(source, rect);
  if (!IsPartOf(area, source.bounds)) return kBadParameter;
  if (const Status status = ConvertSource(source, area)) return status;

  // Working on a copy keeps what the codec changes for one frame out of the next.
  FrameCompressRequest request = wishes_;
  request.source = current_->Map();
  // The first frame has no predecessor, so the codec gets an empty map.
  request.previous = previous_ ? previous_->Map() : PixMap{};
  request.stopLine = HeightOf(request.source.bounds);
  request.conditionFlags = FrameCompressRequest::kFirstBand | FrameCompressRequest::kLastBand;
  request.frameNumber = frameNumber_;
  request.callerFlags = static_cast<u16>(flags);
  // A temporal quality of 0 is how the codec is asked for a key frame.
  request.temporalQuality = keyFrame ? 0 : settings_.temporalQuality;
  request.data = output.data;
  request.bufferSize = output.bufferSize;
  request.flush = output.flush;
  request.progress = output.progress;
  request.dataRate = output.dataRate;
  // The caller's memory must then hold the largest frame that the codec names. The call needs the
  // store that ConvertSource has just filled.
  if (request.bufferSize == 0) request.bufferSize = static_cast<i32>(LargestFrameSize());

  const bool wasLocked = heap.IsLocked(settings_.description);
  heap.SetLocked(settings_.description, true);
  // Puts the lock back as the caller had it, also when the codec fails.
  const ScopeExit restore([&] { heap.SetLocked(settings_.description, wasLocked); });
  // A failure returns before the swap, so previous_ still holds the last frame that the codec
  // took, and the frame number stays.
  if (const ComponentResult status = CallImageCodecBandCompress(codec_, &request))
    return static_cast<Status>(status);
  current_->Map().colours = nullptr;  // they were the caller's
  previous_.swap(current_);
  ++frameNumber_;
  *result = {static_cast<u32>(DescriptionOf(settings_.description).dataSize),
             static_cast<u8>(std::clamp(request.similarity >> 16, 0, 255))};
  return kSuccess;
}
