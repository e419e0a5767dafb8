/*
 * Converts the sound of a data source with the host's older converter and writes the result to a
 * track. Describe settles the description, codec settings and packet sizes; OpenConversion builds
 * the converter from them; each Convert pulls one buffer through it and writes that. The converter
 * gets its input by calling back into Fill, which records in inputEnded_ that the source has run
 * out. Convert then takes the closing steps, one call at a time, until it returns kEndOfData.
 */
#include <algorithm>

#include "export/sound/decoder_packets.h"
#include "export/sound/sound_converter.h"
#include "export/sound/sound_sizes.h"
#include "export/sound/sound_writer.h"
#include "host/arithmetic.h"
#include "settings/sound_compressors.h"

namespace exporting {
namespace {

class SoundConverterWriter final : public SoundWriter {
 public:
  SoundConverterWriter(const DataSource& source, TrackDestination destination, SoundSettings sound)
      : SoundWriter(source, destination, std::move(sound)) {}

 private:
  Status Describe(SoundDescHandle source, i32& sampleRate) override {
    const DescribedSound& wanted = sound_.described;
    if (const Status status = DescribeOutput(wanted, SoundFormatOf(source), description_))
      return status;
    const SoundFormatDesc output = SoundFormatOf(description_.Get());
    // In a signed Fixed, 48000 << 16 is negative; the cast to u16 brings its whole part back to
    // 48000.
    sampleRate = static_cast<u16>(HostFixedRound(static_cast<Fixed>(output.sampleRate)));

    if (const Status status =
            HostSoundDescriptionExtension(description_.Get(), codecSettings_.Out(), 'wave'))
      return status;
    std::optional<PacketFormatInfo> packets;
    if (codecSettings_) {
      const HandleLock settings(codecSettings_.Get());
      if (const Status status =
              AskDecoderForPackets(output.format, settings.Bytes(), wanted.mayVary, packets))
        return status;
    }
    // Without a usable answer from the decoder, the sizes come from the format alone and the
    // description stays as it was made.
    if (!packets || packets->samplesPerPacket == 0)
      return GetSoundSizes(output.format, output.channels, output.sampleSize, sizes_);

    varies_ = packets->compressionId == kPacketsVary;
    // The decoder counts bytes for one channel: 34 a packet become 68 for stereo.
    sizes_ = {packets->samplesPerPacket,
              u32{packets->bytesPerPacket} * static_cast<u16>(output.channels)};
    // This pointer is good only while the handle's block stays in place, so no host call may come
    // between the assignments.
    auto& extended = *static_cast<SoundFormatDesc1*>(*description_.Get());
    extended.base.compressionId = varies_ ? kPacketsVary : 0;
    extended.samplesPerPacket = sizes_.packetFrames;
    extended.bytesPerPacket = packets->bytesPerPacket;
    extended.bytesPerFrame = sizes_.packetBytes;
    extended.bytesPerSample = packets->bytesPerSample;
    return varies_ && !wanted.mayVary ? kVariableRateRefused : kSuccess;
  }

  Status OpenConversion(SoundDescHandle source) override {
    input_ = {};
    input_.base = BufferRecordOf(source);
    input_.recordSize = sizeof input_;
    // Both flags start anew with the converter, or Convert would begin with its closing steps.
    inputEnded_ = toldOfEnd_ = false;

    SoundBufferRecord output = BufferRecordOf(description_.Get());
    output.flags = SoundBufferRecord::kDescribesOutput;
    // Only the converter's output record gets this rate, and only if one was chosen, 0 meaning
    // none; the description keeps its own.
    if (const u32 rate = sound_.described.encoderRate;
        rate != 0 && settings::CompressorChangesRate(output.format))
      output.sampleRate = rate;
    if (const Status status = HostSoundConversionOpen(&input_.base, &output, converter_.Out()))
      return status;
    // The settings go in between opening and beginning, and before MakeBuffer asks for sizes. The
    // status of this switch is ignored, so a converter that refuses it still runs.
    if (sound_.described.mayVary) SwitchOn('cvbr');
    if (const Status status = GiveCodecSettings(converter_.Get(), source, codecSettings_.Get()))
      return status;
    if (const Status status = MakeBuffer()) return status;
    return HostSoundConversionBegin(converter_.Get());
  }

  void SwitchOn(FourCC id) {
    // The setting is the pointer's own value, 1 for on, and not something it points to.
    HostSoundConversionSetSetting(converter_.Get(), id, reinterpret_cast<void*>(1));
  }

  // Room for what a second of 16-bit sound becomes, and for the largest packet.
  Status MakeBuffer() {
    constexpr u32 kUsualLargestPacket = 32000;
    // For 44100 Hz stereo this is (2 * 44100 + 2) * 2 = 176404 bytes.
    const u32 budget = BytesOfOneSecond(input_.base);
    u32 largestPacket = 0, inputFrames = 0, inputBytes = 0, outputBytes = 0;
    // A converter that does not answer leaves 0, and the usual size is taken instead.
    HostSoundConversionGetSetting(converter_.Get(), 'cmxp', &largestPacket);
    if (const Status status = HostSoundConversionBufferSizes(converter_.Get(), budget, &inputFrames,
                                                             &inputBytes, &outputBytes))
      return status;
    buffer_.resize(std::max(outputBytes, largestPacket ? largestPacket : kUsualLargestPacket));
    return kSuccess;
  }

  Status Convert(i64) override {
    u32 bytes = 0, packets = 0, flags = 0;
    if (const Status status =
            HostSoundConversionPull(converter_.Get(), Fill, this, buffer_.data(),
                                    static_cast<u32>(buffer_.size()), &bytes, &packets, &flags))
      return AsFailure(status);
    if (const Status status = WriteBuffer(bytes, packets)) return status;
    if (!inputEnded_) return kSuccess;
    // On the first call that finds the input ended, the converter is told so, once, and the next
    // call pulls again for what it still holds.
    if (!std::exchange(toldOfEnd_, true)) {
      SwitchOn('srcx');
      return kSuccess;
    }
    // Pulling goes on while the converter reports held sound, but an empty pull ends it, so that a
    // flag which stays set cannot keep the loop alive.
    if ((flags & kMoreSoundIsHeld) && bytes != 0) return kSuccess;

    // Takes packets before bytes, the reverse of the pull above. Both are u32, so the compiler
    // would not notice a swap.
    if (const Status status =
            HostSoundConversionFinish(converter_.Get(), buffer_.data(), &packets, &bytes))
      return AsFailure(status);
    converter_.Reset();
    const Status status = WriteBuffer(bytes, packets);
    return status ? status : kEndOfData;
  }

  Status WriteBuffer(u32 bytes, u32 packets) {
    const std::span<const u8> data = std::span(buffer_).first(bytes);
    // With a variable rate, packets are counted and each lasts packetFrames; otherwise frames are
    // counted and each lasts 1.
    return varies_ ? Write(data, packets, sizes_.packetFrames)
                   : Write(data, sizes_.FramesInBytes(bytes), 1);
  }

  // Runs inside HostSoundConversionPull, with the writer as refCon. The record it hands out is a
  // member because the converter reads it after the return.
  static Bool8 Fill(SoundBufferRecord** record, void* refCon) {
    auto& writer = *static_cast<SoundConverterWriter*>(refCon);
    const ExportDataRequest* const sample = writer.NextSample();
    writer.inputEnded_ = !sample;

    ExtendedSoundBufferRecord& input = writer.input_;
    input.base.flags |= SoundBufferRecord::kExtended;
    // Counts frames, whichever way the source divides them: 2 samples lasting 576 each are 1152.
    input.base.sampleCount = sample ? sample->sampleCount * sample->sampleDuration : 0;
    input.base.buffer = sample ? static_cast<u8*>(sample->data) : nullptr;
    input.extendedFlags = ExtendedSoundBufferRecord::kHasBufferSize;
    input.bufferSize = sample ? sample->dataSize : 0;
    *record = &input.base;
    return sample != nullptr;
  }

  OwnedHandle codecSettings_;
  SoundSizes sizes_;
  bool varies_ = false;
  ExtendedSoundBufferRecord input_{};
  bool inputEnded_ = false, toldOfEnd_ = false;
  std::vector<u8> buffer_;
  // Declared last and so destroyed first, while the input record and the buffer still exist.
  OwnedSoundConverter converter_;
};

}  // namespace

OwnedTrackWriter NewSoundConverterWriter(const DataSource& source, TrackDestination destination,
                                         SoundSettings sound) {
  return std::make_unique<SoundConverterWriter>(source, destination, std::move(sound));
}

}  // namespace exporting
