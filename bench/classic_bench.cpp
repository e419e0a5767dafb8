/*
 * Measures 'rpza' compression and decompression and the drawing of FLIC frames, all reported in
 * millions of source pixels a second beside a plain memcpy. MakePicture feeds the copy and the
 * compressor, and Compress also produces the stream that the decompression benchmarks read.
 * MakeFlicFrame builds its chunks by hand instead. Inputs and output buffers are prepared before
 * each measuring loop.
 */
#include <benchmark/benchmark.h>

#include <cmath>
#include <cstring>
#include <vector>

#include "codecs/flic/flic_decoder.h"
#include "codecs/rpza/rpza_bitstream.h"
#include "codecs/rpza/rpza_decoder.h"
#include "codecs/rpza/rpza_encoder.h"

// 'rpza' both ways and FLIC frames, at 1280 x 720. Copying the same number of 32-bit pixels is the
// yardstick.
namespace {

constexpr int kWidth = 1280, kHeight = 720;

void Report(benchmark::State& state) {
  // The counter is for one pass, 0.9216 million pixels, and the flag multiplies it by the passes
  // before dividing by the time. Passes of 1 ms give 921.6.
  state.counters["MPixel/s"] =
      benchmark::Counter(kWidth * kHeight / 1e6, benchmark::Counter::kIsIterationInvariantRate);
}

// Slopes, noise and edges, in the host's 32-bit order.
std::vector<u8> MakePicture() {
  std::vector<u8> pixels(std::size_t{4} * kWidth * kHeight);
  u32 random = 1;
  for (int y = 0; y < kHeight; ++y)
    for (int x = 0; x < kWidth; ++x) {
      // Unsigned overflow wraps, and the seed is fixed, so each call makes the same picture and
      // results can be compared between runs.
      random = random * 1664525 + 1013904223;
      u8* const pixel = &pixels[std::size_t{4} * (y * kWidth + x)];
      // The noise is four bits, 0 to 15, and the sine term lies between 20 and 220, so the sum is
      // at most 235 and fits in a byte. The next line draws its noise from four other bits of the
      // same number.
      pixel[1] = static_cast<u8>(120 + 100 * std::sin(x * 0.05) + (random >> 28));
      pixel[2] = static_cast<u8>(120 + 100 * std::sin(y * 0.07 + x * 0.01) + (random >> 24 & 15));
      // A chequerboard of 16-pixel squares supplies the hard edges. pixel[0] keeps the zero that
      // the vector was filled with.
      pixel[3] = (x / 16 + y / 16) % 2 ? 200 : 60;
    }
  return pixels;
}

void CopyPixels(benchmark::State& state) {
  const std::vector<u8> from = MakePicture();
  std::vector<u8> to(from.size());
  for (auto _ : state) {
    std::memcpy(to.data(), from.data(), from.size());
    benchmark::ClobberMemory();
  }
  Report(state);
}
BENCHMARK(CopyPixels);

// The data's size. With unchanged, the picture is also the frame before it.
std::size_t Compress(const std::vector<u8>& picture, u32 quality, bool unchanged,
                     std::vector<u8>& data) {
  const rpza::Pixels pixels{picture.data(), 4 * kWidth};
  ByteWriter out(data);
  // Empty Pixels stand for no frame before this one. With unchanged, both views are of the same
  // memory, so every block equals its predecessor.
  rpza::EncodeBlocks32({pixels, unchanged ? pixels : rpza::Pixels{}, kWidth, kHeight},
                       rpza::SpatialThresholds(quality), rpza::TemporalThreshold(quality), out);
  return out.Position();
}

// Only above quality 602 the error of four colours is measured.
void CompressRpza(benchmark::State& state, u32 quality, bool unchanged) {
  const std::vector<u8> picture = MakePicture();
  // As large as the picture itself, 3,686,400 bytes. Compress writes into this room and does not
  // enlarge it, so its result tells how much of it is stream.
  std::vector<u8> data(picture.size());
  std::size_t size = 0;
  for (auto _ : state) {
    size = Compress(picture, quality, unchanged, data);
    benchmark::ClobberMemory();
  }
  Report(state);
  state.counters["bytes"] = static_cast<f64>(size);
}
// The first two rows lie on either side of quality 602, and so show what measuring the error
// costs.
BENCHMARK_CAPTURE(CompressRpza, quality512, 512, false);
BENCHMARK_CAPTURE(CompressRpza, quality800, 800, false);
BENCHMARK_CAPTURE(CompressRpza, unchanged, 800, true);

const pixels::ColourLookup& Lookup() {
  // Both objects are static, so the reference returned stays good for every later caller.
  static const std::array<u32, pixels::ColourLookup::kEntryCount> entries{};
  static const pixels::ColourLookup lookup(entries);
  return lookup;
}

void DecompressRpza(benchmark::State& state, FourCC format, bool doubled) {
  const int scale = doubled ? 2 : 1;
  // Doubling applies to both directions. With 32-bit pixels a row grows from 5120 to 10,240 bytes,
  // and there are 1440 rows instead of 720. Report still counts the source pixels, so a doubled
  // row of results writes four pixels for each one counted.
  const std::ptrdiff_t rowBytes = scale * kWidth * pixels::BytesPerPixel(format);
  const std::vector<u8> picture = MakePicture();
  std::vector<u8> data(picture.size());
  // Compress runs first, on the full-sized buffer; the resize then cuts data to the stream, so
  // that the decoder gets no unused bytes behind it.
  data.resize(Compress(picture, 800, false, data));
  std::vector<u8> to(static_cast<std::size_t>(rowBytes * scale * kHeight));
  const rpza::Decoder decode = rpza::FindDecoder(format, doubled);
  for (auto _ : state) {
    decode(data, WholeBlocks(kWidth), {to.data(), rowBytes, kWidth, kHeight, Lookup()});
    benchmark::ClobberMemory();
  }
  Report(state);
}
BENCHMARK_CAPTURE(DecompressRpza, 16, pixels::k555, false);
BENCHMARK_CAPTURE(DecompressRpza, 32, pixels::kArgb, false);
BENCHMARK_CAPTURE(DecompressRpza, 8, pixels::kIndexed, false);
BENCHMARK_CAPTURE(DecompressRpza, 16x2, pixels::k555, true);
BENCHMARK_CAPTURE(DecompressRpza, 32x2, pixels::kArgb, true);
BENCHMARK_CAPTURE(DecompressRpza, 8x2, pixels::kIndexed, true);

// Rows of literal packets with short runs between them, or the same as plain bytes.
flic::Frame MakeFlicFrame(flic::ChunkType type, std::vector<u8>& pixels) {
  if (type == flic::kLiteral) pixels.assign(std::size_t{kWidth} * kHeight, 7);
  for (int row = 0; type == flic::kByteRun && row < kHeight; ++row) {
    // Each row begins with a count byte, then come the packets.
    pixels.push_back(0);
    for (int column = 0; column < kWidth; column += 32) {
      // A run of 12 pixels of value 5, then a negative count for 20 literal bytes: 32 pixels in 23
      // bytes. Forty such groups make a row of 1280 pixels in 921 bytes with its count byte, and
      // the frame 663,120 bytes.
      pixels.insert(pixels.end(), {12, 5, static_cast<u8>(-20)});
      for (u8 i = 0; i < 20; ++i) pixels.push_back(i);
    }
  }
  flic::Frame frame{};
  frame.size = static_cast<u32>(pixels.size());
  frame.image = type;
  frame.pixels = pixels;
  return frame;
}

void DrawFlic(benchmark::State& state, flic::ChunkType type, FourCC format) {
  std::vector<u8> data;
  const flic::Frame frame = MakeFlicFrame(type, data);
  const std::ptrdiff_t rowBytes = kWidth * pixels::BytesPerPixel(format);
  std::vector<u8> to(static_cast<std::size_t>(rowBytes * kHeight));
  // Lives outside the loop, so all passes share one standing picture.
  flic::StandingPicture standing;
  for (auto _ : state) {
    // Built within the loop, so each frame's time includes making its table.
    const flic::PixelTable table = flic::MakePixelTable({}, format, Lookup());
    flic::DrawFrame(frame, format, table, {to.data(), rowBytes, kWidth, kHeight}, standing);
    benchmark::ClobberMemory();
  }
  Report(state);
}
BENCHMARK_CAPTURE(DrawFlic, literal32, flic::kLiteral, pixels::kArgb);
BENCHMARK_CAPTURE(DrawFlic, byteRun32, flic::kByteRun, pixels::kArgb);
BENCHMARK_CAPTURE(DrawFlic, byteRun16, flic::kByteRun, pixels::k555);
BENCHMARK_CAPTURE(DrawFlic, byteRun8, flic::kByteRun, pixels::kIndexed);

}  // namespace
