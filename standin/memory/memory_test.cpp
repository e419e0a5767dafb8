/*
 * Checks the memory routines as a client sees them: moving and locking, replacing bytes, ordered
 * failures, growth, null handles and alignment. The tests share the state of one heap and rely on
 * HostTest to begin with moving and 8-byte alignment switched on, since they do not do so
 * themselves.
 */
#include <cstring>
#include <string>
#include <vector>

#include "host/owned_handle.h"
#include "standin/host_testing.h"

using HostMemory = HostTest;

namespace {

// The contents have no zero at the end, so the length must come from the handle.
std::string TextIn(Handle handle) { return {static_cast<char*>(*handle), HostHandleSize(handle)}; }
OwnedHandle HandleOf(const char* text) {
  OwnedHandle handle;
  HostHandleFromBytes(text, handle.Out(), static_cast<u32>(std::strlen(text)));
  return handle;
}

}  // namespace

TEST_F(HostMemory, UnlockedHandlesMoveAndLockedOnesStay) {
  const OwnedHandle loose = HandleOf("loose"), held = HandleOf("held");
  const HandleLock lock(held.Get());
  const void *looseBefore = *loose.Get(), *heldBefore = *held.Get();
  // Allocating is what makes the unlocked handles move; its size does not matter.
  const OwnedHandle another(HostHandleNewA(1));
  EXPECT_NE(*loose.Get(), looseBefore);
  EXPECT_EQ(*held.Get(), heldBefore);
  EXPECT_EQ(TextIn(loose.Get()), "loose");

  EXPECT_EQ(HostHandleResize(held.Get(), 100), kOutOfMemory) << "a locked handle cannot grow";
  EXPECT_EQ(TextIn(held.Get()), "held");
  // The next counted allocation would fail. Shrinking is not counted, so the order is still open
  // after both calls and has to be withdrawn with -1.
  StandInFailAllocation(0);
  EXPECT_EQ(HostHandleResize(held.Get(), 2), kSuccess) << "shrinking needs no memory";
  EXPECT_EQ(HostHandleResize(loose.Get(), 2), kSuccess);
  StandInFailAllocation(-1);
  EXPECT_EQ(*held.Get(), heldBefore);
  EXPECT_EQ(TextIn(loose.Get()), "lo");
}

TEST_F(HostMemory, ReplacesBytesInAHandle) {
  struct Case {
    u32 offset;
    const char* pattern;
    u32 patternLength;
    const char* replacement;
    const char* result;
    i32 answer;
    Status status;
  };
  // The second case searches from index 2, in "cabc", and finds "bc" at 4; with nothing put in,
  // the answer is 4. Without a pattern, 5 bytes from offset 1 reach exactly the end of the 6, and
  // one more is refused, as is an offset of 7.
  for (const Case& c : {
           Case{0, "bc", 2, "XYZ", "aXYZabc", 4, kSuccess},
           Case{2, "bc", 2, "", "abca", 4, kSuccess},
           Case{0, "zz", 2, "X", "abcabc", -1, kSuccess},
           Case{1, nullptr, 0, "--", "a--bcabc", 3, kSuccess},
           Case{1, nullptr, 5, "", "a", 1, kSuccess},
           Case{1, nullptr, 6, "", "abcabc", -1, kBadParameter},
           Case{7, nullptr, 0, "x", "abcabc", -1, kBadParameter},
       }) {
    const OwnedHandle text = HandleOf("abcabc");
    Status status = 1;
    EXPECT_EQ(
        HostHandleReplaceBytes(text.Get(), c.offset, c.pattern, c.patternLength, c.replacement,
                               static_cast<u32>(std::strlen(c.replacement)), &status),
        c.answer);
    EXPECT_EQ(status, c.status);
    EXPECT_EQ(TextIn(text.Get()), c.result);
  }
}

TEST_F(HostMemory, OneAllocationFailsWhenToldTo) {
  // Lets one allocation through and fails the next; the third works again because the order is
  // spent.
  StandInFailAllocation(1);
  void* first = HostBlockNewA(8);
  EXPECT_NE(first, nullptr);
  EXPECT_EQ(HostHandleNewA(8), nullptr);
  EXPECT_EQ(HostMemoryErrorA(), kOutOfMemory);
  const OwnedHandle third(HostHandleNewA(8));
  EXPECT_TRUE(third);
  StandInFailAllocation(0);
  EXPECT_EQ(HostHandleNewA(8), nullptr);
  HostHandleSetState(third.Get(), 0);
  EXPECT_EQ(HostMemoryErrorA(), kOutOfMemory) << "giving a state back does not hide it";
  HostBlockRelease(first);
  EXPECT_EQ(HostBlockNewZeroed(0x10000, 0x10000), nullptr) << "the product passes 32 bits";
}

TEST_F(HostMemory, GrowthCanFailAlsoWhereThereIsRoom) {
  // Moving would cut each capacity down to the size and leave no room to grow into.
  StandInMoveHandles(0);
  const OwnedHandle handle = HandleOf("abcd");
  ASSERT_EQ(HostHandleAppend("e", handle.Get(), 1), kSuccess);
  // Without the sanitizer, the first append raised the capacity from 4 to 8, so "f" has room. It
  // is counted all the same and fails, leaving "abcde" for the second try.
  StandInFailAllocation(0);
  EXPECT_EQ(HostHandleAppend("f", handle.Get(), 1), kOutOfMemory);
  EXPECT_EQ(HostHandleAppend("f", handle.Get(), 1), kSuccess);
  EXPECT_EQ(TextIn(handle.Get()), "abcdef");
}

TEST_F(HostMemory, ThereIsNothingToDoWithoutAHandle) {
  EXPECT_NE(HostHandleResize(nullptr, 1), kSuccess);
  EXPECT_NE(HostHandleAppend("x", nullptr, 1), kSuccess);
  EXPECT_EQ(HostHandleSize(nullptr), 0u);
  EXPECT_EQ(HostHandleDuplicate(nullptr), nullptr);
  // Duplicating null set this status, after the two refusals above had left an error.
  EXPECT_EQ(HostMemoryErrorA(), kSuccess);
  HostHandleLock(nullptr);
  HostHandleRelease(nullptr);
  HostBlockResizeA(nullptr, 1);
}

TEST_F(HostMemory, IsAlignedTo8BytesAndNoMoreAlsoAfterMovingAndShrinking) {
  std::vector<OwnedHandle> handles;
  for (u32 size = 1; size < 200; size += 7) {
    handles.emplace_back(HostHandleNewA(2 * size));
    // Shrinking resizes the memory itself, which must keep its offset of 8. The inner loop looks
    // at all earlier handles again, as each new one moves them.
    HostHandleResize(handles.back().Get(), size);
    for (const OwnedHandle& handle : handles)
      EXPECT_EQ(reinterpret_cast<std::uintptr_t>(*handle.Get()) % 16, 8u);
  }
}
