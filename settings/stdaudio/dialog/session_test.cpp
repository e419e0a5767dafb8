#include "codecs/audio/qdm2/settings.h"
#include "dialogs/dialog_testing.h"
#include "host/events.h"
#include "settings/stdaudio/dialog/choices.h"
#include "settings/stdaudio/dialog/session_testing.h"
#include "settings/stdaudio/dialog/view_making.h"
#include "standin/movies/movie_testing.h"
#include "standin/player_orders.h"

namespace stdaudio {
namespace {

using Sound = std::vector<i16>;

const StreamFormatRecord kStereo = kDefaultOutput;

class AudioSession : public HostTest {
 protected:
  // A client whose input is a movie of that sound.
  struct Previewing {
    explicit Previewing(const Sound& sound) : track(AddSoundTrack(movie.get(), sound)) {
      client.Convert(kStereo, kStereo);
      EXPECT_EQ(client.Set('prmv', movie.get()), kSuccess);
    }

    // Stands before the track, which is added to this movie while the members are initialised.
    const OwnedMovie movie = NewTestMovie();
    const Track track;
    const AudioClient client;
  };

  // The first take drops what earlier playing has left. The wait of 20 seconds is longer than the
  // ten that a preview plays, and Idle then lets the preview notice the end. A frame is two
  // samples, hence 2 * frames.
  static Sound HeardToTheEnd(Preview& preview) {
    const i16* samples = nullptr;
    StandInTakeHeardSound(&samples);
    EXPECT_EQ(preview.Play(), kSuccess);
    HostDelayTicks(20 * kTicksPerSecond, nullptr);
    preview.Idle();
    EXPECT_FALSE(preview.IsPlaying());
    const u32 frames = StandInTakeHeardSound(&samples);
    return {samples, samples + 2 * frames};
  }

  // What the preview of a conversion should sound like: the sound is coded with the codec and
  // decoded again to the same stereo format.
  static Sound Through(FourCC codec, const Sound& sound) {
    const StreamFormatRecord coded = Coded(codec, 2, kStereo.sampleRate);
    return ListOf<i16>(
        Converted(coded, kStereo, Converted(kStereo, coded, CopyOf(BytesOfList(sound)))));
  }
};

TEST_F(AudioSession, PlaysTenSecondsFromTheMoviesTimeOrFromItsBeginning) {
  const Sound sound = TestTone(11 * 44100, 2, 44100, 440.3);
  // Pairs of the movie's time and the second at which playing should start. The sound lasts 11
  // seconds: from second 1 there are just ten left, while at second 11 it is over and playing
  // starts at 0. The movie counts 600 units a second, and ten seconds are 441000 frames of two
  // samples.
  for (const auto& [second, start] : {std::pair(1, 1), std::pair(11, 0)}) {
    const Previewing with(sound);
    HostMovieSetTimeValue(with.movie.get(), 600 * second);
    const auto first = sound.begin() + 2 * 44100 * start;
    InSession(with.client, [&](Session& session) {
      EXPECT_TRUE(HeardToTheEnd(session.preview) == Sound(first, first + 2 * 441000));
    });
  }
}

TEST_F(AudioSession, PlaysTheConversionOrTheSourceAndReadsTheMovieOnce) {
  const Sound sound = TestTone(14700);
  const Previewing with(sound);
  InSession(with.client, [&](Session& session) {
    Preview& preview = session.preview;
    EXPECT_EQ(preview.Play(), kSuccess);
    // With its track off the movie has no sound to give, so the playing below succeeds only if the
    // excerpt read by the first Play is used again.
    HostTrackSetEnabled(with.track, false);
    EXPECT_EQ(TakeFormat(session.audio, 'ulaw'), kSuccess);
    EXPECT_EQ(preview.Follow(), kSuccess);
    EXPECT_TRUE(preview.IsPlaying());
    preview.SetBypass(false);
    EXPECT_TRUE(HeardToTheEnd(preview) == Through('ulaw', sound));
    preview.SetBypass(true);
    EXPECT_TRUE(HeardToTheEnd(preview) == sound);

    // Another quality reads it again, and finds no sound now.
    with.client.Set('qlty', u32{0});
    EXPECT_NE(preview.Play(), kSuccess);
    HostTrackSetEnabled(with.track, true);
    EXPECT_TRUE(HeardToTheEnd(preview) == sound);
  });
}

TEST_F(AudioSession, PlaysEveryOutputThatTheHostConverts) {
  const Previewing with(TestTone(4410));
  // An empty mask fixes none of the PCM flags, so that float and unsigned outputs are possible as
  // well.
  with.client.Set('crlp', PcmFlags{0, 0});
  for (const StreamFormatRecord& output :
       {Pcm(32, kCanonical, 2), Pcm(8, kUnsignedSamples, 1, 8000), Coded('ima4', 1),
        Coded('aac ', 2)}) {
    with.client.Set('osbd', output);
    InSession(with.client, [&](Session& session) {
      session.preview.SetBypass(false);
      // Only the peak is compared for the others, as another depth, rate, channel count or codec
      // does not give back equal samples. The AAC output has to fail and must not be left playing.
      if (output.format == 'aac ')
        EXPECT_NE(session.preview.Play(), kSuccess);
      else
        EXPECT_GT(std::ranges::max(HeardToTheEnd(session.preview)), 8000);
      EXPECT_FALSE(session.preview.IsPlaying());
    });
  }
}

TEST_F(AudioSession, TakesAllBackAfterCancelAndRemembersItsSwitches) {
  const AudioClient client;
  client.Convert(kStereo, Coded('aac ', 2, 0));
  client.SetKilobits("64");
  client.Set('srcq', 7, 'otac');  // in the converter alone
  const Bytes before = client.Flat();
  for (const bool isOn : {true, false}) {
    const auto show = [&](Session& session) {
      // While the dialog runs the client may not exchange the preview's movie.
      EXPECT_EQ(client.Set('prmv', Movie{}), kPropertyNotReady);
      EXPECT_EQ(TakeLayout(session.audio, ChannelLayoutRecord::kMono), kSuccess);
      EXPECT_EQ(TakeFormat(session.audio, 'ima4'), kSuccess);
      EXPECT_EQ(TakeRate(session.audio, 8000), kSuccess);
      // Preferences are no part of the snapshot: the session's destructor stores them after a
      // cancel too. Both values are tried, so that one left from before cannot pass for a stored
      // one.
      session.preferences = {{.showsAdvanced = isOn}, isOn};
      return kCancelled;
    };
    EXPECT_EQ(Session::Run(RecordOfClient(client), show), kCancelled);
    EXPECT_EQ(client.Flat(), before);
    EXPECT_EQ(client.Get<u32>('srcq', 'otac'), 7u);
    EXPECT_EQ(ReadDialogPreferences().filter.showsAdvanced, isOn);
    EXPECT_EQ(ReadDialogPreferences().bypasses, isOn);
  }
}

TEST_F(AudioSession, CancelTakesBackWhatOpeningHasFitted) {
  // One client has chosen its output, the other has given an input alone and lets the output
  // follow. Each is cancelled twice, at once and after another format was taken, and must be in
  // the same state after both.
  const AudioClient wide, following;
  wide.Convert(Pcm(16, kSignedLittle, 2), Pcm(16, kSignedLittle, 6));
  following.Set('isbd', Pcm(16, kSignedLittle, 6));
  const auto cancel = [](Session& session) {
    EXPECT_EQ(TakeFormat(session.audio, 'ima4'), kSuccess);
    return kCancelled;
  };
  for (const AudioClient* const client : {&wide, &following}) {
    const auto before = client->State();
    EXPECT_EQ(Session::Run(RecordOfClient(*client), [](Session&) { return kCancelled; }),
              kCancelled);
    EXPECT_EQ(client->State(), before);
    EXPECT_EQ(Session::Run(RecordOfClient(*client), cancel), kCancelled);
    EXPECT_EQ(client->State(), before);
  }
  // The output still has to follow a new input. Had the restore counted as a choice of the client,
  // it would have stayed at 16 bits and six channels.
  following.Set('isbd', Pcm(24, kSignedLittle, 1));
  EXPECT_EQ(following.Output(), Pcm(24, kSignedLittle, 1));
}

TEST_F(AudioSession, LeavesNothingBehindWithoutMemory) {
  const Previewing with(TestTone(100));
  with.client.Set('crl#', AudioClient::Ids{ChannelLayoutRecord::kStereo});
  Audio& audio = RecordOfClient(with.client);
  // Wherever an allocation fails, the session must have cleared its flag and removed its listeners
  // by the time Run returns.
  FailEachAllocation([&] {
    const ComponentResult result = Session::Run(audio, [](Session& session) {
      View view;
      const AudioStatus status = MakeView(session.audio, 0, {}, session.texts, view);
      return status ? status : session.preview.Play();
    });
    EXPECT_FALSE(audio.dialogRuns);
    EXPECT_FALSE(audio.listeners);
    return static_cast<Status>(result);
  });
}

TEST_F(AudioSession, TakesOverWhatACodecsOwnDialogHasChosen) {
  const ComponentCall<129, ComponentResult(Instance)> requestOptions;
  const AudioClient client;
  AudioListener listener(client);
  EXPECT_EQ(requestOptions(client), kSuccess);
  EXPECT_TRUE(listener.Take().empty());

  client.Convert(kStereo, Coded('QDM2', 2, 44100));
  const u32 packetBefore = client.Output().bytesPerPacket;
  const Bytes chosen = audio::qdm2::WaveChain({.bitRate = 48000});
  // The user picks a text in item 3 and then hits item 1, which accepts. The 2 in the later script
  // cancels.
  Do(R"(3="48 kbit/s" 1)");
  listener.Take();
  EXPECT_EQ(requestOptions(client), kSuccess);
  EXPECT_EQ(client.List('kuki'), chosen);
  EXPECT_GT(client.Output().bytesPerPacket, packetBefore);
  EXPECT_EQ(listener.Take().count('kuki'), 1u);
  // A cancelled options dialog still answers success, but no listener hears of a change.
  Do(R"(3="8 kbit/s" 2)");
  EXPECT_EQ(requestOptions(client), kSuccess);
  EXPECT_TRUE(listener.Take().empty());
}

}  // namespace
}  // namespace stdaudio
