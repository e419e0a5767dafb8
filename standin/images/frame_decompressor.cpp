/*
 * Decodes frames to a buffer of its own and copies the picture from there to a destination. Decode
 * hands plain formats to MapFrame and the rest to a codec, which is prepared once and again when
 * the destination's format, colours or gamma change. The buffer lasts from frame to frame, because
 * a frame may draw only its changes. Picture shows the result until the next Decode, and
 * Decompress is a Decode followed by a copy.
 */
#include "standin/images/frame_decompressor.h"

#include <algorithm>
#include <cstring>

#include "host/image_codec_calls.h"
#include "standin/drawing/colour_tables.h"
#include "standin/drawing/pixel_copying.h"
#include "standin/drawing/shapes.h"
#include "standin/images/image_descriptions.h"
#include "standin/images/uncompressed_frames.h"
#include "standin/memory/heap.h"
#include "support/byte_order.h"

namespace {

// Shared by all decompressors and read anew for each frame.
bool loadInPieces = false;

// Hands out exactly the bytes asked for, in memory of their own, so that a sanitizer sees a codec
// that reads further. Bytes behind the frame's end read as 0.
class FrameLoader {
 public:
  // One byte gives the codec a real address to start from, though nothing of the frame is loaded
  // yet.
  explicit FrameLoader(std::span<const u8> frame) : frame_(frame), piece_(1) {}
  u8* Start() { return piece_.data(); }

  static Status Load(u8** data, i32 bytesWanted, void* refCon) {
    FrameLoader& loader = *static_cast<FrameLoader*>(refCon);
    // The codec moves its pointer past what it has used. If it advanced 60 bytes into the first
    // piece of 100 and wants 50 more, the next piece starts at byte 60 of the frame.
    const std::ptrdiff_t moved = *data - loader.piece_.data();
    // Checked before the position moves, so a refused call leaves the loader as it was.
    if (bytesWanted < 0 || moved < 0 || moved > std::ssize(loader.piece_)) return kBadParameter;
    loader.position_ += static_cast<std::size_t>(moved);
    std::vector<u8> piece(std::max(bytesWanted, 1));
    // With 100 bytes in the frame, position 90 and 30 wanted, 10 are copied and the other 20 stay
    // 0. A position beyond the end copies none.
    const std::size_t from = std::min(loader.position_, loader.frame_.size());
    const std::size_t count = std::min<std::size_t>(bytesWanted, loader.frame_.size() - from);
    std::ranges::copy(loader.frame_.subspan(from, count), piece.begin());
    // This frees the piece before, so the codec must go on from the new pointer.
    loader.piece_ = std::move(piece);
    *data = loader.piece_.data();
    return kSuccess;
  }

 private:
  std::span<const u8> frame_;
  std::size_t position_ = 0;
  std::vector<u8> piece_;
};

// The destination's own format where the codec offers it, else the first that it does.
FourCC ChooseFormat(const BandDecompressRequest& request, FourCC own) {
  // Used if the codec lists no formats.
  FourCC chosen = static_cast<FourCC>(request.capabilities->wantedDepth);
  const std::span<const u8> wanted = heap.Contents(request.wantedFormats);
  for (std::size_t at = 0; at + 4 <= wanted.size(); at += 4) {
    const FourCC format = LoadLittle<FourCC>(&wanted[at]);
    if (format == 0) break;
    // For a list of 24 and 32, a destination of 32 gets 32, while one of 16 gets the first, 24.
    if (at == 0 || format == own) chosen = format;
  }
  return chosen;
}

// The data size belongs to a single frame, so it is zeroed before two descriptions are compared
// byte by byte.
std::vector<u8> WithoutDataSize(ImageDescHandle description) {
  const std::span<const u8> contents = heap.Contents(description);
  std::vector<u8> bytes(contents.begin(), contents.end());
  StoreLittle(&bytes[offsetof(ImageFormatDesc, dataSize)], i32{0});
  return bytes;
}

}  // namespace

void LoadDataInPieces(bool on) { loadInPieces = on; }

// A null handle, as a failed copy leaves, must not be read for its codec type, so the codec stays
// empty then.
FrameDecompressor::FrameDecompressor(HeapHandle description, const DecodingWishes& wishes)
    : description_(std::move(description)),
      wishes_(wishes),
      codec_(description_
                 ? CodecInstance('imdc', DescriptionOf(Description()).codecType, wishes.codec)
                 : CodecInstance()) {}

bool FrameDecompressor::TreatsAlike(ImageDescHandle other) const {
  Bool8 alike = 0;
  // The codec's own judgement counts where it gives one; the bytes decide only when the call
  // fails.
  if (CallImageCodecIsDescriptionEquivalent(codec_, other, &alike) == kSuccess) return alike;
  return WithoutDataSize(Description()) == WithoutDataSize(other);
}

void FrameDecompressor::SetDeinterlace(bool on) {
  // The codec hears of this wish only in Preflight, so a real change drops the preparation and the
  // next frame makes it again.
  if (std::exchange(wishes_.deinterlace, on) != on) prepared_.reset();
}

FrameDecompressor::Target FrameDecompressor::Target::Of(const PixMap& destination) {
  // The seed shows that a table was changed in place, which its handle alone would not.
  const u32 seed = destination.colours ? RecordIn<ColourTableRecord>(destination.colours).seed : 0;
  return {FormatOf(destination), seed, GammaOf(destination)};
}

// Tells the codec about picture and destination and collects its answers in request_ and
// capabilities_. RenewBuffer reads formats, size and margins from these, so it has to run
// afterwards.
Status FrameDecompressor::Preflight(const PixMap& destination) {
  const Rect bounds = BoundsOf(Description());
  if (IsEmpty(bounds)) return kBadParameter;
  capabilities_ = {};
  capabilities_.wantedDepth = destination.pixelSize;
  capabilities_.bandHeight = bounds.bottom;
  request_ = {};
  request_.description = Description();
  request_.stopLine = HeightOf(bounds);
  request_.capabilities = &capabilities_;
  request_.destination = destination;
  request_.sourceRect = request_.destinationRect = bounds;
  request_.accuracy = wishes_.accuracy;
  request_.requestedWidth = WidthOf(bounds);
  request_.requestedHeight = HeightOf(bounds);
  request_.singleField = wishes_.singleField;
  request_.lineBlend = wishes_.deinterlace;
  if (const ComponentResult status = CallImageCodecPreflight(codec_, &request_))
    return static_cast<Status>(status);

  DecompressorSetupInfo setup{};
  if (const ComponentResult status = CallImageCodecInitialize(codec_, &setup))
    return static_cast<Status>(status);
  // The codec's own record for a frame, in the size that it has just asked for.
  frameRecord_.assign(setup.frameRecordSize, 0);
  return kSuccess;
}

// Compressors of video correct the gamma of RGB pictures, so it must be corrected on the way back.
void FrameDecompressor::CorrectGamma(const Target& target) {
  Fixed own = 0;
  if (CallImageCodecGetSourceGamma(codec_, &own) != kSuccess) return;
  // A YCbCr destination keeps the codec's gamma, so nothing is corrected. Others get their own
  // gamma, or the screen's if they tell none.
  const Fixed wanted = IsYcbcr(target.format) ? own
                       : target.gamma > 0     ? target.gamma
                                              : kScreenGamma;
  u32 accepted = 0;
  CallImageCodecSetGamma(codec_, own, wanted, &accepted);
}

// The picture comes along, since the next frame may draw only what changed. It has a copy of its
// colours for that: clients change their table in place.
Status FrameDecompressor::RenewBuffer(const PixMap& destination) {
  const FourCC format = ChooseFormat(request_, FormatOf(destination));
  // The codec may have changed the requested size, so it is checked before it becomes a buffer.
  if (BitsPerPixel(format) == 0 || !IsMapSize(request_.requestedWidth, request_.requestedHeight))
    return kCodecCannotDo;
  PixelStore buffer(format, request_.requestedWidth, request_.requestedHeight,
                    std::max<i16>(capabilities_.extraWidth, 0),
                    std::max<i16>(capabilities_.extraHeight, 0));
  if (IsIndexed(format) && destination.colours) {
    buffer.KeepColours(HeapHandle(CopyColourTable(destination.colours)));
    if (!buffer.Map().colours) return kOutOfMemory;
  }
  // Must happen before the move below, which discards the old picture.
  if (buffer_) CopyPixels(buffer_->Map(), buffer.Map());
  buffer_ = std::move(buffer);
  // Preflight showed the codec the client's destination; from here on it draws to the buffer
  // instead.
  request_.destination = buffer_->Map();
  request_.destinationRect = buffer_->Map().bounds;
  // DrawFrame adds its flags to this one and clears them all afterwards, so the codec hears of a
  // new destination just once.
  request_.conditionFlags = BandDecompressRequest::kNewDestination;
  return kSuccess;
}

Status FrameDecompressor::DrawFrame(std::span<const u8> data) {
  std::vector<u8> frame(data.begin(), data.end());
  // An empty frame still gets one byte, so the codec has an address to read from, while the size
  // that it is told stays 0.
  frame.resize(std::max<std::size_t>(frame.size(), 1));
  FrameLoader loader(data);
  request_.data = loadInPieces ? loader.Start() : frame.data();
  request_.bufferSize = static_cast<i32>(data.size());
  request_.conditionFlags |= BandDecompressRequest::kFirstBand | BandDecompressRequest::kLastBand;
  request_.dataLoad =
      loadInPieces ? CodecDataLoadRecord{FrameLoader::Load, &loader} : CodecDataLoadRecord{};
  // Nothing in the record carries over from the last frame.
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
  // The band and the frame are ended even after a failure, so the codec can close what it began.
  // Only the status of beginning or drawing is returned.
  CallImageCodecEndBand(codec_, &band, static_cast<Status>(status), 0);
  CallImageCodecEndFrame(codec_);
  request_.conditionFlags = 0;
  return static_cast<Status>(status);
}

Status FrameDecompressor::DecodeWithCodec(std::span<const u8> data, const PixMap& destination,
                                          i16 mode) {
  const LookupTarget lookupTarget(destination);
  if (const Target target = Target::Of(destination); prepared_ != target) {
    // Forgotten first and set again only after all steps worked, so a failure halfway makes the
    // next frame start over.
    prepared_.reset();
    if (const Status status = Preflight(destination)) return status;
    if (const Status status = RenewBuffer(destination)) return status;
    CorrectGamma(target);
    prepared_ = target;
  }
  // Set for each frame, because the mode can change without a new preparation, and after
  // Preflight, which clears the request.
  request_.transferMode = mode;
  return DrawFrame(data);
}

Status FrameDecompressor::Decode(std::span<const u8> data, const PixMap& destination, i16 mode) {
  // Dropped first, so that Picture doesn't show the last frame's blend if this one fails.
  blended_.reset();
  // A client that names a certain codec gets it, even for plain formats.
  const bool inPlace = wishes_.codec == 0 && IsPlainCodec(DescriptionOf(Description()).codecType);
  if (const Status status = inPlace ? MapFrame(Description(), data, buffer_)
                                    : DecodeWithCodec(data, destination, mode))
    return status;
  // Done here only if the codec hasn't blended the rows itself. The result goes to a store of its
  // own, which leaves the buffer unblended for the next frame to build on.
  if (wishes_.deinterlace && !request_.lineBlendDone) blended_ = BlendRows(buffer_->Map());
  return kSuccess;
}

// Null until there is a buffer. After a failed frame it may show a picture that is only partly
// drawn.
const PixMap* FrameDecompressor::Picture() const {
  return blended_ ? &blended_->Map() : buffer_ ? &buffer_->Map() : nullptr;
}

Status FrameDecompressor::Decompress(std::span<const u8> data, const PixMap& destination,
                                     const Rect* sourceRect, const Rect& destinationRect, i16 mode,
                                     const Region* clip) {
  if (const Status status = Decode(data, destination, mode)) return status;
  const PixMap& picture = *Picture();
  // The source rectangle is given in the description's size, but the buffer may have another. With
  // 640 described and 320 in the buffer, 100 to 300 becomes 50 to 150.
  const Rect part =
      sourceRect ? MapRect(*sourceRect, BoundsOf(Description()), picture.bounds) : picture.bounds;
  return CopyPixels(picture, part, destination, destinationRect, clip, mode);
}
