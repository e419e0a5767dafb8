#include "export/data_source.h"
#include "export/export_testing.h"
#include "host/atom_values.h"
#include "host/length_prefixed.h"

// The exporter's small selectors, its properties and its settings atoms.

namespace {

class MovieExporterTest : public ExportTest {
 protected:
  // The size that is passed comes from the variable's type, so a test checks the size rules just
  // by choosing another type.
  template <class Value>
  ComponentResult Get(FourCC id, Value& value) const {
    return CallComponentGetProperty(Exporter(), 'spit', id, sizeof value, &value, nullptr);
  }
  bool IsOn(FourCC id) const {
    // Starts at 7 so that a getter that succeeds without writing reads as on, and a check for off
    // then fails.
    Bool8 on = 7;
    EXPECT_EQ(Get(id, on), kSuccess);
    return on;
  }
};

TEST_F(MovieExporterTest, IsFoundByItsFlagsAndNamesItsFiles) {
  // Flags and mask are the same, so a component matches only if it has both bits of 0x88000 set.
  const ComponentSpec withSources{'spit', 'MooV', 0, 0x88000, 0x88000};
  EXPECT_NE(HostComponentNextMatch(0, &withSources), 0u);
  FourCC extension = 0;
  u8 name[256];
  CallMovieExporterGetExtension(Exporter(), &extension);
  CallMovieExporterGetTypeName(Exporter(), name);
  EXPECT_EQ(extension, FourCC{'mov '});
  EXPECT_EQ(TextOf(name), "Movie");

  const OwnedMovie movie = NewTestMovie();
  AddSoundTrack(movie.get(), TestTone(100));
  FileSpec file{};
  // The export to a file takes a FileSpec, so the fixture's alias is resolved to one first; the
  // walk below then reads the result by its path.
  HostAliasResolve(alias_.Get(), &file);
  ASSERT_EQ(CallMovieExporterToFile(Exporter(), &file, movie.get(), nullptr, 0, 600), kSuccess);
  EXPECT_EQ(file_walk::Walk(file_).tracks.size(), 1u);
}

// Refused sources must not use up an id: after two refusals the first accepted source still gets
// 1, and the next one 2.
TEST_F(MovieExporterTest, CountsOnlyCompleteSources) {
  // The procs are only handed over, never put to work, as this test exports nothing.
  const auto answer = [](void*, i32, FourCC, void*) { return kBadParameter; };
  const auto fetch = [](void*, ExportDataRequest*) { return kEndOfData; };
  i32 id = 0;
  // A time scale of 0 is refused, and below it a missing fetch proc.
  EXPECT_EQ(CallMovieExporterAddDataSource(Exporter(), 'soun', 0, &id, answer, fetch, nullptr),
            kBadParameter);
  EXPECT_EQ(CallMovieExporterAddDataSource(Exporter(), 'soun', 1, &id, answer, nullptr, nullptr),
            kBadParameter);
  for (const i32 expected : {1, 2}) {
    // Kinds other than sound and video are accepted too, although WriteTracks passes over them.
    EXPECT_EQ(CallMovieExporterAddDataSource(Exporter(), 'text', 1, &id, answer, fetch, nullptr),
              kSuccess);
    EXPECT_EQ(id, expected);
  }
}

// A client may wrap the exporter's property proc in its own and give that one back. The source
// must then be recognized without it, by the fetch proc and refCon that are still the exporter's.
TEST_F(MovieExporterTest, ReleasesAMoviesSourceOnceWhateverAClientPutBeforeIt) {
  const OwnedMovie movie = NewTestMovie();
  AddPictureTrack(movie.get());
  DataPropertyProc property = nullptr;
  DataFetchProc fetch = nullptr;
  void* refCon = nullptr;
  ASSERT_EQ(CallMovieExporterNewGetDataProc(Exporter(), 'vide', nullptr, movie.get(), nullptr, 0,
                                            600, &property, &fetch, &refCon),
            kSuccess);
  const DataPropertyProc own = [](void*, i32, FourCC, void*) { return kBadParameter; };
  // The second round finds the source already released and must still answer with success.
  for (int time = 0; time < 2; ++time)
    EXPECT_EQ(CallMovieExporterDisposeGetDataProc(Exporter(), own, fetch, refCon), kSuccess);
}

// Starts with a movie that has only text and a picture track of 0 by 0 pixels, which is not valid.
// Adding sound makes the movie valid, but the flat track stays invalid when asked about alone.
TEST_F(MovieExporterTest, ValidIsWhatCanBeSeenOrHeard) {
  const OwnedMovie movie = NewTestMovie();
  const auto isValid = [&](Track track = nullptr) {
    Bool8 valid = 7;
    EXPECT_EQ(CallMovieExporterValidate(Exporter(), movie.get(), track, &valid), kSuccess);
    return valid;
  };
  AddTrackOf(movie.get(), 'text', 600,
             std::vector<u8>{16, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0}, {{{'a'}}});
  const Track flat =
      AddTrackOf(movie.get(), 'vide', 600, TestImageDescription('raw ', 0, 0, 24), {{{1}}});
  EXPECT_FALSE(isValid());
  const Track sound = AddSoundTrack(movie.get(), TestTone(100));
  EXPECT_TRUE(isValid());
  EXPECT_TRUE(isValid(sound));
  EXPECT_FALSE(isValid(flat));
}

TEST_F(MovieExporterTest, PreferencesCountUntilAPropertyIsReadOrSet) {
  EXPECT_FALSE(IsOn('vgwr'));
  EXPECT_TRUE(IsOn('nssp'));
  EXPECT_FALSE(IsOn('skip'));
  // This instance has already read its properties, so the changed preference must not reach it.
  // Only the instance opened below starts from the new value.
  StandInSetPreference("VideoExportSupportSourceSampleSkipping", 1);
  EXPECT_FALSE(IsOn('skip'));
  exporter_.Reset(HostComponentOpenDefault('spit', 'MooV'));
  EXPECT_TRUE(IsOn('skip'));
  StandInSetPreference("VideoExportSupportSourceSampleSkipping", 0);

  // The two properties depend on each other: setting 'smec', even to 0, turns 'hrau' off again,
  // and while 'smec' is on 'hrau' cannot be set at all.
  SwitchOn('hrau');
  Set('smec', Bool8{0});
  EXPECT_FALSE(IsOn('hrau'));
  SwitchOn('smec');
  EXPECT_EQ(Set('hrau', Bool8{1}), kPropertyNotSettable);
}

TEST_F(MovieExporterTest, PropertiesCheckSizeAndState) {
  // The record and the u32 differ in size, so using one in place of the other brings out the size
  // check.
  TmpdRecord folder{};
  u32 number = 0;
  // Three answers are told apart here: a known property without a value is not ready, a value of
  // the wrong size is refused both ways, and an unknown code is unknown.
  EXPECT_EQ(Get('tmpd', folder), kPropertyNotReady);
  EXPECT_EQ(Set('tmpd', number), kBadValueSize);
  EXPECT_EQ(Set('tmpd', folder), kSuccess);
  EXPECT_EQ(Get('tmpd', number), kBadValueSize);
  EXPECT_EQ(Get('what', number), kPropertyUnknown);
  // Here the property class is wrong, not only the code, as the exporter's own properties are
  // asked for under 'spit'.
  EXPECT_EQ(CallComponentGetPropertyInfo(Exporter(), 'scdv', 'dint', nullptr, nullptr, nullptr),
            kPropertyUnknown);

  // The width is worked out and not stored, so it can never be set, and reading it fails until
  // there is a movie to work from. With the movie given as 'pfsm' and video chosen, it is 32.
  EXPECT_EQ(Get('dedw', number), kBadParameter);
  EXPECT_EQ(Set('dedw', number), kPropertyNotSettable);
  const OwnedMovie movie = NewTestMovie();
  AddPictureTrack(movie.get());
  ChooseVideo('jpeg');
  Set('pfsm', movie.get());
  EXPECT_EQ(Get('dedw', number), kSuccess);
  EXPECT_EQ(number, 32u);
}

// Each record adds its letter to a string when it is disposed of, so the string shows which
// records went, how often and in what order.
TEST_F(MovieExporterTest, DisposesOfEachExportRecordOnceEvenAfterItsMovie) {
  // Static because the dispose callback is a plain function pointer and cannot capture a local. It
  // outlives the test, so it is cleared for a repeated run.
  static std::string disposed;
  disposed.clear();
  const auto recordOf = [](const char* name) {
    return MovieExportRecord{const_cast<char*>(name), {{1, name}, {}}, 1, nullptr, [](void* value) {
                               disposed += static_cast<char*>(value);
                             }};
  };
  OwnedMovie movie = NewTestMovie();
  const Track sound = AddSoundTrack(movie.get(), TestTone(10)),
              pictures = AddPictureTrack(movie.get());
  Set('regm', recordOf("a"));
  // Setting "b" disposes of "a", and the empty record further down disposes of "b", which gives
  // "ab".
  Set('regm', recordOf("b"));
  MovieExportRecord kept{};
  Get('regm', kept);
  // A client that reads the property learns that a record is there, but gets neither its data nor
  // its size.
  EXPECT_TRUE(kept.present && kept.blocks[0].size == 0 && !kept.blocks[0].data);
  Set('regm', MovieExportRecord{});
  EXPECT_EQ(disposed, "ab");

  TrackExportRecord ofTrack{sound, {}};
  // An empty record for a track is accepted but stores nothing, so reading it back finds no track.
  EXPECT_EQ(Set('regt', ofTrack), kSuccess);
  EXPECT_EQ(Get('regt', ofTrack), kNoTrack);
  EXPECT_EQ(Set('regt', TrackExportRecord{sound, recordOf("c")}), kSuccess);
  // A refused record stays with the caller. Its "d" must not turn up in the final string.
  EXPECT_EQ(Set('regt', TrackExportRecord{pictures, recordOf("d")}), kPropertyUnknown);
  // The read overwrites "x" with an empty record, and the exporter never owned it, so it is not
  // disposed of either.
  ofTrack = {pictures, recordOf("x")};
  EXPECT_EQ(Get('regt', ofTrack), kSuccess);
  EXPECT_FALSE(ofTrack.contents.present);

  // The movie goes before the exporter, so disposing of "c" must not depend on the sound track it
  // was set for.
  movie.reset();
  exporter_.Reset();
  EXPECT_EQ(disposed, "abc");
}

TEST_F(MovieExporterTest, SettingsComeBackFromTheirAtoms) {
  // Taken before anything is chosen, to be put back at the end of the test.
  const OwnedHandle unset = SettingsAtoms();
  ChooseVideo('rpza');
  ChooseSound('ima4', 1, 22050);
  SetAtom('vide', 'wdth', {0, 160, 0, 0});
  SetAtom('vide', 'trnc', {1});
  // Big-endian for a time scale of 1000: 3 * 256 + 232.
  SetAtom(0, 'tmsc', {0, 0, 3, 0xE8});
  SetAtom('save', 'ssty', {0, 2});
  const OwnedHandle stored = SettingsAtoms();
  // These two groups can hold atoms that the exporter does not know itself. A child with an odd
  // type and id shows that their contents are carried along as they are.
  for (const auto& [group, type] : {std::pair('vide', 'effe'), {'save', 'hint'}}) {
    Atom parent = 0;
    HostAtomAddChild(stored.Get(), HostAtomNthChildOfType(stored.Get(), 0, group, 1), type, 1, 0, 0,
                     nullptr, &parent);
    HostAtomAddChild(stored.Get(), parent, 'what', 5, 0, 1, "x");
  }

  FailEachAllocation([&] {
    // Each attempt starts with a fresh instance, so settings taken over by an earlier attempt
    // cannot hide a failure in this one.
    if (const Status status = HostComponentOpenDefaultOut('spit', 'MooV', exporter_.Out()))
      return status;
    return static_cast<Status>(CallMovieExporterSetSettings(Exporter(), stored.Get()));
  });
  using Bytes = std::vector<u8>;
  EXPECT_EQ(StoredAtom({'vide', 'wdth'}), (Bytes{0, 160, 0, 0}));
  EXPECT_EQ(StoredAtom({'vide', 'hegt'}), std::nullopt);
  EXPECT_EQ(StoredAtom({'vide', 'trnc'}), Bytes{1});
  EXPECT_EQ(StoredAtom({'vide', 'effe', 'what'}), Bytes{'x'});
  EXPECT_EQ(StoredAtom({'soun', 'ssct'}), (Bytes{'i', 'm', 'a', '4'}));
  EXPECT_EQ(StoredAtom({'tmsc'}), (Bytes{0, 0, 3, 0xE8}));
  // The save style 2 from 'ssty' comes back as a compressed header, although a 'hint' atom is
  // there as well.
  EXPECT_EQ(StoredAtom({'save', 'cmpm'}), Bytes{1}) << "'ssty' counts before 'hint'";
  EXPECT_EQ(StoredAtom({'save', 'hint', 'what'}), Bytes{'x'});

  const OwnedHandle whole = SettingsAtoms();
  FailEachAllocation([&] {
    OwnedHandle again;
    const Status status =
        static_cast<Status>(CallMovieExporterGetSettings(Exporter(), again.Out()));
    // A failed call must leave no container behind, and a successful one must give the same bytes
    // as without failures.
    EXPECT_TRUE(status ? !again
                       : std::ranges::equal(HandleBytes(again.Get()), HandleBytes(whole.Get())));
    return status;
  });

  // Putting the first atoms back has to clear what was set since, such as the width and the
  // filter, and not just add to it.
  EXPECT_EQ(CallMovieExporterSetSettings(Exporter(), unset.Get()), kSuccess);
  const OwnedHandle now = SettingsAtoms();
  EXPECT_TRUE(std::ranges::equal(HandleBytes(now.Get()), HandleBytes(unset.Get())));
}

// An 'effe' atom that holds options but names no filter must not make the export fail, whichever
// way the frames are compressed.
TEST_F(MovieExporterTest, OptionsOfAFilterAloneAreNoFilter) {
  ChooseVideo('jpeg');
  const OwnedMovie movie = NewTestMovie();
  AddPictureTrack(movie.get());
  for (const Bool8 bySequence : {0, 1}) {
    Set('vseq', bySequence);
    for (const FourCC type : {'more', 'what'}) {
      const OwnedHandle atoms = SettingsAtoms();
      const Atom video = AtomAt(atoms.Get(), {'vide'});
      // The old filter atom goes first, so that the one added below is the only one.
      if (const Atom old = AtomAt(atoms.Get(), {'vide', 'effe'})) HostAtomRemove(atoms.Get(), old);
      Atom filter = 0;
      HostAtomAddChild(atoms.Get(), video, 'effe', 2, 0, 0, nullptr, &filter);
      // The literal has three zeros and the terminating one, which makes the four bytes asked for.
      HostAtomAddChild(atoms.Get(), filter, type, 1, 0, 4, "\0\0\0");
      ASSERT_EQ(CallMovieExporterSetSettings(Exporter(), atoms.Get()), kSuccess);
      EXPECT_EQ(Export(movie.get()), kSuccess);
    }
  }
}

// Their rate and channels follow the sound that is exported.
TEST_F(MovieExporterTest, AudioSettingsThatNobodyChoseSuitEachSource) {
  SwitchOn('hrau');
  const OwnedMovie speech = NewTestMovie(), music = NewTestMovie();
  AddSoundTrack(speech.get(), TestTone(2000, 1, 11025), 1, 11025);
  AddSoundTrack(music.get(), TestTone(8000, 2, 48000), 2, 48000);
  std::vector<exporting::DataSource> sources;
  for (const Movie movie : {speech.get(), music.get()}) {
    // The reference is used only within this round, because the next emplace_back may move the
    // elements.
    exporting::DataSource& source = sources.emplace_back(exporting::DataSource{'soun', 0});
    ASSERT_EQ(
        CallMovieExporterNewGetDataProc(Exporter(), 'soun', &source.timeScale, movie, nullptr, 0,
                                        600, &source.property, &source.fetch, &source.refCon),
        kSuccess);
    ASSERT_EQ(CallMovieExporterAddDataSource(Exporter(), 'soun', source.timeScale, &source.trackId,
                                             source.property, source.fetch, source.refCon),
              kSuccess);
  }
  EXPECT_EQ(ExportSources(), kSuccess);
  const file_walk::File file = file_walk::Walk(file_);
  ASSERT_EQ(file.tracks.size(), 2u);
  // The time scale of a sound track shows the rate it was written at. Were the settings made for
  // the first source kept for the second, both would be 11025.
  EXPECT_EQ(file.tracks[0].timeScale, 11025u);
  EXPECT_EQ(file.tracks[1].timeScale, 48000u);
  // The sources must outlast the export, so they are released only here.
  for (const exporting::DataSource& source : sources)
    CallMovieExporterDisposeGetDataProc(Exporter(), source.property, source.fetch, source.refCon);
}

TEST_F(MovieExporterTest, AtomsThatAreMissingTurnOffAndShortOnesChangeNothing) {
  const OwnedHandle before = SettingsAtoms(), damaged = SettingsAtoms();
  const Atom video = HostAtomNthChildOfType(damaged.Get(), 0, 'vide', 1);
  // This width is complete, with its fourth byte from the end of the literal, while the height
  // below has only two bytes. The call must refuse both: a good width before a damaged height may
  // not be taken over.
  HostAtomAddChild(damaged.Get(), video, 'wdth', 1, 0, 4, "\0\1\0");
  HostAtomAddChild(damaged.Get(), video, 'hegt', 1, 0, 2, "\0");
  EXPECT_LT(CallMovieExporterSetSettings(Exporter(), damaged.Get()), 0);
  const OwnedHandle after = SettingsAtoms();
  EXPECT_TRUE(std::ranges::equal(HandleBytes(after.Get()), HandleBytes(before.Get())));

  // Empty groups are not the same as damaged ones. Without content 'envi' and 'enso' turn video
  // and sound off, while an empty 'save' still gives a fast start.
  OwnedHandle bare;
  HostAtomContainerCreate(bare.Out());
  for (const FourCC type : {'envi', 'enso', 'save'})
    HostAtomAddChild(bare.Get(), 0, type, 1, 0, 0, nullptr);
  EXPECT_EQ(CallMovieExporterSetSettings(Exporter(), bare.Get()), kSuccess);
  EXPECT_FALSE(StoredAtom({'envi'}) || StoredAtom({'enso'}));
  EXPECT_EQ(StoredAtom({'save', 'fast'}), std::vector<u8>{1});
}

TEST_F(MovieExporterTest, TheHostCanPutTheOlderExporterInItsPlace) {
  // Only the newer table has selector 258, so the answer tells which exporter is behind the
  // instance. Setting 2 brings in the older one and 1 does not; going through 1 last leaves the
  // newer one in place.
  for (const auto& [setting, hasDictionary] : {std::pair(2u, 0), {1u, 1}}) {
    StandInSetGlobalSetting('lges', 'snda', sizeof setting, &setting);
    // The setting is looked at when an instance opens, so each value needs a new one.
    exporter_.Reset(HostComponentOpenDefault('spit', 'MooV'));
    EXPECT_EQ(CallComponentCanDo(Exporter(), 258), hasDictionary);
  }
}

}  // namespace
