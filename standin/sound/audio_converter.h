#pragma once

#include "standin/memory/objects.h"
#include "standin/sound/aac_settings.h"
#include "standin/sound/buffer_lists.h"
#include "standin/sound/channel_layout.h"
#include "standin/sound/property_answer.h"
#include "standin/sound/sound_conversion.h"

// A chain that clients open by two stream formats and pull. A format whose packets vary has no
// codec here: such a converter opens and keeps its properties, but converts nothing.
struct AudioConverterRecord {
  static AudioStatus Open(const StreamFormatRecord& from, const StreamFormatRecord& to,
                          AudioConverter* converter);

  AudioStatus Pull(AudioConverterInputProc input, void* refCon, u32& packetCount,
                   SoundBufferList& output);
  void Flush();

  // In audio_converter_properties.cpp.
  MaybeAnswer Property(FourCC id);
  bool IsWritable(FourCC id) const;
  Status SetProperty(FourCC id, std::span<const u8> value);

 private:
  SoundChain& Chain() { return older_->chain; }
  Status Begin(const StreamFormatRecord& from, const StreamFormatRecord& to);
  std::optional<f64> OutputRateFor(f64 asked) const;
  Status UpdateMix();
  void UpdateFormats();
  AudioStatus FeedChain(AudioConverterInputProc input, void* refCon, u32 missingPackets);
  Status WritePackets(SoundBufferList& given, u32 packets, const PacketDescription* descriptions);

  bool EncodesAac() const { return output_.format == 'aac '; }
  std::vector<u8> OutputCookie();
  std::vector<i32> ChannelMap();
  Status SetOutputRate(std::optional<f64> asked);
  Status SetLayout(ChannelLayout& layout, std::span<const u8> value);
  Status SetInputCookie(std::span<const u8> cookie);
  Status SetOutputCookie(std::span<const u8> cookie);
  Status SetBitRate(std::optional<u32> bitRate);
  Status SetAacSettings(std::optional<AacSettings> settings);

  // Clients reach the options of a codec through the older converter, so that one holds the chain.
  OwnedObject<SoundConverterRecord> older_;
  StreamFormatRecord input_{}, output_{};
  ChannelLayout inputLayout_, outputLayout_;
  bool followsInputRate_ = false;
  std::vector<u8> inputCookie_;
  AacSettings aac_;
  u32 rateQuality_ = 64, codecQuality_ = 64;  // only kept: there is one filter

  bool inputHasEnded_ = false;
  EmptyBufferList given_;
  std::vector<u8> interleaved_;
};
