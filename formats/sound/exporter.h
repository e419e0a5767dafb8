#pragma once

#include <functional>

#include "export/data_file.h"
#include "export/exporter_selectors.h"
#include "export/progress.h"
#include "export/sources/movie_source.h"
#include "formats/sound/sound_output.h"
#include "runtime/instance_record.h"
#include "runtime/selector_table.h"

// The shell that both exporters of sound files share. It finds out where the sound goes; how it is
// made is each one's own.
namespace soundfile {

struct MovieRange {
  Movie movie;
  Track track;  // 0 for all that are heard
  i32 start, duration;

  i64 End() const { return i64{start} + duration; }
};

// An exporter's own record derives from this, and from nothing else. It has a member
//
//   Status ExportMovie(const MovieRange& range, SoundOutput& output);
struct Exporter {
  Instance self;
  exporting::ProgressClient progress;
  FourCC fileType = 0;
  std::optional<exporting::DataSource> source;
};

// For selector -1; null without memory.
template <class Record>
Record* NewExporter(Instance self) {
  Record* const exporter = NewInstanceRecord<Record>(self);
  if (ComponentSpec own{}; exporter && HostComponentGetDescription(self, &own) == kSuccess)
    exporter->fileType = own.subtype;
  return exporter;
}

using SoundProducer = std::function<Status(SoundOutput&)>;
// The sound follows what the file holds, as SoundOutput::kIsFollowed has it.
Status WriteToDataRef(FourCC fileType, exporting::DataRef file, const SoundProducer& produce);

template <class Record>
ComponentResult Close(Record* exporter, Instance) {
  return FreeInstanceRecord(exporter);
}

template <class Record>
ComponentResult ExportToHandle(Record* exporter, Handle resource, Movie movie, Track track,
                               i32 start, i32 duration) {
  if (exporter->fileType != kResource || !resource) return kBadParameter;
  SoundOutput output(resource);
  return exporter->ExportMovie({movie, track, start, duration}, output);
}

template <class Record>
ComponentResult ExportToDataRef(Record* exporter, Handle dataRef, FourCC refType, Movie movie,
                                Track track, i32 start, i32 duration) {
  return WriteToDataRef(exporter->fileType, {dataRef, refType}, [&](SoundOutput& output) {
    return exporter->ExportMovie({movie, track, start, duration}, output);
  });
}

ComponentResult ExportToFile(Exporter* exporter, const FileSpec* file, Movie movie, Track track,
                             i32 start, i32 duration);
ComponentResult AddDataSource(Exporter* exporter, FourCC kind, i32 timeScale, i32* trackId,
                              DataPropertyProc property, DataFetchProc fetch, void* refCon);
ComponentResult GetExtension(Exporter* exporter, FourCC* extension);
ComponentResult GetTypeName(Exporter* exporter, u8* name);

// The rows that both have, and an exporter's own: -1, -13 to -11, 133, 134, 137 and 139 to 141.
template <class Record, class... Own>
using ExporterSelectors =
    SelectorTable<Version<0x0003001E>, CanDo, On<-2, Close<Record>>,
                  On<128, ExportToHandle<Record>>, On<129, ExportToFile>,
                  On<132, exporting::SetProgressProc<Exporter>>, On<136, ExportToDataRef<Record>>,
                  On<138, AddDataSource>, On<142, GetExtension>, On<143, GetTypeName>, Own...>;

}  // namespace soundfile
