/*
 * Tests the format and layout properties through the host's own calls, as a client would use them.
 * Ask wraps the pair of calls for size and value and turns a refusal into an empty list, so the
 * tables of cases can write a missing answer as {}. Further tests cover byte order, the comparison
 * of records and the chunk headers of AIFF files.
 */
#include <span>

#include "host/memory.h"
#include "host/owned_keelwork.h"
#include "standin/sound/audio_testing.h"

namespace {

using AudioFormats = HostTest;
using Layout = ChannelLayoutRecord;
using Words = std::vector<u32>;

// Empty when the property fails.
template <class Item, class Specifier>
std::vector<Item> Ask(FourCC id, const Specifier& specifier) {
  u32 size = 0;
  if (HostAudioFormatPropertySize(id, sizeof specifier, &specifier, &size) != kSuccess) return {};
  std::vector<Item> answer(size / sizeof(Item));
  // Once a size has been given, reading has to succeed. A failure here counts against the test
  // instead of passing for a missing property.
  EXPECT_EQ(HostAudioFormatReadProperty(id, sizeof specifier, &specifier, &size, answer.data()), 0);
  return answer;
}

Layout Tagged(u32 tag, u32 bitmap = 0) { return {tag, bitmap, 0, {}}; }
// Tag 0 says that the descriptions count, here a single one.
Layout Labelled(u32 label) { return {0, 0, 1, {{label, 0, {}}}}; }

// What is offered can be opened, with the packets that the table names.
TEST_F(AudioFormats, AgreeWithTheConverters) {
  const Words ids = Ask<u32>('acof', 0);
  ASSERT_EQ(ids, Words({'lpcm', 'ulaw', 'alaw', 'ima4', 'KOV3', 'KOV6', 'alac', 'aac ', 'QDM2'}));
  // Leaves out the first id and the last: 7 of the 9 remain, from 'ulaw' to 'aac '.
  for (const FourCC id : std::span(ids).subspan(1, ids.size() - 2)) {
    StreamFormatRecord format = Coded(id, 2);
    // 'flst' returns a completed copy, while 'fmti' completes the record in place. The list is
    // asked for first, while the record is still incomplete, and both results have to agree.
    const auto list = Ask<FormatListItem>('flst', FormatListSpecifier{format, nullptr, 0});
    u32 size = sizeof format;
    ASSERT_EQ(HostAudioFormatReadProperty('fmti', 0, nullptr, &size, &format), kSuccess);
    ASSERT_EQ(list.size(), 1u);
    EXPECT_EQ(StreamFormatRecord{list[0].format}, format);
    const bool varies = id == 'alac' || id == 'aac ';
    // One property is asked with a bare id and the next with a whole record, so both kinds of
    // specifier are tried.
    EXPECT_EQ(Ask<u32>('fvbr', id), Words{varies});
    EXPECT_EQ(Ask<u32>('fexf', format), Words{varies});
    // Without a fixed packet size there is nothing to compare the converted bytes with.
    if (varies) continue;
    // Two channels of 16 bits take 4 bytes a frame, so this is the input for exactly one packet.
    const std::vector<u8> silence(4 * format.framesPerPacket);
    EXPECT_EQ(Converted(Pcm(16, kSignedBig, 2), format, silence).size(), format.bytesPerPacket);
  }
  EXPECT_EQ(Ask<u32>('avnc', Coded('lpcm', 0)), Words{0xFFFFFFFF});
  EXPECT_EQ(Ask<u32>('avnc', Coded('ima4', 0)), Words({1, 2}));
  EXPECT_EQ(Ask<f64>('aesr', FourCC{'aac '}), std::vector<f64>({8000, 48000}));
  // FormatProperty has no case for 'aecl', so the property has to fail.
  EXPECT_TRUE(Ask<u32>('aecl', Coded('aac ', 2)).empty());
  // If the property fails, at(0) throws on the empty list instead of reading past it.
  const OwnedKW<KWString> name(Ask<KWString>('fnam', Coded('lpcm', 0)).at(0));
  EXPECT_TRUE(KWObjectsEqual(name.get(), KWStringFromLiteral("Linear PCM")));
}

TEST_F(AudioFormats, KnowTheChannelsOfEachKindOfLayout) {
  // An empty tag list means that 'cmpt' must fail: labels 5 and 6 from bitmap 0x30 are not those
  // of a usual or discrete layout with two channels.
  const struct {
    Layout layout;
    Words tag, labels;
  } cases[] = {
      {Tagged(Layout::kMono), {Layout::kMono}, {3}},
      {Tagged(Layout::kDiscrete | 2), {Layout::kDiscrete | 2}, {0x10000, 0x10001}},
      {Tagged(108 << 16 | 4), {108 << 16 | 4}, {1, 2, 3, 0x10003}},
      {Tagged(Layout::kByBitmap, 3), {Layout::kStereo}, {1, 2}},
      {Tagged(Layout::kByBitmap, 0x30), {}, {5, 6}},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(Ask<u32>('nchm', c.layout), Words{static_cast<u32>(c.labels.size())});
    EXPECT_EQ(Ask<u32>('cmpt', c.layout), c.tag);
    Layout* expanded = nullptr;
    ASSERT_EQ(HostChannelLayoutExpand(&c.layout, &expanded), kSuccess);
    Words labels;
    for (const ChannelDescription& channel :
         std::span(+expanded->descriptions, expanded->descriptionCount))
      labels.push_back(channel.label);
    EXPECT_EQ(labels, c.labels);
    // Each pass gets a block of its own from the expansion, so it is released before the next.
    HostBlockRelease(expanded);
  }
  // This count times 20 bytes for a description is 4294967300, or 4 more than 2^32. In 32 bits the
  // product would shrink to 4 and seem to fit, so the property has to refuse the layout.
  EXPECT_TRUE(Ask<u32>('nchm', Layout{0, 0, 0x0CCCCCCD, {}}).empty());
}

TEST_F(AudioFormats, MapLevelsByLabel) {
  // The levels stand row by row, one row for each input: stereo into three channels gives 1, 0, 0
  // and then 0, 1, 0. Empty levels mean a refusal, because one side has no names and an input
  // would be heard nowhere.
  const struct {
    Layout from, to;
    std::vector<f32> levels;
  } cases[] = {
      {Tagged(Layout::kStereo), Tagged(Layout::kMono), {0.5, 0.5}},
      {Tagged(Layout::kDiscrete | 2), Tagged(Layout::kMono), {0.5, 0.5}},
      {Labelled(ChannelDescription::kDiscrete | 1), Tagged(Layout::kMono), {0.5}},
      {Tagged(Layout::kMono), Tagged(Layout::kStereo), {1, 1}},
      {Labelled(ChannelDescription::kRight), Tagged(Layout::kStereo), {0, 1}},
      {Tagged(Layout::kStereo), Tagged(113 << 16 | 3), {1, 0, 0, 0, 1, 0}},
      {Tagged(Layout::kByBitmap, 0x3F),
       Tagged(Layout::kStereo),
       {1, 0, 0, 1, 0.707f, 0.707f, 0, 0, 0.707f, 0, 0, 0.707f}},
      {Tagged(Layout::kDiscrete | 2), Tagged(Layout::kDiscrete | 3), {1, 0, 0, 0, 1, 0}},
      {Tagged(Layout::kDiscrete | 3), Tagged(Layout::kDiscrete | 2), {}},
      {Tagged(Layout::kStereo), Tagged(Layout::kDiscrete | 3), {}},
      {Labelled(ChannelDescription::kUnknown), Tagged(Layout::kStereo), {}},
  };
  for (const auto& c : cases)
    EXPECT_EQ(Ask<f32>('mmap', LayoutPairSpecifier{&c.from, &c.to}), c.levels);
}

TEST_F(AudioFormats, SwapAndCompareRecords) {
  Layout layout = Labelled(ChannelDescription::kLeft);
  const Layout same = layout, other = Labelled(ChannelDescription::kRight);
  // The header takes 12 bytes and the one description 20, so 31 bytes cut the layout short.
  EXPECT_EQ(HostLayoutSwapToBig(&layout, 31), kBadParameter);
  EXPECT_EQ(HostLayoutSwapToBig(&layout, 32), kSuccess);
  // Label 1 in big endian order, read back on a little endian machine.
  EXPECT_EQ(layout.descriptions[0].label, 0x01000000u);
  EXPECT_EQ(HostLayoutSwapFromBig(&layout, 32), kSuccess);
  EXPECT_TRUE(HostLayoutsEqual(&layout, 32, &same, 32));
  EXPECT_FALSE(HostLayoutsEqual(&layout, 32, &other, 32));
  EXPECT_FALSE(HostLayoutsEqual(&layout, 32, nullptr, 0));
  const Layout stereo = Tagged(Layout::kStereo), withBitmap = Tagged(Layout::kStereo, 9);
  // The sizes differ on purpose: a tag that says all needs only the 12 bytes of the header, and
  // the bitmap beside it is ignored.
  EXPECT_TRUE(HostLayoutsEqual(&stereo, 12, &withBitmap, 32));

  StreamFormatRecord format{};
  HostFillCanonicalFormat(&format, 44100, 2);
  EXPECT_TRUE(HostFormatIsCanonical(&format));
  // The canonical format keeps its channels apart, so interleaving them has to end the match.
  HostPcmFormatMakeInterleaved(&format);
  EXPECT_FALSE(HostFormatIsCanonical(&format));
  HostFormatSwapToBig(&format);
  const u8 begins[] = {0x40, 0xE5, 0x88, 0x80, 0, 0, 0, 0, 'l', 'p',
                       'c',  'm',  0,    0,    0, 9, 0, 0, 0,   8};
  // Compares only the first 20 bytes of the record, as far as the expected bytes go.
  EXPECT_EQ(std::memcmp(&format, begins, sizeof begins), 0);
}

TEST_F(AudioFormats, TurnTheRecordsOfAiffFiles) {
  // The chunk is 30 bytes long with no gaps between its members, and its size member says 0x16, or
  // 22, which leaves out the 8 bytes of id and size. The ids are turned like other numbers and
  // then read as text, while the bytes 9 and 8 of the rate keep their order.
  AiffCommonChunkExt chunk{{'COMM', 0x16, 2, 0x01020304, 16, {9, 8}}, 'ima4'};
  HostRuntimeCommonChunkExtToBigEndian(&chunk);
  EXPECT_EQ(std::memcmp(&chunk, "COMM\0\0\0\x16\0\2\1\2\3\4\0\x10\x09\x08\0\0\0\0\0\0\0\0ima4", 30),
            0);
  AiffSoundDataHeader header{'SSND', 1, 2, 3};
  HostRuntimeSoundDataHeaderToBigEndian(&header);
  EXPECT_EQ(std::memcmp(&header, "SSND\0\0\0\1\0\0\0\2\0\0\0\3", 16), 0);
}

}  // namespace
