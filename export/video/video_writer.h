#pragma once

#include "export/video/picture_reader.h"
#include "export/video/video_output.h"
#include "host/files.h"

namespace exporting {

// What both roads share: frames are fetched one for each frame of the output, so that a frame rate
// leaves out or repeats frames of the source.
class VideoWriter : public TrackWriter {
 public:
  i32 KilobitsPerSecond() const override;
  Status AdvanceTo(i64 time) final;  // by one frame
  bool HasReached(i64 time) const final { return time_ >= time; }
  Status Finish() final { return output_.Finish(); }

 protected:
  VideoWriter(const DataSource& source, TrackDestination destination, VideoSettings video,
              bool isSession)
      : TrackWriter(source),
        video_(std::move(video)),
        output_(destination, video_, source.timeScale, isSession) {}

  virtual DataSource::Form RequestForm() const { return DataSource::kPlain; }
  // Before the first frame of a pass, and the first of each new description.
  virtual Status BeginSource(const ExportDataRequest& frame) = 0;
  virtual Status Take(const ExportDataRequest& frame, i32 duration) = 0;
  // A frame that others build on, but that the output does not show. A copy of it lasts until the
  // one that is shown next, and takes that time from the frame before.
  virtual Status TakeOnTheWay(const ExportDataRequest& frame, i64 duration) = 0;
  // Whether Take gets a frame that it had before, and must not decode again.
  bool IsRepeated() const { return reader_.IsRepeated(); }
  virtual Status EndOfFrames() { return kSuccess; }

  void Rewind();
  // Fills in what nobody said of the frame's size.
  void TakeMissingSize(ImageDescHandle description);
  // The time over which a filter runs its course.
  i32 FilterDuration() const;

  VideoSettings video_;
  VideoOutput output_;
  i64 time_ = 0;

 private:
  Status TakeNextFrame();
  Status FetchNext();
  Status FillRange();

  PictureReader reader_{source_};
  i64 stepEnd_ = 0;
};

// Frame by frame through the settings component for images. Only here are samples copied or
// transcoded where they suit.
OwnedTrackWriter NewSequenceWriter(const DataSource& source, TrackDestination destination,
                                   VideoSettings video);

struct SessionChoice {
  bool fetchesTimesOnly = true;        // in passes that need no pictures
  const TmpdRecord* folder = nullptr;  // for what a codec keeps between passes
};

// Through a compression session, which can reorder frames and run passes.
OwnedTrackWriter NewSessionWriter(const DataSource& source, TrackDestination destination,
                                  VideoSettings video, SessionChoice choice);

}  // namespace exporting
