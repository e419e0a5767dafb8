#pragma once

#include <optional>
#include <vector>

#include "export/track_writer.h"
#include "export/video/chunk_rules.h"
#include "export/video/video_settings.h"

namespace exporting {

// The end of both roads: writes frames into the file, and refers to them from the track in chunks.
class VideoOutput {
 public:
  struct Frame {
    std::span<const u8> data;
    i64 duration;
    u16 flags = 0;
    i64 displayOffset = 0;
  };

  // Sessions may reorder frames, which only the host's sample tables can tell. Their chunks last up
  // to a second, the others half as long.
  VideoOutput(TrackDestination destination, const VideoSettings& video, i32 timeScale,
              bool ofSession)
      : destination_(destination), video_(video), timeScale_(timeScale), ofSession_(ofSession) {}

  // The first description does so too, but a session may hold its first frames back for long, and
  // tracks that are made later lie in front.
  Status MakeTrack();

  // For the frames that follow. The description stays the caller's, and must last until the next
  // Flush.
  Status Describe(ImageDescHandle description);
  bool IsDescribed() const { return description_ != nullptr; }

  Status Write(const Frame& frame);
  // For a frame that the compressor has dropped: the one before it lasts longer.
  void LengthenLast(i64 duration);

  // When the source has ended and all its frames are written.
  Status EndStream();

  // Hands all that was written to the media, and forgets the description.
  Status Flush();
  Status Finish();

 private:
  struct Sample {
    i64 offset, duration, displayOffset;
    u32 size;
    u16 flags;
  };

  bool IsMpeg4() const;
  Status AskForChunkLimits();
  Status AdmitLast();
  Status CloseChunk();
  Status AddAsReferences() const;
  Status AddAsTable() const;

  const TrackDestination destination_;
  const VideoSettings& video_;
  const i32 timeScale_;
  const bool ofSession_;

  NewTrack track_;
  ImageDescHandle description_ = nullptr;
  std::optional<FourCC> limitsCodec_;
  ChunkRules::Limits limits_;
  ChunkRules rules_;
  std::vector<Sample> chunk_;
  std::optional<Sample> last_;  // in no chunk yet, since it may still grow longer
};

}  // namespace exporting
