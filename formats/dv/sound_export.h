#pragma once

#include <memory>
#include <vector>

#include "export/sound/sound_runs.h"
#include "formats/dv/cadence.h"
#include "formats/dv/frame_finishing.h"

namespace dv {

// Makes 16-bit little-endian stereo of a run of a source's sound.
class SoundSupplier {
 public:
  virtual ~SoundSupplier() = default;
  virtual Status Open(SoundDescHandle description, u32 hertz) = 0;
  // Appends some of it, or nothing yet; kEndOfData, with the last of it, when the run is over.
  virtual Status Supply(std::vector<u8>& sound) = 0;
};

// The sound of a source, for one frame of the stream after the other.
class SoundExport {
 public:
  SoundExport(const exporting::DataSource& source, SoundKind kind, System system,
              bool throughOlderConverter);
  SoundExport(const SoundExport&) = delete;

  // The frame in which the sound ends is filled up with silence; those behind it get none. The
  // samples are good until the next call.
  Status Next(FrameSound& sound);
  // Whether half of what the next frame takes is left, or more. Less than that is a difference of
  // rounding.
  Status FindHalfFrame(bool& isLeft);

 private:
  std::size_t BytesLeft() const { return supplied_.size() - used_; }
  Status Supply(std::size_t bytes);  // fewer where the sound ends
  Status Refill();

  exporting::SoundRuns runs_;
  const SoundKind kind_;
  Cadence cadence_;
  const std::unique_ptr<SoundSupplier> supplier_;
  bool ended_ = false;
  std::vector<u8> supplied_;
  std::size_t used_ = 0;  // of those bytes
  std::vector<i16> stereo_;
};

}  // namespace dv
