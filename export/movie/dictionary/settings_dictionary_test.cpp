/*
 * Runs the dictionary calls against a real exporter component. Most tests choose settings, save
 * them as a dictionary, load that into a fresh exporter and compare dictionaries, stored atoms or
 * exported bytes. LoadFresh replaces the exporter of the fixture, so whatever is needed from the
 * old one has to be taken first.
 */
#include <cmath>

#include "export/export_testing.h"
#include "export/typed_dictionary.h"
#include "host/atom_values.h"
#include "host/settings_calls.h"

namespace {

using exporting::DictionaryReader;
using exporting::DictionaryWriter;
using exporting::StoreInDictionary;

class SettingsDictionaryTest : public ExportTest {
 protected:
  // Takes over the new dictionary, so it is released with the result. If the call fails, the
  // failure is recorded and the result is empty.
  OwnedKW<KWDictionary> Saved() const {
    KWDictionary dictionary = nullptr;
    EXPECT_EQ(CallMovieExporterGetSettingsDictionary(Exporter(), 0, &dictionary), kSuccess);
    return OwnedKW<KWDictionary>(dictionary);
  }
  // The exporter is opened anew, so nothing chosen earlier can pass for a value that was loaded.
  ComponentResult LoadFresh(KWDictionary dictionary) {
    if (const Status status = HostComponentOpenDefaultOut('spit', 'MooV', exporter_.Out()))
      return status;
    return CallMovieExporterSetSettingsDictionary(Exporter(), 0, dictionary);
  }
  void ChooseAudio(const StreamFormatRecord& output) {
    // The switch comes first, as it decides which kind of sound settings the exporter uses.
    SwitchOn('hrau');
    ChangeSettings('audi', [&](Instance audio) {
      EXPECT_EQ(CallComponentSetProperty(audio, 'scda', 'osbd', sizeof output, &output), kSuccess);
    });
  }
  // Sets values in many groups at once, so that a key that is lost or mixed up shows in a
  // comparison.
  void ChooseMuchOfVideo() {
    ChangeSettings('vide', [](Instance video) {
      const settings::SptlRecord spatial{'jpeg', 0, 24, 300};
      // 0xC8000 is 12.5 in 16.16, the frame rate expected from the dictionary.
      const settings::TprlRecord temporal{200, 0xC8000, 7};
      const settings::HardRecord limits{1, {{5000, 1.5f}, {}}};
      // The first byte allows frames before the start, the second frames after the end.
      const u8 ends[] = {0, 1};
      CallStdCompressionSetInfo(video, 'sptl', &spatial);
      CallStdCompressionSetInfo(video, 'tprl', &temporal);
      CallStdCompressionSetInfo(video, 'hard', &limits);
      CallStdCompressionSetInfo(video, 'ends', ends);
    });
    // The bytes are big-endian 16.16: 0x00100000 is a width of 16.
    SetAtom('vide', 'wdth', {0, 16, 0, 0});
    SetAtom('vide', 'hegt', {0, 8, 0, 0});
    // 0x03E8 is a time scale of 1000, a whole number and not 16.16.
    SetAtom(0, 'tmsc', {0, 0, 3, 0xE8});
    SetAtom('save', 'fast', {0});
  }
  // The movie is built the same way on each call, so a difference between two results comes from
  // the exporter's settings.
  std::vector<u8> Exported() {
    const OwnedMovie movie = NewTestMovie();
    AddPictureTrack(movie.get());
    AddSoundTrack(movie.get(), TestTone(4000));
    EXPECT_EQ(Export(movie.get()), kSuccess);
    return FileBytes();
  }
};

TEST_F(SettingsDictionaryTest, HasTheKeysAndKindsThatClientsKnow) {
  ChooseMuchOfVideo();
  ChooseSound('ima4', 1, 22050);
  const OwnedKW<KWDictionary> saved = Saved();
  const DictionaryReader top(saved.get()), video = top.Child("VideoSettings"),
                                           audio = top.Child("AudioSettings");
  EXPECT_TRUE(top.Says("TypeIdentifier", "com.brindle.lumetra.settings.export") &&
              top.Says("Type", "spit") && top.Says("Target", "MooV") &&
              top.Says("VideoMode", "enbl") && top.Says("AudioMode", "enbl"));
  // The whole number 1000 is stored as if it were 16.16, so clients see 1000 / 65536. The save
  // style 1 below is treated alike.
  EXPECT_EQ(top.Float("MovieTimeScale"), 1000 / 65536.0f);
  // The reader gives an optional, so this asks for a key that is present and false, not for a
  // missing one.
  EXPECT_EQ(top.Child("SaveOptions").Bool("SaveForInternet"), 0);
  EXPECT_EQ(top.Child("SaveOptions").Float("InternetFormat"), 1 / 65536.0f);

  EXPECT_TRUE(video.Says("VideoCodecType", "jpeg") && video.Child("EffectSettings"));
  EXPECT_EQ(video.Int("VideoColorDepth"), 24);
  EXPECT_EQ(video.Int("VideoSpatialQuality"), 300);
  EXPECT_EQ(video.Int("VideoTemporalQuality"), 200);
  EXPECT_EQ(video.Float("VideoFrameRate"), 12.5f);
  EXPECT_EQ(video.Int("VideoKeyFrameInterval"), 7);
  EXPECT_EQ(video.Int("VideoDataRateLimitSize"), 5000);
  EXPECT_EQ(video.Float("VideoDataRateLimitDuration"), 1.5f);
  EXPECT_EQ(video.Bool("VideoAllowFramesAfterEnd"), 1);
  EXPECT_EQ(video.Bool("VideoAllowFramesBeforeStart"), 0);
  EXPECT_EQ(video.Float("TrackWidth"), 16);
  // No settings of the codec's own were chosen, so the key must be absent.
  EXPECT_FALSE(video.Data("VideoCodecSettings"));

  EXPECT_TRUE(audio.Says("AudioCodecType", "ima4"));
  EXPECT_EQ(audio.Float("AudioSampleRate"), 22050);
  EXPECT_EQ(audio.Int("AudioChannels"), 1);
}

TEST_F(SettingsDictionaryTest, FramesOutsideTheMovieAreAllowedOnOneSideAlone) {
  // The two sides always differ, so exchanged keys or a single shared flag would fail in one of
  // the passes.
  for (const u8 before : {0, 1}) {
    ChangeSettings('vide', [&](Instance video) {
      const u8 ends[] = {before, !before};
      CallStdCompressionSetInfo(video, 'ends', ends);
    });
    const OwnedKW<KWDictionary> saved = Saved();
    ASSERT_EQ(LoadFresh(saved.get()), kSuccess);
    // Saved again from the fresh exporter, so the values below have been both written and read.
    const OwnedKW<KWDictionary> again = Saved();
    const DictionaryReader video = DictionaryReader(again.get()).Child("VideoSettings");
    EXPECT_EQ(video.Bool("VideoAllowFramesBeforeStart"), before);
    EXPECT_EQ(video.Bool("VideoAllowFramesAfterEnd"), !before);
  }
}

TEST_F(SettingsDictionaryTest, GivesAFreshExporterTheSameExport) {
  // The cases cover sound settings of both kinds and one choice of video alone.
  const std::function<void()> choices[] = {
      [&] { ChooseMuchOfVideo(), ChooseSound('ima4', 1, 22050); },
      [&] {
        ChooseVideo('h261'), ChooseAudio({96000, 'lpcm', 14, 6, 1, 6, 2, 24, 0});
      },
      [&] { ChooseVideo('dvcp'); },
  };
  for (const auto& choose : choices) {
    // Starts each case anew, or settings of the previous one would be part of what is saved.
    exporter_.Reset(HostComponentOpenDefault('spit', 'MooV'));
    choose();
    const OwnedKW<KWDictionary> saved = Saved();
    // Has to run before LoadFresh, which closes the exporter that holds the original choices.
    const std::vector<u8> first = Exported();
    ASSERT_EQ(LoadFresh(saved.get()), kSuccess);
    EXPECT_TRUE(Exported() == first) << &choose - choices;
  }
}

TEST_F(SettingsDictionaryTest, OlderOnesHaveNoQualitiesAndMeanHigh) {
  ChooseMuchOfVideo();
  const OwnedKW<KWDictionary> saved = Saved();
  const CString qualities[] = {"VideoSpatialQuality", "VideoTemporalQuality"};
  for (const CString key : qualities)
    KWDictionaryRemove(DictionaryReader(saved.get()).Child("VideoSettings").Get(),
                       KWStringFromLiteral(key));
  ASSERT_EQ(LoadFresh(saved.get()), kSuccess);
  const OwnedKW<KWDictionary> again = Saved();
  // The values saved before were 300 and 200, so 768 can only stand for the missing keys.
  for (const CString key : qualities)
    EXPECT_EQ(DictionaryReader(again.get()).Child("VideoSettings").Int(key), 768) << key;
}

TEST_F(SettingsDictionaryTest, HoldsAllElseOnAHostWithoutBooleans) {
  ChooseMuchOfVideo();
  ChooseSound('ima4', 1, 22050);
  StandInLackConstants(1);
  const OwnedKW<KWDictionary> saved = Saved();
  // Tests that the key is missing, not that its value is false.
  EXPECT_FALSE(DictionaryReader(saved.get()).Child("SaveOptions").Bool("SaveForInternet"));
  ASSERT_EQ(LoadFresh(saved.get()), kSuccess);
  // The temporary dictionary lives until the end of the whole expression, long enough for the
  // comparison.
  EXPECT_TRUE(KWObjectsEqual(Saved().get(), saved.get()));
}

TEST_F(SettingsDictionaryTest, LeavesNothingOfAnotherCodecBehind) {
  // The content does not matter; the bytes only mark settings that belong to the codec chosen
  // before.
  const std::vector<u8> own(20, 1);
  const auto giveOwnSettings = [&](FourCC kind) {
    ChangeSettings(kind, [&](Instance settings) {
      const OwnedHandle codec = NewHandle(own);
      // The call takes the address of a handle, hence the named copy. The owner above has to
      // outlive the call.
      const Handle handle = codec.Get();
      EXPECT_EQ(CallStdCompressionSetInfo(settings, 'cdec', &handle), kSuccess);
    });
  };
  const struct {
    FourCC video, sound;
    i16 channels;
    u32 rate;
    bool keepsSound;
  } cases[] = {{'svq1', 'QDM2', 2, 44100, true},
               {'h263', 'QDM2', 1, 44100, false},
               {'h263', 'QDM2', 2, 22050, false},
               {'jpeg', 'twos', 2, 44100, false}};
  for (const auto& other : cases) {
    exporter_.Reset(HostComponentOpenDefault('spit', 'MooV'));
    ChooseVideo(other.video);
    ChooseSound(other.sound, other.channels, other.rate);
    const OwnedKW<KWDictionary> saved = Saved();

    // A second exporter receives the codec settings, and the dictionary is then loaded over them,
    // not into a fresh one.
    exporter_.Reset(HostComponentOpenDefault('spit', 'MooV'));
    ChooseVideo('SVQ1');
    ChooseSound('QDM2');
    giveOwnSettings('vide');
    giveOwnSettings('soun');
    ASSERT_EQ(CallMovieExporterSetSettingsDictionary(Exporter(), 0, saved.get()), kSuccess);
    EXPECT_FALSE(StoredAtom({'vide', 'cdec'}));
    // Compared with the expected answer, so settings that vanish without need fail just as those
    // that stay behind.
    EXPECT_EQ(StoredAtom({'soun', 'cdec'}).has_value(), other.keepsSound) << &other - cases;
  }
}

TEST_F(SettingsDictionaryTest, ReplacesAllThatItCouldHold) {
  exporter_.Reset(HostComponentOpenDefault('spit', 'MooV'));
  ChooseVideo('jpeg');
  const OwnedKW<KWDictionary> plain = Saved();
  // The comma makes the load happen first; the atoms are then those of the fresh exporter and
  // serve as the model.
  const OwnedHandle fresh = (LoadFresh(plain.get()), SettingsAtoms());

  exporter_.Reset(HostComponentOpenDefault('spit', 'MooV'));
  ChooseMuchOfVideo();
  ChangeSettings('vide', [](Instance video) {
    const Fixed highest = 5 << 16;
    CallStdCompressionSetInfo(video, 'mfra', &highest);
  });
  SetAtom('isiz', 'pwdt', {0, 0, 1, 0});
  SetAtom('isiz', 'phgt', {0, 0, 1, 0});
  const OwnedHandle atoms = SettingsAtoms();
  // Adds an effect and hints straight to the atoms. Each is a container with one leaf of four
  // bytes, and `parent` carries the new container to the second call.
  for (const auto& [group, type] : {std::pair<FourCC, FourCC>('vide', 'effe'), {'save', 'hint'}}) {
    Atom parent = 0;
    HostAtomAddChild(atoms.Get(), AtomAt(atoms.Get(), {group}), type, 1, 0, 0, nullptr, &parent);
    HostAtomAddChild(atoms.Get(), parent, 'what', 1, 0, 4, "blur");
  }
  ASSERT_EQ(CallMovieExporterSetSettings(Exporter(), atoms.Get()), kSuccess);
  // Loaded into the exporter that is already full, so anything the plain dictionary fails to clear
  // remains.
  ASSERT_EQ(CallMovieExporterSetSettingsDictionary(Exporter(), 0, plain.get()), kSuccess);
  EXPECT_TRUE(KWObjectsEqual(Saved().get(), plain.get()));
  // The atoms are compared too, since they could hold leftovers that no key of the dictionary
  // shows.
  const OwnedHandle now = SettingsAtoms();
  // Spans have no comparison of their own, so the bytes are copied into vectors below.
  const std::span<const u8> a = HandleBytes(now.Get()), b = HandleBytes(fresh.Get());
  EXPECT_EQ(std::vector<u8>(a.begin(), a.end()), std::vector<u8>(b.begin(), b.end()));
}

TEST_F(SettingsDictionaryTest, SoundThatNothingCompressesChangesNoneOfTheSettings) {
  ChooseSound('ima4', 1, 22050);
  const OwnedKW<KWDictionary> saved = Saved();
  // Reads the atoms anew on each call, which allows the same question before and after a load.
  const auto sound = [&] {
    return std::tuple(StoredAtom({'soun', 'ssct'}), StoredAtom({'soun', 'sscc'}),
                      StoredAtom({'soun', 'audi'}));
  };
  const auto before = sound();
  const DictionaryReader audio = DictionaryReader(saved.get()).Child("AudioSettings");
  StoreInDictionary(audio.Get(), "AudioCodecType", KWStringFromLiteral("what"));
  // Two channels in place of the stored one, so that a load that stopped halfway would be noticed.
  StoreInDictionary(audio.Get(), "AudioChannels", NewKWNumber(2).get());
  for (const bool asAudioSettings : {false, true}) {
    // The flags key makes the second pass read the same entries as the other kind of sound
    // settings.
    if (asAudioSettings)
      StoreInDictionary(audio.Get(), "AudioCodecTypeFlags", NewKWNumber(0).get());
    // The call succeeds although the sound is refused: only that part is skipped.
    ASSERT_EQ(CallMovieExporterSetSettingsDictionary(Exporter(), 0, saved.get()), kSuccess);
    EXPECT_EQ(sound(), before);
  }
}

TEST_F(SettingsDictionaryTest, ARateThatFollowsTheSourceStaysOne) {
  ChooseAudio({0, 'lpcm', 12, 2, 1, 2, 1, 16, 0});
  const OwnedKW<KWDictionary> saved = Saved();
  // A rate of 0 means that of the source and must be written as 0, not left out.
  EXPECT_EQ(DictionaryReader(saved.get()).Child("AudioSettings").Float("AudioSampleRate"), 0);
  ASSERT_EQ(LoadFresh(saved.get()), kSuccess);
  EXPECT_EQ(StoredAtom({'soun', 'audi', 'reco'}), std::vector<u8>{1});
}

TEST_F(SettingsDictionaryTest, ComesBackOrFailsWithoutMemory) {
  ChooseMuchOfVideo();
  ChooseAudio({48000, 'lpcm', 12, 2, 1, 2, 1, 16, 0});
  // Goes through one load first, so that the dictionary compared below comes from an exporter that
  // was itself loaded.
  ASSERT_EQ(LoadFresh(Saved().get()), kSuccess);
  const OwnedKW<KWDictionary> saved = Saved();
  FailEachAllocation([&] {
    // Stays null if the load fails, as the second call is then skipped.
    KWDictionary again = nullptr;
    ComponentResult result = LoadFresh(saved.get());
    if (result == kSuccess) result = CallMovieExporterGetSettingsDictionary(Exporter(), 0, &again);
    // A failure may be reported, but a success must give the complete dictionary; one with parts
    // missing is not accepted.
    EXPECT_TRUE(result != kSuccess || KWObjectsEqual(again, saved.get()));
    KWObjectRelease(again);
    return static_cast<Status>(result);
  });
}

TEST_F(SettingsDictionaryTest, ABitRateIsChosenAmongTheCodecsOwn) {
  const OwnedKW<KWDictionary> saved = Saved();
  DictionaryWriter audio;
  // Written by hand with 'mp4a' and without a channel count; after loading, the format is 'aac '
  // with 2 channels.
  audio.Code("AudioCodecType", 'mp4a');
  audio.Float("AudioSampleRate", 44100);
  audio.Int("AudioCodecTypeFlags", 0);
  audio.Int("AudioDataRate", 96000);
  // Without this, AudioSettings would be preferred and the older key SoundSettings never read.
  KWDictionaryRemove(saved.get(), KWStringFromLiteral("AudioSettings"));
  StoreInDictionary(saved.get(), "SoundSettings", OwnedKW<KWDictionary>(audio.Take()).get());
  ASSERT_EQ(LoadFresh(saved.get()), kSuccess);

  const OwnedKW<KWDictionary> again = Saved();
  const DictionaryReader loaded = DictionaryReader(again.get()).Child("AudioSettings");
  EXPECT_TRUE(loaded.Says("AudioCodecType", "aac "));
  EXPECT_EQ(loaded.Int("AudioChannels"), 2);
  EXPECT_EQ(loaded.Int("AudioDataRate"), 96000);
}

TEST_F(SettingsDictionaryTest, RefusesOthersAndSurvivesAnyValue) {
  ChooseMuchOfVideo();
  ChooseAudio({48000, 'lpcm', 12, 2, 1, 2, 1, 16, 0});
  // Neither fits a 32-bit integer, so both test the conversion of numbers.
  const f32 endless = INFINITY, huge = 1e20f;
  // Used twice below: cut after 5 bytes, in the middle of the second number, and whole with 12
  // bytes.
  const u32 cutLayout[] = {0, 0, 1000};
  const OwnedKW<KWObject> values[] = {
      OwnedKW<KWObject>(KWNumberNew(nullptr, kKWNumberF32, &endless)),
      OwnedKW<KWObject>(KWNumberNew(nullptr, kKWNumberF32, &huge)),
      NewKWNumber(INT32_MIN),
      NewKWNumber(INT32_MAX),
      NewKWArray(),
      OwnedKW<KWObject>(KWStringFromLiteral("")),
      OwnedKW<KWObject>(KWDataNew(nullptr, cutLayout, 5)),
      OwnedKW<KWObject>(KWDataNew(nullptr, cutLayout, sizeof cutLayout))};
  const OwnedKW<KWDictionary> saved = Saved();
  const OwnedMovie movie = NewTestMovie();
  // A single picture and a short tone keep each export small, as the loops make 14 x 8 = 112 of
  // them.
  AddPictureTrack(movie.get(), {.count = 1});
  AddSoundTrack(movie.get(), TestTone(100));
  const std::pair<CString, std::vector<CString>> groups[] = {
      {"VideoSettings",
       {"VideoCodecType", "VideoColorDepth", "VideoFrameRate", "VideoCodecSettings", "TrackWidth",
        "VideoCleanAperture", "EffectSettings"}},
      {"AudioSettings",
       {"AudioSampleRate", "AudioSampleSize", "AudioChannels", "AudioChannelLayout",
        "AudioChannelLayoutTag", "AudioMagicCookie", "AudioCodecSpecificSettingsArray"}}};
  for (const auto& [group, keys] : groups)
    for (const CString key : keys)
      for (const OwnedKW<KWObject>& value : values) {
        // A deep, changeable copy for each pair, so that one bad value is tested at a time and
        // `saved` stays intact.
        const OwnedKW<KWObject> copy(KWPlistDeepCopy(nullptr, saved.get(), kKWPlistChangeable));
        const DictionaryReader top(copy.get());
        StoreInDictionary(top.Child(group).Get(), key, value.get());
        EXPECT_EQ(LoadFresh(top.Get()), kSuccess) << key;
        // Removes the file of the previous round, which would otherwise be counted below.
        std::filesystem::remove(file_);
        const ComponentResult result = Export(movie.get());
        // The export may fail on an odd value, but then it must leave no file behind.
        EXPECT_EQ(FilesInFolder(), result == kSuccess ? 1u : 0u) << key << " " << result;
      }

  // Taken from the exporter as the last round left it; the two refused calls must not change that.
  const OwnedKW<KWDictionary> before = Saved();
  StoreInDictionary(saved.get(), "Target", KWStringFromLiteral("VfW "));
  EXPECT_EQ(CallMovieExporterSetSettingsDictionary(Exporter(), 0, saved.get()), kBadParameter);
  EXPECT_EQ(CallMovieExporterSetSettingsDictionary(Exporter(), 0, nullptr), kBadParameter);
  EXPECT_TRUE(KWObjectsEqual(Saved().get(), before.get()));
}

}  // namespace
