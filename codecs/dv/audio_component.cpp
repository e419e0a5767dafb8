/*
 * Decodes DV sound one frame per request and keeps the source's record until its frames are used
 * up. GetSourceData pulls a record when none is held or the held one counts no samples.
 * DecodeNextFrame then takes a frame from the front and moves the record's buffer, bytes and count
 * on. The result is kept for the next frame, which may need its system, its last samples and its
 * place in a change of rate. One lock keeps GetSourceData and SetInfo apart.
 */
#include <algorithm>

#include "codecs/audio/sound_component.h"
#include "codecs/dv/audio_decoder.h"
#include "host/locks.h"
#include "support/exported.h"
#include "support/scope_exit.h"

// DVCSound: takes whole DV frames from its source and hands on their sound as 16-bit stereo.
namespace dv {
namespace {

class AudioDecompressor final : public audio::SoundComponent {
 public:
  AudioDecompressor() : lock_(HostRuntimeLockNew()) {
    output.format = 'sowt';
    output.sampleSize = 16;
  }
  ~AudioDecompressor() override { HostRuntimeLockDispose(lock_); }

  ComponentResult Open() override {
    // The constructor cannot answer an error, so a lock that was not made is reported here.
    if (!lock_) return kOutOfMemory;
    ComponentSpec spec{};
    HostComponentGetDescription(self, &spec);
    if (spec.subtype == 'vdva') {
      packet_.format = 'vdva';
      packet_.compressionId = kPacketsVary;
    }
    return kSuccess;
  }

  ComponentResult SetSource(Instance newSource) override {
    return SourceSetRequestOutput(newSource);
  }

  ComponentResult SetOutput(const SoundBufferRecord& requested,
                            SoundBufferRecord** actual) override {
    if (requested.format == 'sowt' && requested.sampleSize == 16) return Accept(requested);
    output.sampleRate = requested.sampleRate;
    output.channels = requested.channels;
    return Refuse(actual);
  }

  ComponentResult GetSourceData(SoundBufferRecord** record) override {
    HostRuntimeLockAcquire(lock_);
    const ScopeExit release([this] { HostRuntimeLockRelease(lock_); });
    if (!held || held->sampleCount == 0) {
      if (const ComponentResult error = PullSource()) return error;
      if (!held) return kBadParameter;
    }
    // Sound already in the output format, the end and a record without a buffer go on undecoded.
    if (held->format == output.format || held->sampleCount == 0 || !held->buffer) {
      output.sampleCount = 0;
      return PassOn(record);
    }
    DescribeOutput();
    output.channels = 2;
    return HandOut(reinterpret_cast<u8*>(stereo_.data()), DecodeNextFrame(), record);
  }

  void Reset() override {
    // From place 0 a converted frame starts on its own first sample, not between it and the last
    // one before.
    if (last_) last_->nextPlace = 0;
  }

  ComponentResult GetInfo(FourCC type, void* value) override {
    if (type != 'cmfa') return kSoundInfoUnknown;
    *static_cast<PacketFormatInfo*>(value) = packet_;
    return kSuccess;
  }

  ComponentResult SetInfo(FourCC type, const void* value) override {
    if (type != 'cmfa') return kSoundInfoUnknown;
    HostRuntimeLockAcquire(lock_);
    const ScopeExit release([this] { HostRuntimeLockRelease(lock_); });
    packet_ = *static_cast<const PacketFormatInfo*>(value);
    packet_.recordSize = std::min<u32>(packet_.recordSize, sizeof packet_);
    return kSuccess;
  }

 private:
  // Answers how many samples of each channel it gave: none when the held record ends too early.
  u32 DecodeNextFrame() {
    // A plain record holds a frame as long as it counts samples.
    u32* const bytesLeft = BytesLeftIn(*held);
    const std::size_t available = bytesLeft ? *bytesLeft : FrameBytes(System::k625x50);
    const auto decoded =
        DecodeAudio({held->buffer, available}, output.sampleRate >> 16, stereo_, last_);
    if (!decoded) {
      // Without this the next call would try the same cut frame again instead of pulling a record.
      held->sampleCount = 0;
      return 0;
    }

    last_ = decoded;
    held->buffer += decoded->bytes;
    // At 44.1 kHz a frame may count for one sample more.
    const u32 nominal = static_cast<u32>(decoded->nominal);
    // A count of 3204 at 1602 a frame leaves 1602, then 0.
    held->sampleCount = held->sampleCount > nominal + 1 ? held->sampleCount - nominal : 0;
    // Where the bytes are known, they decide when the record is used up.
    if (bytesLeft) {
      // Twice the bytes, since this frame is still counted: 240000 left at 120000 a frame means
      // one more follows.
      const bool holdsMore = *bytesLeft >= 2 * decoded->bytes;
      *bytesLeft = holdsMore ? *bytesLeft - static_cast<u32>(decoded->bytes) : 0;
      // A count that runs out before the bytes is held at 1: 3204 for three frames of 1602 goes to
      // 1602, 1 and 0.
      held->sampleCount = holdsMore ? std::max(held->sampleCount, 1u) : 0;
    }
    return static_cast<u32>(decoded->samples);
  }

  HostLock lock_;
  PacketFormatInfo packet_{sizeof(PacketFormatInfo), 'dvca', -1, 267, 30000, 30000, 2, 0};
  // Empty before the first whole frame; a cut one leaves it as it was.
  std::optional<DecodedAudio> last_;
  std::array<i16, 2 * kMostAudioSamples> stereo_;
};

}  // namespace
}  // namespace dv

EXPORTED ComponentResult DVCSoundComponentDispatch(ComponentParamBlock* block, void* storage) {
  return audio::DispatchSoundComponent<dv::AudioDecompressor>(block, storage);
}
