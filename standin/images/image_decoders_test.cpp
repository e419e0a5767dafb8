/*
 * Decodes small frames, mostly written out by hand, into 32-bit offscreens and checks single
 * pixels and the statuses for damaged or unsupported input. Frames take one of two routes: the
 * plain Decompress call, or a sequence that names the decoder component. Recorded turns drawing
 * calls into a 'gfxp' frame, which the picture test decodes, also while another recording is under
 * way.
 */
#include "host/handle_bytes.h"
#include "standin/images/images_testing.h"
#include "support/scope_exit.h"

namespace {

class ImageDecoders : public HostImages {
 protected:
  // Through the component itself, which the host spares uncompressed frames unless it is named.
  Status DecodeWithComponent(const Image& image, Offscreen into) {
    Component decoder = 0;
    HostFindCodec(DescriptionOf(image.description.Get()).codecType, 0, nullptr, &decoder);
    ImageSequence sequence = nullptr;
    // It captures by reference because the sequence is set only by the call below; the guard
    // covers each return after this.
    const ScopeExit end([&] { HostSequenceEnd(sequence); });
    if (const Status status =
            HostSequenceDecompressBegin(&sequence, image.description.Get(), into, nullptr, nullptr,
                                        nullptr, 0, nullptr, 0, 0, decoder))
      return status;
    return HostSequenceDecompressFrame(sequence, image.bytes.data(),
                                       static_cast<u32>(image.bytes.size()), 0, nullptr, nullptr);
  }

  // The frame must begin at 0, 0, since its right and bottom edges are taken as width and height.
  // The bytes are copied because the picture is released on return.
  static Image Recorded(const Rect& frame, const std::function<void()>& draw) {
    const OwnedHandle picture(HostPictureRecordBegin(&frame));
    draw();
    HostPictureRecordEnd();
    const std::span<const u8> bytes = HandleBytes(picture.Get());
    Image image{{}, {bytes.begin(), bytes.end()}};
    image.description = NewDescription('gfxp', frame.right, frame.bottom, 24);
    return image;
  }
};

TEST_F(ImageDecoders, UncompressedFramesOfEveryDepthAreDrawn) {
  struct Case {
    FourCC codecType;
    i16 depth;
    std::vector<u8> row;  // of two pixels
    Pixel first, second;
  };
  const Pixel red{255, 255, 0, 0}, blue{255, 0, 0, 255};
  // Depths above 32 are greys of 32 bits fewer, with 0 as white. At depth 34, 0x60 begins with the
  // values 1 and 2, which are 255 - 85 = 170 and 255 - 170 = 85. At depth 36, 0x1E holds 1 and 14,
  // which give 255 - 17 = 238 and 255 - 238 = 17.
  const Case cases[] = {
      {'raw ', 1, {0x40}, kWhite, kBlack},
      {'raw ', 2, {0x70, 0}, Gray(170), kBlack},
      {'raw ', 4, {0x36}, red, blue},
      {'raw ', 8, {35, 210, 0, 0}, red, blue},
      {'raw ', 16, {0x7C, 0, 0, 0x1F}, red, blue},
      {'raw ', 24, {1, 2, 3, 4, 5, 6}, {255, 1, 2, 3}, {255, 4, 5, 6}},
      {'raw ', 32, {1, 2, 3, 4, 5, 6, 7, 8}, {1, 2, 3, 4}, {5, 6, 7, 8}},
      {'raw ', 33, {0x80}, kBlack, kWhite},
      {'raw ', 34, {0x60}, Gray(170), Gray(85)},
      {'raw ', 36, {0x1E}, Gray(238), Gray(17)},
      {'raw ', 40, {55, 255}, Gray(200), kBlack},
      {'2vuy', 24, {128, 16, 128, 235}, kBlack, kWhite},
      {'yuvs', 24, {235, 128, 16, 128}, kWhite, kBlack},
  };
  for (const Case& c : cases)
    for (const bool named : {false, true}) {
      SCOPED_TRACE(testing::Message() << "depth " << c.depth << ", named " << named);
      // The image starts with a row of zeros and the case's row comes second, so a wrong row
      // length shows at y = 1, where the pixels are checked.
      Image image{NewDescription(c.codecType, 2, 2, c.depth), std::vector<u8>(c.row.size())};
      image.bytes.insert(image.bytes.end(), c.row.begin(), c.row.end());
      const Offscreen world = NewWorld(32, 2, 2);
      // The pass that names the component also loads in pieces, which covers the data-loading
      // path.
      StandInLoadDataInPieces(named);
      EXPECT_EQ(named ? DecodeWithComponent(image, world) : Decompress(image, world), kSuccess);
      // The setting is global and would carry over into later decoding.
      StandInLoadDataInPieces(0);
      EXPECT_EQ(PixelAt(world, 0, 1), c.first);
      EXPECT_EQ(PixelAt(world, 1, 1), c.second);
    }
}

TEST_F(ImageDecoders, UncompressedFramesFollowTheirDescription) {
  Image image{NewDescription('raw ', 1, 2, 8), {0, 9, 1, 9, 9, 9}};
  // The table for depth 1 makes index 0 white and 1 black. With 2 bytes a row, the two rows begin
  // at bytes 0 and 2, which hold just these.
  const OwnedHandle table(HostColourTableGetStandard(1));
  HostImageDescSetColourTable(image.description.Get(), table.Get());
  const Offscreen world = NewWorld(32, 1, 2);
  const auto drawWith = [&](u32 rowBytes) {
    HostImageDescSetProperty(image.description.Get(), 'idsc', 'rowb', 4, &rowBytes);
    return Decompress(image, world);
  };
  image.bytes[3] = 0;
  ASSERT_EQ(drawWith(2), kSuccess);
  EXPECT_EQ(PixelAt(world, 0, 0), kWhite);
  EXPECT_EQ(PixelAt(world, 0, 1), kBlack);
  // A row of 0 bytes cannot hold its pixel, and two rows of 4 exceed the 6 bytes there are. Twice
  // 0x80000001 would wrap to 2 in 32 bits and seem to fit.
  for (const u32 rowBytes : {0u, 4u, 0x80000001u}) EXPECT_EQ(drawWith(rowBytes), kDamagedData);

  // Two rows of two 24-bit pixels take 12 bytes, so this is one short. Depth 12 below has data
  // enough but is no supported depth.
  EXPECT_EQ(Decompress({NewDescription('raw ', 2, 2, 24), std::vector<u8>(11)}, world),
            kDamagedData);
  EXPECT_EQ(Decompress({NewDescription('raw ', 2, 2, 12), std::vector<u8>(16)}, world),
            kCodecCannotDo);
}

TEST_F(ImageDecoders, ARecordedPictureIsAFrame) {
  const Offscreen source = NewTestWorld(4, 4), world = NewWorld(32, 8, 8);
  const Rect all{0, 0, 8, 8};
  HostOffscreenSetCurrent(source, nullptr);
  const Image image = Recorded(all, [&] {
    HostRectErase(&all);
    // Pixel 6, 7 of the result comes from 2, 3 of the source, while 3, 3 lies outside the copy and
    // shows the erasure.
    Copy(source, {0, 0, 4, 4}, world, {4, 4, 8, 8});
  });
  ASSERT_EQ(Decompress(image, world), kSuccess);
  EXPECT_EQ(PixelAt(world, 3, 3), kWhite);
  EXPECT_EQ(PixelAt(world, 6, 7), TestPixel(2, 3));
  // Drawing a picture must leave the current port as it was.
  EXPECT_EQ(HostPortGetCurrent(), source);

  // A sequence draws also while its client records.
  const Offscreen second = NewWorld(32, 8, 8);
  const Image empty =
      Recorded(all, [&] { EXPECT_EQ(DecodeWithComponent(image, second), kSuccess); });
  EXPECT_EQ(PixelAt(second, 6, 7), TestPixel(2, 3));
  // Ten bytes are a picture's size field and frame alone: what the sequence drew did not get into
  // the recording.
  EXPECT_EQ(empty.bytes.size(), 10u);

  // The plain call is recorded, so this frame contains a 'gfxp' frame in turn, and decoding it is
  // refused.
  const Image nested = Recorded(all, [&] { Decompress(image, world); });
  EXPECT_EQ(Decompress(nested, world), kDamagedData);
}

TEST_F(ImageDecoders, JpegShowsWhatTheLibraryCompressed) {
  const Offscreen world = NewWorld(32, 15, 13);
  Image image = Compress(NewTestWorld(15, 13), 'jpeg');
#ifdef _WIN32
  // The decoder table has no 'jpeg' entry on Windows.
  EXPECT_EQ(Decompress(image, world), kCodecCannotDo);
#else
  ASSERT_EQ(Decompress(image, world), kSuccess);
  for (int y = 0; y < 13; ++y)
    for (int x = 0; x < 15; ++x)
      for (int i = 0; i < 4; ++i) ASSERT_NEAR(PixelAt(world, x, y)[i], TestPixel(x, y)[i], 16);

  // The description now says 14 rows where the JPEG has 13, and such a mismatch counts as damage.
  ++DescriptionOf(image.description.Get()).height;
  EXPECT_EQ(Decompress(image, world), kDamagedData);
  --DescriptionOf(image.description.Get()).height;
  // The sizes are worked out before the loop first shortens the data, and they descend, so each
  // pass only cuts more off.
  for (const std::size_t size : {image.bytes.size() - 40, std::size_t{30}, std::size_t{0}}) {
    image.bytes.resize(size);
    EXPECT_EQ(Decompress(image, world), kDamagedData) << size;
  }
#endif
}

}  // namespace
