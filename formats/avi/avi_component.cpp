#include <numeric>

#include "export/track_search.h"
#include "formats/avi/avi_dialog.h"
#include "formats/avi/avi_export.h"
#include "formats/exporter_properties.h"
#include "formats/movie_sources.h"
#include "host/tracks.h"
#include "runtime/dispatch.h"
#include "support/exported.h"
#include "support/numbers.h"
#include "support/scope_exit.h"

namespace avi {
namespace {

using namespace formats;
using exporting::AnswerCode;

// Whether the first picture of a range is also shown before it, or in a gap before its own time.
bool BeginsWithinPicture(Movie movie, Track track, i32 start) {
  const auto beginsLater = [](Track shown) { return HostTrackGetOffset(shown) > 0; };
  return start > 0 ||
         (track ? beginsLater(track)
                : std::ranges::all_of(exporting::EnabledTracksOfType(movie, 'vide'), beginsLater));
}

// How many pictures a second a movie's source has, as far as its first ones tell; 0 unless that is
// between a tenth and a hundred.
Status FindFrameRate(const DataSource& video, bool beginsWithinPicture, Fixed& rate) {
  constexpr std::size_t kMostPictures = 600;  // whole milliseconds at all usual rates
  const i64 end = DurationOf(video, video.timeScale).value_or(INT64_MAX);
  // A range may begin and end within a picture; such parts count only if there is nothing else.
  std::vector<i64> durations, parts;
  ExportDataRequest picture;
  for (i64 time = 0; durations.size() < kMostPictures;) {
    const Status status = video.Fetch(time, picture, DataSource::kTimesOnly);
    if (status == kOutOfMemory) return status;
    if (status != kSuccess) break;
    const i64 begin = std::exchange(time, time + std::max<i64>(picture.sampleDuration, 1));
    const bool isWhole = time <= end && (begin > 0 || !beginsWithinPicture);
    (isWhole ? durations : parts).push_back(std::min(time, end) - begin);
  }
  if (durations.empty()) durations = std::move(parts);
  rate = 0;
  if (durations.empty()) return kSuccess;

  // Stills tell nothing of the rate, nor do pictures that are held for a second frame or were cut.
  std::ranges::sort(durations);
  std::erase_if(durations, [usual = durations[(durations.size() - 1) / 2]](i64 duration) {
    return 2 * duration > 3 * usual || 3 * duration < 2 * usual;
  });
  const i64 sum = std::accumulate(durations.begin(), durations.end(), i64{0}),
            second = std::ssize(durations) * video.timeScale;
  if (sum * 100 >= second && sum <= second * 10) rate = static_cast<Fixed>((second << 16) / sum);
  return kSuccess;
}

ComponentResult ExportMovie(AviExporter* exporter, Handle dataRef, FourCC refType, Movie movie,
                            Track track, i32 start, i32 duration) {
  if (!movie && track) movie = HostTrackGetMovie(track);
  if (const Status status = ShareSettings(*exporter)) return status;
  MovieSources sources(*exporter, movie, track, start, duration);
  if (exporter->settings.exportsSound)
    if (const Status status = sources.AddIfPresent('soun')) return status;
  if (exporter->settings.exportsVideo)
    if (const Status status = sources.AddIfPresent('vide')) return status;
  const ScopeExit forget([&] { exporter->movieRate = 0; });
  if (const DataSource* const video = sources.Find('vide'))
    if (const Status status =
            FindFrameRate(*video, BeginsWithinPicture(movie, track, start), exporter->movieRate))
      return status;
  return sources.Write(dataRef, refType);
}

ComponentResult ExportSources(AviExporter* exporter, Handle dataRef, FourCC refType) {
  return WriteAvi(*exporter, {dataRef, refType});
}

ComponentResult GetSettings(AviExporter* exporter, AtomContainer* container) {
  if (!container) return kBadParameter;
  OwnedHandle atoms;
  const Status status = SettingsToAtoms(exporter->settings, atoms);
  *container = status == kSuccess ? atoms.Take() : nullptr;
  return status;
}

ComponentResult SetSettings(AviExporter* exporter, AtomContainer container) {
  return container ? SettingsFromAtoms(container, exporter->settings) : kBadParameter;
}

Status AskUser(AviExporter& exporter, Movie movie, Track track) {
  return RunExportDialog(exporter.self, movie, track, exporter.settings);
}

Status Measure(Exporter& exporter, FourCC id, i32& pixels) {
  return MeasureOutput(static_cast<AviExporter&>(exporter).settings, exporter.sizeMovie, id,
                       pixels);
}

using Selectors =
    SelectorTable<On<-13, SetSizeProperty>, On<-12, GetSizeProperty<Measure>>,
                  On<-11, GetSizePropertyInfo>, Version<0x0003001E>, CanDo,
                  On<-2, CloseExporter<AviExporter>>, On<-1, OpenExporter<AviExporter>>,
                  On<129, exporting::ExportToFile<Exporter>>,
                  On<132, exporting::SetProgressProc<Exporter>>,
                  On<134, exporting::DoUserDialog<AviExporter, AskUser>>, On<136, ExportMovie>,
                  On<137, ExportSources>, On<138, AddDataSource<Exporter>>, On<139, Validate>,
                  On<140, GetSettings>, On<141, SetSettings>, On<142, AnswerCode<'avi '>>,
                  On<143, exporting::GetTypeName<Exporter, exporting::FileType::kAvi>>,
                  On<144, AnswerCode<0>>, On<256, NewDataProcs>, On<257, DisposeDataProcs>>;

}  // namespace

EXPORTED ComponentResult SpitAVIComponentDispatch(ComponentParamBlock* block, void* storage) {
  return Dispatch<Selectors>(block, storage);
}

}  // namespace avi
