/*
 * Tests the older sound exporter, mostly through a whole export of a small movie built for the
 * purpose. The fixture opens an exporter for resources and owns the movie; a test that needs
 * another file type opens another exporter. Ramps of consecutive numbers serve as sound, so that a
 * lost, repeated or shifted sample shows in the comparison. Some tests run the newer exporter
 * beside the older one, and two drive the output stage directly.
 */
#include <numeric>

#include "codecs/audio/wave_chain.h"
#include "codecs/dv/libdv_testing.h"
#include "export/sound/sound_resource_parser.h"
#include "formats/sound/file_headers.h"
#include "formats/sound/older/output_stage.h"
#include "formats/sound/sound_export_testing.h"
#include "host/movie_importer_calls.h"
#include "settings/other_compressor_testing.h"
#include "settings/sound_compressors.h"
#include "support/code_text.h"

namespace soundfile::older {
namespace {

using Samples = std::vector<i16>;

// Numbers from `first` upwards, so that a sample's value tells its place. The last one, first +
// count - 1, has to fit into an i16.
Samples Ramp(std::size_t count, i16 first = 0) {
  Samples ramp(count);
  std::iota(ramp.begin(), ramp.end(), first);
  return ramp;
}

class OlderSoundExport : public SoundExportTest {
 protected:
  void SetUp() override {
    SoundExportTest::SetUp();
    OpenOlder(kResource);
    movie_ = NewTestMovie();
  }
  void TearDown() override {
    movie_.reset();
    SoundExportTest::TearDown();
  }

  void OpenOlder(FourCC fileType) { Open(fileType, 'spt1'); }
  Movie TheMovie() const { return movie_.get(); }

  // Two tracks with gaps and volumes; one of half the rate is played twice as fast.
  void MakeTwoTracks() {
    // Half a second is 300 units of the movie; the gap of 33 makes it 333.
    const Track stereo = AddSoundTrack(TheMovie(), TestTone(22050, 2, 44100), 2, 44100);
    HostTrackInsertGap(stereo, 101, 33);
    StandInSetBalance(HostTrackMedia(stereo), -64);

    const Track quiet = HostMovieAddTrack(TheMovie(), 0, 0, kFullVolume / 2);
    const Media media = HostTrackCreateMedia(quiet, 'soun', 22050, nullptr, 0);
    const std::vector<u8> bytes = BigEndianBytes(TestTone(22050, 1, 22050, 300));
    HostMediaEditsOpen(media);
    HostMediaAddSampleData(media, bytes.data(), 2 * 22050, 1, 0,
                           NewHandle(TestSoundDescription('twos', 1, 16, 22050)).Get(), 22050, 0,
                           nullptr);
    // 7350 samples are a third of a second, or 200 units, and at twice the speed they fill 52 to
    // 152. The next clip has 300 units, which shrink to 150 and end at 426, the end of the movie.
    HostTrackInsertMedia(quiet, 52, 1000, 7350, 2 * kNormalRate);
    HostTrackInsertMedia(quiet, 276, 9000, 11025, 2 * kNormalRate);
  }

  // Exports the movie cut at `starts`, the last piece reaching to the end of the movie. The same
  // exporter makes them in order, so its paused mix is put to the test as well.
  std::vector<u8> JoinedPieces(std::initializer_list<i32> starts) {
    std::vector<u8> joined;
    for (auto start = starts.begin(); start != starts.end(); ++start) {
      const i32 end = start + 1 != starts.end() ? start[1] : HostMovieGetDuration(TheMovie());
      const std::vector<u8> piece = ExportPiece(TheMovie(), *start, end - *start);
      joined.insert(joined.end(), piece.begin(), piece.end());
    }
    return joined;
  }

  // Of the resource that the whole movie becomes.
  SoundFormatDesc ExportedFormat(Track track = nullptr) {
    const OwnedHandle resource = NewHandle({});
    EXPECT_EQ(
        CallMovieExporterToHandle(Exporter(), resource.Get(), TheMovie(), track, 0, INT32_MAX),
        kSuccess);
    exporting::ResourceSound sound{};
    exporting::ParseSoundResourceHeader(resource.Get(), std::endian::big, sound);
    return sound.description;
  }

  OwnedMovie movie_;
};

TEST_F(OlderSoundExport, AgreesWithTheNewerOnGapsRatesAndVolumes) {
  MakeTwoTracks();
  std::vector<f64> samples[2];
  for (const bool isOlder : {false, true}) {
    Open(kWave, isOlder ? 'spt1' : 'spit');
    Choose('sowt', 16, 2, 44100);
    ASSERT_EQ(Export(TheMovie()), kSuccess);
    // The flag serves as the index: 0 holds the newer exporter's samples, 1 the older one's.
    samples[isOlder] = FileContents().samples;
  }
  // The movie lasts 426 units of 73.5 frames each, which makes 31311 frames of two channels.
  ASSERT_EQ(samples[0].size(), 2u * 31311);
  ASSERT_EQ(samples[1].size(), samples[0].size());
  // One step of a 16-bit sample is allowed, since the two may round differently.
  for (std::size_t i = 0; i < samples[0].size(); ++i)
    ASSERT_NEAR(samples[1][i], samples[0][i], 1.0 / 32768) << i;
}

TEST_F(OlderSoundExport, KeepsEverySampleOfATrackAndCutsRanges) {
  // At 6000 Hz a unit of the movie has 10 samples, so the last of these lies alone in a begun
  // unit.
  const Samples sound = Ramp(20011);  // no whole number of units
  // A track without samples, which FindTracks has to drop and which must not disturb the other.
  HostTrackCreateMedia(HostMovieAddTrack(TheMovie(), 0, 0, kFullVolume), 'soun', 6000, nullptr, 0);
  AddSoundTrack(TheMovie(), sound, 1, 6000);
  EXPECT_EQ(ExportPiece(TheMovie()), LittleEndianBytes(sound));
  // Unit 3 starts at sample 30, and two units hold 20 samples.
  EXPECT_EQ(ExportPiece(TheMovie(), 3, 2), LittleEndianBytes(Ramp(20, 30)));
  EXPECT_EQ(ExportPiece(TheMovie(), 7, 1), LittleEndianBytes(Ramp(10, 70)));
  // The sound ends near unit 2001. Without a given track, a start behind that yields no bytes.
  EXPECT_EQ(ExportPiece(TheMovie(), 9000, 10), std::vector<u8>());
}

// A track ends up to a unit before its media, which means all of that. A whole unit was taken off.
TEST_F(OlderSoundExport, WhatWasTrimmedByAUnitStaysAway) {
  const Samples sound = Ramp(1000);
  Track track = AddSoundTrack(TheMovie(), sound, 1, 6000);
  // 1000 samples fill 100 units; without the last unit 990 are left. The mixer must not take the
  // missing ten for a rounded end and play them after all.
  HostMovieDeleteSegment(TheMovie(), 99, 1);
  EXPECT_EQ(ExportPiece(TheMovie()), LittleEndianBytes(Ramp(990)));

  movie_ = NewTestMovie();
  // 44173 samples are 600 units of 73.5 samples and 73 more, just short of another unit. All must
  // come out.
  AddSoundTrack(TheMovie(), Samples(44173), 1, 44100);
  EXPECT_EQ(ExportPiece(TheMovie()).size(), 2u * 44173);

  // One unit that was added to the media for another place.
  movie_ = NewTestMovie();
  track = AddSoundTrack(TheMovie(), sound, 1, 6000);
  const Media media = HostTrackMedia(track);
  const std::vector<u8> unit = LittleEndianBytes(Ramp(10, 5000));
  HostMediaEditsOpen(media);
  HostMediaAddSampleData(media, unit.data(), 20, 1, 0,
                         NewHandle(TestSoundDescription('sowt', 1, 16, 6000)).Get(), 10, 0,
                         nullptr);
  // The ten new samples lie behind the thousand in the media but are played first. The old clip
  // now ends one unit before the end of its media, and what follows there must not be heard a
  // second time.
  HostTrackInsertMedia(track, 0, 1000, 10, kNormalRate);
  Samples expected = Ramp(10, 5000);
  expected.insert(expected.end(), sound.begin(), sound.end());
  EXPECT_EQ(ExportPiece(TheMovie()), LittleEndianBytes(expected));
}

TEST_F(OlderSoundExport, PiecesJoinToTheWhole) {
  const auto expectJoins = [&] {
    // The cuts fall inside frames and packets: 7 units are 514.5 frames at 44100 Hz, and about 93
    // at 8000 Hz, where an 'ima4' packet takes 64. The pieces match only if the mix and its
    // compressor go on over the cut.
    for (const auto& [format, rate] : {std::pair<FourCC, i32>{'sowt', 44100}, {'ima4', 8000}}) {
      SCOPED_TRACE(CodeText(format));
      Choose(format, 16, 2, rate);
      const std::vector<u8> whole = ExportPiece(TheMovie());
      // Makes sure that there is enough sound for the comparison to mean something.
      EXPECT_GT(whole.size(), 4000u);
      // 110 and 121 lie in the gap of the stereo track, 250 in sound that follows it.
      EXPECT_EQ(JoinedPieces({0, 7, 110, 121, 250}), whole);
    }
  };
  MakeTwoTracks();
  expectJoins();
  // With one track left, NeedsUnbrokenRun decides by its format and no longer by the number of
  // tracks.
  HostMovieRemoveTrack(HostMovieGetTrackAt(TheMovie(), 2));
  expectJoins();
}

TEST_F(OlderSoundExport, AMixGoesOnOverRoundingButNotOverAJump) {
  AddSoundTrack(TheMovie(), Ramp(1000), 1, 600);
  // Silence leaves the ramp as it is, but a second track makes the exporter ask for an unbroken
  // run.
  AddSoundTrack(TheMovie(), Samples(1000), 1, 600);
  EXPECT_EQ(ExportPiece(TheMovie(), 0, 100), LittleEndianBytes(Ramp(100)));
  // There is one sample to a unit. The piece asks for 105 though the last ended at 100; that
  // passes for rounding, so the mix goes on with sample 100.
  EXPECT_EQ(ExportPiece(TheMovie(), 105, 100), LittleEndianBytes(Ramp(100, 100)));
  // 211 is too far from where the last piece ended, so a new mix starts at exactly that sample.
  EXPECT_EQ(ExportPiece(TheMovie(), 211, 100), LittleEndianBytes(Ramp(100, 211)));
}

TEST_F(OlderSoundExport, ForgetsAMovieThatIsGone) {
  for (const i16 first : {0, 5000}) {
    // The first round leaves a mix paused at unit 3 with tracks of a movie that is now destroyed.
    // The second must start with 5000 and not go on with the old ramp.
    movie_.reset();
    movie_ = NewTestMovie();
    AddSoundTrack(TheMovie(), Ramp(1000, first), 1, 600);
    EXPECT_EQ(ExportPiece(TheMovie(), 0, 3), LittleEndianBytes(Ramp(3, first)));
  }
}

TEST_F(OlderSoundExport, WithoutAChoiceLosesNothingOfTheTracks) {
  const auto facts = [](const SoundFormatDesc& d) {
    // The unary plus makes plain integers of the fields; the rate is 16.16 fixed point, so its
    // upper half is the number of hertz.
    return std::tuple(CodeText(d.format), +d.channels, +d.sampleSize, d.sampleRate >> 16);
  };
  const Track bytes =
      AddTrackOf(TheMovie(), 'soun', 22050, TestSoundDescription('raw ', 1, 8, 22050),
                 {{CountingBytes(0, 500), 1, 500}});
  EXPECT_EQ(facts(ExportedFormat()), std::tuple("raw ", 1, 8, 22050));
  // A track that is off the centre needs two channels, though its samples are mono.
  StandInSetBalance(HostTrackMedia(bytes), 10);
  EXPECT_EQ(facts(ExportedFormat()), std::tuple("raw ", 2, 8, 22050));
  // Ten packets of 34 bytes and 64 samples each.
  const Track packets =
      AddTrackOf(TheMovie(), 'soun', 44100, TestSoundDescription('ima4', 1, 16, 44100),
                 {{std::vector<u8>(340), 1, 640}});
  // The widest of both tracks counts: two channels from the balance, 16 bits and 44100 Hz from the
  // packets. 'raw ' is kept only with 8 bits, so the format becomes 'twos'.
  EXPECT_EQ(facts(ExportedFormat()), std::tuple("twos", 2, 16, 44100));
  // Alone, the packets need neither the second channel nor the 8-bit track, but they are still
  // decoded to 'twos'.
  EXPECT_EQ(facts(ExportedFormat(packets)), std::tuple("twos", 1, 16, 44100));
  // There is no compressor for this format, so 16 bits fall back to 'sowt' while the chosen rate
  // and channels stay.
  Choose('what', 16, 1, 8000);
  EXPECT_EQ(facts(ExportedFormat()), std::tuple("sowt", 1, 16, 8000));
  Choose('KOV3', 16, 1, 8000);
  EXPECT_EQ(facts(ExportedFormat()), std::tuple("KOV3", 1, 8, 8000));

  OpenOlder(kSunAudio);
  ASSERT_EQ(Export(TheMovie()), kSuccess);
  EXPECT_EQ(LoadBig<u32>(&FileBytes()[12]), 1u) << "mu-law";
}

// The importer makes a track of packets out of them, which is decoded on the way out.
TEST_F(OlderSoundExport, PacketsGoOutAndComeBackWithTheLastOneCompleted) {
  const Samples sound = TestTone(1000, 1, 6000, 3);
  AddSoundTrack(TheMovie(), sound, 1, 6000);
  OpenOlder(kResourceFile);
  Choose('ima4', 16, 1, 6000);
  ASSERT_EQ(Export(TheMovie()), kSuccess);

  movie_ = NewTestMovie();
  FileSpec spec{};
  HostAliasResolve(alias_.Get(), &spec);
  const OwnedInstance importer(HostComponentOpenDefault('eat ', kResourceFile));
  ASSERT_EQ(CallMovieImporterFromFile(importer.Get(), &spec, TheMovie(), nullptr, nullptr, 0,
                                      nullptr, 0, nullptr),
            kSuccess);
  OpenOlder(kAiff);
  ASSERT_EQ(Export(TheMovie()), kSuccess);
  // 1000 samples need 16 packets of 64, and the last one is filled up: 16 * 64 = 1024.
  EXPECT_EQ(FileContents().frames, 1024);
  // The codec is lossy, so the samples need only come close.
  EXPECT_LE(LargestError(FileContents(), sound), 500);
}

TEST_F(OlderSoundExport, GivesDecoderAndCompressorEachItsOwnSettings) {
  const OwnedHandle description = NewHandle(TestSoundDescription('in24', 1, 16, 600));
  // The track's samples are little-endian by this setting, while an AIFF file wants 'in24'
  // big-endian. Were the setting handed on to the compressor, 0x123400 would be written with its
  // bytes reversed.
  HostSoundDescriptionAddExtension(
      description.Get(), NewHandle(audio::PcmWaveChain('in24', std::endian::little)).Get(), 'wave');
  const std::span<const u8> bytes = HandleBytes(description.Get());
  AddTrackOf(TheMovie(), 'soun', 600, std::vector<u8>(bytes.begin(), bytes.end()),
             {{{0, 0x34, 0x12, 0, 0, 0x80}, 1, 2}});
  OpenOlder(kAiff);
  Choose('in24', 24, 1, 600);
  ASSERT_EQ(Export(TheMovie()), kSuccess);
  // 24-bit 0x123400 and 0x800000 are 0x1234 and -0x8000 in 16 bits.
  EXPECT_LE(LargestError(FileContents(), Samples{0x1234, -0x8000}), 1);
}

TEST_F(OlderSoundExport, AnyCompressorGetsItsSettingsUnderTheNameThatItKnows) {
  // One atom: its size of 9 bytes, its type and a single byte of data.
  const std::vector<u8> chosen{0, 0, 0, 9, 'o', 'p', 't', 's', 7};
  for (const FourCC name : {'evaw', 'wave'}) {
    OtherCompressor::Register(name);
    OutputStage stage;
    EXPECT_EQ(stage.Open({OtherCompressor::kFormat, 2, 16, 32000u << 16,
                          NewHandle(settings::EndedChain(chosen))}),
              kSuccess);
    EXPECT_EQ(OtherCompressor::settings, chosen) << CodeText(name);
    EXPECT_EQ(OtherCompressor::rate, 32000u << 16);
    EXPECT_EQ(OtherCompressor::channels, 2u);
  }
}

TEST_F(OlderSoundExport, FollowsAChangeOfDescription) {
  const Track track = AddSoundTrack(TheMovie(), Ramp(3), 1, 600);
  const u8 bytes[] = {0x81, 0x7F};
  const Media media = HostTrackMedia(track);
  HostMediaEditsOpen(media);
  HostMediaAddSampleData(media, bytes, 2, 1, 0,
                         NewHandle(TestSoundDescription('raw ', 1, 8, 600)).Get(), 2, 0, nullptr);
  // One clip from media time 1 to 5 takes samples 1 and 2 of the first description and then both
  // bytes of the second, so the change falls in the middle of a clip.
  HostTrackInsertMedia(track, 3, 1, 4, kNormalRate);
  Choose('sowt', 16, 1, 600);
  // 'raw ' bytes have their zero at 0x80: 0x81 is one step above and becomes 0x100, 0x7F is one
  // below and becomes -0x100.
  EXPECT_EQ(ExportPiece(TheMovie()), LittleEndianBytes(Samples{0, 1, 2, 1, 2, 0x100, -0x100}));
}

// Blocks of this kind that hold zeros behind their first sample repeat that.
TEST_F(OlderSoundExport, DecodesEachClipWithItsOwnSettings) {
  const auto describe = [](FourCC format, const std::vector<u8>& settings) {
    const StreamFormatRecord clip{600, format, 0, 0, 0, 0, 1, 0, 0};
    OwnedHandle description;
    EXPECT_EQ(HostSoundDescriptionFromFormat(&clip, nullptr, 0, settings.data(),
                                             static_cast<u32>(settings.size()), 'mvlo',
                                             description.Out()),
              kSuccess);
    return description;
  };
  // Describes mono blocks of the given size. A block holds one sample in its first four bytes and
  // two in each further byte: 1 + 2 * 28 = 57 for 32 bytes, 1 + 2 * 8 = 17 for 12.
  const auto blocksOf = [&](u16 bytes) {
    std::vector<u8> record(20);
    StoreLittle(&record[2], u16{1});
    StoreLittle(&record[12], bytes);
    StoreLittle(&record[14], u16{4});
    return describe(0x6D730011, audio::WaveChainOf(0x6D730011, {0x6D730011, record}));
  };
  const auto samplesOf = [&](std::endian order) {
    OwnedHandle description = NewHandle(TestSoundDescription('in24', 1, 16, 600));
    HostSoundDescriptionAddExtension(description.Get(),
                                     NewHandle(audio::PcmWaveChain('in24', order)).Get(), 'wave');
    return description;
  };
  struct Clip {
    OwnedHandle description;
    std::vector<u8> bytes;
    Samples sound;
  };
  std::vector<u8> longBlock(32), shortBlocks(24);
  // The first sample of a block is little-endian, so a 0x10 in the second byte makes it 0x1000.
  longBlock[1] = 0x10;
  shortBlocks[1] = 0x20;
  // Byte 13 is the second byte of the second block, which begins at 12; its 17 samples are
  // therefore 0x3000.
  shortBlocks[13] = 0x30;
  Samples shortSounds(34, 0x2000);
  std::fill(shortSounds.begin() + 17, shortSounds.end(), i16{0x3000});
  std::vector<Clip> clips;
  // The byte order changes from clip to clip under the same format, so a decoder that kept the
  // settings of the clip before would give wrong values.
  clips.push_back({samplesOf(std::endian::little), {0, 0x34, 0x12}, {0x1234}});
  clips.push_back({samplesOf(std::endian::big), {0x12, 0x35, 0}, {0x1235}});
  clips.push_back({samplesOf(std::endian::little), {0, 0x36, 0x12}, {0x1236}});
  // Without a setting 'in24' is big-endian. It follows a little-endian clip, whose setting must
  // not linger.
  clips.push_back({NewHandle(TestSoundDescription('in24', 1, 16, 600)), {0x12, 0x37, 0}, {0x1237}});
  clips.push_back({blocksOf(32), longBlock, Samples(57, 0x1000)});
  // The same format as the clip before, but with blocks of another size, so the decoder has to be
  // set up again here too.
  clips.push_back({blocksOf(12), shortBlocks, shortSounds});

  const Track track = HostMovieAddTrack(TheMovie(), 0, 0, kFullVolume);
  const Media media = HostTrackCreateMedia(track, 'soun', 600, nullptr, 0);
  HostMediaEditsOpen(media);
  Samples expected;
  for (const Clip& clip : clips) {
    // Media and movie both count 600 units a second, so one number serves as the place in the
    // media and in the track.
    const i32 start = HostMediaGetDuration(media), count = static_cast<i32>(clip.sound.size());
    ASSERT_EQ(HostMediaAddSampleData(media, clip.bytes.data(), static_cast<u32>(clip.bytes.size()),
                                     1, 0, clip.description.Get(), count, 0, nullptr),
              kSuccess);
    HostTrackInsertMedia(track, start, start, count, kNormalRate);
    expected.insert(expected.end(), clip.sound.begin(), clip.sound.end());
  }
  Choose('sowt', 16, 1, 600);
  EXPECT_EQ(ExportPiece(TheMovie()), LittleEndianBytes(expected));
}

TEST_F(OlderSoundExport, TakesTheSoundOutOfDvFrames) {
  dv::LibdvEncoder encoder(dv::System::k525x60);
  std::vector<TestSamples> frames;
  for (i16 first = 0; first < 3 * 1600; first += 1600) {
    // Both channels are equal, so that mixing them down to mono gives the ramp itself. There are
    // more samples than the 1600 that the encoder is expected to take for a frame.
    Samples left = Ramp(2000, first), right = left;
    frames.push_back({dv::FrameWithoutSound(dv::System::k525x60), 1600});
    ASSERT_EQ(encoder.EncodeAudio(left, right, 48000, frames.back().bytes), 1600);
  }
  AddTrackOf(TheMovie(), 'soun', 48000, TestSoundDescription('vdva', 2, 16, 48000), frames);
  Choose('sowt', 16, 1, 48000);
  // A unit has 80 samples and a frame 20 units, so both cuts, at samples 800 and 2400, fall in the
  // middle of a frame.
  EXPECT_EQ(JoinedPieces({0, 10, 30}), LittleEndianBytes(Ramp(3 * 1600)));
}

TEST_F(OlderSoundExport, WritesThePacketsOfACompressorThatLooksAhead) {
  AddSoundTrack(TheMovie(), TestTone(5000, 1, 22050), 1, 22050);
  std::vector<u8> files[2];
  for (const bool isOlder : {false, true}) {
    Open(kAiff, isOlder ? 'spt1' : 'spit');
    Choose('QDM2', 16, 1, 22050);
    ASSERT_EQ(Export(TheMovie()), kSuccess);
    files[isOlder] = FileBytes();
  }
  // A compressor that looks ahead still holds packets when its input ends. They are written last,
  // so the end of the file shows whether they were fetched.
  constexpr std::size_t kTail = 200;
  ASSERT_GT(files[1].size(), kTail + 100);
  EXPECT_TRUE(std::equal(files[1].end() - kTail, files[1].end(), files[0].end() - kTail));
}

TEST_F(OlderSoundExport, GivesTheMovieItsTimeBackAfterFollowingAVolume) {
  const Track track = AddSoundTrack(TheMovie(), Samples(600, 100), 1, 600);
  // The track refers to itself, which makes the exporter follow a volume over time and move the
  // movie for that.
  StandInAddTrackReference(track, 'ssrc', track);
  HostMovieSetTimeValue(TheMovie(), 77);
  EXPECT_EQ(ExportPiece(TheMovie()), LittleEndianBytes(Samples(1200, 100))) << "in stereo";
  // Write puts back the time that it found, here 77.
  EXPECT_EQ(HostMovieGetCurrentTime(TheMovie(), nullptr), 77);
}

TEST_F(OlderSoundExport, RefusesWhatItCannotMix) {
  OpenOlder(kAiff);
  const auto isValid = [&](Track track) {
    // Neither true nor false, so a call that leaves the answer unset is noticed.
    Bool8 valid = 2;
    EXPECT_EQ(CallMovieExporterValidate(Exporter(), TheMovie(), track, &valid), kSuccess);
    return valid;
  };
  const Track pictures = AddPictureTrack(TheMovie());
  EXPECT_EQ(Export(TheMovie()), kNoTrack);
  const Track track = AddSoundTrack(TheMovie(), Ramp(60), 1, 600);
  EXPECT_EQ(std::tuple(isValid(nullptr), isValid(track), isValid(pictures)), std::tuple(1, 1, 0));
  EXPECT_EQ(Export(TheMovie(), pictures), kNoTrack);
  // The track is good but belongs to another movie.
  EXPECT_EQ(Export(NewTestMovie().get(), track), kNoTrack);
  // 60 samples at 600 Hz last 60 units, so a start at 60 is already behind the track.
  EXPECT_EQ(Export(TheMovie(), track, 60), kBadTime);
  Choose('twos', 16, 0);
  EXPECT_EQ(Export(TheMovie()), kBadParameter);

  std::vector<u8> version2 = TestSoundDescription('lpcm', 1, 16, 600);
  version2.resize(sizeof(SoundFormatDesc2));
  // Makes a description of version 2, which FindTracks does not take.
  StoreLittle<u32>(&version2[0], sizeof(SoundFormatDesc2));
  StoreLittle<i16>(&version2[16], 2);
  AddTrackOf(TheMovie(), 'soun', 600, version2, {{{0, 0}}});
  // One such track leaves the movie as a whole without an answer, while the other track can still
  // be exported by itself.
  EXPECT_EQ(std::tuple(isValid(nullptr), isValid(track)), std::tuple(0, 1));
  EXPECT_EQ(Export(TheMovie()), kNoTrack);
}

TEST_F(OlderSoundExport, MissingSamplesFailAlsoBesideATrackThatGoesOn) {
  AddSoundTrack(TheMovie(), Ramp(30000), 1, 600);
  // The media claims 100 samples of one byte, but its data has only 10 bytes. The other track is
  // sound, and its samples must not hide the failure.
  const OwnedHandle data = NewHandle(CountingBytes(0, 10));
  const Track track = HostMovieAddTrack(TheMovie(), 0, 0, kFullVolume);
  const Media media =
      HostTrackCreateMedia(track, 'soun', 600, ReferenceTo(data.Get()).Get(), 'hndl');
  HostMediaAddSamples(media, 0, 100, 1, NewHandle(TestSoundDescription('raw ', 1, 8, 600)).Get(),
                      100, 0, nullptr);
  HostTrackInsertMedia(track, 0, 0, 100, kNormalRate);
  OpenOlder(kWave);
  EXPECT_EQ(Export(TheMovie(), nullptr, 0, 200), kReadFailed);
  // The media refers to `data`, which is gone before TearDown runs, so the movie has to go first.
  movie_.reset();
}

TEST_F(OlderSoundExport, SamplesThatLastLongerThanTheirBytesFail) {
  for (const FourCC format : {'twos', 'NONE'}) {
    movie_ = NewTestMovie();
    // 600 frames of 16-bit stereo take 2400 bytes, but the sample has 600.
    AddTrackOf(TheMovie(), 'soun', 600, TestSoundDescription(format, 2, 16, 600),
               {{std::vector<u8>(600), 1, 600}});
    OpenOlder(kWave);
    EXPECT_EQ(Export(TheMovie()), kReadFailed);
  }
}

TEST_F(OlderSoundExport, TellsProgressAndCanBeStopped) {
  AddSoundTrack(TheMovie(), TestTone(30000));
  OpenOlder(kWave);
  ProgressLog log;
  CallMovieExporterSetProgressProc(Exporter(), ProgressLog::Proc, &log);
  ASSERT_EQ(Export(TheMovie()), kSuccess);
  log.ExpectOneRun();
  ASSERT_EQ(log.reports.size(), 6u);
  // Progress is 16.16 fixed point, so 0x10000 means that all is done.
  EXPECT_EQ(log.reports[4].done, 0x10000);
  log = {.reports = {}, .refusedUpdate = 2};
  EXPECT_EQ(Export(TheMovie()), kCancelled);
  // A stopped export has to close its run of reports just like one that succeeds.
  log.ExpectOneRun();
}

TEST_F(OlderSoundExport, TellsEveryFailure) {
  AddSoundTrack(TheMovie(), TestTone(500, 2, 6000), 2, 6000);
  // Two packets, 68 bytes for 128 samples. Beside the first track they make the export both decode
  // and mix, so those steps can fail too.
  AddTrackOf(TheMovie(), 'soun', 6000, TestSoundDescription('ima4', 1, 16, 6000),
             {{CountingBytes(0, 68), 1, 128}});
  for (const auto& [fileType, format] :
       {std::pair<FourCC, FourCC>{kAiff, 'raw '}, {kResourceFile, 'ima4'}}) {
    OpenOlder(fileType);
    Choose(format, format == 'raw ' ? 8 : 16);
    ExpectFailuresAreTold([&] { return Export(TheMovie()); });
  }
}

TEST_F(OlderSoundExport, SettingsTravelInAContainer) {
  AddSoundTrack(TheMovie(), Ramp(600), 1, 600);
  Choose('alaw', 16, 2, 11025);
  EXPECT_EQ(CallMovieExporterSetSampleDescription(Exporter(), nullptr, 'vide'), kUnsupportedType);
  const OwnedHandle atoms = SettingsAtoms();
  OpenOlder(kResource);
  FailEachAllocation([&] {
    // Begins each try without a description, so that it does not lean on the choice left by the
    // one before.
    CallMovieExporterSetSampleDescription(Exporter(), nullptr, 'soun');
    return static_cast<Status>(CallMovieExporterSetSettings(Exporter(), atoms.Get()));
  });
  // The second exporter was given only the container, so these values must have come from there.
  const SoundFormatDesc format = ExportedFormat();
  EXPECT_EQ(std::tuple(CodeText(format.format), +format.channels, format.sampleRate >> 16),
            std::tuple("alaw", 2, 11025));
  EXPECT_EQ(CallMovieExporterSetSettings(Exporter(), nullptr), kBadParameter);
}

TEST_F(OlderSoundExport, AWaveFileKeepsItsSampleSizeInStoredSettings) {
  AddSoundTrack(TheMovie(), Ramp(600), 1, 600);
  const auto writtenFormat = [&] {
    // The old file must not be taken for the result of this export.
    std::filesystem::remove(file_);
    EXPECT_EQ(Export(TheMovie()), kSuccess);
    return FileContents().format;
  };
  using namespace sndfile;
  // A WAVE file holds none of the larger formats under its own name: FitFormatToFile makes them
  // 'raw ', and the sample size alone tells them apart. 'fl64' ends as 32-bit integers.
  for (const auto& [format, written] : {std::pair('in24', kPcm24),
                                        {'in32', kPcm32},
                                        {'fl64', kPcm32},
                                        {'twos', kPcm16},
                                        {'raw ', kUnsigned8}}) {
    SCOPED_TRACE(CodeText(format));
    OpenOlder(kWave);
    ASSERT_EQ(Choose(format, format == 'raw ' ? 8 : 16, 1, 600), kSuccess);
    EXPECT_EQ(writtenFormat(), kWaveFile | written);
    const OwnedHandle atoms = SettingsAtoms();
    OpenOlder(kWave);
    ASSERT_EQ(CallMovieExporterSetSettings(Exporter(), atoms.Get()), kSuccess);
    // Written a second time by a new exporter that knows only the stored settings; the size must
    // survive that way too.
    EXPECT_EQ(writtenFormat(), kWaveFile | written);
  }
}

TEST_F(OlderSoundExport, TakesOverWhenTheHostAsksForIt) {
  // The older exporter does not know the selector 'hrau', so its answer tells which of the two was
  // opened. Zero comes last, which leaves the global setting at 0.
  for (const u32 setting : {2, 0}) {
    StandInSetGlobalSetting('lges', 'snda', sizeof setting, &setting);
    Open(kSunAudio);
    EXPECT_EQ(Set('hrau', Bool8{1}), setting ? kSelectorUnsupported : kSuccess);
    FourCC extension = 0;
    EXPECT_EQ(CallMovieExporterGetExtension(Exporter(), &extension), kSuccess);
    EXPECT_EQ(extension, FourCC{'au  '});
  }
}

TEST(OlderOutputStage, DoublesMonoForStereo) {
  u8 mono[] = {1, 2, 3, 4, 5, 6};
  SoundBufferRecord made{0, 'twos', 1, 16, 0, 3, mono, 0};
  std::vector<u8> stereo(8);
  ByteWriter writer(stereo);
  TakePackets(made, {20, 'twos', 0, 1, 2, 4, 2, 0}, 2, writer);
  // Two of the three samples are taken and each is written twice, once for either channel.
  EXPECT_EQ(stereo, std::vector<u8>({1, 2, 1, 2, 3, 4, 3, 4}));
  // The record moves on past what was taken: one sample is left, and it starts at byte 4.
  EXPECT_EQ(std::tuple(made.sampleCount, made.buffer), std::tuple(1u, &mono[4]));
}

}  // namespace
}  // namespace soundfile::older
