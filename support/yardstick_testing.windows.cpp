#include "support/yardstick_testing.h"

#include <gtest/gtest.h>

void SkipForLackOf(const char* yardstick) {
  [&] { GTEST_SKIP() << "needs " << yardstick; }();
  // The one exception that ends a test without failing it.
  throw testing::AssertionException({testing::TestPartResult::kSkip, __FILE__, __LINE__, ""});
}
