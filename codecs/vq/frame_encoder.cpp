/*
 * Encodes one frame, strip by strip. The picture is first converted to planes and planned as a
 * whole, as an inter frame or a key frame. Each strip then trains or updates its two codebooks and
 * is written before the next one starts, since a key frame's strips build on the codebooks above
 * them. The old history is only read; a new one is gathered beside it and handed over at the end,
 * so a frame that fails leaves the old one as it was.
 */
#include "codecs/vq/frame_encoder.h"

#include <numeric>

#include "codecs/vq/block_vectors.h"

namespace vq {
namespace {

i64 PixelsOf(const PictureFormat& format) { return i64{format.width} * format.height; }

// The height of all strips but the last, which takes what is left.
int StripHeight(const PictureFormat& format) {
  constexpr int kStripPixels = 320 * 120;
  // Rounds to the nearest number of strips: 400 x 244 is 97600 pixels, which gives 3. A third of
  // the height is 81, rounded up to 84, and the last strip gets 76. Rounding up is what keeps the
  // rows from spilling into a fourth strip. A tiny picture comes to 0 here and is raised to 1.
  const i64 strips = (PixelsOf(format) + kStripPixels / 2) / kStripPixels;
  return 4 * WholeBlocks(format.height / static_cast<int>(std::clamp<i64>(strips, 1, kMostStrips)));
}

std::vector<Planes> ConvertStrips(const FrameOrder& order) {
  const PictureFormat& format = order.format;
  std::vector<Planes> strips;
  for (int top = 0, height = StripHeight(format); top < format.height; top += height)
    strips.push_back(ConvertRows(order.source, top, format.width,
                                 std::min(height, format.height - top),
                                 CodingOf(format.depth) == Coding::kGray));
  return strips;
}

struct FramePlan {
  FrameType type;
  std::vector<StripPlan> strips{};
  i64 change = 0;  // of all blocks together

  // A key frame sends whole codebooks once, in its top strip. The strips below it change what they
  // inherit.
  StripType TypeOf(std::size_t strip) const {
    return type == kKeyFrame && strip == 0 ? kWholeCodebooks : kUpdatedCodebooks;
  }

  template <class ValueOf>
  int Mean(ValueOf valueOf) const {
    const int count = static_cast<int>(strips.size());
    int sum = 0;
    for (const StripPlan& strip : strips) sum += valueOf(strip);
    // Half the count is added to round to the nearest: 5 over two strips gives 3. There must be at
    // least one strip.
    return (sum + count / 2) / count;
  }

  int SpatialQuality() const {
    return Mean([](const StripPlan& strip) { return strip.qualities.spatial; });
  }

  u8 Similarity() const {
    if (type == kKeyFrame) return 0;
    const int skipped = Mean([](const StripPlan& strip) {
      const i64 blocks = std::ssize(strip.blocks);
      return static_cast<int>((blocks - strip.smoothBlocks - strip.detailBlocks) * 256 / blocks);
    });
    // 0 is kept for key frames, so an inter frame without any skipped block still says 1, and one
    // with nothing but skipped blocks comes down from 256 to 254.
    return static_cast<u8>(std::clamp(skipped, 1, 254));
  }
};

FramePlan PlanStrips(FrameType type, const FrameOrder& order, const History& before,
                     const History& now) {
  const Coding coding = CodingOf(order.format.depth);
  // The budget is split evenly, whatever the heights of the strips.
  const i64 bytes = FrameBudget(order.size, PixelsOf(order.format), type) / std::ssize(now.planes);
  Qualities qualities = now.rate.StartOf(type, order.size);
  FramePlan plan{type};
  for (std::size_t strip = 0; strip < now.planes.size(); ++strip) {
    const StripBudget budget{bytes, EntryBytes(coding), plan.TypeOf(strip)};
    const Planes& planes = now.planes[strip];
    if (type == kKeyFrame) {
      plan.strips.push_back(PlanKeyStrip(MeasureSmoothErrors(planes), budget, qualities));
    } else {
      const Measures changes = MeasureChanges(planes, before.planes[strip], coding);
      // The start value is 64 bits wide, and the sum takes its type from it. Large pictures need
      // that at a cut.
      plan.change = std::accumulate(changes.begin(), changes.end(), plan.change);
      // Where even the greatest change is below the limit, the costly measuring is left out and
      // zeros take its place, one for each block.
      const bool still = std::ranges::max(changes) < kLeastChangeLimit;
      const Measures smoothErrors = still ? Measures(changes.size()) : MeasureSmoothErrors(planes);
      plan.strips.push_back(PlanInterStrip(smoothErrors, changes, budget, qualities));
    }
    // The next strip starts from the qualities that this one ended with.
    qualities = plan.strips.back().qualities;
  }
  return plan;
}

// A cut shows in the plan of an inter frame, before any codebook is trained for it. The rate memory
// keeps what it saw there: else all the frames of noise after a cut would be key frames.
FramePlan PlanFrame(const FrameOrder& order, const History& before, History& now) {
  // A fresh history has a width of 0, which no order has, so the first frame fails this test, as
  // does a new size or depth. Equal formats also mean equal strips, so the planes and codebooks of
  // before can be indexed by strip.
  if (!order.keyFrame && order.format == before.format) {
    FramePlan plan = PlanStrips(kInterFrame, order, before, now);
    const i64 changePerPixel = plan.change / PixelsOf(order.format);
    if (!now.rate.NoteInterFrame(plan.SpatialQuality(), changePerPixel, order.size)) return plan;
  }
  FramePlan plan = PlanStrips(kKeyFrame, order, before, now);
  now.rate.NoteKeyFrame(plan.SpatialQuality());
  return plan;
}

// When the progress procedure stops the work, the strip is left unfinished.
CodedStrip CodeStrip(StripType type, const StripPlan& plan, const Planes& planes,
                     StripProgress& progress, Codebooks& codebooks) {
  const auto code = type == kWholeCodebooks ? TrainCodebook : UpdateCodebook;
  CodedStrip strip{type, planes.y.height, plan.blocks, {}, {}};
  if (progress.Reach(StripProgress::kDetailStep))
    strip.detail = code(DetailVectors(plan, planes), plan.detailEntries,
                        Refinement::OfDetail(progress), codebooks.detail);
  if (progress.Reach(StripProgress::kSmoothStep))
    strip.smooth = code(SmoothVectors(plan, planes), plan.smoothEntries,
                        Refinement::OfSmooth(progress), codebooks.smooth);
  return strip;
}

}  // namespace

Coding CodingOf(i16 depth) {
  return depth == pixels::kIndexed ? Coding::kIndexed
         : depth == pixels::kGray  ? Coding::kGray
                                   : Coding::kColour;
}

Status EncodeFrame(const FrameOrder& order, const History& before, std::span<u8> buffer,
                   EncodedFrame& frame) {
  History now{order.format, ConvertStrips(order), {}, before.rate};
  const FramePlan plan = PlanFrame(order, before, now);
  const int strips = static_cast<int>(plan.strips.size());
  FrameWriter writer(buffer, {plan.type, order.format.width, order.format.height, strips},
                     CodingOf(order.format.depth), order.palette);
  // Lives outside the loop on purpose: in a key frame each strip goes on from the codebooks of the
  // strip above. In an inter frame they are replaced by those of the same strip before.
  Codebooks codebooks;
  for (int strip = 0; strip < strips; ++strip) {
    StripProgress progress(order.progress, strip, strips);
    if (plan.type == kInterFrame) {
      codebooks = before.codebooks[strip];
      // Skipped blocks keep their old pixels in the new history. Later changes are then measured
      // against what was last coded, so that many small ones add up until the block is sent.
      KeepSkippedBlocks(plan.strips[strip], before.planes[strip], now.planes[strip]);
    }
    const CodedStrip coded =
        CodeStrip(plan.TypeOf(strip), plan.strips[strip], now.planes[strip], progress, codebooks);
    // This must come before the writing, since a stopped strip may lack its codebooks.
    if (const Status status = progress.Answer()) return status;
    writer.Write(coded, codebooks);
    if (!writer.Ok()) return kBufferTooSmall;
    now.codebooks.push_back(codebooks);
  }
  // The caller may pass this frame's own history as the one before, so nothing may be assigned to
  // it until the last strip is done.
  frame = {writer.Finish(), plan.Similarity(), std::move(now)};
  return kSuccess;
}

}  // namespace vq
