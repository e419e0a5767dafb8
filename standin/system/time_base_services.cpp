#include "host/runtime_services.h"
#include "standin/memory/objects.h"
#include "standin/routine_table.h"
#include "standin/system/time_base.h"

// Nothing runs by a time base here, so it only keeps what it was told.
void ServeTimeBases(RoutineTable& host) {
  host.Serve(HostTimeBaseCreate, [] { return NewObject<TimeBaseRecord>(); });
  host.Serve(HostTimeBaseSetRate, [](TimeBase timeBase, Fixed rate) {
    if (Alive(timeBase)) timeBase->rate = rate;
  });
  host.Serve(HostTimeBaseSetTime, [](TimeBase timeBase, i32 value, i32 scale) {
    if (Alive(timeBase)) timeBase->time = {value, scale, nullptr};
  });
  host.Serve(HostTimeBaseDispose, [](TimeBase timeBase) { DeleteObject(timeBase); });
}
