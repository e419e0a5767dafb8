/*
 * Turns one source picture at a time into a coded frame. Encoder::Encode checks the request and
 * gives the work to a Frame, which converts the source, searches motion, picks the frame type,
 * codes the planes, and then either drops the result or finishes it. The Frame works on a copy of
 * the history, which replaces the encoder's own only on success, so after a buffer that is too
 * small the same reference and counters still hold.
 */
#include "codecs/svq1/encoder.h"

#include "codecs/svq1/source_planes.h"

namespace svq1 {
namespace {

constexpr int kMostBitsOfMacroblock = 1771, kMostBitsAroundPlanes = 2212;
constexpr u8 kUnchanged = 255;

Status Check(const RateRequest& rate, const Settings& settings) {
  if (settings.detectsCuts == 1 && settings.cutSensitivityIndex > kLastIndex)
    return kDepthUnsupported;
  if (settings.capsScale == 1 && settings.capIndex > kLastIndex) return kBadParameter;
  // With a data rate the quality comes from the settings, otherwise from the request. As the index
  // is unsigned, a negative quality becomes a huge number and is refused too. The indices above
  // are checked only while their feature is on.
  const u32 index = rate.dataRate > 0 ? settings.rateQualityIndex : rate.quality;
  return index > kLastIndex ? kBadParameter : kSuccess;
}

}  // namespace

// It writes only into the pictures that are not the reference, and into its own copy of the
// history.
class Encoder::Frame {
 public:
  // Pictures 0 and 1 take turns: with 0 as reference the frame is built in 1. After a droppable or
  // dropped frame the reference stays 0, so the next frame overwrites 1.
  Frame(Encoder& encoder, const FrameRequest& request, const Settings& settings)
      : encoder_(encoder),
        planes_(encoder.planes_),
        request_(request),
        settings_(settings),
        history_(encoder.history_),
        picture_(1 - history_.reference) {
    for (const PlaneCoder& plane : planes_) macroblocks_ += plane.MacroblockCount();
  }

  std::optional<EncodedFrame> Encode(std::span<u8> destination) {
    ConvertSource(request_.source, planes_[0].Source(), planes_[1].Source(), planes_[2].Source());
    SearchMotion();
    ChooseType();
    const f64 refreshFrames =
        settings_.refreshes == 1 ? settings_.refreshSeconds * request_.rate.framesPerSecond : 0;
    const RefreshWindow refresh = history_.refresh.Next(macroblocks_, refreshFrames);
    FrameWriter writer(Header(), destination);
    CodePlanes(refresh, writer.Bits());
    // Counted only now, because the header's number and the rate control take the count of the
    // frames before this one. Dropped frames count as well.
    ++history_.frames;

    RateControl& rate = history_.rate;
    // A dropped frame answers size 0 and leaves shown, reference and the refresh progress alone,
    // so the next frame predicts from the picture that this one used.
    if (rate.Drops(writer.PaddingBits())) {
      rate.CountDropped();
      return EncodedFrame{0, Similarity()};
    }
    const int trailerBits = writer.EstimatedTrailerBits();
    const std::optional<std::size_t> size = writer.Finish(ChecksumPlanes(), rate.LargestScale());
    if (!size) return std::nullopt;
    rate.CountDelivered(8 * static_cast<i64>(*size), trailerBits);
    history_.refresh.Delivered(refresh);
    history_.shown = picture_;
    if (type_ != FrameType::kDroppable) history_.reference = picture_;
    return EncodedFrame{*size, Similarity()};
  }

  const History& HistoryAfter() const { return history_; }

 private:
  bool IsKey() const { return type_ == FrameType::kKey; }
  bool IsFast() const { return settings_.fast == 1; }

  // Key frames too: cuts are told by what the frames before them left.
  void SearchMotion() {
    // Before the first frame there is no reference to search, and unpredicted_ stays 0.
    if (history_.frames == 0) return;
    for (int p = 0; p < kPlanes; ++p)
      unpredicted_ += planes_[p].SearchMotion(history_.reference, history_.meanErrors[p], IsFast());
  }

  void ChooseType() {
    i64& sinceKey = history_.framesSinceKey;
    const i32 keyFrameRate = request_.rate.keyFrameRate;
    // Worked out ahead of the other reasons for a key frame, so that with detection on the cut
    // detector is asked about every frame, forced key frames included.
    const bool isCut =
        settings_.detectsCuts == 1 &&
        history_.cuts.IsCut(unpredicted_, macroblocks_, settings_.cutSensitivityIndex);
    // A count of 0 makes a key frame, since type_ starts as kKey. With a key frame rate of 3 the
    // count runs 0, 1, 2 and then starts again; a rate of 0 or less sets no regular key frames.
    if (isCut || request_.forcesKeyFrame || (keyFrameRate > 0 && sinceKey >= keyFrameRate))
      sinceKey = 0;
    // With a reference period of 3, frames 1 and 2 after a key frame are droppable and frame 3 is
    // predicted. A period of 0 is taken as 1, which also avoids dividing by zero.
    if (sinceKey > 0)
      type_ = sinceKey % std::max(settings_.referencePeriod, 1u) == 0 ? FrameType::kPredicted
                                                                      : FrameType::kDroppable;
    ++sinceKey;
  }

  FrameHeader Header() const {
    return {
        .number = static_cast<u32>(history_.frames),
        .type = type_,
        .width = encoder_.width_,
        .height = encoder_.height_,
        .sequenceWord = encoder_.sequenceWord_,
        .text = std::span(settings_.text).first(settings_.hasText == 1 ? settings_.textLength : 0),
        .packetChecksum = settings_.packetChecksum == 1,
        .planeChecksum = settings_.planeChecksum == 1,
        .hintFlag = settings_.hintFlag == 1};
  }

  // The order matters: the rate control must begin the frame before it counts, and the bit
  // position is the header's length only until the first plane is written. The mean errors kept
  // here feed the next frame's motion search.
  void CodePlanes(RefreshWindow refresh, BitWriter& bits) {
    history_.rate.BeginFrame(request_.rate, settings_, history_.frames, IsKey());
    history_.rate.CountHeader(static_cast<int>(bits.BitPosition()));
    for (int p = 0; p < kPlanes; ++p)
      history_.meanErrors[p] =
          planes_[p].Code({picture_, IsKey(), IsFast(), refresh}, history_.rate, bits);
  }

  // Of chroma only the samples whose pixels are all there.
  ByPlane<macroblocks::ConstPlane> ChecksumPlanes() const {
    const auto part = [&](int plane, int step) {
      return macroblocks::ConstPlane{planes_[plane].Picture(picture_), encoder_.width_ / step,
                                     encoder_.height_ / step};
    };
    return {part(0, 1), part(1, kChromaStep), part(2, kChromaStep)};
  }

  // From 0 for a key frame to 255 for no change. Between them, 254 less three times the mean error
  // per sample: a mean error of 10 gives 224. The floor of 1 keeps a poor prediction apart from a
  // key frame.
  u8 Similarity() const {
    if (IsKey()) return 0;
    if (std::ranges::none_of(planes_, &PlaneCoder::PicturesDiffer)) return kUnchanged;
    const i64 distance = 3 * unpredicted_ / (macroblocks_ * kMacroblockSamples);
    return static_cast<u8>(std::max<i64>(kUnchanged - 1 - distance, 1));
  }

  const Encoder& encoder_;
  ByPlane<PlaneCoder>& planes_;
  const FrameRequest& request_;
  const Settings& settings_;
  History history_;
  const int picture_;
  int macroblocks_ = 0;
  FrameType type_ = FrameType::kKey;
  i64 unpredicted_ = 0;  // the errors that the motion search left
};

// An upper bound in bytes, rounded up. One macroblock in each of the three planes gives 3 * 1771 +
// 2212 = 7525 bits, or 941 bytes. Negative sizes count as 0, and the products are taken in 64
// bits.
i64 LargestFrame(int width, int height) {
  const auto macroblocksOf = [](int w, int h) {
    return i64{macroblocks::MacroblocksFor(std::max(w, 0))} *
           macroblocks::MacroblocksFor(std::max(h, 0));
  };
  const i64 count = macroblocksOf(width, height) +
                    2 * macroblocksOf(ChromaSamplesFor(width), ChromaSamplesFor(height));
  return (count * kMostBitsOfMacroblock + kMostBitsAroundPlanes + 7) / 8;
}

// The rate control is built from the planes' macroblock counts, so planes_ has to be declared
// before history_ in the class.
Encoder::Encoder(int width, int height, std::optional<u16> sequenceWord)
    : width_(width),
      height_(height),
      sequenceWord_(sequenceWord),
      planes_{{{0, width, height}, {1, width, height}, {2, width, height}}},
      history_{RateControl({planes_[0].MacroblockCount(), planes_[1].MacroblockCount(),
                            planes_[2].MacroblockCount()})} {
  NumberForRefresh(planes_[0].AllMacroblocks(), planes_[1].AllMacroblocks(),
                   planes_[2].AllMacroblocks());
}

// The planes were laid out for one size, so a source of any other is refused. On failure encoded
// is left untouched.
Status Encoder::Encode(const FrameRequest& request, const Settings& settings,
                       std::span<u8> destination, EncodedFrame& encoded) {
  if (request.source.width != width_ || request.source.height != height_) return kBadParameter;
  if (const Status status = Check(request.rate, settings)) return status;
  Frame frame(*this, request, settings);
  const std::optional<EncodedFrame> result = frame.Encode(destination);
  if (!result) return kBufferTooSmall;
  encoded = *result;
  history_ = frame.HistoryAfter();
  return kSuccess;
}

}  // namespace svq1
