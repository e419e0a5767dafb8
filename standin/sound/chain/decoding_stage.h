#pragma once

#include "standin/sound/chain/own_decoders.h"
#include "standin/sound/chain/sound_codec.h"
#include "standin/sound/stream_format.h"

// The first stage of a chain: interleaved linear PCM or packets become samples, by this host itself
// or through a decoder component.
class DecodingStage {
 public:
  Status Open(const StreamFormatRecord& format);
  Status SetSettings(std::span<const u8> settings);
  SoundCodec& Codec() { return codec_; }

  const StreamFormatRecord& Format() const { return format_; }
  PacketSize Packet() const;

  // A run is Start, any number of Decode, and Stop. Bytes that make no whole packet wait for more.
  Status Start();
  Status Decode(std::span<const u8> bytes, const SampleSink& sink);
  void Stop();

 private:
  Status DecodeOwn(std::span<const u8> packets, const SampleSink& sink);
  Status DecodeByCodec(std::span<const u8> bytes, std::size_t& used, const SampleSink& sink);

  StreamFormatRecord format_{};
  // One of these three decodes.
  std::optional<SampleForm> form_;
  const OwnDecoder* own_ = nullptr;
  SoundCodec codec_;

  PacketSize packet_;  // of this run
  Queue<u8> waiting_;
  std::size_t passedOver_ = 0;  // bytes to come that the decoder has left behind already
  std::vector<Sample> block_;
};
