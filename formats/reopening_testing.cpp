/*
 * Turns an exported file back into a movie whose tracks a test can examine. A 'MooV' file is
 * opened as it is. AVI and WAVE files are taken apart here, and their samples go uncompressed into
 * tracks of a new movie, so that no importer takes part. Any other subtype is handed to the
 * importer component that the host opens for it.
 */
#include "formats/reopening_testing.h"

#include <fstream>
#include <stdexcept>

#include "formats/avi/riff_walk_testing.h"
#include "host/movie_importer_calls.h"
#include "host/owned_instance.h"
#include "standin/movies/movie_testing.h"
#include "support/byte_reader.h"

namespace {

// Rows from the bottom up, B G R and perhaps a fourth byte, each filled up to 4 bytes, as R G B
// without gaps.
std::vector<u8> PixelsOfBitmap(const std::vector<u8>& bitmap, u32 width, u32 height, u32 bits) {
  // Three pixels of 24 bits take 9 bytes, so their row fills 12.
  const std::size_t pixelBytes = bits / 8, rowBytes = (pixelBytes * width + 3) / 4 * 4;
  // The size has to match exactly, which keeps the indexing below within the bitmap.
  if (pixelBytes < 3 || bitmap.size() != rowBytes * height)
    throw std::runtime_error("a frame of " + std::to_string(bitmap.size()) + " bytes");
  std::vector<u8> pixels;
  // The test comes before the decrement, so y runs from height - 1 to 0 and the unsigned counter
  // still ends the loop.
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
    // Sound has rate / scale frames a second, such as 176400 / 4 = 44100. Video takes rate as its
    // time scale and scale as the duration of a frame: 30000 and 1001 give 29.97 frames a second.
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
    // The depth is 24 even for bitmaps of 32 bits, because PixelsOfBitmap has dropped their fourth
    // byte.
    AddTrackOf(
        movie.get(), 'vide', rate,
        TestImageDescription('raw ', static_cast<i16>(avi.width), static_cast<i16>(avi.height), 24),
        frames);
  }
  return movie;
}

OwnedMovie MovieOfWave(std::span<const u8> file) {
  OwnedMovie movie = NewTestMovie(60000);
  ByteReader reader(file);
  reader.Skip(12);  // "RIFF", the size, "WAVE"
  u16 channels = 0, bits = 0;
  i32 rate = 0;
  while (reader.Ok() && !reader.AtEnd()) {
    const u32 type = reader.Big<u32>(), size = reader.Little<u32>();
    // The chunk gets its own reader, so that bytes left unread in it don't shift the next chunk. A
    // chunk of odd size is followed by a padding byte.
    ByteReader chunk(reader.Take(size));
    reader.Skip(size % 2);
    if (type == 'fmt ') {
      chunk.Skip(2);
      channels = chunk.Little<u16>();
      rate = chunk.Little<i32>();
      chunk.Skip(6);
      bits = chunk.Little<u16>();
    } else if (type == 'data' && size > 0) {
      // 'fmt ' has to come before 'data'. Otherwise channels is still 0 here, and the division
      // below would fail.
      if (channels == 0 || bits != 16) throw std::runtime_error("a WAVE file without 16 bits");
      const std::span<const u8> sound = chunk.Take(size);
      AddTrackOf(movie.get(), 'soun', rate,
                 TestSoundDescription('sowt', static_cast<i16>(channels), 16, rate),
                 {{{sound.begin(), sound.end()}, 1, size / 2 / channels}});
    }
  }
  return movie;
}

}  // namespace

OwnedMovie ReopenedMovie(FourCC subtype, const std::filesystem::path& file) {
  if (subtype == 'MooV') return OpenMovieFile(file);
  if (subtype == 'VfW ' || subtype == 'WAVE') {
    std::ifstream stream(file, std::ios::binary);
    const std::vector<u8> bytes{std::istreambuf_iterator<char>(stream), {}};
    return subtype == 'WAVE' ? MovieOfWave(bytes) : MovieOfAvi(bytes);
  }
  OwnedMovie movie = NewTestMovie();
  const OwnedInstance importer(HostComponentOpenDefault('eat ', subtype));
  if (const ComponentResult result =
          CallMovieImporterFromDataRef(importer.Get(), AliasOf(file).Get(), 'alis', movie.get(),
                                       nullptr, nullptr, 0, nullptr, 0, nullptr))
    throw std::runtime_error("importing a file: " + std::to_string(result));
  return movie;
}
