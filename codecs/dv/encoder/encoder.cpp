/*
 * Turns a picture into one frame, a segment at a time. The quality is first mapped to an effort,
 * which settles whether one field is taken, which transform runs, how many coefficients count and
 * how the quantiser is found. Each segment then goes through the same SegmentCoding: fetched,
 * transformed, analysed, given a quantiser, quantised and written, in that order, because the
 * steps hand their results on in it. The search state is carried from segment to segment, and the
 * frame counter from picture to picture.
 */
#include "codecs/dv/encoder/encoder.h"

#include "codecs/dv/encoder/forward_dct.h"
#include "codecs/dv/encoder/rate_control.h"
#include "codecs/dv/encoder/segment_writer.h"

namespace dv {
namespace {

constexpr int kFrameCounters = 12;

enum class QuantChoice : u8 { kLosslessFirst, kSearch, kFixed };

// What a quality comes down to.
struct Effort {
  QuantChoice quant;
  RateState firstState;  // of the search
  int lastPosition;      // of the coefficients that are coded
  bool oneField;         // one field of the picture stands for both
  bool reduced;          // half the horizontal luma resolution is enough
};

// The bounds are tested from the top, so 511 falls to the third: a search from state 14, positions
// up to 42, one field at full luma resolution. The state given with kFixed goes unused, as no
// search runs.
constexpr Effort EffortFor(int quality) {
  if (quality >= 768) return {QuantChoice::kLosslessFirst, 1, 63, false, false};
  if (quality >= 512) return {QuantChoice::kSearch, 1, 63, false, false};
  if (quality >= 256) return {QuantChoice::kSearch, 14, 42, true, false};
  if (quality >= 1) return {QuantChoice::kSearch, 15, 20, true, true};
  return {QuantChoice::kFixed, 0, 10, true, true};
}

PictureTransform TransformFor(PictureSize size, bool reduced) {
  // A kHalf source has its pixels doubled on reading, so it holds no finer luma detail than the
  // reduced transform keeps.
  if (reduced || size == PictureSize::kHalf) return PictureTransform::kFieldReduced;
  return size == PictureSize::kField ? PictureTransform::kField : PictureTransform::kAdaptive;
}

Source FirstField(Source source) {
  source.rowBytes *= 2;
  source.size = PictureSize::kField;
  return source;
}

void ChooseQuant(SegmentCoding& segment, QuantChoice choice, RateState& state) {
  if (choice == QuantChoice::kFixed) return ChooseFixedQuant(segment);
  if (choice == QuantChoice::kLosslessFirst) {
    ChooseLosslessQuant(segment);
    // A segment that fits leaves the state as it was; one that overruns its bits is searched from
    // that state.
    if (segment.bitsLeft >= 0) return;
  }
  state = SearchQuant(segment, state);
}

}  // namespace

bool Encoder::Compress(const Source& picture, int quality, PictureFlags flags,
                       std::span<u8> frame) {
  if (!IsComplete(picture, variant_.system) || frame.size() != FrameBytes(variant_.system))
    return false;
  if (picture.format == SourceFormat::kArgb && picture.gamma != coloursGamma_) {
    colours_ = BuildColourTables(picture.gamma);
    coloursGamma_ = picture.gamma;
  }
  const Effort effort = EffortFor(quality);
  const bool takesField = effort.oneField && picture.size == PictureSize::kFull;
  const Source source = takesField ? FirstField(picture) : picture;
  const PictureTransform transform = TransformFor(source.size, effort.reduced);

  // Reused for all segments. One field fills rows 0 to 3 only, so the other rows can still hold
  // older samples; the field transforms replace them with zeros.
  SegmentCoding segment{};
  QuantisedSegment quantised;
  RateState state = effort.firstState;
  for (int sequence = 0; sequence < SequenceCount(variant_.system); ++sequence)
    for (int i = 0; i < kSegments; ++i) {
      const int firstBlock = kSegmentOrder[i] * kSegmentBlocks;
      const auto videoBlocks = frame.subspan(sequence * kSequenceBytes + VideoBlock(firstBlock))
                                   .first<kSegmentBlocks * kBlockBytes>();
      std::array<MacroblockPlace, kSegmentBlocks> places;
      for (int j = 0; j < kSegmentBlocks; ++j) {
        places[j] = PlaceOfMacroblock(variant_, sequence, firstBlock + j);
        WriteBlockId(videoBlocks.subspan(j * kBlockBytes), Section::kVideo, frameCounter_, sequence,
                     firstBlock + j);
      }

      FetchSegment(source, variant_.sampling, colours_, places, segment);
      TransformSegment(segment, transform);
      for (MacroblockCoding& macroblock : segment.macroblocks)
        for (BlockCoding& block : macroblock.blocks) AnalyseBlock(block, effort.lastPosition);
      // Every ninth segment starts afresh, however hard those before it were.
      if (i % 9 == 8) state = effort.firstState;
      ChooseQuant(segment, effort.quant, state);
      QuantiseSegment(segment, quantised);
      WriteSegment(segment, quantised, videoBlocks);
    }
  WriteFrameHeaders(frame, variant_, flags, frameCounter_);
  // A refused picture returns before this and uses up no number.
  frameCounter_ = (frameCounter_ + 1) % kFrameCounters;
  return true;
}

}  // namespace dv
