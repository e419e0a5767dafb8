/*
 * Exercises the host's image calls, from plain copies and compressed images to sequences,
 * descriptions and recorded pictures. The tests fill offscreens with known pixels, send them
 * through the calls and compare what comes back with the same formulas or with values worked out
 * by hand. Pixels are read as 32 bits, so other formats are first copied into such a world or
 * checked byte by byte. The fixture releases the offscreens, while a test itself ends its
 * sequences and holds its handles.
 */
#include "host/images.h"

#include "standin/images/images_testing.h"

TEST_F(HostImages, EveryPixelFormatKeepsColoursAsFarAsItCan) {
  struct Case {
    FourCC format;
    // The largest difference allowed in a channel after the way there and back.
    int error;
  };
  const i16 width = 10, height = 6;
  const Rect all{0, 0, height, width};
  const Offscreen source = NewTestWorld(width, height);
  // The limits follow from what a format can hold. Five bits give a channel 32 levels, about 8
  // apart; the formats with 20 share chroma between two neighbours; 8 and 4 bits leave at most 256
  // and 16 colours to choose from.
  for (const Case& c :
       {Case{24, 0}, Case{'24BG', 0}, Case{'BGRA', 0}, Case{'ABGR', 0}, Case{'RGBA', 0},
        Case{16, 8}, Case{'L555', 8}, Case{'L565', 8}, Case{'v408', 3}, Case{'r408', 3},
        Case{'2vuy', 20}, Case{'yuvs', 20}, Case{'yuvu', 20}, Case{'b48r', 0}, Case{'b64a', 0},
        Case{8, 40}, Case{4, 130}}) {
    const Offscreen there = NewWorld(c.format, width, height), back = NewWorld(32, width, height);
    Copy(source, all, there, all);
    Copy(there, all, back, all);
    for (int y = 0; y < height; ++y)
      for (int x = 0; x < width; ++x)
        for (int i = 0; i < 4; ++i)
          EXPECT_NEAR(PixelAt(back, x, y)[i], TestPixel(x, y)[i], c.error)
              << "format " << c.format << " at " << x << ", " << y;
  }
}

TEST_F(HostImages, UncompressedPicturesKeepAllLevelsOfVideoAndGray) {
  const Offscreen ramp = NewWorld(32, 200, 1), drawn = NewWorld(32, 200, 1);
  const Rect all{0, 0, 1, 200};
  // Grays from 20 to 219, one level per pixel, so two levels that fall together would show.
  for (int x = 0; x < 200; ++x) std::memcpy(At(ramp, x, 0), Gray(20 + x).data(), 4);
  for (const FourCC format : {FourCC{'2vuy'}, FourCC{40}}) {
    const Offscreen source = NewWorld(format, 200, 1);
    Copy(ramp, all, source, all);
    ASSERT_EQ(Decompress(Compress(source, 'raw '), drawn), kSuccess);
    // The comparison is with the source converted directly, not with the ramp. What is lost on the
    // way into the format doesn't count, so the pixels must be exactly equal.
    const Offscreen expected = InColours(source);
    for (int x = 0; x < 200; ++x) ASSERT_EQ(PixelAt(drawn, x, 0), PixelAt(expected, x, 0)) << x;
  }
}

TEST_F(HostImages, CopiesAndScalesInsideTheDestinationOnly) {
  const Offscreen source = NewTestWorld(8, 8), destination = NewWorld(32, 8, 8);
  // Rectangles are top, left, bottom, right: 2 by 2 pixels go to rows -2 to 1 and columns 4 to 11,
  // of which the destination has only rows 0 and 1 and columns 4 to 7.
  Copy(source, {2, 2, 4, 4}, destination, {-2, 4, 2, 12});  // twice as high, four times as wide
  for (int y = 0; y < 8; ++y)
    for (int x = 0; x < 8; ++x) {
      // Row 0 is the third of four drawn rows, so it shows source row 2 + 2 / 2 = 3. Columns 4 to
      // 7 are the first source column, 2, made four times as wide. Everything else keeps the zeros
      // of a new world.
      const bool drawn = y < 2 && x >= 4;
      EXPECT_EQ(PixelAt(destination, x, y), drawn ? TestPixel(2, 3) : Pixel{}) << x << ", " << y;
    }
}

TEST_F(HostImages, PixelsThatShareAByteLeaveTheirNeighboursAlone) {
  const Offscreen black = NewWorld(1, 16, 1), white = NewWorld(32, 4, 1);
  const PixMap& map = **HostOffscreenPixmap(black);
  std::memset(map.base, 0xFF, 2);  // the last entry is black
  std::memset(At(white, 0, 0), 0xFF, 16);
  // Clears the bits of pixels 5 to 8, counted from the highest bit: the last three of the first
  // byte and the first of the second.
  Copy(white, {0, 0, 1, 4}, black, {0, 5, 1, 9});
  EXPECT_EQ(static_cast<u8*>(map.base)[0], 0b11111000);
  EXPECT_EQ(static_cast<u8*>(map.base)[1], 0b01111111);

  // Two pixels share their chroma; Y0 Cb Y1 Cr.
  const Offscreen pairs = NewWorld('yuvs', 4, 1);
  const u8* bytes = static_cast<u8*>((*HostOffscreenPixmap(pairs))->base);
  Copy(white, {0, 0, 1, 4}, pairs, {0, 0, 1, 4});
  // TestPixel(0, 0) is nearly black. It goes to pixels 0 and 3, one from each pair, so their lumas
  // at bytes 0 and 6 turn dark while the white neighbours at 2 and 4 must stay bright.
  Copy(NewTestWorld(1, 1), {0, 0, 1, 1}, pairs, {0, 0, 1, 1});
  Copy(NewTestWorld(1, 1), {0, 0, 1, 1}, pairs, {0, 3, 1, 4});
  EXPECT_LT(bytes[0], 100);
  EXPECT_GT(bytes[2], 200);
  EXPECT_GT(bytes[4], 200);
  EXPECT_LT(bytes[6], 100);
}

// The DV compressor has pictures of one size only and lets the host scale.
TEST_F(HostImages, APictureThatItsCodecScalesIsDrawnWhole) {
  const Offscreen source = NewWorld(32, 48, 32), drawn = NewWorld(32, 48, 32);
  const Rect all{0, 0, 32, 48};
  // Makes the right half white: 24 pixels of 4 bytes from column 24 on. The left half stays black.
  for (i16 y = 0; y < 32; ++y) std::memset(At(source, 24, y), 0xFF, 4 * 24);
  const OwnedHandle picture(HostPictureRecordBegin(&all)), compressed(HostHandleNewA(0));
  // This copy goes into the open picture. Its image is what HostPictureCompress then hands to the
  // codec.
  HostPixelsCopy(HostOffscreenPixmap(source), HostOffscreenPixmap(drawn), &all, &all, 0, nullptr);
  HostPictureRecordEnd();
  ASSERT_EQ(HostPictureCompress(picture.Get(), compressed.Get(), 0, nullptr, 1024, 0, 0, nullptr,
                                'dvc ', 0),
            kSuccess);
  HostOffscreenSetCurrent(drawn, nullptr);
  HostPictureDraw(compressed.Get(), &all);
  // One column from each half, well away from the edge at 24, with some room for the losses of
  // compression. A picture that was cropped instead of scaled would not have both halves in their
  // places.
  EXPECT_LT(PixelAt(drawn, 10, 16)[1], 20);
  EXPECT_GT(PixelAt(drawn, 40, 16)[1], 230);
}

TEST_F(HostImages, TheScreenTakesDrawingsWithoutShowingThem) {
  const Offscreen source = NewTestWorld(8, 8);
  Port screen = nullptr;
  // No offscreen has been made current here, so this is the screen's port.
  HostOffscreenGetCurrent(&screen, nullptr);
  const Rect all{0, 0, 8, 8};
  HostPixelsCopy(HostOffscreenPixmap(source), HostOffscreenPixmap(screen), &all, &all, 0, nullptr);
  EXPECT_EQ(HostDrawError(), kSuccess);
}

TEST_F(HostImages, WithoutItsObjectARoutineAnswersAnError) {
  const Offscreen world = NewTestWorld(8, 8);
  const PixMapHandle map = HostOffscreenPixmap(world);
  const Rect all{0, 0, 8, 8};
  const OwnedHandle empty(HostHandleNewA(0));
  OwnedHandle made;
  Offscreen newWorld = nullptr;
  ImageSequence sequence = nullptr;
  u32 size = 0;
  // An empty handle exists but is too short for a record, so it must be refused just like a null
  // one.
  for (const Handle none : {Handle{}, empty.Get()}) {
    EXPECT_EQ(HostImageDecompress("", none, map, &all, &all, 0, nullptr), kBadParameter);
    EXPECT_EQ(HostImageDescAddExtension(none, empty.Get(), 'test'), kBadParameter);
    EXPECT_EQ(HostImageDescGetProperty(none, 'idsc', 'encw', 4, &size, nullptr), kBadParameter);
    EXPECT_EQ(HostImageDescGetColourTable(none, made.Out()), kBadParameter);
    EXPECT_EQ(HostImageDescSetColourTable(none, nullptr), kBadParameter);
    EXPECT_EQ(HostOffscreenNewForImageDesc(&newWorld, none, 0), kBadParameter);
    EXPECT_EQ(HostSequenceDecompressBegin(&sequence, none, world, nullptr, nullptr, nullptr, 0,
                                          nullptr, 0, 0, 0),
              kBadParameter);
  }
  EXPECT_EQ(HostImageDescFromPixmap(nullptr, made.Out()), kBadParameter);
  EXPECT_EQ(HostImageMaxCompressionSize(nullptr, nullptr, 0, 0, 'jpeg', 0, &size), kBadParameter);
  EXPECT_EQ(HostImageCompress(nullptr, nullptr, 0, 0, 'jpeg', 0, nullptr, 0, 0, nullptr, nullptr,
                              empty.Get(), nullptr),
            kBadParameter);
  EXPECT_EQ(HostSequenceCompressBegin(&sequence, nullptr, nullptr, nullptr, nullptr, 0, 'jpeg', 0,
                                      0, 0, 0, nullptr, 0, empty.Get()),
            kBadParameter);
  // Copying returns nothing; its error has to be asked for afterwards.
  HostPixelsCopy(nullptr, map, &all, &all, 0, nullptr);
  EXPECT_EQ(HostDrawError(), kBadParameter);
}

TEST_F(HostImages, OnlyColoursOfTheTableAreChosen) {
  const OwnedHandle table(HostColourTableGetStandard(2));  // white, two grays, black
  auto& colours = *static_cast<ColourTableRecord*>(*table.Get());
  // Replaces the only black by white. The nearest colour left for black is then the darker gray,
  // entry 2, and an index of 3 would show that the standard table was used instead.
  colours.entries[3] = colours.entries[0];
  const Rect bounds{0, 0, 8, 8};
  // The slot comes first so that the host writes straight into it and TearDown releases the world.
  // It is the first one, worlds_[0], which the copy below relies on.
  worlds_.emplace_back();
  ASSERT_EQ(HostOffscreenNew(&worlds_.back(), 8, &bounds, table.Get(), nullptr, 0), kSuccess);
  const PixMapHandle map = HostOffscreenPixmap(worlds_.back());

  const Offscreen black = NewWorld(32, 8, 8);
  const OwnedHandle description(HostHandleNewA(0));
  std::vector<u8> data(1000);
  ASSERT_EQ(HostImageCompress(HostOffscreenPixmap(black), nullptr, 0, 512, 'rpza', 0, nullptr, 0, 0,
                              nullptr, nullptr, description.Get(), data.data()),
            kSuccess);
  // The codec draws through a colour lookup object, the host copies by itself.
  for (const bool decompress : {true, false}) {
    if (decompress)
      EXPECT_EQ(
          HostImageDecompress(data.data(), description.Get(), map, nullptr, &bounds, 0, nullptr),
          kSuccess);
    else
      Copy(black, bounds, worlds_[0], bounds);
    for (int i = 0; i < 8; ++i)
      EXPECT_EQ(static_cast<u8*>((*map)->base)[i], 2) << "the darker gray";
  }
}

TEST_F(HostImages, AFrameOfAnotherSizeIsScaledToItsSequence) {
  const Offscreen first = NewTestWorld(16, 16), smaller = NewWorld(32, 4, 4);
  // All 4 * 4 = 16 pixels become white.
  std::memset(At(smaller, 0, 0), 0xFF, 4 * 16);
  const OwnedHandle description(HostHandleNewA(0));
  std::vector<u8> data(1000);
  ImageSequence sequence = nullptr;
  ASSERT_EQ(
      HostSequenceCompressBegin(&sequence, HostOffscreenPixmap(first), nullptr, nullptr, nullptr, 0,
                                'rpza', 0, 1024, 0, 0, nullptr, 0, description.Get()),
      kSuccess);
  u32 size = 0;
  u8 similarity = 0;
  // The sequence was begun with 16 by 16 pixels, and this frame has 4 by 4.
  EXPECT_EQ(HostSequenceCompressFrame(sequence, HostOffscreenPixmap(smaller), nullptr, 0,
                                      data.data(), &size, &similarity, nullptr),
            kSuccess);
  HostSequenceEnd(sequence);

  const Offscreen drawn = NewWorld(32, 16, 16);
  const Rect all{0, 0, 16, 16};
  EXPECT_EQ(HostImageDecompress(data.data(), description.Get(), HostOffscreenPixmap(drawn), nullptr,
                                &all, 0, nullptr),
            kSuccess);
  // Unscaled, the frame would cover only pixels 0 to 3, so 7 and 15 show that it was stretched
  // over the whole picture. The limit leaves room for what compression loses.
  for (const int at : {0, 7, 15}) EXPECT_GT(PixelAt(drawn, at, at)[1], 0xF0);
}

TEST_F(HostImages, EveryFrameIsCompletedOnce) {
  const PixMapHandle map = HostOffscreenPixmap(NewTestWorld(8, 8));
  const OwnedHandle description(HostHandleNewA(0));
  std::vector<u8> data(1000);
  ImageSequence sequence = nullptr;
  ASSERT_EQ(HostSequenceCompressBegin(&sequence, map, nullptr, nullptr, nullptr, 0, 'rpza', 0, 1024,
                                      0, 0, nullptr, 0, description.Get()),
            kSuccess);
  // Holds back each completion by one frame, so the first call returns with its frame still
  // pending.
  StandInCompleteFramesLater(1);
  std::array<int, 2> done{};
  u32 size = 0;
  for (int& bits : done) {
    // The callback adds up the parts it is given, so a frame completed twice would end above 3. It
    // writes into done, which outlives the loop, because the second frame is completed only after
    // it.
    const CodecCompletionRecord completion{
        [](Status, i16 part, void* refCon) { *static_cast<int*>(refCon) += part; }, &bits};
    EXPECT_EQ(HostSequenceCompressFrame(sequence, map, nullptr, 0, data.data(), &size, nullptr,
                                        &completion),
              kSuccess);
  }
  EXPECT_EQ(done, (std::array<int, 2>{3, 0})) << "the next frame completes the one before";
  // Ending the sequence completes the frame that is still waiting.
  HostSequenceEnd(sequence);
  EXPECT_EQ(done, (std::array<int, 2>{3, 3}));
  StandInCompleteFramesLater(0);
}

TEST_F(HostImages, DescriptionsKeepExtensionsAndProperties) {
  OwnedHandle description;
  const Offscreen world = NewWorld(32, 720, 480);
  ASSERT_EQ(HostImageDescFromPixmap(HostOffscreenPixmap(world), description.Out()), kSuccess);
  const auto* record = static_cast<const ImageFormatDesc*>(*description.Get());
  EXPECT_EQ(record->codecType, FourCC{'raw '});
  EXPECT_EQ(record->dataSize, 720 * 480 * 4);

  const u32 aspect[] = {10, 11};
  ASSERT_EQ(HostImageDescSetProperty(description.Get(), 'idsc', 'pasp', 8, aspect), kSuccess);
  // The value consists of two 4-byte numbers, so half of it is refused.
  EXPECT_NE(HostImageDescSetProperty(description.Get(), 'idsc', 'pasp', 4, aspect), kSuccess);
  OwnedHandle stored;
  ASSERT_EQ(HostImageDescGetExtension(description.Get(), stored.Out(), 'pasp', 1), kSuccess);
  EXPECT_EQ(std::memcmp(*stored.Get(), "\0\0\0\x0A\0\0\0\x0B", 8), 0) << "big-endian there";
  u32 read[2], width = 0, used = 0;
  ASSERT_EQ(HostImageDescGetProperty(description.Get(), 'idsc', 'pasp', 8, read, &used), kSuccess);
  EXPECT_EQ(read[1], 11u);
  HostImageDescGetProperty(description.Get(), 'idsc', 'pdsw', 4, &width, nullptr);
  // 720 * 10 / 11 = 654.5, which is rounded up.
  EXPECT_EQ(width, 655u) << "720 pixels of 10/11";

  // An odd length shows whether extensions are padded.
  const OwnedHandle data(HostHandleNewZeroedA(3));
  HostImageDescAddExtension(description.Get(), data.Get(), 'test');
  HostImageDescAddExtension(description.Get(), data.Get(), 'test');
  i32 count = 0;
  HostImageDescCountExtensions(description.Get(), 'test', &count);
  EXPECT_EQ(count, 2);
  EXPECT_EQ(HostImageDescRemoveExtension(description.Get(), 'pasp', 1), kSuccess);
  EXPECT_EQ(HostImageDescGetProperty(description.Get(), 'idsc', 'pasp', 8, read, nullptr),
            kPropertyUnknown);
  // With 'pasp' gone, two extensions of 8 + 3 bytes remain, 22 bytes behind the record.
  EXPECT_EQ(HostHandleSize(description.Get()), sizeof(ImageFormatDesc) + 2 * (8 + 3));
}

TEST_F(HostImages, PicturesPlayBackWhatWasDrawnWhileTheyWereRecorded) {
  const Offscreen source = NewTestWorld(8, 8), destination = NewWorld(32, 16, 16);
  // Playing the 8 by 8 frame into 16 by 16 doubles everything: the copied square from 2 to 6 lands
  // on 4 to 12.
  const Rect frame{0, 0, 8, 8}, corner{0, 0, 4, 4}, inside{2, 2, 6, 6}, twice{0, 0, 16, 16};
  HostOffscreenSetCurrent(destination, nullptr);
  const PictureHandle picture = HostPictureRecordBegin(&frame);
  HostRectErase(&frame);
  HostPixelsCopy(HostOffscreenPixmap(source), HostOffscreenPixmap(destination), &corner, &inside, 0,
                 nullptr);
  HostPictureRecordEnd();
  EXPECT_EQ(PixelAt(destination, 3, 3), Pixel{}) << "recorded, not drawn";

  HostPictureDraw(picture, &twice);
  EXPECT_EQ(HostDrawError(), kSuccess);
  EXPECT_EQ(PixelAt(destination, 0, 0), (Pixel{255, 255, 255, 255}));
  EXPECT_EQ(PixelAt(destination, 4, 4), TestPixel(0, 0));
  // Pixel 11 is the last of the doubled square: 11 / 2 gives 5 in the frame, 3 from the square's
  // start at 2. Pixel 12 already shows the erased white.
  EXPECT_EQ(PixelAt(destination, 11, 11), TestPixel(3, 3));
  EXPECT_EQ(PixelAt(destination, 12, 12), (Pixel{255, 255, 255, 255}));

  // A picture from elsewhere may hold anything.
  const OwnedHandle compressed(HostHandleNewA(0));
  ASSERT_EQ(
      HostPictureCompress(picture, compressed.Get(), 16, nullptr, 512, 0, 0, nullptr, 'rpza', 0),
      kSuccess);
  const OwnedHandle ignored(HostHandleNewA(0));
  for (const PictureHandle each : {picture, compressed.Get()}) {
    const u32 size = HostHandleSize(each);
    // Sets one byte at a time to 0xFF, plays and compresses the picture, then puts the byte back,
    // so each round has a single change. No result is compared; the calls only have to return.
    for (u32 i = 10; i < size; ++i) {
      const u8 saved = std::exchange(static_cast<u8*>(*each)[i], 0xFF);
      HostPictureDraw(each, &twice);
      HostPictureCompress(each, ignored.Get(), 16, nullptr, 512, 0, 1, nullptr, 'rpza', 0);
      static_cast<u8*>(*each)[i] = saved;
    }
  }
  HostPictureRelease(picture);
}
