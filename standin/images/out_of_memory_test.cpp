/*
 * Runs compression, drawing, transcoding, picture recording and changes to image descriptions
 * while their allocations fail in turn. The bodies given to FailEachAllocation may run repeatedly,
 * so they make their own state or replace what an earlier run left, and return the status of the
 * whole operation. What one step leaves behind, such as data_, a description or a picture, is the
 * input of the next, so the order within a test matters.
 */
#include <cstring>
#include <string>
#include <vector>

#include "host/images.h"
#include "host/offscreens.h"
#include "host/owned_handle.h"
#include "standin/host_testing.h"

// Whole operations of the image services, with each of their allocations failing in turn.

namespace {

class ImagesOutOfMemory : public HostTest {
 protected:
  void SetUp() override {
    HostTest::SetUp();
    world_ = NewWorld(32);
    small_ = NewWorld(8);
    // At 4 bytes a pixel this sets 32 * 48 * 4 = 6144 bytes.
    std::memset((*Source())->base, 77, kPixels * 4);
  }
  void TearDown() override {
    HostOffscreenRelease(world_);
    HostOffscreenRelease(small_);
    HostTest::TearDown();
  }

  static Offscreen NewWorld(FourCC format) {
    Offscreen world = nullptr;
    EXPECT_EQ(HostOffscreenNewForFormat(&world, format, &kBounds, nullptr, nullptr, 0), kSuccess);
    return world;
  }
  PixMapHandle Source() { return HostOffscreenPixmap(world_); }

  Status Compress(FourCC codecType, ImageDescHandle description) {
    return HostImageCompress(Source(), nullptr, 0, 512, codecType, 0, nullptr, 0, 0, nullptr,
                             nullptr, description, data_.data());
  }

  static constexpr Rect kBounds{0, 0, 32, 48};
  static constexpr int kPixels = 32 * 48;
  Offscreen world_ = nullptr, small_ = nullptr;
  // Compress passes no size along with this buffer, so it must be large enough for whatever the
  // tested codecs write; the uncompressed source takes 6144 bytes.
  std::vector<u8> data_ = std::vector<u8>(200000);
};

}  // namespace

TEST_F(ImagesOutOfMemory, CompressingAndDrawing) {
  for (const FourCC codecType : {'rpza', 'dvc ', 'jpeg', 'mjpa'}) {
    SCOPED_TRACE(codecType);
    const OwnedHandle description(HostHandleNewA(0));
    FailEachAllocation([&] { return Compress(codecType, description.Get()); });
    FailEachAllocation([&] {
      ImageSequence sequence;
      Status status =
          HostSequenceCompressBegin(&sequence, Source(), nullptr, nullptr, nullptr, 0, codecType, 0,
                                    512, 512, 2, nullptr, 0, description.Get());
      // Stops at the first frame that fails, so that its status is the one returned after the
      // sequence has ended.
      for (int frame = 0; frame < 3 && status == kSuccess; ++frame)
        status = HostSequenceCompressFrame(sequence, Source(), nullptr, 0, data_.data(), nullptr,
                                           nullptr, nullptr);
      HostSequenceEnd(sequence);
      return status;
    });
    Component decompressor;
    // Without a decompressor for this type there is nothing to draw with, so the type ends here.
    if (HostFindCodec(codecType, 0, nullptr, &decompressor) != kSuccess) continue;
    FailEachAllocation([&] {
      return HostImageDecompress(data_.data(), description.Get(), HostOffscreenPixmap(small_),
                                 nullptr, &kBounds, 0, nullptr);
    });
  }
}

TEST_F(ImagesOutOfMemory, Transcoding) {
  const OwnedHandle description(HostHandleNewA(0));
  // Done outside FailEachAllocation: the transcoding below needs a complete frame in data_ and a
  // description that fits it.
  ASSERT_EQ(Compress('mjpa', description.Get()), kSuccess);
  const u32 size = DescriptionOf(description.Get()).dataSize;
  FailEachAllocation([&] {
    OwnedHandle target;
    Transcoder transcoder;
    Status status = HostImageTranscodeBegin(&transcoder, description.Get(), 'mjpb', target.Out(),
                                            data_.data(), size);
    if (status) return status;
    void* frame = nullptr;
    u32 frameSize = 0;
    // The status is kept while the frame is released and the transcoder ended, which happens after
    // a failed frame too.
    status = HostImageTranscodeFrame(transcoder, data_.data(), size, &frame, &frameSize);
    HostImageTranscodeFrameRelease(transcoder, frame);
    HostImageTranscodeEnd(transcoder);
    return status;
  });
}

TEST_F(ImagesOutOfMemory, Pictures) {
  OwnedHandle picture;
  FailEachAllocation([&]() -> Status {
    // Replaces the picture of the run before; the one from the last run is compressed and drawn
    // below.
    picture.Reset(HostPictureRecordBegin(&kBounds));
    if (!picture) return HostMemoryErrorA();
    HostPixelsCopy(Source(), Source(), &kBounds, &kBounds, 0, nullptr);
    HostPixelsCopy(HostOffscreenPixmap(small_), Source(), &kBounds, &kBounds, 0, nullptr);
    HostPictureRecordEnd();
    // Copying and ending the picture give no status that is looked at here, so their failures are
    // picked up from the drawing error.
    return HostDrawError();
  });
  OwnedHandle compressed(HostHandleNewA(0));
  FailEachAllocation([&] {
    return HostPictureCompress(picture.Get(), compressed.Get(), 0, nullptr, 512, 0, 0, nullptr,
                               'rpza', 0);
  });
  // Pictures are drawn into the current port, here the one of 8 bits, so the pixels of 32 bits
  // must be converted as well.
  HostOffscreenSetCurrent(small_, nullptr);
  for (const PictureHandle each : {picture.Get(), compressed.Get()})
    FailEachAllocation([&] {
      HostPictureDraw(each, &kBounds);
      return HostDrawError();
    });
  // Takes small_ out of use as the current port before TearDown releases it.
  HostOffscreenSetCurrent(nullptr, nullptr);
}

TEST_F(ImagesOutOfMemory, DescriptionsKeepWhatCouldNotBeReplaced) {
  FailEachAllocation([&] {
    OwnedHandle description, colours;
    Status status = HostImageDescFromPixmap(HostOffscreenPixmap(small_), description.Out());
    for (const u32 width : {1, 2}) {
      const u32 aspect[] = {width, 1};
      if (status) return status;
      status = HostImageDescSetProperty(description.Get(), 'idsc', 'pasp', 8, aspect);
      u32 stored[2] = {};
      HostImageDescGetProperty(description.Get(), 'idsc', 'pasp', 8, stored, nullptr);
      // A failed change must leave the old value. With width 1 nothing was stored before, so the
      // zero set above remains, 1 - 1 = 0; with width 2 the 1 of the first round remains, 2 - 1 =
      // 1.
      EXPECT_EQ(stored[0], status ? width - 1 : width);
    }
    if (!status) status = HostImageDescGetColourTable(description.Get(), colours.Out());
    return status;
  });
}
