#pragma once

#include <optional>
#include <vector>

#include "host/owned_handle.h"
#include "host/sound.h"

namespace soundfile::older {

// Whether the decoder of a format says that it needs whole samples of the media.
bool NeedsWholeSamples(FourCC format);

// What the mixer is told of a source for its decoder, out of a description of the track. It has to
// stay where it is as long as the source plays. Throws std::bad_alloc.
class DecoderBriefing {
 public:
  // The description comes from a file: only what lies inside it is taken.
  explicit DecoderBriefing(Handle description);

  // In frames; 0 when the description does not say.
  u32 PacketFrames() const { return packetFrames_; }
  // Takes the place of the former one, if there is any.
  Status GiveTo(Instance mixer, u32 sourceId, const DecoderBriefing* former = nullptr) const;

 private:
  void ReadPackets(const SoundFormatDesc1& fields);
  void ReadExtensions();

  u32 packetFrames_ = 0;
  std::optional<PacketFormatInfo> packets_;
  std::vector<u8> extensions_;
  std::optional<ExtendedSoundBufferRecord> configuration_;
  OwnedHandle settings_, floatScale_;  // locked
};

}  // namespace soundfile::older
