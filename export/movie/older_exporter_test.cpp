/*
 * Runs the exporter of type 'spt1' on small movies and checks its properties, the frames that its
 * video source gives, and that its files hold the same samples as those of 'spit'. The fixture's
 * movie starts empty and the tests add the tracks they need. Some tests export a file and read it
 * back; others take a data source from the exporter and question it directly, which they must
 * dispose of through the same exporter.
 */
#include "export/data_source.h"
#include "export/export_testing.h"
#include "host/image_records.h"

// The movie exporter on the older sound path, beside the other.

namespace {

class OlderExporterTest : public ExportTest {
 protected:
  void SetUp() override {
    ExportTest::SetUp();
    Use('spt1');
    movie_ = NewTestMovie();
  }
  void TearDown() override {
    movie_.reset();
    ExportTest::TearDown();
  }
  // Opens a new component, so switches and settings made on the one before are gone and have to be
  // set again after this call.
  void Use(FourCC type, u32 rate = 44100) {
    exporter_.Reset(HostComponentOpenDefault(type, 'MooV'));
    ChooseVideo('jpeg');
    ChooseSound('twos', 2, rate);
  }

  // The codec type of the frames that its source gives; 0 without a source.
  FourCC FrameType(Track track = nullptr, i16* width = nullptr) {
    exporting::DataSource source{'vide', 600};
    if (CallMovieExporterNewGetDataProc(Exporter(), 'vide', nullptr, movie_.get(), track, 0, 600,
                                        &source.property, &source.fetch,
                                        &source.refCon) != kSuccess)
      return 0;
    Fixed ownWidth = 0;
    ExportDataRequest frame;
    // The source does not tell a width as a property, so the size can be learned just from the
    // description that comes with a frame.
    EXPECT_NE(source.Ask('swid', &ownWidth), kSuccess);
    EXPECT_EQ(source.Fetch(0, frame, exporting::DataSource::kTimesOnly), kSuccess);
    // A copy, which is why it can still be read once the source has been disposed of.
    const ImageFormatDesc format = DescriptionOf(frame.description);
    CallMovieExporterDisposeGetDataProc(Exporter(), source.property, source.fetch, source.refCon);
    if (width) *width = format.width;
    return format.codecType;
  }

  OwnedMovie movie_;
};

TEST_F(OlderExporterTest, HasFewerPropertiesAndKeepsToItsPath) {
  for (const auto& [id, value] : {std::pair('smec', 1), {'smsc', 1}, {'smss', 0}}) {
    // Neither 0 nor 1, so that the check of the value fails if nothing was stored.
    Bool8 on = 7;
    EXPECT_EQ(CallComponentGetProperty(Exporter(), 'spit', id, 1, &on, nullptr), kSuccess);
    EXPECT_EQ(on, value);
    // A fixed property refuses even the value it already has.
    EXPECT_EQ(Set(id, on), kPropertyNotSettable);
  }
  EXPECT_EQ(Set('hrau', Bool8{0}), kPropertyUnknown);
  EXPECT_EQ(Set('tmpd', TmpdRecord{}), kPropertyUnknown);
  EXPECT_EQ(Set('dint', Bool8{1}), kSuccess);
}

// Frames in 'raw ' are the track's own samples; 'BGRA' means that the movie was drawn. One plain
// track is copied, a doubled one is drawn, a chosen size brings the copy back, and a second track
// ends it.
TEST_F(OlderExporterTest, CopiesOnlyAnUntouchedSingleTrack) {
  EXPECT_EQ(FrameType(), 0u);
  const Track small = AddPictureTrack(movie_.get(), {.width = 8, .height = 8});
  EXPECT_EQ(FrameType(), FourCC{'raw '});
  const Matrix doubled{{{0x20000, 0, 0}, {0, 0x20000, 0}, {0, 0, 0x10000}}};
  StandInSetTrackMatrix(small, &doubled);
  EXPECT_EQ(FrameType(), FourCC{'BGRA'});
  // The bytes are 4.0 as a big-endian 16.16 number. The doubled matrix is still in place here.
  SetAtom('vide', 'wdth', {0, 4, 0, 0});
  SetAtom('vide', 'hegt', {0, 4, 0, 0});
  EXPECT_EQ(FrameType(), FourCC{'raw '});
  AddPictureTrack(movie_.get());
  EXPECT_EQ(FrameType(), FourCC{'BGRA'});

  // The second sample is marked as no key frame, which is enough for drawing even though this
  // track alone is asked for.
  const std::vector<u8> picture = TestPicture(6, 6, 0);
  const Track withDifferences =
      AddTrackOf(movie_.get(), 'vide', 600, TestImageDescription('raw ', 6, 6, 24),
                 {{picture, 24}, {picture, 24, 1, kSampleNotKeyFrame}});
  i16 width = 0;
  EXPECT_EQ(FrameType(withDifferences, &width), FourCC{'BGRA'});
  EXPECT_EQ(width, 6) << "the other tracks are not drawn";
}

// The gap of 450 units adds 0.75 seconds, or 33075 sample frames, to the 44100 of the tone. That
// makes 77175 of 4 bytes, so the silence has to be written out by both exporters.
TEST_F(OlderExporterTest, WritesTheSamplesThatTheOtherWrites) {
  AddPictureTrack(movie_.get());
  HostTrackInsertGap(AddSoundTrack(movie_.get(), TestTone(44100)), 300, 450);
  HostTrackCreateMedia(HostMovieAddTrack(movie_.get(), 0, 0, kFullVolume), 'soun', 44100, nullptr,
                       0);  // and one that holds nothing
  const auto samples = [&] {
    EXPECT_EQ(Export(movie_.get()), kSuccess);
    const file_walk::File file = file_walk::Walk(file_);
    return std::pair(file.Bytes(file.tracks.at(0)), file.Bytes(file.tracks.at(1)));
  };
  const auto older = samples();
  Use('spit');
  const auto newer = samples();
  EXPECT_EQ(older.first.size(), 4u * 77175);
  EXPECT_TRUE(older == newer);
  // The newer exporter can be switched to the path through the sound exporter, and its samples
  // must not change by that.
  SwitchOn('smsc');
  EXPECT_TRUE(samples() == newer);
}

// Slides of five seconds under sound of one.
TEST_F(OlderExporterTest, ARangeBehindTheSoundLastsAsLongAsItWasAsked) {
  // The range from 1200 to 1800 lies inside the first slide, which ends at 3000, while the sound
  // is over at 600. The empty sound must neither shorten the file nor upset the progress reports.
  AddPictureTrack(movie_.get(), {.count = 3, .duration = 3000});
  AddSoundTrack(movie_.get(), TestTone(44100));
  for (const FourCC type : {'spt1', 'spit'}) {
    Use(type);
    // Has an effect on 'spit' alone; 'spt1' refuses it, as the switch is on there and fixed.
    Set('smsc', Bool8{1});
    ProgressLog progress;
    CallMovieExporterSetProgressProc(Exporter(), ProgressLog::Proc, &progress);
    ASSERT_EQ(Export(movie_.get(), nullptr, 1200, 600), kSuccess);
    EXPECT_EQ(file_walk::Walk(file_).duration, 600u);
    progress.ExpectOneRun();
  }
}

TEST_F(OlderExporterTest, ItsVideoTellsWhetherSamplesMayBeSkipped) {
  AddPictureTrack(movie_.get());
  for (const auto& [skips, status] : {std::pair(Bool8{1}, kBadParameter), {Bool8{0}, kSuccess}}) {
    Set('skip', skips);
    exporting::DataSource source{'vide', 600};
    ASSERT_EQ(CallMovieExporterNewGetDataProc(Exporter(), 'vide', nullptr, movie_.get(), nullptr, 0,
                                              600, &source.property, &source.fetch, &source.refCon),
              kSuccess);
    // The answer is stored even when the status is kBadParameter, so it starts as 2, which neither
    // case gives.
    Bool8 answer = 2;
    EXPECT_EQ(source.Ask('mpso', &answer), status);
    EXPECT_EQ(answer, skips);
    CallMovieExporterDisposeGetDataProc(Exporter(), source.property, source.fetch, source.refCon);
  }
}

// At 22254 samples a second, one of 600 units holds 37.09 samples, so borders between pieces of
// sound fall between samples. The tolerance of 12 in 66762 is less than a single unit.
TEST_F(OlderExporterTest, RepeatsNoSoundWhereItsRateDoesNotFitTheMoviesScale) {
  AddSoundTrack(movie_.get(), TestTone(3 * 22254, 2, 22254), 2, 22254);
  Use('spt1', 22254);
  ASSERT_EQ(Export(movie_.get()), kSuccess);
  EXPECT_NEAR(file_walk::Walk(file_).tracks.at(0).mediaDuration, 3 * 22254, 12);
}

TEST_F(OlderExporterTest, NoFailureLeavesATraceOrChangesTheMovie) {
  AddPictureTrack(movie_.get(), {.count = 1});
  AddSoundTrack(movie_.get(), TestTone(1000));
  HostMovieSetTimeValue(movie_.get(), 7);
  ExpectFailuresLeaveNoTrace([&] { return Export(movie_.get()); });
  EXPECT_EQ(HostMovieGetCurrentTime(movie_.get(), nullptr), 7);
}

}  // namespace
