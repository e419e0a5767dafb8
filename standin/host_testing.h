#pragma once

#include <gtest/gtest.h>

#include <functional>

#include "standin/dialog_orders.h"
#include "standin/test_orders.h"

// For tests that go through the host. Unlocked handles move whenever they may, and memory is
// aligned to 8 bytes only. What a test leaves behind fails it, with the component call that made
// it; so does input for dialogs that failed or was not used. Components of the makers 'mine' and
// 'test' go with the test.
class HostTest : public testing::Test {
 protected:
  ~HostTest() override {
    for (const FourCC maker : {'mine', 'test'}) {
      const ComponentSpec own{0, 0, maker, 0, 0};
      for (Component next = 0; (next = HostComponentNextMatch(next, &own)) != 0;)
        StandInUnregisterComponent(next);
    }
  }

  void SetUp() override {
    StandInMoveHandles(1);
    StandInAlignToEightOnly(1);
    inUseBefore_ = StandInListMemory(&list_);
  }
  void TearDown() override {
    StandInFailAllocation(-1);
    StandInFailWrite(-1);
    StandInWantLastPassAfter(1);
    StandInSetMainBundle(nullptr, nullptr, 0);
    StandInTakeBeeps();
    StandInLackConstants(0);
    StandInDataHandlersLack(0);
    StandInMoveHandles(0);
    StandInAlignToEightOnly(0);
    const i32 inputLeft = StandInEndInput(&list_);
    if (IsSkipped()) return;  // midway, for lack of a yardstick
    EXPECT_EQ(inputLeft, 0) << list_;
    EXPECT_EQ(StandInListMemory(&list_), inUseBefore_) << list_;
  }

  // Runs an operation with its first allocation failing, then with its second, until all succeed.
  // It may do without some memory, but else it has to answer an error.
  static void FailEachAllocation(const std::function<Status()>& operation) {
    for (i32 failing = 0;; ++failing) {
      ASSERT_LT(failing, 1000);
      const i32 before = StandInAllocationCount();
      StandInFailAllocation(failing);
      const Status status = operation();
      StandInFailAllocation(-1);
      if (StandInAllocationCount() - before <= failing) {
        EXPECT_EQ(status, kSuccess);
        return;
      }
      EXPECT_LE(status, 0) << "allocation " << failing;
    }
  }

  // Runs an operation with the disk full at its first write, then at its second, until it has room.
  // It has to answer an error whenever a write was refused.
  static void FailEachWrite(const std::function<Status()>& operation) {
    for (i32 failing = 0;; ++failing) {
      ASSERT_LT(failing, 1000);
      StandInFailWrite(failing);
      const Status status = operation();
      if (!StandInFailWrite(-1)) {
        EXPECT_EQ(status, kSuccess);
        EXPECT_GT(failing, 0) << "nothing was written";
        return;
      }
      EXPECT_LT(status, 0) << "write " << failing;
    }
  }

 private:
  i32 inUseBefore_ = 0;
  const char* list_ = nullptr;
};
