/*
 * Answers capability queries from a table that starts with two entries and that tests can extend
 * or overwrite.
 */
#include "host/runtime_services.h"

#include <map>

#include "standin/routine_table.h"
#include "standin/test_orders.h"

namespace {
std::map<FourCC, u32> capabilities{{'appr', 1}, {'snd ', 12}};
}

void ServeRuntime(RoutineTable& host) {
  host.Serve(HostCapabilityQuery, [](FourCC selector, u32* response) -> Status {
    const auto found = capabilities.find(selector);
    // An unknown selector leaves the response untouched, so callers must look at the status first.
    if (found == capabilities.end()) return kBadParameter;
    *response = found->second;
    return kSuccess;
  });
  host.Serve(HostRuntimeIsInitialised, [] { return Bool8{0}; });
  host.Serve(HostRuntimeIdle, [] {});

  host.Serve(StandInSetCapability,
             [](FourCC selector, u32 response) { capabilities[selector] = response; });
}
