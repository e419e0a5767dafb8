/*
 * Reads a sound description into a stream format with its layout and cookie, and builds such
 * descriptions from a stream or from settings. DescribeStream secures a cookie first, because
 * CompletePackets consults it to find the packet sizes, and only then has the host make the
 * description. DescribeAsStream goes the other way round: it makes a plain description, converts
 * it and reads the stream back from the result. The first failure is returned at once, so outputs
 * may then be partly filled.
 */
#include "export/sound/stream_formats.h"

#include <algorithm>

#include "export/sound/decoder_packets.h"
#include "export/sound/encoder_settings.h"
#include "export/sound/sound_writer.h"
#include "host/handle_bytes.h"

namespace exporting {
namespace {

// data() of an empty vector need not be null, so null is passed explicitly beside a size of zero.
const void* DataOrNull(const std::vector<u8>& bytes) {
  return bytes.empty() ? nullptr : bytes.data();
}
u32 SizeOf(const std::vector<u8>& bytes) { return static_cast<u32>(bytes.size()); }

Status ReadBytes(SoundDescHandle description, FourCC id, std::vector<u8>& bytes) {
  u32 size = 0;
  // Only lack of memory stops here. After another failure a size still at zero makes the property
  // count as absent, which gives empty bytes and success.
  if (HostSoundDescriptionPropertyInfo(description, 'sdes', id, nullptr, &size, nullptr) ==
      kOutOfMemory)
    return kOutOfMemory;
  bytes.assign(size, 0);
  if (size == 0) return kSuccess;
  return HostSoundDescriptionGetProperty(description, 'sdes', id, size, bytes.data(), nullptr);
}

// Takes the format from those that the cookie holds; false when the host cannot list them.
bool CompleteFromList(StreamSound& sound) {
  const FormatListSpecifier asked{sound.format, DataOrNull(sound.cookie), SizeOf(sound.cookie)};
  u32 size = 0;
  if (HostAudioFormatPropertySize('flst', sizeof asked, &asked, &size) != kSuccess) return false;
  std::vector<FormatListItem> items(size / sizeof(FormatListItem));
  // Rounded down to whole items, so the host is never offered more room than the vector has.
  size = static_cast<u32>(items.size() * sizeof(FormatListItem));
  if (HostAudioFormatReadProperty('flst', sizeof asked, &asked, &size, items.data()) != kSuccess)
    return false;
  // The cookie may hold several formats; the one wanted has both the same code and the same number
  // of channels.
  const auto match = std::ranges::find_if(items, [&](const FormatListItem& item) {
    return item.format.format == asked.format.format &&
           item.format.channelsPerFrame == asked.format.channelsPerFrame;
  });
  // Without a match the format stays as it was, yet the result is still true, so CompletePackets
  // does not go on to 'fmti'.
  if (match != items.end()) sound.format = match->format;
  return true;
}

Status CompleteFromDecoder(StreamSound& sound) {
  // The decoder is asked for 'aac ' under the code 'mp4a', but sound.format keeps its own code. A
  // cookie is wrapped for it only if there is one.
  const FourCC format = sound.format.format == 'aac ' ? 'mp4a' : sound.format.format;
  const bool wraps = format == 'mp4a' && !sound.cookie.empty();
  std::optional<PacketFormatInfo> packets;
  if (const Status status = AskDecoderForPackets(
          format, wraps ? Mpeg4AudioSettings(sound.cookie) : sound.cookie, true, packets))
    return status;
  const bool constant = packets && packets->compressionId != kPacketsVary;
  sound.format.framesPerPacket = packets ? packets->samplesPerPacket : 0;
  // The decoder's byte count is for one channel: 34 bytes and 2 channels make packets of 68. Zero
  // stands for packets that vary or that the decoder did not describe.
  sound.format.bytesPerPacket =
      constant ? sound.format.channelsPerFrame * packets->bytesPerPacket : 0;
  return kSuccess;
}

Status CompletePackets(StreamSound& sound) {
  if (sound.format.framesPerPacket != 0 && sound.format.bytesPerPacket != 0) return kSuccess;
  // The status of 'fmti' is not looked at, since framesPerPacket below shows whether it helped.
  // Only a zero there leads to the decoder; zero bytesPerPacket alone is accepted, as packets may
  // vary in size.
  if (u32 size = sizeof sound.format; !CompleteFromList(sound))
    HostAudioFormatReadProperty('fmti', SizeOf(sound.cookie), DataOrNull(sound.cookie), &size,
                                &sound.format);
  return sound.format.framesPerPacket == 0 ? CompleteFromDecoder(sound) : kSuccess;
}

// Packets of AMR vary, which the older descriptions must say themselves.
void MarkVaryingPackets(SoundDescHandle description) {
  SoundFormatDesc& sound = SoundFormatOf(description);
  if (sound.version < 2 && sound.format == 'samr') sound.compressionId = kPacketsVary;
}

// The host gets the address of the handle and the size of a handle, not the sound data. The type
// of the result sets the room it may fill: a format record for 'asbd', a handle for 'sdlo'.
template <class Result>
Status Convert(SoundDescHandle description, FourCC to, Result* result) {
  u32 size = sizeof *result;
  return HostSoundDescriptionConvert(&description, result, 'sdny', to, sizeof description, &size);
}

}  // namespace

Status ReadDescription(SoundDescHandle description, StreamSound& sound) {
  if (const Status status = Convert(description, 'asbd', &sound.format)) return status;
  if (const Status status = ReadBytes(description, 'clay', sound.layout)) return status;
  return ReadBytes(description, 'kuki', sound.cookie);
}

Status DescribeStream(StreamSound& output, OwnedHandle& description) {
  // A cookie that the caller brought is kept. Otherwise the encoder's settings for this format,
  // rate and channel count become the cookie, and output keeps them.
  if (output.cookie.empty()) {
    OwnedHandle settings;
    const StreamFormatRecord& format = output.format;
    if (const Status status = AskEncoderForSettings(format.format, format.sampleRate,
                                                    format.channelsPerFrame, settings))
      return status;
    const std::span<const u8> bytes = HandleBytes(settings.Get());
    output.cookie.assign(bytes.begin(), bytes.end());
  }
  if (const Status status = CompletePackets(output)) return status;
  if (const Status status = HostSoundDescriptionFromFormat(
          &output.format, DataOrNull(output.layout), SizeOf(output.layout),
          DataOrNull(output.cookie), SizeOf(output.cookie), 'mvlo', description.Out()))
    return status;
  MarkVaryingPackets(description.Get());
  return kSuccess;
}

Status DescribeAsStream(const DescribedSound& wanted, const SoundFormatDesc& source,
                        StreamSound& output, OwnedHandle& description) {
  OwnedHandle plain;
  if (const Status status = DescribeOutput(wanted, source, plain)) return status;
  if (const Status status = Convert(plain.Get(), 'sdlo', description.Out())) return status;
  // Marked before reading back, so that the stream is taken from the description in its final
  // state.
  MarkVaryingPackets(description.Get());
  return ReadDescription(description.Get(), output);
}

// From version 2 on the answer is true whatever compressionId says. Below that only kPacketsVary
// makes it true, which is why MarkVaryingPackets sets it there.
bool CountsPackets(const SoundFormatDesc& description) {
  return description.version >= 2 || description.compressionId == kPacketsVary;
}

}  // namespace exporting
