/*
 * Hands out the tokens of one entry from first to last, checked and converted to what the caller
 * asks for. Everything moves through one position that only goes forward, so the caller's order of
 * calls is the grammar. A missing or unfit token throws a Problem that names it with the words the
 * caller passed.
 */
#pragma once

#include <charconv>
#include <stdexcept>
#include <string>
#include <vector>

#include "host/length_prefixed.h"

namespace resource_text {

struct Problem : std::runtime_error {
  using std::runtime_error::runtime_error;
};

// Numbers have no kind of their own: they are words until Number converts them.
struct Token {
  enum Kind { Word, Code, Text } kind;
  std::string text;
};

// Reads the tokens of one entry in order.
class Entry {
 public:
  explicit Entry(std::vector<Token> tokens) : tokens_(std::move(tokens)) {}

  bool AtEnd() const { return next_ == tokens_.size(); }
  std::string Word(const char* what) { return Take(Token::Word, what); }
  std::string Text(const char* what) { return Take(Token::Text, what); }

  bool HasText() const { return !AtEnd() && tokens_[next_].kind == Token::Text; }
  // A text that fits behind a length byte.
  std::string ShortText(const char* what) {
    const std::string text = Text(what);
    if (text.size() >= kTextFieldSize) throw Problem("a text has at most 255 characters");
    return text;
  }
  // Takes that word if it comes next.
  bool Accept(std::string_view word) {
    // Without a match nothing is taken, so the caller can try something else. A quoted text never
    // matches, even with the same letters.
    const bool found =
        !AtEnd() && tokens_[next_].kind == Token::Word && tokens_[next_].text == word;
    if (found) ++next_;
    return found;
  }

  FourCC Code(const char* what) {
    // A type can also be given as a number: 0x4449544C is the same as 'DITL'.
    if (!AtEnd() && tokens_[next_].kind == Token::Word) return Flags(what);
    const std::string text = Take(Token::Code, what);
    if (text.size() != 4) throw Problem(std::string(what) + " needs four characters");
    FourCC code = 0;
    // The first character ends in the highest byte. The cast keeps characters above 127 from being
    // widened as negative numbers, which would overwrite the bytes before them.
    for (const char character : text) code = code << 8 | static_cast<u8>(character);
    return code;
  }

  // Works in 64 bits so that both negative shorts and the full range of a u32 fit before the
  // limits are checked.
  i64 Number(const char* what, i64 least, i64 most) {
    const std::string text = Take(Token::Word, what);
    const bool hexadecimal = text.starts_with("0x");
    i64 value = 0;
    const char* end = text.data() + text.size();
    const auto [stop, error] =
        std::from_chars(text.data() + (hexadecimal ? 2 : 0), end, value, hexadecimal ? 16 : 10);
    // The number must fill the token: 12a stops early and is refused, and so is 0x with nothing
    // behind it.
    if (error != std::errc() || stop != end || value < least || value > most)
      throw Problem(std::string(what) + " is not a number that fits: " + text);
    return value;
  }

  i16 Short(const char* what, i16 least = INT16_MIN) {
    // The limits make the cast exact. Hexadecimal does not wrap around: 0xFFFF is refused and not
    // read as -1.
    return static_cast<i16>(Number(what, least, INT16_MAX));
  }
  i16 Id() { return Short("the id"); }
  u32 Flags(const char* what) { return static_cast<u32>(Number(what, 0, 0xFFFFFFFF)); }

 private:
  std::string Take(Token::Kind kind, const char* what) {
    // The position stays where it is when this throws.
    if (AtEnd() || tokens_[next_].kind != kind) throw Problem(std::string(what) + " is missing");
    return tokens_[next_++].text;
  }

  std::vector<Token> tokens_;
  std::size_t next_ = 0;
};

}  // namespace resource_text
