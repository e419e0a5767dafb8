/*
 * The same synthetic picture is compressed by the project's encoder and by libjpeg, each with one
 * context kept across the iterations. Report gives the speed in pixels, independent of the
 * picture's height, and the bytes of the last frame, which show whether the two settings are still
 * comparable. A faster time means little if the sizes drift apart.
 */
#include <benchmark/benchmark.h>

#include <cmath>
#include <vector>

#include "codecs/jpeg/frame_compressor.h"
#include "codecs/jpeg/libjpeg.h"

// Baseline JPEG, 4:2:0, from 1920 x 1080 pixels of 32 bits. Quality 512 has about the steps of
// libjpeg's quality 80, so both write about as many bytes.
namespace {

constexpr int kWidth = 1920, kHeight = 1080;

// Gradients, texture, edges and some noise: about 1.3 bits a pixel at this quality.
std::vector<u8> MakePicture(int rows) {
  std::vector<u8> pixels(std::size_t{4} * kWidth * rows);
  u32 random = 1;
  for (int y = 0; y < rows; ++y)
    for (int x = 0; x < kWidth; ++x)
      for (int channel = 1; channel < 4; ++channel) {
        // A linear congruential step that relies on unsigned wraparound. Its top 8 bits are used
        // below, divided by 20 and lowered by 6, for noise from -6 to 6.75.
        random = random * 1664525 + 1013904223;
        const f64 value = 128 + 60 * std::sin(x * 0.01 * channel + y * 0.02) +
                          30 * std::sin(x * 0.13 + y * 0.07 * channel) +
                          (((x / 37) ^ (y / 29)) & 1 ? 15 : -15) + (random >> 24) / 20.0 - 6;
        // With every term at its extreme the sum stays between 17 and 239.75, so the clamp only
        // guards changes to the formula. Channel 0 is never written and keeps its zero.
        pixels[4 * (y * kWidth + x) + channel] = static_cast<u8>(std::clamp(value, 0.0, 255.0));
      }
  return pixels;
}

void Report(benchmark::State& state, int rows, std::size_t frameSize) {
  // A frame of 1080 rows counts as 2.0736 million pixels an iteration.
  state.counters["MPixel/s"] =
      benchmark::Counter(kWidth * rows / 1e6, benchmark::Counter::kIsIterationInvariantRate);
  state.counters["bytes"] = static_cast<f64>(frameSize);
}

void CompressJpeg(benchmark::State& state) {
  const int rows = static_cast<int>(state.range(0));
  const std::vector<u8> pixels = MakePicture(rows);
  std::vector<u8> frame(pixels.size());
  jpeg::JpegEncoderContext context;
  jpeg::BandRequest request{};
  request.source = {jpeg::SourceFormat::kArgb, pixels.data(), 4 * kWidth, kWidth, rows};
  // The whole picture goes in as a single band, so both flags are set.
  request.firstBand = request.lastBand = true;
  request.frameHeight = rows;
  request.quality = 512;
  request.destination = frame;
  u32 size = 0;
  for (auto _ : state)
    if (jpeg::JpegBandCompress(context, request, size) != kSuccess) state.SkipWithError("failed");
  Report(state, rows, size);
}
// The second run doubles the rows; equal MPixel/s would mean that time grows in step with height.
BENCHMARK(CompressJpeg)->Arg(kHeight)->Arg(2 * kHeight)->Unit(benchmark::kMillisecond);

void CompressLibjpeg(benchmark::State& state) {
  std::vector<u8> pixels = MakePicture(kHeight);
  std::vector<u8> frame(pixels.size());
  jpeg_compress_struct encoder;
  jpeg_error_mgr errors;
  // The error manager has to be in place before jpeg_create_compress, which may already report
  // through it.
  encoder.err = jpeg_std_error(&errors);
  jpeg_create_compress(&encoder);
  unsigned long size = 0;
  for (auto _ : state) {
    // Pointer and size are both input and output: libjpeg stores the compressed size there and may
    // switch to a larger buffer of its own. Both are therefore set afresh in every pass.
    unsigned char* to = frame.data();
    size = frame.size();
    jpeg_mem_dest(&encoder, &to, &size);
    encoder.image_width = kWidth;
    encoder.image_height = kHeight;
    encoder.input_components = 4;
    encoder.in_color_space = JCS_EXT_XRGB;
    // Derives its settings from in_color_space, so that comes first. The quality follows, because
    // the defaults would overwrite it.
    jpeg_set_defaults(&encoder);
    jpeg_set_quality(&encoder, 80, TRUE);
    jpeg_start_compress(&encoder, TRUE);
    while (encoder.next_scanline < encoder.image_height) {
      // jpeg_write_scanlines advances next_scanline, which both selects this row and ends the
      // loop.
      JSAMPROW row = &pixels[std::size_t{4} * kWidth * encoder.next_scanline];
      jpeg_write_scanlines(&encoder, &row, 1);
    }
    jpeg_finish_compress(&encoder);
  }
  jpeg_destroy_compress(&encoder);
  Report(state, kHeight, size);
}
BENCHMARK(CompressLibjpeg)->Unit(benchmark::kMillisecond);

}  // namespace
