/*
 * Serves the host's event, mouse, key and tick calls from the input queue and the tick clock.
 * Fetching takes an event out and pending merely looks, while mouse place and held keys are read
 * from the queue's idle event, so they reflect the last event taken.
 */
#include "host/events.h"
#include "standin/dialogs/desktop.h"
#include "standin/dialogs/input_queue.h"
#include "standin/routine_table.h"
#include "standin/system/clock.h"

namespace {

Bool8 Give(const std::optional<Event>& found, Event* event) {
  *event = found.value_or(inputQueue.IdleEvent());
  // A posted event of kind kNone is handed over but still reported as nothing found.
  return found && found->kind != Event::kNone;
}

// For loops that fetch their events themselves.
void Idle() {
  // Next would take an event that is already waiting, and the caller's following fetch would miss
  // it.
  if (!inputQueue.Peek(kEveryEvent)) inputQueue.Next();
  while (const std::optional<Looker> looker = inputQueue.TakeLooker())
    looker->look(FrontDialog(), looker->refCon);
}

void FillKeyMap(u8* map) {
  std::fill_n(map, kKeyMapSize, 0);
  // Bit 59, for example, lands in byte 59 / 8 = 7 as 1 << 3 = 8.
  for (const auto& [modifier, bit] : kModifierKeys)
    if (inputQueue.IdleEvent().modifiers & modifier) map[bit / 8] |= static_cast<u8>(1 << bit % 8);
}

}  // namespace

void ServeEvents(RoutineTable& host) {
  host.Serve(HostEventFetch,
             [](u16 mask, Event* event) { return Give(inputQueue.Take(mask), event); });
  host.Serve(HostEventPending,
             [](u16 mask, Event* event) { return Give(inputQueue.Peek(mask), event); });
  host.Serve(HostEventIdle, Idle);
  host.Serve(HostEventKeyMap, FillKeyMap);
  host.Serve(HostEventMousePosition, [](Point* point) {
    *point = ToLocal(PortOf(CurrentPort()), inputQueue.IdleEvent().where);
  });
  host.Serve(HostEventButtonHeld, [] { return Bool8{inputQueue.ButtonHeld()}; });

  host.Serve(HostEventTickCount, [] { return tickClock.Now(); });
  host.Serve(HostDelayTicks, [](u32 ticks, u32* finalTicks) {
    tickClock.Wait(ticks);
    if (finalTicks) *finalTicks = tickClock.Now();
  });
}
