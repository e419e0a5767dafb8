#pragma once

#include "formats/output_file.h"
#include "formats/sound/codec_parameters.h"
#include "formats/sound/file_headers.h"

namespace soundfile {

constexpr Status kTooMuchSound = 1;  // for sizes of 32 bits

// Where the sound of an export goes: Begin writes a header for no data, and Finish writes it again
// with the totals. After a failure what was written stays. All throw std::bad_alloc.
class SoundOutput {
 public:
  // A sound resource, in place of what the handle holds.
  explicit SoundOutput(Handle resource) : resource_(resource) {}
  // A file, which Begin opens or makes. One that begins with a header for no sound, as an export
  // that was broken off leaves it, is replaced in any case.
  enum OlderFile { kIsFollowed, kIsReplaced };
  SoundOutput(exporting::DataRef file, FourCC fileType, OlderFile olderFile)
      : destination_(file), fileType_(fileType), olderFile_(olderFile) {}

  bool IsResource() const { return resource_ != nullptr; }

  // The samples must come in the form that the file takes (format_fitting.h).
  Status Begin(const CodecParameters& sound);
  Status Begin(const exporting::StreamSound& sound);

  bool HasRoomFor(u64 bytes) const { return bytes <= MostDataBytes(headerSize_) - totals_.bytes; }
  // Whole packets; those of linear PCM are frames. kTooMuchSound when there is no room.
  Status Write(std::span<const u8> data, u32 packets);
  Status Finish();

 private:
  Status BeginFile();
  Status OpenFile();
  Status WriteGathered();
  Status WriteResourceHeader();

  const Handle resource_ = nullptr;
  CodecParameters resourceSound_;

  const exporting::DataRef destination_{};
  const FourCC fileType_ = kResource;
  const OlderFile olderFile_ = kIsReplaced;
  formats::OutputFile file_;
  FileSound fileSound_;
  i64 headerAt_ = 0;
  exporting::FileAppender data_{0, 0};
  std::vector<u8> gathered_;  // for the next write

  u32 headerSize_ = 0;
  DataTotals totals_;
};

}  // namespace soundfile
