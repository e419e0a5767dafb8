/*
 * Feeds damaged streams to the frame readers, and the sound they report to a cadence, which must
 * not fall below the smallest count a frame can have.
 */
#include "formats/dv/frame_reading.h"
#include "formats/dv/stream_testing.h"
#include "support/fuzz_target.h"

using namespace dv;

int LLVMFuzzerTestOneInput(const u8* data, std::size_t size) {
  const std::span<const u8> bytes(data, size);
  // Without a frame the data are read from their start. The copy ends where the data end, so a
  // read beyond them leaves the allocation and can be noticed.
  const std::vector<u8> frame(bytes.begin() + FindFrame(bytes).value_or(0), bytes.end());
  const StreamKind kind = ReadStreamKind(frame);
  ReadRecording(frame);
  if (const std::optional<SoundOfFrame> sound = ReadSoundOfFrame(frame)) {
    Cadence cadence(sound->kind, kind.system);
    cadence.AlignWith({&sound->samples, 1});
    if (cadence.Next() < SamplesPerFrameAt(AudioRate::k32000, System::k525x60).minimum)
      __builtin_trap();
  }
  return 0;
}

// They end soon behind the packs, so that damage hits and cuts those.
std::vector<std::vector<u8>> FuzzSeeds() {
  const std::vector<u8> ntsc = StreamOf(k525, {AudioRate::k32000, true}, {1066});
  const std::vector<u8> pal = StreamOf(k625, {AudioRate::k48000, false}, {1916});
  return {{ntsc.begin(), ntsc.begin() + AudioSourcePack(0) + kPackBytes},
          {pal.begin(), pal.begin() + kSequenceBytes + AudioBlock(1)},
          {pal.begin(), pal.begin() + AudioBlock(0) + 1}};
}
