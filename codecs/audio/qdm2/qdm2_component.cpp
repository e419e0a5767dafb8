/*
 * Offers the encoder to the host as a sound component. A client chooses settings through SetInfo,
 * starts the source, and then gets one packet from each GetSourceData that has one due. Samples go
 * from the source's record through TakeSamples into the encoder, and packets leave through
 * packet_, which they all share. SetInfo changes only chosen_, so what is set during a run counts
 * from the next run on.
 */
#include <algorithm>
#include <memory>

#include "codecs/audio/qdm2/encoder.h"
#include "codecs/audio/qdm2/qdm2_dialog.h"
#include "codecs/audio/sound_component.h"
#include "host/runtime_services.h"
#include "support/exported.h"

// Declared ahead of its definition because Register hands its address to the host.
EXPORTED ComponentResult QDM2Encoder_ComponentDispatch(ComponentParamBlock* block, void* storage);

namespace audio::qdm2 {
namespace {

constexpr FourCC kFormat = 'QDM2';
constexpr u16 kSampleSize = 16;

// A run lasts from start to stop of the source. It keeps the settings with which it began.
class Compressor final : public SoundComponent {
 public:
  // The output record points into this object's own packet_, so it is valid only as long as the
  // object stays where it is.
  Compressor() {
    output.format = kFormat;
    output.sampleSize = kSampleSize;
    output.sampleCount = chosen_.FrameSamples();
    output.buffer = packet_.data();
  }

  Status BeginRun() {
    // A second start during a run keeps the encoder and the sound in it.
    if (run_) return kSuccess;
    if (const Status status = Check(chosen_)) return status;
    run_ = std::make_unique<Encoder>(chosen_);
    return kSuccess;
  }

  void Reset() override {
    // Sound that the encoder still holds is dropped. The next BeginRun builds a new encoder from
    // chosen_.
    run_.reset();
    output.sampleCount = 0;
  }

  // One packet a call. What the source answers beside a record is handed on with the packet.
  ComponentResult GetSourceData(SoundBufferRecord** record) override {
    if (!run_) return kBadParameter;
    ComponentResult answer = 0;
    // One packet may need several records from the source, and one record may serve several
    // packets; held keeps the current one between calls.
    while (run_->Wanted() > 0) {
      if (!HoldsSamples()) {
        held = nullptr;
        answer = CallSoundComponentGetSourceData(source, &held);
        // An answer without a record ends the call at once. With a record, the samples are still
        // used and the answer is returned at the end.
        if (answer != 0 && !held) return answer;
        if (!HoldsSamples()) break;
      }
      if (const Status status = TakeSamples()) return status;
    }
    // A missing record or one without a buffer means the end of the source; a record with a buffer
    // but no samples is only a pause. After the end, each call drains one more packet, padded by
    // the encoder if need be, until no sound is left. During a pause nothing is due, and the
    // record handed out has zero frames.
    const bool hasEnded = !held || !held->buffer;
    const bool isDue = run_->Wanted() == 0 || (hasEnded && run_->HoldsSound());
    if (isDue) run_->WriteNextPacket(std::span(packet_).first(InForce().PacketBytes()));
    HandOut(packet_.data(), isDue ? InForce().FrameSamples() : 0, record);
    return answer;
  }

  ComponentResult SetOutput(const SoundBufferRecord& requested,
                            SoundBufferRecord** actual) override {
    return requested.format == kFormat && requested.sampleSize == kSampleSize ? 0 : Refuse(actual);
  }

  bool IsEncoder() const override { return true; }

  ComponentResult GetInfo(FourCC type, void* value) override {
    switch (type) {
      case 'cmfa':
        return DescribePackets(*static_cast<PacketFormatInfo*>(value));
      case 'wave':
        return NewWaveSettings(WaveChain(InForce()), value);
      case 'optd':
        if (value) *static_cast<u16*>(value) = 1;  // there is an options dialog
        return 0;
      default:
        return kSoundInfoUnknown;
    }
  }

  // Settings that cannot work are answered with an error but kept: the next call may mend them,
  // and if none does, no run must begin with others than the client chose.
  ComponentResult SetInfo(FourCC type, const void* value) override {
    switch (type) {
      case 'cprt':
        // The rate is unsigned 16.16 fixed point: 44100 Hz arrives as 0xAC440000, which would be
        // negative if read as signed. The shift drops any fraction.
        if (value) chosen_.sampleRate = static_cast<i32>(*static_cast<const u32*>(value) >> 16);
        return value ? Check(chosen_) : 0;
      case 'cpct':
        if (value) chosen_.channels = *static_cast<const u16*>(value);
        return value ? Check(chosen_) : 0;
      case 'wave':
        if (const Status status = ReadSettings(WaveChainBytes(value), chosen_)) return status;
        return Check(chosen_);
      case 'cmfa':
        description_ = *static_cast<const PacketFormatInfo*>(value);
        return 0;
      case 'optd':
        AskForBitRate(self, chosen_.bitRate);
        return 0;
      default:
        return kSoundInfoUnknown;
    }
  }

 private:
  // During a run the answers must describe the packets that are really being made, even if chosen_
  // has changed since.
  const Settings& InForce() const { return run_ ? run_->GetSettings() : chosen_; }
  bool HoldsSamples() const { return held && held->buffer && held->sampleCount > 0; }

  Status TakeSamples() {
    const bool isPcm = held->format == 'sowt' || held->format == 'twos';
    if (!isPcm || held->sampleSize != kSampleSize || held->channels != InForce().channels) {
      // The record is let go, so that the next call asks the source for another instead of failing
      // on this one again.
      held = nullptr;
      return kBadSoundFormat;
    }
    DescribeOutput();
    const u32 frameBytes = held->channels * sizeof(i16);
    LimitHeldFrames(1, frameBytes);
    // With 1000 frames held and 300 wanted, 300 are taken. The encoder never gets more than it
    // asked for.
    const u32 frames = std::min<u32>(held->sampleCount, run_->Wanted());
    run_->Take(TakeHeldFrames(frames, frames * frameBytes),
               held->format == 'twos' ? std::endian::big : std::endian::little);
    return kSuccess;
  }

  Status DescribePackets(PacketFormatInfo& info) const {
    const Settings& settings = InForce();
    if (const Status status = Check(settings)) return status;
    // The caller's record size is lowered to the size known here if it is larger, and otherwise
    // kept.
    info.recordSize = std::min<u32>(info.recordSize, sizeof info);
    info.format = description_.format;
    info.compressionId = description_.compressionId;
    info.samplesPerPacket = static_cast<u16>(settings.FrameSamples());
    // A packet holds all channels together, so a stereo packet of 600 bytes is described as 300
    // bytes per packet, that is for one channel, and 600 per frame.
    info.bytesPerPacket = static_cast<u16>(settings.PacketBytes() / settings.channels);
    info.bytesPerFrame = static_cast<u16>(settings.PacketBytes());
    info.bytesPerSample = description_.bytesPerSample;
    return kSuccess;
  }

  Settings chosen_;
  // A client may replace it; the sizes of packets follow the settings all the same.
  PacketFormatInfo description_{sizeof(PacketFormatInfo), kFormat, -1, 0, 0, 0, sizeof(i16), 0};
  // Null outside a run, which is how GetSourceData and InForce tell the two states apart.
  std::unique_ptr<Encoder> run_;
  std::array<u8, kMostPacketBytes> packet_{};
};

ComponentResult Register(void*) {
  constexpr u32 kLeastSoundVersion = 0x03000000, kRegisteredFlags = 9;
  constexpr Status kNotRegistered = -2070;
  u32 abilities = 0;
  if (const Status status = HostCapabilityQuery('snd ', &abilities)) return status;
  if (!(abilities & kRegistersSoundCompressors) || HostSoundVersion() < kLeastSoundVersion)
    return kHostTooOld;
  // The resource file lists it too, and the host may have told it of just that.
  const ComponentSpec listed{'scom', kFormat, 'ZEve', 0, 0};
  // A component that is found already counts as success, so registering again adds no second
  // entry.
  if (HostComponentNextMatch(0, &listed) != 0) return kSuccess;
  const ComponentSpec spec{'scom', kFormat, 'ZEve', kRegisteredFlags, 0};
  const Component registered =
      HostComponentRegister(&spec, QDM2Encoder_ComponentDispatch, 1, nullptr, nullptr, nullptr);
  return registered != 0 ? kSuccess : kNotRegistered;
}

// These wrappers turn away null pointers before the methods, some of which take references, can
// use them.
ComponentResult GetSourceData(SoundComponent* compressor, SoundBufferRecord** record) {
  return record ? compressor->GetSourceData(record) : kBadParameter;
}

ComponentResult SetOutput(SoundComponent* compressor, const SoundBufferRecord* requested,
                          SoundBufferRecord** actual) {
  return requested && actual ? compressor->SetOutput(*requested, actual) : kBadParameter;
}

ComponentResult StartSource(SoundComponent* compressor, u32 sourceId,
                            SoundParameterRecord* parameters, u32 flags) {
  // The encoder must exist before the source starts, because GetSourceData refuses to work without
  // one. If the settings fail their check, the source is not started at all. The cast holds
  // because the table below opens each instance as a Compressor.
  if (const Status status = static_cast<Compressor*>(compressor)->BeginRun()) return status;
  return ConverterStartSource(compressor, sourceId, parameters, flags);
}

using Selectors =
    SelectorTable<Unsupported<-6>, On<-5, Register>, On<-1, OpenSoundComponent<Compressor>>,
                  On<-2, ConverterClose>, CanDoOrAsk<&SoundComponent::source>, Version<0x00010031>,
                  On<2, ConverterSetSource>, On<4, GetSourceData>, On<5, SetOutput>,
                  On<259, ConverterGetInfo16>, On<260, ConverterSetInfo16>,
                  On<262, ConverterStopSource>, On<264, StartSource>>;

}  // namespace
}  // namespace audio::qdm2

EXPORTED ComponentResult QDM2Encoder_ComponentDispatch(ComponentParamBlock* block, void* storage) {
  return DispatchDelegating<audio::qdm2::Selectors, &audio::SoundComponent::source>(block, storage);
}
