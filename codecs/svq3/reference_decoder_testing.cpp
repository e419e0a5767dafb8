/*
 * Decodes frames bit by bit and refuses whatever departs from the expected syntax, down to the
 * padding. HeaderInExtension finds the sequence header, the constructor parses it, and Decode then
 * takes the frames in order, since a predicted picture is built from the one shown before. Each
 * slice gets a reader of its own, which appends macroblocks to the picture that all slices share.
 * A picture replaces the shown one only when it is complete, so a refused frame leaves the earlier
 * picture in place.
 */
#include "codecs/svq3/reference_decoder_testing.h"

#include <algorithm>
#include <bit>
#include <tuple>

#include "codecs/svq3/reference_pixels_testing.h"

namespace reference::svq3 {
namespace {

constexpr int kWholeSlice = 1, kPacketSlice = 2, kEndMarker = 0xFF;
constexpr int kPredictedPicture = 0, kKeyPicture = 2;
// Types 1 to 7 have motion, 8 predicts blocks of 4 x 4, and 9 to 32 predict the whole macroblock.
// Key pictures send their types less 8 and have no refresh type.
constexpr int kFirstIntraType = 8, kRefreshType = 33;

// Number 0 to 15 in the order of quadrants, or 0 to 3 in a square of 8 x 8.
Vector BlockInQuadrants(Vector corner, int n) {
  // Bits 0 and 1 pick the block in its square, bits 2 and 3 the square: 6 is at (8, 4).
  return {corner.x + (n & 1) * 4 + (n & 4) * 2, corner.y + (n & 2) * 2 + (n & 8)};
}

// Decodes the macroblocks of one slice, which sees no modes and vectors of another.
class SliceReader {
 public:
  // The blocks start without a mode, and as every slice has a new reader, those of other slices
  // count as absent. The size of blocks_ is taken from luma_, which must therefore be declared
  // before it.
  SliceReader(std::span<const u8> payload, const Sequence& sequence, const Planes& before,
              Picture& picture)
      : bits_(payload),
        sequence_(sequence),
        before_(before),
        picture_(picture),
        luma_(picture.planes[0]),
        blocks_(luma_.samples.size() / 16) {}

  void Read(bool packet) {
    const std::size_t count = luma_.samples.size() / 256;
    // A position has at least 6 bits; 99 macroblocks need 7.
    ReadHeader(packet ? std::max<int>(6, std::bit_width(count)) : 0);
    // A slice has at least one macroblock. Every code number ends in a set bit, so a rest of fewer
    // than 8 zero bits can only be padding.
    do {
      Require(picture_.macroblocks.size() < count, "data behind the last macroblock");
      DecodeMacroblock();
    } while (bits_.Left() >= 8 || !bits_.OnlyZerosLeft());
  }

 private:
  struct Known {
    Mode mode = kNone;
    Vector vector;
  };

  // A zero announces one more data bit and a one ends the number. So 1 is 0, 001 is 1, 011 is 2
  // and 00011 is 4. The limit keeps the doubling far from overflow.
  int ReadNumber() {
    int number = 1;
    while (!bits_.Flag()) {
      Require(number < 1 << 20, "a code number without end");
      number = 2 * number + bits_.Flag();
    }
    return number - 1;
  }
  int ReadBelow(int limit) {
    const int number = ReadNumber();
    Require(number < limit, "a code number that means nothing");
    return number;
  }
  // Odd numbers are positive and even ones negative: 1, 2, 3, 4 become 1, -1, 2, -2.
  int ReadSigned() {
    const int number = ReadNumber();
    return number % 2 ? (number + 1) / 2 : -number / 2;
  }

  void ReadHeader(int positionBits) {
    const int type = ReadNumber();
    Require(type == kPredictedPicture || type == kKeyPicture, "an unknown picture type");
    // A packet slice names its first macroblock, which must be the next one due. A whole slice has
    // a zero bit instead and must be the first.
    Require(positionBits ? bits_.Read(positionBits) == std::ssize(picture_.macroblocks)
                         : !bits_.Flag() && picture_.macroblocks.empty(),
            "a slice that does not begin where the last one ended");
    // Braces evaluate from left to right, which keeps the reads in the order of the bits.
    const std::tuple header{type == kKeyPicture, bits_.Read(8), bits_.Read(5), bits_.Flag()};
    // A tuple of references: the assignment below writes the picture's fields. The first slice
    // sets them and later ones must repeat them.
    auto known =
        std::tie(picture_.keyFrame, picture_.number, picture_.quantiser, picture_.adaptive);
    Require(picture_.macroblocks.empty() || header == known, "slices with different headers");
    known = header;
    Require(bits_.Read(5) == 0, "reserved bits of a slice");
    Require(picture_.keyFrame || before_[0].width != 0, "no picture to predict from");
    // Changes add up from macroblock to macroblock, but each slice starts again from the picture's
    // quantiser.
    quantiser_ = picture_.quantiser;
  }

  Known& BlockAt(int x, int y) { return blocks_[y / 4 * (luma_.width / 4) + x / 4]; }
  Known Neighbour(int x, int y) { return luma_.Holds(x, y) ? BlockAt(x, y) : Known{}; }
  void Remember(Vector at, Vector size, Known known) {
    for (int y = 0; y < size.y; y += 4)
      for (int x = 0; x < size.x; x += 4) BlockAt(at.x + x, at.y + y) = known;
  }

  void DecodeMacroblock() {
    const int start = bits_.Position(), index = static_cast<int>(picture_.macroblocks.size());
    at_ = {index % (luma_.width / 16) * 16, index / (luma_.width / 16) * 16};
    macroblock_ = {};
    macroblock_.type = ReadBelow(picture_.keyFrame ? 25 : kRefreshType + 1);
    const int type = macroblock_.type + (picture_.keyFrame ? kFirstIntraType : 0);
    if (type < kFirstIntraType)
      DecodeInter(type);
    else if (type == kFirstIntraType)
      DecodeIntra4x4();
    else if (type < kRefreshType)
      DecodeIntra16x16(type - kFirstIntraType - 1);
    else
      DecodeRefresh();
    DecodeChroma();
    // Stored after luma and chroma, so it includes a change that this macroblock brought.
    macroblock_.quantiser = quantiser_;
    macroblock_.bits = bits_.Position() - start;
    picture_.macroblocks.push_back(macroblock_);
  }

  void ReadQuantiserChange() {
    quantiser_ += ReadSigned();
    Require(quantiser_ >= 0 && quantiser_ <= 31, "a quantiser outside 0 to 31");
  }

  void ReadPattern(const int (&patterns)[48]) {
    // The low four bits tell which 8 x 8 squares of luma have differences; the rest, divided by
    // 16, is the state of chroma. Without any differences no quantiser change is sent.
    macroblock_.pattern = patterns[ReadBelow(48)];
    if (macroblock_.pattern != 0 && picture_.adaptive && !picture_.keyFrame) ReadQuantiserChange();
  }

  // ---- Motion ----

  void DecodeInter(int type) {
    // Type 0 sends nothing more: its vector is zero and its pattern stays 0.
    if (type != 0) {
      macroblock_.kind = Macroblock::kInter;
      // The unit is in sixths of a pel: 2 is a third, 3 a half and 6 a whole one. Without thirds a
      // single bit decides.
      if (sequence_.thirdPel)
        macroblock_.unit = !bits_.Flag() ? 2 : !bits_.Flag() ? 3 : 6;
      else
        macroblock_.unit = bits_.Flag() ? 3 : 6;
    }
    const Vector size = kPartitionOfType[type];
    for (int y = at_.y; y < at_.y + 16; y += size.y)
      for (int x = at_.x; x < at_.x + 16; x += size.x) {
        const Vector vector = type == 0 ? Vector{} : ReadVector({x, y}, size);
        // Must come before the next partition is read, whose vector is predicted from this one.
        Remember({x, y}, size, {kMean, vector});
        PredictByMotion(before_, vector, picture_.planes, {x, y}, size);
      }
    macroblock_.vector = BlockAt(at_.x, at_.y).vector;
    if (type != 0) ReadPattern(kInterPatterns);
    for (int n = 0; n < 16; ++n) AddLumaBlock(n, false);
  }

  Vector PredictVector(Vector at, Vector size) {
    const Known a = Neighbour(at.x - 4, at.y), b = Neighbour(at.x, at.y - 4);
    Known c = Neighbour(at.x + size.x, at.y - 4);
    // The block at the upper right may lie outside the picture or not be decoded yet. The upper
    // left one then stands in, provided there is a left neighbour.
    if (c.mode == kNone && a.mode != kNone) c = Neighbour(at.x - 4, at.y - 4);
    // Too few neighbours for a median; without a left one this is the zero vector. Intra
    // neighbours do count, with zero vectors.
    if (b.mode == kNone || c.mode == kNone) return a.vector;
    return {Median(a.vector.x, b.vector.x, c.vector.x), Median(a.vector.y, b.vector.y, c.vector.y)};
  }

  Vector ReadVector(Vector at, Vector size) {
    const int unit = macroblock_.unit;
    // Limits the predictor so that the partition stays inside the picture, then rounds it to the
    // unit. The double remainder rounds down for negatives too: with unit 3, -5 becomes -4 and
    // then -6. The difference that is added is not limited.
    const auto read = [&](int predictor, int before, int behind) {
      const int rounded = std::clamp(predictor, -6 * before, 6 * behind) + unit / 2;
      return rounded - (rounded % unit + unit) % unit + unit * ReadSigned();
    };
    const Vector predictor = PredictVector(at, size);
    // The vertical part is sent first.
    const int y = read(predictor.y, at.y, luma_.height - at.y - size.y);
    return {read(predictor.x, at.x, luma_.width - at.x - size.x), y};
  }

  // ---- Intra macroblocks ----

  void DecodeIntra4x4() {
    macroblock_.kind = Macroblock::kIntra4x4;
    std::vector<int> ranks;
    while (ranks.size() < 16) {
      // The place of the code in the table holds two ranks: place 13 gives 2 and 3. Eight codes
      // serve the 16 blocks.
      const int pair = int(std::ranges::find(kRankPairCodes, ReadBelow(25)) - kRankPairCodes);
      ranks.insert(ranks.end(), {pair / 5, pair % 5});
    }
    ReadPattern(kIntraPatterns);
    for (int n = 0; n < 16; ++n) {
      // Prediction and differences alternate, because a block is predicted from the finished
      // samples of those before it.
      PredictByRank(ranks[n], BlockInQuadrants(at_, n));
      AddLumaBlock(n, true);
    }
  }

  void PredictByRank(int rank, Vector at) {
    const Mode above = Neighbour(at.x, at.y - 4).mode, left = Neighbour(at.x - 4, at.y).mode;
    // The string for this pair of neighbours has each mode's rank as a digit, so the place of the
    // digit is the mode. A rank that is not in it cannot be used here.
    const std::size_t found = kModeRanks[above][left].find(static_cast<char>('0' + rank));
    Require(found != std::string_view::npos, "a mode that lacks its neighbours");
    const Mode mode = BlockAt(at.x, at.y).mode = static_cast<Mode>(kMean + found);
    if (mode != kMean) return PredictBlock(mode, luma_, at);
    // The mean uses whichever of the two edges exists.
    Fill(luma_, at, {4, 4},
         MeanAround(luma_, {at.x, at.y - 1}, above != kNone, {at.x - 1, at.y}, left != kNone));
  }

  void DecodeIntra16x16(int variant) {
    macroblock_.kind = Macroblock::kIntra16x16;
    // A variant packs three choices: 17 is prediction 1, chroma state 1 and, being at least 12,
    // differences in all four squares, which makes the pattern 31.
    macroblock_.pattern = (variant >= 12 ? 15 : 0) + 16 * (variant / 4 % 3);
    Remember(at_, {16, 16}, {kMean, {}});
    // Sent in every macroblock of this kind, even in key pictures and those that are not adaptive.
    ReadQuantiserChange();
    PredictMacroblock(variant % 4, luma_, at_);
    Coefficients means{};
    ReadLevels(kWholeBlockCodes, kZigzag, quantiser_, means);
    means = InverseTransformed(means);
    for (int n = 0; n < 16; ++n) {
      // The transformed means supply the first coefficient of each block, and the others are read
      // from the second place of the scan on. Blocks go row by row here, not by quadrants.
      Coefficients block{means[n] * 1538};
      if (variant >= 12) ReadAllButMean(quantiser_, block);
      AddDifference(block, luma_, {at_.x + n % 4 * 4, at_.y + n / 4 * 4});
    }
  }

  void DecodeRefresh() {
    macroblock_.kind = Macroblock::kRefresh;
    Remember(at_, {16, 16}, {kMean, {}});
    ReadPattern(kIntraPatterns);
    // A flat grey start takes nothing from neighbours or the picture before.
    Fill(luma_, at_, {16, 16}, 128);
    for (int n = 0; n < 16; ++n) AddLumaBlock(n, true);
  }

  // ---- Differences ----

  void ReadLevels(const LevelCodes& codes, std::span<const int> scan, int quantiser,
                  Coefficients& block) {
    const int runs = static_cast<int>(codes.firstEscaped.size());
    // A zero ends the block and is needed even after its last coefficient.
    for (int number, next = 0; (number = ReadNumber()) != 0; ++next) {
      // Numbers come in pairs for plus and minus, so half of them is the index. Beyond the list,
      // run and level are computed: with 16 runs, 35 places past it means run 3 and the first
      // escaped level of that run plus 2.
      const int escaped = (number - 1) / 2 - static_cast<int>(codes.listed.size());
      const RunLevel event =
          escaped < 0
              ? codes.listed[(number - 1) / 2]
              : RunLevel{escaped % runs, codes.firstEscaped[escaped % runs] + escaped / runs};
      next += event.run;
      Require(next < std::ssize(scan), "a run leaves its block");
      block[scan[next]] = i64{kScales[quantiser]} * (number % 2 ? event.level : -event.level);
    }
  }

  void ReadAllButMean(int quantiser, Coefficients& block) {
    ReadLevels(kWholeBlockCodes, std::span(kZigzag).subspan(1), quantiser, block);
  }

  void AddLumaBlock(int n, bool intra) {
    if (!(macroblock_.pattern >> n / 4 & 1)) return;
    Coefficients block{};
    // Intra blocks below quantiser 24 come in two scans, each with its own end, that fill the same
    // block.
    if (intra && quantiser_ < 24)
      for (const auto& scan : kHalfScans) ReadLevels(kHalfBlockCodes, scan, quantiser_, block);
    else
      ReadLevels(kWholeBlockCodes, kZigzag, quantiser_, block);
    AddDifference(block, luma_, BlockInQuadrants(at_, n));
  }

  void DecodeChroma() {
    const int state = macroblock_.pattern / 16, quantiser = kChromaQuantisers[quantiser_];
    const Vector corner{at_.x / 2, at_.y / 2};
    // State 1 sends only means and state 2 the other coefficients as well. The means of both
    // planes precede the rest of either.
    Coefficients means[2] = {};
    if (state > 0)
      for (Coefficients& four : means)
        ReadLevels(kChromaMeanCodes, kChromaMeanScan, quantiser, four);
    for (int i = 0; i < 2; ++i) {
      Plane& plane = picture_.planes[1 + i];
      // Refresh must be tested first, since its kind also passes the comparison below. Motion has
      // filled chroma already.
      if (macroblock_.kind == Macroblock::kRefresh)
        Fill(plane, corner, {8, 8}, 128);
      else if (macroblock_.kind >= Macroblock::kIntra4x4)
        PredictChroma(plane, corner);
      for (int n = 0; n < 4; ++n) {
        const int across = n & 1 ? -1 : 1, down = n & 2 ? -1 : 1;
        const Coefficients& m = means[i];
        // Spreads four values over the four blocks: 8, 2, 0, 0 gives 5 on the left and 3 on the
        // right.
        Coefficients block{(m[0] + across * m[1] + down * m[2] + across * down * m[3]) / 2};
        if (state == 2) ReadAllButMean(quantiser, block);
        AddDifference(block, plane, BlockInQuadrants(corner, n));
      }
    }
  }

  Bits bits_;
  const Sequence& sequence_;
  const Planes& before_;
  Picture& picture_;
  Plane& luma_;
  std::vector<Known> blocks_;  // of 4 x 4
  Macroblock macroblock_;
  Vector at_;
  int quantiser_ = 0;
};

// A length of more than one byte has pushed the payload's first bytes to its end.
std::vector<u8> ReadPayload(Bits& bits, int lengthBytes) {
  Require(lengthBytes > 0, "a slice without a length");
  const int length = bits.Read(8 * lengthBytes);
  Require(length >= lengthBytes && length <= bits.Left() / 8, "a wrong length of a slice");
  std::vector<u8> payload(length);
  // With a length of 5 in two bytes, the bytes read go to places 1, 2, 3, 4 and 0, so the last one
  // read is the first of the payload. A length of one byte moves nothing.
  for (int i = 0; i < length; ++i)
    payload[(i + lengthBytes - 1) % length] = static_cast<u8>(bits.Read(8));
  return payload;
}

}  // namespace

std::span<const u8> HeaderInExtension(std::span<const u8> extension) {
  Bits bits(extension);
  Require(bits.Read(32) == 'SEQH', "no sequence header");
  const int size = bits.Read(32);
  // A size with its top bit set turns negative in an int.
  Require(size >= 0 && size <= bits.Left() / 8, "a wrong size of the sequence header");
  return extension.subspan(8, size);
}

Decoder::Decoder(std::span<const u8> header) {
  Bits bits(header);
  const int sizeCode = bits.Read(3);
  // Code 7 means that width and height follow, 12 bits each.
  const Vector size = sizeCode < 7 ? kFrameSizes[sizeCode] : Vector{bits.Read(12), bits.Read(12)};
  Require(size.x > 0 && size.y > 0 && bits.Flag(), "no size, or no half pels");
  sequence_ = {size.x, size.y, bits.Flag()};
  bits.Flag();  // an option that changes nothing in the pictures
  Require(bits.Read(7) == 0b0111000, "regions, reordering or protection");
  Require(bits.Left() < 8 && bits.OnlyZerosLeft(), "data behind the sequence header");
}

const Picture& Decoder::Decode(std::span<const u8> data) {
  if (data.empty()) return shown_;
  Picture picture;
  // Rounds up to whole macroblocks: 180 becomes 192.
  picture.planes = Planes420((sequence_.width + 15) & ~15, (sequence_.height + 15) & ~15);
  Bits bits(data);
  for (int marker; (marker = bits.Read(8)) != kEndMarker;) {
    // Bits 5 and 6 count the bytes of the length and the others are the kind: 0x42 is a packet
    // slice with a length of two bytes.
    const int kind = marker & 0x9F, lengthBytes = marker >> 5 & 3;
    Require(kind == kWholeSlice || kind == kPacketSlice, "an unknown marker");
    const std::vector<u8> payload = ReadPayload(bits, lengthBytes);
    // Entered before the slice is read, while the count still is the number of its first
    // macroblock.
    picture.slices.push_back(
        {int(picture.macroblocks.size()), 1 + lengthBytes + int(payload.size())});
    SliceReader(payload, sequence_, shown_.planes, picture).Read(kind == kPacketSlice);
  }
  Require(picture.macroblocks.size() * 256 == picture.planes[0].samples.size(),
          "macroblocks are missing");
  // Frames are filled with zeros to a multiple of four bytes, so at most three are left.
  Require(data.size() % 4 == 0 && bits.Left() < 32 && bits.OnlyZerosLeft(), "wrong padding");
  if (picture.keyFrame) {
    // Filtering waits for the last macroblock because intra prediction needs unfiltered samples.
    // Later pictures are predicted from the filtered ones.
    FilterEdges(picture.planes[0], picture.quantiser);
    for (const int i : {1, 2}) FilterEdges(picture.planes[i], kChromaQuantisers[picture.quantiser]);
  }
  return shown_ = std::move(picture);
}

}  // namespace reference::svq3
