/*
 * Checks that SoundConversion keeps all sound, however the input is cut into calls. The helper
 * feeds the input in pieces, finishes the conversion and returns the 16-bit samples for
 * comparison.
 */
#include "formats/sound_conversion.h"

#include "codecs/audio/sounds_testing.h"
#include "codecs/dv/libdv_testing.h"
#include "host/handle_bytes.h"
#include "standin/host_testing.h"
#include "standin/movies/movie_testing.h"

namespace {

class ConvertedSound : public HostTest {
 protected:
  // To 16-bit 'sowt' of the same rate, with so many bytes a call.
  static std::vector<i16> Convert(FourCC format, i16 channels, std::span<const u8> input,
                                  std::size_t bytesAtOnce) {
    const OwnedHandle from = NewHandle(TestSoundDescription(format, channels, 16, 48000));
    const SoundBufferRecord to{0,       'sowt', static_cast<u16>(channels), 16, 48000u << 16, 0,
                               nullptr, 0};
    formats::SoundConversion conversion;
    std::vector<u8> output;
    EXPECT_EQ(conversion.Open(from.Get(), to, nullptr), kSuccess);
    // The last piece is cut to what is left, since first and subspan must not reach beyond the
    // end.
    for (; !input.empty(); input = input.subspan(std::min(bytesAtOnce, input.size())))
      EXPECT_EQ(conversion.Convert(input.first(std::min(bytesAtOnce, input.size())), output),
                kSuccess);
    EXPECT_EQ(conversion.Finish(output), kSuccess);
    return audio::SamplesOf(output);
  }
};

TEST_F(ConvertedSound, PacketsMayBeCutAnywhereAndTheLastIsFilledUp) {
  const std::vector<u8> bytes = {0x12, 0x34, 0x56, 0x78, 0x12, 0x34, 0x56};
  // Pieces of 1 and 3 bytes split the 2-byte packets; the seventh byte, 0x56, is completed with a
  // zero to 0x5600.
  for (const std::size_t atOnce : {1, 2, 3, 4, 7})
    EXPECT_EQ(Convert('twos', 1, bytes, atOnce),
              std::vector<i16>({0x1234, 0x5678, 0x1234, 0x5600}));
}

// The host takes DV sound in packets that do not divide the frames of 625/50.
TEST_F(ConvertedSound, KeepsEveryFrameOfDvSound) {
  for (const dv::System system : {dv::System::k525x60, dv::System::k625x50}) {
    dv::LibdvEncoder encoder(system);
    std::vector<u8> frames;
    std::vector<i16> expected;
    // Each frame holds its own number as sound, so a lost or misplaced frame shows in the values.
    for (i16 number = 1; number <= 6; ++number) {
      std::vector<u8> frame = dv::FrameWithoutSound(system);
      // 2000 is more than a frame needs: 48000 / 25 is 1920, and the 60-field system takes fewer.
      std::vector<i16> left(2000, number), right = left;
      const int samples = encoder.EncodeAudio(left, right, 48000, frame);
      frames.insert(frames.end(), frame.begin(), frame.end());
      // Both channels carry the number, so there are two values per sample.
      expected.insert(expected.end(), 2 * samples, number);
    }
    EXPECT_TRUE(Convert('vdva', 2, frames, dv::FrameBytes(system)) == expected);
  }
}

}  // namespace
