/*
 * Checks the defaults that the component derives from pixel maps and pictures, by calling it and
 * reading the records back. The cases cover the depth and grays of the source, several images in
 * one picture, compressed images, and what remains of earlier settings. Pictures come from the
 * Draw helper or are recorded here, and the scripted 'test' compressor serves where an image has
 * to be compressed already.
 */
#include "host/drawing.h"
#include "host/files.h"
#include "settings/scripted_compressor_testing.h"
#include "settings/settings_testing.h"

using settings::DratRecord;
using settings::SptlRecord;
using settings::TprlRecord;

using DefaultSettings = SettingsTest;

TEST_F(DefaultSettings, SuitTheImage) {
  const OwnedHandle grays(HostColourTableGetStandard(40));
  struct Case {
    PixMapHandle source;
    SptlRecord image, sequence;
  };
  // Each source gets sequence defaults first and image defaults second, so that the second call
  // has records of a sequence to remove.
  for (const auto& [source, image, sequence] : {
           Case{nullptr, {'jpeg', 0, 32, 512}, {'rpza', 0, 16, 512}},
           Case{NewPixels(32), {'jpeg', 0, 32, 512}, {'rpza', 0, 16, 512}},
           Case{NewPixels(16), {'jpeg', 0, 32, 512}, {'rpza', 0, 16, 512}},
           Case{NewPixels(8, grays.Get()), {'jpeg', 0, 40, 512}, {'smc ', 0, 40, 512}},
           Case{NewPixels(8), {'smc ', 0, 8, 512}, {'smc ', 0, 8, 512}},
           Case{NewPixels(4), {'smc ', 0, 4, 512}, {'rle ', 0, 4, 512}},
       }) {
    SCOPED_TRACE(source ? (*source)->pixelSize : 0);
    EXPECT_EQ(CallStdCompressionDefaultsFromPixMap(settings_, source, 1), 0);
    EXPECT_EQ(Get<SptlRecord>('sptl'), sequence);
    EXPECT_EQ(Get<TprlRecord>('tprl'),
              (TprlRecord{512, 12 << 16, sequence.codecType == 'rpza' ? 24u : 120u}));
    EXPECT_EQ(Get<DratRecord>('drat'), (DratRecord{92160, 83, 256, 256}));
    EXPECT_EQ(Get<u8>('bfra'), 1);

    EXPECT_EQ(CallStdCompressionDefaultsFromPixMap(settings_, source, 0), 0);
    EXPECT_EQ(Get<SptlRecord>('sptl'), image);
    EXPECT_EQ(GetBytes('ssta').size(), 22u + 4) << "nothing of the sequence is left";
  }
}

TEST_F(DefaultSettings, SuitTheDeepestImageInAPicture) {
  ScriptedCompressor::Register();
  const OwnedHandle grays(HostColourTableGetStandard(40)), own(HostColourTableGetStandard(8));
  // One changed entry makes the table differ from the standard one, so that it must be kept as the
  // picture's own colours.
  static_cast<ColourTableRecord*>(*own.Get())->entries[7].red = 1234;
  const PixMapHandle gray = NewPixels(8, grays.Get()), colour = NewPixels(8);
  const PixMapHandle ownColours = NewPixels(8, own.Get()), thousands = NewPixels(16);
  struct Case {
    std::vector<PixMapHandle> images;
    SptlRecord expected;
    bool hasColours;
  };
  // With two images the deeper one decides whatever their order, and the colours of a shallower
  // one are dropped: 8 and 16 bits give 'jpeg' at 32 without a table.
  for (const auto& [images, expected, hasColours] : {
           Case{{gray}, {'jpeg', 0, 40, 512}, false},
           Case{{colour}, {'smc ', 0, 8, 512}, false},
           Case{{ownColours}, {'smc ', 0, 8, 512}, true},
           Case{{ownColours, thousands}, {'jpeg', 0, 32, 512}, false},
           Case{{thousands, gray}, {'jpeg', 0, 32, 512}, false},
       }) {
    const OwnedHandle picture = Draw(images);
    EXPECT_EQ(CallStdCompressionDefaultsFromPicture(settings_, picture.Get(), 0), 0);
    EXPECT_EQ(Get<SptlRecord>('sptl'), expected);
    EXPECT_EQ(OwnedHandle(Get<Handle>('clut')).Get() != nullptr, hasColours);
  }

  const OwnedHandle plain = Draw({gray}), compressed = NewHandle({});
  Set('sptl', SptlRecord{'test', 0, 24, 512});
  EXPECT_EQ(CallStdCompressionCompressPicture(settings_, plain.Get(), compressed.Get()), 0);
  // The picture now holds an image compressed by 'test' at 24 bits; the defaults keep both rather
  // than turn to 'jpeg' at 32.
  EXPECT_EQ(CallStdCompressionDefaultsFromPicture(settings_, compressed.Get(), 0), 0);
  EXPECT_EQ(Get<SptlRecord>('sptl'), (SptlRecord{'test', 0, 24, 512}));
}

TEST_F(DefaultSettings, TakeNoColoursFromAShallowerImage) {
  ScriptedCompressor::Register();
  const OwnedHandle own(HostColourTableGetStandard(8)), description = NewHandle({});
  static_cast<ColourTableRecord*>(*own.Get())->entries[7].red = 1234;
  const PixMapHandle indexed = NewPixels(8, own.Get()), deep = NewPixels(32);
  constexpr Rect frame{0, 0, 16, 16};
  std::vector<u8> data(ScriptedCompressor::kLargestFrame);
  ASSERT_EQ(HostImageCompress(deep, &frame, 24, 512, 'test', 0, nullptr, 0, 0, nullptr, nullptr,
                              description.Get(), data.data()),
            kSuccess);
  const OwnedHandle picture(HostPictureRecordBegin(&frame));
  // Copying the map onto itself while the picture is being recorded puts the image into it, ahead
  // of the deeper one.
  HostPixelsCopy(indexed, indexed, &frame, &frame, 0, nullptr);
  HostImageDecompress(data.data(), description.Get(), deep, &frame, &frame, 0, nullptr);
  HostPictureRecordEnd();

  EXPECT_EQ(CallStdCompressionDefaultsFromPicture(settings_, picture.Get(), 0), 0);
  EXPECT_EQ(Get<SptlRecord>('sptl'), (SptlRecord{'test', 0, 24, 512}));
  EXPECT_FALSE(OwnedHandle(Get<Handle>('clut')));
}

TEST_F(DefaultSettings, ReplaceColoursOptionsAndMakerOfTheLastOnes) {
  const OwnedHandle own(HostColourTableGetStandard(8));
  static_cast<ColourTableRecord*>(*own.Get())->entries[7].red = 1234;
  const OwnedHandle picture = Draw({NewPixels(8, own.Get())});
  SetBytes('cdec', std::vector<u8>{1});
  EXPECT_EQ(CallStdCompressionDefaultsFromPicture(settings_, picture.Get(), 0), 0);
  EXPECT_TRUE(Has('cdec')) << "a client may set the options first";
  EXPECT_TRUE(OwnedHandle(Get<Handle>('clut')));
  Set('cflg', u16{0x10});
  Set('cmfr', FourCC{'test'});
  // Now an 'sptl' record exists, unlike at the first call, so the options and the maker go; 'cflg'
  // is no part of the defaults and stays.
  EXPECT_EQ(CallStdCompressionDefaultsFromPixMap(settings_, NewPixels(32), 0), 0);
  EXPECT_FALSE(Has('cdec') || Has('cmfr'));
  EXPECT_FALSE(OwnedHandle(Get<Handle>('clut')));
  EXPECT_EQ(Get<u16>('cflg'), 0x10);
}

TEST_F(DefaultSettings, FollowTheFlagsOfATestImageOnlyWhileItIsThere) {
  constexpr i16 noDefaultsFromIt = 4;
  const OwnedHandle grays(HostColourTableGetStandard(40));
  const OwnedHandle picture = Draw({NewPixels(8, grays.Get())});
  CallStdCompressionSetTestImagePicture(settings_, picture.Get(), nullptr, noDefaultsFromIt);
  CallStdCompressionSetTestImagePicture(settings_, nullptr, nullptr, 0);
  EXPECT_EQ(CallStdCompressionDefaultsFromPicture(settings_, picture.Get(), 0), 0);
  // 40 is gray at 8 bits; had the flag outlived its image, the picture would be ignored and the
  // depth be 32.
  EXPECT_EQ(Get<SptlRecord>('sptl').depth, 40);
}

TEST_F(DefaultSettings, NeedAPictureWithAFrame) {
  // Nine bytes are one short of the 10 that the size and the frame at a picture's start take up.
  const OwnedHandle picture = NewHandle(std::vector<u8>(9));
  EXPECT_EQ(CallStdCompressionDefaultsFromPicture(settings_, picture.Get(), 0), -1);
  EXPECT_FALSE(Has('sptl'));
}
