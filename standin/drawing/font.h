#pragma once

#include <string_view>
#include <vector>

#include "host/rectangles.h"

// The host's one font, in a size and a face. It is drawn in two sizes, 9 and 12, and enlarged by
// whole numbers: each size gets the largest of these forms that does not exceed it, 0 gets 12.
class Font {
 public:
  enum Face : i16 { kBold = 1, kItalic = 2, kUnderlined = 4 };  // other bits change nothing
  static constexpr i16 kSmallSize = 9;

  explicit Font(i16 size = 0, i16 face = 0);
  bool operator==(const Font&) const = default;

  i32 Ascent() const;  // from a line's top to its base line
  i32 LineHeight() const;
  i32 Width(std::string_view text) const;

  // The lines that the text needs: one ends at a carriage return or a line feed, else behind the
  // last word that fits, else inside its only word.
  std::vector<std::string_view> Lines(std::string_view text, i32 width) const;

  // The ink of a text that begins at that place of its base line.
  std::vector<Rect> Ink(std::string_view text, i32 left, i32 baseLine) const;

 private:
  i32 Advance(char character) const;

  const struct Typeface* typeface_;
  i32 scale_;
  i16 face_;
};
