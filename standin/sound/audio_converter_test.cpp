/*
 * Drives audio converters through the host functions that clients call, and checks the samples,
 * formats and statuses that come back. The fixture owns one converter, which Open replaces and
 * TearDown closes, so a test can open several in turn. Expected sound comes from the sox program,
 * from a sound file's own reader, from computed tones or from small sums written out in the cases.
 * Other tests cover properties, refusals, failing callbacks and lack of memory.
 */
#include <fstream>

#include "codecs/audio/sound_file_testing.h"
#include "codecs/audio/sounds_testing.h"
#include "codecs/dv/libdv_testing.h"
#include "host/owned_keelwork.h"
#include "standin/sound/audio_testing.h"
#include "standin/sound/tones_testing.h"
#include "support/atoms.h"
#include "support/program_testing.h"
#include "support/same_bytes_testing.h"
#include "support/temporary_folder.h"

using audio::BytesOf, audio::LivelySound, audio::SamplesOf;

namespace {

using Bytes = std::vector<u8>;
using Samples = std::vector<i16>;

// Close is called on the null pointer before the first open, so it has to accept null.
class AudioConverters : public HostTest {
 protected:
  void TearDown() override {
    HostAudioConverterClose(converter);
    HostTest::TearDown();
  }

  AudioStatus Open(const StreamFormatRecord& from, const StreamFormatRecord& to) {
    HostAudioConverterClose(converter);
    return HostAudioConverterOpen(&from, &to, &converter);
  }
  template <class T>
  AudioStatus Set(FourCC id, const T& value) {
    // The size passed on is that of T, so the caller's type matters: 24000.0 sends the eight bytes
    // of an f64, while 24000 would send four.
    return HostAudioConverterWriteProperty(converter, id, sizeof value, &value);
  }
  // Without this overload the template would send the vector object itself instead of its
  // contents.
  AudioStatus Set(FourCC id, const Bytes& value) {
    return HostAudioConverterWriteProperty(converter, id, static_cast<u32>(value.size()),
                                           value.data());
  }
  template <class T>
  T Get(FourCC id) {
    T value{};
    u32 size = sizeof value;
    EXPECT_EQ(HostAudioConverterReadProperty(converter, id, &size, &value), kSuccess);
    return value;
  }
  // Asks for the size first; if the property has none, the size stays 0 and the result is empty.
  Bytes GetBytes(FourCC id) {
    u32 size = 0;
    HostAudioConverterDescribeProperty(converter, id, &size, nullptr);
    Bytes bytes(size);
    HostAudioConverterReadProperty(converter, id, &size, bytes.data());
    return bytes;
  }

  AudioConverter converter = nullptr;
};

TEST_F(AudioConverters, MakeTheBytesThatSoxMakes) {
  struct Form {
    u32 bits, flags;
    std::string options;
  };
  const Form integers[] = {{8, kUnsignedSamples, "-e unsigned -b 8"},
                           {16, kSignedBig, "-e signed -b 16 -B"},
                           {24, kSignedLittle, "-e signed -b 24 -L"},
                           {32, kSignedBig, "-e signed -b 32 -B"}};
  const Form f32s{32, kFloatLittle, "-e float -b 32 -L"}, f64s{64, kFloatBig, "-e float -b 64 -B"};
  const TemporaryFolder folder;
  // Returns the converted bytes, so that one conversion can supply the input of the next.
  const auto expectSame = [&](const Form& from, const Form& to, const Bytes& sound) {
    std::ofstream(folder / "in.raw", std::ios::binary)
        .write(reinterpret_cast<const char*>(sound.data()), sound.size());
    // The option -D turns off dither, whose random noise would otherwise change the bytes when
    // bits are lost.
    const std::string made = RunCommand("sox -V0 -D -r 48000 -c 2 " + from.options + " " +
                                        Quote(folder / "in.raw") + " -t raw " + to.options + " -")
                                 .output;
    const Bytes converted =
        Converted(Pcm(from.bits, from.flags, 2), Pcm(to.bits, to.flags, 2), sound);
    EXPECT_EQ(converted, Bytes(made.begin(), made.end())) << from.options << " to " << to.options;
    return converted;
  };

  // The fixed seed gives the same noise in each run.
  std::mt19937 random(1);
  // 24 is a multiple of the stereo frame sizes 2, 4, 6 and 8, so the 4800 bytes are whole frames
  // in each integer form.
  Bytes noise(24 * 200);
  for (u8& byte : noise) byte = static_cast<u8>(random());
  for (const Form& from : integers)
    for (const Form& to : integers) expectSame(from, to, noise);
  // The float input is made from integers, because random bits would also give NaN and numbers far
  // out of range.
  expectSame(f32s, integers[1], expectSame(integers[2], f32s, noise));
  // An f64 holds a 32-bit integer exactly, so the way there and back must return the noise
  // unchanged.
  EXPECT_EQ(expectSame(f64s, integers[3], expectSame(integers[3], f64s, noise)), noise);
}

// The tones last 4800 frames at 48000 Hz, a tenth of a second, which makes 4410 samples at 44100
// Hz and 2205 at 22050 Hz.
TEST_F(AudioConverters, KeepAToneAndRemoveOneThatTheRateCannotHold) {
  const auto changed = [](f64 hertz, f64 rate) {
    const std::vector<f64> tone = Tone(hertz, 48000, 4800);
    const auto* const bytes = reinterpret_cast<const u8*>(tone.data());
    const Samples samples =
        SamplesOf(Converted(Pcm(64, kFloatLittle, 1), Pcm(16, kSignedLittle, 1, rate),
                            Bytes(bytes, bytes + 8 * tone.size())));
    return std::vector<f64>(samples.begin(), samples.end());
  };
  EXPECT_LT(LargestDifference(changed(1000, 44100), Tone(1000, 44100, 4410, 16384), 100), 1);
  // A rate of 22050 Hz holds tones below 11025 Hz only. The tone of 15000 Hz must vanish, as it
  // would otherwise come back folded to a lower pitch.
  EXPECT_EQ(LargestDifference(changed(15000, 22050), std::vector<f64>(2205), 100), 0);
}

TEST_F(AudioConverters, GiveTheSameInAnyPiecesAndAfterAFlush) {
  const Bytes sound = BytesOf(LivelySound(3000, 1));
  for (const FourCC id : {'ima4', 'ulaw', 'KOV6'}) {
    ASSERT_EQ(Open(Pcm(16, kSignedLittle, 1), Coded(id, 2, 32000)), kSuccess);
    const Bytes whole = PullAll(converter, sound, 3000, 3000);
    const auto format = Get<StreamFormatRecord>('acod');
    // 3000 frames at 48000 Hz become 2000 at 32000 Hz, and the last packet is filled up. For
    // 'ima4' with 64 frames in a packet, 1999 / 64 + 1 = 32 packets of 68 bytes.
    EXPECT_EQ(whole.size(), (1999 / format.framesPerPacket + 1) * format.bytesPerPacket);
    // The end of the input is remembered, so a second pull without a flush gives nothing.
    EXPECT_TRUE(PullAll(converter, sound).empty());
    // Tiny input with larger output and the reverse must match the sound made in one piece, which
    // shows that no state is lost between calls.
    for (const auto& [in, out] : {std::pair{1u, 100u}, {777u, 1u}}) {
      HostAudioConverterFlush(converter);
      EXPECT_EQ(PullAll(converter, sound, in, out), whole);
    }
  }
}

TEST_F(AudioConverters, ChangeRatesTheSameOnBothBuilds) {
  Samples saw(2000);
  // The product wraps in 16 bits and so makes a saw: 32 * 997 = 31904 still fits, while 33 * 997 =
  // 32901 becomes -32635.
  for (std::size_t i = 0; i < saw.size(); ++i) saw[i] = static_cast<i16>(i * 997);
  ExpectSameOnBothBuilds("rate change", Converted(Pcm(16, kSignedLittle, 2),
                                                  Pcm(16, kSignedBig, 2, 44100), BytesOf(saw)));
}

TEST_F(AudioConverters, MixByLayouts) {
  using Layout = ChannelLayoutRecord;
  // The bitmap 0xD has bits 0, 2 and 3 set, so it lacks bit 1, which the full 0x3F has.
  const u32 fiveOne[] = {Layout::kByBitmap, 0x3F, 0}, withoutRight[] = {Layout::kByBitmap, 0xD, 0},
            discrete6[] = {Layout::kDiscrete | 6, 0, 0},
            discrete3[] = {Layout::kDiscrete | 3, 0, 0},
            discrete1[] = {Layout::kDiscrete | 1, 0, 0}, mono[] = {Layout::kMono, 0, 0},
            stereo[] = {Layout::kStereo, 0, 0};
  // Stereo to mono takes half of each side, so 20000 twice stays 20000. A third channel goes to
  // both sides at 0.707: from 0, 100 and 1000 come 707 and 807. With six channels the left is 1 +
  // 707 + 70.7 = 778.7, rounded to 779, and the right is 2 + 707 + 141.4 = 850.4, rounded to 850;
  // the 5000 in the fourth channel is left out.
  const struct {
    std::span<const u32, 3> from, to;
    Samples in, out;
  } cases[] = {
      {stereo, mono, {20000, 20000}, {20000}},
      {mono, stereo, {7}, {7, 7}},
      {discrete1, mono, {7}, {7}},
      {discrete1, stereo, {7}, {7, 7}},
      {stereo, discrete3, {1, 2}, {1, 2, 0}},
      {discrete3, stereo, {0, 100, 1000}, {707, 807}},
      {discrete3, mono, {100, 0, 1000}, {757}},
      {fiveOne, stereo, {1, 2, 1000, 5000, 100, 200}, {779, 850}},
      {fiveOne, mono, {0, 0, 1000, 5000, 0, 0}, {707}},
      {withoutRight, stereo, {1, 0, 5000}, {1, 0}},
      {fiveOne, discrete6, {1, 2, 3, 4, 5, 6}, {1, 2, 3, 4, 5, 6}},
  };
  for (const auto& c : cases) {
    ASSERT_EQ(Open(Pcm(16, kSignedLittle, static_cast<u32>(c.in.size())),
                   Pcm(16, kSignedLittle, static_cast<u32>(c.out.size()))),
              kSuccess);
    const auto set = [this](FourCC id, std::span<const u32, 3> layout) {
      // The 12 bytes are the three leading numbers of a layout, without any channel descriptions.
      return HostAudioConverterWriteProperty(converter, id, 12, layout.data());
    };
    EXPECT_EQ(set('icl ', c.from), kSuccess);
    EXPECT_EQ(set('ocl ', c.to), kSuccess);
    EXPECT_EQ(SamplesOf(PullAll(converter, BytesOf(c.in))), c.out) << "case " << &c - cases;
  }

  Open(Pcm(16, kSignedLittle, 2), Pcm(16, kSignedLittle, 2));
  // Three leading numbers are followed by two descriptions of five numbers each. The labels are
  // thus at indexes 3 and 8, with 2 before 1 to swap the sides.
  const u32 rightThenLeft[13] = {0, 0, 2, 2, 0, 0, 0, 0, 1};
  EXPECT_EQ(Set('icl ', rightThenLeft), kSuccess);
  // One channel does not fit the output's two. The refusal must leave the swap in force, which the
  // next lines check.
  EXPECT_EQ(Set('ocl ', Layout{Layout::kMono, 0, 0, {}}), kBadParameter);
  EXPECT_EQ(SamplesOf(PullAll(converter, BytesOf(Samples{1, 2}))), Samples({2, 1}));
  EXPECT_EQ((Get<std::array<i32, 2>>('chmp')), (std::array{1, 0}));
}

TEST_F(AudioConverters, TakeAndGiveABufferForEachChannelAndPassOnAFailure) {
  // Static, because a lambda that becomes a plain function pointer cannot capture it.
  static PlanarBuffers input(2, 3);
  input.channels = {{1, 2, 3}, {4, 5, 6}};
  const AudioConverterInputProc giveThenFail = [](AudioConverter, u32* packets,
                                                  SoundBufferList* data, PacketDescription**,
                                                  void* calls) -> AudioStatus {
    // The count of calls travels through the client's pointer: the first call gives three packets,
    // the second fails.
    if (++*static_cast<int*>(calls) > 1) return 'huh1';
    EXPECT_EQ(data->count, 2u);
    std::copy_n(+input.List()->buffers, 2, +data->buffers);
    *packets = 3;
    return kSuccess;
  };
  Open(Pcm(32, kCanonical, 2), Pcm(32, kCanonical, 3));
  PlanarBuffers output(3, 4);
  // More than the output buffers hold, so the request is cut to four packets and a second call for
  // input is needed.
  u32 packets = 100;
  int calls = 0;
  EXPECT_EQ(
      HostAudioConverterPull(converter, giveThenFail, &calls, &packets, output.List(), nullptr),
      'huh1');
  // The three packets made before the failure are still delivered along with its status.
  EXPECT_EQ(packets, 3u);
  // The third output channel has no source and stays silent.
  EXPECT_EQ(output.channels,
            (std::vector<std::vector<f32>>{{1, 2, 3, 0}, {4, 5, 6, 0}, {0, 0, 0, 0}}));
  // A status that the client made up has no older error of its own and becomes kBadParameter.
  EXPECT_EQ(HostAudioStatusToError('huh1'), kBadParameter);
  EXPECT_EQ(HostAudioStatusToError(kCannotConvertAudio), -10850);
}

TEST_F(AudioConverters, DecodeWithTheCookieAndRefuseToWithout) {
  const Samples sound = LivelySound(5000, 2);
  audio::SoundFileInMemory file;
  file.Write(sndfile::kWaveFile | sndfile::kMsAdpcm, 2, sound);
  const audio::WaveParts wave = audio::PartsOf(file.Bytes());
  AtomBuilder cookie;
  // The atom's type is the same number as the format's code.
  cookie.Add(0x6D730002, wave.format);

  ASSERT_EQ(Open(Coded(0x6D730002, 2), Pcm(16, kSignedLittle, 2)), kSuccess);
  EXPECT_EQ(Set('dmgc', cookie.Bytes()), kSuccess);
  EXPECT_EQ(GetBytes('dmgc'), cookie.Bytes());
  Samples decoded = SamplesOf(PullAll(converter, wave.data, 1));
  ASSERT_GE(decoded.size(), sound.size());
  // The decoder works in whole blocks, so it can give more samples than were written; the surplus
  // is cut off before comparing.
  decoded.resize(sound.size());
  EXPECT_EQ(decoded, file.Read(sound.size()));

  // The format is read before Open closes the old converter. It brings the packet sizes along but
  // not the cookie, so the converter opens and fails only when it is pulled.
  Open(Get<StreamFormatRecord>('acid'), Pcm(16, kSignedLittle, 2));
  const AudioConverterInputProc give = [](AudioConverter, u32* packets, SoundBufferList* data,
                                          PacketDescription**, void* bytes) -> AudioStatus {
    *packets = 1;
    data->buffers[0] = {2, 4096, bytes};
    return kSuccess;
  };
  // One buffer serves as both input and output, since the pull is expected to fail before any
  // sound is made.
  Bytes room(4096);
  SoundBufferList list{1, {{2, 4096, room.data()}}};
  u32 packets = 1;
  EXPECT_EQ(HostAudioConverterPull(converter, give, room.data(), &packets, &list, nullptr),
            kBadSoundFormat);
}

TEST_F(AudioConverters, TakeDvFramesAsPackets) {
  dv::LibdvEncoder encoder(dv::System::k625x50);
  Bytes frame = dv::FrameWithoutSound(dv::System::k625x50);
  Samples left(2000, 5), right(2000, 9);
  // The encoder says how many samples it put into the frame. That count, not the nominal 1920 of
  // the format, is the expected length.
  const int count = encoder.EncodeAudio(left, right, 48000, frame);
  const StreamFormatRecord dv{48000, 'vdva', 0, 144000, 1920, 0, 2, 0, 0};
  // Mono is the mean of the sides: (5 + 9) / 2 = 7.
  EXPECT_EQ(SamplesOf(Converted(dv, Pcm(16, kSignedLittle, 1), frame)), Samples(count, 7));
}

TEST_F(AudioConverters, SayWhatTheyReallyDo) {
  // The PCM sizes and the rate of 0 are left in on purpose; the format read back must have real
  // values in their place.
  StreamFormatRecord ima = Pcm(16, kSignedBig, 2, 0);
  ima.format = 'ima4';
  ASSERT_EQ(Open(Pcm(16, kSignedLittle, 1, 22050), ima), kSuccess);
  EXPECT_EQ(Get<StreamFormatRecord>('acod'),
            (StreamFormatRecord{22050, 'ima4', 0, 68, 64, 0, 2, 0, 0}));
  // Still 0, although 'acod' shows the resolved 22050, because the output follows the input's
  // rate.
  EXPECT_EQ(Get<f64>('ajsr'), 0);
  EXPECT_EQ(Get<u32>('xops'), 68u);
  // 22050 / 64 packets a second of 68 bytes each: 22050 * 68 * 8 / 64 = 187425.
  EXPECT_EQ(Get<u32>('brat'), 187425u);
  u16 hasOptions = 0;
  EXPECT_EQ(HostSoundConversionGetSetting(Get<SoundConverter>('gcsc'), 'optd', &hasOptions),
            kSoundInfoUnknown);

  Open(Pcm(16, kSignedLittle, 1), Pcm(8, kUnsignedSamples, 1, 0));
  // PCM output has neither a cookie nor AAC settings, and a negative rate lies below the permitted
  // range.
  EXPECT_NE(Set('cmgc', Bytes(20)), kSuccess);
  EXPECT_NE(Set('acps', KWObject{}), kSuccess);
  EXPECT_NE(Set('ajsr', -1.0), kSuccess);
  EXPECT_EQ(Set('ajsr', 24000.0), kSuccess);
  EXPECT_EQ(Get<StreamFormatRecord>('acod'), Pcm(8, kUnsignedSamples, 1, 24000));
  // 2000 bytes are 1000 frames, which halve to 500 at 24000 Hz. Silence is 0x80 in unsigned 8-bit
  // samples.
  EXPECT_EQ(PullAll(converter, Bytes(2000)), Bytes(500, 0x80));
}

TEST_F(AudioConverters, RefuseWhatTheyCannotConvert) {
  const StreamFormatRecord good = Pcm(16, kSignedLittle, 2);
  // Each bad format is tried on both sides, as input and output are checked in different ways.
  for (const StreamFormatRecord& bad :
       {Coded('xxxx', 2), Coded(0, 2), Pcm(16, kFloatLittle, 2), Pcm(20, kSignedBig, 2),
        Pcm(16, kSignedBig, 0), Pcm(16, kSignedBig, 65535), Pcm(16, kSignedBig, 2, NAN),
        Pcm(16, kSignedBig, 2, 1)}) {
    EXPECT_EQ(Open(bad, good), kCannotConvertAudio);
    EXPECT_EQ(Open(good, bad), kCannotConvertAudio);
  }
  EXPECT_EQ(Open(good, Coded('ulaw', 3)), kCannotConvertAudio);
  // The same 96000 that is lowered to 48000 when the output follows its input is refused when
  // asked for outright.
  EXPECT_EQ(Open(good, Coded('aac ', 2, 96000)), kCannotConvertAudio);

  // Formats with varying packets open, but a pull is refused before the buffers are looked at, so
  // an empty list will do.
  for (const auto& [from, to] : {std::pair{good, Coded('alac', 2)}, {Coded('aac ', 2), good}}) {
    ASSERT_EQ(Open(from, to), kSuccess);
    SoundBufferList list{};
    u32 packets = 1;
    // Returns a status of its own, so that a call to it would show in the result.
    const AudioConverterInputProc never = [](auto...) -> AudioStatus { return 1; };
    EXPECT_EQ(HostAudioConverterPull(converter, never, nullptr, &packets, &list, nullptr),
              kCannotConvertAudio);
  }
}

TEST_F(AudioConverters, KeepTheBitRateOfAacInSettingsAndCookie) {
  // An output rate of 0 would follow the input's 96000, but AAC stops at 48000.
  ASSERT_EQ(Open(Pcm(32, kCanonical, 2, 96000), Coded('aac ', 2, 0)), kSuccess);
  EXPECT_EQ(Get<StreamFormatRecord>('acod'),
            (StreamFormatRecord{48000, 'aac ', 0, 0, 1024, 0, 2, 0, 0}));
  EXPECT_EQ(Get<AudioRateRange>('aesr').maximum, 48000);
  // Kept to the end of the test, where it puts the first bit rate back.
  const Bytes usual = GetBytes('cmgc');
  ASSERT_EQ(usual.size(), 39u);
  // The bit rate is the big-endian number at offset 22; 128000 is the default of the settings.
  EXPECT_EQ(LoadBig<u32>(&usual[22]), 128000u);
  EXPECT_EQ(LoadBig<u16>(&usual[31]), 0x1190);

  const OwnedKW<KWArray> settings(Get<KWArray>('acps'));
  const auto value = [](KWObject dictionary, CString key) {
    return KWDictionaryValue(static_cast<KWDictionary>(dictionary), KWStringFromLiteral(key));
  };
  const auto at = [](KWObject array, i32 index) {
    return KWArrayValueAt(static_cast<KWArray>(array), index);
  };
  const KWObject parameter = at(value(at(settings.get(), 0), "parameters"), 0);
  EXPECT_TRUE(
      KWObjectsEqual(at(value(parameter, "available values"), 3), KWStringFromLiteral("32")));
  // The current value is an index into the choices, not a bit rate: index 3 is the text "32",
  // which becomes 32000.
  KWDictionaryStore(static_cast<KWDictionary>(parameter), KWStringFromLiteral("current value"),
                    NewKWNumber(3).get());
  EXPECT_EQ(Set('acps', settings.get()), kSuccess);
  EXPECT_EQ(Get<u32>('brat'), 32000u);
  EXPECT_EQ(LoadBig<u32>(&GetBytes('cmgc')[22]), 32000u);

  // The bit rate takes bytes 22 to 25, so 24 bytes cut it in half and it cannot be read.
  EXPECT_EQ(Set('cmgc', Bytes(usual.begin(), usual.begin() + 24)), kBadParameter);
  EXPECT_EQ(Set('cmgc', usual), kSuccess);
  EXPECT_EQ(Get<u32>('brat'), 128000u);
}

TEST_F(AudioConverters, LeaveNothingBehindWithoutMemory) {
  const StreamFormatRecord from = Coded('vdva', 2), to = Coded('ima4', 2), aac = Coded('aac ', 2);
  // The steps may stop anywhere, so each one runs only if those before it succeeded.
  FailEachAllocation([&]() -> Status {
    AudioStatus status = Open(from, to);
    // The first open needs a real decoder and encoder; the second is there for the AAC settings,
    // which exist only for AAC output.
    if (status == kSuccess) status = Open(from, aac);
    KWObject settings = nullptr;
    u32 size = sizeof settings;
    if (status == kSuccess)
      status = HostAudioConverterReadProperty(converter, 'acps', &size, &settings);
    if (status == kSuccess) status = Set('acps', settings);
    // The client owns the array that it read. If the read never came about, this is still null.
    KWObjectRelease(settings);
    // Lack of memory must be reported as such and not hidden behind another error, such as a
    // format that cannot be converted.
    EXPECT_TRUE(status == kSuccess || status == kOutOfMemory) << status;
    return static_cast<Status>(status);
  });
}

}  // namespace
