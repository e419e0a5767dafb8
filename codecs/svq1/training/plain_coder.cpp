/*
 * Codes macroblocks by trying every node and reports the bits, the samples that a decoder gets and
 * the nodes that use stages. PlainTree prices each node unsplit and against its two halves, then
 * walks the chosen tree from the top to collect the result. The helpers around it turn pictures
 * into blocks, either as they are or less a prediction by motion. Training feeds on these results,
 * so the way ties are settled here affects the codebooks.
 */
#include "codecs/svq1/training/plain_coder.h"

#include <climits>
#include <numeric>

#include "codecs/macroblocks/block_difference.h"
#include "codecs/macroblocks/half_pel_planes.h"
#include "codecs/svq1/code_tables.h"
#include "support/numbers.h"

namespace svq1::training {
namespace {

// Painted scenes move by at most 3 + 2 steps of the double-sized canvas between frames 0 and 1.
// That is 5 half pels, which this range covers.
constexpr int kSearchRange = 6;  // half pels

template <int Size>
Stage::Nearest NearestOfSize(const i8* vectors, const Residual& residual) {
  Stage::Nearest best{0, INT_MAX};
  for (int index = 0; index < kVectorsInStage; ++index) {
    // Flipping the top bit maps -128..127 to 0..255, for example -1 to 127. Both sides shift
    // alike, so the differences stay the same while the loop works on unsigned bytes.
    int error = 0;
#pragma GCC unroll 1  // keeps it a loop, which is vectorized
    for (int i = 0; i < Size; ++i)
      error += std::abs(u8(residual[i] ^ 0x80) - u8(vectors[index * Size + i] ^ 0x80));
    // Strictly less, so the lowest index wins a tie.
    if (error < best.error) best = {index, error};
  }
  return best;
}

class PlainTree {
 public:
  PlainTree(const Block& block, const Codebooks& books, Coding coding, int scale)
      : block_(block), books_(books), coding_(coding), scale_(scale) {}

  CodedBlock Code() {
    CodedBlock coded;
    // Collect reads what Choose leaves in nodes_, so the order is fixed.
    Choose(kTopLevel, 0);
    Collect(kTopLevel, 0, coded);
    return coded;
  }

 private:
  // `terms` is 0 for all zeros, 1 for the mean alone and n for the mean with n - 1 stages. `bits`
  // and `cost` are those of the unsplit node, without the bit that tells whether it splits.
  struct Node {
    bool splits = false;
    int mean = 0, terms = 0, bits = 0, cost = INT_MAX;
    Residual residual = {};
    int indices[kStages] = {};
  };

  Node Unsplit(int level, std::span<const i16> samples) const {
    Node node{.mean = MeanOf(std::reduce(samples.begin(), samples.end(), 0), SamplesAt(level))};
    const auto consider = [&](int terms, int bits, int error) {
      // At scale 35, 10 bits and an error of 100 cost 350 + 3200 = 3550. On equal cost the fewer
      // terms stay.
      const int cost = bits * scale_ + error * kScaleUnit;
      if (cost < node.cost) node.terms = terms, node.bits = bits, node.cost = cost;
    };
    const auto errorAround = [&](int value) {
      int error = 0;
      for (const int sample : samples) error += std::abs(sample - value);
      return error;
    };
    const int meanBits = MeanCode(coding_, node.mean).length;
    consider(0, kTermCodes[coding_][level][0].length, errorAround(0));
    consider(1, meanBits + BitsOfTerms(coding_, level, 1), errorAround(node.mean));
    if (level >= kLevelsWithStages) return node;

    // A difference of 150 becomes 127, and the stages count their errors from the clamped value.
    for (int i = 0; i < SamplesAt(level); ++i)
      node.residual[i] = Saturate<i8>(samples[i] - node.mean);
    Residual left = node.residual;
    // Each stage takes the vector nearest to what is left and never revises an earlier one. The
    // loop goes on after a stage that did not pay, since a later one still may.
    for (int s = 0; s < kStages; ++s) {
      const Stage stage(books_, level, coding_, s);
      const auto [index, error] = stage.NearestTo(left);
      stage.Subtract(node.indices[s] = index, left);
      consider(s + 2, meanBits + BitsOfTerms(coding_, level, s + 2), error);
    }
    return node;
  }

  int Choose(int level, int n) {
    Node& node = nodes_[n] =
        Unsplit(level, std::span(block_).subspan(FirstSampleOf(level, n), SamplesAt(level)));
    if (level == 0) return node.cost;
    // The answer includes the node's split bit, except on level 0, which cannot split. With 3000
    // unsplit and halves of 1400 and 1500 the node splits and costs 2900 + scale_.
    const int split = Choose(level - 1, FirstChildOf(n)) + Choose(level - 1, FirstChildOf(n) + 1);
    node.splits = split < node.cost;
    return scale_ + std::min(split, node.cost);
  }

  void Collect(int level, int n, CodedBlock& coded) const {
    const Node& node = nodes_[n];
    coded.bits += level > 0;
    if (node.splits) {
      for (const int half : {0, 1}) Collect(level - 1, FirstChildOf(n) + half, coded);
      return;
    }
    coded.bits += node.bits;
    const std::span samples(&coded.samples[FirstSampleOf(level, n)], SamplesAt(level));
    // Without terms the samples keep the zeros that CodedBlock starts with.
    if (node.terms > 0) std::ranges::fill(samples, node.mean);
    if (node.terms > 1) coded.nodes.push_back({level, node.terms - 1, node.residual});
    for (int s = 0; s < node.terms - 1; ++s) {
      const auto vector =
          Stage(books_, level, coding_, s).vectors.subspan(node.indices[s] * samples.size());
      for (std::size_t i = 0; i < samples.size(); ++i) samples[i] += vector[i];
    }
  }

  const Block& block_;
  const Codebooks& books_;
  const Coding coding_;
  const int scale_;
  Node nodes_[kNodes];
};

template <class Action>
void ForEachMacroblock(const Picture& picture, Action action) {
  // At a width of 40, x takes 0 and 16, and the last 8 columns are left out.
  for (int y = 0; y + kMacroblockSize <= picture.height; y += kMacroblockSize)
    for (int x = 0; x + kMacroblockSize <= picture.width; x += kMacroblockSize) action(x, y);
}

Block Difference(ConstSamples samples, const InTreeOrder<u8>& less) {
  Block block;
  std::ranges::transform(FetchMacroblock(samples), less, block.begin(), std::minus<i16>());
  return block;
}

}  // namespace

// Views the books instead of copying them: vectors that training moves are seen at once, and the
// books have to outlive the stage.
Stage::Stage(const Codebooks& books, int atLevel, Coding coding, int stage)
    : level(atLevel),
      vectors(&books[StartOfStage(level, coding, stage)], kVectorsInStage * SamplesAt(level)) {}

Stage::Nearest Stage::NearestTo(const Residual& residual) const {
  constexpr std::array kOfLevel{NearestOfSize<8>, NearestOfSize<16>, NearestOfSize<32>,
                                NearestOfSize<64>};
  return kOfLevel[level](vectors.data(), residual);
}

void Stage::Subtract(int index, Residual& residual) const {
  const int size = SamplesAt(level);
  const i8* const vector = &vectors[index * size];
  // 100 less -60 would be 160 and is held at 127, the most that the residual's type can take.
  for (int i = 0; i < size; ++i) residual[i] = std::clamp<i16>(residual[i] - vector[i], -128, 127);
}

CodedBlock CodeBlock(const Block& block, const Codebooks& books, Coding coding, int scale) {
  return PlainTree(block, books, coding, scale).Code();
}

std::vector<Block> BlocksOf(const Picture& picture) {
  std::vector<Block> blocks;
  ForEachMacroblock(
      picture, [&](int x, int y) { blocks.push_back(Difference(picture.Plane().At(x, y), {})); });
  return blocks;
}

Picture CodedPicture(const Picture& picture, const Codebooks& books, int scale) {
  // Starts as a copy, so a border outside the whole macroblocks keeps the source's samples.
  Picture shown = picture;
  ForEachMacroblock(picture, [&](int x, int y) {
    const Block block = Difference(picture.Plane().At(x, y), {});
    InTreeOrder<u8> clipped;
    std::ranges::transform(CodeBlock(block, books, kIntraCoding, scale).samples, clipped.begin(),
                           Saturate<u8>);
    StoreMacroblock(clipped, shown.Plane().At(x, y));
  });
  return shown;
}

std::vector<Block> Unpredicted(const Picture& picture, const Picture& before) {
  Picture right = before, below = before, diagonal = before;
  const macroblocks::HalfPelPlanes planes(before.Plane(), right.Plane(), below.Plane(),
                                          diagonal.Plane());
  std::vector<Block> blocks;
  ForEachMacroblock(picture, [&](int x, int y) {
    const ConstSamples source = picture.Plane().At(x, y);
    ConstSamples best;
    int least = INT_MAX;
    for (int down = -kSearchRange; down <= kSearchRange; ++down)
      for (int across = -kSearchRange; across <= kSearchRange; ++across) {
        // Positions are in half pels, clamped to keep the block inside the picture: at x = 0 a
        // negative `across` tries 0 again. Both pictures need the same size.
        const ConstSamples tried =
            planes.At(std::clamp(2 * x + across, 0, 2 * (picture.width - kMacroblockSize)),
                      std::clamp(2 * y + down, 0, 2 * (picture.height - kMacroblockSize)));
        const int error = macroblocks::BlockDifference<16, 16>(source, tried);
        // The first of equal predictions stays; what its vector would cost in bits plays no part.
        if (error < least) least = error, best = tried;
      }
    blocks.push_back(Difference(source, FetchMacroblock(best)));
  });
  return blocks;
}

}  // namespace svq1::training
