#include "standin/routine_table.h"

#include <cstdio>
#include <cstdlib>

#include "standin/areas.h"
#include "standin/own_components.h"

namespace {

[[noreturn]] void Stop(const char* what, const char* name, u32 number) {
  std::fprintf(stderr, "Lumetra.lms: %s: %s (0x%06X)\n", what, name, number);
  std::abort();
}

}  // namespace

HostRoutineAddress RoutineTable::Find(u32 number, const char* name) const {
  const u32 table = number >> 16, routine = number & 0xFFFF;
  const HostRoutineAddress address =
      table < kTables && routine < kRoutines ? addresses_[table][routine] : nullptr;
  if (!address) Stop("this host does not serve", name, number);
  return address;
}

void RoutineTable::Enter(u32 number, const char* name, HostRoutineAddress address) {
  const u32 table = number >> 16, routine = number & 0xFFFF;
  if (table >= kTables || routine >= kRoutines || addresses_[table][routine])
    Stop("the routine's number is taken or too large", name, number);
  addresses_[table][routine] = address;
}

const RoutineTable& HostRoutines() {
  // Most of its pages stay empty, and as a static object's they are never touched.
  static constinit RoutineTable table;
  [[maybe_unused]] static const bool isFilled = [] {
    ServeAreas(table);
    RegisterOwnComponents();
    return true;
  }();
  return table;
}

HostRoutineAddress FindHostRoutine(u32 number, const char* name) {
  return HostRoutines().Find(number, name);
}
