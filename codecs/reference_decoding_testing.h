#pragma once

#include <array>
#include <functional>
#include <initializer_list>
#include <map>
#include <span>
#include <stdexcept>
#include <string>
#include <vector>

#include "support/types.h"

// What the decoders that prove the compressors have in common. They share no code with the
// compressors, are written for plainness, and refuse whatever an encoder may not write.
namespace reference {

struct Refused : std::runtime_error {
  using std::runtime_error::runtime_error;
};

inline void Require(bool holds, const char* rule) {
  if (!holds) throw Refused(rule);
}

// Reads bits, the most significant first.
class Bits {
 public:
  explicit Bits(std::span<const u8> bytes) : bytes_(bytes) {}

  int Position() const { return position_; }
  int Left() const { return static_cast<int>(bytes_.size()) * 8 - position_; }

  bool Flag() {
    Require(Left() > 0, "the data end too early");
    const int at = position_++;
    return bytes_[at / 8] >> (7 - at % 8) & 1;
  }
  int Read(int count) {
    u32 value = 0;
    while (count-- > 0) value = value << 1 | Flag();
    return static_cast<int>(value);
  }
  int ZerosAhead() const {
    Bits ahead = *this;
    int count = 0;
    while (ahead.Left() > 0 && !ahead.Flag()) ++count;
    return count;
  }
  bool OnlyZerosLeft() const { return ZerosAhead() == Left(); }

 private:
  std::span<const u8> bytes_;
  int position_ = 0;
};

// Codes of variable length, written as the standards print them.
template <class Event>
class Codes {
 public:
  Codes(std::initializer_list<std::pair<const char*, Event>> codes = {}) {
    for (const auto& [code, event] : codes) {
      const std::string digits = code;
      Add(static_cast<u32>(std::stoul(digits, nullptr, 2)), static_cast<int>(digits.size()), event);
    }
  }

  void Add(u32 code, int length, Event event) {
    Require(events_.emplace(u64{1} << length | code, event).second, "a code stands twice");
  }

  Event Read(Bits& bits) const {
    for (u64 marked = 1; marked < u64{1} << 32;) {
      marked = marked << 1 | bits.Flag();
      if (const auto found = events_.find(marked); found != events_.end()) return found->second;
    }
    throw Refused("a code that no table has");
  }

 private:
  std::map<u64, Event> events_;  // by the code with a 1 in front of it
};

struct Plane {
  int width = 0, height = 0;
  std::vector<u8> samples;  // row by row, without gaps

  Plane() = default;
  Plane(int w, int h) : width(w), height(h), samples(static_cast<std::size_t>(w * h)) {}

  u8& At(int x, int y) { return samples[y * width + x]; }
  u8 At(int x, int y) const { return samples[y * width + x]; }
  bool Holds(int x, int y) const { return x >= 0 && x < width && y >= 0 && y < height; }

  // The edges are repeated outwards.
  int Nearest(int x, int y) const;
  // Positions in half samples; halves are taken upward.
  int AtHalves(int x, int y) const;

  bool operator==(const Plane&) const = default;
};

using Planes = std::array<Plane, 3>;  // Y, Cb, Cr

Planes Planes420(int width, int height);
u8 Clipped(int sample);
int Median(int a, int b, int c);

struct Vector {
  int x = 0, y = 0;

  bool operator==(const Vector&) const = default;
};

// ---- Blocks of 8 x 8, as H.261 and H.263 both have them ----

using Block = std::array<int, 64>;  // in raster order

// Makes differences or samples of levels. Level 0 of an intra block is its mean, 1 to 254.
using InverseTransform = std::function<Block(const Block& levels, int quantiser, bool intra)>;

// The standards' reconstruction and their sum of cosines, in double precision.
Block CosineSum(const Block& levels, int quantiser, bool intra);

// The raster position of the level that is sent as number n.
int ZigzagPosition(int n);

int ReadIntraMean(Bits& bits);
int ReadEscapedLevel(Bits& bits);

// Where block 0 to 5 of a macroblock lies.
struct BlockPlace {
  int plane, x, y;
};
BlockPlace PlaceOfBlock(int column, int row, int block);

void StoreSum(const Block& prediction, const Block& difference, BlockPlace place, Planes& picture);

}  // namespace reference
