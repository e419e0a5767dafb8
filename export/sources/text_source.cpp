/*
 * Serves the text samples of one track, each on its own with a duration that reaches to the next.
 * OpenTextSource settles which track that is before it creates the source, and Open then takes
 * over the selection. Afterwards Answer tells the properties read from the track and leaves other
 * codes to MovieSource, while Deliver fetches the samples.
 */
#include "export/sources/text_source.h"

#include "export/sources/sample_buffer.h"
#include "export/times.h"
#include "runtime/property_table.h"
#include "support/numbers.h"

namespace exporting {
namespace {

class TextSource final : public MovieSource {
 public:
  TextSource() : MovieSource('text') {}

 private:
  bool NeedsOwnCopy() const override { return true; }

  Status Answer(FourCC code, void* value) override {
    Fixed width = 0, height = 0;
    Matrix matrix{};
    switch (code) {
      case 'swid':
      case 'shgt':
        HostTrackGetDimensions(track_, &width, &height);
        StorePropertyValue(value, code == 'swid' ? width : height);
        return kSuccess;
      case 'tlng':
        StorePropertyValue(value, HostMediaGetLanguage(HostTrackMedia(track_)));
        return kSuccess;
      case 'tlyr':
        StorePropertyValue(value, HostTrackGetLayer(track_));
        return kSuccess;
      case 'tmtx':
        HostTrackMatrix(track_, &matrix);
        StorePropertyValue(value, matrix);
        return kSuccess;
      default:
        return MovieSource::Answer(code, value);
    }
  }

  Status Deliver(i64 time, ExportDataRequest& request) override {
    if (const i32 first = HostTrackGetOffset(track_); time < first) {
      // Rounded up, so that the time asked for next is not still before the track. With 100 units
      // of 600 to go and a request in 1000, 166 would convert back to 99, so it becomes 167.
      request.requestedTime = Saturate<i32>(RescaledUp(first - start_, scale_, request.timeScale));
      request.actualTime = first;
      return kAskAgainLater;
    }
    const i32 mediaTime = HostTrackMapTimeToMedia(static_cast<i32>(time), track_);
    if (const Status status = sample_.Read(HostTrackMedia(track_), mediaTime, request))
      return AsFailure(status);
    // Counted only after a successful read. Samples with flags 0, 1 and 0 get the seeds 1, 1 and
    // 2.
    if (request.sampleFlags == 0) ++seed_;
    request.descriptionSeed = seed_;
    request.sampleCount = 1;
    request.sampleDuration = DurationUntil(NextSampleTime(time), request);
    return kSuccess;
  }

  SampleBuffer sample_;
  i32 seed_ = 0;
};

}  // namespace

Status OpenTextSource(Selection selection, bool chapters, SettingsQuery settings,
                      OwnedSource& source) {
  // A track that was selected is taken as it is, and `chapters` then has no effect.
  if (!selection.track) {
    Tracks tracks = chapters ? ChapterTracks(selection.movie, 'text')
                             : EnabledTracksOfType(selection.movie, 'text');
    if (chapters) std::erase_if(tracks, HostTrackIsEnabled);
    if (tracks.empty()) return kNoTrack;
    selection.track = tracks.front();
  }
  source = std::make_unique<TextSource>();
  return source->Open(selection, std::move(settings));
}

}  // namespace exporting
