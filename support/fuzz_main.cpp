#include <cstdio>

#include "support/byte_order.h"
#include "support/fuzz_target.h"

// Runs a fuzz target over each of its seeds: whole, cut short at every length, and with sizes that
// tend to break parsers at every place.
int main() {
  std::size_t runs = 0;
  const auto run = [&runs](const std::vector<u8>& input) {
    // An exact copy lets the address sanitizer see the first byte behind the input.
    const std::vector<u8> exact(input);
    LLVMFuzzerTestOneInput(exact.data(), exact.size());
    ++runs;
  };

  for (const std::vector<u8>& seed : FuzzSeeds()) {
    run(seed);
    for (std::size_t length = 0; length < seed.size(); ++length)
      run({seed.begin(), seed.begin() + length});
    for (std::size_t at = 0; at + 4 <= seed.size(); ++at) {
      for (const u32 size : {0u, 1u, 7u, 0x7FFFFFFFu, 0xFFFFFFFFu}) {
        std::vector<u8> damaged = seed;
        StoreBig(&damaged[at], size);
        run(damaged);
        StoreLittle(&damaged[at], size);
        run(damaged);
      }
    }
  }
  std::printf("%zu inputs\n", runs);
}
