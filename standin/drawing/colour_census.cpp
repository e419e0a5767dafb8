/*
 * Gathers colours in cells and cuts them into groups whose means make a palette. Add holds the
 * latest picture back and just counts up while equal ones follow; a different one, or Best, makes
 * CountPicture move it into the cells. Best then takes each cell as one colour and halves the
 * group with the greatest spread until there are enough.
 */
#include "standin/drawing/colour_census.h"

#include <algorithm>
#include <cstring>
#include <utility>

#include "standin/drawing/colour_tables.h"

namespace {

constexpr std::size_t kMostCells = 1 << 15;

struct Counted {
  std::array<u8, 3> levels;
  ColourCensus::Cell cell;
};

// Rounds to the nearest level: a sum of 5 over 2 pixels gives (5 + 1) / 2 = 3. A cell without
// pixels would divide by zero.
std::array<u8, 3> MeanOf(const ColourCensus::Cell& cell) {
  std::array<u8, 3> mean;
  for (int i = 0; i < 3; ++i)
    mean[i] = static_cast<u8>((cell.sums[i] + cell.pixels / 2) / cell.pixels);
  return mean;
}

// Colours that share one entry of the palette.
struct Group {
  explicit Group(std::span<Counted> all) : members(all) {
    ColourCensus::Cell total;
    for (const Counted& member : members) total += member.cell;
    mean = MeanOf(total);
    for (int i = 0; i < 3; ++i) {
      u64 squares = 0;
      for (const Counted& member : members) {
        const int distance = member.levels[i] - mean[i];
        squares += member.cell.pixels * static_cast<u64>(distance * distance);
      }
      if (members.size() > 1 && squares > spread) spread = squares, widest = i;
    }
  }

  // Cuts at the mean, or beside it where that is the lowest level; both halves get members.
  std::pair<Group, Group> Halves() const {
    const auto level = [&](const Counted& member) { return member.levels[widest]; };
    // Level 10 with 99 pixels and level 20 with one have the mean 10. No member lies below that,
    // so the cut moves up to 11.
    const int cut = std::max<int>(mean[widest], level(std::ranges::min(members, {}, level)) + 1);
    const auto upper =
        std::ranges::partition(members, [&](const Counted& member) { return level(member) < cut; });
    return {Group(members.first(members.size() - upper.size())), Group(upper)};
  }

  std::span<Counted> members;
  std::array<u8, 3> mean;
  int widest = 0;  // the channel along which they are spread most
  u64 spread = 0;
};

}  // namespace

ColourCensus::Cell& ColourCensus::Cell::operator+=(const Cell& other) {
  pixels += other.pixels;
  for (int i = 0; i < 3; ++i) sums[i] += other.sums[i];
  return *this;
}

Status ColourCensus::Add(const PixMap& map) {
  if (BitsPerPixel(FormatOf(map)) == 0) return kCodecCannotDo;
  if (!map.base || IsEmpty(map.bounds)) return kSuccess;
  const Palette palette = PaletteOf(map);
  const std::size_t width = WidthOf(map.bounds), height = HeightOf(map.bounds);
  added_.resize(width * height);
  for (std::size_t y = 0; y < height; ++y)
    ReadPixelRow(FormatOf(map), PixelAt(map, map.bounds.left, map.bounds.top + static_cast<i32>(y)),
                 std::span(added_).subspan(y * width, width), palette);
  // Pictures of different shape but equal pixels in a row may pass for one, as just their colours
  // count.
  if (added_.size() != picture_.size() ||
      std::memcmp(added_.data(), picture_.data(), added_.size() * sizeof(Argb)) != 0) {
    CountPicture();
    picture_.swap(added_);
  }
  ++times_;
  return kSuccess;
}

void ColourCensus::CountPicture() {
  // Setting the count to zero here keeps a second call from counting the same picture again.
  const u64 times = std::exchange(times_, 0);
  for (std::size_t at = 0, end = 0; times > 0 && at < picture_.size(); at = end) {
    while (end < picture_.size() && picture_[end] == picture_[at]) ++end;
    Count(picture_[at], (end - at) * times);
  }
}

void ColourCensus::Count(Argb colour, u64 pixels) {
  cells_[static_cast<u32>(colour.red << 16 | colour.green << 8 | colour.blue) & mask_] +=
      {pixels, {pixels * colour.red, pixels * colour.green, pixels * colour.blue}};
  while (cells_.size() > kMostCells) WidenCells();
}

void ColourCensus::WidenCells() {
  // Takes the lowest bit left from each channel: 0xFFFFFF, 0xFEFEFE, 0xFCFCFC, 0xF8F8F8. The last
  // leaves 32768 possible cells, which is within the limit, so the loop in Count ends.
  mask_ &= mask_ << 1 & 0xFEFEFE;
  std::unordered_map<u32, Cell> wider;
  for (const auto& [key, cell] : cells_) wider[key & mask_] += cell;
  cells_ = std::move(wider);
}

Palette ColourCensus::Best(std::size_t colours) {
  CountPicture();
  if (cells_.empty()) return {};
  std::vector<Counted> counted;
  for (const auto& [key, cell] : cells_) counted.push_back({MeanOf(cell), cell});

  std::vector<Group> groups{Group(counted)};
  while (groups.size() < colours) {
    Group& widest = *std::ranges::max_element(groups, {}, &Group::spread);
    // Each group is down to a single colour, so there is nothing left to cut.
    if (widest.spread == 0) break;
    const auto [lower, upper] = widest.Halves();
    // This has to come before push_back, which may move the groups and leave the reference
    // dangling.
    widest = lower;
    groups.push_back(upper);
  }

  Palette palette;
  for (const Group& group : groups)
    palette.push_back({255, group.mean[0], group.mean[1], group.mean[2]});
  return palette;
}
