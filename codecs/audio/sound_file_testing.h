#pragma once

#include <sndfile.h>

#include <algorithm>
#include <cmath>
#include <cstring>
#include <vector>

#include "support/byte_order.h"

// For tests and benchmarks: sound files in memory, written and read by libsndfile.
namespace audio {

class SoundFileInMemory {
 public:
  SoundFileInMemory() = default;
  explicit SoundFileInMemory(std::vector<u8> bytes) : bytes_(std::move(bytes)) {}

  const std::vector<u8>& Bytes() const { return bytes_; }

  // The format is one of libsndfile's.
  void Write(int format, int channels, const std::vector<i16>& samples) {
    bytes_.clear();
    SF_INFO info{};
    info.samplerate = 48000;
    info.channels = channels;
    info.format = format;
    SNDFILE* const file = Open(SFM_WRITE, info);
    sf_write_short(file, samples.data(), static_cast<sf_count_t>(samples.size()));
    sf_close(file);
  }

  // All samples, at most count. A file without a header needs its format and channels. They are
  // read as floats, since integers from a float file would lose their scale.
  std::vector<i16> Read(std::size_t count, int rawFormat = 0, int channels = 0) {
    std::vector<f64> values(count);
    values.resize(ReadBy(sf_read_double, values, rawFormat, channels));
    std::vector<i16> samples;
    for (const f64 value : values) samples.push_back(static_cast<i16>(std::floor(value * 32768)));
    return samples;
  }

  // The same without a detour, for timing.
  void ReadInto(std::vector<i16>& samples) { ReadBy(sf_read_short, samples, 0, 0); }

 private:
  template <class Routine, class Sample>
  std::size_t ReadBy(Routine read, std::vector<Sample>& samples, int rawFormat, int channels) {
    SF_INFO info{};
    info.samplerate = rawFormat ? 48000 : 0;
    info.channels = channels;
    info.format = rawFormat;
    SNDFILE* const file = Open(SFM_READ, info);
    if (!file) return 0;
    const sf_count_t count = read(file, samples.data(), static_cast<sf_count_t>(samples.size()));
    sf_close(file);
    return static_cast<std::size_t>(count);
  }

  SNDFILE* Open(int mode, SF_INFO& info) {
    position_ = 0;
    SF_VIRTUAL_IO io{Length, Seek, ReadBytes, WriteBytes, Tell};
    return sf_open_virtual(&io, mode, &info, this);
  }

  static SoundFileInMemory& File(void* data) { return *static_cast<SoundFileInMemory*>(data); }
  static sf_count_t Length(void* data) { return File(data).bytes_.size(); }
  static sf_count_t Tell(void* data) { return File(data).position_; }
  static sf_count_t Seek(sf_count_t offset, int whence, void* data) {
    const sf_count_t from = whence == SEEK_SET   ? 0
                            : whence == SEEK_CUR ? File(data).position_
                                                 : Length(data);
    return File(data).position_ = from + offset;
  }
  static sf_count_t ReadBytes(void* to, sf_count_t count, void* data) {
    count = std::min(count, Length(data) - Tell(data));
    std::memcpy(to, File(data).bytes_.data() + Tell(data), count);
    File(data).position_ += count;
    return count;
  }
  static sf_count_t WriteBytes(const void* from, sf_count_t count, void* data) {
    std::vector<u8>& bytes = File(data).bytes_;
    bytes.resize(std::max<std::size_t>(bytes.size(), Tell(data) + count));
    std::memcpy(bytes.data() + Tell(data), from, count);
    File(data).position_ += count;
    return count;
  }

  std::vector<u8> bytes_;
  sf_count_t position_ = 0;
};

// The two chunks of a WAVE file that a decoder needs.
struct WaveParts {
  std::vector<u8> format, data;
};

inline WaveParts PartsOf(const std::vector<u8>& wave) {
  WaveParts parts;
  for (std::size_t at = 12; at + 8 <= wave.size();) {
    const FourCC id = LoadBig<u32>(&wave[at]);
    const std::size_t size =
        std::min<std::size_t>(LoadLittle<u32>(&wave[at + 4]), wave.size() - at - 8);
    const auto begin = wave.begin() + static_cast<std::ptrdiff_t>(at + 8);
    if (id == 'fmt ') parts.format.assign(begin, begin + static_cast<std::ptrdiff_t>(size));
    if (id == 'data') parts.data.assign(begin, begin + static_cast<std::ptrdiff_t>(size));
    at += 8 + size + size % 2;
  }
  return parts;
}

}  // namespace audio
