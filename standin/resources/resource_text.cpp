#include "standin/resources/resource_text.h"

#include <algorithm>
#include <cctype>
#include <charconv>
#include <cstring>
#include <stdexcept>

#include "host/image_records.h"
#include "host/length_prefixed.h"

namespace {

struct Problem : std::runtime_error {
  using std::runtime_error::runtime_error;
};

struct Token {
  enum Kind { Word, Code, Text } kind;
  std::string text;
};

std::vector<Token> SplitLine(std::string_view line) {
  std::vector<Token> tokens;
  for (std::size_t at = 0; at < line.size();) {
    const char first = line[at];
    if (first == '#') break;
    if (first == ' ' || first == '\t' || first == '\r') {
      ++at;
    } else if (first == '\'' || first == '"') {
      const std::size_t end = line.find(first, at + 1);
      if (end == std::string_view::npos) throw Problem("a quotation mark is not closed");
      tokens.push_back({first == '"' ? Token::Text : Token::Code,
                        std::string(line.substr(at + 1, end - at - 1))});
      at = end + 1;
    } else {
      const std::size_t end = std::min(line.find_first_of(" \t\r#", at), line.size());
      tokens.push_back({Token::Word, std::string(line.substr(at, end - at))});
      at = end;
    }
  }
  return tokens;
}

// Reads the tokens of one entry in order.
class Entry {
 public:
  explicit Entry(std::vector<Token> tokens) : tokens_(std::move(tokens)) {}

  bool AtEnd() const { return next_ == tokens_.size(); }
  std::string Word(const char* what) { return Take(Token::Word, what); }
  std::string Text(const char* what) { return Take(Token::Text, what); }

  FourCC Code(const char* what) {
    if (!AtEnd() && tokens_[next_].kind == Token::Word) return Flags(what);
    const std::string text = Take(Token::Code, what);
    if (text.size() != 4) throw Problem(std::string(what) + " needs four characters");
    FourCC code = 0;
    for (const char character : text) code = code << 8 | static_cast<u8>(character);
    return code;
  }

  i64 Number(const char* what, i64 least, i64 most) {
    const std::string text = Take(Token::Word, what);
    const bool hexadecimal = text.starts_with("0x");
    i64 value = 0;
    const char* end = text.data() + text.size();
    const auto [stop, error] =
        std::from_chars(text.data() + (hexadecimal ? 2 : 0), end, value, hexadecimal ? 16 : 10);
    if (error != std::errc() || stop != end || value < least || value > most)
      throw Problem(std::string(what) + " is not a number that fits: " + text);
    return value;
  }

  i16 Id() { return static_cast<i16>(Number("the id", -32768, 32767)); }
  u32 Flags(const char* what) { return static_cast<u32>(Number(what, 0, 0xFFFFFFFF)); }

 private:
  std::string Take(Token::Kind kind, const char* what) {
    if (AtEnd() || tokens_[next_].kind != kind) throw Problem(std::string(what) + " is missing");
    return tokens_[next_++].text;
  }

  std::vector<Token> tokens_;
  std::size_t next_ = 0;
};

ComponentRegistration ReadComponent(Entry& entry) {
  ComponentRegistration component{};
  component.spec.type = entry.Code("the type");
  component.spec.subtype = entry.Code("the subtype");
  component.spec.manufacturer = entry.Code("the manufacturer");
  component.dispatch = entry.Word("the dispatch function");
  component.name = entry.Text("the name");
  while (!entry.AtEnd()) {
    const std::string setting = entry.Word("a setting");
    if (setting == "flags")
      component.spec.flags = entry.Flags("flags");
    else if (setting == "mask")
      component.spec.flagsMask = entry.Flags("mask");
    else if (setting == "info")
      component.info = entry.Text("info");
    else
      throw Problem("a component has no setting " + setting);
  }
  return component;
}

Resource ReadCodec(Entry& entry) {
  Resource resource{'cdci', entry.Id(), std::vector<u8>(sizeof(CodecTraits))};
  CodecTraits traits{};
  const std::string name = entry.Text("the name");
  if (name.size() >= sizeof traits.name) throw Problem("a codec's name has at most 31 characters");
  StoreText(name, traits.name);
  while (!entry.AtEnd()) {
    const std::string setting = entry.Word("a setting");
    if (setting == "compress")
      traits.compressFlags = entry.Flags("compress");
    else if (setting == "depths")
      traits.depthFlags = entry.Flags("depths");
    else
      throw Problem("a codec has no setting " + setting);
  }
  std::memcpy(resource.bytes.data(), &traits, sizeof traits);
  return resource;
}

Resource ReadStrings(Entry& entry) {
  Resource resource{'STR#', entry.Id(), {}};
  while (!entry.AtEnd()) {
    const std::string text = entry.Text("a text");
    if (text.size() > 255) throw Problem("a text has at most 255 characters");
    resource.bytes.push_back(static_cast<u8>(text.size()));
    resource.bytes.insert(resource.bytes.end(), text.begin(), text.end());
  }
  return resource;
}

Resource ReadData(Entry& entry) {
  const FourCC type = entry.Code("the type");
  Resource resource{type, entry.Id(), {}};
  while (!entry.AtEnd()) {
    const std::string digits = entry.Word("a group of hexadecimal digits");
    if (digits.size() % 2 != 0 || !std::ranges::all_of(digits, [](char digit) {
          return std::isxdigit(static_cast<unsigned char>(digit));
        }))
      throw Problem("data are pairs of hexadecimal digits, not " + digits);
    for (std::size_t at = 0; at < digits.size(); at += 2)
      resource.bytes.push_back(static_cast<u8>(std::stoi(digits.substr(at, 2), nullptr, 16)));
  }
  return resource;
}

void ReadEntry(Entry& entry, ResourceSet* set) {
  const std::string kind = entry.Word("the kind of entry");
  if (kind == "component") {
    set->components.push_back(ReadComponent(entry));
    return;
  }
  const Resource resource = kind == "codec"     ? ReadCodec(entry)
                            : kind == "strings" ? ReadStrings(entry)
                            : kind == "data"    ? ReadData(entry)
                                             : throw Problem("there is no kind of entry " + kind);
  if (set->Find(resource.type, resource.id)) throw Problem("this type and id exist already");
  set->resources.push_back(resource);
}

}  // namespace

const Resource* ResourceSet::Find(FourCC type, i16 id) const {
  const auto found = std::ranges::find_if(resources, [&](const Resource& resource) {
    return resource.type == type && resource.id == id;
  });
  return found == resources.end() ? nullptr : &*found;
}

ResourceSet ReadResourceText(std::string_view text, const std::string& fileName,
                             std::vector<std::string>* problems) {
  ResourceSet set;
  std::string source = fileName;
  int line = 0, entryLine = 0;
  std::vector<Token> pending;

  const auto report = [&](int where, const Problem& problem) {
    problems->push_back(source + ":" + std::to_string(where) + ": " + problem.what());
  };
  const auto finishEntry = [&] {
    if (pending.empty()) return;
    Entry entry(std::exchange(pending, {}));
    try {
      ReadEntry(entry, &set);
    } catch (const Problem& problem) {
      report(entryLine, problem);
    }
  };

  while (!text.empty()) {
    const std::size_t length = std::min(text.find('\n'), text.size());
    const std::string_view row = text.substr(0, length);
    text.remove_prefix(std::min(length + 1, text.size()));
    ++line;
    const std::size_t start = row.find_first_not_of(" \t\r");
    if (start == std::string_view::npos || row[start] == '#') continue;
    if (start == 0) finishEntry();
    try {
      const std::vector<Token> tokens = SplitLine(row);
      if (start == 0 && tokens[0].text == "file" && tokens.size() == 2) {
        source = tokens[1].text;
        line = 0;
        continue;
      }
      if (pending.empty()) entryLine = line;
      pending.insert(pending.end(), tokens.begin(), tokens.end());
    } catch (const Problem& problem) {
      report(line, problem);
    }
  }
  finishEntry();
  return set;
}

const u8* StringInList(std::span<const u8> list, i16 index) {
  for (std::size_t at = 0; index > 0 && at < list.size() && at + list[at] < list.size();
       at += 1 + list[at])
    if (--index == 0) return &list[at];
  return nullptr;
}
