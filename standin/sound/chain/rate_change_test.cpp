/*
 * Runs tones through the rate change and compares the result with tones made at the new rate, with
 * runs cut into other pieces, and with a run that begins further on. Changed restarts the
 * converter each time, so one object can serve several runs of a test.
 */
#include "standin/sound/chain/rate_change.h"

#include <gtest/gtest.h>

#include "standin/sound/tones_testing.h"
#include "support/cpu.h"

namespace {

using Samples = std::vector<Sample>;

// The piece counts samples, not frames. It has to be a multiple of the channels, since Change
// leaves out an incomplete frame.
Samples Changed(RateChange& change, std::span<const Sample> sound, std::size_t piece = 1000,
                f64 firstFrame = 0) {
  Samples changed;
  const SampleSink sink = [&](std::span<const Sample> samples) {
    changed.insert(changed.end(), samples.begin(), samples.end());
    return kSuccess;
  };
  change.Restart(firstFrame);
  for (std::size_t at = 0; at < sound.size(); at += piece)
    change.Change(sound.subspan(at, std::min(piece, sound.size() - at)), sink);
  change.End(sink);
  return changed;
}

// The tone is compared with the one that was sampled at the new rate: level, pitch and phase.
TEST(RateChange, KeepsWhatTheLowerRateHoldsAndRemovesTheRest) {
  // The tones that must vanish lie above 11025 Hz, half of the new rate of 22050; 11100 is just
  // past it.
  const struct {
    f64 from, to, hertz;
    bool stays;
  } cases[] = {
      {48000, 44100, 1000, true},   {48000, 44100, 19000, true},     {8000, 48000, 3400, true},
      {384000, 8000, 1000, true},   {22254.5454, 44100, 9000, true}, {44100, 44101, 15000, true},
      {48000, 22050, 15000, false}, {44100, 22050, 15000, false},    {48000, 22050, 11100, false},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(&c - cases);
    RateChange change(c.from, c.to, 1);
    const auto frames = static_cast<std::size_t>(c.from / 10);
    const Samples changed = Changed(change, Tone(c.hertz, c.from, frames));
    // One output for each place before the end of the input: 4410 frames from 44100 to 44101 make
    // 4410.1, so 4411.
    const auto length = static_cast<std::size_t>(std::ceil(frames * c.to / c.from));
    EXPECT_LT(LargestDifference(changed, Tone(c.hertz, c.to, length, c.stays ? 0.5 : 0), 300),
              1.0 / 32768);
  }
}

TEST(RateChange, GivesTheSameInAnyPiecesAndOnAnyProcessor) {
  const Samples stereo = Tone(3000, 48000, 3000);
  RateChange change(48000, 22254.5454, 2);
  const Samples whole = Changed(change, stereo, stereo.size());
  // Exact equality can be asked for because places are whole numbers and the filter adds in a
  // fixed order.
  for (const std::size_t piece : {2, 14, 1024}) EXPECT_EQ(Changed(change, stereo, piece), whole);
  const auto limit = LimitCpu(Cpu::kPlain);
  EXPECT_EQ(Changed(change, stereo), whole);
}

TEST(RateChange, BeginsBetweenTwoFrames) {
  const Samples sound = Tone(3000, 48000, 2000);
  RateChange change(48000, 44100, 1);
  // Output 500 lies at 500 x 160 / 147, which is frame 544 and 32 / 147. Restart must arrive at
  // that same place for the samples to be equal. Pieces of 7 also make it wait through many calls
  // before the first output.
  const Samples whole = Changed(change, sound);
  EXPECT_EQ(Changed(change, sound, 7, 500 * 48000 / 44100.0),
            Samples(whole.begin() + 500, whole.end()));
}

}  // namespace
