/*
 * Checks where blocks of different sizes come from, what serves when an allocation fails, and that
 * records in them are aligned, built and destroyed once.
 */
#include "codecs/shell/block_store.h"

#include <algorithm>

#include "host/memory.h"
#include "standin/host_testing.h"

namespace {

using BlockStore = HostTest;

// The header starts the handle's contents, 8 bytes before the block, so a handle is found from
// that address.
bool InTemporaryMemory(void* block) {
  return HostHandleFromContentsA(static_cast<u8*>(block) - 8) != nullptr;
}

// Temporary memory is asked twice: for the handle, and to lock it.
TEST_F(BlockStore, TheSizeChoosesTheSourceAndAnotherServesWhenItFails) {
  struct Case {
    u32 size;
    int failing;
    bool temporary;
  };
  // The sizes lie on both sides of the limit. Failing 0 hits the request for the handle and 1 its
  // lock; -1 lets everything succeed.
  for (const auto [size, failing, temporary] : {Case{0, -1, false},
                                                {32719, -1, false},
                                                {32720, -1, true},
                                                {32719, 0, false},
                                                {32720, 0, false},
                                                {32720, 1, false}}) {
    StandInFailAllocation(failing);
    u8* block = static_cast<u8*>(NewStoreBlock(size));
    ASSERT_NE(block, nullptr);
    HostHandleReleaseA(HostHandleNewA(16));  // would move a handle that is not locked
    EXPECT_EQ(InTemporaryMemory(block), temporary) << size << ", failing " << failing;
    EXPECT_TRUE(std::all_of(block, block + size, [](u8 byte) { return byte == 0; }));
    FreeStoreBlock(block);
  }
  // With the header added, this size would wrap to 4.
  EXPECT_EQ(NewStoreBlock(UINT32_MAX - 3), nullptr);
  FreeStoreBlock(nullptr);
}

TEST_F(BlockStore, RecordsAreAlignedAndGoWithTheirOwner) {
  struct alignas(32) Record {
    explicit Record(int* alive) : count(alive) { ++*count; }
    ~Record() { --*count; }
    int* count;
  };
  int alive = 0;
  Stored<Record> record = NewStored<Record>(&alive);
  EXPECT_EQ(reinterpret_cast<std::uintptr_t>(record.get()) % 32, 0u);
  // The new record is built before the old one goes, so the count reaches 2 and falls back to 1.
  record = NewStored<Record>(&alive);
  EXPECT_EQ(alive, 1);
  record.reset();
  EXPECT_EQ(alive, 0);
}

}  // namespace
