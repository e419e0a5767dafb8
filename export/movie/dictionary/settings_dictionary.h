#pragma once

#include "export/movie/exporter.h"
#include "export/typed_dictionary.h"

// The exporter's settings as a dictionary with readable keys, which clients keep.
namespace exporting {

// Selector 258: a new dictionary, released by the caller.
ComponentResult GetSettingsDictionary(MovieExporter* exporter, u32, KWDictionary* dictionary);

// Selector 259. kBadParameter for what is not this exporter's; else as much is loaded as the
// settings components take.
ComponentResult SetSettingsDictionary(MovieExporter* exporter, u32, KWDictionary dictionary);

// The two large parts of it.
Status WriteVideoEntries(const ExportSettings& settings, DictionaryWriter& entries);
Status ReadVideoEntries(const DictionaryReader& entries, ExportSettings& settings);
Status WriteSoundEntries(const MovieExporter& exporter, DictionaryWriter& entries);
Status ReadSoundEntries(const DictionaryReader& entries, MovieExporter& exporter);

}  // namespace exporting
