/*
 * Without libsndfile these methods just call SkipForLackOf; Read and Contents have no return
 * statement, so it must not come back.
 */
#include "codecs/audio/sound_file_testing.h"

#include "support/yardstick_testing.h"

namespace audio {

void SoundFileInMemory::Write(int, int, const std::vector<i16>&, int) {
  SkipForLackOf("libsndfile");
}
std::vector<i16> SoundFileInMemory::Read(std::size_t, int, int) { SkipForLackOf("libsndfile"); }
SoundFileContents SoundFileInMemory::Contents() { SkipForLackOf("libsndfile"); }

}  // namespace audio
