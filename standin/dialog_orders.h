#pragma once

#include "host/events.h"
#include "host/routine.h"

// How tests and the command use the stand-in's dialogs as people do. All input is posted before the
// call that opens the dialog, and waits in one queue. When that is empty a dialog is cancelled.
// Texts that are answered stay the host's until the next one is.

constexpr char kStepsHelp[] =
    R"(    18              clicks item 18; Option-14 with a key held (Command, Shift, Option, Control)
    5=JPEG  5=#3    chooses an entry of a pop-up, by its text or its number
    7=768           moves a slider
    16=12.5         clicks a field and types over all of its text
    14=30,-10       drags the middle of a user item 30 pixels right and 10 up
    Tab  Command-3  keys: a character, Return, Enter, Escape, Tab, Space, Backspace, Delete, Left, Right
    type=abc        several keys
    Option          holds that key until the next step; as the first step also while the dialog opens
    wait=120        lets ticks pass; else steps are one tick apart, and with wait=0 there together
    colour=FF8000   is the answer of the next colour chooser
    4="1280 x 720"  quotation marks keep spaces inside a step)";

// Is called between two events with the dialog in front, when all that was pending is drawn.
using LookProc = void (*)(Dialog dialog, void* refCon);

// ---- Input ----

// Steps with spaces between them; the procedure, if given, looks before each. Answers what is wrong
// with the text, and then posts nothing.
HOST_ROUTINE(0x7E0001, StandInPostSteps,
             CString(CString steps, MayOmit<LookProc> look, MayOmit<void*> refCon));
// A click into the middle of an item, which passes the filter like any other. Whoever tracks the
// control gives it the value. Unlike a step it may aim at a dimmed or hidden item.
constexpr i16 kKeepValue = INT16_MIN;
HOST_ROUTINE(0x7E0002, StandInPostHitWithValue, void(i16 item, i16 value));
inline void StandInPostHit(i16 item, i16 value = kKeepValue) {
  StandInPostHitWithValue(item, value);
}
// Comes as many ticks after the event posted before it as its `when` is later. Events of kind 0
// between a mouse-down and its mouse-up are the places of a drag.
HOST_ROUTINE(0x7E0003, StandInPostEvent, void(const Event* event));
HOST_ROUTINE(0x7E0004, StandInPostLook, void(LookProc look, void* refCon));
// Answers the next effects dialog, at its second step: that leaves copies of these containers as
// its settings, if they are not 0, and ends with that status. Else it is cancelled at its first
// step.
HOST_ROUTINE(0x7E000F, StandInAnswerEffectsDialog,
             void(AtomContainer settings, AtomContainer secondary, Status ending));
// Empties the queue and lets go of all keys. Answers how much of it failed or was left; the text
// tells of the first.
HOST_ROUTINE(0x7E0006, StandInEndInput, i32(CString* text));

// ---- What the user sees and hears ----

// One of: button "OK", check "Loop" on, radio "Mono" off, popup "JPEG", slider 768, box "Video",
// text "Width:", field "12.5", user; each may end in dimmed. Or hidden, or missing. A user item has
// the text that was last drawn into it, with | between its lines.
HOST_ROUTINE(0x7E0007, StandInDescribeItem, CString(Dialog dialog, i16 item));
// A line for each visible item: its number and its description.
HOST_ROUTINE(0x7E0008, StandInListItems, CString(Dialog dialog));
// A line for each item that leaves the window, lies over another that is no frame around it, or
// has no room for its text or an entry of its menu.
HOST_ROUTINE(0x7E0009, StandInListLayoutFaults, CString(Dialog dialog));
// Of the field that has the focus.
HOST_ROUTINE(0x7E000A, StandInSelectedText, CString(Dialog dialog));
// A new 32-bit offscreen with the window and its title bar, in the window's coordinates.
HOST_ROUTINE(0x7E000B, StandInTakePicture, Status(Dialog dialog, Offscreen* picture));
// The last effects dialog, which has no window: its title, "with a picture" if it had one, and the
// names of the effects that it offered.
HOST_ROUTINE(0x7E0010, StandInDescribeEffectsDialog, CString());
// The id of the cursor that is shown; 0 = the arrow.
HOST_ROUTINE(0x7E000C, StandInCursor, i16());
// Beeps since the last time that it was asked.
HOST_ROUTINE(0x7E000D, StandInTakeBeeps, i32());

// Opens a resource file with that text, and makes it current; -1 when it has problems, which are
// then answered, a line each.
HOST_ROUTINE(0x7E000E, StandInOpenResourceText,
             ResFile(CString text, CString name, CString* problems));
