#pragma once

#include "settings/stdc/instance.h"

// What the host's compression calls take from the settings.

namespace stdc {

// Some pointers may be -1, which leaves the matter to the host.
template <class Pointer>
bool IsMinusOne(Pointer pointer) {
  return reinterpret_cast<std::intptr_t>(pointer) == -1;
}

const CodecProgressRecord* ProgressArgument(const Settings& settings);

// The colour table, as long as its colours can be told apart at the depth.
ColourTable ColoursForDepth(const Settings& settings, i16 depth);

// The compressor that the settings mean, 0 when there is none.
Component FindCodec(const SettingsChain& chain, const SptlRecord& sptl);

// An instance of the codec with settings of its own, which the caller closes. 0 when it has none or
// does not take them: the codec then compresses without. std::bad_alloc when it lacks memory.
Instance OpenCodecWithSettings(Component codec, std::optional<std::span<const u8>> codecSettings);

}  // namespace stdc
