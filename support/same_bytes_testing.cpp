/*
 * Hands a test's bytes from the Linux build to the Windows build through files, whose names both
 * derive alike from the suite, the test and the result.
 */
#include "support/same_bytes_testing.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>
#include <fstream>
#include <vector>

#include "os/files.h"

namespace {

// Needs a running test. The result "a/b" of the test Suite.Case gives "Suite.Case.a_b".
std::string FileName(const std::string& name) {
  const testing::TestInfo& test = *testing::UnitTest::GetInstance()->current_test_info();
  std::string text = std::string(test.test_suite_name()) + "." + test.name() + "." + name;
  std::ranges::replace_if(
      text, [](char c) { return std::string_view("\\/:*?\"<>| ").find(c) != std::string::npos; },
      '_');
  return text;
}

}  // namespace

void ExpectSameOnBothBuilds(const std::string& name, std::span<const u8> bytes) {
  // Two empty results would be equal and prove nothing.
  ASSERT_FALSE(bytes.empty()) << name;
  const char* folder = std::getenv("LUMETRA_LINUX_BYTES");
  if (!folder) return;
  const std::filesystem::path path = PathOf(folder) / PathOf(FileName(name));
#ifdef _WIN32
  std::ifstream file(path, std::ios::binary);
  ASSERT_TRUE(file) << "Linux made no " << FileName(name);
  std::vector<u8> ofLinux(file_size(path));
  file.read(reinterpret_cast<char*>(ofLinux.data()), std::ssize(ofLinux));
  // If one result is only the beginning of the other, the place told is the shorter length.
  EXPECT_TRUE(std::ranges::equal(bytes, ofLinux))
      << name << ": " << bytes.size() << " bytes differ from the " << ofLinux.size()
      << " of Linux, first at " << std::ranges::mismatch(bytes, ofLinux).in1 - bytes.begin();
#else
  // A second result of that name would replace the first. The folder must therefore be fresh for
  // each run.
  ASSERT_FALSE(exists(path)) << "the name is used twice: " << name;
  std::ofstream(path, std::ios::binary)
      .write(reinterpret_cast<const char*>(bytes.data()), std::ssize(bytes));
#endif
}
