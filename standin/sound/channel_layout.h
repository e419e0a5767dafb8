#pragma once

#include <bit>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "host/audio_converters.h"

// What the channels of a stream are for.
struct ChannelLayout {
  // Mono, stereo, or discrete channels.
  static ChannelLayout Usual(u32 channels);
  static ChannelLayout Discrete(u32 channels);
  // Nothing when the bytes do not hold its descriptions.
  static std::optional<ChannelLayout> Read(std::span<const u8> bytes,
                                           std::endian order = std::endian::native);
  // Of a record that a client gives without its size.
  static ChannelLayout At(const ChannelLayoutRecord& record);

  // No fewer than a record has.
  std::vector<u8> Bytes(std::endian order = std::endian::native) const;

  u32 Channels() const;
  bool IsDiscrete() const;
  std::vector<u32> Labels() const;
  ChannelLayout Expanded() const;
  // Nothing when only descriptions can say it.
  std::optional<u32> Tag() const;
  std::string Name() const;
  bool operator==(const ChannelLayout& other) const;

  u32 tag = ChannelLayoutRecord::kByDescriptions;
  u32 bitmap = 0;
  std::vector<ChannelDescription> descriptions{};
};

// Turns a layout from one byte order into the other; kBadParameter when it is cut short.
Status SwapLayout(std::span<u8> bytes, std::endian from);
