#include "settings/settings_chain.h"
#include "support/fuzz_target.h"

using settings::SettingsChain;

int LLVMFuzzerTestOneInput(const u8* data, std::size_t size) {
  // The first round may leave records out; from then on nothing may change any more.
  const std::vector<u8> flat = SettingsChain(SettingsChain({data, size}).Flat()).Flat();
  if (SettingsChain(flat).Flat() != flat) __builtin_trap();
  return 0;
}

std::vector<std::vector<u8>> FuzzSeeds() {
  SettingsChain chain;
  chain.Write('sptl', settings::SptlRecord{'jpeg', 0x11223344, 32, 512});
  chain.Write('hard', settings::HardRecord{1, {{1000, 2}, {0, 0}}});
  chain.Set('clut', std::vector<u8>(24));
  chain.Write('ends', u16{0x0102});
  chain.Write('zzzz', u32{7});
  return {chain.Flat()};
}
