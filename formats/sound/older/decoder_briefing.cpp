/*
 * Gathers from a track's sound description what its decoder may want to know, and hands it to the
 * mixer. The constructor copies the fields and extensions, and takes packet sizes and atoms from
 * descriptions of version 1 alone. GiveTo then sends whatever was found. The configuration points
 * into the object's own copy of the extensions, which therefore must not change or move.
 */
#include "formats/sound/older/decoder_briefing.h"

#include "codecs/audio/wide_pcm.h"
#include "host/components.h"
#include "host/locked_handle.h"
#include "host/sound_component_calls.h"
#include "settings/sound_compressors.h"
#include "support/atoms.h"

namespace soundfile::older {

bool NeedsWholeSamples(FourCC format) {
  constexpr u32 kNeedsWholeSamples = 0x20000000;
  const ComponentSpec decoders{'sdec', format, 0, 0, 0};
  // A format of 0 would match any decoder in the search, so it is not looked up.
  const Component decoder = format != 0 ? HostComponentNextMatch(0, &decoders) : 0;
  return decoder != 0 && (settings::FlagsOfSoundCodec(decoder) & kNeedsWholeSamples);
}

DecoderBriefing::DecoderBriefing(Handle description) {
  const std::span<const u8> bytes = HandleBytes(description);
  SoundFormatDesc1 fields;
  // Too short a description leaves everything empty, and GiveTo then has nothing of its own to
  // tell.
  if (bytes.size() < sizeof fields) return;
  std::memcpy(&fields, bytes.data(), sizeof fields);
  const SoundFormatDesc base = fields.base;
  if (base.size < sizeof fields) return;
  // The smaller size counts: if the description claims 200 bytes and the handle has 120, the
  // extensions end at 120.
  const std::span<const u8> extensions =
      bytes.first(std::min<std::size_t>(base.size, bytes.size())).subspan(sizeof fields);
  extensions_.assign(extensions.begin(), extensions.end());

  ExtendedSoundBufferRecord& record = configuration_.emplace();
  record.base.flags = SoundBufferRecord::kExtended;
  record.base.format = base.format;
  record.base.channels = base.channels;
  record.base.sampleSize = base.sampleSize != 0 ? base.sampleSize : 16;
  record.base.sampleRate = base.sampleRate;
  record.recordSize = sizeof record;
  record.extendedFlags = ExtendedSoundBufferRecord::kHasExtensions;
  record.extensions = extensions_.data();
  record.extensionsSize = static_cast<u32>(extensions_.size());
  if (base.version != 1) return;
  ReadPackets(fields);
  ReadExtensions();
}

// The record has 16 bits for each, which is too little for a DV frame.
void DecoderBriefing::ReadPackets(const SoundFormatDesc1& fields) {
  const u32 frames = fields.samplesPerPacket;
  if (frames == 0 || frames > UINT16_MAX) return;
  // Kept even when the byte counts below are too large for the record, so that PacketFrames still
  // answers.
  packetFrames_ = frames;
  // The combined bits exceed 16 bits exactly when one of the three values does.
  if ((fields.bytesPerPacket | fields.bytesPerFrame | fields.bytesPerSample) > UINT16_MAX) return;
  packets_ = {sizeof(PacketFormatInfo),
              fields.base.format,
              -1,
              static_cast<u16>(frames),
              static_cast<u16>(fields.bytesPerPacket),
              static_cast<u16>(fields.bytesPerFrame),
              static_cast<u16>(fields.bytesPerSample),
              0};
}

void DecoderBriefing::ReadExtensions() {
  AtomWalker walker(extensions_);
  while (const std::optional<AtomView> atom = walker.Next()) {
    // A later atom of the same type replaces an earlier one. The copy is locked because the mixer
    // is given its address.
    if (atom->type == 'wave' && !atom->data.empty()) settings_ = NewLockedHandle(atom->data);
    if (atom->type == 'flap' && atom->data.size() >= sizeof(audio::FloatScaleRecord))
      floatScale_ = NewLockedHandle(atom->data);
  }
}

// A decoder need not know any of this. But one that refuses its settings would make noise.
Status DecoderBriefing::GiveTo(Instance mixer, u32 sourceId, const DecoderBriefing* former) const {
  static constexpr u8 kNoSettings[] = {0, 0, 0, 8, 0, 0, 0, 0};  // a chain's end
  const auto tell = [&](FourCC type, const void* value) {
    const auto status =
        static_cast<Status>(CallSoundComponentSetInfo(mixer, sourceId, type, value));
    return status == kSoundInfoUnknown ? kSuccess : status;
  };
  // The results of these two are dropped, as a decoder can do without them.
  if (packets_) tell('cmfa', &*packets_);
  if (configuration_) tell('dcfg', &*configuration_);
  // A decoder would go on with the former source's settings if this one has none, so it is sent an
  // empty chain instead.
  const bool endsFormer = former && former->settings_;
  if (settings_ || endsFormer)
    if (const Status status = tell('wave', settings_ ? *settings_.Get() : kNoSettings))
      return status;
  return floatScale_ ? tell('flap', *floatScale_.Get()) : kSuccess;
}

}  // namespace soundfile::older
