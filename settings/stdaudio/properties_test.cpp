/*
 * Tests the properties from outside, through a client of the component, from the plain list to
 * changes that run out of memory. Tests commonly set up a conversion with Convert, set a property
 * and compare whole formats, so that a wrong derived field shows as well. Refused calls are judged
 * by what they leave behind: the same state, the same converter and silent listeners. Cases in
 * tables name their index when they fail.
 */
#include "settings/stdaudio/stdaudio_testing.h"
#include "support/atoms.h"

namespace stdaudio {
namespace {

using Ids = AudioClient::Ids;
using Heard = std::multiset<FourCC>;
using Rates = std::vector<f64>;

// A tag holds the number of channels in its lower 16 bits: 121 << 16 | 6 has six.
constexpr u32 kMono = ChannelLayoutRecord::kMono, kStereo = ChannelLayoutRecord::kStereo,
              kSurround = 121 << 16 | 6;

class StdAudioProperties : public HostTest {};

TEST_F(StdAudioProperties, SelectorsAndListOfProperties) {
  const AudioClient audio;
  EXPECT_EQ(CallComponentVersion(audio), 0x00030015);
#ifndef _WIN32
  EXPECT_EQ(CallStdCompressionRequestImageSettings(audio), kSelectorUnsupported);
#endif
  // An unknown selector gets another answer than one that is known but unsupported.
  EXPECT_EQ((ComponentCall<525, ComponentResult(Instance, u32, u32)>{}(audio, 0, 0)), kNotOffered);
  EXPECT_EQ(CallComponentCanDo(audio, 513), 0);

  const OwnedKW<KWData> data(audio.Get<KWData>('list', 'pnfo'));
  // The list has 46 properties of 20 bytes each, which makes 920.
  ASSERT_EQ(KWDataLength(data.get()), 920);
  const auto list = ListOf<Property>({KWDataBytes(data.get()), 920});
  // Matched by position, so a row that is added, removed or moved in the list shifts all flags
  // after it.
  const Ids flags = {104, 266, 266, 262, 264, 264, 266, 266, 262, 266, 356, 360, 262, 266, 104, 266,
                     104, 42,  264, 104, 262, 262, 262, 266, 42,  42,  264, 266, 262, 264, 264, 352,
                     266, 266, 8,   264, 8,   8,   266, 266, 104, 104, 104, 104, 104, 104};
  for (const Property& property : list) {
    EXPECT_EQ(property.flags, flags[&property - list.data()]) << &property - list.data();
    if (!(property.flags & Property::kReadable)) continue;
    // Gives each property exactly the room that its entry names; an entry with a wrong size fails
    // here.
    Bytes value(property.size);
    u32 used = 0;
    EXPECT_EQ(CallComponentGetProperty(audio, property.propertyClass, property.id, property.size,
                                       value.data(), &used),
              kSuccess);
    EXPECT_EQ(used, property.size);
    // Objects and handles handed out belong to the caller, so the test has to release them, each
    // in its own way.
    if (property.flags & Property::kKeelworkObject)
      KWObjectRelease(ValueOf<KWObject>(value));
    else if (property.flags & Property::kCallerReleases)
      HostHandleRelease(ValueOf<Handle>(value));
  }
}

TEST_F(StdAudioProperties, RefusedGets) {
  const AudioClient audio;
  // With 'ulaw' as the output there are no available depths, so 'avb#' has nothing to give.
  audio.Convert(Pcm(16, kSignedLittle, 1), Coded('ulaw', 1));
  // The first case is one byte short of the 40 that a format needs. The others have enough room
  // and fail for what they ask.
  const struct {
    FourCC propertyClass, id;
    u32 room;
    Status status;
  } cases[] = {{'scda', 'osbd', 39, -2184}, {'scda', 'clyn', 8, -2200},
               {'scda', 'avb#', 8, -2200},  {'audi', 'sstr', 8, -2183},
               {'audi', 'osbd', 40, -2195}, {'inac', 'acid', 40, -2209},
               {'gmix', 14, 4, -2209},      {'otac', 'none', 4, -2195}};
  // Filled with ones, so that the null array at the end can only come from the call.
  Bytes room(40, 1);
  for (const auto& c : cases)
    EXPECT_EQ(CallComponentGetProperty(audio, c.propertyClass, c.id, c.room, room.data(), nullptr),
              c.status)
        << &c - cases;
  // Codec settings that do not exist are read as a null array with success, unlike the refusals
  // above.
  EXPECT_EQ(CallComponentGetProperty(audio, 'scda', 'cdst', 8, room.data(), nullptr), kSuccess);
  EXPECT_EQ(ValueOf<KWArray>(room), nullptr);
}

TEST_F(StdAudioProperties, ARefusedSetChangesNothing) {
  const AudioClient audio;
  // Six channels in and two out give each side its own number of channels to be refused against.
  audio.Convert(Pcm(16, kSignedLittle, 6), Pcm(16, kSignedBig, 2));
  // With only 16 bits allowed, the 32-bit format among the cases is refused for its depth.
  EXPECT_EQ(audio.Set('crb#', Ids{16}), kSuccess);
  // Created after the preparations, whose announcements would otherwise be counted.
  AudioListener listener(audio);
  const auto before = audio.State();
  const auto bytes = [](const auto& value) { return CopyOf(BytesOfValue(value)); };
  // The errors tell the reasons apart. A value of 39 bytes is too short and an empty one is a bad
  // parameter. A mono layout has the wrong number of channels for a stereo output, and a quality
  // of 50 is none of the five steps.
  const struct {
    FourCC id;
    Bytes value;
    Status status;
  } cases[] = {
      {'osbd', bytes(Coded('none', 2)), -10850},
      {'osbd', bytes(Pcm(32, kFloatLittle, 2)), -2018},
      {'osbd', bytes(Pcm(16, kSignedBig, 2, -1)), -10850},
      {'osbd', Bytes(39), -210},
      {'osbd', {}, -50},
      {'isbd', bytes(Pcm(13, kSignedBig, 1)), -10850},
      {'clay', LayoutOfTag(kMono), -2209},
      {'clay', LayoutOfTag(99 << 16 | 2), -206},
      {'clay', {}, -50},
      {'icly', LayoutOfTag(kStereo), -2209},
      {'icly', bytes(ChannelLayoutRecord{0, 0, 6, {}}), -50},
      {'kuki', Bytes(20), -206},
      {'ikki', Bytes(20), -206},
      {'crf#', bytes('none'), -206},
      {'crl#', bytes(145 << 16 | 16), -206},
      {'crb#', bytes(64), -2018},
      {'crlp', bytes(PcmFlags{0x40, 0}), -50},
      {'qlty', bytes(50), -50},
      {'osdh', bytes(Handle{}), -50},
      {'ssta', bytes(Handle{}), -50},
      {'cdst', bytes(KWArray{}), -2191},
      {'reco', {1}, -2191},
      {'avl#', bytes(kMono), -2195},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(audio.SetBytes(c.id, c.value), c.status) << &c - cases;
    EXPECT_EQ(audio.State(), before) << &c - cases;
    // Asks the converter as well as the settings, because a refused change must leave the chain as
    // it was too.
    EXPECT_EQ(audio.Get<StreamFormatRecord>('acod', 'otac'), Pcm(16, kSignedBig, 2));
  }
  // Trying and undoing a change must not be heard either.
  EXPECT_EQ(listener.Take(), Heard());
}

TEST_F(StdAudioProperties, TheOutputFollowsTheInputUntilItIsChosen) {
  const AudioClient audio;
  // The prescribed flags at the start clear kNonInterleaved, so the output follows the canonical
  // input as kFloatLittle.
  EXPECT_EQ(audio.Set('isbd', Pcm(32, kCanonical, 6)), kSuccess);
  EXPECT_EQ(audio.Output(), Pcm(32, kFloatLittle, 6));
  EXPECT_EQ(audio.Set('icly', LayoutOfTag(kSurround)), kSuccess);
  EXPECT_EQ(audio.LayoutTag(), kSurround);
  // Takes the surround layout away again, so that the steps below begin without one.
  EXPECT_EQ(audio.Set('icly', Bytes()), kSuccess);

  // Setting the present output changes none of its values but marks it as chosen; from here on it
  // no longer follows.
  EXPECT_EQ(audio.Set('osbd', audio.Output()), kSuccess);
  EXPECT_EQ(audio.Set('isbd', Pcm(16, kSignedBig, 8, 8000)), kSuccess);
  EXPECT_EQ(audio.Output(), Pcm(32, kFloatLittle, 6));
  // Mono can still feed both channels of a stereo output, so six channels shrink to two and not to
  // one.
  EXPECT_EQ(audio.Set('isbd', Pcm(16, kSignedBig, 1)), kSuccess);
  EXPECT_EQ(audio.Output(), Pcm(32, kFloatLittle, 2)) << "no more than the input can fill";
  EXPECT_EQ(audio.LayoutTag(), kStereo);
}

TEST_F(StdAudioProperties, AnOutputThatMayNotFollowItsInputStays) {
  const auto list = [](const Ids& ids) { return CopyOf(BytesOfList(ids)); };
  // In the first case a depth of 32 is not allowed, and the output stays at its default of 16
  // bits. In the other two the format follows the input but its layout is not among the allowed
  // tags, so the output has none, shown as 0.
  const struct {
    FourCC id;
    Bytes restriction;
    StreamFormatRecord input;
    u32 layout;
    StreamFormatRecord output;
    u32 outputLayout;
  } cases[] = {
      {'crb#', list({8, 16}), Pcm(32, kFloatLittle, 2), kStereo, kDefaultOutput, kStereo},
      {'crl#', list({kMono, kStereo}), Pcm(16, kSignedBig, 6), kSurround, Pcm(16, kSignedBig, 6),
       0},
      {'crl#', list({kSurround}), Pcm(16, kSignedBig, 2), kStereo, Pcm(16, kSignedBig, 2), 0},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(&c - cases);
    // The second client has no restriction and only serves to make a description of the same
    // input.
    const AudioClient audio, described;
    described.Set('isbd', c.input);
    described.Set('icly', LayoutOfTag(c.layout));
    audio.SetBytes(c.id, c.restriction);
    EXPECT_EQ(audio.Set('isbd', c.input), kSuccess);
    EXPECT_EQ(audio.Set('icly', LayoutOfTag(c.layout)), kSuccess);
    EXPECT_EQ(audio.Get<StreamFormatRecord>('isbd'), c.input);
    EXPECT_EQ(audio.List('icly'), LayoutOfTag(c.layout));
    EXPECT_EQ(audio.Output(), c.output);
    EXPECT_EQ(audio.LayoutTag(), c.outputLayout);

    // Format and layout now arrive together in one description and must lead to the same output as
    // the two separate steps.
    const AudioClient again;
    again.SetBytes(c.id, c.restriction);
    EXPECT_EQ(again.Set('isdh', OwnedHandle(described.Get<Handle>('isdh')).Get()), kSuccess);
    EXPECT_EQ(again.Get<StreamFormatRecord>('isbd'), c.input);
    EXPECT_EQ(again.Output(), c.output);
  }
  // A chosen output with six channels normally shrinks for a stereo input. Here only a tag for six
  // channels is allowed, so it stays.
  const AudioClient chosen;
  chosen.Convert(Pcm(16, kSignedBig, 6), Pcm(16, kSignedBig, 6));
  EXPECT_EQ(chosen.Set('crl#', Ids{kSurround}), kSuccess);
  EXPECT_EQ(chosen.Set('isbd', Pcm(16, kSignedBig, 2)), kSuccess);
  EXPECT_EQ(chosen.Output(), Pcm(16, kSignedBig, 6));
}

TEST_F(StdAudioProperties, ARateAloneRetunesTheRunningConverter) {
  const AudioClient audio;
  audio.Convert(Pcm(16, kSignedLittle, 2, 32000), Pcm(16, kSignedLittle, 2, 44100));
  // 7 is none of the values that QualityStep yields. Finding it again later shows that the
  // converter was kept and not built anew.
  EXPECT_EQ(audio.Set('srcq', 7, 'otac'), kSuccess);
  // A rate of 0 lets the output follow the input, hence 32000 below.
  EXPECT_EQ(audio.Set('osbd', Pcm(16, kSignedLittle, 2, 0)), kSuccess);
  EXPECT_EQ(audio.Output().sampleRate, 32000);
  EXPECT_TRUE(audio.Get<u8>('reco'));
  // A change of layout alone must not cost the converter its quality either.
  EXPECT_EQ(audio.Set('clay', LayoutOfTag(102 << 16 | 2)), kSuccess);
  EXPECT_EQ(audio.Get<u32>('srcq', 'otac'), 7u);

  EXPECT_EQ(audio.Set('isbd', Pcm(16, kSignedLittle, 2, 96000)), kSuccess);
  EXPECT_EQ(audio.Output().sampleRate, 96000);
  // The format reads the same as before, but its rate is now named outright, so 'reco' goes off.
  EXPECT_EQ(audio.Set('osbd', audio.Output()), kSuccess);
  EXPECT_FALSE(audio.Get<u8>('reco'));
  // Depth and rate change together, which is more than retuning can do.
  EXPECT_EQ(audio.Set('osbd', Pcm(24, kSignedLittle, 2, 48000)), kSuccess);
  EXPECT_EQ(audio.Output(), Pcm(24, kSignedLittle, 2, 48000));
}

TEST_F(StdAudioProperties, RestrictionsMoveTheOutputInside) {
  const auto list = [](const auto& values) { return CopyOf(BytesOfList(values)); };
  // The input of every case, and the output of many: with 24 bits, six channels and 96000 it lies
  // outside most limits below.
  const StreamFormatRecord wide = Pcm(24, kSignedBig, 6, 96000);
  // The nearest allowed value is taken: 24 bits become 16, and 8 become 24. Under a limit of 65535
  // a rate of 96000 becomes 64000. In 'crlp' the mask comes before the values: {1, 1} turns
  // integers into floats of 32 bits, and {1, 0} turns floats of 64 bits into integers of 32.
  const struct {
    StreamFormatRecord output;
    FourCC id;
    Bytes restriction;
    StreamFormatRecord result;
  } cases[] = {
      {wide, 'crb#', list(Ids{8, 16}), Pcm(16, kSignedBig, 6, 96000)},
      {Pcm(8, kUnsignedSamples, 6, 0), 'crb#', list(Ids{24, 32}), Pcm(24, kSignedLittle, 6, 96000)},
      {wide, 'crr#', list(Rates{0, 65535}), Pcm(24, kSignedBig, 6, 64000)},
      {Pcm(24, kSignedBig, 6, 0), 'crr#', list(Rates{0, 65535}), Pcm(24, kSignedBig, 6, 64000)},
      {wide, 'crl#', list(Ids{kMono, kStereo}), Pcm(24, kSignedBig, 2, 96000)},
      {wide, 'crf#', list(Ids{'ulaw', 'aac '}), {48000, 'aac ', 0, 0, 1024, 0, 2, 0, 0}},
      {Coded('ulaw', 1), 'crf#', list(Ids{'lpcm'}), Pcm(24, kSignedBig, 1)},
      {wide, 'crlp', list(Ids{1, 1}), Pcm(32, kFloatBig, 6, 96000)},
      {Pcm(64, kFloatBig, 6), 'crlp', list(Ids{1, 0}), Pcm(32, kSignedBig, 6)},
      {Pcm(8, kSignedBig, 6), 'crlp', list(Ids{39, 0}), Pcm(8, kUnsignedSamples, 6)},
      {Pcm(32, kFloatLittle, 6), 'crlp', list(Ids{32, 32}), Pcm(32, kCanonical, 6)},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(&c - cases);
    const AudioClient audio;
    audio.Convert(wide, c.output);
    EXPECT_EQ(audio.SetBytes(c.id, c.restriction), kSuccess);
    // The restriction reads back as the client gave it, not cut down to what is available.
    EXPECT_EQ(audio.List(c.id), c.restriction);
    EXPECT_EQ(audio.Output(), c.result);
    // An output that followed the input goes on following, even where the limit gives it 64000 for
    // an input of 96000.
    EXPECT_EQ(audio.Get<u8>('reco'), c.output.sampleRate == 0);
  }
}

TEST_F(StdAudioProperties, LinearPcmComesBackInADepthThatTheClientAllows) {
  // The fourth case also changes the kind of sample: floats of 32 bits are not allowed, so signed
  // integers of 16 bits take their place. In the fifth 32 is allowed and the floats stay.
  const struct {
    StreamFormatRecord before;
    Ids allowed;
    StreamFormatRecord after;
  } cases[] = {{Pcm(16, kSignedLittle, 2), {24, 32}, Pcm(24, kSignedLittle, 2)},
               {Pcm(24, kSignedBig, 2), {8, 16}, Pcm(16, kSignedBig, 2)},
               {Pcm(24, kSignedBig, 2), {8, 24}, Pcm(24, kSignedBig, 2)},
               {Pcm(32, kFloatLittle, 2), {8, 16}, Pcm(16, kSignedLittle, 2)},
               {Pcm(32, kFloatLittle, 2), {16, 32}, Pcm(32, kFloatLittle, 2)}};
  for (const auto& c : cases) {
    SCOPED_TRACE(&c - cases);
    const AudioClient audio;
    audio.Convert(c.before, c.before);
    // Saved before any depth is restricted, so it still holds the old one.
    const Bytes stored = audio.Flat();
    // Leaves linear PCM, whose last format is kept for the way back.
    audio.Set('osbd', Coded('ima4', 2));
    EXPECT_EQ(audio.Set('crb#', c.allowed), kSuccess);
    // Only linear PCM is allowed now, which forces the output back to it.
    EXPECT_EQ(audio.Set('crf#', Ids{'lpcm'}), kSuccess);
    EXPECT_EQ(audio.Output(), c.after);
    // Lifts the restriction, as 'ima4' could not be set otherwise.
    audio.Set('crf#', Ids{});
    audio.Set('osbd', Coded('ima4', 2));
    // Stored values obey the allowed depths too: the 16 bits of the first case come back as 24.
    EXPECT_EQ(audio.SetFlat(stored), kSuccess);
    EXPECT_EQ(audio.Output(), c.after);
  }
}

TEST_F(StdAudioProperties, ListsWhatCanBeChosen) {
  const AudioClient audio;
  EXPECT_EQ(audio.List<u32>('acf#'),
            Ids({'lpcm', 'alaw', 'aac ', 'ima4', 'KOV3', 'KOV6', 'alac', 'QDM2', 'ulaw'}));
  EXPECT_EQ(audio.List<u32>('apb#'), Ids({8, 16, 24, 32}));
  EXPECT_EQ(audio.List<u32>('apl#').size(), 48u);
  EXPECT_EQ(audio.Set('crf#', Ids{'ulaw', 'aac ', 'ima4'}), kSuccess);
  EXPECT_EQ(audio.Set('crr#', Rates{22050, 96000}), kSuccess);
  // The lower end comes from the client, the upper one from what the codec offers.
  EXPECT_EQ(audio.List<f64>('apr#'), Rates({22050, 48000}));
  EXPECT_EQ(audio.Set('!vbr', u8{1}), kSuccess);
  // 'aac ' drops out as a format of variable rate. The rest keeps the order of the full list
  // above, not the order in which the client named it.
  EXPECT_EQ(audio.List<u32>('acf#'), Ids({'ima4', 'ulaw'}));

  const auto name = [&](FourCC id, i32 index) {
    const OwnedKW<KWArray> names(audio.Get<KWArray>(id));
    // The array only lends its entries, so the string is retained before an owner takes it that
    // will release it.
    return TextOf(OwnedKW<KWString>(
        static_cast<KWString>(KWObjectRetain(KWArrayValueAt(names.get(), index)))));
  };
  // Names run parallel to the formats: index 1 is 'ulaw' in the shortened list.
  EXPECT_EQ(name('cnm#', 1), "mu-Law 2:1");
  EXPECT_EQ(name('pln#', 1), "Mono");
}

TEST_F(StdAudioProperties, ACodecKeepsItsSettingsWhileItsFormatStays) {
  const AudioClient audio;
  audio.Convert(Pcm(24, kSignedBig, 2), Coded('aac ', 2));
  EXPECT_EQ(audio.Info('cdst').flags, 362u);
  EXPECT_TRUE(audio.Get<u8>('fexf'));
  const Bytes usual = audio.List('kuki');
  // Taken at the usual bit rate, so its cookie still stands for 128000 after the changes that
  // follow.
  const OwnedHandle description(audio.Get<Handle>('osdh'));
  EXPECT_EQ(audio.SetKilobits("64"), kSuccess);
  EXPECT_EQ(audio.SetKilobits("none"), kBadParameter);
  // Another number of input channels must not throw away the codec's settings, since the output
  // stays the same.
  EXPECT_EQ(audio.Set('isbd', Pcm(24, kSignedBig, 6)), kSuccess);
  EXPECT_EQ(audio.Get<u32>('brat'), 64000u);
  // The earlier cookie brings the earlier bit rate back with it.
  EXPECT_EQ(audio.Set('kuki', usual), kSuccess);
  EXPECT_EQ(audio.Get<u32>('brat', 'otac'), 128000u);

  EXPECT_EQ(audio.SetKilobits("64"), kSuccess);
  EXPECT_EQ(audio.Set('osdh', description.Get()), kSuccess);
  EXPECT_EQ(audio.Get<u32>('brat', 'otac'), 128000u) << "the description's cookie holds";
  EXPECT_EQ(audio.Set('osbd', Coded('alac', 2)), kSuccess);
  // 3 stands for a source of 24 bits, which is the depth of the input.
  EXPECT_EQ(audio.Output().formatFlags, 3u);
  // The cookie belonged to 'aac ' and must not survive the change to 'alac'.
  EXPECT_EQ(audio.List('kuki'), Bytes());
}

TEST_F(StdAudioProperties, AacKeepsTheSettingsWithWhichAFileDescribesIt) {
  const AudioClient first, second;
  first.Set('osbd', Coded('aac ', 2));
  first.SetKilobits("64");
  // Builds the chain of atoms that a file keeps in the 'wave' extension: the format, the 'esds'
  // atom and an empty atom that ends it.
  AtomBuilder chain;
  chain.Add('frma', CopyOf(BytesOfValue(SwapBytes(FourCC{'mp4a'}))));
  chain.Open('esds');
  // An 'esds' atom begins with four bytes for version and flags, before the descriptor itself.
  chain.Append(0u);
  chain.Append(first.List('kuki'));
  chain.Close();
  chain.Add(0, {});
  const OwnedHandle description(first.Get<Handle>('osdh'));
  HostSoundDescriptionAddExtension(description.Get(), NewHandle(chain.Bytes()).Get(), 'wave');
  EXPECT_EQ(second.Set('osdh', description.Get()), kSuccess);
  // Shows that the settings came out of the extension, as a codec left to itself uses 128000.
  EXPECT_EQ(second.Get<u32>('brat', 'otac'), 64000u);
  // The same description also has to yield a cookie when it describes the input.
  EXPECT_EQ(second.Set('isdh', description.Get()), kSuccess);
  EXPECT_FALSE(second.List('ikki').empty());
}

TEST_F(StdAudioProperties, DescriptionsCarryFormatAndLayout) {
  for (const auto& [format, tag] : {std::pair{Pcm(24, kSignedLittle, 1), kMono},
                                    std::pair{Pcm(16, kSignedBig, 6, 96000), kSurround}}) {
    const AudioClient first, second;
    // Only the input is set; the output follows it in both clients, which is why it can be
    // compared with the same format.
    first.Set('isbd', format);
    first.Set('icly', LayoutOfTag(tag));
    EXPECT_EQ(second.Set('isdh', OwnedHandle(first.Get<Handle>('isdh')).Get()), kSuccess);
    EXPECT_EQ(second.Output(), format);
    EXPECT_EQ(second.State(), first.State());
  }
}

TEST_F(StdAudioProperties, AnnouncesEachChangeOnce) {
  const AudioClient audio;
  AudioListener listener(audio);
  audio.Set('isbd', Pcm(16, kSignedLittle, 1));
  // Mono makes another stream of both sides, so 'kuki', 'ikki' and 'cdst' are announced although
  // no cookie is there to differ.
  EXPECT_EQ(listener.Take(), Heard({'isbd', 'ikki', 'osbd', 'clay', 'kuki', 'cdst', 'apl#'}));
  // Neither call changes a value that can be heard: the first only marks the output as chosen, the
  // second repeats the quality in force.
  audio.Set('osbd', audio.Output());
  audio.Set('qlty', 64);
  EXPECT_EQ(listener.Take(), Heard());
  audio.Set('qlty', 127);
  // The quality can alter what the codec offers, so 'cdst' goes with it.
  EXPECT_EQ(listener.Take(), Heard({'qlty', 'cdst'}));
  audio.Set('osbd', Pcm(16, kSignedLittle, 1, 0));
  // The rate stays the same in numbers but now follows the input, and that alone must announce
  // 'osbd'.
  EXPECT_EQ(listener.Take(), Heard({'osbd', 'reco'}));
  audio.Set('osbd', Coded('ulaw', 1, 0));
  EXPECT_EQ(listener.Take(), Heard({'osbd', 'opn?', 'kuki', 'cdst', 'avb#', 'apb#', 'avl#'}));
  audio.Set('xprc', settings::DialogClient{nullptr, nullptr, &listener, {1, 'A'}});
  audio.SetBytes('xprc', {});
  // Setting and clearing are two changes, and the multiset counts both.
  EXPECT_EQ(listener.Take(), Heard({'xprc', 'xprc'}));
  EXPECT_EQ(CallStdAudioAddListener(audio, 'scda', 'brat', nullptr, nullptr), -2053);
}

TEST_F(StdAudioProperties, AListenerMaySetPropertiesAndLeave) {
  // Each call raises the value and sets it again, which announces it again. The rounds run in the
  // loop of Announce, so a thousand of them do not nest.
  static constexpr PropertyListenerProc kCountUp = [](Instance audio, FourCC, FourCC, void* self) {
    i32 count = 0;
    CallComponentGetProperty(audio, 'scda', 'pref', sizeof count, &count, nullptr);
    // Leaves before the last set, which then has nobody to tell, so the value ends at exactly
    // 1000.
    if (++count == 1000)
      CallStdAudioRemoveListener(audio, 'scda', 'pref', *static_cast<PropertyListenerProc*>(self),
                                 self);
    CallComponentSetProperty(audio, 'scda', 'pref', sizeof count, &count);
  };
  // Its address also serves as refCon: the callback needs its own pointer to remove itself.
  PropertyListenerProc listener = kCountUp;
  const AudioClient audio;
  EXPECT_EQ(CallStdAudioAddListener(audio, 'scda', 'pref', listener, &listener), kSuccess);
  EXPECT_EQ(audio.Set('pref', 0), kSuccess);
  EXPECT_EQ(audio.Get<i32>('pref'), 1000);
}

TEST_F(StdAudioProperties, Summary) {
  const AudioClient audio;
  // An output rate of 0 is what the summary calls recommended.
  audio.Convert(Pcm(16, kSignedBig, 1), Coded('aac ', 1, 0));
  const std::string expected =
      "Format: AAC\rChannels: Mono\rSample rate: Recommended\rBit rate: About 128 kbit/s\r";
  KWString string = nullptr;
  EXPECT_EQ(CallStdCompressionGetDescriptionString(audio, &string), kSuccess);
  EXPECT_EQ(TextOf(OwnedKW<KWString>(string)), expected);
  FailEachAllocation([&] {
    // Starts as a pointer that is no handle, so a failing call that left it untouched would be
    // noticed.
    Handle text = reinterpret_cast<Handle>(1);
    const ComponentResult result = CallStdCompressionGetSettingsDescription(audio, &text);
    const Bytes bytes = CopyOf(HandleBytes(OwnedHandle(text).Get()));
    EXPECT_EQ(std::string(bytes.begin(), bytes.end()), result ? "" : expected);
    return static_cast<Status>(result);
  });
}

TEST_F(StdAudioProperties, PrintsItsChainWhenAskedTo) {
  // On only while the client is created: the instance has to remember it after the preference is
  // off again.
  StandInSetPreference("StdAudioDebug", 1);
  const AudioClient audio;
  StandInSetPreference("StdAudioDebug", 0);
  testing::internal::CaptureStderr();
  // Two channels into one make the chain print a mix with its gains as well as the map of the
  // input channels.
  audio.Convert(Pcm(16, kSignedBig, 2), Coded('ulaw', 1));
  const std::string printed = testing::internal::GetCapturedStderr();
  for (const char* text : {"StdAudio  inDesc:", "StdAudio outDesc:", "in[01]:\t(0.500)\t",
                           "StdAudio inConverter (Map): { 0, 1 }", "(SYNCHRONIZE ASBD)"})
    EXPECT_NE(printed.find(text), std::string::npos) << text << " in " << printed;
}

TEST_F(StdAudioProperties, AnotherRateWithoutMemoryLosesNoCookie) {
  const AudioClient audio;
  audio.Convert(Pcm(16, kSignedBig, 2), Coded('QDM2', 2, 44100));
  FailEachAllocation([&] {
    StreamFormatRecord format = audio.Output();
    // Flips between two rates, so that each run asks for a real change whatever the run before
    // left behind. The old rate is kept for comparison.
    const f64 before = std::exchange(format.sampleRate, format.sampleRate == 44100 ? 22050 : 44100);
    const ComponentResult result = audio.Set('osbd', format);
    // Stops the failures first, because the checks below need memory themselves.
    StandInFailAllocation(-1);
    EXPECT_EQ(audio.Output().sampleRate, result ? before : format.sampleRate);
    // The cookie has to be there after success and failure alike.
    EXPECT_FALSE(audio.List('kuki').empty()) << result;
    return static_cast<Status>(result);
  });
}

TEST_F(StdAudioProperties, AChangeOfChannelsWithoutMemoryChangesNothing) {
  const AudioClient audio;
  audio.Convert(Pcm(16, kSignedBig, 2), Coded('aac ', 2));
  audio.SetKilobits("64");
  FailEachAllocation([&] {
    const ComponentResult result = audio.Set('isbd', Pcm(16, kSignedBig, 6));
    // The input must have either all of the change or none of it.
    EXPECT_EQ(audio.Get<StreamFormatRecord>('isbd').channelsPerFrame, result ? 2u : 6u);
    // Asks the converter itself: its 64000 must survive a failed rebuilding as well as a
    // successful one.
    EXPECT_EQ(audio.Get<u32>('brat', 'otac'), 64000u);
    return static_cast<Status>(result);
  });
}

}  // namespace
}  // namespace stdaudio
