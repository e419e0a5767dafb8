#pragma once

#include <memory>
#include <vector>

#include "export/video/picture_reader.h"
#include "formats/dv/stream_kind.h"

namespace dv {

// What the host's compressor for that kind of stream stores of its shape and interlace.
Status GetCompressorSettings(const StreamKind& kind, Handle settings);

// Makes compressed DV pictures of the samples of one description.
class PictureRoad {
 public:
  virtual ~PictureRoad() = default;
  virtual Status Begin(ImageDescHandle, std::span<const u8> /*firstSample*/) { return kSuccess; }
  virtual Status Make(std::span<const u8> sample, std::vector<u8>& picture) = 0;
};

// The pictures of a video source, for one frame of the stream after the other. Those that fit are
// copied; the others are compressed anew, through the host's sessions or its sequences.
class PictureExport {
 public:
  struct Choices {
    StreamKind kind;
    FourCC scaling, usualScaling;  // the second counts where the first is 0
    bool throughSequences;
  };

  PictureExport(const exporting::DataSource& source, const Choices& choices);

  // To a frame of the stream, from 0 and never back; kEndOfData behind the last picture, which then
  // stays.
  Status MoveTo(i64 frame);
  // It stays, with the caller's changes, as long as the source shows the same sample.
  std::span<u8> Picture() { return picture_; }

 private:
  bool CanBeCopied(ImageDescHandle description) const;
  Status ChooseRoad();

  exporting::PictureReader reader_;
  const Choices choices_;
  const i64 end_;  // in the source's scale, as the next
  i64 shownUntil_ = 0;
  std::unique_ptr<PictureRoad> road_;
  std::vector<u8> picture_;
};

}  // namespace dv
