/*
 * Drives the writing of a sound track up to a given time, run by run, while a derived class does
 * the converting. The first run fixes the output rate and creates the track; later ones just open
 * a new conversion. Progress is counted in output frames as Write adds them, and AdvanceTo
 * compares that count with the time.
 */
#include "export/sound/sound_writer.h"

#include <algorithm>

#include "export/times.h"

namespace exporting {

Status SoundWriter::AdvanceTo(i64 time) {
  for (;;) {
    if (!runs_.InRun())
      if (const Status status = BeginRun()) return status;
    const i64 frames = RescaledUp(time, source_.timeScale, outputRate_) - framesWritten_;
    if (frames <= 0) return kSuccess;

    const Status status = Convert(frames);
    // Comes before the look at `status`: a failed source ends its run, which would otherwise pass
    // for a normal end.
    if (const Status failure = runs_.Failure()) return failure;
    if (status == kEndOfData)
      runs_.EndRun();
    else if (status != kSuccess)
      return status;
  }
}

Status SoundWriter::BeginRun() {
  if (const Status status = runs_.BeginRun()) return status;
  if (!track_) {
    if (const Status status = Describe(runs_.Description(), outputRate_)) return AsFailure(status);
    if (outputRate_ <= 0) return kBadSampleDescription;
    if (const Status status = track_.Create(destination_.movie, 'soun', outputRate_)) return status;
  }
  return AsFailure(OpenConversion(runs_.Description()));
}

Status SoundWriter::Write(std::span<const u8> data, std::span<SampleReference> references) {
  if (data.empty() || references.empty()) return kSuccess;
  for (SampleReference& reference : references) {
    // Taken before the data is appended, while End is still where it will begin.
    reference.dataOffset += destination_.file.End();
    framesWritten_ += i64{reference.sampleCount} * reference.duration;
  }
  // A file's own kEndOfData must not reach the caller as the end of the sound.
  if (const Status status = destination_.file.Append(data)) return AsFailure(status);
  return HostMediaAddSampleReferences(track_.media, description_.Get(),
                                      static_cast<u32>(references.size()), references.data(),
                                      nullptr);
}

Status SoundWriter::Write(std::span<const u8> data, u64 count, u32 duration) {
  SampleReference reference{0, static_cast<u32>(data.size()), duration, static_cast<u32>(count), 0};
  return Write(data, {&reference, count != 0 ? 1u : 0u});
}

}  // namespace exporting
