#pragma once

#include "export/video/picture_reader.h"
#include "export/video/video_settings.h"
#include "formats/avi/file_writer.h"
#include "formats/avi/settings.h"
#include "formats/decoded_picture.h"

namespace avi {

// Turns a video source into chunks at a constant rate: decoded and compressed anew, or as they are
// for the codec type 0.
class VideoExport {
 public:
  explicit VideoExport(const exporting::DataSource& source) : reader_(source) {}

  // Fetches the first frame, after which the stream is described. The rate of the movie, if it is
  // not 0, counts when the settings name none.
  Status Begin(const Settings& settings, Fixed movieRate);
  // kEndOfData when there is none left.
  Status WriteFrame(FileWriter& file);

  const VideoStream& Stream() const { return stream_; }
  Fixed FrameRate() const { return frameRate_; }

 private:
  Status ReadSettings(const Settings& settings);
  Status AskSource();
  Status Fetch();
  Status BeginDescription();
  Status BeginCompressing(ImageDescHandle& compressed);
  Status Describe(ImageDescHandle frames);
  Status Compress(FileWriter& file);
  Status Transcode(FileWriter& file, std::span<const u8> frame, u16 sampleFlags);
  Status AddChunk(FileWriter& file, std::span<const u8> frame, u16 sampleFlags);

  bool Copies() const { return video_.spatial.codecType == 0; }

  exporting::PictureReader reader_;
  exporting::VideoSettings video_;
  formats::OutputSize size_;
  Fixed frameRate_ = 0;
  VideoStream stream_;

  formats::DecodedPicture picture_;
  OwnedInstance compressor_;
  OwnedHandle transcoded_;
  Owned<Transcoder, HostImageTranscodeEnd> transcoder_;  // turns 'raw ' frames upside down
  std::vector<u8> alignedFrame_;
  Status firstFetch_ = kSuccess;
};

}  // namespace avi
