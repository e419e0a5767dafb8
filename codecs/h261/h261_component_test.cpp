/*
 * Drives the H.261 compressor through the host's component calls and judges the coded bytes by
 * running them through the reference decoder and taking the PSNR against the source. The main
 * fixture shares one request, one image description and one output buffer: Prepare puts a size in
 * the description and makes the precompress call, Compress codes a frame, and Coded cuts the
 * buffer to the size left in the description. The codec answers in fields of the same request, so
 * the order of calls within a test matters. The last test reaches the codec through the settings
 * component instead.
 */
#include "codecs/decompressor_testing.h"
#include "codecs/h261/reference_decoder_testing.h"
#include "codecs/macroblocks/pictures_testing.h"
#include "settings/settings_testing.h"

namespace h261 {
namespace {

using film::Film;
using film::Frame;
using macroblocks::SourceFormat;
using reference::h261::Decoder;
using Bytes = std::vector<u8>;

PixMap MapOf(Frame& frame, FourCC format = 32) {
  return ::MapOf(frame.bytes, format, static_cast<i16>(frame.width),
                 static_cast<i16>(frame.height));
}

// Of the worst plane.
f64 Psnr(const reference::Planes& decoded, const Frame& source) {
  const reference::Planes planes = CopyOf(macroblocks::Converted(source));
  f64 worst = 99;
  for (int p = 0; p < 3; ++p) worst = std::min(worst, macroblocks::Psnr(decoded[p], planes[p]));
  return worst;
}

// A compressor and what the host would ask it with.
class H261Compressor : public HostTest {
 protected:
  void SetUp() override {
    HostTest::SetUp();
    ASSERT_EQ(HostComponentOpenDefaultOut('imco', 'h261', &codec_), kSuccess);
    description_.Reset(HostHandleNewZeroedChecked(sizeof(ImageFormatDesc)));
    request_.description = description_.Get();
    request_.capabilities = &capabilities_;
    request_.data = buffer_.data();
    request_.conditionFlags = FrameCompressRequest::kFirstBand | FrameCompressRequest::kLastBand;
    request_.spatialQuality = 512;
  }
  void TearDown() override {
    HostComponentCloseInstance(codec_);
    description_.Reset(nullptr);
    HostTest::TearDown();
  }

  ImageFormatDesc& Description() { return DescriptionOf(description_.Get()); }

  ComponentResult Prepare(int width, int height) {
    Description().width = static_cast<i16>(width);
    Description().height = static_cast<i16>(height);
    // Cleared because the codec answers here, and a size left over from an earlier call could pass
    // for a new request to scale.
    request_.scaledWidth = request_.scaledHeight = 0;
    return CallImageCodecPreCompress(codec_, &request_);
  }

  ComponentResult Compress(const PixMap& source, i32 number) {
    request_.source = source;
    request_.frameNumber = number;
    // The codec overwrites this with its answer, 0 or 512 in these tests, so it is set afresh for
    // each frame.
    request_.temporalQuality = 300;
    return CallImageCodecBandCompress(codec_, &request_);
  }

  std::span<const u8> Coded() { return std::span(buffer_).first(Description().dataSize); }

  Instance codec_ = 0;
  OwnedHandle description_;
  BandCapabilities capabilities_{};
  FrameCompressRequest request_{};
  // Four bytes for each pixel of the larger picture, 405504 in all.
  Bytes buffer_ = Bytes(4 * 352 * 288);
};

template <i16 Selector>
ComponentResult CallWithoutParameters(Instance codec) {
  return ComponentCall<Selector, ComponentResult(Instance)>{}(codec);
}

TEST_F(H261Compressor, RefusesWhatDecompressorsDo) {
  EXPECT_EQ(CallWithoutParameters<7>(codec_), kSuccess);
  EXPECT_EQ(CallComponentSetTarget(codec_, codec_), kSelectorUnsupported);
  EXPECT_EQ(CallImageCodecBeginFrame(codec_), kSelectorUnsupported);
  EXPECT_EQ(CallComponentCanDo(codec_, 517), 1);  // the base codec's answer
  EXPECT_EQ(CallComponentCanDo(codec_, 11), 0);

  const i32 allocations = StandInAllocationCount();
  // Selector -1, sent directly to the instance that is already open, has to succeed without
  // allocating anything more.
  EXPECT_EQ((ComponentCall<-1, ComponentResult(Instance, Instance)>{}(codec_, codec_)), kSuccess);
  EXPECT_EQ(StandInAllocationCount(), allocations);
}

TEST_F(H261Compressor, AsksForRoomForAWholePicture) {
  // Rects are top, left, bottom, right. The first is 320 x 240 and needs 320 * 240 * 4 = 307200
  // bytes. The next two are tiny, so the picture that holds them decides: 176 * 144 = 25344, but a
  // width of 177 already takes 352 * 288 = 101376. The last would need over four billion bytes and
  // is held to INT32_MAX.
  for (const auto& [rect, expected] : {std::pair<Rect, u32>{{10, 20, 250, 340}, 307200},
                                       {{0, 0, 12, 16}, 25344},
                                       {{0, 0, 2, 177}, 101376},
                                       {{0, 0, 32767, 32767}, INT32_MAX}}) {
    u32 size = 0;
    EXPECT_EQ(CallImageCodecMaxCompressionSize(codec_, nullptr, &rect, 24, 512, &size), kSuccess);
    EXPECT_EQ(size, expected);
  }
}

TEST_F(H261Compressor, HasLargeSourcesScaledAndRefusesEmptyOnes) {
  // Zeros mean that no scaling is asked for. 720 x 480 is limited by its width: 480 * 352 / 720 is
  // 234.67, cut to 234. 300 x 400 is limited by its height: 300 * 288 / 400 = 216. The extreme
  // shapes would lose their short side altogether, so it is held at 1.
  for (const auto& [width, height, scaledWidth, scaledHeight] : {std::array{720, 480, 352, 234},
                                                                 {352, 288, 0, 0},
                                                                 {300, 400, 216, 288},
                                                                 {1, 32767, 1, 288},
                                                                 {32767, 1, 352, 1}}) {
    ASSERT_EQ(Prepare(width, height), kSuccess);
    EXPECT_EQ(capabilities_.flags, scaledWidth != 0 ? 0x801020u : 0x1020u);
    EXPECT_EQ(capabilities_.wantedDepth, 32);
    EXPECT_EQ(capabilities_.bandIncrement, height);
    EXPECT_EQ(std::pair(+request_.scaledWidth, +request_.scaledHeight),
              std::pair(scaledWidth, scaledHeight));
  }
  EXPECT_EQ(Prepare(400, 0), kBadParameter);
  EXPECT_EQ(Prepare(-1, 10), kBadParameter);
}

TEST_F(H261Compressor, TakesYuvAsItIs) {
  for (const auto& [code, format] : {std::pair<FourCC, SourceFormat>{'yuvs', SourceFormat::kYuvs},
                                     {'yuvu', SourceFormat::kYuvu}}) {
    Frame frame = InFormat(Film(64, 48, 0), format);
    // The precompress call looks at the source's pixel format, so the map has to be in the request
    // before Prepare.
    request_.source = MapOf(frame, code);
    ASSERT_EQ(Prepare(64, 48), kSuccess);
    EXPECT_EQ(+request_.preferredFormat, code);
    EXPECT_EQ(capabilities_.wantedDepth, 0);
    ASSERT_EQ(Compress(MapOf(frame, code), 0), kSuccess);
    EXPECT_GT(Psnr(Decoder().Decode(Coded()).planes, frame), 38);
  }
  request_.source.pixelFormat = 0;
  ASSERT_EQ(Prepare(64, 48), kSuccess);
  EXPECT_EQ(+request_.preferredFormat, 0u);
  EXPECT_EQ(capabilities_.wantedDepth, 32);
}

TEST_F(H261Compressor, ReadsAPartOfAVeryWideMap) {
  const Frame part = Film(32, 16, 0);
  // A row of 9000 pixels takes at least 36000 bytes, more than a signed 16-bit rowBytes can hold,
  // so the true length goes into the extension and rowBytes keeps only its flag. Noise surrounds
  // the part at row 3, column 8968, so reading from anywhere else would ruin the PSNR.
  Frame wide = film::Noise(9000, 19, 1);
  macroblocks::Copy(part.Pixels().bytes,
                    {&wide.bytes[3 * wide.RowBytes() + 4 * 8968], wide.RowBytes()}, part.RowBytes(),
                    16);
  PixMapExtension extension{sizeof extension, 0, 0, wide.RowBytes()};
  PixMap map = MapOf(wide);
  map.rowBytes = static_cast<i16>(PixMap::kIsPixelMap);
  map.extension = &extension;
  map.bounds = {3, 8968, 19, 9000};
  // The map, not the description, says how much there is to read.
  ASSERT_EQ(Prepare(100, 100), kSuccess);
  ASSERT_EQ(Compress(map, 0), kSuccess);
  EXPECT_GT(Psnr(Decoder().Decode(Coded()).planes, part), 38);
}

TEST_F(H261Compressor, TellsTheKindOfEachFrame) {
  Frame frame = Film(64, 48, 0);
  const auto answers = [&](i32 number) {
    EXPECT_EQ(Compress(MapOf(frame), number), kSuccess);
    return std::pair<Fixed, u32>(+request_.similarity, +request_.temporalQuality);
  };
  // Similarity is 16.16 fixed point: 0 for a key frame, 128 for a predicted one and 255 for an
  // empty one.
  const std::pair<Fixed, u32> key{0, 0}, predicted{0x800000, 512}, empty{0xFF0000, 512};
  ASSERT_EQ(Prepare(64, 48), kSuccess);
  EXPECT_EQ(answers(100), key);
  // A description of 60 x 40 still goes into the 176 x 144 picture, so prediction can go on. A
  // height of 145 needs the larger picture, and with it a new key frame.
  ASSERT_EQ(Prepare(60, 40), kSuccess);
  EXPECT_EQ(answers(101), predicted);
  ASSERT_EQ(Prepare(176, 145), kSuccess);
  EXPECT_EQ(answers(102), key);

  DataRateParams limit{.dataRate = 0,
                       .dataOverrun = 0,
                       .frameDuration = 100,
                       .keyFrameRate = 2,
                       .minSpatialQuality = 0,
                       .minTemporalQuality = 0};
  request_.dataRate = &limit;
  // Frame 102 was a key frame, so at a rate of 2 frame 103 may be predicted and 104 is key again.
  // A data rate of 0 sets no limit, while 1 leaves room only for an empty frame.
  EXPECT_EQ(answers(103), predicted);
  EXPECT_EQ(answers(104), key);
  limit.dataRate = 1;
  EXPECT_EQ(answers(105), empty);
  request_.callerFlags = FrameCompressRequest::kForceKeyFrame;
  EXPECT_EQ(answers(106), key);
}

TEST_F(H261Compressor, ARefusedFrameChangesNothingButIsFollowedByTheProgress) {
  Frame first = Film(64, 48, 0), second = Film(64, 48, 1);
  EXPECT_EQ(Compress(MapOf(first), 5), kBadParameter);
  ASSERT_EQ(Prepare(64, 48), kSuccess);
  ASSERT_EQ(Compress(MapOf(first), 5), kSuccess);
  Decoder decoder;
  const std::size_t size = Coded().size();
  // The decoder has to see frame 5, because frame 7 will be predicted from it.
  decoder.Decode(Coded());

  std::vector<i16> messages;
  request_.progress = {[](i16 message, Fixed, void* list) {
                         static_cast<std::vector<i16>*>(list)->push_back(message);
                         return kSuccess;
                       },
                       &messages};
  PixMap map = MapOf(second);
  for (const i16 depth : {8, 16, 24}) {
    map.pixelSize = depth;
    EXPECT_EQ(Compress(map, 6), kDepthUnsupported);
  }
  map = MapOf(second);
  map.rowBytes -= 4;
  EXPECT_EQ(Compress(map, 6), kBadParameter);
  request_.bufferSize = 12;
  EXPECT_EQ(Compress(MapOf(second), 6), kBufferTooSmall);
  // Five refusals, three for the depth and one each for rowBytes and the buffer size, and each
  // reports message 0 and then 2.
  EXPECT_EQ(messages, (std::vector<i16>{0, 2, 0, 2, 0, 2, 0, 2, 0, 2}));
  EXPECT_EQ(Coded().size(), size);

  request_.bufferSize = 0;
  // The decoder has seen nothing since frame 5, so a good PSNR here shows that the refused frames
  // did not move the codec's own reference.
  ASSERT_EQ(Compress(MapOf(second), 7), kSuccess);
  EXPECT_EQ(+request_.similarity, 0x800000);
  EXPECT_GT(Psnr(decoder.Decode(Coded()).planes, second), 31);
}

class H261Sequence : public SettingsTest {};

TEST_F(H261Sequence, TheSettingsComponentHasALargeSourceScaled) {
  // The width is cut to 352, so the height becomes 100 * 352 / 400 = 88.
  Frame frame = Film(400, 100, 0);
  PixMap map = MapOf(frame);
  PixMap* handle = &map;
  ASSERT_EQ(Set('sptl', settings::SptlRecord{'h261', 0, 24, 512}), kSuccess);
  ASSERT_EQ(Set('tprl', settings::TprlRecord{512, 10 << 16, 10}), kSuccess);
  ImageDescHandle description = nullptr;
  ASSERT_EQ(CallStdCompressionSequenceBegin(settings_, &handle, nullptr, &description), kSuccess);
  EXPECT_EQ(DescriptionOf(description).width, 352);
  EXPECT_EQ(DescriptionOf(description).height, 88);

  Handle data = nullptr;
  u32 size = 0;
  i16 notKey = 0;
  ASSERT_EQ(CallStdCompressionSequenceFrame(settings_, &handle, nullptr, &data, &size, &notKey), 0);
  // The decoder refuses data behind the closing start code, so the handle is first cut to the size
  // of the frame.
  EXPECT_EQ(Decoder().Decode(HandleBytes(data).first(size)).planes[0].width, 352);
  EXPECT_EQ(CallStdCompressionSequenceEnd(settings_), kSuccess);
}

}  // namespace
}  // namespace h261
