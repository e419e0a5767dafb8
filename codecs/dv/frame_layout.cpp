#include "codecs/dv/frame_layout.h"

#include <array>

namespace dv {
namespace {

constexpr int kSuperblockHeight = 48;

// By the place of a macroblock in its segment: how many superblock rows below the sequence's own
// its superblock lies, and in which of the five superblock columns.
constexpr int kRowShift[kSegmentBlocks] = {2, 6, 8, 0, 4};
constexpr int kColumn[kSegmentBlocks] = {2, 1, 3, 0, 4};

// Macroblocks run up and down through a superblock in columns of the given height.
constexpr int SnakeRow(int number, int height) {
  const int row = number % height;
  return number / height % 2 == 0 ? row : height - 1 - row;
}

constexpr MacroblockPlace InSuperblock420(int column, int number) {
  return {static_cast<u16>(16 * (9 * column + number / 3)),
          static_cast<u16>(16 * SnakeRow(number, 3)), false};
}

// Superblocks are four and a half columns of six macroblocks wide: even ones end with half a
// column, odd ones begin with it. The last one's half column has only 16 samples left of the
// picture, so its macroblocks are folded.
constexpr MacroblockPlace InSuperblock411(int column, int number) {
  constexpr int firstColumn[] = {0, 4, 9, 13, 18};
  const bool beginsHalf = column % 2 == 1;
  const bool folded = column == 4 && number >= 24;
  const int fromTop = beginsHalf ? number + 3 : number;
  const int row = folded ? 2 * (number - 24) : SnakeRow(fromTop, 6);
  return {static_cast<u16>(32 * (firstColumn[column] + fromTop / 6)), static_cast<u16>(8 * row),
          folded};
}

// Places within the superblock row, by video block number.
using Places = std::array<MacroblockPlace, kVideoBlocks>;

constexpr Places BuildPlaces(MacroblockPlace (*inSuperblock)(int column, int number)) {
  Places places{};
  for (int block = 0; block < kVideoBlocks; ++block)
    places[block] = inSuperblock(kColumn[block % kSegmentBlocks], block / kSegmentBlocks);
  return places;
}

constexpr Places kPlaces411 = BuildPlaces(InSuperblock411);
constexpr Places kPlaces420 = BuildPlaces(InSuperblock420);

template <System system>
constexpr auto BuildAudioPlaces() {
  constexpr int sequences = SequenceCount(system) / 2;
  std::array<u32, kAudioBlocks * sequences> places{};
  for (int p = 0; p < static_cast<int>(places.size()); ++p) {
    const int sequence = (p / 3 + 2 * (p % 3)) % sequences;
    const int block = 3 * (p % 3) + p / (3 * sequences);
    places[p] = static_cast<u32>(sequence * kSequenceBytes + AudioBlock(block) + 8);
  }
  return places;
}

constexpr auto kAudioPlaces525 = BuildAudioPlaces<System::k525x60>();
constexpr auto kAudioPlaces625 = BuildAudioPlaces<System::k625x50>();

}  // namespace

std::optional<Variant> VariantOf(FourCC codecType) {
  switch (codecType) {
    case 'dvc ':
      return Variant{System::k525x60, Sampling::k411};
    case 'dvcp':
      return Variant{System::k625x50, Sampling::k420};
    case 'dvpp':
      return Variant{System::k625x50, Sampling::k411};
    default:
      return std::nullopt;
  }
}

void WriteBlockId(std::span<u8> block, Section section, int arbitrary, int sequence, int number) {
  block[0] = static_cast<u8>(static_cast<int>(section) << 5 | 0x10 | arbitrary);
  block[1] = static_cast<u8>(sequence << 4 | 0x07);
  block[2] = static_cast<u8>(number);
}

MacroblockPlace PlaceOfMacroblock(Variant variant, int sequence, int videoBlock) {
  const Places& places = variant.sampling == Sampling::k420 ? kPlaces420 : kPlaces411;
  const int shift = kRowShift[videoBlock % kSegmentBlocks];
  const int superblockRow = (sequence + shift) % SequenceCount(variant.system);
  MacroblockPlace place = places[videoBlock];
  place.y = static_cast<u16>(place.y + superblockRow * kSuperblockHeight);
  return place;
}

std::span<const u32> AudioPlaces(System system) {
  if (system == System::k625x50) return kAudioPlaces625;
  return kAudioPlaces525;
}

}  // namespace dv
