#include <fstream>

#include "support/fuzz_target.h"

// libFuzzer calls this before it reads the folder of inputs that is its last argument. It gets much
// further from sound inputs than from none.
extern "C" int LLVMFuzzerInitialize(int* count, char*** arguments) {
  const std::string folder = (*arguments)[*count - 1];
  int number = 0;
  for (const std::vector<u8>& seed : FuzzSeeds())
    std::ofstream(folder + "/seed" + std::to_string(++number), std::ios::binary)
        .write(reinterpret_cast<const char*>(seed.data()),
               static_cast<std::streamsize>(seed.size()));
  return 0;
}
