/*
 * Decodes one coded H.261 picture and insists, through Require, on a complete one: a start code,
 * the groups in order, and a closing start code with fewer than 32 zero bits behind it. Decoder
 * keeps the last picture and lends its planes to a PictureReader, which predicts from them while
 * it writes into planes of its own. Fields are read in stream order, and a quantiser stays in
 * force until another is read.
 */
#include "codecs/h261/reference_decoder_testing.h"

#include <algorithm>

#include "codecs/h261/reference_codes_testing.h"

namespace reference::h261 {
namespace {

constexpr int kStartCode = 1, kPictureStartCode = 16;  // of 16 and of 20 bits
constexpr int kGroupColumns = 11, kGroupRows = 3;

enum Has { kQuantiser = 1, kVector = 2, kPattern = 4, kFilter = 8 };
constexpr int kTypeHas[10] = {0,
                              kQuantiser,
                              kPattern,
                              kPattern | kQuantiser,
                              kVector,
                              kVector | kPattern,
                              kVector | kPattern | kQuantiser,
                              kFilter | kVector,
                              kFilter | kVector | kPattern,
                              kFilter | kVector | kPattern | kQuantiser};

// Taps 1 2 1 in both directions, but 0 4 0 where one would fall outside the block.
Block LoopFiltered(const Block& block) {
  Block filtered;
  for (int i = 0; i < 64; ++i) {
    // Columns 0 and 7 both give 0 from i % 8 % 7, so a sample there stands in for its neighbours
    // and counts four times; rows 0 and 7 do the same. The weights add up to 16, and the 8 rounds.
    const int across = i % 8 % 7 ? 1 : 0, down = i / 8 % 7 ? 8 : 0;
    const auto inRow = [&](int at) {
      return block[at - across] + 2 * block[at] + block[at + across];
    };
    filtered[i] = (inRow(i - down) + 2 * inRow(i) + inRow(i + down) + 8) / 16;
  }
  return filtered;
}

class PictureReader {
 public:
  PictureReader(std::span<const u8> data, const Planes& before, const InverseTransform& transform)
      : bits_(data), before_(before), transform_(transform) {}

  Picture Read() {
    ReadHeader();
    const bool cif = columns_ > kGroupColumns;
    // The smaller picture has only groups 1, 3 and 5.
    for (int number = 1; number <= (cif ? 12 : 5); number += cif ? 1 : 2) ReadGroup(number);
    Require(bits_.Read(20) == kPictureStartCode, "no closing start code");
    Require(bits_.OnlyZerosLeft() && bits_.Left() < 32, "data behind the closing start code");
    Require(HasPictureBefore() || std::ranges::all_of(picture_.macroblocks, &Macroblock::Intra),
            "no picture to predict from");
    return std::move(picture_);
  }

 private:
  bool HasPictureBefore() const { return before_[0].width == columns_ * 16; }

  void ReadHeader() {
    // The start code itself begins with 15 zeros, so 18 zeros ahead mean 3 of padding.
    picture_.leadingZeros = bits_.ZerosAhead() - 15;
    Require(picture_.leadingZeros >= 0 && picture_.leadingZeros < 32, "no picture start code");
    bits_.Read(picture_.leadingZeros);
    Require(bits_.Read(20) == kPictureStartCode, "no picture start code");
    picture_.temporalReference = bits_.Read(5);
    const int scale = bits_.Read(6) & 4 ? 2 : 1;
    SkipSpareBytes();
    columns_ = 11 * scale;
    picture_.macroblocks.resize(99 * scale * scale);
    // Starting from the picture before lets a macroblock that is not sent keep its old samples.
    // After a change of size there is nothing to keep.
    picture_.planes = HasPictureBefore() ? before_ : Planes420(176 * scale, 144 * scale);
  }

  void SkipSpareBytes() {
    while (bits_.Flag()) bits_.Read(8);
  }

  void ReadQuantiser() {
    quantiser_ = bits_.Read(5);
    Require(quantiser_ != 0, "quantiser 0");
  }

  void ReadGroup(int number) {
    Require(bits_.Read(16) == kStartCode && bits_.Read(4) == number, "a group is missing");
    ReadQuantiser();
    SkipSpareBytes();
    Vector predictor;
    // Fifteen zeros ahead announce a start code. Addresses are coded as steps from the last one,
    // so starting at -1 makes a first step of 1 land on 0.
    for (int address = -1; bits_.ZerosAhead() < 15;) {
      const int start = bits_.Position(), step = kAddressCodes.Read(bits_);
      if (step == kStuffing) continue;
      address += step;
      Require(address < kGroupColumns * kGroupRows, "an address outside its group");
      // A vector is predicted from the macroblock to the left only if that was sent and lies in
      // the same row of the group, so addresses 0, 11 and 22 begin anew.
      if (step != 1 || address % kGroupColumns == 0) predictor = {};
      // Odd groups lie on the left and even ones on the right: group 4 starts at column 11, row 3.
      const int column = (number - 1) % 2 * kGroupColumns + address % kGroupColumns;
      const int row = (number - 1) / 2 * kGroupRows + address / kGroupColumns;
      Macroblock& macroblock = picture_.macroblocks[row * columns_ + column];
      macroblock = ReadMacroblockHeader(predictor);
      for (int block = 0; block < 6; ++block)
        DecodeBlock(macroblock, macroblock.pattern & 32 >> block, PlaceOfBlock(column, row, block));
      macroblock.bits = bits_.Position() - start;
      predictor = macroblock.vector;
    }
  }

  Macroblock ReadMacroblockHeader(Vector predictor) {
    Macroblock macroblock;
    macroblock.type = kTypeCodes.Read(bits_);
    const int has = kTypeHas[macroblock.type];
    if (has & kQuantiser) ReadQuantiser();
    macroblock.quantiser = quantiser_;
    // The braces guarantee that x is read before y.
    if (has & kVector) macroblock.vector = {ReadComponent(predictor.x), ReadComponent(predictor.y)};
    macroblock.pattern = has & kPattern ? kPatternCodes.Read(bits_) : macroblock.Intra() ? 63 : 0;
    return macroblock;
  }

  int ReadComponent(int predictor) {
    // The sum wraps modulo 32: a predictor of 10 and a difference of 9 make 19, which becomes -13.
    const int component = ((predictor + kVectorCodes.Read(bits_) + 16) & 31) - 16;
    Require(component != -16, "a vector beyond 15");
    return component;
  }

  void DecodeBlock(const Macroblock& macroblock, bool coded, BlockPlace place) {
    const bool intra = macroblock.Intra();
    StoreSum(intra ? Block{} : Predict(macroblock, place),
             coded ? transform_(ReadLevels(intra), quantiser_, intra) : Block{}, place,
             picture_.planes);
  }

  Block Predict(const Macroblock& macroblock, BlockPlace place) const {
    const Plane& plane = before_[place.plane];
    // Chrominance planes have half the resolution, so the vector is halved and cut towards zero,
    // -7 to -3.
    const int divisor = place.plane == 0 ? 1 : 2;
    const int x = place.x + macroblock.vector.x / divisor;
    const int y = place.y + macroblock.vector.y / divisor;
    Require(plane.Holds(x, y) && plane.Holds(x + 7, y + 7), "a vector leaves the picture");
    Block block;
    for (int i = 0; i < 64; ++i) block[i] = plane.At(x + i % 8, y + i / 8);
    return kTypeHas[macroblock.type] & kFilter ? LoopFiltered(block) : block;
  }

  Block ReadLevels(bool intra) {
    Block levels{};
    int next = 0;
    if (intra) {
      levels[next++] = ReadIntraMean(bits_);
    } else if (bits_.ZerosAhead() == 0) {  // no block is empty, so a first 1 has a shorter code
      // The bits 10 stand for a level of 1 and 11 for -1, both at the first position.
      levels[next++] = bits_.Read(2) == 2 ? 1 : -1;
    }
    for (RunLevel event; (event = kCoefficientCodes.Read(bits_)) != kEndOfBlock; ++next) {
      if (event == kEscape)
        event = {bits_.Read(6), ReadEscapedLevel(bits_)};
      else if (bits_.Flag())
        event.level = -event.level;
      // Positions count in zigzag order: after one level next is 1, and a run of 2 then puts the
      // following level at 3.
      next += event.run;
      levels[ZigzagPosition(next)] = event.level;
    }
    return levels;
  }

  Bits bits_;
  const Planes& before_;
  const InverseTransform& transform_;
  Picture picture_;
  int columns_ = 0, quantiser_ = 0;
};

}  // namespace

const Picture& Decoder::Decode(std::span<const u8> data) {
  // The reader refers to shown_.planes, which are replaced only once Read has returned a finished
  // picture. The returned reference is to shown_ itself, so the next call changes what it shows.
  return shown_ = PictureReader(data, shown_.planes, transform_).Read();
}

}  // namespace reference::h261
