/*
 * Tests the derived sizes through DeriveGeometry alone, which takes plain records, so no
 * compressor has to be open. The cases cover the scaling modes, absent apertures and aspects, and
 * the tables that complete a compressor's answers.
 */
#include "settings/stdvideo/geometry.h"

#include <gtest/gtest.h>

namespace stdvideo {
namespace {

TEST(VideoGeometry, ScalesTheSourceAsTheModeSays) {
  struct Case {
    Size source, wanted;
    FourCC mode;
    Size scaled;
  };
  // In the last row 0x80000000 * 4 is 2^33, too large for 32 bits, and the width comes to 2^33 /
  // 2^31 = 4. The rows with 5000 reach the least sizes, 2 across and 1 down.
  for (const Case& c : {
           Case{{720, 576}, {640, 480}, 'fit ', {600, 480}},
           Case{{1920, 1080}, {640, 480}, 'fit ', {640, 360}},
           Case{{320, 240}, {640, 480}, 'fit ', {640, 480}},
           Case{{320, 240}, {640, 480}, 'fitn', {320, 240}},
           Case{{720, 576}, {640, 0}, 'lett', {640, 576}},
           Case{{0, 0}, {640, 480}, 'fit ', {640, 480}},
           Case{{8, 5000}, {640, 480}, 'fit ', {2, 480}},
           Case{{5000, 1}, {640, 480}, 'fit ', {640, 1}},
           Case{{0x80000000, 0x80000000}, {0xFFFFFFFF, 4}, 'fit ', {4, 4}},
       }) {
    StoredGeometry stored;
    stored.source = c.source;
    stored.wanted = c.wanted;
    // The 0 must be filled from the scaled width while the 7 stays.
    stored.track = {0, 7};
    stored.scalingMode = c.mode;
    const Geometry geometry = DeriveGeometry(stored, {});
    EXPECT_EQ(geometry.frame, c.scaled) << c.source.width;
    EXPECT_EQ(geometry.display, c.scaled);
    EXPECT_EQ(geometry.track, (Size{c.scaled.width, 7}));
  }
}

// 704 * 10 / 11 is 640; without the aperture, 720 * 10 / 11 is cut to 654; without the aspect as
// well, the frame's 720 remains.
TEST(VideoGeometry, AZeroMakesAnApertureOrAspectAbsent) {
  StoredGeometry stored;
  stored.source = {720, 480};
  stored.aperture = {{704, 1}, {480, 1}, {}, {}};
  stored.aspect = {10, 11};
  EXPECT_EQ(DeriveGeometry(stored, {}).display, (Size{640, 480}));
  stored.aperture.width.denominator = 0;
  EXPECT_EQ(DeriveGeometry(stored, {}).display, (Size{654, 480}));
  stored.aspect.vertical = 0;
  EXPECT_EQ(DeriveGeometry(stored, {}).display, (Size{720, 480}));
}

TEST(VideoGeometry, KnowsWhatSomeCompressorsDoNotSay) {
  StoredGeometry stored;
  stored.useEncoderFrame = true;
  EncoderAnswers encoder;
  // The table gives this type only a width, so there is no encoder frame until a height is
  // answered.
  encoder.codecType = 'dvh5';
  EXPECT_FALSE(DeriveGeometry(stored, encoder).encoderHasFrame);
  encoder.height = 1080;
  EXPECT_EQ(DeriveGeometry(stored, encoder).frame, (Size{1440, 1080}));
  encoder.codecType = 'icod';
  encoder.width = 1440;
  EXPECT_EQ(DeriveGeometry(stored, encoder).display, (Size{1888, 1062}));
  // Replaces the table's 4:3 only; its aperture of 1416 by 1062 still holds.
  encoder.aspect = {1, 1};
  EXPECT_EQ(DeriveGeometry(stored, encoder).display, (Size{1416, 1062})) << "its own word counts";
}

}  // namespace
}  // namespace stdvideo
