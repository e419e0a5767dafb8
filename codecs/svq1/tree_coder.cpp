/*
 * Finds a cheap split tree for one macroblock and writes it. The constructor prices each node as
 * zeros or as its mean, and where stages might do better it enters a hoped-for cost, as if one
 * stage left no error. Choose searches the hopeful nodes of the currently best tree, replaces
 * hopes by real costs and picks the tree again, until it holds no hopeful node or the limit is
 * reached. Write puts out the tree in the arrays, so it belongs after a Choose that answered true.
 */
#include "codecs/svq1/tree_coder.h"

#include "codecs/svq1/code_tables.h"
#include "codecs/svq1/codebook_search.h"
#include "codecs/svq1/codebook_vectors.h"
#include "support/avx2.h"

namespace svq1 {
namespace {

// A fast search takes this error of a whole macroblock as the least that stages can reach.
constexpr int kFastErrorFloor = 1160;

// The residuals are biased unsigned bytes, so the vectors have to carry the same bias to be
// compared with them.
alignas(16) constexpr auto kBiasedVectors = [] {
  std::array<u8, kCodebookSamples> biased{};
  for (int i = 0; i < kCodebookSamples; ++i)
    biased[i] = static_cast<u8>(kCodebookVectors[i] + kBias);
  return biased;
}();

// A set has a bit for each node.
template <class Action>
void ForEachNode(u64 nodes, Action action) {
  // Clearing the lowest set bit each time visits the nodes in ascending order: 0b1100 gives 2,
  // then 3.
  for (; nodes != 0; nodes &= nodes - 1) action(std::countr_zero(nodes));
}

template <int Size>
int ErrorAround(const i16* samples, int value) {
  // At worst half of 256 samples are at -255 and half at 255, which sums to 65280.
  u16 error = 0;  // enough around the samples' own mean
  for (int i = 0; i < Size; ++i) {
    const auto difference = static_cast<i16>(samples[i] - value);
    error += std::max<i16>(difference, -difference);
  }
  return error;
}

// The sums of four runs of eight samples.
__m128i FourSums(const i16* samples, auto ofSamples) {
  const auto pairs = [&](int run) {
    return _mm_madd_epi16(ofSamples(Load16Bytes(samples + 8 * run)), _mm_set1_epi16(1));
  };
  // Packing saturates at 16 bits but loses nothing here: it gets sums of two and then of four
  // samples, at most 4 * 255 = 1020.
  const auto halved = [](__m128i a, __m128i b) {
    return _mm_madd_epi16(_mm_packs_epi32(a, b), _mm_set1_epi16(1));
  };
  return halved(halved(pairs(0), pairs(1)), halved(pairs(2), pairs(3)));
}

void SumSmallestNodes(const Block& samples, i32* sums, i32* magnitudes) {
  // SSE2 has no absolute value of 16-bit numbers; the larger of v and -v does the same.
  const auto magnitude = [](__m128i v) { return _mm_max_epi16(v, _mm_sub_epi16(__m128i{}, v)); };
  for (int i = 0; i < NodesAt(0); i += 4) {
    _mm_storeu_si128(reinterpret_cast<__m128i*>(sums + i),
                     FourSums(&samples[8 * i], std::identity()));
    _mm_storeu_si128(reinterpret_cast<__m128i*>(magnitudes + i),
                     FourSums(&samples[8 * i], magnitude));
  }
}

// Gives each node of the level its residual, and answers their sums of magnitudes.
template <int Level>
std::array<i32, NodesAt(Level)> RemoveMeans(const Block& samples, const i32* means,
                                            InTreeOrder<u8>& residuals) {
  std::array<i32, NodesAt(Level)> errors{};
  for (int run = 0; run < NodesAt(0); run += 2) {
    // The shift turns the number of a run into that of its node: on level 2, runs 6 and 7 both
    // belong to node 1. On level 0 the two are different nodes, hence the separate sums of the
    // register's halves.
    const int first = run >> Level, second = (run + 1) >> Level;
    const __m128i left = WithoutMeans(&samples[8 * run], means[first], means[second]);
    _mm_storeu_si128(reinterpret_cast<__m128i*>(&residuals[8 * run]), left);
    const __m128i sums = _mm_sad_epu8(left, _mm_set1_epi8(-kBias));
    errors[first] += _mm_cvtsi128_si32(sums);
    errors[second] += _mm_extract_epi16(sums, 4);
  }
  return errors;
}

}  // namespace

TreeCoder::TreeCoder(const Block& samples, Coding coding, f32 scale, bool fast)
    : samples_(samples), coding_(coding), scale_(scale), fast_(fast) {
  // Estimate<0> relies on these sums; the levels above add up those of their children.
  SumSmallestNodes(samples, &sum_[FirstNodeAt(0)], &zeroError_[FirstNodeAt(0)]);
  Estimate<0>();
}

// This level and those above it.
template <int Level>
void TreeCoder::Estimate() {
  constexpr int kFirst = FirstNodeAt(Level), kEnd = kFirst + NodesAt(Level),
                kSize = SamplesAt(Level);
  for (int node = kFirst; node < kEnd; ++node) {
    if constexpr (Level > 0) {
      const int child = FirstChildOf(node);
      sum_[node] = sum_[child] + sum_[child + 1];
      zeroError_[node] = zeroError_[child] + zeroError_[child + 1];
    }
    mean_[node] = MeanOf(sum_[node], kSize);
  }
  for (int node = kFirst; node < kEnd; ++node)
    meanBits_[node] = MeanCode(coding_, mean_[node]).length;

  std::array<i32, NodesAt(Level)> meanErrors;
  if constexpr (Level < kLevelsWithStages)
    meanErrors = RemoveMeans<Level>(samples_, &mean_[kFirst], residuals_[Level]);
  else
    for (int i = 0; i < NodesAt(Level); ++i)
      meanErrors[i] = ErrorAround<kSize>(&samples_[i * kSize], mean_[kFirst + i]);

  const int zeroBits = kTermCodes[coding_][Level][0].length;
  const int oneTermBits = BitsOfTerms(coding_, Level, 1),
            twoTermBits = BitsOfTerms(coding_, Level, 2);
  for (int node = kFirst; node < kEnd; ++node) {
    const f32 ofZero = Cost(zeroBits, zeroError_[node]);
    const f32 ofMean = Cost(meanBits_[node] + oneTermBits, meanErrors[node - kFirst]);
    const f32 stageless = std::min(ofZero, ofMean);
    // Counts a mean and one stage that leaves no error. With 90 stageless and a hope of 60, the
    // node enters the choice of the tree at 60 and is marked hopeful. Levels without stages get
    // the stageless cost itself, so they are never marked.
    const f32 hope = Level < kLevelsWithStages ? Cost(meanBits_[node] + twoTermBits, 0) : stageless;
    terms_[node] = ofMean < ofZero;
    isHopeful_[node] = hope < stageless;
    stagelessCost_[node] = stageless;
    bestCost_[node] = unsplitCost_[node] = std::min(stageless, hope);
  }
  if constexpr (Level > 0)
    for (int node = kFirst; node < kEnd; ++node) ChooseSplit(node);
  if constexpr (Level < kTopLevel) Estimate<Level + 1>();
}

// Either way the node spends a bit to say so.
void TreeCoder::ChooseSplit(int node) {
  const int child = FirstChildOf(node);
  // Starts from unsplitCost_ and not from bestCost_, so it can run again after a search. At a
  // scale of 1, 50 unsplit against halves of 20 and 25 means 51 against 46, and the node splits.
  const f32 unsplit = unsplitCost_[node] + scale_;
  const f32 split = bestCost_[child] + bestCost_[child + 1] + scale_;
  splits_[node] = split < unsplit;
  bestCost_[node] = std::min(split, unsplit);
}

// Goes stage by stage through all the nodes: the stages of a single one wait for each other.
template <int Level, auto FindNearest>
void TreeCoder::SearchStages(u64 nodes) {
  constexpr int kSize = SamplesAt(Level);
  // The floor shrinks with the node: 1160 becomes 290 on level 3 and 36 on level 0. Without
  // `fast_` it is 0, the least that an error can be.
  const int floor = fast_ ? kFastErrorFloor >> (kTopLevel - Level) : 0;
  // A cost above its terms in one number, whose minimum is found without a branch. Costs are not
  // negative, so their bits have their order.
  const auto offer = [](f32 cost, int terms) {
    // A cost of 1.0 with 3 terms becomes 0x3F80000000000003. On equal costs the fewer terms win.
    return u64{std::bit_cast<u32>(cost)} << 32 | static_cast<u32>(terms);
  };
  u64 best[kNodes];
  ForEachNode(nodes, [&](int node) { best[node] = offer(stagelessCost_[node], terms_[node]); });

  const u8* vectors = &kBiasedVectors[StartOfStage(Level, coding_, 0)];
  u64 open = nodes;
  for (int stage = 0; stage < kStages; ++stage, vectors += kVectorsInStage * kSize) {
    const int terms = stage + 2, termBits = BitsOfTerms(coding_, Level, terms);
    // A node stays open if this stage, at the least error assumed, could still beat its best. Once
    // dropped it gets no later stage either.
    u64 promising = 0;
    ForEachNode(open, [&](int node) {
      const u64 least = offer(Cost(meanBits_[node] + termBits, floor), terms);
      promising |= u64{least < best[node]} << node;
    });
    open = promising;
    ForEachNode(open, [&](int node) {
      u8* const residual = &residuals_[Level][FirstSampleOf(Level, node)];
      const auto [index, error] = FindNearest(residual, vectors);
      indices_[node][stage] = static_cast<u8>(index);
      // Changes the residual in place for the next stage, even if this one did not pay. Another
      // search of the node would start from this remainder, which clearing isHopeful_ below
      // prevents.
      SubtractVector<kSize>(vectors + index * kSize, residual);
      best[node] = std::min(best[node], offer(Cost(meanBits_[node] + termBits, error), terms));
    });
  }
  ForEachNode(nodes, [&](int node) {
    terms_[node] = static_cast<i32>(best[node] & 0xFF);
    bestCost_[node] = unsplitCost_[node] = std::bit_cast<f32>(static_cast<u32>(best[node] >> 32));
    isHopeful_[node] = false;
  });
}

// Goes down the chosen tree from those of its nodes that are on this level, and on the way back
// chooses again where something was searched.
template <int Level>
bool TreeCoder::SearchHopefulNodes(u64 nodes) {
  u64 children = 0, hopeful = 0;
  ForEachNode(nodes, [&](int node) {
    if (Level > 0 && splits_[node])
      children |= u64{0b11} << FirstChildOf(node);
    else
      hopeful |= u64{isHopeful_[node]} << node;
  });
  bool searched = hopeful != 0;
  if constexpr (Level < kLevelsWithStages) {
    constexpr int kSize = SamplesAt(Level);
    if (searched && CpuLevel() >= Cpu::kAvx2)
      RunWithAvx2([&] { SearchStages<Level, FindNearestAvx2<kSize>>(hopeful); });
    else if (searched)
      SearchStages<Level, FindNearestSse2<kSize>>(hopeful);
  }
  if constexpr (Level > 0) {
    if (children != 0) searched |= SearchHopefulNodes<Level - 1>(children);
    // Hopes on this level or below have turned into real costs, so the choices on the way up are
    // made anew.
    if (searched) ForEachNode(nodes, [&](int node) { ChooseSplit(node); });
  }
  return searched;
}

bool TreeCoder::Choose(f32 otherCost, f32 limit) {
  do {
    // With a limit of 100 and 20 for otherCost, a hoped-for 70 leads to a search; if that raises
    // it to 85, the answer is false. The loop ends because each search clears the hopes it has
    // dealt with.
    if (otherCost + bestCost_[0] >= limit) return false;
  } while (SearchHopefulNodes<kTopLevel>(1));
  return true;
}

// This level and those below it. `nodes` has a bit for each node of the level that is in the tree.
template <int Level>
void TreeCoder::WriteLevel(u64 nodes, BitWriter& writer, Block& coded) const {
  constexpr int kSize = SamplesAt(Level);
  // Children are noted here and written after the whole level, so the tree goes out level by level
  // and not depth first.
  u64 children = 0;
  for (; nodes != 0; nodes &= nodes - 1) {
    const int node = std::countr_zero(nodes);
    if constexpr (Level > 0) {
      writer.Put({splits_[node], 1});
      if (splits_[node]) {
        children |= u64{0b11} << FirstChildOf(node);
        continue;
      }
    }
    const int terms = terms_[node];
    const BitCode termCode = kTermCodes[coding_][Level][terms];
    // A node without terms is all zeros and has no mean to write.
    writer.Put(terms == 0 ? termCode : termCode.Then(MeanCode(coding_, mean_[node])));
    i16* __restrict const samples = &coded[FirstSampleOf(Level, node)];
    std::fill_n(samples, kSize, terms == 0 ? 0 : mean_[node]);
    if constexpr (Level < kLevelsWithStages)
      for (int stage = 0; stage < terms - 1; ++stage) {
        const u32 index = indices_[node][stage];
        writer.Put({index, kIndexBits});
        const u8* const vector =
            &kBiasedVectors[StartOfStage(Level, coding_, stage) + index * kSize];
        for (int i = 0; i < kSize; ++i) samples[i] += vector[i] - kBias;
      }
  }
  if constexpr (Level > 0) WriteLevel<Level - 1>(children, writer, coded);
}

Block TreeCoder::Write(BitWriter& writer) const {
  // Needs no initial values, since the unsplit nodes together cover every sample.
  Block coded;
  BitWriter local = writer;
  WriteLevel<kTopLevel>(1, local, coded);
  // The caller's writer moves on in one step, after the whole tree is out.
  writer = local;
  return coded;
}

}  // namespace svq1
