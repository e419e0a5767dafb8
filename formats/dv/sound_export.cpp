/*
 * Cuts a source's sound into portions for the frames of a DV stream, each as many sample pairs as
 * the cadence asks for. The sound comes in runs, each with its own description, and one of two
 * suppliers converts them to 16-bit stereo at the stream's rate. The converted bytes gather in one
 * buffer, and what one frame leaves there goes to the next, even across runs.
 */
#include "formats/dv/sound_export.h"

#include <cstring>

#include "export/sound/audio_chain.h"
#include "export/sound/stream_formats.h"
#include "formats/sound_conversion.h"

namespace dv {
namespace {

using exporting::SoundRuns;

constexpr u32 kPairBytes = 2 * sizeof(i16);

class AudioConverterSupplier final : public SoundSupplier {
 public:
  explicit AudioConverterSupplier(SoundRuns& runs) : runs_(runs) {}

 private:
  Status Open(SoundDescHandle description, u32 hertz) override {
    constexpr u32 kIntegers = StreamFormatRecord::kSigned | StreamFormatRecord::kPacked;
    constexpr u32 kUsualQuality = 64;
    exporting::StreamSound source, output;
    if (const Status status = exporting::ReadDescription(description, source)) return status;
    output.format = {f64(hertz), 'lpcm', kIntegers, kPairBytes, 1, kPairBytes, 2, 16, 0};
    output.quality = kUsualQuality;
    halfSecond_ = hertz / 2;
    chain_.emplace([this] { return runs_.NextData(); });
    return chain_->Open(source, nullptr, output);
  }

  Status Supply(std::vector<u8>& sound) override {
    exporting::AudioChain::Packets pairs;
    if (const Status status = chain_->Pull(halfSecond_, pairs)) return status;
    if (pairs.count == 0) return kEndOfData;
    sound.insert(sound.end(), pairs.bytes.begin(), pairs.bytes.end());
    return kSuccess;
  }

  SoundRuns& runs_;
  u32 halfSecond_ = 0;
  std::optional<exporting::AudioChain> chain_;
};

class OlderConverterSupplier final : public SoundSupplier {
 public:
  explicit OlderConverterSupplier(SoundRuns& runs) : runs_(runs) {}

 private:
  Status Open(SoundDescHandle description, u32 hertz) override {
    // The rate is 16.16 fixed point: 48000 becomes 3145728000, which fits a u32 but no i32.
    return conversion_.Open(description, {0, 'sowt', 2, 16, hertz << 16, 0, nullptr, 0}, nullptr);
  }

  Status Supply(std::vector<u8>& sound) override {
    if (const std::span<const u8> data = runs_.NextData(); !data.empty())
      return conversion_.Convert(data, sound);
    // What the converter still holds is appended by the same call that reports the end.
    const Status status = conversion_.Finish(sound);
    return status ? status : kEndOfData;
  }

  SoundRuns& runs_;
  formats::SoundConversion conversion_;
};

std::unique_ptr<SoundSupplier> NewSupplier(SoundRuns& runs, bool older) {
  if (older) return std::make_unique<OlderConverterSupplier>(runs);
  return std::make_unique<AudioConverterSupplier>(runs);
}

}  // namespace

// The supplier keeps a reference to runs_, so runs_ must stay declared before supplier_.
SoundExport::SoundExport(const exporting::DataSource& source, SoundKind kind, System system,
                         bool throughOlderConverter)
    : runs_(source),
      kind_(kind),
      cadence_(kind, system),
      supplier_(NewSupplier(runs_, throughOlderConverter)) {}

Status SoundExport::Next(FrameSound& sound) {
  const std::size_t pairs = cadence_.Next();
  if (const Status status = Supply(pairs * kPairBytes)) return status;
  // If 1602 pairs are due but 1000 bytes are left, 500 samples are copied and the other 2704 stay
  // zero. With nothing left, stereo_ is empty.
  const std::size_t bytes = std::min(BytesLeft(), pairs * kPairBytes);
  stereo_.assign(bytes != 0 ? 2 * pairs : 0, 0);
  if (bytes != 0) std::memcpy(stereo_.data(), &supplied_[used_], bytes);
  used_ += bytes;
  sound = {kind_, stereo_};
  return kSuccess;
}

Status SoundExport::FindHalfFrame(bool& isLeft) {
  // Reads the cadence without advancing it, so Next still gets the same frame. 1601 pairs give
  // 800, or 3200 bytes.
  const std::size_t half = cadence_.Cycle()[cadence_.Position()] / 2 * kPairBytes;
  const Status status = Supply(half);
  isLeft = BytesLeft() >= half;
  return status;
}

Status SoundExport::Supply(std::size_t bytes) {
  // A refill may add nothing, as when it only opens or ends a run.
  while (!ended_ && BytesLeft() < bytes)
    if (const Status status = Refill()) return status;
  return kSuccess;
}

Status SoundExport::Refill() {
  supplied_.erase(supplied_.begin(), supplied_.begin() + std::exchange(used_, 0));
  if (!runs_.InRun()) {
    const Status status = runs_.BeginRun();
    // The end of the source is no failure: ended_ stops the loop in Supply, and callers take what
    // is left.
    ended_ = status == kEndOfData;
    if (status != kSuccess) return ended_ ? kSuccess : status;
    return supplier_->Open(runs_.Description(), HertzOf(kind_.rate));
  }
  const Status status = supplier_->Supply(supplied_);
  // NextData returns bytes without a status, so a failure has to be asked for here, before an end
  // of data is believed.
  if (const Status failure = runs_.Failure()) return failure;
  if (status != kEndOfData) return status;
  runs_.EndRun();
  return kSuccess;
}

}  // namespace dv
