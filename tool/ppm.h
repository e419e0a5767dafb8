#pragma once

#include <algorithm>
#include <cctype>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "support/types.h"

// A picture as the pixel maps of the host hold it: A R G B, rows without gaps.
struct Picture {
  i16 width, height;
  std::vector<u8> argb;
};

struct PpmHeader {
  int width, height, most;
  std::size_t size;

  bool FitsPixelMap() const { return width <= INT16_MAX && height <= INT16_MAX; }
};

// Of a binary PPM file ("P6") with up to 8 bits a sample; nothing for anything else.
inline std::optional<PpmHeader> ReadPpmHeader(std::span<const u8> file) {
  std::size_t at = 2;
  const auto number = [&]() -> int {
    while (at < file.size() && (std::isspace(file[at]) || file[at] == '#')) {
      if (file[at] == '#')
        while (at < file.size() && file[at] != '\n') ++at;
      else
        ++at;
    }
    int value = 0;
    for (; at < file.size() && std::isdigit(file[at]); ++at)
      value = std::min(value * 10 + file[at] - '0', 100000);
    return value;
  };
  if (file.size() < 2 || file[0] != 'P' || file[1] != '6') return std::nullopt;
  const int width = number(), height = number(), most = number();
  if (width < 1 || height < 1 || most < 1 || most > 255) return std::nullopt;
  return PpmHeader{width, height, most, at + 1};  // with the one space before the samples
}

// Nothing also for a picture that is cut short, or larger than a pixel map can be.
inline std::optional<Picture> ReadPpm(std::span<const u8> file) {
  const std::optional<PpmHeader> header = ReadPpmHeader(file);
  if (!header || !header->FitsPixelMap()) return std::nullopt;
  const auto [width, height, most, at] = *header;
  const std::size_t pixels = std::size_t(width) * height;
  if (at > file.size() || (file.size() - at) / 3 < pixels) return std::nullopt;

  Picture picture{static_cast<i16>(width), static_cast<i16>(height), std::vector<u8>(4 * pixels)};
  const u8* from = &file[at];
  for (std::size_t i = 0; i < pixels; ++i)
    for (int channel = 0; channel < 3; ++channel)
      picture.argb[4 * i + 1 + channel] =
          static_cast<u8>((std::min<int>(*from++, most) * 255 + most / 2) / most);
  return picture;
}

// The binary PPM file of rows of A R G B pixels.
inline std::vector<u8> PpmOf(const u8* argb, std::ptrdiff_t rowBytes, int width, int height) {
  const std::string header =
      "P6\n" + std::to_string(width) + ' ' + std::to_string(height) + "\n255\n";
  std::vector<u8> file(header.begin(), header.end());
  for (int y = 0; y < height; ++y, argb += rowBytes)
    for (int x = 0; x < width; ++x) file.insert(file.end(), argb + 4 * x + 1, argb + 4 * x + 4);
  return file;
}
