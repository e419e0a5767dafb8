#include "tool/files.h"

#include <cstdio>
#include <fstream>
#include <sstream>

#include "os/files.h"

int Fail(std::string_view subject, std::string_view reason) {
  std::fprintf(stderr, "lumetra: %s: %s\n", std::string(subject).c_str(),
               std::string(reason).c_str());
  return 1;
}

std::optional<std::string> ReadWholeFile(const char* name) {
  std::ifstream input(PathOf(name), std::ios::binary);
  std::ostringstream contents;
  if (input && contents << input.rdbuf()) return std::move(contents).str();
  Fail(name, input ? "cannot be read" : "cannot be opened");
  return std::nullopt;
}

std::optional<Picture> ReadPpmFile(const char* name) {
  const std::optional<std::string> file = ReadWholeFile(name);
  if (!file) return std::nullopt;
  const std::span bytes(reinterpret_cast<const u8*>(file->data()), file->size());
  std::optional<Picture> picture = ReadPpm(bytes);
  if (const auto header = ReadPpmHeader(bytes); header && !header->FitsPixelMap())
    Fail(name, "is wider or higher than 32767 pixels");
  else if (!picture)
    Fail(name, "is not a whole PPM picture of 8 bits a sample (P6)");
  return picture;
}

bool WriteWholeFile(const char* name, std::span<const u8> bytes) {
  std::ofstream output(PathOf(name), std::ios::binary);
  output.write(reinterpret_cast<const char*>(bytes.data()),
               static_cast<std::streamsize>(bytes.size()));
  output.close();
  if (!output) Fail(name, "cannot be written");
  return output.good();
}
