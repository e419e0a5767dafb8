/*
 * Tests the reader through the host's routines, on movies built in memory. The fixture owns one
 * movie and one reader: a test adds tracks, calls Open, may set properties, and compares what
 * ReadAll gathers with samples that it can work out itself. ReadAll keeps the status of its last
 * read in the fixture, where the tests of failures look at it.
 */
#include <numeric>

#include "codecs/audio/complaining_decoder_testing.h"
#include "codecs/audio/sounds_testing.h"
#include "codecs/dv/libdv_testing.h"
#include "host/handle_bytes.h"
#include "standin/movies/movie_testing.h"
#include "standin/sound/audio_testing.h"
#include "standin/sound/tones_testing.h"
#include "standin/system/fixed_point.h"

using audio::BytesOf, audio::LivelySound;

namespace {

using Samples = std::vector<i16>;

// Rising numbers show in a comparison which frame was lost, doubled or moved.
Samples Counting(int first, int count) {
  Samples samples(count);
  std::iota(samples.begin(), samples.end(), static_cast<i16>(first));
  return samples;
}

Samples Joined(std::initializer_list<Samples> parts) {
  Samples joined;
  for (const Samples& part : parts) joined.insert(joined.end(), part.begin(), part.end());
  return joined;
}

class AudioReader : public HostTest {
 protected:
  void SetUp() override {
    HostTest::SetUp();
    movie = NewTestMovie();
  }
  void TearDown() override {
    // Goes before the movie that it reads. It is null if the test opened none.
    HostMovieAudioReaderClose(reader);
    movie.reset();
    HostTest::TearDown();
  }

  void Open() {
    // Lets a test open again after it changed the movie, with all properties back at their
    // defaults.
    HostMovieAudioReaderClose(reader);
    ASSERT_EQ(HostMovieAudioReaderOpen(movie.get(), 0, &reader), kSuccess);
  }
  // ReadAll gathers 16-bit samples, so a test sets this format before using it.
  void Open(f64 rate, u32 channels) {
    Open();
    ASSERT_EQ(Set('xaud', 'asbd', Pcm(16, kSignedLittle, channels, rate)), kSuccess);
  }
  template <class T>
  Status Set(FourCC propertyClass, FourCC id, const T& value) {
    return HostMovieAudioReaderSetProperty(reader, propertyClass, id, sizeof value, &value);
  }
  template <class T>
  T Get(FourCC id) {
    T value{};
    EXPECT_EQ(HostMovieAudioReaderGetProperty(reader, 'xaud', id, sizeof value, &value, nullptr),
              0);
    return value;
  }

  // Up to the end or a failure, in pieces.
  Samples ReadAll(u32 piece = 1000) {
    const u32 channels = Get<StreamFormatRecord>('asbd').channelsPerFrame;
    Samples all, room(piece * channels);
    status = kSuccess;
    for (u32 flags = 0; status == kSuccess && !(flags & kMovieAudioEnded);) {
      // Asks for more than there can be, so that the room in the buffer alone sets the size of a
      // piece.
      u32 frames = UINT32_MAX;
      // Made anew each time, because a read changes the byte size to what it delivered.
      SoundBufferList list{1, {{channels, 2 * piece * channels, room.data()}}};
      status = HostMovieAudioReaderRead(reader, &frames, &list, &flags);
      EXPECT_EQ(list.buffers[0].byteSize, 2 * frames * channels);
      // Frames ahead of a failure are valid too, so they are added whatever the status is.
      all.insert(all.end(), room.begin(), room.begin() + frames * channels);
    }
    return all;
  }

  OwnedMovie movie;
  MovieAudioReader reader = nullptr;
  Status status = kSuccess;
};

TEST_F(AudioReader, NeedsAMovieWithEnabledSound) {
  AddPictureTrack(movie.get());
  const Track track = AddSoundTrack(movie.get(), TestTone(100));
  HostTrackSetEnabled(track, 0);
  EXPECT_EQ(HostMovieAudioReaderOpen(movie.get(), 0, &reader), kNoTrack);
  HostTrackSetEnabled(track, 1);
  Open();
  // The first track holds the pictures, and only a sound track can be chosen.
  EXPECT_EQ(Set('xmov', '1trk', HostMovieGetTrackAt(movie.get(), 1)), kNoTrack);
  // From here on the reader is there without its movie.
  movie.reset();
  EXPECT_EQ(Set('xmov', 'disc', Bool8{1}), kNoMovie);
}

TEST_F(AudioReader, OffersTheMostThatItsTracksHave) {
  AddSoundTrack(movie.get(), TestTone(4410), 2, 22050);
  const Track mono =
      AddTrackOf(movie.get(), 'soun', 48000, TestSoundDescription('in24', 1, 16, 48000),
                 {{std::vector<u8>(3 * 4800), 1, 4800}});
  Open();
  // Two channels come from the first track and the rate of 48000 from the second.
  EXPECT_EQ(Get<StreamFormatRecord>('asbd'), Pcm(32, kCanonical, 2, 48000));
  EXPECT_EQ(Get<ChannelLayoutRecord>('clay').tag, ChannelLayoutRecord::kStereo);
  EXPECT_EQ(Set('xmov', 'time', TimeRecord{30, 600, nullptr}), kSuccess);
  // The longer track has 4410 frames at 22050, or 0.2 seconds, which are 9600 frames at 48000. The
  // start at 30 / 600 of a second takes 2400 of them away.
  EXPECT_EQ(Get<TimeRecord>('dura').value, 7200);
  u32 bits = 0;
  EXPECT_EQ(HostMovieObjectGetProperty(movie.get(), 'audi', 'mssz', sizeof bits, &bits, nullptr),
            kSuccess);
  // The 'in24' track counts with 24 bits, although 16 were given for its description.
  EXPECT_EQ(bits, 24u);

  EXPECT_EQ(Set('xmov', '1trk', mono), kSuccess);
  EXPECT_EQ(Get<StreamFormatRecord>('asbd').channelsPerFrame, 1u);
  EXPECT_EQ(Set('xaud', 'clay', ChannelLayoutRecord{ChannelLayoutRecord::kDiscrete | 4, 0, 0, {}}),
            0);
  // The layout of four channels decides, though the chosen track is mono.
  EXPECT_EQ(Get<StreamFormatRecord>('asbd').channelsPerFrame, 4u);
}

// 1000 frames are no whole number of the movie's units.
TEST_F(AudioReader, GivesASingleTrackBackUnchanged) {
  const Samples sound = LivelySound(1000, 2);
  AddSoundTrack(movie.get(), sound);
  Open(44100, 2);
  // Pieces of 7 do not divide 1000 either: 142 of them leave a last one of 6 frames.
  EXPECT_EQ(ReadAll(7), sound);

  Open();
  PlanarBuffers planes(2, 2000);
  u32 frames = 2000;
  EXPECT_EQ(HostMovieAudioReaderRead(reader, &frames, planes.List(), nullptr), kSuccess);
  ASSERT_EQ(frames, 1000u);
  // The canonical format has full scale at 1, so 32768 brings back the 16-bit value. This is the
  // last frame of the right channel.
  EXPECT_EQ(planes.channels[1][999] * 32768, sound.back());
}

TEST_F(AudioReader, SumsTracksAtTheirBalance) {
  const Track stereo = AddSoundTrack(movie.get(), Samples{1000, 2000, 32767, -32768}, 2, 600);
  const Track mono = AddSoundTrack(movie.get(), Samples{100, 200, 300}, 1, 600);
  Open(600, 2);
  // The mono track goes to both sides at full level. In the second frame 32767 + 200 is held to
  // 32767, while -32768 + 200 fits. The third frame has mono sound only.
  EXPECT_EQ(ReadAll(), Samples({1100, 2100, 32767, -32568, 300, 300}));

  // Halves the mono track on the left and leaves the right alone: 1000 + 50, but 2000 + 100.
  StandInSetBalance(HostTrackMedia(mono), 64);
  Open(600, 2);
  EXPECT_EQ(ReadAll(), Samples({1050, 2100, 32767, -32568, 150, 300}));

  HostTrackSetSilent(stereo, 1, 0);
  StandInSetBalance(HostTrackMedia(mono), 0);
  Open(600, 2);
  // Discrete channels are not spread: mono sound goes to the first one, and the second stays
  // silent.
  Set('xmov', 'disc', Bool8{1});
  EXPECT_EQ(ReadAll(), Samples({100, 0, 200, 0, 300, 0}));
}

TEST_F(AudioReader, FollowsEditsAndChangesOfFormat) {
  const Track track = AddSoundTrack(movie.get(), Counting(1, 100), 1, 6000);
  const Media media = HostTrackMedia(track);
  const OwnedHandle unsigned8 = NewHandle(TestSoundDescription('raw ', 1, 8, 6000));
  // Unsigned bytes have their middle at 0x80, so 0x81 is one step above silence, or 256 in 16
  // bits.
  const std::vector<u8> data(20, 0x81);
  HostMediaEditsOpen(media);
  ASSERT_EQ(HostMediaAddSampleData(media, data.data(), 20, 1, 0, unsigned8.Get(), 20, 0, nullptr),
            0);
  // A unit of the movie is 10 frames here. The track ends at 10, so there are 20 silent frames up
  // to 12. The edit takes the last 10 counting samples and the 20 bytes behind them, and so
  // changes format midway.
  ASSERT_EQ(HostTrackInsertMedia(track, 12, 90, 30, kFixedOne), kSuccess);  // behind a gap
  // Pushes what follows back by 10 frames, and the gap keeps its length.
  ASSERT_EQ(HostTrackInsertMedia(track, 1, 50, 10, kFixedOne), kSuccess);
  const Samples expected = Joined({Counting(1, 10), Counting(51, 10), Counting(11, 90), Samples(20),
                                   Counting(91, 10), Samples(20, 256)});
  Open(6000, 1);
  EXPECT_EQ(ReadAll(13), expected);
  // Frame 15 lies in the middle of the inserted edit.
  Set('xmov', 'time', TimeRecord{15, 6000, nullptr});
  EXPECT_EQ(ReadAll(), Samples(expected.begin() + 15, expected.end()));
}

TEST_F(AudioReader, PlaysAnEditAtItsRate) {
  const Track track = AddSoundTrack(movie.get(), TestTone(4800, 1, 48000, 1000), 1, 48000);
  // At double rate the 4800 frames last 2400, put ahead of the 4800 that were there: 7200 in all.
  ASSERT_EQ(HostTrackInsertMedia(track, 0, 0, 4800, 2 * kFixedOne), kSuccess);
  Open(48000, 1);
  const Samples sound = ReadAll();
  ASSERT_EQ(sound.size(), 7200u);
  // Twice as fast, the tone of 1000 Hz is heard at 2000 Hz.
  EXPECT_LT(LargestDifference(std::vector<f64>(&sound[0], &sound[2400]),
                              Tone(2000, 48000, 2400, 16384), 100),
            3);
}

TEST_F(AudioReader, GivesTheSameInAnyPiecesAndFromAnyTime) {
  // 60 packets of 64 frames each.
  const std::vector<u8> packets =
      Converted(Pcm(16, kSignedLittle, 2), Coded('ima4', 2), BytesOf(LivelySound(64 * 60, 2)));
  AddTrackOf(movie.get(), 'soun', 48000, TestSoundDescription('ima4', 2, 16, 48000),
             {{packets, 1, 64 * 60}});
  for (const i32 rate : {48000, 44100}) {
    Open(rate, 2);
    const Samples whole = ReadAll(10000);
    // 3840 frames at 48000, and 3528 at 44100.
    ASSERT_EQ(whole.size(), 2u * 3840 * rate / 48000);
    if (rate == 48000) {
      // Without a change of rate, reading must add nothing to what the converter makes of the
      // packets.
      EXPECT_EQ(BytesOf(whole), Converted(Coded('ima4', 2), Pcm(16, kSignedLittle, 2), packets));
    }
    // Frame 1777 is the 50th of its packet, so decoding has to start ahead of the frame that is
    // wanted.
    for (const i32 first : {0, 1, 1777}) {
      Set('xmov', 'time', TimeRecord{first, rate, nullptr});
      EXPECT_EQ(ReadAll(33), Samples(whole.begin() + 2 * first, whole.end())) << first;
    }
  }
}

// The frames hold 1600 samples each, and are said to last longer.
TEST_F(AudioReader, JoinsTheSoundOfDvFramesWithoutSeams) {
  dv::LibdvEncoder encoder(dv::System::k525x60);
  std::vector<TestSamples> frames;
  for (int number = 0; number < 3; ++number) {
    // The encoder uses 1600 of these 2000, and the next frame counts on from there.
    Samples left = Counting(1600 * number, 2000), right = left;
    frames.push_back({dv::FrameWithoutSound(dv::System::k525x60), 1602});
    ASSERT_EQ(encoder.EncodeAudio(left, right, 48000, frames.back().bytes), 1600);
  }
  AddTrackOf(movie.get(), 'soun', 48000, TestSoundDescription('vdva', 2, 16, 48000), frames);
  Open(48000, 2);
  Samples left;
  for (const Samples both = ReadAll(); left.size() < both.size() / 2;)
    left.push_back(both[2 * left.size()]);
  // Three frames of 1602 last 4806. The 4800 samples run on without a gap, and the 6 that are over
  // come as silence at the end.
  EXPECT_EQ(left, Joined({Counting(0, 4800), Samples(6)}));
}

// Each frame holds 1600 samples of its own number, from 1.
OwnedMovie MovieOfDvSound(int count, int duration) {
  dv::LibdvEncoder encoder(dv::System::k525x60);
  std::vector<TestSamples> frames;
  for (int number = 1; number <= count; ++number) {
    Samples left(2000, static_cast<i16>(number)), right = left;
    frames.push_back({dv::FrameWithoutSound(dv::System::k525x60), duration});
    EXPECT_EQ(encoder.EncodeAudio(left, right, 48000, frames.back().bytes), 1600);
  }
  OwnedMovie movie = NewTestMovie();
  AddTrackOf(movie.get(), 'soun', 48000, TestSoundDescription('vdva', 2, 16, 48000), frames);
  return movie;
}

TEST_F(AudioReader, DvSoundStaysWithItsPictures) {
  constexpr int kFrames = 120;
  // Shorter and longer than the 1600 samples in a frame. Unless corrected, sound would be 100
  // samples further off with each frame, and 12000 after 120.
  for (const int duration : {1500, 1700}) {
    movie = MovieOfDvSound(kFrames, duration);
    Open(48000, 2);
    const Samples sound = ReadAll(1000000);
    // Looks at the middle of each frame's time, where the sample tells the number of the frame it
    // came from. One frame of difference is allowed.
    for (int number = 1; number <= kFrames; ++number)
      ASSERT_NEAR(sound[2 * (number * duration - duration / 2)], number, 1);
    Set('xmov', 'time', TimeRecord{0, 48000, nullptr});
    // The corrections must not depend on how the sound is divided into reads.
    EXPECT_EQ(ReadAll(777), sound);
  }
}

// The description has the rate of the first frames. Played faster, sound has the same samples.
TEST_F(AudioReader, ATapeThatChangesItsRateGoesOnAtAnySpeed) {
  dv::LibdvEncoder encoder(dv::System::k625x50);
  std::vector<TestSamples> frames;
  for (const int rate : {32000, 32000, 44100, 44100, 44100}) {
    // In units of the track's scale: a frame lasts 1280 / 32000, which is 1 / 25 of a second.
    const int begin = 1280 * static_cast<int>(frames.size());
    Samples left(2000);
    // The value depends on the time alone: a frame at 44100 has 1764 samples, but climbs as far as
    // one with 1280. Heard at 32000, sample i is therefore near 4 * i throughout.
    for (int i = 0; i < 2000; ++i) left[i] = static_cast<i16>(4 * (begin + i * 32000.0 / rate));
    Samples right = left;
    frames.push_back({dv::FrameWithoutSound(dv::System::k625x50), 1280});
    ASSERT_EQ(encoder.EncodeAudio(left, right, rate, frames.back().bytes), rate / 25);
  }
  const Track track =
      AddTrackOf(movie.get(), 'soun', 32000, TestSoundDescription('vdva', 2, 16, 32000), frames);
  Open(32000, 2);
  const Samples heard = ReadAll();
  ASSERT_EQ(heard.size(), 2u * 5 * 1280);
  for (int i = 0; i < 5 * 1280; ++i) ASSERT_NEAR(heard[2 * i], 4 * i, 2);

  // Five frames last 0.2 seconds, or 120 units of the movie. In 80 units they play 1.5 times as
  // fast, and 48000 is 1.5 times 32000, so the same 6400 frames come out.
  HostTrackScaleSegment(track, 0, 120, 80);
  Open(48000, 2);
  EXPECT_EQ(ReadAll(), heard);
}

// As a recorder writes them that lost the frames behind.
TEST_F(AudioReader, DvFramesMayLastLongerThanTheirSound) {
  constexpr int kFrames = 5;
  for (const int duration : {3200, 96000}) {
    movie = MovieOfDvSound(kFrames, duration);
    for (const int rate : {48000, 24000}) {
      Open(rate, 2);
      const Samples sound = ReadAll();
      // The length of a frame at the rate that is read: 3200 at 48000 are 1600 at 24000.
      const int each = duration / (48000 / rate);
      ASSERT_EQ(sound.size(), 2u * kFrames * each);
      for (int number = 1; number <= kFrames; ++number) {
        const int begin = (number - 1) * each;
        // The sound fills the first 1600 samples, or 800 at 24000, so 400 is well inside it.
        EXPECT_NEAR(sound[2 * (begin + 400)], number, 1);
        // The rest of the frame's time is silent, and does not borrow from the next frame.
        EXPECT_EQ(sound[2 * (begin + each - 400)], 0);
      }
    }
  }
}

TEST_F(AudioReader, MissingBytesAreAFailureAndNotTheEnd) {
  const OwnedHandle data = NewHandle(BytesOf(Samples(250, 1000)));
  const OwnedHandle reference = ReferenceTo(data.Get());
  const OwnedHandle description = NewHandle(TestSoundDescription('sowt', 1, 16, 600));
  const Track track = HostMovieAddTrack(movie.get(), 0, 0, kFullVolume / 2);
  const Media media = HostTrackCreateMedia(track, 'soun', 600, reference.Get(), 'hndl');
  // Claims 1000 bytes for 500 samples, while the data has only 500 bytes.
  ASSERT_EQ(HostMediaAddSamples(media, 0, 1000, 1, description.Get(), 500, 0, nullptr), kSuccess);
  HostTrackInsertMedia(track, 0, 0, 500, kFixedOne);
  Open(600, 1);
  // The third piece would run from 200 to 300, across the end of the data at 250, and fails as a
  // whole. Half the volume makes 500 out of 1000.
  EXPECT_EQ(ReadAll(100), Samples(200, 500)) << "at the track's volume";
  EXPECT_EQ(status, kReadFailed);
}

TEST_F(AudioReader, SamplesThatLastLongerThanTheirBytesAreAFailure) {
  const std::vector<u8> description = TestSoundDescription('sowt', 2, 16, 600);
  // Both have bytes for 150 frames and claim to last 600, once as 600 short samples and once as a
  // single long one.
  for (const TestSamples& samples :
       {TestSamples{std::vector<u8>(600), 1, 600}, {std::vector<u8>(600), 600}}) {
    movie = NewTestMovie();
    AddTrackOf(movie.get(), 'soun', 600, description, {{std::vector<u8>(400), 1, 100}, samples});
    Open(600, 2);
    // The 100 good frames ahead still arrive, as 200 samples.
    EXPECT_EQ(ReadAll(100), Samples(200));
    EXPECT_EQ(status, kReadFailed);
  }
  // In any other scale durations are rounded.
  movie = NewTestMovie();
  // One unit of 1 / 7 second is about 85.7 frames at 600, so 85 frames are as many whole ones as
  // fit. Such a shortfall is no failure.
  AddTrackOf(movie.get(), 'soun', 7, description, {{std::vector<u8>(4 * 85), 1}});
  Open(600, 2);
  ReadAll();
  EXPECT_EQ(status, kSuccess);
}

TEST_F(AudioReader, ADecodersComplaintIsNotTheEndEither) {
  ComplainingDecoder::Register();
  AddTrackOf(movie.get(), 'soun', 600,
             TestSoundDescription(ComplainingDecoder::kFormat, 2, 16, 600),
             {{std::vector<u8>(2000), 1, 500}});
  Open(600, 2);
  ComplainingDecoder::requestsLeft = 1;
  EXPECT_TRUE(ReadAll().empty());
  // Read gives this in place of kEndOfData, which would look like a normal end.
  EXPECT_EQ(status, kDamagedData);
}

TEST_F(AudioReader, SaysWhenNothingDecodesATrack) {
  AddTrackOf(movie.get(), 'soun', 44100, TestSoundDescription('mp4a', 2, 16, 44100),
             {{{1, 2, 3}, 1024}});
  // Opening and setting the format succeed without a decoder; the lack of one shows at the first
  // read.
  Open(44100, 2);
  EXPECT_TRUE(ReadAll().empty());
  EXPECT_EQ(status, kNoComponent);
}

}  // namespace
