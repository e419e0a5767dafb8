/*
 * Drives the QDM2 sound component through the host's component calls, with a scripted source
 * upstream of it. A test queues buffers with Feed, chooses the format with SetWave or Set, calls
 * Start and then pulls packets, which are compared with what Encode makes of the same sound. Pull
 * and Layout leave their status in the shared member result, so a check of it has to follow
 * directly on the call it is about. The last tests go through the host's sound converter instead.
 */
#include "codecs/audio/qdm2/encoding_testing.h"
#include "codecs/audio/sound_chain_testing.h"
#include "codecs/audio/sounds_testing.h"
#include "codecs/audio/wave_chain.h"
#include "host/handle_bytes.h"
#include "standin/sound/conversion_testing.h"

namespace audio::qdm2 {
namespace {

COMPONENT_CALL(-5, CallComponentRegister, ComponentResult(Instance callee));

constexpr Settings kSmall{1, 1, 8000, 8000};  // 1024 samples make 128 bytes
constexpr int kFrame = 1024;

class Qdm2Component : public SoundChainTest {
 protected:
  void SetUp() override {
    SoundChainTest::SetUp();
    OpenChain('scom', 'QDM2');
  }

  ComponentResult Set(FourCC type, u32 value) {
    return CallSoundComponentSetInfo(component, 0, type, &value);
  }
  ComponentResult SetWave(const std::vector<u8>& chain) {
    const OwnedHandle handle = NewHandle(chain);
    // The call below gets a plain pointer to the block, which is good only while the block cannot
    // move.
    HostHandleLock(handle.Get());
    return CallSoundComponentSetInfo(component, 0, 'wave', *handle.Get());
  }
  std::vector<u8> Wave() {
    OwnedHandle handle;
    EXPECT_EQ(CallSoundComponentGetInfo(component, 0, 'wave', handle.Out()), 0);
    const std::span<u8> bytes = HandleBytes(handle.Get());
    return {bytes.begin(), bytes.end()};
  }
  // Samples of a packet, its bytes for each channel and for all.
  std::array<int, 3> Layout() {
    PacketFormatInfo info{};
    info.recordSize = sizeof info;
    result = CallSoundComponentGetInfo(component, 0, 'cmfa', &info);
    return {info.samplesPerPacket, info.bytesPerPacket, info.bytesPerFrame};
  }

  ComponentResult Start() { return CallSoundComponentStartSource(component, 0, nullptr, 0); }
  // A failed ASSERT leaves only this helper, not the test that called it.
  void StartWith(const Settings& settings) {
    ASSERT_EQ(SetWave(WaveChain(settings)), 0);
    ASSERT_EQ(Start(), 0);
  }
  // Takes interleaved samples, but the record counts them for one channel: 2048 values in stereo
  // count as 1024.
  void Feed(const Sound& sound, u16 channels = 1, u32 flags = 0) {
    source.Add('sowt', channels, 16, static_cast<u32>(sound.size() / channels), BytesOf(sound),
               flags);
  }
  void FeedEnd() { source.Add('sowt', 1, 16, 0, {}); }  // its buffer is null
};

TEST_F(Qdm2Component, DescribesItsPacketsByRateAndChannels) {
  EXPECT_EQ(Wave(), FromHex("0000000c66726d6151444d32"
                            "0000002451444341"
                            "00000001000000020000ac4400005dc0000010000000010000000116"
                            "0000000800000000"));
  // 4096 samples at 44100 Hz and 24000 bits a second come to 278.6 bytes, cut to 278, or 139 for
  // each channel.
  EXPECT_EQ(Layout(), (std::array{4096, 139, 278}));
  // The rate is 16.16 fixed point; the half added here is dropped, and the settings say 22050.
  EXPECT_EQ(Set('cprt', 22050u << 16 | 0x8000), 0);
  EXPECT_EQ(Set('cpct', 1), 0);
  EXPECT_EQ(Layout(), (std::array{2048, 278, 278}));
  EXPECT_EQ(Wave(), WaveChain({1, 1, 22050, 24000}));
}

TEST_F(Qdm2Component, DerivesTheSizesThatSettingsOnlyClaim) {
  std::vector<u8> chain = WaveChain(kSmall);
  // Bytes 36 to 47 are the last three numbers of the settings, 0x1000, 0x100 and 0x116 in the test
  // above. Nonsense there is accepted, and computed values come back.
  std::fill_n(&chain[36], 12, 0x7F);
  EXPECT_EQ(SetWave(chain), 0);
  EXPECT_EQ(Wave(), WaveChain(kSmall));
}

TEST_F(Qdm2Component, DamagedSettingsChangeNothing) {
  const std::vector<u8> before = Wave(), sound = WaveChain(kSmall), fields(27);
  std::vector<u8> shortEnd = sound;
  // Byte 51 is the low byte of the closing atom's size, and 4 is less than an atom's own header of
  // 8.
  shortEnd[51] = 4;
  EXPECT_EQ(SetWave(shortEnd), kBadAtom);
  // The settings atom runs from byte 12 to byte 48, so 40 bytes cut it off.
  EXPECT_EQ(SetWave({sound.begin(), sound.begin() + 40}), kBadAtom);
  EXPECT_EQ(SetWave(WaveChainOf('QDM2', {'QDCA', fields})), kBadAtom);
  EXPECT_EQ(SetWave(FromHex("0000000a66726d6151440000000800000000")), kBadAtom);
  // These settings are a byte short as well, but the foreign format decides the answer.
  EXPECT_EQ(SetWave(WaveChainOf('ima4', {'QDCA', fields})), kBadSoundFormat);
  EXPECT_EQ(Wave(), before);
}

TEST_F(Qdm2Component, DoesNotRunWithSettingsThatCannotWork) {
  Feed(Sound(6 * kFrame));
  // Unlike a damaged chain, unusable settings are kept: the call that sets them names the reason,
  // and Start and Layout repeat it. Pull answers kBadParameter, as no run has begun.
  const auto expectRefusal = [&](ComponentResult answer, Status status) {
    EXPECT_EQ(answer, status);
    EXPECT_EQ(Start(), status);
    Layout();
    EXPECT_EQ(result, status);
    Pull();
    EXPECT_EQ(result, kBadParameter);
  };
  expectRefusal(SetWave(WaveChain({1, 1, 8000, 7999})), kBitRateTooLow);
  expectRefusal(SetWave(WaveChain({1, 1, 2000, 48000})), kBadParameter);
  expectRefusal(Set('cprt', 0), kBadParameter);
  EXPECT_EQ(Set('cprt', 8000u << 16), 0);
  expectRefusal(Set('cpct', 3), kBadParameter);
  EXPECT_TRUE(source.selectors.empty());

  EXPECT_EQ(Set('cpct', 1), 0);
  EXPECT_EQ(Start(), 0);
  EXPECT_EQ(Pull().sampleCount, u32{kFrame});
}

TEST_F(Qdm2Component, LooksAheadFourFramesAndSendsThemAtTheEnd) {
  StartWith(kSmall);
  // A packet needs its own frame and four more: 5119 samples give none, 5121 give one.
  Feed(Sound(5 * kFrame - 1));
  EXPECT_EQ(Pull().sampleCount, 0u);
  Feed(Sound(2), 1, SoundBufferRecord::kExtended | 2);
  const SoundBufferRecord first = Pull();
  EXPECT_EQ(std::tuple(first.flags, first.format, first.channels, first.sampleCount),
            std::tuple(2u, u32{'QDM2'}, u16{1}, u32{kFrame}));
  EXPECT_EQ(Pull().sampleCount, 0u);
  FeedEnd();
  // 5121 samples reach into a sixth frame; one packet is out already, so five remain.
  EXPECT_EQ(PullAll().size(), 5 * 128u);
}

TEST_F(Qdm2Component, AnyChunkingAndByteOrderGiveTheSamePackets) {
  const Settings settings{1, 2, 8000, 16000};
  const Sound sound = LivelySound(7 * kFrame + 100, 2);
  // The sound has 14536 values, so the chunks are one stereo sample, 499 of them, a whole frame,
  // and everything at once.
  for (const int chunk : {2, 998, 2 * kFrame, 20000}) {
    StartWith(settings);
    std::vector<u8> packets;
    for (int at = 0; at < std::ssize(sound); at += chunk) {
      Feed({sound.begin() + at, sound.begin() + std::min<int>(at + chunk, sound.size())}, 2);
      // One round feeds big-endian samples, by swapping the bytes of the buffer that Feed has just
      // queued.
      if (chunk == 998) {
        ScriptedSource::Buffer& fed = source.buffers.back();
        fed.record.base.format = 'twos';
        for (std::size_t i = 0; i < fed.bytes.size(); i += 2)
          std::swap(fed.bytes[i], fed.bytes[i + 1]);
      }
      std::ranges::copy(PullAll(), std::back_inserter(packets));
    }
    FeedEnd();
    std::ranges::copy(PullAll(), std::back_inserter(packets));
    EXPECT_EQ(packets, Encode(settings, sound)) << chunk;
    CallSoundComponentStopSource(component, 0, 0);
  }
}

TEST_F(Qdm2Component, ARunKeepsItsSettingsAndLeavesNothingToTheNext) {
  StartWith(kSmall);
  Feed(WhiteNoise(9000, 6 * kFrame + 9));
  StartWith({1, 1, 8000, 16000});
  // Six frames less four of look-ahead make two packets. They have 128 bytes and not the 256 of
  // the new settings, since a second Start does not restart a run.
  EXPECT_EQ(PullAll().size(), 2 * 128u);

  EXPECT_EQ(CallSoundComponentStopSource(component, 0, 0), 0);
  EXPECT_EQ(Start(), 0);
  EXPECT_EQ(source.selectors, (std::vector<i16>{264, 264, 262, 264}));
  Feed(Sound(kFrame));
  FeedEnd();
  // The noise still held back at the stop must not show in this silence.
  EXPECT_EQ(PullAll(), Encode({1, 1, 8000, 16000}, Sound(kFrame)));
}

TEST_F(Qdm2Component, ASourceWithoutARecordHasFailedOrEnded) {
  StartWith(kSmall);
  Feed(Sound(kFrame));
  // The error is reported, but the frame already taken in is kept: once the source ends without an
  // error, it comes out as 128 bytes.
  source.resultAtEnd = kWriteFailed;
  Pull();
  EXPECT_EQ(result, kWriteFailed);
  source.resultAtEnd = 0;
  source.hasNoRecord = true;
  EXPECT_EQ(PullAll().size(), 128u);
  EXPECT_EQ(result, 0);
}

TEST_F(Qdm2Component, RefusesSoundThatItWouldMisread) {
  StartWith({});
  Feed(Sound(100));
  source.Add('raw ', 2, 8, 100, std::vector<u8>(200));
  source.Add('ima4', 2, 16, 64, std::vector<u8>(68));
  while (!source.buffers.empty()) {
    Pull();
    EXPECT_EQ(result, kBadSoundFormat);
  }
  // The count would be enough for packets, but 40 bytes are only ten stereo samples.
  source.Add('sowt', 2, 16, 100000, std::vector<u8>(40), SoundBufferRecord::kExtended);
  EXPECT_EQ(Pull().sampleCount, 0u);  // its buffer holds far less than its count says
}

TEST_F(Qdm2Component, DeliversOnlyItsOwnFormatAndLeavesTheRestToItsSource) {
  SoundBufferRecord wanted{0, 'QDM2', 2, 16, 0, 0, nullptr, 0}, *actual = nullptr;
  EXPECT_EQ(CallSoundComponentSetOutput(component, &wanted, &actual), 0);
  EXPECT_EQ(CallSoundComponentSetOutput(component, nullptr, &actual), kBadParameter);
  wanted.sampleSize = 8;
  ASSERT_EQ(CallSoundComponentSetOutput(component, &wanted, &actual), kBadParameter);
  EXPECT_EQ(actual->sampleSize, 16);

  u32 value = 0;
  // The component answers 'optd' itself, so the list below lacks it; 'flap' means nothing to it
  // and passes through.
  EXPECT_EQ(CallSoundComponentGetInfo(component, 0, 'optd', &value), 0);
  EXPECT_EQ(value, 1u);
  CallSoundComponentGetInfo(component, 0, 'flap', &value);
  Set('flap', 0);
  CallSoundComponentAddSource(component, &value);
  EXPECT_EQ(source.selectors, (std::vector<i16>{259, 260, 257}));
}

TEST_F(Qdm2Component, IsRegisteredOnceAndOnlyWithAHostThatCan) {
  EXPECT_EQ(CallComponentRegister(component), 0);
  EXPECT_EQ(CallComponentRegister(component), 0);
  const ComponentSpec search{'scom', 'QDM2', 0, 0, 0};
  // The second search starts behind the first match, so 0 means that registering twice left no
  // second entry.
  EXPECT_EQ(HostComponentNextMatch(HostComponentNextMatch(0, &search), &search), 0u);
  StandInSetCapability('snd ', 4);
  EXPECT_EQ(CallComponentRegister(component), kHostTooOld);
  StandInSetCapability('snd ', 12);
}

TEST_F(Qdm2Component, TheHostsDecompressorKnowsThePacketsAndDecodesNothing) {
  HostComponentCloseInstance(component);
  OpenChain('sdec', 'QDM2');
  EXPECT_EQ(SetWave(WaveChain({1, 1, 22050, 20000})), 0);
  EXPECT_EQ(Layout(), (std::array{2048, 232, 232}));
  Pull();
  EXPECT_EQ(result, kBadSoundFormat);
}

using Qdm2Conversion = SoundConversionTest;

TEST_F(Qdm2Conversion, EncodesAllOfASoundAtItsRateAndTheChosenBitRate) {
  // One sample beyond seven frames of 2048 needs an eighth packet, which comes only if the
  // converter drains the encoder.
  const Sound sound = LivelySound(7 * 2048 + 1, 1);
  Open(::Sound('sowt', 1, 16, 22050), ::Sound('QDM2', 1, 16, 22050));
  EXPECT_EQ(Convert(BytesOf(sound)), Encode({1, 1, 22050, 24000}, sound));

  Open(::Sound('sowt', 1, 16, 22050), ::Sound('QDM2', 1, 16, 22050));
  // This chain sets only the bit rate; sample rate and channels still come from the formats of the
  // conversion.
  const OwnedHandle settings = NewHandle(WaveChain({.bitRate = 10000}));
  HostHandleLock(settings.Get());
  EXPECT_EQ(HostSoundConversionSetSetting(converter, 'evaw', *settings.Get()), kSuccess);
  EXPECT_EQ(Convert(BytesOf(sound)), Encode({1, 1, 22050, 10000}, sound));
}

TEST_F(Qdm2Conversion, APacketIsAsLongInMonoAsInStereo) {
  for (const i16 channels : {1, 2}) {
    PacketFormatInfo info{};
    EXPECT_EQ(HostSoundCompressionInfo(-1, 'QDM2', channels, 16, &info), kSuccess);
    // The bit rate is for all channels together, so a second channel shares the same bytes.
    EXPECT_EQ(info.bytesPerFrame, 278);
  }
}

TEST_F(Qdm2Conversion, DoesNotBeginWhatCannotBeEncoded) {
  Open(::Sound('sowt', 1, 16, 500), ::Sound('QDM2', 1, 16, 500));
  u32 frames, inputBytes, outputBytes;
  HostSoundConversionBufferSizes(converter, 4096, &frames, &inputBytes, &outputBytes);
  EXPECT_EQ(HostSoundConversionBegin(converter), kBadParameter);
}

}  // namespace
}  // namespace audio::qdm2
