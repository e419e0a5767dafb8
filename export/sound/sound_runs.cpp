#include "export/sound/sound_runs.h"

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

Status SoundRuns::BeginRun() {
  if (const Status status = Fetch()) return status;
  runSeed_ = sample_.descriptionSeed;
  return kSuccess;
}

Status SoundRuns::Fetch() {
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

const ExportDataRequest* SoundRuns::NextSample() {
  if (Fetch() != kSuccess || runSeed_ != sample_.descriptionSeed) return nullptr;
  holdsSample_ = false;
  return &sample_;
}

}  // namespace exporting
