#pragma once

#include "tool/known_dialogs.h"

// Runs a dialog of a resource file without the component that it is for: check boxes switch, radio
// buttons that follow each other make a group, user items are drawn as frames. Nothing when the
// file cannot be used, which is told.
std::optional<DialogAnswer> TryDialog(const char* resourceFile, i16 id);
