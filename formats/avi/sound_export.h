#pragma once

#include "export/sound/sound_runs.h"
#include "export/sound/sound_sizes.h"
#include "formats/avi/file_writer.h"
#include "formats/avi/settings.h"
#include "formats/sound_conversion.h"

namespace avi {

// Converts a sound source and cuts it into chunks of whole packets.
class SoundExport {
 public:
  explicit SoundExport(const exporting::DataSource& source) : source_(source), runs_(source) {}

  // Fetches the first sound, after which the stream is described.
  Status Begin(const Settings& settings);

  // One chunk with the sound up to the end of so many video frames, or none while that is less
  // than a packet.
  Status WriteChunk(FileWriter& file, i64 videoFrames, Fixed frameRate);
  // Adds the next piece to the one chunk of a file without video.
  Status AppendPiece(FileWriter& file);

  bool Ended() const { return sourceEnded_ && Waiting().size() < sizes_.packetBytes; }
  const SoundStream& Stream() const { return stream_; }

 private:
  Status AskSource(const Settings& settings);
  void CompleteOutput(const SoundBufferRecord& with);
  Status Describe();
  Status DescribeBlocks();
  Status ConvertMore();
  Status BeginRun();
  std::span<const u8> Waiting() const { return std::span(converted_).subspan(written_); }
  Status Append(FileWriter& file, u64 packets);

  const exporting::DataSource source_;
  exporting::SoundRuns runs_;
  SoundBufferRecord output_{};
  OwnedHandle codecSettings_;
  exporting::SoundSizes sizes_;
  SoundStream stream_;

  formats::SoundConversion conversion_;
  std::vector<u8> converted_;
  std::size_t written_ = 0;  // of those bytes
  bool sourceEnded_ = false;
};

}  // namespace avi
