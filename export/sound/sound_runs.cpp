#include "export/sound/sound_runs.h"

#include <algorithm>

#include "export/times.h"
#include "host/handle_bytes.h"

namespace exporting {

Status SoundRuns::BeginRun() {
  if (const Status status = Fetch()) return status;
  runSeed_ = sample_.descriptionSeed;
  return kSuccess;
}

Status SoundRuns::Fetch() {
  while (!holdsSample_ && sourceStatus_ == kSuccess) {
    sourceStatus_ = source_.Fetch(time_, sample_);
    if (sourceStatus_ == kSuccess && describedSeed_ != sample_.descriptionSeed)
      sourceStatus_ = ReadDescription();
    if (sourceStatus_ == kSuccess) sourceStatus_ = PassSample();
  }
  return sourceStatus_;
}

Status SoundRuns::ReadDescription() {
  lowered_.Reset();
  if (HandleBytes(sample_.description).size() < sizeof(SoundFormatDesc))
    return kBadSampleDescription;
  if (SoundFormatOf(sample_.description).version >= 2) {
    u32 size = sizeof(Handle);
    if (HostSoundDescriptionConvert(&sample_.description, lowered_.Out(), 'sdny', 'sdlo',
                                    sizeof sample_.description, &size) == kOutOfMemory)
      return kOutOfMemory;
  }
  format_ = {};
  if (HostSoundDescriptionGetProperty(Description(), 'sdes', 'asbd', sizeof format_, &format_,
                                      nullptr) == kOutOfMemory)
    return kOutOfMemory;
  // What the host cannot read is left to the conversion to refuse.
  if (format_.sampleRate == 0)
    format_.sampleRate = SoundFormatOf(Description()).sampleRate / 65536.0;
  if (!(format_.sampleRate >= 1 && format_.sampleRate < 0x1p31)) return kBadSampleDescription;

  describedSeed_ = sample_.descriptionSeed;
  descriptionTime_ = time_;
  descriptionFrames_ = 0;
  return kSuccess;
}

// A sample without data is a pause, which lasts as long as it says.
Status SoundRuns::PassSample() {
  constexpr u32 kMostWithoutFrame = 21;
  const std::span<const u8> data = DataOf(sample_);
  const u64 frames = data.empty() || format_.bytesPerPacket == 0
                         ? u64{sample_.sampleCount} * sample_.sampleDuration
                         : data.size() / format_.bytesPerPacket * format_.framesPerPacket;
  samplesWithoutFrame_ = frames == 0 ? samplesWithoutFrame_ + 1 : 0;
  if (samplesWithoutFrame_ > kMostWithoutFrame) return kBadParameter;

  descriptionFrames_ += static_cast<i64>(std::min<u64>(frames, INT32_MAX));
  // Rounded down, it would lie in the sample before.
  const i64 elapsed =
      RescaledUp(descriptionFrames_, static_cast<i32>(format_.sampleRate), source_.timeScale);
  time_ = std::max(descriptionTime_ + elapsed, time_ + 1);
  holdsSample_ = !data.empty();
  return kSuccess;
}

const ExportDataRequest* SoundRuns::NextSample() {
  if (Fetch() != kSuccess || runSeed_ != sample_.descriptionSeed) return nullptr;
  holdsSample_ = false;
  return &sample_;
}

std::span<const u8> SoundRuns::NextData() {
  const ExportDataRequest* const sample = NextSample();
  return sample ? DataOf(*sample) : std::span<const u8>();
}

}  // namespace exporting
