#include "host/runtime_services.h"
#include "host/sound.h"
#include "standin/dialog_orders.h"
#include "standin/dialogs/desktop.h"
#include "standin/routine_table.h"

// What the user notices beside the windows: the cursor and the beep.

namespace {

i32 beeps = 0;

// The host's own cursor lies in no heap, where it would count as left behind.
void* busyCursor = nullptr;

void SetCursor(Handle cursor) {
  if (cursor == &busyCursor)
    shownCursor = {kBusyCursor,
                   {3, 3},
                   {"XXXXXXX", " X...X ", "  X.X  ", "   X   ", "  X.X  ", " XXXXX ", "XXXXXXX"}};
  else if (heap.IsHandle(cursor))
    shownCursor = CursorIn(heap.Contents(cursor)).value_or(shownCursor);
}

}  // namespace

void ServeSignals(RoutineTable& host) {
  host.Serve(HostCursorGet, [](i16 id) { return id == kBusyCursor ? &busyCursor : nullptr; });
  host.Serve(HostCursorSet, SetCursor);
  host.Serve(HostCursorSetArrow, [] { shownCursor = {kArrowCursor, {}, {}}; });
  host.Serve(StandInCursor, [] { return shownCursor.id; });

  host.Serve(HostSoundBeep, [](i16) { ++beeps; });
  host.Serve(StandInTakeBeeps, [] { return std::exchange(beeps, 0); });
}
