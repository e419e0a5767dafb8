#pragma once

#include "export/sound/sound_sizes.h"
#include "formats/avi/file_writer.h"
#include "formats/avi/settings.h"
#include "formats/sound_conversion.h"
#include "formats/source_reader.h"

namespace avi {

// Converts a sound source and cuts it into chunks of whole packets.
class SoundExport {
 public:
  explicit SoundExport(const formats::DataSource& source) : reader_(source) {}

  // Fetches the first sound, after which the stream is described.
  Status Begin(const Settings& settings);

  // One chunk with the sound up to the end of so many video frames, or none while that is less
  // than a packet.
  Status WriteChunk(FileWriter& file, i64 videoFrames, Fixed frameRate);
  // Adds the next piece to the one chunk of a file without video.
  Status AppendPiece(FileWriter& file);

  bool Ended() const { return sourceEnded_ && waiting_.size() < sizes_.packetBytes; }
  const SoundStream& Stream() const { return stream_; }

 private:
  Status AskSource(const Settings& settings);
  void CompleteOutput(const SoundBufferRecord& with);
  Status Describe();
  Status DescribeBlocks();
  Status ConvertMore();
  Status BeginDescription();
  Status Append(FileWriter& file, u64 packets);

  formats::SourceReader reader_;
  SoundBufferRecord output_{};
  OwnedHandle codecSettings_;
  exporting::SoundSizes sizes_;
  SoundStream stream_;

  formats::SoundConversion conversion_;
  std::vector<u8> waiting_;
  bool sourceEnded_ = false;

  // The source's time is counted in frames from where its description began, so that no rounding
  // adds up.
  i64 time_ = 0, descriptionTime_ = 0, descriptionFrames_ = 0;
};

}  // namespace avi
