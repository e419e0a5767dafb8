/*
 * Tests the two forms in which audio settings are stored: the flat records of 'ssta' and the atoms
 * of a settings container. Most store one instance and restore into another, or build a stored
 * form by hand with FlatOf, RestoreAtoms and OlderAtoms, then compare formats, layouts or whole
 * states. Values in flat records have native byte order and come from Native, while those in atoms
 * are big-endian and come from Big. The settings_ instance of the fixtures acts as the partner
 * that exchanges containers with an AudioClient.
 */
#include <cmath>
#include <random>

#include "settings/atom_group.h"
#include "settings/stdaudio/stdaudio_testing.h"
#include "support/atoms.h"
#include "support/code_text.h"

namespace stdaudio {
namespace {

using Ids = AudioClient::Ids;
using Records = std::vector<std::pair<FourCC, Bytes>>;

constexpr u32 kMono = ChannelLayoutRecord::kMono, kStereo = ChannelLayoutRecord::kStereo;

class StdAudioStoredForms : public SettingsTest {
 protected:
  StdAudioStoredForms() { kind_ = 'soun'; }
};

template <class T>
Bytes Native(const T& value) {
  return CopyOf(BytesOfValue(value));
}

Bytes Big(std::integral auto value) { return Native(SwapBytes(value)); }

Bytes FlatOf(const Records& records) {
  settings::RecordBuilder builder;
  for (const auto& [type, data] : records) builder.Add(type, data);
  return builder.Bytes();
}

ComponentResult RestoreAtoms(const AudioClient& audio, const Records& atoms, FourCC root = 'soun') {
  OwnedHandle container;
  HostAtomContainerCreate(container.Out());
  settings::AtomGroupWriter group(container.Get(), root);
  for (const auto& [type, data] : atoms) group.Add(type, data);
  return CallStdCompressionSetSettingsAtoms(audio, container.Get());
}

// The older form keeps the rate as 16.16 fixed point: 48000 << 16 is 3,145,728,000, which fits 32
// bits only when unsigned, hence 48000u. Callers append to this list or erase one of its four
// entries by position.
Records OlderAtoms(u32 format, u16 depth) {
  return {{'ssct', Big(format)},
          {'ssss', Big(depth)},
          {'sscc', Big(u16{2})},
          {'ssrt', Big(48000u << 16)}};
}

std::vector<FourCC> ChildrenOf(AtomContainer container, Atom parent) {
  std::vector<FourCC> types;
  // Starts with atom 0 and stops on an error or when the host hands back 0, so the types come out
  // in the order of the container.
  for (Atom atom = 0; HostAtomNextChild(container, parent, atom, &atom) == kSuccess && atom;) {
    i32 id;
    HostAtomGetTypeAndId(container, atom, &types.emplace_back(), &id);
  }
  return types;
}

TEST_F(StdAudioStoredForms, OfAFreshInstance) {
  const AudioClient audio;
  std::string hex;
  for (const u8 byte : audio.Flat())
    hex += {"0123456789abcdef"[byte >> 4], "0123456789abcdef"[byte & 15]};
  // Compares the flat form byte for byte, so a change in the order, size or padding of its records
  // fails here. Two digits make a byte: the 56 zeros are 28 bytes.
  EXPECT_EQ(hex,
            "300000006462736f000000008088e5406d63706c0c000000040000000100000004000000020000001000"
            "000000000000100000007273696100000000007017412800000079616c6302006500" +
                std::string(56, '0') + "090000006f636572000c00000079746c714000000000000000");

  const OwnedHandle container = audio.Container();
  const auto child = [&](Atom parent, FourCC type) {
    return HostAtomNthChildOfType(container.Get(), parent, type, 1);
  };
  const auto data = [&](Atom atom) { return AtomBytes(container.Get(), atom); };
  const Atom sound = child(0, 'soun'), own = child(sound, 'audi');
  // The container carries both forms: 'audi' with the newer settings, and beside it the four atoms
  // that OlderAtoms also builds.
  EXPECT_EQ(ChildrenOf(container.Get(), sound),
            Ids({'audi', 'ssct', 'ssrt', 'ssss', 'sscc', 'vers'}));
  EXPECT_EQ(ChildrenOf(container.Get(), own),
            Ids({'osbd', 'aisr', 'clay', 'reco', 'qlty', 'vers'}));
  EXPECT_EQ(LoadBig<u64>(data(child(own, 'osbd')).data()), std::bit_cast<u64>(44100.0));
  EXPECT_EQ(data(child(own, 'aisr')), Big(std::bit_cast<u64>(384000.0)));
  EXPECT_EQ(LoadBig<u32>(data(child(own, 'clay')).data()), kStereo);
  EXPECT_EQ(data(child(own, 'qlty')), Big(64u));
  EXPECT_EQ(data(child(sound, 'vers')), Big(u64{0x0003001400010000}));

  // Restoring what the instance has just stored changes nothing, so nothing may be announced.
  AudioListener listener(audio);
  EXPECT_EQ(CallStdCompressionSetSettingsAtoms(audio, container.Get()), kSuccess);
  EXPECT_TRUE(listener.Take().empty());
}

// Some of these are refused, depending on what went before.
void SetSomething(const AudioClient& audio, std::mt19937& random) {
  // A value listed twice is twice as likely: of {1, 2, 2, 6}, two channels come up about half the
  // time.
  const auto oneOf = [&]<class T>(std::initializer_list<T> values) {
    return values.begin()[random() % values.size()];
  };
  const u32 channels = oneOf({1, 2, 2, 6});
  const f64 rate = oneOf({0, 8000, 44100, 96000});
  const StreamFormatRecord pcm =
      Pcm(oneOf({8, 16, 24, 32}), oneOf({kSignedBig, kSignedLittle, kFloatLittle}), channels, rate);
  switch (random() % 9) {
    case 0:
      audio.Set('isbd', pcm);
      break;
    case 1:
      audio.Set('osbd', pcm);
      break;
    case 2:
    case 3:
      audio.Set('osbd', Coded(oneOf({'aac ', 'aac ', 'alac', 'ima4', 'none'}), channels, rate));
      break;
    case 4:
      audio.Set('clay', LayoutOfTag(oneOf({kMono, kStereo, 102u << 16 | 2, 122u << 16 | 6})));
      break;
    case 5:
      audio.SetKilobits(oneOf({"32", "96", "none"}));
      break;
    case 6:
      audio.Set('qlty', oneOf({0, 50, 96}));
      break;
    case 7:
      audio.Set('crlp', PcmFlags{oneOf({0x20u, 0x27u}), oneOf({0u, 2u, 3u})});
      break;
    default:
      audio.Set('crl#', oneOf({Ids{}, Ids{kMono, kStereo}}));
  }
}

TEST_F(StdAudioStoredForms, GiveASecondInstanceTheSameOutputAfterAnySets) {
  // The fixed seed repeats the same changes in each run, so a failing step can be reproduced.
  std::mt19937 random(1);
  const AudioClient first;
  first.Set('isbd', Pcm(16, kSignedBig, 6));
  int compared = 0;
  for (int step = 0; step < 300 && !HasFailure(); ++step) {
    SCOPED_TRACE(step);
    SetSomething(first, random);
    EXPECT_EQ(first.Output(), first.Get<StreamFormatRecord>('acod', 'otac'));
    // A restored output always gets an applicable layout.
    if (!Holds(first.List<u32>('apl#'), first.LayoutTag())) continue;
    ++compared;
    const AudioClient second;
    // The container of a fresh instance has no atoms for these three, so they are copied by hand,
    // and before the restore, to give both instances equal conditions.
    for (const FourCC id : {'isbd', 'crl#', 'crlp'}) second.Set(id, first.List(id));
    EXPECT_EQ(step % 2 ? second.SetFlat(first.Flat())
                       : CallStdCompressionSetSettingsAtoms(second, first.Container().Get()),
              kSuccess);
    for (const FourCC id : {'osbd', 'clay', 'kuki', 'qlty', 'reco'})
      EXPECT_EQ(second.List(id), first.List(id)) << CodeText(id);
  }
  // Steps with an inapplicable layout are skipped above; this makes sure that enough of the 300
  // were really compared.
  EXPECT_GT(compared, 100);
}

TEST_F(StdAudioStoredForms, AnOutputWithoutLayoutKeepsItsChannels) {
  // The low 16 bits of a layout tag hold the channel count, so twelve channels without a layout
  // become kAnyDiscrete | 12.
  for (const auto [channels, tag] : {std::array{1u, kMono}, {12, kAnyDiscrete | 12}}) {
    const AudioClient first, second;
    first.Set('isbd', Pcm(16, kSignedBig, channels));
    second.Set('osbd', Pcm(16, kSignedBig, 2, 0));
    EXPECT_EQ(second.SetFlat(first.Flat()), kSuccess);
    EXPECT_EQ(second.Output(), first.Output());
    EXPECT_EQ(second.LayoutTag(), tag);
    EXPECT_FALSE(second.Get<u8>('reco'));
    EXPECT_EQ(second.Get<StreamFormatRecord>('isbd').sampleRate, 48000);
  }
}

TEST_F(StdAudioStoredForms, AreSharedWithStdSound1) {
  const struct {
    StreamFormatRecord format;
    FourCC code;
    u16 size;
  } cases[] = {{Pcm(8, kUnsignedSamples, 1, 22050), 'raw ', 8},
               {Pcm(16, kSignedBig, 2), 'twos', 16},
               {Pcm(16, kSignedLittle, 1, 11025.5), 'sowt', 16},
               {{8000, 'ulaw', 0, 2, 1, 2, 2, 0, 0}, 'ulaw', 16}};
  for (const auto& c : cases) {
    SCOPED_TRACE(CodeText(c.code));
    const AudioClient first, fromAtoms, fromFlat;
    first.Set('osbd', c.format);
    EXPECT_EQ(CallStdCompressionSetSettingsAtoms(settings_, first.Container().Get()), kSuccess);
    EXPECT_EQ(Get<FourCC>('ssct'), c.code);
    // The rate is 16.16 fixed point: 11025.5 * 65536 is 722,567,168, a whole number, so the half
    // survives.
    EXPECT_EQ(Get<u32>('ssrt'), c.format.sampleRate * 65536);
    EXPECT_EQ(Get<u16>('ssss'), c.size);
    EXPECT_EQ(Get<u16>('sscc'), c.format.channelsPerFrame);

    EXPECT_EQ(CallStdCompressionSetSettingsAtoms(fromAtoms, Stored(settings_).Get()), kSuccess);
    EXPECT_EQ(fromFlat.SetFlat(GetBytes('ssta')), kSuccess);
    StreamFormatRecord expected = c.format;
    // The 8-bit formats come back with the big-endian flag set. Byte order has no effect on
    // samples of one byte, so the sound is the same.
    if (c.size == 8) expected.formatFlags |= StreamFormatRecord::kBigEndian;
    EXPECT_EQ(fromAtoms.Output(), expected);
    EXPECT_EQ(fromAtoms.LayoutTag(), c.format.channelsPerFrame == 1 ? kMono : kStereo);
    EXPECT_EQ(fromFlat.State(), fromAtoms.State());
  }
}

TEST_F(StdAudioStoredForms, OlderCodesFixTheDepthAndTheirCookieTheOrder) {
  const AudioClient audio;
  // The code outranks the stored depth: 'in24' gives 24-bit samples though 'ssss' says 16. Without
  // a cookie they are big-endian; 'enda' with 1 makes them little-endian.
  Records atoms = OlderAtoms('in24', 16);
  EXPECT_EQ(RestoreAtoms(audio, atoms), kSuccess);
  EXPECT_EQ(audio.Output(), Pcm(24, kSignedBig, 2));
  AtomBuilder cookie;
  cookie.Add('frma', Big(u32{'in24'}));
  cookie.Add('enda', Big(u16{1}));
  atoms.push_back({'cdec', cookie.Bytes()});
  atoms.push_back({'ssir', Big(8000u << 16)});
  EXPECT_EQ(RestoreAtoms(audio, atoms), kSuccess);
  EXPECT_EQ(audio.Output(), Pcm(24, kSignedLittle, 2));
  EXPECT_EQ(audio.Get<StreamFormatRecord>('isbd').sampleRate, 8000);
}

TEST_F(StdAudioStoredForms, TheOldTranscodersBitRateIsRepaired) {
  const AudioClient audio;
  audio.Set('osbd', Coded('aac ', 2));
  audio.SetKilobits("120");
  AtomBuilder cookie;
  cookie.Add('srcq', Big(96u));
  cookie.Open('esds');
  // The data of 'esds' begins with four bytes of version and flags, ahead of the codec's own.
  cookie.Append(0u);
  cookie.Append(audio.List('kuki'));
  cookie.Close();
  Records atoms = OlderAtoms('mp4a', 16);
  atoms.push_back({'cdec', cookie.Bytes()});
  // The cookie was made at 120 kilobits and comes back as 128000 only for certain programs.
  // "2.1.3" qualifies but "2.10" does not, so a version cannot be matched as a mere text prefix,
  // and the utility qualifies only when it runs as a tool.
  const struct {
    CString identifier, version;
    bool isTool;
    u32 bitRate;
  } cases[] = {{"com.brindle.vantor.Vantor", "2.1.3", false, 128000},
               {"com.brindle.vantor.Vantor", "2.10", false, 120000},
               {"com.brindle.vantor.ThrumbUtil", "2.1", true, 128000},
               {"com.brindle.vantor.ThrumbUtil", "2.1", false, 120000},
               {nullptr, nullptr, false, 120000}};
  for (const auto& c : cases) {
    StandInSetMainBundle(c.identifier, c.version, c.isTool);
    EXPECT_EQ(RestoreAtoms(audio, atoms), kSuccess);
    EXPECT_EQ(audio.Get<u32>('brat'), c.bitRate) << &c - cases;
  }
  EXPECT_EQ(audio.Get<u32>('cdqu', 'otac'), 96u);
}

TEST_F(StdAudioStoredForms, AQualityBetweenTheStepsTakesTheNearest) {
  const AudioClient audio;
  // A value goes up once it is within 16 of the next step: 16 becomes 32 and 111 becomes 127,
  // while 15 and 110 go down. The border is not quite the middle, as 111 is one closer to 96. A
  // value of -1 counts as the highest quality, not the lowest.
  for (const auto [stored, step] :
       {std::array{15, 0}, {16, 32}, {110, 96}, {111, 127}, {-1, 127}}) {
    EXPECT_EQ(audio.SetFlat(FlatOf({{'osbd', audio.List('osbd')}, {'srcq', Native(stored)}})), 0);
    EXPECT_EQ(audio.Get<i32>('qlty'), step);
  }
}

TEST_F(StdAudioStoredForms, AFailedRestoreLeavesNoTrace) {
  const AudioClient audio;
  const auto before = audio.State();
  const std::pair<FourCC, Bytes> mono{'osbd', Native(Pcm(16, kSignedBig, 1))};
  const OwnedKW<KWData> number(KWPlistToData(nullptr, NewKWNumber(1).get()));
  Bytes endless = FlatOf({mono}), overlong = endless;
  // Cutting four bytes removes the zero that ends the records, and 200 in the first byte claims a
  // record longer than the data.
  endless.resize(endless.size() - 4);
  overlong[0] = 200;
  // After the damaged lengths come formats with impossible values, such as 65536 channels, one
  // more than 16 bits can hold. The last three have a valid mono format, so it is the layout or
  // the codec settings beside it that must cause the refusal, before the format takes effect.
  const Bytes broken[] = {
      endless,
      overlong,
      {4, 0, 0, 0, 0, 0, 0, 0},
      FlatOf({{'osbd', Bytes(12)}}),
      FlatOf({{'osbd', Native(Pcm(16, kSignedBig, 0))}}),
      FlatOf({{'osbd', Native(Pcm(16, kSignedBig, 65536))}}),
      FlatOf({{'osbd', Native(Pcm(16, kSignedBig, 1, 0))}}),
      FlatOf({{'osbd', Native(Pcm(16, kSignedBig, 1, NAN))}}),
      FlatOf({mono, {'aisr', Native(f64{INFINITY})}}),
      FlatOf({mono, {'clay', Native(ChannelLayoutRecord{0, 0, 2, {}})}}),
      FlatOf({mono, {'clay', LayoutOfChannels(std::vector<ChannelDescription>(2))}}),
      FlatOf(
          {mono, {'cdst', CopyOf({KWDataBytes(number.get()), u32(KWDataLength(number.get()))})}}),
  };
  for (const Bytes& flat : broken) EXPECT_EQ(audio.SetFlat(flat), -50) << &flat - broken;
  EXPECT_EQ(audio.SetFlat(FlatOf({{'osbd', Native(Coded('none', 1))}, {'aisr', Native(8e3)}})),
            kCannotConvertAudio);
  EXPECT_EQ(RestoreAtoms(audio, OlderAtoms('twos', 16), 'vide'), -2107);
  EXPECT_EQ(RestoreAtoms(audio, OlderAtoms('none', 16)), -206);
  EXPECT_EQ(RestoreAtoms(audio, {{'audi', {}}}), -2101);
  // Each of the four older atoms is required: leaving out any one gives the same error as an empty
  // 'audi'.
  for (int missing = 0; missing < 4; ++missing) {
    Records atoms = OlderAtoms('twos', 16);
    atoms.erase(atoms.begin() + missing);
    EXPECT_EQ(RestoreAtoms(audio, atoms), -2101);
  }
  EXPECT_EQ(audio.State(), before);
  // State covers announced properties only. Whether the output still follows the input shows just
  // in what a new input does, so that is tried as well.
  audio.Set('isbd', Pcm(8, kUnsignedSamples, 1));
  EXPECT_EQ(audio.Output(), Pcm(8, kUnsignedSamples, 1)) << "it still follows the input";
}

class StdAudioContainer : public SettingsTest {
 protected:
  StdAudioContainer() { kind_ = 'audi'; }
};

TEST_F(StdAudioContainer, ComesBackWholeOrNotAtAllWhenMemoryFails) {
  const AudioClient chosen;
  chosen.Set('osbd', Coded('aac ', 2, 32000));
  chosen.SetKilobits("64");
  // The choices are made on an AudioClient, which has SetKilobits, and reach settings_ through a
  // container. The memory test thus works on a compressed output with a chosen bit rate, not on
  // defaults.
  EXPECT_EQ(CallStdCompressionSetSettingsAtoms(settings_, chosen.Container().Get()), kSuccess);
  ExpectContainerComesBack();
}

}  // namespace
}  // namespace stdaudio
