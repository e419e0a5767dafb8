/*
 * Checks the frame arithmetic against computed film timings, and the reader against a fake source
 * whose answer is rewritten before each fetch. The film test feeds each picture's end into the
 * next call, as SourceReader does with its last sample.
 */
#include "formats/source_reader.h"

#include <cmath>

#include "export/export_testing.h"

namespace formats {
namespace {

TEST(FrameTime, RoundsOnlyOnce) {
  EXPECT_EQ(FrameTime(24 * 3600, 1000, 24 << 16), 3'600'000);
  EXPECT_EQ(FrameTime(1, 600, 12 << 16), 50);
  EXPECT_EQ(FrameTime(30'000, 90'000, 1 << 16), 2'700'000'000);
}

// Movies begin their pictures at whole units: the nearest, as most programs have it, or the one
// before or behind it.
TEST(PictureTime, FindsEachPictureOfAFilmAtItsOwnRate) {
  constexpr f64 kRates[] = {10, 12, 15, 23.976, 24, 25, 29.97, 30, 48, 50, 59.94, 60};
  for (const f64 rate : kRates)
    for (const i32 scale : {24, 25, 30, 60, 100, 600, 1000, 2997, 30000, 90000})
      for (const f64 rounding : {0.5, 0.0, 0.999}) {
        // With less than one unit a picture, neighbours can begin together and leave no time
        // between them. Under 600 PictureTime ignores the last end, so only nearest rounding can
        // be met.
        if (scale < rate || (scale < 600 && rounding != 0.5)) continue;
        const auto begin = [&](i64 picture) {
          return static_cast<i64>(std::floor(picture * scale / rate + rounding));
        };
        const auto length = FrameLength::AtRate(static_cast<Fixed>(rate * 65536));
        i64 end = 0;
        for (i64 picture = 0; picture < 1000; ++picture) {
          const i64 time = PictureTime(picture, length, scale, end);
          end = begin(picture + 1);
          ASSERT_TRUE(time >= begin(picture) && time < end)
              << picture << " at " << rate << " in " << scale << ", " << rounding;
        }
      }
}

TEST(PictureTime, ShowsNothingEarlyWhereOneUnitHoldsManyFrames) {
  // Frame 5 lies at 0.5: the nearest unit is 1, but its middle, 0.55, truncates to 0, which wins.
  const auto tenASecond = FrameLength::AtRate(10 << 16);
  for (i64 frame = 0; frame < 30; ++frame)
    EXPECT_EQ(PictureTime(frame, tenASecond, 1, 0), frame / 10);
}

using SourceReaderTest = HostTest;

TEST_F(SourceReaderTest, TellsNewDescriptionsAndRefusesWhatIsNone) {
  const OwnedHandle whole = NewHandle(TestImageDescription('raw ', 2, 2, 24)), cut = NewHandle({});
  ExportDataRequest answer{};
  // The reader sees whatever answer holds at each call, so give can change it in between.
  const auto fetch = [](void* refCon, ExportDataRequest* request) {
    *request = *static_cast<ExportDataRequest*>(refCon);
    return kSuccess;
  };
  SourceReader reader({'vide', 600, nullptr, fetch, &answer});
  const auto give = [&](FourCC kind, Handle description, i32 seed) {
    answer.descriptionType = kind;
    answer.description = description;
    answer.descriptionSeed = seed;
    return reader.Fetch(0);
  };

  for (const auto& [seed, isNew] : {std::pair(0, true), {0, false}, {5, true}, {5, false}}) {
    ASSERT_EQ(give('vide', whole.Get(), seed), kSuccess);
    EXPECT_EQ(reader.DescriptionIsNew(), isNew);
  }
  // Seed 5 is known and the description whole, so the refusal comes from the source's own Fetch.
  EXPECT_EQ(give('soun', whole.Get(), 5), kBadParameter);
  // A new seed makes the reader check the size.
  EXPECT_EQ(give('vide', cut.Get(), 6), kBadParameter);
  EXPECT_EQ(give('vide', nullptr, 7), kBadParameter);
}

}  // namespace
}  // namespace formats
