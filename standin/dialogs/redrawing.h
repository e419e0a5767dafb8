#pragma once

#include "standin/dialogs/dialog_window.h"

// Only what is pending is drawn again. The host's own items become so whenever they change; a user
// item when it comes, goes or moves, else only when its dialog asks for it.

bool NeedsUpdate(DialogWindow& dialog);

// In between, the clip is what was pending, and that is erased.
void BeginUpdate(DialogWindow& dialog);
void EndUpdate(DialogWindow& dialog);
// The whole of it: frames and other user items first, then the rest.
void Update(DialogWindow& dialog);

void DrawControls(const DialogWindow& dialog, const Region& region);

// A new offscreen with the window, its frame and the cursor, unless that is the arrow.
Status TakePicture(const DialogWindow& dialog, Point mouse, Offscreen* picture);
