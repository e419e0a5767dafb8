/*
 * Decodes two block-based ADPCM codings of WAVE files as sound components. BlockDecoder holds what
 * both share: it starts with a default layout for one channel, replaces it when the 'wave'
 * settings bring a format record, and passes packets to the coding's own decode function. SetUp
 * refuses a source whose channels differ from the current layout, so a stereo source needs its
 * settings first.
 */
#include "codecs/audio/ima_adpcm.h"
#include "codecs/audio/ms_adpcm.h"
#include "codecs/audio/sound_decoder.h"
#include "codecs/audio/wave_chain.h"
#include "support/exported.h"

namespace audio {
namespace {

// A format of WAVE files is named "ms" and the number that it has there.
constexpr FourCC kWaveIma = 0x6D730011;
constexpr FourCC kWaveMsAdpcm = 0x6D730002;

// Decodes sound in blocks. The 'wave' chain brings the file's format record, which describes them.
template <FourCC code, class Format, auto readFormat, auto decode, u32 mostSamplesPerBlock>
class BlockDecoder : public SoundDecoder {
 public:
  explicit BlockDecoder(const Format& format)
      : SoundDecoder({sizeof(PacketFormatInfo), code, -1, 0, 0, 0, 2, 0}, 2048) {
    Use(format);
  }

  ComponentResult SetInfo(FourCC type, const void* value) override {
    if (type != 'wave') return kSoundInfoUnknown;
    // Atoms of other types are passed over, so a chain without a format record succeeds and leaves
    // the layout as it was.
    return ReadWaveChain(WaveChainBytes(value), code, ShortAtom::kEndsChain,
                         [this](const AtomView& atom) -> Status {
                           return atom.type == code ? UseRecord(atom.data) : kSuccess;
                         });
  }

 private:
  Status UseRecord(std::span<const u8> record) {
    Format format;
    // The record goes into a local first, so a refused one leaves format_ untouched.
    if (const Status status = readFormat(record, format)) return status;
    // Bounds the samples of one block over its channels: with a limit of 8192, two channels may
    // have 4096 frames.
    if (format.frames * format.channels > mostSamplesPerBlock) return kBadSoundFormat;
    // What is left of a buffer was counted in the former blocks.
    if (const BlockLayout& layout = format; layout != format_) DropHeld();
    Use(format);
    return kSuccess;
  }

  void Use(const Format& format) {
    format_ = format;
    packet_.samplesPerPacket = static_cast<u16>(format.frames);
    // A packet is one channel's share of a block, a frame the whole block: 2048 bytes in stereo
    // make 1024 per packet and 2048 per frame.
    packet_.bytesPerPacket = static_cast<u16>(format.bytes / format.channels);
    packet_.bytesPerFrame = static_cast<u16>(format.bytes);
  }

  ComponentResult SetUp() override {
    if (held->channels != format_.channels) return kBadSoundFormat;
    packet_.format = held->format;
    return 0;
  }

  void Decode(std::span<const u8> packets, std::span<u8> pcm) override {
    decode(format_, packets, output.sampleSize == 16 ? 16 : 8, pcm);
  }

  Format format_;
};

class DviDecoder final
    : public BlockDecoder<kWaveIma, BlockLayout, ReadWaveImaFormat, DecodeWaveIma, 8192> {
 public:
  // In a block of 1024 bytes, the 4 of the header hold one sample and the other 1020 two each: 1 +
  // 2040 = 2041.
  DviDecoder() : BlockDecoder({1, 1024, 2041}) {}
};

class MsAdpcmDecoder final
    : public BlockDecoder<kWaveMsAdpcm, MsAdpcmFormat, ReadMsAdpcmFormat, DecodeMsAdpcm, 4096> {
 public:
  MsAdpcmDecoder() : BlockDecoder(kStandardFormat) {
    output.format = 'sowt';
    output.sampleSize = 16;
  }

  // After an error the caller finds the component's record too.
  ComponentResult GetSourceData(SoundBufferRecord** record) override {
    const ComponentResult result = SoundDecoder::GetSourceData(record);
    if (result != 0) *record = &output;
    return result;
  }

  ComponentResult SetOutput(const SoundBufferRecord& requested,
                            SoundBufferRecord** actual) override {
    // No other output is accepted. Before refusing, output takes over the requested channels and
    // rate but keeps its own format and sample size.
    if (requested.format == 'sowt' && requested.sampleSize == 16) return Accept(requested);
    output.channels = requested.channels;
    output.sampleRate = requested.sampleRate;
    return Refuse(actual);
  }

 private:
  // A block of 256 bytes has a 7-byte header with two samples, then 249 bytes of two each: 2 + 498
  // = 500.
  static constexpr MsAdpcmFormat kStandardFormat{
      {1, 256, 500},
      7,
      {{{256, 0}, {512, -256}, {0, 0}, {192, 64}, {240, 0}, {460, -208}, {392, -232}}}};
};

}  // namespace
}  // namespace audio

EXPORTED ComponentResult DVISoundComponentDispatch(ComponentParamBlock* block, void* storage) {
  return audio::DispatchSoundComponent<audio::DviDecoder>(block, storage);
}

EXPORTED ComponentResult MSADPCMSoundComponentDispatch(ComponentParamBlock* block, void* storage) {
  return audio::DispatchSoundComponent<audio::MsAdpcmDecoder>(block, storage);
}
