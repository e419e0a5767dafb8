/*
 * Makes and reads colour tables, the standard palettes, and the lookup objects that map colours to
 * palette indices with dithering. Handles hold 16 bits a channel, while Palette holds 8;
 * NewColourTable and PaletteOf convert between them. MakeColourLookup works for the map of the
 * innermost LookupTarget and uses the table's seed to tell whether an object is still current.
 */
#include "standin/drawing/colour_tables.h"

#include <algorithm>
#include <cstring>
#include <numeric>
#include <utility>

#include "standin/drawing/palette_search.h"
#include "standin/memory/heap.h"

namespace {

const PixMap* lookupTarget = nullptr;
// Standard tables have their depth, at most 40, as seed. Counting on from here keeps new seeds
// apart from those.
u32 lastSeed = 1023;

u8 High(u16 value) { return static_cast<u8>(value >> 8); }

// Four grays are 255, 170, 85 and 0. The count must be at least 2, since count - 1 divides.
Palette Grays(int count) {
  Palette palette;
  for (int i = 0; i < count; ++i) {
    const u8 level = static_cast<u8>(255 - 255 * i / (count - 1));
    palette.push_back({255, level, level, level});
  }
  return palette;
}

// A cube of six levels a colour without its black corner, then the levels between them of red,
// green, blue and gray alone, then black.
Palette ColourCube() {
  Palette palette;
  // Red changes slowest and blue fastest: entry 1 is 255, 255, 204 and entry 214 is 0, 0, 51. The
  // black corner would be entry 215.
  for (int i = 0; i < 215; ++i)
    palette.push_back({255, static_cast<u8>(255 - i / 36 * 51),
                       static_cast<u8>(255 - i / 6 % 6 * 51), static_cast<u8>(255 - i % 6 * 51)});
  // Each ramp has 10 levels, 14 less the four multiples of 3, which are steps of 51. So 215 + 4 *
  // 10 + 1 makes 256 entries.
  for (int ramp = 0; ramp < 4; ++ramp)
    for (int level = 14; level > 0; --level) {
      if (level % 3 == 0) continue;  // the cube has it
      const u8 value = static_cast<u8>(level * 17);
      palette.push_back({255, ramp == 0 || ramp == 3 ? value : u8{0},
                         ramp == 1 || ramp == 3 ? value : u8{0},
                         ramp == 2 || ramp == 3 ? value : u8{0}});
    }
  palette.push_back({255, 0, 0, 0});
  return palette;
}

// Sixteen colours: the corners of the cube, bright and half as bright, white first, black last.
Palette SixteenColours() {
  Palette palette;
  for (const u8 level : {u8{255}, u8{128}})
    for (int corner = 7; corner > 0; --corner)
      palette.push_back({255, corner & 4 ? level : u8{0}, corner & 2 ? level : u8{0},
                         corner & 1 ? level : u8{0}});
  palette.push_back({255, 64, 64, 64});
  palette.push_back({255, 0, 0, 0});
  return palette;
}

// Palette indices for all 15-bit colours at four dither levels. Each level looks a colour up that
// is shifted by part of the distance between two levels of the standard cube.
void FillLookup(const Palette& palette, u32 seed, DitherIndexTable* table) {
  // Each 15-bit colour is searched for once. The four levels then just pick from the results.
  std::vector<u16> words(32768);
  std::iota(words.begin(), words.end(), 0);
  std::vector<Argb> colours(words.size());
  ReadPixelRow('L555', reinterpret_cast<const u8*>(words.data()), colours, {});
  std::vector<u8> nearest(words.size());
  PaletteSearch search(palette);
  WritePixelRow(8, colours, nearest.data(), &search);

  std::memset(table->header, 0, sizeof table->header);
  // MakeColourLookup compares these bytes to see whether the object is up to date.
  std::memcpy(table->header, &seed, sizeof seed);
  for (u32 i = 0; i < std::size(table->entries); ++i) {
    table->entries[i] = 0;
    for (int level = 0; level < 4; ++level) {
      // The shifts are -3, -1, 1 and 3, so they cancel out over the four levels. A red of 10 is
      // looked up as 7, 9, 11 and 13; near the ends the clamp holds it within 0 to 31.
      const int shift = level * 2 - 3;  // of 31 steps, about a quarter of a cube level apart
      const auto moved = [&](u32 value) {
        return std::clamp(static_cast<int>(value) + shift, 0, 31);
      };
      // An entry's number is a 15-bit colour without its lowest blue bit, which becomes 0 here.
      const u32 colour = i << 1;
      const int index =
          moved(colour >> 10 & 31) << 10 | moved(colour >> 5 & 31) << 5 | moved(colour & 31);
      // Level 0 goes to the lowest byte, level 3 to the highest.
      table->entries[i] |= u32{nearest[index]} << 8 * level;
    }
  }
}

// All 256 entries that an index can name.
Palette Complete(Palette palette) {
  palette.resize(256, palette.empty() ? Argb{255, 0, 0, 0} : palette.back());
  return palette;
}

}  // namespace

Palette StandardPalette(i16 depth) {
  switch (depth) {
    case 1:
      return Grays(2);
    case 2:
      return Grays(4);
    case 4:
      return SixteenColours();
    case 8:
      return ColourCube();
    default:
      return depth >= 33 && depth <= 40 ? Grays(1 << (depth - 32)) : Palette();
  }
}

ColourTable NewColourTable(const Palette& palette, u32 seed) {
  const std::size_t count = std::clamp<std::size_t>(palette.size(), 1, 256);
  const ColourTable table =
      heap.NewHandle(offsetof(ColourTableRecord, entries) + count * sizeof(ColourEntry), true);
  if (!table) return nullptr;
  auto& record = RecordIn<ColourTableRecord>(table);
  record.seed = seed;
  record.flags = ColourTableRecord::kAlwaysSet;
  // The record holds the number of the last entry, not the count. That is why an empty palette
  // still gets one entry.
  record.size = static_cast<u16>(count - 1);
  // Times 257 repeats the byte: 128 becomes 0x8080 and 255 becomes 0xFFFF, so High gives back the
  // same level.
  for (std::size_t i = 0; i < palette.size() && i < count; ++i)
    record.entries[i] = {static_cast<u16>(i), static_cast<u16>(palette[i].red * 257),
                         static_cast<u16>(palette[i].green * 257),
                         static_cast<u16>(palette[i].blue * 257)};
  return table;
}

u32 NewColourSeed() { return ++lastSeed; }

ColourTable NewStandardTable(i16 depth) {
  const Palette palette = StandardPalette(depth);
  return palette.empty() ? nullptr : NewColourTable(palette, static_cast<u32>(depth));
}

// The copy keeps the seed, so a lookup object made for the first table also counts as current for
// it.
ColourTable CopyColourTable(ColourTable table) {
  return table ? NewColourTable(PaletteOf(table), RecordIn<ColourTableRecord>(table).seed)
               : nullptr;
}

Palette PaletteOf(ColourTable table) {
  const std::span<const u8> bytes = heap.Contents(table);
  constexpr std::size_t header = offsetof(ColourTableRecord, entries);
  if (bytes.size() < header) return {};
  const auto& record = RecordIn<ColourTableRecord>(table);
  // The size in the record is not relied on alone: the count also stays within 256 and within the
  // entries of 8 bytes that the handle has room for.
  const std::size_t count =
      std::min<std::size_t>({record.size + std::size_t{1}, 256, (bytes.size() - header) / 8});
  Palette palette;
  for (std::size_t i = 0; i < count; ++i) {
    const ColourEntry& entry = record.entries[i];
    palette.push_back({255, High(entry.red), High(entry.green), High(entry.blue)});
  }
  return palette;
}

Palette PaletteOf(const PixMap& map) {
  if (!IsIndexed(FormatOf(map))) return {};
  return Complete(map.colours ? PaletteOf(map.colours) : StandardPalette(map.pixelSize));
}

// Targets nest, each remembering the one before it. They must end in reverse order, and the map
// has to outlive its target, as just its address is kept.
LookupTarget::LookupTarget(const PixMap& map) : outer_(std::exchange(lookupTarget, &map)) {}
LookupTarget::~LookupTarget() { lookupTarget = outer_; }

Status MakeColourLookup(ColourLookup* object) {
  const ColourTable colours = lookupTarget ? lookupTarget->colours : nullptr;
  // Without a table the standard one of depth 8 is used, with the same seed that NewStandardTable
  // gives it.
  const u32 seed = colours ? RecordIn<ColourTableRecord>(colours).seed : 8;
  // Equal seeds count as equal colours. A table whose colours change needs a new seed, or the old
  // lookup stays in use.
  if (*object && std::memcmp(RecordIn<DitherIndexTable>(*object).header, &seed, sizeof seed) == 0)
    return kSuccess;
  // An object that exists is filled again in place, so its address stays valid.
  if (!*object) *object = heap.NewHandle(sizeof(DitherIndexTable), false);
  if (!*object) return kOutOfMemory;
  heap.SetLocked(*object, true);  // a codec may keep the address
  FillLookup(Complete(colours ? PaletteOf(colours) : StandardPalette(8)), seed,
             &RecordIn<DitherIndexTable>(*object));
  return kSuccess;
}
