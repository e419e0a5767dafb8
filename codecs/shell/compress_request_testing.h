#pragma once

#include "host/components.h"
#include "host/image_codec_calls.h"
#include "host/owned_handle.h"
#include "standin/host_testing.h"

// For tests that call a compressor themselves: an instance and what the host would ask it with.
template <FourCC CodecType>
class CompressRequestTest : public HostTest {
 protected:
  void SetUp() override {
    HostTest::SetUp();
    ASSERT_EQ(HostComponentOpenDefaultOut('imco', CodecType, &codec_), kSuccess);
    description_.Reset(HostHandleNewZeroedChecked(sizeof(ImageFormatDesc)));
  }
  void TearDown() override {
    HostComponentCloseInstance(codec_);
    description_.Reset(nullptr);
    HostTest::TearDown();
  }

  ImageFormatDesc& Description() { return DescriptionOf(description_.Get()); }

  Instance codec_ = 0;
  OwnedHandle description_;
  BandCapabilities capabilities_{};
  FrameCompressRequest request_{};
};
