#pragma once

#include "codecs/vq/codebook.h"
#include "codecs/vq/palette.h"
#include "support/byte_writer.h"

namespace vq {

struct Codebooks {
  Codebook detail, smooth;
};

struct CodedStrip {
  StripType type;
  int height;
  std::span<const BlockKind> blocks;
  CodedVectors detail, smooth;
};

// Writes the bytes of one frame, strip by strip.
class FrameWriter {
 public:
  struct Header {
    FrameType type;
    int width, height, strips;
  };

  // With a palette, entries of four bytes are indices into it; else they are luma.
  FrameWriter(std::span<u8> buffer, const Header& header, Coding coding, const Palette* palette);

  // The codebooks are as the strip leaves them.
  void Write(const CodedStrip& strip, const Codebooks& codebooks);

  // Whether all has fitted so far.
  bool Ok() const { return out_.Ok(); }

  // Answers the frame.
  std::span<u8> Finish();

 private:
  std::size_t Begin();
  void End(std::size_t start, int type);

  void WriteEntry(const Vector& entry);
  void WriteCodebook(int type, const Codebook& codebook, const EntrySet& sent);
  void WriteBlocks(const CodedStrip& strip);

  ByteWriter out_;
  Header header_;
  Coding coding_;
  const Palette* palette_;
};

}  // namespace vq
