/*
 * Converts channel layouts between a record, its bytes in either order, a list of labels and a
 * name. The tag decides what counts: the descriptions, the bitmap, or the tag itself, whose low 16
 * bits are then the number of channels. Labels() brings all three kinds to a common form, on which
 * Expanded() and Tag() build, while Name() builds on Tag().
 */
#include "standin/sound/channel_layout.h"

#include <algorithm>

#include "support/byte_reader.h"

namespace {

using Record = ChannelLayoutRecord;
using enum ChannelDescription::Label;

constexpr std::size_t kHeaderBytes = offsetof(Record, descriptions);
constexpr u32 kChannelsOfTag = 0xFFFF;

// The size of header and descriptions; nothing when the bytes are fewer.
std::optional<std::size_t> UsedSize(std::span<const u8> bytes, std::endian order) {
  ByteReader reader(bytes);
  reader.Skip(offsetof(Record, descriptionCount));
  const u32 count = order == std::endian::big ? reader.Big<u32>() : reader.Little<u32>();
  // Dividing the remaining bytes, rather than multiplying the count, keeps a huge count from
  // overflowing before it is checked.
  if (!reader.Ok() || count > reader.Remaining() / sizeof(ChannelDescription)) return std::nullopt;
  return kHeaderBytes + count * sizeof(ChannelDescription);
}

}  // namespace

ChannelLayout ChannelLayout::Usual(u32 channels) {
  if (channels == 1) return {Record::kMono};
  return channels == 2 ? ChannelLayout{Record::kStereo} : Discrete(channels);
}

ChannelLayout ChannelLayout::Discrete(u32 channels) {
  return {Record::kDiscrete | (channels & kChannelsOfTag)};
}

std::optional<ChannelLayout> ChannelLayout::Read(std::span<const u8> bytes, std::endian order) {
  const std::optional<std::size_t> size = UsedSize(bytes, order);
  if (!size) return std::nullopt;
  std::vector<u8> native(bytes.begin(), bytes.begin() + static_cast<std::ptrdiff_t>(*size));
  // SwapLayout has to read the count before it turns it, so it is told the order that the bytes
  // have now.
  if (order != std::endian::native) SwapLayout(native, order);
  // A layout without descriptions may end after its header, but a Record includes room for one.
  // The zeros added here let the bytes be viewed as a whole Record.
  native.resize(std::max(*size, sizeof(Record)));
  return At(*reinterpret_cast<const Record*>(native.data()));
}

ChannelLayout ChannelLayout::At(const Record& record) {
  const ChannelDescription* const first = record.descriptions;
  return {record.tag, record.bitmap, {first, first + record.descriptionCount}};
}

std::vector<u8> ChannelLayout::Bytes(std::endian order) const {
  const std::size_t room = std::max<std::size_t>(descriptions.size(), 1);
  std::vector<u8> bytes(kHeaderBytes + room * sizeof(ChannelDescription));
  auto& record = *new (bytes.data()) Record{tag, bitmap, static_cast<u32>(descriptions.size()), {}};
  std::ranges::copy(descriptions, +record.descriptions);
  // The bytes are still in native order here, so the count is read in that order and not in the
  // one asked for.
  if (order != std::endian::native) SwapLayout(bytes, std::endian::native);
  return bytes;
}

u32 ChannelLayout::Channels() const {
  if (tag == Record::kByDescriptions) return static_cast<u32>(descriptions.size());
  return tag == Record::kByBitmap ? std::popcount(bitmap) : tag & kChannelsOfTag;
}

bool ChannelLayout::IsDiscrete() const { return (tag & ~kChannelsOfTag) == Record::kDiscrete; }

std::vector<u32> ChannelLayout::Labels() const {
  if (tag == Record::kMono) return {kCentre};
  std::vector<u32> labels;
  if (tag == Record::kByDescriptions) {
    for (const ChannelDescription& channel : descriptions) labels.push_back(channel.label);
  } else if (tag == Record::kByBitmap) {
    // Each step clears the lowest set bit, so the labels rise: 0x30 has bits 4 and 5, which give
    // kLeft + 4 and kLeft + 5, or 5 and 6.
    for (u32 bits = bitmap; bits != 0; bits &= bits - 1)
      labels.push_back(kLeft + std::countr_zero(bits));
  } else {
    // A tag that is not discrete names at most its first three channels. For 108 << 16 | 4 the
    // labels are 1, 2 and 3, and the fourth channel becomes kDiscrete | 3.
    for (u32 k = 0; k < Channels(); ++k)
      labels.push_back(!IsDiscrete() && kLeft + k <= kCentre ? kLeft + k : kDiscrete | k);
  }
  return labels;
}

ChannelLayout ChannelLayout::Expanded() const {
  ChannelLayout expanded;
  for (const u32 label : Labels()) expanded.descriptions.push_back({label, 0, {}});
  return expanded;
}

std::optional<u32> ChannelLayout::Tag() const {
  if (tag != Record::kByDescriptions && tag != Record::kByBitmap) return tag;
  // A tag replaces the layout only if it gives the same labels in the same order, so bitmap 3
  // becomes kStereo. Layouts without channels are left out, since their empty list would match
  // Discrete(0).
  for (const ChannelLayout& known : {Usual(Channels()), Discrete(Channels())})
    if (Channels() > 0 && known.Labels() == Labels()) return known.tag;
  return std::nullopt;
}

std::string ChannelLayout::Name() const {
  const std::optional<u32> known = Tag();
  const std::string count = std::to_string(Channels());
  if (!known) return count + " Channels (Custom)";
  if (known == Record::kMono) return "Mono";
  if (known == Record::kStereo) return "Stereo (L R)";
  if (!ChannelLayout{*known}.IsDiscrete())
    return count + " Channels (Layout " + std::to_string(*known >> 16) + ")";
  return Channels() == 0 ? "Discrete Channels" : "Discrete Channels (" + count + ")";
}

bool ChannelLayout::operator==(const ChannelLayout& other) const {
  const bool tagSaysAll = tag != Record::kByDescriptions && tag != Record::kByBitmap;
  // Beside a tag that says all, bitmap and descriptions are ignored, so stereo with bitmap 9
  // equals stereo with bitmap 0.
  return tagSaysAll ? tag == other.tag : Bytes() == other.Bytes();
}

// All its members have four bytes.
Status SwapLayout(std::span<u8> bytes, std::endian from) {
  const std::optional<std::size_t> size = UsedSize(bytes, from);
  if (!size) return kBadParameter;
  for (std::size_t at = 0; at < *size; at += 4) std::ranges::reverse(bytes.subspan(at, 4));
  return kSuccess;
}
