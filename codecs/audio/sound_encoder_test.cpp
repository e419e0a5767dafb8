/*
 * Feeds the encoders PCM in buffers of chosen sizes and forms and compares the packets that Pull
 * and PullAll bring with bytes written out by hand or made by coding the sound in one go. Much of
 * it is about what an encoder keeps between calls: frames short of a packet, a partly used record
 * and an error put off. The tests show which calls and changes of sound clear these. Several
 * therefore go on with the same component, while others open a new chain to be rid of them.
 */
#include "codecs/audio/g711.h"
#include "codecs/audio/ima_adpcm.h"
#include "codecs/audio/sound_chain_testing.h"
#include "codecs/audio/sounds_testing.h"
#include "codecs/audio/wave_chain.h"
#include "host/handle_bytes.h"

namespace audio {
namespace {

using Bytes = std::vector<u8>;

class SoundEncoder : public SoundChainTest {
 protected:
  // The sound in buffers of the given sizes in frames, over and over.
  void AddInPieces(const Bytes& sound, u16 channels, u16 sampleSize, std::vector<u32> sizes) {
    const u32 frameBytes = channels * sampleSize / 8;
    const FourCC format = sampleSize == 8 ? 'raw ' : 'sowt';
    for (std::size_t at = 0, i = 0; at < sound.size(); ++i) {
      // The sizes are taken in turn, and the last buffer is cut to what is left of the sound.
      const std::size_t bytes =
          std::min<std::size_t>(sizes[i % sizes.size()] * frameBytes, sound.size() - at);
      const auto from = sound.begin() + static_cast<std::ptrdiff_t>(at);
      source.Add(format, channels, sampleSize, static_cast<u32>(bytes / frameBytes),
                 {from, from + static_cast<std::ptrdiff_t>(bytes)});
      at += bytes;
    }
  }
};

TEST_F(SoundEncoder, TheSizesOfTheSourcesBuffersDoNotMatter) {
  const struct {
    FourCC format;
    u16 sampleSize;
  } cases[] = {{'fl32', 16}, {'fl64', 8}, {'in24', 16}, {'in32', 8}, {'ima4', 16},
               {'KOV3', 8},  {'KOV6', 8}, {'alaw', 16}, {'ulaw', 16}};
  for (const auto& c : cases)
    for (const u16 channels : {1, 2}) {
      SCOPED_TRACE(testing::Message() << std::hex << c.format << ", " << channels);
      // 3072 frames are whole packets of 64 as well as of 6, so nothing stays waiting at the end
      // and the outputs can be compared in full.
      Bytes sound = BytesOf(LivelySound(64 * 48, channels));
      // Half the bytes make the same number of frames at 8 bits.
      if (c.sampleSize == 8) sound.resize(sound.size() / 2);
      Bytes expected;
      // The first size puts the sound in a single buffer; the packets from it are the measure for
      // the other splits.
      for (const auto& sizes : {std::vector<u32>{100000}, {1}, {70, 100, 3, 1}, {1024}, {64}}) {
        HostComponentCloseInstance(component);
        OpenChain('scom', c.format);
        AddInPieces(sound, channels, c.sampleSize, sizes);
        const Bytes made = PullAll();
        ASSERT_FALSE(made.empty());
        if (expected.empty()) expected = made;
        ASSERT_EQ(made, expected) << "buffers of " << sizes[0];
      }
    }
}

TEST_F(SoundEncoder, CollectsWholePackets) {
  OpenChain('scom', 'ima4');
  const std::vector<i16> sound = LivelySound(70 + 100, 1);
  AddInPieces(BytesOf(sound), 1, 16, {70, 100});
  EXPECT_EQ(Pull().sampleCount, 64u);
  EXPECT_EQ(Pull().sampleCount, 64u) << "6 frames of the first buffer, 58 of the second";
  EXPECT_EQ(Pull().sampleCount, 0u) << "42 frames wait";
  // Completes the packet: 42 + 22 = 64.
  source.Add('sowt', 1, 16, 22, Bytes(44));
  EXPECT_EQ(Pull().sampleCount, 64u);
}

TEST_F(SoundEncoder, KovaChannelsTakeTurnsByPacket) {
  Bytes sound;
  // Two packets of 6 frames for each channel, with one value throughout a packet, so that the
  // output bytes show which channel and which half they come from.
  for (u8 frame = 0; frame < 12; ++frame) {
    sound.push_back(frame < 6 ? 10 : 11);
    sound.push_back(frame < 6 ? 20 : 21);
  }
  for (const auto& [format, packets] :
       {std::pair{'KOV3', "0a0a14140b0b1515"}, {'KOV6', "0a140b15"}}) {
    HostComponentCloseInstance(component);
    OpenChain('scom', format);
    source.Add('raw ', 2, 8, 12, sound);
    EXPECT_EQ(PullAll(), FromHex(packets));
  }
}

TEST_F(SoundEncoder, NoCallMakesMoreThanItsBufferHolds) {
  OpenChain('scom', 'KOV3');
  source.Add('raw ', 2, 8, 1024, Bytes(2048, 9));
  SoundBufferRecord requested{0, 'KOV3', 2, 8, 0, 2000, nullptr, 0};
  SoundBufferRecord* actual = nullptr;
  EXPECT_EQ(CallSoundComponentSetOutput(component, &requested, &actual), 0);
  // 1024 frames hold 170 whole packets of 6, which is 1020; the request for 2000 raises nothing.
  // The 4 frames left over wait for the 2 that follow.
  EXPECT_EQ(Pull().sampleCount, 1020u);
  source.Add('raw ', 2, 8, 2, Bytes(4, 9));
  EXPECT_EQ(Pull().sampleCount, 6u);
}

TEST_F(SoundEncoder, StopForgetsWhatStartKeeps) {
  const Bytes sound = BytesOf(LivelySound(128, 1));
  // 30 frames and 98, together two packets of 64. Without the first 30, the 98 fill one packet and
  // 34 frames stay behind.
  const Bytes first(sound.begin(), sound.begin() + 60), rest(sound.begin() + 60, sound.end());
  for (const bool stops : {false, true}) {
    HostComponentCloseInstance(component);
    OpenChain('scom', 'ima4');
    source.Add('sowt', 1, 16, 30, first);
    EXPECT_EQ(Pull().sampleCount, 0u);
    if (stops)
      CallSoundComponentStopSource(component, 0, 0);
    else
      CallSoundComponentStartSource(component, 0, nullptr, 0);
    source.Add('sowt', 1, 16, 98, rest);
    const Bytes& heard = stops ? rest : sound;
    ImaChannel channel;
    // 128 bytes are a packet's 64 frames of 16 bits, and the division drops the rest: 196 / 128 =
    // 1.
    Bytes expected(heard.size() / 128 * kIma4Bytes);
    EncodeIma4(heard, {&channel, 1}, expected);
    EXPECT_EQ(PullAll(), expected);
  }
}

TEST_F(SoundEncoder, PassesOnWhatNeedsNoCoding) {
  OpenChain('scom', 'fl32');
  source.Add('fl32', 1, 16, 2, Bytes(8, 5));
  const SoundBufferRecord passed = Pull();
  // The same address: the frames are neither copied nor coded.
  EXPECT_EQ(passed.buffer, source.Given().buffer);
  EXPECT_EQ(passed.sampleCount, 2u);
  source.Add('sowt', 1, 16, 1, {0, 0});
  EXPECT_EQ(Pull().format, 'fl32') << "and codes again what does";
}

// What a client asks for does not change what the source delivers.
TEST_F(SoundEncoder, ReadsSamplesOfTheSourcesSize) {
  OpenChain('scom', 'in24');
  for (const u16 requestedSize : {16, 8, 24}) {
    const SoundBufferRecord requested{0, 'in24', 2, requestedSize, 0, 0, nullptr, 0};
    SoundBufferRecord* actual = nullptr;
    EXPECT_EQ(CallSoundComponentSetOutput(component, &requested, &actual), 0);
    source.Add('raw ', 1, 8, 2, {0x81, 0x82});
    // GetSourceData takes output.sampleSize from the held record, so the size asked for has no
    // say. 0x81 is 1 above silence, and the byte is repeated to fill 24 bits.
    EXPECT_EQ(PullAll(), FromHex("010101020202"));
  }
}

TEST_F(SoundEncoder, ReadsSamplesAsTheirFormatSays) {
  // The cases spell the same two samples as far as their size allows: 'raw ' 0x92 is 0x12 with the
  // top bit turned. At 16 bits 0x8180 gives 81 80 81, the high byte serving again as the lowest.
  const struct {
    FourCC format;
    u16 sampleSize;
    Bytes samples;
  } cases[] = {{'raw ', 8, {0x92, 0x01}},
               {'twos', 8, {0x12, 0x81}},
               {'sowt', 8, {0x12, 0x81}},
               {'sowt', 16, {0x12, 0x12, 0x80, 0x81}},
               {'twos', 16, {0x12, 0x12, 0x81, 0x80}}};
  OpenChain('scom', 'in24');
  for (const auto& c : cases) {
    source.Add(c.format, 1, c.sampleSize, 2, c.samples);
    EXPECT_EQ(PullAll(), FromHex(c.sampleSize == 8 ? "121212818181" : "121212818081"))
        << "case " << &c - cases;
  }
}

TEST_F(SoundEncoder, ReadsBigEndianFramesThatWaitForTheirPacket) {
  const std::vector<i16> sound = LivelySound(64, 2);
  Bytes big = BytesOf(sound);
  for (std::size_t i = 0; i < big.size(); i += 2) std::swap(big[i], big[i + 1]);
  OpenChain('scom', 'ima4');
  // Two halves of one packet, so both wait in partialPacket_ and must have their bytes swapped
  // before they get there.
  for (const std::size_t at : {0, 128}) source.Add('twos', 2, 16, 32, {&big[at], &big[at] + 128});
  ImaChannel channels[2];
  Bytes expected(2 * kIma4Bytes);
  EncodeIma4(BytesOf(sound), channels, expected);
  EXPECT_EQ(PullAll(), expected);
}

TEST_F(SoundEncoder, DescribesItsOutputByTheSource) {
  OpenChain('scom', 'fl32');
  source.Add('raw ', 2, 8, 1, {0, 128}, 0x4000 | 0x20);
  const SoundBufferRecord made = Pull();
  EXPECT_EQ(made.flags, 0x20u) << "the record is a plain one, whatever the source's is";
  EXPECT_EQ(made.format, 'fl32');
  EXPECT_EQ(made.channels, 2);
  EXPECT_EQ(made.sampleSize, 8);
  EXPECT_EQ(made.sampleRate, 48000u << 16);
  // The lowest 8-bit sample, 0, becomes -1.0 and the silence, 128, becomes 0.0, as big-endian
  // floats.
  EXPECT_EQ(Bytes(made.buffer, made.buffer + 8), FromHex("bf80000000000000"));
}

// A sound that changes from buffer to buffer: each part goes out under its own description.
TEST_F(SoundEncoder, FollowsASoundThatChanges) {
  OpenChain('scom', 'in24');
  source.Add('raw ', 1, 8, 2, {0x81, 0x82});
  source.Add('sowt', 2, 16, 1, {0x34, 0x12, 0x78, 0x56});
  EXPECT_EQ(PullAll(), FromHex("010101020202"
                               "123412567856"));

  HostComponentCloseInstance(component);
  OpenChain('scom', 'ima4');
  // These 10 frames still wait for a packet when the stereo sound comes, and SetUp gives them up;
  // the packet that goes out is all stereo.
  source.Add('sowt', 1, 16, 10, Bytes(20, 1));
  source.Add('sowt', 2, 16, 64, Bytes(256));
  EXPECT_EQ(Pull().channels, 2);
  EXPECT_EQ(Pull().sampleCount, 0u) << "nothing is left of the mono buffer";
}

// Clients choose a sound for an encoder by its component flags.
TEST_F(SoundEncoder, TakesTheSoundThatItsFlagsTell) {
  for (const FourCC format :
       {'fl32', 'fl64', 'in24', 'in32', 'ima4', 'KOV3', 'KOV6', 'alaw', 'ulaw'}) {
    HostComponentCloseInstance(component);
    OpenChain('scom', format);
    ComponentSpec spec{};
    HostComponentGetDescription(component, &spec);
    for (const u16 sampleSize : {8, 16}) {
      source.Add(sampleSize == 8 ? 'raw ' : 'sowt', 2, sampleSize, 64, Bytes(256));
      Pull();
      // 0x800 goes with two channels, 1 with 8 bits and 4 with 16; an encoder must take the sound
      // exactly when its flags have both bits.
      const u32 needed = 0x800 | (sampleSize == 8 ? 1 : 4);
      EXPECT_EQ(result == 0, (spec.flags & needed) == needed) << std::hex << format;
    }
  }
}

TEST_F(SoundEncoder, RefusesSoundThatItWouldMisread) {
  // The first three have a sample size that the encoder does not convert, and 24 bits would pass a
  // plain mask test against 8 | 16. 'ima4' has 64 samples in a packet where PCM has one, and
  // 'in24' has 3 bytes where 16 bits make 2.
  const struct {
    FourCC encoder, format;
    u16 channels, sampleSize;
  } cases[] = {{'ima4', 'raw ', 1, 8},  {'alaw', 'raw ', 1, 8},  {'KOV6', 'sowt', 1, 16},
               {'fl32', 'sowt', 1, 24}, {'fl32', 'sowt', 0, 16}, {'fl32', 'sowt', 3, 16},
               {'fl32', 'ima4', 1, 16}, {'fl32', 'xxxx', 1, 16}, {'fl32', 'in24', 1, 16}};
  for (const auto& c : cases) {
    HostComponentCloseInstance(component);
    OpenChain('scom', c.encoder);
    source.Add(c.format, c.channels, c.sampleSize, 64, Bytes(64));
    Pull();
    EXPECT_LT(result, 0) << "case " << &c - cases;
    const u16 fitting = c.encoder == 'KOV6' ? 8 : 16;
    source.Add(fitting == 8 ? 'raw ' : 'sowt', 1, fitting, 64, Bytes(128));
    EXPECT_GT(Pull().sampleCount, 0u) << "the next buffer is good";
  }
}

TEST_F(SoundEncoder, TakesNoMoreThanTheSourcesBufferHolds) {
  OpenChain('scom', 'ulaw');
  // 31 bytes are 7 whole frames of 4; the 3 bytes left over and the other frames counted are
  // dropped. The output has one byte a sample.
  source.Add('sowt', 2, 16, 1000, Bytes(4 * 7 + 3), 0x4000);
  source.Add('sowt', 2, 16, 5, Bytes(4 * 5), 0x4000);
  EXPECT_EQ(PullAll().size(), 2 * (7u + 5u));
}

TEST_F(SoundEncoder, AnswersTheSourcesErrorAndEnd) {
  OpenChain('scom', 'ulaw');
  source.resultAtEnd = -39;
  Pull();
  EXPECT_EQ(result, -39);
  source.resultAtEnd = 0;
  // With neither a record nor an error from the source, the encoder answers kBadParameter of its
  // own.
  source.hasNoRecord = true;
  Pull();
  EXPECT_EQ(result, kBadParameter);

  // Frames made before the end are not lost to it.
  HostComponentCloseInstance(component);
  OpenChain('scom', 'ima4');
  // 64 frames in buffers of 10. With the packet made, the encoder pulls again for more and only
  // then meets the end.
  AddInPieces(Bytes(128), 1, 16, {10});
  EXPECT_EQ(Pull().sampleCount, 64u);
  Pull();
  EXPECT_EQ(result, kBadParameter);
}

TEST_F(SoundEncoder, HandsOutWhatItMadeBeforeTheSourcesError) {
  OpenChain('scom', 'ima4');
  AddInPieces(Bytes(128), 1, 16, {10});
  source.resultAtEnd = kWriteFailed;
  EXPECT_EQ(Pull().sampleCount, 64u);
  EXPECT_EQ(result, kSuccess);
  // The source has no error any more, so the kWriteFailed of the next call can only be the one
  // kept in sourceError_.
  source.resultAtEnd = 0;  // it is told only once
  Pull();
  EXPECT_EQ(result, kWriteFailed);
  Pull();
  EXPECT_EQ(result, kSuccess);
}

TEST_F(SoundEncoder, ForgetsTheErrorOfSoundThatItLeaves) {
  for (const bool takesNewSource : {false, true}) {
    HostComponentCloseInstance(component);
    OpenChain('scom', 'ima4');
    AddInPieces(Bytes(128), 1, 16, {10});
    source.resultAtEnd = kReadFailed;
    EXPECT_EQ(Pull().sampleCount, 64u);
    source.resultAtEnd = 0;
    // Either way sourceError_ has to be cleared, as DropHeld does, or the new sound would begin
    // with the old one's error.
    if (takesNewSource)
      CallSoundComponentSetSource(component, 0, source.Open());
    else
      CallSoundComponentStartSource(component, 0, nullptr, 0);
    Pull();
    EXPECT_EQ(result, kSuccess);
  }
}

TEST_F(SoundEncoder, KnowsItsSettingsByBothNames) {
  OpenChain('scom', 'in24');
  const Bytes little = audio::PcmWaveChain('in24', std::endian::little);
  // An encoder keeps these settings itself, under either name, and its source hears nothing of
  // them.
  EXPECT_EQ(CallSoundComponentSetInfo(component, 0, 'evaw', little.data()), kSuccess);
  for (const FourCC name : {'evaw', 'wave'}) {
    OwnedHandle settings;
    ASSERT_EQ(CallSoundComponentGetInfo(component, 0, name, settings.Out()), kSuccess);
    EXPECT_TRUE(std::ranges::equal(HandleBytes(settings.Get()), little));
  }
  EXPECT_TRUE(source.selectors.empty());

  // To a decoder they are those of an encoder further on.
  HostComponentCloseInstance(component);
  OpenChain('sdec', 'in24');
  CallSoundComponentSetInfo(component, 0, 'evaw', little.data());
  EXPECT_EQ(source.selectors, std::vector<i16>{260});
}

TEST_F(SoundEncoder, AcceptsOnlyItsOwnFormat) {
  OpenChain('scom', 'alaw');
  SoundBufferRecord requested{0, 'sowt', 1, 16, 0, 0, nullptr, 0};
  SoundBufferRecord* actual = nullptr;
  EXPECT_EQ(CallSoundComponentSetOutput(component, &requested, &actual), kBadParameter);
  // A refusal points the caller to a record of what can be made instead.
  ASSERT_TRUE(actual);
  EXPECT_EQ(actual->format, 'alaw');
}

}  // namespace
}  // namespace audio
