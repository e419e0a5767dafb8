/*
 * Drives the raw picture decompressors through host and component calls and compares drawn pixels,
 * offered formats and result codes with fixed values. The fixture opens a codec for a format and a
 * size; a test then fills in the request, such as its destination, matrix, mask or band, and
 * draws. StartFrame comes before the first band of a frame, and later bands of the same frame need
 * DrawBand alone.
 */
#include "codecs/decompressor_testing.h"
#include "codecs/frame_feeder_testing.h"
#include "codecs/raw/format.h"
#include "host/length_prefixed.h"

namespace raw {
namespace {

using Bytes = std::vector<u8>;

class RawComponents : public DecompressorTest {
 protected:
  // The description gets the depth, 48 for 'b48r', and the exact size of a frame without padding:
  // 9 x 5 pixels of 6 bytes make 270.
  void Open(FourCC format, i16 width, i16 height) {
    const int pixelBytes = BytesPerPixel(format);
    DecompressorTest::Open(format, width, height, static_cast<i16>(pixelBytes * 8));
    Description().dataSize = width * height * pixelBytes;
  }

  // Draws one band that covers the whole frame.
  ComponentResult Draw(Bytes& frame) {
    StartFrame(frame);
    return DrawBand();
  }
};

// From memory, and through a data-loading procedure that hands out no byte too many. Two pixels
// take turns in rows of odd length, so that a row out of place shows.
TEST_F(RawComponents, DrawThroughTheHost) {
  const i16 width = 9, height = 5;
  struct Case {
    FourCC format;
    Bytes pixels[2], drawn[2];
  };
  // Samples of 16 bits come out as their high byte, 0x40FF as 0x40. Video luma is stretched to the
  // full range: 110 of 219 gives 110 * 255 / 219, about 128. In 'v408' luma and alpha both start
  // at 16, so alpha 125 gives 109 * 255 / 219, about 127.
  const Case cases[] = {
      {'b16g', {{0x12, 0x34}, {0xFF, 0xFF}}, {{255, 0x12, 0x12, 0x12}, {255, 255, 255, 255}}},
      {'b32a', {{0x80, 0, 0x40, 0xFF}, {0, 0, 0, 0}}, {{0x80, 0x40, 0x40, 0x40}, {0, 0, 0, 0}}},
      {'b48r', {{1, 2, 3, 4, 5, 6}, {7, 0, 8, 0, 9, 0}}, {{255, 1, 3, 5}, {255, 7, 8, 9}}},
      {'b64a', {{1, 2, 3, 4, 5, 6, 7, 8}, {9, 9, 8, 8, 7, 7, 6, 6}}, {{1, 3, 5, 7}, {9, 8, 7, 6}}},
      {'r408', {{1, 110, 128, 128}, {255, 0, 128, 128}}, {{1, 128, 128, 128}, {255, 0, 0, 0}}},
      {'v408', {{128, 126, 128, 125}, {128, 16, 128, 235}}, {{127, 128, 128, 128}, {255, 0, 0, 0}}},
  };
  for (const Case& c : cases) {
    Open(c.format, width, height);
    Bytes frame, expected;
    for (int i = 0; i < width * height; ++i) {
      frame.insert(frame.end(), c.pixels[i % 2].begin(), c.pixels[i % 2].end());
      expected.insert(expected.end(), c.drawn[i % 2].begin(), c.drawn[i % 2].end());
    }
    for (const bool inPieces : {false, true}) {
      Bytes drawn(expected.size());
      PixMap map = MapOf(drawn, 32, width, height), *mapAddress = &map;
      StandInLoadDataInPieces(inPieces);
      EXPECT_EQ(HostImageDecompress(frame.data(), description_.Get(), &mapAddress, &map.bounds,
                                    &map.bounds, 0, nullptr),
                kSuccess);
      StandInLoadDataInPieces(false);
      EXPECT_EQ(drawn, expected) << c.format << ' ' << inPieces;
    }
  }
}

TEST_F(RawComponents, OfferTheFormatsThatTheyDraw) {
  struct Case {
    FourCC source;
    u32 destination;
    std::vector<FourCC> formats;
  };
  // A destination format that the codec offers moves to the front, and the others keep their
  // order. '24BG' is not among those offered, so that list stays in its usual order. 'v408' offers
  // nothing but 'r408', even to a 32-bit destination.
  const Case cases[] = {
      {'b16g', 'b16g', {'b16g', 40}},
      {'b16g', 32, {40, 'b16g'}},
      {'b32a', 32, {32, 'BGRA', 'ABGR', 'RGBA', 'b32a'}},
      {'b48r', 'RGBA', {'RGBA', 32, 'BGRA', 'ABGR', 'b48r'}},
      {'b48r', '24BG', {32, 'BGRA', 'ABGR', 'RGBA', 'b48r'}},
      {'b64a', 'b64a', {'b64a', 32, 'BGRA', 'ABGR', 'RGBA'}},
      {'v408', 32, {'r408'}},
  };
  for (const Case& c : cases) {
    Open(c.source, 4, 4);
    request_.destination.pixelFormat = c.destination;
    EXPECT_EQ(PreflightFormats(), c.formats) << c.source << ' ' << c.destination;
  }

  // 8-bit gray by its depth alone, in which both picture and destination use the standard table.
  Open('b16g', 4, 4);
  const OwnedHandle gray(HostColourTableGetStandard(40));
  request_.destination.pixelSize = 8;
  request_.destination.colours = gray.Get();
  EXPECT_EQ(PreflightFormats(), (std::vector<FourCC>{40, 'b16g'}));
  // Depth 8 joins the list only now that the picture names table 40 as well; the destination's
  // table alone did not bring it in.
  Description().colourTableId = 40;
  EXPECT_EQ(PreflightFormats(), (std::vector<FourCC>{8, 40, 'b16g'}));
}

TEST_F(RawComponents, DrawScaledAndMaskedBandsThemselves) {
  Open('b48r', 4, 3);
  // The source has 4 x 3 pixels of 6 bytes, the destination 8 x 6 pixels of 4. One mask byte
  // covers a row, and 0x80 lets just its leftmost pixel through.
  Bytes frame(4 * 3 * 6, 0x55), pixels(8 * 6 * 4, 0xEE), bits{0x80, 0x80, 0x80, 0x80, 0x80, 0x80};
  // The scale factors are 16.16 numbers, so 0x20000 is 2. The last element has 30 fraction bits,
  // which makes 0x40000000 a 1.
  Matrix twice{{{0x20000, 0, 0}, {0, 0x20000, 0}, {0, 0, 0x40000000}}};
  BitMap mask{bits.data(), 1, {0, 0, 6, 8}};
  request_.destination = MapOf(pixels, 'RGBA', 8, 6);
  request_.destinationRect = {0, 0, 6, 8};
  request_.matrixKind = 2;
  request_.transform = &twice;
  request_.mask = &mask;
  EXPECT_EQ(CallImageCodecPreflight(codec_, &request_), kSuccess);
  EXPECT_EQ(capabilities_.flags, 1u | 2u);
  request_.conditionFlags = 0;
  EXPECT_EQ(Draw(frame), kBadParameter) << "no first band came before";
  request_.conditionFlags = BandDecompressRequest::kFirstBand;
  ASSERT_EQ(Draw(frame), kSuccess);
  // A row has 32 bytes, and the first 4 are the pixel that the mask lets through. Byte 3 of an
  // 'RGBA' pixel is alpha, opaque since the source has none. All other bytes must still hold the
  // 0xEE from before.
  for (std::size_t i = 0; i < pixels.size(); ++i) {
    const u8 drawn = i % 4 == 3 ? 0xFF : 0x55;
    ASSERT_EQ(pixels[i], i % 32 < 4 ? drawn : 0xEE) << i;
  }
}

TEST_F(RawComponents, LoadEachBandAsItIsTold) {
  constexpr int kRowBytes = 4 * 6;
  Open('b48r', 4, 4);
  Bytes frame, pixels(4 * 4 * 4);
  // Row 0 is filled with 1, row 1 with 2 and so on, so that a drawn sample tells which row it came
  // from.
  for (int row = 0; row < 4; ++row) frame.insert(frame.end(), kRowBytes, static_cast<u8>(row + 1));
  request_.destination = MapOf(pixels, 32, 4, 4);
  StartFrame(frame);
  for (int row = 0; row < 4; ++row) {
    // Reading goes on at the last row that was drawn, since scaling may need it again.
    FrameFeeder feeder{frame, static_cast<std::size_t>(std::max(row - 1, 0) * kRowBytes)};
    request_.dataLoad = {FrameFeeder::Feed, &feeder};
    request_.startLine = row;
    request_.stopLine = row + 1;
    // The first band alone carries the flag; what it sets up has to serve the three bands after
    // it.
    request_.conditionFlags = row == 0 ? BandDecompressRequest::kFirstBand : 0u;
    ASSERT_EQ(DrawBand(), kSuccess);
    // A drawn row has 16 bytes, and byte 1 is the first pixel's red, behind its alpha. Row 0 has
    // samples of 0x0101, which give 1.
    EXPECT_EQ(pixels[row * 16 + 1], row + 1);
  }
}

TEST_F(RawComponents, RefuseFramesThatEndBeforeTheirLastRow) {
  for (const FourCC format : {'b16g', 'b64a', 'r408', 'v408'}) {
    Open(format, 3, 4);
    Bytes pixels(3 * 4 * 8);
    // Gray is drawn to 8-bit gray and the others to 32 bits; at 8 bytes a pixel the buffer has
    // room for either.
    const FourCC destination = format == 'b16g' ? 40 : 32;
    request_.destination = MapOf(pixels, destination, 3, 4);
    Bytes frame(3 * 4 * BytesPerPixel(format));
    EXPECT_EQ(Draw(frame), kSuccess) << format;
    // A 'b64a' frame of 3 x 4 pixels has 96 bytes. With 95 just the last sample is incomplete, and
    // that is enough to refuse the frame.
    frame.pop_back();
    EXPECT_EQ(Draw(frame), kDamagedData) << format;
  }
}

TEST_F(RawComponents, SizeFramesAndBuffers) {
  // These calls go by selector number, so the component's table is tested along with the functions
  // behind it.
  const ComponentCall<8, ComponentResult(Instance, ImageDescHandle, ParamSlot, ParamSlot, ParamSlot,
                                         u32*)>
      getCompressedSize;
  const ComponentCall<20, ComponentResult(Instance, BandDecompressRequest*, ParamSlot, ParamSlot,
                                          ParamSlot)>
      newImageBuffer;
  const ComponentCall<18, ComponentResult(Instance, void*)> releaseImageBuffer;

  u32 size = 0;
  Open('b32a', 10, 3);
  EXPECT_EQ(getCompressedSize(codec_, request_.description, 0, 0, 0, &size), kSuccess);
  EXPECT_EQ(size, 120u);
  EXPECT_EQ(getCompressedSize(codec_, request_.description, 0, 0, 0, nullptr), kBadParameter);
  // Anything but 0 will do here: it lets the check below show that the new buffer resets the
  // field.
  request_.destination.horizontalResolution = 72 << 16;
  ASSERT_EQ(newImageBuffer(codec_, &request_, 0, 0, 0), kSuccess);
  EXPECT_EQ(request_.destination.rowBytes, 40);
  EXPECT_EQ(request_.destination.horizontalResolution, 0);
  // Fills the block to its end, 3 rows of 40 bytes, so that a block allocated too small has a
  // chance to show.
  std::fill_n(static_cast<u8*>(request_.destination.base), 120, 0xFF);
  EXPECT_EQ(releaseImageBuffer(codec_, request_.destination.base), kSuccess);

  // 4096 pixels of 8 bytes make 32768, one more than a signed 16-bit row length can hold.
  Open('b64a', 4096, 1);
  EXPECT_EQ(newImageBuffer(codec_, &request_, 0, 0, 0), kBadParameter) << "no room for row bytes";
}

TEST_F(RawComponents, SpeakForTheBaseCodec) {
  Open('v408', 4, 4);
  CodecTraits traits{};
  EXPECT_EQ(CallImageCodecGetInfo(codec_, &traits), kSuccess);
  EXPECT_EQ(TextOf(traits.name), "4:4:4:4 Component Video (UYVA)");
  EXPECT_EQ(CallComponentCanDo(codec_, 516), 1);
  EXPECT_EQ(CallComponentCanDo(codec_, -6), 1) << "the base codec's answer";
  EXPECT_EQ(CallComponentCanDo(codec_, 9), 0);
  EXPECT_EQ(CallComponentSetTarget(codec_, codec_), kSuccess) << "answered by the base codec";
  EXPECT_EQ(CallImageCodecSelector7(codec_, 0), kSuccess);
}

}  // namespace
}  // namespace raw
