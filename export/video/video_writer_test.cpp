/*
 * Runs whole exports from scripted sources or small movies into a file, then walks that file and
 * checks its samples, durations, chunks, descriptions and headers. Written adds a source, exports
 * and leaves the result in written_, from which the bytes of samples are read afterwards;
 * NumbersIn does the same for pictures that carry their number in the first byte. Tests on
 * BothRoads run twice, once with 'vseq' set and once without. A source stays with its exporter
 * until it is taken out, so tests that call Written for several cases mostly open a new exporter
 * in between.
 */
#include "codecs/jpeg/decoder_testing.h"
#include "export/export_testing.h"
#include "host/atom_containers.h"
#include "host/images.h"
#include "host/offscreens.h"
#include "host/sessions.h"
#include "settings/scripted_compressor_testing.h"
#include "support/byte_order.h"
#include "support/scope_exit.h"

// Video from a client's data source to the file, on both roads.

namespace {

using settings::MpesRecord;
using settings::TprlRecord;

class VideoExportTest : public ExportTest {
 protected:
  file_walk::Track Written(ScriptedSource& source) {
    EXPECT_EQ(source.AddTo(Exporter()), kSuccess);
    EXPECT_EQ(ExportSources(), kSuccess);
    written_ = file_walk::Walk(file_);
    return written_.tracks.at(0);
  }
  // The bytes come from written_, so the sample has to belong to the file that was walked last.
  f64 ErrorOfJpeg(const file_walk::Sample& sample, const std::vector<u8>& rgb) const {
    return MeanDifference(DecodeJpeg(written_.Bytes(sample)).rgb, rgb);
  }
  std::vector<u8> NumbersIn(TimedPictures& film) {
    EXPECT_EQ(film.AddTo(Exporter()) | ExportSources(), kSuccess);
    written_ = file_walk::Walk(file_);
    std::vector<u8> numbers;
    for (const file_walk::Sample& sample : written_.tracks.at(0).samples)
      numbers.push_back(written_.Bytes(sample).at(0));
    return numbers;
  }
  static std::vector<u32> Durations(const file_walk::Track& track) {
    std::vector<u32> durations;
    for (const file_walk::Sample& sample : track.samples) durations.push_back(sample.duration);
    return durations;
  }

  // Adds such an extension to an image description.
  static void Describe(std::vector<u8>& description, FourCC id, const std::vector<u32>& values) {
    // The extension makes the description longer, so it is added in a handle of its own, whose
    // contents then replace the vector.
    const OwnedHandle described = NewHandle(description);
    ASSERT_EQ(
        HostImageDescSetProperty(described.Get(), 'idsc', id,
                                 static_cast<u32>(values.size() * sizeof(u32)), values.data()),
        kSuccess);
    const std::span<const u8> bytes = HandleBytes(described.Get());
    description = {bytes.begin(), bytes.end()};
  }

  file_walk::File written_;
};

// The simplest client has pictures, and knows no answer.
TEST_F(VideoExportTest, PicturesForWhichNobodyNamesACodecAreCopied) {
  for (const FourCC type : {'spit', 'spt1'}) {
    exporter_.Reset(HostComponentOpenDefault(type, 'MooV'));
    ScriptedSource source = ScriptedSource::Pictures({.count = 2});
    const file_walk::Track track = Written(source);
    ASSERT_EQ(track.samples.size(), 2u);
    for (const i32 number : {0, 1})
      EXPECT_TRUE(written_.Bytes(track.samples[number]) == source.samples[number].bytes);
  }
}

TEST_F(VideoExportTest, AClientTakesItsPicturesOutAgain) {
  ScriptedSource first = ScriptedSource::Pictures(),
                 second = ScriptedSource::Pictures({.count = 2});
  Written(first);
  // The exporter stays the same, so one track in the second file shows that the first source is
  // really gone.
  EXPECT_EQ(first.TakeOutOf(Exporter()), kSuccess);
  EXPECT_EQ(Written(second).samples.size(), 2u);
  EXPECT_EQ(written_.tracks.size(), 1u);
}

TEST_F(VideoExportTest, AClientThatTellsItsLengthIsAskedOnceBehindItsEnd) {
  ScriptedSource still = ScriptedSource::Pictures({.count = 1, .duration = 1200});
  EXPECT_EQ(Written(still.TellDuration()).samples.size(), 1u);
  // The two times are 0 and the end at 1200. FillRange, which would look at the last unit once
  // more, returns early for a client's own source.
  EXPECT_EQ(still.askedTimes.size(), 2u);
}

// Just before their ends, which were cut off, the client hands them over once more.
TEST_F(VideoExportTest, EachPictureOfAClientIsThereOnceThoughItsTimesAreCutOff) {
  TimedPictures recorded{{0, 0.4, 0.4507, 0.4902, 0.5309, 0.9006, 1.5}};
  EXPECT_EQ(NumbersIn(recorded), CountingBytes(0, 6));
}

TEST_F(VideoExportTest, ASlideOfAClientEndsWhereTheNextOneBegins) {
  for (const auto tells : {TimedPictures::kBeginAndDuration, TimedPictures::kDuration}) {
    TimedPictures slides{{0, 0.5504, 1.9175, 2.4337, 3.0651}, INT32_MAX, tells};
    EXPECT_EQ(NumbersIn(slides), CountingBytes(0, 4)) << tells;
  }
}

TEST_F(VideoExportTest, RecordersLoseNoChangeBehindACaptureWithoutOne) {
  TimedPictures recorded{.begins = {}, .tells = TimedPictures::kWhatIsLeft, .equalEach = 3};
  for (i32 capture = 0; capture <= 60; ++capture) recorded.begins.push_back(capture / 30.0);
  std::vector<u8> changes = CountingBytes(0, 60);
  // Captures 2, 5, 8 and so on show nothing new. Of the 61 captures, 20 are such, and 41 changes
  // remain to be found.
  std::erase_if(changes, [](u8 capture) { return capture % 3 == 2; });
  std::vector<u8> shown = NumbersIn(recorded);
  // A picture may be shown for several frames in a row, so repeats are folded together; only a
  // change that is lost or out of order fails the test.
  shown.erase(std::ranges::unique(shown).begin(), shown.end());
  EXPECT_EQ(shown, changes);
}

// The parameter says whether the sequence road is taken.
class BothRoads : public VideoExportTest, public testing::WithParamInterface<bool> {
 protected:
  void SetUp() override {
    VideoExportTest::SetUp();
    Set('vseq', Bool8{GetParam()});
  }
};
INSTANTIATE_TEST_SUITE_P(Export, BothRoads, testing::Bool(),
                         [](const auto& info) { return info.param ? "Sequence" : "Session"; });

TEST_P(BothRoads, ASideThatNobodyChoseIsTheSources) {
  ScriptedSource source = ScriptedSource::Pictures({.width = 32, .height = 24, .count = 1});
  // Only the width is answered, so the height of 24 has to come from the source's pictures.
  source.Compress('jpeg').Answer('wdth', Fixed{16 << 16});
  const file_walk::Track track = Written(source);
  const DecodedJpeg picture = DecodeJpeg(written_.Bytes(track.samples.at(0)));
  EXPECT_EQ(std::pair(picture.width, picture.height), std::pair(16, 24));
}

TEST_P(BothRoads, CompressesEveryFrameIntoChunksOfItsRoad) {
  ScriptedSource source = ScriptedSource::Pictures({.count = 40, .duration = 20});
  const file_walk::Track track = Written(source.Compress('jpeg'));
  ASSERT_EQ(track.samples.size(), 40u);
  EXPECT_EQ(track.descriptions.size(), 1u);
  EXPECT_EQ(track.mediaDuration, 800u);

  std::map<u32, int> perChunk;
  for (const file_walk::Sample& sample : track.samples) ++perChunk[sample.chunk];
  std::vector<int> counts;
  for (const auto& [chunk, count] : perChunk) counts.push_back(count);
  // At 600 units a second and 20 a frame, 15 frames fill the half second of a sequence's chunk and
  // 30 the full second of a session's. The last 10 frames go out when the track is finished.
  EXPECT_EQ(counts, (GetParam() ? std::vector{15, 15, 10} : std::vector{30, 10}));
  for (const i32 number : {0, 17, 39})
    EXPECT_LT(ErrorOfJpeg(track.samples[number], TestPicture(32, 24, number)), 4);
}

// Its first picture lasts longer than a turn, at whose end the session has handed out none yet.
TEST_P(BothRoads, ABackgroundStaysBehindTheFilmThatIsAddedAfterIt) {
  ScriptedSource background = ScriptedSource::Pictures({.width = 64, .count = 2, .duration = 600}),
                 film = ScriptedSource::Pictures({.count = 50});
  film.Compress('jpeg');
  // The background is added here and the film by Written, so both are exported in one go, with the
  // background in front.
  background.Compress('jpeg').AddTo(Exporter());
  Written(film);
  std::vector<u32> widths;
  for (const file_walk::Track& track : written_.tracks)
    widths.push_back(LoadBig<u32>(&track.descriptions.at(0)[32]) >> 16);
  EXPECT_EQ(widths, (std::vector<u32>{64, 32}));
}

TEST_P(BothRoads, ScalesAndFollowsANewDescription) {
  ScriptedSource source = ScriptedSource::Pictures({.width = 64, .height = 48, .count = 2});
  source.descriptions.push_back(TestImageDescription('raw ', 32, 24, 24));
  // The third sample belongs to the second description and already has the size of the output, so
  // it can be compared without any scaling.
  source.samples.push_back({TestPicture(32, 24, 2), 24, 1, 1});
  source.Compress('jpeg').Answer('wdth', 32 << 16).Answer('hegt', 24 << 16);
  const file_walk::Track track = Written(source);
  ASSERT_EQ(track.samples.size(), 3u);
  EXPECT_EQ(DecodeJpeg(written_.Bytes(track.samples[0])).width, 32);
  EXPECT_LT(ErrorOfJpeg(track.samples[2], TestPicture(32, 24, 2)), 4);
}

TEST_P(BothRoads, AFrameRateChoosesTheFrames) {
  ScriptedSource source = ScriptedSource::Pictures({.count = 6, .duration = 20});
  source.Compress('jpeg').Answer('tprl', TprlRecord{0, 12 << 16, 0});
  // At 12 a second a frame lasts 50 of 600 units. The six pictures end at 120, so frames are
  // fetched at 0, 50 and 100, and the question at 150 finds the end. The last frame keeps its full
  // length although the source is over by then.
  EXPECT_EQ(Durations(Written(source)), (std::vector<u32>{50, 50, 50}));
  EXPECT_EQ(source.askedTimes, (std::vector{0, 50, 100, 150}));
}

TEST_P(BothRoads, AFrameRateKeepsPicturesThatComeEarlyOrLate) {
  // The pictures begin at 0, 2900, 6100, 8900 and 12000, the frames at multiples of 3000. Picture
  // 2 is thus 100 units late for the frame at 6000, and must be taken there all the same, instead
  // of picture 1 for a second time.
  ScriptedSource source = ScriptedSource::Pictures({.count = 5, .timeScale = 90'000});
  for (i32 number = 0; const u32 duration : {2900, 3200, 2800, 3100, 3000})
    source.samples[number++].duration = duration;
  source.Compress('jpeg').Answer('tprl', TprlRecord{0, 30 << 16, 0});
  const file_walk::Track track = Written(source);
  ASSERT_EQ(Durations(track), std::vector<u32>(5, 3000));
  for (i32 number = 0; number < 5; ++number)
    EXPECT_LT(ErrorOfJpeg(track.samples[number], TestPicture(32, 24, number)), 4) << number;
}

TEST_P(BothRoads, ATrackOfNoChosenSizeIsShownLikeItsSource) {
  ScriptedSource source = ScriptedSource::Pictures({.width = 64, .height = 16, .count = 1});
  // The pixels are 64 x 16, but the source calls itself 64 x 32, and the track header has to
  // follow what it says. Bytes 76 and 80 of 'tkhd' hold the width and height in 16.16.
  source.Compress('jpeg').Answer('swid', 64 << 16).Answer('shgt', 32 << 16);
  const std::vector<u8> header = Written(source).atoms.at("tkhd");
  EXPECT_EQ(LoadBig<u32>(&header[76]) >> 16, 64u);
  EXPECT_EQ(LoadBig<u32>(&header[80]) >> 16, 32u);

  const std::vector<u8> chosen = Written(source.Answer('wdth', 32 << 16)).atoms.at("tkhd");
  // With a chosen frame width and no track width, TrackSize takes the frame's 32 rather than the
  // source's 64.
  EXPECT_EQ(LoadBig<u32>(&chosen[76]) >> 16, 32u) << "as wide as its frames";
}

// The limit of a codec whose level nobody knows.
TEST_P(BothRoads, TheHighestFrameRateKeepsTheSourcesFrames) {
  ScriptedSource source = ScriptedSource::Pictures({.count = 4, .duration = 20});
  for (const Fixed highest : {0x7FFF0000, 0x7FFF}) {
    // ResolvedRate turns both values into 0 for a codec other than 'avc1', so the durations of the
    // samples stand.
    source.Compress('jpeg').Answer('tprl', TprlRecord{0, highest, 0});
    EXPECT_EQ(Durations(Written(source)), std::vector<u32>(4, 20));
    // A new exporter knows nothing of 'vseq', so the road has to be chosen again with it.
    exporter_.Reset(HostComponentOpenDefault('spit', 'MooV'));
    Set('vseq', Bool8{GetParam()});
  }
}

TEST_P(BothRoads, AFrameRateAboveTheTimeScaleKeepsEveryFrame) {
  // At 60 a second a frame would last 0.83 units of this scale. It cannot be shorter than one
  // unit, which is just what each sample lasts.
  ScriptedSource source = ScriptedSource::Pictures({.count = 6, .duration = 1, .timeScale = 50});
  source.Compress('jpeg').Answer('tprl', TprlRecord{0, 60 << 16, 0});
  EXPECT_EQ(Durations(Written(source)), std::vector<u32>(6, 1));
}

// 29.97 a second, cut and rounded to 16.16.
TEST_P(BothRoads, AFilmOfNtscKeepsItsFramesAtItsOwnRate) {
  for (const Fixed ntsc : {0x1DF852, 0x1DF854})
    for (const auto& [rate, highest] : {std::pair(ntsc, 0), {0, ntsc}}) {
      SCOPED_TRACE(testing::Message() << rate << ' ' << highest);
      ScriptedSource source =
          ScriptedSource::Pictures({.count = 5, .duration = 1001, .timeScale = 30000});
      source.Compress('jpeg').Answer('tprl', TprlRecord{0, rate, 0}).Answer('mfra', highest);
      EXPECT_EQ(Durations(Written(source)), std::vector<u32>(5, 1001));
      exporter_.Reset(HostComponentOpenDefault('spit', 'MooV'));
      Set('vseq', Bool8{GetParam()});
    }
}

TEST_P(BothRoads, ADroppedFrameLengthensTheOneBefore) {
  ScriptedCompressor::Register();
  // The number of frames asked for so far is odd for the first, third and fifth, which differ from
  // the one before. The second and fourth are reported as equal and dropped, so two kept frames
  // grow from 24 to 48 units, and the fifth stays at 24.
  ScriptedCompressor::script = [](const auto&) {
    return ScriptedCompressor::Frame{
        .similarity = static_cast<u8>(ScriptedCompressor::asked.size() % 2 ? 0 : 255)};
  };
  ScriptedSource source = ScriptedSource::Pictures({.count = 5});
  source.Compress('test').Answer('tprl', TprlRecord{512, 0, 0});
  EXPECT_EQ(Durations(Written(source)), (std::vector<u32>{48, 48, 24}));
}

TEST_P(BothRoads, FailsWithItsCodecOrAShortFrameAndLeavesNoFile) {
  ScriptedCompressor::Register();
  ScriptedCompressor::script = [](const auto&) {
    // The third frame fails with the status that otherwise marks the end of a source. Coming from
    // the codec it must not pass for a regular end with a file cut short, so the export has to
    // return an error.
    return ScriptedCompressor::Frame{.status = ScriptedCompressor::asked.size() == 3 ? kEndOfData
                                                                                     : kSuccess};
  };
  ScriptedSource source = ScriptedSource::Pictures();
  source.Compress('test').AddTo(Exporter());
  EXPECT_LT(ExportSources(), 0);
  // The source is still added to the exporter, so changing its answers is enough for the next
  // export.
  source.Compress('none');
  EXPECT_EQ(ExportSources(), kCodecCannotDo);
  // A picture of 32 x 24 pixels with three bytes each needs 2304 bytes, so 2000 are too few.
  source.Compress('jpeg').samples[4].bytes.resize(2000);
  EXPECT_LT(ExportSources(), 0);
  EXPECT_EQ(FilesInFolder(), 0u);
}

TEST_P(BothRoads, RendersTheFilterOfTheSettingsOverEachFrame) {
  // The effect is a lambda without captures, handed over as a plain function, and can reach the
  // list only because it is static. A static list also outlives the test, so it is emptied before
  // each of the two roads.
  static std::vector<std::pair<i64, i32>> times;
  times.clear();
  StandInMakeEffect(
      'nega',
      [](const PixMap* picture, const FrameTimeRecord* time, const void*, u32, void*) {
        times.emplace_back(time->value, time->scale);
        for (u8& byte : std::span(static_cast<u8*>(picture->base),
                                  HostPixmapRowBytes(picture) * picture->bounds.bottom))
          byte = ~byte;
        return kSuccess;
      },
      nullptr);
  // The effect is registered beyond this test's objects, so it is withdrawn however the test ends,
  // even by a failed assertion.
  const ScopeExit forget([] { StandInMakeEffect('nega', nullptr, nullptr); });
  ChooseVideo('jpeg');
  {
    const OwnedHandle atoms = SettingsAtoms();
    Atom effect = 0;
    // The effect goes into the exporter's own 'vide' settings, and its type has to stand in a
    // 'what' atom: AskCompression discards a filter for which no type is found.
    HostAtomAddChild(atoms.Get(), HostAtomNthChildOfType(atoms.Get(), 0, 'vide', 1), 'effe', 1, 0,
                     0, nullptr, &effect);
    HostAtomAddChild(atoms.Get(), effect, 'what', 1, 0, 4, "nega");
    ASSERT_EQ(CallMovieExporterSetSettings(Exporter(), atoms.Get()), kSuccess);
  }
  const OwnedMovie movie = NewTestMovie();
  AddPictureTrack(movie.get(), {.count = 2});
  ExpectFailuresLeaveNoTrace([&] {
    // The list is emptied inside the export, so that only the times of the last run are compared.
    times.clear();
    return Export(movie.get());
  });
  // Each time is the frame's position on a scale of the whole duration: two pictures of 24 units
  // make 48, and the second begins halfway.
  EXPECT_EQ(times, (std::vector<std::pair<i64, i32>>{{0, 48}, {24, 48}}));

  std::vector<u8> negative = TestPicture(32, 24, 1);
  for (u8& byte : negative) byte = ~byte;
  written_ = file_walk::Walk(file_);
  EXPECT_LT(ErrorOfJpeg(written_.tracks[0].samples[1], negative), 4);
}

TEST_F(VideoExportTest, AFilterLeavesBarsCutsAndEdgesToTheSession) {
  // The effect leaves its picture as it is, so an export with it must look like one without,
  // whatever bars, cuts or hidden edges are asked for.
  StandInMakeEffect(
      'same',
      [](const PixMap*, const FrameTimeRecord*, const void*, u32, void*) { return kSuccess; },
      nullptr);
  const ScopeExit forget([] { StandInMakeEffect('same', nullptr, nullptr); });
  OwnedHandle effect;
  HostAtomContainerCreate(effect.Out());
  HostAtomAddChild(effect.Get(), 0, 'what', 1, 0, 4, "same");

  const TestPictures oneWide{.width = 64, .height = 16, .count = 1};
  ScriptedSource plain = ScriptedSource::Pictures(oneWide),
                 compressed = ScriptedSource::Pictures(oneWide);
  // The compressed twin is made by exporting the plain picture at a high quality, before either
  // gets its extensions. This way both sources show the same picture, and the loops below cover
  // raw and compressed input alike.
  compressed.samples[0].bytes = written_.Bytes(Written(plain.Compress('jpeg', 1023)).samples.at(0));
  compressed.descriptions = {TestImageDescription('jpeg', 64, 16, 24)};
  for (ScriptedSource* const source : {&plain, &compressed}) {
    Describe(source->descriptions[0], 'clap', {40, 1, 12, 1, 4, 1, 0, 1});
    Describe(source->descriptions[0], 'pasp', {4, 3});
  }
  const std::pair<FourCC, FourCC> modes[] = {{0, 'lett'},      {0, 'trim'},      {'prod', 'lett'},
                                             {'clea', 'lett'}, {'clea', 'trim'}, {'clea', 0}};
  for (ScriptedSource* const source : {&plain, &compressed})
    for (const auto& [aperture, scaling] : modes) {
      SCOPED_TRACE(testing::Message() << aperture << ' ' << scaling);
      source->Compress('jpeg').Answer('wdth', 32 << 16).Answer('hegt', 32 << 16);
      // Clearing the handles takes away the filter of the round before, so that the expected
      // picture is made without one. The filter is put in only after that, for the picture that is
      // compared.
      source->Answer('srap', aperture).Answer('scam', scaling).handles.clear();
      const auto picture = [&] {
        exporter_.Reset(HostComponentOpenDefault('spit', 'MooV'));
        const file_walk::Track track = Written(*source);
        return DecodeJpeg(written_.Bytes(track.samples.at(0))).rgb;
      };
      const std::vector<u8> expected = picture();
      const std::span<const u8> atoms = HandleBytes(effect.Get());
      source->handles['iflt'] = {atoms.begin(), atoms.end()};
      EXPECT_LT(MeanDifference(picture(), expected), 2);
    }
}

// 72 x 48 pixels of 10:11 that are shown as 64 x 48 fill three quarters of a square.
TEST_F(VideoExportTest, BarsAndCutsFollowTheShapeInWhichPicturesAreShown) {
  const TestPictures anamorphic{.width = 72, .height = 48, .count = 1};
  ScriptedSource plain = ScriptedSource::Pictures(anamorphic),
                 compressed = ScriptedSource::Pictures(anamorphic);
  compressed.samples[0].bytes = written_.Bytes(Written(plain.Compress('jpeg', 1023)).samples.at(0));
  compressed.descriptions = {TestImageDescription('jpeg', 72, 48, 24)};
  const auto rowsShown = [&](ScriptedSource& source) {
    exporter_.Reset(HostComponentOpenDefault('spit', 'MooV'));
    const std::vector<u8> rgb = DecodeJpeg(written_.Bytes(Written(source).samples.at(0))).rgb;
    i32 rows = 0;
    // A row of the output has 128 pixels of three bytes, which is 384. It counts as picture as
    // soon as one level is above 48, which leaves room for the slight noise that JPEG puts into
    // black bars.
    for (i32 row = 0; row < 128; ++row)
      rows += std::ranges::any_of(std::span(rgb).subspan(row * 384, 384),
                                  [](u8 level) { return level > 48; });
    return rows;
  };
  for (ScriptedSource* const source : {&plain, &compressed}) {
    Describe(source->descriptions[0], 'pasp', {10, 11});
    // The source gives its shown size as 64 x 48. Scaled to a width of 128 that makes 96 rows,
    // with bars above and below.
    source->Compress('jpeg').Answer('swid', 64 << 16).Answer('shgt', 48 << 16);
    source->Answer('wdth', 128 << 16).Answer('hegt', 128 << 16).Answer('scam', 'lett');

    // Edges that a clean aperture would hide are shown in the other modes.
    for (const FourCC mode :
         {FourCC{'clea'}, FourCC{0}, FourCC{'clas'}, FourCC{'enco'}, FourCC{'prod'}}) {
      SCOPED_TRACE(testing::Message() << source->descriptions[0][4] << mode);
      // The aperture is added only after 'clea' has had its turn, and then stays in the
      // description. It would hide a quarter of the rows, so the remaining modes still reach 96
      // only if they ignore it.
      if (mode == 0) Describe(source->descriptions[0], 'clap', {72, 1, 36, 1, 0, 1, 0, 1});
      source->Answer('srap', mode);
      EXPECT_NEAR(rowsShown(*source), 96, 1);
    }
    // Without its width the source's size is no longer given, and the shape has to come from the
    // pixels: 72 x 10 / 11 is 65.45, and 128 x 48 / 65.45 is about 94 rows.
    source->answers.erase('swid');
    source->Answer('srap', FourCC{0});
    EXPECT_NEAR(rowsShown(*source), 94, 1) << "by the pixels alone";
  }
}

TEST_F(VideoExportTest, FitWithOneSideChosenIsShownAsItIsWritten) {
  ScriptedSource source = ScriptedSource::Pictures({.width = 64, .height = 48, .count = 1});
  source.Compress('jpeg').Answer('swid', 64 << 16).Answer('shgt', 48 << 16);
  // The missing height is taken from the source, which makes a box of 32 x 48. Fitted into it, the
  // picture becomes 32 x 24, and both the description and the track header have to say so.
  source.Answer('wdth', 32 << 16).Answer('scam', 'fit ');
  const file_walk::Track track = Written(source);
  EXPECT_EQ(LoadBig<u32>(&track.descriptions.at(0)[32]), 32u << 16 | 24);
  EXPECT_EQ(LoadBig<u32>(&track.atoms.at("tkhd")[76]) >> 16, 32u);
  EXPECT_EQ(LoadBig<u32>(&track.atoms.at("tkhd")[80]) >> 16, 24u);
}

TEST_F(VideoExportTest, CopiesSamplesThatSuitWithTheirFlags) {
  SwitchOn('vseq');
  ScriptedSource source{'vide', 600, {TestImageDescription('rpza', 32, 24, 24)}};
  source.samples = {{{1, 2, 3}, 20}, {{4, 5}, 30, 1, 0, kSampleNotKeyFrame}};
  source.Answer('chap', Bool8{1}).AddTo(Exporter());
  // There are two ways to a copy: no codec at all, or the codec that the samples already have
  // together with 'trnc'. Both must keep the bytes and the flag of the second sample, which is not
  // a key frame.
  for (const FourCC codec : {0, 'rpza'}) {
    source.Compress(codec).Answer('trnc', Bool8{codec != 0});
    ASSERT_EQ(ExportSources(), kSuccess);
    const file_walk::File file = file_walk::Walk(file_);
    EXPECT_EQ(file.Bytes(file.tracks[0]), (std::vector<u8>{1, 2, 3, 4, 5}));
    EXPECT_FALSE(file.tracks[0].samples[1].key);
    // The lowest bit of the flags in 'tkhd' says whether a track is enabled.
    EXPECT_EQ(file.tracks[0].atoms.at("tkhd")[3] & 1, 0) << "a chapter track is disabled";
  }
}

TEST_F(VideoExportTest, CopiesKeepEachDifferenceFrameOnceAtAnyRate) {
  SwitchOn('vseq');
  ScriptedSource source{'vide', 600, {TestImageDescription('rpza', 32, 24, 24)}};
  source.Compress('rpza').Answer('trnc', Bool8{1}).Answer('tprl', TprlRecord{0, 30 << 16, 0});
  // A frame lasts 20 units here. Samples of 10 or 5 units are too short to be shown each, but
  // later ones build on them, so copies go in between and take their time from the frame before:
  // 10, 10, 20. Samples of 40 units cover two frames each. The key frame may be written twice, but
  // a difference frame must not be applied again and lasts 40 instead.
  for (const auto& [count, duration, durations] :
       {std::tuple<u8, u32, std::vector<u32>>{3, 10, {10, 10, 20}},
        {5, 5, {5, 5, 5, 5, 20}},
        {3, 40, {20, 20, 40, 40}}}) {
    source.samples.clear();
    for (u8 number = 1; number <= count; ++number)
      source.samples.push_back(
          {{number}, duration, 1, 0, number > 1 ? u16{kSampleNotKeyFrame} : u16{0}});
    const file_walk::Track track = Written(source);
    EXPECT_EQ(Durations(track), durations);
    // The last sample must be in the file as well, and each sample's only byte is its number.
    EXPECT_EQ(written_.Bytes(track).back(), count);
    exporter_.Reset(HostComponentOpenDefault('spit', 'MooV'));
    SwitchOn('vseq');
  }
}

TEST_F(VideoExportTest, TranscodesWhereThatSavesCompressing) {
  ScriptedSource pictures = ScriptedSource::Pictures({.count = 2});
  // Samples are transcoded on the sequence road only, so both exports are run there.
  SwitchOn('vseq');
  Written(pictures.Compress('mjpa'));
  const std::filesystem::path first = folder_ / "first";
  // The next export writes to the same path, so the movie it reads from is moved out of its way
  // first.
  std::filesystem::rename(file_, first);
  const OwnedMovie movie = OpenMovieFile(first);

  ChooseVideo('mjpb');
  EXPECT_EQ(Export(movie.get()), kCodecCannotDo) << "nothing here decodes the source";
  SetAtom('vide', 'trnc', {1});
  ASSERT_EQ(Export(movie.get()), kSuccess);
  written_ = file_walk::Walk(file_);
  const file_walk::Track& track = written_.tracks.at(0);
  EXPECT_EQ(LoadBig<FourCC>(&track.descriptions[0][4]), FourCC{'mjpb'});
  // Byte 4 of the sample shows that its contents were rewritten, and not just its description.
  EXPECT_EQ(LoadBig<FourCC>(&written_.Bytes(track.samples.at(1))[4]), FourCC{'mjpg'});
}

TEST_F(VideoExportTest, ASessionFitsTheFrameCapsTheRateAndTakesKeyFramesFromTheSource) {
  ScriptedCompressor::Register();
  ScriptedSource source =
      ScriptedSource::Pictures({.width = 72, .height = 56, .count = 8, .duration = 20});
  // The fifth sample begins at 80 units. With the cap at 15 a second the output's frames last 40,
  // so this one becomes the third frame, which is the one that must be a key frame below.
  source.samples[4].forcesKeyFrame = true;
  source.Compress('test')
      .Answer('tprl', TprlRecord{512, 0, 0})
      .Answer('akff', Bool8{1})
      .Answer('mfra', 15 << 16);
  source.Answer('scam', 'fit ').Answer('wdth', 36 << 16).Answer('hegt', 36 << 16);
  source.Answer('swid', 72 << 16).Answer('shgt', 56 << 16);
  const file_walk::Track track = Written(source);

  EXPECT_EQ(Durations(track), (std::vector<u32>{40, 40, 40, 40}));
  // A picture of 72 x 56 fitted into 36 x 36 is halved to 36 x 28, not stretched to the square.
  EXPECT_EQ(LoadBig<u32>(&track.descriptions[0][32]), 36u << 16 | 28);
  EXPECT_FALSE(ScriptedCompressor::asked.at(1).keyFrame);
  EXPECT_TRUE(ScriptedCompressor::asked.at(2).keyFrame);
}

TEST_F(VideoExportTest, TheHighestFrameRateOfASessionIsKeptToAThousandth) {
  // Besides 29.97 a second, which 20 units of 600 satisfy, there is one case that rounds up by
  // itself, 85.7 to 86, one that divides evenly into 3000, and one where 2.4 would round down to 2
  // and exceed the cap.
  const struct {
    i32 timeScale, sourceDuration;
    Fixed highest;
    u32 duration;
  } cases[] = {{600, 20, 0x1DF852, 20},
               {600, 20, 7 << 16, 86},
               {90000, 1500, 30 << 16, 3000},
               {30, 1, 25 << 15, 3}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.duration);
    exporter_.Reset(HostComponentOpenDefault('spit', 'MooV'));
    ScriptedSource source = ScriptedSource::Pictures(
        {.count = 6, .duration = c.sourceDuration, .timeScale = c.timeScale});
    source.Compress('jpeg').Answer('mfra', c.highest);
    EXPECT_EQ(Durations(Written(source)).at(0), c.duration);
  }
}

TEST_F(VideoExportTest, ASessionDescribesTheShapeThatWasChosen) {
  ScriptedSource source = ScriptedSource::Pictures({.count = 1});
  source.Compress('jpeg').Answer('pasp', std::array<u32, 2>{4, 3});
  source.Answer('clap', std::array<u32, 8>{28, 1, 24, 1, 0, 1, 0, 1});
  const std::vector<u8> description = Written(source).descriptions.at(0);
  // The answers are numbers in memory, but the description holds them with the highest byte first,
  // so they are looked up byte by byte. Of the aperture, the width and the numerator of the height
  // are compared.
  const std::vector<u8> aspect{'p', 'a', 's', 'p', 0, 0, 0, 4, 0, 0, 0, 3},
      aperture{'c', 'l', 'a', 'p', 0, 0, 0, 28, 0, 0, 0, 1, 0, 0, 0, 24};
  for (const std::vector<u8>& chosen : {aspect, aperture})
    EXPECT_FALSE(std::ranges::search(description, chosen).empty()) << chosen[0];
}

TEST_F(VideoExportTest, RunsPassesUntilTheCodecIsContentAndWritesOnlyTheLast) {
  ScriptedCompressor::Register();
  ProgressLog progress;
  CallMovieExporterSetProgressProc(Exporter(), ProgressLog::Proc, &progress);
  ScriptedSource video = ScriptedSource::Pictures({.count = 30, .duration = 1, .timeScale = 25});
  ScriptedSource sound = ScriptedSource::Sound(TestTone(4410));
  video.Compress('test')
      .TellDuration()
      .Answer('tprl', TprlRecord{0, 30 << 16, 0})
      .AddTo(Exporter());
  sound.TellDuration().AddTo(Exporter());

  // With option 0 the codec decides: content after two passes, it gets a third that writes; with 0
  // for contentAfter it is never content, and the run ends at 13. An option of 2 or no multiple
  // passes at all leaves a single one.
  const struct {
    MpesRecord asked;
    i32 contentAfter, passes;
  } cases[] = {{{1, 0}, 2, 3}, {{1, 0}, 0, 13}, {{1, 2}, 2, 1}, {{0, 0}, 2, 1}};
  for (const auto& [asked, contentAfter, passes] : cases) {
    StandInWantLastPassAfter(contentAfter);
    video.Answer('mpes', asked).askedTimes = sound.askedTimes = {};
    progress.reports.clear();
    ASSERT_EQ(ExportSources(), kSuccess);
    // Every pass starts again at time 0, so the questions for that time count the passes. The
    // sound is asked for it once, however often the video is run through.
    EXPECT_EQ(std::ranges::count(video.askedTimes, 0), passes);
    EXPECT_EQ(std::ranges::count(sound.askedTimes, 0), 1);
    // However many passes there were, the file has each of the 30 frames once.
    EXPECT_EQ(file_walk::Walk(file_).tracks.at(0).samples.size(), 30u);
    progress.ExpectOneRun();
  }
}

TEST_F(VideoExportTest, RunsThePassesThatTheCodecAsksFor) {
  ScriptedCompressor::Register();
  ProgressLog progress;
  CallMovieExporterSetProgressProc(Exporter(), ProgressLog::Proc, &progress);
  ScriptedSource source = ScriptedSource::Pictures({.count = 5});
  source.Answer('wdth', 32 << 16).Answer('hegt', 24 << 16);
  source.Compress('test').TellDuration().Answer('mpes', MpesRecord{1, 0}).AddTo(Exporter());

  constexpr PlannedPass kLast{.flags = kPassDelivers};
  // Each case is a plan for the codec and what must follow from it: the number of passes, how many
  // of them fetch no pictures, the progress at the end of the first, the display offset and the
  // status. Cases name only what differs from the usual two passes.
  const struct {
    const char* name;
    std::vector<PlannedPass> planned;
    i32 passes = 2, passesWithoutPictures = 0;
    Fixed firstPassEnd = 0x199A;  // a tenth, when the codec does not tell
    i32 displayOffset = 0;
    Status status = kSuccess;
  } cases[] = {
      {"an analysis of the pictures", {{}, kLast}},
      {"only times", {{.flags = kPassNeedsNoSource}, kLast}, 2, 1},
      {"its own share of the work", {{.share = 0x4000}, kLast}, 2, 0, 0x4000},
      {"time to make up its mind", {{}, {.flags = kPassDelivers, .queries = 3}}},
      {"reordered frames", {{}, {.flags = kPassDelivers, .displayOffset = 7}}, 2, 0, 0x199A, 7},
      {"never the last", {{.flags = kPassCannotDeliverYet}}, 12, 0, 0x199A, 0, kCodecCannotDo},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    StandInPlanPasses(c.planned.data(), static_cast<u32>(c.planned.size()));
    // All cases share one source and one exporter, so what the case before has recorded is cleared
    // first.
    source.askedTimes.clear();
    source.askedForTimesOnly = 0;
    progress.reports.clear();
    EXPECT_EQ(ExportSources(), c.status);
    EXPECT_EQ(std::ranges::count(source.askedTimes, 0), c.passes);
    // A pass that needs no pictures still asks for the times of all five samples.
    EXPECT_EQ(source.askedForTimesOnly, 5 * c.passesWithoutPictures);
    // The end of the first pass must be reported exactly once, at a tenth by default or at 0x4000,
    // a quarter, when the codec names its own share.
    EXPECT_EQ(std::ranges::count(progress.reports, c.firstPassEnd, &ProgressLog::Report::done), 1);
    // A codec that never allows a last pass fails after 12 of them, so there is no file to look
    // at.
    if (c.status != kSuccess) continue;
    const file_walk::File file = file_walk::Walk(file_);
    ASSERT_EQ(file.tracks.at(0).samples.size(), 5u);
    // The offset has to survive the way from the codec through the session's sample table into the
    // file.
    EXPECT_EQ(file.tracks[0].samples[2].displayOffset, c.displayOffset);
  }
}

}  // namespace
