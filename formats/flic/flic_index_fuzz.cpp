/*
 * Feeds arbitrary bytes to the index and traps when an accepted file breaks its promises: frames
 * in order and without overlap, inside the file, with a total time of 31 bits.
 */
#include "formats/flic/flic_file_testing.h"
#include "support/fuzz_target.h"

using namespace flic;

// Whatever is accepted, its frames lie in the file one behind the other and each takes time.
int LLVMFuzzerTestOneInput(const u8* data, std::size_t size) {
  Index index;
  if (IndexOfBytes({data, size}, index) != kSuccess) return 0;
  u64 end = kFileHeaderBytes, duration = 0;
  for (const IndexedFrame& frame : index.frames) {
    if (frame.offset < end || frame.size < kFrameHeaderBytes || frame.duration == 0)
      __builtin_trap();
    end = u64{frame.offset} + frame.size;
    duration += frame.duration;
  }
  if (end > size || duration > INT32_MAX) __builtin_trap();
  return 0;
}

std::vector<std::vector<u8>> FuzzSeeds() {
  const std::vector<std::vector<u8>> frames = {
      FrameBytes({}),
      FrameBytes({{kPalette64, {2, 0, 3, 1, 1, 2, 3, 200, 1, 4, 5, 6}}, PlainImage(3)}),
      FrameBytes({SmallDelta(1)})};
  // The last seed is an FLI with a chunk of 8 bytes before its frames, so that the search for the
  // first frame is reached.
  return {TestFile().With(frames), TestFile().With({FrameBytes({AllColours(), PlainImage(1)})}),
          TestFile{.magic = 0xAF11, .prefix = {8, 0, 0, 0, 0, 0xF1, 0, 0}}.With(frames)};
}
