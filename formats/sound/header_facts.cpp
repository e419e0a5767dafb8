/*
 * Fills a FileSound from either of the two ways in which a sound is described. For linear PCM,
 * TakeLinear works out the sizes from the bits. Compressed CodecParameters go to AskForPackets,
 * which tries the decoder and then the host's general information; a StreamSound is first made
 * into a version 2 description, from which fields and extensions are read. NameCoding comes last
 * for codings other than plain integers, since only their header carries a name.
 */
#include "formats/sound/header_facts.h"

#include "export/sound/decoder_packets.h"
#include "formats/sound/descriptions.h"
#include "host/components.h"
#include "host/handle_bytes.h"
#include "host/length_prefixed.h"
#include "support/byte_reader.h"

namespace soundfile {
namespace {

std::optional<std::vector<u8>> CopyOf(const OwnedHandle& handle, std::size_t from = 0) {
  const std::span<const u8> bytes = HandleBytes(handle.Get());
  // No handle, or one shorter than the part to skip, gives no value, and the header then omits the
  // chunk. An empty handle still gives an empty vector and so a chunk without content.
  if (!handle || bytes.size() < from) return std::nullopt;
  return std::vector(bytes.begin() + static_cast<std::ptrdiff_t>(from), bytes.end());
}

// A layout may be larger than its descriptions need, and readers lose their place in such a one.
void TrimLayout(std::vector<u8>& layout) {
  ByteReader reader(layout);
  reader.Skip(offsetof(ChannelLayoutRecord, descriptionCount));
  const u64 descriptions = reader.Big<u32>();
  // Reckoned in 64 bits, as the count comes from the data and its product could overflow 32. A
  // layout shorter than its count asks for is left as it is.
  const u64 needed =
      offsetof(ChannelLayoutRecord, descriptions) + descriptions * sizeof(ChannelDescription);
  if (needed < layout.size()) layout.resize(static_cast<std::size_t>(needed));
}

Status NameCoding(FileSound& facts) {
  if (facts.coding == 'KOV3' || facts.coding == 'KOV6') {
    facts.codingName = facts.coding == 'KOV3' ? "KOVA 3-to-1" : "KOVA 6-to-1";
    return kSuccess;
  }
  // The first component found decides, with 'sdec' before 'scom'. If there is none, or its name is
  // empty, codingName keeps its default.
  for (const FourCC type : {'sdec', 'scom'}) {
    ComponentSpec spec{type, facts.coding, 0, 0, 0};
    const Component codec = HostComponentNextMatch(0, &spec);
    if (!codec) continue;
    const OwnedHandle name = NewHandle({});
    if (const Status status = HostComponentGetDescription(codec, &spec, name.Get())) return status;
    if (const auto text = HandleBytes(name.Get()); !text.empty())
      facts.codingName = TextInField(text);
    break;
  }
  return kSuccess;
}

// The decoder knows best what its settings mean; a format that nobody knows stays without a size.
Status AskForPackets(const CodecParameters& sound, FileSound& facts) {
  std::optional<PacketFormatInfo> packets;
  if (facts.codecSettings)
    if (const Status status =
            exporting::AskDecoderForPackets(sound.format, *facts.codecSettings, false, packets))
      return status;
  // The decoder's figure is for one channel, while packetBytes is for all of them.
  if (packets) facts.packetBytes = packets->bytesPerPacket * facts.channels;
  // Reached without settings, without an answer from the decoder, or when it gave a size of 0.
  if (facts.packetBytes == 0) {
    packets.emplace().recordSize = sizeof(PacketFormatInfo);
    // A failure other than lack of memory is no error: packetBytes stays 0, and the header then
    // counts packets instead of dividing the bytes.
    if (const Status status =
            HostSoundCompressionInfo(-1, sound.format, sound.channels, sound.sampleSize, &*packets))
      return status == kOutOfMemory ? status : kSuccess;
    // Not multiplied by the channels, unlike the decoder's figure above.
    facts.packetBytes = packets->bytesPerFrame;
  }
  facts.sampleBits = 8u * packets->bytesPerSample;
  return NameCoding(facts);
}

Status TakeLinear(FourCC coding, u32 bits, FileSound& facts) {
  facts.coding = coding;
  facts.sampleBits = bits;
  // One frame: 24 bits in 2 channels are 24 / 8 * 2 = 6 bytes.
  facts.packetBytes = bits / 8 * facts.channels;
  return coding == FileSound::kIntegers ? kSuccess : NameCoding(facts);
}

}  // namespace

Status GatherHeaderFacts(const CodecParameters& sound, FileSound& facts) {
  // The rate is fixed point with 16 bits of fraction, so 0xAC440000 gives 44100.
  facts = {sound.format, sound.sampleRate / 65536.0, static_cast<u32>(sound.channels),
           static_cast<u16>(sound.sampleSize)};
  // Copied before the switch because AskForPackets hands them to the decoder.
  facts.codecSettings = CopyOf(sound.settings);
  switch (sound.format) {
    case 'NONE':
    case 'raw ':
    case 'sowt':
    case 'twos':
      return TakeLinear(FileSound::kIntegers, facts.sampleBits, facts);
    // From here on the code itself fixes the size, and the stated sampleSize is overruled.
    case 'in24':
      return TakeLinear(FileSound::kIntegers, 24, facts);
    case 'in32':
      return TakeLinear(FileSound::kIntegers, 32, facts);
    case 'fl32':
      return TakeLinear('fl32', 32, facts);
    case 'fl64':
      return TakeLinear('fl64', 64, facts);
    default:
      return AskForPackets(sound, facts);
  }
}

Status GatherHeaderFacts(const exporting::StreamSound& sound, FileSound& facts) {
  constexpr std::size_t kZerosBeforeLayout = 4;
  OwnedHandle description, layout, settings;
  if (const Status status = DescribeInVersion2(sound, description)) return status;
  const SoundFormatDesc2 stated = *static_cast<SoundFormatDesc2*>(*description.Get());
  if (stated.bytesPerPacket == 0) return kBadParameter;
  if (const Status status = HostSoundDescriptionExtension(description.Get(), layout.Out(), 'chan'))
    return status;

  // Compressed sound may state 0 bits, as MakeMuLaw does; the header then says 16.
  const u32 bits = stated.bitsPerChannel ? stated.bitsPerChannel : 16;
  facts = {stated.base.format, stated.sampleRate, stated.channels, bits, stated.bytesPerPacket};
  // The extension has four bytes ahead of the layout. They must go before TrimLayout, which looks
  // for the count at an offset from the layout's own start.
  facts.channelLayout = CopyOf(layout, kZerosBeforeLayout);
  if (facts.channelLayout) TrimLayout(*facts.channelLayout);
  if (facts.coding == 'lpcm') {
    const bool isFloat = stated.formatFlags & StreamFormatRecord::kFloat;
    return TakeLinear(!isFloat ? FileSound::kIntegers : bits == 64 ? 'fl64' : 'fl32', bits, facts);
  }
  // Linear PCM has returned by now, so only compressed sound gets a settings chunk from here.
  if (const Status status =
          HostSoundDescriptionExtension(description.Get(), settings.Out(), 'wave'))
    return status;
  facts.codecSettings = CopyOf(settings);
  return NameCoding(facts);
}

}  // namespace soundfile
