/*
 * Adds or removes the 0x00 behind 0xFF bytes while copying, 32 bytes at a time with SSE2.
 * CopyBlock stores a whole block before its mask is looked at; the loops then advance only past
 * the part that is right, and later writes replace the remainder. Near the ends the plain versions
 * take over from the positions reached. Source and destination must not overlap, since a copy can
 * reach beyond the bytes that count.
 */
#include "codecs/jpeg/transcoder/byte_stuffing.h"

#include <emmintrin.h>

#include <bit>

namespace jpeg {

namespace {

constexpr std::size_t kBlock = 32;

// Copies a block and answers a mask of its 0xFF bytes, the first byte in bit 0.
u32 CopyBlock(const u8* from, u8* to) {
  u32 found = 0;
  for (std::size_t i = 0; i < kBlock; i += 16) {
    const __m128i bytes = _mm_loadu_si128(reinterpret_cast<const __m128i*>(from + i));
    _mm_storeu_si128(reinterpret_cast<__m128i*>(to + i), bytes);
    found |= _mm_movemask_epi8(_mm_cmpeq_epi8(bytes, _mm_set1_epi8(-1))) << i;
  }
  return found;
}

}  // namespace

// The position advances by a constant while no 0xFF turns up, so that the processor can start on
// the next block before it has looked through this one.

std::optional<std::size_t> StuffJpegData(std::span<const u8> source, std::span<u8> destination) {
  std::size_t read = 0, written = 0;
  // One byte more than a block has to fit: with the 0xFF last in it, clean is 31 and 33 bytes are
  // written.
  while (source.size() - read >= kBlock && destination.size() - written > kBlock) {
    const u32 found = CopyBlock(&source[read], &destination[written]);
    if (found == 0) {
      read += kBlock;
      written += kBlock;
      continue;
    }
    const int clean = std::countr_zero(found);
    read += clean + 1;
    written += clean + 2;
    destination[written - 1] = 0;
  }
  const auto rest = plain::StuffJpegData(source.subspan(read), destination.subspan(written));
  if (!rest) return std::nullopt;
  return written + *rest;
}

UnstuffedRun UnstuffJpegData(std::span<const u8> source, std::span<u8> destination) {
  std::size_t read = 0, written = 0;
  // A byte must remain behind the block, as source[read] is looked at even when the 0xFF is the
  // block's last. written never passes read, so a destination as long as the source has room for
  // the full copy.
  while (source.size() - read > kBlock) {
    const u32 found = CopyBlock(&source[read], &destination[written]);
    if (found == 0) {
      read += kBlock;
      written += kBlock;
      continue;
    }
    const int clean = std::countr_zero(found);
    read += clean + 1;
    written += clean;
    // The next round begins at this second 0xFF; the first was not counted in written and is thus
    // dropped.
    if (source[read] == 0xFF) continue;
    const u8 marker = source[read++];
    if (marker != 0) return {read, written, marker};
    // Keeps the 0xFF, which CopyBlock has already put there.
    ++written;
  }
  const UnstuffedRun rest =
      plain::UnstuffJpegData(source.subspan(read), destination.subspan(written));
  return {read + rest.read, written + rest.written, rest.marker};
}

std::optional<std::size_t> plain::StuffJpegData(std::span<const u8> source,
                                                std::span<u8> destination) {
  std::size_t written = 0;
  for (const u8 byte : source) {
    const std::size_t needed = byte == 0xFF ? 2 : 1;
    if (destination.size() - written < needed) return std::nullopt;
    destination[written] = byte;
    if (byte == 0xFF) destination[written + 1] = 0;
    written += needed;
  }
  return written;
}

UnstuffedRun plain::UnstuffJpegData(std::span<const u8> source, std::span<u8> destination) {
  UnstuffedRun run;
  while (run.read < source.size()) {
    const u8 byte = source[run.read++];
    if (byte == 0xFF) {
      // A lone 0xFF at the end counts as read but is not written, and marker stays 0.
      if (run.read == source.size()) break;
      if (source[run.read] == 0xFF) continue;
      run.marker = source[run.read++];
      if (run.marker != 0) break;
    }
    destination[run.written++] = byte;
  }
  return run;
}

}  // namespace jpeg
