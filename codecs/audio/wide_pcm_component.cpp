/*
 * Wraps the wide PCM conversions as sound components: an encoder and a decoder template, each
 * instantiated for four formats and reached through an exported dispatch function. Both keep a
 * byte order that starts as big-endian and can be read and replaced as a 'wave' setting; the
 * encoder also offers a dialog for it, and the float decoders a scale record under 'flap'. The
 * buffers themselves go through WidenPcm and NarrowPcm with the settings of that moment.
 */
#include "codecs/audio/sound_decoder.h"
#include "codecs/audio/sound_encoder.h"
#include "codecs/audio/wave_chain.h"
#include "codecs/audio/wide_pcm.h"
#include "codecs/audio/wide_pcm_dialog.h"
#include "host/locks.h"
#include "host/memory.h"
#include "support/exported.h"
#include "support/scope_exit.h"

namespace audio {
namespace {

// The sizes are those of a single channel; the decoder's SetUp works out bytesPerFrame once the
// channels are known.
constexpr PacketFormatInfo PacketOf(FourCC format, WideForm form) {
  const auto bytes = static_cast<u16>(BytesPerSample(form));
  return {sizeof(PacketFormatInfo), format, -1, 1, bytes, bytes, 2, 0};
}

template <FourCC format, WideForm form>
class WideEncoder final : public SoundEncoder {
 public:
  // 8 | 16 is a set of bits, 24, that names both sample sizes WidenPcm can read.
  WideEncoder() : SoundEncoder(PacketOf(format, form), 1024, 8 | 16) {}

  ComponentResult GetInfo(FourCC type, void* value) override {
    switch (type) {
      case 'wave':
        return NewWaveSettings(PcmWaveChain(format, order_), value);
      case 'optd':
        if (value) *static_cast<u16*>(value) = 1;  // there is an options dialog
        return 0;
      default:
        return SoundEncoder::GetInfo(type, value);
    }
  }

  ComponentResult SetInfo(FourCC type, const void* value) override {
    switch (type) {
      case 'wave':
        return ReadPcmWaveChain(WaveChainBytes(value), format, order_);
      case 'optd':
        // The value is not read: setting 'optd' is the request to show the dialog, and the result
        // is 0 whether or not the order changed.
        AskForByteOrder(self, format, order_);
        return 0;
      default:
        return kSoundInfoUnknown;
    }
  }

 private:
  void Encode(std::span<const u8> pcm, std::span<u8> packets) override {
    WidenPcm(pcm, output.sampleSize, form, order_, packets);
  }

  std::endian order_ = std::endian::big;
};

// The lock keeps settings from changing while a buffer is converted. It is never held during a call
// to the source.
template <FourCC format, WideForm form>
class WideDecoder final : public SoundDecoder {
 public:
  WideDecoder() : SoundDecoder(PacketOf(format, form), 1024), lock_(HostRuntimeLockNew()) {
    // NarrowPcm stores 16-bit samples with the low byte first, which is what 'sowt' stands for.
    // Decode reads sampleSize anew for each buffer.
    output.format = 'sowt';
    output.sampleSize = 16;
  }
  ~WideDecoder() override { HostRuntimeLockDispose(lock_); }

  // A constructor has no result to return, so a lock that could not be made is reported here.
  ComponentResult Open() override { return lock_ ? 0 : kOutOfMemory; }

  ComponentResult GetInfo(FourCC type, void* value) override {
    if (type == 'wave') return NewWaveSettings(PcmWaveChain(format, order_), value);
    if (type == 'flap' && kIsFloat) {
      *static_cast<FloatScaleRecord*>(value) = scale_;
      return 0;
    }
    return SoundDecoder::GetInfo(type, value);
  }

  ComponentResult SetInfo(FourCC type, const void* value) override {
    if (type == 'wave') {
      // The chain is parsed into a copy, so the lock is held for the assignment alone. The copy
      // starts as the present order, and storing it back unchanged does no harm.
      std::endian order = order_;
      const Status status = ReadPcmWaveChain(WaveChainBytes(value), format, order);
      Locked([&] { order_ = order; });
      return status;
    }
    if (type == 'flap' && kIsFloat) {
      // The record is replaced as a whole under the lock; otherwise a buffer could be converted
      // with the new scale and the old offset.
      Locked([&] { scale_ = *static_cast<const FloatScaleRecord*>(value); });
      return 0;
    }
    return kSoundInfoUnknown;
  }

 private:
  static constexpr bool kIsFloat = form == WideForm::kFloat32 || form == WideForm::kFloat64;

  ComponentResult SetUp() override {
    if (held->format != format || held->channels < 1 || held->channels > 2) return kBadSoundFormat;
    // A frame holds one sample for each channel: 24-bit stereo makes 3 x 2 = 6 bytes.
    packet_.bytesPerFrame = packet_.bytesPerPacket * held->channels;
    return 0;
  }

  void Decode(std::span<const u8> packets, std::span<u8> pcm) override {
    Locked([&] { NarrowPcm(packets, form, order_, scale_, output.sampleSize, pcm); });
  }

  template <class Action>
  void Locked(const Action& action) {
    HostRuntimeLockAcquire(lock_);
    // The release is tied to the scope, so it follows the action however that ends. No action
    // passed here calls Locked again.
    const ScopeExit release([this] { HostRuntimeLockRelease(lock_); });
    action();
  }

  HostLock lock_;
  std::endian order_ = std::endian::big;
  FloatScaleRecord scale_;
};

}  // namespace
}  // namespace audio

using audio::WideDecoder, audio::WideEncoder, audio::WideForm;

// The entry points only choose a class and pass block and storage on. Format code and form must be
// changed together, since the form alone decides the packet size: 3 bytes for kInteger24, 4 for
// kInteger32.
EXPORTED ComponentResult Float32CompDispatch(ComponentParamBlock* block, void* storage) {
  return audio::DispatchSoundConverter<WideEncoder<'fl32', WideForm::kFloat32>>(block, storage);
}

EXPORTED ComponentResult Float32DecompDispatch(ComponentParamBlock* block, void* storage) {
  return audio::DispatchSoundConverter<WideDecoder<'fl32', WideForm::kFloat32>>(block, storage);
}

EXPORTED ComponentResult Float64CompDispatch(ComponentParamBlock* block, void* storage) {
  return audio::DispatchSoundConverter<WideEncoder<'fl64', WideForm::kFloat64>>(block, storage);
}

EXPORTED ComponentResult Float64DecompDispatch(ComponentParamBlock* block, void* storage) {
  return audio::DispatchSoundConverter<WideDecoder<'fl64', WideForm::kFloat64>>(block, storage);
}

EXPORTED ComponentResult Integer24CompDispatch(ComponentParamBlock* block, void* storage) {
  return audio::DispatchSoundConverter<WideEncoder<'in24', WideForm::kInteger24>>(block, storage);
}

EXPORTED ComponentResult Integer24DecompDispatch(ComponentParamBlock* block, void* storage) {
  return audio::DispatchSoundConverter<WideDecoder<'in24', WideForm::kInteger24>>(block, storage);
}

EXPORTED ComponentResult Integer32CompDispatch(ComponentParamBlock* block, void* storage) {
  return audio::DispatchSoundConverter<WideEncoder<'in32', WideForm::kInteger32>>(block, storage);
}

EXPORTED ComponentResult Integer32DecompDispatch(ComponentParamBlock* block, void* storage) {
  return audio::DispatchSoundConverter<WideDecoder<'in32', WideForm::kInteger32>>(block, storage);
}
