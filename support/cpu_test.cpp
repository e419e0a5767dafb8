/*
 * Nests two processor limits and checks that the end of each restores the level before it.
 */
#include "support/cpu.h"

#include <gtest/gtest.h>

namespace {

TEST(Cpu, ALimitHoldsWhileItLives) {
  const Cpu present = CpuLevel();
  EXPECT_GE(present, Cpu::kSse2);
  {
    const auto outer = LimitCpu(Cpu::kSse2);
    {
      const auto inner = LimitCpu(Cpu::kPlain);
      EXPECT_EQ(CpuLevel(), Cpu::kPlain);
    }
    // The inner limit has ended here.
    EXPECT_EQ(CpuLevel(), Cpu::kSse2);
  }
  EXPECT_EQ(CpuLevel(), present);
}

}  // namespace
