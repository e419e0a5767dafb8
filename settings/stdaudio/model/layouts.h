#pragma once

#include <optional>

#include "settings/stdaudio/model/settings.h"

// In a list of layouts, a tag of 0 stands for the settings' custom layout, and the discrete tag
// without channels for any number of discrete ones.
namespace stdaudio {

constexpr u32 kCustomTag = ChannelLayoutRecord::kByDescriptions;
constexpr u32 kAnyDiscrete = ChannelLayoutRecord::kDiscrete;

constexpr u32 ChannelsOfTag(u32 tag) { return tag & 0xFFFF; }
constexpr bool IsDiscreteTag(u32 tag) { return tag - ChannelsOfTag(tag) == kAnyDiscrete; }

Bytes LayoutOfTag(u32 tag);
Bytes LayoutOfChannels(std::span<const ChannelDescription> channels);
Bytes MonoOrStereoLayout(u32 channels);  // none for other numbers
// Nothing when the bytes are fewer than the layout says.
std::optional<std::vector<ChannelDescription>> DescriptionsIn(ByteView layout);
// Only for a layout that is whole; null for none.
inline const ChannelLayoutRecord* RecordOf(const Bytes& layout) {
  return static_cast<const ChannelLayoutRecord*>(AddressOf(layout));
}

// What the host says of a layout.
struct LayoutFacts {
  u32 channels = 0;
  std::optional<u32> tag;  // nothing when only descriptions can say it
};

// What it says of a codec.
struct CodecLayouts {
  std::vector<u32> tags;
  bool areEncodersOwn = false;  // and no others will do
  std::vector<u32> counts;      // of channels; empty = any

  static CodecLayouts OfCounts(std::vector<u32> counts);
  bool Takes(u32 channels) const { return counts.empty() || Holds(counts, channels); }
};

// Fills in the available and the applicable tags.
void ListLayouts(const CodecLayouts& codec, const std::optional<LayoutFacts>& custom,
                 u32 inputChannels, Choices<u32>& layouts);

// The tag to take for a number of channels: the first that has them; else discrete ones, if they
// may be kept and the list allows any; else the nearest. Nothing for an empty list.
std::optional<u32> NearestTag(std::span<const u32> tags, u32 channels, bool mayKeepDiscrete);

}  // namespace stdaudio
