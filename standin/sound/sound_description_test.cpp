/*
 * Tests sound descriptions through the host calls, with handles as a client would hold them.
 * Describe makes a description from a format, and Plain lays out a version 0 record by hand to see
 * what the reading side fills in. Get, BaseOf and ExtensionOf then look at properties, at the raw
 * record and at single extensions. The tests cover the choice of version, completion, byte order,
 * layouts and cookies, texts and cut-off handles.
 */
#include "codecs/audio/wave_chain.h"
#include "host/handle_bytes.h"
#include "host/owned_keelwork.h"
#include "standin/sound/audio_testing.h"

namespace {

using Bytes = std::vector<u8>;

class SoundDescriptions : public HostTest {
 protected:
  // 'mvlo' lets the format choose its lowest version. An empty cookie has size 0, so no settings
  // are stored.
  static OwnedHandle Describe(const StreamFormatRecord& format, const Bytes& cookie = {}) {
    OwnedHandle description;
    EXPECT_EQ(
        HostSoundDescriptionFromFormat(&format, nullptr, 0, cookie.data(),
                                       static_cast<u32>(cookie.size()), 'mvlo', description.Out()),
        kSuccess);
    return description;
  }
  // 36 is the size of the version 0 record. The version, the compression id and all else not given
  // here stay 0. 48000 << 16 still fits in 32 bits, but needs them unsigned.
  static OwnedHandle Plain(FourCC code, i16 channels, i16 sampleSize) {
    const SoundFormatDesc record{36, code,     0,          0, 0, 0,           0,
                                 0,  channels, sampleSize, 0, 0, 48000u << 16};
    return NewHandle({reinterpret_cast<const u8*>(&record), sizeof record});
  }
  static Status Convert(const OwnedHandle& description, FourCC kind, OwnedHandle& result) {
    const Handle source = description.Get();
    return HostSoundDescriptionConvert(&source, result.Out(), 'sdny', kind, sizeof source, nullptr);
  }
  template <class T>
  static T Get(const OwnedHandle& description, FourCC id, FourCC propertyClass = 'sdes') {
    T value{};
    EXPECT_EQ(HostSoundDescriptionGetProperty(description.Get(), propertyClass, id, sizeof value,
                                              &value, nullptr),
              0);
    return value;
  }
  // Reads the record where it lies in the handle and returns a copy, which stays good when the
  // handle moves.
  static SoundFormatDesc BaseOf(const OwnedHandle& description) {
    return *static_cast<const SoundFormatDesc*>(*description.Get());
  }
  // Empty bytes also stand for an extension that is not there.
  static Bytes ExtensionOf(const OwnedHandle& description, FourCC type) {
    OwnedHandle data;
    EXPECT_EQ(HostSoundDescriptionExtension(description.Get(), data.Out(), type), kSuccess);
    return {HandleBytes(data.Get()).begin(), HandleBytes(data.Get()).end()};
  }
};

TEST_F(SoundDescriptions, HoldEachFormatInTheLowestVersionAndInAllAboveIt) {
  // The first rate has a half, which 16.16 holds exactly. Signed single bytes are 'twos' whatever
  // their order. The last four need version 2: for unsigned 16-bit samples, three channels, a rate
  // above 65535 and the canonical form, none of which the older records can express.
  const struct {
    StreamFormatRecord format;
    FourCC code;
    i16 version;
  } cases[] = {
      {Pcm(8, kUnsignedSamples, 1, 22254.5), 'raw ', 0},
      {Pcm(8, kSignedLittle, 1), 'twos', 0},
      {Pcm(16, kSignedBig, 2), 'twos', 0},
      {Pcm(16, kSignedLittle, 2), 'sowt', 0},
      {Pcm(24, kSignedBig, 2), 'in24', 1},
      {Pcm(32, kSignedLittle, 2), 'in32', 1},
      {Pcm(64, kFloatLittle, 1), 'fl64', 1},
      {{48000, 'ima4', 0, 68, 64, 0, 2, 0, 0}, 'ima4', 1},
      {{48000, 'vdva', 0, 120000, 1602, 0, 2, 0, 0}, 'vdva', 1},
      {{44100, 'aac ', 0, 0, 1024, 0, 2, 0, 0}, 'mp4a', 1},
      {Pcm(16, kUnsignedSamples, 2), 'lpcm', 2},
      {Pcm(16, kSignedBig, 3), 'lpcm', 2},
      {Pcm(16, kSignedBig, 2, 96000), 'lpcm', 2},
      {Pcm(32, kCanonical, 2), 'lpcm', 2},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(&c - cases);
    const OwnedHandle lowest = Describe(c.format);
    EXPECT_EQ(BaseOf(lowest).format, c.code);
    EXPECT_EQ(BaseOf(lowest).version, c.version);
    EXPECT_EQ(BaseOf(lowest).size, HostHandleSize(lowest.Get()));
    EXPECT_EQ(Get<StreamFormatRecord>(lowest, 'asbd'), c.format);
    OwnedHandle two, one;
    ASSERT_EQ(Convert(lowest, 'sdv2', two), kSuccess);
    EXPECT_EQ(Get<StreamFormatRecord>(two, 'asbd'), c.format);
    // Going down to version 1 fails for formats that need version 2 and leaves the handle null,
    // which ends the round below.
    ASSERT_EQ(Convert(two, 'sdv1', one), c.version == 2 ? kBadParameter : kSuccess);
    if (!one) continue;
    EXPECT_EQ(BaseOf(one).version, 1);
    EXPECT_EQ(Get<StreamFormatRecord>(one, 'asbd'), c.format);
  }
}

TEST_F(SoundDescriptions, CompleteWhatClientsLeaveOut) {
  EXPECT_EQ(Get<StreamFormatRecord>(Plain('raw ', 2, 16), 'asbd'), Pcm(16, kSignedBig, 2));
  EXPECT_EQ(Get<StreamFormatRecord>(Plain('NONE', 1, 8), 'asbd'), Pcm(8, kUnsignedSamples, 1));
  // Version 0 has no packet fields, so this size and the 500 frames below are filled in while
  // reading.
  EXPECT_EQ(Get<StreamFormatRecord>(Plain('KOV3', 2, 8), 'asbd').bytesPerPacket, 4u);
  EXPECT_EQ(Get<StreamFormatRecord>(Plain(0x6D730002, 1, 4), 'asbd').framesPerPacket, 500u);
  EXPECT_EQ(Get<StreamFormatRecord>(Plain('xxxx', 1, 16), 'asbd'), Coded('xxxx', 1));
}

// A client that finds a cookie gives it to its converter, and one for linear PCM would refuse it.
TEST_F(SoundDescriptions, TakeTheByteOrderFromSettingsThatAreNoCookie) {
  // The sample size of 16 contradicts the code; the format read below has 32 bits, so the code
  // wins.
  const OwnedHandle description = Plain('fl32', 1, 16);
  const Bytes little = audio::PcmWaveChain('fl32', std::endian::little);
  ASSERT_EQ(HostSoundDescriptionAddExtension(description.Get(), NewHandle(little).Get(), 'wave'),
            0);
  EXPECT_EQ(BaseOf(description).version, 1);
  // 52 bytes of version 1 record, since adding an extension raised the version, and an 8-byte
  // header before the data.
  EXPECT_EQ(BaseOf(description).size, 52 + 8 + little.size());
  EXPECT_EQ(Get<StreamFormatRecord>(description, 'asbd'), Pcm(32, kFloatLittle, 1));
  // Both start at 1, so that a sum of 0 proves they were written.
  u32 size = 1, flags = 1;
  EXPECT_EQ(
      HostSoundDescriptionPropertyInfo(description.Get(), 'sdes', 'kuki', nullptr, &size, &flags),
      0);
  EXPECT_EQ(size + flags, 0u);

  // The code 'fl32' cannot show little endian, so SetFormat has added settings, the same as the
  // library's own.
  EXPECT_EQ(ExtensionOf(Describe(Pcm(32, kFloatLittle, 1)), 'wave'), little);
  // Here the given settings contradict the format, and the format wins.
  EXPECT_EQ(Get<StreamFormatRecord>(Describe(Pcm(32, kFloatBig, 1), little), 'asbd'),
            Pcm(32, kFloatBig, 1));
}

TEST_F(SoundDescriptions, KeepLayoutAndCookie) {
  const OwnedHandle description = Describe(Coded('ima4', 2), {1, 2, 3});
  // The second layout must replace the first, not join it.
  for (const u32 tag : {ChannelLayoutRecord::kDiscrete | 2, +ChannelLayoutRecord::kStereo}) {
    const ChannelLayoutRecord layout{tag, 0, 0, {}};
    EXPECT_EQ(HostSoundDescriptionSetProperty(description.Get(), 'sdes', 'clay', 32, &layout), 0);
  }
  OwnedHandle converted, cookie;
  ASSERT_EQ(Convert(description, 'sdv2', converted), kSuccess);
  EXPECT_EQ(Get<ChannelLayoutRecord>(converted, 'clay').tag, ChannelLayoutRecord::kStereo);
  // Four zero bytes, then the layout in big endian, starting with the stereo tag 0x00650002. With
  // the layout's 32 bytes this makes 36.
  Bytes stored{0, 0, 0, 0, 0, 0x65, 0, 2};
  stored.resize(36);
  EXPECT_EQ(ExtensionOf(converted, 'chan'), stored);
  ASSERT_EQ(Convert(converted, 'mgck', cookie), kSuccess);
  EXPECT_TRUE(std::ranges::equal(HandleBytes(cookie.Get()), Bytes{1, 2, 3}));

  u8 two[2];
  // The cookie has three bytes, so room for two is refused rather than filled in part.
  EXPECT_EQ(HostSoundDescriptionGetProperty(converted.Get(), 'sdes', 'kuki', 2, two, nullptr),
            kPropertySizeWrong);
  EXPECT_EQ(HostSoundDescriptionRemoveExtension(converted.Get(), 'wave'), kSuccess);
  EXPECT_EQ(HostSoundDescriptionGetProperty(converted.Get(), 'sdes', 'kuki', 2, two, nullptr),
            kPropertyUnknown);
  // What remains is the 64-byte version 2 record and the layout with its 8-byte header, 108 bytes.
  EXPECT_EQ(HostHandleSize(converted.Get()), 64 + 8 + stored.size());
}

TEST_F(SoundDescriptions, SayThemselvesInWords) {
  const auto says = [](const OwnedHandle& description, FourCC propertyClass, FourCC id,
                       CString text) {
    // The string from Get belongs to the caller, so OwnedKW releases it after the comparison.
    return KWObjectsEqual(OwnedKW<KWString>(Get<KWString>(description, id, propertyClass)).get(),
                          KWStringFromLiteral(text));
  };
  EXPECT_TRUE(says(Plain('sowt', 2, 16), 'audi', 'asum',
                   "Linear PCM, Stereo (L R), 48.000 kHz, 16-bit Integer (Little Endian)"));
  const OwnedHandle ima = Plain('ima4', 1, 16);
  // 48000 / 64 is 750 packets a second, of 34 bytes or 272 bits each.
  EXPECT_EQ(Get<u32>(ima, 'brat'), 204000u);
  // With this extension the text says "Recommended" instead of the rate. The record is now version
  // 1 with packet fields of 0, yet the bit rate stays the same.
  HostSoundDescriptionAddExtension(ima.Get(), NewHandle(Bytes{1}).Get(), 'reco');
  EXPECT_TRUE(
      says(ima, 'sdes', 'smtx',
           "Format: IMA 4:1\rChannels: Mono\rSample rate: Recommended\rBit rate: 204 kbit/s\r"));
}

TEST_F(SoundDescriptions, AreNotReadBeyondTheirHandle) {
  const OwnedHandle description = Describe(Coded('ima4', 2), Bytes(20));
  // The whole is 52 + 8 + 20 = 80 bytes. Cut to 70, the record is intact but the extension claims
  // more than is left, so it is dropped.
  HostHandleResize(description.Get(), 70);
  EXPECT_TRUE(ExtensionOf(description, 'wave').empty());
  // One byte short of the version 1 record, so nothing can be read at all.
  HostHandleResize(description.Get(), 51);
  OwnedHandle converted;
  EXPECT_EQ(Convert(description, 'sdv2', converted), kBadParameter);
}

}  // namespace
