/*
 * Takes a frame from source to bytes in three steps: Plan settles intra or predicted once, Attempt
 * codes the picture under the rule for its rate, and Conclude readies the reconstruction for the
 * next frame. Attempt is repeated with coarser quantisers while the output overflows. A FrameCoder
 * reads the history before it and builds its own after_, which Encode adopts only on success; the
 * source, search and transform memories are scratch shared through the encoder.
 */
#include "codecs/h263/encoder.h"

#include "codecs/h263/analysis.h"
#include "codecs/macroblocks/key_frame_need.h"
#include "codecs/macroblocks/source_conversion.h"

namespace h263 {
namespace {

using macroblocks::KeyFramePace;
using macroblocks::QuantiserModel;

constexpr int kMillisecondsInTick = 33;  // of the temporal reference
constexpr int kUnusedQuantiser = 8;      // in the header of a picture that was never tried

// Without a known rate the period falls back to the forced update.
u32 PeriodOf(u32 keyFrameRate) { return keyFrameRate > 0 ? keyFrameRate : kForcedUpdatePeriod; }

KeyFramePace PaceOf(const FrameRequest& request, Refresh refresh) {
  if (refresh == Refresh::kGradual) return KeyFramePace::kNone;
  return request.dataRate || request.hasUntimedRate ? KeyFramePace::kCounted
                                                    : KeyFramePace::kByCaller;
}

}  // namespace

// One frame on its way. It changes nothing of the encoder that the next frame would read.
class Encoder::FrameCoder {
 public:
  FrameCoder(Encoder& encoder, const History& before, const FrameRequest& request, Refresh refresh,
             std::span<u8> destination)
      : encoder_(encoder),
        before_(before),
        request_(request),
        gradual_(refresh == Refresh::kGradual),
        opensSequence_(request.number == 0 || !before.shown),
        keyFrame_(request, before.lastKeyFrame, opensSequence_, PaceOf(request, refresh)),
        destination_(destination),
        format_(encoder.format_),
        source_(format_.Layout().Over<u8>(encoder.source_)),
        rebuilt_(*std::ranges::find_if(encoder.reconstructions_, [&](const PictureMemory& free) {
          return &free != encoder.beforeLast_.shown && &free != encoder.afterLast_.shown;
        })) {}

  // False when the frame does not fit.
  bool Code() {
    Plan();
    // finestQuantiser_ outlasts the attempts while each starts its history afresh, so the limit
    // only gets coarser and the loop ends at the coarsest.
    for (;; finestQuantiser_ = macroblocks::CoarserByHalf(finestQuantiser_)) {
      Attempt();
      if (writer_.Ok()) break;
      if (finestQuantiser_ == macroblocks::kCoarsestQuantiser) return false;
    }
    Conclude();
    return true;
  }

  const History& HistoryAfter() const { return after_; }
  std::size_t ByteCount() const { return writer_.Written().size(); }

 private:
  // ---- Intra or predicted ----

  void Plan() {
    ConvertSourceOnBlack(request_.source, source_);
    if (keyFrame_.due && gradual_) refresh_.Restart(PeriodOf(request_.keyFrameRate));
    // Predict dereferences before_.shown, so it must not run where there is no picture yet; a due
    // key frame skips it. After a cut, the intra plan replaces the whole predicted one.
    intra_ = keyFrame_.due || !Predict();
    if (intra_) PlanIntraPicture(source_.luma, request_.fast, plan_);
  }

  // False at a cut.
  bool Predict() {
    reference_.emplace(format_.Layout().Over<const u8>(*before_.shown), format_,
                       encoder_.halfPositions_);
    return PlanPrediction({.source = source_.luma,
                           .reference = *reference_,
                           .fast = request_.fast,
                           .refresh = gradual_ ? &refresh_ : nullptr,
                           .memory = encoder_.searchMemory_},
                          plan_);
  }

  const ReferencePicture* Reference() const { return reference_ ? &*reference_ : nullptr; }

  // ---- The quantisers ----

  void Attempt() {
    // Drops what a failed attempt taught the rate models, or they would count the same frame
    // twice.
    after_ = before_;
    // A frame that begins at 100 ms has the reference 3.
    after_.temporalReference = static_cast<u32>(before_.milliseconds / kMillisecondsInTick);
    if (!request_.dataRate)
      WritePicture(ShapedQuantisers(plan_, BaseQuantiser(request_.spatialQuality, intra_)));
    else if (request_.fast)
      CodeByBuffer(after_.buffer, *request_.dataRate);
    else
      CodeByTiming(after_.timing, *request_.dataRate);
  }

  void CodeByTiming(TimingModel& model, DataRate rate) {
    if (opensSequence_) model.Restart();
    auto trial = model.Begin(intra_, BaseQuantiser(request_.spatialQuality, intra_));
    // Each pass leaves its size in bits_, from which Adjust picks the next quantiser or ends the
    // search.
    do WritePicture(ShapedQuantisers(plan_, trial.quantiser));
    while (model.Adjust(trial, rate, bits_));
    // Keep comes before Count because it may put an empty picture in place of this one, and bits_
    // is then the size of that.
    if (Keep(model.Accepts(trial, rate, bits_))) model.Remember(trial);
    model.Count(rate, bits_);
  }

  void CodeByBuffer(BufferModel& model, DataRate rate) {
    bool kept = false;
    // A key frame that must be sent is coded without asking for room. Any other may be left empty,
    // which saves the whole pass.
    if (keyFrame_.must || model.HasRoom(rate, intra_ && before_.kind == FrameKind::kKey)) {
      const f64 target = model.Target(rate, intra_, format_);
      CodeToTarget(model, rate, target);
      kept = Keep(model.Accepts(rate, bits_, target));
    } else {
      after_.temporalReference = before_.temporalReference;
      WriteEmptyPicture(kUnusedQuantiser);
    }
    // The kind is asked rather than intra_, since an intra picture that was refused has become an
    // empty one and must not set an instalment.
    if (after_.kind == FrameKind::kKey)
      model.CountKeyFrame(rate, bits_, keyFrame_.framesSinceLast);
    else
      model.Count(rate, bits_, !kept);
  }

  void CodeToTarget(BufferModel& model, DataRate rate, f64 target) {
    // Sized for the largest format; a smaller one fills only the front, and `count` cuts the span
    // to that.
    std::array<u16, kCif.MacroblockCount()> activities;
    std::size_t count = 0;
    ForEachPlace(format_, [&](Place place) { activities[count++] = plan_[place].activity; });
    QuantiserModel shares(model.Learned(),
                          {.activities = std::span(activities).first(count),
                           .bits = target - kPictureHeaderBits,
                           .bitsPerSample = rate.BitsPerFrame() / format_.LumaSamples()});
    WritePicture(model.FinestQuantisers(rate, plan_), &shares);
    // Learns also from a picture that Keep then refuses, and so must come before Keep.
    model.Learn(shares.Learned(), tally_.quantiserSum, tally_.codedCount);
  }

  // False when an empty picture takes the place of this one.
  bool Keep(bool accepted) {
    // A picture that is already empty would gain nothing from being replaced, and one that must be
    // sent is kept at any size.
    if (accepted || after_.kind == FrameKind::kEmpty || keyFrame_.must) return true;
    WriteEmptyPicture(tally_.firstQuantiser);
    return false;
  }

  // ---- One pass over the picture ----

  PictureHeader Header() const {
    return {.format = format_,
            .temporalReference = after_.temporalReference,
            .inter = !opensSequence_,
            .unrestrictedVectors = !request_.fast};
  }

  void WritePicture(const QuantiserMap& quantisers, QuantiserModel* model = nullptr) {
    // Most pictures take one pass, and most others many.
    if (++passes_ == 2) {
      transformed_ = &encoder_.transformed_;
      transformed_->Transform(plan_, source_, Reference());
    }
    writer_ = BitWriter(destination_);
    tally_ = CodePicture({.header = Header(),
                          .plan = plan_,
                          .source = source_,
                          .reference = Reference(),
                          .rebuilt = format_.Layout().Over<u8>(rebuilt_),
                          .quantisers = quantisers,
                          .finestQuantiser = finestQuantiser_,
                          .model = model,
                          .transformed = transformed_},
                         writer_);
    const FrameKind kind = intra_ ? FrameKind::kKey : FrameKind::kPredicted;
    // A pass that codes no macroblock counts as empty, yet still shows rebuilt_, unlike
    // WriteEmptyPicture, which goes on showing the picture before.
    EndPass(tally_.codedCount > 0 ? kind : FrameKind::kEmpty, &rebuilt_);
  }

  void WriteEmptyPicture(int quantiser) {
    writer_ = BitWriter(destination_);
    PutEmptyPicture(writer_, Header(), quantiser);
    EndPass(FrameKind::kEmpty, before_.shown);
  }

  void EndPass(FrameKind kind, const PictureMemory* shown) {
    // Taken before the alignment, so the rate models do not see the padding bits.
    bits_ = static_cast<int>(writer_.BitPosition());
    writer_.AlignToByte();
    after_.kind = kind;
    after_.shown = shown;
  }

  // ---- What the next frame finds ----

  void Conclude() {
    after_.frameNumber = request_.number;
    after_.milliseconds += request_.milliseconds;
    // When the old picture stays on show, after_ keeps the refresh counters and last key frame of
    // before_, as this plan was not carried out.
    if (after_.shown != &rebuilt_) return;
    const Picture shown = format_.Layout().Over<u8>(rebuilt_);
    // Has to come before the edges are repeated, which copies the final samples outward.
    if (transformed_) transformed_->Rebuild(format_, shown);
    RepeatEdges(shown);
    if (intra_) after_.lastKeyFrame = request_.number;
    // The seed is a word of the coded picture, so the same input gives the same counters again.
    if (intra_ && gradual_) refresh_.Scatter(plan_.source, MiddleWord());
    after_.refresh = refresh_;
  }

  // Of 100 bytes it reads 48 to 51. It needs at least 4 bytes.
  u32 MiddleWord() const {
    const std::span<const u8> bytes = writer_.Written();
    return LoadLittle<u32>(&bytes[(bytes.size() - 1) / 8 * 4]);
  }

  Encoder& encoder_;
  const History& before_;
  const FrameRequest& request_;
  // Members are initialised in this order: keyFrame_ needs opensSequence_, and source_ and plan_
  // need format_.
  const bool gradual_, opensSequence_;
  const macroblocks::KeyFrameNeed keyFrame_;
  const std::span<u8> destination_;
  const PictureFormat format_;
  const Picture source_;
  PictureMemory& rebuilt_;

  PicturePlan plan_{format_, {request_.source.width, request_.source.height}};
  std::optional<ReferencePicture> reference_;
  RefreshCounters refresh_ = before_.refresh;  // as they are if the plan is carried out
  bool intra_ = true;
  int finestQuantiser_ = macroblocks::kFinestQuantiser;
  int passes_ = 0;
  TransformedPicture* transformed_ = nullptr;  // from the second pass on

  // Of the last pass.
  History after_ = before_;
  BitWriter writer_{destination_};
  PictureTally tally_;
  int bits_ = 0;
};

Encoder::Encoder(PictureFormat format, u32 keyFrameRate)
    : format_(format), beforeLast_{BufferModel(PeriodOf(keyFrameRate))}, afterLast_(beforeLast_) {}

Status Encoder::Encode(const FrameRequest& request, Refresh refresh, std::span<u8> destination,
                       CodedFrame& coded) {
  if (!format_.Holds({request.source.width, request.source.height})) return kSourceTooLarge;
  // Both histories start out equal with number 0, so a first frame 0 counts as a repeat and
  // beforeLast_ stays the empty start, ready for frame 0 to be coded again.
  const bool again = request.number == afterLast_.frameNumber;
  FrameCoder frame(*this, again ? beforeLast_ : afterLast_, request, refresh, destination);
  if (!frame.Code()) return kBufferTooSmall;
  // Reached only on success, and before afterLast_ is overwritten. A repeat leaves beforeLast_
  // alone, so a frame can be replaced any number of times.
  if (!again) beforeLast_ = afterLast_;
  afterLast_ = frame.HistoryAfter();
  coded = {afterLast_.kind, frame.ByteCount()};
  return kSuccess;
}

}  // namespace h263
