#include <cstdio>
#include <string>

#include "host/component_calls.h"
#include "host/memory.h"
#include "tool/commands.h"

namespace {

std::string CodeText(FourCC code) {
  return {static_cast<char>(code >> 24), static_cast<char>(code >> 16),
          static_cast<char>(code >> 8), static_cast<char>(code)};
}

std::string NameText(Handle name) {
  const u8* text = static_cast<const u8*>(*name);
  return {text + 1, text + 1 + text[0]};
}

}  // namespace

int ListComponents(int, char**) {
  const ComponentSpec any{};
  Component component = HostComponentNextMatch(0, &any);
  if (component == 0) {
    std::fputs("lumetra: no components. Lumetra.lms or LumetraAuthoring.lmx is missing.\n", stderr);
    return 1;
  }
  int failures = 0;
  const Handle name = HostHandleNewA(0);
  for (; component != 0; component = HostComponentNextMatch(component, &any)) {
    ComponentSpec spec;
    HostComponentGetDescription(component, &spec, name);
    std::printf("%s %s %s  ", CodeText(spec.type).c_str(), CodeText(spec.subtype).c_str(),
                CodeText(spec.manufacturer).c_str());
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
