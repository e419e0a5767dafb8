#include "settings/sound_compressors.h"

#include <new>

#include "host/locked_handle.h"
#include "host/sound_component_calls.h"
#include "support/atoms.h"
#include "support/byte_reader.h"

namespace settings {
namespace {

// A compressor tells its settings from those of its decoder by another name. Some know only one.
template <class Call>
ComponentResult NameSettings(const Call& call) {
  ComponentResult result = kSuccess;
  for (const FourCC name : {'evaw', 'wave'}) {
    result = call(name);
    if (result == kOutOfMemory) throw std::bad_alloc();
    if (result == kSuccess) break;
  }
  return result;
}

Component FindCompressor(FourCC format) {
  const ComponentSpec search{'scom', format, 0, 0, 0};
  return HostComponentNextMatch(0, &search);
}

}  // namespace

// A lack of memory must not pass for something that the codec does not do.
u32 FlagsOfSoundCodec(Component codec) {
  OwnedHandle published;
  if (HostComponentFetchPublicResource(codec, 'snfo', 1, published.Out()) == kOutOfMemory)
    throw std::bad_alloc();
  ByteReader reader(HandleBytes(published.Get()));
  reader.Skip(4);
  return reader.Big<u32>();
}

bool HasSoundCompressor(FourCC format) { return FindCompressor(format) != 0; }

bool CompressorChangesRate(FourCC format) {
  const Component codec = FindCompressor(format);
  return codec && (FlagsOfSoundCodec(codec) & kChangesRate);
}

std::vector<u8> EndedChain(std::span<const u8> atoms) {
  AtomBuilder chain;
  AtomWalker walker(atoms);
  for (auto atom = walker.Next(); atom && atom->type != 0; atom = walker.Next())
    chain.Add(atom->type, atom->data);
  chain.Add(0, {});
  return chain.Bytes();
}

// A compressor may refuse the rate until it knows the channels. What it then cannot do, it says
// when it starts.
void TellCompressor(Instance compressor, std::span<const u8> chain, u32 rate, u32 channels) {
  const auto tell = [&](FourCC type, const void* value) {
    return CallSoundComponentSetInfo(compressor, 0, type, value);
  };
  if (!chain.empty()) {
    // Bytes of a handle move when another is made.
    const OwnedHandle locked = NewLockedHandle(std::vector(chain.begin(), chain.end()));
    NameSettings([&](FourCC name) { return tell(name, *locked.Get()); });
  }
  for (const ComponentResult result : {tell('cprt', &rate), tell('cpct', &channels)})
    if (result == kOutOfMemory) throw std::bad_alloc();
}

ComponentResult GetCompressorSettings(Instance compressor, OwnedHandle& chain) {
  return NameSettings(
      [&](FourCC name) { return CallSoundComponentGetInfo(compressor, 0, name, chain.Out()); });
}

}  // namespace settings
