/*
 * Feeds arbitrary bytes to the property-list reader and traps if an accepted tree does not give
 * the same bytes after another round of reading and writing.
 */
#include "standin/keelwork/property_lists.h"
#include "support/fuzz_target.h"

using namespace keelwork;

int LLVMFuzzerTestOneInput(const u8* data, std::size_t size) {
  const Reference tree = ReadPropertyList({data, size}, Access::kFixed);
  if (!tree) return 0;
  const Data bytes = WritePropertyList(tree.Get()).value();
  // Comparing bytes rather than trees lets a NaN pass, which is unequal to itself.
  if (WritePropertyList(ReadPropertyList(bytes, Access::kFixed).Get()) != bytes) __builtin_trap();
  return 0;
}

std::vector<std::vector<u8>> FuzzSeeds() {
  Dictionary settings;
  settings.Store(Reference(Literal("Rate")), New(44100.0));
  settings.Store(Reference(Literal("Values")),
                 New(Array{Reference(BooleanConstant(true)), New(Data{1, 2, 3}), New(Array{})}));
  return {WritePropertyList(New(settings).Get()).value()};
}
