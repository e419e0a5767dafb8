/*
 * Draws RPZA elements into eight destination formats, at normal or double size. FindDecoder looks
 * up a Decode function made for one pixel class and one scale, so neither is decided again for
 * each pixel. Decode reads the elements block row by block row and passes them to a Canvas, which
 * cuts them at the destination's edges and gets its pixel values from the pixel class. Skipped
 * blocks are left untouched, so the destination must still hold the previous picture. The position
 * that Decode returns is where the next band's data begins.
 */
#include "codecs/rpza/rpza_decoder.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cstdint>

#include "codecs/pixels/format.h"
#include "codecs/rpza/rpza_bitstream.h"
#include "support/byte_reader.h"

namespace rpza {
namespace {

// The pixels that stand for the four indices.
using Palette = std::array<u32, 4>;

// Four-colour palettes on colour words: means of means, each cut to whole numbers. Colour A keeps
// its bit 15, which 16-bit destinations have room for.
template <class PixelOf>
Palette MixWords(u16 a, u16 b, PixelOf pixelOf) {
  // The mask clears the lowest bit of each five-bit component before the shift, so nothing spills
  // into the neighbour. For components 31 and 0 the mean is 15.
  const auto mean = [](u16 x, u16 y) -> u16 { return (x & y) + (((x ^ y) & 0x7BDE) >> 1); };
  const u16 colourA = a & 0x7FFF, middle = mean(colourA, b);
  // Index 0 is b and index 3 is a. With 31 in a and 0 in b the four values are 0, 7, 23 and 31.
  return {pixelOf(b), pixelOf(mean(middle, b)), pixelOf(mean(middle, colourA)), pixelOf(a)};
}

template <pixels::Format kFormat>
struct WordPixels {
  static constexpr int kBytes = 2;

  // Takes the destination without using it, so that Canvas can build each pixel class in the same
  // way.
  explicit WordPixels(const Destination&) {}

  u32 Pixel(u16 colour) const {
    // Pixels are stored lowest byte first, so the big-endian format has its bytes swapped
    // beforehand.
    if constexpr (kFormat == pixels::k555) return SwapBytes(colour);
    if constexpr (kFormat == pixels::kLittle555) return colour;
    // The sixth bit of green repeats the lowest.
    return (colour & 0x7FE0) << 1 | (colour & 0x20) | (colour & 0x1F);
  }

  Palette Mix(u16 a, u16 b) const {
    return MixWords(a, b, [this](u16 colour) { return Pixel(colour); });
  }
};

template <pixels::Format kFormat>
struct BytePixels {
  static constexpr int kBytes = 4;

  explicit BytePixels(const Destination&) {}

  u32 Pixel(u16 colour) const { return kOpaque | Spread(colour) * 8; }

  // Exact quarters, all components of a colour at once.
  Palette Mix(u16 a, u16 b) const {
    // No component can carry into the next: the largest sum is 31 + 3 * 31 = 124, and twice that
    // is 248. With 31 in a and 0 in b the palette runs 0, 62, 186, 248.
    const u32 colourA = Spread(a), colourB = Spread(b);
    return {kOpaque | colourB * 8, kOpaque | (colourA + 3 * colourB) * 2,
            kOpaque | (3 * colourA + colourB) * 2, kOpaque | colourA * 8};
  }

 private:
  static constexpr u32 kOpaque =
      PackPixel(kFormat, {.alpha = 255, .red = 0, .green = 0, .blue = 0});

  // The five bits of each component in a byte of its own.
  static u32 Spread(u16 colour) {
    return PackPixel(kFormat, {.alpha = 0,
                               .red = static_cast<u8>(colour >> 10 & 31),
                               .green = static_cast<u8>(colour >> 5 & 31),
                               .blue = static_cast<u8>(colour & 31)});
  }
};

// Entries of the colour lookup in place of pixels: four palette indices, one a dither level.
struct IndexedPixels {
  static constexpr int kBytes = 1;

  // destination.lookup must not be null for this format. The other pixel classes don't look at it.
  explicit IndexedPixels(const Destination& destination) : lookup(*destination.lookup) {}

  u32 Pixel(u16 colour) const { return lookup.Entry(colour); }

  Palette Mix(u16 a, u16 b) const {
    return MixWords(a, b, [this](u16 colour) { return Pixel(colour); });
  }

  const pixels::ColourLookup lookup;
};

// The dither level that each place begins with.
constexpr std::array<u8, 16> kDitherPattern{1, 0, 2, 3, 2, 3, 1, 0, 3, 0, 2, 1, 0, 1, 3, 2};

// The entry turned so that its lowest byte is that of the place's level and the next levels follow.
constexpr u32 TurnToLevel(u32 entry, std::size_t place) {
  // With level 1 the entry 0x33221100 becomes 0x00332211, stored as 11, 22, 33, 00. The remainder
  // lets callers pass a whole address as the place.
  return std::rotr(entry, 8 * kDitherPattern[place % 16]);
}

// Draws blocks, cut at the picture's edges. Every pixel becomes a square of kScale x kScale.
template <class Pixels, int kScale>
class Canvas {
 public:
  explicit Canvas(const Destination& to)
      : pixels_(to),
        first_(to.first),
        rowBytes_(to.rowBytes),
        width_(to.width * kScale),
        height_(to.height * kScale) {}

  void Draw(const Element& element, int column, int row) {
    switch (element.kind) {
      case Element::kSingleColour:
        return FillRun(column, row, element.blocks, LoadBig<u16>(&element.colours[0]) & 0x7FFF);
      case Element::kFourColours: {
        // The palette is mixed once for the whole run, and each block then takes its own four
        // bytes of indices.
        const Palette palette = pixels_.Mix(LoadBig<u16>(&element.colours[0]),
                                            LoadBig<u16>(&element.colours[2]) & 0x7FFF);
        for (int i = 0; i < element.blocks; ++i)
          DrawFourColours(column + i, row, palette, element.indices.subspan(4 * i));
        return;
      }
      case Element::kSixteenColours:
        return DrawSixteenColours(column, row, element.colours);
      default:
        return;
    }
  }

 private:
  static constexpr bool kIndexed = Pixels::kBytes == 1;
  static constexpr int kSide = 4 * kScale;

  void FillRun(int column, int row, int count, u16 colour) {
    const int x = column * kSide, y = row * kSide;
    // A run is filled as one rectangle, cut at the right edge. The result is zero or less if the
    // run begins beyond it, as when the destination is narrower than the picture.
    const int bytes = std::min(count * kSide, width_ - x) * Pixels::kBytes;
    if (bytes <= 0) return;
    // Fills four bytes: a 16-bit pixel is doubled, 0x1234 becoming 0x12341234, while 32-bit pixels
    // and lookup entries already have that size.
    const u32 pixel = pixels_.Pixel(colour) * (Pixels::kBytes == 2 ? 0x10001 : 1);
    for (int line = 0; line < std::min(kSide, height_ - y); ++line) {
      u8* const to = first_ + (y + line) * rowBytes_ + x * Pixels::kBytes;
      const auto fourBytes = [&](int group) {
        return kIndexed ? TurnToLevel(pixel, line % 4 + group) : pixel;
      };
      const int whole = bytes / 4;
      for (int group = 0; group < whole; ++group) StoreLittle(to + 4 * group, fourBytes(group));
      // The last 0 to 3 bytes of the line, such as one pixel of 21 indexed ones. A full group
      // would write past the edge.
      const u32 rest = fourBytes(whole);
      std::memcpy(to + 4 * whole, &rest, bytes % 4);
    }
  }

  void DrawFourColours(int column, int row, const Palette& palette, std::span<const u8> indices) {
    // Indexed destinations begin their dither pattern at the block's address.
    const auto address = reinterpret_cast<std::uintptr_t>(Place(column, row));
    DrawBlock(column, row, [&](int x, int y) {
      // Two bits per pixel, the leftmost in the top bits: 0x1B yields the indices 0, 1, 2, 3.
      const u32 pixel = palette[indices[y] >> (6 - 2 * x) & 3];
      return kIndexed ? TurnToLevel(pixel, address + 4 * y + x) : pixel;
    });
  }

  void DrawSixteenColours(int column, int row, std::span<const u8> words) {
    DrawBlock(column, row, [&](int x, int y) {
      const u16 word = LoadBig<u16>(&words[8 * y + 2 * x]);
      // Bit 15 stays at normal size only.
      const u32 pixel = pixels_.Pixel(kScale == 1 ? word : word & 0x7FFF);
      if constexpr (!kIndexed) return pixel;
      // The level depends on the row alone: the top row takes the entry's highest byte, the bottom
      // row its lowest.
      if constexpr (kScale == 1) return pixel >> 8 * (3 - y);
      // DrawSquare puts the lower 16 bits above the upper ones. Turning by 16 in odd columns swaps
      // these two pairs, so neighbouring squares differ in their pattern.
      const u32 backwards = SwapBytes(TurnToLevel(pixel, y));
      return x % 2 == 0 ? backwards : std::rotr(backwards, 16);
    });
  }

  u8* Place(int column, int row) const {
    return first_ + row * kSide * rowBytes_ + column * kSide * Pixels::kBytes;
  }

  template <class PixelAt>
  void DrawBlock(int column, int row, PixelAt pixelAt) {
    const int width = std::min(kSide, width_ - column * kSide);
    const int height = std::min(kSide, height_ - row * kSide);
    // Whole blocks go straight to the destination. One that is cut is drawn into a buffer first
    // and only its visible part copied: at a width of 18, the fifth block gives 2 pixels a row.
    if (width == kSide && height == kSide) return DrawWhole(Place(column, row), rowBytes_, pixelAt);
    if (width <= 0) return;
    constexpr int kLine = kSide * Pixels::kBytes;
    std::array<u8, kSide * kLine> block;
    DrawWhole(block.data(), kLine, pixelAt);
    for (int y = 0; y < height; ++y)
      std::memcpy(Place(column, row) + y * rowBytes_, &block[y * kLine], width * Pixels::kBytes);
  }

  template <class PixelAt>
  static void DrawWhole(u8* to, std::ptrdiff_t rowBytes, PixelAt pixelAt) {
    for (int y = 0; y < 4; ++y, to += kScale * rowBytes)
      for (int x = 0; x < 4; ++x)
        DrawSquare(to + x * kScale * Pixels::kBytes, rowBytes, pixelAt(x, y));
  }

  static void DrawSquare(u8* to, std::ptrdiff_t rowBytes, u32 pixel) {
    if constexpr (kScale == 1) {
      pixels::StorePixel<Pixels::kBytes>(to, pixel);
    } else if constexpr (kIndexed) {
      // Four levels of one colour.
      pixels::StorePixel<2>(to, pixel);
      pixels::StorePixel<2>(to + rowBytes, pixel >> 16);
    } else {
      // The same pixel four times, two on each of two lines.
      for (u8* line : {to, to + rowBytes}) {
        pixels::StorePixel<Pixels::kBytes>(line, pixel);
        pixels::StorePixel<Pixels::kBytes>(line + Pixels::kBytes, pixel);
      }
    }
  }

  const Pixels pixels_;
  u8* const first_;
  const std::ptrdiff_t rowBytes_;
  const int width_, height_;
};

template <class Pixels, int kScale>
std::size_t Decode(std::span<const u8> data, int blocksAcross, const Destination& destination) {
  Canvas<Pixels, kScale> canvas(destination);
  ByteReader reader(data);
  // blocksAcross counts the blocks of the data, which can be more than the destination shows. They
  // must all be read to find the next row, and Canvas drops those outside.
  for (int row = 0; row < WholeBlocks(destination.height); ++row) {
    int column = 0;
    for (int left = blocksAcross; left > 0;) {
      const std::size_t start = reader.Position();
      const Element element = TakeElement(reader);
      // Damaged data: an unknown element takes a block's turn, and a run that leaves its row waits
      // for the next one, unless it has a single colour.
      if (element.kind == Element::kUnknown) {
        reader.Skip(3);
        --left;
      }
      // An element that the data cuts short isn't drawn. Returning the full size leaves nothing
      // for the next band, which then draws nothing either.
      if (!reader.Ok()) return data.size();
      if (element.blocks > left) {
        // With two blocks left, a skip run of three ends the row and is read again from its first
        // byte in the next one. The rows are counted, so a run that never fits can't keep the loop
        // going.
        if (element.kind != Element::kSingleColour) reader.Seek(start);
        break;
      }
      canvas.Draw(element, column, row);
      column += element.blocks;
      left -= element.blocks;
    }
  }
  return reader.Position();
}

struct Entry {
  FourCC format;
  Decoder normal, doubled;
};

template <class Pixels>
constexpr Entry EntryFor(FourCC format) {
  // Naming both functions here is what creates them for the pixel class.
  return {format, Decode<Pixels, 1>, Decode<Pixels, 2>};
}

// A new format needs a line here and a pixel class that offers kBytes, Pixel and Mix.
constexpr std::array kDecoders{
    EntryFor<WordPixels<pixels::k555>>(pixels::k555),
    EntryFor<WordPixels<pixels::kLittle555>>(pixels::kLittle555),
    EntryFor<WordPixels<pixels::kLittle565>>(pixels::kLittle565),
    EntryFor<BytePixels<pixels::kArgb>>(pixels::kArgb),
    EntryFor<BytePixels<pixels::kAbgr>>(pixels::kAbgr),
    EntryFor<BytePixels<pixels::kBgra>>(pixels::kBgra),
    EntryFor<BytePixels<pixels::kRgba>>(pixels::kRgba),
    EntryFor<IndexedPixels>(pixels::kIndexed),
};

}  // namespace

Decoder FindDecoder(FourCC format, bool doubled) {
  for (const Entry& entry : kDecoders)
    if (entry.format == format) return doubled ? entry.doubled : entry.normal;
  // Callers must expect null for a format that isn't in the table.
  return nullptr;
}

}  // namespace rpza
