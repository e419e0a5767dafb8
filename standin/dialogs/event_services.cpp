#include "host/events.h"
#include "standin/routine_table.h"
#include "standin/system/clock.h"

void ServeEvents(RoutineTable& host) {
  host.Serve(HostEventTickCount, [] { return tickClock.Now(); });
  host.Serve(HostDelayTicks, [](u32 ticks, u32* finalTicks) {
    tickClock.Wait(ticks);
    if (finalTicks) *finalTicks = tickClock.Now();
  });
}
