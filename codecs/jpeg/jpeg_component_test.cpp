/*
 * Drives the compressor as a host does, through component calls, and judges it by its frames: they
 * are decoded again, compared with a frame made in another way, or searched for the bytes of a
 * segment. The fixture holds one small source, one description and one frame buffer. Compress
 * fills the last two anew, and the span it returns looks into that buffer, so a test that needs
 * two frames must copy the first. A test may put another source in place of the fixture's, and
 * TearDown releases whichever is there.
 */
#include <zlib.h>

#include <algorithm>
#include <random>

#include "codecs/jpeg/decoder_testing.h"
#include "codecs/jpeg/motion_jpeg_header.h"
#include "codecs/jpeg/standard_tables.h"
#include "codecs/shell/settings_container.h"
#include "host/component_call.h"
#include "host/image_codec_calls.h"
#include "host/images.h"
#include "host/length_prefixed.h"
#include "host/offscreens.h"
#include "host/owned_instance.h"
#include "standin/host_testing.h"

namespace {

// What this compressor answers beyond what every compressor does.
COMPONENT_CALL(256, CallJpegSetSampling,
               ComponentResult(Instance, i16 horizontalY, i16 verticalY, i16 horizontalCb,
                               i16 verticalCb, i16 horizontalCr, i16 verticalCr));
COMPONENT_CALL(257, CallJpegSetRestartInterval, ComponentResult(Instance, u16 interval));
COMPONENT_CALL(258, CallJpegSetHuffmanTable,
               ComponentResult(Instance, i16 tableClass, u8 kind, const u8* counts,
                               const u8* values));
COMPONENT_CALL(259, CallJpegSetQuantTable, ComponentResult(Instance, i16 tableClass, const u8*));

class JpegComponent : public HostTest {
 protected:
  // Neither is a multiple of 8, so the blocks at the right and lower edges are only partly
  // covered, and the odd height makes fields of unequal size.
  static constexpr i16 kWidth = 35, kHeight = 21;

  void SetUp() override {
    HostTest::SetUp();
    for (int y = 0; y < kHeight; ++y)
      for (int x = 0; x < kWidth; ++x) {
        // Bytes 1 to 3 are red, green and blue, and byte 0 stays 0. The sums wrap at 256: the last
        // pixel has a red of 7 * 34 + 3 * 20 = 298, stored as 42.
        u8* pixel = &pixels_[4 * (y * kWidth + x)];
        pixel[1] = static_cast<u8>(7 * x + 3 * y);
        pixel[2] = static_cast<u8>(2 * x + 11 * y);
        pixel[3] = static_cast<u8>(x * x + 5 * y);
      }
    constexpr Rect bounds{0, 0, kHeight, kWidth};
    ASSERT_EQ(
        HostOffscreenNewFromPixels(&source_, 32, &bounds, nullptr, nullptr, 0, pixels_, 4 * kWidth),
        kSuccess);
    // Empty at first: compressing fills in the description.
    description_.Reset(HostHandleNewA(0));
  }
  void TearDown() override {
    HostOffscreenRelease(source_);
    // Freed here because the destructor of the member would run only after HostTest has taken the
    // host down.
    description_.Reset(nullptr);
    HostTest::TearDown();
  }

  // Compresses the source; codec 0 takes the type's component.
  std::span<const u8> Compress(FourCC type, i16 depth, u32 codec = 0) {
    // Cleared each time, so that nothing of an earlier, longer frame is left behind the new one.
    // The size in the description then tells how much of the buffer is the frame.
    frame_.assign(100000, 0);
    EXPECT_EQ(HostImageCompress(HostOffscreenPixmap(source_), nullptr, depth, 512, type, codec,
                                nullptr, 0, 0, nullptr, nullptr, description_.Get(), frame_.data()),
              kSuccess);
    return std::span(frame_).first(Description().dataSize);
  }

  const ImageFormatDesc& Description() const { return DescriptionOf(description_.Get()); }

  u8 pixels_[4 * kWidth * kHeight]{};
  Offscreen source_ = nullptr;
  OwnedHandle description_;
  std::vector<u8> frame_;
};

TEST_F(JpegComponent, CompressesAPictureToTheKnownBytes) {
  const auto frame = Compress('jpeg', 32);
  EXPECT_EQ(frame.size(), 1089u);
  // The checksum holds the output to the byte, so it also notices changes that a decoder would
  // not, such as another order of segments.
  EXPECT_EQ(crc32(0, frame.data(), static_cast<uInt>(frame.size())), 0xCC847FEFu);
}

TEST_F(JpegComponent, CompressesGrayFromA32BitSource) {
  // Depth 40 asks for gray while the source keeps its 32-bit colour pixels.
  const DecodedJpeg decoded = DecodeJpeg(Compress('jpeg', 40));
  EXPECT_EQ(decoded.complaint, "");
  EXPECT_EQ(decoded.width, kWidth);
  // Equal red, green and blue in the first pixel show that the colour is gone; the source has
  // different values in most places.
  EXPECT_TRUE(decoded.rgb[0] == decoded.rgb[1] && decoded.rgb[1] == decoded.rgb[2]);
}

TEST_F(JpegComponent, ReadsVideoPixelsAsTheyAre) {
  // The pictures have a single colour, which compression hardly changes, so a tolerance of 4 is
  // enough for the rounding.
  struct Case {
    FourCC format;
    u8 pixels[4], rgb[3];
  };
  // The first two cases are the same red, Y 81, Cb 90 and Cr 240, in two byte orders. 'yuvu' has
  // signed chroma and full-range luma: 226 is -30, so red is 100 - 1.402 * 30, about 58. 'r408'
  // stores luma without its offset of 16, hence 65 for 81.
  for (const Case& c :
       {Case{'yuvs', {81, 90, 81, 240}, {254, 0, 0}}, Case{'2vuy', {90, 81, 240, 81}, {254, 0, 0}},
        Case{'yuvu', {100, 20, 100, 226}, {58, 115, 135}},
        Case{'v408', {90, 81, 240, 255}, {254, 0, 0}},
        Case{'r408', {255, 65, 90, 240}, {254, 0, 0}}}) {
    // 16 rows of 64 bytes, enough for 16 pixels of four bytes; with two bytes to a pixel the right
    // half of each row goes unused.
    std::vector<u8> pixels(16 * 64);
    for (std::size_t i = 0; i < pixels.size(); ++i) pixels[i] = c.pixels[i % 4];
    const Rect bounds{0, 0, 16, 16};
    // The new map takes the place of the fixture's, so that Compress reads it and TearDown
    // releases it.
    HostOffscreenRelease(source_);
    ASSERT_EQ(HostOffscreenNewFromPixels(&source_, c.format, &bounds, nullptr, nullptr, 0,
                                         pixels.data(), 64),
              kSuccess);
    const DecodedJpeg decoded = DecodeJpeg(Compress('jpeg', 24));
    ASSERT_EQ(decoded.complaint, "");
    for (int i = 0; i < 3; ++i) EXPECT_NEAR(decoded.rgb[i], c.rgb[i], 4) << std::hex << c.format;
  }
}

// What a host may do that does not convert each picture into a map of its own: it lends part of a
// larger one, band by band.
TEST_F(JpegComponent, ReadsBandsWhereTheyLie) {
  struct Case {
    FourCC format;
    int pixelBytes;
    i16 depth, wantedDepth;
    u32 preferredFormat;
  };
  // The area is 40 rows by 37 columns and starts away from the corner. 'jpeg' gets it in bands of
  // 16, 16 and 8 rows, 'mjpa' in one of 40.
  constexpr Rect kWhole{0, 0, 50, 60}, kArea{3, 2, 43, 39};
  std::vector<u8> pixels(4 * 60 * 50);
  for (std::size_t i = 0; i < pixels.size(); ++i) pixels[i] = static_cast<u8>(i * i / 7);
  for (const FourCC type : {'jpeg', 'mjpa'})
    for (const Case& c : {Case{32, 4, 24, -1, 32}, Case{'2vuy', 2, 24, -1, '2vuy'},
                          Case{40, 1, 40, 40, 0}, Case{32, 4, 40, 32, 0}}) {
      SCOPED_TRACE(testing::Message() << "format " << c.format << ", depth " << c.depth);
      Offscreen offscreen;
      ASSERT_EQ(HostOffscreenNewFromPixels(&offscreen, c.format, &kWhole, nullptr, nullptr, 0,
                                           pixels.data(), 60 * c.pixelBytes),
                kSuccess);
      const PixMapHandle map = HostOffscreenPixmap(offscreen);
      // The host compresses the same area first. That gives the bytes which the bands must
      // reproduce, and the description that the request below needs.
      std::vector<u8> expected(100000);
      ASSERT_EQ(HostImageCompress(map, &kArea, c.depth, 1024, type, 0, nullptr, 0, 0, nullptr,
                                  nullptr, description_.Get(), expected.data()),
                kSuccess);

      const Instance codec = HostComponentOpenDefault('imco', type);
      BandCapabilities capabilities{};
      // The compressor writes this only for gray, so finding -1 afterwards shows that it was left
      // alone for colour.
      capabilities.wantedDepth = -1;
      FrameCompressRequest request{};
      request.description = description_.Get();
      request.capabilities = &capabilities;
      request.source = **map;
      // Keeps the place of the area within the whole map for all bands; only the base moves.
      request.source.bounds = kArea;
      request.spatialQuality = 2000;     // counts as the best
      request.preferredFormat = 'yuvs';  // of the source before
      ASSERT_EQ(CallImageCodecPreCompress(codec, &request), kSuccess);
      EXPECT_EQ(capabilities.wantedDepth, c.wantedDepth);
      EXPECT_EQ(request.preferredFormat, c.preferredFormat);
      EXPECT_EQ(capabilities.bandHeight, type == 'jpeg' ? 16 : 40);
      EXPECT_EQ(capabilities.bandIncrement, capabilities.bandHeight);

      std::vector<u8> frame(expected.size());
      request.data = frame.data();
      // Anything but 0 will do, so that the check behind the loop can tell that it was written.
      request.similarity = 1;
      for (int line = 0; line < 40; line += capabilities.bandHeight) {
        request.startLine = line;
        request.stopLine = std::min(line + capabilities.bandHeight, 40);
        // Moves the base down by whole rows of the larger map. The compressor adds the corner of
        // the bounds, so the second band of 16 starts at row 16 + 3 = 19.
        request.source.base = &pixels[line * 60 * c.pixelBytes];
        // 1 marks the first band and 2 the last; a picture in one band has both.
        request.conditionFlags = (line == 0 ? 1 : 0) | (request.stopLine == 40 ? 2 : 0);
        ASSERT_EQ(CallImageCodecBandCompress(codec, &request), kSuccess);
      }
      EXPECT_EQ(request.similarity, 0);
      EXPECT_TRUE(frame == expected);

      // Pixels of 8 bits are a format that the handler knows, so this refusal comes from the
      // encoder, which can't make colour from them.
      if (c.format == 40) {
        DescriptionOf(description_.Get()).depth = 24;
        EXPECT_EQ(CallImageCodecBandCompress(codec, &request), kBadParameter) << "8-bit colour";
      }
      HostComponentCloseInstance(codec);
      HostOffscreenRelease(offscreen);
    }
}

TEST_F(JpegComponent, HandsOnWhatASmallBufferHolds) {
  const auto whole = Compress('jpeg', 32);
  const std::vector<u8> expected = DecodeJpeg(whole).rgb;
  // The whole frame has 1089 bytes, so it can't fit into a buffer of 1000 and has to be handed on
  // in parts.
  std::vector<u8> stream, buffer(1000);
  const CodecFlushRecord flush{[](void* data, i32 count, void* refCon) -> Status {
                                 const u8* bytes = static_cast<const u8*>(data);
                                 // The procedure is a plain function pointer and its lambda can't
                                 // capture, so the stream comes in through refCon.
                                 auto* to = static_cast<std::vector<u8>*>(refCon);
                                 to->insert(to->end(), bytes, bytes + count);
                                 return kSuccess;
                               },
                               &stream};
  ASSERT_EQ(HostImageCompress(HostOffscreenPixmap(source_), nullptr, 32, 512, 'jpeg', 0, nullptr, 0,
                              static_cast<i32>(buffer.size()), &flush, nullptr, description_.Get(),
                              buffer.data()),
            kSuccess);
  EXPECT_EQ(static_cast<std::size_t>(Description().dataSize), stream.size());
  // The pictures are compared and not the bytes, so the two streams need not be written alike.
  EXPECT_EQ(DecodeJpeg(stream).rgb, expected);
}

TEST_F(JpegComponent, AFlushProcedureNeedsABuffer) {
  // Called for the description that it leaves behind, which the request needs.
  Compress('jpeg', 24);
  FrameCompressRequest request{};
  request.description = description_.Get();
  request.source = **HostOffscreenPixmap(source_);
  request.stopLine = kHeight;
  request.conditionFlags = FrameCompressRequest::kFirstBand | FrameCompressRequest::kLastBand;
  request.data = frame_.data();
  // The request has data but names no size for its buffer. Without a flush procedure that would
  // pass.
  request.flush.proc = [](void*, i32, void*) -> Status { return kSuccess; };
  const OwnedInstance codec(HostComponentOpenDefault('imco', 'jpeg'));
  EXPECT_EQ(CallImageCodecBandCompress(codec.Get(), &request), kBufferTooSmall);
}

TEST_F(JpegComponent, AFrameCarriesOnlyAColourProfileOfItsKind) {
  const OwnedInstance codec(HostComponentOpenDefault('imco', 'jpeg'));
  for (const FourCC colourSpace : {'RGB ', 'GRAY', 'CMYK'})
    for (const i16 depth : {24, 40}) {
      std::vector<u8> profile(32);
      // An ICC profile names its colour space at byte 16; the rest of the 32 bytes can stay zero
      // for this check.
      StoreBig(&profile[16], colourSpace);
      const OwnedHandle settings = NewHandle({});
      const SettingBytes atoms[] = {{'iccp', profile}};
      ASSERT_EQ(WriteSettingsAtoms(settings.Get(), atoms, nullptr), kSuccess);
      ASSERT_EQ(CallImageCodecSetSettings(codec.Get(), settings.Get()), kSuccess);
      const auto frame = Compress('jpeg', depth, codec.Get());
      constexpr std::string_view kName = "ICC_PROFILE";
      const bool carried = std::ranges::search(frame, kName).begin() != frame.end();
      // Gray frames leave out 'RGB ' and colour frames leave out 'GRAY', while 'CMYK' is carried
      // in both.
      EXPECT_EQ(carried, colourSpace != (depth == 40 ? 'RGB ' : 'GRAY'));
    }
}

TEST_F(JpegComponent, ProgressMayStopIt) {
  const CodecProgressRecord refuse{[](i16, Fixed, void*) -> Status { return 1; }, nullptr};
  frame_.resize(100000);
  // The caller gets this status and not the 1 that the procedure returned.
  EXPECT_EQ(HostImageCompress(HostOffscreenPixmap(source_), nullptr, 32, 512, 'jpeg', 0, nullptr, 0,
                              0, nullptr, &refuse, description_.Get(), frame_.data()),
            kStoppedByProgress);
}

TEST_F(JpegComponent, MotionJpegTellsItsFields) {
  for (const FourCC type : {'mjpa', 'mjpb', 'avr ', 'dmb1'}) {
    const auto frame = Compress(type, 32);
    OwnedHandle fields;
    ASSERT_EQ(HostImageDescGetExtension(description_.Get(), fields.Out(), 'fiel', 1), kSuccess);
    // These are the two bytes of the extension: 2 fields, and 1 for the order.
    EXPECT_EQ(LoadBig<u16>(*fields.Get()), 0x0201) << "two, even rows first";
    ByteReader reader(frame);
    // 'mjpb' begins with its header. The others are made of JPEG markers, and the header lies 40
    // bytes into the field.
    if (type != 'mjpb') reader.Skip(40);
    const auto header = jpeg::ReadMotionJpegHeader(reader);
    ASSERT_TRUE(header);
    EXPECT_GT(header->nextFieldOffset, 0u);
    EXPECT_LT(header->nextFieldOffset, frame.size());
    if (type != 'mjpb') {
      // The 21 rows split into 11 even ones, which come first, and 10 odd ones. Each field can be
      // decoded as a picture of its own.
      EXPECT_EQ(DecodeJpeg(frame.first(header->fieldSize)).height, 11);
      EXPECT_EQ(DecodeJpeg(frame.subspan(header->nextFieldOffset)).height, 10);
    }
  }
}

TEST_F(JpegComponent, PassesOnTheGammaOfTheSource) {
  HostPixmapSetGamma(HostOffscreenPixmap(source_), 0x00023333);
  Compress('jpeg', 24);
  OwnedHandle gamma;
  ASSERT_EQ(HostImageDescGetExtension(description_.Get(), gamma.Out(), 'gama', 1), kSuccess);
  // Read back as big-endian, the order in which JpegPreCompress stores it.
  EXPECT_EQ(LoadBig<u32>(*gamma.Get()), 0x00023333u);
}

TEST_F(JpegComponent, DescribesAPictureOnceHoweverOftenItIsAsked) {
  const PixMapHandle map = HostOffscreenPixmap(source_);
  HostPixmapSetGamma(map, 0x18000);
  // Adds both extensions for the first time: the gamma is set above, and only the Motion-JPEG
  // types write 'fiel'.
  Compress('mjpa', 24);
  BandCapabilities capabilities{};
  FrameCompressRequest request{};
  request.description = description_.Get();
  request.capabilities = &capabilities;
  request.source = **map;
  const Instance codec = HostComponentOpenDefault('imco', 'mjpa');
  // The same description again. A second copy of each extension would remain if the old ones were
  // not removed first.
  EXPECT_EQ(CallImageCodecPreCompress(codec, &request), kSuccess);
  HostComponentCloseInstance(codec);
  for (const FourCC type : {'fiel', 'gama'}) {
    i32 count = 0;
    HostImageDescCountExtensions(description_.Get(), type, &count);
    EXPECT_EQ(count, 1) << std::hex << type;
  }
}

TEST_F(JpegComponent, SettingsHoldUntilTheyAreChanged) {
  const Instance codec = HostComponentOpenDefault('imco', 'jpeg');
  ASSERT_NE(codec, 0u);
  const auto compress = [&] {
    const auto frame = Compress('jpeg', 32, codec);
    EXPECT_EQ(DecodeJpeg(frame).complaint, "");
    return std::vector<u8>(frame.begin(), frame.end());
  };
  // The yardstick for the end of the test: once each setting is taken back, this instance must
  // make the same bytes.
  const std::vector<u8> standard = compress();

  // Codes of 4 bits for the DC sizes, of 8 bits for the AC symbols.
  const u8 dcCounts[16]{0, 0, 0, 12}, acCounts[16]{0, 0, 0, 0, 0, 0, 0, 162};
  // 12 codes of 4 bits go up to 11 and 162 codes of 8 bits up to 161, so neither set reaches its
  // code of ones.
  const u8* dcValues = jpeg::kLuminanceDcHuffman.values.data();
  const u8* acValues = jpeg::kLuminanceAcHuffman.values.data();
  u8 steps[64]{};
  for (const i16 tableClass : {0, 1}) {
    ASSERT_EQ(CallJpegSetHuffmanTable(codec, tableClass, 0, acCounts, acValues), kSuccess);
    ASSERT_EQ(CallJpegSetHuffmanTable(codec, tableClass, 1, dcCounts, dcValues), kSuccess);
    ASSERT_EQ(CallJpegSetQuantTable(codec, tableClass, steps), kSuccess);
    // Comes after the call, so luminance gets the steps of 0 and chrominance those of 9.
    std::ranges::fill(steps, 9);
  }
  ASSERT_EQ(CallJpegSetSampling(codec, 2, 1, 1, 1, 1, 1), kSuccess);
  ASSERT_EQ(CallJpegSetRestartInterval(codec, 2), kSuccess);
  std::vector<u8> custom = compress();
  const auto contains = [&](std::initializer_list<u8> bytes) {
    return std::ranges::search(custom, bytes).begin() != custom.end();
  };
  // One segment holds both quantiser tables: 132 is 2 bytes of length and twice 1 + 64. The 0
  // behind it is the number of the first table.
  EXPECT_TRUE(contains({0xFF, 0xDB, 0, 132, 0, 1, 1, 1})) << "steps of 0 count as 1";
  // The seam between the two: the last step of the first table, the number 1, and the steps of the
  // second.
  EXPECT_TRUE(contains({1, 1, 9, 9, 9}));
  // One segment holds all four Huffman tables: 2 + 2 * (17 + 12) + 2 * (17 + 162) is 418, or
  // 0x01A2.
  EXPECT_TRUE(contains({0xFF, 0xC4, 1, 0xA2, 0x00, 0, 0, 0, 12}));
  // Each search from here to 0xFA starts with the last symbol of one table and runs into the
  // class, number and counts of the next.
  EXPECT_TRUE(contains({11, 0x01, 0, 0, 0, 12}));
  EXPECT_TRUE(contains({11, 0x10, 0, 0, 0, 0, 0, 0, 0, 162}));
  EXPECT_TRUE(contains({0xFA, 0x11, 0, 0, 0, 0, 0, 0, 0, 162}));
  EXPECT_TRUE(contains({0xFF, 0xDD, 0, 4, 0, 2}));
  // Height, width and three components, then component 1 with luma factors of 2 by 1.
  EXPECT_TRUE(contains({0, kHeight, 0, kWidth, 3, 1, 0x21}));

  // These are refused and change nothing.
  EXPECT_EQ(CallJpegSetHuffmanTable(codec, 2, 1, dcCounts, dcValues), kBadParameter);
  EXPECT_EQ(CallJpegSetQuantTable(codec, 2, steps), kBadParameter);
  // Luma of 1 by 2 is well formed but none of the three samplings on offer; the next call fails on
  // its chroma factor.
  EXPECT_EQ(CallJpegSetSampling(codec, 1, 2, 1, 1, 1, 1), kBadParameter);
  EXPECT_EQ(CallJpegSetSampling(codec, 2, 2, 2, 1, 1, 1), kBadParameter);
  EXPECT_EQ(compress(), custom);

  // A refused Huffman table leaves the standard one.
  const u8 tooMany[16]{3}, tooLarge[12]{16};
  EXPECT_EQ(CallJpegSetHuffmanTable(codec, 0, 1, tooMany, dcValues), kBadParameter);
  EXPECT_EQ(CallJpegSetHuffmanTable(codec, 1, 1, dcCounts, tooLarge), kBadParameter);
  custom = compress();
  // The DC tables have the standard counts again, while the AC tables are still the client's. The
  // length is the same, as both kinds have 12 and 162 symbols.
  EXPECT_TRUE(contains({0xFF, 0xC4, 1, 0xA2, 0x00, 0, 1, 5}));
  EXPECT_TRUE(contains({11, 0x01, 0, 3, 1}));

  // Either null pointer is enough to bring the standard table back, so one call leaves out both
  // and the next only the values.
  CallJpegSetHuffmanTable(codec, 0, 0, nullptr, nullptr);
  CallJpegSetHuffmanTable(codec, 1, 0, acCounts, nullptr);
  CallJpegSetQuantTable(codec, 0, nullptr);
  CallJpegSetQuantTable(codec, 1, nullptr);
  CallJpegSetSampling(codec, 2, 2, 1, 1, 1, 1);
  CallJpegSetRestartInterval(codec, 0);
  EXPECT_EQ(compress(), standard);
  HostComponentCloseInstance(codec);
}

TEST_F(JpegComponent, PromisesEnoughRoomForGrainWithItsOwnSettings) {
  constexpr Rect bounds{0, 0, 96, 96};
  std::vector<u8> grain(4 * 96 * 96);
  // The generator has its default seed, so the grain is the same in each run. Every byte is 0 or
  // 255 at random, which leaves little to compress.
  std::ranges::generate(grain,
                        [random = std::mt19937()]() mutable { return random() & 1 ? 255 : 0; });
  HostOffscreenRelease(source_);
  ASSERT_EQ(
      HostOffscreenNewFromPixels(&source_, 32, &bounds, nullptr, nullptr, 0, grain.data(), 4 * 96),
      kSuccess);

  const Instance codec = HostComponentOpenDefault('imco', 'jpeg');
  const auto expectRoom = [&](const char* settings) {
    u32 promised = 0;
    // Asked with the depth and quality that Compress uses, and after the settings have changed, as
    // the promise holds only for the present ones.
    CallImageCodecMaxCompressionSize(codec, nullptr, &bounds, 24, 512, &promised);
    EXPECT_LE(Compress('jpeg', 24, codec).size(), promised) << settings;
  };
  CallJpegSetSampling(codec, 1, 1, 1, 1, 1, 1);
  // Steps of 1 keep the most detail, which makes the coefficients and so the frame as large as
  // they get.
  const std::vector<u8> finest(64, 1);
  for (const i16 tableClass : {0, 1}) CallJpegSetQuantTable(codec, tableClass, finest.data());
  expectRoom("own quantisers");
  u8 counts[16] = {};
  // Gives all 162 AC symbols codes of 16 bits, the longest there are, on top of the finest steps
  // set above.
  counts[15] = 162;
  for (const i16 tableClass : {0, 1})
    EXPECT_EQ(CallJpegSetHuffmanTable(codec, tableClass, 0, counts,
                                      jpeg::kLuminanceAcHuffman.values.data()),
              kSuccess);
  expectRoom("codes of 16 bits");
  HostComponentCloseInstance(codec);
}

TEST_F(JpegComponent, AnswersForItsSubtype) {
  const Instance formatB = HostComponentOpenDefault('imco', 'mjpb');
  EXPECT_EQ(CallJpegSetRestartInterval(formatB, 2), kSelectorUnsupported);
  const Rect rect{0, 0, 480, 640};
  u32 size = 0;
  EXPECT_EQ(CallImageCodecMaxCompressionSize(formatB, nullptr, &rect, 32, 2000, &size), kSuccess)
      << "a quality above the best one counts as the best";
  // The depth is that of the picture to be made, so 16 is refused, although sources with 16 bits
  // to a pixel can be read.
  EXPECT_EQ(CallImageCodecMaxCompressionSize(formatB, nullptr, &rect, 16, 512, &size),
            kBadParameter);
  EXPECT_EQ(CallImageCodecMaxCompressionSize(formatB, nullptr, &rect, 32, 512, nullptr),
            kBadParameter);
  EXPECT_EQ(CallImageCodecMaxCompressionSize(formatB, nullptr, nullptr, 32, 512, &size),
            kBadParameter);
  HostComponentCloseInstance(formatB);

  for (const auto& [type, name] : {std::pair<FourCC, const char*>('jpeg', "JPEG"),
                                   {'mjpa', "Motion JPEG A"},
                                   {'mjpb', "Motion JPEG B"},
                                   {'avr ', "Motion JPEG A as 'avr '"},
                                   {'dmb1', "Motion JPEG A as 'dmb1'"}}) {
    // Three of the types share one stream format, so only traits chosen by subtype can tell their
    // names apart.
    CodecTraits traits;
    EXPECT_EQ(HostCodecGetTraits(&traits, type, 0), kSuccess);
    EXPECT_EQ(TextOf(traits.name), name);
  }
}

}  // namespace
