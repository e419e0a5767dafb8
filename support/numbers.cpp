/*
 * Multiplies and divides magnitudes in unsigned arithmetic and puts the sign back at the end.
 */
#include "support/numbers.h"

i64 MultiplyDivide(i64 a, i64 b, i64 divisor) {
  const bool negative = ((a < 0) ^ (b < 0) ^ (divisor < 0)) != 0;
  const auto magnitude = [](i64 value) {
    return value < 0 ? u64{0} - static_cast<u64>(value) : static_cast<u64>(value);
  };
  const u64 x = magnitude(a), y = magnitude(b), d = divisor == 0 ? 1 : magnitude(divisor);

  // The product as high:low from four 32-bit products; the 32-bit build has no 128-bit type.
  const u64 cross = (x >> 32) * (y & 0xFFFFFFFF) + (((x & 0xFFFFFFFF) * (y & 0xFFFFFFFF)) >> 32);
  const u64 middle = (x & 0xFFFFFFFF) * (y >> 32) + (cross & 0xFFFFFFFF);
  u64 high = (x >> 32) * (y >> 32) + (cross >> 32) + (middle >> 32);
  const u64 low = x * y;

  const u64 limit = negative ? u64{1} << 63 : (u64{1} << 63) - 1;
  u64 quotient = 0;
  if (high == 0) {
    quotient = low / d;
  } else if (high >= d) {
    // With high >= d the quotient would be 2^64 or more.
    quotient = limit;
  } else {
    // Long division that takes in one bit of low at a time. high is the remainder and is below d
    // before each step; carry is the 65th bit, which the shift pushes out.
    for (int bit = 63; bit >= 0; --bit) {
      const bool carry = high >> 63;
      high = high << 1 | (low >> bit & 1);
      if (carry || high >= d) {
        high -= d;
        quotient |= u64{1} << bit;
      }
    }
  }
  if (quotient > limit) quotient = limit;
  return static_cast<i64>(negative ? u64{0} - quotient : quotient);
}
