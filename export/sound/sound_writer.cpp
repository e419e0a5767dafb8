#include "export/sound/sound_writer.h"

#include <algorithm>

#include "export/times.h"
#include "host/handle_bytes.h"

namespace exporting {
namespace {

// 0 for a description that does not hold one.
i32 WholeSampleRate(SoundDescHandle description) {
  const std::span<const u8> bytes = HandleBytes(description);
  if (bytes.size() < sizeof(SoundFormatDesc)) return 0;
  if (SoundFormatOf(description).version < 2) return SoundFormatOf(description).sampleRate >> 16;
  StreamFormatRecord format{};
  HostSoundDescriptionGetProperty(description, 'sdes', 'asbd', sizeof format, &format, nullptr);
  return format.sampleRate > 0 && format.sampleRate < 0x1p31 ? static_cast<i32>(format.sampleRate)
                                                             : 0;
}

}  // namespace

Status SoundWriter::AdvanceTo(i64 time) {
  for (;;) {
    if (!runSeed_)
      if (const Status status = BeginRun()) return status;
    const i64 frames = RescaledUp(time, source_.timeScale, outputRate_) - framesWritten_;
    if (frames <= 0) return kSuccess;

    const Status status = Convert(frames);
    if (sourceStatus_ != kSuccess && sourceStatus_ != kEndOfData) return sourceStatus_;
    if (status == kEndOfData)
      runSeed_.reset();
    else if (status != kSuccess)
      return status;
  }
}

Status SoundWriter::BeginRun() {
  if (const Status status = Fetch()) return status;
  if (!track_) {
    if (const Status status = Describe(sample_.description, outputRate_)) return status;
    if (outputRate_ <= 0) return kBadSampleDescription;
    if (const Status status = track_.Create(destination_.movie, 'soun', outputRate_)) return status;
  }
  runSeed_ = sample_.descriptionSeed;
  return OpenConversion(sample_.description);
}

Status SoundWriter::Fetch() {
  while (!holdsSample_ && sourceStatus_ == kSuccess) {
    sourceStatus_ = source_.Fetch(requestTime_, sample_);
    if (sourceStatus_ != kSuccess) break;
    if (runSeed_ != sample_.descriptionSeed) sourceRate_ = WholeSampleRate(sample_.description);
    if (sourceRate_ == 0) return sourceStatus_ = kBadSampleDescription;

    const i64 frames = std::min<u64>(u64{sample_.sampleCount} * sample_.sampleDuration, INT32_MAX);
    requestTime_ += std::max<i64>(Rescaled(frames, sourceRate_, source_.timeScale), 1);
    holdsSample_ = !DataOf(sample_).empty();
  }
  return sourceStatus_;
}

const ExportDataRequest* SoundWriter::NextSample() {
  if (Fetch() != kSuccess || runSeed_ != sample_.descriptionSeed) return nullptr;
  holdsSample_ = false;
  return &sample_;
}

Status SoundWriter::Write(std::span<const u8> data, std::span<SampleReference> references) {
  if (data.empty() || references.empty()) return kSuccess;
  for (SampleReference& reference : references) {
    reference.dataOffset += destination_.file.End();
    framesWritten_ += i64{reference.sampleCount} * reference.duration;
  }
  if (const Status status = destination_.file.Append(data)) return status;
  return HostMediaAddSampleReferences(track_.media, description_.Get(),
                                      static_cast<u32>(references.size()), references.data(),
                                      nullptr);
}

Status SoundWriter::Write(std::span<const u8> data, u64 count, u32 duration) {
  SampleReference reference{0, static_cast<u32>(data.size()), duration, static_cast<u32>(count), 0};
  return Write(data, {&reference, count != 0 ? 1u : 0u});
}

}  // namespace exporting
