/*
 * Checks the sound conversion calls, for the most part against exact output bytes. The tests open
 * a converter between two sound records, then send sound through it with Convert or pull it
 * themselves with a fill routine into a room of chosen size. Others cover settings, running time,
 * error codes and an encoder registered for the test, which keeps its state in statics and so
 * serves one conversion at a time.
 */
#include <ctime>

#include "codecs/audio/sounds_testing.h"
#include "codecs/audio/wave_chain.h"
#include "host/sound_component_calls.h"
#include "standin/sound/conversion_testing.h"

using audio::BytesOf, audio::LivelySound, audio::SamplesOf;

namespace {

using SoundConversion = SoundConversionTest;

// Gives its record once.
Bool8 FillOnce(SoundBufferRecord** record, void* refCon) {
  *record = std::exchange(*static_cast<SoundBufferRecord**>(refCon), nullptr);
  // The exchange leaves null behind, so a second call gives a null record and answers 0.
  return *record != nullptr;
}

TEST_F(SoundConversion, ConvertsSizesOrdersAndChannels) {
  // Raw 0x90 lies 0x10 above the middle 0x80, so it becomes 0x1000 in both channels. The 24-bit
  // samples 0x100000 and 0x200000 average 0x180000, whose top byte plus 0x80 is 0x98. The 'KOV3'
  // packet gives six stereo frames: bytes 1 and 2 serve the left channel for three frames each, 3
  // and 4 the right. An output rate of 0 leaves the sound as it is.
  const struct {
    SoundBufferRecord from, to;
    Bytes in, out;
  } cases[] = {
      {Sound('sowt', 1, 16), Sound('twos', 1, 16), {1, 2, 3, 4}, {2, 1, 4, 3}},
      {Sound('raw ', 1, 8), Sound('sowt', 2, 16), {0x90}, {0, 0x10, 0, 0x10}},
      {Sound('twos', 2, 24), Sound('raw ', 1, 8), {0x10, 0, 0, 0x20, 0, 0}, {0x98}},
      {Sound('KOV3', 2, 8),
       Sound('raw ', 2, 8),
       {1, 2, 3, 4},
       {1, 3, 1, 3, 1, 3, 2, 4, 2, 4, 2, 4}},
      {Sound('raw ', 1, 8), Sound('raw ', 1, 8, 0), {100, 110, 120}, {100, 110, 120}},
      {Sound('ulaw', 1, 16), Sound('sowt', 1, 16), {0xFF, 0x80}, {0, 0, 0x7C, 0x7D}},
      {Sound('alaw', 1, 16), Sound('sowt', 1, 16), {0xD5, 0x2A}, {8, 0, 0, 0x82}},
  };
  for (const auto& c : cases) {
    Open(c.from, c.to);
    EXPECT_EQ(Convert(c.in, 4096), c.out) << "case " << &c - cases;
  }
}

// Small output buffers get everything too, packet by packet; silence completes the last one.
TEST_F(SoundConversion, PullsWhatTheClientFillsIn) {
  struct Client {
    std::vector<i16> sound = LivelySound(1000, 1);
    SoundBufferRecord record = Sound('sowt', 1, 16);
    u32 given = 0;
  } client;
  const SoundSourceFillProc fill = [](SoundBufferRecord** record, void* refCon) -> Bool8 {
    auto& from = *static_cast<Client*>(refCon);
    from.record.buffer = reinterpret_cast<u8*>(&from.sound[from.given]);
    from.record.sampleCount = 100;
    *record = &from.record;
    // The last answer is 0 although the record is filled in. The total below counts 900 samples,
    // so sound that comes with a 0 is not taken.
    if (from.given == 1000 - 100) return 0;
    from.given += 100;
    return 1;
  };
  // A packet is 34 bytes, so these rooms hold one packet, two packets, and more than the whole
  // sound.
  for (const u32 size : {34u, 100u, 5000u}) {
    Open(Sound('sowt', 1, 16), Sound('ima4', 1, 16));
    client.given = 0;
    Bytes room(size);
    u32 bytes, frames, flags = kMoreSoundIsHeld, total = 0;
    for (; flags & kMoreSoundIsHeld; total += bytes) {
      ASSERT_EQ(HostSoundConversionPull(converter, fill, &client, room.data(), size, &bytes,
                                        &frames, &flags),
                kSuccess);
      EXPECT_EQ(bytes, frames * 34);
    }
    // Of 900 samples, 14 whole packets of 64 come out, 476 bytes. The 4 samples left over wait in
    // the converter for the finish call, which makes one more packet.
    EXPECT_EQ(total, 900u / 64 * 34);
    HostSoundConversionFinish(converter, room.data(), &frames, &bytes);
    EXPECT_EQ(frames, 1u);
  }
}

TEST_F(SoundConversion, ASecondStaysASecond) {
  for (const u32 rate : {8000, 44100, 64000}) {
    Open(Sound('sowt', 1, 16, 16000), Sound('sowt', 2, 16, rate));
    const std::vector<i16> sound = SamplesOf(Convert(BytesOf(std::vector<i16>(16000, 1000)), 100));
    ASSERT_EQ(sound.size(), 2 * rate);
    // With two channels this index is frame rate / 2, the middle of the sound, away from the ends
    // that resampling may blur.
    EXPECT_EQ(sound[rate], 1000);
  }
}

// Sends 2,000,000 bytes through a 40-byte room, given whole and then in pieces of 2000. Moving the
// unread rest at each of the 50,000 pulls would copy 1 MB on average, hence the 50 GB. The half
// second allows for a coarse clock.
TEST_F(SoundConversion, TakesNoLongerWhenItGetsAllAtOnce) {
  Bytes sound(2'000'000), room(40);
  const auto timeOf = [&](u32 piece) {
    Open(Sound('raw ', 1, 8), Sound('twos', 1, 8));
    const std::clock_t start = std::clock();
    for (u32 at = 0, bytes, frames, flags; at < sound.size(); at += piece) {
      SoundBufferRecord record{0, 'raw ', 1, 8, 0, piece, &sound[at], 0}, *next = &record;
      do
        HostSoundConversionPull(converter, FillOnce, &next, room.data(), 40, &bytes, &frames,
                                &flags);
      while (flags & kMoreSoundIsHeld);
    }
    return std::clock() - start;
  };
  EXPECT_LT(timeOf(2'000'000), 5 * timeOf(2000) + CLOCKS_PER_SEC / 2);  // else it is 50 GB to move
}

TEST_F(SoundConversion, SettingsChooseTheByteOrderOfWideSamples) {
  // 0x4000 in 16 bits is 0.5, as a float 0x3F000000. The 24-bit 0x400001 is 0.5 + 2^-23, as a
  // float 0x3F000002; 16 bits would drop its low byte and so the 2.
  const struct {
    SoundBufferRecord from;
    Bytes in, out;
  } cases[] = {
      {Sound('twos', 1, 16), {0x40, 0}, {0, 0, 0, 0x3F}},     // through the library's encoder
      {Sound('in24', 1, 24), {1, 0, 0x40}, {2, 0, 0, 0x3F}},  // not through 16 bits
  };
  for (const auto& c : cases) {
    Open(c.from, Sound('fl32', 1, 32));
    HostSoundConversionSetSetting(converter, 'wave',
                                  audio::PcmWaveChain('in24', std::endian::little).data());
    EXPECT_EQ(HostSoundConversionSetSetting(
                  converter, 'evaw', audio::PcmWaveChain('fl32', std::endian::little).data()),
              kSuccess);
    EXPECT_EQ(Convert(c.in), c.out);
  }
}

// An encoder that notes what it is told, and keeps its one packet until the sound has ended.
struct NotingEncoder {
  static ComponentResult Answer(ComponentParamBlock* block, void*) {
    const ParamSlot* const slots = block->params;
    switch (block->selector) {
      case 2:
        source = static_cast<Instance>(slots[1]);
        return 0;
      case -2:
        return HostComponentCloseInstance(std::exchange(source, 0));
      case 4:
        return Pull(reinterpret_cast<SoundBufferRecord**>(slots[0]));
      // 2 / channels is 2 for one channel and 1 for two, so times the channels it gives the 2
      // bytes of the packet in Pull.
      case 259:
        *reinterpret_cast<PacketFormatInfo*>(slots[2]) = {
            20, 'note', -1, 4, static_cast<u16>(2 / channels), 2, 2, 0};
        return 0;
      case 260:
        Note(static_cast<FourCC>(slots[1]), reinterpret_cast<u32*>(slots[2]));
        return 0;
      case 262:
      case 264:
        notes += block->selector == 264 ? "start " : "stop ";
        return 0;
      default:
        return 0;
    }
  }

  static void Note(FourCC type, const u32* value) {
    if (type == 'cpct') channels = *value;
    if (type == 'cprt') rate = *value;
    // Forgets the channels and the rate, so the test sees whether the converter tells them again
    // after the settings.
    if (type == 'evaw') channels = 2, rate = 0, notes += "evaw ";
  }

  static ComponentResult Pull(SoundBufferRecord** record) {
    SoundBufferRecord* sound = nullptr;
    CallSoundComponentGetSourceData(source, &sound);
    frames += std::exchange(sound->sampleCount, 0);
    // Static, since the caller reads the record and its bytes after the return.
    static u8 packet[2] = {7, 7};
    static SoundBufferRecord made;
    made = {0, 'note', 1, 16, 0, 0, packet, 0};
    // A record without a buffer ends the sound. Clearing frames lets the packet out once; further
    // pulls get a record with no samples.
    if (!sound->buffer && frames > 0) {
      notes += "end of " + std::to_string(std::exchange(frames, 0)) + " ";
      made.sampleCount = 4;
    }
    *record = &made;
    return 0;
  }

  static inline Instance source = 0;
  static inline u32 channels = 2, rate = 0, frames = 0;
  static inline std::string notes;
};

TEST_F(SoundConversion, TellsStartsEndsAndStopsAnEncoder) {
  const ComponentSpec spec{'scom', 'note', 'test', 0, 0};
  HostComponentRegister(&spec, NotingEncoder::Answer, 1, nullptr, nullptr, nullptr);
  PacketFormatInfo info{};
  EXPECT_EQ(HostSoundCompressionInfo(-1, 'note', 1, 16, &info), kSuccess);
  EXPECT_EQ(info.bytesPerFrame, 2);

  NotingEncoder::notes.clear();
  Open(Sound('sowt', 2, 16, 22050), Sound('note', 1, 16, 22050));
  HostSoundConversionSetSetting(converter, 'evaw', audio::PcmWaveChain('note', {}).data());
  EXPECT_EQ(NotingEncoder::channels, 1u);
  EXPECT_EQ(NotingEncoder::rate, 22050u << 16);
  // Three stereo frames go in, yet the encoder counts 4, the length of its packet: silence fills
  // it up.
  EXPECT_EQ(Convert(Bytes(3 * 4)), Bytes({7, 7}));
  EXPECT_EQ(NotingEncoder::notes, "evaw start end of 4 stop ");
}

TEST_F(SoundConversion, RefusesWhatHasNoChannels) {
  Open(Sound('sowt', 1, 16), Sound('sowt', 1, 16));
  u32 channels = 0;
  EXPECT_EQ(HostSoundConversionSetSetting(converter, 'cpct', &channels), kBadParameter);
  EXPECT_EQ(Convert({1, 2}), Bytes({1, 2}));
}

TEST_F(SoundConversion, WorksWhenItHasOpened) {
  const SoundBufferRecord from = Sound('fl32', 1, 32), to = Sound('ulaw', 1, 16);
  FailEachAllocation([&] {
    const Status status = HostSoundConversionOpen(&from, &to, &converter);
    StandInFailAllocation(-1);
    // Silence is 0xFF in mu-law. An open that fails must blame memory and nothing else.
    EXPECT_TRUE(status == kSuccess ? Convert(Bytes(4)) == Bytes{0xFF} : status == kOutOfMemory);
    HostSoundConversionClose(std::exchange(converter, nullptr));
    return status;
  });
}

TEST_F(SoundConversion, KnowsWhatNoComponentServes) {
  const SoundBufferRecord known = Sound('sowt', 1, 16), unknown = Sound('xxxx', 1, 16);
  EXPECT_EQ(HostSoundConversionOpen(&known, &unknown, &converter), -2004);
  EXPECT_EQ(HostSoundConversionOpen(&unknown, &known, &converter), -2004);
  for (const u16 sampleSize : {0, 64}) {
    const SoundBufferRecord impossible = Sound('twos', 1, sampleSize);
    EXPECT_EQ(HostSoundConversionOpen(&impossible, &known, &converter), kBadParameter);
  }
  PacketFormatInfo info{};
  // For an unknown format the info call has another error code than the open call.
  EXPECT_EQ(HostSoundCompressionInfo(-1, 'xxxx', 1, 16, &info), -223);
  EXPECT_EQ(HostSoundCompressionInfo(-1, 'ima4', 2, 16, &info), kSuccess);
  EXPECT_EQ(info.bytesPerFrame, 68);
  EXPECT_EQ(HostSoundCompressionInfo(3, 0, 2, 8, &info), kSuccess);
  EXPECT_EQ(info.format, 'KOV3');
}

}  // namespace
