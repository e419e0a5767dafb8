#pragma once

#include <string>

#include "support/status.h"

// The library's texts and dialogs lie outside it, in ".Resources\" beside the module: plain files
// there, localized ones in a folder for the language.
enum class ResourceKind { Localized, Plain };
enum class ResourceExtension { Library, File };  // ".dll" and ".lmr"

// Builds the path that belongs to a module. For a localized file the user's language comes first,
// then English. Answers 0, kFileNotFound (the path is then the last one tried) or kPathTooLong when
// the path and its closing zero need more than size characters.
Status FindResourceFile(const std::string& modulePath, std::size_t size,
                        ResourceExtension extension, ResourceKind kind, bool forceEnglish,
                        std::string* path);
