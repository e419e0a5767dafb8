#include <string>
#include <vector>

#include "host/component_calls.h"
#include "standin/host_testing.h"
#include "support/code_text.h"

namespace {

std::vector<Component> AllComponents() {
  std::vector<Component> components;
  const ComponentSpec any{};
  for (Component next = HostComponentNextMatch(0, &any); next != 0;
       next = HostComponentNextMatch(next, &any))
    components.push_back(next);
  return components;
}

std::string NameOf(Component component) {
  ComponentSpec spec;
  HostComponentGetDescription(component, &spec);
  return CodeText(spec.type) + " " + CodeText(spec.subtype);
}

}  // namespace

using EveryComponent = HostTest;

TEST_F(EveryComponent, OpensAndSaysWhatItCanDo) {
  const std::vector<Component> components = AllComponents();
  ASSERT_FALSE(components.empty());
  for (const Component component : components) {
    SCOPED_TRACE(NameOf(component));
    Instance instance = 0;
    ASSERT_EQ(HostComponentOpenInstanceOut(component, &instance), kSuccess);
    EXPECT_GT(CallComponentVersion(instance), 0);
    EXPECT_EQ(CallComponentCanDo(instance, -1), 1);
    EXPECT_EQ(CallComponentCanDo(instance, 0x7000), 0);
    EXPECT_EQ(HostComponentCloseInstance(instance), kSuccess);
  }
}

TEST_F(EveryComponent, AnswersAnErrorForEachAllocationThatFailsWhileItOpens) {
  for (const Component component : AllComponents()) {
    SCOPED_TRACE(NameOf(component));
    const auto openAndClose = [component] {
      Instance instance = 0;
      const Status status = HostComponentOpenInstanceOut(component, &instance);
      HostComponentCloseInstance(instance);
      return status;
    };
    openAndClose();  // what is built once is there
    FailEachAllocation(openAndClose);
  }
}
