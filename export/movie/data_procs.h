#pragma once

#include "export/movie/exporter.h"

// The exporter on both sides of data sources: it takes its clients', and makes them of movies.
namespace exporting {

// Selector 138.
ComponentResult AddDataSource(MovieExporter* exporter, FourCC kind, i32 timeScale, i32* trackId,
                              DataPropertyProc property, DataFetchProc fetch, void* refCon);

// Selectors 256 and 257. A source must be disposed of before the exporter is closed, and is no
// longer written then.
ComponentResult NewDataProcs(MovieExporter* exporter, FourCC kind, i32* timeScale, Movie movie,
                             Track track, i32 start, i32 duration, DataPropertyProc* property,
                             DataFetchProc* fetch, void** refCon);
ComponentResult DisposeDataProcs(MovieExporter* exporter, DataPropertyProc property,
                                 DataFetchProc fetch, void* refCon);

// Selector 139.
ComponentResult Validate(MovieExporter*, Movie movie, Track track, Bool8* valid);

}  // namespace exporting
