#pragma once

#include <optional>

#include "formats/sound/codec_parameters.h"
#include "host/owned_instance.h"
#include "support/byte_writer.h"

namespace soundfile::older {

// The host's mixer and, where the format needs one, a compressor or converter that pulls it.
class OutputStage {
 public:
  OutputStage() = default;
  OutputStage(const OutputStage&) = delete;

  Status Open(const CodecParameters& sound);
  const PacketFormatInfo& Packets() const { return packets_; }

  // The record has to outlive the stage.
  Status AddSource(SoundParameterRecord& record, u32& sourceId);
  // For what concerns one source: a compressor would take its settings for its own.
  Instance Mixer() const { return mixer_; }

  // Fills the writer with whole packets, unless the sound ends first. What the components have
  // made beyond that waits for the next call.
  Status Pull(ByteWriter& writer);

 private:
  Status OpenCompressor(OwnedInstance& compressor, SoundBufferRecord& mixed) const;
  Status Connect(OwnedInstance compressor, Handle settings);
  Status FindPackets();
  Status NextBuffer();
  Status CompleteLastPacket();

  SoundBufferRecord output_{};
  PacketFormatInfo packets_{};
  std::optional<SoundParameterRecord> padding_;
  Owned<Instance, HostSoundChainClose> head_;  // closes all that stands behind it
  Instance mixer_ = 0;
  SoundBufferRecord* made_ = nullptr;  // the head's own record, used up in place
  bool hasEnded_ = false;
};

// Moves whole packets out of a component's record, as many as fit. Mono is doubled for stereo.
void TakePackets(SoundBufferRecord& made, const PacketFormatInfo& packets, u16 channels,
                 ByteWriter& writer);

}  // namespace soundfile::older
