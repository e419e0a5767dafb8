#include "codecs/svq1/training/training.h"

#include <algorithm>

#include "support/numbers.h"

namespace svq1::training {
namespace {

constexpr int kRounds = 14, kMovesInRound = 3;

// Pairs of a busy and a calm scene take these in turn: qualities 100, 50, 80, 30, 100 and 65.
constexpr int kScales[] = {0, 35, 13, 75, 0, 22};

// ---- The start ----

// 256 cos(pi frequency (2 position + 1) / (2 length))
int Cosine(int frequency, int position, int length) {
  constexpr int kSixteenths[] = {256, 251, 237, 213, 181, 142, 98, 50, 0};
  const int turned = frequency * (2 * position + 1) * 8 / length % 32;
  const int angle = std::min(turned, 32 - turned);
  return angle <= 8 ? kSixteenths[angle] : -kSixteenths[16 - angle];
}

// All but the flat one, the lowest first.
std::vector<MotionVector> FrequenciesOf(int width, int height) {
  std::vector<MotionVector> all;
  for (int i = 1; i < width * height; ++i) all.push_back({i % width, i / width});
  std::ranges::stable_sort(all, {}, [&](MotionVector f) { return f.x * height + f.y * width; });
  return all;
}

void StartStage(int level, Coding coding, int stage, Codebooks& books) {
  constexpr int kAmplitudes[2][kStages] = {{20, 12, 8, 5, 3, 2}, {10, 7, 5, 3, 2, 1}};
  const int size = SamplesAt(level), width = level < 2 ? 4 : 8, height = size / width;
  const std::vector<MotionVector> frequencies = FrequenciesOf(width, height);
  i8* next = &books[StartOfStage(level, coding, stage)];
  for (std::size_t pattern = 0; pattern < kVectorsInStage / 2; ++pattern) {
    const MotionVector frequency = frequencies[(pattern + level * stage) % frequencies.size()];
    const int amplitude = kAmplitudes[coding][stage] * (pattern < frequencies.size() ? 1 : 2);
    for (const int sign : {1, -1})
      for (int i = 0; i < size; ++i) {
        const auto [x, y] = CornerOfRun(i / 4);
        const int wave = Cosine(frequency.x, x + i % 4, width) * Cosine(frequency.y, y, height);
        *next++ = static_cast<i8>(MeanOf(sign * amplitude * wave, 256 * 256));
      }
  }
}

// ---- Rounds ----

struct Lesson {
  int scale;
  std::vector<Block> blocks;
};

// The compressor counts absolute errors, not their squares, so a residual weighs the less the
// farther off it is. In the last stages that holds twice over: else a few sharp edges would make
// them too coarse for calm pictures at the best quality.
int WeightOf(int error, int level, int stage) {
  const int size = SamplesAt(level), weight = (size << 12) / (error + size / 2);
  const int firstFineStage = level == 0 ? 4 : 3;
  return stage < firstFineStage ? weight : weight * weight / 256;
}

// Each goes to the weighted mean of the residuals that are nearest to it.
void MoveVectors(const Stage& stage, int number, const std::vector<ChosenNode>& nodes,
                 i8* vectors) {
  const int size = SamplesAt(stage.level);
  std::vector<i64> sums(kVectorsInStage * size), weights(kVectorsInStage);
  for (const ChosenNode& node : nodes) {
    const auto [index, error] = stage.NearestTo(node.residual);
    const int weight = WeightOf(error, stage.level, number);
    weights[index] += weight;
    for (int i = 0; i < size; ++i) sums[index * size + i] += weight * node.residual[i];
  }
  for (int i = 0; i < kVectorsInStage * size; ++i)
    if (const i64 weight = weights[i / size])
      vectors[i] = Saturate<i8>((sums[i] + (sums[i] < 0 ? -weight : weight) / 2) / weight);
}

// Each stage learns from what the stages before it, already moved, hand on.
void TrainLevel(int level, Coding coding, std::vector<ChosenNode> nodes, Codebooks& books) {
  for (int s = 0; s < kStages; ++s) {
    std::erase_if(nodes, [&](const ChosenNode& node) { return node.stages <= s; });
    const Stage stage(books, level, coding, s);
    for (int move = 0; move < kMovesInRound; ++move)
      MoveVectors(stage, s, nodes, &books[StartOfStage(level, coding, s)]);
    for (ChosenNode& node : nodes)
      stage.Subtract(stage.NearestTo(node.residual).index, node.residual);
  }
}

void Train(Coding coding, const std::vector<Lesson>& lessons, Codebooks& books) {
  for (int round = 0; round < kRounds; ++round) {
    std::vector<ChosenNode> chosen[kLevelsWithStages];
    for (const auto& [scale, blocks] : lessons)
      for (const Block& block : blocks)
        for (const ChosenNode& node : CodeBlock(block, books, coding, scale).nodes)
          chosen[node.level].push_back(node);
    for (int level = 0; level < kLevelsWithStages; ++level)
      TrainLevel(level, coding, std::move(chosen[level]), books);
  }
}

}  // namespace

Codebooks CosineCodebooks() {
  Codebooks books;
  for (int level = 0; level < kLevelsWithStages; ++level)
    for (const Coding coding : {kIntraCoding, kInterCoding})
      for (int stage = 0; stage < kStages; ++stage) StartStage(level, coding, stage, books);
  return books;
}

Codebooks TrainedCodebooks() {
  Codebooks books = CosineCodebooks();
  std::vector<Lesson> lessons;
  for (int scene = 0; scene < kTrainingScenes; ++scene)
    lessons.push_back({kScales[scene / 2 % std::size(kScales)], BlocksOf(PaintScene(scene, 0))});
  Train(kIntraCoding, lessons, books);

  for (int scene = 0; scene < kTrainingScenes; ++scene) {
    Lesson& lesson = lessons[scene];
    lesson.blocks =
        Unpredicted(PaintScene(scene, 1), CodedPicture(PaintScene(scene, 0), books, lesson.scale));
  }
  Train(kInterCoding, lessons, books);
  return books;
}

}  // namespace svq1::training
