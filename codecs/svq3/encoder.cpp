/*
 * Turns a source frame into a coded one, trying again until it fits the destination. Encode()
 * settles whether to skip and converts the source once, then runs one Attempt after another, each
 * on its own copy of the history and drawing into the picture that is not shown. A try that fits
 * is committed, which hands the copy back and swaps the two pictures. One that does not is
 * dropped, and the next is held to coarser quantisers.
 */
#include "codecs/svq3/encoder.h"

namespace svq3 {
namespace {

constexpr u32 kPacketHeader = 12, kSmallestPacket = 16;  // bytes
constexpr int kCoarseningStep = 3;

// Packets bring refreshes with them, and a packet size of 16 leaves a payload of 4 bytes. Encode()
// stores the result as the caller's settings, so what is switched off here for want of a data rate
// stays off for later frames too.
Settings ChangedBy(const FrameRequest& request, Settings settings) {
  if (request.packetSize >= kSmallestPacket) {
    settings.inPackets = settings.refreshes = 1;
    settings.packetPayload = request.packetSize - kPacketHeader;
  }
  if (request.fast) settings.searchMode = SearchMode::kFast;
  if (request.rate.dataRate <= 0) settings.limitsQuality = settings.skipsFrames = 0;
  return settings;
}

macroblocks::PictureLayout LayoutOf(const SequenceHeader& header, int border) {
  return {header.Columns() * kMacroblockSize, header.Rows() * kMacroblockSize, border};
}

}  // namespace

// One try at a frame, with no quantiser finer than a given one.
class Encoder::Attempt {
 public:
  Attempt(Encoder& encoder, const Settings& settings, const ConstPicture& source,
          std::span<u8> destination, int finest)
      : encoder_(encoder),
        history_(encoder.history_),
        settings_(settings),
        finest_(finest),
        job_{.header = {.sequence = encoder.header_, .number = history_.pictureNumber},
             .source = source,
             .shown = PictureIn(1 - history_.shown),
             .map = encoder.map_,
             .packetPayload = settings.inPackets ? settings.packetPayload : 0,
             .destination = destination} {}

  // Answers nothing when the frame does not fit.
  std::optional<CodedFrame> Code(const RateRequest& request, bool isKey) {
    history_.rate.BeginFrame(request, isKey);
    job_.header.adaptive = request.dataRate > 0;
    const CodedPicture picture = isKey ? CodeKey() : CodePredictedOrCut(request.framesPerSecond);
    if (!picture.size) return {};
    // The kind comes from the header and not from `isKey`, because a frame begun as predicted may
    // have become a key picture at a cut.
    return CodedFrame{job_.header.isKey ? FrameKind::kKey : FrameKind::kPredicted, *picture.size};
  }

  int PictureQuantiser() const { return job_.header.quantiser; }

  // For one call, after a try that fits: it moves the history out of the attempt. The picture
  // number is a u8 and goes from 255 back to 0.
  void Commit() {
    ++history_.pictureNumber;
    history_.shown = 1 - history_.shown;
    encoder_.history_ = std::move(history_);
  }

 private:
  Picture PictureIn(int place) { return encoder_.layout_.Over<u8>(encoder_.pictures_[place]); }

  CodedPicture CodeKeyAt(int quantiser) {
    job_.header.isKey = true;
    job_.header.quantiser = std::max(quantiser, finest_);
    history_.refresh = {};
    return CodeKeyPicture(job_);
  }

  CodedPicture CodeKeyWithin(SizeRange sizes, int firstQuantiser) {
    CodedPicture picture = CodeKeyAt(firstQuantiser);
    KeySizeSearch search(sizes, finest_);
    // The search is told the quantiser really used, which `finest_` may have raised above the one
    // it asked for. The last picture coded is the one that counts, since each overwrites the
    // destination and the shown picture.
    while (const std::optional<int> next = search.After(PictureQuantiser(), picture.account.bits))
      picture = CodeKeyAt(*next);
    return picture;
  }

  CodedPicture CodeKey() {
    RateControl& rate = history_.rate;
    const CodedPicture picture = CodeKeyWithin(rate.KeySizes(), rate.BeginKey());
    rate.EndKey(picture.account);
    return picture;
  }

  CodedPicture CodePredicted(const PicturePlan& plan, f64 framesPerSecond) {
    const SequenceHeader& sequence = job_.header.sequence;
    const SearchMode mode = settings_.searchMode;
    const ReferencePicture reference(PictureIn(history_.shown), encoder_.subPelPlanes_,
                                     sequence.thirdPels && mode != SearchMode::kFast);
    // Counted in frames: 5 seconds at 10 frames a second make a period of 50.
    const int period =
        settings_.refreshes ? static_cast<int>(settings_.refreshSeconds * framesPerSecond) : 0;
    job_.header.quantiser = std::max(plan.quantiser, finest_);
    return CodePredictedPicture(
        job_, {.reference = reference,
               .searchMode = mode,
               .plan = plan,
               .finestQuantiser = finest_,
               .refreshed = history_.refresh.Advance(period, sequence.Macroblocks()),
               .searchFailed = history_.searchFailed});
  }

  // A sensitivity of 100 takes more than 50 per cent of new macroblocks for a cut, one of 50 more
  // than 75. At 0 it would take more than 100 per cent. Two frames must be done before any cut is
  // seen.
  bool IsCut(const CodedPicture& picture) const {
    const int percentNew = 100 * picture.newMacroblocks / job_.header.sequence.Macroblocks();
    return settings_.detectsCuts && history_.rate.FramesDone() > 1 &&
           percentNew > 50 + (100 - settings_.cutSensitivity) / 2;
  }

  CodedPicture CodePredictedOrCut(f32 framesPerSecond) {
    RateControl& rate = history_.rate;
    const PicturePlan plan = rate.PlanPredicted();
    CodedPicture picture = CodePredicted(plan, framesPerSecond);
    if (IsCut(picture)) {
      // The predicted picture is thrown away here, and its account is never passed to the rate
      // control; only that of the key picture is.
      picture = CodeKeyWithin(rate.CutSizes(), rate.BeginCut());
      rate.EndCut(picture.account);
    } else {
      rate.EndPredicted(plan, picture.account);
    }
    return picture;
  }

  Encoder& encoder_;
  // A copy, so that a failed try leaves the encoder's history alone. It must stay declared before
  // `job_`, whose initialiser reads it.
  History history_;
  const Settings& settings_;
  int finest_;
  PictureJob job_;
};

// Two bytes for each luma sample of the whole macroblocks, so 16 x 16 gives 512. Negative sizes
// count as 0.
u64 LargestFrame(int width, int height) {
  const auto covered = [](int samples) -> u64 {
    return macroblocks::MacroblocksFor(std::max(samples, 0)) * kMacroblockSize;
  };
  return 2 * covered(width) * covered(height);
}

// Third pels are settled here for the whole sequence, as they stand in the header; a later change
// of search mode cannot add them. The other members take their sizes from `header_` and `layout_`,
// which must therefore be declared first.
Encoder::Encoder(int width, int height, const Settings& settings)
    : header_{width, height, settings.searchMode == SearchMode::kAllShapes},
      layout_(LayoutOf(header_, ReferencePicture::kBorder)),
      history_{{layout_.width, layout_.height}, std::vector<u8>(header_.Macroblocks())},
      map_(layout_.width, layout_.height),
      source_(LayoutOf(header_, 0).Bytes()),
      pictures_{std::vector<u8>(layout_.Bytes()), std::vector<u8>(layout_.Bytes())},
      subPelPlanes_(ReferencePicture::kSubPelPlanes * layout_.Luma().SampleCount()) {}

Status Encoder::Encode(const FrameRequest& request, Settings& settings, std::span<u8> destination,
                       CodedFrame& coded) {
  const Settings changed = ChangedBy(request, settings);
  const bool isKey = request.forcesKeyFrame || history_.rate.FramesDone() == 0;
  if (!isKey && changed.skipsFrames && history_.rate.SkipsFrame(request.rate)) {
    settings = changed;
    coded = {FrameKind::kEmpty};
    return kSuccess;
  }

  const ConstPicture source = PlanesOf(request.source, LayoutOf(header_, 0).Over<u8>(source_));
  for (int finest = 0;;) {
    Attempt attempt(*this, changed, source, destination, finest);
    if (const std::optional<CodedFrame> frame = attempt.Code(request.rate, isKey)) {
      attempt.Commit();
      settings = changed;
      coded = *frame;
      return kSuccess;
    }
    if (finest == kCoarsestQuantiser) return kBadParameter;
    // Higher is coarser. After a failure at quantiser 10 the next try uses none below 13. As no
    // try goes below `finest`, it rises each time until it reaches the coarsest, where a failure
    // ends the loop.
    finest = std::min(attempt.PictureQuantiser() + kCoarseningStep, kCoarsestQuantiser);
  }
}

}  // namespace svq3
