#include "standin/resources/resource_text.h"

#include <algorithm>
#include <cctype>
#include <cstring>
#include <map>

#include "host/image_records.h"
#include "host/length_prefixed.h"
#include "standin/resources/dialog_text.h"

using namespace resource_text;

namespace {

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
    else if (setting == "publishes")
      component.published = ReadData(entry);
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
    const std::string text = entry.ShortText("a text");
    resource.bytes.push_back(static_cast<u8>(text.size()));
    resource.bytes.insert(resource.bytes.end(), text.begin(), text.end());
  }
  return resource;
}

std::vector<Resource> ReadResources(const std::string& kind, Entry& entry) {
  if (kind == "codec") return {ReadCodec(entry)};
  if (kind == "strings") return {ReadStrings(entry)};
  if (kind == "data") return {ReadData(entry)};
  if (kind == "dialog") return ReadDialog(entry);
  if (kind == "items") return {ReadItems(entry)};
  if (kind == "menu") return {ReadMenu(entry)};
  if (kind == "cursor") return {ReadCursor(entry)};
  throw Problem("there is no kind of entry " + kind);
}

using Places = std::map<std::pair<FourCC, i16>, std::string>;  // where each resource was read

void ReadEntry(Entry& entry, const std::string& place, Places* places, ResourceSet* set) {
  const std::string kind = entry.Word("the kind of entry");
  if (kind == "component") {
    set->components.push_back(ReadComponent(entry));
    return;
  }
  for (const Resource& resource : ReadResources(kind, entry)) {
    const auto [first, isNew] = places->insert({{resource.type, resource.id}, place});
    if (!isNew) throw Problem("this type and id exist already, in " + first->second);
    set->resources.push_back(resource);
  }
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
  Places places;

  const auto place = [&](int where) { return source + ":" + std::to_string(where); };
  const auto report = [&](int where, const Problem& problem) {
    problems->push_back(place(where) + ": " + problem.what());
  };
  const auto finishEntry = [&] {
    if (pending.empty()) return;
    Entry entry(std::exchange(pending, {}));
    try {
      ReadEntry(entry, place(entryLine), &places, &set);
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
