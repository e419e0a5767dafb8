#include "formats/reopening_testing.h"

#include <fstream>
#include <stdexcept>

#include "formats/avi/riff_walk_testing.h"
#include "host/movie_importer_calls.h"
#include "host/owned_instance.h"
#include "standin/movies/movie_testing.h"

namespace {

// Rows from the bottom up, B G R and perhaps a fourth byte, each filled up to 4 bytes, as R G B
// without gaps.
std::vector<u8> PixelsOfBitmap(const std::vector<u8>& bitmap, u32 width, u32 height, u32 bits) {
  const std::size_t pixelBytes = bits / 8, rowBytes = (pixelBytes * width + 3) / 4 * 4;
  if (pixelBytes < 3 || bitmap.size() != rowBytes * height)
    throw std::runtime_error("a frame of " + std::to_string(bitmap.size()) + " bytes");
  std::vector<u8> pixels;
  for (u32 y = height; y-- > 0;)
    for (u32 x = 0; x < width; ++x)
      for (const u32 colour : {2, 1, 0})
        pixels.push_back(bitmap[y * rowBytes + pixelBytes * x + colour]);
  return pixels;
}

OwnedMovie MovieOfAvi(std::span<const u8> file) {
  const riff_walk::Avi avi = riff_walk::Walk(file);
  OwnedMovie movie = NewTestMovie(60000);
  for (const riff_walk::Stream& stream : avi.streams) {
    const auto rate = static_cast<i32>(stream.rate), scale = static_cast<i32>(stream.scale);
    if (stream.type == "auds") {
      const auto channels = static_cast<i16>(stream.FormatField(2, 2));
      const std::vector<u8> sound = stream.Joined();
      if (sound.empty()) continue;
      AddTrackOf(movie.get(), 'soun', rate / scale,
                 TestSoundDescription('sowt', channels, 16, rate / scale),
                 {{sound, 1, static_cast<u32>(sound.size() / 2 / channels)}});
      continue;
    }
    std::vector<TestSamples> frames;
    for (const riff_walk::Chunk& chunk : stream.chunks)
      frames.push_back(
          {PixelsOfBitmap(chunk.data, avi.width, avi.height, stream.FormatField(14, 2)), scale});
    AddTrackOf(
        movie.get(), 'vide', rate,
        TestImageDescription('raw ', static_cast<i16>(avi.width), static_cast<i16>(avi.height), 24),
        frames);
  }
  return movie;
}

}  // namespace

OwnedMovie ReopenedMovie(FourCC subtype, const std::filesystem::path& file) {
  if (subtype == 'MooV') return OpenMovieFile(file);
  if (subtype == 'VfW ') {
    std::ifstream stream(file, std::ios::binary);
    const std::vector<u8> bytes{std::istreambuf_iterator<char>(stream), {}};
    return MovieOfAvi(bytes);
  }
  OwnedMovie movie = NewTestMovie();
  const OwnedInstance importer(HostComponentOpenDefault('eat ', subtype));
  if (const ComponentResult result =
          CallMovieImporterFromDataRef(importer.Get(), AliasOf(file).Get(), 'alis', movie.get(),
                                       nullptr, nullptr, 0, nullptr, 0, nullptr))
    throw std::runtime_error("importing a file: " + std::to_string(result));
  return movie;
}
