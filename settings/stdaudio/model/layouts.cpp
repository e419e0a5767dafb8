/*
 * Builds and reads channel layouts as bytes, and works out which layout tags to offer and which to
 * take. ListLayouts cuts a codec's tags down by what is allowed and then by the input's channels;
 * NearestTag picks from a list of tags. The low 16 bits of a tag count its channels. The custom
 * tag and the bare discrete tag count none, so they need cases of their own.
 */
#include "settings/stdaudio/model/layouts.h"

#include "settings/stdaudio/model/layout_tags.h"

namespace stdaudio {
namespace {

using Record = ChannelLayoutRecord;

// Where the header ends and the first description is appended.
constexpr std::size_t kHeaderBytes = offsetof(Record, descriptions);

// The first discrete tag in the list decides alone. If it asks for six channels and the codec
// takes one or two, nothing is offered, even if another discrete tag follows.
std::optional<u32> OfferedDiscreteTag(const CodecLayouts& codec, std::span<const u32> allowed) {
  if (allowed.empty()) return kAnyDiscrete;
  const auto first = std::ranges::find_if(allowed, IsDiscreteTag);
  if (first == allowed.end()) return std::nullopt;
  return *first == kAnyDiscrete || codec.Takes(ChannelsOfTag(*first)) ? std::optional(*first)
                                                                      : std::nullopt;
}

}  // namespace

Bytes LayoutOfTag(u32 tag) { return CopyOf(BytesOfValue(Record{tag, 0, 0, {}})); }

Bytes LayoutOfChannels(std::span<const ChannelDescription> channels) {
  const Record header{Record::kByDescriptions, 0, static_cast<u32>(channels.size()), {}};
  Bytes layout = CopyOf(BytesOfValue(header).first(kHeaderBytes));
  for (const ChannelDescription& channel : channels)
    std::ranges::copy(BytesOfValue(channel), std::back_inserter(layout));
  return layout;
}

Bytes MonoOrStereoLayout(u32 channels) {
  if (channels != 1 && channels != 2) return {};
  return LayoutOfTag(channels == 1 ? Record::kMono : Record::kStereo);
}

std::optional<std::vector<ChannelDescription>> DescriptionsIn(ByteView layout) {
  ByteReader reader(layout);
  reader.Skip(offsetof(Record, descriptionCount));
  const u32 count = reader.Little<u32>();
  // Dividing what remains, instead of multiplying the count, keeps a huge count from overflowing.
  if (!reader.Ok() || count > reader.Remaining() / sizeof(ChannelDescription)) return std::nullopt;
  return ListOf<ChannelDescription>(reader.Take(count * sizeof(ChannelDescription)));
}

CodecLayouts CodecLayouts::OfCounts(std::vector<u32> counts) {
  CodecLayouts codec{{}, false, std::move(counts)};
  codec.tags.reserve(std::size(kLayoutTags));
  // The counts have moved into codec, so the test goes through it. Without counts all known tags
  // are kept.
  for (const u32 tag : kLayoutTags)
    if (codec.Takes(ChannelsOfTag(tag))) codec.tags.push_back(tag);
  return codec;
}

void ListLayouts(const CodecLayouts& codec, const std::optional<LayoutFacts>& custom,
                 u32 inputChannels, Choices<u32>& layouts) {
  const auto isAllowed = [&](u32 tag) {
    return layouts.allowed.empty() || Holds(layouts.allowed, tag);
  };
  // A reference to the available list: the edits below change it in place and leave the codec's
  // own list alone.
  std::vector<u32>& tags = layouts.available = codec.tags;
  std::erase_if(tags, [&](u32 tag) { return !isAllowed(tag); });
  if (!codec.areEncodersOwn) {
    if (const auto discrete = OfferedDiscreteTag(codec, layouts.allowed))
      tags.insert(tags.begin(), *discrete);
    // Inserted after the discrete tag and so ahead of it. A custom layout that equals a listed
    // tag, such as plain stereo, would appear twice and is left out.
    if (custom && isAllowed(kCustomTag) && codec.Takes(custom->channels) &&
        !(custom->tag && Holds(tags, *custom->tag)))
      tags.insert(tags.begin(), kCustomTag);
  }

  const u32 most = std::max(inputChannels, 2u);  // mono may fill both sides of stereo
  layouts.applicable = tags;
  std::erase_if(layouts.applicable, [&](u32 tag) {
    // Tag 0 would count no channels and pass for any input, so the custom layout is measured by
    // its facts.
    const u32 channels = tag == kCustomTag && custom ? custom->channels : ChannelsOfTag(tag);
    return !IsDiscreteTag(tag) && channels > most;
  });
}

std::optional<u32> NearestTag(std::span<const u32> tags, u32 channels, bool mayKeepDiscrete) {
  // Larger minus smaller, because an unsigned difference would wrap.
  const auto distance = [channels](u32 tag) {
    return std::max(ChannelsOfTag(tag), channels) - std::min(ChannelsOfTag(tag), channels);
  };
  std::optional<u32> best;
  for (const u32 tag : tags) {
    if (ChannelsOfTag(tag) == 0) continue;
    if (distance(tag) == 0) return tag;
    // On a tie the earlier tag stays, unless it is discrete: for three channels, four named ones
    // replace two discrete ones.
    if (!best || distance(tag) < distance(*best) ||
        (distance(tag) == distance(*best) && IsDiscreteTag(*best)))
      best = tag;
  }
  if (Holds(tags, kAnyDiscrete) && (mayKeepDiscrete || !best)) return kAnyDiscrete | channels;
  // The custom layout is the last resort, since its number of channels is not known here.
  return !best && Holds(tags, kCustomTag) ? kCustomTag : best;
}

}  // namespace stdaudio
