/*
 * Turns arbitrary bytes into a sound resource, imports it into an empty movie and exports that
 * movie through the 'spt1' component. The movie must hold one track after a successful import and
 * none after a failed one; anything else traps. The seeds are four hand-made sounds that share
 * length, rate and data.
 */
#include "codecs/audio/sound_resource_testing.h"
#include "host/handle_bytes.h"
#include "host/movie_exporter_calls.h"
#include "host/movie_importer_calls.h"
#include "host/owned_instance.h"
#include "standin/movies/movie_testing.h"
#include "support/fuzz_target.h"

// A sound resource on its way through the parser into a movie, and through the older mixer out
// again.

int LLVMFuzzerTestOneInput(const u8* data, std::size_t size) {
  const OwnedInstance importer(HostComponentOpenDefault('eat ', 'snd '));
  const OwnedMovie movie = NewTestMovie();
  const bool imported =
      CallMovieImporterFromHandle(importer.Get(), NewHandle({data, size}).Get(), movie.get(),
                                  nullptr, nullptr, 0, nullptr, 0, nullptr) == kSuccess;
  if (HostMovieGetTrackCount(movie.get()) != (imported ? 1 : 0)) __builtin_trap();

  const OwnedInstance exporter(HostComponentOpenDefault('spt1', 'snd '));
  // Runs after a failed import too, with a movie that is still empty, so its result proves nothing
  // and is dropped.
  CallMovieExporterToHandle(exporter.Get(), NewHandle({}).Get(), movie.get(), nullptr, 1, 20);
  return 0;
}

std::vector<std::vector<u8>> FuzzSeeds() {
  std::vector<std::vector<u8>> seeds;
  for (HandMadeSound sound : std::vector<HandMadeSound>{
           {},
           {.resourceFormat = 2, .encoding = 0xFF, .channels = 2, .sampleSize = 16},
           {.encoding = 0xFE, .compressionId = 3},
           {.encoding = 0xFE, .sampleSize = 16, .format = 'ima4', .compressionId = -1}}) {
    sound.frames = 68;
    // The rate is 16.16 fixed point: 600 frames a second.
    sound.rate = 600 << 16;
    sound.data = CountingBytes(0, 68);
    seeds.push_back(sound.Bytes());
  }
  return seeds;
}
