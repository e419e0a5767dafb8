/*
 * Turns the header of a sound resource into a sound description, the place of its data and a count
 * of frames. ReadHeader takes the bytes apart, and GetLayout finds format and frame size by fixed
 * rules or, for other compressions, from the host. The caller's record is written only after both
 * have succeeded, so a refusal leaves it unchanged.
 */
#include "export/sound/sound_resource_parser.h"

#include "codecs/audio/sound_resource.h"
#include "host/handle_bytes.h"
#include "host/runtime_services.h"

namespace exporting {
namespace {

using namespace sound_resource;

struct FrameLayout {
  FourCC format;
  // Wide enough for 0x80000001 channels of 2 bytes, which would wrap to 2 in 32 bits.
  u64 bytes;
  u32 samples;
};

Status AskHostForLayout(const Header& header, FrameLayout& layout) {
  u32 abilities = 0;
  // The host is asked only if it reports that it can look up such headers; otherwise the format
  // counts as unknown.
  if (HostCapabilityQuery('snd ', &abilities) != kSuccess ||
      !(abilities & kLooksUpCompressedSoundHeaders))
    return kSoundFormatUnknown;
  PacketFormatInfo info{};
  info.recordSize = sizeof info;
  const Status status = HostSoundCompressionInfo(header.compressionId, *header.format,
                                                 static_cast<i16>(header.channels),
                                                 static_cast<i16>(header.sampleSize), &info);
  layout = {info.format, info.bytesPerFrame, info.samplesPerPacket};
  return status;
}

Status GetLayout(const Header& header, std::endian order, FrameLayout& layout) {
  constexpr u32 kKovaSamples = 6;
  const u64 channels = header.channels;
  const FourCC pcm = header.sampleSize <= 8 ? 'raw ' : order == std::endian::big ? 'twos' : 'sowt';
  // Little-endian samples are not taken for granted under a header that names a format.
  const bool isPlain = header.compressionId == kNotCompressed && !(header.format && pcm == 'sowt');
  if (isPlain)
    layout = {pcm, header.sampleSize / 8 * channels, 1};
  else if (header.compressionId == kKova3)
    layout = {'KOV3', 2 * channels, kKovaSamples};
  else if (header.compressionId == kKova6)
    layout = {'KOV6', channels, kKovaSamples};
  else
    return AskHostForLayout(header, layout);
  return kSuccess;
}

}  // namespace

Status ParseSoundResourceHeader(Handle resource, std::endian order, ResourceSound& sound) {
  const std::optional<Header> header = ReadHeader(HandleBytes(resource));
  if (!header) return kBadParameter;
  FrameLayout layout;
  if (const Status status = GetLayout(*header, order, layout)) return status;
  // Keeps the division below from dividing by zero and the cast to u32 from cutting off bits.
  if (layout.bytes == 0 || layout.bytes > UINT32_MAX || layout.samples == 0) return kBadParameter;

  sound.description = {};
  sound.description.size = sizeof sound.description;
  sound.description.format = layout.format;
  sound.description.channels = static_cast<i16>(header->channels);
  sound.description.sampleSize = static_cast<i16>(header->sampleSize);
  sound.description.sampleRate = header->rate;
  sound.dataOffset = header->dataOffset;
  sound.bytesPerFrame = static_cast<u32>(layout.bytes);
  sound.samplesPerFrame = layout.samples;
  // The header may promise more than is there: with 4 bytes a frame, 11 bytes of data give 2
  // frames.
  sound.frames =
      std::min(header->frames, (HostHandleSize(resource) - sound.dataOffset) / sound.bytesPerFrame);
  return kSuccess;
}

}  // namespace exporting
