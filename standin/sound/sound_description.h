#pragma once

#include <optional>
#include <span>
#include <vector>

#include "standin/sound/channel_layout.h"

// The size of a sound description of a version, without extensions.
std::size_t SoundRecordSize(i16 version);

// A sound description: a record of one of three versions, and its extensions.
class SoundDescription {
 public:
  // Nothing when the bytes lack the record. Damage ends the extensions.
  static std::optional<SoundDescription> Read(std::span<const u8> bytes);
  std::vector<u8> Bytes() const;

  // With its packet fields, for which a codec may have to be opened.
  Status GetFormat(StreamFormatRecord& format) const;
  // Writes the record in the lowest of the versions that holds the format; kBadParameter when none
  // does. The extensions stay, but for settings that would name another byte order.
  Status SetFormat(StreamFormatRecord format, i16 lowestVersion, i16 highestVersion);

  // Null when there is none.
  const std::vector<u8>* Extension(FourCC type) const;
  void SetExtension(FourCC type, std::span<const u8> data);
  void RemoveExtension(FourCC type);
  // Makes version 1 of version 0, with packet fields of 0.
  void Extend();

  // The settings of a codec. Linear PCM has none: its byte order is part of its format.
  std::span<const u8> Cookie() const;
  std::optional<ChannelLayout> Layout() const;
  void SetLayout(const ChannelLayout& layout);

 private:
  struct Entry {
    FourCC type;
    std::vector<u8> data;
  };

  std::span<const u8> Settings() const;
  StreamFormatRecord StatedFormat() const;

  std::vector<u8> record_;
  std::vector<Entry> extensions_;
};
