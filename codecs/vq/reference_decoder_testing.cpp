/*
 * Decodes frames bit by bit and holds their form to strict rules through Require. Decoder keeps
 * the last picture and hands it to a fresh FrameReader, which reads the header, then for each
 * strip two codebooks and the blocks, drawing each block as its numbers arrive. An inter frame
 * starts from the pixels and may go on from the codebooks of the picture before, so frames must
 * come in order.
 */
#include "codecs/vq/reference_decoder_testing.h"

namespace reference::vq {
namespace {

constexpr int kKeyStrip = 0x10, kUpdatedStrip = 0x11;
constexpr int kDetailBook = 0x20, kSmoothBook = 0x22, kUpdate = 1, kFourBytes = 4;
constexpr int kAllBlocks = 0x30, kChangedBlocks = 0x31, kSmoothBlocks = 0x32;

// Flags come in words, each standing where its first flag is needed.
class Flags {
 public:
  bool Next(Bits& bits) {
    if (left_ == 0) word_ = static_cast<u32>(bits.Read(left_ = 32));
    const bool flag = word_ >> 31;
    word_ <<= 1;
    --left_;
    return flag;
  }
  // Flags already used have been shifted out, so what is left is the unused end of the last word.
  bool RestIsZero() const { return word_ == 0; }

 private:
  u32 word_ = 0;
  int left_ = 0;
};

class FrameReader {
 public:
  FrameReader(std::span<const u8> data, const Picture& before) : bits_(data), before_(before) {}

  Picture Read() {
    const auto [flags, end] = ReadHeader();
    Require(flags <= 1, "unknown frame flags");
    picture_.keyFrame = flags == 0;
    picture_.width = bits_.Read(16);
    picture_.height = bits_.Read(16);
    Require(picture_.width % 4 == 0 && picture_.height % 4 == 0, "a size that is not padded");
    const std::size_t strips = bits_.Read(16);
    Require(strips >= 1 && strips <= 3, "a strip count outside 1 to 3");
    if (!picture_.keyFrame) {
      Require(before_.width == picture_.width && before_.height == picture_.height &&
                  before_.strips.size() == strips,
              "no frame to go on from");
      // Skipped blocks draw nothing, so these pixels stay.
      picture_.pixels = before_.pixels;
    }
    picture_.pixels.resize(picture_.width * picture_.height);
    while (picture_.strips.size() < strips) ReadStrip();
    Require(top_ == picture_.height, "the strips do not fill the frame");
    Require(bits_.Position() == end && bits_.Left() == 0, "a wrong frame size");
    return std::move(picture_);
  }

 private:
  // Frames, strips and chunks all begin so: a type, and a size that gives the bit where they end.
  std::pair<int, int> ReadHeader() {
    // start is taken before the type is read, since the size counts the header's own four bytes.
    const int start = bits_.Position(), type = bits_.Read(8);
    return {type, start + 8 * bits_.Read(24)};
  }

  Strip CodebooksToUpdate() const {
    // The number of strips read so far is this one's index. An inter frame goes on from the strip
    // at the same place, so Read demands equal strip counts.
    if (!picture_.keyFrame) return before_.strips[picture_.strips.size()];
    Require(!picture_.strips.empty(), "a key frame begins with an update");
    return picture_.strips.back();
  }

  void ReadStrip() {
    const auto [type, end] = ReadHeader();
    Require(type == kKeyStrip || type == kUpdatedStrip, "an unknown strip type");
    // A key strip begins with empty books, so Draw can notice a number that was not sent.
    Strip strip = type == kUpdatedStrip ? CodebooksToUpdate() : Strip{};
    strip.type = type;
    Require(bits_.Read(32) == 0, "a strip's corner is not 0");
    strip.height = bits_.Read(16);
    Require(strip.height > 0 && strip.height % 4 == 0 && top_ + strip.height <= picture_.height &&
                bits_.Read(16) == picture_.width,
            "a strip that does not fit its frame");
    const int update = type == kUpdatedStrip ? kUpdate : 0;
    // A braced list is evaluated from left to right, so the chunks are read in stream order and
    // the books are filled before the blocks use them.
    strip.chunkTypes = {ReadCodebook(kDetailBook | update, strip.detail),
                        ReadCodebook(kSmoothBook | update, strip.smooth), ReadBlocks(strip)};
    Require(bits_.Position() == end, "a wrong strip size");
    // Only now, as ReadBlocks still needs the top of this strip.
    top_ += strip.height;
    picture_.strips.push_back(strip);
  }

  int ReadCodebook(int expected, Codebook& book) {
    const auto [type, end] = ReadHeader();
    Require((type & ~kFourBytes) == expected, "another chunk than the codebook");
    const bool update = type & kUpdate, empty = bits_.Position() == end;
    Flags sent;
    for (std::optional<Entry>& entry : book) {
      // An empty update keeps all entries. Otherwise an update has a flag for each, while a full
      // codebook fills from 0 up until its bytes run out.
      if (update ? empty || !sent.Next(bits_) : bits_.Position() >= end) continue;
      entry.emplace();
      for (u8& luma : entry->luma) luma = static_cast<u8>(bits_.Read(8));
      if (type & kFourBytes) continue;
      entry->u = static_cast<i8>(bits_.Read(8));
      entry->v = static_cast<i8>(bits_.Read(8));
    }
    // Also catches a chunk that ends within an entry, as reading that goes past end.
    Require(bits_.Position() == end, "a wrong size of a codebook");
    return type;
  }

  int ReadBlocks(const Strip& strip) {
    const auto [type, end] = ReadHeader();
    Require(type >= kAllBlocks && type <= kSmoothBlocks, "another chunk than the blocks");
    Require(type != kChangedBlocks || !picture_.keyFrame, "a key frame skips blocks");
    Flags flags;
    for (int y = top_; y < top_ + strip.height; y += 4)
      for (int x = 0; x < picture_.width; x += 4) {
        const bool skipped = type == kChangedBlocks && !flags.Next(bits_);
        // A skipped block has no second flag in the stream, and && then leaves the next bit
        // unread.
        const bool detail = !skipped && type != kSmoothBlocks && flags.Next(bits_);
        picture_.blocks.push_back(skipped  ? BlockKind::kSkipped
                                  : detail ? BlockKind::kDetail
                                           : BlockKind::kSmooth);
        // The four quarters go left to right, then down, each with its own number. Numbers stand
        // among the flag words, so they must be read before the next block's flags.
        if (detail)
          for (int i = 0; i < 4; ++i) Draw(strip.detail, x + i % 2 * 2, y + i / 2 * 2, 2);
        else if (!skipped)
          Draw(strip.smooth, x, y, 4);
      }
    Require(flags.RestIsZero(), "flags behind the last block");
    const int padding = end - bits_.Position();
    Require(padding >= 0 && padding < 32 && end % 32 == 0, "a wrong size of the blocks");
    bits_.Read(padding);
    return type;
  }

  void Draw(const Codebook& book, int left, int top, int size) {
    const std::optional<Entry>& entry = book[bits_.Read(8)];
    Require(entry.has_value(), "an entry that was never sent");
    // Each luma covers a quarter of the square: at size 4, y = 3 and x = 1 give 6 / 4 * 2 + 2 / 4
    // = 2, the lower left one.
    for (int y = 0; y < size; ++y)
      for (int x = 0; x < size; ++x)
        picture_.pixels[(top + y) * picture_.width + left + x] = {
            entry->luma[2 * y / size * 2 + 2 * x / size], entry->u, entry->v};
  }

  Bits bits_;
  const Picture& before_;
  Picture picture_;
  int top_ = 0;
};

}  // namespace

// Here u and v are signed and count from 0, so no 128 is taken off.
std::array<u8, 3> Pixel::Rgb() const {
  return {Clipped(y + 2 * v), Clipped(y - (2 * v + u) / 2), Clipped(y + 2 * u)};
}

const Picture& Decoder::Decode(std::span<const u8> data) {
  // shown_ is replaced after Read is done, so the reader can refer to it until then. At first it
  // has no strips, so an inter frame cannot come first.
  return shown_ = FrameReader(data, shown_).Read();
}

}  // namespace reference::vq
