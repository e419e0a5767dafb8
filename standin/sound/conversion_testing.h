/*
 * Gives tests a builder for sound records and a fixture that takes one converter through its life.
 * A test calls Open and then Convert, which begins, runs the sound through in steps and finishes;
 * TearDown closes whatever converter is left.
 */
#pragma once

#include <vector>

#include "host/sound.h"
#include "standin/host_testing.h"

inline SoundBufferRecord Sound(FourCC format, u16 channels, u16 sampleSize, u32 rate = 48000) {
  // The rate is 16.16 fixed point: 48000 becomes 0xBB800000. Rates above 65535 would not fit.
  return {0, format, channels, sampleSize, rate << 16, 0, nullptr, 0};
}

// For tests that send sound through the host's older converter.
class SoundConversionTest : public HostTest {
 protected:
  using Bytes = std::vector<u8>;

  void TearDown() override {
    HostSoundConversionClose(converter);
    HostTest::TearDown();
  }

  void Open(const SoundBufferRecord& from, const SoundBufferRecord& to) {
    // The handle is overwritten by the next line, so a converter from an earlier Open has to be
    // closed before.
    HostSoundConversionClose(converter);
    ASSERT_EQ(HostSoundConversionOpen(&from, &to, &converter), kSuccess);
  }

  // Converts in steps of a budget, and finishes. The memory of a step ends with it.
  Bytes Convert(const Bytes& sound, u32 budget = 4096) {
    EXPECT_EQ(HostSoundConversionBegin(converter), kSuccess);
    u32 inputFrames, inputBytes, outputBytes, frames, bytes;
    HostSoundConversionBufferSizes(converter, budget, &inputFrames, &inputBytes, &outputBytes);
    // The converter counts its input in packets, not bytes. The budget must be large enough that
    // inputFrames is not 0.
    const u32 packetBytes = inputBytes / inputFrames;
    Bytes converted, room(outputBytes);
    for (std::size_t at = 0; at < sound.size(); at += inputBytes) {
      const u32 given = static_cast<u32>(std::min<std::size_t>(inputBytes, sound.size() - at));
      const Bytes step(&sound[at], &sound[at] + given);
      EXPECT_EQ(HostSoundConversionRun(converter, step.data(), given / packetBytes, room.data(),
                                       &frames, &bytes),
                kSuccess);
      EXPECT_LE(bytes, outputBytes);
      converted.insert(converted.end(), room.begin(), room.begin() + bytes);
    }
    EXPECT_EQ(HostSoundConversionFinish(converter, room.data(), &frames, &bytes), kSuccess);
    // Finishing may yield nothing, but then both counts have to be 0.
    EXPECT_EQ(bytes > 0, frames > 0);
    converted.insert(converted.end(), room.begin(), room.begin() + bytes);
    return converted;
  }

  SoundConverter converter = nullptr;
};
