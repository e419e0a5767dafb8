/*
 * Drives the compressor through the host's component calls and checks its frames with the
 * reference decoder. The fixture plays the host: SetSource builds a request and lets the codec
 * prepare it, and Compress runs it in a fresh buffer. A frame that succeeds becomes the previous
 * picture of the next SetSource, so repeated pairs of these calls make a sequence. Tests change
 * the request between the two, as SetSource clears what was set earlier.
 */
#include "codecs/decompressor_testing.h"
#include "codecs/film_testing.h"
#include "codecs/shell/compress_request_testing.h"
#include "codecs/vq/reference_decoder_testing.h"
#include "host/component_calls.h"
#include "host/images.h"

namespace {

using Bytes = std::vector<u8>;
using film::SourceFormat;
using reference::vq::Decoder;
using reference::vq::Picture;

film::Frame Red(int width, int height) {
  return film::Paint(width, height, [](int, int) { return macroblocks::Rgb{255, 0, 0}; });
}

PixMap MapOf(film::Frame& frame, FourCC format = 0) {
  return ::MapOf(frame.bytes, format, static_cast<i16>(frame.width),
                 static_cast<i16>(frame.height));
}

class VqCompressor : public CompressRequestTest<'cvid'> {
 protected:
  // Asks for an inter frame, into a buffer exactly as large as the codec wants it.
  void SetSource(film::Frame frame, i16 depth = 24) {
    // Moved first, because the map made below points into the bytes of source_.
    source_ = std::move(frame);
    request_ = {};
    request_.source = MapOf(source_);
    if (previous_.width > 0) request_.previous = MapOf(previous_);
    Description().width = request_.source.bounds.right;
    Description().height = request_.source.bounds.bottom;
    Description().depth = depth;
    request_.description = description_.Get();
    request_.capabilities = &capabilities_;
    request_.conditionFlags = 0;  // size and similarity come all the same
    request_.spatialQuality = request_.temporalQuality = 512;
    request_.bufferSize = static_cast<i32>(LargestFrame(request_.source.bounds));
    ASSERT_EQ(CallImageCodecPreCompress(codec_, &request_), kSuccess);
  }

  u32 LargestFrame(const Rect& rect) {
    u32 size = 0;
    EXPECT_EQ(CallImageCodecMaxCompressionSize(codec_, nullptr, &rect, 24, 0, &size), kSuccess);
    return size;
  }

  ComponentResult Compress() {
    // Exactly as long as the codec is told, so the end of the vector is also the codec's limit.
    buffer_ = Bytes(request_.bufferSize);
    request_.data = buffer_.data();
    // Cleared so that a failed call cannot show the size of an earlier frame.
    Description().dataSize = 0;
    const ComponentResult status = CallImageCodecBandCompress(codec_, &request_);
    // The pointer has to advance by the size reported, and after a failure both stay where they
    // were.
    EXPECT_EQ(request_.data - buffer_.data(), Description().dataSize);
    EXPECT_EQ(status == kSuccess, Description().dataSize > 0);
    // A failed frame is no picture that the next one could follow.
    if (status == kSuccess) previous_ = source_;
    return status;
  }

  Bytes Frame() { return {buffer_.begin(), buffer_.begin() + Description().dataSize}; }

  // The host pads the source, and fills the description.
  Status CompressImage(PixMap source, i16 depth, ColourTable table = nullptr) {
    PixMap* map = &source;
    buffer_.resize(LargestFrame(source.bounds));
    return HostImageCompress(&map, &source.bounds, depth, 1024, 'cvid', 0, table, 0, 0, nullptr,
                             nullptr, description_.Get(), buffer_.data());
  }

  film::Frame source_, previous_;  // previous_: of the last frame that was compressed
  Bytes buffer_;
};

TEST_F(VqCompressor, SaysWhatItCanDoAndHowItWantsItsSource) {
  for (const i16 selector : {0, 1, 2, 3, 4, 7}) EXPECT_EQ(CallComponentCanDo(codec_, selector), 1);
  for (const i16 selector : {5, 52, 512}) EXPECT_EQ(CallComponentCanDo(codec_, selector), 0);
  EXPECT_EQ(LargestFrame({}), 9396u);
  // Six by six pixels away from the origin: the edges' differences count, not their position.
  EXPECT_EQ(LargestFrame({10, 20, 16, 26}), 9396u + 17);

  const auto padding = [&] {
    return std::array<int, 4>{capabilities_.extraWidth, capabilities_.extraHeight,
                              capabilities_.bandHeight, capabilities_.bandIncrement};
  };
  SetSource(Red(8, 6));
  EXPECT_EQ(capabilities_.wantedDepth, 32);
  // 8 is already a multiple of 4, while 6 rows need 2 more, which makes a band of 8.
  EXPECT_EQ(padding(), (std::array{0, 2, 8, 8}));
  // Without pixels there is still one block, so all four values are 4.
  Description().width = Description().height = 0;
  request_.source.pixelFormat = 'yuvu';
  EXPECT_EQ(CallImageCodecPreCompress(codec_, &request_), kSuccess);
  EXPECT_EQ(padding(), (std::array{4, 4, 4, 4}));
  EXPECT_EQ(request_.preferredFormat, FourCC{'yuvu'});
  // The preferred format of the call before must not stay behind.
  request_.source.pixelFormat = 0;
  EXPECT_EQ(CallImageCodecPreCompress(codec_, &request_), kSuccess);
  EXPECT_EQ(request_.preferredFormat, 0u);
}

TEST_F(VqCompressor, TheBytesOfARedSquareWhereverTheBufferLies) {
  Bytes expected{0x00, 0, 0, 60, 0,   8,  0,  8,  0,    1,           // frame
                 0x10, 0, 0, 50, 0,   0,  0,  0,  0,    8,    0, 8,  // strip
                 0x20, 0, 0, 10, 72,  72, 72, 72, 0xDC, 0x5B,        // detail codebook
                 0x22, 0, 0, 4,                                      // smooth codebook
                 0x30, 0, 0, 24, 0xF0};
  // The list has 41 bytes, and the other 19 are zero.
  expected.resize(60);
  SetSource(Red(8, 8));
  request_.temporalQuality = 0;
  ASSERT_EQ(Compress(), kSuccess);
  EXPECT_EQ(Frame(), expected);
  EXPECT_EQ(request_.similarity, 0);

  // One byte behind the end of the first frame, at another alignment. The buffer has the size of
  // the largest frame, at least 9396 bytes, so bytes 61 to 120 lie inside it although the request
  // gives a size of 0.
  request_.data = &buffer_[61];
  request_.bufferSize = 0;
  ASSERT_EQ(CallImageCodecBandCompress(codec_, &request_), kSuccess);
  EXPECT_EQ(Bytes(&buffer_[61], &buffer_[121]), expected);
}

// A similarity of 0 marks the key frames. The third frame is one because it is wider, and the
// fourth because its depth changes from 24 to 40 at the same size.
TEST_F(VqCompressor, AnInterFrameNeedsOneOfItsSizeAndDepthBeforeIt) {
  const struct {
    int width;
    i16 depth;
    int similarity;
  } frames[] = {{8, 24, 0}, {8, 24, 254}, {12, 24, 0}, {12, 40, 0}, {12, 40, 254}};
  Decoder decoder;
  for (int number = 0; const auto& [width, depth, similarity] : frames) {
    SetSource(Red(width, 8), depth);
    request_.frameNumber = number++;
    ASSERT_EQ(Compress(), kSuccess);
    // The similarity is a fixed point number with 16 bits of fraction.
    EXPECT_EQ(request_.similarity, similarity << 16);
    EXPECT_EQ(decoder.Decode(Frame()).keyFrame, similarity == 0);
  }
}

TEST_F(VqCompressor, ADifferenceFrameFollowsThePictureThatItIsGiven) {
  film::Frame first = film::Film(160, 120, 0), second = film::Film(160, 120, 1);
  const auto compress = [&](int number, film::Frame* previous) {
    SetSource(film::Film(160, 120, number));
    request_.frameNumber = number;
    // Replaces the previous picture that SetSource took from the last Compress.
    request_.previous = previous ? MapOf(*previous) : PixMap{};
    EXPECT_EQ(Compress(), kSuccess);
    return Frame();
  };
  compress(0, nullptr);
  EXPECT_EQ(request_.similarity, 0) << "nothing came before";
  const Bytes difference = compress(1, &first);
  EXPECT_NE(request_.similarity, 0);
  // The latest frame is now 1 itself. The same bytes come out only if the codec goes back to the
  // history of frame 0.
  EXPECT_EQ(compress(1, &first), difference) << "once more, as a host does that looks for a size";
  compress(2, &second);
  EXPECT_NE(request_.similarity, 0);
  // Frames 1 and 2 are the two that are kept, so the picture of frame 0 matches neither.
  compress(3, &first);
  EXPECT_EQ(request_.similarity, 0) << "nothing is known of that picture any more";
}

TEST_F(VqCompressor, StaysInsideItsBuffer) {
  SetSource(film::Noise(16, 8, 1));
  request_.temporalQuality = 0;
  ASSERT_EQ(Compress(), kSuccess);
  const i32 needed = Description().dataSize;
  // The loop counts in the request itself and ends with exactly the size needed, with which the
  // last call must succeed.
  for (request_.bufferSize = 1; request_.bufferSize < needed; ++request_.bufferSize)
    ASSERT_EQ(Compress(), kBufferTooSmall);
  EXPECT_EQ(Compress(), kSuccess);
}

TEST_F(VqCompressor, NoiseWithoutALimitFitsTheLargestFrame) {
  DataRateParams rate{INT32_MAX, 0, 1000, 0, 0, 0};
  Decoder decoder;
  for (const u32 seed : {1, 2}) {
    SetSource(film::Noise(400, 240, seed));
    request_.dataRate = &rate;
    ASSERT_EQ(Compress(), kSuccess);
    // 24000 bytes, which is more than 4 for each block of 4 by 4 pixels.
    EXPECT_GT(Frame().size(), 400u * 240 / 4);
    // The second noise follows the first as an inter frame, so both kinds are tried at their
    // largest.
    EXPECT_EQ(decoder.Decode(Frame()).keyFrame, seed == 1);
  }
}

TEST_F(VqCompressor, RefusesWhatItCannotRead) {
  SetSource(Red(8, 8));
  request_.source.pixelFormat = 'BGRA';
  EXPECT_EQ(Compress(), kCodecCannotDo);
  SetSource(Red(8, 8));
  // The source keeps its 8 rows; the description alone is negative.
  Description().height = -8;
  EXPECT_EQ(Compress(), kBadParameter);
}

// Takes frames and follows the work, and refuses when told to.
struct Receiver {
  static constexpr Status kRefusal = -77;

  Bytes frame{};
  std::vector<Fixed> fractions{};
  int open = 0;
  // The default never refuses: SIZE_MAX + 1 wraps to 0, and there is at least one report when the
  // two are compared.
  std::size_t reportsAllowed = SIZE_MAX;
  Status flushAnswer = kSuccess;

  static Status Flush(void* data, i32 count, void* refCon) {
    Receiver& self = *static_cast<Receiver*>(refCon);
    // Replaces what came before, so a frame sent in parts would leave its last part here and fail
    // the comparison.
    self.frame.assign(static_cast<u8*>(data), static_cast<u8*>(data) + count);
    return self.flushAnswer;
  }
  static Status Follow(i16 message, Fixed done, void* refCon) {
    Receiver& self = *static_cast<Receiver*>(refCon);
    // Message 0 opens and 2 closes, so a balanced run ends at 0.
    self.open += (message == 0) - (message == 2);
    if (message != 1) return kSuccess;
    self.fractions.push_back(done);
    // Refuses just once, at the report after those allowed. A codec that asked again would get a
    // success, and the count of fractions would show it.
    return self.fractions.size() == self.reportsAllowed + 1 ? kRefusal : kSuccess;
  }
};

// Compresses the second frame after the first, then repeats that with failed attempts in between.
// Equal bytes prove that the attempts changed nothing in the compressor.
TEST_F(VqCompressor, AFrameThatNobodyGetsLeavesNoTrace) {
  const film::Frame first = film::Film(320, 180, 0), second = film::Film(320, 180, 1);
  const film::Frame lost = film::Film(320, 180, 5);
  Receiver receiver;
  const auto send = [&](const film::Frame& frame, Receiver how = {}) {
    SetSource(frame);
    receiver = how;
    // Told by address: the first film frame is a key frame wherever it is sent, which gives both
    // rounds the same start.
    request_.temporalQuality = &frame == &first ? 0 : 512;
    request_.flush = {Receiver::Flush, &receiver};
    request_.progress = {Receiver::Follow, &receiver};
    const ComponentResult status = Compress();
    EXPECT_EQ(receiver.open, 0);
    return status;
  };
  ASSERT_EQ(send(first), kSuccess);
  ASSERT_EQ(send(second), kSuccess);
  const Bytes expected = Frame();
  EXPECT_EQ(receiver.frame, expected);
  EXPECT_TRUE(std::ranges::is_sorted(receiver.fractions));
  // The last report lies between 0xC000 and 0x10000, three quarters and the whole.
  EXPECT_NEAR(receiver.fractions.back(), 0xE000, 0x2000);

  ASSERT_EQ(send(first), kSuccess);
  EXPECT_EQ(send(lost, {.flushAnswer = -1}), kBufferTooSmall);
  // This attempt failed at the flush, after its reports, so the count is that of a full run. The
  // stops below come at the first, the third and the last report.
  const std::size_t reports = receiver.fractions.size();
  for (const std::size_t allowed : {std::size_t{0}, std::size_t{2}, reports - 1}) {
    EXPECT_EQ(send(lost, {.reportsAllowed = allowed}), Receiver::kRefusal);
    EXPECT_EQ(receiver.fractions.size(), allowed + 1);
  }
  ASSERT_EQ(send(second), kSuccess);
  EXPECT_EQ(Frame(), expected);

  --request_.bufferSize;
  EXPECT_EQ(Compress(), kBufferTooSmall) << "a flush procedure needs room for the largest frame";
}

TEST_F(VqCompressor, TheHostCompressesYuvAsItIsAndOtherSourcesThrough32Bits) {
  // Red has a luma of 72 by way of RGB and 76 from the YUV layouts. Depth 40 keeps the luma of 72
  // but loses the chroma.
  const struct {
    SourceFormat layout;
    FourCC format;
    i16 depth;
    reference::vq::Pixel pixel;
  } cases[] = {{SourceFormat::kArgb, 32, 32, {72, -36, 91}},
               {SourceFormat::kRgb555, 16, 16, {72, -36, 91}},
               {SourceFormat::kRgb, 24, 40, {72, 0, 0}},
               {SourceFormat::kYuvs, 'yuvs', 24, {76, -42, 127}},
               {SourceFormat::kYuvu, 'yuvu', 24, {76, -42, 127}}};
  for (const auto& [layout, format, depth, pixel] : cases) {
    film::Frame frame = film::InFormat(Red(6, 5), layout);
    ASSERT_EQ(CompressImage(MapOf(frame, format), depth), kSuccess);
    // Copied, since the decoder that owns the picture is gone after this statement.
    const Picture picture = Decoder().Decode(Frame());
    ASSERT_EQ(picture.pixels.size(), 8u * 8);
    // Column 3 lies within the 6 of the source, but rows 5 to 7 are padding and must have the same
    // colour.
    for (int y = 0; y < 8; ++y) EXPECT_EQ(picture.pixels[8 * y + 3], pixel) << format;
    EXPECT_NEAR(picture.pixels.back().y, pixel.y, 5) << format;
  }
}

TEST_F(VqCompressor, Depth8IsIndicesIntoTheDescriptionsColoursWhateverMemoryThereIs) {
  film::Frame frame = film::Paint(8, 8, [](int, int y) {
    return macroblocks::Rgb{static_cast<u8>(y < 4 ? 0 : 255), 0, 0};
  });
  const ColourTable table = HostColourTableGetStandard(2);
  const auto entries = static_cast<ColourTableRecord*>(*table)->entries;
  // Red in the high bytes, while the low ones hold the opposite and would show if they were used.
  entries[1] = {1, 0xFF00, 0x00FF, 0x00FF};
  entries[2] = {2, 0, 0, 0xFFFF};
  FailEachAllocation([&] { return CompressImage(MapOf(frame), 8, table); });
  HostColourTableRelease(table);
  const Picture picture = Decoder().Decode(Frame());
  EXPECT_EQ(picture.strips[0].chunkTypes[0], 0x24);
  // Luma holds indices here: the black upper half finds entry 3, which was left as it was, and the
  // red lower half finds entry 1.
  EXPECT_EQ(picture.pixels.front().y, 3);
  EXPECT_EQ(picture.pixels.back().y, 1);
}

}  // namespace
