#pragma once

#include "standin/dialogs/dialog_window.h"

// Follows the mouse from its press in a control to its release, and gives the control what the user
// chose. Tells whether that is a hit. A choice that can't be made fails its step.
bool TrackControl(DialogWindow& dialog, i16 number);
