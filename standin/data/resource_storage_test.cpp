/*
 * Tests that resources added through the host's calls last in a file from one opening to the next,
 * that a full disk leaves the stored ones alone, and that files of other kinds are refused
 * unchanged. The tests open, fill and close one path in a temporary folder, and read it back
 * through Sounds.
 */
#include <fstream>

#include "host/handle_bytes.h"
#include "host/resources.h"
#include "standin/host_testing.h"
#include "standin/movies/movie_testing.h"
#include "support/temporary_folder.h"

namespace {

using Bytes = std::vector<u8>;

class StoredResources : public HostTest {
 protected:
  static constexpr i8 kRead = 1, kWrite = 3;

  Status Open(i8 permission) {
    return HostAliasResourceFileOpen(AliasOf(path_).Get(), permission, &file_, 0);
  }
  static Status Add(const Bytes& bytes, i16 id) {
    OwnedHandle handle = NewHandle(bytes);
    HostResourceAdd(handle.Get(), 'snd ', id, reinterpret_cast<PString>("\2Hi"));
    const Status status = HostResourceError();
    // Only a successful add takes the handle over; after a failure the OwnedHandle still has to
    // release it.
    if (status == kSuccess) handle.Take();
    return status;
  }
  std::vector<Bytes> Sounds() {
    std::vector<Bytes> sounds;
    EXPECT_EQ(Open(kRead), kSuccess);
    // Indexes begin at 1. The bytes are copied, since the file is closed before the caller
    // compares them.
    for (i16 index = 1; index <= HostResourceCount('snd '); ++index) {
      const std::span<const u8> bytes = HandleBytes(HostResourceGetIndexed('snd ', index));
      sounds.emplace_back(bytes.begin(), bytes.end());
    }
    HostAliasResourceFileClose(file_);
    return sounds;
  }
  void Put(std::string_view text) { std::ofstream(path_, std::ios::binary) << text; }

  const TemporaryFolder folder_;
  const std::filesystem::path path_ = folder_ / "sounds";
  ResFile file_ = 0;
};

}  // namespace

TEST_F(StoredResources, LastFromOneOpenToTheNext) {
  using namespace std::literals;
  ASSERT_EQ(Open(kWrite), kSuccess);
  EXPECT_EQ(Add({1, 2, 3}, 128), kSuccess);
  HostAliasResourceFileClose(file_);
  // The lengths are octal and count themselves: \24 is 20 bytes, from the length to the last byte
  // of the sound. \0\200 is the id 128.
  EXPECT_EQ(
      std::string(std::istreambuf_iterator(std::ifstream(path_, std::ios::binary).rdbuf()), {}),
      "\0\0\0\10rsrc\0\0\0\24itemsnd \0\200\2Hi\1\2\3"sv);

  const Bytes large(3 << 20, 7);
  ASSERT_EQ(Open(kWrite), kSuccess);
  EXPECT_EQ(Add(large, 129), kSuccess);
  HostAliasResourceFileClose(file_);
  EXPECT_TRUE(Sounds() == (std::vector<Bytes>{{1, 2, 3}, large}));

  ASSERT_EQ(Open(kWrite), kSuccess);
  EXPECT_TRUE(HostResourceGet('snd ', 129));
  EXPECT_EQ(Add({4}, 129), kSuccess) << "in place of its like";
  const Handle first = HostResourceGet('snd ', 128);
  // Changed through the handle and then reported as changed; with no update in between, closing
  // has to store it.
  HandleBytes(first)[0] = 9;
  HostResourceWrite(first);
  HostAliasResourceFileClose(file_);
  EXPECT_EQ(Sounds(), (std::vector<Bytes>{{9, 2, 3}, {4}}));
}

TEST_F(StoredResources, AFullDiskIsToldAndCostsNothingOld) {
  ASSERT_EQ(Open(kWrite), kSuccess);
  Add({1}, 128);
  HostResourceFileUpdate(file_);
  EXPECT_EQ(HostResourceError(), kSuccess);
  StandInFailWrite(0);
  Add({2}, 128);
  HostResourceFileUpdate(file_);
  EXPECT_EQ(HostResourceError(), kDiskFull);
  HostAliasResourceFileClose(file_);
  // In memory {2} had replaced {1} under the same id, yet the file still has {1}, also after
  // closing.
  EXPECT_EQ(Sounds(), std::vector<Bytes>{{1}});
}

TEST_F(StoredResources, OtherFilesAreRefused) {
  using namespace std::literals;
  EXPECT_EQ(Open(kRead), kFileNotFound);
  // The last two begin like resource files. One announces 20 bytes and ends after 12; the other
  // has its 16 bytes, but a name of 2 letters with only one there.
  for (const std::string_view text :
       {"short"sv, "a file of another kind"sv, "\0\0\0\10rsrc\0\0\0\24itemsnd "sv,
        "\0\0\0\10rsrc\0\0\0\20itemsnd \0\200\2H"sv}) {
    Put(text);
    EXPECT_EQ(Open(kWrite), kResourceFileMissing) << text;
    EXPECT_EQ(file_, -1);
    EXPECT_EQ(std::filesystem::file_size(path_), text.size());
  }
  Put("");
  ASSERT_EQ(Open(kRead), kSuccess);
  // An empty file opens as one without resources. That it was opened for reading only shows when
  // something is added.
  EXPECT_EQ(Add({1}, 128), kCannotOpenFile);
  HostAliasResourceFileClose(file_);
}
