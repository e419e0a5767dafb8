/*
 * Trains the codebooks and prints them as C++ source, or measures the built-in ones against their
 * cosine starting point. A measurement codes blocks at a given price per bit and yields bits per
 * sample and PSNR. Compare sets the two codebooks side by side, once at equal bits and once with
 * bits for free.
 */
#include <cmath>
#include <cstdio>
#include <fstream>
#include <string>

#include "codecs/svq1/codebook_vectors.h"
#include "codecs/svq1/training/training.h"

// svq1_codebooks train           writes codebook_vectors.h to the standard output
// svq1_codebooks compare [PGM]   holds the library's codebooks against the cosines that training
//                                starts from, on scenes that it has not seen and on those pictures
namespace svq1::training {
namespace {

constexpr char kTopOfFile[] = R"(#pragma once

#include "codecs/svq1/block_tree.h"

// Written by training/. These numbers are the format: stored movies need them as they are.
namespace svq1 {

// clang-format off
inline constexpr std::array<i8, kCodebookSamples> kCodebookVectors = {
)";

void PrintSource(const Codebooks& books) {
  std::fputs(kTopOfFile, stdout);
  // The numbers become one flat array, so these loops have to follow the order by which
  // StartOfStage finds a stage: highest level first, intra before inter, stages ascending.
  for (int level = kLevelsWithStages - 1; level >= 0; --level)
    for (const Coding coding : {kIntraCoding, kInterCoding})
      for (int s = 0; s < kStages; ++s) {
        std::printf("// level %d, %s, stage %d\n", level,
                    coding == kIntraCoding ? "intra" : "inter", s);
        // Puts one vector on a line: the break comes after 8 samples on level 0 and after 64 on
        // level 3.
        for (int count = 0; const int sample : Stage(books, level, coding, s).vectors)
          std::printf(++count % SamplesAt(level) == 0 ? "%d,\n" : "%d,", sample);
      }
  std::puts("};\n// clang-format on\n\n}  // namespace svq1");
}

struct Outcome {
  f64 bitsPerSample, psnr;
};

Outcome OutcomeOf(const std::vector<Block>& blocks, const Codebooks& books, Coding coding,
                  int scale) {
  f64 bits = 0, squares = 0;
  for (const Block& block : blocks) {
    const CodedBlock coded = CodeBlock(block, books, coding, scale);
    bits += coded.bits;
    for (int i = 0; i < kMacroblockSamples; ++i)
      squares += std::pow(coded.samples[i] - block[i], 2);
  }
  const f64 samples = static_cast<f64>(blocks.size()) * kMacroblockSamples;
  // A mean squared error of 65.025 gives 255 * 255 / 65.025 = 1000 and so 30 dB. Without any error
  // the division yields infinity.
  return {bits / samples, 10 * std::log10(255 * 255 * samples / squares)};
}

// Between the two scales whose bits lie around those given.
f64 PsnrAtBits(const std::vector<Block>& blocks, const Codebooks& books, Coding coding, f64 bits) {
  // At scale 0 bits cost nothing and the error alone decides. If even that stays within the given
  // bits, there is no finer outcome to blend with.
  Outcome finer = OutcomeOf(blocks, books, coding, 0);
  if (finer.bitsPerSample <= bits) return finer.psnr;
  // The scale grows by half: 8, 12, 18, 27, 40. `finer` spends more than `bits` throughout, so the
  // divisor below is positive. Between 0.5 bits at 30 dB and 1.0 bits at 34 dB, 0.75 bits give 32
  // dB.
  for (int scale = 8; scale < 100 * kScaleUnit; scale += scale / 2) {
    const Outcome coarser = OutcomeOf(blocks, books, coding, scale);
    if (coarser.bitsPerSample <= bits)
      return std::lerp(
          coarser.psnr, finer.psnr,
          (bits - coarser.bitsPerSample) / (finer.bitsPerSample - coarser.bitsPerSample));
    finer = coarser;
  }
  return finer.psnr;
}

void Compare(const std::string& name, const std::vector<Block>& blocks, Coding coding) {
  constexpr int kScaleOfQuality50 = 35;
  const Codebooks cosines = CosineCodebooks();
  // A scale of 35 prices a bit at 35/32 of a unit of absolute error.
  const Outcome middle = OutcomeOf(blocks, kCodebookVectors, coding, kScaleOfQuality50);
  const Outcome best = OutcomeOf(blocks, kCodebookVectors, coding, 0);
  const Outcome bestOfCosines = OutcomeOf(blocks, cosines, coding, 0);
  std::printf(
      "%-16s quality 50: %.2f bits, %.1f dB, %+.1f at equal bits;  "
      "100: %.2f bits (cosines %.2f), %.1f dB, %+.1f\n",
      name.c_str(), middle.bitsPerSample, middle.psnr,
      middle.psnr - PsnrAtBits(blocks, cosines, coding, middle.bitsPerSample), best.bitsPerSample,
      bestOfCosines.bitsPerSample, best.psnr, best.psnr - bestOfCosines.psnr);
}

// Binary, of 8 bits, without comments.
bool ComparePgm(const char* path) {
  constexpr int kLargest = 8192;
  std::ifstream file(path, std::ios::binary);
  std::string kind;
  int width = 0, height = 0, white = 0;
  (file >> kind >> width >> height >> white).ignore();
  // A header that fails to parse leaves `white` without its 255. The bounds ensure at least one
  // macroblock, without which the averages would divide by zero, and keep width * height within an
  // int.
  if (kind != "P5" || white != 255 || std::min(width, height) < kMacroblockSize ||
      std::max(width, height) > kLargest)
    return false;
  Picture picture{width, height};
  if (!file.read(reinterpret_cast<char*>(picture.samples.data()), width * height)) return false;
  Compare(path, BlocksOf(picture), kIntraCoding);
  return true;
}

int CompareAll(std::span<char*> paths) {
  for (int scene = kTrainingScenes; scene < kTrainingScenes + 4; ++scene) {
    const std::string name = "scene " + std::to_string(scene);
    const Picture first = PaintScene(scene, 0);
    Compare(name, BlocksOf(first), kIntraCoding);
    // The moved frame is predicted from the first one as coded, which is what a decoder has, and
    // not from the painted one.
    Compare(name + " moved",
            Unpredicted(PaintScene(scene, 1), CodedPicture(first, kCodebookVectors, kScaleUnit)),
            kInterCoding);
  }
  for (const char* path : paths)
    if (!ComparePgm(path)) {
      std::fprintf(stderr, "%s is no PGM picture of 8 bits\n", path);
      return 1;
    }
  return 0;
}

}  // namespace
}  // namespace svq1::training

int main(int count, char** arguments) {
  using namespace svq1::training;
  const std::string command = count > 1 ? arguments[1] : "";
  // `command` is set only if count is at least 2, so subspan(2) stays in range; without pictures
  // it is empty.
  if (command == "compare") return CompareAll(std::span(arguments, count).subspan(2));
  if (command != "train") {
    std::fputs("usage: svq1_codebooks train | compare [PGM ...]\n", stderr);
    return 2;
  }
  PrintSource(TrainedCodebooks());
}
