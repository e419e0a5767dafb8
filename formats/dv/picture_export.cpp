/*
 * Gives a DV encoder one compressed picture for each frame of the stream, made from the samples of
 * a video source. MoveTo fetches the sample for a frame, ChooseRoad picks a PictureRoad whenever
 * the sample description changes, and the road's Make writes into picture_. A road has to get
 * Begin before its first Make, and it serves one description only. Samples that fit are copied;
 * the others are decoded, fitted into the frame and compressed again.
 */
#include "formats/dv/picture_export.h"

#include "export/video/session_options.h"
#include "formats/data_sources.h"
#include "formats/dv/picture_shape.h"
#include "host/component_calls.h"
#include "host/handle_bytes.h"
#include "host/image_codec_calls.h"
#include "host/owned_instance.h"
#include "settings/image_compressors.h"
#include "support/no_throw.h"

namespace dv {
namespace {

using Bytes = std::span<const u8>;

class CopyRoad final : public PictureRoad {
  Status Make(Bytes sample, std::vector<u8>& picture) override {
    picture.assign(sample.begin(), sample.end());
    return kSuccess;
  }
};

// Our own, whose properties are known, also where another maker's comes first.
Component CompressorOf(const StreamKind& kind) {
  return ChosenImageCompressor(0, kind.CodecType(), 'brnl');
}

// Both sessions call back before they return, so a frame is through when Make is.
class SessionRoad final : public PictureRoad {
 public:
  SessionRoad(const StreamKind& kind, FourCC scaling, formats::OutputSize shown)
      : kind_(kind), scaling_(scaling), shown_(shown) {}

 private:
  // Works on a copy of the description, since the shape and the clean aperture may be rewritten.
  // MixesFields comes after both changes because it reads the display size from the result. The
  // encoder comes before the decoder, which asks it for the pixel buffers it wants.
  Status Begin(ImageDescHandle description, Bytes) override {
    description_.Reset(HostHandleDuplicateChecked(description));
    if (!description_) return kOutOfMemory;
    if (KeepsShape(scaling_))
      if (const Status status = DescribeShape(description_.Get(), shown_)) return status;
    if (const Status status = KeepFieldOrder(description_.Get(), kind_)) return status;
    // Where the fields would mix, samples go to the decoder from the start, as pixels handed
    // straight to the encoder would stay interlaced.
    deinterlaces_ = isCompressed_ = MixesFields(description_.Get(), kind_, scaling_);
    const Status status = BeginEncoder();
    return status ? status : BeginDecoder();
  }

  Status BeginEncoder() {
    // Pictures are encoded one by one with time 0, so the scale has no effect on them.
    constexpr i32 kAnyTimeScale = 600;
    const OwnedHandle settings = NewHandle({});
    if (const Status status = GetCompressorSettings(kind_, settings.Get())) return status;
    exporting::OwnedCompressionOptions options;
    if (const Status status = HostCompressionOptionsNew(nullptr, options.Out())) return status;
    const auto set = [&](FourCC id, auto value) {
      return HostCompressionOptionsSetProperty(options.Get(), 'icso', id, sizeof value, &value);
    };
    if (const Status status = set('cost', settings.Get())) return status;
    if (const Status status = set('scam', scaling_)) return status;
    if (const Status status = set('imco', CompressorOf(kind_))) return status;

    // The callbacks get this road's address, so it must not move while the sessions live;
    // PictureExport holds it by unique_ptr.
    const EncodedFrameCallback callback{Encoded, this, nullptr};
    return HostCompressionSessionNew(nullptr, kPictureWidth, PictureHeight(kind_.system),
                                     kind_.CodecType(), kAnyTimeScale, options.Get(), nullptr,
                                     &callback, encoder_.Out());
  }

  Status BeginDecoder() {
    constexpr u32 kHighestAccuracy = 1023;
    OwnedKW<KWDictionary> attributes;
    if (const Status status = exporting::CopyBufferAttributes(encoder_.Get(), attributes))
      return status;
    // In their own size: only the encoder knows which rows have to stay.
    exporting::LeaveSizeOpen(attributes.get());
    exporting::OwnedDecompressionOptions options;
    if (const Status status = HostDecompressionOptionsNew(nullptr, options.Out())) return status;
    const auto set = [&](FourCC id, u32 value) {
      return HostDecompressionOptionsSetProperty(options.Get(), 'idso', id, sizeof value, &value);
    };
    if (const Status status = set('acur', kHighestAccuracy)) return status;
    if (deinterlaces_)
      if (const Status status = set('fiel', kDecodeDeinterlaced)) return status;
    const DecodedFrameCallback callback{Decoded, this};
    return HostDecompressionSessionNew(nullptr, description_.Get(), attributes.get(), options.Get(),
                                       &callback, decoder_.Out());
  }

  Status Make(Bytes sample, std::vector<u8>& picture) override {
    const u32 size = static_cast<u32>(sample.size());
    picture.clear();
    // Has to be set before either session is called, as Encoded writes through it during the call.
    picture_ = &picture;
    if (!isCompressed_) {
      Owned<PixelBuffer, HostPixelBufferRelease> pixels;
      const Status status = HostPixelBufferNew(nullptr, description_.Get(), sample.data(), size, 0,
                                               nullptr, nullptr, nullptr, pixels.Out());
      // Lack of memory says nothing about the format, so it must not switch the road to the
      // decoder. Other failures mean that the sample is no plain pixels: the flag then stays set
      // for this description, and the same sample goes on to the decoder below.
      if (status == kOutOfMemory) return status;
      if (status == kSuccess) return Encode(pixels.Get(), 0, 0, 0);
      isCompressed_ = true;
    }
    const Status status = HostDecompressionSessionDecodeFrame(decoder_.Get(), sample.data(), size,
                                                              nullptr, nullptr, nullptr);
    return status ? status : failure_;
  }

  Status Encode(PixelBuffer pixels, i64 time, i64 duration, u32 validTimes) {
    Status status = HostCompressionSessionEncodeFrame(encoder_.Get(), pixels, time, duration,
                                                      validTimes, nullptr, nullptr, nullptr);
    // Asks for the frame at once rather than when more have come, since Make's caller uses the
    // picture on return.
    if (status == kSuccess)
      status = HostCompressionSessionDeliverFrames(encoder_.Get(), 1, 0, 0, 0);
    return status ? status : failure_;
  }

  // Runs inside HostDecompressionSessionDecodeFrame and passes the pixels straight on to the
  // encoder. It can return nothing, so failures, also those of Encode, go through failure_, which
  // Make reads afterwards.
  static void Decoded(void* refCon, Status status, u32 flags, PixelBuffer pixels, i64 time,
                      i64 duration, u32 validTimes, void*) {
    auto& road = *static_cast<SessionRoad*>(refCon);
    if (status == kSuccess && (flags & DecodedFrameCallback::kHasBuffer) && pixels)
      status = road.Encode(pixels, time, duration, validTimes);
    if (status != kSuccess) road.failure_ = status;
  }

  static Status Encoded(void* refCon, CompressionSession, Status status, EncodedFrame frame) {
    auto& road = *static_cast<SessionRoad*>(refCon);
    // Copying the frame may throw for lack of memory, and an exception must not pass through the
    // host's code that called this. A frame that succeeds also clears the failure of an earlier
    // one.
    return road.failure_ = status ? status : WithoutThrowing([&] {
             const auto* const data = static_cast<const u8*>(HostEncodedFrameData(frame));
             road.picture_->assign(data, data + HostEncodedFrameSize(frame));
             return kSuccess;
           });
  }

  const StreamKind kind_;
  const FourCC scaling_;
  const formats::OutputSize shown_;  // by the source
  OwnedHandle description_;
  // Until it shows that they are not, samples are taken for pixels; only the decoder deinterlaces.
  bool isCompressed_ = false, deinterlaces_ = false;
  std::vector<u8>* picture_ = nullptr;
  Status failure_ = kSuccess;  // in a callback
  // Declared before the decoder and so released after it, as the decoder's callback uses the
  // encoder.
  Owned<CompressionSession, HostCompressionSessionRelease> encoder_;
  Owned<DecompressionSession, HostDecompressionSessionRelease> decoder_;
};

// Stretches every picture over the whole frame.
class SequenceRoad final : public PictureRoad {
 public:
  explicit SequenceRoad(const StreamKind& kind)
      : kind_(kind),
        codecType_(kind.CodecType()),
        size_{kPictureWidth, static_cast<i16>(PictureHeight(kind.system))} {}

 private:
  Status Begin(ImageDescHandle description, Bytes firstSample) override {
    constexpr i16 kDepth = 32;
    constexpr u32 kHighQuality = 0x300;
    // Comes first, since the size query and the compression sequence below both work from
    // decoded_'s pixels.
    if (const Status status = decoded_.Begin(description, firstSample, size_)) return status;
    // Scaling 0, as this road knows no other fit than the whole frame.
    if (MixesFields(description, kind_, 0))
      if (const Status status = decoded_.Deinterlace()) return status;
    const Rect bounds = size_.Bounds();
    if (const Status status = HostImageMaxCompressionSize(decoded_.Pixels(), &bounds, kDepth,
                                                          kHighQuality, codecType_, 0, &largest_))
      return status;
    description_ = NewHandle(std::array<u8, sizeof(ImageFormatDesc)>{});
    return HostSequenceCompressBegin(encoder_.Out(), decoded_.Pixels(), nullptr, &bounds, nullptr,
                                     kDepth, codecType_, 0, kHighQuality, 0, 0, nullptr, 0,
                                     description_.Get());
  }

  Status Make(Bytes sample, std::vector<u8>& picture) override {
    if (const Status status = decoded_.Decode(sample)) return status;
    const Rect bounds = size_.Bounds();
    u32 size = 0;
    // The compressor is not told how large the buffer is, so it gets the largest size that Begin
    // asked for; the size it reports then trims the picture.
    picture.resize(largest_);
    const Status status = HostSequenceCompressFrame(encoder_.Get(), decoded_.Pixels(), &bounds, 0,
                                                    picture.data(), &size, nullptr, nullptr);
    picture.resize(size);
    return status;
  }

  const StreamKind kind_;
  const FourCC codecType_;
  const formats::OutputSize size_;
  formats::DecodedPicture decoded_;
  u32 largest_ = 0;
  OwnedHandle description_;
  // Declared last and so ended first, while the pixels it was begun with still exist.
  Owned<ImageSequence, HostSequenceEnd> encoder_;
};

}  // namespace

// Opens an instance of the compressor only to set its two properties and let it write them out as
// settings; the instance is closed on return. A session's options then carry these settings to the
// compressor that the session opens.
Status GetCompressorSettings(const StreamKind& kind, Handle settings) {
  OwnedInstance compressor;
  if (const Status status = HostComponentOpenInstanceOut(CompressorOf(kind), compressor.Out()))
    return status;
  const auto set = [&](FourCC id, Bool8 on) {
    return static_cast<Status>(CallComponentSetProperty(compressor.Get(), 'dvco', id, 1, &on));
  };
  if (const Status status = set('prog', kind.picture.progressive)) return status;
  if (const Status status = set('16x9', kind.picture.wide)) return status;
  return static_cast<Status>(CallImageCodecGetSettings(compressor.Get(), settings));
}

// A source that does not tell its duration gets INT64_MAX, so that MoveTo's std::min leaves the
// end of the picture as it is.
PictureExport::PictureExport(const exporting::DataSource& source, const Choices& choices)
    : reader_(source),
      choices_(choices),
      end_(exporting::DurationOf(source, source.timeScale).value_or(INT64_MAX)) {}

Status PictureExport::MoveTo(i64 frame) {
  const exporting::FrameLength length{StreamKind::kFrameDuration, choices_.kind.TimeScale()};
  // A picture that lasts until 300 still serves a frame that begins at 299; one that begins at 300
  // needs the next. Both are in the source's scale.
  if (shownUntil_ > reader_.TimeOf(frame, length)) return kSuccess;

  do {
    // This status goes out as it is, kEndOfData included, which tells the caller that the pictures
    // are over. On such a return picture_ is unchanged. What a road reports goes through AsFailure
    // instead.
    if (const Status status = reader_.FetchFrame(frame, length)) return status;
    if (reader_.DescriptionIsNew())
      if (const Status status = ChooseRoad()) return exporting::AsFailure(status);
    // Samples passed on the way to the wanted one go through the road too, since compressed
    // pictures may build on earlier ones. A sample that is still the same is not made again, which
    // keeps the caller's changes in picture_.
    if (!reader_.IsSame())
      if (const Status status = road_->Make(reader_.Data(), picture_))
        return exporting::AsFailure(status);
  } while (reader_.IsOnTheWay());
  // A part of a movie may end in the middle of a long picture.
  shownUntil_ = std::min(reader_.EarliestEnd(), end_);
  return kSuccess;
}

// Pictures of another shape are fitted into the frame only for those who asked for that.
bool PictureExport::CanBeCopied(ImageDescHandle description) const {
  if (DescriptionOf(description).codecType != choices_.kind.CodecType()) return false;
  return !KeepsShape(choices_.scaling) || HasShapeOf(description, choices_.kind);
}

Status PictureExport::ChooseRoad() {
  // Copying is tried first, as it loses nothing. Replacing the road also releases the sessions or
  // the sequence of the one before.
  if (CanBeCopied(reader_.Description())) {
    road_ = std::make_unique<CopyRoad>();
  } else if (choices_.throughSequences) {
    road_ = std::make_unique<SequenceRoad>(choices_.kind);
  } else {
    // Not the size that it wishes: a client may know how large the stream's frames are.
    exporting::Questions ask = formats::QuestionsTo(reader_.Source());
    const auto shown = formats::OutputSize::ShownBy(ask);
    if (const Status status = ask.Failure()) return status;
    road_ = std::make_unique<SessionRoad>(
        choices_.kind, choices_.scaling != 0 ? choices_.scaling : choices_.usualScaling, shown);
  }
  return road_->Begin(reader_.Description(), reader_.Data());
}

}  // namespace dv
