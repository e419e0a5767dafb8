/*
 * Measures the conversion of a synthetic JPEG field between Motion-JPEG A and B, and the plain
 * forms of byte stuffing and unstuffing. Run is the shared loop: it takes a finished input and a
 * callable, so making the field and preparing its B or stuffed form stay outside the measured
 * time.
 */
#include <benchmark/benchmark.h>

#include <cstring>
#include <vector>

#include "codecs/jpeg/motion_jpeg_field_testing.h"
#include "codecs/jpeg/transcoder/byte_stuffing.h"
#include "codecs/jpeg/transcoder/motion_jpeg_transcoder.h"

// Motion-JPEG transcoding beside a memory copy of the same frame. Rates count the bytes read.

namespace {

using Bytes = std::vector<u8>;

// A 1920 x 1080 field with noise in it, about 3 bits a pixel.
Bytes Field(int restartInterval) {
  const jpeg::TestField field{.width = 1920,
                              .height = 1080,
                              .channels = 3,
                              .quality = 85,
                              .restartInterval = restartInterval};
  return field.Make([](int x, int y, int channel) {
    // The product wraps modulo 2^32 and its top five bits give noise from 0 to 31, the same on
    // each run.
    const u32 noise = (x * 7919 + y * 104729 + channel) * 0x9E3779B1u;
    // The sum can reach 509 + 63 + 31 = 603 and the cast keeps it modulo 256, so the ramps wrap.
    return static_cast<u8>((x + channel * y) / 8 + x * y / 512 % 64 + (noise >> 27));
  });
}

template <class Convert>
void Run(benchmark::State& state, const Bytes& frame, Convert convert) {
  // Stuffing puts a zero byte after 0xFF, so at worst the output is twice the input.
  Bytes output(2 * frame.size());
  for (auto _ : state) {
    convert(frame, output);
    benchmark::ClobberMemory();
  }
  state.SetBytesProcessed(state.iterations() * frame.size());
}

Bytes FieldB() {
  const Bytes field = Field(0);
  Bytes output(2 * field.size());
  // Cut to the size that was written, or the unused tail would count as input.
  output.resize(jpeg::TranscodeMjpegAToB(field, output).value());
  return output;
}

void MotionJpegCopy(benchmark::State& state) {
  Run(state, Field(0), [](const Bytes& frame, Bytes& output) {
    std::memcpy(output.data(), frame.data(), frame.size());
  });
}
BENCHMARK(MotionJpegCopy);

void MotionJpegAToB(benchmark::State& state) {
  Run(state, Field(static_cast<int>(state.range(0))), jpeg::TranscodeMjpegAToB);
}
BENCHMARK(MotionJpegAToB)->ArgName("restart")->Arg(0)->Arg(120);

void MotionJpegBToA(benchmark::State& state) {
  Run(state, FieldB(), [](const Bytes& frame, Bytes& output) {
    jpeg::TranscodeMjpegBToA(frame, jpeg::FieldSizes::kRight, output);
  });
}
BENCHMARK(MotionJpegBToA);

void MotionJpegStuffPlain(benchmark::State& state) {
  Run(state, FieldB(), jpeg::plain::StuffJpegData);
}
BENCHMARK(MotionJpegStuffPlain);

void MotionJpegUnstuffPlain(benchmark::State& state) {
  const Bytes field = FieldB();
  Bytes stuffed(2 * field.size());
  stuffed.resize(jpeg::StuffJpegData(field, stuffed).value());
  Run(state, stuffed, jpeg::plain::UnstuffJpegData);
}
BENCHMARK(MotionJpegUnstuffPlain);

}  // namespace
