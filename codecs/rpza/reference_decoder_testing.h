#pragma once

#include <algorithm>
#include <string>
#include <vector>

#include "support/byte_reader.h"

// A second decoder of 'rpza' frames, for tests. It shares no code with the codec, draws one pixel
// at a time and accepts only what an encoder may write, so that a test can hold the codec against
// it.
namespace rpza_reference {

struct Colour {
  int red, green, blue;
  bool operator==(const Colour&) const = default;
};

// How components are drawn: as the five bits that the frame holds (0 to 31), or widened to eight
// bits (0 to 248). The two middle colours of a four-colour block differ between them by rounding.
enum class Components { kFiveBits, kEightBits };

struct Picture {
  Picture(int pictureWidth, int pictureHeight, Colour fill = {})
      : width(pictureWidth), height(pictureHeight), pixels(width * height, fill) {}

  const Colour& At(int x, int y) const { return pixels[y * width + x]; }

  int width, height;
  std::vector<Colour> pixels;
};

class Decoder {
 public:
  Decoder(std::span<const u8> frame, Components components, Picture& picture)
      : frame_(frame), reader_(frame), components_(components), picture_(picture) {}

  std::string Decode() {
    const u32 header = reader_.Big<u32>();
    if (!reader_.Ok()) return "shorter than its header";
    if (header >> 24 != 0xE1) return "the first byte is not E1";
    // A size that 24 bits cannot hold is written as 0.
    const std::size_t size = frame_.size() > 0xFFFFFF ? 0 : frame_.size();
    if ((header & 0xFFFFFF) != size) return "the header names another size";

    for (int y = 0; y < picture_.height; y += 4)
      for (int x = 0; x < picture_.width;) {
        const int blocks = DrawElement(x, y);
        if (!reader_.Ok()) return At("the data ends inside an element", x, y);
        if (blocks == 0) return At("no block element", x, y);
        x += 4 * blocks;
        if (x >= picture_.width + 4) return At("a run leaves its block row", x, y);
      }
    return reader_.AtEnd() ? "" : "bytes follow the last block";
  }

 private:
  // Draws the element that begins at this pixel and answers how many blocks it covers.
  int DrawElement(int x, int y) {
    const std::size_t start = reader_.Position();
    const int opcode = reader_.Big<u8>();
    const int run = (opcode & 0x1F) + 1;
    if (opcode < 0x80) {
      reader_.Seek(start);
      const u16 a = reader_.Big<u16>();
      const u16 b = reader_.Big<u16>();
      if (b & 0x8000)
        DrawFourColours(x, y, a, b);
      else
        DrawSixteenColours(x, y, a, b);
      return 1;
    }
    switch (opcode & 0xE0) {
      case 0x80:
        return run;
      case 0xA0: {
        const Colour colour = Unpack(reader_.Big<u16>());
        for (int pixel = 0; pixel < 16 * run; ++pixel)
          Draw(x + pixel % (4 * run), y + pixel / (4 * run), colour);
        return run;
      }
      case 0xC0: {
        const u16 a = reader_.Big<u16>();
        const u16 b = reader_.Big<u16>();
        for (int block = 0; block < run; ++block) DrawFourColours(x + 4 * block, y, a, b);
        return run;
      }
      default:
        return 0;
    }
  }

  void DrawFourColours(int x, int y, u16 wordA, u16 wordB) {
    const Colour a = Unpack(wordA), b = Unpack(wordB);
    const Colour palette[4] = {b, Between(b, a), Between(a, b), a};
    for (int row = 0; row < 4; ++row) {
      const int indices = reader_.Big<u8>();
      for (int column = 0; column < 4; ++column)
        Draw(x + column, y + row, palette[indices >> (6 - 2 * column) & 3]);
    }
  }

  void DrawSixteenColours(int x, int y, u16 first, u16 second) {
    for (int pixel = 0; pixel < 16; ++pixel) {
      const u16 word = pixel == 0 ? first : pixel == 1 ? second : reader_.Big<u16>();
      Draw(x + pixel % 4, y + pixel / 4, Unpack(word));
    }
  }

  Colour Unpack(u16 word) const {
    const int unit = components_ == Components::kFiveBits ? 1 : 8;
    return {(word >> 10 & 31) * unit, (word >> 5 & 31) * unit, (word & 31) * unit};
  }

  // The colour a quarter of the way from near to far.
  Colour Between(Colour near, Colour far) const {
    const auto mix = [this](int n, int f) {
      return components_ == Components::kFiveBits ? ((n + f) / 2 + n) / 2 : (3 * n + f) / 4;
    };
    return {mix(near.red, far.red), mix(near.green, far.green), mix(near.blue, far.blue)};
  }

  // Blocks at the right and lower edge may reach beyond the picture.
  void Draw(int x, int y, Colour colour) {
    if (x < picture_.width && y < picture_.height) picture_.pixels[y * picture_.width + x] = colour;
  }

  static std::string At(std::string fault, int x, int y) {
    return fault + " at " + std::to_string(x) + ", " + std::to_string(y);
  }

  std::span<const u8> frame_;
  ByteReader reader_;
  Components components_;
  Picture& picture_;
};

// Draws the frame over the picture, which holds the previous frame. The answer says what is wrong
// with the frame; it is empty for a good one.
inline std::string Decode(std::span<const u8> frame, Components components, Picture& picture) {
  return Decoder(frame, components, picture).Decode();
}

}  // namespace rpza_reference
