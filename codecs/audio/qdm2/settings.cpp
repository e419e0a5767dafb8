/*
 * Derives the packet size from the rates, checks settings, and turns them into a wave chain and
 * back. Check and WaveChain both take the size from PacketBytes, while ReadSettings picks up the
 * four chosen values alone.
 */
#include "codecs/audio/qdm2/settings.h"

#include <algorithm>
#include <limits>

#include "codecs/audio/qdm2/fitting.h"
#include "codecs/audio/wave_chain.h"

namespace audio::qdm2 {

int Settings::PacketBytes() const {
  if (sampleRate <= 0) return 0;
  // The product needs 64 bits. Both divisions round down, and the mask below makes the size even:
  // 7999 bits a second at 8000 Hz give 1023 bits, 127 bytes, and so 126.
  const i64 bytes = i64{bitRate} * FrameSamples() / sampleRate / 8;
  return static_cast<int>(std::clamp<i64>(bytes, 0, std::numeric_limits<int>::max())) & ~1;
}

Status Check(const Settings& settings) {
  constexpr i32 kLeastBitRate = 8000;
  if (settings.bitRate < kLeastBitRate) return kBitRateTooLow;
  if (settings.channels < 1 || settings.channels > kMostChannels) return kBadParameter;
  if (settings.PacketBytes() > kMostPacketBytes) return kBadParameter;
  return SilenceFits(settings) ? kSuccess : kBadParameter;
}

std::vector<u8> WaveChain(const Settings& settings) {
  AtomBuilder fields;
  for (const i32 field :
       {settings.version, settings.channels, settings.sampleRate, settings.bitRate,
        settings.FrameSamples(), settings.StepSamples(), settings.PacketBytes()})
    fields.Append(field);
  return WaveChainOf('QDM2', {'QDCA', fields.Bytes()});
}

Status ReadSettings(std::span<const u8> chain, Settings& settings) {
  // All seven fields must be there, though the last three are skipped as derived.
  constexpr std::size_t kAtomBytes = 7 * sizeof(i32);
  Settings read = settings;
  const Status status =
      ReadWaveChain(chain, 'QDM2', ShortAtom::kIsDamage, [&](const AtomView& atom) -> Status {
        if (atom.type != 'QDCA') return kSuccess;
        if (atom.data.size() < kAtomBytes) return kBadAtom;
        ByteReader fields(atom.data);
        // Braces make the four reads run from left to right, in the order of the members.
        read = {fields.Big<i32>(), fields.Big<i32>(), fields.Big<i32>(), fields.Big<i32>()};
        return kSuccess;
      });
  if (status == kSuccess) settings = read;
  return status;
}

}  // namespace audio::qdm2
