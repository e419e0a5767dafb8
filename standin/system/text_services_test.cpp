/*
 * Checks the text comparison on every pair from a sorted list, in both directions.
 */
#include "host/text.h"
#include "standin/host_testing.h"

namespace {

TEST(TextOrder, CaseCountsOnlyBetweenTextsThatAreTheSameWithoutIt) {
  const char* const sorted[] = {"\0", "\2DV", "\2dv", "\3DVx", "\1e", "\4JPEG"};
  for (const auto& a : sorted)
    for (const auto& b : sorted) {
      const i16 order =
          HostTextOrder(reinterpret_cast<PString>(a), reinterpret_cast<PString>(b), 0, 0);
      // The addresses of the array elements give the expected sign, equality included.
      EXPECT_TRUE((order <=> 0) == (&a <=> &b)) << a << " and " << b;
    }
}

}  // namespace
