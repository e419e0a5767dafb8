#pragma once

#include <vector>

#include "codecs/frame_data.h"

// A data-loading procedure for tests. It hands out the frame one window at a time, each exactly as
// large as was asked for and in a new place, so that a sanitizer sees every read outside it.
struct FrameFeeder {
  std::vector<u8> frame;
  std::size_t position = 0;
  std::vector<u8> window{};
  std::vector<i32> asked{};

  DataLoader Loader() { return {Feed, this}; }

  static Status Feed(u8** data, i32 bytesWanted, void* refCon) {
    FrameFeeder& self = *static_cast<FrameFeeder*>(refCon);
    if (!self.window.empty()) self.position += static_cast<std::size_t>(*data - self.window.data());
    self.asked.push_back(bytesWanted);
    if (self.position + static_cast<std::size_t>(bytesWanted) > self.frame.size()) return -36;
    const auto first = self.frame.begin() + static_cast<std::ptrdiff_t>(self.position);
    self.window = std::vector<u8>(first, first + bytesWanted);
    *data = self.window.data();
    return kSuccess;
  }
};
