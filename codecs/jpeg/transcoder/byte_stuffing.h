#pragma once

#include <optional>
#include <span>

#include "support/types.h"

namespace jpeg {

// Entropy-coded data between markers hold a 0x00 after each 0xFF, so that no marker can appear in
// them by chance. Format B of Motion-JPEG has no markers and stores the same data without these.

// Copies the source with a 0x00 after each 0xFF. Answers the bytes written; nothing when the
// destination is too small.
std::optional<std::size_t> StuffJpegData(std::span<const u8> source, std::span<u8> destination);

// How far a copy came that ends at a marker, which read counts in. marker is 0 when the source
// ended first.
struct UnstuffedRun {
  std::size_t read = 0, written = 0;
  u8 marker = 0;
};

// Copies up to the next marker, leaving out the 0x00 after each 0xFF and the 0xFF bytes that may
// fill the space before a marker. The destination must be as long as the source.
UnstuffedRun UnstuffJpegData(std::span<const u8> source, std::span<u8> destination);

// The same, a byte at a time: the yardstick of the two above, which it also serves for the ends.
namespace plain {
std::optional<std::size_t> StuffJpegData(std::span<const u8> source, std::span<u8> destination);
UnstuffedRun UnstuffJpegData(std::span<const u8> source, std::span<u8> destination);
}  // namespace plain

}  // namespace jpeg
