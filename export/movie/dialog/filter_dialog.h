#pragma once

#include <string>

#include "export/movie/exporter.h"

// The video's filter, which the host's effects service lets the user choose. Both want the
// exporter's resource file open, and make its list of effects when that is first needed.
namespace exporting {

// Both containers of the effect change, or neither does.
void AskForFilter(MovieExporter& exporter, Movie movie, Track track, ExportSettings& settings);

// A line for the summary; empty without a filter that the host knows.
std::string DescribeFilter(MovieExporter& exporter, const ExportSettings& settings);

}  // namespace exporting
