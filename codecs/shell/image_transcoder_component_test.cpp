/*
 * Tests the transcoders between Motion JPEG A and B and between two raw RGB layouts, both through
 * the host's transcode calls and by calling the components directly. Describe builds a source
 * description, and Transcode takes one frame through begin, convert, release and end, which leaves
 * the tests to compare bytes and descriptions. Failed allocations are injected just before the
 * call that has to cope with them.
 */
#include <gtest/gtest.h>

#include <cstring>

#include "codecs/jpeg/motion_jpeg_field_testing.h"
#include "host/image_transcoder_calls.h"
#include "host/images.h"
#include "host/owned_handle.h"
#include "standin/host_testing.h"

// The transcoders as the host's clients see them.

namespace {

using Bytes = std::vector<u8>;

class ImageTranscoders : public HostTest {
 protected:
  static ImageFormatDesc& In(const OwnedHandle& description) {
    return DescriptionOf(description.Get());
  }

  static OwnedHandle Describe(FourCC codecType, i16 width, i16 height, i16 depth) {
    OwnedHandle description(HostHandleNewZeroedA(sizeof(ImageFormatDesc)));
    ImageFormatDesc& desc = In(description);
    desc.size = sizeof desc;
    desc.codecType = codecType;
    desc.vendor = 'test';
    desc.width = width;
    desc.height = height;
    desc.depth = depth;
    // A Pascal string: the length byte 4 and four characters, 5 bytes in all.
    std::memcpy(desc.name, "\4test", 5);
    return description;
  }

  // One frame through a transcoder of its own; empty when it is refused.
  static Bytes Transcode(const OwnedHandle& source, FourCC target, const Bytes& frame,
                         OwnedHandle* targetDescription) {
    Transcoder transcoder = nullptr;
    EXPECT_EQ(HostImageTranscodeBegin(&transcoder, source.Get(), target, targetDescription->Out(),
                                      nullptr, 0),
              kSuccess);
    void* data = nullptr;
    u32 size = 0;
    const Status status = HostImageTranscodeFrame(transcoder, frame.data(),
                                                  static_cast<u32>(frame.size()), &data, &size);
    EXPECT_EQ(status, data ? kSuccess : kDamagedData);
    const u8* bytes = static_cast<const u8*>(data);
    // Copied before the release gives the block back. After a refusal data is null and size still
    // 0, which makes this an empty vector.
    const Bytes converted(bytes, bytes + size);
    EXPECT_EQ(HostImageTranscodeFrameRelease(transcoder, data), kSuccess);
    EXPECT_EQ(HostImageTranscodeEnd(transcoder), kSuccess);
    return converted;
  }
};

TEST_F(ImageTranscoders, ConvertMotionJpegBothWays) {
  // The samples wrap at 256: at x 31, y 15 and channel 2 the sum of 356 becomes 100.
  const Bytes frame = jpeg::TestField{.width = 32, .height = 16, .channels = 3}.Make(
      [](int x, int y, int channel) { return static_cast<u8>(9 * x + 5 * y + channel); });
  OwnedHandle inB, inA;
  const Bytes b = Transcode(Describe('mjpa', 32, 16, 24), 'mjpb', frame, &inB);
  EXPECT_EQ(In(inB).codecType, FourCC{'mjpb'});
  EXPECT_EQ(In(inB).vendor, FourCC{'brnl'});
  // \15 is octal for 13, the length of the Pascal string, so 14 bytes cover the length and the
  // text.
  EXPECT_EQ(0, std::memcmp(In(inB).name, "\15Motion JPEG B", 14));
  EXPECT_EQ(In(inB).width, 32);

  const Bytes a = Transcode(inB, 'mjpa', b, &inA);
  EXPECT_EQ(In(inA).codecType, FourCC{'mjpa'});
  const DecodedJpeg decoded = DecodeJpeg(a);
  EXPECT_EQ(decoded.complaint, "");
  EXPECT_TRUE(decoded.rgb == DecodeJpeg(frame).rgb);
  EXPECT_TRUE(Transcode(inB, 'mjpa', frame, &inA).empty()) << "a format A frame";

  // Frames whose field sizes do not hold: of one maker, and only of its early versions.
  Bytes early = b;
  // The 32-bit number at byte 8 of a format B frame is its field size, and 1 can't be true of this
  // one.
  StoreBig(&early[8], u32{1});
  struct Case {
    FourCC vendor;
    i16 version, revision;
    bool converts;
  };
  // The border lies between 2.2 and 2.3. 1.9 passes, so the version counts before the revision.
  // 1.0 of 'brnl' is older still, yet refused, because the vendor differs.
  for (const Case& c :
       {Case{'rop1', 1, 9, true}, Case{'rop1', 2, 2, true}, Case{'rop1', 2, 3, false},
        Case{'rop1', 3, 0, false}, Case{'brnl', 1, 0, false}}) {
    In(inB).vendor = c.vendor;
    In(inB).version = c.version;
    In(inB).revision = c.revision;
    EXPECT_EQ(!Transcode(inB, 'mjpa', early, &inA).empty(), c.converts)
        << c.version << "." << c.revision;
  }
}

TEST_F(ImageTranscoders, TurnRawRgbAround) {
  const Bytes frame{1, 2, 3, 4, 5, 6, 7, 8};
  OwnedHandle upsideDown, back;
  // Two rows of one 4-byte pixel each. The lower row comes first and the bytes within a pixel are
  // reversed, so 5 6 7 8 arrives at the front as 8 7 6 5.
  const Bytes turned = Transcode(Describe('raw ', 1, 2, 32), 'WRAW', frame, &upsideDown);
  EXPECT_EQ(turned, Bytes({8, 7, 6, 5, 4, 3, 2, 1}));
  EXPECT_EQ(In(upsideDown).codecType, FourCC{'WRAW'});
  EXPECT_EQ(In(upsideDown).vendor, FourCC{'test'});
  EXPECT_EQ(Transcode(upsideDown, 'raw ', turned, &back), frame);
  EXPECT_EQ(In(back).codecType, FourCC{'raw '});
  // The description calls for 1 x 2 pixels of 4 bytes, so 7 bytes are one too few.
  EXPECT_TRUE(Transcode(upsideDown, 'raw ', Bytes(7), &back).empty());

  // Memory that is short in one place is taken from another.
  Transcoder transcoder = nullptr;
  ASSERT_EQ(HostImageTranscodeBegin(&transcoder, upsideDown.Get(), 'raw ', back.Out(), nullptr, 0),
            kSuccess);
  void* data = nullptr;
  u32 size = 0;
  // Set after the begin call, so that the allocation that fails belongs to the frame call.
  StandInFailAllocation(0);
  EXPECT_EQ(HostImageTranscodeFrame(transcoder, turned.data(), 8, &data, &size), kSuccess);
  EXPECT_EQ(HostImageTranscodeFrameRelease(transcoder, data), kSuccess);
  EXPECT_EQ(HostImageTranscodeEnd(transcoder), kSuccess);
}

// The description that a caller lends must stay as it is, above all when it can't be copied.
TEST_F(ImageTranscoders, LeaveTheSourceDescriptionAlone) {
  for (const auto& [from, to] :
       {std::pair<FourCC, FourCC>('mjpa', 'mjpb'), {'mjpb', 'mjpa'}, {'raw ', 'WRAW'}}) {
    const OwnedHandle source = Describe(from, 16, 16, 24);
    const ImageFormatDesc before = In(source);
    const ComponentSpec search{'imtc', from, to, 0, 0};
    const Instance transcoder = HostComponentOpenInstance(HostComponentNextMatch(0, &search));
    OwnedHandle target;
    StandInFailAllocation(0);
    // The same call is made twice: out of memory it must leave target null, and the failure must
    // not keep the next attempt on this instance from succeeding.
    EXPECT_EQ(CallImageTranscoderBegin(transcoder, source.Get(), target.Out(), nullptr, 0),
              kOutOfMemory);
    EXPECT_FALSE(target);
    EXPECT_EQ(0, std::memcmp(&before, &In(source), sizeof before));
    EXPECT_EQ(CallImageTranscoderBegin(transcoder, source.Get(), target.Out(), nullptr, 0),
              kSuccess);
    EXPECT_EQ(0, std::memcmp(&before, &In(source), sizeof before));
    HostComponentCloseInstance(transcoder);
  }
}

TEST_F(ImageTranscoders, AreFoundByBothCodecTypes) {
  Transcoder transcoder = nullptr;
  OwnedHandle target;
  // Each pair shares one type with a transcoder tested above, 'mjpb' as the target or 'mjpa' as
  // the source, so a match on one type alone would show up here.
  for (const auto& [from, to] : {std::pair<FourCC, FourCC>('jpeg', 'mjpb'), {'mjpa', 'jpeg'}})
    EXPECT_EQ(HostImageTranscodeBegin(&transcoder, Describe(from, 16, 16, 24).Get(), to,
                                      target.Out(), nullptr, 0),
              kCodecCannotDo);
}

TEST_F(ImageTranscoders, AnswerErrorsWithoutLeavingMemoryBehind) {
  const Bytes frame(100);
  const ComponentSpec search{'imtc', 'mjpb', 'mjpa', 0, 0};
  const Instance transcoder = HostComponentOpenInstance(HostComponentNextMatch(0, &search));
  void* converted = nullptr;
  u32 size = 0;
  // No begin call comes first here. A length of 0 is answered as the caller's error, not as
  // damaged data.
  EXPECT_EQ(CallImageTranscoderConvert(transcoder, frame.data(), 0, &converted, &size),
            kBadParameter);
  StandInFailAllocation(0);
  EXPECT_EQ(CallImageTranscoderConvert(transcoder, frame.data(), 100, &converted, &size),
            kOutOfMemory);
  EXPECT_EQ(CallImageTranscoderDisposeData(transcoder, nullptr), kSuccess);
  HostComponentCloseInstance(transcoder);
}

}  // namespace
