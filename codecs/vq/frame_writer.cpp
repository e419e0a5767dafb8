/*
 * Builds one coded frame in the caller's buffer: a header, then strips, each holding two codebook
 * chunks and a chunk of blocks. Begin leaves room in front of each of these, and End comes back to
 * fill in type and size once the content is there. The constructor opens the frame and Finish
 * closes it, so the calls to Write belong in between. All parts append to the shared out_, so the
 * order of calls is the order of the bytes.
 */
#include "codecs/vq/frame_writer.h"

#include "codecs/vq/planes.h"

namespace vq {
namespace {

// Flags come in words of 32, the first one on top. Each word stands among the data where its first
// flag is needed.
class FlagWriter {
 public:
  explicit FlagWriter(ByteWriter& out) : out_(out) {}
  ~FlagWriter() { Store(); }

  void Put(bool flag) {
    if (left_ == 0) {
      Store();
      place_ = out_.Reserve(sizeof word_);
      word_ = 0;
      left_ = 32;
    }
    // The first flag of a word lands in bit 31, the last in bit 0.
    word_ |= u32{flag} << --left_;
  }

 private:
  void Store() { ByteWriter(place_).Big(word_); }

  ByteWriter& out_;
  std::span<u8> place_;
  u32 word_ = 0;
  int left_ = 0;
};

}  // namespace

FrameWriter::FrameWriter(std::span<u8> buffer, const Header& header, Coding coding,
                         const Palette* palette)
    : out_(buffer.first(std::min(buffer.size(), kMostFrameBytes))),
      header_(header),
      coding_(coding),
      palette_(palette) {
  Begin();
  for (const int field : {header.width, header.height, header.strips})
    out_.Big(static_cast<u16>(field));
}

std::span<u8> FrameWriter::Finish() {
  End(0, header_.type);
  return out_.Written();
}

// Leaves room for the type and the size of a frame, strip or chunk, and answers where that is.
std::size_t FrameWriter::Begin() {
  const std::size_t start = out_.Position();
  out_.Reserve(sizeof(u32));
  return start;
}

// The size counts the four bytes of the header itself: type 0x20 with 96 bytes of content gives
// 0x20000064.
void FrameWriter::End(std::size_t start, int type) {
  const std::span<u8> whole = out_.Written().subspan(start);
  ByteWriter(whole).Big(static_cast<u32>(type << 24 | whole.size()));
}

void FrameWriter::Write(const CodedStrip& strip, const Codebooks& codebooks) {
  const std::size_t start = Begin();
  for (const int side : {0, 0, strip.height, header_.width}) out_.Big(static_cast<u16>(side));
  const int form = (strip.type == kUpdatedCodebooks ? kCodebookUpdate : 0) |
                   (coding_ != Coding::kColour ? kFourByteEntries : 0);
  WriteCodebook(kDetailCodebook | form, codebooks.detail, strip.detail.sent);
  WriteCodebook(kSmoothCodebook | form, codebooks.smooth, strip.smooth.sent);
  WriteBlocks(strip);
  End(start, strip.type);
}

// Six bytes in colour, else four. The chunk type that tells a reader which comes from coding_, so
// a palette must not go with kColour.
void FrameWriter::WriteEntry(const Vector& entry) {
  if (palette_) return out_.Bytes(palette_->IndicesOf(entry));
  for (const i16 luma : entry.luma) out_.Big(static_cast<u8>(luma));
  if (coding_ != Coding::kColour) return;
  for (const i16 chroma : {entry.u, entry.v}) out_.Big(static_cast<i8>(chroma - kNoChroma));
}

// An update has a flag for each of the 256 numbers, unless it sends nothing.
void FrameWriter::WriteCodebook(int type, const Codebook& codebook, const EntrySet& sent) {
  // Without flags an entry's number follows from its place, so sent must then be an unbroken run
  // from 0.
  const std::size_t start = Begin();
  const bool flagged = (type & kCodebookUpdate) && sent.any();
  FlagWriter flags(out_);
  for (int number = 0; number < kMostEntries; ++number) {
    if (flagged) flags.Put(sent[number]);
    if (sent[number]) WriteEntry(codebook.entries[number]);
  }
  End(start, type);
}

void FrameWriter::WriteBlocks(const CodedStrip& strip) {
  const std::size_t start = Begin();
  const ChunkType type = header_.type == kInterFrame    ? kChangedBlocks
                         : strip.detail.numbers.empty() ? kSmoothBlocks
                                                        : kAllBlocks;
  std::span<const u8> detail = strip.detail.numbers, smooth = strip.smooth.numbers;
  FlagWriter flags(out_);
  for (const BlockKind kind : strip.blocks) {
    // In an inter frame 0 means skipped, 10 smooth and 11 detail. With kAllBlocks a single flag
    // tells detail from smooth.
    if (type == kChangedBlocks) flags.Put(kind != BlockKind::kSkipped);
    // A key frame writes no flag for this, so its strips must not hold skipped blocks.
    if (kind == BlockKind::kSkipped) continue;
    if (type != kSmoothBlocks) flags.Put(kind == BlockKind::kDetail);
    if (kind == BlockKind::kDetail) {
      out_.Bytes(detail.first<4>());
      detail = detail.subspan(4);
    } else {
      out_.Big(smooth.front());
      smooth = smooth.subspan(1);
    }
  }
  // Fills up to a multiple of 4 bytes: after 5, 3 follow. The last flag word is stored when flags
  // goes out of scope, in room that is counted already.
  out_.Fill(-out_.Position() % 4, 0);
  End(start, type);
}

}  // namespace vq
