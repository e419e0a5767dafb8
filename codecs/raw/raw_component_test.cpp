#include <vector>

#include "codecs/band_decompressor.h"
#include "codecs/raw/format.h"
#include "host/images.h"
#include "host/offscreens.h"
#include "standin/host_test.h"

namespace raw {
namespace {

using Bytes = std::vector<u8>;

// A picture whose samples all differ from their neighbours.
Bytes Ramp(std::size_t size) {
  Bytes bytes(size);
  for (std::size_t i = 0; i < size; ++i) bytes[i] = static_cast<u8>(i * 37 + i / 256);
  return bytes;
}

PixMap MapOf(Bytes& pixels, FourCC format, i16 width, i16 height) {
  PixMap map{};
  map.base = pixels.data();
  map.rowBytes = static_cast<i16>(0x8000 | pixels.size() / height);
  map.bounds = {0, 0, height, width};
  map.pixelSize = static_cast<i16>(pixels.size() / (width * height) * 8);
  map.pixelFormat = format;
  return map;
}

// A decompressor and what the host would ask it with.
class RawComponents : public HostTest {
 protected:
  void TearDown() override {
    HostComponentCloseInstance(codec_);
    description_.Reset(nullptr);
    HostTest::TearDown();
  }

  void Open(FourCC format, i16 width, i16 height) {
    HostComponentCloseInstance(codec_);
    ASSERT_EQ(HostComponentOpenDefaultOut('imdc', format, &codec_), kSuccess);
    description_.Reset(HostHandleNewZeroedChecked(sizeof(ImageFormatDesc)));
    ImageFormatDesc description{};
    description.size = sizeof description;
    description.codecType = format;
    description.width = width;
    description.height = height;
    description.dataSize = width * height * BytesPerPixel(format);
    description.colourTableId = -1;
    Description() = description;

    capabilities_ = {};
    request_ = {};
    request_.description = description_.Get();
    request_.capabilities = &capabilities_;
    request_.stopLine = height;
    request_.conditionFlags = kFirstBand;
    request_.destinationRect = {0, 0, height, width};
  }
  ImageFormatDesc& Description() { return *static_cast<ImageFormatDesc*>(*description_.Get()); }

  std::vector<FourCC> PreflightFormats() {
    EXPECT_EQ(CallImageCodecPreflight(codec_, &request_), kSuccess);
    std::vector<FourCC> formats;
    const auto* next = static_cast<const FourCC*>(*request_.wantedFormats);
    while (*next != 0) formats.push_back(*next++);
    return formats;
  }

  // Draws one band that covers the whole frame.
  ComponentResult Draw(Bytes& frame) {
    DecompressorSetupInfo setup{};
    EXPECT_EQ(CallImageCodecInitialize(codec_, &setup), kSuccess);
    std::vector<u64> frameRecord(setup.frameRecordSize / sizeof(u64) + 1);
    BandDrawRecord draw{};
    draw.base = static_cast<u8*>(request_.destination.base);
    draw.rowBytes = HostPixmapRowBytes(&request_.destination);
    draw.data = frame.data();
    draw.frameRecord = frameRecord.data();
    request_.bufferSize = static_cast<i32>(frame.size());
    const ComponentResult result = CallImageCodecBeginBand(codec_, &request_, &draw, 0);
    return result == kSuccess ? CallImageCodecDrawBand(codec_, &draw) : result;
  }

  Instance codec_ = 0;
  OwnedHandle description_;
  BandCapabilities capabilities_{};
  BandDecompressRequest request_{};
};

// From memory and through a data-loading procedure that hands out no byte too many.
TEST_F(RawComponents, DrawThroughTheHost) {
  const i16 width = 9, height = 5;
  for (const FourCC format : {'b64a', 'r408'}) {
    Open(format, width, height);
    Bytes frame = Ramp(width * height * BytesPerPixel(format));
    if (format == 'r408')  // gray, which alone keeps its luma in proportion
      for (std::size_t i = 0; i < frame.size(); i += 4) frame[i + 2] = frame[i + 3] = 128;
    Bytes expected(width * height * 4);
    for (std::size_t i = 0; i < expected.size(); ++i) {
      const int luma = frame[i / 4 * 4 + 1];
      expected[i] = format == 'b64a' ? frame[i * 2]
                    : i % 4 == 0     ? frame[i]
                                     : static_cast<u8>(std::min(luma * 255 / 219.0001, 255.0));
    }
    for (const bool inPieces : {false, true}) {
      Bytes pixels(expected.size());
      PixMap map = MapOf(pixels, 32, width, height), *mapAddress = &map;
      StandInLoadDataInPieces(inPieces);
      EXPECT_EQ(HostImageDecompress(frame.data(), description_.Get(), &mapAddress, &map.bounds,
                                    &map.bounds, 0, nullptr),
                kSuccess);
      StandInLoadDataInPieces(false);
      EXPECT_EQ(pixels, expected) << format << ' ' << inPieces;
    }
  }
}

TEST_F(RawComponents, OfferTheFormatsThatTheyDraw) {
  struct Case {
    FourCC source;
    u32 destination;
    std::vector<FourCC> formats;
  };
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
  Description().colourTableId = 40;
  EXPECT_EQ(PreflightFormats(), (std::vector<FourCC>{8, 40, 'b16g'}));
}

TEST_F(RawComponents, DrawScaledAndMaskedBandsThemselves) {
  Open('b48r', 4, 3);
  Bytes frame(4 * 3 * 6, 0x55), pixels(8 * 6 * 4, 0xEE), bits{0x80, 0x80, 0x80, 0x80, 0x80, 0x80};
  Matrix twice{{{0x20000, 0, 0}, {0, 0x20000, 0}, {0, 0, 0x40000000}}};
  BitMap mask{bits.data(), 1, {0, 0, 6, 8}};
  request_.destination = MapOf(pixels, 'RGBA', 8, 6);
  request_.destinationRect = {0, 0, 6, 8};
  request_.matrixKind = 2;
  request_.transform = &twice;
  request_.mask = &mask;
  EXPECT_EQ(CallImageCodecPreflight(codec_, &request_), kSuccess);
  EXPECT_EQ(capabilities_.flags, 1u | 2u);
  ASSERT_EQ(Draw(frame), kSuccess);
  for (std::size_t i = 0; i < pixels.size(); ++i) {
    const u8 drawn = i % 4 == 3 ? 0xFF : 0x55;
    ASSERT_EQ(pixels[i], i % 32 < 4 ? drawn : 0xEE) << i;
  }
}

TEST_F(RawComponents, RefuseFramesThatEndBeforeTheirLastRow) {
  for (const FourCC format : {'b16g', 'b64a', 'r408', 'v408'}) {
    Open(format, 3, 4);
    Bytes pixels(3 * 4 * 8);
    const FourCC destination = format == 'b16g' ? 40 : 32;
    request_.destination = MapOf(pixels, destination, 3, 4);
    Bytes frame(3 * 4 * BytesPerPixel(format));
    EXPECT_EQ(Draw(frame), kSuccess) << format;
    frame.pop_back();
    EXPECT_EQ(Draw(frame), kDamagedData) << format;
  }
}

TEST_F(RawComponents, SizeFramesAndBuffers) {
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
  request_.destination.horizontalResolution = 72 << 16;
  ASSERT_EQ(newImageBuffer(codec_, &request_, 0, 0, 0), kSuccess);
  EXPECT_EQ(request_.destination.rowBytes, 40);
  EXPECT_EQ(request_.destination.horizontalResolution, 0);
  std::fill_n(static_cast<u8*>(request_.destination.base), 120, 0xFF);
  EXPECT_EQ(releaseImageBuffer(codec_, request_.destination.base), kSuccess);

  Open('b64a', 4096, 1);
  EXPECT_EQ(newImageBuffer(codec_, &request_, 0, 0, 0), kBadParameter) << "no room for row bytes";
}

TEST_F(RawComponents, SpeakForTheBaseCodec) {
  Open('v408', 4, 4);
  CodecTraits traits{};
  EXPECT_EQ(CallImageCodecGetInfo(codec_, &traits), kSuccess);
  EXPECT_EQ(std::string(traits.name + 1, traits.name + 1 + traits.name[0]),
            "Component Video - YUVA");
  EXPECT_EQ(CallComponentCanDo(codec_, 516), 1);
  EXPECT_EQ(CallComponentCanDo(codec_, -6), 1) << "the base codec's answer";
  EXPECT_EQ(CallComponentCanDo(codec_, 9), 0);
  EXPECT_EQ(CallComponentSetTarget(codec_, codec_), kSuccess) << "answered by the base codec";
  EXPECT_EQ(CallImageCodecSelector7(codec_, 0), kSuccess);
}

}  // namespace
}  // namespace raw
