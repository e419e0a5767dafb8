/*
 * Writes the bits around a frame's planes. The constructor puts down the header with an empty
 * hint, the caller codes the planes through Bits(), and Finish adds checksums and padding. Only
 * then is the largest scale known, so Finish goes back to fill in the hint, and last it scrambles
 * the start of frames that carry a text or a word.
 */
#include "codecs/svq1/frame_syntax.h"

#include <array>
#include <bit>

namespace svq1 {
namespace {

constexpr u32 kPlainCode = 32, kTextCode = 64, kWordCode = 80, kWordAndTextCode = 96;
// A size is coded as its position here, so the order is part of the format. Position 7, past the
// end, announces a size that is written out.
constexpr std::pair<int, int> kUsualSizes[] = {{160, 120}, {128, 96},  {176, 144}, {352, 288},
                                               {704, 576}, {240, 180}, {320, 240}};
constexpr int kChecksumBits = 16, kClosingZeros = 24, kHintBits = 8;
constexpr std::size_t kScrambledWords = 8, kScrambledEnd = 4 + 4 * kScrambledWords;

constexpr auto kCrcOfByte = [] {
  std::array<u16, 256> table{};
  for (u32 byte = 0; byte < 256; ++byte) {
    u32 crc = byte << 8;
    // Bits above the sixteenth pile up unused until the cast drops them. Byte 1 reaches 0x8000
    // after seven shifts, and the eighth leaves 0x1021.
    for (int bit = 0; bit < 8; ++bit) crc = crc & 0x8000 ? crc << 1 ^ 0x1021 : crc << 1;
    table[byte] = static_cast<u16>(crc);
  }
  return table;
}();

u32 FrameCodeOf(const FrameHeader& header) {
  if (header.text.empty()) return header.sequenceWord ? kWordCode : kPlainCode;
  return header.sequenceWord ? kWordAndTextCode : kTextCode;
}

// Each byte that is written gives the key of the next.
void WriteText(std::span<const u8> text, BitWriter& bits) {
  // The length is the first key. For the text "a" it writes 1 and then (73 + 41) ^ 97 = 19.
  auto written = static_cast<u8>(text.size());
  bits.Put(written, 8);
  for (const u8 character : text) {
    written = static_cast<u8>((73 * written + 41) ^ character);
    bits.Put(written, 8);
  }
}

u16 CrcOfPlanes(std::span<const macroblocks::ConstPlane> planes) {
  u16 crc = 0;
  for (const macroblocks::ConstPlane& plane : planes)
    for (int y = 0; y < plane.height; ++y) crc = Crc(std::span(plane.Row(y), plane.width), crc);
  return crc;
}

// The flag, four bits that tell the scale, one that calls it coarse, and two zeros.
u32 HintOf(bool flag, f32 scale) {
  constexpr f64 kFinest = 1.05f, kCoarsest = 8, kCoarse = 1.49;
  // Clamping keeps the step within 0 to 15. A scale of 4.5 gives a share of 0.496, thus step 7,
  // and with the coarse bit the hint is 0x3C.
  const f64 share = (std::clamp<f64>(scale, kFinest, kCoarsest) - kFinest) / (kCoarsest - kFinest);
  return flag << 7 | static_cast<u32>(share * 15 + 0.5) << 3 | (scale > kCoarse) << 2;
}

void Scramble(std::span<u8> frame) {
  const auto word = [&](std::size_t i) { return &frame[4 + 4 * i]; };
  // Words 0 to 3 are mixed with words 7 to 4, which stay as they are, so a reader can undo it. The
  // frame must have 36 bytes.
  for (std::size_t i = 0; i < kScrambledWords / 2; ++i) {
    const u32 mixed = LoadLittle<u32>(word(i)) ^ LoadLittle<u32>(word(kScrambledWords - 1 - i));
    StoreLittle(word(i), std::rotl(mixed, 16));
  }
}

}  // namespace

u16 Crc(std::span<const u8> bytes, u16 crc) {
  for (const u8 byte : bytes) crc = static_cast<u16>(kCrcOfByte[crc >> 8 ^ byte] ^ crc << 8);
  return crc;
}

FrameWriter::FrameWriter(const FrameHeader& header, std::span<u8> destination)
    : header_(header), bits_(destination) {
  bits_.Put(FrameCodeOf(header), 22);
  bits_.Put(header.number, 8);
  bits_.Put(static_cast<u32>(header.type), 2);
  if (header.type == FrameType::kKey) WriteKeyFields();
  const bool hasChecksums = header.packetChecksum || header.planeChecksum;
  bits_.Put(hasChecksums, 1);
  if (hasChecksums) bits_.Put(header.packetChecksum << 3 | header.planeChecksum << 2, 4);
  bits_.Put(1, 1);  // a hint follows
  hintPosition_ = bits_.BitPosition();
  // Zeros hold the place, because PatchHint ORs its bits in.
  bits_.Put(0, kHintBits);
  bits_.Put(0, 1);  // no second one
}

void FrameWriter::WriteKeyFields() {
  if (header_.sequenceWord) bits_.Put(*header_.sequenceWord, 16);
  if (!header_.text.empty()) WriteText(header_.text, bits_);
  bits_.Put(0b00'01'0, 5);  // three fields that never vary
  const auto* const usual =
      std::ranges::find(kUsualSizes, std::pair(header_.width, header_.height));
  bits_.Put(static_cast<u32>(usual - kUsualSizes), 3);
  if (usual != std::end(kUsualSizes)) return;
  bits_.Put(header_.width, 12);
  bits_.Put(header_.height, 12);
}

int FrameWriter::EstimatedTrailerBits() const {
  const int bits = PaddingBits() +
                   kChecksumBits * (header_.packetChecksum + header_.planeChecksum) + kClosingZeros;
  // Already aligned, this adds a full word: at bit 100 without checksums, 4 + 24 bits end at 128,
  // and the answer is 60 where Finish writes 28.
  return bits + 32 - static_cast<int>((bits_.BitPosition() + bits) % 32);
}

void FrameWriter::PatchHint(f32 largestScale) {
  u8* const pair = &bits_.Written()[hintPosition_ / 8];
  // Eight bits touch at most two bytes. A hint at bit 66 begins 2 bits into byte 8 and is shifted
  // by 6 within the pair.
  const u32 hint = HintOf(header_.hintFlag, largestScale) << (kHintBits - hintPosition_ % 8);
  StoreBig(pair, static_cast<u16>(LoadBig<u16>(pair) | hint));
}

std::optional<std::size_t> FrameWriter::Finish(std::span<const macroblocks::ConstPlane> shown,
                                               f32 largestScale) {
  bits_.AlignToByte();
  if (header_.planeChecksum) bits_.Put(CrcOfPlanes(shown), kChecksumBits);
  // Covers all bytes so far, plane checksum included, with the hint still zero and nothing
  // scrambled, so this order is part of the result.
  if (header_.packetChecksum) bits_.Put(Crc(bits_.Written()), kChecksumBits);
  bits_.Put(0, kClosingZeros);
  // Negating an unsigned position gives the distance to the next multiple of 32: 28 at bit 100.
  bits_.Put(0, -bits_.BitPosition() % 32);
  const bool isScrambled = FrameCodeOf(header_) != kPlainCode;
  while (isScrambled && bits_.BitPosition() < 8 * kScrambledEnd) bits_.Put(~header_.number, 32);
  if (!bits_.Ok()) return std::nullopt;

  PatchHint(largestScale);
  if (isScrambled) Scramble(bits_.Written());
  return bits_.Written().size();
}

}  // namespace svq1
