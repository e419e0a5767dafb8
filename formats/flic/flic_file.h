#pragma once

#include <array>
#include <optional>
#include <span>

#include "support/types.h"

// A FLIC file is a header of 128 bytes and then its frames (codecs/flic/flic_frame.h), back to
// back and all little-endian. Chunks of other kinds may stand before the first frame.
namespace flic {

constexpr u32 kFileHeaderBytes = 128;
using FileHeaderBytes = std::array<u8, kFileHeaderBytes>;

struct FileHeader {
  enum Magic : u16 { kFli = 0xAF11, kFlc = 0xAF12 };

  i32 TimeScale() const { return magic == kFli ? 70 : 1000; }
  // In that scale; a tenth of a second when the file does not say.
  u32 FrameDuration() const { return speed != 0 ? speed : TimeScale() / 10; }

  u32 fileSize = 0;
  Magic magic = kFlc;
  u16 frames = 0, width = 0, height = 0;
  u32 speed = 0;
  u32 firstFrame = 0, secondFrame = 0;  // offsets; 0 without that frame, and in an FLI
};

std::optional<FileHeader> ReadFileHeader(const FileHeaderBytes& bytes);  // none for other files
FileHeaderBytes BytesOf(const FileHeader& header);

}  // namespace flic
