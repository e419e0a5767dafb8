#include "standin/drawing/pixel_copying.h"

#include <algorithm>
#include <cstring>
#include <optional>

#include "standin/drawing/colour_tables.h"
#include "standin/drawing/palette_search.h"
#include "standin/drawing/pixel_means.h"

namespace {

// How many pixels share the smallest run of whole bytes.
i32 PixelsPerUnit(FourCC format) {
  if (format < 8) return 8 / static_cast<i32>(format);
  return SharesChroma(format) ? 2 : 1;
}

// A map's rows as Argb.
class Rows {
 public:
  explicit Rows(const PixMap& pixels)
      : map(pixels), format(FormatOf(pixels)), palette(PaletteOf(pixels)) {}

  // How many pixels of its unit lie before a column.
  i32 LeadOf(i32 x) const { return (x - map.bounds.left) % PixelsPerUnit(format); }

  // Both begin at a column without a lead.
  void Read(i32 x, i32 y, std::span<Argb> pixels) const {
    ReadPixelRow(format, PixelAt(map, x, y), pixels, palette);
  }
  void Write(i32 x, i32 y, std::span<const Argb> pixels) {
    WritePixelRow(format, pixels, PixelAt(map, x, y), IsIndexed(format) ? &Search() : nullptr);
  }

  PaletteSearch& Search() {
    if (!search_) search_.emplace(std::span(palette).first(std::size_t{1} << format));
    return *search_;
  }

  const PixMap& map;
  const FourCC format;
  const Palette palette;

 private:
  std::optional<PaletteSearch> search_;
};

// Which columns or rows of the source one of the destination shows.
struct Axis {
  bool Shrinks() const { return size < sourceSize; }

  // The nearest one.
  i32 SourceOf(i32 at) const {
    return SourceAt((i64{at - start} * 2 + 1) * sourceSize / (2 * size));
  }

  // All that lie in its place, also in part.
  i32 FirstOf(i32 at) const { return SourceAt(i64{at - start} * sourceSize / size); }
  i32 LastOf(i32 at) const { return SourceAt((i64{at - start + 1} * sourceSize - 1) / size); }
  // Calls action(source, share) for each of them.
  void ForAllOf(i32 at, auto action) const {
    constexpr int whole = PixelMeans::kWhole;
    const i32 last = LastOf(at);
    i64 before = 0;
    for (i32 source = FirstOf(at); source <= last; ++source) {
      const i64 end = i64{source + 1 - sourceStart} * size - i64{at - start} * sourceSize;
      const i64 covered = source == last ? whole : (end * whole + sourceSize / 2) / sourceSize;
      action(source, static_cast<int>(covered - before));
      before = covered;
    }
  }

  i32 start, size, sourceStart, sourceSize;
  i32 lowest, highest;  // that the source has

 private:
  i32 SourceAt(i64 offset) const {
    return std::clamp(sourceStart + static_cast<i32>(offset), lowest, highest);
  }
};

// What a picture that is made smaller shows within some bounds: each pixel is the mean of all that
// lies in its place, so that no thin line is lost and no letter broken.
class SmallerPicture {
 public:
  SmallerPicture(const Rows& source, const Axis& across, const Axis& down, const Rect& bounds)
      : source_(source),
        down_(down),
        left_(bounds.left),
        first_(across.FirstOf(left_) - source.LeadOf(across.FirstOf(left_))),
        read_(across.LastOf(bounds.right - 1) - first_ + 1),
        means_(read_.size(), WidthOf(bounds)) {
    for (i32 x = left_; x < bounds.right; ++x) {
      means_.BeginColumn(x - left_, across.FirstOf(x) - first_);
      across.ForAllOf(
          x, [&](i32 column, int share) { means_.AddPixel(x - left_, column - first_, share); });
    }
  }

  void Read(i32 x, i32 y, std::span<Argb> pixels) {
    if (y != madeRow_) MakeRow(y);
    std::ranges::copy(row_.subspan(x - left_, pixels.size()), pixels.begin());
  }

 private:
  void MakeRow(i32 y) {
    down_.ForAllOf(y, [this](i32 row, int share) {
      if (row != readRow_) source_.Read(first_, row, read_);
      readRow_ = row;
      means_.AddRow(read_, share);
    });
    row_ = means_.Take();
    madeRow_ = y;
  }

  const Rows& source_;
  const Axis& down_;
  const i32 left_, first_;
  std::vector<Argb> read_;
  PixelMeans means_;
  std::span<const Argb> row_;
  std::optional<i32> readRow_, madeRow_;
};

class Copier {
 public:
  // All parts that are copied lie in the bounds.
  Copier(const PixMap& source, const Rect& from, const PixMap& destination, const Rect& to,
         const Rect& bounds, i16 mode)
      : source_(source),
        destination_(destination),
        across_{to.left,       WidthOf(to),        from.left,
                WidthOf(from), source.bounds.left, source.bounds.right - 1},
        down_{to.top,         HeightOf(to),      from.top,
              HeightOf(from), source.bounds.top, source.bounds.bottom - 1},
        dithers_((mode & kDitherMode) && IsIndexed(destination_.format)) {
    if (across_.Shrinks() || down_.Shrinks()) smaller_.emplace(source_, across_, down_, bounds);
  }

  // Fills a part of the destination's rectangle, by the shortest road that there is.
  void Copy(const Rect& part) {
    if (smaller_)
      return WriteRows(part,
                       [&](i32 y, std::span<Argb> row) { smaller_->Read(part.left, y, row); });
    const i32 first = across_.SourceOf(part.left);
    const bool inStep = across_.size == across_.sourceSize && source_.LeadOf(first) == 0 &&
                        across_.SourceOf(part.right - 1) - first == WidthOf(part) - 1;
    if (inStep && source_.format == destination_.format &&
        source_.palette == destination_.palette && SameRect(WholeUnitsAround(part), part))
      CopyBytes(part, first);
    else if (inStep && destination_.format == 32)
      ReadInPlace(part, first);
    else
      Convert(part);
  }

 private:
  // What lies behind the map's right edge is no pixel, and is left out.
  Rect WholeUnitsAround(const Rect& part) const {
    const i32 unit = PixelsPerUnit(destination_.format);
    const i32 lead = destination_.LeadOf(part.left);
    const i32 width = (lead + WidthOf(part) + unit - 1) / unit * unit;
    return Intersection(RectAt(part.left - lead, part.top, width, HeightOf(part)),
                        destination_.map.bounds);
  }

  void CopyBytes(const Rect& part, i32 first) {
    for (i32 y = part.top; y < part.bottom; ++y)
      std::memcpy(PixelAt(destination_.map, part.left, y),
                  PixelAt(source_.map, first, down_.SourceOf(y)),
                  RowLength(source_.format, WidthOf(part)));
  }

  void ReadInPlace(const Rect& part, i32 first) {
    for (i32 y = part.top; y < part.bottom; ++y) {
      Argb* row = reinterpret_cast<Argb*>(PixelAt(destination_.map, part.left, y));
      source_.Read(first, down_.SourceOf(y), {row, row + WidthOf(part)});
    }
  }

  void Convert(const Rect& part) {
    const i32 first = across_.SourceOf(part.left) - source_.LeadOf(across_.SourceOf(part.left));
    std::vector<i32> columns(WidthOf(part));
    for (i32 x = 0; x < WidthOf(part); ++x) columns[x] = across_.SourceOf(part.left + x) - first;
    std::vector<Argb> read(columns.back() + 1);
    WriteRows(part, [&](i32 y, std::span<Argb> row) {
      if (y == part.top || down_.SourceOf(y) != down_.SourceOf(y - 1))
        source_.Read(first, down_.SourceOf(y), read);
      for (std::size_t x = 0; x < row.size(); ++x) row[x] = read[columns[x]];
    });
  }

  // make(y, row) makes what the part shows of a row.
  void WriteRows(const Rect& part, auto make) {
    // Pixels that share bytes with the first or the last one are read first and written back.
    const Rect units = WholeUnitsAround(part);
    std::vector<Argb> written(WidthOf(units));
    const std::span<Argb> copied =
        std::span(written).subspan(part.left - units.left, WidthOf(part));
    Ditherer ditherer(dithers_ ? copied.size() : 0);
    for (i32 y = part.top; y < part.bottom; ++y) {
      if (written.size() > copied.size()) destination_.Read(units.left, y, written);
      make(y, copied);
      if (dithers_) ditherer.Dither(copied, destination_.Search());
      destination_.Write(units.left, y, written);
    }
  }

  Rows source_, destination_;
  Axis across_, down_;
  bool dithers_;
  std::optional<SmallerPicture> smaller_;
};

}  // namespace

Status CopyPixels(const PixMap& source, const Rect& sourceRect, const PixMap& destination,
                  const Rect& destinationRect, const Region* clip, i16 mode) {
  if (BitsPerPixel(FormatOf(source)) == 0 || BitsPerPixel(FormatOf(destination)) == 0)
    return kCodecCannotDo;
  if (IsEmpty(sourceRect) || IsEmpty(source.bounds) || !source.base || !destination.base)
    return kSuccess;
  // Scaling and clips leave no order of rows in which each is read before it is written over.
  if (source.base == destination.base)
    return CopyPixels(PixelStore::CopyOf(source).Map(), sourceRect, destination, destinationRect,
                      clip, mode);

  const Rect inMap = Intersection(destinationRect, destination.bounds);
  const Region visible = clip ? clip->Within(inMap) : Region(inMap);
  if (visible.IsEmpty()) return kSuccess;
  Copier copier(source, sourceRect, destination, destinationRect, visible.Bounds(), mode);
  for (const Rect& part : visible.Parts()) copier.Copy(part);
  return kSuccess;
}

void FillPixels(const PixMap& map, const Rect& rect, Argb colour) {
  if (FormatOf(map) != 32) {
    PixelStore pixel(32, 1, 1);
    std::memcpy(pixel.Map().base, &colour, sizeof colour);
    CopyPixels(pixel.Map(), pixel.Map().bounds, map, rect);
    return;
  }
  u8* first = PixelAt(map, rect.left, rect.top);
  const std::size_t length = WidthOf(rect) * sizeof colour;
  for (std::size_t at = 0; at < length; at += sizeof colour)
    std::memcpy(first + at, &colour, sizeof colour);
  for (i32 y = rect.top + 1; y < rect.bottom; ++y)
    std::memcpy(PixelAt(map, rect.left, y), first, length);
}

void FillExtraPixels(const PixMap& map, i32 extraWidth, i32 extraHeight) {
  const Rect& bounds = map.bounds;
  Rows rows(map);
  const i32 lead = rows.LeadOf(bounds.right - 1), first = bounds.right - 1 - lead;
  // The way through RGB would alter YUV pixels, so a unit that is full is not written again.
  const i32 kept = rows.LeadOf(bounds.right) == 0 ? lead + 1 : 0;
  std::vector<Argb> end(lead + 1 + extraWidth);
  for (i32 y = bounds.top; extraWidth > 0 && y < bounds.bottom; ++y) {
    rows.Read(first, y, std::span(end).first(lead + 1));
    std::fill(end.begin() + lead + 1, end.end(), end[lead]);
    rows.Write(first + kept, y, std::span(end).subspan(kept));
  }
  for (i32 y = 0; y < extraHeight; ++y)
    std::memcpy(PixelAt(map, bounds.left, bounds.bottom + y),
                PixelAt(map, bounds.left, bounds.bottom - 1),
                RowLength(rows.format, WidthOf(bounds) + extraWidth));
}

PixelStore BlendRows(const PixMap& map) {
  const i32 width = WidthOf(map.bounds), height = HeightOf(map.bounds);
  PixelStore plain(32, width, height), blended(32, width, height);
  CopyPixels(map, plain.Map());
  for (i32 y = 0; y < height; ++y) {
    const auto row = [&](i32 at) { return PixelAt(plain.Map(), 0, std::clamp(at, 0, height - 1)); };
    const u8 *above = row(y > 0 ? y - 1 : 1), *own = row(y);
    const u8* below = row(y + 1 < height ? y + 1 : y - 1);
    u8* to = PixelAt(blended.Map(), 0, y);
    for (i32 i = 0; i < 4 * width; ++i)
      to[i] = static_cast<u8>((above[i] + 2 * own[i] + below[i] + 2) / 4);
  }
  return blended;
}
