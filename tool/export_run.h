#pragma once

#include <functional>

#include "tool/codec_choice.h"

// Starts the export of an open exporter into the file that an alias names.
using ExportWork = std::function<ComponentResult(Instance exporter, Handle alias)>;

// Runs an export with the exporter whose extension the name has, and tells what it wrote. Files
// appear only when all of them are whole. On a terminal the progress is shown; an interrupt breaks
// off. Answers the command's exit code.
int RunExport(const char* name, const CodecChoice& choice, const ExportWork& work);
