/*
 * Reads the exporter's sound sources through their data procs and compares the bytes, then looks
 * at the sound in exported files. The parameterized tests make a movie of 1.8 seconds, open
 * sources on it with the fixture's exporter, and read them to the end, in part, in turns, or
 * through a second exporter that writes a file. Open and Close both go through the fixture's
 * exporter, so it must stay the same between them. The later tests check panning, volume and rates
 * with a fraction.
 */
#include "export/export_testing.h"
#include "export/sound/sound_runs.h"
#include "export/sources/portion_order.h"
#include "support/code_text.h"

// All that selector 256 makes for sound, read as exporters do it.

namespace {

using exporting::DataSource;
using exporting::SoundRuns;

constexpr i32 kRate = 44100, kFifth = kRate / 5;

// A property of 0 leaves the exporter as it opens. With ofTrack the track itself is passed on,
// otherwise null, which asks for the mix of the whole movie.
struct Kind {
  FourCC exporter, property;
  bool ofTrack;
};
void PrintTo(const Kind& kind, std::ostream* out) {
  *out << CodeText(kind.exporter) << ' ' << (kind.property ? CodeText(kind.property) : "")
       << (kind.ofTrack ? " of the track" : "");
}

class SoundSources : public ExportTest, public testing::WithParamInterface<Kind> {
 protected:
  void SetUp() override {
    ExportTest::SetUp();
    exporter_.Reset(HostComponentOpenDefault(GetParam().exporter, 'MooV'));
    if (GetParam().property) SwitchOn(GetParam().property);
  }

  void TearDown() override {
    movie_.reset();
    ExportTest::TearDown();
  }

  // Nine fifths of a second, in a movie and a media that both count in that scale.
  void MakeMovie(i32 scale) {
    const std::vector<i16> tone = TestTone(9 * kFifth, 1);
    std::vector<TestSamples> samples;
    // The iterator lands exactly on the end because the tone is nine whole fifths. Each fifth,
    // 8820 frames, lasts scale / 5 units, 5 in a scale of 25 and 120 in one of 600, so the scale
    // has to be a multiple of 5.
    for (auto at = tone.begin(); at != tone.end(); at += kFifth)
      samples.push_back({BigEndianBytes({at, at + kFifth}), scale / 5});
    movie_ = NewTestMovie(scale);
    track_ = AddTrackOf(movie_.get(), 'soun', scale, TestSoundDescription('twos', 1, 16, kRate),
                        samples);
  }
  DataSource Open() {
    DataSource source{'soun'};
    EXPECT_EQ(CallMovieExporterNewGetDataProc(Exporter(), 'soun', &source.timeScale, movie_.get(),
                                              GetParam().ofTrack ? track_ : nullptr, 0, INT32_MAX,
                                              &source.property, &source.fetch, &source.refCon),
              kSuccess);
    return source;
  }
  void Close(const DataSource& source) {
    CallMovieExporterDisposeGetDataProc(Exporter(), source.property, source.fetch, source.refCon);
  }

  // At most that many portions, in turns from all.
  static std::vector<std::vector<u8>> Read(std::vector<DataSource> sources,
                                           i32 portions = INT32_MAX) {
    std::vector<SoundRuns> runs;
    for (const DataSource& source : sources) EXPECT_EQ(runs.emplace_back(source).BeginRun(), 0);
    std::vector<std::vector<u8>> sounds(sources.size());
    // Each round takes one portion from each source, so portions counts rounds. A source that has
    // ended is asked again until a round brings nothing at all.
    for (bool goesOn = true; goesOn && portions > 0; --portions) {
      goesOn = false;
      for (std::size_t i = 0; i < runs.size(); ++i) {
        const std::span<const u8> data = runs[i].NextData();
        sounds[i].insert(sounds[i].end(), data.begin(), data.end());
        goesOn |= !data.empty();
      }
    }
    // The loop stops at empty portions alone, so a read that failed is told from one that ended
    // here.
    for (const SoundRuns& read : runs) EXPECT_EQ(read.Failure(), kSuccess);
    return sounds;
  }

  OwnedMovie movie_;
  Track track_ = nullptr;
};
INSTANTIATE_TEST_SUITE_P(Kinds, SoundSources,
                         testing::Values(Kind{'spit', 0, false}, Kind{'spit', 0, true},
                                         Kind{'spit', 'hrau', false}, Kind{'spit', 'hrau', true},
                                         Kind{'spit', 'smec', false}, Kind{'spit', 'smec', true},
                                         Kind{'spit', 'smss', false}, Kind{'spit', 'smss', true},
                                         Kind{'spit', 'smsc', false}, Kind{'spit', 'smsc', true},
                                         Kind{'spt1', 0, false}, Kind{'spt1', 0, true}));

TEST_P(SoundSources, CanBeReadAgainAndInTurnsInAnyTimeScale) {
  MakeMovie(kRate);
  const DataSource exact = Open();
  const std::vector<u8> expected = Read({exact}).front();
  // Whole frames for the full 1.8 seconds, whatever the number of channels: 79380 frames of at
  // least two bytes make 158760 bytes or more.
  EXPECT_EQ(expected.size() % (9 * kFifth), 0u);
  EXPECT_GE(expected.size(), 2u * 9 * kFifth);
  Close(exact);

  // A fifth is whole in each of these, but a unit need not be a whole number of frames: at 600 it
  // is 73.5 frames, at 90000 less than one.
  for (const i32 scale : {25, 100, 600, 90000}) {
    SCOPED_TRACE(scale);
    MakeMovie(scale);
    const DataSource source = Open(), other = Open();
    EXPECT_TRUE(Read({source}).front() == expected);
    EXPECT_TRUE(Read({source}).front() == expected) << "again";
    // Stopping early leaves the source in the middle. The next read starts at time 0, which does
    // not follow the last portion, so the sound has to begin anew.
    for (const i32 portions : {1, 2, 3}) {
      Read({source}, portions);
      EXPECT_TRUE(Read({source}).front() == expected) << "after " << portions << " portions";
    }
    for (const std::vector<u8>& sound : Read({source, other})) EXPECT_TRUE(sound == expected);
    Close(source);
    Close(other);
  }
}

TEST_P(SoundSources, StayForAnotherExportAlsoAfterCancel) {
  MakeMovie(600);
  const DataSource source = Open();
  const OwnedInstance writer(HostComponentOpenDefault('spit', 'MooV'));
  i32 id = 0;
  ASSERT_EQ(CallMovieExporterAddDataSource(writer.Get(), 'soun', source.timeScale, &id,
                                           source.property, source.fetch, source.refCon),
            kSuccess);
  ProgressLog log;
  CallMovieExporterSetProgressProc(writer.Get(), ProgressLog::Proc, &log);
  const auto write = [&] {
    return CallMovieExporterFromDataSources(writer.Get(), alias_.Get(), 'alis');
  };

  ASSERT_EQ(write(), kSuccess);
  const file_walk::File first = file_walk::Walk(file_);
  const std::vector<u8> sound = first.Bytes(first.tracks.at(0));
  EXPECT_NEAR(first.tracks[0].mediaDuration, 1.8 * first.tracks[0].timeScale, 1);
  // Two of the reports are taken to be no updates. With 12 reports there are 10 updates, and
  // refused is 11, 1 and 5: the first never comes, so that write succeeds, and the others cancel
  // at the start and halfway.
  const std::size_t updates = log.reports.size() - 2;
  for (const std::size_t refused : {updates + 1, std::size_t{1}, updates / 2}) {
    // Assigning keeps the log's address, which the writer was given, and clears an earlier refusal
    // along with the reports.
    log = {};
    log.refusedUpdate = refused;
    EXPECT_EQ(write(), refused > updates ? kSuccess : kCancelled);
    log = {};
    ASSERT_EQ(write(), kSuccess);
    const file_walk::File again = file_walk::Walk(file_);
    EXPECT_TRUE(again.Bytes(again.tracks.at(0)) == sound) << refused;
  }
  Close(source);
}

// A movie may hold its stereo as one track for each microphone.
TEST_F(ExportTest, TracksThatArePannedStayAtTheirSides) {
  constexpr std::size_t kFrames = 2000;
  const OwnedMovie movie = NewTestMovie();
  // In any byte order.
  for (const auto& [level, balance] : {std::pair<i16, i16>(0x1010, -128), {0x0404, 128}})
    StandInSetBalance(
        HostTrackMedia(AddSoundTrack(movie.get(), std::vector<i16>(kFrames, level), 1)), balance);

  for (const auto& [property, channels] :
       {std::pair<FourCC, i16>(0, 2), {'smec', 2}, {'hrau', 0}, {0, 1}, {'smec', 1}}) {
    SCOPED_TRACE(CodeText(property) + ' ' + std::to_string(channels));
    exporter_.Reset(HostComponentOpenDefault('spit', 'MooV'));
    if (property) SwitchOn(property);
    if (channels) ChooseSound('twos', channels);
    ASSERT_EQ(Export(movie.get()), kSuccess);
    // For one channel the levels are added, not averaged: 0x1010 + 0x0404 = 0x1414. In two
    // channels each track keeps its whole level on its own side.
    const std::vector<u8> frame =
        channels == 1 ? std::vector<u8>{0x14, 0x14} : std::vector<u8>{0x10, 0x10, 4, 4};
    std::vector<u8> expected;
    for (std::size_t i = 0; i < kFrames; ++i)
      expected.insert(expected.end(), frame.begin(), frame.end());
    const file_walk::File file = file_walk::Walk(file_);
    EXPECT_TRUE(file.Bytes(file.tracks.at(0)) == expected);
  }
}

TEST_F(ExportTest, SoundOf8BitsIsMixedIn16) {
  constexpr i32 kLevels = 256;
  const OwnedMovie movie = NewTestMovie();
  const Track quiet = HostMovieAddTrack(movie.get(), 0, 0, kFullVolume / 16);
  const Media media = HostTrackCreateMedia(quiet, 'soun', 8000, nullptr, 0);
  HostMediaEditsOpen(media);
  HostMediaAddSampleData(media, CountingBytes(0, kLevels).data(), kLevels, 1, 0,
                         NewHandle(TestSoundDescription('raw ', 1, 8, 8000)).Get(), kLevels, 0,
                         nullptr);
  HostTrackInsertMedia(quiet, 0, 0, kLevels, kNormalRate);

  ChooseSound('twos', 1, 8000);
  ASSERT_EQ(Export(movie.get()), kSuccess);
  std::vector<i16> expected;
  // Level 128 is silence. A step of 8 bits is 256 in 16 bits, and a sixteenth of the volume leaves
  // 16, so 129 gives 16 and 0 gives -2048. In 8 bits, steps this small would be lost.
  for (i16 level = 0; level < kLevels; ++level) expected.push_back(16 * (level - 128));
  const file_walk::File file = file_walk::Walk(file_);
  EXPECT_EQ(file.Bytes(file.tracks.at(0)), BigEndianBytes(expected));
}

TEST(PortionOrder, KnowsWhatFollowsAtARateWithAFraction) {
  ExportDataRequest request{};
  request.timeScale = 22254;
  exporting::PortionOrder order;
  order.Follow(request, 5564, 22254.5454);
  // 5564 frames at 22254.5454 a second take 5563.86 units of 22254, so the next request may come
  // at either neighbour, 5563 or 5564. Both are asked about in turn, so asking must not move the
  // order on.
  for (const auto& [time, goesOn] :
       {std::pair(5562, false), {5563, true}, {5564, true}, {5565, false}}) {
    request.requestedTime = time;
    EXPECT_EQ(order.GoesOn(request), goesOn) << time;
  }
}

// As old machines recorded it.
TEST_F(ExportTest, SoundWhoseRateHasAFractionKeepsItsLastFrames) {
  constexpr u32 kOldRate = 0x56EE8BA3;  // 22254.5454
  // Long enough for the fraction to count: 446314 frames reckoned at 22254 a second would be off
  // by about 11, far more than the 1 allowed below.
  constexpr i32 kFrames = 20 * 22254 + 1234;
  std::vector<u8> description = TestSoundDescription('twos', 1, 16, 22254);
  reinterpret_cast<SoundFormatDesc*>(description.data())->sampleRate = kOldRate;
  for (const i32 scale : {22254, 44100}) {
    const OwnedMovie movie = NewTestMovie();
    // At 22254 one unit stands for one frame, though the rate is a little higher. At 44100 the
    // duration is the true one, about 884423 units, worked out in double because the product would
    // overflow 32 bits.
    const Track track = AddTrackOf(
        movie.get(), 'soun', scale, description,
        {{std::vector<u8>(2 * kFrames),
          scale == 22254 ? kFrames : static_cast<i32>(kFrames * 65536.0 / kOldRate * scale)}});
    for (const Track exported : {Track{}, track}) {
      exporter_.Reset(HostComponentOpenDefault('spit', 'MooV'));
      SwitchOn('hrau');
      EXPECT_EQ(Export(movie.get(), exported), kSuccess);
      const file_walk::File file = file_walk::Walk(file_);
      EXPECT_NEAR(file.Bytes(file.tracks.at(0)).size() / 2, kFrames, 1) << scale;
    }
  }
}

}  // namespace
