#include <benchmark/benchmark.h>

#include <cmath>
#include <memory>
#include <random>
#include <string>
#include <vector>

#include "codecs/data/mlz_compressor.h"
#include "codecs/data/zlib_compressor.h"

// The MLZ compressor beside zlib at its default level, on 2 MB of four kinds of data. The label is
// the size of the stream in percent.

namespace {

using Bytes = std::vector<u8>;
constexpr std::size_t kSize = 2 << 20;

// Words of a fixed vocabulary, the first ones more often than the last.
Bytes Text() {
  std::minstd_rand random;
  std::vector<std::string> words(3000);
  for (std::string& word : words)
    for (int i = random() % 9; i >= 0; --i) word += static_cast<char>('a' + random() % 26);
  Bytes text;
  while (text.size() < kSize) {
    const std::string& word = words[random() % (1 + random() % words.size())];
    text.insert(text.end(), word.begin(), word.end());
    text.push_back(' ');
  }
  text.resize(kSize);
  return text;
}

Bytes Picture() {
  Bytes pixels;
  for (int i = 0; pixels.size() < kSize; ++i) {
    const double x = i % 1024, y = i / 1024;
    const int value =
        static_cast<int>(128 + 60 * std::sin(x / 40) + 50 * std::cos(y / 30 + x / 99));
    for (int c = 0; c < 3; ++c) pixels.push_back(static_cast<u8>(value + c * (i % 1024) / 8));
  }
  pixels.resize(kSize);
  return pixels;
}

// Sorted records: most of their strings begin alike.
Bytes Table() {
  Bytes table;
  for (u32 i = 0; table.size() < kSize; ++i)
    for (int shift = 24; shift >= 0; shift -= 8) table.push_back(static_cast<u8>(i >> shift));
  return table;
}

// Runs of a few bytes, as in drawn pictures.
Bytes Runs() {
  std::minstd_rand random;
  Bytes runs;
  while (runs.size() < kSize) runs.insert(runs.end(), 1 + random() % 100, random() % 4);
  runs.resize(kSize);
  return runs;
}

template <class Compress>
void Run(benchmark::State& state, const Bytes& source, Compress compress) {
  Bytes stream(source.size());
  u32 size = 0;
  for (auto _ : state) size = compress(source, stream);
  state.SetBytesProcessed(state.iterations() * source.size());
  state.SetLabel(std::to_string(size * 100.0 / source.size()));
}

void Mlz(benchmark::State& state, Bytes (*data)()) {
  const auto compressor = std::make_unique<mlz::Compressor>();
  Run(state, data(), [&](const Bytes& source, Bytes& stream) {
    return compressor->Compress(source, stream).value_or(mlz::Compressed{}).size;
  });
}

void Zlib(benchmark::State& state, Bytes (*data)()) {
  zlib::Compressor compressor;
  compressor.Open();
  Run(state, data(), [&](const Bytes& source, Bytes& stream) {
    u32 size = 0;
    compressor.Compress(source, stream, size);
    return size;
  });
}

BENCHMARK_CAPTURE(Mlz, text, Text);
BENCHMARK_CAPTURE(Zlib, text, Text);
BENCHMARK_CAPTURE(Mlz, picture, Picture);
BENCHMARK_CAPTURE(Zlib, picture, Picture);
BENCHMARK_CAPTURE(Mlz, table, Table);
BENCHMARK_CAPTURE(Zlib, table, Table);
BENCHMARK_CAPTURE(Mlz, runs, Runs);
BENCHMARK_CAPTURE(Zlib, runs, Runs);

}  // namespace
