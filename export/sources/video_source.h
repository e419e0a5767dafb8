#pragma once

#include "export/sources/movie_source.h"

namespace exporting {

// A source of frames, which can also tell their number and their times alone.
class VideoSource : public MovieSource {
 protected:
  VideoSource() : MovieSource('vide') {}

  // Whether frames of the rate that was chosen last whole units of a scale; without one, any scale
  // will do. Throws std::bad_alloc.
  bool RateFits(i64 scale) const;
  // When the frame of that time ends; always later.
  virtual i64 NextFrameTime(i64 time) const = 0;
  // Fills in data, size, description and seed, and the flags where there are any.
  virtual Status DeliverFrame(i64 time, ExportDataRequest& request) = 0;

 private:
  void EndAfter(i64 lastUnit) final;
  Status Answer(FourCC code, void* value) final;
  Status Deliver(i64 time, ExportDataRequest& request) final;
  i64 BehindShortGap(i64 time) const;

  i64 lastPictureEnd_ = 0;  // of a range that ends within the content
};

// The samples of one track as they are stored; a gap is an empty picture.
OwnedSource NewSampleSource();
// The movie as it is drawn, in pixels of 32 bits.
OwnedSource NewRenderingSource(FourCC pixelFormat = 32);

}  // namespace exporting
