#pragma once

#include "standin/sound/chain/encoding_stage.h"
#include "standin/sound/chain/sample_chain.h"

// The one road of all sound that this host converts:
//
//   bytes -> decoder -> mix -> rate change -> encoder -> queue of packets
//
// Converters write to it and take from its queue; the movie audio reader sums the tracks in front
// of the encoder, and so uses the SampleChain alone. Linear PCM is interleaved at both ends, and
// its packet is a frame.
class SoundChain {
 public:
  // Whoever opens it sets a mix before any sound is written.
  Status Open(const StreamFormatRecord& input, const StreamFormatRecord& output);
  DecodingStage& Decoder() { return samples_.Decoder(); }
  EncodingStage& Encoder() { return encoder_; }
  const ChannelMix& Mix() const { return samples_.Mix(); }

  // A new rate, other channels or settings end the run first: the sound so far stays as it was.
  Status SetMix(ChannelMix mix);
  Status SetOutputRate(f64 rate);
  Status SetInputSettings(std::span<const u8> settings);
  Status SetOutputSettings(std::span<const u8> settings);

  // A run starts when it is told to or gets sound. After a failure the queue keeps what was made.
  Status Start();
  Status Write(std::span<const u8> bytes);
  // All that the stages hold goes into the queue.
  Status End();
  // Drops all sound instead.
  void Flush();

  // Bytes of whole packets; they are taken by dropping them.
  Queue<u8>& Made() { return encoder_.Made(); }

 private:
  SampleSink IntoEncoder();
  void Stop();

  SampleChain samples_;
  EncodingStage encoder_;
  bool isRunning_ = false;
};
