#pragma once

#include "export/data_file.h"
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
  // A file, from the present end of what the handler has open for writing.
  SoundOutput(Instance handler, FourCC fileType) : handler_(handler), fileType_(fileType) {}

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
  Status WriteGathered();
  Status WriteFileHeader();
  Status WriteResourceHeader();

  const Handle resource_ = nullptr;
  CodecParameters resourceSound_;

  const Instance handler_ = 0;
  const FourCC fileType_ = kResource;
  FileSound fileSound_;
  i64 headerAt_ = 0;
  exporting::FileAppender data_{0, 0};
  std::vector<u8> gathered_;  // for the next write

  u32 headerSize_ = 0;
  DataTotals totals_;
};

}  // namespace soundfile
