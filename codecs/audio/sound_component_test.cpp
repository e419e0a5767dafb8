/*
 * Checks how opened components answer calls other than those for sound: which selectors they take
 * themselves, refuse or hand on, and what they do with information records. OpenChain puts the
 * component in front of the fixture's source, which notes the calls handed on to it in
 * source.selectors and answers them with source.result. An odd result such as 77 thus shows that
 * an answer came from the source. The loops count on Reopen for an empty list, but set
 * source.result back by hand.
 */
#include <string>

#include "codecs/audio/sound_chain_testing.h"
#include "support/code_text.h"

namespace audio {
namespace {

constexpr FourCC kConverters[][2] = {
    {'scom', 'fl32'}, {'scom', 'fl64'}, {'scom', 'in24'}, {'scom', 'in32'}, {'scom', 'ima4'},
    {'scom', 'KOV3'}, {'scom', 'KOV6'}, {'scom', 'alaw'}, {'scom', 'ulaw'}, {'sdec', 'fl32'},
    {'sdec', 'fl64'}, {'sdec', 'in24'}, {'sdec', 'in32'}};
constexpr FourCC kBlockDecoders[] = {0x6D730011, 0x6D730002};

class SoundComponent : public SoundChainTest {
 protected:
  // Invokes by bare number and without parameters, so that selectors can be tried for which no
  // named call is used here.
  ComponentResult Send(i16 selector) {
    ComponentParamBlock block{0, 0, selector, {}};
    return HostComponentInvoke(component, &block);
  }
  void Reopen(FourCC type, FourCC subtype) {
    HostComponentCloseInstance(component);
    OpenChain(type, subtype);
  }
};

TEST_F(SoundComponent, ConvertersSpeakForThemselvesAndHandOnHighSelectors) {
  for (const auto& [type, subtype] : kConverters) {
    Reopen(type, subtype);
    EXPECT_EQ(CallComponentVersion(component), 0x00010115);
    EXPECT_EQ(CallComponentCanDo(component, -4), 0x00010115);
    for (const i16 own : {-1, -2, -3, 2, 3, 4, 5, 259, 260, 262, 264})
      EXPECT_EQ(CallComponentCanDo(component, own), 1) << own;
    source.result = 77;
    // 255 is the last number refused and 256 the first one handed on; the component's own ones
    // above that, such as 259, are gaps in the list further down.
    for (const i16 refused : {-7, -6, -5, 0, 1, 6, 255}) {
      EXPECT_EQ(CallComponentCanDo(component, refused), 0) << refused;
      EXPECT_EQ(Send(refused), kSelectorUnsupported) << refused;
    }
    EXPECT_TRUE(source.selectors.empty());
    for (const i16 handedOn : {256, 257, 258, 261, 263, 265, 300}) {
      // CanDo denies what only the source can do, though the call itself gets through. The
      // question is not passed on either: its selector, -3, is missing from the list below.
      EXPECT_EQ(CallComponentCanDo(component, handedOn), 0) << handedOn;
      EXPECT_EQ(Send(handedOn), 77) << handedOn;
    }
    EXPECT_EQ(source.selectors, (std::vector<i16>{256, 257, 258, 261, 263, 265, 300}));
    source.result = 0;
  }
}

TEST_F(SoundComponent, BlockDecodersSpeakForTheirSource) {
  for (const FourCC format : kBlockDecoders) {
    Reopen('sdec', format);
    EXPECT_EQ(CallComponentVersion(component), 0x00010013);
    for (const i16 own : {-1, -2, -3, -4, 2, 4, 5, 259, 260, 262, 264})
      EXPECT_EQ(CallComponentCanDo(component, own), 1) << own;
    EXPECT_TRUE(source.selectors.empty());
    source.result = 77;
    // Unlike the converters, these pass the question on, so the answer is the source's 77 and -3
    // comes first in the list below.
    EXPECT_EQ(CallComponentCanDo(component, 257), 77);
    // The border runs elsewhere than for the converters: 256 is refused here, while -7, 6 and 255
    // go to the source.
    for (const i16 refused : {-6, -5, 0, 1, 3, 256})
      EXPECT_EQ(Send(refused), kSelectorUnsupported) << refused;
    for (const i16 handedOn : {-7, 6, 255, 257, 300}) EXPECT_EQ(Send(handedOn), 77) << handedOn;
    EXPECT_EQ(source.selectors, (std::vector<i16>{-3, -7, 6, 255, 257, 300}));
    source.result = 0;
  }
}

TEST_F(SoundComponent, ForwardsWhatItDoesNotKnow) {
  for (const auto& [type, subtype] : kConverters) {
    Reopen(type, subtype);
    source.result = -77;
    u32 value = 0;
    EXPECT_EQ(CallSoundComponentGetInfo(component, 0, 'xxxx', &value), -77);
    EXPECT_EQ(CallSoundComponentSetInfo(component, 0, 'xxxx', &value), -77);
    EXPECT_EQ(CallSoundComponentStopSource(component, 1, 2), -77);
    EXPECT_EQ(CallSoundComponentStartSource(component, 0, nullptr, 0), -77);
    EXPECT_EQ(source.selectors, (std::vector<i16>{259, 260, 262, 264}));
    source.result = 0;

    HostComponentCloseInstance(component);
    // Opened without a source, the component has nobody to ask and must answer by itself. It goes
    // into the fixture's member so that the next Reopen closes it.
    component = HostComponentOpenDefault(type, subtype);
    EXPECT_EQ(CallSoundComponentGetInfo(component, 0, 'xxxx', &value), -231);
    EXPECT_EQ(CallSoundComponentSetInfo(component, 0, 'xxxx', &value), -231);
  }
}

TEST_F(SoundComponent, RefusesRecordsThatAreNotThere) {
  std::vector<std::array<FourCC, 2>> components{{'scom', 'QDM2'}, {'sdec', 'dvca'}};
  for (const FourCC format : kBlockDecoders) components.push_back({'sdec', format});
  for (const auto& [type, subtype] : kConverters) components.push_back({type, subtype});
  for (const auto& [type, subtype] : components) {
    SCOPED_TRACE(CodeText(subtype));
    Reopen(type, subtype);
    for (const FourCC record : {'wave', 'evaw', 'cmfa', 'flap'}) {
      if (record == 'evaw' && type == 'sdec') continue;  // its source's
      EXPECT_EQ(CallSoundComponentSetInfo(component, 0, record, nullptr), kBadParameter);
      EXPECT_EQ(CallSoundComponentGetInfo(component, 0, record, nullptr), kBadParameter);
    }
  }
}

TEST_F(SoundComponent, AnswersItsPacketLayout) {
  // The block sizes follow from the formats: 1024 bytes of IMA ADPCM are a 4-byte header with one
  // sample and 1020 bytes of two, 2041 in all; 256 bytes of MS ADPCM are a 7-byte header with two
  // samples and 249 bytes of two, 500 in all.
  const struct {
    FourCC type, format;
    i16 id;
    u16 samples, bytes, sampleBytes;
  } cases[] = {{'scom', 'fl64', -1, 1, 8, 2},
               {'sdec', 'in24', -1, 1, 3, 2},
               {'scom', 'ima4', -1, 64, 34, 2},
               {'scom', 'KOV3', 3, 6, 2, 1},
               {'scom', 'KOV6', 4, 6, 1, 1},
               {'scom', 'alaw', -1, 1, 1, 2},
               {'sdec', 0x6D730011, -1, 2041, 1024, 2},
               {'sdec', 0x6D730002, -1, 500, 256, 2}};
  for (const auto& c : cases) {
    Reopen(c.type, c.format);
    // The size of 100 must come back as the record's 20. 4711 marks bytesPerFrame, which encoders
    // leave alone and decoders fill in, here for one channel.
    PacketFormatInfo info{100, 0, 0, 0, 0, 4711, 0, 0};
    EXPECT_EQ(CallSoundComponentGetInfo(component, 0, 'cmfa', &info), 0);
    EXPECT_EQ(info.recordSize, 20u);
    EXPECT_EQ(info.format, c.format);
    EXPECT_EQ(info.compressionId, c.id);
    EXPECT_EQ(info.samplesPerPacket, c.samples);
    EXPECT_EQ(info.bytesPerPacket, c.bytes);
    EXPECT_EQ(info.bytesPerSample, c.sampleBytes);
    EXPECT_EQ(info.bytesPerFrame, c.type == 'scom' ? 4711 : c.bytes);
  }
}

}  // namespace
}  // namespace audio
