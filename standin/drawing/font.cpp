/*
 * Turns two sheets of text art into runs of ink, once, then measures, breaks and places text from
 * them. A Font points at one of the two sheets and holds a whole-number scale, by which all values
 * taken from the sheet are multiplied. Width, Lines and Ink all move along by Advance, which keeps
 * measured and drawn text in step.
 */
#include "standin/drawing/font.h"

#include <sstream>
#include <string>

#include "standin/drawing/font_sheets.h"

// The characters of a sheet. Two empty rows stand above them in a line, an empty column behind
// each.
struct Typeface {
  static constexpr i32 kLeading = 2;

  struct Glyph {
    i32 width = 0;
    std::vector<Rect> runs;  // of one row each; row 0 is the first below the base line
  };

  Typeface(std::string_view sheet, i32 rowsAbove, i32 rowsBelow)
      : ascent(kLeading + rowsAbove), descent(rowsBelow) {
    std::istringstream lines{std::string(sheet)};
    std::size_t firstOfStrip = 0;
    i32 row = -rowsAbove;
    for (std::string line; std::getline(lines, line);) {
      // An empty line ends a strip: the next strip's characters follow those read so far, and its
      // rows count from the top again.
      if (line.empty()) {
        firstOfStrip = glyphs.size();
        row = -rowsAbove;
      } else {
        ReadRow(line, firstOfStrip, row++);
      }
    }
  }

  const Glyph& Of(char character) const {
    return character >= ' ' && character <= '~' ? glyphs[character - ' '] : glyphs.back();
  }

  i32 ascent, descent;
  std::vector<Glyph> glyphs;

 private:
  void ReadRow(const std::string& line, std::size_t index, i32 row) {
    std::istringstream cells(line);
    for (std::string cell; cells >> cell; ++index) {
      if (index == glyphs.size()) glyphs.push_back({static_cast<i32>(cell.size()), {}});
      for (std::size_t start = cell.find('#'); start != std::string::npos;) {
        // With no '.' behind it a run ends with its cell: "##.#" gives columns 0 to 1, then column
        // 3.
        const std::size_t end = std::min(cell.find('.', start), cell.size());
        glyphs[index].runs.push_back(
            RectAt(static_cast<i32>(start), row, static_cast<i32>(end - start), 1));
        start = cell.find('#', end);
      }
    }
  }
};

Font::Font(i16 size, i16 face) : face_(face) {
  constexpr i32 kLargeSize = 12;
  static const Typeface large(kLargeSheet, 9, 3), small(kSmallSheet, 7, 2);
  if (size <= 0) size = kLargeSize;
  // Size 18 compares 1 * 12 with 2 * 9 and takes the small sheet doubled; 36 is met by both, and
  // the large one wins the tie. Below 9 the small one stays at scale 1.
  const i32 largeScale = size / kLargeSize, smallScale = std::max(size / kSmallSize, 1);
  const bool isLarge = largeScale * kLargeSize >= smallScale * kSmallSize;
  typeface_ = isLarge ? &large : &small;
  scale_ = isLarge ? largeScale : smallScale;
}

i32 Font::Ascent() const { return typeface_->ascent * scale_; }
i32 Font::LineHeight() const { return (typeface_->ascent + typeface_->descent) * scale_; }

i32 Font::Advance(char character) const {
  return (typeface_->Of(character).width + (face_ & kBold ? 2 : 1)) * scale_;
}

i32 Font::Width(std::string_view text) const {
  i64 width = 0;
  for (const char character : text) width += Advance(character);
  return Saturate<i16>(width);
}

std::vector<std::string_view> Font::Lines(std::string_view text, i32 width) const {
  std::vector<std::string_view> lines;
  while (!text.empty()) {
    const std::string_view paragraph = text.substr(0, text.find_first_of("\r\n"));
    std::size_t length = 0;
    for (i32 used = 0; length < paragraph.size(); ++length)
      if ((used += Advance(paragraph[length])) > width && length > 0) break;
    // The space found may be the very character that did not fit. Without one, npos loses to
    // length and the word is cut.
    if (length < paragraph.size()) length = std::min(paragraph.rfind(' ', length), length);
    lines.push_back(text.substr(0, length));
    text.remove_prefix(length);
    if (text.find_first_of(" \r\n") == 0) text.remove_prefix(1);
  }
  return lines;
}

std::vector<Rect> Font::Ink(std::string_view text, i32 left, i32 baseLine) const {
  constexpr i32 kRowsPerSlant = 4;
  std::vector<Rect> ink;
  if (face_ & kUnderlined) ink.push_back(RectAt(left, baseLine + scale_, Width(text), scale_));
  for (const char character : text) {
    if (left > INT16_MAX) break;
    for (const Rect& run : typeface_->Of(character).runs) {
      // A run 8 rows above the base line moves 2 pixels to the right; the few rows below it round
      // to 0.
      const i32 slant = face_ & kItalic ? -run.top / kRowsPerSlant : 0;
      ink.push_back(RectAt(left + (run.left + slant) * scale_, baseLine + run.top * scale_,
                           (WidthOf(run) + (face_ & kBold ? 1 : 0)) * scale_, scale_));
    }
    left += Advance(character);
  }
  return ink;
}
