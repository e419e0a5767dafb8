/*
 * Decodes SVQ1 frames strictly, demanding that reserved bits, checksums, padding and filling are
 * as expected. A FrameReader lives for one frame: it unscrambles the data, then takes one bit
 * position through the header, three planes of macroblocks and the trailer, so each read depends
 * on those before it. Predicted macroblocks take samples from the picture before and vectors from
 * neighbours already decoded. Decoder keeps the reference picture from frame to frame.
 */
#include "codecs/svq1/reference_decoder_testing.h"

#include <algorithm>

#include "codecs/h263/reference_codes_testing.h"

namespace reference::svq1 {
namespace {

constexpr int kPlainCode = 32, kTextCode = 64, kWordCode = 80, kWordAndTextCode = 96;
constexpr std::size_t kScrambledEnd = 36;
constexpr Vector kSizes[] = {{160, 120}, {128, 96},  {176, 144}, {352, 288},
                             {704, 576}, {240, 180}, {320, 240}};

// A code's value is its place in the list. The string's length is passed too, as leading zeros
// belong to the code.
Codes<int> Numbered(std::initializer_list<std::string> codes) {
  Codes<int> numbered;
  int value = 0;
  for (const std::string& code : codes)
    numbered.Add(std::stoi(code, nullptr, 2), static_cast<int>(code.size()), value++);
  return numbered;
}

const Codes<int> kBlockTypes = Numbered({"01", "001", "000", "1"});
// One table for each level, from 8 samples at level 0 to 256 at level 5. The value read is 0 for
// an empty node, 1 for a mean alone, and one more for each codebook stage.
const Codes<int> kIntraStages[] = {
    Numbered({"00001", "1", "011", "010", "0011", "0010", "00000", "0001"}),
    Numbered({"0001", "11", "101", "100", "011", "010", "0000", "001"}),
    Numbered({"00001", "1", "011", "00000", "0011", "010", "0010", "0001"}),
    Numbered({"000001", "1", "01", "000000", "0011", "0010", "00001", "0001"}),
    Numbered({"000001", "1", "01", "00011", "00010", "000000", "00001", "001"}),
    Numbered({"0000001", "1", "01", "001", "0001", "000001", "0000000", "00001"})};
const Codes<int> kInterStages[] = {
    Numbered({"11", "101", "100", "011", "010", "001", "0001", "0000"}),
    Numbered({"1", "011", "010", "0011", "0010", "0001", "00001", "00000"}),
    Numbered({"1", "01", "001", "00011", "00010", "00001", "000001", "000000"})};
constexpr int kInterStagesOfLevel[] = {0, 0, 1, 1, 1, 2};

// Samples of a macroblock are numbered so that every node of its tree is a run of them.
using Samples = std::array<int, 256>;
// Bits 7 and 6 of the number choose the quadrant, 5 and 4 the 4x4 square in it, the rest the row
// and column there. Sample 100 lies at x = 8, y = 5, in quadrant 100 / 64 = 1.
Vector PlaceOfSample(int i) {
  return {(i >> 3 & 8) | (i >> 2 & 4) | (i & 3), (i >> 4 & 8) | (i >> 3 & 4) | (i >> 2 & 3)};
}

std::vector<u8> Unscrambled(std::span<const u8> data) {
  std::vector<u8> plain(data.begin(), data.end());
  if (Bits(data).Read(22) == kPlainCode) return plain;
  Require(data.size() >= kScrambledEnd, "a scrambled frame is too short");
  // Bytes 4 to 19 are restored from themselves, with the halves of each word swapped, and from the
  // words at 20 to 35, taken last to first: plain[4] is data[6] ^ data[32].
  for (int word = 0; word < 4; ++word)
    for (int byte = 0; byte < 4; ++byte)
      plain[4 + 4 * word + byte] = data[4 + 4 * word + (byte ^ 2)] ^ data[32 - 4 * word + byte];
  return plain;
}

class FrameReader {
 public:
  FrameReader(std::span<const u8> data, const Picture& before, const SharedTables& tables)
      : data_(Unscrambled(data)), bits_(data_), before_(before), tables_(tables) {}

  Picture Read() {
    ReadHeader();
    for (plane_ = 0; plane_ < 3; ++plane_) ReadPlane();
    ReadTrailer();
    // The picture is moved out, so a reader can be used only once.
    return std::move(picture_);
  }

 private:
  void ReadHeader() {
    const int code = picture_.frameCode = bits_.Read(22);
    Require(
        code == kPlainCode || code == kTextCode || code == kWordCode || code == kWordAndTextCode,
        "an unknown frame code");
    picture_.temporalReference = bits_.Read(8);
    picture_.type = static_cast<FrameType>(bits_.Read(2));
    Require(picture_.type <= FrameType::kDroppable, "an unknown frame type");
    // Only a key frame carries a size; the others keep that of the picture they predict from.
    picture_.width = before_.width;
    picture_.height = before_.height;
    if (picture_.type == FrameType::kKey) ReadKeyFields(code);
    Require(picture_.width > 0 && picture_.height > 0, "no size, or no frame to predict from");
    if (bits_.Flag()) {
      picture_.packetChecksum = bits_.Flag();
      picture_.planeChecksum = bits_.Flag();
      Require(bits_.Read(2) == 0, "reserved bits behind the checksum flags");
    }
    Require(bits_.Flag(), "no hint");
    hintPosition_ = bits_.Position();
    picture_.hint = bits_.Read(8);
    Require(!bits_.Flag(), "a second hint");
  }

  void ReadKeyFields(int code) {
    if (code == kWordCode || code == kWordAndTextCode) picture_.sequenceWord = bits_.Read(16);
    if (code == kTextCode || code == kWordAndTextCode) {
      int last = bits_.Read(8);
      for (int left = last; left > 0; --left) {
        // Each key comes from the coded byte before, the first from the length, and the cast keeps
        // the low 8 bits. With length 1 the key is 114, and a coded 51 gives 65, an 'A'.
        const int key = 73 * last + 41;
        last = bits_.Read(8);
        picture_.text += static_cast<char>(last ^ key);
      }
    }
    Require(bits_.Read(5) == 0b00'01'0, "reserved fields of a key frame");
    const int sizeCode = bits_.Read(3);
    // Braces evaluate from left to right, so the width is read before the height.
    const Vector size = sizeCode < 7 ? kSizes[sizeCode] : Vector{bits_.Read(12), bits_.Read(12)};
    picture_.width = size.x;
    picture_.height = size.y;
  }

  void ReadPlane() {
    // A chroma macroblock covers 64x64 luma samples. 176x144 gives 11x9 luma macroblocks and 3x3
    // in each chroma plane.
    const int covered = plane_ == 0 ? 16 : 64;
    columns_ = (picture_.width + covered - 1) / covered;
    const int rows = (picture_.height + covered - 1) / covered;
    picture_.planes[plane_] = Plane(16 * columns_, 16 * rows);
    for (row_ = 0; row_ < rows; ++row_)
      for (column_ = 0; column_ < columns_; ++column_) DecodeMacroblock();
  }

  void DecodeMacroblock() {
    const int start = bits_.Position();
    Macroblock macroblock;
    if (picture_.type != FrameType::kKey)
      macroblock.type = static_cast<BlockType>(kBlockTypes.Read(bits_));
    std::array<Vector, 4>& own = macroblock.vectors;
    if (macroblock.type == BlockType::kOneVector) own.fill(ReadVector(0, own));
    // Stored one by one, as the later quadrants are predicted from the earlier.
    if (macroblock.type == BlockType::kFourVectors)
      for (int quadrant = 0; quadrant < 4; ++quadrant) own[quadrant] = ReadVector(quadrant, own);

    const bool intra = macroblock.type == BlockType::kIntra;
    const Samples coded = macroblock.type == BlockType::kSkipped ? Samples{} : ReadTree(intra);
    for (int i = 0; i < 256; ++i) {
      const int x = 16 * column_ + PlaceOfSample(i).x, y = 16 * row_ + PlaceOfSample(i).y;
      picture_.planes[plane_].At(x, y) =
          Clipped(coded[i] + (intra ? 0 : Predict(x, y, own[i / 64])));
    }
    macroblock.bits = bits_.Position() - start;
    // Neighbour finds macroblocks by row and column, so each one must be appended, in raster
    // order.
    picture_.macroblocks[plane_].push_back(macroblock);
  }

  int Predict(int x, int y, Vector vector) const {
    const Plane& plane = before_.planes[plane_];
    // Vectors count half samples. From x = 3 a vector of 1 leads to 7, between samples 3 and 4,
    // and both must lie in the plane.
    x = 2 * x + vector.x;
    y = 2 * y + vector.y;
    Require(plane.Holds(x >> 1, y >> 1) && plane.Holds((x + 1) >> 1, (y + 1) >> 1),
            "a vector leaves the plane");
    return plane.AtHalves(x, y);
  }

  Vector Neighbour(int right, int down, int quadrant) const {
    const int column = column_ + right;
    // Beside the plane a vector counts as zero. The row above the first is not caught here;
    // ReadVector avoids asking for it.
    if (column < 0 || column >= columns_) return {};
    return picture_.macroblocks[plane_][(row_ + down) * columns_ + column].vectors[quadrant];
  }

  Vector ReadVector(int quadrant, const std::array<Vector, 4>& own) {
    const Vector a = quadrant % 2 ? own[quadrant - 1] : Neighbour(-1, 0, quadrant + 1);
    // In the first row b and c repeat a, so the median is a itself.
    const Vector b = quadrant >= 2 ? own[0] : row_ == 0 ? a : Neighbour(0, -1, quadrant + 2);
    const Vector c = quadrant >= 2 ? own[1] : row_ == 0 ? a : Neighbour(1, -1, 2);
    const auto read = [&](int predictor) {
      // Wraps the sum into -32 to 31: 30 + 5 becomes -29.
      return ((predictor + h263::kVectorCodes.Read(bits_) + 32) & 63) - 32;
    };
    return {read(Median(a.x, b.x, c.x)), read(Median(a.y, b.y, c.y))};
  }

  Samples ReadTree(bool intra) {
    Samples samples{};
    std::vector<int> starts = {0};
    // The tree comes level by level. An undivided node's content follows its flag at once, while
    // the halves of a divided one wait for the next level. Level 0 has no flag.
    for (int level = 5; level >= 0; --level) {
      std::vector<int> halves;
      for (const int start : starts)
        if (level > 0 && bits_.Flag())
          halves.insert(halves.end(), {start, start + (4 << level)});
        else
          ReadNode(intra, level, std::span(samples).subspan(start, 8 << level));
      starts = halves;
    }
    return samples;
  }

  void ReadNode(bool intra, int level, std::span<int> samples) {
    const int count =
        (intra ? kIntraStages[level] : kInterStages[kInterStagesOfLevel[level]]).Read(bits_);
    ++picture_.nodes[level][count];
    if (count == 0) return;
    Require(count == 1 || level <= 3, "stages at a level without codebooks");
    std::ranges::fill(samples, (intra ? tables_.intraMeans : tables_.interMeans).Read(bits_));
    const std::size_t size = samples.size();
    for (int stage = 0; stage < count - 1; ++stage) {
      const int number = (intra ? 0 : 96) + 16 * stage + bits_.Read(4);
      // Codebooks stand from 64-sample vectors down to 8, with 192 vectors for each size: 6 stages
      // of 16 for intra, then as many for inter. Those of 32 samples begin at 192 x 64 = 12288.
      const auto vector = tables_.codebooks.subspan(192 * (128 - 2 * size) + number * size, size);
      for (std::size_t i = 0; i < size; ++i) samples[i] += vector[i];
    }
  }

  void ReadTrailer() {
    // The negated position gives the bits missing to a whole byte: 3 at position 13.
    Require(bits_.Read(-bits_.Position() & 7) == 0, "padding that is not 0");
    if (picture_.planeChecksum) Require(bits_.Read(16) == PlaneCrc(), "a wrong plane checksum");
    if (picture_.packetChecksum) {
      // Taken before the checksum is read, because it covers the bytes up to the current position.
      const u16 crc = PacketCrc();
      Require(bits_.Read(16) == crc, "a wrong packet checksum");
    }
    Require(bits_.Read(24) == 0 && bits_.Read(-bits_.Position() & 31) == 0, "no zeros at the end");
    // A scrambled frame of just 36 bytes may end in filling words, whose low byte is the
    // complement of the temporal reference: 250 for 5.
    if (picture_.frameCode != kPlainCode && data_.size() == kScrambledEnd)
      while (bits_.Left() > 0)
        Require((~bits_.Read(32) & 255) == picture_.temporalReference, "wrong filling words");
    Require(bits_.Left() == 0, "data behind the frame");
  }

  u16 PlaneCrc() const {
    u16 crc = 0;
    for (int i = 0; i < 3; ++i) {
      const Plane& plane = picture_.planes[i];
      // Only the picture itself counts, not what fills it up to macroblocks: of 160x120, the
      // chroma planes give 40x30 out of 48x32.
      const int divisor = i == 0 ? 1 : 4;
      for (int y = 0; y < picture_.height / divisor; ++y)
        crc = Crc(std::span(plane.samples).subspan(y * plane.width, picture_.width / divisor), crc);
    }
    return crc;
  }

  // It was taken while the hint was still 0.
  u16 PacketCrc() const {
    std::vector<u8> bytes(data_.begin(), data_.begin() + bits_.Position() / 8);
    // Cleared bit by bit, as the hint may straddle two bytes.
    for (int bit = hintPosition_; bit < hintPosition_ + 8; ++bit)
      bytes[bit / 8] &= ~(128 >> bit % 8);
    return Crc(bytes);
  }

  // Must be declared before bits_, which is initialised from it.
  const std::vector<u8> data_;
  Bits bits_;
  const Picture& before_;
  const SharedTables& tables_;
  Picture picture_;
  int hintPosition_ = 0;
  int plane_ = 0, columns_ = 0, column_ = 0, row_ = 0;
};

}  // namespace

u16 Crc(std::span<const u8> bytes, u16 crc) {
  for (const u8 byte : bytes) {
    crc ^= byte << 8;
    // Storing into 16 bits drops the bit shifted out. Passing an earlier result as `crc` continues
    // it over further bytes.
    for (int bit = 0; bit < 8; ++bit) crc = crc << 1 ^ (crc & 0x8000 ? 0x1021 : 0);
  }
  return crc;
}

const Picture& Decoder::Decode(std::span<const u8> data) {
  shown_ = FrameReader(data, reference_, tables_).Read();
  // A droppable frame is shown but never predicted from. The answer refers to shown_, which the
  // next call overwrites.
  if (shown_.type != FrameType::kDroppable) reference_ = shown_;
  return shown_;
}

}  // namespace reference::svq1
