#pragma once

#include <span>

#include "support/types.h"

namespace dv {

// Pixels to write to: lines that begin rowBytes apart.
struct Picture {
  std::span<u8> bytes;
  std::size_t rowBytes;

  bool Holds(int lines, std::size_t lineBytes) const {
    return lines <= 0 || u64{rowBytes} * (lines - 1) + lineBytes <= bytes.size();
  }
};

}  // namespace dv
