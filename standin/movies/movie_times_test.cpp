/*
 * Tests the time searches and edits through the host's routines. Most tests build tracks of tiny
 * pictures, walk over the spans that a search reports and compare them with a list worked out by
 * hand. One makes random edits and checks each movie tick against a plain array that undergoes the
 * same edits.
 */
#include <random>

#include "standin/host_testing.h"
#include "standin/movies/movie_testing.h"

namespace {

using Spans = std::vector<std::pair<i32, i32>>;  // beginning and duration

class MovieTimes : public HostTest {
 protected:
  void SetUp() override {
    HostTest::SetUp();
    movie_ = NewTestMovie();
  }
  // The reverse of SetUp: the movie goes before the base is torn down.
  void TearDown() override {
    movie_.reset();
    HostTest::TearDown();
  }

  Track AddPictures(i32 count, i32 duration, i32 timeScale) {
    return AddPictureTrack(movie_.get(), {2, 2, count, duration, timeScale});
  }

  template <class Find>
  static Spans Walk(i32 time, Find find) {
    Spans spans;
    // The search gets the time by value and overwrites it through the pointer, so each result is
    // the start of the next search. A time of -1 ends the walk.
    for (i32 duration = -1; find(time, &time, &duration), time != -1;)
      spans.emplace_back(time, duration);
    return spans;
  }
  // The sign of the rate gives the direction; 1 is merely the smallest positive one.
  static Spans WalkTrack(Track track, u16 flags, i32 from, Fixed rate = 1) {
    return Walk(from, [=](i32 time, i32* next, i32* duration) {
      HostTrackFindNextTime(track, flags, time, rate, next, duration);
    });
  }
  Spans WalkPictures(i32 from, Fixed rate = 1) {
    return Walk(from, [=, this](i32 time, i32* next, i32* duration) {
      const FourCC step = 'step';
      HostMovieFindNextTime(movie_.get(), kNextPicture, 1, &step, time, rate, next, duration);
    });
  }

  OwnedMovie movie_;
};

TEST_F(MovieTimes, ASampleBeginsAtTheFirstMovieTimeThatMapsIntoIt) {
  // One tick is 50 media units, and the 3003 units make 60 ticks. The second sample begins at unit
  // 1001, which is tick 20.02, so tick 21 is the first inside it, or 31 after the gap of 10. The
  // third begins at 40.04, so at 41, or 51.
  const Track track = AddPictures(3, 1001, 30000);
  ASSERT_EQ(HostTrackInsertGap(track, 0, 10), kSuccess);
  EXPECT_EQ(HostTrackGetDuration(track), 70);
  EXPECT_EQ(HostTrackGetOffset(track), 10);
  EXPECT_EQ(WalkTrack(track, kNextSample, 0), (Spans{{10, 21}, {31, 20}, {51, 19}}));
  // Backward the gap is found as well; forward from 0 it is not, as it does not begin behind 0.
  EXPECT_EQ(WalkTrack(track, kNextSample, 900, -1), (Spans{{51, 19}, {31, 20}, {10, 21}, {0, 10}}));
  EXPECT_EQ(WalkTrack(track, kNextEdit, -5), (Spans{{0, 10}, {10, 60}}));
  // Tick 30 is 20 ticks into the media, at unit 1000, still in the first sample; tick 31 is at
  // 1050, in the second.
  for (const auto& [time, mediaTime] : Spans{{-1, -1}, {9, -1}, {30, 1000}, {31, 1050}, {70, -1}})
    EXPECT_EQ(HostTrackMapTimeToMedia(time, track), mediaTime) << time;
}

TEST_F(MovieTimes, ThePictureChangesWithEveryEnabledVisualTrack) {
  AddSoundTrack(movie_.get(), TestTone(200, 1, 600), 1, 600);
  // Sound alone has no pictures, though the movie is 200 ticks long.
  EXPECT_EQ(WalkPictures(-5), Spans{});
  AddPictures(2, 60, 600);
  AddPictures(2, 40, 600);
  HostTrackSetEnabled(AddPictures(9, 7, 600), 0);
  // The tracks change at 60 and 120, and at 40 and 80. The disabled track would add a change every
  // 7 ticks. The last span reaches 200, where the sound ends.
  EXPECT_EQ(WalkPictures(0), (Spans{{40, 20}, {60, 20}, {80, 40}, {120, 80}}));
  EXPECT_EQ(WalkPictures(61, -kNormalRate), (Spans{{60, 20}, {40, 20}, {0, 40}}));
}

TEST_F(MovieTimes, EditsAgreeWithAPlainArrayOfMediaTimes) {
  // Fine enough for each halving of a rate to divide evenly.
  constexpr i32 kPerUnit = 1 << 12, kMediaUnits = 200;
  // One movie tick is exactly one sample of 4096 media units.
  const Track track = AddPictures(kMediaUnits, kPerUnit, 600 * kPerUnit);
  // One movie tick: the media time it shows, or -1 in a gap, and how many media units the next
  // tick lies further on.
  struct Moment {
    i32 mediaTime = -1, step = 0;
  };
  std::vector<Moment> plain;
  // Removes the edit that came with the pictures; the media keeps its samples. Track and array
  // both start empty.
  HostTrackDeleteSegment(track, 0, 1000);

  // The fixed seed makes each run repeat the same edits.
  std::mt19937 random(13);
  const auto below = [&random](std::size_t limit) { return static_cast<i32>(random() % limit); };
  for (int round = 0; round < 400; ++round) {
    // The start may lie up to 4 ticks behind the end, and the length may reach beyond it.
    const i32 start = below(plain.size() + 5), length = 1 + below(20);
    const i32 end = std::min<i32>(start + length, std::ssize(plain));
    const int kind = below(5);
    if (kind <= 1) {
      // Leaves room for twice the length, so the span stays inside the media at double speed too.
      // With a length of at most 20, the limit is at least 160.
      const i32 from = below(kMediaUnits - 2 * length) * kPerUnit, speed = 1 + below(2);
      ASSERT_EQ(kind == 0 ? HostTrackInsertGap(track, start, length)
                          : HostTrackInsertMedia(track, start, from, length * speed * kPerUnit,
                                                 speed * kNormalRate),
                kSuccess);
      // Inserting behind the end first fills the space up to there with a gap.
      plain.resize(std::max<std::size_t>(plain.size(), start));
      plain.insert(plain.begin() + start, length, Moment());
      for (i32 i = 0; kind == 1 && i < length; ++i)
        plain[start + i] = {from + i * speed * kPerUnit, speed * kPerUnit};
    } else if (kind <= 3) {
      ASSERT_EQ(HostTrackDeleteSegment(track, start, length), kSuccess);
      // Deleting at or behind the end succeeds and removes nothing.
      if (start < end) plain.erase(plain.begin() + start, plain.begin() + end);
    } else if (start < end) {
      ASSERT_EQ(HostTrackScaleSegment(track, start, end - start, 2 * (end - start)), kSuccess);
      // Doubling the length turns each tick into two with half the step: {8192, 4096} becomes
      // {8192, 2048} and {10240, 2048}. A gap has step 0 and so stays -1. Going from the back
      // keeps the insertions from moving ticks that are still to be split.
      for (i32 at = end - 1; at >= start; --at) {
        const i32 step = plain[at].step /= 2;
        plain.insert(plain.begin() + at + 1, {plain[at].mediaTime + step, step});
      }
    }
    ASSERT_EQ(HostTrackGetDuration(track), std::ssize(plain)) << round;
    for (i32 time = 0; time < std::ssize(plain); ++time) {
      const auto [mediaTime, step] = plain[time];
      ASSERT_EQ(HostTrackMapTimeToMedia(time, track), mediaTime) << round << " at " << time;
      ASSERT_EQ(HostTrackSegmentHasMedia(track, 2, time, 1), mediaTime >= 0);
      // A step of 4096 is normal speed and 8192 double. A gap is expected to report the normal
      // rate.
      ASSERT_EQ(HostTrackRateAt(track, time), step ? kNormalRate / kPerUnit * step : kNormalRate);
    }
  }
}

TEST_F(MovieTimes, ANewTimeScaleKeepsTracksTogether) {
  const Track whole = AddPictures(30, 7, 600), pieces = AddPictures(1, 7, 600);
  // Thirty edits of 7 ticks against one of 210. Converted singly, 7 ticks would be 11.67 and the
  // rounding would add up to 330 or 360; both tracks must give 350.
  for (i32 i = 1; i < 30; ++i) HostTrackInsertMedia(pieces, 7 * i, 0, 7, kNormalRate);
  HostMovieSetTimeValue(movie_.get(), 60);
  HostMovieSetTimeScale(movie_.get(), 1000);
  EXPECT_EQ(HostTrackGetDuration(whole), 350);
  EXPECT_EQ(HostTrackGetDuration(pieces), 350);
  EXPECT_EQ(HostMovieGetCurrentTime(movie_.get(), nullptr), 100);

  HostTrackInsertGap(whole, 0, 2000);
  // 2350 ticks would become more than five thousand million. The refusal must leave the old scale
  // in place.
  HostMovieSetTimeScale(movie_.get(), INT32_MAX);
  EXPECT_EQ(HostMovieError(), kBadTime);
  EXPECT_EQ(HostTimeScale(movie_.get()), 1000);
}

TEST_F(MovieTimes, TheCurrentTimeStaysInsideTheMovie) {
  AddPictures(10, 24, 600);
  const Track shorter = AddPictures(5, 24, 600);
  const TimeRecord time{333, 1000, nullptr};
  HostMovieSetTime(movie_.get(), &time);
  // 333 thousandths of a second are 199.8 ticks, truncated.
  EXPECT_EQ(HostMovieGetCurrentTime(movie_.get(), nullptr), 199);
  ASSERT_EQ(HostMovieDeleteSegment(movie_.get(), 100, 100), kSuccess);
  // The track was only 120 long, so it loses 20 of the 100 deleted ticks.
  EXPECT_EQ(HostTrackGetDuration(shorter), 100);
  TimeRecord current;
  HostMovieGetCurrentTime(movie_.get(), &current);
  // The movie shrank from 240 to 140, which pulls the current time back from 199.
  EXPECT_EQ(std::pair(current.value, current.scale), std::pair(i64{140}, 600));
  HostMovieSetTimeValue(movie_.get(), -3);
  EXPECT_EQ(HostMovieGetCurrentTime(movie_.get(), nullptr), 0);
}

TEST_F(MovieTimes, EditsOutsideTrackOrMediaChangeNothing) {
  const Track track = AddPictures(10, 24, 600);
  EXPECT_EQ(HostTrackInsertMedia(track, -1, 0, 24, kNormalRate), kBadTime);
  // The media has 240 units, and this span would end at 244.
  EXPECT_EQ(HostTrackInsertMedia(track, 0, 220, 24, kNormalRate), kBadTime);
  EXPECT_EQ(HostTrackInsertMedia(track, 0, 1, INT64_MAX, kNormalRate), kBadTime);
  EXPECT_EQ(HostTrackInsertMedia(track, INT32_MAX, 0, 24, kNormalRate), kBadTime);
  EXPECT_EQ(HostTrackInsertMedia(track, 0, 0, 24, 0), kBadParameter);
  EXPECT_EQ(HostTrackDeleteSegment(track, 10, -1), kBadTime);
  EXPECT_EQ(HostTrackScaleSegment(track, 200, 41, 10), kBadTime);
  EXPECT_EQ(HostTrackScaleSegment(track, 0, 10, INT32_MAX), kBadTime);
  // After all the refusals the track is still one edit of full length.
  EXPECT_EQ(WalkTrack(track, kNextEdit, -5), (Spans{{0, 240}}));
  EXPECT_EQ(HostTrackInsertMedia(HostMovieAddTrack(movie_.get(), 0, 0, 0), 0, 0, 1, kNormalRate),
            kBadMedia);
}

}  // namespace
