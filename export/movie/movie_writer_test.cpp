/*
 * Exports a two-second movie, or scripted sources, through the movie exporter and reads the
 * written file back to check its tracks, sample order, header position and duration. The fixture
 * makes the movie and chooses video and sound formats before a test starts, so a test changes just
 * the settings that it is about. Later exports in a test go to the same path, which lets a test
 * compare an old file with what a failed or refused export leaves there. Callbacks without
 * captures reach their test through static variables or a pointer given along with them.
 */
#include "codecs/jpeg/decoder_testing.h"
#include "export/export_testing.h"
#include "export/movie/hint_exporter_testing.h"
#include "host/atom_containers.h"
#include "host/events.h"
#include "settings/scripted_compressor_testing.h"
#include "support/program_testing.h"
#include "support/same_bytes_testing.h"

// Whole exports: the file, its neighbours, and what the client is told.

namespace {

class MovieExportTest : public ExportTest {
 protected:
  // The 50 frames last 24 units each and the tone has 88200 sample frames at 44100 a second, so
  // both tracks end at 1200 units of 600 a second.
  void SetUp() override {
    ExportTest::SetUp();
    movie_ = NewTestMovie();
    pictures_ = AddPictureTrack(movie_.get(), {.count = 50});
    sound_ = AddSoundTrack(movie_.get(), tone_);
    ChooseVideo('jpeg');
    ChooseSound('twos');
  }
  // The movie goes before the base class takes down its part, in reverse of SetUp.
  void TearDown() override {
    movie_.reset();
    ExportTest::TearDown();
  }
  // Kinds stand in the order of the tracks in the file, so comparing with a list of one also
  // proves that no second track was written.
  std::vector<FourCC> KindsWritten() const {
    std::vector<FourCC> kinds;
    for (const file_walk::Track& track : file_walk::Walk(file_).tracks) kinds.push_back(track.kind);
    return kinds;
  }
  // Compares the offset of the 'moov' atom with that of the first sample of the first track. The
  // file must have both, since the result of the search is used as it comes.
  bool HeaderIsInFront() const {
    const file_walk::File file = file_walk::Walk(file_);
    return std::ranges::find(file.topAtoms, 'moov', &std::pair<FourCC, u64>::first)->second <
           file.tracks.at(0).samples.at(0).offset;
  }

  // Interleaved stereo: a sample frame is two values, which is why ranges of it are counted with a
  // factor of 2.
  const std::vector<i16> tone_ = TestTone(88200);
  OwnedMovie movie_;
  Track pictures_ = nullptr, sound_ = nullptr;
};

// Fast start is on unless a test turns it off, so the header is in front, and the count of one
// file shows that the temporary one is gone. Sound comes out as track 0 although the pictures were
// added first.
TEST_F(MovieExportTest, WritesAMovieThatOthersCanRead) {
  ASSERT_EQ(Export(movie_.get()), kSuccess);
  EXPECT_EQ(FilesInFolder(), 1u);
  EXPECT_TRUE(HeaderIsInFront());
  const file_walk::File file = file_walk::Walk(file_);
  EXPECT_EQ(file.duration, 1200u);
  // 'twos' is uncompressed and big-endian, so the sound must match to the byte, while JPEG loses
  // detail and gets a tolerance.
  EXPECT_TRUE(file.Bytes(file.tracks.at(0)) == BigEndianBytes(tone_));
  ASSERT_EQ(file.tracks.at(1).samples.size(), 50u);
  EXPECT_LT(MeanDifference(DecodeJpeg(file.Bytes(file.tracks[1].samples[49])).rgb,
                           TestPicture(32, 24, 49)),
            4);
  // A reader that shares no code with the exporter has to agree. A warning from it would add a
  // line to the output and fail the comparison.
  EXPECT_EQ(RunCommand("exiftool -s3 -Duration -ImageSize -CompressorID -AudioFormat "
                       "-AudioSampleRate -Warning " +
                       Quote(file_))
                .output,
            "2.00 s\n32x24\njpeg\ntwos\n44100\n");
}

TEST_F(MovieExportTest, IsTheSameOnBothBuilds) {
  ChooseSound('ima4');
  ASSERT_EQ(Export(movie_.get()), kSuccess);
  ExpectSameOnBothBuilds("movie", FileBytes());
}

// Half a second is 22050 sound samples or 12.5 frames. Samples 0 to 22049 therefore come before
// frame 0, and frames up to 11 before sample 22050. Frame 12 lies across the border, from 0.48 to
// 0.52 seconds, so nothing is asked of it; frame 13 belongs to the second turn. Fast start is off
// here.
TEST_F(MovieExportTest, TracksTakeTurnsEveryHalfSecond) {
  SetAtom('save', 'fast', {0});
  ASSERT_EQ(Export(movie_.get()), kSuccess);
  EXPECT_FALSE(HeaderIsInFront());
  const file_walk::File file = file_walk::Walk(file_);
  const auto &sound = file.tracks.at(0).samples, &frames = file.tracks.at(1).samples;
  EXPECT_LT(sound[22049].offset, frames[0].offset);
  EXPECT_LT(frames[11].offset, sound[22050].offset);
  EXPECT_LT(sound[44099].offset, frames[13].offset);
}

TEST_F(MovieExportTest, TakesARangeATrackOrOneKind) {
  // The range runs from 300 to 430, but frames start at multiples of 24, so the last one runs from
  // 408 to 432 and has to be cut. In sound, 300 units are 22050 sample frames and 130 are 9555.
  ASSERT_EQ(Export(movie_.get(), nullptr, 300, 130), kSuccess);
  const file_walk::File file = file_walk::Walk(file_);
  EXPECT_EQ(file.duration, 130u) << "although the last frame lasts longer";
  EXPECT_TRUE(file.Bytes(file.tracks.at(0)) ==
              BigEndianBytes(std::span(tone_).subspan(2 * 22050, 2 * 9555)));

  ASSERT_EQ(Export(movie_.get(), pictures_), kSuccess);
  EXPECT_EQ(KindsWritten(), std::vector<FourCC>{'vide'});
  const OwnedHandle atoms = SettingsAtoms();
  // Without 'envi' the video settings stay in the container, but video is no longer exported.
  // Asking for the picture track alone then leaves nothing to write, which is kNoTrack and not an
  // empty file.
  HostAtomRemove(atoms.Get(), HostAtomNthChildOfType(atoms.Get(), 0, 'envi', 1));
  CallMovieExporterSetSettings(Exporter(), atoms.Get());
  ASSERT_EQ(Export(movie_.get()), kSuccess);
  EXPECT_EQ(KindsWritten(), std::vector<FourCC>{'soun'});
  EXPECT_EQ(Export(movie_.get(), pictures_), kNoTrack);
  EXPECT_EQ(Export(nullptr), kNoMovie);
  EXPECT_EQ(KindsWritten(), std::vector<FourCC>{'soun'}) << "the old file stays";
}

// Turns 16-bit stereo at 44100 into 24-bit mono at 96000. Six units of 600 are a hundredth of a
// second, so 960 sample frames of 3 bytes are expected.
TEST_F(MovieExportTest, AudioSettingsReachBeyondWhatSoundSettingsCanSay) {
  // The switch comes before the change of settings, which goes through properties of the audio
  // component.
  SwitchOn('hrau');
  ChangeSettings('audi', [](Instance audio) {
    const StreamFormatRecord input{44100, 'lpcm', 12, 4, 1, 4, 2, 16, 0},
        output{96000, 'lpcm', 14, 3, 1, 3, 1, 24, 0};
    EXPECT_EQ(CallComponentSetProperty(audio, 'scda', 'isbd', sizeof input, &input), kSuccess);
    EXPECT_EQ(CallComponentSetProperty(audio, 'scda', 'osbd', sizeof output, &output), kSuccess);
  });
  ExpectFailuresLeaveNoTrace([&] { return Export(movie_.get(), sound_, 0, 6); });
  const file_walk::File file = file_walk::Walk(file_);
  EXPECT_EQ(file.tracks.at(0).timeScale, 96000u);
  EXPECT_EQ(file.Bytes(file.tracks[0]).size(), 960u * 3);
}

TEST_F(MovieExportTest, TakesItsTimeScaleFromSettingsOrClient) {
  // The bytes are a big-endian 1, so the setting asks for one unit a second.
  SetAtom(0, 'tmsc', {0, 0, 0, 1});
  // Static, because the callback is a plain function pointer and its lambda can capture nothing.
  static i32 asked;
  CallMovieExporterSetMoviePropertyProc(
      Exporter(),
      [](void*, i32, FourCC, void* value) {
        *static_cast<i32*>(value) = asked;
        return kSuccess;
      },
      nullptr);
  // An answer of 29 is passed over and the setting of 1 holds, while 1000 replaces it. The movie
  // lasts two seconds, hence a duration of twice the scale.
  for (const auto& [answer, scale] : {std::pair(29, 1u), {1000, 1000u}}) {
    asked = answer;
    ASSERT_EQ(Export(movie_.get()), kSuccess);
    EXPECT_EQ(file_walk::Walk(file_).timeScale, scale);
    EXPECT_EQ(file_walk::Walk(file_).duration, 2 * scale);
  }
}

// Between the units of a movie that counts one a frame.
TEST_F(MovieExportTest, AChosenFrameRateIsKeptAlsoWhereAFilmIsCovered) {
  for (const FourCC type : {'spit', 'spt1'})
    for (const auto& [filmRate, rate] : {std::pair(25, 15), {25, 10}, {30, 20}, {30, 12}})
      for (const bool isCovered : {false, true}) {
        // At 15 frames of a film of 25, a new frame is due every 1.67 film units, so most of the
        // times asked for fall between two units. Rounding them to the film's scale would drop or
        // double frames.
        SCOPED_TRACE(testing::Message() << type << ' ' << rate << " of " << filmRate << isCovered);
        exporter_.Reset(HostComponentOpenDefault(type, 'MooV'));
        ChooseVideo('jpeg');
        // Frame rates are 16.16 fixed-point numbers, so a whole rate moves up by 16 bits.
        ChooseFrameRate(rate << 16);
        const OwnedMovie film = NewTestMovie(filmRate);
        AddPictureTrack(film.get(), {.count = filmRate, .duration = 1, .timeScale = filmRate});
        // The cover is a single still that lasts the whole second. It gives the film a second
        // video track, so that frames have to be composed from two.
        if (isCovered)
          AddPictureTrack(
              film.get(),
              {.width = 8, .height = 8, .count = 1, .duration = filmRate, .timeScale = filmRate});
        ASSERT_EQ(Export(film.get()), kSuccess);
        const file_walk::Track written = file_walk::Walk(file_).tracks.at(0);
        EXPECT_EQ(written.samples.size(), static_cast<std::size_t>(rate));
        // As many units as the time scale has in a second: the track lasts exactly one second
        // whichever rate was chosen.
        EXPECT_EQ(written.mediaDuration, written.timeScale);
      }
}

TEST_F(MovieExportTest, TellsItsProgressAndStopsWhenAsked) {
  ProgressLog progress;
  CallMovieExporterSetProgressProc(Exporter(), ProgressLog::Proc, &progress);
  ASSERT_EQ(Export(movie_.get()), kSuccess);
  progress.ExpectOneRun();
  // Writing the tracks takes the first four fifths of the scale and flattening the rest: 0xCCCD is
  // 0.8 of 0x10000. Both may report the border itself.
  for (const auto& [message, operation, done] : progress.reports)
    EXPECT_TRUE(message != kProgressUpdate ||
                (operation == 13 ? done <= 0xCCCD : operation == 1 && done >= 0xCCCD));
  EXPECT_EQ(progress.reports.end()[-2].done, 0x10000);

  const std::vector<u8> old = FileBytes();
  // One refusal comes early, while the tracks are written, and one close to the end, while the
  // file is flattened. The early one leaves the old file as it was, alone in its folder. The late
  // one comes when the old file has already given way, and the folder is empty afterwards.
  for (const std::size_t update : {std::size_t{2}, progress.reports.size() - 3}) {
    progress = {.reports = {}, .refusedUpdate = update, .refusal = -1234};
    EXPECT_EQ(Export(movie_.get()), -1234);
    progress.ExpectOneRun();
    const bool beforeFlattening = update == 2;
    EXPECT_EQ(FilesInFolder(), beforeFlattening);
    EXPECT_EQ(FileBytes() == old, beforeFlattening);
  }
}

// A compressor that takes two seconds a frame shows that the client is asked between frames and
// not just at the end. The refusal stops the export after three of twelve frames, on both ways to
// compress.
TEST_F(MovieExportTest, AsksItsClientBetweenSlowFrames) {
  ScriptedCompressor::Register();
  ScriptedCompressor::script = [](const auto&) {
    HostDelayTicks(kTicksPerSecond * 2, nullptr);
    return ScriptedCompressor::Frame();
  };
  for (const Bool8 throughSequence : {0, 1}) {
    exporter_.Reset(HostComponentOpenDefault('spit', 'MooV'));
    Set('vseq', throughSequence);
    ScriptedSource source = ScriptedSource::Pictures({.count = 12});
    // The source has to tell its duration, since without one there would be no progress to report
    // and nothing to refuse.
    source.Compress('test').TellDuration().AddTo(Exporter());
    ProgressLog progress{.reports = {}, .refusedUpdate = 3};
    CallMovieExporterSetProgressProc(Exporter(), ProgressLog::Proc, &progress);
    // The record of calls is shared by both rounds, so it has to be emptied before the second.
    ScriptedCompressor::asked.clear();
    EXPECT_EQ(ExportSources(), kCancelled);
    EXPECT_EQ(ScriptedCompressor::asked.size(), 3u);
  }
}

// Without a usable duration nothing is cut off, and no progress can be told.
TEST_F(MovieExportTest, AnImpossibleDurationCountsAsNone) {
  ScriptedSource source = ScriptedSource::Sound(tone_);
  source.AddTo(Exporter());
  // Scales of zero or below, values of zero or below, and values beyond 32 bits, of which
  // INT32_MAX + 1 is the smallest. In each case the full two seconds of sound must arrive.
  for (const auto& [value, scale] : {std::pair<i64, i32>(600, 0),
                                     {600, -600},
                                     {-600, 600},
                                     {0, 600},
                                     {INT64_MAX, 600},
                                     {i64{INT32_MAX} + 1, 600}}) {
    source.Answer('dura', TimeRecord{value, scale, nullptr});
    ASSERT_EQ(ExportSources(), kSuccess);
    EXPECT_EQ(file_walk::Walk(file_).duration, 1200u) << value << " / " << scale;
  }
}

// The sound tells its 4410 sample frames, a tenth of a second or 60 units of 600, and the pictures
// claim to last nothing. They must still run on to 240 instead of being cut at 60.
TEST_F(MovieExportTest, WhatASourceDeliversBeyondADurationOfNothingStays) {
  const std::vector<i16> tone = TestTone(4410);
  ScriptedSource pictures = ScriptedSource::Pictures(), sound = ScriptedSource::Sound(tone);
  pictures.Compress('jpeg').Answer('dura', TimeRecord{0, 600, nullptr}).AddTo(Exporter());
  sound.TellDuration().AddTo(Exporter());
  ChooseSound('twos');
  ASSERT_EQ(ExportSources(), kSuccess);
  EXPECT_EQ(HostMovieGetDuration(OpenMovieFile(file_).get()), 240);
}

TEST_F(MovieExportTest, SourcesAreFlattenedOnlyWithBothSwitches) {
  static std::vector<FourCC> events;
  // An event and the track count at that moment go into one list, which checks their order too:
  // 'empt' before there is a track, 'trax' once there is one. The hook is called the same way
  // whether or not the file is flattened.
  Set('stgr', StorageEventHook{[](FourCC event, Movie movie, Instance, Handle, FourCC, void*) {
                                 events.insert(
                                     events.end(),
                                     {event, static_cast<FourCC>(HostMovieGetTrackCount(movie))});
                                 return kSuccess;
                               },
                               nullptr});
  ScriptedSource source = ScriptedSource::Sound(tone_);
  source.AddTo(Exporter());
  for (const auto& [own, fast] : {std::pair<u8, u8>(1, 1), {1, 0}, {0, 1}}) {
    std::filesystem::remove(file_);
    events.clear();
    Set('fppp', own);
    SetAtom('save', 'fast', {fast});
    ASSERT_EQ(ExportSources(), kSuccess);
    EXPECT_EQ(HeaderIsInFront(), own && fast);
    EXPECT_EQ(FilesInFolder(), 1u);
    EXPECT_EQ(events, (std::vector<FourCC>{'empt', 0, 'trax', 1}));
  }
}

// Four selectors can be lacking one at a time and the file stays the same to the byte. Without 71
// the export fails, and the file from before must survive.
TEST_F(MovieExportTest, DoesWithOlderDataHandlers) {
  ASSERT_EQ(Export(movie_.get()), kSuccess);
  const std::vector<u8> usual = FileBytes();
  for (const i16 selector : {65, 107, 109, 115}) {
    StandInDataHandlersLack(0);
    StandInDataHandlersLack(selector);
    ASSERT_EQ(Export(movie_.get()), kSuccess) << selector;
    EXPECT_TRUE(FileBytes() == usual) << selector;
  }
  StandInDataHandlersLack(71);
  EXPECT_EQ(Export(movie_.get()), kNoHandler);
  EXPECT_TRUE(FileBytes() == usual);
}

// The movie's time and the media's flags are checked after each run, whether it failed or not. The
// range of 48 units holds two frames, which keeps the repeated exports short.
TEST_F(MovieExportTest, NoFailureLeavesATraceOrChangesTheMovie) {
  HostMovieSetTimeValue(movie_.get(), 77);
  SwitchOn('dint');
  for (const Bool8 other : {0, 1}) {
    Set('vseq', other);
    Set('vcom', other);
    Set('smec', other);
    ExpectFailuresLeaveNoTrace([&] {
      const ComponentResult result = Export(movie_.get(), nullptr, 0, 48);
      // Starts as 1, so that a call which stores nothing cannot pass for the expected 0.
      u32 flags = 1;
      HostMediaGetFlags(HostTrackMedia(pictures_), &flags);
      EXPECT_EQ(std::tuple(HostMovieGetCurrentTime(movie_.get(), nullptr), flags),
                std::tuple(77, 0u));
      return result;
    });
  }
}

TEST_F(MovieExportTest, TheHintedStyleGoesThroughTheHintExporter) {
  // Has to outlive the export, as the test asks it afterwards what it was given.
  const HintExporter registered;
  exporter_.Reset(HostComponentOpenDefault('spit', 'MooV'));
  // The style is a big-endian 16-bit number, here 3.
  SetAtom('save', 'ssty', {0, 3});
  ASSERT_EQ(Export(movie_.get(), sound_), kSuccess);
  EXPECT_TRUE(HintExporter::WasGiven('fcon'));
  EXPECT_EQ(KindsWritten(), std::vector<FourCC>{'soun'});
  EXPECT_EQ(FilesInFolder(), 1u);
}

}  // namespace
