/*
 * Checks that pictures are shown once and in the right frame, that films end where they should,
 * and that difference frames are decoded once and in order. The first tests call the time
 * arithmetic alone; the others drive a PictureReader against made-up sources that tell begins and
 * durations in different ways, or not at all. Such a source is a plain struct whose static Fetch
 * gets it back through refCon, so it must outlive its reader, and a test may change it between two
 * requests. The first byte of the data usually is the number of the picture, by which the tests
 * see what was shown.
 */
#include "export/video/picture_reader.h"

#include <cmath>
#include <functional>

#include "export/export_testing.h"
#include "export/video/client_films_testing.h"
#include "support/code_text.h"

namespace exporting {
namespace {

TEST(FrameTime, RoundsOnlyOnce) {
  // 86'400 frames at 24 a second are exactly an hour. Adding up frames of 41.67 ms, each rounded
  // to 42, would end at 3'628'800.
  EXPECT_EQ(FrameTime(24 * 3600, 1000, 24 << 16), 3'600'000);
  EXPECT_EQ(FrameTime(1, 600, 12 << 16), 50);
  // The result is larger than an i32 can hold.
  EXPECT_EQ(FrameTime(30'000, 90'000, 1 << 16), 2'700'000'000);
}

// Asks for one frame after the other of a film whose pictures begin at those times.
void ExpectEachPictureOnce(FrameLength length, i32 scale, const std::function<i64(i64)>& begin) {
  i64 end = 0;
  for (i64 picture = 0; picture < 1000; ++picture) {
    // The film has no gaps, so the end of one picture is the begin of the next. The time found
    // must lie within the picture, and its end already belongs to the one behind it.
    const i64 time = PictureTime(picture, length, scale, end);
    end = begin(picture + 1);
    ASSERT_TRUE(time >= begin(picture) && time < end) << picture;
  }
}

// Movies begin their pictures at whole units: the nearest, as most programs have it, or the one
// before or behind it.
TEST(PictureTime, FindsEachPictureOfAFilmAtItsOwnRate) {
  constexpr f64 kRates[] = {10, 12, 15, 23.976, 24, 25, 29.97, 30, 48, 50, 59.94, 60};
  for (const f64 rate : kRates)
    for (const i32 scale : {24, 25, 30, 60, 100, 600, 1000, 2997, 30000, 90000})
      for (const f64 rounding : {0.5, 0.0, 0.999}) {
        // Where the scale is below the rate, a unit holds more than one frame, and pictures cannot
        // all have a time of their own. Rounding other than to the nearest is tried only from a
        // scale of 600 on, since in coarser ones an error of almost a unit may be more than half a
        // frame.
        if (scale < rate || (scale < 600 && rounding != 0.5)) continue;
        SCOPED_TRACE(testing::Message() << rate << " in " << scale << ", " << rounding);
        ExpectEachPictureOnce(
            FrameLength::AtRate(static_cast<Fixed>(rate * 65536)), scale, [&](i64 picture) {
              // At 24 in a scale of 1000, picture 1 begins at 41.67, which 0.5 makes 42 and 0.0
              // makes 41. Picture 2 begins at 83.33, which is 83 with both, but 84 with 0.999.
              return static_cast<i64>(std::floor(picture * scale / rate + rounding));
            });
      }
}

TEST(PictureTime, FindsEachPictureThatComesEarlyOrLate) {
  // Off by up to 999 units, a third of a frame, in a pattern that returns after seven pictures.
  // Picture 0 would begin at -999, so it is set to 0 below.
  const auto early = [](i64 picture) { return 3000 * picture + (picture % 7 - 3) * 333; };
  const auto held = [](i64 picture) { return picture * 5 / 2; };  // 2 and 3 units in turn
  // These begin at 0, 3, 5, 8 and 10, where the ones above have 0, 2, 5, 7 and 10.
  const auto heldLate = [](i64 picture) { return (picture * 5 + 1) / 2; };
  ExpectEachPictureOnce(FrameLength::AtRate(30 << 16), 90'000,
                        [&](i64 picture) { return picture == 0 ? 0 : early(picture); });
  ExpectEachPictureOnce(FrameLength::AtRate(24 << 16), 60, held);
  ExpectEachPictureOnce(FrameLength::AtRate(24 << 16), 60, heldLate);
}

TEST(PictureTime, ShowsNothingEarlyWhereOneUnitHoldsManyFrames) {
  const auto tenASecond = FrameLength::AtRate(10 << 16);
  // Ten frames share a unit of one second. Frame 9 begins at 0.9, whose nearest unit is 1, but its
  // middle at 0.95 still lies in unit 0, and that keeps it there.
  for (i64 frame = 0; frame < 30; ++frame)
    EXPECT_EQ(PictureTime(frame, tenASecond, 1, 0), frame / 10);
}

// A source of numbered samples.
struct NumberedSamples {
  // Which sample a source hands over.
  enum Looks { kWhileItLasts, kAtItsBegin, kFromItsBegin };
  // What sources tell of a sample that is asked for while it lasts.
  enum Manner {
    // The duration counts from the requested time, which is also told as the begin.
    kWhatIsLeft,
    // The true begin and the full duration, so that both add up to the end.
    kWholeFromItsBeginning,
    // The full duration, but actualTime stays as it came in the request, so nothing tells how much
    // has passed already.
    kWholeAlone,
    // The true begin with only the rest as duration: unless asked for at its begin, the two add up
    // to less than the end.
    kBeginningAndWhatIsLeft,
    // Fetch returns before it writes a duration or a begin.
    kNothing
  };

  // Adds up the durations from 0 until it comes to the sample that `looks` picks for the requested
  // time, and describes it as `manner` says. If none fits, a time within the film is answered with
  // `none`, and one from its end on with kEndOfData.
  static Status Fetch(void* refCon, ExportDataRequest* request) {
    auto& film = *static_cast<NumberedSamples*>(refCon);
    i32 begin = 0;
    for (std::size_t number = 0; number < film.durations.size(); ++number) {
      const i32 time = request->requestedTime, end = begin + film.durations[number];
      // With samples of 1000 units and a request for 1, kWhileItLasts finds the first one,
      // kFromItsBegin the second, as the next to begin, and kAtItsBegin none.
      if (film.looks == kWhileItLasts ? time < end
          : film.looks == kAtItsBegin ? time == begin
                                      : time <= begin) {
        if (number == film.damagedAt) return kDamagedData;
        request->descriptionType = 'vide';
        request->description = film.description.Get();
        // The seed is 0 before the new scene and 1 from it on. The handle stays the same, so the
        // seed alone tells of the change.
        request->descriptionSeed = number >= film.newSceneAt;
        // The bytes are kept in the film because the request only points to them, and the next
        // answer overwrites them. With `drawsAnew` the second byte goes up at each answer, while
        // the first one still tells the picture.
        film.picture = {film.areEqual ? u8{0} : static_cast<u8>(number),
                        film.drawsAnew ? ++film.picture[1] : u8{0}};
        request->data = film.picture.data();
        request->dataSize = static_cast<u32>(film.picture.size());
        request->sampleFlags = film.hasDifferences && number > 0 ? kSampleNotKeyFrame : 0;
        if (film.manner == kNothing) return kSuccess;
        const bool tellsRest = film.manner == kWhatIsLeft || film.manner == kBeginningAndWhatIsLeft;
        // Asked at 50 for a sample from 40 to 85, the rest is 35 and the whole 45.
        request->sampleDuration = number == film.untoldAt ? 0 : end - (tellsRest ? time : begin);
        if (film.manner != kWholeAlone)
          request->actualTime = film.manner == kWhatIsLeft ? time : begin;
        return kSuccess;
      }
      begin = end;
    }
    return request->requestedTime < begin ? film.none : kEndOfData;
  }

  DataSource Source(i32 timeScale) { return {'vide', timeScale, nullptr, Fetch, this}; }
  DataSource MovieSource(i32 timeScale) {
    DataSource source = Source(timeScale);
    // The number is all that sets it apart from a client's source here.
    source.number = 1;
    return source;
  }

  std::vector<i32> durations;
  Manner manner = kWhatIsLeft;
  std::size_t newSceneAt = SIZE_MAX;  // which has a description of its own
  bool hasDifferences = false;        // behind the first one
  OwnedHandle description = NewHandle(TestImageDescription('test', 2, 2, 24));
  bool drawsAnew = false;  // so that no two answers are the same
  bool areEqual = false;
  Looks looks = kWhileItLasts;
  Status none = kEndOfData;         // where there is none within the film
  std::size_t untoldAt = SIZE_MAX;  // whose duration is told as 0
  std::size_t damagedAt = SIZE_MAX;
  std::array<u8, 2> picture{};
};

using PictureReaderTest = HostTest;

// The frames of a DV stream, which asks again when a picture may have ended.
i64 CountPalFrames(PictureReader reader) {
  constexpr FrameLength kPal{40, 1000};
  i64 frame = 0;
  // A frame that begins before the last picture can have ended is counted without a request. The
  // bound of 1000 stops the loop if a film does not end.
  while (frame < 1000 && (reader.EarliestEnd() > reader.TimeOf(frame, kPal) ||
                          reader.FetchFrame(frame, kPal) == kSuccess))
    ++frame;
  return frame;
}

TEST_F(PictureReaderTest, FramesEndWithTheFilmAndLeaveOutTheRestsOfCuts) {
  // In "a rest" the pictures begin at 0, 40, 85, 86 and 126. Frame 2 begins at 80, and the last
  // picture ends at 85, before the middle of the frame at 100, so the frame gets what comes behind
  // it. Number 2 lasts a single unit there and gives way to number 3.
  const struct {
    const char* name;
    i32 scale;
    std::vector<i32> durations;
    // Their count matters too. Frame 3 begins at 120: a film that ends at 125 fills it with its
    // last picture, while one that ends at 121 is a single unit over, which counts in a scale of
    // 100 but not in one of 1000.
    std::vector<u8> shown;  // in frames of 40 units
  } cases[] = {
      {"early and late", 1000, {35, 50, 30, 42, 43}, {0, 1, 2, 3, 4}},
      {"the last one stays", 1000, {40, 45, 40}, {0, 1, 2, 2}},
      {"its end was rounded", 1000, {40, 41, 40}, {0, 1, 2}},
      {"each unit counts", 100, {40, 41, 40}, {0, 1, 2, 2}},
      {"a rest", 1000, {40, 45, 1, 40, 34}, {0, 1, 3, 4}},
      {"a rest at the end", 1000, {40, 45, 1}, {0, 1, 2}},
      {"short pictures in a coarse scale", 100, {40, 45, 1, 40, 34}, {0, 1, 2, 3}},
      {"long and short", 1000, {30, 60, 30, 60, 30, 60, 30, 60}, {0, 1, 2, 3, 4, 5, 5, 6, 7}},
  };
  for (const auto& c : cases)
    for (const auto manner : {NumberedSamples::kWhatIsLeft, NumberedSamples::kWholeFromItsBeginning,
                              NumberedSamples::kWholeAlone}) {
      SCOPED_TRACE(testing::Message() << c.name << ", " << manner);
      NumberedSamples film{c.durations, manner};
      PictureReader reader(film.Source(c.scale));
      std::vector<u8> shown;
      // The count of those shown so far is the number of the next frame.
      while (reader.FetchFrame(std::ssize(shown), {40, c.scale}) == kSuccess)
        shown.push_back(reader.Data()[0]);
      EXPECT_EQ(shown, c.shown);
    }
}

TEST_F(PictureReaderTest, ClientsMayDrawAPictureAnewAtEachRequest) {
  for (const auto manner : {NumberedSamples::kWhatIsLeft, NumberedSamples::kWholeAlone}) {
    NumberedSamples film{{34, 33, 33, 34, 33, 33, 34, 33, 33}, manner};
    // As no two answers are equal, the data cannot tell the reader that a picture still goes on.
    // The times alone have to keep nine frames on their nine pictures.
    film.drawsAnew = true;
    PictureReader reader(film.Source(1000));
    for (i64 frame = 0; frame < 9; ++frame) {
      ASSERT_EQ(reader.FetchFrame(frame, FrameLength::AtRate(30 << 16)), kSuccess);
      EXPECT_EQ(reader.Data()[0], frame) << manner;
    }
  }
}

// So it is in a movie without a chosen rate, to the unit.
TEST_F(PictureReaderTest, WhoTellsTrueTimesHasEachPictureShownForItsOwn) {
  constexpr i32 kScales[] = {600, 1000, 1001, 2997, 30'000, 44'100, 90'000, 1'000'000};
  // The seed is fixed, so the choices are the same at each run, and a film that the trace names
  // can be found again.
  std::mt19937 random(1);
  for (int number = 0; number < 700; ++number) {
    ClientFilm film(ClientFilm::Kind(number % ClientFilm::kKinds), random);
    film.Repeat(std::array{0, 10, 50, 90}[random() % 4], random);
    const i32 scale = kScales[random() % std::size(kScales)];
    for (const auto format : {ClientManner::kRaw, ClientManner::kJpeg, ClientManner::kKeyFrames,
                              ClientManner::kDifferences})
      for (const auto finds :
           {ClientManner::kByTime, ClientManner::kAtBegins, ClientManner::kInTurn}) {
        SCOPED_TRACE(testing::Message() << "film " << number << ", " << format << finds);
        FilmClient client(film, {.timeScale = scale, .format = format, .finds = finds});
        PictureReader reader(client.Source());
        for (int picture = 0; picture < film.Count(); ++picture) {
          // `begins` needs one entry more than there are pictures, for the end of the last one.
          // The duration expected is the difference of two converted times, not a converted
          // duration, so that rounding leaves no gap between pictures.
          const i32 begin = client.Units(film.begins[picture]),
                    end = client.Units(film.begins[picture + 1]);
          ASSERT_EQ(reader.Fetch(begin), kSuccess);
          ASSERT_FALSE(reader.IsOnTheWay() || reader.IsRepeated());
          ASSERT_EQ(reader.Sample().actualTime, begin) << "picture " << picture;
          ASSERT_EQ(reader.Sample().sampleDuration, end - begin) << "picture " << picture;
        }
        ASSERT_EQ(reader.Fetch(client.Units(film.End())), kEndOfData);
      }
  }
}

// Who keeps pictures by the time at which they begin has none a moment later.
TEST_F(PictureReaderTest, PicturesMayBeThereOnlyAtTheirBegins) {
  for (const Status none : {kEndOfData, kBadParameter}) {
    NumberedSamples film{std::vector(30, 1001)};
    film.looks = NumberedSamples::kAtItsBegin;
    film.none = none;
    PictureReader atRate(film.Source(30'000));
    std::vector<u8> shown;
    while (atRate.FetchFrame(std::ssize(shown), {1001, 30'000}) == kSuccess)
      shown.push_back(atRate.Data()[0]);
    EXPECT_EQ(shown, CountingBytes(0, 30));

    film.durations = {1015, 1015, 1015};
    // Now three equal slides for a second reader. An answer that looks like the last one must not
    // be taken for the same slide going on, nor for the end of the film.
    film.areEqual = true;
    PictureReader slides(film.Source(1000));
    for (const i32 begin : {0, 1015, 2030}) {
      ASSERT_EQ(slides.Fetch(begin), kSuccess);
      EXPECT_EQ(slides.Sample().sampleDuration, 1015u);
    }
    EXPECT_EQ(slides.Fetch(3045), kEndOfData);
  }
}

TEST_F(PictureReaderTest, AFailureBehindALongPictureIsNoEnd) {
  NumberedSamples film{{1000}};
  film.looks = NumberedSamples::kAtItsBegin;
  PictureReader reader(film.Source(1000));
  EXPECT_EQ(reader.Fetch(0), kSuccess);
  // The film grows between the two requests. At 1000 it now has no picture that begins, but lasts
  // until 2000, so it answers `none`. That is a failure within the film and has to come through
  // instead of kEndOfData.
  film.durations = {2000};
  film.none = kBadParameter;
  EXPECT_EQ(reader.Fetch(1000), kBadParameter);
}

TEST_F(PictureReaderTest, APictureThatFailsIsNoEndWherePicturesAreThereOnlyAtTheirBegins) {
  for (const std::size_t damagedAt : {1, 2}) {
    NumberedSamples film{{1000, 1000, 1000}};
    film.looks = NumberedSamples::kAtItsBegin;
    film.areEqual = true;
    film.damagedAt = damagedAt;
    PictureReader reader(film.Source(1000));
    // The pictures before the damaged one have to succeed, even if the reader looks ahead to tell
    // equal ones apart: the failure is told only when its own time is asked for.
    for (std::size_t number = 0; number < damagedAt; ++number)
      EXPECT_EQ(reader.Fetch(1000 * number), kSuccess);
    EXPECT_EQ(reader.Fetch(1000 * damagedAt), kDamagedData);
  }
}

TEST_F(PictureReaderTest, AClientMayRefuseToBeAskedBehindItsEnd) {
  struct Still {
    static Status Fetch(void* refCon, ExportDataRequest* request) {
      auto& still = *static_cast<Still*>(refCon);
      // Once it has told its end it refuses each request, even for a time at which it has a
      // picture.
      if (still.hasEnded) return kBadParameter;
      const Status status = NumberedSamples::Fetch(&still.film, request);
      still.hasEnded = status == kEndOfData;
      return status;
    }
    NumberedSamples film;
    bool hasEnded = false;
  };
  // Answers whatever property it is asked for with two seconds, twice as long as the film is.
  const auto tellsTwoSeconds = [](void*, i32, FourCC, void* duration) {
    *static_cast<TimeRecord*>(duration) = {2, 1, nullptr};
    return kSuccess;
  };
  for (const auto looks : {NumberedSamples::kWhileItLasts, NumberedSamples::kAtItsBegin})
    for (const DataPropertyProc property :
         {DataPropertyProc{}, DataPropertyProc{tellsTwoSeconds}}) {
      Still still{{.durations = {1000}, .looks = looks}};
      PictureReader reader({'vide', 1000, property, Still::Fetch, &still});
      EXPECT_EQ(reader.Fetch(0), kSuccess);
      // Without a length, the refusal that follows the told end still means the end. With one that
      // reaches beyond the requested time, the film cannot be over at 1000, so the refusal counts
      // as a failure.
      EXPECT_EQ(reader.Fetch(1000), property ? kBadParameter : kEndOfData);
    }
}

TEST_F(PictureReaderTest, WhoHandsOverTheNextToBeginSkipsNoneIfItTellsWhen) {
  NumberedSamples film{{1000, 1000, 1000}, NumberedSamples::kWholeFromItsBeginning};
  // Asked a moment late, such a source hands over the picture behind the wanted one. Only the
  // begin that it tells lets the reader notice this and ask again at the exact time.
  film.looks = NumberedSamples::kFromItsBegin;
  PictureReader reader(film.Source(1000));
  for (const u8 number : {0, 1, 2}) {
    ASSERT_EQ(reader.Fetch(number * 1000), kSuccess);
    EXPECT_EQ(reader.Data()[0], number);
  }
}

TEST_F(PictureReaderTest, NoRequestIsTooLateForItsRecord) {
  NumberedSamples film{{INT32_MAX}};
  PictureReader reader(film.Source(1000));
  EXPECT_EQ(reader.Fetch(0), kSuccess);
  // The record holds the time as an i32, so what the reader adds to ask late must stop at
  // INT32_MAX.
  EXPECT_EQ(reader.Fetch(INT32_MAX), kEndOfData);
}

// So that it is decoded once.
TEST_F(PictureReaderTest, AStillOfAMovieIsKnownToStay) {
  // The first is listed among the formats without difference frames, the second is not.
  for (const FourCC format : {'jpeg', 'test'}) {
    NumberedSamples film{{1000}};
    film.description = NewHandle(TestImageDescription(format, 2, 2, 24));
    PictureReader reader(film.MovieSource(1000));
    for (const i64 frame : {0, 1}) {
      ASSERT_EQ(reader.FetchFrame(frame, {40, 1000}), kSuccess);
      EXPECT_EQ(reader.IsSame(), frame == 1);
    }
  }
}

// A film of 29.97 falls behind by 33 microseconds a frame.
TEST_F(PictureReaderTest, AClientThatTellsNothingIsAskedAMomentLate) {
  // Frame 24 begins at 800'000, but its picture only at 800'808. Asked up to a millisecond late,
  // which is 1000 units here, the client still has the right one. At frame 30 the film would be
  // 1001 units behind, hence no more than 25.
  NumberedSamples film{std::vector(25, 33'367), NumberedSamples::kNothing};
  PictureReader reader(film.Source(1'000'000));
  for (i64 frame = 0; frame < 25; ++frame) {
    ASSERT_EQ(reader.FetchFrame(frame, FrameLength::AtRate(30 << 16)), kSuccess);
    EXPECT_EQ(reader.Data()[0], frame);
  }
}

TEST_F(PictureReaderTest, AStreamEndsWithTheFilmThoughItsLastPictureIsDrawnAnew) {
  NumberedSamples film{{1000, 1019}, NumberedSamples::kWholeAlone};
  film.drawsAnew = true;
  // The film lasts 2019 units: 50 whole frames of 40, and 19 units that still fill one more.
  EXPECT_EQ(CountPalFrames(PictureReader(film.Source(1000))), 51);
}

// The times of the next three are rounded, so that the end of a slide is told too early.
TEST_F(PictureReaderTest, SlidesThatAddUpTheirSecondsAreShownOnce) {
  TimedPictures slides{.begins = {0}, .tells = TimedPictures::kDuration};
  for (i32 slide = 0; slide < 10; ++slide) slides.begins.push_back(slides.begins.back() + 2.6);
  const PictureReader reader({'vide', 1000, nullptr, TimedPictures::Fetch, &slides});
  // Ten slides of 2.6 seconds make 650 frames. One either way is left to rounding, while a slide
  // shown twice would add 65.
  EXPECT_NEAR(CountPalFrames(reader), 650, 1);
}

TEST_F(PictureReaderTest, SlidesWhoseTimesAreCutOffAreShownOnce) {
  for (const auto tells : {TimedPictures::kBeginAndDuration, TimedPictures::kDuration})
    for (const bool hasDifferences : {false, true})
      for (const std::size_t count : {1, 12}) {
        SCOPED_TRACE(testing::Message() << tells << hasDifferences << ", " << count);
        TimedPictures slides{.begins = {0}, .tells = tells, .hasDifferences = hasDifferences};
        // Ends with one time more than there are slides, which is the end of the last one.
        while (slides.begins.size() <= count)
          slides.begins.push_back(1.0007 * f64(slides.begins.size()));
        PictureReader reader({'vide', 1000, nullptr, TimedPictures::Fetch, &slides});
        std::vector<u8> shown;
        i64 time = 0;
        while (time < 20'000 && reader.Fetch(time) == kSuccess) {
          shown.push_back(reader.Data()[0]);
          time += reader.Sample().sampleDuration;
        }
        // A slide may be asked for again close to its end, so repeats in a row are dropped. One
        // that came back behind another would stay and fail the comparison.
        shown.erase(std::ranges::unique(shown).begin(), shown.end());
        EXPECT_EQ(shown, CountingBytes(0, count));
        // Where only durations are told, each cut from 1000.7 to 1000 may lose 0.7, which is 8.4
        // for twelve slides; hence the wider bound.
        EXPECT_NEAR(f64(time), 1000.7 * f64(count), tells == TimedPictures::kDuration ? 12 : 2);
      }
}

// Behind many long ones the client is asked late, but not so late that this one is over.
TEST_F(PictureReaderTest, AShortPictureAmongLongOnesIsShown) {
  NumberedSamples film{std::vector(34, 200), NumberedSamples::kWholeAlone};
  // Number 32 comes behind 31 long ones, and would be missed if the client were asked 20 units
  // late.
  film.durations[0] = film.durations[32] = 20;
  // This format has no difference frames, and for key frames alone the reader does not hold its
  // leeway to 10 ms, so here it could grow too large.
  film.description = NewHandle(TestImageDescription('raw ', 2, 2, 24));
  PictureReader reader(film.Source(1000));
  std::vector<u8> shown;
  for (i64 time = 0; reader.Fetch(time) == kSuccess; time += reader.Sample().sampleDuration)
    shown.push_back(reader.Data()[0]);
  EXPECT_EQ(shown, CountingBytes(0, 34));
}

TEST_F(PictureReaderTest, ATitleBeforeDifferenceFramesIsShownOnce) {
  TimedPictures film{.begins = {0, 1.4803, 1.5204, 1.5605, 1.6006},
                     .tells = TimedPictures::kDuration,
                     .hasDifferences = true,
                     .description = NewHandle(TestImageDescription('test', 2, 2, 24))};
  PictureReader reader({'vide', 1000, nullptr, TimedPictures::Fetch, &film});
  std::vector<u8> decoded;
  for (i64 time = 0; reader.Fetch(time) == kSuccess; time += reader.Sample().sampleDuration)
    if (!reader.IsRepeated()) decoded.push_back(reader.Data()[0]);
  // Four pictures, as the last time is the end. Repeats are not dropped here, so a title decoded
  // twice would show as a second 0.
  EXPECT_EQ(decoded, CountingBytes(0, 4));
}

TEST_F(PictureReaderTest, ADurationThatIsNotToldMakesNoSwarmOfDifferenceFrames) {
  NumberedSamples film{{15'000, 15'000, 15'000}, NumberedSamples::kWholeAlone};
  film.hasDifferences = true;
  film.untoldAt = 1;
  PictureReader reader(film.Source(30'000));
  i32 shown = 0;
  for (i64 time = 0; reader.Fetch(time) == kSuccess;) {
    if (reader.IsOnTheWay()) continue;
    ++shown;
    const u32 duration = reader.Sample().sampleDuration;
    // An untold duration is stepped over by a fifteenth of a second, 2000 units. The picture from
    // 15'000 to 30'000 is so asked for at 15'000, 17'000 and on to 29'000, eight times, which
    // makes 10 with one request for each of the others.
    time += duration ? duration : 30'000 / 15;
  }
  EXPECT_EQ(shown, 10);

  PictureReader atRate(film.Source(30'000));
  i32 asked = 0;
  for (i64 frame = 0; atRate.FetchFrame(frame, {40, 1000}) == kSuccess; ++asked)
    if (!atRate.IsOnTheWay()) ++frame;
  // The film has 38 frames of 40 ms. The bound leaves room for samples on the way, but not for one
  // at each unit of the untold picture.
  EXPECT_LT(asked, 600);
}

TEST_F(PictureReaderTest, DifferenceFramesBehindALongPictureAreAllDecoded) {
  for (const std::size_t untoldAt : {std::size_t{2}, SIZE_MAX}) {
    NumberedSamples film{std::vector(13, 20), NumberedSamples::kWholeAlone};
    film.durations[0] = 1000;
    film.hasDifferences = true;
    film.untoldAt = untoldAt;
    PictureReader reader(film.Source(1000));
    std::vector<u8> decoded;
    for (i64 time = 0; reader.Fetch(time) == kSuccess;) {
      if (!reader.IsRepeated()) decoded.push_back(reader.Data()[0]);
      const u32 duration = reader.Sample().sampleDuration;
      // Where number 2 tells no duration, the time moves on by 66, past several pictures of 20.
      // These have to come as samples on the way, since each one builds on the one before, and the
      // time stands still until they are through.
      if (!reader.IsOnTheWay()) time += duration ? duration : 1000 / 15;
    }
    decoded.erase(std::ranges::unique(decoded).begin(), decoded.end());
    EXPECT_EQ(decoded, CountingBytes(0, 13));
  }
}

// Whatever the time, each request brings the next picture.
struct CountedPictures {
  static Status Fetch(void* refCon, ExportDataRequest* request) {
    auto& film = *static_cast<CountedPictures*>(refCon);
    // With `startsOver`, the request after the end brings the first picture again, which a reader
    // that asks twice must not take for more film.
    if (film.next == film.shown.size()) {
      if (film.startsOver) film.next = 0;
      return kEndOfData;
    }
    request->descriptionType = 'vide';
    request->description = film.description.Get();
    request->data = &film.shown[film.next];
    request->dataSize = 1;
    request->sampleFlags = film.hasDifferences && film.next > 0 ? kSampleNotKeyFrame : 0;
    const bool isLast = film.next + 1 == film.shown.size();
    request->sampleDuration = isLast && film.lastOne > 0 ? film.lastOne : film.duration;
    request->actualTime =
        film.each > 0 ? static_cast<i32>(film.next * film.each) : request->requestedTime;
    // Each request uses up a picture, also one that only looks ahead or asks again.
    ++film.next;
    return kSuccess;
  }

  std::vector<u8> shown;  // by each picture
  i32 duration;
  f64 each = 0;  // by which begins are told, or else the request is repeated
  bool hasDifferences = false, startsOver = false;  // once it had no more
  i32 lastOne = 0;                                  // whose duration is another one
  OwnedHandle description = NewHandle(TestImageDescription('test', 2, 2, 24));
  std::size_t next = 0;
};

TEST_F(PictureReaderTest, AClientThatOnlyCountsKeepsItsPicturesAndStills) {
  // Taken by value, so that each count starts with a film of its own, which Fetch moves on.
  const auto countFrames = [](CountedPictures film) {
    PictureReader reader({'vide', 1000, nullptr, CountedPictures::Fetch, &film});
    i64 frames = 0;
    while (reader.FetchFrame(frames, FrameLength::AtRate(24 << 16)) == kSuccess) ++frames;
    return frames;
  };
  // A told duration of 41 falls short of the true 41.67, by 67 ms over the film, but the told
  // begins make up for it. The second film is of equal pictures, and at most two frames may be
  // lost there.
  EXPECT_EQ(countFrames({CountingBytes(0, 100), 41, 1000 / 24.0}), 100);
  EXPECT_GE(countFrames({std::vector<u8>(100), 42}), 98);
}

TEST_F(PictureReaderTest, ACaptureWithoutAChangeIsAsLongAsItIsTold) {
  // With 0 the request itself comes back as the begin, so that only the durations tell when a
  // capture ends.
  for (const f64 each : {1015.0, 0.0}) {
    CountedPictures captures{{1, 1, 2, 2, 2, 3}, 1015, each};
    PictureReader reader({'vide', 1000, nullptr, CountedPictures::Fetch, &captures});
    i64 time = 0;
    for (const u8 shown : {1, 1, 2, 2, 2, 3}) {
      ASSERT_EQ(reader.Fetch(time), kSuccess);
      EXPECT_EQ(reader.Data()[0], shown);
      EXPECT_EQ(reader.Sample().sampleDuration, 1015u);
      time += 1015;
    }
    EXPECT_EQ(reader.Fetch(time), kEndOfData);
  }
}

TEST_F(PictureReaderTest, AStreamKeepsEqualCapturesInFormatsWithoutDifferenceFrames) {
  for (const FourCC format : {'raw ', 'yuvs', 'jpeg', 'mjpa', 'dvc ', 'png '}) {
    CountedPictures captures{std::vector<u8>(12), 1250, 1250.0};
    captures.description = NewHandle(TestImageDescription(format, 2, 2, 24));
    const PictureReader reader({'vide', 1000, nullptr, CountedPictures::Fetch, &captures});
    // 15 seconds make 375 frames. A capture that is lost, or counted twice, would put this off by
    // about 31.
    EXPECT_EQ(CountPalFrames(reader), 12 * 1250 / 40) << CodeText(format);
  }
}

TEST_F(PictureReaderTest, AClientMayStartOverBehindATitleAtTheEnd) {
  CountedPictures film{CountingBytes(0, 4), 40, 0, false, true, 1000};
  PictureReader reader({'vide', 1000, nullptr, CountedPictures::Fetch, &film});
  for (const i32 begin : {0, 40, 80, 120}) EXPECT_EQ(reader.Fetch(begin), kSuccess);
  // The title begins at 120 and lasts 1000, not 40 as the others. The source then starts over, and
  // its first picture must not pass for one more.
  EXPECT_EQ(reader.Fetch(1120), kEndOfData);
}

TEST_F(PictureReaderTest, AClientMayStartOverWhenItHadNoMore) {
  for (const i32 duration : {1000, 1015}) {
    CountedPictures film{CountingBytes(0, 4), duration, 0, false, true};
    PictureReader slides({'vide', 1000, nullptr, CountedPictures::Fetch, &film});
    i64 time = 0;
    while (time < 10'000 && slides.Fetch(time) == kSuccess) time += duration;
    EXPECT_EQ(time, 4 * duration);

    // The second reader has to find the film at its first picture, wherever the first one left it.
    film.next = 0;
    const PictureReader stream({'vide', 1000, nullptr, CountedPictures::Fetch, &film});
    EXPECT_NEAR(CountPalFrames(stream), 4 * duration / 40, 1);
  }
}

TEST_F(PictureReaderTest, AMovieIsAskedWhereItShowsTheNextPictureAlready) {
  // In the first case the movie is asked at 2 instead of 0, when its first picture of one unit is
  // over, so frame 0 shows number 1. The last film has nothing left at 2, so its only picture is
  // fetched at 0 after all.
  const struct {
    std::vector<i32> durations;
    std::vector<u8> shown;  // in frames of 40 units
  } cases[] = {{{1, 40, 40}, {1, 2}},
               {{21, 20, 20, 20, 20, 18}, {0, 2, 4}},
               {{4, 38, 40, 40, 40}, {0, 1, 2, 3, 4}},
               {{1}, {0}}};
  for (const auto& c : cases) {
    NumberedSamples film{c.durations};
    PictureReader reader(film.MovieSource(1000));
    std::vector<u8> shown;
    while (reader.FetchFrame(std::ssize(shown), {40, 1000}) == kSuccess)
      shown.push_back(reader.Data()[0]);
    EXPECT_EQ(shown, c.shown);
  }
}

TEST_F(PictureReaderTest, DifferenceFramesOfAMovieAreDecodedOnceFromTheFirstOn) {
  for (const auto& [scale, durations] : {std::pair(1000, std::vector{1, 40, 40, 40}),
                                         {1000, {40, 40, 1, 40}},
                                         {600, {3, 20, 20, 20}}}) {
    NumberedSamples film{durations};
    // Now a short first sample may not be passed over, as it was above, because those behind it
    // build on it.
    film.hasDifferences = true;
    PictureReader reader(film.MovieSource(scale));
    std::vector<u8> decoded;
    for (i64 frame = 0; reader.FetchFrame(frame, {40, scale}) == kSuccess;) {
      EXPECT_EQ(reader.DescriptionIsNew(), decoded.empty());
      if (!reader.IsRepeated()) decoded.push_back(reader.Data()[0]);
      // A sample on the way only prepares the frame, which is then asked for again.
      if (!reader.IsOnTheWay()) ++frame;
    }
    EXPECT_EQ(decoded, CountingBytes(0, 4));
  }
}

TEST_F(PictureReaderTest, DifferenceFramesAreDecodedOnceAndInOrder) {
  for (const bool hasDifferences : {true, false})
    for (const auto manner :
         {NumberedSamples::kWhatIsLeft, NumberedSamples::kWholeFromItsBeginning,
          NumberedSamples::kWholeAlone, NumberedSamples::kBeginningAndWhatIsLeft})
      for (i32 step = 7; step <= 90; ++step) {
        SCOPED_TRACE(testing::Message() << hasDifferences << manner << ", steps of " << step);
        NumberedSamples film{std::vector(100, 20), manner};
        film.hasDifferences = hasDifferences;
        PictureReader reader(film.Source(600));
        std::vector<u8> decoded, wanted;
        for (i32 time = 0; time < 1900; time += step) {
          // The same time is asked for until the sample comes that is to be shown.
          do {
            ASSERT_EQ(reader.Fetch(time), kSuccess);
            const u8 number = reader.Data()[0];
            if (!reader.IsRepeated() && (decoded.empty() || decoded.back() != number))
              decoded.push_back(number);
            else
              ASSERT_TRUE(reader.IsRepeated() || number == 0 || !hasDifferences) << +number;
          } while (reader.IsOnTheWay());
          // Some may come a unit late.
          ASSERT_TRUE(decoded.back() == time / 20 ||
                      (hasDifferences && decoded.back() == (time - 1) / 20));
          if (wanted.empty() || wanted.back() != time / 20) wanted.push_back(time / 20);
        }
        // Steps of 90 hit pictures 0, 4, 9 and 13, and key frames are decoded for those alone.
        // Difference frames have to come from 0 on without a gap, however wide the steps are.
        EXPECT_EQ(decoded, hasDifferences ? CountingBytes(0, decoded.size()) : wanted);
      }
}

TEST_F(PictureReaderTest, CompressedPicturesThatComeInTurnAreAllDecoded) {
  // About 20.02 units of 600 a frame, so pictures of 20 units run slowly ahead of the frames.
  constexpr FrameLength kNtsc{100, 2997};
  for (const auto& [hasDifferences, duration] : {std::pair(true, 20), {true, 50}, {false, 50}})
    for (const bool isStream : {false, true}) {  // which asks again when a picture may have ended
      CountedPictures film{CountingBytes(0, 60), duration, 0, hasDifferences};
      PictureReader reader({'vide', 600, nullptr, CountedPictures::Fetch, &film});
      std::vector<u8> decoded;
      for (i64 frame = 0;;) {
        if (!isStream || reader.EarliestEnd() <= reader.TimeOf(frame, kNtsc)) {
          if (reader.FetchFrame(frame, kNtsc) != kSuccess) break;
          if (!reader.IsRepeated()) decoded.push_back(reader.Data()[0]);
        }
        if (!reader.IsOnTheWay()) ++frame;
      }
      // Each request brings the next picture, so an answer that the reader threw away would leave
      // a gap here.
      EXPECT_EQ(decoded, CountingBytes(0, 60)) << hasDifferences << duration << isStream;
    }
}

TEST_F(PictureReaderTest, ANewDescriptionIsToldAlsoWhereItCameWithTheRestOfACut) {
  // Number 2 is the first with the new seed, but lasts one unit and is passed over for number 3
  // within the same call. Number 3 has that seed too, so the change must be remembered from the
  // request before.
  NumberedSamples film{{40, 45, 1, 40, 34}, NumberedSamples::kWhatIsLeft, 2};
  PictureReader reader(film.Source(1000));
  for (const auto& [frame, isNew] : {std::pair(0, true), {1, false}, {2, true}, {3, false}}) {
    ASSERT_EQ(reader.FetchFrame(frame, {40, 1000}), kSuccess);
    EXPECT_EQ(reader.DescriptionIsNew(), isNew) << frame;
  }
}

TEST_F(PictureReaderTest, TellsNewDescriptionsAndRefusesWhatIsNone) {
  const OwnedHandle whole = NewHandle(TestImageDescription('raw ', 2, 2, 24)), cut = NewHandle({});
  ExportDataRequest answer{};
  // Hands over the prepared answer whole, whatever the request was.
  const auto fetch = [](void* refCon, ExportDataRequest* request) {
    *request = *static_cast<ExportDataRequest*>(refCon);
    return kSuccess;
  };
  PictureReader reader({'vide', 600, nullptr, fetch, &answer});
  const auto give = [&](FourCC kind, Handle description, i32 seed,
                        DataSource::Form form = DataSource::kPlain) {
    answer.descriptionType = kind;
    answer.description = description;
    answer.descriptionSeed = seed;
    return reader.Fetch(0, form);
  };

  // The first description is new though its seed is 0; after that only a change of the seed
  // counts.
  for (const auto& [seed, isNew] : {std::pair(0, true), {0, false}, {5, true}, {5, false}}) {
    ASSERT_EQ(give('vide', whole.Get(), seed), kSuccess);
    EXPECT_EQ(reader.DescriptionIsNew(), isNew);
  }
  EXPECT_EQ(give('soun', whole.Get(), 5), kBadParameter);
  // Each of these has a seed of its own, because a description is checked for being whole only
  // when its seed is new.
  EXPECT_EQ(give('vide', cut.Get(), 6), kBadSampleDescription);
  EXPECT_EQ(give('vide', nullptr, 7), kBadSampleDescription);
  // Where only times are asked for, the description may be missing.
  EXPECT_EQ(give('vide', nullptr, 8, DataSource::kTimesOnly), kSuccess);
}

}  // namespace
}  // namespace exporting
