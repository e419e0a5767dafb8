/*
 * Lets libsndfile treat a byte vector as a file. The methods wrap bytes_ in a Memory at position
 * 0, and Open hands its address to libsndfile, which passes it back to the callbacks as their data
 * pointer. The Memory must therefore outlive the handle.
 */
#include "codecs/audio/sound_file_testing.h"

#include <sndfile.h>

#include <cmath>
#include <cstring>
#include <memory>

namespace audio {
namespace {

// What libsndfile takes for a file.
struct Memory {
  std::vector<u8>& bytes;
  sf_count_t position = 0;
};

Memory& File(void* data) { return *static_cast<Memory*>(data); }
sf_count_t Length(void* data) { return File(data).bytes.size(); }
sf_count_t Tell(void* data) { return File(data).position; }
sf_count_t Seek(sf_count_t offset, int whence, void* data) {
  const sf_count_t from = whence == SEEK_SET   ? 0
                          : whence == SEEK_CUR ? File(data).position
                                               : Length(data);
  return File(data).position = from + offset;
}
sf_count_t ReadBytes(void* to, sf_count_t count, void* data) {
  // Near the end this yields what is left: at position 8 of 10 bytes, a request for 4 gives 2.
  count = std::min(count, Length(data) - Tell(data));
  std::memcpy(to, File(data).bytes.data() + Tell(data), count);
  File(data).position += count;
  return count;
}
sf_count_t WriteBytes(const void* from, sf_count_t count, void* data) {
  std::vector<u8>& bytes = File(data).bytes;
  // Grows the vector but doesn't cut it, because libsndfile goes back to complete a header: 44
  // bytes written at the start of 1000 leave 1000.
  bytes.resize(std::max<std::size_t>(bytes.size(), Tell(data) + count));
  std::memcpy(bytes.data() + Tell(data), from, count);
  File(data).position += count;
  return count;
}

auto Open(Memory& memory, int mode, int format, int channels, int rate = SoundFileInMemory::kRate) {
  SF_INFO info{};
  info.samplerate = format ? rate : 0;
  info.channels = channels;
  info.format = format;
  SF_VIRTUAL_IO io{Length, Seek, ReadBytes, WriteBytes, Tell};
  return std::unique_ptr<SNDFILE, int (*)(SNDFILE*)>(sf_open_virtual(&io, mode, &info, &memory),
                                                     sf_close);
}

}  // namespace

void SoundFileInMemory::Write(int format, int channels, const std::vector<i16>& samples, int rate) {
  bytes_.clear();
  Memory memory{bytes_};
  // The temporary handle closes at the end of this statement. Closing completes the file, so
  // bytes_ is not ready before.
  sf_write_short(Open(memory, SFM_WRITE, format, channels, rate).get(), samples.data(),
                 std::ssize(samples));
}

std::vector<i16> SoundFileInMemory::Read(std::size_t count, int rawFormat, int channels) {
  Memory memory{bytes_};
  const auto file = Open(memory, SFM_READ, rawFormat, channels);
  std::vector<f64> values(count);
  // The result counts single values, not frames. A file that didn't open gives an empty vector.
  values.resize(file ? sf_read_double(file.get(), values.data(), std::ssize(values)) : 0);
  std::vector<i16> samples;
  // A 16-bit sample of 16384 is read as 0.5 and comes back as 16384. Unlike a bare cast, floor
  // also rounds down below zero.
  for (const f64 value : values) samples.push_back(static_cast<i16>(std::floor(value * 32768)));
  return samples;
}

SoundFileContents SoundFileInMemory::Contents() {
  Memory memory{bytes_};
  const auto file = Open(memory, SFM_READ, 0, 0);
  if (!file) return {};
  SF_INFO info{};
  // Open keeps its SF_INFO to itself, so the handle is asked for what the header said.
  sf_command(file.get(), SFC_GET_CURRENT_SF_INFO, &info, sizeof info);
  std::vector<f64> samples(info.frames * info.channels);
  samples.resize(sf_read_double(file.get(), samples.data(), std::ssize(samples)));
  return {info.format & ~SF_FORMAT_ENDMASK, info.samplerate, info.channels, info.frames, samples};
}

void SoundFileInMemory::ReadInto(std::vector<i16>& samples) {
  Memory memory{bytes_};
  sf_read_short(Open(memory, SFM_READ, 0, 0).get(), samples.data(), std::ssize(samples));
}

}  // namespace audio
