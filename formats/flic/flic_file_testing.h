/*
 * Puts together small FLIC files byte by byte and runs the index over them in memory. TestFile
 * supplies the header and the functions below it the chunks, which tests may damage before they go
 * in. IndexOfBytes then takes the steps of an import: read the header, then index the frames.
 */
#pragma once

#include "codecs/flic/flic_frame_testing.h"
#include "formats/flic/flic_index.h"

// Builds FLIC files for tests, by the format's offsets and not by the library's writer.
namespace flic {

struct TestFile {
  u16 magic = 0xAF12;
  u32 speed = 40;
  u32 firstFrame = 128;
  std::vector<u8> prefix = {};  // between the header and the frames

  // Of 4 x 2 pixels.
  std::vector<u8> With(const std::vector<std::vector<u8>>& frames) const {
    // The size field stays 0, as the index goes by the size of the input instead.
    std::vector<u8> file(128);
    StoreLittle(&file[4], magic);
    StoreLittle(&file[6], static_cast<u16>(frames.size()));
    file[8] = 4;
    file[10] = 2;
    StoreLittle(&file[16], speed);
    StoreLittle(&file[80], firstFrame);
    std::ranges::copy(prefix, std::back_inserter(file));
    for (const std::vector<u8>& frame : frames) std::ranges::copy(frame, std::back_inserter(file));
    return file;
  }
};

// Entry i is (i, 255 - i, 7).
inline TestChunk AllColours() {
  TestChunk chunk{kPalette256, {1, 0, 0, 0}};
  for (int i = 0; i < 256; ++i)
    for (const int level : {i, 255 - i, 7}) chunk.content.push_back(static_cast<u8>(level));
  return chunk;
}
inline TestChunk PlainImage(u8 index) { return {kLiteral, std::vector<u8>(8, index)}; }
// Sets the first two pixels.
inline TestChunk SmallDelta(u8 index) { return {kWordDelta, {1, 0, 1, 0, 0, 1, index, index}}; }

inline Status IndexOfBytes(std::span<const u8> file, Index& index, u64* bytesRead = nullptr) {
  // InputFile::Read has checked the range before it calls this, so the subspan lies within the
  // file.
  const InputFile input{static_cast<u32>(file.size()), [&](u32 offset, std::span<u8> bytes) {
                          std::ranges::copy(file.subspan(offset, bytes.size()), bytes.begin());
                          if (bytesRead) *bytesRead += bytes.size();
                          return kSuccess;
                        }};
  FileHeaderBytes bytes;
  if (const Status status = input.Read(0, bytes)) return status;
  const std::optional<FileHeader> header = ReadFileHeader(bytes);
  return header ? IndexFrames(
                      input, *header, [](int) { return kSuccess; }, index)
                : kBadParameter;
}

}  // namespace flic
