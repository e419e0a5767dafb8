/*
 * Writes a track's sound by sending it through an AudioChain. Describe settles the output's format
 * and sample rate, OpenConversion builds the chain from the source's description, and Convert
 * pulls packets and writes them until the chain runs dry. They share output_: the chain may
 * correct its format while opening, and Convert counts in its frames per packet.
 */
#include "export/sound/audio_chain.h"
#include "export/sound/packet_references.h"
#include "export/sound/sound_writer.h"
#include "export/sound/stream_formats.h"
#include "host/owned_keelwork.h"
#include "support/numbers.h"

namespace exporting {
namespace {

class AudioConverterWriter final : public SoundWriter {
 public:
  AudioConverterWriter(const DataSource& source, TrackDestination destination, SoundSettings sound)
      : SoundWriter(source, destination, std::move(sound)),
        output_(sound_.stream.value_or(StreamSound{})) {}

 private:
  Status Describe(SoundDescHandle source, i32& sampleRate) override {
    if (const Status status =
            sound_.stream
                ? DescribeStream(output_, description_)
                : DescribeAsStream(sound_.described, SoundFormatOf(source), output_, description_))
      return status;
    const StreamFormatRecord& format = output_.format;
    // The comparison is negated so that a rate that is not a number is refused too; the upper
    // bound keeps the cast to i32 in range.
    if (format.framesPerPacket == 0 || !(format.sampleRate >= 1 && format.sampleRate < 0x1p31))
      return kBadSampleDescription;
    sampleRate = static_cast<i32>(format.sampleRate);
    return kSuccess;
  }

  Status OpenConversion(SoundDescHandle description) override {
    StreamSound source;
    if (const Status status = ReadDescription(description, source)) return status;
    KWObject answer = nullptr;
    // Only a lack of memory stops here. After another refusal the settings stay null, and the
    // chain turns to the output's cookie.
    const Status asked = sound_.stream ? source_.Ask('cdst', &answer, source_.trackId) : kSuccess;
    if (asked == kOutOfMemory) return asked;
    const OwnedKW<KWObject> codecSettings(asked == kSuccess ? answer : nullptr);

    chain_.emplace([this] { return NextData(); });
    return chain_->Open(source, codecSettings.get(), output_);
  }

  Status Convert(i64 frames) override {
    const u32 packetFrames = output_.format.framesPerPacket;
    AudioChain::Packets packets;
    // Rounds up to whole packets: at 1024 frames each, 1000 frames ask for 1 packet and 2049 for
    // 3.
    if (const Status status =
            chain_->Pull(Saturate<u32>((frames + packetFrames - 1) / packetFrames), packets))
      return status;
    // The end frees the converters, so another Convert needs a new OpenConversion first.
    if (packets.count == 0) {
      chain_.reset();
      return kEndOfData;
    }
    if (!packets.descriptions.empty()) {
      std::vector<SampleReference> references = ReferencesTo(packets.descriptions, packetFrames);
      return Write(packets.bytes, references);
    }
    // For 10 packets of 1024 frames, this passes 10 and 1024, the case below 10240 and 1.
    if (CountsPackets(SoundFormatOf(description_.Get())))
      return Write(packets.bytes, packets.count, packetFrames);
    return Write(packets.bytes, u64{packets.count} * packetFrames, 1);
  }

  StreamSound output_;
  std::optional<AudioChain> chain_;
};

}  // namespace

OwnedTrackWriter NewAudioConverterWriter(const DataSource& source, TrackDestination destination,
                                         SoundSettings sound) {
  return std::make_unique<AudioConverterWriter>(source, destination, std::move(sound));
}

}  // namespace exporting
