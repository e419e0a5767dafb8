#pragma once

#include "export/movie/exporter.h"
#include "export/typed_dictionary.h"

// The exporter's settings as a dictionary with readable keys, which clients keep.
namespace exporting {

// Selector 258: a new dictionary, released by the caller.
ComponentResult GetSettingsDictionary(MovieExporter* exporter, u32, KWDictionary* dictionary);

// Selector 259. kBadParameter for what is not this exporter's; else video, sound and saving are
// each loaded if the settings components take them.
ComponentResult SetSettingsDictionary(MovieExporter* exporter, u32, KWDictionary dictionary);

// The two large parts of it. What is read changes nothing after a failure.
Status WriteVideoEntries(const ExportSettings& settings, DictionaryWriter& entries);
Status ReadVideoEntries(const DictionaryReader& entries, ExportSettings& settings);
Status WriteSoundEntries(const MovieExporter& exporter, DictionaryWriter& entries);
// The flat settings are those of StdAudio where audio settings are used ('hrau'), else of
// StdSound1.
Status ReadSoundEntries(const DictionaryReader& entries, bool mayUseAudioSettings,
                        Bool8& usesAudioSettings, OwnedHandle& flat);

}  // namespace exporting
