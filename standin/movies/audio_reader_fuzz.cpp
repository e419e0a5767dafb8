/*
 * Builds a movie with one sound track from arbitrary bytes, opens a reader on it, sets format and
 * start time, and reads up to 300 frames. Any status will do except kEndOfData, which traps.
 * FuzzSeeds lays its inputs out in the order in which the target takes them apart.
 */
#include <cstring>
#include <stdexcept>

#include "host/audio_converters.h"
#include "standin/movies/movie_testing.h"
#include "support/byte_reader.h"
#include "support/fuzz_target.h"

// A sound track as a file might describe it: time scale, duration and number of its samples, the
// time to read from, the size of its description; then that, and the sound.

int LLVMFuzzerTestOneInput(const u8* data, std::size_t size) {
  ByteReader bytes({data, size});
  const i32 scale = bytes.Little<i32>(), duration = bytes.Little<i32>();
  const u32 count = bytes.Little<u32>();
  const TimeRecord start{bytes.Little<u32>(), 8000, nullptr};
  const std::span<const u8> description = bytes.Take(bytes.Little<u8>());
  const std::span<const u8> sound = bytes.Take(bytes.Remaining());
  const OwnedMovie movie = NewTestMovie();
  try {
    AddTrackOf(movie.get(), 'soun', scale, description,
               {{{sound.begin(), sound.end()}, duration, count}});
  } catch (const std::exception&) {
    // Bytes that make no track leave nothing to read.
    return 0;
  }

  MovieAudioReader reader;
  if (HostMovieAudioReaderOpen(movie.get(), 0, &reader) != kSuccess) return 0;
  const StreamFormatRecord format{8000, 'lpcm', StreamFormatRecord::kSigned, 4, 1, 4, 2, 16, 0};
  HostMovieAudioReaderSetProperty(reader, 'xaud', 'asbd', sizeof format, &format);
  HostMovieAudioReaderSetProperty(reader, 'xmov', 'time', sizeof start, &start);
  std::vector<u32> room(300);
  u32 frames = 300;
  // 300 frames of two channels with two bytes each are 1200 bytes, just the 300 words of room.
  SoundBufferList list{1, {{2, 1200, room.data()}}};
  // Read promises to turn this status into kDamagedData, as clients would take it for the end.
  if (HostMovieAudioReaderRead(reader, &frames, &list, nullptr) == kEndOfData) __builtin_trap();
  HostMovieAudioReaderClose(reader);
  return 0;
}

std::vector<std::vector<u8>> FuzzSeeds() {
  std::vector<std::vector<u8>> seeds;
  for (const FourCC format : {'twos', 'ima4', 0x6D730002}) {
    // Scale, duration of a sample, number of samples, and a start at 10 / 8000 of a second.
    const u32 header[] = {8000, 1, 128, 10};
    // At 16000 the first seed also needs its rate converted to the 8000 that is read.
    const std::vector<u8> description =
        TestSoundDescription(format, 1, 16, format == 'twos' ? 16000 : 8000);
    // The header, a byte for the size of the description, the description, and 68 bytes of sound
    // that keep the value 1.
    std::vector<u8>& seed = seeds.emplace_back(sizeof header + 1 + description.size() + 68, 1);
    std::memcpy(seed.data(), header, sizeof header);
    seed[sizeof header] = static_cast<u8>(description.size());
    std::ranges::copy(description, &seed[sizeof header + 1]);
  }
  return seeds;
}
