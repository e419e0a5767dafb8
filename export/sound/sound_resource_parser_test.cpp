/*
 * Tests the parser on hand-made resources and on headers that the host writes. The hand-made ones
 * cover each kind of header, damage, missing data and compressions that need the host; the others
 * show that parser and host agree on offsets and frame counts. Parse leaves its result in sound_,
 * which the checks then read.
 */
#include "export/sound/sound_resource_parser.h"

#include "codecs/audio/sound_resource_testing.h"
#include "host/handle_bytes.h"
#include "standin/host_testing.h"

namespace exporting {
namespace {

constexpr std::endian kBig = std::endian::big, kLittle = std::endian::little;

class SoundResourceParser : public HostTest {
 protected:
  Status Parse(const std::vector<u8>& bytes, std::endian order = kLittle) {
    // The handle lives only until the call is over. The result can still be read because it holds
    // numbers and no pointers into the resource.
    return ParseSoundResourceHeader(NewHandle(bytes).Get(), order, sound_);
  }
  // In the accepted cases 0xFF goes with plain sound and 0xFE with a compression id or a named
  // format.
  static HandMadeSound Long(u8 encoding, u32 channels, u16 bits, i16 id = 0, FourCC format = 0) {
    return {.encoding = encoding,
            .channels = channels,
            .sampleSize = bits,
            .format = format,
            .compressionId = id};
  }

  ResourceSound sound_{};
};

// Against the first case, the second has one more modifier of 6 bytes and two more commands of 8,
// which moves the data from 42 to 64. With id 0 the named format does not decide: 'ima4' at 8 bits
// is read as 'raw '. Stereo 'ima4' under id -1 is looked up, and takes 2 * 34 = 68 bytes for 64
// samples.
TEST_F(SoundResourceParser, DescribesEachKindOfHeader) {
  const struct {
    HandMadeSound made;
    std::endian order;
    FourCC format;
    u32 bytesPerFrame, samplesPerFrame, dataOffset;
  } kCases[] = {
      {{}, kLittle, 'raw ', 1, 1, 42},
      {{.modifiers = 2, .commands = {3, 0x8051, 0x8050}}, kBig, 'raw ', 1, 1, 64},
      {{.resourceFormat = 2, .modifiers = -7, .commands = {0x8050}}, kBig, 'raw ', 1, 1, 36},
      {Long(0xFF, 2, 8), kLittle, 'raw ', 2, 1, 84},
      {Long(0xFF, 2, 16), kLittle, 'sowt', 4, 1, 84},
      {Long(0xFF, 2, 16), kBig, 'twos', 4, 1, 84},
      {Long(0xFE, 2, 8, 3), kBig, 'KOV3', 4, 6, 84},
      {Long(0xFE, 1, 8, 4), kBig, 'KOV6', 1, 6, 84},
      {Long(0xFE, 1, 8, 0, 'ima4'), kLittle, 'raw ', 1, 1, 84},
      {Long(0xFE, 1, 16, 0, 'sowt'), kBig, 'twos', 2, 1, 84},
      {Long(0xFE, 1, 16, 0, 'twos'), kLittle, 'twos', 2, 1, 84},
      {Long(0xFE, 2, 16, -1, 'ima4'), kBig, 'ima4', 68, 64, 84},
  };
  for (const auto& c : kCases) {
    SCOPED_TRACE(&c - kCases);
    HandMadeSound made = c.made;
    made.frames = 3;
    // Enough for 3 of the largest frames, 3 * 68 = 204 bytes, so the header's count is what limits
    // the result.
    made.data.resize(1000);
    ASSERT_EQ(Parse(made.Bytes(), c.order), kSuccess);
    const SoundFormatDesc d = sound_.description;
    // 0x56220000 is 22050 Hz in 16.16.
    EXPECT_EQ(std::tuple(+d.size, +d.format, +d.sampleRate, +d.compressionId),
              std::tuple(36u, c.format, 0x56220000u, 0));
    EXPECT_EQ(std::tuple(u32(d.channels), u16(d.sampleSize)),
              std::tuple(c.made.channels, c.made.sampleSize));
    EXPECT_EQ(std::tuple(sound_.frames, sound_.bytesPerFrame, sound_.samplesPerFrame),
              std::tuple(3u, c.bytesPerFrame, c.samplesPerFrame));
    EXPECT_EQ(sound_.dataOffset, c.dataOffset);
  }
}

// Two of these fail by their frame size: 7 bits make 0 whole bytes, and 0x80000001 channels of 2
// bytes exceed 32 bits. A modifier count of -1 is refused here, though -7 passes above under
// resource format 2.
TEST_F(SoundResourceParser, RefusesWhatIsNoSoundOrIsCutShort) {
  for (const HandMadeSound& made :
       {HandMadeSound{.resourceFormat = 3}, HandMadeSound{.modifiers = -1},
        HandMadeSound{.commands = {}}, HandMadeSound{.commands = {1, 2}}, Long(1, 1, 8),
        Long(0xFF, 0, 16), Long(0xFF, 1, 7), Long(0xFF, 0x80000001, 16)})
    EXPECT_EQ(Parse(made.Bytes()), kBadParameter);
  EXPECT_EQ(ParseSoundResourceHeader(nullptr, kBig, sound_), kBadParameter);

  for (std::vector<u8> bytes : {HandMadeSound{}.Bytes(), Long(0xFF, 1, 16).Bytes()}) {
    // Parsing the whole first shows that the later refusals come from the shortening alone. Lost
    // sound would merely lower the frame count, so these resources must end with their headers.
    EXPECT_EQ(Parse(bytes), kSuccess);
    while (!bytes.empty()) {
      bytes.pop_back();
      EXPECT_EQ(Parse(bytes), kBadParameter) << bytes.size();
    }
  }
}

TEST_F(SoundResourceParser, CountsOnlyTheWholeFramesThatAreThere) {
  HandMadeSound made = Long(0xFF, 2, 16);
  made.frames = 0x40000001;  // 4 bytes, when counted in 32 bits
  // Two whole frames of 4 bytes, with 3 bytes left over that must not count.
  made.data.resize(11);
  ASSERT_EQ(Parse(made.Bytes()), kSuccess);
  EXPECT_EQ(sound_.frames, 2u);
}

TEST_F(SoundResourceParser, NeedsTheHostForOtherCompressions) {
  EXPECT_EQ(Parse(Long(0xFE, 1, 16, -1, 'what').Bytes()), kSoundFormatUnknown);
  // 8 lacks the bit for looking up headers, so even 'ima4' is refused, while id 3 parses by the
  // fixed rules. The 12 set at the end has that bit again.
  StandInSetCapability('snd ', 8);
  EXPECT_EQ(Parse(Long(0xFE, 1, 16, -2, 'ima4').Bytes()), kSoundFormatUnknown);
  EXPECT_EQ(Parse(Long(0xFE, 1, 8, 3).Bytes()), kSuccess);
  StandInSetCapability('snd ', 12);
}

TEST_F(SoundResourceParser, ReadsBackWhatTheHostWrites) {
  const struct {
    FourCC format, described;
    i16 channels, bits, headerLength;
    u32 frames;
  } kCases[] = {{'raw ', 'raw ', 1, 8, 42, 136}, {'NONE', 'raw ', 2, 8, 84, 68},
                {'twos', 'twos', 1, 8, 84, 136}, {'twos', 'twos', 2, 16, 84, 34},
                {'sowt', 'sowt', 1, 16, 84, 68}, {'KOV3', 'KOV3', 2, 8, 84, 34},
                {'ima4', 'ima4', 2, 16, 84, 2},  {'ulaw', 'ulaw', 1, 16, 84, 136}};
  // The frames are the 136 bytes of sound divided by the frame size: 34 for 16-bit stereo, 2 for
  // stereo 'ima4' with its 68 bytes. The order passed in must make no difference, even for 16-bit
  // samples.
  for (const auto& c : kCases)
    for (const std::endian order : {kBig, kLittle}) {
      SCOPED_TRACE(&c - kCases);
      // 300 bytes leave room for the longest header, 84, and all 136 bytes of sound. The fill
      // value shows whether the host wrote past its header.
      const OwnedHandle resource = NewHandle(std::vector<u8>(300, 0xEE));
      i16 length = 0;
      ASSERT_EQ(HostSoundWriteHeader(resource.Get(), c.channels, 48000u << 16, c.bits, c.format, 60,
                                     136, &length),
                kSuccess);
      ASSERT_EQ(ParseSoundResourceHeader(resource.Get(), order, sound_), kSuccess);
      const SoundFormatDesc d = sound_.description;
      EXPECT_EQ(std::tuple(+d.format, i16(d.channels), i16(d.sampleSize), +d.sampleRate),
                std::tuple(c.described, c.channels, c.bits, 48000u << 16));
      EXPECT_EQ(length, c.headerLength);
      EXPECT_EQ(std::tuple(sound_.dataOffset, sound_.frames), std::tuple(u32(length), c.frames));
      EXPECT_EQ(HandleBytes(resource.Get())[length], 0xEE) << "the sound stays";
    }
}

TEST_F(SoundResourceParser, TheHostLeavesAHeaderToCompleteForAFormatThatItDoesNotKnow) {
  const OwnedHandle resource = NewHandle({});
  u32 offset = 0;
  EXPECT_EQ(HostSoundFindHeader(resource.Get(), &offset), kBadParameter);
  i16 length = 0;
  EXPECT_EQ(HostSoundWriteHeader(resource.Get(), 1, 8000u << 16, 16, 'what', 60, 9, &length),
            kSoundFormatUnknown);
  // Despite the error the empty handle has grown to 84 bytes, with a header that can be found 20
  // bytes in.
  EXPECT_EQ(HostSoundFindHeader(resource.Get(), &offset), kSuccess);
  EXPECT_EQ(std::tuple(offset, +length, HostHandleSize(resource.Get())), std::tuple(20u, 84, 84u));
}

}  // namespace
}  // namespace exporting
