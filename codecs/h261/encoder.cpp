/*
 * Codes one frame of a sequence, as a key, a predicted or an empty picture. A FrameCoder takes a
 * copy of the encoder's history, converts the source, plans an intra picture and, where a
 * reference allows it, a predicted one, and then codes in passes until the bits fit. Each pass
 * starts the output anew and, when it fits, updates the copy. Encode stores the copy only after
 * success; the plan, the converted source and the free reconstruction are overwritten either way.
 */
#include "codecs/h261/encoder.h"

#include "codecs/h261/picture_coder.h"
#include "codecs/h261/syntax.h"
#include "codecs/macroblocks/key_frame_need.h"
#include "codecs/macroblocks/source_conversion.h"

namespace h261 {
namespace {

using macroblocks::kCoarsestQuantiser;
using macroblocks::KeyFramePace;
using macroblocks::MacroblocksFor;
using macroblocks::QuantiserModel;

// Frames numbered 0 to 4 are intra. A sequence that begins at 100 has no such run, only its first
// frame.
constexpr i32 kOpeningKeyFrames = 5;
constexpr int kIntraPercentOfCut = 33;

}  // namespace

// Quality 512 gives 8 for predicted pictures and 8 / 3 = 2 for intra ones. At quality 1024 the
// third of 1 would be 0, hence the lower bound.
int FixedQuantiser(u32 spatialQuality, bool intra) {
  const int quantiser = macroblocks::QuantiserOfQuality(spatialQuality);
  return intra ? std::max(quantiser / 3, macroblocks::kFinestQuantiser) : quantiser;
}

// One frame on its way. It changes nothing of the encoder that the next frame would read.
class Encoder::FrameCoder {
 public:
  // The history names at most two of the three reconstructions, so the search finds a free one. It
  // asks the encoder's history and not the advanced copy, because a frame that fails must leave
  // both of those intact.
  FrameCoder(Encoder& encoder, const FrameRequest& request, std::span<u8> destination)
      : format_(encoder.format_),
        request_(request),
        destination_(destination),
        writer_(destination),
        history_(Advanced(encoder.history_, request.number)),
        plan_(encoder.plan_),
        source_(format_.Layout().Over<u8>(encoder.source_)),
        rebuilt_(*std::ranges::find_if(encoder.reconstructions_, [&](const Reconstruction& free) {
          return &free != encoder.history_.reference && &free != encoder.history_.shown;
        })) {}

  // False when the frame does not fit.
  bool Code() {
    TakeSource();
    // Predict comes last because it reads the reference, which a first frame or one with a lower
    // number does not have.
    intra_ = keyFrame_.due || request_.number < kOpeningKeyFrames || !Predict();
    if (request_.dataRate) return CodeWithinRate(*request_.dataRate);
    return CodeToFit(FixedQuantiser(request_.spatialQuality, intra_), std::nullopt);
  }

  const History& HistoryAfter() const { return history_; }
  std::size_t Size() const { return writer_.Written().size(); }

 private:
  // A higher number predicts from what was shown last. The same number keeps the old reference, so
  // the frame is replaced, and a key frame that is replaced this way does not count as the last
  // one. The comparisons need the old number, so it is overwritten at the end.
  static History Advanced(History history, i32 number) {
    if (number > history.frameNumber) history.reference = history.shown;
    if (number < history.frameNumber) history.reference = nullptr;
    if (number != history.frameNumber && history.kind == FrameKind::kKey)
      history.lastKeyFrame = history.frameNumber;
    history.frameNumber = number;
    return history;
  }

  void TakeSource() {
    ConvertSourceOnBlack(request_.source, source_);
    PlanIntraPicture(source_.luma, request_.fast, plan_);
  }

  ConstPicture Reference() const {
    return format_.Layout().Over<const u8>(history_.reference->samples);
  }

  // False at a cut, where the plan stays that of an intra picture.
  bool Predict() {
    // The share is taken of the macroblocks that the source covers, so that the empty rest of a
    // small picture does not hide a cut. A source of 64 x 48 covers 12: three better intra give
    // 300 <= 396 and are predicted, four give 400 and are a cut.
    const int betterIntra =
        PlanPrediction(source_.luma, Reference().luma, history_.reference->countdowns, plan_);
    const int covered = MacroblocksFor(std::min(request_.source.width, format_.width)) *
                        MacroblocksFor(std::min(request_.source.height, format_.height));
    if (100 * betterIntra <= kIntraPercentOfCut * covered) return true;
    PlanIntraPicture(source_.luma, request_.fast, plan_);
    return false;
  }

  // An empty picture is sent when the buffer has no room or when the coded one turns out too
  // large. The buffer then counts the bits of the empty one, since bits_ is that of the last pass.
  bool CodeWithinRate(DataRate rate) {
    RateBuffer& buffer = history_.buffer;
    bool accepted = false;
    if (keyFrame_.must || buffer.HasRoom(rate)) {
      const f64 target = buffer.Target(rate, intra_, format_.LumaSamples());
      if (!CodeToTarget(target, rate)) return false;
      accepted = keyFrame_.must || buffer.Accepts(rate, bits_, target);
    }
    if (!accepted && !CodeEmpty()) return false;
    buffer.Count(rate, bits_, request_.fast, !accepted);
    return true;
  }

  bool CodeToTarget(f64 target, DataRate rate) {
    std::array<u16, kCif.MacroblockCount()> activities;
    std::size_t count = 0;
    for (int gob = 0; gob < format_.GobCount(); ++gob)
      for (int index = 0; index < kMacroblocksInGob; ++index)
        activities[count++] = plan_[format_.PlaceOf(gob, index)].activity;
    // The picture header is paid from the target before the model shares out the rest.
    const QuantiserModel model(history_.learned,
                               {.activities = std::span(activities).first(count),
                                .bits = target - kPictureHeaderBits,
                                .bitsPerSample = rate.BitsPerFrame() / format_.LumaSamples(),
                                .zeroOverheadSamples = 1});
    return CodeToFit(macroblocks::kFinestQuantiser, model);
  }

  // The model is passed on by value, so each new attempt starts from the same state and differs
  // only in its finest quantiser.
  bool CodeToFit(int finestQuantiser, const std::optional<QuantiserModel>& model) {
    while (!CodePicture(finestQuantiser, model)) {
      if (finestQuantiser == kCoarsestQuantiser) return false;
      finestQuantiser = macroblocks::CoarserByHalf(finestQuantiser);
    }
    return true;
  }

  bool CodePicture(int finestQuantiser, std::optional<QuantiserModel> model) {
    // Copied in every pass, so that a picture coded twice does not count its macroblocks down
    // twice.
    if (!intra_) rebuilt_.countdowns = history_.reference->countdowns;
    BeginPass();
    history_.gobQuantiser = CodeGobs({.format = format_,
                                      .plan = plan_,
                                      .source = source_,
                                      .reference = intra_ ? ConstPicture{} : Reference(),
                                      .rebuilt = format_.Layout().Over<u8>(rebuilt_.samples),
                                      .countdowns = rebuilt_.countdowns,
                                      .finestQuantiser = finestQuantiser,
                                      .model = model ? &*model : nullptr},
                                     writer_);
    if (!EndPass(intra_ ? FrameKind::kKey : FrameKind::kPredicted, &rebuilt_)) return false;
    if (model) history_.learned = model->Learned();
    return true;
  }

  bool CodeEmpty() {
    BeginPass();
    PutEmptyGobs(writer_, format_, history_.gobQuantiser);
    // The reference is shown again, so the next frame is predicted from it and not from the
    // picture that was given up.
    return EndPass(FrameKind::kEmpty, history_.reference);
  }

  void BeginPass() {
    writer_ = BitWriter(destination_);
    writer_.Put(0, history_.leadingZeros);
    PutPictureHeader(writer_, format_, request_.number);
  }

  // False when the picture does not fit.
  bool EndPass(FrameKind kind, const Reconstruction* shown) {
    // Taken before the end is written, so the closing bits count neither for the rate nor for the
    // next start. A picture that ends at bit 1000 makes the next begin with 1000 % 32 = 8 zeros.
    bits_ = static_cast<int>(writer_.BitPosition());
    PutPictureEnd(writer_);
    if (!writer_.Ok()) return false;
    history_.kind = kind;
    history_.shown = shown;
    history_.leadingZeros = bits_ % kWordBits;
    return true;
  }

  const PictureFormat format_;
  const FrameRequest& request_;
  const std::span<u8> destination_;
  BitWriter writer_;
  History history_;
  // Initialised from request_ and history_, so it has to be declared behind them.
  const macroblocks::KeyFrameNeed keyFrame_{request_, history_.lastKeyFrame,
                                            request_.number == 0 || !history_.reference,
                                            KeyFramePace::kCounted};
  PicturePlan& plan_;
  const Picture source_;
  Reconstruction& rebuilt_;
  bool intra_ = true;
  int bits_ = 0;  // of the last pass, up to the end of its last GOB
};

Status Encoder::Encode(const FrameRequest& request, std::span<u8> destination, CodedFrame& coded) {
  FrameCoder frame(*this, request, destination);
  if (!frame.Code()) return kBufferTooSmall;
  history_ = frame.HistoryAfter();
  coded = {history_.kind, frame.Size()};
  return kSuccess;
}

}  // namespace h261
