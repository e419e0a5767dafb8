#pragma once

#include "host/events.h"
#include "standin/dialogs/dialog_window.h"

// The item that Return, Enter, Escape or Command-period hits; 0 for other events and dimmed items.
i16 StandardKeyHit(const DialogWindow& dialog, const Event& event);

// Gives events to the filter, which may be null, and to the items, until one is hit. When input
// has run out it answers Cancel and OK in turn, so that no dialog stays open.
i16 RunUntilHit(DialogWindow& dialog, DialogFilterProc filter);
