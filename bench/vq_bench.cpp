/*
 * TimeEncoder measures whole frames with an encoder that has already seen one key frame.
 * VqExhaustivePass measures the search alone, on vectors and codebooks that SearchesOf takes from
 * a real key frame, so that its time can be set against VqKeyFrames at the same CPU level. The
 * argument of each benchmark is the picture's width. LimitCpu holds for the rest of the function
 * that calls it.
 */
#include "bench/video_timing.h"
#include "codecs/vq/block_vectors.h"
#include "codecs/vq/encoder_testing.h"
#include "codecs/vq/reference_decoder_testing.h"
#include "support/cpu.h"

// 'cvid' at quality 512. Key frames stand beside one exhaustive search for the nearest entries of
// the same vectors, frames without a change beside JPEG.
namespace vq {
namespace {

std::vector<film::Frame> FilmFor(const benchmark::State& state) {
  const int width = static_cast<int>(state.range(0));
  // Pictures are 4:3: a width of 320 gives a height of 240.
  return TimedFilm(width, width * 3 / 4);
}

void TimeEncoder(benchmark::State& state, const std::vector<film::Frame>& frames, FrameType type) {
  TestEncoder encoder;
  // Gives the first timed inter frame something to predict from. The last frame fits, since the
  // film runs in a circle: frame 15 shows film position min(15, 1) = 1, right beside position 0 of
  // the first.
  encoder.Encode(frames.back(), kKeyFrame);
  TimeFrames(state, frames,
             [&](const film::Frame& frame) { return encoder.Encode(frame, type).size(); });
}

void VqKeyFrames(benchmark::State& state, Cpu level) {
  const auto limit = LimitCpu(level);
  TimeEncoder(state, FilmFor(state), kKeyFrame);
}

void VqInterFrames(benchmark::State& state) { TimeEncoder(state, FilmFor(state), kInterFrame); }

void VqUnchangedFrames(benchmark::State& state) {
  // With a film of one frame, the key frame that primes the encoder and all timed frames are the
  // same picture.
  TimeEncoder(state, {FilmFor(state)[0]}, kInterFrame);
}

void VqJpegYardstick(benchmark::State& state) {
  const film::Frame frame = FilmFor(state)[0];
  TimeJpegYardstick(state, {frame}, TestEncoder().Encode(frame, kKeyFrame).size());
}

struct Search {
  EntrySearch entries;
  Vectors vectors;
};

// The vectors of a key frame, each list with the codebook that was made for it.
std::vector<Search> SearchesOf(const film::Frame& frame) {
  TestEncoder encoder;
  // Decoding the encoder's own output tells which kind was chosen for each block. This also has to
  // come before encoder.last is read below.
  const auto blocks = reference::vq::Decoder().Decode(encoder.Encode(frame, kKeyFrame)).blocks;
  std::vector<Search> searches;
  // The iterator runs on from strip to strip, because the decoder lists the blocks of the whole
  // frame in one row.
  auto block = blocks.begin();
  for (std::size_t strip = 0; const Planes& planes : encoder.last.history.planes) {
    StripPlan plan;
    // A block covers 16 luma samples, so a strip of 320 by 80 would take 25,600 / 16 = 1600 blocks
    // from the list.
    while (plan.blocks.size() < planes.y.samples.size() / 16) {
      // The decoder and the encoder have separate BlockKind types, hence the translation; whatever
      // is not detail counts as smooth.
      const bool detail = *block++ == reference::vq::BlockKind::kDetail;
      plan.blocks.push_back(detail ? BlockKind::kDetail : BlockKind::kSmooth);
      ++(detail ? plan.detailBlocks : plan.smoothBlocks);
    }
    const Codebooks& codebooks = encoder.last.history.codebooks[strip++];
    searches.push_back({EntrySearch(codebooks.detail.entries), DetailVectors(plan, planes)});
    searches.push_back({EntrySearch(codebooks.smooth.entries), SmoothVectors(plan, planes)});
  }
  return searches;
}

void VqExhaustivePass(benchmark::State& state, Cpu level) {
  // The searches are prepared before the limit is set, so the limit covers the passes alone.
  const std::vector<Search> searches = SearchesOf(FilmFor(state)[0]);
  const auto limit = LimitCpu(level);
  Matches matches;
  for (auto _ : state)
    for (const auto& [entries, vectors] : searches) {
      // Every pass starts from entry 0 at kAnyDistance. Matches left from the pass before would
      // already be close and would narrow the search.
      matches.assign(vectors.size(), {0, EntrySearch::kAnyDistance});
      entries.FindWithin(vectors, matches);
      benchmark::DoNotOptimize(matches.data());
    }
}

void BothSizes(benchmark::internal::Benchmark* timing) {
  timing->Arg(320)->Arg(640)->Unit(benchmark::kMicrosecond);
}

BENCHMARK_CAPTURE(VqKeyFrames, avx2, Cpu::kAvx2)->Apply(BothSizes);
BENCHMARK_CAPTURE(VqExhaustivePass, avx2, Cpu::kAvx2)->Apply(BothSizes);
BENCHMARK_CAPTURE(VqKeyFrames, sse2, Cpu::kSse2)->Apply(BothSizes);
BENCHMARK_CAPTURE(VqExhaustivePass, sse2, Cpu::kSse2)->Apply(BothSizes);
BENCHMARK_CAPTURE(VqExhaustivePass, plain, Cpu::kPlain)->Apply(BothSizes);
BENCHMARK(VqInterFrames)->Apply(BothSizes);
BENCHMARK(VqUnchangedFrames)->Apply(BothSizes);
BENCHMARK(VqJpegYardstick)->Apply(BothSizes);

}  // namespace
}  // namespace vq
