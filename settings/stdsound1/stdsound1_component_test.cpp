#include <algorithm>

#include "host/sound.h"
#include "settings/atom_group.h"
#include "settings/record_chain.h"
#include "settings/settings_testing.h"
#include "support/atoms.h"

namespace {

using Bytes = std::vector<u8>;

// Makes 30 bytes: 12 for the format, 10 for the two-byte 'enda' and 8 for the empty atom that ends
// the chain.
Bytes LittleEndianChoice(FourCC format) {
  AtomBuilder atoms;
  atoms.Open('frma');
  atoms.Append(format);
  atoms.Close();
  atoms.Add('enda', Bytes{0, 1});
  atoms.Add(0, {});
  return atoms.Bytes();
}

class StdSound1 : public SettingsTest {
 protected:
  StdSound1() { kind_ = 'soun'; }

  void ChooseLittleFloats() {
    Set('ssct', FourCC{'fl32'});
    Set('ssrt', 48000u << 16);
    Set('sscc', u16{1});
    SetBytes('cdec', LittleEndianChoice('fl32'));
  }
  bool Offers(FourCC format) {
    // The codes come back as raw bytes, so the format is put into the same form before the search.
    const Bytes codes = GetBytes('avai');
    return !std::ranges::search(codes, settings::BytesOfValue(format)).empty();
  }
};

TEST_F(StdSound1, TakesOnlyWhatCanBeMade) {
  EXPECT_EQ(Summary(),
            "Format: Uncompressed\rSample rate: 44.1 kHz\rSample size: 16 bits\rChannels: 2\r");
  EXPECT_EQ(Set('ssss', u16{12}), kBadParameter);
  EXPECT_EQ(Set('sscc', u16{3}), kBadParameter);
  EXPECT_EQ(Set('avai', Handle{}), kInformationUnsupported);
  for (const FourCC format : {'twos', 'sowt', 'NONE'}) EXPECT_EQ(Set('ssct', format), 0);
  // The loop ended with 'NONE', which is stored as 'raw '.
  EXPECT_EQ(Get<FourCC>('ssct'), FourCC{'raw '});
  ChooseLittleFloats();
  // The refused format takes the codec settings with it but leaves 'fl32' chosen, as the summary
  // below shows.
  EXPECT_EQ(Set('ssct', FourCC{'what'}), kNoHandler);
  EXPECT_EQ(Get<Handle>('cdec'), nullptr);
  // The highest 16.16 rate is just under 65536 Hz, and its text is cut to 65.535 kHz, not rounded
  // up.
  Set('ssrt', 0xFFFFFFFF);
  EXPECT_TRUE(Summary().starts_with("Format: 32-bit floating point\rSample rate: 65.535 kHz\r"));
}

TEST_F(StdSound1, StoresItsChoiceInBothForms) {
  // Four records of 12, 10, 10 and 12 bytes, and 4 zero bytes at the end.
  EXPECT_EQ(GetBytes('ssta').size(), 48u);
  ChooseLittleFloats();
  // Equal to the rate, so no 'ssir' record may show up in the bytes below.
  Set('ssir', 48000u << 16);
  const Bytes flat = GetBytes('ssta');
  std::string digits;
  for (const u8 byte : flat)
    digits += {"0123456789abcdef"[byte >> 4], "0123456789abcdef"[byte & 15]};
  // Record sizes count their own 8-byte header and are little-endian, so 0c000000 is 12. The atoms
  // inside 'cdec' keep big-endian sizes, such as 0000000c.
  EXPECT_EQ(
      digits,
      "0c00000074727373000080bb0a0000007373737310000a0000006363737301000c0000007463737332336c66"
      "26000000636564630000000c66726d61666c33320000000a656e64610001000000080000000000000000");
  Set('ssta', Handle{});
  EXPECT_EQ(Get<FourCC>('ssct'), FourCC{'twos'});
  EXPECT_EQ(SetBytes('ssta', flat), 0);
  EXPECT_EQ(GetBytes('ssta'), flat);
  // Now differs from the rate, which gives the container an input rate to bring back.
  Set('ssir', 22050u << 16);
  ExpectContainerComesBack();
}

TEST_F(StdSound1, FlatSettingsAreNotTrusted) {
  ChooseLittleFloats();
  const Bytes flat = GetBytes('ssta');
  // Cuts the chain at every length from 0 up to one byte short; the check after the loop proves
  // that no refusal touched the settings.
  for (std::size_t size = 0; size < flat.size(); ++size)
    EXPECT_EQ(SetBytes('ssta', std::span(flat).first(size)), kBadParameter) << size;
  EXPECT_EQ(GetBytes('ssta'), flat);

  settings::RecordBuilder crafted;
  // Types that are no part of the stored settings must be passed over, so the chain cannot set a
  // format list.
  for (const FourCC type : {'ctyl', 'ssta', 'xprc'}) crafted.Add(type, Bytes(64, 0x41));
  // Two bytes where four belong, so the default rate has to remain.
  crafted.AddValue('ssrt', u16{7});
  crafted.AddValue('ssct', FourCC{'what'});
  // Follows the refused format, and must be dropped all the same. The size is then 48 again, that
  // of plain defaults.
  crafted.Add('cdec', LittleEndianChoice('what'));
  EXPECT_EQ(SetBytes('ssta', crafted.Bytes()), 0);
  EXPECT_EQ(GetBytes('ssta').size(), 48u);
  EXPECT_EQ(Get<u32>('ssrt'), 44100u << 16);
  EXPECT_EQ(Get<Handle>('ctyl'), nullptr);
}

TEST_F(StdSound1, DropsStoredCodecSettingsOfAnotherFormat) {
  Bytes backwards = LittleEndianChoice('in24');
  // Spoils the size of the first atom, so that the walk cannot get to the format. Such a chain is
  // kept as it is, although its bytes hold 'in24' and the format chosen is 'fl32'.
  StoreBig(backwards.data(), 0xFFFFFFF8);
  struct Case {
    FourCC format;
    Bytes stored;
    bool kept;
  };
  for (const Case& c :
       {Case{'fl32', LittleEndianChoice('fl32'), true},
        Case{'fl32', LittleEndianChoice('in24'), false},
        Case{'ima4', LittleEndianChoice('ima4'), false},
        Case{'what', LittleEndianChoice('what'), false}, Case{'fl32', backwards, true}}) {
    OwnedHandle container;
    HostAtomContainerCreate(container.Out());
    settings::AtomGroupWriter atoms(container.Get(), 'soun');
    atoms.AddBig('ssct', c.format);
    atoms.Add('cdec', c.stored);
    EXPECT_EQ(CallStdCompressionSetSettingsAtoms(settings_, container.Get()), 0);
    EXPECT_EQ(GetBytes('cdec'), c.kept ? c.stored : Bytes{});
  }
}

TEST_F(StdSound1, OffersTheCompressorsThatItsClientAllows) {
  const ComponentSpec search{'scom', 'ulaw', 0, 0, 0};
  const Component codec = HostComponentNextMatch(0, &search);
  // Each flag hides the format until the permission that belongs to it is set.
  for (const auto& [flags, permission] : {std::pair<u8, FourCC>{2, 'cvbr'}, {8, 'rcok'}}) {
    const u8 published[8] = {0, 0, 0, 0, 0, 0, 0, flags};
    StandInPublishResource(codec, 'snfo', 1, sizeof published, published);
    EXPECT_FALSE(Offers('ulaw'));
    Set(permission, u8{1});
    EXPECT_TRUE(Offers('ulaw'));
  }
  StandInPublishResource(codec, 'snfo', 1, 0, nullptr);
  SetBytes('ctyl', settings::BytesOfValue(FourCC{'alaw'}));
  EXPECT_EQ(GetBytes('avai').size(), 4u);
  EXPECT_TRUE(Offers('alaw'));
}

TEST_F(StdSound1, ItsChoiceMakesTheHostWriteLittleEndianFloats) {
  ChooseLittleFloats();
  SoundBufferRecord from{}, to{};
  from.format = 'sowt';
  to.format = Get<FourCC>('ssct');
  from.channels = to.channels = Get<u16>('sscc');
  from.sampleSize = to.sampleSize = Get<u16>('ssss');
  from.sampleRate = to.sampleRate = Get<u32>('ssrt');
  SoundConverter converter = nullptr;
  ASSERT_EQ(HostSoundConversionOpen(&from, &to, &converter), kSuccess);
  EXPECT_EQ(HostSoundConversionSetSetting(converter, 'evaw', GetBytes('cdec').data()), kSuccess);
  HostSoundConversionBegin(converter);
  const i16 samples[] = {16384, -8192, 1};
  std::vector<f32> made(3);
  u32 frames = 0, bytes = 0;
  EXPECT_EQ(HostSoundConversionRun(converter, samples, 3, made.data(), &frames, &bytes), kSuccess);
  // The samples divided by 32768: 16384 gives 0.5, -8192 gives -0.25 and 1 gives 2 to the power of
  // -15. Comparing them as floats in memory also proves the byte order on a little-endian machine.
  EXPECT_EQ(made, (std::vector<f32>{0.5f, -0.25f, 0x1p-15f}));
  HostSoundConversionClose(converter);
}

}  // namespace
