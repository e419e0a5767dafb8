#pragma once

#include <vector>

#include "codecs/shell/band_decompressor.h"
#include "host/images.h"
#include "host/offscreens.h"
#include "host/owned_handle.h"
#include "standin/host_testing.h"

// A pixel map over the test's own pixels, whose rows have no padding.
inline PixMap MapOf(std::vector<u8>& pixels, FourCC format, i16 width, i16 height) {
  PixMap map{};
  map.base = pixels.data();
  map.rowBytes = static_cast<i16>(PixMap::kIsPixelMap | pixels.size() / height);
  map.bounds = {0, 0, height, width};
  map.pixelSize = static_cast<i16>(pixels.size() / (width * height) * 8);
  map.pixelFormat = format;
  return map;
}

// For tests of decompressors that stand on the base image codec: an instance and what the host
// would ask it with, to be changed before the calls.
class DecompressorTest : public HostTest {
 protected:
  void TearDown() override {
    HostComponentCloseInstance(codec_);
    description_.Reset(nullptr);
    HostTest::TearDown();
  }

  void Open(FourCC codecType, i16 width, i16 height, i16 depth) {
    HostComponentCloseInstance(codec_);
    ASSERT_EQ(HostComponentOpenDefaultOut('imdc', codecType, &codec_), kSuccess);
    description_.Reset(HostHandleNewZeroedChecked(sizeof(ImageFormatDesc)));
    ImageFormatDesc& description = Description();
    description.size = sizeof description;
    description.codecType = codecType;
    description.width = width;
    description.height = height;
    description.depth = depth;
    description.colourTableId = -1;

    capabilities_ = {};
    request_ = {};
    request_.description = description_.Get();
    request_.capabilities = &capabilities_;
    request_.stopLine = height;
    request_.conditionFlags = BandDecompressRequest::kFirstBand;
    request_.sourceRect = request_.destinationRect = {0, 0, height, width};
  }
  ImageFormatDesc& Description() { return DescriptionOf(description_.Get()); }

  std::vector<FourCC> PreflightFormats() {
    EXPECT_EQ(CallImageCodecPreflight(codec_, &request_), kSuccess);
    std::vector<FourCC> formats;
    const auto* next = static_cast<const FourCC*>(*request_.wantedFormats);
    while (*next != 0) formats.push_back(*next++);
    return formats;
  }

  void StartFrame(std::vector<u8>& frame) {
    DecompressorSetupInfo setup{};
    EXPECT_EQ(CallImageCodecInitialize(codec_, &setup), kSuccess);
    frameRecord_.assign(setup.frameRecordSize / sizeof(u64) + 1, 0);
    draw_ = {};
    draw_.data = frame.data();
    draw_.frameRecord = frameRecord_.data();
    request_.bufferSize = static_cast<i32>(frame.size());
  }

  // Draws the request's band at its place in the request's destination.
  ComponentResult DrawBand() {
    draw_.rowBytes = HostPixmapRowBytes(&request_.destination);
    draw_.base = static_cast<u8*>(request_.destination.base) +
                 std::ptrdiff_t{request_.startLine} * draw_.rowBytes;
    const ComponentResult result = CallImageCodecBeginBand(codec_, &request_, &draw_, 0);
    return result == kSuccess ? CallImageCodecDrawBand(codec_, &draw_) : result;
  }

  // The same into a destination that is turned bottom up, as the pictures of Windows are, and in
  // which the picture then stands upright again.
  ComponentResult DrawBottomUp() {
    const std::ptrdiff_t rowBytes = HostPixmapRowBytes(&request_.destination);
    draw_.rowBytes = static_cast<i32>(-rowBytes);
    draw_.base = static_cast<u8*>(request_.destination.base) + (request_.stopLine - 1) * rowBytes;
    if (const ComponentResult result = CallImageCodecBeginBand(codec_, &request_, &draw_, 0))
      return result;
    const ComponentResult result = CallImageCodecDrawBand(codec_, &draw_);
    u8 *top = static_cast<u8*>(request_.destination.base), *bottom = draw_.base;
    for (; top < bottom; top += rowBytes, bottom -= rowBytes)
      std::swap_ranges(top, top + rowBytes, bottom);
    return result;
  }

  Instance codec_ = 0;
  OwnedHandle description_;
  BandCapabilities capabilities_{};
  BandDecompressRequest request_{};
  BandDrawRecord draw_{};
  std::vector<u64> frameRecord_;
};
