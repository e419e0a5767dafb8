/*
 * Puts the same movies and scripted sources through many exporters and checks what they write,
 * refuse or report. The instance at work sits in exporter_, and opening another one starts again
 * without sources or settings. Files are taken out of the test folder after a write, so that the
 * next one can be compared byte for byte with an earlier one. Later fixtures compare a used
 * exporter with a fresh one, and read pictures back as letters, so that a lost, doubled or late
 * picture shows in a string.
 */
#include <fstream>
#include <map>
#include <set>

#include "codecs/audio/complaining_decoder_testing.h"
#include "codecs/jpeg/decoder_testing.h"
#include "export/data_source.h"
#include "export/export_dialog_testing.h"
#include "formats/avi/riff_walk_testing.h"
#include "formats/flic/flic_file_testing.h"
#include "formats/import_testing.h"
#include "formats/reopening_testing.h"
#include "host/atom_values.h"
#include "host/images.h"
#include "runtime/all_components_testing.h"
#include "standin/test_orders.h"
#include "support/code_text.h"
#include "support/scope_exit.h"

// What holds for every exporter.

namespace {

TEST_F(ExportTest, NoExporterWritesOverTheFileThatItsMovieReads) {
  const OwnedMovie made = NewTestMovie();
  AddPictureTrack(made.get(), {.count = 2});
  AddSoundTrack(made.get(), TestTone(4410));
  // From here on the movie reads its samples from file_, which is also the file that each exporter
  // below is told to write.
  const OwnedMovie movie = SaveMovie(made.get(), file_);
  const std::vector<u8> whole = FileBytes();
  FileSpec file{};
  ASSERT_EQ(HostAliasResolve(alias_.Get(), &file), kSuccess);

  for (const FourCC type : {'spit', 'spt1'})
    for (const Component component : AllComponents(type)) {
      SCOPED_TRACE(NameOf(component));
      ASSERT_EQ(HostComponentOpenInstanceOut(component, exporter_.Out()), kSuccess);
      // The exporter of 'snd ' does not write files at all, so it refuses the call itself before
      // the question of a file in use comes up.
      const bool writesFiles = SpecOf(component).subtype != 'snd ';
      EXPECT_EQ(CallMovieExporterToFile(Exporter(), &file, movie.get(), nullptr, 0, 1200),
                writesFiles ? kFileInUse : kBadParameter);
      // A refusal must come before anything is written: no second file beside the movie, and not
      // one byte of the movie changed.
      EXPECT_EQ(FilesInFolder(), 1u);
      EXPECT_TRUE(FileBytes() == whole);
    }
}

// All that an export has written, by the names of its files.
std::map<std::filesystem::path, std::vector<u8>> TakeFiles(const std::filesystem::path& folder) {
  std::map<std::filesystem::path, std::vector<u8>> files;
  for (const auto& entry : std::filesystem::directory_iterator(folder)) {
    std::ifstream file(entry.path(), std::ios::binary);
    files[entry.path()] = {std::istreambuf_iterator<char>(file), {}};
  }
  // Removal waits until the folder has been walked to its end. The next export then finds it
  // empty, so files of an earlier run cannot be taken for its own.
  for (const auto& [path, bytes] : files) std::filesystem::remove(path);
  return files;
}

// The movie format is listed under both types, since 'spit' and 'spt1' lead to different exporters
// of it.
constexpr std::pair<FourCC, FourCC> kExportersOfPictures[] = {{'spit', 'MooV'}, {'spt1', 'MooV'},
                                                              {'spit', 'VfW '}, {'spit', 'dvc!'},
                                                              {'spit', 'FLI '}, {'spit', 'grex'}};

// As the selectors suggest: a source is opened, added, written and released, and then the next one.
TEST_F(ExportTest, SourcesThatStayAreWrittenAgainAndReleasedOnesAreNot) {
  const OwnedMovie few = NewTestMovie(), many = NewTestMovie();
  AddPictureTrack(few.get(), {.count = 3});
  AddPictureTrack(many.get(), {.width = 16, .height = 16, .count = 5});
  AddPictureTrack(many.get(), {.width = 8, .height = 8, .count = 5});  // so it is drawn
  ScriptedSource own = ScriptedSource::Pictures({.count = 2});
  own.Compress('jpeg');

  for (const auto& [type, format] : kExportersOfPictures)
    for (const Bool8 throughSequences : {0, 1}) {
      SCOPED_TRACE(testing::Message() << type << ' ' << format << +throughSequences);
      // A new instance knows nothing of the last one's choices, so the setting and, for movies,
      // the compressor are chosen again each time.
      const auto open = [&] {
        exporter_.Reset(HostComponentOpenDefault(type, format));
        Set('vseq', throughSequences);
        if (format == 'MooV') ChooseVideo('jpeg');
      };
      // Add fills this and release reads it, so it describes the source added last. Each add needs
      // its release before the next add, or the earlier source could no longer be named.
      exporting::DataSource source{.kind = 'vide'};
      // The exporter first makes a source that reads the movie and is then given that source as if
      // it came from a client.
      const auto add = [&](const OwnedMovie& movie) {
        ASSERT_EQ(CallMovieExporterNewGetDataProc(Exporter(), 'vide', &source.timeScale,
                                                  movie.get(), nullptr, 0, INT32_MAX,
                                                  &source.property, &source.fetch, &source.refCon),
                  kSuccess);
        ASSERT_EQ(
            CallMovieExporterAddDataSource(Exporter(), 'vide', source.timeScale, &source.trackId,
                                           source.property, source.fetch, source.refCon),
            kSuccess);
      };
      const auto write = [&] {
        EXPECT_EQ(ExportSources(), kSuccess);
        return TakeFiles(folder_.Path());
      };
      const auto release = [&] {
        CallMovieExporterDisposeGetDataProc(Exporter(), source.property, source.fetch,
                                            source.refCon);
      };

      // What each movie gives in an exporter that has seen no other: the files of few are at 0,
      // those of many at 1. The rounds below are measured against these.
      std::vector<std::map<std::filesystem::path, std::vector<u8>>> alone;
      for (const OwnedMovie* const movie : {&few, &many}) {
        open();
        add(*movie);
        alone.push_back(write());
        // Writing does not use a source up. Until it is released, a second export gives the same
        // files.
        EXPECT_TRUE(write() == alone.back()) << "again";
        release();
      }
      open();
      own.AddTo(Exporter());
      const auto ofClient = write();

      open();
      // One instance now writes few, many and few again. A source that outlived its release would
      // add a track or its pictures to the next files, and these would differ from those made
      // alone.
      for (const i32 number : {0, 1, 0}) {
        add(number == 0 ? few : many);
        EXPECT_TRUE(write() == alone[number]) << number;
        release();
      }
      // An export straight from a movie makes sources too. None of them may stay behind and join
      // the client's source, which is added next.
      EXPECT_EQ(Export(few.get()), kSuccess);
      TakeFiles(folder_.Path());
      own.AddTo(Exporter());
      EXPECT_TRUE(write() == ofClient);
      // A source that reads a movie joins the client's one and leaves again before anything is
      // written. Its release must take that one alone.
      add(many);
      release();
      EXPECT_TRUE(write() == ofClient) << "the client keeps it";
    }
}

TEST_F(ExportTest, DifferenceFramesThatTheRateLeavesOutAreDecodedAllTheSame) {
  constexpr u32 kGreen = 0x00FF00, kBlue = 0x0000FF;
  ScriptedSource source = ScriptedSource::Differences();
  // The shift makes 30 a 16.16 fixed-point number. The pictures go out uncompressed, so that their
  // differences reach each exporter as the source gives them.
  source.Compress('raw ').Answer('tprl', settings::TprlRecord{0, 30 << 16, 0});
  for (const auto& [type, format] : kExportersOfPictures)
    for (const Bool8 throughSequences : {0, 1}) {
      if (format == 'grex') continue;
      SCOPED_TRACE(testing::Message() << type << ' ' << format << +throughSequences);
      exporter_.Reset(HostComponentOpenDefault(type, format));
      Set('vseq', throughSequences);
      source.AddTo(Exporter());
      ASSERT_EQ(ExportSources(), kSuccess);
      OwnedMovie written = ReopenedMovie(format, file_);
      // One twentieth of a second into the film: with a time scale of 600 that is 600 / 20 = 30.
      const std::vector<u8> rgb = PixelsShownAt(written.get(), HostTimeScale(written.get()) / 20);
      // The movie lets go of its file before TakeFiles removes it.
      written.reset();
      // One place is a quarter into the pixels, in the upper half of the picture, the other three
      // quarters in, in the lower half. If a difference was left out, one of them keeps an older
      // colour.
      for (const auto& [place, colour] :
           {std::pair(rgb.size() / 4, kGreen), {rgb.size() * 3 / 4, kBlue}})
        for (int i = 0; i < 3; ++i)
          EXPECT_NEAR(rgb.at(place / 3 * 3 + i), colour >> (16 - 8 * i) & 0xFF, 30) << place;
      // The next round reads file_ again, so the old one must not be there to stand in for an
      // export that wrote nothing.
      TakeFiles(folder_.Path());
    }
}

// A writer that another exporter's sources go to hears nothing of their release.
TEST_F(ExportTest, SourcesThatTheirMakerReleasedAreNotReadAgain) {
  const OwnedMovie talking = NewTestMovie(), silent = NewTestMovie();
  for (const OwnedMovie* const movie : {&talking, &silent})
    AddPictureTrack(movie->get(), {.count = 3});
  AddSoundTrack(talking.get(), TestTone(44100 / 8));
  ChooseVideo('jpeg');
  // The maker lives on to the end of the test with its choice of JPEG, while exporter_ becomes the
  // writer. The writers get no codec of their own, as the sources already deliver compressed
  // pictures.
  const OwnedInstance maker = std::move(exporter_);

  for (const auto& [type, format] : kExportersOfPictures) {
    SCOPED_TRACE(testing::Message() << type << ' ' << format);
    const auto write = [&](const OwnedMovie& movie) {
      std::vector<exporting::DataSource> sources{{.kind = 'vide'}};
      // The movie is recognised by its address, so write has to be called with one of the two
      // objects above and not with a copy.
      if (&movie == &talking) sources.push_back({.kind = 'soun'});
      for (exporting::DataSource& source : sources) {
        CallMovieExporterNewGetDataProc(maker.Get(), source.kind, &source.timeScale, movie.get(),
                                        nullptr, 0, INT32_MAX, &source.property, &source.fetch,
                                        &source.refCon);
        CallMovieExporterAddDataSource(Exporter(), source.kind, source.timeScale, &source.trackId,
                                       source.property, source.fetch, source.refCon);
      }
      EXPECT_EQ(ExportSources(), kSuccess);
      for (const exporting::DataSource& source : sources)
        CallMovieExporterDisposeGetDataProc(maker.Get(), source.property, source.fetch,
                                            source.refCon);
      return TakeFiles(folder_.Path());
    };
    exporter_.Reset(HostComponentOpenDefault(type, format));
    const auto alone = write(silent);
    exporter_.Reset(HostComponentOpenDefault(type, format));
    write(talking);
    // The sound of the talking movie was released by its maker after the last write. If the writer
    // still read it, these files would hold a track that the silent movie does not have.
    EXPECT_TRUE(write(silent) == alone);
    // Every source has been released by now. The result is left open: whether the export fails or
    // writes something, it must not make the old files again.
    ExportSources();
    EXPECT_FALSE(TakeFiles(folder_.Path()) == alone) << "there is nothing left to write";
  }
}

// Such a list is an enabled text track without a size.
TEST_F(ExportTest, WhatAnExporterCallsValidItExports) {
  const std::vector<u8> text{16, 0, 0, 0, 't', 'x', 'e', 't', 0, 0, 0, 0, 0, 0, 0, 0};
  const OwnedMovie movie = NewTestMovie();
  const Track sound = AddSoundTrack(movie.get(), TestTone(44100));
  StandInAddTrackReference(sound, 'chap',
                           AddTrackOf(movie.get(), 'text', 600, text, {{{'a'}, 600}}));
  for (const auto& [type, format] : kExportersOfPictures) {
    SCOPED_TRACE(testing::Message() << type << ' ' << format);
    exporter_.Reset(HostComponentOpenDefault(type, format));
    Bool8 valid = 0;
    CallMovieExporterValidate(Exporter(), movie.get(), nullptr, &valid);
    // The movie has sound and a text track but no pictures. Movies and AVI files can do with sound
    // alone; the others in the list need pictures and have to say no.
    EXPECT_EQ(valid, format == 'MooV' || format == 'VfW ');
    // The answer binds in both directions: a yes is followed by a finished export, a no by
    // kNoTrack and not by some later error.
    EXPECT_EQ(Export(movie.get()), valid ? kSuccess : kNoTrack);
  }
}

// Those are described as 'BGRA'.
TEST_F(ExportTest, EveryExporterTakesThePicturesThatTheOlderOneDraws) {
  const OwnedMovie movie = NewTestMovie();
  AddPictureTrack(movie.get(), {.count = 2});
  AddPictureTrack(movie.get(), {.width = 8, .height = 8, .count = 2});
  const auto putOlderInPlace = [](u32 setting) {
    StandInSetGlobalSetting('lges', 'snda', sizeof setting, &setting);
  };
  putOlderInPlace(2);
  // The setting is global and would reach the tests that follow, so it goes back to 0 however this
  // one ends.
  const ScopeExit putBack([&] { putOlderInPlace(0); });
  for (const auto& [type, format] : kExportersOfPictures)
    for (const Bool8 throughSequences : {0, 1}) {
      SCOPED_TRACE(testing::Message() << type << ' ' << format << +throughSequences);
      exporter_.Reset(HostComponentOpenDefault(type, format));
      Set('vseq', throughSequences);
      if (format == 'MooV') ChooseVideo('jpeg');
      if (format == 'MooV') SetAtom('vide', 'wdth', {0, 64, 0, 0});
      if (format == 'MooV') SetAtom('vide', 'hegt', {0, 48, 0, 0});
      EXPECT_EQ(Export(movie.get()), kSuccess);
    }
}

// The decompressor of FLIC frames answers kEndOfData to a chunk that reaches beyond its frame.
TEST_F(ExportTest, NoExporterTakesADamagedFrameForTheEnd) {
  using flic::FrameBytes;
  std::vector<u8> damaged = FrameBytes({{flic::kLiteral, {}}});
  damaged[16] = 100;   // the chunk's size
  damaged[20] = 0xFF;  // of no known type
  const std::vector<u8> good = FrameBytes({flic::AllColours(), flic::PlainImage(3)});
  // Three frames of 60 at a scale of 600, so each lasts a tenth of a second.
  const auto movieOf = [&](const std::vector<u8>& first, const std::vector<u8>& second,
                           const std::vector<u8>& third) {
    OwnedMovie movie = NewTestMovie();
    AddTrackOf(movie.get(), 'vide', 600, TestImageDescription('flic', 4, 2, 24),
               {{first, 60}, {second, 60}, {third, 60}});
    return movie;
  };
  const OwnedMovie undamaged = movieOf(good, good, good);
  // The damage lies once at the start and once between good frames. Taken for the end of the
  // track, the first would give an empty film and the second one that stops after a single frame,
  // both without an error.
  const OwnedMovie damagedOnes[] = {movieOf(damaged, damaged, good), movieOf(good, damaged, good)};
  const OwnedMovie unreadable = movieOf(damaged, damaged, damaged);

  for (const Component component : AllComponents('spit'))
    for (const Bool8 renders : {0, 1}) {
      SCOPED_TRACE(NameOf(component));
      ASSERT_EQ(HostComponentOpenInstanceOut(component, exporter_.Out()), kSuccess);
      const FourCC format = SpecOf(component).subtype;
      Bool8 valid = 0;
      CallMovieExporterValidate(Exporter(), undamaged.get(), nullptr, &valid);
      if (!valid || format == 'embd') continue;  // a link, and no frames
      Set('vcom', renders);
      if (format == 'MooV') ChooseVideo('jpeg');
      EXPECT_EQ(Export(undamaged.get()), kSuccess);
      // Where not a single frame can be read, there is nothing to draw, so the movie exporter has
      // to fail as well, with 'vcom' set or not.
      EXPECT_EQ(Export(unreadable.get()), kDamagedData);
      for (const OwnedMovie& movie : damagedOnes) {
        const ComponentResult result = Export(movie.get());
        if (format != 'MooV' || renders) {
          EXPECT_EQ(result, kDamagedData);
          continue;
        }
        // A compression session draws what there is of a frame.
        ASSERT_EQ(result, kSuccess);
        // All three frames are there: the damaged ones were neither left out nor allowed to end
        // the track early.
        EXPECT_EQ(file_walk::Walk(file_).tracks.at(0).samples.size(), 3u);
      }
    }
}

TEST_F(ExportTest, NoExporterTakesADecodersComplaintForTheEndOfTheSound) {
  ComplainingDecoder::Register();
  const std::vector<u8> description =
      TestSoundDescription(ComplainingDecoder::kFormat, 2, 16, 44100);
  // A portion is 10000 frames of two 16-bit channels, hence 10000 * 4 = 40000 bytes. Four of them
  // make 40000 frames, a little less than a second at 44100.
  const std::vector<u8> portion(40000);
  const OwnedMovie movie = NewTestMovie();
  AddPictureTrack(movie.get());
  AddTrackOf(movie.get(), 'soun', 44100, description,
             std::vector<TestSamples>(4, {portion, 1, 10000}));
  ScriptedSource pictures = ScriptedSource::Pictures();
  pictures.Compress('jpeg');
  ScriptedSource sound{'soun', 44100, {{}, description}};
  sound.samples.assign(4, {portion, 1, 10000, 1});
  sound.Answer('ssct', FourCC{'twos'});
  sound.Answer('osbd', StreamFormatRecord{44100, 'lpcm', 14, 4, 1, 4, 2, 16, 0});

  constexpr FourCC kExporters[][2] = {{'spit', 'MooV'}, {'spit', 'VfW '}, {'spit', 'dvc!'},
                                      {'spit', 'AIFF'}, {'spt1', 'MooV'}, {'spt1', 'AIFF'}};
  for (const auto& [type, format] : kExporters)
    for (const Bool8 otherConverter : {0, 1})
      for (const bool ofMovie : {false, true}) {
        SCOPED_TRACE(testing::Message() << type << format << +otherConverter << ofMovie);
        exporter_.Reset(HostComponentOpenDefault(type, format));
        // Both settings change together, so that each exporter runs once with either way of
        // converting sound.
        for (const FourCC choice : {'smec', 'hrau'}) Set(choice, otherConverter);
        if (format == 'MooV') ChooseVideo('jpeg');
        if (format == 'MooV') ChooseSound('twos');
        if (!ofMovie)
          for (ScriptedSource* const source : {&pictures, &sound}) source->AddTo(Exporter());
        // The same check covers both roads: a movie whose sources the exporter makes itself, and
        // sources that a client has added, which stay for the second run.
        const auto run = [&] { return ofMovie ? Export(movie.get()) : ExportSources(); };
        // With 0 the decoder does not complain. This run shows that the export works as set up, so
        // that the failure below can only come from the decoder.
        ComplainingDecoder::requestsLeft = 0;
        EXPECT_EQ(run(), kSuccess);
        ComplainingDecoder::requestsLeft = 3;
        // Now the complaint comes while the sound is being read. An exporter that took it for the
        // end would report success and leave a file with shorter sound.
        EXPECT_EQ(run(), kDamagedData);
      }
}

TEST_F(ExportTest, EveryExporterDoesWithoutConstantsOfTheBaseTypes) {
  const OwnedMovie film = NewTestMovie();
  AddPictureTrack(film.get(), {.count = 2});
  AddSoundTrack(film.get(), TestTone(4000));
  ChooseVideo('dvcp');
  ASSERT_EQ(Export(film.get()), kSuccess);
  // The movie gets a file of its own, because file_ is removed and written anew in each round
  // while the movie is still being read.
  const OwnedMovie tape = SaveMovie(OpenMovieFile(file_).get(), folder_ / "tape.mov");

  // The third entry is the codec to choose. Where it is left out it is 0, and the exporter gets no
  // choice of video.
  constexpr FourCC kWays[][3] = {{'spit', 'MooV', 'jpeg'}, {'spit', 'MooV', 'h263'},
                                 {'spt1', 'MooV', 'jpeg'}, {'spit', 'VfW ', 'jpeg'},
                                 {'spit', 'dvc!'},         {'spit', 'FLI '},
                                 {'spit', 'AIFF'},         {'spt1', 'AIFF'}};
  for (const auto& [type, format, codec] : kWays)
    for (const Bool8 audioSettings : {0, 1}) {
      SCOPED_TRACE(testing::Message() << CodeText(type) << CodeText(format) << +audioSettings);
      std::vector<u8> files[2];
      // The flag is also the index: files[0] is written with the constants at hand, files[1]
      // without them. The exporter is opened after the switch, so that it meets the host in that
      // state from its start.
      for (const bool isOlderHost : {false, true}) {
        StandInLackConstants(isOlderHost);
        exporter_.Reset(HostComponentOpenDefault(type, format));
        Set('hrau', audioSettings);
        if (codec) ChooseVideo(codec);
        if (format == 'MooV' && !audioSettings) ChooseSound('ima4');
        std::filesystem::remove(file_);  // sound would follow the sound there
        EXPECT_EQ(Export(tape.get()), kSuccess);
        files[isOlderHost] = FileBytes();
      }
      EXPECT_TRUE(files[0] == files[1]);
    }
}

// Compares an exporter that has been through a lot with one just opened. The second movie differs
// from the first in its time scale, picture size, sound rate and address, so that anything kept
// from it would show in the files.
class EveryUsedExporter : public ExportDialogTest {
 protected:
  using Files = std::map<std::string, Bytes>;

  void SetUp() override {
    ExportDialogTest::SetUp();
    other_ = NewTestMovie(1000);
    AddPictureTrack(other_.get(), {.width = 48, .height = 16, .count = 5, .duration = 100});
    AddSoundTrack(other_.get(), TestTone(5500, 1, 11025), 1, 11025);
    for (const auto& [movie, url] :
         {std::pair(movie_.get(), "file:///C:/a.mov"), {other_.get(), "file:///D:/b.avi"}})
      HostMovieSetDefaultDataRef(
          movie, NewHandle({reinterpret_cast<const u8*>(url), std::strlen(url) + 1}).Get(), 'url ');
  }
  void TearDown() override {
    other_.reset();
    ExportDialogTest::TearDown();
  }

  // All that an export of the movie leaves.
  Files Written(Movie movie) {
    Files files;
    // Sound resources come back in a handle and not in a file. Their bytes get a name too, so that
    // both kinds are compared in the same way.
    if (exporterWritesHandles_) {
      const OwnedHandle resource = NewHandle({});
      EXPECT_EQ(CallMovieExporterToHandle(Exporter(), resource.Get(), movie, nullptr, 0, INT32_MAX),
                kSuccess);
      const std::span<const u8> bytes = HandleBytes(resource.Get());
      files["resource"] = {bytes.begin(), bytes.end()};
      return files;
    }
    // Each export starts from an empty file in this place, and what it leaves is removed below, so
    // no run depends on the one before.
    std::ofstream(file_).close();
    EXPECT_EQ(Export(movie), kSuccess);
    for (const auto& entry : std::filesystem::directory_iterator(folder_.Path())) {
      std::ifstream file(entry.path(), std::ios::binary);
      files[entry.path().filename().string()] = {std::istreambuf_iterator<char>(file), {}};
    }
    for (const auto& [name, bytes] : files) std::filesystem::remove(folder_ / name);
    return files;
  }

  OwnedMovie other_;
  // Has to be set for each component before Written is called.
  bool exporterWritesHandles_ = false;
};

// Copies of the container, each with another atom cut short.
std::vector<OwnedHandle> CutContainers(AtomContainer whole) {
  std::vector<OwnedHandle> cut;
  // Goes down the tree from the root. An atom with bytes is a leaf and gives one copy, in which it
  // is a byte shorter: four bytes become three, and one becomes none. An atom without bytes is
  // searched for children, and if it has none it gives no copy.
  const std::function<void(Atom)> cutBelow = [&](Atom parent) {
    for (Atom atom = 0; HostAtomNextChild(whole, parent, atom, &atom) == kSuccess && atom;) {
      const std::vector<u8> bytes = AtomBytes(whole, atom);
      if (bytes.empty()) {
        cutBelow(atom);
        continue;
      }
      FourCC type = 0;
      i32 id = 0;
      HostAtomGetTypeAndId(whole, atom, &type, &id);
      OwnedHandle& copy = cut.emplace_back(CopyOfHandle(whole));  // its atoms have the same numbers
      // The shortened atom takes the place of the whole one under the same parent, type and id, so
      // an exporter that looks it up finds it and has to notice its length.
      HostAtomRemove(copy.Get(), atom);
      HostAtomAddChild(copy.Get(), parent, type, id, 0, static_cast<u32>(bytes.size() - 1),
                       bytes.data());
    }
  };
  cutBelow(0);
  return cut;
}

TEST_F(EveryUsedExporter, MakesTheFilesOfAFreshOne) {
  for (const FourCC type : {'spit', 'spt1'})
    for (const Component component : AllComponents(type))
      for (const Bool8 audioSettings : {1, 0}) {
        SCOPED_TRACE(testing::Message() << NameOf(component) << ", 'hrau' " << +audioSettings);
        const FourCC format = SpecOf(component).subtype;
        const bool isMovie = format == 'MooV';
        const auto openFresh = [&] {
          EXPECT_EQ(HostComponentOpenInstanceOut(component, exporter_.Out()), kSuccess);
          return !audioSettings || Set('hrau', audioSettings) == kSuccess;
        };
        // An exporter that does not know 'hrau' cannot be tried with it, and that round is left
        // out.
        if (!openFresh()) continue;
        exporterWritesHandles_ = format == 'snd ';
        // The dialog of the audio settings exists on Windows alone.
        const bool hasDialog = isMovie || !audioSettings;
        // Movies need a compressor. The dialog of sound files stores what it shows.
        const auto chooseCompressor = [&] {
          if (isMovie) Confirm("3 9=JPEG 1");
        };
        const std::string all = audioSettings ? "3 \"9=Motion JPEG A\" 1 5 4=Custom 5=64 6=48 1 14"
                                              : StepsThroughExportDialog(format);
        chooseCompressor();
        // The measure for the end: a new instance that was given nothing but the compressor it
        // needs.
        const Files fresh = Written(movie_.get());

        // Using the whole dialog stores more settings, and so gives more atoms that can be cut
        // short.
        if (hasDialog) Confirm(all);
        std::vector<OwnedHandle> refused = CutContainers(SettingsAtoms().Get());
        // Containers that are accepted in spite of the cut are dropped, since they may rightly
        // change the files. This trial spoils the instance, which is replaced before the real run.
        std::erase_if(refused, [&](const OwnedHandle& atoms) {
          return CallMovieExporterSetSettings(Exporter(), atoms.Get()) == kSuccess;
        });
        // Without one refusal the loop near the end would have nothing to try and would prove
        // nothing.
        EXPECT_FALSE(refused.empty());

        openFresh();
        // While the two are swapped, the new instance works on the other movie: it exports it, and
        // then its dialog is used and cancelled.
        std::swap(movie_, other_);
        chooseCompressor();
        Written(movie_.get());
        if (hasDialog) {
          EXPECT_EQ(RunDialog(all + " 2"), kCancelled);
        }
        std::swap(movie_, other_);
        // Settings that are refused must not be taken over in part, up to the atom that was cut.
        // The comparison below would show it.
        for (const OwnedHandle& atoms : refused)
          EXPECT_NE(CallMovieExporterSetSettings(Exporter(), atoms.Get()), kSuccess);
        // After another movie, a cancelled dialog and refused settings, the files have to be those
        // of the fresh exporter, byte for byte.
        EXPECT_TRUE(Written(movie_.get()) == fresh);
      }
}

// A movie as other programs make them: in milliseconds or frames, with a title before a film of 25
// pictures a second, chapters, pixels that are not square, and sound that ends a little later.
class FilmExport : public ExportTest {
 protected:
  struct Way {
    FourCC type, format;
    Bool8 throughSequences;
  };

  // The title is the first of the 26 pictures and stays for 25 frames, a second; the other 25 take
  // a frame each. That makes 50 frames or two seconds.
  static constexpr int kTitleFrames = 25, kPictures = 26;
  static constexpr i32 kSoundRate = 8000;
  // Pictures are stored 36 pixels wide and shown 32 wide, so an exporter that overlooks the shape
  // of the pixels writes the wrong size.
  static constexpr i16 kWidth = 32, kStoredWidth = 36, kHeight = 24;

  // Each picture has a gray of its own, and a letter in the tests.
  static u8 GrayOf(int picture) { return static_cast<u8>(10 + 9 * picture); }
  // Grays lie 9 apart, and the 4 rounds to the nearest, so a codec may miss by 4 either way. For
  // example, 30 gives (30 - 10 + 4) / 9 = 2, the letter C, whose own gray is 28.
  static char LetterOf(u8 gray) { return static_cast<char>('A' + (gray - 10 + 4) / 9); }

  // What is seen, 25 times a second.
  static std::string Seen() {
    // 25 times A and then B to Z once each, 50 letters in all.
    std::string pictures(kTitleFrames, 'A');
    for (char picture = 'B'; picture <= 'Z'; ++picture) pictures += picture;
    return pictures;
  }
  // The sound outlasts the pictures by a hundredth of a second, or by one unit where the scale is
  // coarser. At scale 1000 that is 16000 + 80 frames, at 25 it is 16000 + 320, as long as a whole
  // picture.
  static i32 SoundFrames(i32 scale) { return 2 * kSoundRate + kSoundRate / std::min(scale, 100); }

  // It has to be drawn where something lies over the film.
  static OwnedMovie Film(i32 scale, bool isCovered) {
    OwnedMovie movie = NewTestMovie(scale);
    std::vector<TestSamples> pictures;
    // At scale 1000 the title lasts 1000 units and each other picture 40; at 25 these are 25 and
    // 1.
    for (int n = 0; n < kPictures; ++n)
      pictures.push_back({std::vector<u8>(3 * kStoredWidth * kHeight, GrayOf(n)),
                          (n == 0 ? kTitleFrames : 1) * scale / 25});
    const Track film = AddTrackOf(movie.get(), 'vide', scale,
                                  TestImageDescription('raw ', kWidth, kHeight, 24), pictures);
    // The track was made with the shown width. Its description is now replaced by one with the
    // stored width, which the samples have, and the aspect 32 to 36 brings 36 pixels back to 32.
    const OwnedHandle stored = NewHandle(TestImageDescription('raw ', kStoredWidth, kHeight, 24));
    constexpr u32 kAspect[] = {kWidth, kStoredWidth};
    HostImageDescSetProperty(stored.Get(), 'idsc', 'pasp', sizeof kAspect, kAspect);
    HostMediaSetSampleDescription(HostTrackMedia(film), 1, stored.Get());
    if (isCovered) AddPictureTrack(movie.get(), {2, 2, 1, 2 * scale, scale});

    const std::vector<u8> text{16, 0, 0, 0, 't', 'x', 'e', 't', 0, 0, 0, 0, 0, 0, 0, 0};
    StandInAddTrackReference(film, 'chap',
                             AddTrackOf(movie.get(), 'text', scale, text, {{{'a'}, 2 * scale}}));
    AddSoundTrack(movie.get(), TestTone(SoundFrames(scale), 1, kSoundRate), 1, kSoundRate);
    return movie;
  }

  void Open(const Way& way) {
    exporter_.Reset(HostComponentOpenDefault(way.type, way.format));
    Set('vseq', way.throughSequences);
    // PAL runs at 25 pictures a second like the film, so a DV stream can hold each picture once.
    const FourCC system = 'pal ';
    CallComponentSetProperty(Exporter(), 'vide', 'frmt', sizeof system, &system);
    if (way.format == 'MooV' || way.format == 'VfW ') {
      ChooseVideo('raw ');
      ChooseSound('sowt', 1, kSoundRate);
    }
    if (way.format == 'FLI ') SetAtom('colr', 'ctid', {0, 0, 0, 1});  // the film's own colours
    if (way.format == 'grex') SetAtom(0, 'ftyp', {'J', 'P', 'E', 'G'});
    // The rate is a big-endian 16.16 number, 0x00190000 for 25, which keeps the film's own rate.
    if (way.format == 'FLI ' || way.format == 'grex') SetAtom('time', 'fps ', {0, 25, 0, 0});
  }

  i32 SoundWritten(FourCC format) const {
    // The sound is the second stream, in one channel of 16 bits, so two bytes make a frame.
    if (format == 'VfW ')
      return static_cast<i32>(riff_walk::Walk(FileBytes()).streams.at(1).Joined().size() / 2);
    const OwnedMovie movie = OpenMovieFile(file_);
    // The duration counts in the units of the sound's own media and is compared with a number of
    // frames, so the media has to run at the sample rate.
    return HostMediaGetDuration(HostTrackMedia(
        HostMovieTrackWithCharacteristic(movie.get(), 1, 'soun', kTrackByMediaType)));
  }

  // The pictures in the file, 25 times a second.
  std::string Written(FourCC type, FourCC format) const {
    if (format == 'VfW ') return PicturesOfAvi();
    if (format == 'grex') return PicturesOfImages();
    // The sources of the older exporter do not tell how large the film is shown.
    if (format == 'MooV') return PicturesOfMovie(OpenMovieFile(file_).get(), type == 'spit');
    const OwnedMovie movie = NewTestMovie();
    const OwnedInstance importer(HostComponentOpenDefault('eat ', format));
    CallMovieImporterFromDataRef(importer.Get(), alias_.Get(), 'alis', movie.get(), nullptr,
                                 nullptr, 0, nullptr, 0, nullptr);
    // A DV stream has a frame size of its own, so the film's shape is asked of FLIC files alone.
    return PicturesOfMovie(movie.get(), format == 'FLI ');
  }

  static std::string PicturesOfMovie(Movie movie, bool hasFilmsShape) {
    Rect box{};
    HostMovieGetBox(movie, &box);
    if (hasFilmsShape) {
      EXPECT_EQ(std::tuple(box.right, box.bottom), std::tuple(kWidth, kHeight));
    }
    const Track film = HostMovieTrackWithCharacteristic(movie, 1, 'vide', kTrackByMediaType);
    const f64 frame = HostTimeScale(movie) / 25.0;
    std::string pictures;
    // Looks at the middle of each frame, where rounding cannot slip into the next one: at a scale
    // of 1000 the times are 20, 60, 100 and so on. The end is that of the picture track, so longer
    // sound adds no letters.
    for (f64 time = frame / 2; time < HostTrackGetDuration(film); time += frame) {
      const std::vector<u8> pixels = PixelsShownAt(movie, static_cast<i32>(time));
      // The first byte of the pixel in the middle. One colour is enough for a gray. With 32 by 24
      // it is at 3 * (12 * 32 + 16) = 1200.
      pictures.push_back(LetterOf(pixels[3 * (box.bottom / 2 * box.right + box.right / 2)]));
    }
    return pictures;
  }
  std::string PicturesOfAvi() const {
    const riff_walk::Avi avi = riff_walk::Walk(FileBytes());
    // One picture lasts 1000000 / 25 = 40000 microseconds.
    EXPECT_EQ(std::tuple(avi.frameMicroseconds, avi.width, avi.height),
              std::tuple(40000, kWidth, kHeight));
    std::string pictures;
    for (const riff_walk::Chunk& frame : avi.streams.at(0).chunks)
      pictures.push_back(LetterOf(frame.data.at(frame.data.size() / 2 + 3 * kWidth / 2)));
    return pictures;
  }
  std::string PicturesOfImages() const {
    // A folder is listed in no fixed order. The set sorts the paths, and so the pictures follow
    // the order of their file names.
    std::set<std::filesystem::path> files;
    for (const auto& file : std::filesystem::directory_iterator(folder_.Path()))
      files.insert(file.path());
    std::string pictures;
    for (const std::filesystem::path& path : files) {
      std::ifstream file(path, std::ios::binary);
      const std::vector<u8> bytes{std::istreambuf_iterator<char>(file), {}};
      const DecodedJpeg image = DecodeJpeg(bytes);
      EXPECT_EQ(std::tuple(image.width, image.height), std::tuple(kWidth, kHeight));
      pictures.push_back(LetterOf(image.rgb.at(image.rgb.size() / 2 + 3 * kWidth / 2)));
    }
    return pictures;
  }
};

TEST_F(FilmExport, EveryExporterShowsEachPictureWhenTheMovieDoesAndKeepsTheSound) {
  constexpr Way kWays[] = {{'spit', 'MooV', 0}, {'spit', 'MooV', 1}, {'spt1', 'MooV', 0},
                           {'spit', 'VfW ', 0}, {'spit', 'dvc!', 0}, {'spit', 'dvc!', 1},
                           {'spit', 'FLI ', 0}, {'spit', 'grex', 0}};
  for (const Way& way : kWays)
    for (const i32 scale : {1000, 25})
      for (const bool isCovered : {false, true}) {
        SCOPED_TRACE(testing::Message()
                     << CodeText(way.type) << CodeText(way.format) << +way.throughSequences
                     << ", scale " << scale << (isCovered ? ", drawn" : ""));
        const OwnedMovie film = Film(scale, isCovered);
        // Image files are read back by listing the folder, so those of the round before must be
        // gone.
        for (const auto& file : std::filesystem::directory_iterator(folder_.Path()))
          std::filesystem::remove(file);
        Open(way);
        ASSERT_EQ(Export(film.get()), kSuccess);
        std::string expected = Seen();
        // A stream cannot hold sound without pictures.
        if (way.format == 'dvc!' && scale == 25) expected += expected.back();
        EXPECT_EQ(Written(way.type, way.format), expected);
        if (way.format == 'MooV' || way.format == 'VfW ') {
          // The count has to match exactly, so sound that was cut where the pictures end, 80 or
          // 320 frames too early, does not pass.
          EXPECT_EQ(SoundWritten(way.format), SoundFrames(scale));
        }
      }
}

}  // namespace
