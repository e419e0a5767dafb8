/*
 * Draws parsed FLIC frames into destinations of one to four bytes per pixel. MakePixelTable turns
 * the palette into ready pixels, DrawFrame picks the template for the pixel size, and Draw sends
 * the data to the routine for its kind of image. All drawing goes through Picture, which writes
 * the destination and records the indices in the StandingPicture. That record lets a later palette
 * change recolour pixels that the new frame does not mention, so both must stay in step.
 */
#include "codecs/flic/flic_decoder.h"

#include <algorithm>
#include <cstdlib>

#include "support/byte_reader.h"

namespace flic {
namespace {

// Which columns of a row take the second of its two dither levels in an 8-bit destination. Every
// kind of image has its own rule.
enum SecondLevel { kEvenColumns, kOddColumns, kNoColumns };

// Keeps references to the table and the destination, which must outlive it. Nothing is clipped
// here: callers pass only columns and rows inside the picture.
template <int kBytes>
class Picture {
 public:
  Picture(const PixelTable& table, const Destination& to, std::span<u16> standing)
      : table_(table), to_(to), standing_(standing) {}

  int Width() const { return to_.width; }
  int Height() const { return to_.height; }

  // ditherRow is the row whose parity chooses the levels; most often the row itself.
  void Put(int column, int row, std::span<const u8> indices, SecondLevel second,
           int ditherRow) const {
    u8* to = to_.first + row * to_.rowBytes + column * kBytes;
    std::ranges::copy(indices, StandingRow(row).begin() + column);
    // An 8-bit entry holds four levels, the upper two bytes for even rows and the lower two for
    // odd ones. With kOddColumns, row 0 shifts by 16 at column 0 and by 24 at column 1; row 1
    // shifts by 0 and 8.
    const int shift = ditherRow % 2 == 0 ? 16 : 0;
    for (const u8 index : indices) {
      u32 pixel = table_.pixels[index];
      // The enum's values 0 and 1 are the remainders they stand for, and kNoColumns is 2, which no
      // remainder equals.
      if constexpr (kBytes == 1) pixel >>= shift + (column++ % 2 == second ? 8 : 0);
      pixels::StorePixel<kBytes>(to, pixel);
      to += kBytes;
    }
  }

  void PutBlack(int row) const {
    u8* const to = to_.first + row * to_.rowBytes;
    for (int column = 0; column < to_.width; ++column)
      pixels::StorePixel<kBytes>(to + column * kBytes, table_.black);
    // Black is marked apart from the indices, so a new palette leaves it black.
    std::ranges::fill(StandingRow(row), StandingPicture::kBlack);
  }

  void DrawStandingAgain() const {
    for (int row = 0; row < to_.height; ++row)
      for (int column = 0; const u16 standing : StandingRow(row)) {
        const u8 index = static_cast<u8>(standing);
        // kBlack and kNeverDrawn do not fit into a byte, so they differ from their cut-down index
        // and are passed over. The redrawing uses one dither rule, whatever kind of image drew the
        // pixel first.
        if (index == standing) Put(column, row, {&index, 1}, kOddColumns, row);
        ++column;
      }
  }

 private:
  std::span<u16> StandingRow(int row) const {
    return standing_.subspan(static_cast<std::size_t>(row) * to_.width, to_.width);
  }

  const PixelTable& table_;
  const Destination& to_;
  std::span<u16> standing_;
};

// Packets begin with a count from -127 to 127, whose sign tells indices that follow one by one from
// some that are repeated. A count of -128 stands for no pixels at all.

// A packet of one or two indices that come count times.
class Repeated {
 public:
  // With a unit of 2, indices 5 9 and a count of 3 give 5 9 5 9 5 9. At most 2 * 127 = 254 bytes
  // are filled, which fits space_. The result points into space_ and holds until the next Take.
  std::span<const u8> Take(ByteReader& data, int unit, int count) {
    const std::span<const u8> indices = data.Take(unit);
    if (indices.empty()) return {};
    for (int i = 0; i < unit * count; ++i) space_[i] = indices[i % unit];
    return std::span(space_).first(unit * count);
  }

 private:
  std::array<u8, 256> space_;
};

template <int kBytes>
void DrawBlack(ByteReader&, const Picture<kBytes>& picture) {
  for (int row = 0; row < picture.Height(); ++row) picture.PutBlack(row);
}

template <int kBytes>
void DrawLiteral(ByteReader& data, const Picture<kBytes>& picture) {
  for (int row = 0; row < picture.Height(); ++row)
    picture.Put(0, row, data.Take(picture.Width()), kOddColumns, row);
}

template <int kBytes>
void DrawByteRun(ByteReader& data, const Picture<kBytes>& picture) {
  const SecondLevel second = picture.Width() % 2 == 0 ? kEvenColumns : kOddColumns;
  Repeated repeated;
  for (int row = 0; row < picture.Height(); ++row) {
    data.Skip(1);  // the number of packets; the row is full without it
    for (int column = 0; column < picture.Width();) {
      const int count = data.Little<i8>();
      std::span<const u8> indices;
      // Here a positive count repeats and a negative one copies, the reverse of DrawPackets: 3
      // followed by 7 gives 7 7 7, and -3 takes the next three bytes as they are.
      if (count >= 0)
        indices = repeated.Take(data, 1, count);
      else if (count > -128)
        indices = data.Take(-count);
      // Also ends the loop on damaged data: counts of 0 and -128 do not advance the column, so
      // only running out of data would stop a series of them.
      if (!data.Ok()) return;
      // A run beyond the row is cut. In a row of 10, five indices from column 8 draw two, and
      // column 13 then ends the row.
      const auto visible = std::min<std::size_t>(indices.size(), picture.Width() - column);
      picture.Put(column, row, indices.first(visible), second, row);
      column += static_cast<int>(indices.size());
    }
  }
}

// Packets of a delta: a number of columns to pass over, then units of one or two indices. False at
// the first that is cut or leaves the row.
template <int kBytes>
bool DrawPackets(ByteReader& data, const Picture<kBytes>& picture, int packets, int unit, int row,
                 int ditherRow) {
  Repeated repeated;
  int column = 0;
  for (; packets > 0; --packets) {
    column += data.Little<u8>();
    const int count = data.Little<i8>();
    std::span<const u8> indices;
    if (count > 0)
      indices = data.Take(unit * count);
    else if (count < 0)
      indices = repeated.Take(data, unit, count == -128 ? 0 : -count);
    if (!data.Ok()) return false;
    // Comes before the width check, so a packet without pixels may pass beyond the row's end.
    if (indices.empty()) continue;
    if (static_cast<int>(indices.size()) > picture.Width() - column) return false;
    // A packet that starts in an odd column takes the first level throughout.
    picture.Put(column, row, indices, column % 2 == 0 ? kOddColumns : kNoColumns, ditherRow);
    column += static_cast<int>(indices.size());
  }
  return true;
}

template <int kBytes>
void DrawByteDelta(ByteReader& data, const Picture<kBytes>& picture) {
  const int first = data.Little<u16>(), count = data.Little<u16>();
  // Numbers above the height mean damage, and nothing is drawn. The loop still cuts their sum: 20
  // rows from 190 in a picture of 200 end at row 199.
  if (first > picture.Height() || count > picture.Height()) return;
  for (int row = first; row < std::min(first + count, picture.Height()); ++row)
    if (!DrawPackets(data, picture, data.Little<u8>(), 1, row, row)) return;
}

template <int kBytes>
void DrawWordDelta(ByteReader& data, const Picture<kBytes>& picture) {
  // Counts only the lines that have packets; skipped rows are not among them.
  const int lines = data.Little<u16>();
  if (lines > picture.Height()) return;
  int row = 0;
  for (int line = 0; line < lines; ++line, ++row) {
    // Taken before the skip, so the dither follows the row where the skip began.
    const int ditherRow = row;
    u16 word = data.Little<u16>();
    // Both top bits set mean a negative number of rows to skip: 0xFFFD passes over 3. The check of
    // the row ends the skipping once it leaves the picture.
    for (; word >> 14 == 3 && row < picture.Height(); word = data.Little<u16>())
      row += 0x10000 - word;
    std::optional<u8> lastPixel;
    // Top bits of 10 carry the row's last pixel in the low byte, and the packet count follows in
    // another word. It is there for odd widths, where pairs from column 0 leave one pixel over.
    if (word >> 14 == 2) {
      lastPixel = static_cast<u8>(word);
      word = data.Little<u16>();
    }
    // A row has no more packets than columns, so a larger word is taken for damage.
    if (!data.Ok() || row >= picture.Height() || word > picture.Width()) return;
    if (!DrawPackets(data, picture, word, 2, row, ditherRow)) return;
    if (lastPixel) picture.Put(picture.Width() - 1, row, {&*lastPixel, 1}, kNoColumns, ditherRow);
  }
}

template <int kBytes>
void Draw(const Frame& frame, const PixelTable& table, const Destination& destination,
          StandingPicture& standing) {
  // Returns before the standing picture is touched. The absolute value admits rows that run bottom
  // up.
  if (destination.width <= 0 || destination.height <= 0 ||
      std::abs(destination.rowBytes) < destination.width * kBytes)
    return;
  const std::size_t size = static_cast<std::size_t>(destination.width) * destination.height;
  const bool stands = standing.width == destination.width && standing.indices.size() == size;
  // After a change of size the old indices fit no longer. Pixels marked kNeverDrawn keep what the
  // destination holds until an image covers them.
  if (!stands) standing = {destination.width, std::vector(size, StandingPicture::kNeverDrawn)};
  // Made only now, because it keeps a span into the indices that the line before may replace.
  const Picture<kBytes> picture(table, destination, standing.indices);
  // The old picture is recoloured first, and the frame's own image then goes on top.
  if (stands && frame.palette != kNone) picture.DrawStandingAgain();
  ByteReader data(frame.pixels);
  switch (frame.image) {
    case kWordDelta:
      return DrawWordDelta(data, picture);
    case kByteDelta:
      return DrawByteDelta(data, picture);
    case kBlack:
      return DrawBlack(data, picture);
    case kByteRun:
      return DrawByteRun(data, picture);
    case kLiteral:
      // The pixels of a smaller picture would land in the wrong rows.
      if (frame.size / destination.width < static_cast<u32>(destination.height)) return;
      return DrawLiteral(data, picture);
    // A frame without an image ends here, with at most its palette change drawn.
    default:
      return;
  }
}

}  // namespace

bool CanDraw(FourCC format) {
  switch (format) {
    case pixels::kIndexed:
    case pixels::k555:
    case pixels::kLittle555:
    case pixels::kLittle565:
    case pixels::kRgb:
    case pixels::kBgr:
    case pixels::kArgb:
    case pixels::kBgra:
      return true;
    default:
      return false;
  }
}

// An indexed format needs a lookup that holds a value, which is read without a check; BeginBand
// sees to that.
PixelTable MakePixelTable(const Palette& palette, FourCC format,
                          const std::optional<pixels::ColourLookup>& lookup) {
  const auto pixel = [&](pixels::Colour colour) {
    if (format != pixels::kIndexed) return PackPixel(format, colour);
    return lookup->Entry(static_cast<u16>(PackPixel(pixels::kLittle555, colour)));
  };
  PixelTable table;
  for (std::size_t i = 0; i < palette.size(); ++i) table.pixels[i] = pixel(palette[i]);
  table.black = pixel({.alpha = 255, .red = 0, .green = 0, .blue = 0});
  // Leaves a single level in the low byte, since PutBlack stores the value unshifted and without
  // dither.
  if (format == pixels::kIndexed) table.black >>= 24;
  return table;
}

void DrawFrame(const Frame& frame, FourCC format, const PixelTable& table,
               const Destination& destination, StandingPicture& standing) {
  // The order of the channels is already in the table, so only the size matters here. Another size
  // draws nothing.
  switch (pixels::BytesPerPixel(format)) {
    case 1:
      return Draw<1>(frame, table, destination, standing);
    case 2:
      return Draw<2>(frame, table, destination, standing);
    case 3:
      return Draw<3>(frame, table, destination, standing);
    case 4:
      return Draw<4>(frame, table, destination, standing);
  }
}

}  // namespace flic
