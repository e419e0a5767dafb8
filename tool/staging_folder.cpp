#include "tool/staging_folder.h"

#include <algorithm>
#include <random>
#include <string>

#include "os/files.h"

namespace fs = std::filesystem;

StagingFolder::StagingFolder(const fs::path& file) : file_(file) {
  for (std::random_device random; folder_.empty() && !error_;) {
    const fs::path folder =
        file.parent_path() / PathOf(std::to_string(random()).append(".lumetra-part"));
    if (fs::create_directory(folder, error_)) folder_ = folder;
  }
}

StagingFolder::~StagingFolder() {
  if (std::error_code ignored; !folder_.empty()) fs::remove_all(folder_, ignored);
}

bool StagingFolder::MoveOut(std::vector<fs::path>& moved) {
  std::vector<fs::path> files(fs::directory_iterator(folder_, error_), {});
  std::ranges::sort(files);
  for (const fs::path& file : files) {
    fs::rename(file, moved.emplace_back(file_.parent_path() / file.filename()), error_);
    if (error_) break;
  }
  return !error_;
}
