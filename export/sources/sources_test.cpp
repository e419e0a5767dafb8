/*
 * Opens picture, sound and text sources on small movies built for each case, and checks what they
 * tell of themselves, what they fetch and what exporters write from them. The fixture's Open
 * replaces one current source, while NewSource makes others that live beside it and that the test
 * disposes of. Sources opened without an exporter are read through Use. Ranges are given in the
 * movie's scale; fetched times count in the source's own scale from the start of the range. By
 * default a movie counts 600 units a second and has ten pictures of 24 units, 32 by 24 pixels.
 */
#include <functional>
#include <map>

#include "export/data_source.h"
#include "export/export_testing.h"
#include "export/sound/movie_sound.h"
#include "export/sources/text_source.h"
#include "export/sources/video_choice.h"
#include "host/drawing.h"
#include "host/images.h"
#include "host/offscreens.h"
#include "host/settings_calls.h"

// The data sources that the movie exporter makes of a movie, as other exporters use them.

namespace {

using exporting::DataOf;
using exporting::DataSource;

class SourcesTest : public ExportTest {
 protected:
  // The source goes first, while the exporter and the movie behind it still exist, then the movie,
  // then what the base class holds.
  void TearDown() override {
    Dispose();
    movie_.reset();
    ExportTest::TearDown();
  }
  void SetUp() override {
    ExportTest::SetUp();
    movie_ = NewTestMovie();
  }

  ComponentResult Open(FourCC kind, Track track = nullptr, i32 start = 0,
                       i32 duration = INT32_MAX) {
    // Dispose clears source_, so the kind is set after it. The result is handed back unchecked,
    // since several tests expect a refusal.
    Dispose();
    source_.kind = kind;
    return CallMovieExporterNewGetDataProc(Exporter(), kind, &source_.timeScale, movie_.get(),
                                           track, start, duration, &source_.property,
                                           &source_.fetch, &source_.refCon);
  }
  void Dispose() {
    CallMovieExporterDisposeGetDataProc(Exporter(), source_.property, source_.fetch,
                                        source_.refCon);
    source_ = {};
  }
  // The direct source borrows the pointer: the caller's OwnedSource must outlive each fetch, and
  // the fixture does not dispose of it.
  void Use(const exporting::OwnedSource& source) {
    direct_ = {source->Kind(), source->TimeScale(), exporting::MovieSource::PropertyProc,
               exporting::MovieSource::FetchProc, source.get()};
  }

  template <class Value>
  Value Ask(FourCC code) const {
    // Zeroed because the status of Ask is dropped: a property that is refused and not written
    // reads as 0 or false.
    Value value{};
    source_.Ask(code, &value);
    return value;
  }
  ExportDataRequest Fetch(i32 time) const {
    ExportDataRequest request{};
    EXPECT_EQ(source_.Fetch(time, request), kSuccess) << time;
    return request;
  }
  ImageFormatDesc FormatAt(i32 time) const { return DescriptionOf(Fetch(time).description); }
  // The test pictures are at most 24 bits deep and drawn ones 32, so the depth tells whether the
  // source copied or drew.
  bool IsRendered() const { return FormatAt(0).depth == 32; }

  DataSource NewSource(FourCC kind, Track track = nullptr, i32 start = 0) {
    DataSource made{.kind = kind};
    EXPECT_EQ(CallMovieExporterNewGetDataProc(Exporter(), kind, &made.timeScale, movie_.get(),
                                              track, start, INT32_MAX, &made.property, &made.fetch,
                                              &made.refCon),
              kSuccess);
    return made;
  }
  void Dispose(const DataSource& source) {
    CallMovieExporterDisposeGetDataProc(Exporter(), source.property, source.fetch, source.refCon);
  }
  std::vector<u8> PictureAt(const DataSource& source, i32 time) const {
    ExportDataRequest request;
    EXPECT_EQ(source.Fetch(time, request), kSuccess) << time;
    return {DataOf(request).begin(), DataOf(request).end()};
  }

  static Status NoSettings(FourCC, void*) { return kBadParameter; }

  OwnedMovie movie_;
  DataSource source_, direct_;
};

TEST_F(SourcesTest, HandsOnTheSamplesOfASingleTrack) {
  AddPictureTrack(movie_.get());
  // The range runs from 36 to 136. Picture 1 lasts from 24 to 48, so 12 units of it are left, and
  // picture 2 comes at time 12. Picture 5 begins at 120 and is cut, which makes five.
  ASSERT_EQ(Open('vide', nullptr, 36, 100), kSuccess);
  EXPECT_EQ(Ask<TimeRecord>('dura').value, 100);
  EXPECT_EQ(Ask<i64>('frco'), 5);
  EXPECT_EQ(Ask<Fixed>('swid'), 32 << 16);

  const ExportDataRequest first = Fetch(0);
  EXPECT_TRUE(std::ranges::equal(DataOf(first), TestPicture(32, 24, 1)));
  EXPECT_EQ(first.sampleDuration, 12u) << "what is left of it";
  EXPECT_TRUE(std::ranges::equal(DataOf(Fetch(12)), TestPicture(32, 24, 2)));

  ExportDataRequest request;
  // Asked for times alone, the source gives no data and a seed of -1, but still the duration of
  // 24.
  ASSERT_EQ(source_.Fetch(12, request, DataSource::kTimesOnly), kSuccess);
  EXPECT_EQ(std::tuple(request.data, request.descriptionSeed, request.sampleDuration),
            std::tuple(nullptr, -1, 24u));
  EXPECT_EQ(source_.Fetch(100, request), kEndOfData);
}

TEST_F(SourcesTest, ARangeNeverShrinksInACoarserScale) {
  AddPictureTrack(movie_.get(), {.count = 40, .duration = 1, .timeScale = 30});
  ExportDataRequest request;
  // One picture is 20 units of the movie. 601 units are 30.05 pictures and give 31, 600 give 30, a
  // negative duration gives 0, and a start at 20 leaves 39 of the 40.
  for (const auto& [start, duration, length] :
       {std::tuple(0, 601, 31), {0, 600, 30}, {7, -5, 0}, {20, INT32_MAX, 39}}) {
    ASSERT_EQ(Open('vide', nullptr, start, duration), kSuccess);
    EXPECT_EQ(Ask<TimeRecord>('dura').value, length);
    EXPECT_EQ(source_.Fetch(length, request), kEndOfData);
    EXPECT_EQ(source_.Fetch(length - 1, request), kSuccess);
  }
}

// The fifth picture begins 0.08 units before the movie of 600 first shows it.
TEST_F(SourcesTest, ARangeEndsWithTheLastPictureThatTheMovieShowsInIt) {
  // In units of 30000 the ranges end at 4050, 4100 and 5000, and the fifth picture begins at 4004.
  // In the first case the 46 units left of it are dropped and the range ends at 4004; in the
  // others it is kept and cut at the range's end.
  const struct {
    i32 movieScale, end, duration, frames, lastPicture;
  } cases[] = {{600, 81, 4004, 4, 3003}, {600, 82, 4100, 5, 4004}, {30, 5, 5000, 5, 4004}};
  for (const auto& range : cases) {
    SCOPED_TRACE(range.end);
    Dispose();
    movie_ = NewTestMovie(range.movieScale);
    AddPictureTrack(movie_.get(), {.duration = 1001, .timeScale = 30000});
    ASSERT_EQ(Open('vide', nullptr, 0, range.end), kSuccess);
    EXPECT_EQ(Ask<TimeRecord>('dura').value, range.duration);
    EXPECT_EQ(Ask<i64>('frco'), range.frames);
    EXPECT_TRUE(PictureAt(source_, range.duration - 1) == PictureAt(source_, range.lastPicture));
    // In the first case the duration is cut to 4004, but the last picture, from 3003 on, must
    // reach 4050, where the sound ends. So it has to last at least 1047 units, more than its own
    // 1001.
    EXPECT_GE(range.lastPicture + Fetch(range.lastPicture).sampleDuration,
              30000u * range.end / range.movieScale)
        << "it stays for as long as the sound";
  }
}

// White would be seen, where players stop.
TEST_F(SourcesTest, ThePicturesOfASelectionLastAsLongAsItsSound) {
  ChooseVideo('jpeg');
  // Each range ends less than one unit after a picture begins: the fifth at 80.08 before 81 or, at
  // 59.94 pictures a second, the third at 20.02 before 21. If that picture is dropped, the one
  // before has to fill the time, or the video track would be shorter than the sound.
  for (const auto& [timeScale, end] : {std::pair(30'000, 81), {60'000, 21}, {2997, 81}}) {
    movie_ = NewTestMovie();
    const i32 duration = timeScale == 2997 ? 100 : 1001;
    AddPictureTrack(movie_.get(), {.duration = duration, .timeScale = timeScale});
    AddSoundTrack(movie_.get(), TestTone(22050));
    for (const Fixed rate : {0, 0x1DF852})  // 29.97
      for (const Bool8 throughSequences : {0, 1}) {
        ChooseFrameRate(rate);
        Set('vseq', throughSequences);
        ASSERT_EQ(Export(movie_.get(), nullptr, 0, end), kSuccess);
        for (const file_walk::Track& track : file_walk::Walk(file_).tracks)
          EXPECT_EQ(track.edits.at(0).duration, end) << timeScale << ' ' << rate;
      }
  }
}

TEST_F(SourcesTest, FramesWithinAStillLastAsLongAsAllOthers) {
  AddPictureTrack(movie_.get(), {.duration = 3000});
  ChooseVideo('jpeg');
  // A picture lasts five seconds, so the ten frames of this one second show the same one. The last
  // of them must not take the rest of the still as its duration.
  ChooseFrameRate(10 << 16);
  ASSERT_EQ(Export(movie_.get(), nullptr, 0, 600), kSuccess);
  const OwnedMovie written = OpenMovieFile(file_);
  const std::vector<TestSamples> frames = SamplesOf(HostMovieGetTrackAt(written.get(), 1));
  ASSERT_EQ(frames.size(), 10u);
  EXPECT_EQ(frames.back().duration, frames.front().duration);
}

TEST_F(SourcesTest, TellsWhichPartOfItsFramesTheMovieShows) {
  AddPictureTrack(movie_.get());
  const FourCC clean = 'clea';
  HostMovieObjectSetProperty(movie_.get(), 'visu', 'apmd', sizeof clean, &clean);
  for (const Bool8 renders : {0, 1}) {
    Set('vcom', renders);
    ASSERT_EQ(Open('vide'), kSuccess);
    EXPECT_EQ(Ask<FourCC>('srap'), clean);
  }
}

TEST_F(SourcesTest, AFilmTooLongForItsMediasScaleCountsLikeItsMovie) {
  const Track track =
      AddPictureTrack(movie_.get(), {.count = 2, .duration = 45000, .timeScale = 90000});
  // Seven hours in units of 90000 are 2,268,000,000, more than a signed 32-bit time can hold, so
  // the source counts 600 a second instead.
  HostTrackScaleSegment(track, 0, 600, 600 * 7 * 3600);
  for (const Bool8 renders : {0, 1}) {
    Set('vcom', renders);
    ASSERT_EQ(Open('vide', nullptr, 600 * 4 * 3600, 600 * 3600), kSuccess);
    EXPECT_EQ(Ask<TimeRecord>('dura').value, 600 * 3600);
    EXPECT_EQ(Ask<i64>('frco'), 2);
  }
}

// Slides of a second, and films that count one unit a frame.
TEST_F(SourcesTest, CountsMoreFinelyThanTheMediaWhereItMust) {
  const auto nothing = [](Track) {};
  // The media's scale is kept where its units can tell the times: 25 does for a start at 48, two
  // pictures in. Slides of a second that are cut at 350, pushed back by a gap or halved in time
  // need 600. With 24 pictures a second in a movie of 1000 it is 1008, the first multiple of 24
  // from 1000 on. Frames at 15 a second do not fit into 25, but frames at 12.5 do, two units each.
  const struct {
    const char* name;
    i32 mediaScale, movieScale;
    std::function<void(Track)> edit;
    i32 start, timeScale, frames;
    Fixed rate = 0;
  } cases[] = {
      {"as it is", 25, 600, nothing, 48, 25, 6},
      {"a media of 600", 600, 600, nothing, 1, 600, 7},
      {"from within a slide on", 1, 600, nothing, 350, 600, 8},
      {"slides from within a second on", 1, 600, [](Track t) { HostTrackInsertGap(t, 0, 350); }, 0,
       600, 9},
      {"at double speed", 1, 600, [](Track t) { HostTrackScaleSegment(t, 0, 4800, 2400); }, 0, 600,
       8},
      {"in milliseconds", 24, 1000, nothing, 0, 1008, 8},
      {"frames of another length", 25, 600, nothing, 0, 600, 8, 15 << 16},
      {"frames of twice the length", 25, 600, nothing, 0, 25, 8, 25 << 15},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    Dispose();
    movie_ = NewTestMovie(c.movieScale);
    c.edit(AddPictureTrack(movie_.get(), {.count = 8, .duration = 1, .timeScale = c.mediaScale}));
    ChooseFrameRate(c.rate);
    ASSERT_EQ(Open('vide', nullptr, c.start), kSuccess);
    EXPECT_EQ(source_.timeScale, c.timeScale);
    EXPECT_EQ(Ask<i64>('frco'), c.frames);

    ExportDataRequest last;
    ASSERT_EQ(source_.Fetch(Ask<TimeRecord>('dura').value - 1, last), kSuccess);
    EXPECT_TRUE(std::ranges::equal(DataOf(last), TestPicture(32, 24, 7)));
  }
}

TEST_F(SourcesTest, DrawsAMovieThatCountsTooCoarselyWithAllItsPictures) {
  SwitchOn('vcom');
  SwitchOn('dint');
  movie_ = NewTestMovie(10);
  const Track track = AddPictureTrack(movie_.get(), {.count = 25, .duration = 1, .timeScale = 25});
  HostMediaSetFlags(HostTrackMedia(track), kPlaybackDeinterlaces, kPlaybackDeinterlaces);
  ASSERT_EQ(Open('vide'), kSuccess);
  // Ten units a second can tell at most ten of the 25 pictures apart, so the source has to count
  // more finely than the movie.
  EXPECT_EQ(source_.timeScale, 600);
  EXPECT_EQ(Ask<i64>('frco'), 25);
  EXPECT_TRUE(IsRendered());

  u32 flags = 0;
  // The flags are read from the movie that the source names, not from movie_, so they must have
  // reached that one too.
  HostMediaGetFlags(HostTrackMedia(HostMovieGetTrackAt(Ask<Movie>('moov'), 1)), &flags);
  EXPECT_EQ(flags, kPlaybackDeinterlaces);
}

TEST_F(SourcesTest, WhatIsDrawnEndsWithThePictures) {
  AddPictureTrack(movie_.get(), {.count = 5});
  AddSoundTrack(movie_.get(), TestTone(44100));
  const std::vector<u8> description{16, 0, 0, 0, 't', 'x', 'e', 't', 0, 0, 0, 0, 0, 0, 0, 0};
  AddTrackOf(movie_.get(), 'text', 600, description, {{{'a'}, 600}});  // chapters, without a size
  SwitchOn('vcom');
  for (const FourCC type : {'spit', 'spt1'}) {
    SCOPED_TRACE(type);
    exporter_.Reset(HostComponentOpenDefault(type, 'MooV'));
    ASSERT_EQ(Open('vide'), kSuccess);
    // Five pictures end at 120, while the sound and the text without a size go on to 600. Neither
    // may add frames.
    EXPECT_EQ(Ask<TimeRecord>('dura').value, 120);
    ExportDataRequest request;
    ASSERT_EQ(source_.Fetch(119, request), kSuccess);
    EXPECT_EQ(source_.Fetch(120, request), kEndOfData);
  }
}

TEST_F(SourcesTest, WhatIsDrawnHasTwoFieldsIfAllOfItsFilmHas) {
  using Fields = std::array<u8, 2>;
  constexpr Fields kNone{}, kTape{2, 9}, kOtherTape{2, 14}, kProgressive{1, 0};
  // Two clips from tape come first and the third film decides. Another tape still means two
  // fields, with its own value expected; a film without fields, a progressive one or one of
  // another height means none. A track without samples does not count.
  const struct {
    const char* third;
    Fields fields;
    i16 height;
    bool hasSamples;
    Fields expected;
  } cases[] = {{"another tape", kOtherTape, 24, true, kOtherTape},
               {"a photograph", kNone, 24, true, kNone},
               {"a progressive film", kProgressive, 24, true, kNone},
               {"a smaller tape", kOtherTape, 12, true, kNone},
               {"no samples", kNone, 24, false, kTape}};
  const auto addFilm = [&](Fields fields, i16 height, bool hasSamples) {
    const OwnedHandle handle = NewHandle(TestImageDescription('raw ', 32, height, 24));
    if (fields != kNone)
      HostImageDescSetProperty(handle.Get(), 'idsc', 'fiel', sizeof fields, &fields);
    const std::vector<u8> description(HandleBytes(handle.Get()).begin(),
                                      HandleBytes(handle.Get()).end());
    std::vector<TestSamples> samples;
    if (hasSamples) samples.push_back({TestPicture(32, height, 0), 24});
    AddTrackOf(movie_.get(), 'vide', 600, description, samples);
  };
  for (const auto& c : cases) {
    Dispose();
    movie_ = NewTestMovie();
    for (int clip = 0; clip < 2; ++clip) addFilm(kTape, 24, true);
    addFilm(c.fields, c.height, c.hasSamples);
    ASSERT_EQ(Open('vide'), kSuccess);
    // Zeroed first, so a description that lacks the property compares equal to kNone.
    Fields fields{};
    HostImageDescGetProperty(Fetch(0).description, 'idsc', 'fiel', sizeof fields, &fields, nullptr);
    EXPECT_EQ(fields, c.expected) << c.third;
  }
}

TEST_F(SourcesTest, AnEmptySampleKeepsThePictureBeforeIt) {
  const std::vector<u8> first = TestPicture(8, 8, 1), second = TestPicture(8, 8, 2);
  // Pictures come at 20 and 60, and the other samples are empty. Times before 20 have no picture
  // to keep and give a 'gfxp' description; 20 to 59 give the first picture, 60 to 79 the second.
  AddTrackOf(
      movie_.get(), 'vide', 600, TestImageDescription('raw ', 8, 8, 24),
      {{{}, 10}, {{}, 10}, {first, 10}, {{}, 10}, {{}, 10}, {{}, 10}, {second, 10}, {{}, 10}});
  for (const FourCC type : {'spit', 'spt1'}) {
    exporter_.Reset(HostComponentOpenDefault(type, 'MooV'));
    ASSERT_EQ(Open('vide'), kSuccess);
    // After 70 the times jump back, so the picture for an empty sample has to be found from its
    // time and cannot be whatever was fetched last.
    for (const i32 time : {0, 10, 20, 30, 40, 50, 60, 70, 50, 10, 40, 70}) {
      SCOPED_TRACE(time);
      if (time < 20)
        EXPECT_EQ(FormatAt(time).codecType, FourCC{'gfxp'});
      else
        EXPECT_EQ(PictureAt(source_, time), time < 60 ? first : second);
    }
    EXPECT_NE(Fetch(10).descriptionSeed, Fetch(20).descriptionSeed) << "they are of two kinds";
  }
}

TEST_F(SourcesTest, RefusesWhatIsNotThereAndLeavesTheMovieAlone) {
  const Track sound = AddSoundTrack(movie_.get(), TestTone(44100));
  HostMovieSetTimeValue(movie_.get(), 300);
  HostMovieSetRate(movie_.get(), kNormalRate);
  EXPECT_EQ(Open('text'), kBadParameter);
  EXPECT_EQ(Open('vide'), kNoTrack);
  AddPictureTrack(movie_.get());
  EXPECT_EQ(Open('vide', sound), kNoTrack);
  HostTrackSetEnabled(sound, false);
  EXPECT_EQ(Open('soun'), kNoTrack);
  // A refused Open must leave no procs behind, and the time and rate set above stay as they were.
  EXPECT_EQ(source_.fetch, nullptr);
  EXPECT_EQ(HostMovieGetCurrentTime(movie_.get(), nullptr), 300);
  EXPECT_EQ(HostMovieGetRate(movie_.get()), kNormalRate);
}

TEST_F(SourcesTest, TellsOfSoundThatNobodyCanRead) {
  std::vector<u8> version3 = TestSoundDescription('twos', 2, 16, 44100);
  version3[offsetof(SoundFormatDesc, version)] = 3;
  for (const std::vector<u8>& description : {TestSoundDescription('twos', 0, 16, 44100),
                                             TestSoundDescription('twos', 2, 16, 0), version3}) {
    Dispose();
    movie_ = NewTestMovie();
    AddPictureTrack(movie_.get());
    const Track sound =
        AddTrackOf(movie_.get(), 'soun', 44100, description, {{std::vector<u8>(400), 1, 100}});
    const ComponentResult result = Open('soun');
    // The error must differ from kNoTrack, with which an export succeeds without sound; the track
    // would then be missing from the file unnoticed. Exports have to hand on the same error.
    EXPECT_TRUE(result != kSuccess && result != kNoTrack) << result;
    for (const FourCC format : {'MooV', 'VfW ', 'dvc!'}) {
      Dispose();
      exporter_.Reset(HostComponentOpenDefault('spit', format));
      EXPECT_EQ(Export(movie_.get()), result) << format;
    }
    exporter_.Reset(HostComponentOpenDefault('spit', 'MooV'));
    HostTrackSetEnabled(sound, false);
    EXPECT_EQ(Open('soun'), kNoTrack);
  }
}

TEST_F(SourcesTest, ASoundTrackOfNothingButAGapCountsAsNone) {
  AddPictureTrack(movie_.get());
  const Track gap = HostMovieAddTrack(movie_.get(), 0, 0, kFullVolume);
  HostTrackCreateMedia(gap, 'soun', 44100, nullptr, 0);
  HostTrackInsertGap(gap, 0, 240);
  // Makes sure that the track has a length, for an empty one would prove nothing about gaps.
  ASSERT_EQ(HostTrackGetDuration(gap), 240);
  EXPECT_EQ(Open('soun'), kNoTrack);
  for (const FourCC format : {'MooV', 'VfW ', 'dvc!'}) {
    Dispose();
    exporter_.Reset(HostComponentOpenDefault('spit', format));
    if (format == 'MooV') ChooseVideo('jpeg');
    EXPECT_EQ(Export(movie_.get()), kSuccess) << format;
  }
}

TEST_F(SourcesTest, ATrackIsHeardBesideOneThatNobodyCanRead) {
  const std::vector<i16> tone = TestTone(4410);
  const Track sound = AddSoundTrack(movie_.get(), tone);
  const Track unreadable =
      AddTrackOf(movie_.get(), 'soun', 44100, TestSoundDescription('twos', 0, 16, 44100),
                 {{std::vector<u8>(400), 1, 100}});
  // 'MooV' has to stay last: the sound settings and the file walk below use the exporter that this
  // loop leaves.
  for (const FourCC format : {'AIFF', 'VfW ', 'MooV'}) {
    exporter_.Reset(HostComponentOpenDefault('spit', format));
    EXPECT_EQ(Export(movie_.get(), unreadable), kBadSampleDescription) << format;
    EXPECT_EQ(Export(movie_.get(), sound), kSuccess) << format;
  }
  ChooseSound('twos');
  ASSERT_EQ(Export(movie_.get(), sound), kSuccess);
  const file_walk::File made = file_walk::Walk(file_);
  EXPECT_TRUE(made.Bytes(made.tracks.at(0)) == BigEndianBytes(tone));
}

TEST_F(SourcesTest, AGapIsAnEmptyPictureAndLikeDescriptionsAreOne) {
  const Track track = AddPictureTrack(movie_.get(), {.count = 1});
  std::vector<u8> alike = TestImageDescription('raw ', 32, 24, 24);
  // The changed vendor makes the second description an entry of its own when its sample is added.
  // Index 2 is then overwritten with the one read from the track, so that two entries are alike.
  // The third has other dimensions but as many pixels, 16 * 48 = 32 * 24, so the same bytes serve
  // for both.
  alike[offsetof(ImageFormatDesc, vendor)] = 1;
  const std::vector<u8> picture = TestPicture(32, 24, 1);
  HostMediaEditsOpen(HostTrackMedia(track));
  for (const std::vector<u8>& description : {alike, TestImageDescription('raw ', 16, 48, 24)})
    HostMediaAddSampleData(HostTrackMedia(track), picture.data(), static_cast<u32>(picture.size()),
                           24, 0, NewHandle(description).Get(), 1, 0, nullptr);
  HostMediaSetSampleDescription(HostTrackMedia(track), 2,
                                NewHandle(SampleDescriptionOf(track)).Get());
  // Puts the two new pictures at 60 and 84, after a gap from 24 to 60. The first is expected with
  // seed 1, that of the description it equals, and the other keeps its own index, 3.
  HostTrackInsertMedia(track, 60, 24, 48, kNormalRate);

  ASSERT_EQ(Open('vide', track), kSuccess);
  EXPECT_EQ(FormatAt(24).codecType, FourCC{'gfxp'});
  EXPECT_EQ(Fetch(24).sampleDuration, 36u);
  EXPECT_EQ(Fetch(60).descriptionSeed, 1);
  EXPECT_EQ(Fetch(84).descriptionSeed, 3);
}

TEST_F(SourcesTest, ThePictureBehindAShortGapBeginsWithIt) {
  const Track track = AddPictureTrack(movie_.get(), {.count = 2});
  HostTrackInsertGap(track, 0, 30);
  for (const Bool8 renders : {0, 1}) {
    Set('vcom', renders);
    // Behind the gap of 30 the pictures begin at 30 and 54. The first takes in the gap and lasts
    // 54 units, or 34 if the range starts at 20.
    for (const i32 start : {0, 20}) {
      ASSERT_EQ(Open('vide', nullptr, start), kSuccess);
      EXPECT_EQ(Ask<i64>('frco'), 2);
      EXPECT_EQ(Fetch(0).sampleDuration, 54u - start);
      EXPECT_EQ(Fetch(54 - start).sampleDuration, 24u);
      EXPECT_TRUE(PictureAt(source_, 0) == PictureAt(source_, 53 - start));
    }
  }
  // The gap is now 31 units, one more than the length that was still joined to the picture. From
  // 20 on 11 units of it are left, but its whole length counts, so they stay apart.
  HostTrackInsertGap(track, 0, 1);
  ASSERT_EQ(Open('vide', nullptr, 20), kSuccess);
  EXPECT_EQ(Fetch(0).sampleDuration, 11u) << "the whole gap is too long";
}

TEST_F(SourcesTest, AShortGapMayLieBetweenTwoTracks) {
  const TestPictures one{.count = 1};
  AddPictureTrack(movie_.get(), one);
  // The first picture ends at 24 and the second begins at 25. The one unit between them goes to
  // the second, which lasts 25 instead of 24.
  HostTrackInsertGap(AddPictureTrack(movie_.get(), one), 0, 25);
  ASSERT_EQ(Open('vide'), kSuccess);
  EXPECT_EQ(Ask<i64>('frco'), 2);
  EXPECT_EQ(Fetch(24).sampleDuration, 25u);
}

TEST_F(SourcesTest, ATrackBringsItsMovieAlong) {
  const Track pictures = AddPictureTrack(movie_.get());
  const Track sound = AddSoundTrack(movie_.get(), TestTone(4410));
  // movie_ is empty from here on, so Open passes no movie and the source has to find it from the
  // track. Without a track as well there is nothing to go by. The local owner keeps the tracks
  // alive meanwhile.
  const OwnedMovie movie = std::move(movie_);
  for (const FourCC type : {'spit', 'spt1'}) {
    exporter_.Reset(HostComponentOpenDefault(type, 'MooV'));
    EXPECT_EQ(Open('vide', pictures), kSuccess);
    EXPECT_EQ(Open('soun', sound), kSuccess);
    EXPECT_EQ(Open('soun'), kBadParameter);
  }
}

// Its decompressor calls any description equivalent.
TEST_F(SourcesTest, DescriptionsOfAnotherSizeAreNotAlike) {
  const Track track =
      AddTrackOf(movie_.get(), 'vide', 600, TestImageDescription('rpza', 4, 4, 16), {{{1}, 60}});
  const Media media = HostTrackMedia(track);
  HostMediaEditsOpen(media);
  // The first of these is wider and gets a seed of its own. The second has the size of the track's
  // first description and differs in depth alone, so it shares seed 1.
  for (const i16 width : {8, 4})
    HostMediaAddSampleData(media, "", 1, 60, 0,
                           NewHandle(TestImageDescription('rpza', width, 4, 24)).Get(), 1, 0,
                           nullptr);
  HostTrackInsertMedia(track, 60, 60, 120, kNormalRate);
  ASSERT_EQ(Open('vide', track), kSuccess);
  EXPECT_EQ(Fetch(60).descriptionSeed, 2);
  EXPECT_EQ(FormatAt(60).width, 8);
  EXPECT_EQ(Fetch(120).descriptionSeed, 1);
}

TEST_F(SourcesTest, DrawsATrackThatIsTurnedOrMirrored) {
  constexpr i32 kOne = 0x10000;
  const Track track = AddPictureTrack(movie_.get());
  // A mere shift is still copied. Doubling is drawn unless 'opid' is on, while mirroring and
  // turning are drawn even then. The shifts of 32 and 24 bring the mirrored or turned picture back
  // to coordinates from 0 on.
  const struct {
    Matrix matrix;
    Bool8 scaledByExporter;
    bool rendered;
  } cases[] = {
      {{{{kOne, 0, 0}, {0, kOne, 0}, {5 * kOne, 0, kOne}}}, false, false},
      {{{{2 * kOne, 0, 0}, {0, kOne, 0}, {0, 0, kOne}}}, false, true},
      {{{{2 * kOne, 0, 0}, {0, kOne, 0}, {0, 0, kOne}}}, true, false},
      {{{{-kOne, 0, 0}, {0, kOne, 0}, {32 * kOne, 0, kOne}}}, true, true},
      {{{{0, kOne, 0}, {-kOne, 0, 0}, {24 * kOne, 0, kOne}}}, true, true},
  };
  for (const auto& [matrix, scaledByExporter, rendered] : cases) {
    StandInSetTrackMatrix(track, &matrix);
    Set('opid', scaledByExporter);
    ASSERT_EQ(Open('vide'), kSuccess);
    EXPECT_EQ(IsRendered(), rendered) << matrix.m[0][0] << " " << +scaledByExporter;
  }
  EXPECT_EQ(FormatAt(0).width, 24);
  EXPECT_EQ(FormatAt(0).height, 32);
}

TEST_F(SourcesTest, DrawsATrackOfWhichAPartIsHiddenOrThatIsTurnedAndDisabled) {
  constexpr i32 kOne = 0x10000;
  const Matrix turned{{{0, kOne, 0}, {-kOne, 0, 0}, {24 * kOne, 0, kOne}}};
  for (const FourCC type : {'spit', 'spt1'}) {
    SCOPED_TRACE(type);
    Dispose();
    exporter_.Reset(HostComponentOpenDefault(type, 'MooV'));
    movie_ = NewTestMovie();
    const Track track = AddPictureTrack(movie_.get());
    AddPictureTrack(movie_.get(), {.width = 8, .height = 8});
    const RegionHandle clip = HostRegionNew();
    const Rect middle{6, 8, 18, 24};
    HostRegionOfRect(clip, &middle);
    StandInSetTrackClip(track, clip);
    HostRegionRelease(clip);
    for (const bool isTurned : {false, true}) {
      if (isTurned) StandInSetTrackClip(track, nullptr);
      if (isTurned) StandInSetTrackMatrix(track, &turned);
      ASSERT_EQ(Open('vide', track), kSuccess);
      const std::vector<u8> shown = PictureAt(source_, 24);
      EXPECT_TRUE(IsRendered());
      // The clip hides a part but leaves the width at 32; the quarter turn makes the height of 24
      // the width.
      EXPECT_EQ(FormatAt(0).width, isTurned ? 24 : 32);

      // A track that is asked for itself is drawn though it is disabled, with the same picture as
      // before, and it must not be left enabled.
      HostTrackSetEnabled(track, false);
      ASSERT_EQ(Open('vide', track), kSuccess);
      EXPECT_TRUE(PictureAt(source_, 24) == shown);
      EXPECT_FALSE(HostTrackIsEnabled(track));
      HostTrackSetEnabled(track, true);
    }
  }
}

TEST_F(SourcesTest, PicturesMayBeReadInAnyOrderAndBesideAnotherSource) {
  constexpr i32 kOne = 0x10000;
  const std::pair<const char*, std::function<void(Movie)>> movies[] = {
      {"copied", [](Movie movie) { AddPictureTrack(movie); }},
      {"two tracks",
       [](Movie movie) {
         AddPictureTrack(movie);
         AddPictureTrack(movie, {.width = 8, .height = 8, .duration = 36});
       }},
      {"turned",
       [](Movie movie) {
         const Matrix turned{{{0, kOne, 0}, {-kOne, 0, 0}, {24 * kOne, 0, kOne}}};
         StandInSetTrackMatrix(AddPictureTrack(movie), &turned);
       }},
      {"differences", [](Movie movie) {
         // Pictures 0, 4 and 8 are key frames and the rest are marked as not, which matters when
         // the times go backwards.
         std::vector<TestSamples> samples;
         for (i32 i = 0; i < 10; ++i)
           samples.push_back(
               {TestPicture(32, 24, i), 24, 1, i % 4 ? u16{kSampleNotKeyFrame} : u16{}});
         AddTrackOf(movie, 'vide', 600, TestImageDescription('raw ', 32, 24, 24), samples);
       }}};
  for (const FourCC type : {'spit', 'spt1'})
    for (const FourCC choice : {0, 'vcom', 'opid', 'vgwr'})
      for (const auto& [name, fill] : movies) {
        SCOPED_TRACE(testing::Message() << type << ' ' << choice << ' ' << name);
        exporter_.Reset(HostComponentOpenDefault(type, 'MooV'));
        if (choice != 0) Set(choice, Bool8{1});
        movie_ = NewTestMovie();
        fill(movie_.get());
        HostMovieSetTimeValue(movie_.get(), 50);
        std::map<i32, std::vector<u8>> expected;
        for (i32 time = 0; time < 240; time += 40) {
          // A fresh source for each time gives a picture that no earlier fetch can have
          // influenced, to measure the others by.
          const DataSource alone = NewSource('vide');
          expected[time] = PictureAt(alone, time);
          Dispose(alone);
        }

        const DataSource one = NewSource('vide'), other = NewSource('vide');
        // The second source goes through the same six times in another order: 200, 80, 160, 0,
        // 120, 40. The first is then asked once more for its time, which shows whether the other's
        // fetch disturbed it.
        for (const i32 time : {0, 120, 40, 200, 80, 160}) {
          EXPECT_TRUE(PictureAt(one, time) == expected[time]) << time;
          EXPECT_TRUE(PictureAt(other, 200 - time) == expected[200 - time]) << time;
          EXPECT_TRUE(PictureAt(one, time) == expected[time]) << time << " again";
        }
        // Drawing must leave no trace in the client's movie: it has no draw target while both
        // sources are open nor afterwards, and its time is still 50.
        Port target = nullptr;
        HostMovieGetDrawTarget(movie_.get(), &target, nullptr);
        EXPECT_EQ(target, nullptr);
        Dispose(one);
        Dispose(other);
        HostMovieGetDrawTarget(movie_.get(), &target, nullptr);
        EXPECT_EQ(target, nullptr);
        EXPECT_EQ(HostMovieGetCurrentTime(movie_.get(), nullptr), 50);
      }
}

TEST_F(SourcesTest, WhatAClientChangesWhileASourceIsOpenStays) {
  const Track small = AddPictureTrack(movie_.get(), {.width = 8, .height = 8});
  const Track large = AddPictureTrack(movie_.get());
  const Bool8 no = 0;
  HostMovieObjectSetProperty(HostTrackMedia(small), 'trak', 'suff', 1, &no);
  ASSERT_EQ(Open('vide', small), kSuccess);
  Fetch(0);
  // The client's changes come after the source has opened and fetched. If the source put back the
  // state it had found then, the track would be enabled again and the time of 100 lost.
  HostTrackSetEnabled(large, false);
  HostMovieSetTimeValue(movie_.get(), 100);
  Fetch(24);
  EXPECT_FALSE(HostTrackIsEnabled(large));
  Dispose();
  EXPECT_EQ(HostMovieGetCurrentTime(movie_.get(), nullptr), 100);
}

TEST_F(SourcesTest, AnExportDoesNotChangeTheSourcesThatFollow) {
  const Matrix wide{{{0x20000, 0, 0}, {0, 0x10000, 0}, {0, 0, 0x10000}}};
  StandInSetTrackMatrix(AddPictureTrack(movie_.get()), &wide);
  ChooseVideo('jpeg');
  ASSERT_EQ(Export(movie_.get()), kSuccess);
  ASSERT_EQ(Open('vide'), kSuccess);
  // The track shows its 32 pixels at double width. The export must not leave the source set to
  // hand the scaling to an exporter, as 'opid' does.
  EXPECT_EQ(FormatAt(0).width, 64);
}

TEST_F(SourcesTest, DrawsOnlyTheTrackThatWasAskedForAndPutsAllBack) {
  const Track small =
      AddPictureTrack(movie_.get(), {.width = 8, .height = 8, .duration = 1, .timeScale = 7});
  const Track large = AddPictureTrack(movie_.get());
  const Bool8 no = 0;
  HostMovieObjectSetProperty(HostTrackMedia(small), 'trak', 'suff', 1, &no);
  HostMovieSetTimeValue(movie_.get(), 100);

  ASSERT_EQ(Open('vide', small), kSuccess);
  EXPECT_EQ(Ask<i64>('frco'), 10);
  // A picture lasts a seventh of a second, 85.7 units of 600, so counted that way picture 3 begins
  // at 257.1 and 260 falls just inside it.
  const ExportDataRequest frame = Fetch(260);
  ASSERT_EQ(frame.dataSize, 8u * 8 * 4);
  // A drawn pixel has four bytes with the colours in the last three, so the first is skipped to
  // compare it with a pixel of 24 bits.
  EXPECT_TRUE(std::ranges::equal(DataOf(frame).subspan(1, 3),
                                 std::span<const u8>(TestPicture(8, 8, 3)).first(3)));
  EXPECT_TRUE(HostTrackIsEnabled(large));

  Dispose();
  Port target = nullptr;
  HostMovieGetDrawTarget(movie_.get(), &target, nullptr);
  EXPECT_EQ(target, nullptr);
  EXPECT_EQ(HostMovieGetCurrentTime(movie_.get(), nullptr), 100);
}

TEST_F(SourcesTest, ReadsSoundFromTheRangesFirstFrameToItsLast) {
  const std::vector<i16> tone = TestTone(44100);
  AddSoundTrack(movie_.get(), tone);
  ASSERT_EQ(Open('soun', nullptr, 1, 200), kSuccess);
  EXPECT_EQ(Ask<u32>('apsr'), 44100u << 16);

  std::vector<u8> read;
  ExportDataRequest request;
  // Adding the number of frames to the time works because this source counts one unit a frame.
  for (i32 time = 0; source_.Fetch(time, request) == kSuccess; time += request.sampleCount)
    read.insert(read.end(), DataOf(request).begin(), DataOf(request).end());
  const auto* bytes = reinterpret_cast<const u8*>(tone.data());
  // One unit of the movie is 73.5 frames. The range from 1 to 201 begins at 73.5, rounded down to
  // 73, and ends at 14773.5, rounded up to 14774. A frame is four bytes.
  EXPECT_TRUE(std::ranges::equal(read, std::span(bytes + 4 * 73, bytes + 4 * 14774)));
}

TEST_F(SourcesTest, SoundEndsWithItsLastFrameHoweverCoarseMovieTimeIs) {
  // The sounds end within a unit of the movie: 44173 frames are 600.99 units of 600. A range that
  // ends earlier is cut at its own time, 9 * 4410 = 39690 or 598 * 73.5 = 43953 frames. One of 600
  // units would be 44100 frames, but with a sound of 44136 it takes in the 36 left over as well.
  const struct {
    i32 movieScale, frames, duration;
    bool hasLongerPictures;
    i32 framesExported;
  } cases[] = {{600, 44173, INT32_MAX, false, 44173}, {30, 45565, INT32_MAX, false, 45565},
               {10, 48505, INT32_MAX, false, 48505},  {10, 48505, 9, false, 39690},
               {600, 44136, 600, true, 44136},        {600, 44136, 598, true, 43953},
               {600, 44136, INT32_MAX, true, 44136}};
  ChooseVideo('jpeg');
  ChooseSound('twos', 1);
  for (const bool hasRecord : {false, true})
    for (const auto& range : cases) {
      SCOPED_TRACE(testing::Message() << range.movieScale << ' ' << range.duration << hasRecord);
      movie_ = NewTestMovie(range.movieScale);
      AddSoundTrack(movie_.get(), TestTone(range.frames, 1), 1);
      if (range.hasLongerPictures) AddPictureTrack(movie_.get(), {.count = 50});
      Set('regm', MovieExportRecord{nullptr, {{}, {}}, hasRecord, nullptr, nullptr});
      ASSERT_EQ(Export(movie_.get(), nullptr, 0, range.duration), kSuccess);

      const file_walk::Track sound = file_walk::Walk(file_).tracks.at(0);
      EXPECT_EQ(sound.mediaDuration, range.framesExported);
      EXPECT_EQ(sound.edits.at(0).duration, range.framesExported * 600 / 44100);
    }
}

TEST_F(SourcesTest, ShortFormsAreSmallAndOfAtMostTwoChannels) {
  const struct {
    FourCC form;
    i16 channels, expectedChannels;
    i32 rate;
    u32 expectedRate;
  } cases[] = {
      {'smec', 1, 1, 48000, 48000}, {'smss', 1, 2, 8000, 8000}, {'smec', 5, 2, 44100, 44100}};
  for (const auto& sound : cases) {
    Dispose();
    movie_ = NewTestMovie();
    AddSoundTrack(movie_.get(), TestTone(8000, sound.channels), sound.channels, sound.rate);
    // The exporter is kept from case to case, so the form that the second one switches on is
    // switched off here.
    Set('smss', Bool8{0});
    SwitchOn(sound.form);
    ASSERT_EQ(Open('soun'), kSuccess);
    EXPECT_EQ(Ask<u32>('apsr') >> 16, sound.rate == 48000 ? 48000u : 44100u);

    ExportDataRequest request{};
    request.timeScale = source_.timeScale;
    request.requestedSampleCount = 5000;
    ASSERT_EQ(source_.fetch(source_.refCon, &request), kSuccess);
    const auto& format = *static_cast<SoundFormatDesc*>(*request.description);
    EXPECT_EQ(request.sampleCount, 1024u);
    EXPECT_EQ(format.channels, sound.expectedChannels);
    EXPECT_EQ(format.sampleRate >> 16, sound.expectedRate);
  }
}

TEST_F(SourcesTest, UsesExportRecordsAsTheyAreAtTheFirstFetch) {
  AddSoundTrack(movie_.get(), TestTone(44100));
  std::vector<u8> block(100, 1);
  const MovieExportRecord record{nullptr, {{100, block.data()}, {}}, 1, nullptr, nullptr};
  Set('regm', record);
  for (const i32 start : {0, 150}) {
    ASSERT_EQ(Open('soun', nullptr, start, 300), kSuccess);
    Set('regm', record);
    block = {};
    Fetch(0);
    // The ranges end at 300 and 450, before the sound does at 600, so the record must not lengthen
    // them: 300 units stay 22050 frames.
    EXPECT_FALSE(Ask<Bool8>('adjd')) << "the range ends before the sound";
    EXPECT_EQ(Ask<TimeRecord>('dura').value, 22050);
  }
}

TEST_F(SourcesTest, ExportRecordsMayMakeTheSoundLonger) {
  const i32 second = 600;
  Set('regm', MovieExportRecord{nullptr, {{}, {}}, 1, nullptr, nullptr});
  for (const i32 start : {0, 300}) {
    movie_ = NewTestMovie();
    const Track track = AddSoundTrack(movie_.get(), TestTone(44100));
    ASSERT_EQ(Open('soun', nullptr, start), kSuccess);
    EXPECT_FALSE(Ask<Bool8>('adjd'));
    // The stand-in's reader only keeps the record, so it is the track that adds the echo.
    ASSERT_EQ(HostTrackInsertMedia(track, second, 0, 22050, kNormalRate), kSuccess);
    Fetch(0);
    EXPECT_TRUE(Ask<Bool8>('adjd'));
    // The added half second makes 66150 frames in all. A start at 300 takes off 300 * 147 / 2 =
    // 22050 of them, 147 / 2 being the 73.5 frames of a unit.
    EXPECT_EQ(Ask<TimeRecord>('dura').value, 66150 - start * 147 / 2);
  }
}

TEST_F(SourcesTest, TextComesSampleBySampleFromWhereItsTrackBegins) {
  const Track pictures = AddPictureTrack(movie_.get());
  const std::vector<u8> description{16, 0, 0, 0, 't', 'x', 'e', 't', 0, 0, 0, 0, 0, 0, 0, 0};
  const Track text =
      AddTrackOf(movie_.get(), 'text', 100, description, {{{'a'}, 10}, {{'b', 'c'}, 30}});
  // 60 units of the movie are 10 of the text's 100 a second. So the first sample lasts from 10 to
  // 20 and the second from 20 to 50.
  HostTrackInsertGap(text, 0, 60);
  const exporting::Selection all{movie_.get(), nullptr, 0, INT32_MAX};

  exporting::OwnedSource source;
  // With true, the text has to be one that another track refers to by 'chap', and it may be
  // disabled. Until that reference is made there is none, and with false the disabled track is not
  // found.
  EXPECT_EQ(OpenTextSource(all, true, NoSettings, source), kNoTrack);
  StandInAddTrackReference(pictures, 'chap', text);
  HostTrackSetEnabled(text, false);
  EXPECT_EQ(OpenTextSource(all, false, NoSettings, source), kNoTrack);
  ASSERT_EQ(OpenTextSource(all, true, NoSettings, source), kSuccess);
  Use(source);

  ExportDataRequest request;
  // In the gap there is no text yet, so the source answers with the time to ask for next.
  EXPECT_EQ(direct_.Fetch(0, request), exporting::kAskAgainLater);
  EXPECT_EQ(request.requestedTime, 10);
  ASSERT_EQ(direct_.Fetch(20, request), kSuccess);
  EXPECT_EQ(std::tuple(request.dataSize, request.sampleDuration), std::tuple(2u, 30u));
  EXPECT_EQ(direct_.Fetch(50, request), kEndOfData);
}

TEST_F(SourcesTest, ChapterPicturesCanBeTakenAloneOrLeftOut) {
  using Chapters = exporting::VideoChoice::ChapterPictures;
  const Track film = AddPictureTrack(movie_.get(), {.width = 8, .height = 8});
  StandInAddTrackReference(film, 'chap', AddPictureTrack(movie_.get()));
  // Enabled together, the two tracks are drawn as one picture, 32 wide and 32 bits deep. With one
  // of them left out the other is copied at its own width and 24 bits.
  for (const auto& [chapters, width, depth] : {std::tuple(Chapters::kAsEnabled, 32, 32),
                                               {Chapters::kAlone, 32, 24},
                                               {Chapters::kHidden, 8, 24}}) {
    exporting::OwnedSource source;
    ASSERT_EQ(exporting::OpenVideoSource({movie_.get(), nullptr, 0, 600},
                                         {.chapterPictures = chapters}, NoSettings, source),
              kSuccess);
    Use(source);
    ExportDataRequest request;
    ASSERT_EQ(direct_.Fetch(0, request), kSuccess);
    EXPECT_EQ(DescriptionOf(request.description).width, width);
    EXPECT_EQ(DescriptionOf(request.description).depth, depth);
  }
}

TEST_F(SourcesTest, KnowsTheLargestPacketAmongSoundTracks) {
  u32 frames = 0;
  AddSoundTrack(movie_.get(), TestTone(100));
  ASSERT_EQ(exporting::GetLargestPacketFrames(movie_.get(), frames), kSuccess);
  EXPECT_EQ(frames, 1u);
  // One packet here holds 64 frames in 34 bytes, while the first track's count as one frame each.
  // The answer has to be the largest among the tracks, not that of the first.
  AddTrackOf(movie_.get(), 'soun', 8000, TestSoundDescription('ima4', 1, 16, 8000),
             {{std::vector<u8>(34), 1, 64}});
  ASSERT_EQ(exporting::GetLargestPacketFrames(movie_.get(), frames), kSuccess);
  EXPECT_EQ(frames, 64u);
}

}  // namespace
