#include "host/component_calls.h"
#include "runtime/all_components_testing.h"
#include "standin/host_testing.h"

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
