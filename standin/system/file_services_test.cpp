#include <array>
#include <cstring>

#include "host/files.h"
#include "os/files.h"
#include "standin/host_testing.h"
#include "standin/system/disk.h"
#include "support/temporary_folder.h"
#include "support/yardstick_testing.h"

using HostFiles = HostTest;

TEST_F(HostFiles, AreReadWrittenAndNeverEmptiedByMistake) {
  const TemporaryFolder folder;
  FileSpec file{};
  std::strcpy(file.path, PathText(folder / "file").c_str());

  constexpr i8 read = 1, write = 3;
  i16 reference = 0;
  u32 count = 3;
  ASSERT_EQ(HostFileOpen(&file, write, &reference), kSuccess);
  EXPECT_EQ(HostFileWrite(reference, &count, "abc"), kSuccess);
  EXPECT_EQ(HostFileClose(reference), kSuccess);
  EXPECT_NE(HostFileWrite(reference, &count, "abc"), kSuccess) << "it is closed";
  for (const i8 unknown : {0, 2, -1})
    EXPECT_EQ(HostFileOpen(&file, unknown, &reference), kBadParameter);

  const char* list;
  const i32 inUse = StandInListMemory(&list);
  ASSERT_EQ(HostFileOpen(&file, read, &reference), kSuccess);
  EXPECT_EQ(StandInListMemory(&list), inUse + 1) << "a file that is left open fails a test";
  std::array<char, 8> bytes{};
  count = 8;
  EXPECT_EQ(HostFileRead(reference, &count, bytes.data()), kEndOfData);
  EXPECT_EQ(count, 3u);
  EXPECT_STREQ(bytes.data(), "abc");
  EXPECT_EQ(HostFileClose(reference), kSuccess);

  std::filesystem::remove(file.path);
  EXPECT_EQ(HostFileOpen(&file, read, &reference), kFileNotFound);
}

TEST_F(HostFiles, TellAFullDiskThatOnlyClosingFinds) {
  NeedLinuxFor("a device that is full");
  const FileSpec file{"/dev/full"};
  constexpr i8 write = 3;
  i16 reference = 0;
  u32 count = 3;
  ASSERT_EQ(HostFileOpen(&file, write, &reference), kSuccess);
  EXPECT_EQ(HostFileWrite(reference, &count, "abc"), kSuccess);
  EXPECT_EQ(HostFileClose(reference), kDiskFull);
}

TEST_F(HostFiles, AFullDiskRefusesEveryWriteUntilThereIsRoomAgain) {
  const TemporaryFolder folder;
  FileSpec file{};
  std::strcpy(file.path, PathText(folder / "file").c_str());
  constexpr i8 write = 3;
  i16 reference = 0;
  ASSERT_EQ(HostFileOpen(&file, write, &reference), kSuccess);

  StandInFailWrite(1);
  for (const Status expected : {kSuccess, kDiskFull, kDiskFull}) {
    u32 count = 3;
    EXPECT_EQ(HostFileWrite(reference, &count, "abc"), expected);
    EXPECT_EQ(count, expected == kSuccess ? 3u : 0u);
  }
  FailEachWrite([&] {
    u32 count = 2;
    return HostFileWrite(reference, &count, "de");
  });
  EXPECT_EQ(HostFileClose(reference), kSuccess);
  EXPECT_EQ(std::filesystem::file_size(file.path), 5u);
}
