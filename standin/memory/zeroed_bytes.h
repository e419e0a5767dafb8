#pragma once

#include <cstdlib>
#include <memory>
#include <new>

#include "support/types.h"

// Room for a whole picture or frame. It is zero without being written for that: the system gives
// such large pieces as fresh pages. std::bad_alloc without memory.
class ZeroedBytes {
 public:
  ZeroedBytes() = default;
  explicit ZeroedBytes(std::size_t size)
      : bytes_(static_cast<u8*>(std::calloc(size, 1))), size_(size) {
    if (!bytes_ && size > 0) throw std::bad_alloc();
  }

  u8* data() const { return bytes_.get(); }
  std::size_t size() const { return size_; }

 private:
  struct Free {
    void operator()(u8* bytes) const { std::free(bytes); }
  };
  std::unique_ptr<u8, Free> bytes_;
  std::size_t size_ = 0;
};
