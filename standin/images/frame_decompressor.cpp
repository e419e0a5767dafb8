#include "standin/images/frame_decompressor.h"

#include <algorithm>
#include <cstring>

#include "host/image_codec_calls.h"
#include "standin/drawing/colour_tables.h"
#include "standin/drawing/pixel_rows.h"
#include "standin/images/image_descriptions.h"
#include "standin/memory/heap.h"
#include "support/byte_order.h"

namespace {

bool loadInPieces = false;

// Hands out exactly the bytes asked for, in memory of their own, so that a sanitizer sees a codec
// that reads further. Bytes behind the frame's end read as 0.
class FrameLoader {
 public:
  explicit FrameLoader(std::span<const u8> frame) : frame_(frame), piece_(1) {}
  u8* Start() { return piece_.data(); }

  static Status Load(u8** data, i32 bytesWanted, void* refCon) {
    FrameLoader& loader = *static_cast<FrameLoader*>(refCon);
    const std::ptrdiff_t moved = *data - loader.piece_.data();
    if (bytesWanted < 0 || moved < 0 || moved > std::ssize(loader.piece_)) return kBadParameter;
    loader.position_ += static_cast<std::size_t>(moved);
    std::vector<u8> piece(std::max(bytesWanted, 1));
    const std::size_t from = std::min(loader.position_, loader.frame_.size());
    const std::size_t count = std::min<std::size_t>(bytesWanted, loader.frame_.size() - from);
    std::ranges::copy(loader.frame_.subspan(from, count), piece.begin());
    loader.piece_ = std::move(piece);
    *data = loader.piece_.data();
    return kSuccess;
  }

 private:
  std::span<const u8> frame_;
  std::size_t position_ = 0;
  std::vector<u8> piece_;
};

}  // namespace

void LoadDataInPieces(bool on) { loadInPieces = on; }

FrameDecompressor::FrameDecompressor(ImageDescHandle description, u32 codec, u32 accuracy)
    : codec_('imdc', DescriptionOf(description).codecType, codec),
      description_(description),
      accuracy_(accuracy) {}

Status FrameDecompressor::ChooseFormat(const PixMap& destination) {
  const ImageFormatDesc& description = DescriptionOf(description_);
  if (description.width <= 0 || description.height <= 0) return kBadParameter;
  const i32 width = description.width, height = description.height;
  capabilities_ = {};
  capabilities_.wantedDepth = destination.pixelSize;
  capabilities_.bandHeight = description.height;
  request_ = {};
  request_.description = description_;
  request_.stopLine = height;
  request_.capabilities = &capabilities_;
  request_.destination = destination;
  request_.sourceRect = request_.destinationRect = RectOfSize(width, height);
  request_.accuracy = accuracy_;
  request_.requestedWidth = width;
  request_.requestedHeight = height;
  if (const ComponentResult status = CallImageCodecPreflight(codec_, &request_))
    return static_cast<Status>(status);

  const FourCC own = FormatOf(destination);
  FourCC chosen = static_cast<FourCC>(capabilities_.wantedDepth);
  const std::span<const u8> wanted = heap.Contents(request_.wantedFormats);
  for (std::size_t at = 0; at + 4 <= wanted.size(); at += 4) {
    const FourCC format = LoadLittle<FourCC>(&wanted[at]);
    if (format == 0) break;
    if (at == 0 || format == own) chosen = format;
  }
  if (BitsPerPixel(chosen) == 0 || request_.requestedWidth <= 0 || request_.requestedHeight <= 0 ||
      request_.requestedWidth > INT16_MAX || request_.requestedHeight > INT16_MAX)
    return kCodecCannotDo;

  DecompressorSetupInfo setup{};
  if (const ComponentResult status = CallImageCodecInitialize(codec_, &setup))
    return static_cast<Status>(status);
  frameRecord_.assign(setup.frameRecordSize, 0);

  buffer_.emplace(chosen, request_.requestedWidth, request_.requestedHeight,
                  std::max<i16>(capabilities_.extraWidth, 0),
                  std::max<i16>(capabilities_.extraHeight, 0));
  if (chosen <= 8) buffer_->Map().colours = destination.colours;
  request_.destination = buffer_->Map();
  request_.destinationRect = buffer_->Map().bounds;
  request_.conditionFlags = BandDecompressRequest::kNewDestination;
  return kSuccess;
}

Status FrameDecompressor::DrawFrame(std::span<const u8> data) {
  std::vector<u8> frame(data.begin(), data.end());
  frame.resize(std::max<std::size_t>(frame.size(), 1));
  FrameLoader loader(data);
  request_.data = loadInPieces ? loader.Start() : frame.data();
  request_.bufferSize = static_cast<i32>(data.size());
  request_.conditionFlags |= BandDecompressRequest::kFirstBand | BandDecompressRequest::kLastBand;
  request_.dataLoad =
      loadInPieces ? CodecDataLoadRecord{FrameLoader::Load, &loader} : CodecDataLoadRecord{};
  std::ranges::fill(frameRecord_, 0);
  BandDrawRecord band{};
  band.base = static_cast<u8*>(request_.destination.base);
  band.rowBytes = RowBytesOf(request_.destination);
  band.data = request_.data;
  band.dataLoad = request_.dataLoad;
  band.frameRecord = frameRecord_.data();

  CallImageCodecBeginFrame(codec_);
  ComponentResult status = CallImageCodecBeginBand(codec_, &request_, &band, 0);
  if (status == kSuccess) status = CallImageCodecDrawBand(codec_, &band);
  CallImageCodecEndBand(codec_, &band, static_cast<Status>(status), 0);
  CallImageCodecEndFrame(codec_);
  request_.conditionFlags = 0;
  return static_cast<Status>(status);
}

Status FrameDecompressor::Decompress(std::span<const u8> data, const PixMap& destination,
                                     const Rect* sourceRect, const Rect& destinationRect, i16 mode,
                                     const Region* clip) {
  const LookupTarget target(destination);
  const u32 seed = destination.colours ? RecordIn<ColourTableRecord>(destination.colours).seed : 0;
  if (!buffer_ || FormatOf(destination) != destinationFormat_ || seed != destinationSeed_) {
    buffer_.reset();
    if (const Status status = ChooseFormat(destination)) return status;
    destinationFormat_ = FormatOf(destination);
    destinationSeed_ = seed;
  }
  request_.transferMode = mode;
  if (const Status status = DrawFrame(data)) return status;

  // The part of the picture that was asked for, in the size that the codec drew it.
  const Rect drawn = buffer_->Map().bounds, picture = request_.sourceRect;
  Rect part = drawn;
  if (sourceRect) {
    const auto scale = [](i32 at, i32 from, i32 to) { return static_cast<i16>(at * to / from); };
    part = {scale(sourceRect->top, HeightOf(picture), HeightOf(drawn)),
            scale(sourceRect->left, WidthOf(picture), WidthOf(drawn)),
            scale(sourceRect->bottom, HeightOf(picture), HeightOf(drawn)),
            scale(sourceRect->right, WidthOf(picture), WidthOf(drawn))};
  }
  return CopyPixels(buffer_->Map(), part, destination, destinationRect, clip);
}
