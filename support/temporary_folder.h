#pragma once

#include <filesystem>
#include <random>
#include <string>

// For tests: a new folder of their own, removed at the end with all that lies in it.
class TemporaryFolder {
 public:
  TemporaryFolder() {
    std::random_device random;
    do {
      path_ = std::filesystem::temp_directory_path() / ("lumetra-" + std::to_string(random()));
    } while (!create_directory(path_));
  }
  ~TemporaryFolder() {
    std::error_code stillOpen;  // Windows does not remove such a file
    remove_all(path_, stillOpen);
  }
  TemporaryFolder(const TemporaryFolder&) = delete;
  TemporaryFolder& operator=(const TemporaryFolder&) = delete;

  const std::filesystem::path& Path() const { return path_; }
  std::filesystem::path operator/(const std::filesystem::path& below) const {
    return path_ / below;
  }

 private:
  std::filesystem::path path_;
};
