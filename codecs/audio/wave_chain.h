#pragma once

#include <bit>
#include <span>
#include <vector>

#include "support/atoms.h"
#include "support/status.h"

// The 'wave' settings of a sound format: atoms that tell what its code leaves open. They begin with
// 'frma', the code itself, and end with an atom of type 0; no length goes with them.
namespace audio {

// What a size below 8 means. To most it is damage; readers of WAVE formats take it for the end.
enum class ShortAtom { kIsDamage, kEndsChain };

// Reads the atoms up to the chain's end or that of the bytes. visit(AtomView) answers a status and
// gets all but 'frma', which must name the format. The first failure ends the walk.
template <class Visit>
Status ReadWaveChain(std::span<const u8> chain, FourCC format, ShortAtom shortAtom,
                     const Visit& visit) {
  AtomWalker walker(chain);
  while (const auto atom = walker.Next()) {
    if (atom->type == 0) return kSuccess;
    if (atom->type != 'frma') {
      if (const Status status = visit(*atom)) return status;
    } else if (atom->data.size() < 4) {
      return kBadAtom;
    } else if (LoadBig<FourCC>(atom->data.data()) != format) {
      return kBadSoundFormat;
    }
  }
  if (walker.EndedShort() && shortAtom == ShortAtom::kEndsChain) return kSuccess;
  return walker.Damaged() ? kBadAtom : kSuccess;
}

// A chain with one atom of settings.
std::vector<u8> WaveChainOf(FourCC format, AtomView settings);

// The chain of linear PCM, whose code leaves the byte order open ('enda').
std::vector<u8> PcmWaveChain(FourCC format, std::endian order);

// Reads such a chain. An order that stands before damage counts: the sound would be noise without.
Status ReadPcmWaveChain(std::span<const u8> chain, FourCC format, std::endian& order);

}  // namespace audio
