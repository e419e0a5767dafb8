/*
 * Decodes one picture at a time and checks through Require that the stream keeps to what is
 * expected. A PictureReader serves for a single picture: it reads the header, then row by row each
 * macroblock's header, prediction and levels, while the quantiser and the list of finished
 * macroblocks carry over to the next. Decoder keeps the picture last shown, from whose planes the
 * next is predicted.
 */
#include "codecs/h263/reference_decoder_testing.h"

#include "codecs/h263/reference_codes_testing.h"

namespace reference::h263 {
namespace {

constexpr int kPictureStartCode = 32;  // of 22 bits
constexpr Vector kMacroblocksOfFormat[] = {{8, 6}, {11, 9}, {22, 18}};
constexpr int kQuantiserSteps[] = {-1, -2, 1, 2};

class PictureReader {
 public:
  PictureReader(std::span<const u8> data, const Planes& before, const InverseTransform& transform)
      : bits_(data), before_(before), transform_(transform) {}

  Picture Read() {
    ReadHeader();
    for (row_ = 0; row_ < size_.y; ++row_) {
      rowStandsAlone_ = row_ == 0 || ReadGroupHeader();
      for (column_ = 0; column_ < size_.x; ++column_) DecodeMacroblock();
    }
    Require(bits_.OnlyZerosLeft() && bits_.Left() < 8, "data behind the last macroblock");
    return std::move(picture_);
  }

 private:
  void ReadHeader() {
    Require(bits_.Read(22) == kPictureStartCode, "no picture start code");
    picture_.temporalReference = bits_.Read(8);
    Require(bits_.Read(2) == 2, "PTYPE does not begin with 1 0");
    bits_.Read(3);  // split screen, document camera, freeze release
    const int format = bits_.Read(3);
    Require(format >= 1 && format <= 3, "an unknown source format");
    size_ = kMacroblocksOfFormat[format - 1];
    picture_.planes = Planes420(size_.x * 16, size_.y * 16);
    picture_.predicted = bits_.Flag();
    picture_.unrestrictedVectors = bits_.Flag();
    Require(bits_.Read(3) == 0, "annex E, F or G");
    SetQuantiser(picture_.quantiser = bits_.Read(5));
    Require(!bits_.Flag(), "continuous presence");
    while (bits_.Flag()) bits_.Read(8);
  }

  void SetQuantiser(int quantiser) {
    // A step that leads out of the range is refused here, not clipped.
    Require(quantiser >= 1 && quantiser <= 31, "a quantiser outside 1 to 31");
    quantiser_ = quantiser;
  }

  bool ReadGroupHeader() {
    // A group's start code is 16 zeros and a one, so zeros beyond 16 are stuffing: 19 zeros mean 3
    // bits to skip. With fewer than 16 nothing is consumed, and the macroblocks simply go on.
    const int stuffing = bits_.ZerosAhead() - 16;
    if (stuffing < 0) return false;
    Require(stuffing < 8, "too much stuffing before a group");
    bits_.Read(stuffing);
    Require(stuffing == 0 || bits_.Position() % 8 == 0, "stuffing that does not align");
    picture_.groupStarts.push_back(bits_.Position() / 8);
    Require(bits_.Read(17) == 1 && bits_.Read(5) == row_, "a group has the wrong number");
    bits_.Read(2);  // GFID
    SetQuantiser(bits_.Read(5));
    return true;
  }

  void DecodeMacroblock() {
    const int start = bits_.Position();
    Macroblock macroblock = ReadMacroblockHeader();
    macroblock.quantiser = quantiser_;
    const bool intra = macroblock.Intra();
    for (int block = 0; block < 6; ++block) {
      const BlockPlace place = PlaceOfBlock(column_, row_, block);
      // The shift binds first: block 0 is tested with 32, and block 5, the last of chroma, with 1.
      const bool coded = macroblock.pattern & 32 >> block;
      StoreSum(intra ? Block{} : Predict(macroblock.vector, place),
               intra || coded ? transform_(ReadLevels(intra, coded), quantiser_, intra) : Block{},
               place, picture_.planes);
    }
    macroblock.bits = bits_.Position() - start;
    picture_.macroblocks.push_back(macroblock);
  }

  Macroblock ReadMacroblockHeader() {
    Macroblock macroblock;
    TypeAndChroma kind;
    do {
      // The flag comes again after stuffing, so it is read inside the loop. When set, it ends the
      // macroblock with nothing more to read.
      if (picture_.predicted && bits_.Flag()) return macroblock;
      kind = (picture_.predicted ? kPredictedTypeCodes : kIntraTypeCodes).Read(bits_);
    } while (kind.type == kStuffing.type);
    Require(kind.type != 2, "four vectors without annex F");
    macroblock.type = kind.type;
    const int luma = kLumaPatternCodes.Read(bits_);
    // The luma pattern is inverted unless the macroblock is intra: a 15 then means that no luma
    // block is coded.
    macroblock.pattern = (macroblock.Intra() ? luma : 15 - luma) << 2 | kind.chromaPattern;
    if (kind.type == 1 || kind.type == 4) SetQuantiser(quantiser_ + kQuantiserSteps[bits_.Read(2)]);
    if (!macroblock.Intra()) {
      const Vector predictor = PredictVector();
      macroblock.vector = {ReadComponent(predictor.x), ReadComponent(predictor.y)};
    }
    return macroblock;
  }

  Vector VectorAt(int column, int row) const {
    if (column < 0 || column >= size_.x) return {};
    // The row must not be negative: PredictVector asks for the one above only when its own row
    // does not stand alone, which the first does.
    return picture_.macroblocks[row * size_.x + column].vector;
  }

  Vector PredictVector() const {
    const Vector left = VectorAt(column_ - 1, row_);
    if (rowStandsAlone_) return left;
    const Vector above = VectorAt(column_, row_ - 1), right = VectorAt(column_ + 1, row_ - 1);
    return {Median(left.x, above.x, right.x), Median(left.y, above.y, right.y)};
  }

  // A code stands for two differences, 64 apart; only one of them leads into the allowed range.
  int ReadComponent(int predictor) {
    const int sum = predictor + kVectorCodes.Read(bits_);
    // This wraps the sum into -32 to 31: 20 + 18 = 38 becomes -26.
    if (!picture_.unrestrictedVectors) return ((sum + 32) & 63) - 32;
    if (predictor < -31 && sum < -63) return sum + 64;
    if (predictor > 32 && sum > 63) return sum - 64;
    return sum;
  }

  Block Predict(Vector vector, BlockPlace place) const {
    const Plane& plane = before_[place.plane];
    Require(plane.width == picture_.planes[place.plane].width, "no picture to predict from");
    // Quarters of a chroma sample count as the half between.
    const auto forChroma = [](int component) { return component >> 1 | (component & 1); };
    // In half samples of chroma, 5 becomes 3 and 4 becomes 2.
    if (place.plane != 0) vector = {forChroma(vector.x), forChroma(vector.y)};
    const int x = 2 * place.x + vector.x, y = 2 * place.y + vector.y;
    // At an odd position the interpolation needs a ninth sample: x = 17 asks for samples 8 to 16,
    // x = 16 only for 8 to 15.
    Require(picture_.unrestrictedVectors ||
                (plane.Holds(x >> 1, y >> 1) && plane.Holds((x + 15) >> 1, (y + 15) >> 1)),
            "a vector leaves the picture");
    Block block;
    for (int i = 0; i < 64; ++i) block[i] = plane.AtHalves(x + i % 8 * 2, y + i / 8 * 2);
    return block;
  }

  Block ReadLevels(bool intra, bool coded) {
    Block levels{};
    int next = 0;
    // The mean takes position 0, so the events of an intra block start at 1.
    if (intra) levels[next++] = ReadIntraMean(bits_);
    for (bool more = coded; more; ++next) {
      Event event = kCoefficientCodes.Read(bits_);
      // An escaped level brings its own sign, so no sign bit is read after it.
      if (event.level == kEscape.level)
        event = {bits_.Read(1), bits_.Read(6), ReadEscapedLevel(bits_)};
      else if (bits_.Flag())
        event.level = -event.level;
      // A run of 2 at position 1 puts the level at 3, and the loop goes on at 4.
      next += event.run;
      levels[ZigzagPosition(next)] = event.level;
      more = !event.last;
    }
    return levels;
  }

  Bits bits_;
  const Planes& before_;
  const InverseTransform& transform_;
  Picture picture_;
  Vector size_;  // in macroblocks
  int column_ = 0, row_ = 0, quantiser_ = 0;
  bool rowStandsAlone_ = true;  // the first of the picture, or behind a group's header
};

}  // namespace

const Picture& Decoder::Decode(std::span<const u8> data) {
  // The old picture is replaced only after Read has returned, because the reader predicts from its
  // planes until then. A reference from an earlier call shows the new picture afterwards.
  return shown_ = PictureReader(data, shown_.planes, transform_).Read();
}

}  // namespace reference::h263
