#pragma once

#include "standin/sound/chain/sound_codec.h"
#include "standin/sound/stream_format.h"

// The last stage of a chain: samples become interleaved linear PCM, or packets through an encoder
// component. What it makes waits in a queue.
class EncodingStage {
 public:
  Status Open(const StreamFormatRecord& format);
  // Not during a run.
  void SetRateAndChannels(f64 rate, u32 channels);
  Status SetSettings(std::span<const u8> settings);
  std::vector<u8> Settings() const { return codec_.Settings('evaw'); }
  SoundCodec& Codec() { return codec_; }

  const StreamFormatRecord& Format() const { return format_; }
  PacketSize Packet() const;

  // A run is Start, any number of Encode, perhaps End, and Stop.
  Status Start();
  Status Encode(std::span<const Sample> samples);
  // Silence completes the last packet.
  Status End();
  void Stop() { codec_.Stop(); }

  Queue<u8>& Made() { return made_; }

 private:
  Status TellCodec();
  SoundCodec::Taker PacketTaker();

  StreamFormatRecord format_{};
  SampleForm form_{};  // of the output, or of what the encoder takes
  SoundCodec codec_;

  PacketSize packet_;    // of this run
  u32 framesBegun_ = 0;  // of a packet that is not full yet
  std::vector<u8> pcm_;
  Queue<u8> made_;
};
