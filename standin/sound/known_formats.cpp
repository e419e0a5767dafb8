/*
 * Fills in the packet fields of stream formats and looks up compressed formats by id.
 * CompleteFormat tries linear PCM first, then the table of known formats, then an encoder and last
 * a decoder. SetPackets writes the fields for the table and the codecs alike.
 */
#include "standin/sound/known_formats.h"

#include "standin/sound/chain/decoding_stage.h"
#include "standin/sound/chain/encoding_stage.h"
#include "support/code_text.h"

namespace {

template <class Stage>
Status CompleteBy(StreamFormatRecord& format, std::span<const u8> settings) {
  Stage stage;
  if (const Status status = stage.Open(format)) return status;
  // Settings that it refuses leave it with its own.
  if (!settings.empty() && stage.SetSettings(settings) == kOutOfMemory) return kOutOfMemory;
  SetPackets(format, stage.Packet());
  return kSuccess;
}

}  // namespace

const KnownFormat* FindKnownFormat(FourCC id) {
  const auto found = std::ranges::find(kKnownFormats, id, &KnownFormat::id);
  return found == std::end(kKnownFormats) ? nullptr : found;
}

std::string NameOfFormat(FourCC id) {
  if (const KnownFormat* known = FindKnownFormat(id)) return known->name;
  return id == 'lpcm' ? "Linear PCM" : CodeText(id);
}

void SetPackets(StreamFormatRecord& format, PacketSize packet) {
  format.framesPerPacket = packet.frames;
  format.bytesPerPacket = packet.bytes;
  // A frame has a size of its own where a packet is one frame: stereo 'ulaw' gets 2 bytes, 'ima4'
  // gets 0.
  format.bytesPerFrame = packet.frames == 1 ? packet.bytes : 0;
  format.bitsPerChannel = 0;
  if (format.format != 'alac') format.formatFlags = 0;  // whose flags tell the depth of its source
}

bool CompleteKnownFormat(StreamFormatRecord& format) {
  const KnownFormat* const known = FindKnownFormat(format.format);
  if (!known || known->PacketsFollowSettings()) return false;
  // Table sizes are for one channel, so stereo 'ima4' gets 64 frames in 2 * 34 = 68 bytes.
  SetPackets(format, {known->packet.frames, known->packet.bytes * format.channelsPerFrame});
  return true;
}

Status CompleteFormat(StreamFormatRecord& format, std::span<const u8> settings) {
  FillOutPcm(format);
  if (IsPcm(format) || CompleteKnownFormat(format)) return kSuccess;
  // An encoder is told the rate as well, and so knows best.
  Status status = CompleteBy<EncodingStage>(format, settings);
  if (status == kNoComponent) status = CompleteBy<DecodingStage>(format, settings);
  return status == kNoComponent ? kSuccess : status;
}

u32 BitRateOf(const StreamFormatRecord& format) {
  if (format.framesPerPacket == 0 || !IsUsableRate(format.sampleRate)) return 0;
  const f64 bytes = f64(format.bytesPerPacket) * BufferCountOf(format);
  // Mono 'ima4' at 44100 Hz in one buffer gives 8 * 34 * 44100 / 64 = 187425. The clamp comes
  // before the cast, which is undefined for a value too large for u32.
  return static_cast<u32>(
      std::min<f64>(8 * bytes * format.sampleRate / format.framesPerPacket, UINT32_MAX));
}
