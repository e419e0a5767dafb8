/*
 * Checks the file functions against real files in temporary folders: names beyond ASCII, places
 * beyond 32 bits, and folders as against files.
 */
#include "os/files.h"

#include <gtest/gtest.h>

#include "support/temporary_folder.h"

TEST(Files, NamesMayHoldAnyLetter) {
  const TemporaryFolder folder;
  const std::string name = "Grüße 映画 🎞";
  std::FILE* file = OpenStream(folder / PathOf(name), "wb");
  ASSERT_TRUE(file);
  std::fclose(file);

  // The folder holds just this one file, so the first entry is the one made above.
  const auto made = std::filesystem::directory_iterator(folder.Path())->path().filename();
  EXPECT_EQ(made, u8"Grüße 映画 🎞");
  EXPECT_EQ(PathText(made), name);
  // The byte FF never occurs in UTF-8; such a name must lead to no file.
  EXPECT_FALSE(OpenStream(folder / PathOf("no text: \xFF"), "rb"));
}

TEST(Files, PlacesMayLieBeyondFourGigabytes) {
  const TemporaryFolder folder;
  // 5 GiB, more than 32 bits can hold. Seeking there and writing one byte makes the file place + 1
  // long.
  constexpr std::int64_t place = std::int64_t{5} << 30;
  std::FILE* file = OpenStream(folder / "sparse", "wb");
  ASSERT_TRUE(file);
  EXPECT_EQ(fseeko(file, place, SEEK_SET), 0);
  std::fputc('\n', file);
  EXPECT_EQ(ftello(file), place + 1);
  std::fclose(file);
  EXPECT_EQ(file_size(folder / "sparse"), std::uintmax_t{place + 1});
}

TEST(Files, OnlyFoldersCanBeWrittenInto) {
  const TemporaryFolder folder;
  EXPECT_TRUE(CanWriteInto(folder.Path()));
  // The name does not exist yet; below it does, but as a file.
  EXPECT_FALSE(CanWriteInto(folder / "file"));
  std::fclose(OpenStream(folder / "file", "wb"));
  EXPECT_FALSE(CanWriteInto(folder / "file"));
}
