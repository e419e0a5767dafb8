/*
 * Tests sequences through the host's own calls, with real codecs and small pictures of known
 * colours. The fixture holds one sequence that compresses and one that draws, with the description
 * and the frame that pass between them. A test begins one or both, sends frames through and reads
 * pixels back from an offscreen world. Values are compared exactly where nothing is lost and with
 * a margin where the codec rounds.
 */
#include "host/runtime_services.h"
#include "standin/images/images_testing.h"

namespace {

class Sequences : public HostImages {
 protected:
  // The sequences end before the description goes, since it stays the caller's while they use it.
  // The null procedure takes the effect away again, so that the next test finds no 'dark'.
  void TearDown() override {
    for (const ImageSequence sequence : {compression_, drawing_}) HostSequenceEnd(sequence);
    description_.Reset(nullptr);
    StandInMakeEffect('dark', nullptr, nullptr);
    HostImages::TearDown();
  }

  // Full temporal quality and a key frame rate of 0 leave only the first frame as a forced key
  // frame; those after it may be differences.
  void BeginDifferences() {
    description_.Reset(HostHandleNewA(0));
    ASSERT_EQ(HostSequenceCompressBegin(&compression_, HostOffscreenPixmap(NewWorld(32, 8, 8)),
                                        nullptr, nullptr, nullptr, 0, 'rpza', 0, 1024, 1024, 0,
                                        nullptr, 0, description_.Get()),
              kSuccess);
  }
  // If compression fails, size is still 0 and frame_ ends up empty, so a test cannot draw an old
  // frame by mistake.
  Status CompressFrame(Pixel colour) {
    frame_.resize(1000);
    u32 size = 0;
    const Status status =
        HostSequenceCompressFrame(compression_, HostOffscreenPixmap(NewPlainWorld(8, 8, colour)),
                                  nullptr, 0, frame_.data(), &size, &similarity_, nullptr);
    frame_.resize(size);
    return status;
  }
  // Ends the former drawing sequence first, so a test may begin as often as it likes.
  Status BeginDrawing(ImageDescHandle description, Offscreen world) {
    HostSequenceEnd(drawing_);
    return HostSequenceDecompressBegin(&drawing_, description, world, nullptr, nullptr, nullptr, 0,
                                       nullptr, 0, 1024, 0);
  }
  Status Draw(const std::vector<u8>& frame, const FrameTimeRecord* time = nullptr) {
    return HostSequenceDecompressData(drawing_, frame.data(), static_cast<u32>(frame.size()), 0,
                                      nullptr, nullptr, time);
  }

  ImageSequence compression_ = nullptr, drawing_ = nullptr;
  OwnedHandle description_;
  std::vector<u8> frame_;
  u8 similarity_ = 0;
};

TEST_F(Sequences, ARefusedFrameIsNotComparedWith) {
  const Offscreen world = NewWorld(32, 8, 8);
  BeginDifferences();
  ASSERT_EQ(CompressFrame(Gray(40)), kSuccess);
  ASSERT_EQ(BeginDrawing(description_.Get(), world), kSuccess);
  ASSERT_EQ(Draw(frame_), kSuccess);

  const CodecProgressRecord stop{[](i16, Fixed, void*) { return kCancelled; }, nullptr};
  HostSequenceSetProgress(compression_, &stop);
  // Had the compressor kept this refused picture as its reference, the next frame would find no
  // change and consist of skips, and the world would stay near 40.
  ASSERT_EQ(CompressFrame(Gray(200)), kStoppedByProgress);
  HostSequenceSetProgress(compression_, nullptr);
  ASSERT_EQ(CompressFrame(Gray(200)), kSuccess);
  ASSERT_EQ(Draw(frame_), kSuccess);
  // The format has 5 bits a colour, so levels lie about 8 apart.
  EXPECT_NEAR(PixelAt(world, 4, 4)[1], 200, 8);
}

// In a world of 8 bits the pixels are indexes. Once the table is reversed the same indexes mean
// other colours, so even a frame of skips has to bring the whole picture back in the new ones.
TEST_F(Sequences, ThePictureOutlivesItsColourTable) {
  const Pixel red{255, 255, 0, 0};
  const Offscreen world = NewWorld(8, 8, 8);
  BeginDifferences();
  ASSERT_EQ(CompressFrame(red), kSuccess);
  ASSERT_EQ(BeginDrawing(description_.Get(), world), kSuccess);
  ASSERT_EQ(Draw(frame_), kSuccess);
  const Pixel before = PixelAt(InColours(world), 4, 4);
  ASSERT_EQ(CompressFrame(red), kSuccess);
  ASSERT_EQ(similarity_, 255) << "a frame of skips alone";

  const u32 seed = HostColourTableNewSeed();
  auto& table = *static_cast<ColourTableRecord*>(*(*HostOffscreenPixmap(world))->colours);
  std::reverse(std::begin(table.entries), std::end(table.entries));
  table.seed = seed;
  ASSERT_EQ(Draw(frame_), kSuccess);
  EXPECT_EQ(PixelAt(InColours(world), 4, 4), before);
}

TEST_F(Sequences, GrayComesBackFromDvAsItWent) {
  // 0x1CCCD is 1.8 in 16.16 fixed point. Each world goes to DV and back twice, so that a small
  // shift on each trip would add up.
  for (const Fixed gamma : {0, 0x1CCCD}) {
    const Offscreen world = NewPlainWorld(16, 16, Gray(128));
    HostPixmapSetGamma(HostOffscreenPixmap(world), gamma);
    for (int trip = 0; trip < 2; ++trip)
      ASSERT_EQ(Decompress(Compress(world, 'dvc '), world), kSuccess);
    EXPECT_NEAR(PixelAt(world, 8, 8)[2], 128, 2) << gamma;
  }
}

TEST_F(Sequences, VideoKeepsItsLevelsOnTheWayToDv) {
  // The two formats hold the same samples in opposite order: '2vuy' has luma in the odd bytes,
  // 'yuvs' in the even ones. Chroma of 128 is neutral.
  for (const auto& [format, lumaAt] : {std::pair('2vuy', 1), {'yuvs', 0}}) {
    const Offscreen video = NewWorld(format, 8, 8), shown = NewWorld('2vuy', 8, 8);
    for (int y = 0; y < 8; ++y)
      for (int i = 0; i < 16; ++i) At(video, 0, y)[i] = i % 2 == lumaAt ? 100 : 128;
    const PixMapHandle map = HostOffscreenPixmap(video);
    HostSequenceEnd(compression_);
    description_.Reset(HostHandleNewA(0));
    ASSERT_EQ(HostSequenceCompressBegin(&compression_, map, nullptr, nullptr, nullptr, 0, 'dvc ', 0,
                                        1024, 0, 0, nullptr, 0, description_.Get()),
              kSuccess);
    frame_.resize(120000);
    ASSERT_EQ(HostSequenceCompressFrame(compression_, map, nullptr, 0, frame_.data(), nullptr,
                                        nullptr, nullptr),
              kSuccess);
    ASSERT_EQ(BeginDrawing(description_.Get(), shown), kSuccess);
    ASSERT_EQ(Draw(frame_), kSuccess);
    EXPECT_NEAR(At(shown, 0, 0)[1], 100, 1);
    EXPECT_EQ(HostPixmapGamma(*map), 0) << "the caller's map stays as it is";
  }
}

TEST_F(Sequences, TheHostDeinterlacesForACodecThatDoesNot) {
  const Offscreen world = NewWorld(32, 1, 4);
  // At depth 40 the levels run from white at 0 to black at 255, so the rows are gray 0, 200, 0,
  // 200 and their mean is 100.
  const std::vector<u8> comb{255, 55, 255, 55};
  ASSERT_EQ(BeginDrawing(NewDescription('raw ', 1, 4, 40).Get(), world), kSuccess);
  ASSERT_EQ(HostSequenceSetFlags(drawing_, kSequenceDeinterlaces, kSequenceDeinterlaces), kSuccess);
  // The deinterlacing bit is not in this mask, so the setting above must survive.
  HostSequenceSetFlags(drawing_, 0, 0x40);
  ASSERT_EQ(Draw(comb), kSuccess);
  for (int y = 0; y < 4; ++y) EXPECT_EQ(PixelAt(world, 0, y), Gray(100));
  HostSequenceSetFlags(drawing_, 0, kSequenceDeinterlaces);
  ASSERT_EQ(Draw(comb), kSuccess);
  EXPECT_EQ(PixelAt(world, 0, 1), Gray(200));
}

TEST_F(Sequences, DescriptionsAreAlikeByTheirCodecOrTheirBytes) {
  // The sequence has its own duplicate of the description, so the change afterwards makes the
  // caller's differ from it. The 2 in same would show an answer that was never written.
  const auto alike = [&](FourCC codecType, const std::function<void(ImageFormatDesc&)>& change) {
    const OwnedHandle description = NewDescription(codecType, 720, 480, 24);
    EXPECT_EQ(BeginDrawing(description.Get(), nullptr), kSuccess);
    change(DescriptionOf(description.Get()));
    Bool8 same = 2;
    EXPECT_EQ(HostSequenceIsDescriptionEquivalent(drawing_, description.Get(), &same), kSuccess);
    return same;
  };
  // The size of the data changes from frame to frame and does not count. Otherwise 'raw ' compares
  // the bytes, while the DV codec answers for itself and overlooks the vendor, but not another
  // codec type.
  EXPECT_EQ(alike('raw ', [](ImageFormatDesc& other) { other.dataSize = 7; }), 1);
  EXPECT_EQ(alike('raw ', [](ImageFormatDesc& other) { other.vendor = 'else'; }), 0);
  EXPECT_EQ(alike('dvc ', [](ImageFormatDesc& other) { other.vendor = 'else'; }), 1);
  EXPECT_EQ(alike('dvc ', [](ImageFormatDesc& other) { other.codecType = 'dvcp'; }), 0);
}

TEST_F(Sequences, PreflightNamesAFormatThatOffscreensHave) {
  const auto formatFor = [&](FourCC source, i32 depth) {
    // The 7 stays if the call fails before it names a format, which is what 'none' shows below.
    u32 format = 7, accuracy = 0, flags = 0;
    HostCodecPreflight(NewDescription(source, 8, 8, 24).Get(), 0, 'jpeg', 8, 8, depth, 0, 0,
                       &format, &accuracy, &flags);
    return format;
  };
  for (const i32 depth : {8, 34, 40}) NewWorld(formatFor('raw ', depth), 8, 8);
  EXPECT_EQ(formatFor('raw ', 8), 8u);
  EXPECT_EQ(formatFor('rpza', 24), 32u);
  EXPECT_EQ(formatFor('none', 24), 7u);
}

// Takes its one byte of settings and the time from the red of the first pixel.
Status Darken(const PixMap* picture, const FrameTimeRecord* time, const void* settings, u32 size,
              void*) {
  if (size != 1) return kBadAtomContainer;
  // Byte 1 is red because an effect gets its picture with alpha first, even when the world is
  // 'BGRA'.
  static_cast<u8*>(picture->base)[1] -= *static_cast<const u8*>(settings) + time->value;
  return kSuccess;
}

TEST_F(Sequences, AnEffectChangesItsSource) {
  EXPECT_EQ(HostImageDescFromEffect('dark', description_.Out()), kCodecCannotDo);
  StandInMakeEffect('dark', Darken, nullptr);
  ASSERT_EQ(HostImageDescFromEffect('dark', description_.Out()), kSuccess);
  // Beginning a sequence for an effect fails if these bounds are empty.
  DescriptionOf(description_.Get()).width = DescriptionOf(description_.Get()).height = 2;
  const Offscreen world = NewWorld('BGRA', 2, 2);
  ASSERT_EQ(BeginDrawing(description_.Get(), world), kSuccess);

  SequenceSource source = nullptr;
  const OwnedHandle gray = NewDescription('raw ', 1, 1, 40);
  // Each run first releases the source of the run before; the one from the run that succeeds is
  // used below.
  FailEachAllocation([&] {
    HostSequenceDataSourceRelease(source);
    return HostSequenceNewDataSource(drawing_, &source, 'srca', 1, gray.Get(), nullptr, nullptr);
  });
  const u8 level = 55;
  ASSERT_EQ(HostSequenceDataSourceSetData(source, &level, 1), kSuccess);
  FrameTimeRecord time{};
  time.value = 3;
  ASSERT_EQ(Draw({10}, &time), kSuccess);
  // The source's 55 is gray 200, and red loses 10 for the setting and 3 for the time: 187. The
  // last pixel stays at 200, so the single source pixel was spread over the world before the
  // effect ran, not after.
  EXPECT_EQ(PixelAt(InColours(world), 0, 0), (Pixel{255, 187, 200, 200}));
  EXPECT_EQ(PixelAt(InColours(world), 1, 1), Gray(200));

  const TimeBase timeBase = HostTimeBaseCreate();
  HostTimeBaseSetTime(timeBase, 40, 600);
  ASSERT_EQ(HostSequenceSetTimeBase(drawing_, timeBase), kSuccess);
  ASSERT_EQ(Draw({10}), kSuccess);
  // Without a frame time the effect gets that of the time base: 200 - 10 - 40 = 150.
  EXPECT_EQ(PixelAt(InColours(world), 0, 0)[1], 150);
  HostTimeBaseDispose(timeBase);

  // The effect's own error has to come through, and after the release below the sequence has no
  // picture to work on.
  EXPECT_EQ(Draw({}), kBadAtomContainer);
  HostSequenceDataSourceRelease(source);
  EXPECT_EQ(Draw({10}), kBadParameter);
}

}  // namespace
