/*
 * Narrows sample rates and bit depths to what a restriction allows, and picks the value to use.
 * Intersect yields ranges of the kind that Covers and NearestRate search, and FitDepth chooses
 * from the lists that ListDepths fills. The functions keep no state between calls.
 */
#include "settings/stdaudio/model/rates_and_depths.h"

#include <cmath>

namespace stdaudio {

RateRanges Intersect(const RateRanges& ranges, const RateRanges& restriction) {
  constexpr f64 kGap = 0.01;  // keeps the pieces of a range apart
  if (restriction.empty()) return ranges;
  RateRanges common;
  for (AudioRateRange rest : ranges) {
    for (const AudioRateRange& allowed : restriction) {
      if (!(allowed.minimum <= rest.maximum && allowed.maximum >= rest.minimum)) continue;
      common.push_back(
          {std::max(rest.minimum, allowed.minimum), std::min(rest.maximum, allowed.maximum)});
      // Rates up to this piece are used up, which is why the restriction must ascend. 8000 to
      // 48000 against 8000 to 16000 and 16000 to 32000 gives 8000 to 16000 and 16000.01 to 32000.
      rest.minimum = allowed.maximum + kGap;
      if (rest.minimum > rest.maximum) break;
    }
  }
  return common;
}

bool Covers(const RateRanges& ranges, f64 rate) {
  return std::ranges::any_of(ranges, [rate](const AudioRateRange& range) {
    return rate >= range.minimum && rate <= range.maximum;
  });
}

f64 NearestRate(const RateRanges& ranges, f64 rate) {
  if (Covers(ranges, rate)) return rate;
  f64 nearest = 0;
  for (const f64 standard : kStandardRates) {
    // A nearest rate of 0 means that none has been found yet.
    const bool isNearer = nearest == 0 || std::abs(standard - rate) < std::abs(nearest - rate);
    if (isNearer && Covers(ranges, standard)) nearest = standard;
  }
  return nearest;
}

void ListDepths(const StreamFormatRecord& output, Choices<u32>& depths) {
  depths.available.clear();
  depths.applicable.clear();
  if (!IsPcm(output)) return;
  const bool isFloat = output.formatFlags & StreamFormatRecord::kFloat;
  for (const u32 depth : {8, 16, 24, 32, 64}) {
    if (!depths.allowed.empty() && !Holds(depths.allowed, depth)) continue;
    depths.available.push_back(depth);
    // Only 32 bits serve both kinds; 8, 16 and 24 are for integers and 64 for floats.
    if (isFloat ? depth >= 32 : depth <= 32) depths.applicable.push_back(depth);
  }
}

bool FitDepth(std::vector<u32> allowed, StreamFormatRecord& output) {
  using enum StreamFormatRecord::FormatFlag;
  Choices<u32> choices{std::move(allowed), {}, {}};
  // Work goes on in a copy, so an answer of false leaves the output as it was, float flag
  // included.
  StreamFormatRecord fitted = output;
  ListDepths(fitted, choices);
  if (choices.applicable.empty()) {
    fitted.formatFlags = (fitted.formatFlags & ~kFloat) | kSigned;
    ListDepths(fitted, choices);
  }
  const std::vector<u32>& depths = choices.applicable;
  if (depths.empty() || Holds(depths, fitted.bitsPerChannel)) return false;
  const auto deeper = std::ranges::upper_bound(depths, fitted.bitsPerChannel);
  // 32-bit floats with only 8 and 16 allowed become 16-bit integers. 8 bits with only 16 and 24
  // allowed go up to 16.
  fitted.bitsPerChannel = deeper == depths.begin() ? *deeper : *(deeper - 1);
  // Integers of 8 bits may stay unsigned; other depths are made signed.
  if (fitted.bitsPerChannel != 8 && !(fitted.formatFlags & kFloat)) fitted.formatFlags |= kSigned;
  output = fitted;
  return true;
}

}  // namespace stdaudio
