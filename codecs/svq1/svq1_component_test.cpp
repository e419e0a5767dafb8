/*
 * Drives the compressor through the host's calls, as an application would, and checks results with
 * the reference decoder. The fixture holds one open codec and one request: Prepare fills in the
 * description and starts a sequence, and Compress codes a frame into a buffer of known bytes. The
 * request is kept between calls, so what one call leaves in it can affect the next. The settings
 * tests work on the stored record's raw bytes, which pins its layout.
 */
#include "codecs/decompressor_testing.h"
#include "codecs/macroblocks/pictures_testing.h"
#include "codecs/shell/compress_request_testing.h"
#include "codecs/svq1/decoding_testing.h"
#include "codecs/svq1/settings.h"
#include "host/handle_bytes.h"

namespace svq1 {
namespace {

using film::Film;
using film::Frame;
using film::SourceFormat;
using Bytes = std::vector<u8>;

f64 LumaPsnr(const reference::svq1::Picture& decoded, const Frame& source) {
  // The reference has the source's exact size, while a decoded plane covers whole macroblocks.
  reference::Plane luma(source.width, source.height);
  macroblocks::Copy(macroblocks::Converted(source).luma, {luma.samples.data(), luma.width},
                    luma.width, luma.height);
  return macroblocks::Psnr(decoded.planes[0], luma);
}

class Svq1Compressor : public CompressRequestTest<'SVQ1'> {
 protected:
  ComponentResult Prepare(i16 width, i16 height, i16 depth = 24) {
    Description().width = width;
    Description().height = height;
    Description().depth = depth;
    request_.description = description_.Get();
    // Cleared on each call, so that no answer from an earlier one can pass for a new one.
    request_.capabilities = &(capabilities_ = {});
    request_.spatialQuality = request_.temporalQuality = 800;
    return CallImageCodecPreCompress(codec_, &request_);
  }

  ComponentResult Compress(Frame frame, FourCC format = 32, i32 bufferSize = 0) {
    request_.source = MapOf(frame.bytes, format, i16(frame.width), i16(frame.height));
    request_.conditionFlags = 0;  // size and similarity come all the same
    // The fill shows afterwards which bytes were never written.
    buffer_.assign(8000, 0xAA);
    request_.data = buffer_.data();
    request_.bufferSize = bufferSize;
    return CallImageCodecBandCompress(codec_, &request_);
  }

  // The host learns the length of a frame from the description.
  Bytes Coded() { return {buffer_.begin(), buffer_.begin() + Description().dataSize}; }

  Bytes StoredSettings() {
    // The handle starts out larger than the record, so a result of 624 bytes also proves that it
    // was resized.
    const OwnedHandle handle = NewHandle(Bytes(1000));
    EXPECT_EQ(CallImageCodecGetSettings(codec_, handle.Get()), kSuccess);
    return {HandleBytes(handle.Get()).begin(), HandleBytes(handle.Get()).end()};
  }

  // Answers the status, and the updates that the handle holds afterwards.
  std::pair<ComponentResult, u32> Set(const Settings& settings,
                                      std::size_t size = sizeof(Settings)) {
    // A size below that of the record hands over only its first bytes, and 0 makes an empty
    // handle.
    const OwnedHandle handle = NewHandle({reinterpret_cast<const u8*>(&settings), size});
    const ComponentResult result = CallImageCodecSetSettings(codec_, handle.Get());
    // The updates follow three members of 4 bytes each; a handle that ends before byte 16 does not
    // hold them.
    return {result, size < 16 ? 0 : LoadLittle<u32>(&HandleBytes(handle.Get())[12])};
  }

  Bytes buffer_;
};

TEST_F(Svq1Compressor, SnapsQualitiesAndSaysHowLargeFramesGet) {
  // The pairs are copied because the call overwrites `quality`. At 5 it rounds to 0 percent, at 6
  // to 1 percent, and the largest number is held to 100.
  for (auto [quality, expected] :
       {std::pair{5u, 0u}, {6u, 10u}, {515u, 512u}, {UINT32_MAX, 1024u}}) {
    u32 temporal = 5, time = 5;
    EXPECT_EQ(
        CallImageCodecCompressionTime(codec_, nullptr, nullptr, 24, &quality, &temporal, &time), 0);
    EXPECT_EQ((std::array{quality, temporal, time}), (std::array{expected, 1023u, 0u}));
  }
  // The first rectangle does not start at 0, so only its extent of 1 x 1 can give the right bound.
  for (const auto& [rect, expected] :
       {std::pair<Rect, u32>{{5, 5, 6, 6}, 941}, {{0, 0, 288, 352}, 101224}}) {
    u32 size = 0;
    EXPECT_EQ(CallImageCodecMaxCompressionSize(codec_, nullptr, &rect, 24, 512, &size), kSuccess);
    EXPECT_EQ(size, expected);
  }
}

TEST_F(Svq1Compressor, AsksForOneBandOfWholeChromaBlocks) {
  for (const i16 depth : {0, 8, 16, 24, 32}) {
    ASSERT_EQ(Prepare(1, 18, depth), kSuccess);
    // A structured binding has to name every member, including those that are not checked.
    const auto [flags, wantedDepth, right, below, bandHeight, increment, unused, extra] =
        capabilities_;
    // A frame of 1 x 18 lacks 3 columns and 2 rows to be 4 x 20, and that whole height is the one
    // band.
    EXPECT_EQ((std::array<int, 6>{int(flags), wantedDepth, right, below, bandHeight, increment}),
              (std::array{0x2000000, depth < 24 ? 24 : 32, 3, 2, 20, 0}));
  }
}

TEST_F(Svq1Compressor, RefusesWhatItCannotCode) {
  // Only the description is set, without a pre-compress, so the compressor has no size to match it
  // with.
  request_.description = description_.Get();
  EXPECT_EQ(Compress(Film(16, 16, 0)), kBadParameter);
  // Starting the sequence succeeds; only its frames are refused.
  ASSERT_EQ(Prepare(2048, 1), kSuccess);
  EXPECT_EQ(Compress(Film(2048, 1, 0)), kDepthUnsupported);

  ASSERT_EQ(Prepare(16, 16), kSuccess);
  // The description still says 16 x 16 here, so it is the pixel map that does not fit.
  EXPECT_EQ(Compress(Film(15, 16, 0)), kBadParameter);
  EXPECT_EQ(Compress(InFormat(Film(16, 16, 0), SourceFormat::kRgb555), 16), kBadParameter);
  // Now the description and the map agree, but not with the size that the sequence began with.
  Description().height = 17;
  EXPECT_EQ(Compress(Film(16, 17, 0)), kBadParameter);

  EXPECT_EQ(Prepare(0, 16), kBadParameter);
  EXPECT_EQ(Prepare(16, -1), kBadParameter);
  for (const i16 depth : {1, 2, 4, 33, 40, -8})
    EXPECT_EQ(Prepare(16, 16, depth), kDepthUnsupported);
  // The last attempt to prepare failed, and the sequence before it must not live on.
  EXPECT_EQ(Compress(Film(16, 16, 0)), kBadParameter);
}

TEST_F(Svq1Compressor, CodesRgbAndPackedYuvAtTheQualityThatIsAsked) {
  const std::map<SourceFormat, FourCC> formats{{SourceFormat::kArgb, 32},
                                               {SourceFormat::kRgb, 24},
                                               {SourceFormat::kYuvu, 'yuvu'},
                                               {SourceFormat::kYuvs, 'yuvs'}};
  for (const auto& [format, code] : formats) {
    // Set before Prepare, since the preferred format is worked out from it there.
    request_.source.pixelFormat = code;
    ASSERT_EQ(Prepare(50, 35), kSuccess);
    // Packed YUV is asked for again as it is, and its codes are far above 32; the RGB depths give
    // 0.
    EXPECT_EQ(+request_.preferredFormat, code > 32 ? code : 0);
    ASSERT_EQ(Compress(InFormat(Film(50, 35, 0), format), code), kSuccess);
    EXPECT_GT(LumaPsnr(NewDecoder().Decode(Coded()), Film(50, 35, 0)), 36);
  }
}

TEST_F(Svq1Compressor, MakesKeyFramesOnDemandAndTakesFramesWithoutADuration) {
  ASSERT_EQ(Prepare(32, 32), kSuccess);
  // The same picture is coded each time, so a frame after the first is a key frame only if
  // something demands it. A similarity of 0 marks one.
  const auto isKey = [&] {
    EXPECT_EQ(Compress(Film(32, 32, 0)), kSuccess);
    EXPECT_EQ(+request_.bufferSize, +Description().dataSize);
    return request_.similarity == 0;
  };
  // A data rate is given without a duration for the frames.
  DataRateParams limit{};
  limit.dataRate = 2000;
  request_.dataRate = &limit;
  EXPECT_TRUE(isKey());
  EXPECT_FALSE(isKey());
  request_.callerFlags = FrameCompressRequest::kForceKeyFrame;
  EXPECT_TRUE(isKey());
  // The flag is cleared in the same step, so the temporal quality of 0 has to bring about the key
  // frame alone.
  request_.callerFlags = request_.temporalQuality = 0;
  EXPECT_TRUE(isKey());
}

TEST_F(Svq1Compressor, ABufferThatIsTooSmallIsNotOverrun) {
  ASSERT_EQ(Prepare(32, 32), kSuccess);
  std::string messages;
  request_.progress.refCon = &messages;
  // Collects the number of each progress message as one digit.
  request_.progress.proc = [](i16 message, Fixed, void* text) -> Status {
    *static_cast<std::string*>(text) += std::to_string(message);
    return kSuccess;
  };
  ASSERT_EQ(Compress(Film(32, 32, 0)), kSuccess);
  const Bytes whole = Coded();
  const auto size = static_cast<i32>(whole.size());
  // Makes the frames below key frames like the first one, so that they need the same number of
  // bytes.
  request_.temporalQuality = 0;
  EXPECT_EQ(Compress(Film(32, 32, 0), 32, size - 1), kBufferTooSmall);
  // From the limit of size - 1 to the end of the 8000 bytes there are 8001 - size, and all still
  // have the fill.
  EXPECT_EQ(std::count(buffer_.begin() + size - 1, buffer_.end(), 0xAA), 8001 - size);
  EXPECT_EQ(Compress(Film(32, 32, 0), 32, size), kSuccess);
  // Each success sends 0 and 2, while the failure in the middle sends only its opening 0.
  EXPECT_EQ(messages, "02002");
}

TEST_F(Svq1Compressor, TheLastFramesSizeIsALimitInAnotherRequestOrSequence) {
  // A single colour takes few bytes, so its size is too small a limit for the film's picture.
  const Frame flat = film::Paint(32, 32, [](int, int) { return macroblocks::Rgb{}; });
  ASSERT_EQ(Prepare(32, 32), kSuccess);
  ASSERT_EQ(Compress(flat), kSuccess);
  const i32 size = request_.bufferSize;
  Frame film = Film(32, 32, 0);
  // The copy holds the answered size in its bufferSize, but as a request of its own it is held to
  // it.
  FrameCompressRequest other = request_;
  other.source = MapOf(film.bytes, 32, 32, 32);
  EXPECT_EQ(CallImageCodecBandCompress(codec_, &other), kBufferTooSmall);
  // A new sequence forgets the answered size, so the same number now counts as a limit, even in
  // the same request.
  ASSERT_EQ(Prepare(32, 32), kSuccess);
  EXPECT_EQ(Compress(film, 32, size), kBufferTooSmall);
}

TEST_F(Svq1Compressor, StoresItsSettingsAndTakesOnlyFastModeBack) {
  Bytes defaults(624);
  // Whatever is not listed is 0. At 596 stands the bit pattern of the float 5, the refresh period
  // in seconds.
  for (const auto& [offset, value] : std::map<int, u32>{{0, 'SVQ1'},
                                                        {4, 0x2000C},
                                                        {8, 624},
                                                        {16, 50},
                                                        {20, 1},
                                                        {28, 1},
                                                        {292, 17},
                                                        {304, 3},
                                                        {308, 50},
                                                        {312, 5},
                                                        {596, 0x40A00000},
                                                        {600, 100}})
    StoreLittle(&defaults[offset], value);
  Bytes fast = defaults;
  // Byte 588 is the lowest of `fast`.
  fast[588] = 1;
  EXPECT_EQ(StoredSettings(), defaults);

  // Every update bit but the reset is set. The packet checksum is asked for too, and must not show
  // up in the stored record.
  const Settings wanted{.updates = 0x3FFFFE, .packetChecksum = 1, .fast = 1};
  // The settings can be reset in two ways, by an empty handle and by a full record with the reset
  // bit, and each round ends with one of them.
  for (const std::size_t resetSize : {0, 624}) {
    EXPECT_EQ(Set(wanted).first, kSuccess);
    for (const Settings& refused :
         {Settings{}, {.updates = 3}, {.updates = 0x400000}, {.type = 'SVQ3', .updates = 1}})
      EXPECT_EQ(Set(refused).first, kBadParameter);
    EXPECT_EQ(Set({.updates = 1}, 623).first, kBadParameter);
    EXPECT_EQ(Set({.updates = 0x4002, .fast = 2}),
              (std::pair<ComponentResult, u32>(kBadParameter, 0x4000)));
    // A known bit that stands for no adopted member succeeds and changes nothing.
    EXPECT_EQ(Set({.updates = 2}).first, kSuccess);
    EXPECT_EQ(StoredSettings(), fast);
    // The record also has `fast` set, but a reset takes nothing from it.
    EXPECT_EQ(Set({.updates = 1, .fast = 1}, resetSize).first, kSuccess);
    EXPECT_EQ(StoredSettings(), defaults);
  }
}

TEST_F(Svq1Compressor, FastModeReachesTheFrames) {
  std::size_t sizes[2];
  for (const u32 fast : {0, 1}) {
    // Set before the sequence starts, so this also shows that Prepare keeps the settings.
    ASSERT_EQ(Set({.updates = Settings::kFastMode, .fast = fast}).first, kSuccess);
    ASSERT_EQ(Prepare(32, 32), kSuccess);
    ASSERT_EQ(Compress(Film(32, 32, 0)), kSuccess);
    sizes[fast] = Coded().size();
  }
  EXPECT_LT(sizes[1], sizes[0]);
}

}  // namespace
}  // namespace svq1
