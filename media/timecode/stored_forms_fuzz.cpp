/*
 * Feeds arbitrary bytes to the stored forms, and traps when a display read from them changes after
 * being written and read again.
 */
#include "media/timecode/stored_forms.h"
#include "support/fuzz_target.h"

using namespace timecode;

extern "C" int LLVMFuzzerTestOneInput(const u8* data, std::size_t size) {
  std::vector<u8> bytes(data, data + size);
  if (const auto display = ReadDisplayAtom(bytes);
      display && ReadDisplayAtom(DisplayAtomOf(*display)) != display)
    __builtin_trap();
  // A name that is not empty proves the description whole, as WithSourceName requires.
  if (const auto name = SourceNameOf(bytes); name && !name->empty()) WithSourceName(bytes, *name);
  SwapDescription(bytes);
  return 0;
}

std::vector<std::vector<u8>> FuzzSeeds() {
  const std::vector<u8> name{0, 0, 0, 10, 'n', 'a', 'm', 'e', 'a', 'b'};
  return {DisplayAtomOf({.fontName = "Small"}),
          WithSourceName(std::vector<u8>(kDescriptionSize), name)};
}
