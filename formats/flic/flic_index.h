#pragma once

#include <functional>
#include <vector>

#include "codecs/flic/flic_frame.h"
#include "formats/flic/flic_file.h"

// Finds the frames of a FLIC file by reading headers and palettes, never pixels.
namespace flic {

struct InputFile {
  // kEndOfData for bytes that the file does not have.
  Status Read(u64 offset, std::span<u8> bytes) const {
    return offset + bytes.size() > size ? kEndOfData : read(static_cast<u32>(offset), bytes);
  }

  u32 size = 0;
  std::function<Status(u32 offset, std::span<u8> bytes)> read;
};

// A frame, and the time of those without sub-chunks that go with it.
struct IndexedFrame {
  u32 offset, size, duration;
  bool isKey;  // it names every pixel and every colour

  bool operator==(const IndexedFrame&) const = default;
};

struct Index {
  std::vector<IndexedFrame> frames;
  std::optional<Palette> palette;  // after the last frame, if any names colours
};

// Is told how many frames lie before the one that was read; a status ends the walk.
using IndexProgress = std::function<Status(int framesBefore)>;

// kBadParameter for a frame that is none, and for more time than 31 bits count.
Status IndexFrames(const InputFile& file, const FileHeader& header, const IndexProgress& progress,
                   Index& index);

}  // namespace flic
