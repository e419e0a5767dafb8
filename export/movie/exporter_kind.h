#pragma once

#include "export/sources/movie_source.h"

namespace exporting {

struct MovieExporter;

// All that the two movie exporters do differently, besides which selectors they have.
struct ExporterKind {
  Status (*openSource)(MovieExporter& exporter, FourCC kind, const Selection& selection,
                       OwnedSource& source);
  bool (*isSeen)(Movie movie, Track track);
  std::span<const FourCC> unansweredQuestions = {}, missingProperties = {}, fixedProperties = {};
  bool tellsSkipping = false;  // its video answers 'mpso' as its property 'skip' says
  FourCC fileType = 0;         // 0 = none is set
  u32 flattenCreateFlags = 0;
};

extern const ExporterKind kMovieExporterKind, kOlderMovieExporterKind;

}  // namespace exporting
