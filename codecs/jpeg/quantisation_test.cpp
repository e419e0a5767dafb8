/*
 * Checks the first four steps of both tables, in natural order, at several qualities for both
 * builders.
 */
#include "codecs/jpeg/quantisation.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <span>

namespace jpeg {
namespace {

TEST(QuantTables, FollowTheQuality) {
  using Start = std::array<u8, 4>;
  struct Case {
    u32 quality;
    bool rtp;
    Start luminance, chrominance;
  };
  for (const Case& c : {
           Case{0, false, {33, 23, 21, 33}, {35, 37, 49, 95}},
           Case{512, false, {7, 5, 5, 7}, {7, 8, 10, 19}},
           Case{768, false, {3, 2, 2, 3}, {3, 3, 4, 7}},
           Case{1024, false, {2, 1, 1, 1}, {2, 1, 1, 1}},
           Case{0, true, {33, 23, 21, 33}, {35, 37, 50, 98}},
           Case{512, true, {6, 4, 4, 6}, {7, 7, 10, 19}},
           Case{1024, true, {1, 1, 1, 1}, {1, 1, 1, 1}},
       }) {
    // Quality 512 gives the divisor 639. From a base of 16 the ordinary table gets 4096 / 639 + 1
    // = 7, the RTP table, at a scale of 40 percent, (640 + 50) / 100 = 6.
    const u32 divisor = QualityToQuantDivisor(c.quality);
    const QuantTables tables = c.rtp ? BuildRtpQuantTables(divisor) : BuildQuantTables(divisor);
    EXPECT_TRUE(std::ranges::equal(std::span(tables[0]).first(4), c.luminance)) << c.quality;
    EXPECT_TRUE(std::ranges::equal(std::span(tables[1]).first(4), c.chrominance)) << c.quality;
  }
}

}  // namespace
}  // namespace jpeg
