#pragma once

#include "export/exporter_selectors.h"
#include "export/progress.h"
#include "formats/data_sources.h"
#include "host/owned_instance.h"
#include "runtime/instance_record.h"

// What the exporters of other formats share. They do not read a movie themselves: each opens the
// movie exporter as its child, gets data sources from it (movie_sources.h), and writes its file
// (output_file.h) from whatever sources it has (picture_reader.h, sound_runs.h).
namespace formats {

// An exporter's own record derives from this, and from nothing else.
struct Exporter {
  Instance self;
  exporting::ProgressClient progress;
  OwnedInstance child;
  DataSources sources;
  Movie exportedMovie = nullptr;  // by selector 136, while its MovieSources last
  Movie sizeMovie = nullptr;  // 'pfsm': the movie of which the size properties speak
};

Status OpenChild(Exporter& exporter);

// Selectors -1 and -2.
template <class Record>
ComponentResult OpenExporter(void*, Instance self) {
  Record* const exporter = NewInstanceRecord<Record>(self);
  return exporter ? OpenChild(*exporter) : kOutOfMemory;
}
template <class Record>
ComponentResult CloseExporter(Record* exporter, Instance) {
  return FreeInstanceRecord(exporter);
}

// Selector 138, for any record with a member `DataSources sources`.
template <class Record>
ComponentResult AddDataSource(Record* exporter, FourCC kind, i32 timeScale, i32* trackId,
                              DataPropertyProc property, DataFetchProc fetch, void* refCon) {
  return exporter->sources.Add({kind, timeScale, property, fetch, refCon}, trackId);
}

// Selector 139: what the child says; or that, and whether there are pictures.
ComponentResult Validate(Exporter* exporter, Movie movie, Track track, Bool8* valid);
ComponentResult ValidatePictures(Exporter* exporter, Movie movie, Track track, Bool8* valid);

// Selectors 256 and 257, which the child answers. A source that is gone is no longer written.
ComponentResult NewDataProcs(Exporter* exporter, FourCC kind, i32* timeScale, Movie movie,
                             Track track, i32 start, i32 duration, DataPropertyProc* property,
                             DataFetchProc* fetch, void** refCon);
ComponentResult DisposeDataProcs(Exporter* exporter, DataPropertyProc property, DataFetchProc fetch,
                                 void* refCon);

}  // namespace formats
