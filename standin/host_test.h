#pragma once

#include <gtest/gtest.h>

#include "standin/controls.h"

// For tests that go through the host. Unlocked handles move whenever they may, and memory that a
// test leaves behind fails it, with the component call that made it.
class HostTest : public testing::Test {
 protected:
  void SetUp() override {
    StandInMoveHandles(1);
    inUseBefore_ = StandInListMemory(&list_);
  }
  void TearDown() override {
    StandInFailAllocation(-1);
    EXPECT_EQ(StandInListMemory(&list_), inUseBefore_) << list_;
    StandInMoveHandles(0);
  }

 private:
  i32 inUseBefore_ = 0;
  const char* list_ = nullptr;
};
