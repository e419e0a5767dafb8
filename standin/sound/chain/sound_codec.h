#pragma once

#include <functional>
#include <span>
#include <vector>

#include "standin/sound/chain/sound_feed.h"
#include "standin/sound/packet_layout.h"

// Results of components and of clients' procedures have 32 bits.
inline Status StatusOfResult(i32 result) {
  return result == static_cast<Status>(result) ? static_cast<Status>(result) : kBadParameter;
}

// An open sound component. Components pull their sound, a chain pushes it: this puts a record into
// the feed behind the component, and pulls the component until it has used that up.
class SoundCodec {
 public:
  using Taker = std::function<Status(const SoundBufferRecord& made)>;

  SoundCodec() = default;
  SoundCodec(const SoundCodec&) = delete;
  ~SoundCodec();

  // kNoComponent when none of that type ('sdec', 'scom') knows the format.
  Status Open(FourCC type, FourCC format);
  explicit operator bool() const { return instance_ != 0; }

  Status GetInfo(FourCC type, void* value) const;
  Status SetInfo(FourCC type, const void* value);
  std::vector<u8> Settings(FourCC type) const;
  Status SetSettings(FourCC type, std::span<const u8> settings);
  PacketFormatInfo Layout(u32 channels) const { return CodecLayout(instance_, channels); }

  // A run is Start, any number of Code, perhaps End, and Stop.
  Status Start(const SoundBufferRecord& input, const SoundBufferRecord& output);
  Status Code(std::span<const u8> bytes, u32 frames, const Taker& take);
  // How far the component went in the bytes of the last Code, which may be behind their end.
  std::size_t BytesUsed() const { return bytesUsed_; }
  // The sound ends: the component gives what it held back.
  Status End(const Taker& take) { return Code({}, 0, take); }
  void Stop();

 private:
  Instance instance_ = 0;
  SoundFeed feed_;
  SoundParameterRecord parameters_{};  // in use while it runs
  bool isRunning_ = false;
  std::size_t bytesUsed_ = 0;
};
