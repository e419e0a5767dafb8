/*
 * Prints a line for each registered component, opening it for a moment to ask its version. One
 * that does not open is told in its line and makes the exit code 1, but the list goes on.
 */
#include <cstdio>
#include <string>

#include "host/component_calls.h"
#include "host/handle_bytes.h"
#include "host/length_prefixed.h"
#include "support/code_text.h"
#include "tool/commands.h"
#include "tool/registered.h"

namespace {

std::string NameText(Handle name) { return std::string(TextInField(HandleBytes(name))); }

}  // namespace

int ListComponents(int count, char**) {
  if (count != 0) return 2;
  int failures = 0;
  // One handle takes the name of each component in turn, so it is released only after the loop.
  const Handle name = HostHandleNewA(0);
  for (const Component component : RegisteredAs(0)) {
    ComponentSpec spec;
    HostComponentGetDescription(component, &spec, name);
    std::printf("%s %-8s %s  ", CodeText(spec.type).c_str(), CodeText(spec.subtype).c_str(),
                CodeText(spec.manufacturer).c_str());
    // Set only when opening succeeds, so only that branch uses and closes it.
    Instance instance;
    if (const Status status = HostComponentOpenInstanceOut(component, &instance)) {
      std::printf("does not open: %d  ", status);
      ++failures;
    } else {
      std::printf("version %08X  ", static_cast<u32>(CallComponentVersion(instance)));
      HostComponentCloseInstance(instance);
    }
    std::printf("%s\n", NameText(name).c_str());
  }
  HostHandleRelease(name);
  return failures == 0 ? 0 : 1;
}
