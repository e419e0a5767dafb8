/*
 * Checks the parts of the model that work on plain values: rate ranges, layout lists, the choice
 * of a tag, and cookies. Larger sets of cases stand in tables that a loop runs through, and a
 * failure prints the index of its row, counted from 0. Cookies are put together by the Atoms
 * helper.
 */
#include <gtest/gtest.h>

#include "settings/stdaudio/model/cookies.h"
#include "settings/stdaudio/model/layouts.h"
#include "settings/stdaudio/model/rates_and_depths.h"
#include "support/atoms.h"

namespace stdaudio {
namespace {

using Tags = std::vector<u32>;

// The low 16 bits are the number of channels, so these two have 4 and 6.
constexpr u32 kMono = ChannelLayoutRecord::kMono, kStereo = ChannelLayoutRecord::kStereo,
              kQuad = 108 << 16 | 4, kSurround = 121 << 16 | 6;

// The closing atom of type 0 ends the walk through the chain.
Bytes Atoms(std::initializer_list<std::pair<FourCC, std::string>> atoms) {
  AtomBuilder builder;
  for (const auto& [type, data] : atoms) builder.Add(type, Bytes(data.begin(), data.end()));
  builder.Add(0, {});
  return builder.Bytes();
}

TEST(StdAudioModel, IntersectsRangesWithoutOverlap) {
  const auto bounds = [](const RateRanges& ranges) { return ListOf<f64>(BytesOfList(ranges)); };
  EXPECT_EQ(bounds(Intersect({{8000, 48000}}, {{22050, 96000}})), std::vector({22050.0, 48000.0}));
  // The range 1 to 10 gives 1 to 5, goes on from 5.01, and gives 5.01 to 10. The range 20 to 30
  // meets only 4 to 22, and what is left from 22.01 meets nothing. The overlap of the first two
  // restrictions does not show in the result.
  EXPECT_EQ(bounds(Intersect({{1, 10}, {20, 30}}, {{0, 5}, {4, 22}, {40, 50}})),
            std::vector<f64>({1, 5, 5.01, 10, 20, 22}));
  EXPECT_TRUE(Intersect({{1, 10}}, {{11, 12}}).empty());
}

TEST(StdAudioModel, FindsTheNearestRate) {
  EXPECT_EQ(NearestRate({{8000, 48000}}, 12345), 12345);
  EXPECT_EQ(NearestRate({{8000, 48000}}, 50000), 48000);
  // Both 11025 and 44100 are 16537.5 away, and the lower one wins because only a strictly nearer
  // rate replaces it.
  EXPECT_EQ(NearestRate({{8000, 11025}, {44100, 48000}}, 27562.5), 11025);
  // No standard rate lies between 100 and 200.
  EXPECT_EQ(NearestRate({{100, 200}}, 300), 0);
}

TEST(StdAudioModel, ListsLayouts) {
  const CodecLayouts two{{kMono, kStereo}, false, {1, 2}}, any{{kMono, kStereo, kQuad}, false, {}},
      own{{kStereo, kQuad}, true, {}};
  const LayoutFacts three{3, std::nullopt}, stereo{2, kStereo};
  // Row 0 keeps stereo for a mono input. Rows 1 and 2 differ only in the inputs: a custom layout
  // of three channels applies to three, not to two. In row 3 the custom layout is stereo, which
  // the list already has. The last row adds neither discrete nor custom tags, as the encoders' own
  // are the only ones.
  const struct {
    const CodecLayouts& codec;
    Tags allowed;
    std::optional<LayoutFacts> custom;
    u32 inputs;
    Tags available, applicable;
  } cases[] = {
      {any, {}, {}, 1, {kAnyDiscrete, kMono, kStereo, kQuad}, {kAnyDiscrete, kMono, kStereo}},
      {any, {0, kStereo}, three, 3, {0, kStereo}, {0, kStereo}},
      {any, {0, kStereo}, three, 2, {0, kStereo}, {kStereo}},
      {any, {0, kStereo}, stereo, 2, {kStereo}, {kStereo}},
      {any, {kQuad, kAnyDiscrete | 6}, three, 2, {kAnyDiscrete | 6, kQuad}, {kAnyDiscrete | 6}},
      {two, {0, kAnyDiscrete | 6, kMono}, three, 6, {kMono}, {kMono}},
      {own, {}, three, 3, {kStereo, kQuad}, {kStereo}},
  };
  for (const auto& c : cases) {
    Choices<u32> layouts{c.allowed, {}, {}};
    ListLayouts(c.codec, c.custom, c.inputs, layouts);
    EXPECT_EQ(layouts.available, c.available) << &c - cases;
    EXPECT_EQ(layouts.applicable, c.applicable) << &c - cases;
  }
}

TEST(StdAudioModel, NeverChoosesALayoutWithoutChannels) {
  EXPECT_EQ(NearestTag(Tags{kAnyDiscrete, kStereo, kQuad}, 3, false), kStereo);
  EXPECT_EQ(NearestTag(Tags{kAnyDiscrete, kStereo, kQuad}, 3, true), kAnyDiscrete | 3);
  // Two and four channels are equally far from three, and the discrete tag gives way.
  EXPECT_EQ(NearestTag(Tags{kAnyDiscrete | 2, kQuad}, 3, true), kQuad);
  // Surround is five channels off but still wins, as the two tags before it count no channels.
  EXPECT_EQ(NearestTag(Tags{0, kAnyDiscrete, kSurround}, 1, false), kSurround);
  // Discrete ones are taken though they may not be kept, because nothing else is listed.
  EXPECT_EQ(NearestTag(Tags{kAnyDiscrete}, 2, false), kAnyDiscrete | 2);
  EXPECT_EQ(NearestTag(Tags{}, 2, true), std::nullopt);
}

TEST(StdAudioModel, ReadsWhoseACookieIs) {
  // The length is given because the text starts with a zero byte, where a plain literal would end.
  const std::string little("\0\1", 2);
  // The first atom claims 0xFFFFFFF8 bytes where 16 exist. The walk must still end, and with no
  // format named the cookie fits.
  const Bytes endless = {0xFF, 0xFF, 0xFF, 0xF8, 'f', 'r', 'e', 'e', 0, 0, 0, 0, 0, 0, 0, 0};
  const struct {
    Bytes cookie;
    FourCC format;
    bool fits, saysLittleEndian;
  } cases[] = {
      {{}, 'ima4', false, false},
      {{1, 2, 3}, 'QDM2', true, false},
      {Atoms({{'frma', "QDM2"}}), 'QDM2', true, false},
      {Atoms({{'frma', "QDM2"}}), 'alac', false, false},
      {Atoms({{'QDCA', "1234"}}), 'QDM2', false, false},
      {Atoms({{'frma', "mp4a"}}), 'aac ', true, false},
      {Atoms({{'frma', "mp4a"}}), 'alac', false, false},
      {Atoms({{'frma', "in24"}}), 'lpcm', true, false},
      {Atoms({{'frma', "ulaw"}, {'enda', little}}), 'lpcm', false, false},
      {Atoms({{'frma', "in24"}, {'enda', little}}), 'lpcm', false, true},
      {endless, 'aac ', true, false},
  };
  for (const auto& c : cases) {
    const CookieReading reading = ReadCookie(c.cookie, c.format);
    EXPECT_EQ(reading.fits, c.fits) << &c - cases;
    EXPECT_EQ(reading.saysLittleEndian, c.saysLittleEndian) << &c - cases;
  }
}

TEST(StdAudioModel, FindsThePartsOfACookie) {
  // The quality is four big-endian bytes, 96. The four dots fill the place of the bytes that are
  // cut off before the payload.
  const std::pair<FourCC, std::string> quality{'srcq', {0, 0, 0, 96}}, descriptor{'esds', "....ab"};
  const Bytes aac = Atoms({{'frma', "mp4a"}, descriptor, quality});
  EXPECT_EQ(CopyOf(PartsOfCookie(aac).payload), Bytes({'a', 'b'}));
  EXPECT_EQ(PartsOfCookie(aac).converterQuality, 96u);
  // The foreign name stops the walk before the other two atoms, so the whole cookie is the payload
  // and no quality is found.
  const Bytes other = Atoms({{'frma', "QDM2"}, descriptor, quality});
  EXPECT_EQ(CopyOf(PartsOfCookie(other).payload), other);
  EXPECT_FALSE(PartsOfCookie(other).converterQuality);
}

}  // namespace
}  // namespace stdaudio
