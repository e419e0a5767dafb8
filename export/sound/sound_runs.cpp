#include "export/sound/sound_runs.h"

#include <algorithm>
#include <cmath>

#include "export/times.h"
#include "host/handle_bytes.h"
#include "host/stream_formats.h"
#include "support/no_throw.h"

namespace exporting {
namespace {

constexpr u32 kMostSilentBytes = 65536;

// The byte that silence is made of; nothing for sound that has none such.
std::optional<u8> SilentByteOf(const StreamFormatRecord& format) {
  constexpr u32 kSignedOrFloat = StreamFormatRecord::kSigned | StreamFormatRecord::kFloat;
  if (format.framesPerPacket != 1 || format.bytesPerPacket - 1 >= kMostSilentBytes)
    return std::nullopt;
  if (format.format == 'ulaw') return 0xFF;
  if (format.format == 'alaw') return 0xD5;
  if (!IsPcm(format)) return std::nullopt;
  return format.formatFlags & kSignedOrFloat ? 0 : 0x80;
}

}  // namespace

Status SoundRuns::BeginRun() {
  if (const Status status = Fetch()) return status;
  runSeed_ = sample_.descriptionSeed;
  return kSuccess;
}

Status SoundRuns::Fetch() {
  while (!holdsSample_ && sourceStatus_ == kSuccess) {
    if (pauseLeft_ != 0) {
      sourceStatus_ = HoldSilence();
      continue;
    }
    sourceStatus_ = source_.Fetch(time_, sample_);
    if (sourceStatus_ == kSuccess && describedSeed_ != sample_.descriptionSeed)
      sourceStatus_ = ReadDescription();
    if (sourceStatus_ == kSuccess) sourceStatus_ = PassSample();
  }
  return sourceStatus_;
}

Status SoundRuns::ReadDescription() {
  description_.Reset();
  if (HandleBytes(sample_.description).size() < sizeof(SoundFormatDesc))
    return kBadSampleDescription;
  if (SoundFormatOf(sample_.description).version >= 2) {
    u32 size = sizeof(Handle);
    if (HostSoundDescriptionConvert(&sample_.description, description_.Out(), 'sdny', 'sdlo',
                                    sizeof sample_.description, &size) == kOutOfMemory)
      return kOutOfMemory;
  }
  // That of the next run has to wait, as its first sample does.
  if (!description_ && InRun()) {
    description_.Reset(HostHandleDuplicateChecked(sample_.description));
    if (!description_) return kOutOfMemory;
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
  BeginClip();
  return kSuccess;
}

// Most sources begin each clip at a whole unit, where it is asked for. Others tell in which unit it
// began. It is counted from that unit's end: from too early a time, samples would be found twice.
void SoundRuns::BeginClip() {
  const i64 told = sample_.actualTime, sinceUnit = time_ - (told + 1);
  if (source_.timeScale < kFineScale) {
    // A unit may hold whole samples, so the clip had better begin where the last one ended.
    if (sinceUnit != 0) roundedBy_ = 0;
    return;
  }
  // Who tells nothing leaves 0 or repeats the request. The clip before may have been cut down to
  // whole frames, of 8 kHz sound at the longest.
  const i64 longestFrame = source_.timeScale / 8000;
  const bool isTold = told > 0 && told != time_ && sinceUnit <= 2 && sinceUnit >= -2 - longestFrame;
  roundedBy_ = isTold ? static_cast<f64>(sinceUnit) : 0;
}

Status SoundRuns::PassSample() {
  constexpr u32 kMostWithoutFrame = 21;
  const u64 frames = std::min<u64>(FramesInSample(), INT32_MAX);
  samplesWithoutFrame_ = frames == 0 ? samplesWithoutFrame_ + 1 : 0;
  if (samplesWithoutFrame_ > kMostWithoutFrame) return kBadParameter;

  MoveOn(frames);
  holdsSample_ = !DataOf(sample_).empty();
  if (!holdsSample_ && SilentByteOf(format_)) pauseLeft_ = frames;
  return holdsSample_ && InRun() && runSeed_ != sample_.descriptionSeed ? KeepForNextRun()
                                                                        : kSuccess;
}

// The run before is converted first, and the source may be asked for pictures meanwhile, which a
// client may put in the same place.
Status SoundRuns::KeepForNextRun() {
  return WithoutThrowing([this] {
    const std::span<const u8> data = DataOf(sample_);
    bytes_.assign(data.begin(), data.end());
    sample_.data = bytes_.data();
    return kSuccess;
  });
}

// A sample without data is a pause, which lasts as long as it says. Of others the bytes tell best,
// but not how much sound is in a DV frame.
u64 SoundRuns::FramesInSample() const {
  const u64 told = u64{sample_.sampleCount} * sample_.sampleDuration;
  const std::size_t bytes = DataOf(sample_).size();
  if (bytes == 0 || format_.bytesPerPacket == 0) return told;
  const u64 packets = bytes / format_.bytesPerPacket;
  return IsDvSound(format_.format) && told > packets ? told : packets * format_.framesPerPacket;
}

void SoundRuns::MoveOn(u64 frames) {
  // More than rounding can add up to before the last time that can be asked for.
  constexpr f64 kError = 1e-6;
  // Sound that is counted in pictures has a picture's share of frames in each unit, give or take a
  // part of one.
  constexpr f64 kMostPicturesInSecond = 120;
  const f64 scale = source_.timeScale, count = static_cast<f64>(frames);
  const bool isOfPicture =
      scale <= kMostPicturesInSecond && std::abs(count - format_.sampleRate / scale) < 1;
  const f64 length = isOfPicture ? 1 : count * scale / format_.sampleRate;

  // Rounded down, a time would lie in the sample before.
  const f64 end = length - roundedBy_;
  const f64 step = std::max(std::ceil(end - kError), 1.0);
  time_ += static_cast<i64>(step);
  roundedBy_ = step - end;
}

Status SoundRuns::HoldSilence() {
  return WithoutThrowing([this] {
    const u64 frames = std::min<u64>(pauseLeft_, kMostSilentBytes / format_.bytesPerPacket);
    bytes_.assign(frames * format_.bytesPerPacket, *SilentByteOf(format_));
    sample_.data = bytes_.data();
    sample_.dataSize = static_cast<u32>(bytes_.size());
    sample_.sampleCount = static_cast<u32>(frames);
    sample_.sampleDuration = 1;
    pauseLeft_ -= frames;
    holdsSample_ = true;
    return kSuccess;
  });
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
