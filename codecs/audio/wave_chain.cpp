/*
 * Builds 'wave' chains of three atoms, 'frma', the settings and an empty one of type 0, and reads
 * the byte order back from PCM chains.
 */
#include "codecs/audio/wave_chain.h"

namespace audio {

std::vector<u8> WaveChainOf(FourCC format, AtomView settings) {
  AtomBuilder chain;
  chain.Open('frma');
  chain.Append(format);
  chain.Close();
  chain.Add(settings.type, settings.data);
  chain.Add(0, {});
  return chain.Bytes();
}

std::vector<u8> PcmWaveChain(FourCC format, std::endian order) {
  const u8 isLittle[] = {0, order == std::endian::little};
  return WaveChainOf(format, {'enda', isLittle});
}

Status ReadPcmWaveChain(std::span<const u8> chain, FourCC format, std::endian& order) {
  return ReadWaveChain(chain, format, ShortAtom::kIsDamage, [&](const AtomView& atom) -> Status {
    if (atom.type != 'enda') return kSuccess;
    if (atom.data.size() < 2) return kBadAtom;
    // Without an 'enda' the caller's order stays as it was; with several, the last one read wins.
    order = atom.data[1] != 0 ? std::endian::little : std::endian::big;
    return kSuccess;
  });
}

}  // namespace audio
